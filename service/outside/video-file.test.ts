/*
 * Takes real video files, made for each test in a scratch folder, through their life as a work:
 * opening, refusal, refresh after an overwrite, export, and opening by an agent. Results are read
 * back from the job record, the compiled project and the media on disk, not just from return
 * values. Where a fault has to strike at a certain moment, a test wraps or replaces the probe or
 * the renderer and changes the file around that call. The tests share the scratch folder, so each
 * uses file names of its own.
 */
import assert from "node:assert/strict"
import { appendFile, copyFile, lstat, readdir, readFile, stat, truncate, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { inProcessAgent } from "../agents/mcp/agent.fixture.ts"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { probe, readJson, run } from "../base/common.ts"
import { jobsDir, publicDir, uploadsDir } from "../base/disk/paths.ts"
import { readJobFocus } from "../notes/focus.ts"
import { addReviewNote } from "../notes/review-notes.ts"
import { createVideoFileJob } from "../opening/video-file-job.ts"
import { produce } from "../production/pipeline.ts"
import { renderMedia } from "../render/renderer/electron-renderer.ts"
import { getJob, jobPath, patchJob } from "../workspace/jobs/job-store.ts"
import { H264, writeVideo } from "./video/video.fixture.ts"
import { inspectVideoFile, refreshVideoFileJob } from "./video-file.ts"

const root = scratchWorkspace()
const at = (name: string) => join(root, name)
const projectOf = (id: string) => readJson(join(jobPath(id), "project.json"))
/**
 * The file that the compiled project really plays, found through project.json.
 */
const mediaOf = async (id: string) => join(publicDir(), (await projectOf(id)).clipMedia.video.src)

test("a video that the page plays is linked, any other gets a proxy; both keep their own size", async () => {
  // size is what the compiled project must have, the video's own pixels, odd numbers included.
  // frame is what the job settings must have: 96x54 leads to 1920x1080, 55x55 to 1080x1080 and
  // 53x95 to 1080x1920.
  const kinds = [
    { name: "片子 1.MP4", video: {}, size: [96, 54], frame: [1920, 1080], linked: true },
    {
      name: "odd.webm",
      video: { size: "55x55", sound: false, args: [] },
      size: [55, 55],
      frame: [1080, 1080],
      linked: true,
    },
    { name: "odd.mov", video: { size: "53x95", args: ["-c:v", "png"] }, size: [53, 95], frame: [1080, 1920] },
    { name: "pcm.mov", video: { args: [...H264, "-c:a", "pcm_s16le"] }, size: [96, 54], frame: [1920, 1080] },
  ]
  for (const { name, video, size, frame, linked = false } of kinds) {
    const job = await createVideoFileJob(await writeVideo(at(name), video), { settings: { musicFile: "", fps: 24 } })
    const { width, height, fps, timelineAudioSrc } = await projectOf(job.id)
    assert.deepEqual(
      [job.status, job.title, width, height, fps, timelineAudioSrc],
      ["compiled", name, ...size, 24, undefined],
    )
    // An empty musicFile was asked for, and the settings must hold the explicit "library:none".
    assert.deepEqual([job.settings.width, job.settings.height, job.settings.musicFile], [...frame, "library:none"])
    const media = await mediaOf(job.id)
    // lstat looks at the link itself; stat would follow it and report a plain file in both cases.
    assert.equal((await lstat(media)).isSymbolicLink(), linked, name)
    if (!linked)
      assert.deepEqual(
        (await probe(media)).streams.map(stream => stream.codec_name),
        ["h264", "aac"],
      )
  }
  // Neither way of opening may leave a copy among the uploads.
  assert.deepEqual(await readdir(uploadsDir()), [])
})

test("a turned picture is measured as it is shown, cover art is no picture, and a missing rate is 30", async () => {
  const file = await writeVideo(at("phone.mov"))
  const cover = { codec_type: "video", width: 9, height: 9, disposition: { attached_pic: 1 } }
  // The rotation comes as side data behind an entry without one, or as a tag. A quarter turn, -90
  // or 270, makes 54x96 out of 96x54; a half turn leaves the sides as they are.
  const turns = [{ side_data_list: [{}, { rotation: -90 }] }, { tags: { rotate: "270" } }, { tags: { rotate: "180" } }]
  const sizes = []
  for (const turn of turns) {
    // The cover stands first, so taking simply the first video stream would give 9x9. The rate 0/0
    // is no number, and 30 has to take its place.
    const streams = [cover, { codec_type: "video", width: 96, height: 54, avg_frame_rate: "0/0", ...turn }]
    const { width, height, fps } = await inspectVideoFile(file, undefined, async () => ({
      streams,
      format: { duration: "1" },
    }))
    sizes.push(`${width}x${height}@${fps}`)
  }
  assert.deepEqual(sizes, ["54x96@30", "54x96@30", "96x54@30"])
})

test("what is no whole video is refused and leaves no work", async () => {
  const works = await readdir(jobsDir())
  await writeFile(at("empty.mp4"), "")
  await writeFile(at("text.mp4"), "hello")
  await writeVideo(at("sound.mp4"), { args: ["-vn"] })
  // A download that would show the user's own videos.
  await writeVideo(at("private.mp4"))
  await writeFile(at("list.mp4"), "ffconcat version 1.0\nfile private.mp4\n")
  // a.mkv is never written: it must be refused with the advice on file types, not as a missing
  // file.
  const refusals = {
    ...{ "a.mkv": /请选择 MP4/, "empty.mp4": /为空/, "text.mp4": /无法读取/, "sound.mp4": /缺少可播放画面/ },
    "list.mp4": /无法读取/,
  }
  for (const [name, message] of Object.entries(refusals)) {
    await assert.rejects(createVideoFileJob(at(name)), { code: "VIDEO_FILE_INVALID", message })
  }
  // The bytes are added once the probe is done, so the probe sees a whole file and the change
  // falls within the opening.
  const growing = (file: string) => probe(file).finally(() => appendFile(file, "more"))
  await assert.rejects(createVideoFileJob(await writeVideo(at("growing.mp4")), { probe: growing }), {
    code: "VIDEO_FILE_WRITING",
  })
  // The probe vouches for a text file, which carries the opening past inspection to the point
  // where ffmpeg itself fails.
  const lying = async () => ({
    streams: [{ codec_type: "video", codec_name: "hevc", width: 8, height: 8 }],
    format: { duration: "1" },
  })
  await assert.rejects(createVideoFileJob(at("text.mp4"), { probe: lying }), /ffmpeg/)
  // Even the attempts that failed late must leave no job folder behind.
  assert.deepEqual(await readdir(jobsDir()), works)
})

test("new bytes bring a new picture at the last note; the same bytes, or a busy work, change nothing", async () => {
  const file = await writeVideo(at("render.mp4"), { seconds: 2 })
  const { id, sourceVideo } = await createVideoFileJob(file)
  const note = await addReviewNote(id, { note: "Too red", start: 1.8, end: 1.8, scope: "moment" })
  const before = await mediaOf(id)
  // The file is written again with equal bytes. Its times change but its hash does not, and the
  // hash decides.
  await writeFile(file, await readFile(file))
  assert.equal(await refreshVideoFileJob(id), null)

  await writeVideo(file, { colour: "blue", sound: false })
  // The file already differs here, so the null comes from the status alone.
  await patchJob(id, { status: "running" })
  assert.equal(await refreshVideoFileJob(id), null)
  await patchJob(id, { status: "done", hasVideo: true })
  // Both calls start from the same old hash. The lock lets one write first, and the other then
  // finds another hash in the record and gives null.
  const refreshed = (await Promise.all([refreshVideoFileJob(id), refreshVideoFileJob(id)])).filter(Boolean)
  assert.equal(refreshed.length, 1)
  assert.equal(refreshed[0]!.videoStale, true)
  // A new inspection is spread over the old record. The assetId must survive that, while the codec
  // of a sound that is gone must be overridden, not merely left out.
  const { assetId, audioCodec } = (await getJob(id)).sourceVideo!
  assert.deepEqual([assetId, audioCodec], [sourceVideo!.assetId, undefined])
  assert.notEqual(await mediaOf(id), before)
  const { atSeconds, noteIds } = (await readJobFocus(id))!
  // The note was made at 1.8, but the new video lasts 1 second. The focus is held to the last
  // frame at 30 frames a second: 1 - 1/30, about 0.967.
  assert.deepEqual([atSeconds, noteIds], [1 - 1 / 30, [note.id]])
})

test("an export keeps the video's own sound alone, and never comes from a file cut short or overwritten", async () => {
  const file = await writeVideo(at("final.mp4"), { seconds: 0.4 })
  const { id, settings } = await createVideoFileJob(file)
  // The export size is set apart from the video's own, so that below the project can stay 96 wide
  // while the film comes out 1280 wide.
  await patchJob(id, { settings: { ...settings, aspectPreset: undefined, width: 1280, height: 720 } })
  await patchJob(id, { videoStale: true })
  assert.equal((await produce(id, { fromStoryboard: true })).videoStale, false)
  const film = join(jobPath(id), "preview.mp4")
  const loudness = async (input: string) => {
    // volumedetect reports on stderr, and the null output throws the decoded result away.
    const { stderr } = await run("ffmpeg", ["-i", input, "-af", "volumedetect", "-f", "null", "-"])
    return Number(/mean_volume: (\S+)/.exec(stderr)![1])
  }
  // A mean within 1 dB of the source shows that nothing audible was mixed in and the sound was not
  // lost.
  assert.ok(Math.abs((await loudness(film)) - (await loudness(file))) < 1)
  assert.ok(Number((await probe(film)).format.duration) < 0.5)
  const { timelineAudioSrc, width } = await projectOf(id)
  assert.deepEqual([timelineAudioSrc, width, (await probe(film)).streams[0].width], [undefined, 96, 1280])

  const exported = await readFile(film)
  await copyFile(file, at("first.mp4"))
  await writeVideo(file, { colour: "blue", seconds: 0.2 })
  // By now the file holds the blue video. Putting the first one back as soon as rendering ends
  // makes the source change in the middle of a production.
  const overwriting: typeof renderMedia = options => renderMedia(options).finally(() => copyFile(at("first.mp4"), file))
  await assert.rejects(produce(id, { fromStoryboard: true }, { renderMedia: overwriting }), {
    code: "SOURCE_VIDEO_CHANGED",
  })
  // The file loses its last 1500 bytes. This has to be noticed before rendering, which
  // exportPreflight tells.
  await truncate(file, (await stat(file)).size - 1500)
  await assert.rejects(produce(id, { fromStoryboard: true }), {
    code: "VIDEO_EXPORT_UNSUPPORTED",
    exportPreflight: true,
  })
  // Both failed exports must leave the earlier film byte for byte as it was.
  assert.deepEqual(await readFile(film), exported)
})

test("an agent opens a video once for a request, and is led from a second to the file", async t => {
  const agent = await inProcessAgent()
  t.after(() => agent.close())
  // The same requestId is sent twice, and the second call must return the first job, marked as
  // reused, instead of opening another.
  const request = { videoFilePath: await writeVideo(at("agent.mp4")), requestId: "open-1" }
  const opened = await agent.call("make_video", request)
  const again = await agent.call("make_video", request)
  assert.deepEqual([opened.status, again.jobId, again.reused], ["compiled", opened.jobId, true])
  // For such a work a moment has no scene code to point to, so the answer names the video file the
  // user opened.
  const { kind, sourceFile } = await agent.call("preview_scene", { jobId: opened.jobId, atSeconds: 0.5 })
  assert.deepEqual([kind, sourceFile], ["video-file", request.videoFilePath])
})
