// Names every import that runs against the order of the rooms, or of the folders of service/.
import { readFileSync } from "node:fs"
import { join, posix } from "node:path"
import { parseSync } from "oxc-parser"
import { ROOT, sources } from "./esbuild.mjs"

/** A folder of service/ imports only from those before it. */
const SERVICE_ORDER =
  `base workspace scenes render tasks models providers privacy narration assets music documents notes
  outside live checks production opening samples agents api study`.split(/\s+/)

/** These need neither React nor the engine. */
const PLAIN_PICTURE_FILES = ["picture/components/layout.ts", "picture/platform-layout.ts"]

/** What a place may import besides itself; the first place that holds a file decides. Tools may import anything. */
const MAY_IMPORT = {
  "contracts/": ["packages/scene/"],
  "engine/": [],
  "packages/scene/": [],
  "picture/": ["contracts/", "engine/timeline/", "engine/three/", "packages/scene/"],
  "player/": ["contracts/", "engine/", "picture/"],
  "web/text/": ["contracts/"],
  "web/common/": ["contracts/", "web/text/"],
  "web/": ["contracts/"],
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
const findings = sources(isChecked).flatMap(file => findingsOf(file.replaceAll("\\", "/")))
for (const finding of findings) console.error(finding)
process.exitCode = findings.length ? 1 : 0

function findingsOf(file) {
  const place = Object.keys(MAY_IMPORT).find(candidate => file.startsWith(candidate))
  if (!place) return file.startsWith("service/") ? [`${file}: its folder has no place in the order of service/`] : []
  const text = readFileSync(join(ROOT, file), "utf8")
  return importsOf(parseSync(file, text).program)
    .filter(({ value }) => value.startsWith(".") && !isData(value))
    .map(({ value, start }) => ({ target: posix.join(posix.dirname(file), value), start }))
    .filter(({ target }) => ![place, ...MAY_IMPORT[place]].some(allowed => target.startsWith(allowed)))
    .map(({ target, start }) => `${file}:${text.slice(0, start).split("\n").length}: ${place} may not import ${target}`)
}

/** The quoted names of imports, re-exports, `import()` and imported types. */
function importsOf(node) {
  if (typeof node !== "object" || node === null) return []
  const imports = /^(Import|Export|TSImportType)/.test(node.type) && typeof node.source?.value === "string"
  return imports ? [node.source] : Object.values(node).flatMap(importsOf)
}
