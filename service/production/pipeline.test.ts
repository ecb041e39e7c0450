/*
 * Runs `produce` on works in a test workspace and checks what it leaves behind: the returned
 * record, the files in the work's directory, the saved versions and the errors. Each test creates
 * its own work, so none depends on another's result. Within a test the order counts, because later
 * runs build on the picture, settings or cached segments of earlier ones. The runs differ by their
 * options: compile only, storyboard only, or a full export.
 */
import assert from "node:assert/strict"
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { isDeepStrictEqual } from "node:util"
import { publicJobsDir } from "../base/disk/paths.ts"
import { commandTts } from "../providers/speech/engines.fixture.ts"
import { getJob, jobPath, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { getMusicLibrary } from "../workspace/settings/music-choice.ts"
import { listJobVersions } from "../workspace/versions/versions.ts"
import { produce } from "./pipeline.ts"
import type { ProgressRecord } from "./run-progress.ts"
import { createWork, openTestWorkspace, SOURCE, writeScene } from "./work.fixture.ts"
import { createBrief, getBrief, linkBriefToJob } from "./works/briefs.ts"

// The workspace is opened while the module loads, before any test runs; what the call returns is
// the cleanup for the end.
after(openTestWorkspace())

/**
 * Reads from disk at each call, so the assertions see what was really written and not only what
 * `produce` returned.
 */
const json = async (id: string, name: string) => JSON.parse(await readFile(join(jobPath(id), name), "utf8"))
const quiet = { onProgress() {} }
const compile = { ...quiet, fromStoryboard: true, compileOnly: true }
/**
 * Answers the stored record unchanged, so a compile in these tests ends without a verification
 * being started from here.
 */
const scheduleVerification = async (id: string) => readStoredJob(id)

test("a storyboard becomes a picture that plays, with all that its readers need", async () => {
  const { id } = await createWork()
  const steps: ProgressRecord[] = []
  const scheduled: string[] = []
  const onProgressState = ({ progress }: { progress: ProgressRecord }) => steps.push(progress)
  const job = await produce(
    id,
    { ...compile, onProgressState, versionSource: "me" },
    {
      scheduleVerification(id, token) {
        scheduled.push(token)
        return readStoredJob(id)
      },
    },
  )
  const { status, stage, progress, duration, title, error, pictureVersion, contentVersion } = job
  assert.deepEqual(
    { status, stage, progress, duration, title, error },
    { status: "compiled", stage: "画面已编译，可以即时播放", progress: 100, duration: 1.2, title: "潮汐", error: null },
  )
  assert.equal(pictureVersion, contentVersion)
  // Exactly one verification is asked for, and it carries the token of the compile that was
  // published.
  assert.deepEqual(scheduled, [job.compilationToken])
  assert.equal(job.verification!.status, "pending")
  assert.match(job.workRevision!, /^[0-9a-f]{64}$/)
  assert.deepEqual([job.summary!.totalSeconds, job.summary!.voice.newSentences], [1.2, 0])
  assert.deepEqual(await json(id, "compile-report.json"), job.compilationReport)
  assert.equal(job.compilationReport!.sourceQuotesMatched, 1)

  const project = await json(id, "project.json")
  // The two scenes last 24 and 12 frames. The second starts at 0.8 seconds, which makes 30 frames
  // a second, and 36 frames give the duration of 1.2 seconds checked above.
  assert.deepEqual(
    project.scenes.map((scene: any) => [scene.id, scene.durationInFrames, scene.code.module, scene.audioSrc]),
    [
      ["tide", 24, "tide", ""],
      ["moon", 12, "moon", ""],
    ],
  )
  assert.deepEqual(
    (await json(id, "timeline.json")).scenes.map(({ start }: any) => start),
    [0, 0.8],
  )
  assert.ok(existsSync(join(jobPath(id), "AGENTS.md")))
  // The author given as `versionSource` is kept as it is; only an unknown one is turned into
  // `agent`, and only for an agent's change.
  assert.deepEqual(
    (await listJobVersions(id)).versions.map(({ source, current }) => [source, current]),
    [["me", true]],
  )

  const percents = steps.map(({ percent }) => percent)
  // `toSorted` returns a copy, so this compares the reported order with the sorted one: progress
  // may stand still but not fall back.
  assert.deepEqual(
    percents,
    percents.toSorted((a, b) => a - b),
  )
  // The last reported step stays below 100, because 100 belongs to the finished record.
  assert.ok(percents.length > 2 && percents.at(-1)! < 100)
})

test("a picture that an agent changed is compared with the one before", async () => {
  const { id } = await createWork()
  await produce(id, compile, { scheduleVerification })
  const before = { agentChange: true, agentBeforeRef: "0123456789abcdef" }
  const { beforeRef, compilationToken } = await produce(id, { ...compile, ...before }, { scheduleVerification })
  assert.equal(beforeRef!.ref, before.agentBeforeRef)
  // The comparison is tied to the compile that brought the change, by its token.
  assert.equal(beforeRef!.changeId, compilationToken)
  // A later compile without an agent's change clears the reference, so an old comparison does not
  // stay with a new picture.
  assert.equal((await produce(id, compile, { scheduleVerification })).beforeRef, null)
})

test("a compile that is overtaken by a newer one publishes nothing", async () => {
  const { id } = await createWork()
  let guards = 0
  const overtake = async () => {
    // The first call passes and the second puts another token on the record. Publishing expects
    // the token it began with, so its patch no longer applies.
    if (++guards === 2) await patchJob(id, { compilationToken: "newer" })
  }
  const job = await produce(id, { ...compile, reviewSourceGuard: overtake }, { scheduleVerification })
  assert.deepEqual([job.status, job.compilationToken, job.compiledAt], ["running", "newer", undefined])
  // This is the work's first compile, so a report on disk could only come from the run that was
  // overtaken.
  assert.ok(!existsSync(join(jobPath(id), "compile-report.json")))
})

test("a storyboard that is edited while it is compiled counts as newer than its picture", async () => {
  const { id } = await createWork()
  const file = join(jobPath(id), "storyboard.json")
  const onProgressState = ({ progress }: { progress: ProgressRecord }) => {
    // It has been read by then.
    if (progress.stage === "audio") writeFileSync(file, readFileSync(file, "utf8").replace("潮汐", "涨落"))
  }
  const job = await produce(id, { ...compile, onProgressState }, { scheduleVerification })
  assert.equal(job.title, "潮汐")
  // The picture's version comes from the sources as captured for the compile, the content's
  // version from a fresh capture at publishing. The edit lies between the two.
  assert.notEqual(job.pictureVersion, job.contentVersion)
  // Sources that changed during the compile are not stable, and a snapshot is taken only of stable
  // ones.
  assert.deepEqual((await listJobVersions(id)).versions, [])
})

test("what this version cannot make is refused, and the last picture stays", async () => {
  const { id, settings } = await createWork()
  await produce(id, compile, { scheduleVerification })
  // Read without an encoding, so the check at the end compares bytes.
  const picture = readFileSync(join(jobPath(id), "project.json"))
  const refusals: [object, object, RegExp][] = [
    [{ narration: true, tts: commandTts("exit 1") }, compile, /命令退出 1/],
    [{ musicFile: "library:gone" }, compile, /随包曲库/],
    [{ maxDurationSeconds: 10, sceneHolds: { moon: 8, tide: 8 } }, compile, /超过 10 秒上限/],
    [{ llm: { preset: "custom", baseUrl: "http://127.0.0.1:1/", model: "m" } }, quiet, /^Error: 发往 127.0.0.1:1 /],
  ]
  for (const [changed, options, message] of refusals) {
    // Each row is laid over the original settings, so one refusal cannot be caused by the row
    // before it.
    await patchJob(id, { settings: { ...settings, ...changed } })
    await assert.rejects(produce(id, options), message)
  }
  // With the settings restored, the scene's code is the only thing left that can be refused.
  await patchJob(id, { settings })
  await writeFile(join(jobPath(id), "scenes", "moon.tsx"), "export default () => Math.random()")
  await assert.rejects(produce(id, compile), /SCENE_CODE_INVALID/)
  assert.deepEqual(readFileSync(join(jobPath(id), "project.json")), picture)
  assert.notEqual((await getJob(id)).error, undefined)
})

test("a picture keeps its own sound until the next one compiles, and its report names the music", async () => {
  const { id, settings } = await createWork({ musicFile: `library:${getMusicLibrary()[0].id}` })
  const media = join(publicJobsDir(), id)
  // Lists every name in the media directory but reads only the `.wav` files; other entries carry
  // `false`. A comparison therefore notices changed sound as well as added or missing entries.
  const sound = () => readdirSync(media).map(name => [name, name.endsWith(".wav") && readFileSync(join(media, name))])
  // Nothing is in the cache yet, so the sound comes after the picture.
  const { compilationReport } = await produce(id, compile, { scheduleVerification })
  assert.ok(compilationReport!.music)
  assert.deepEqual(await json(id, "compile-report.json"), compilationReport)
  const first = sound()

  // A longer hold and another volume call for a new mix, while the broken scene below makes the
  // picture fail.
  await patchJob(id, { settings: { ...settings, sceneHolds: { moon: 1 }, musicVolume: 0.05 } })
  await writeFile(join(jobPath(id), "scenes", "moon.tsx"), "export default () => Math.random()")
  await assert.rejects(produce(id, compile), /SCENE_CODE_INVALID/)
  // Equality also shows that the `next-sound` folder is gone, since its name would be in the list.
  assert.ok(isDeepStrictEqual(sound(), first))
  await writeScene(id, "moon", "#654321")
  await produce(id, compile, { scheduleVerification })
  // Once the scene compiles again, the new mix takes the place of the old one.
  assert.ok(!isDeepStrictEqual(sound(), first))
})

test("a run for the storyboard alone only checks it", async () => {
  const { id } = await createWork()
  // The work's own module has the name of a built-in template that knows no moon.
  const stored = await json(id, "storyboard.json")
  stored.scenes[0].component.params = { module: "typography-stage", props: { moon: 1 } }
  await writeFile(join(jobPath(id), "storyboard.json"), JSON.stringify(stored))
  const own = 'export const meta = { params: { moon: "Its place" } }\nexport default () => null'
  await writeFile(join(jobPath(id), "scenes", "typography-stage.tsx"), own)
  const job = await produce(id, { ...quiet, fromStoryboard: true, storyboardOnly: true })
  assert.deepEqual([job.status, job.progress], ["storyboard", 100])
  // A record without any warnings passes too. What matters is that `moon` is checked against the
  // work's own module, which declares it.
  assert.ok(!job.importWarnings?.some(({ code }) => code === "PARAM_UNKNOWN"))
  assert.ok(!existsSync(join(jobPath(id), "project.json")))
  await rm(join(jobPath(id), "source.txt"))
  // The missing source text comes through as the plain file error, so only its code is compared.
  await assert.rejects(produce(id, compile), { code: "ENOENT" })
})

test("an export delivers the film with its pictures and texts", async () => {
  const { id } = await createWork()
  const brief = await createBrief({ text: SOURCE })
  await linkBriefToJob(brief.id, id, () => false)
  const job = await produce(id, { ...quiet, fromStoryboard: true })
  const { status, stage, hasVideo, report, verification } = job
  assert.deepEqual([status, stage, hasVideo, verification], ["done", "视频已生成，可播放并精调", true, null])
  assert.deepEqual((await readStoredJob(id)).report, await json(id, "report.json"))
  assert.deepEqual([report!.actualSeconds, report!.width, report!.height], [1.2, 1280, 720])
  // Frames are counted from the start of the film: `tide` covers 0 to 23 and `moon` 24 to 35, so
  // 31 lies inside the second scene.
  assert.deepEqual(report!.frames, [
    { scene: "tide", frame: 13, file: "scene-01.jpg" },
    { scene: "moon", frame: 31, file: "scene-02.jpg" },
  ])
  const files = ["preview.mp4", "cover.jpg", "share.png", "captions.srt", "evidence.md", "script.md"]
  for (const name of [...files, "frames/scene-02.jpg"]) assert.ok(existsSync(join(jobPath(id), name)), name)
  assert.match(await readFile(join(jobPath(id), "evidence.md"), "utf8"), /第 1 段 \[0, 8\) \| exact/)
  assert.equal((await getBrief(brief.id)).status, "done")

  // A scene that was added to the film before is not shown with this one.
  await writeFile(join(jobPath(id), "frames", "scene-03.jpg"), "")
  await writeScene(id, "moon", "#ffffff")
  const again = await produce(id, { ...quiet, fromStoryboard: true })
  // Only `moon` was rewritten, so the segment of `tide` is reused and one is rendered anew.
  assert.deepEqual([again.report!.segmentCache!.hits, again.report!.segmentCache!.misses], [1, 1])
  assert.ok(!existsSync(join(jobPath(id), "frames", "scene-03.jpg")))

  // The film is the work's present one until the sources change, however often they are compiled.
  const isPresent = async () => {
    const compile = { ...quiet, fromStoryboard: true, compileOnly: true }
    const { report, contentVersion } = await produce(id, compile, { scheduleVerification: readStoredJob })
    // A compile keeps the report of the last export, whose `sourceVersion` is compared with the
    // sources of now. The `Boolean` test keeps two absent versions from counting as equal.
    return Boolean(contentVersion) && report!.sourceVersion === contentVersion
  }
  assert.equal(await isPresent(), true)
  await writeScene(id, "moon", "#000000")
  assert.equal(await isPresent(), false)
})
