// Builds the tests and runs them: node tools/test.mjs [--no-build] [part of a path ...]
// With --no-build the programs in dist/ stay as they are, also when their sources have changed.
// Tests that reach neither files nor processes share one process; every other file has its own, several side by side.
import { spawnSync } from "node:child_process"
import { rmSync, writeFileSync } from "node:fs"
import { availableParallelism } from "node:os"
import { join } from "node:path"
import { buildNode, ROOT, sources } from "./esbuild.mjs"

const wanted = process.argv.slice(2).filter(arg => arg !== "--no-build")
const files = sources(
  file => /\.test\.tsx?$/.test(file) && (!wanted.length || wanted.some(part => file.includes(part))),
)
if (!files.length) {
  console.error(`no test file matches ${wanted.join(" ")}`)
  process.exit(1)
}

if (!process.argv.includes("--no-build")) await import("./build.mjs")
const folder = join("dist", `tests-${process.pid}`)
try {
  const { metafile } = await buildNode(files, folder, { metafile: true })
  process.exitCode = run(metafile)
} finally {
  rmSync(join(ROOT, folder), { recursive: true, force: true })
}

function run(metafile) {
  const groups = { pure: [], alone: [], browser: [] }
  for (const [path, output] of Object.entries(metafile.outputs)) {
    if (files.includes(output.entryPoint)) groups[kindOf(path, metafile)].push(path)
  }
  if (groups.pure.length > 1) {
    const all = join(folder, "pure.test.js")
    writeFileSync(join(ROOT, all), groups.pure.map(path => `import "./${path.slice(folder.length + 1)}"\n`).join(""))
    groups.pure = [all]
  }
  const cores = availableParallelism()
  const light = test([...groups.pure, ...groups.alone], cores)
  const heavy = test(groups.browser, Math.max(1, Math.floor(cores / 3)))
  return light || heavy
}

function test(paths, concurrency) {
  if (!paths.length) return 0
  const args = ["--enable-source-maps", "--test", `--test-concurrency=${concurrency}`, ...paths]
  return spawnSync(process.execPath, args, { cwd: ROOT, stdio: "inherit" }).status ?? 1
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
