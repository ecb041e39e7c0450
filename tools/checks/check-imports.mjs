// Names every import that runs against the order of the rooms, or of what stands in service/ and in web/; and circles.
import { readFileSync } from "node:fs"
import { join, posix } from "node:path"
import { parseSync } from "oxc-parser"
import { ROOT, sources } from "../esbuild.mjs"

/** A folder of service/ imports only from those before it. */
const SERVICE_ORDER =
  `base workspace scenes render tasks models providers privacy narration assets music documents notes
  outside live checks production opening samples agents api study`.split(/\s+/)

/** In web/, too, what stands further on knows those before it, and never the other way round. */
const WEB_ORDER =
  `text/ common/ samples/ page.ts refresh.ts views.ts notes/ editor/ agents/ live/ session/ settings/ assets/ outside/
  progress/ work/ library/ home/ frame/ feedback.ts app.ts`.split(/\s+/)

/** These need neither React nor the engine. */
const PLAIN_PICTURE_FILES = ["picture/components/layout.ts", "picture/platform-layout.ts"]

/** What a place may import besides itself; the first place that holds a file decides. Tools may import anything. */
const MAY_IMPORT = {
  "contracts/": ["packages/scene/"],
  "engine/": [],
  "packages/scene/": [],
  "picture/": ["contracts/", "engine/timeline/", "engine/three/", "packages/scene/"],
  "player/": ["contracts/", "engine/", "picture/"],
  ...Object.fromEntries(
    WEB_ORDER.map((place, at) => [
      `web/${place}`,
      ["contracts/", ...WEB_ORDER.slice(0, at).map(before => `web/${before}`)],
    ]),
  ),
  ...Object.fromEntries(
    SERVICE_ORDER.map((folder, at) => [
      `service/${folder}/`,
      [
        "contracts/",
        ...PLAIN_PICTURE_FILES,
        ...SERVICE_ORDER.slice(0, at).map(before => `service/${before}/`),
        ...(folder === "render" ? ["engine/"] : []),
      ],
    ]),
  ),
  "desktop/shell/": ["contracts/", "service/"],
  "desktop/": ["contracts/", "service/"],
  "cli/": ["contracts/", "service/"],
}

const isData = name => /\.(json|woff2)$/.test(name)
const isChecked = file => /\.tsx?$/.test(file) && !/\.(test|fixture|page)\.tsx?$/.test(file)
const imports = new Map(sources(isChecked).map(name => [name.replaceAll("\\", "/"), importsIn(name)]))
const findings = [...[...imports.keys()].flatMap(findingsOf), ...circles()]
for (const finding of findings) console.error(finding)
process.exitCode = findings.length ? 1 : 0

function importsIn(name) {
  const file = name.replaceAll("\\", "/")
  const text = readFileSync(join(ROOT, name), "utf8")
  return importsOf(parseSync(file, text).program)
    .filter(({ value }) => value.startsWith(".") && !isData(value))
    .map(({ value, start }) => ({
      target: posix.join(posix.dirname(file), value),
      line: text.slice(0, start).split("\n").length,
    }))
}

function findingsOf(file) {
  const place = Object.keys(MAY_IMPORT).find(candidate => file.startsWith(candidate))
  if (!place) return /^(service|web)\//.test(file) ? [`${file}: it has no place in the order of its room`] : []
  return imports
    .get(file)
    .filter(({ target }) => ![place, ...MAY_IMPORT[place]].some(allowed => target.startsWith(allowed)))
    .map(({ target, line }) => `${file}:${line}: ${place} may not import ${target}`)
}

/** In web/, also within a folder: files that need each other can only be read together. */
function circles() {
  const found = []
  const done = new Set()
  const follow = (file, way) => {
    if (way.includes(file)) found.push([...way.slice(way.indexOf(file)), file].join(" → "))
    if (done.has(file) || way.includes(file)) return
    for (const { target } of imports.get(file) ?? []) if (target.startsWith("web/")) follow(target, [...way, file])
    done.add(file)
  }
  for (const file of imports.keys()) if (file.startsWith("web/")) follow(file, [])
  return found
}

/** The quoted names of imports, re-exports, `import()` and imported types. */
function importsOf(node) {
  if (typeof node !== "object" || node === null) return []
  const imports = /^(Import|Export|TSImportType)/.test(node.type) && typeof node.source?.value === "string"
  return imports ? [node.source] : Object.values(node).flatMap(importsOf)
}
