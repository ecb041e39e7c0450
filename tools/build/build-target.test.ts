/*
 * Bundles a two-file program whose second file is loaded on demand, and checks the result both in
 * this process, which keeps an early build loaded, and in freshly started ones. All steps share
 * one temporary folder and its stamp.
 */
import assert from "node:assert/strict"
import { execFile } from "node:child_process"
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { after, test } from "node:test"
import { pathToFileURL } from "node:url"
import { promisify } from "node:util"

/**
 * Resolved against the working directory, so the tests must start from the repository root.
 */
const { buildTarget } = await import(pathToFileURL(resolve("tools/build/build-target.mjs")).href)
const root = mkdtempSync(join(tmpdir(), "sorvane-build-"))
after(() => rmSync(root, { recursive: true, force: true }))

writeFileSync(join(root, "package.json"), '{"type":"module"}')
writeFileSync(join(root, "main.js"), 'export const late = async () => (await import("./late.js")).word')
const say = (word: string) => writeFileSync(join(root, "late.js"), `export const word = "${word}"`)
const options = { absWorkingDir: root, entryPoints: ["main.js"], outdir: "dist", chunkNames: "chunks/[name]-[hash]" }
const build = () => buildTarget("main", { ...options, bundle: true, splitting: true, format: "esm" })
const main = pathToFileURL(join(root, "dist", "main.js")).href
/**
 * A new process is needed because this one has already cached `main.js`.
 */
const start = async () => {
  const script = `console.log(await (await import("${main}")).late())`
  return (await promisify(execFile)(process.execPath, ["--input-type=module", "-e", script])).stdout.trim()
}
/** A source that was saved in the moment of a build is built once more. */
const settle = async () => {
  while (await build());
}

test("a running program keeps its build, a new one gets the next, and nothing is built twice", async () => {
  say("first")
  await settle()
  // Only the entry is loaded here; its chunk is first asked for after the next build.
  const running = await import(main)
  say("second")
  // Both calls read the old stamp before either writes a new one, so both build.
  assert.deepEqual(await Promise.all([build(), build()]), [true, true])
  assert.deepEqual([await running.late(), await start()], ["first", "second"])

  await settle()
  assert.equal(await build(), false)
  // Only the time changes, not the content, yet the recorded version includes it.
  utimesSync(join(root, "late.js"), 1, 1)
  assert.equal(await build(), true)
  await settle()
  // A missing output no longer matches its recorded version, so the chunk is made again.
  rmSync(join(root, "dist", "chunks"), { recursive: true })
  assert.equal(await build(), true)
  assert.equal(await start(), "second")
})
