/*
 * Takes samples through preparing, copying and compiling, with ffmpeg making the recording and a
 * plain array as the queue. The app, its recording of S005 and the job store are shared by the
 * tests, which run in the order written. That order matters: the third test damages a recording
 * that the first needs whole, and others rewrite the tea sample's files.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { readJson, writeJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { configFile, dataDir } from "../base/disk/paths.ts"
import { codeDirNarrationSeed } from "../narration/seeds/code-dir-seed.ts"
import { narrationSeedSettings, narrationSentencePlan } from "../narration/seeds/narration-seed.ts"
import { produce } from "../production/pipeline.ts"
import { voiceCatalog } from "../providers/speech/sentence-voice.ts"
import { getJob, jobPath, listJobs, patchJob } from "../workspace/jobs/job-store.ts"
import { openSampleApp } from "./sample-app.fixture.ts"

const { app, modules, write, close } = await openSampleApp()
after(close)
const { prepareSampleLive, copySampleProject, ownTextCard, sampleSourceView, sampleCatalog } = modules

/**
 * Tasks are only gathered here; nothing is compiled until a test calls compile itself.
 */
const queue: { id: string; options: any }[] = []
const enqueue = (id: string, options: object) => queue.push({ id, options })
const cancelled: string[] = []
/**
 * cancel takes the task out of the queue and notes its id, so that a test can tell which work was
 * dropped.
 */
const service = {
  queue,
  cancel: (id: string) =>
    cancelled.push(
      queue.splice(
        queue.findIndex(task => task.id === id),
        1,
      )[0].id,
    ),
}
/**
 * Runs the pipeline directly, with the flags that queueCompile sets, and puts a mere read of the
 * job in place of scheduling a verification.
 */
const compile = (id: string) =>
  produce(id, { fromStoryboard: true, compileOnly: true, onProgress() {} }, { scheduleVerification: getJob })

// The command must never run: it only names the recording.
const customCommand = { command: ["/nowhere/speak", "{out}"], input: "stdin", timeoutMs: 60_000 } as const
const narrated = {
  narration: true,
  musicFile: "library:none",
  outroMusic: false,
  tts: { engine: "custom-command", customCommand },
}
await write("templates/samples/tea/settings.json", narrated)
await write(
  "templates/samples/tea/source.md",
  "# 一杯茶\n\n先把水烧开，再温一温杯子。放入茶叶，等上三分钟，让叶子慢慢舒展开，香气出来以后就可以喝了。\n",
)
const board = await readJson(join(app, "templates/samples/tea/storyboard.json"))
const seedFolder = join(app, "templates/samples/narration/S005")

/**
 * Makes a complete recording for S005: one sine tone for each planned sentence and a manifest that
 * describes them. Plan and settings come from the functions the app itself exports, so that keys
 * and sentences agree with what it will look for.
 */
async function record() {
  const settings = narrationSeedSettings(narrated as object, await readJson(configFile("settings.json")), voiceCatalog)
  mkdirSync(seedFolder, { recursive: true })
  const sentences = narrationSentencePlan(board, settings).map((planned, i) => {
    // The lengths differ by sentence, 0.51 s for the first and about 0.84 s for the second, so a
    // mixed-up pair would change the timing.
    const [file, seconds] = [`${planned.cacheKey}.m4a`, 0.51 + i / 3]
    execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", `sine=r=48000:d=${seconds}`, join(seedFolder, file)])
    // The digest is taken from the finished file, since the encoded bytes are not known
    // beforehand.
    const sha = sha256(readFileSync(join(seedFolder, file)))
    return { ...planned, file, sha256: sha, durationSeconds: seconds + 0.02, pcmDurationSeconds: seconds }
  })
  const manifest = { version: 1, no: "S005", codec: "aac", model: "custom-command", settings, sentences }
  await writeJson(join(seedFolder, "manifest.json"), manifest)
}
await record()

test("a sample plays from one hidden work with its recording, for as long as the library says", async () => {
  // Not awaited yet, so that the job list can be watched while the work is being made.
  const preparing = prepareSampleLive("s5", { enqueue, service, language: "en-US" })
  let isPrepared = false
  const end = () => {
    isPrepared = true
  }
  // Both outcomes end the loop below; after a failure it would otherwise run forever. The error
  // itself surfaces at the later await.
  preparing.then(end, end)
  while (!isPrepared) assert.deepEqual(await listJobs(), [], "hidden from its first moment on")
  const english = await preparing
  // en-US finds the English version. Only the Chinese one is recorded, so there is no narration
  // and the notice is set.
  assert.deepEqual([english.title, english.narration], ["A cup of tea", undefined])
  assert.match(String((await getJob(english.jobId)).sampleNarrationNotice), /没有预置配音/)
  const first = await prepareSampleLive("S005", { enqueue, service })
  // The English work was still queued when the Chinese one was asked for, and is therefore
  // cancelled.
  assert.deepEqual([first.narration, first.cached, cancelled], [true, false, [english.jobId]])

  const job = await compile(first.jobId)
  const { previewDurations } = (await sampleCatalog()).find(({ no }) => no === "S005")!
  assert.deepEqual([job.status, job.duration, job.title], ["compiled", previewDurations.zh, "S005 · 一杯茶的时间"])
  // Being cancelled only took the work out of the queue; its files remain and can be compiled.
  assert.equal((await compile(english.jobId)).duration, previewDurations.en)
  assert.deepEqual(await prepareSampleLive("S005", { enqueue, service }), {
    ...first,
    status: "compiled",
    cached: true,
  })
  assert.deepEqual(await listJobs(), [])
  await patchJob(first.jobId, { audioPending: true })
  assert.equal((await prepareSampleLive("S005", { enqueue, service })).cached, false, "its sound will never come")

  // A new scene file changes the sample's sources, so the work prepared before no longer serves.
  await write("templates/samples/tea/scenes/tea-leaf.tsx", "export default () => <p>叶</p>\n")
  const closed = () => Promise.reject(new Error("the queue is closed"))
  await assert.rejects(prepareSampleLive("S005", { enqueue: closed, service }), /closed/)
  // The work that could not be queued must not be taken for a prepared one, so another is made.
  assert.equal((await prepareSampleLive("S005", { enqueue, service })).cached, false)
  await assert.rejects(prepareSampleLive("S006", { enqueue, service }), { status: 404 })
})

test("a copy whose narration is edited keeps its picture and its one voice until it is voiced anew", async () => {
  // Two equal requests at the same moment, like a double click, must end in one copy. Sorting
  // makes it irrelevant which of them created it.
  const clicks = await Promise.all([1, 2].map(() => copySampleProject("S005", { palette: "ocean" }, { enqueue })))
  assert.deepEqual(clicks.map(({ created }) => created).sort(), [false, true])
  const { jobId, title } = clicks[0]
  const again = await copySampleProject("S005", { requestId: "r1" }, { enqueue })
  assert.deepEqual([title, again.title], ["一杯茶的时间 的副本", "一杯茶的时间 的副本 2"])
  await compile(jobId)
  const picture = readFileSync(join(jobPath(jobId), "project.json"), "utf8")

  const file = join(jobPath(jobId), "storyboard.json")
  // The changed sentence has no recording. The compile reports it as pending and leaves
  // project.json as it was.
  writeFileSync(file, readFileSync(file, "utf8").replaceAll("三分钟", "五分钟"))
  const edited = await compile(jobId)
  assert.match(edited.stage, /^修改已保存；1 句新旁白/)
  assert.deepEqual(edited.narrationNextActions![0].arguments!.settings, {
    narration: true,
    voice: "Tingting",
    tts: { engine: "system", fallback: false },
  })
  assert.equal(readFileSync(join(jobPath(jobId), "project.json"), "utf8"), picture)
  // With the old wording back, the recording fits again and nothing is pending.
  writeFileSync(file, readFileSync(file, "utf8").replaceAll("五分钟", "三分钟"))
  assert.equal((await compile(jobId)).narrationUpdatePending, false)
})

test("a code folder's recording is used only when it fits to the byte", async () => {
  const folder = join(app, "templates/samples")
  // A cache of its own shows exactly what this test imports.
  const options = { cacheDir: join(dataDir(), "other-voices") }
  const problem = async (storyboard: object, settings = {}) =>
    (await codeDirNarrationSeed(folder, storyboard, { ...narrated, ...settings }, options))?.warning?.message ?? "none"
  // Three ways to miss: a scene fewer, the same number of sentences with other words, and another
  // speech rate. Each has its own message.
  assert.match(await problem({ scenes: board.scenes.slice(1) }), /分句已过期/)
  assert.match(
    await problem({ scenes: [board.scenes[0], { ...board.scenes[1], narration: "等一等。" }] }),
    /text 不匹配/,
  )
  assert.match(await problem(board, { speechRate: 200 }), /音色不匹配/)
  // Refused recordings must leave no trace, not even the folder.
  assert.ok(!existsSync(options.cacheDir))
  assert.equal(await problem(board), "none")
  assert.equal(readdirSync(options.cacheDir).length, 2)
  // The file keeps its name and only its content changes, so nothing but the check of its digest
  // can notice.
  writeFileSync(join(seedFolder, readdirSync(seedFolder).find(name => name.endsWith(".m4a"))!), "damaged")
  assert.match(await problem(board), /文件校验失败/)
})

test("the user's own sentence stands on two cards, and English is not cut short", async () => {
  // A title ends at the first clause if there is one. Otherwise 21 Chinese characters are cut to
  // 14 and an ellipsis, while 51 English letters and spaces stay whole and 66 are cut after a full
  // word.
  const titles = [
    ["潮汐，是月亮拉着海水走", "潮汐"],
    ["一二三四五六七八九十一二三四五六七八九十一", "一二三四五六七八九十一二三四…"],
    ["How the Moon moves every ocean on Earth twice a day", "How the Moon moves every ocean on Earth twice a day"],
    ["How the Moon and the Sun together move every single ocean on Earth", "How the Moon and the Sun together move…"],
  ]
  for (const [text, title] of titles) assert.equal(ownTextCard(text).title, title)
  // Two marks in a row end one sentence, not two.
  const question = ownTextCard("Why do lanterns flicker?! Air moves.")
  assert.deepEqual([question.title, question.subtitle], ["Why do lanterns flicker?!", "Air moves."])
  // The comma in 1,000 and the colon in 9:30 belong to their numbers; only the comma after the
  // time divides.
  assert.equal(ownTextCard("1,000 ships sail at 9:30, every day").title, "1,000 ships sail at 9:30")
  // A full stop is added only where none stands, and in the Chinese form when the second argument
  // is Chinese.
  assert.deepEqual(
    [ownTextCard("Tides"), ownTextCard("Tides turn."), ownTextCard("AI", "AI，改变世界")].map(card => card.narration),
    ["Tides.", "Tides turn.", "AI。"],
  )
  const { jobId } = await copySampleProject(
    "T01",
    { text: titles[2][0], aspectRatio: "9:16", language: "en" },
    { enqueue },
  )
  assert.deepEqual([(await compile(jobId)).title, (await getJob(jobId)).settings.height], [titles[2][1], 1920])
  assert.match(readFileSync(join(jobPath(jobId), "source.txt"), "utf8"), /a day\n\n\(Source: /)
  const { scenes } = await readJson(join(jobPath(jobId), "project.json"))
  assert.deepEqual([scenes[0].component.params.props.title, scenes[1].durationInFrames], [titles[2][1], 60])
  await assert.rejects(copySampleProject("T01", { aspectRatio: "1:1" }, { enqueue }), { status: 400 })
  // One character over the limit; the error carries both numbers so that a message can be built
  // from them.
  const tooLong = { errorKey: "OWN_TEXT_TOO_LONG", params: { count: 201, limit: 200 } }
  await assert.rejects(copySampleProject("T01", { text: "潮".repeat(201) }, { enqueue }), tooLong)
  await assert.rejects(copySampleProject("T16", { text: "潮汐" }, { enqueue }), /没有大字标题/)
})

test("a packed sample's sources are shown from a folder that is never written twice", async () => {
  const packed = { packaged: true }
  // Two calls at once must agree on one folder instead of writing it side by side.
  const [view, same] = await Promise.all([1, 2].map(() => sampleSourceView("S005", packed)))
  assert.deepEqual(view, same)
  assert.deepEqual(readdirSync(view.sourceDirectory).sort(), [
    "locales",
    "scenes",
    "settings.json",
    "source.md",
    "storyboard.json",
  ])
  writeFileSync(view.path, "the user's own edit")
  // Asking again returns the folder as it stands, so what the user changed in it survives.
  assert.equal(readFileSync((await sampleSourceView("S005", packed)).path, "utf8"), "the user's own edit")

  await write("templates/samples/tea/source.md", "# 新茶\n")
  // Writes other bytes than the source holds, as a broken copy would.
  const copyFile = async (_: string, to: string) => writeFileSync(to, "half")
  await assert.rejects(sampleSourceView("S005", { ...packed, copyFile }), { code: "SAMPLE_SOURCE_CHANGED" })
  // Only the first view remains: the failed one was not left behind.
  assert.equal(readdirSync(dataDir()).filter(name => name.includes("source-view")).length, 1)
  await assert.rejects(sampleSourceView("T07"), { code: "SAMPLE_SOURCE_INVALID" })
})
