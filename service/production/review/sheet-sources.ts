// Where the frames of a contact sheet come from: the exported film, or the compiled picture.
import { basename, join, relative } from "node:path"
import { errorSaying } from "../../../contracts/failure.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { probe, run } from "../../base/common.ts"
import { appDir, publicDir } from "../../base/disk/paths.ts"
import { renderStill, selectComposition } from "../../render/renderer/electron-renderer.ts"
import { previewBundle } from "../../render/renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../../render/renderer/render-paths.ts"
import { openRenderSession, type SceneEvidence, usesWebGl } from "../../render/sandbox/scene-runner.ts"
import { loadTimelineIndex } from "../../render/timeline/timeline-index.ts"
import { refusal } from "./refusal.ts"

/**
 * Both sources below reach these through film.tools, so a caller can pass others in their place.
 */
export const SOURCE_TOOLS = {
  run,
  probe,
  openRenderSession,
  selectComposition,
  renderStill,
  previewBundle,
  loadTimelineIndex,
  usesWebGl,
  resolveRenderPaths,
  publicDir,
}
export const FFMPEG_QUIET = ["-v", "error", "-hide_banner", "-nostdin", "-y"]
/**
 * Ten minutes for a single frame, since a late one is reached by decoding all that comes before
 * it.
 */
export const FFMPEG_TIMEOUT_MS = 600_000

/**
 * Frames are counted at the project's rate from 0. The size is that of the film, while a captured
 * picture may be smaller.
 */
export type FrameSource = { width: number; height: number; capture(frame: number, output: string): Promise<unknown> }
export type SourceFacts = {
  video?: string
  source?: "compiled"
  videoDurationSeconds: number
  renderEvidence?: SceneEvidence | null
}

type Film = { jobDir: string; outputDir: string; project: VideoProject; lastFrame: number; tools: typeof SOURCE_TOOLS }
type Use<Result> = (source: FrameSource) => Promise<Result>

export async function withVideoFrames<Result>(film: Film, use: Use<Result>): Promise<Result & SourceFacts> {
  const { jobDir, outputDir, project, lastFrame, tools } = film
  const video = join(jobDir, "preview.mp4")
  const { streams, format } = await tools.probe(video)
  const stream = streams?.find(({ codec_type }) => codec_type === "video")
  const seconds = Number(format?.duration)
  // The film must last to the end of its last wanted frame, less 0.02 seconds for rounding: frame
  // 299 at 30 fps needs 9.98 seconds. A missing duration becomes NaN and is refused as well.
  if (!stream || !Number.isFinite(seconds) || seconds < (lastFrame + 1) / project.fps - 0.02) {
    throw refusal("CONTACT_SHEET_VIDEO_TOO_SHORT")
  }
  const capture = (frame: number, output: string) => {
    // After the input, so that the frame is found by decoding.
    const seek = ["-i", video, "-ss", (frame / project.fps).toFixed(6)]
    // The first video stream, no sound, and one frame.
    const one = ["-map", "0:v:0", "-an", "-frames:v", "1"]
    // Fits the frame into a square of 1280 and keeps its proportions: 1920x1080 becomes 1280x720.
    const fit = ["-vf", "scale=1280:1280:force_original_aspect_ratio=decrease"]
    return tools.run("ffmpeg", [...FFMPEG_QUIET, ...seek, ...one, ...fit, output], { timeout: FFMPEG_TIMEOUT_MS })
  }
  const result = await use({ width: stream.width!, height: stream.height!, capture })
  // Relative to the output folder, so the record holds no absolute path.
  return { ...result, video: relative(outputDir, video), videoDurationSeconds: seconds }
}

/**
 * One session serves the look at the composition and all captures, and is closed before the result
 * is judged. What the session reports on closing can still turn finished frames into a failure.
 */
export async function withCompiledFrames<Result>(film: Film, use: Use<Result>): Promise<Result & SourceFacts> {
  const { jobDir, project, lastFrame, tools } = film
  // Neither needs the other's result, so they run side by side.
  const [serveDir, index] = await Promise.all([tools.previewBundle(), tools.loadTimelineIndex(jobDir, project)])
  const renderPaths = tools.resolveRenderPaths(appDir())
  const publicRoot = tools.publicDir()
  const chromiumOptions = project.brandOutro || tools.usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const request = { serveDir, publicRoot, jobId: basename(jobDir), project, renderPaths, chromiumOptions }
  // Opened before the try: if opening fails, there is no session to close.
  const session = await tools.openRenderSession({ isolated: true, ...request })
  // Order matters here: what the session brings replaces render paths of the same name, and the
  // fields after it replace both.
  const shared = {
    ...renderPaths,
    ...session.extra,
    serveUrl: session.serveUrl,
    inputProps: { project, brandOutroRender: index?.outro?.render ?? {} },
    chromiumOptions,
    logLevel: "error" as const,
  }

  // Declared out here because the evidence exists only after closing, when the result is already
  // drawn.
  let drawn: Result & SourceFacts
  let renderEvidence: SceneEvidence | null
  try {
    const composition = await session.run(({ onBrowserLog, cancelSignal }) =>
      tools.selectComposition({ ...shared, id: "DocumentVideo", onBrowserLog, cancelSignal }),
    )
    const { width, height, durationInFrames } = composition
    // Frames count from 0, so a last frame of 299 needs a length of at least 300.
    if (!Number.isInteger(durationInFrames) || durationInFrames <= lastFrame) {
      throw refusal("CONTACT_SHEET_COMPOSITION_TOO_SHORT")
    }
    // Half size is enough for the small cells: a composition of 1920x1080 gives stills of 960x540,
    // while the source goes on reporting the full size.
    const still = { ...shared, composition, imageFormat: "png" as const, scale: 0.5 }
    const capture = (frame: number, output: string) =>
      session.run(({ onBrowserLog, cancelSignal }) =>
        tools.renderStill({ ...still, frame, output, onBrowserLog, cancelSignal }),
      )
    const result = await use({ width, height, capture })
    drawn = { ...result, source: "compiled", videoDurationSeconds: durationInFrames / project.fps }
  } finally {
    // Closes after a failure too. The first error then goes on its way, and the evidence is not
    // looked at.
    renderEvidence = await session.close()
  }
  // Reached only if the drawing went through. Errors in the evidence still refuse the whole sheet,
  // even though its pictures exist.
  if (!renderEvidence?.errors?.length) return { ...drawn, renderEvidence }
  const code = "CONTACT_SHEET_RENDER_ERRORS"
  // An empty message gives way to the code, so the joined text has no blank entry for it.
  const errors = renderEvidence.errors.map(error => error.message || error.code)
  // The evidence travels on the error, where a caller can still record it.
  throw errorSaying(`${code}: ${errors.join("；")}`, { code, renderEvidence })
}
