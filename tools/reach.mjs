// Which tests a change can reach: through imports, through the programs and pages that a test starts, and through the
// files that these read. Who starts or reads something names it in quotes. Rather a test too many than one too few.
import { execFileSync } from "node:child_process"
import { readFileSync } from "node:fs"
import { basename, join } from "node:path"
import { nodeOptions, PROGRAMS, ROOT, sources } from "./esbuild.mjs"

/** They build and run every test. */
const EVERYTHING = /^(package(-lock)?\.json|tsconfig\.json|tools\/(build\/)?[\w-]+\.mjs)$/

const CODE = /\.(tsx?|m?js)$/

/** What differs from the last commit, whether git knows it or not. */
export function changedFiles() {
  const git = (...args) => execFileSync("git", args, { cwd: ROOT, encoding: "utf8" }).split("\0").filter(Boolean)
  return [
    ...git("diff", "--name-only", "--no-renames", "-z", "HEAD"),
    ...git("ls-files", "--others", "--exclude-standard", "-z"),
  ]
}

/** Answers a question: whether that test depends on that file. */
export async function reachOf(tests) {
  const started = startedByName()
  const imports = await importGraph([...tests, ...started.flatMap(({ entries }) => entries)])
  const texts = new Map([...imports.keys()].map(file => [file, readFileSync(join(ROOT, file), "utf8")]))
  /** A path may be quoted whole or piece by piece. */
  const naming = path => {
    const quoted = new RegExp(`["'\`/]${path.replaceAll(".", "\\.").replaceAll("/", "[\"'`, /]+")}["'\`/]`)
    return new Set([...texts].filter(([, text]) => quoted.test(text)).map(([file]) => file))
  }
  for (const { name, entries } of started) for (const file of naming(name)) imports.get(file).push(...entries)
  // Modules that are compiled for a page when it is opened.
  for (const [file, text] of texts) {
    for (const [, path] of text.matchAll(/"([\w./-]+\/[\w.-]+\.tsx?)"/g))
      if (imports.has(path)) imports.get(file).push(path)
  }

  const reached = new Map(tests.map(test => [test, new Set([test])]))
  for (const seen of reached.values()) {
    for (const file of seen) for (const target of imports.get(file)) seen.add(target)
  }
  const readers = new Map()
  const readersOf = file => {
    // Code is read by its path, to be compiled for a page; data by way of the room that it lies in.
    const isCode = CODE.test(file) && imports.has(file) && !file.startsWith("templates/")
    const name = isCode ? file : file.split("/")[0]
    if (!readers.has(name)) readers.set(name, [...naming(name)])
    return readers.get(name)
  }
  return (test, file) => {
    const seen = reached.get(test)
    return EVERYTHING.test(file) || seen.has(file) || readersOf(file).some(reader => seen.has(reader))
  }
}

/** What runs without being imported, by the name under which it is started. */
function startedByName() {
  const pages = sources(file => /^web[\\/].*\.ts$/.test(file) && !/\.(test|fixture)\.ts$/.test(file))
  return [
    ...PROGRAMS.map(file => ({ name: basename(file).replace(/\.ts$/, ".js"), entries: [file] })),
    { name: "sorvane.mjs", entries: ["cli/sorvane.ts"] },
    { name: "dist/web", entries: pages },
    { name: "workbench-files.json", entries: pages },
    { name: "live-player", entries: ["player/entry.tsx"] },
    { name: "picture/index.tsx", entries: ["picture/index.tsx"] },
  ]
}

/** The files that each file imports; types are none. */
async function importGraph(entryPoints) {
  const aliases = { remotion: "./engine/timeline/index.ts", "@remotion/three": "./engine/three/index.ts" }
  const { alias, ...options } = nodeOptions(entryPoints, "dist")
  const { build } = await import("esbuild")
  const { metafile } = await build({ ...options, alias: { ...alias, ...aliases }, metafile: true, write: false })
  const plain = path => path.replace(/^page-code:| with \{.*$/g, "")
  const graph = new Map()
  for (const [file, { imports }] of Object.entries(metafile.inputs)) {
    const targets = imports.filter(({ external }) => !external).map(({ path }) => plain(path))
    graph.set(plain(file), [...(graph.get(plain(file)) ?? []), ...targets])
  }
  return graph
}
