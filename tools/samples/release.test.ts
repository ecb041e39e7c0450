/*
 * Tests the catalogue's bookkeeping and the release plan. The first two tests share one index file
 * in a scratch folder: the first fills it through concurrent `changeEntries` calls, and the second
 * measures lengths against the entries left there, so they must run in this order. The last test
 * leaves the scratch folder alone and compares `publishPlan` with the real catalogue, whose files
 * must therefore be on disk.
 */
import assert from "node:assert/strict"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { readJson, writeJson } from "../../service/base/common.ts"
import { scratchFolder } from "../../service/base/disk/scratch.fixture.ts"
import { sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { changeEntries } from "./catalogue.ts"
import { publishPlan } from "./publish-plan.ts"
import { syncSampleDurations } from "./sync-durations.ts"

const folder = scratchFolder("sorvane-release-")
const [indexFile, evidenceFile] = [join(folder, "index.json"), join(folder, "evidence.json")]

test("makers who enter their films at the same moment lose none, and the numbers ascend", async () => {
  // Out of order on purpose, to show the sorting. Only S001 and S002 have a length, which the next
  // test needs for its different cases.
  const entries = [{ no: "S004" }, { no: "S002", approxSeconds: 60 }, { no: "S003" }, { no: "S001", approxSeconds: 60 }]
  // All calls start before any is awaited, so a read and write without mutual exclusion would lose
  // entries.
  await Promise.all(entries.map(entry => changeEntries([{ ...entry, language: "zh" }], indexFile)))
  const numbers = (await readJson(indexFile)).samples.map(({ no }: { no: string }) => no)
  assert.deepEqual(numbers, ["S001", "S002", "S003", "S004"])
})

test("a length is corrected when it is more than 3 s off, and written only when asked", async () => {
  // At 100 frames a second these are 63.00, 63.27 and 1.00 s. Against 60 s, S001 is exactly 3 s
  // off and stays, while S002 is over and gets corrected. S003 has no length to compare with, and
  // S004 has no evidence at all.
  const frames = { S001: 6300, S002: 6327, S003: 100 }
  for (const [no, totalFrames] of Object.entries(frames)) {
    await writeJson(join(folder, no, "timeline.json"), { totalFrames, fps: 100 })
  }
  const evidence = Object.keys(frames).map(no => ({ no, file: `${no}/timeline.json` }))
  await writeJson(evidenceFile, evidence)
  const before = await readFile(indexFile, "utf8")
  const statuses = (await syncSampleDurations({ indexFile, evidenceFile })).samples.map(({ status }) => status)
  assert.deepEqual(statuses, ["within-threshold", "corrected", "no-baseline", "missing-evidence"])
  // Without `write` the file must be unchanged to the byte, although a correction was reported.
  assert.equal(await readFile(indexFile, "utf8"), before)
  await syncSampleDurations({ indexFile, evidenceFile, write: true })
  // The pattern has one group, so `$163.3` means group 1 followed by `63.3`, the 63.27 s rounded
  // to a tenth. Comparing the whole text also proves that nothing else moved.
  assert.equal(await readFile(indexFile, "utf8"), before.replace(/("S002","approxSeconds":)60/, "$163.3"))

  // Each pair is a bad evidence file and the message it must cause: not a list, the same film
  // twice, a language other than the main one, and a file of the wrong kind.
  const refused: [unknown, RegExp][] = [
    [{}, /时长证据必须是数组/],
    [[evidence[0], evidence[0]], /S001: 不存在、重复/],
    [[{ ...evidence[0], language: "en" }], /只记录主语言/],
    [[{ no: "S001", file: "index.json" }], /证据必须是完整视频或 timeline.json/],
  ]
  for (const [given, message] of refused) {
    await writeJson(evidenceFile, given)
    await assert.rejects(syncSampleDurations({ indexFile, evidenceFile, write: true }), message)
  }
})

test("a release would hold every verified film with all its files, and no other", async () => {
  const { items, skipped, target } = await publishPlan({ cdnBase: "https://cdn.example//" })
  const verified = (await sampleEntries()).filter(({ license }) => license?.verified)
  // A module that is also a template has no `.tsx` of its own in the film's folder, so five
  // modules of which two are templates must give three files.
  assert.deepEqual(
    items.map(({ no, files }) => [no, files.filter(({ target }) => target.endsWith(".tsx")).length]),
    verified.map(({ no, modules, templates = [] }) => [no, modules.length - templates.length]),
  )
  // Fails for null as well as for 0, so a file that is missing or empty is caught.
  assert.ok(items.every(({ files }) => files.every(({ bytes }) => bytes)))
  assert.equal(skipped.length, (await sampleEntries()).length - verified.length)
  assert.equal(target.videoBase, "https://cdn.example/samples-v1")
  // Adding planned and skipped makes the count independent of whether the film's licence is
  // verified.
  const planned = async (no: string) => (await publishPlan({ only: [no] })).totals
  const [padded, short] = [await planned(" s095"), await planned("S95")]
  assert.deepEqual([padded.samples + padded.skipped, short.samples + short.skipped], [1, 0])
})
