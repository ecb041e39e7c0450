// Shows one second of a work as the very frame that its film has there.

import { randomUUID } from "node:crypto"
import { mkdir, realpath } from "node:fs/promises"
import { join, relative, resolve, sep } from "node:path"
import { sceneKind } from "../../../contracts/code/scene-kind.ts"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import { previewOutroRender } from "../../../contracts/film/outro-choice.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import type { LocatedMoment, TimelineIndex } from "../../../contracts/film/timeline-index.ts"
import { frameAt } from "../../../contracts/notes/note-time.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { type WorkKind, workKind } from "../../../contracts/work/work-kind.ts"
import { readJson, run } from "../../base/common.ts"
import { safeId } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { appDir, publicDir, workspaceDir } from "../../base/disk/paths.ts"
import { withJobOutroStyle } from "../export/outro-style.ts"
import { renderStill, selectComposition } from "../renderer/electron-renderer.ts"
import { previewBundle } from "../renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../renderer/render-paths.ts"
import { openRenderSession, usesWebGl } from "../sandbox/scene-runner.ts"
import { findText, locateJob, type TextCandidate } from "../timeline/locate.ts"
import { loadTimelineIndex } from "../timeline/timeline-index.ts"

type FrameDiagnostic = { code: "CODE_RUNTIME_ERROR"; message: string }
/** Where a second lies in what the user opened in place. */
type OpenedMoment = {
  ok: true
  jobId: string
  seconds: number
  kind: Exclude<WorkKind, "own">
  sourceDir?: string
  entry?: string
  sourceFile?: string
  composition?: string
  hint: string
}
/**
 * Which fields are present depends on the route taken: a position alone has no framePath, and a
 * frame with complaints has both framePath and diagnostics while ok is false.
 */
type PreviewAnswer = Partial<Omit<LocatedMoment, "seconds">> & {
  ok: boolean
  seconds: number
  jobId?: string
  kind?: OpenedMoment["kind"]
  sourceDir?: string
  entry?: string
  composition?: string
  framePath?: string
  /** Relative to the workspace. */
  jobDir?: string
  frameSource?: "live-html" | "source-video" | "preview.mp4"
  diagnostics?: FrameDiagnostic[]
  elapsedMs?: number
  note?: string
}
type TextPreviewAnswer =
  | { ok: false; query: string; candidates: []; hint: string }
  | (PreviewAnswer & { query: string; candidates: TextCandidate[] })

/**
 * Null stands for a job.json that could not be read; such a work is then handled as a compiled
 * film.
 */
type Job = Partial<JobRecord> | null
type Request = { jobId: string; atSeconds: number }
type Moment = Request & { dir: string }

/**
 * Larger films are scaled down to this side unless the request brings a scale of its own.
 */
const LONGEST_SIDE = 1920
const NOTES = {
  liveHtml: "这是原 HTML 工程的按秒定位线索；未截取浏览器画面，请在即时预览中查看该秒。",
  legacy:
    "这是旧格式任务，画面取自已导出的 preview.mp4；要按现在的代码重画，先 make_video({jobId, compileOnly:true}) 重新编译。",
  changed: "该幕代码在出片后改过，画面是上次出片的版本；make_video({jobId, compileOnly:true}) 后再看。",
}

/**
 * The key picks the wording, while callers see the same code, PREVIEW_TIME, for each kind of wrong
 * time. The seconds fill in the limit that the message names.
 */
const timeError = (key: ErrorKey, seconds = 0) =>
  failure(key, { code: "PREVIEW_TIME", params: { seconds }, path: "atSeconds", status: 400 })
const frameUnavailable = () => failure("PREVIEW_FRAME_UNAVAILABLE", { path: "", status: 409 })

/**
 * Chooses between three routes. Works opened in place give only their position unless a frame is
 * asked for; then a video or HTML work has one taken from its video file. Compiled films, and
 * Remotion works when a frame is wanted, go through filmFrame. For the user's own films
 * captureFrame makes no difference.
 */
export async function previewJobAt({
  jobId,
  atSeconds,
  captureFrame = false,
}: Request & { captureFrame?: boolean }): Promise<PreviewAnswer> {
  // Comes first because the id becomes part of a path below.
  checkId(jobId)
  const startedAt = performance.now()
  const elapsedMs = () => Math.round(performance.now() - startedAt)
  const dir = await workspacePath(`jobs/${jobId}`)
  const job: Job = await readJson(join(dir, "job.json")).catch(() => null)
  const isHtml = workKind(job) === "external-html"
  // An HTML work may have no index.
  const place = isHtml ? await locateJob(jobId, atSeconds).catch(() => null) : null
  // When a frame is wanted this check is passed over, and the limit is the duration that
  // previewOpenJobAt compares with.
  if (place?.located.outOfRange && !captureFrame) {
    throw timeError("PREVIEW_TIME_OUTSIDE", job?.sourceHtml?.durationSeconds)
  }

  const moment = { jobId, atSeconds, dir }
  // Also rejects a time outside the work, so it has to run before any frame is fetched.
  const opened = await previewOpenJobAt(job, moment)
  if (opened && !captureFrame) {
    // Without an index the plain position is the whole answer; with one, the located fields are
    // laid over it.
    if (!place) return opened
    const rest = { frameSource: "live-html" as const, diagnostics: [], elapsedMs: elapsedMs(), note: NOTES.liveHtml }
    return { ...opened, ...place.located, ok: true, jobId, ...rest }
  }
  // From here on a frame was asked for, or the work is a film of its own. Remotion works pass on
  // to the drawing below.
  if (opened && opened.kind !== "external-remotion") {
    const isVideo = opened.kind === "video-file"
    // An opened work implies a job that could be read, since previewOpenJobAt returns null without
    // one.
    const video = isVideo ? job!.sourceVideo!.path : join(dir, "preview.mp4")
    const framePath = await grabOpened(video, job, moment)
    const frameSource = isVideo ? "source-video" : "preview.mp4"
    const rest = { framePath, diagnostics: [], elapsedMs: elapsedMs() }
    return { ...opened, ...place?.located, ok: true, frameSource, ...rest }
  }
  const { located, note, frameSource, ...frame } = await filmFrame(job, moment)
  // A scene that threw still leaves a framePath; ok is false to point to the diagnostics beside
  // it.
  const shown = {
    ok: !frame.diagnostics.length,
    ...frame,
    jobDir: await workspaceName(dir),
    elapsedMs: elapsedMs(),
    editable: await absoluteEditable(dir, located.editable),
    ...(frameSource && { frameSource }),
  }
  // The order of the spreads matters: the absolute editable paths in shown must replace the
  // relative ones in located.
  return opened ? { ...opened, ...shown } : { ...located, ...shown, ...(note && { note }) }
}

/**
 * Gives a name such as jobs/film, with forward slashes on Windows as well.
 */
const workspaceName = async (dir: string) => relative(await realpath(workspaceDir()), dir).replaceAll(sep, "/")

function checkId(jobId: unknown): void {
  try {
    safeId(jobId)
  } catch {
    throw failure("INVALID_JOB_ID", { path: "jobId", status: 400 })
  }
}

async function absoluteEditable(dir: string, editable: LocatedMoment["editable"] = {}) {
  // Sources of an opened work lie outside the job's folder, so they are not joined to it.
  if (editable.sourceDir) return editable
  const files = Object.entries(editable).map(async ([name, file]) => [
    name,
    await workspacePath(join(dir, file), { mustExist: false }),
  ])
  return Object.fromEntries(await Promise.all(files)) as NonNullable<LocatedMoment["editable"]>
}

/** Nothing of the user's project is run or searched: without recorded positions only the time is given. */
export async function previewOpenJobAt(job: Job, { jobId, atSeconds, dir }: Moment): Promise<OpenedMoment | null> {
  const kind = workKind(job)
  // Null tells the caller to treat the work as a compiled film.
  if (!job || kind === "own") return null
  const { sourceVideo, sourceHtml, externalSource, externalInspection } = job
  // Only Remotion works have their project.json consulted here. If it cannot be read, the position
  // is built from the job record alone.
  const project: Partial<VideoProject> | null =
    kind === "external-remotion" ? await readJson(join(dir, "project.json")).catch(() => null) : null
  const external = project?.scenes?.find(scene => scene.external?.kind === "remotion")?.external

  // The check on fps avoids a division by zero. 150 frames at 30 give 5 seconds.
  const ofScene = external && external.fps > 0 ? external.durationInFrames / external.fps : undefined
  // The first known duration wins: what was recorded about the source, then the job's own, then
  // the length of the scene.
  const duration = sourceVideo?.durationSeconds ?? sourceHtml?.durationSeconds ?? job.duration ?? ofScene
  // The end itself is accepted. With no known duration any finite time from 0 on passes.
  if (!Number.isFinite(atSeconds) || atSeconds < 0 || atSeconds > (duration ?? Number.POSITIVE_INFINITY)) {
    throw duration === undefined ? timeError("PREVIEW_TIME_INVALID") : timeError("PREVIEW_TIME_TOO_LATE", duration)
  }

  const sourceDir = sourceHtml?.root ?? externalSource?.dir ?? external?.sourceDir
  const inspected = externalInspection?.entry
  const entry = sourceHtml?.entry ?? external?.entry ?? inspected?.rootSource ?? inspected?.file
  // The path counts as a page only when it ends in .html or .htm, and it is used only if folder
  // and entry do not give a file.
  const page = /\.html?$/i.test(sourceHtml?.path ?? "") ? sourceHtml?.path : undefined
  const sourceFile = sourceVideo?.path ?? (sourceDir && entry ? resolve(sourceDir, entry) : page)
  const composition = externalSource?.composition ?? external?.composition
  // Unknown values leave their key out altogether instead of setting it to undefined.
  return {
    ok: true,
    jobId,
    seconds: atSeconds,
    kind,
    ...(sourceDir && { sourceDir }),
    ...(entry && { entry }),
    ...(sourceFile && { sourceFile }),
    ...(composition && { composition }),
    hint: "这是原作品的时间位置；请在原工程中确定要修改的源码。没有分镜或段落线索也可以按时间标注、播放。",
  }
}

/** Takes the frame out of the opened video, or out of what an HTML work was exported to. */
async function grabOpened(video: string, job: Job, { jobId, atSeconds }: Request): Promise<string> {
  if (!(await isFile(video))) throw frameUnavailable()
  const { fps: recorded, durationSeconds } = job?.sourceVideo ?? job?.sourceHtml ?? {}
  const fps = recorded || 30
  // Keeps the end of the work on its last frame: 5 seconds at 60 frames per second give 299 as the
  // highest index. Without a duration there is no upper limit.
  const last = durationSeconds ? Math.max(0, Math.ceil(durationSeconds * fps) - 1) : Number.POSITIVE_INFINITY
  const output = await newFrameFile(jobId)
  // The time is first turned into a whole frame and then back into seconds, so the seek aims at
  // the start of a frame.
  await grabFrame(video, Math.min(frameAt(atSeconds, fps), last) / fps, output)
  return output
}

/** Seeks after opening the input, which counts every frame; the first one from the given second on is taken. */
async function grabFrame(video: string, seconds: number | string, output: string): Promise<void> {
  const grab = (...position: string[]) => run("ffmpeg", ["-y", "-v", "error", ...position, output])
  await grab("-i", video, "-ss", String(seconds), "-frames:v", "1")
  // A seek past the last picture can end without an error and without a file, so the file is what
  // tells whether a frame was found.
  if (await isFile(output)) return
  // The sound of a video may outlast its pictures, and the last of them stays on screen.
  await grab("-sseof", "-1", "-i", video, "-update", "1")
  // The second try reads the final second of the input and writes each picture over the one
  // before, which leaves the last. If that second holds no picture, there is still no file.
  if (!(await isFile(output))) throw frameUnavailable()
}

async function newFrameFile(name: string): Promise<string> {
  const folder = await workspacePath(".preview-frames", { mustExist: false })
  await mkdir(folder, { recursive: true })
  // The random part keeps two requests for the same frame from writing to one file.
  return join(folder, `${name}-${randomUUID().slice(0, 8)}.png`)
}

type FilmFrame = {
  located: LocatedMoment
  framePath: string
  diagnostics: FrameDiagnostic[]
  frameSource?: "preview.mp4"
  note?: string
}

/** One frame of the film that the work was compiled to. */
async function filmFrame(job: Job, { jobId, atSeconds, dir }: Moment): Promise<FilmFrame> {
  // The project is loaded once and handed on, so the position and the picture rest on the same
  // state of it.
  const project = await compiledProject(dir)
  const { located, index } = await locateJob(jobId, atSeconds, project)
  const { frame } = located
  // A null frame means that the time lies outside the film; the error names the film's length.
  if (frame === null) throw timeError("PREVIEW_TIME_OUTSIDE", index.totalSeconds)

  const framePath = await newFrameFile(`${jobId}-${frame}`)
  const exported = join(dir, "preview.mp4")
  // Both conditions are needed: an old film that has no exported video is drawn like any other.
  if (isLegacy(project) && (await isFile(exported))) {
    // Half a frame early, so that rounding never skips the frame itself.
    const seconds = Math.max(0, (frame - 0.5) / (project.fps || 30)).toFixed(4)
    // At 25 frames per second frame 25 is sought at 24.5 / 25 = 0.98 seconds, and the first
    // picture after that is frame 25 at 1.00. For frame 0 the time is held at 0.
    await grabFrame(exported, seconds, framePath)
    return { located, framePath, diagnostics: [], frameSource: "preview.mp4", note: NOTES.legacy }
  }
  const brandOutroRender = outroRenderOf(index, jobId, job)
  const diagnostics = await renderJobFrame({ jobId, project, frame, output: framePath, brandOutroRender })
  return { located, framePath, diagnostics, ...(located.changedSinceRender && { note: NOTES.changed }) }
}

async function compiledProject(dir: string): Promise<VideoProject> {
  const file = await workspacePath(join(dir, "project.json"), { mustExist: false })
  return readJson<VideoProject>(file).catch(error => {
    // Only a missing file means that the work was not compiled. Other errors, such as content that
    // cannot be parsed, go on unchanged.
    if (error.code !== "ENOENT") throw error
    throw failure("PROJECT_NOT_COMPILED", { code: "PROJECT_MISSING", path: "", status: 404 })
  })
}

/** Films of earlier versions have scenes without a compiled module, for which only a card could be drawn. */
const isLegacy = (project: VideoProject) =>
  project.scenes.some(scene => sceneKind(project, scene) === "code" && !scene.code)

/** As the film was compiled; for an index without it, as the work's settings say. */
function outroRenderOf({ outro }: TimelineIndex, jobId: string, job: Job): BrandOutroRender {
  const render: BrandOutroRender = outro?.render ?? previewOutroRender(job?.settings)
  // The job may be null, which spreads to nothing; the id therefore comes from the request.
  return withJobOutroStyle(render, { ...job, id: jobId })
}

export type JobFrameRequest = {
  jobId: string
  project: VideoProject
  frame: number
  output: string
  brandOutroRender?: BrandOutroRender
  imageFormat?: "png" | "webp"
  scale?: number
  /** Where the film's files lie, when not in the workspace's public folder. */
  publicRoot?: string
}

/** Draws one frame of the whole film in a session of its own, and returns what its scenes complained about. */
export async function renderJobFrame(request: JobFrameRequest): Promise<FrameDiagnostic[]> {
  const { jobId, project, frame, output, brandOutroRender = {}, imageFormat = "png" } = request
  // A film of 3840 by 2160 is drawn at 0.5, while one of 1280 by 720 keeps its size.
  const { scale = Math.min(1, LONGEST_SIDE / Math.max(project.width, project.height)) } = request
  const serveDir = await previewBundle()
  const renderPaths = resolveRenderPaths(appDir())
  const { publicRoot = publicDir() } = request
  // The outro asks for the same graphics setting as scenes with WebGL, so either is reason enough.
  const chromiumOptions = project.brandOutro || usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const film = { jobId, project, publicRoot, chromiumOptions }
  const session = await openRenderSession({ isolated: true, serveDir, renderPaths, ...film })
  // Declared outside the try block because it is assigned in finally and read after it.
  let evidence: Awaited<ReturnType<typeof session.close>>
  try {
    // Selecting and drawing share one run and one set of options, so both see the same props and
    // stop on the same cancel signal.
    await session.run(async ({ onBrowserLog, cancelSignal }) => {
      const shared = {
        ...renderPaths,
        ...session.extra,
        serveUrl: session.serveUrl,
        inputProps: { project, brandOutroRender },
        chromiumOptions,
        logLevel: "error" as const,
        onBrowserLog,
        cancelSignal,
      }
      // Size and length come from the composition in the bundle, which works them out from the
      // same input props that the drawing gets.
      const composition = await selectComposition({ ...shared, id: "DocumentVideo" })
      await renderStill({ ...shared, composition, frame, output, imageFormat, scale })
    })
  } finally {
    // The session is closed even when the drawing throws. In that case the error goes on to the
    // caller and the evidence is not returned.
    evidence = await session.close()
  }
  // Errors collected from the scenes do not reject the call; they become the diagnostics, and an
  // empty list means there were none.
  return (evidence?.errors ?? []).map(({ message }) => ({ code: "CODE_RUNTIME_ERROR", message }))
}

/** Shows the moment that matches a phrase best. */
export async function previewJobText({ jobId, text }: { jobId: string; text: string }): Promise<TextPreviewAnswer> {
  checkId(jobId)
  const index = await loadTimelineIndex(await workspacePath(`jobs/${jobId}`))
  const candidates = findText(index, text)
  // No match is an ordinary answer with ok false and a hint, not an error.
  if (!candidates.length) {
    const hint = `没有找到与「${text}」相近的旁白、标题或画面文字；换几个原文里的字再试，或改用 atSeconds。`
    return { ok: false, query: text, candidates: [], hint }
  }
  // The first candidate decides the second that is shown, and the full list goes along so that the
  // caller can pick another. A frame is not requested here, so works opened in place answer with
  // their position only.
  return { ...(await previewJobAt({ jobId, atSeconds: candidates[0].seconds })), query: text, candidates }
}
