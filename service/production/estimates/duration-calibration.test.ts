/*
 * Checks how measured speech is counted, grouped, stored and read back. The helpers build samples
 * and report sentences that agree in engine, voice, rate and language, so a test changes just the
 * field it is about. Storage tests work on real files in a temporary folder, because the line
 * endings and the exact stored bytes are part of what is checked.
 */
import assert from "node:assert/strict"
import { createHash } from "node:crypto"
import { appendFileSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, test } from "node:test"
import {
  appendDurationCalibrationSamples,
  type DurationSample,
  durationCalibrationFile,
  durationCalibrationFor,
  durationCharacterCount,
  readDurationCalibration,
} from "./duration-calibration.ts"

// A fresh folder per test keeps fingerprints stored by one test from being known in the next.
beforeEach(() => {
  process.env.PXN_DATA = mkdtempSync(join(tmpdir(), "sorvane-calibration-"))
})
afterEach(() => rmSync(process.env.PXN_DATA!, { recursive: true }))

const bucket = { engine: "system", voice: "Tingting", speechRate: 220, language: "zh" }
/**
 * With ten characters the pace is a tenth of the seconds. The overrides are spread last, so they
 * can replace any field.
 */
const sample = (fingerprint: string, actualSeconds: number, fields: object = {}): DurationSample => ({
  version: 1,
  recordedAt: "",
  ...bucket,
  characters: 10,
  actualSeconds,
  fingerprint,
  ...fields,
})
const spoken = (text: string, durationSeconds: unknown, fields: object = {}) => ({
  text,
  durationSeconds,
  engine: "system",
  voice: "Tingting",
  language: "zh",
  ...fields,
})

test("counts what is said, not the space between", () => {
  // The ideographic space and the byte order mark count as white space. The last character of the
  // second case is a surrogate pair and counts once, which gives 5 and not 6.
  const cases: [unknown, number][] = [
    ["a b\u3000c\ufeff\n", 3],
    ["潮水 2 次 𠮷", 5],
    [undefined, 0],
    [2024, 4],
  ]
  for (const [text, count] of cases) assert.equal(durationCharacterCount(text), count, String(text))
})

test("five different measurements of one kind give its pace", () => {
  const paces = [3, 2, 4, 2, 2.5, 3].map((seconds, i) => sample(`f${i}`, seconds))
  // None of these may count: the first repeats fingerprint f0, and the rest differ in version,
  // rate or language or have no characters. Their nine seconds would shift the median if one
  // slipped in.
  const others = [
    sample("f0", 9),
    sample("old", 9, { version: 2 }),
    sample("empty", 9, { characters: 0 }),
    sample("faster", 9, { speechRate: 221 }),
    sample("mixed", 9, { language: "mixed" }),
  ]
  assert.deepEqual(durationCalibrationFor([...paces.slice(0, 4), ...others], bucket), {
    calibrated: false,
    sampleCount: 4,
  })
  // The six paces sort to 0.2, 0.2, 0.25, 0.3, 0.3, 0.4, so the median is the mean of 0.25 and
  // 0.3. With the first five it is the middle one, 0.25.
  const { secondsPerCharacter, ...rest } = durationCalibrationFor([...paces, ...others], bucket)
  assert.deepEqual(rest, { calibrated: true, sampleCount: 6 })
  assert.ok(Math.abs(secondsPerCharacter! - 0.275) < 1e-9)
  assert.equal(durationCalibrationFor(paces.slice(0, 5), bucket).secondsPerCharacter, 0.25)
})

test("each measurement is recorded once, without its text", async () => {
  const options = { speechRate: 220, recordedAt: "2026-01-02T03:04:05.000Z" }
  // One reason for rejection per entry: no characters, no time, a time that is no number, no
  // engine, no language.
  const unusable = [
    spoken(" \n", 1),
    spoken("潮", 0),
    spoken("潮", "later"),
    spoken("潮", 1, { engine: undefined }),
    spoken("潮", 1, { language: "" }),
  ]
  assert.deepEqual(await appendDurationCalibrationSamples({ sentences: unusable }, options), [])
  assert.equal(existsSync(join(process.env.PXN_DATA!, "calibration")), false)

  const tide = spoken('潮水 "来" 了。', 1.23456789)
  // The copy of the sentence is dropped within the same call. A voice of null is stored as an
  // empty string and accepted, so two samples remain.
  const report = { sentences: [...unusable, tide, { ...tide }, spoken("潮", 1, { voice: null })] }
  const added = await appendDurationCalibrationSamples(report, options)
  // The fingerprint takes the seconds rounded to six places, while the stored line keeps them in
  // full.
  const identity = '["system","Tingting",220,"zh","潮水 \\"来\\" 了。",1.234568]'
  const fingerprint = createHash("sha256").update(identity).digest("hex")
  const line = `{"version":1,"recordedAt":"${options.recordedAt}","engine":"system","voice":"Tingting","speechRate":220,"language":"zh","characters":7,"actualSeconds":1.23456789,"fingerprint":"${fingerprint}"}`
  const stored = readFileSync(durationCalibrationFile(), "utf8")
  assert.equal(stored.split("\n")[0], line)
  assert.ok(stored.endsWith("}\n"))
  assert.deepEqual([added.length, added[1].voice], [2, ""])
  assert.deepEqual(await readDurationCalibration(), added)
  assert.deepEqual(await appendDurationCalibrationSamples(report, options), [])
  await assert.rejects(appendDurationCalibrationSamples(report, { speechRate: 0 }), { message: "配音语速必须是正数" })
})

test("broken and foreign lines cost only themselves", async () => {
  const file = join(process.env.PXN_DATA!, "other.jsonl")
  assert.deepEqual(await readDurationCalibration(file), [])
  const good = [sample("a", 1), sample("b", 2)]
  // Only the fifth of these is a sample of the current version. The others are no sample, no JSON,
  // or of version 2.
  const lines = ["null", "[]", "{", "", JSON.stringify(good[0]), JSON.stringify(sample("c", 1, { version: 2 }))]
  writeFileSync(file, `${lines.join("\n")}\r\n${JSON.stringify(good[1])}\n`)
  // This imitates an append that stopped halfway and left no line break. The sample added next
  // must still start on its own line.
  appendFileSync(file, '{"version":1,"engine":"sys')
  assert.deepEqual(await readDurationCalibration(file), good)

  const [added] = await appendDurationCalibrationSamples({ sentences: [spoken("潮", 1)] }, { speechRate: 220, file })
  assert.deepEqual(await readDurationCalibration(file), [...good, added])
  // A missing file reads as empty, but any other failure has to reach the caller.
  await assert.rejects(readDurationCalibration(process.env.PXN_DATA!), { code: "EISDIR" })
})
