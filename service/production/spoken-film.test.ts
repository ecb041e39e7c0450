/*
 * Produces one small film three times in a test workspace and measures the result in its files.
 * The first run voices everything, the second only compiles, and the third follows an edit of one
 * sentence. Each run builds on what the previous one stored, so their order matters. Two shared
 * arrays record the stages and the voiced sentences of the current run.
 */
import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { readJson, writeJson } from "../base/common.ts"
import { peakOf, readSound } from "../narration/sound.fixture.ts"
import { getTtsProvider } from "../providers/speech/index.ts"
import { jobPath, readStoredJob } from "../workspace/jobs/job-store.ts"
import { readDurationCalibration } from "./estimates/duration-calibration.ts"
import { produce } from "./pipeline.ts"
import type { RunSettings } from "./run-settings.ts"
import { openTestWorkspace, writeScene } from "./work.fixture.ts"
import { createImportedStoryboardJob } from "./works/storyboard-import.ts"

// The workspace opens while this file loads, before the test runs; only what the call returns
// waits for the end.
after(openTestWorkspace())

type Span = { text: string; start: number; end: number }
const FPS = 24

test("a film speaks without any setting, where its index and its captions say; a new sentence costs only itself", async () => {
  // Three scenes but four sentences, which is why the first run expects four cache misses and four
  // calibration entries.
  const narrations = ["潮水来了。月亮拉着它。", "The tide turns.", "我们用 React 画。"]
  const component = { id: "scene.code", params: { module: "tide" } }
  const scenes = narrations.map((narration, i) => ({ id: `s${i}`, title: "潮", narration, component }))
  const settings = {
    width: 1280,
    height: 720,
    fps: FPS,
    brandOutro: "off",
    musicFile: "library:none",
    outroMusic: false,
  }
  const { id, settings: saved } = await createImportedStoryboardJob({
    storyboard: { contractVersion: 3, title: "潮", scenes },
    settings,
  })
  const inWork = (name: string) => join(jobPath(id), name)
  await mkdir(inWork("scenes"), { recursive: true })
  await writeScene(id, "tide", "#123456")

  const stages: string[] = []
  const voiced: string[] = []
  const ttsProvider: typeof getTtsProvider = (...given) => {
    const provider = getTtsProvider(...given)
    // A sentence is noted only after its synthesis has succeeded.
    return { ...provider, synthesizeOne: item => provider.synthesizeOne(item).then(() => voiced.push(item.text)) }
  }
  const make = (compileOnly = false) => {
    // The arrays are emptied in place because the callbacks and the assertions hold on to these
    // same objects.
    stages.length = voiced.length = 0
    // Drawn small, as a review draws it. By general speeds, these words would take longer than 12 s.
    const reviewCandidate = { ...saved, width: 320, height: 180, targetSeconds: 12 } as unknown as RunSettings
    const options = {
      fromStoryboard: true,
      compileOnly,
      reviewCandidate,
      onProgress: (stage: string) => stages.push(stage),
    }
    return produce(id, options, { ttsProvider, scheduleVerification: readStoredJob })
  }

  const { report, duration, importWarnings } = await make()
  assert.deepEqual([duration! < 12, importWarnings], [true, []])
  assert.deepEqual([report?.tts?.enginesUsed, report?.tts?.cache], [["system"], { hits: 0, misses: 4 }])
  assert.ok(stages.includes("正在生成配音"))
  assert.equal((await readDurationCalibration()).length, 4)

  const index = await readJson(inWork("timeline.json"))
  // One flat list lets the silence check below reach across the border between two scenes.
  const sentences: Span[] = index.scenes.flatMap((scene: any) => scene.sentences)
  const sound = readSound(inWork("preview.mp4"))
  for (const [i, { text, start, end }] of sentences.entries()) {
    // Speech must be heard within half a second of the stated start and still within the last 0.7
    // s before the stated end.
    assert.ok(peakOf(sound, start, start + 0.5) > 0.05 && peakOf(sound, end - 0.7, end) > 0.02, text)
    // The gap before each sentence must be nearly silent. One frame, about 0.042 s, is left out at
    // either side; for the first sentence the gap counts from zero.
    assert.ok(peakOf(sound, (sentences[i - 1]?.end ?? 0) + 1 / FPS, start - 1 / FPS) < 0.005, `before ${text}`)
  }
  const cues = [...readFileSync(inWork("captions.srt"), "utf8").matchAll(/00:00:(\d\d),(\d{3}) --> .*\n(.*)/g)]
  assert.equal(cues.map(cue => cue[3]).join(""), narrations.join(""))
  for (const [, seconds, milliseconds, text] of cues) {
    // A caption has to begin with a whole sentence, or the lookup finds nothing and the test
    // fails. Its start may differ from the index by less than one frame.
    const { start } = sentences.find(sentence => text.startsWith(sentence.text))!
    assert.ok(Math.abs(Number(`${seconds}.${milliseconds}`) - start) < 1 / FPS, text)
  }

  const { summary } = await make(true)
  assert.deepEqual([summary?.voice.newSentences, voiced, stages.includes("正在生成配音")], [0, [], false])

  const board = await readJson(inWork("storyboard.json"))
  // Only the first of this scene's two sentences changes. The second keeps its text and must not
  // be voiced again.
  board.scenes[0].narration = "潮水退下去很远了。月亮拉着它。"
  await writeJson(inWork("storyboard.json"), board)
  const changed = await make()
  assert.deepEqual(voiced, ["潮水退下去很远了。"])
  // Segments are counted by scene: two are reused, and the edited one is drawn anew.
  assert.deepEqual([changed.report?.segmentCache?.hits, changed.report?.segmentCache?.misses], [2, 1])
})
