// Builds the tests and runs them: node tools/test.mjs [--no-build] [--changed] [part of a path ...]
// With --no-build the programs in dist/ stay as they are, also when their sources have changed. With --changed only those
// tests run that what differs from the last commit can reach.
// Tests that reach neither files nor processes share one process; every other file has its own, several side by side.
import { mkdirSync, rmSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { buildNode, ROOT, sources } from "./esbuild.mjs"
import { runTestFiles } from "./test-pool.mjs"

const LONGEST = /^(desktop|cli|engine\/render|service\/(checks|opening|production))\/|^templates\/samples\.test/

/** It grows with the library: its films are shared out to as many processes. */
const IN_PARTS = { "templates/samples.test.ts": 4 }

const wanted = process.argv.slice(2).filter(arg => !["--no-build", "--changed"].includes(arg))
let files = sources(file => /\.test\.tsx?$/.test(file) && (!wanted.length || wanted.some(part => file.includes(part))))
if (!files.length) {
  console.error(`no test file matches ${wanted.join(" ")}`)
  process.exit(1)
}
if (process.argv.includes("--changed")) {
  const { changedFiles, reachOf } = await import("./reach.mjs")
  const [changed, isReached] = [changedFiles(), await reachOf(files)]
  const all = files.length
  files = files.filter(test => changed.some(file => isReached(test, file)))
  console.log(`# ${changed.length} changed files reach ${files.length} of ${all} test files`)
  if (!files.length) process.exit()
}

if (!process.argv.includes("--no-build")) await import("./build.mjs")
const folder = join("dist", `tests-${process.pid}`)
try {
  const { metafile } = await buildNode(files, folder, { metafile: true })
  hideAgentTools()
  process.env.SORVANE_TEST_SHARED = join(ROOT, folder, "shared")
  process.exitCode = (await run(metafile)) ? 0 : 1
} finally {
  rmSync(join(ROOT, folder), { recursive: true, force: true })
}

/** The developer's own would spend their money and edit files. A test that needs one puts its stand-in before these. */
function hideAgentTools() {
  const bin = join(ROOT, folder, "bin")
  mkdirSync(bin)
  for (const name of ["codex", "claude", "gemini"]) {
    const refusal = `echo "Tests do not start ${name}: not logged in" >&2`
    writeFileSync(join(bin, name), `#!/bin/sh\n${refusal}\nexit 1\n`, { mode: 0o755 })
  }
  process.env.PATH = bin + delimiter + process.env.PATH
}

function run(metafile) {
  const groups = { pure: [], alone: [], browser: [] }
  for (const [path, { entryPoint: name }] of Object.entries(metafile.outputs)) {
    if (!files.includes(name)) continue
    const parts = Array.from({ length: IN_PARTS[name] ?? 1 }, (_, at) => `${at + 1}/${IN_PARTS[name] ?? 1}`)
    const group = groups[kindOf(path, metafile)]
    for (const part of parts) {
      group.push({ name: parts.length > 1 ? `${name} ${part}` : name, path, env: { SORVANE_TEST_PART: part } })
    }
  }
  if (groups.pure.length > 1) {
    const all = join(folder, "pure.test.js")
    const imports = groups.pure.map(({ path }) => `import "./${path.slice(folder.length + 1)}"\n`)
    writeFileSync(join(ROOT, all), imports.join(""))
    groups.pure = [{ name: `${imports.length} files that reach neither files nor processes`, path: all }]
  }
  // The long ones first: the short ones fill the gaps at the end.
  const isLong = ({ name }) => Number(LONGEST.test(name))
  const ordered = [...groups.browser.sort((a, b) => isLong(b) - isLong(a)), ...groups.pure, ...groups.alone]
  // Reading the source maps costs every process half a second: they are for whoever asks for certain tests.
  return runTestFiles(ordered, { cwd: ROOT, nodeArgs: wanted.length ? ["--enable-source-maps"] : [] })
}

/** A test that draws takes several cores; one that only touches files or small processes takes part of one. */
function kindOf(entry, { outputs }) {
  const seen = new Set([entry])
  let kind = "pure"
  for (const path of seen) {
    const output = outputs[path]
    if (!output) continue
    for (const input of Object.keys(output.inputs)) {
      if (/^(engine\/render\/|tools\/test-page)/.test(input)) return "browser"
    }
    for (const { path: imported, external } of output.imports) {
      if (!external) seen.add(imported)
      else if (/^(node:)?(fs|child_process|http|net|worker_threads)\b/.test(imported)) kind = "alone"
    }
  }
  return kind
}
