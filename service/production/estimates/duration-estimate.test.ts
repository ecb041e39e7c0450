/*
 * Checks the estimates for a narration, for a scene and for the writing budget. Records and voice
 * catalog are passed in, so the results do not depend on what this machine has measured or
 * installed. Expected seconds follow from two rules: three characters a second at rate 220 without
 * calibration, and the measured pace plus silence with it.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type DurationBucket, type DurationSample, durationCharacterCount } from "./duration-calibration.ts"
import { durationInstruction, estimateNarrationDuration, estimateSceneDuration } from "./duration-estimate.ts"

const settings = { voice: "auto", speechRate: 220, sentenceGapSeconds: 0.5 }
const voiceCatalog = {
  voices: [
    { id: "Tingting", name: "", engine: "system", language: "zh" as const },
    { id: "Samantha", name: "", engine: "system", language: "en" as const },
  ],
}
const chinese = { engine: "system", voice: "Tingting", speechRate: 220, language: "zh" }

/**
 * The default of five is just enough to calibrate a bucket. The language in the fingerprint keeps
 * the samples of two languages apart, and the pace comes out as given because seconds are derived
 * from 100 characters.
 */
const measured = (bucket: DurationBucket, secondsPerCharacter: number, count = 5): DurationSample[] =>
  Array.from({ length: count }, (_, i) => ({
    version: 1,
    recordedAt: "",
    ...bucket,
    characters: 100,
    actualSeconds: 100 * secondsPerCharacter,
    fingerprint: `${bucket.language}${i}`,
  }))

const estimate = (text: string, records: DurationSample[] = [], changes: object = {}) =>
  estimateNarrationDuration(text, { ...settings, ...changes }, { records, voiceCatalog })

test("without measurements a narration lasts as long as its characters", async () => {
  // Fifteen characters with punctuation, so twice the text is 30 characters and lasts 10 seconds
  // at rate 220, or 5 at rate 440. The English case has 21 characters without spaces, which makes
  // 7 seconds.
  const fifteen = "潮水一天涨落两次，月亮拉着它。"
  const cases: [string, number, number, number][] = [
    [fifteen + fifteen, 220, 10, 2],
    [`${fifteen}\n ${fifteen}`, 220, 10, 2],
    [fifteen + fifteen, 440, 5, 2],
    ["The tide rises. It falls.", 220, 7, 2],
    ["2024 年用 AI 写文稿。", 220, 4, 1],
    ["", 220, 0, 0],
  ]
  for (const [text, speechRate, seconds, sentences] of cases) {
    const found = await estimate(text, [], { speechRate })
    assert.ok(Math.abs(found.estimatedSeconds - seconds) < 1e-9, `${text}: ${found.estimatedSeconds}`)
    assert.deepEqual([found.segments.length, found.usedCalibration, found.calibrated], [sentences, false, false])
  }
  // An empty text has no sentence, so padding and sample count must be 0 and not the padding of
  // one scene or the minimum of an empty list.
  assert.deepEqual(await estimate(""), {
    characters: 0,
    synthesisSeconds: 0,
    paddingSeconds: 0,
    estimatedSeconds: 0,
    sampleCount: 0,
    calibrated: false,
    usedCalibration: false,
    calibrationBuckets: [],
    segments: [],
  })
  await assert.rejects(estimate("潮", [], { speechRate: "fast" }), { message: "配音语速必须是正数" })
})

test("measured kinds of sentences take their own pace and the silence around them", async () => {
  // Chinese reaches the minimum of five samples, while English stays one short and keeps the plain
  // rate.
  const records = [...measured(chinese, 0.3), ...measured({ ...chinese, voice: "Samantha", language: "en" }, 0.1, 4)]
  const text = "潮水一天涨落两次，月亮拉着它。潮水一天涨落两次，月亮拉着它！"
  const both = await estimate(text, records)
  // Thirty characters at 0.3 make 9 seconds, then come the 1.15 of scene padding and one gap of
  // 0.5 between the two sentences.
  assert.ok(Math.abs(both.estimatedSeconds - (9 + 1.15 + 0.5)) < 1e-9)
  // Both sentences are of one kind and share a single bucket.
  assert.deepEqual([both.calibrated, both.sampleCount, both.calibrationBuckets.length], [true, 5, 1])

  const [first, second] = ["潮水来了。", "The tide is here."]
  const mixed = await estimate(`${first}${second}`, records)
  // The uncalibrated sentence is counted at three characters a second, although its neighbour uses
  // a measured pace.
  const english = durationCharacterCount(second) / 3
  assert.ok(Math.abs(mixed.synthesisSeconds - (5 * 0.3 + english)) < 1e-9)
  assert.ok(Math.abs(mixed.estimatedSeconds - mixed.synthesisSeconds - 1.65) < 1e-9)
  // One calibrated kind is enough to use calibration but not to call the whole estimate
  // calibrated. The sample count is that of the weakest kind, 4.
  assert.deepEqual([mixed.calibrated, mixed.usedCalibration, mixed.sampleCount], [false, true, 4])
  assert.deepEqual(
    mixed.calibrationBuckets.map(({ voice, language, calibrated }) => [voice, language, calibrated]),
    [
      ["Tingting", "zh", true],
      ["Samantha", "en", false],
    ],
  )
  // A rate that differs by one is another bucket, so none of the samples apply.
  assert.equal((await estimate(text, records, { speechRate: 221 })).usedCalibration, false)
})

test("a clip lasts as long as it is shown, every other scene as long as its words", async () => {
  const media = { durationSeconds: 12 } as any
  // Only the asset "v" can be resolved. Its 12 seconds minus the start at 2 leave the 10 expected
  // below.
  const options = { records: [], voiceCatalog, resolveAsset: (id?: string) => (id === "v" ? media : undefined) }
  const clip = { assetId: "v", startSeconds: 2 }
  const words = [{ text: "潮水" }, {}, { text: "来。" }]
  // The second case would take 30 seconds to say, yet the clip decides, and duration.mode outranks
  // durationMode there and in the third. The last has a clip but no mode, so its joined sentences
  // count: four characters, or 4/3 seconds.
  const cases: [Parameters<typeof estimateSceneDuration>[0], string, number][] = [
    [{ narration: "", durationMode: "clip", clip }, "clip", 10],
    [{ narration: "潮".repeat(90), duration: { mode: "clip" }, durationMode: "narration", clip }, "clip", 10],
    [{ narration: "潮水来", duration: { mode: "fixed" }, durationMode: "clip", clip }, "narration", 1],
    [{ sentences: words, clip }, "narration", 4 / 3],
  ]
  for (const [scene, source, seconds] of cases) {
    const found = await estimateSceneDuration(scene, settings, options)
    assert.deepEqual([found.durationSource, found.estimatedSeconds], [source, seconds], JSON.stringify(scene))
  }
  // A clip scene whose asset cannot be resolved is an error and does not fall back to the length
  // of the words.
  const lost = estimateSceneDuration({ durationMode: "clip", clip: { assetId: "w" } }, settings, options)
  await assert.rejects(lost, { message: "clip 幕需要已导入的视频素材" })
})

test("authors are told how much to write", () => {
  assert.match(
    durationInstruction(60),
    /^正文预算约 60\.0 秒；建议 5 幕，总旁白约 144 个中文字符，.+。\n短片优先.+精确秒数。$/,
  )
  // One second above the upper limit, and thrown at once because this function is not async.
  assert.throws(() => durationInstruction(1801), /0～1800 秒/)
})
