/*
 * Times small boards with substitute speech engines and checks scene lengths, caption frames,
 * sound files and, above all, what had to be voiced. The speaking commands and a small local
 * server append the sentences they get to one log, which `taken` reads and deletes. A test that
 * leaves lines there would pass them on to the next look, so several end by emptying it. Speech
 * stays in the cache between the calls of a test, and many assertions rest on that.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { once } from "node:events"
import { appendFileSync, existsSync, readdirSync, readFileSync, rmSync, statSync, truncateSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { test } from "node:test"
import type { TimedScene } from "../../contracts/film/project.ts"
import { writeJson } from "../base/common.ts"
import { publicDir, voiceCacheDir } from "../base/disk/paths.ts"
import {
  commandTts,
  installModel,
  installVoiceEnvironment,
  speechFolder,
  tone,
} from "../providers/speech/engines.fixture.ts"
import { sceneSentences } from "../scenes/board/render-board.ts"
import { sentenceTimingMap } from "../scenes/compile/definition-timing.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { ALIGNER } from "./alignment.ts"
import { fallbackWarnings } from "./narration-report.ts"
import { makeTimedScenes, type NarrationReport } from "./timed-scenes.ts"
import { wavSamples } from "./wav.ts"

const root = speechFolder()
const JOB = "20260101000000-abcdef"
const log = join(root, "said")

/** The lines that were added since the last look. */
function taken(file: string): string[] {
  // Sorted, since sentences are spoken side by side and may reach the log in any order.
  const lines = existsSync(file) ? readFileSync(file, "utf8").split("\n").filter(Boolean) : []
  rmSync(file, { force: true })
  return lines.sort()
}

/** Two seconds for every sentence but one that says "坏". */
const speaker = (fallback = false) =>
  commandTts(`t=$(cat); echo "$t" >> "$2"; case "$t" in *坏*) exit 1;; esac; ${tone(2)}`, {
    more: [log, "{rate}"],
    fallback,
  })

/**
 * Times a board with scene ids s0, s1 and so on, at 30 frames a second. Later settings replace the
 * defaults, and a scene given as an object can set fields such as `durationMode`.
 */
async function time(
  narrations: (string | { narration: string })[],
  settings: object = {},
  options: object = {},
  jobId = JOB,
) {
  const scenes = narrations.map((given, i) => {
    const fields = typeof given === "string" ? { narration: given } : given
    return { id: `s${i}`, title: "", sentences: sceneSentences(fields.narration), ...fields } as any
  })
  // Filled by `onReport` during the call, hence the assertion to the compiler.
  let report!: NarrationReport
  const all = { fps: 30, narration: true, voice: "auto", speechRate: 220, tts: speaker(), ...settings }
  const timed = await makeTimedScenes({ scenes }, all, jobId, { ...options, onReport: given => (report = given) })
  return { timed, report }
}

const spans = ({ sentenceCaptions = [] }: TimedScene) => sentenceCaptions.map(one => [one.startFrame, one.endFrame])
const fileOf = ({ audioSrc }: TimedScene) => join(publicDir(), audioSrc)

test("a scene is as long as its sentences, gaps, pauses and hold, and only what has changed is voiced", async () => {
  const board = ["涨潮了。退潮了。", "涨潮了。", ""]
  const first = await time(board)
  // The silence around the voice is 1.15 s, a gap 0.25 s. Two sentences of 2 s give 5.4 s or 162
  // frames; one gives 3.15 s, which is 94.5 frames and rounds up to 95; the empty scene keeps its
  // 1.15 s, 34.5 frames, as 35.
  assert.deepEqual(
    first.timed.map(scene => scene.durationInFrames),
    [162, 95, 35],
  )
  assert.deepEqual(spans(first.timed[0]), [
    [12, 72],
    [80, 140],
  ])
  // Three sentences but two texts: the repeated one counts as a hit and is spoken once.
  assert.deepEqual([first.report.cache, taken(log)], [{ hits: 1, misses: 2 }, ["涨潮了。", "退潮了。"]])

  const untouched = statSync(fileOf(first.timed[1])).mtimeMs
  // The pause belongs to the last sentence of the first scene and still counts there.
  const sentencePauses = { [sceneSentences("退潮了。")[0].id]: 0.5 }
  const paused = await time(board, { sentencePauses, sceneHolds: { s1: 1 } })
  // In samples at 48 kHz: 1.15 s of surrounding silence, two sentences of 2 s, the gap of 0.25 s
  // and the pause of 0.5 s.
  assert.equal(await wavSamples(fileOf(paused.timed[0])), 55_200 + 2 * 96_000 + 12_000 + 24_000)
  // A hold lengthens the scene by 30 frames but is no part of its sound: 4.15 s make 125 frames,
  // and the file is not written again.
  assert.deepEqual([paused.timed[1].durationInFrames, statSync(fileOf(paused.timed[1])).mtimeMs], [125, untouched])
  await time(["涨潮了。起风了。"])
  assert.deepEqual(taken(log), ["起风了。"])

  // Cuts short both the cached sentences and a finished scene file, which must each be noticed.
  for (const name of readdirSync(voiceCacheDir())) truncateSync(join(voiceCacheDir(), name), 5000)
  truncateSync(fileOf(first.timed[1]), 5000)
  const mended = await time(board)
  assert.deepEqual([mended.timed, taken(log).length], [first.timed, 2], "files that were cut short are made again")
  assert.equal(await wavSamples(fileOf(mended.timed[1])), 151_200)
})

test("another speech rate does not ask a command or a service again that never heard the rate", async t => {
  const sound = execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "sine=d=2", "-f", "wav", "-"])
  const server = createServer((request, response) => {
    appendFileSync(log, "Slow down.\n")
    // Answers once the request has been read to its end.
    request.resume().on("end", () => response.end(sound))
  }).listen(0, "127.0.0.1")
  await once(server, "listening")
  // Connections kept alive would otherwise hold the server open after the test.
  t.after(() => server.close().closeAllConnections())
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const openaiSpeech = { baseUrl, model: "m", voice: "v", format: "wav" }
  const engines = [
    commandTts(`cat >> "$2"; echo >> "$2"; ${tone(2)}`, { more: [log] }),
    { engine: "openai-speech", openaiSpeech, fallback: false },
  ]
  for (const tts of engines) {
    await time(["Slow down."], { tts })
    const { report } = await time(["Slow down."], { tts, speechRate: 330 })
    // The rate of 330 is 1.5 times the 220 of the first call, so the 2 s are played in about 1.33
    // s.
    assert.ok(Math.abs(report.sentences[0].durationSeconds - 2 / 1.5) < 0.05)
    // One line for two calls: the second rate was applied to sound that was already there.
    assert.deepEqual(taken(log), ["Slow down."])
  }
})

test("a fixed length cuts the narration, and scene code still finds every sentence", async () => {
  const fixed = (fixedSeconds: number) => ({ narration: "一。二。三。", durationMode: "fixed", fixedSeconds })
  // The sentences start at frames 12, 80 and 147. A length of 3 s ends at frame 90 in spite of the
  // hold of 2 s, and one of 0.2 s ends at frame 6, before anything is said, so it has no caption.
  const { timed } = await time([fixed(3), fixed(0.2)], { sceneHolds: { s0: 2 } })
  assert.deepEqual(
    timed.map(scene => [scene.durationInFrames, scene.captions.at(-1)?.endFrame]),
    [
      [90, 90],
      [6, undefined],
    ],
  )
  for (const scene of timed) assert.equal(Object.keys(sentenceTimingMap(scene, 30)).length, 3)
  taken(log)
})

test("a sentence that fails is left to the system voice, or fails the film and leaves nothing", async t => {
  t.mock.method(console, "warn", () => {})
  await assert.rejects(time(["好的。坏了。"]), /句子「坏了。」：命令退出 1/)
  // Only finished files may remain, named by the 24 characters of a cache key; a leftover under
  // another name would show here.
  assert.deepEqual(
    readdirSync(voiceCacheDir()).filter(name => !/^\w{24}(\.base)?\.wav$/.test(name)),
    [],
  )
  const { report } = await time(["好的。坏了。"], { tts: speaker(true) })
  assert.deepEqual(
    [report.enginesUsed, report.fallback, report.sentences[1].voice],
    [["custom-command", "system"], true, "Tingting"],
  )
  // Only the sentence that fell back is named, with its scene.
  const [warning, ...others] = fallbackWarnings(report)
  assert.deepEqual([warning.params, others], [{ sentences: "s0 “坏了。”" }, []])
  taken(log)
})

test("the command of a recorded narration finds its sentences and is never run", async () => {
  // Puts the sentence into the cache by an ordinary job first; it then serves as the recording.
  await time(["录好的。"])
  taken(log)
  const seeded = "20260101000000-5eeded"
  // The `narrationSeed` in the stored job is what turns the same command into a mere name.
  await writeJson(join(jobPath(seeded), "job.json"), {
    id: seeded,
    settings: {},
    narrationSeed: { sourceNote: "预置" },
  })
  const { report } = await time(["录好的。"], { tts: speaker(true) }, {}, seeded)
  assert.deepEqual([report.sourceNote, report.wordTiming.reason], ["预置", "没有预置逐字时间，字幕使用句级时间"])
  // The settings allow a fallback, yet a missing recording fails the film and is not replaced by
  // the system voice.
  await assert.rejects(time(["新写的。"], { tts: speaker(true) }, {}, seeded), /预生成配音缓存缺失/)
  assert.deepEqual(taken(log), [])
})

test("the neural voice and the aligner each run once for a film, and not again for what they have done", async t => {
  t.mock.method(console, "warn", () => {})
  installVoiceEnvironment()
  // Reduces each logged script to what follows "local_", such as "tts" or "align".
  const runs = () => taken(join(root, "venv", "runs")).map(script => /local_(\w+)/.exec(script)![1])
  // On Apple silicon alone would it pass the check of the engine.
  for (const [name, value] of Object.entries({ platform: "darwin", arch: "arm64" })) {
    const own = Object.getOwnPropertyDescriptor(process, name)!
    Object.defineProperty(process, name, { value })
    t.after(() => Object.defineProperty(process, name, own))
  }
  const settings = { tts: { engine: "mlx-qwen", fallback: false } }
  // The environment is there but the model is not, so the engine is refused before it runs.
  await assert.rejects(time(["潮水来了。"], settings), { code: "VOICE_ENGINE_UNAVAILABLE" })
  installModel()
  // One sentence fails in the batch, but the other two stay in the cache, which is why no "tts"
  // shows up in the later runs.
  await assert.rejects(time(["坏了。", "潮水来了。", "It turns."], settings), /no breath/)
  assert.deepEqual(runs(), ["tts"])

  const board = ["潮水来了。", "It turns."]
  const unaligned = await time(board, { ...settings, speechRate: 200 })
  assert.deepEqual(
    unaligned.report.sentences.map(({ voice }) => voice),
    ["Vivian", "Ryan"],
  )
  // Another rate needs no new speech, so only the aligner has run.
  assert.deepEqual([runs(), unaligned.report.wordTiming.reason], [["align"], "未下载逐字对齐模型，逐字时间按字数估算"])
  installModel(ALIGNER.model)
  await time(board, settings)
  // Timed twice on purpose: the log must show a single run of the aligner for both.
  const { timed, report } = await time(board, settings)
  assert.deepEqual([runs(), report.wordTiming], [["align"], { status: "aligned" }])
  // The voice begins at frame 12 and each of the four characters takes 3 frames; the full stop
  // takes none, hence 24 to 24.
  assert.deepEqual(timed[0].captions[0].marks, [
    [12, 15],
    [15, 18],
    [18, 21],
    [21, 24],
    [24, 24],
  ])
})
