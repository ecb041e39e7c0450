/*
 * Runs `doctor` against an empty data folder and the real machine, which must have `node`,
 * `ffmpeg` and `ffprobe` for the test to pass. Of the other commands only the listing is checked.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { doctor } from "./environment-check.ts"

const data = mkdtempSync(join(tmpdir(), "sorvane-doctor-"))
// Set before `doctor` is called, so that the test does not work on the user's own data.
process.env.PXN_DATA = data
after(() => rmSync(data, { recursive: true }))

test("missing tools are reported and stop nothing", async () => {
  const { checks, ready, providers, optional, neuralAvailable } = await doctor()
  assert.deepEqual(
    checks.map(({ name }) => name),
    ["node", "ffmpeg", "ffprobe", "pdftotext", "codex", "say"],
  )
  assert.deepEqual(
    checks.slice(0, 3).map(({ ok }) => ok),
    [true, true, true],
  )
  assert.equal(
    ready,
    checks.every(({ ok }) => ok),
  )
  assert.deepEqual([Object.keys(providers), Array.isArray(optional)], [["llm", "tts", "extract"], true])
  assert.equal(neuralAvailable, false)
  // Unlike a missing command, a provider probe that throws makes the whole call reject.
  const broken = async () => {
    throw new Error("broken")
  }
  await assert.rejects(doctor({ llmInspect: broken }), /broken/)
})
