/*
 * Compares previews with real videos by the colour of their middle pixel, and checks the answers
 * for works that are not drawn anew. The expected pictures come from ffmpeg and an exported film,
 * or from a generated video whose brightness gives the frame number away. All tests share one
 * temporary workspace, which is set up before the first and deleted after the last. Two of them
 * use the same job id, so what the first leaves behind matters to the second.
 */
import assert from "node:assert/strict"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { compileProjectTransitions } from "../../../contracts/film/compile-transitions.ts"
import { run, writeJson } from "../../base/common.ts"
import { enterDataFolder } from "../../base/disk/scratch.fixture.ts"
import { createFilm } from "../../scenes/compile/film.fixture.ts"
import { exportFilm } from "../segments/export.fixture.ts"
import { writeTimelineIndex } from "../timeline/timeline-index.ts"
import { readPng } from "./png.ts"
import { previewJobAt, previewJobText } from "./preview-frames.ts"

let workspace: string
// The tests name jobs by id alone, so the workspace has to be in place before the first of them
// asks for one.
before(async () => {
  workspace = await mkdtemp(join(tmpdir(), "preview-frames-"))
  process.env.PXN_WORKSPACE = workspace
  enterDataFolder(join(workspace, "data"))
})
after(() => rm(workspace, { recursive: true, force: true }))

/**
 * Returns red, green and blue of the middle pixel. At 64 by 36 that is pixel 18 * 64 + 32 = 1184,
 * which starts at byte 4736.
 */
const pixelOf = async (file = "") => {
  const { data, width, height } = await readPng(file)
  return [...data.subarray(((height / 2) * width + width / 2) * 4).subarray(0, 3)]
}
/**
 * Allows three levels of difference in each channel, because the film's colours have been through
 * a video encoder and the preview's have not.
 */
const near = (actual: number[], expected: number[], what: string) =>
  assert.ok(
    actual.every((value, i) => Math.abs(value - expected[i]) <= 3),
    `${what}: ${actual} instead of ${expected}`,
  )

/** Every frame has its own shade. */
const SHADES =
  'export default ({ frame }) => <div style={{ position: "absolute", inset: 0, background: "rgb(" + frame * 8 + ",90,160)" }} />'

test("a preview is the frame that the film shows at that second", async () => {
  const film = await createFilm(workspace, { low: SHADES, high: SHADES.replace("90,160", "200,40") }, 20)
  // At 30 frames per second the trimmed crossfade overlaps 6 frames. Two scenes of 20 and an outro
  // of 12 thus make 20 + 20 - 6 + 12 = 46 frames.
  film.project.scenes[0].transitionOut = { kind: "crossfade", duration: 0.2, overlap: "trim" }
  const project = compileProjectTransitions({
    ...film.project,
    brandOutro: { variant: "made-with", version: 1, durationInFrames: 12 },
  })
  await writeJson(join(film.jobDir, "project.json"), project)
  // The index and the export get the same outro. The preview reads it from the index, so a
  // difference here would make the last frames disagree.
  const brandOutroRender = { style: "lamp" } as const
  await writeTimelineIndex(film.jobDir, project, { brandOutroRender })
  const video = join(workspace, "film.mp4")
  await exportFilm({ project, jobId: "film", output: video, brandOutroRender, options: { video: { crf: 1 } } })
  // Numbering starts at 0, so each file is named after its frame.
  await run("ffmpeg", ["-v", "error", "-i", video, "-start_number", "0", join(workspace, "%d.png")])

  // Frame 3 lies in the first scene alone, 17 in the crossfade from 14 to 19, and 45 is the last
  // of the outro.
  const previews = [3, 17, 45].map(async frame => {
    const answer = await previewJobAt({ jobId: "film", atSeconds: frame / 30 })
    assert.deepEqual([answer.ok, answer.frame, answer.jobDir, answer.diagnostics], [true, frame, "jobs/film", []])
    near(await pixelOf(answer.framePath), await pixelOf(join(workspace, `${frame}.png`)), `frame ${frame}`)
    return answer
  })
  const [first, fading, last] = await Promise.all(previews)
  assert.deepEqual(first.editable, {
    storyboard: join(film.jobDir, "storyboard.json"),
    code: join(film.jobDir, "scenes", "low.tsx"),
  })
  // The outro begins at frame 34, so frame 45 is 11 frames into it, or 0.367 seconds. Within the
  // crossfade the incoming scene is the one reported.
  assert.deepEqual([fading.scene?.id, last.inOutro?.localSeconds], ["high", 0.367])
  // 46 frames last 1.533 seconds, so 1.534 is just past the end.
  const beyond = { code: "PREVIEW_TIME", path: "atSeconds", message: "atSeconds 须在 0～1.533 秒之间" }
  await assert.rejects(previewJobAt({ jobId: "film", atSeconds: 1.534 }), beyond)
})

test("what a scene complains about comes with the picture of the phrase that was looked for", async () => {
  const failing = "export default ({ frame }) => { throw new Error('第' + frame + '帧') }"
  const { jobDir, project } = await createFilm(workspace, { tide: failing }, 30)
  await writeJson(join(jobDir, "project.json"), project)
  // The job id is the same as in the test before, and an index left from there would describe
  // other scenes.
  await rm(join(jobDir, "timeline.json"), { force: true })
  const found = await previewJobText({ jobId: "film", text: "Tide!" })
  assert.deepEqual([found.ok, found.query, found.candidates.length], [false, "Tide!", 1])
  assert.ok("diagnostics" in found)
  // The scene puts its frame number into the error, which shows that frame 18 was the one drawn.
  assert.deepEqual(found.diagnostics?.[0], { code: "CODE_RUNTIME_ERROR", message: "第18帧" })
  assert.deepEqual(await previewJobText({ jobId: "film", text: "山" }), {
    ok: false,
    query: "山",
    candidates: [],
    hint: "没有找到与「山」相近的旁白、标题或画面文字；换几个原文里的字再试，或改用 atSeconds。",
  })
})

/** Fifty frames at 25 per second, each a shade of grey brighter. The sound goes on after the last one. */
async function countingVideo(file: string): Promise<void> {
  // Frame N has a luma of 16 + 4 * N, so the last one, 49, reaches 212 and stays below 235, the
  // white of limited-range video.
  const picture = "color=black:s=64x36:r=25:d=2,geq=lum='16+4*N':cb=128:cr=128"
  const inputs = ["-f", "lavfi", "-i", picture, "-f", "lavfi", "-i", "anullsrc=d=2.2"]
  await run("ffmpeg", ["-v", "error", ...inputs, "-c:v", "libx264", "-crf", "1", "-pix_fmt", "yuv420p", file])
}
/**
 * Turns a grey back into its frame number. Frame 25 has luma 116, which decodes to about 116 of
 * 255; 116 * 219 / 255 / 4 is 24.9 and rounds to 25.
 */
const greyOf = async (file?: string) => Math.round(((await pixelOf(file))[0] * 219) / 255 / 4)

test("works opened in place answer with their own position, and with a frame of their video when asked", async () => {
  const video = join(workspace, "counting.mp4")
  await countingVideo(video)
  const sourceVideo = { path: video, fps: 25, durationSeconds: 2.2 }
  await writeJson(join(workspace, "jobs", "video", "job.json"), { id: "video", kind: "video-file", sourceVideo })
  const ask = (jobId: string, atSeconds: number, captureFrame = false) =>
    previewJobAt({ jobId, atSeconds, captureFrame })

  const position = await ask("video", 1)
  assert.deepEqual([position.kind, position.sourceFile, position.framePath], ["video-file", video, undefined])
  // The last picture starts at 1.96 seconds. At 2.2 only the sound is left, and frame 49 still has
  // to be the answer.
  const greys = [0, 0.4, 1, 1.96, 2.2].map(async second => greyOf((await ask("video", second, true)).framePath))
  assert.deepEqual(await Promise.all(greys), [0, 10, 25, 49, 49])
  await assert.rejects(ask("video", 2.3), { code: "PREVIEW_TIME", message: "atSeconds 须为非负秒数，且不超过 2.2 秒" })

  const sourceHtml = { root: "/home/u/site", entry: "index.html", durationSeconds: 5, fps: 60 }
  await writeJson(join(workspace, "jobs", "page", "job.json"), { id: "page", kind: "external-html", sourceHtml })
  // The hint is taken out because it is prose; the rest must match exactly, so an extra key with
  // an undefined value would fail too.
  const { hint, ...page } = await ask("page", 4)
  assert.deepEqual(page, {
    ok: true,
    jobId: "page",
    seconds: 4,
    kind: "external-html",
    sourceDir: "/home/u/site",
    entry: "index.html",
    sourceFile: "/home/u/site/index.html",
  })
  // Nothing has been exported for this work, so there is no video to take a frame from.
  await assert.rejects(ask("page", 4, true), { code: "PREVIEW_FRAME_UNAVAILABLE" })
  // With an index the same second also gets a frame number: 4 * 60 = 240.
  const index = { version: 1, fps: 60, totalFrames: 300, totalSeconds: 5, scenes: [] }
  const external = { kind: "html", sourceDir: "/home/u/site", entry: "index.html" }
  await writeJson(join(workspace, "jobs", "page", "timeline.json"), { ...index, external })
  const located = await ask("page", 4)
  assert.deepEqual([located.frame, located.frameSource], [240, "live-html"])
  await assert.rejects(ask("page", 6), { code: "PREVIEW_TIME", message: "atSeconds 须在 0～5 秒之间" })
})

test("a work of an earlier version is shown as it was exported", async () => {
  const dir = join(workspace, "jobs", "old")
  // A scene without code is what marks the work as one of an earlier version.
  const scene = { id: "a", title: "a", durationInFrames: 50, captions: [], component: { id: "classic.card" } }
  await writeJson(join(dir, "project.json"), { fps: 25, width: 64, height: 36, scenes: [scene] })
  await countingVideo(join(dir, "preview.mp4"))
  // Second 2 is the very end of the 50 frames and is answered with the last of them, 49.
  for (const [second, frame] of [
    [0, 0],
    [1, 25],
    [2, 49],
  ]) {
    const answer = await previewJobAt({ jobId: "old", atSeconds: second })
    assert.deepEqual([answer.frame, await greyOf(answer.framePath), answer.frameSource], [frame, frame, "preview.mp4"])
  }
  // An id that would lead out of the jobs folder is refused by its form, before any file is looked
  // for.
  await assert.rejects(previewJobAt({ jobId: "../old", atSeconds: 0 }), { code: "INVALID_JOB_ID", path: "jobId" })
  // The exported video is still there, but without a project it is not enough for an answer.
  await rm(join(dir, "project.json"))
  await assert.rejects(previewJobAt({ jobId: "old", atSeconds: 0 }), { code: "PROJECT_MISSING" })
})
