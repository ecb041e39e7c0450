// Draws a film in one go, and names the media steps that every export shares. The outro is always a piece of its own,
// drawn where none of the user's code runs.
import { randomBytes } from "node:crypto"
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import { contentLength } from "../../../contracts/film/film-length.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { appDir } from "../../base/disk/paths.ts"
import type { renderMedia } from "../renderer/electron-renderer.ts"
import { resolveRenderPaths } from "../renderer/render-paths.ts"
import {
  assertExportOutroHardCut,
  exportBodyProps,
  exportOutroIsolation,
  exportOutroOptions,
  type OutroOptions,
} from "./export-outro.ts"
import { encodeAudioTrack, outroAudioTail } from "./film-audio.ts"
import { concatSegments, probeSegment } from "./film-pieces.ts"

export { AAC_ENCODE, encodeAudioArgs, encodeAudioTrack, outroAudioTail } from "./film-audio.ts"
export { concatSegments, probeSegment } from "./film-pieces.ts"

export type RenderMedia = typeof renderMedia
type MediaOptions = Parameters<RenderMedia>[0]

/** Draws the outro in a new session that holds nothing of the film. */
export type RenderOutro = (options: OutroOptions) => Promise<unknown>

/**
 * The outro pieces matter only when the project has a brandOutro: renderOutro must then be given,
 * and brandOutroRender here wins over the one inside inputProps.
 */
type WholeFilm = {
  renderMedia: RenderMedia
  renderOutro?: RenderOutro
  brandOutroRender?: BrandOutroRender
  options: Omit<MediaOptions, "outputLocation" | "inputProps"> & {
    inputProps: { project: VideoProject; brandOutroRender?: BrandOutroRender }
  }
  output: string
  audio: boolean
  env?: NodeJS.ProcessEnv
}

/**
 * With neither outro nor sound the film is drawn straight to the output. Otherwise body, outro and
 * sound become files of their own beside it and are joined at the end.
 */
export async function renderWholeFilm(film: WholeFilm) {
  const { renderMedia, renderOutro, options, output, audio, env = process.env } = film
  const { composition, inputProps } = options
  const { project } = inputProps
  const isolation = exportOutroIsolation(project)
  // Both checks come before any drawing, so that a film that cannot be split fails before time is
  // spent on its body.
  if (project.brandOutro) assertExportOutroHardCut(project)
  if (project.brandOutro && !renderOutro) {
    throw outroUnavailable("OUTRO_RENDERER_REQUIRED")
  }

  // The composition carries props too, so both copies are replaced; otherwise one would still hold
  // the outro.
  const props = exportBodyProps(inputProps)
  const body = { ...options, inputProps: props, composition: { ...composition, props }, codec: "h264" as const }
  if (!project.brandOutro && !audio) {
    await renderMedia({ ...body, audioCodec: "aac", muted: true, outputLocation: output })
    return { isolatedOutro: { ...isolation, rendered: false } }
  }

  // The staging step recognises leftovers by these names, eight hex digits and the suffix. A new
  // suffix must be added to its pattern, or a killed export leaves that file behind.
  const name = `${output}.${randomBytes(4).toString("hex")}`
  const files = {
    video: `${name}.video.mp4`,
    wav: `${name}.wav`,
    track: `${name}.audio.mp4`,
    outro: `${name}.outro.mp4`,
  }
  const contentFrames = contentLength(project)
  try {
    // Both ends of the range count: 165 frames of content are drawn as 0 to 164. Without an outro
    // the composition's full length is drawn.
    await renderMedia({
      ...body,
      ...(project.brandOutro && { frameRange: [0, contentFrames - 1] }),
      ...(audio ? { muted: false, separateAudioTo: files.wav } : { muted: true }),
      outputLocation: files.video,
    })
    const pieces = [files.video]
    if (project.brandOutro && renderOutro) {
      const brandOutroRender = film.brandOutroRender ?? inputProps.brandOutroRender
      // The body's options go along whole, but exportOutroOptions picks only encoding fields from
      // them, so the film's inputProps stay out.
      const part = { composition, video: options, brandOutroRender, outputLocation: files.outro }
      await renderOutro(exportOutroOptions(project, part))
      await assertJoinable(files, [contentFrames, project.brandOutro.durationInFrames], composition)
      pieces.push(files.outro)
    }
    if (audio) {
      // The track must last through the outro: 312 frames at 30 fps make 10.4 seconds, to which
      // the sound is padded or cut. Without an outro it keeps the length of the WAV.
      const seconds = project.brandOutro ? composition.durationInFrames / composition.fps : undefined
      await encodeAudioTrack(files.wav, files.track, compositorEnv(env), seconds, outroAudioTail(project))
    }
    await concatSegments(pieces, audio ? files.track : null, output)
    return { isolatedOutro: { ...isolation, rendered: isolation.required } }
  } finally {
    // Runs after a failure too, and force forgives pieces that were never made.
    await Promise.all(Object.values(files).map(file => rm(file, { force: true })))
  }
}

async function assertJoinable(
  { video, outro }: { video: string; outro: string },
  [contentFrames, outroFrames]: [number, number],
  size: { width: number; height: number },
): Promise<void> {
  const [body, end] = await Promise.all([
    probeSegment(video, contentFrames, size),
    probeSegment(outro, outroFrames, size),
  ])
  // Two missing fingerprints would also be equal, hence the first test.
  if (body && body === end) return
  throw failure("OUTRO_NOT_JOINABLE")
}

/**
 * The key tells the reason, while the code stays the same for each of them.
 */
export const outroUnavailable = (key: ErrorKey) => failure(key, { code: "OUTRO_RENDER_UNAVAILABLE" })

/** Sends every media command to the renderer's own FFmpeg, which has the encoders for films. */
export function compositorEnv(env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  // A path that is already set wins over the installed one, so applying this twice changes nothing
  // more.
  const ffmpeg = env.QUENLOMIR_VIDEO_FFMPEG || installedFfmpeg(env)
  return ffmpeg ? { ...env, QUENLOMIR_FFMPEG: ffmpeg, QUENLOMIR_VIDEO_FFMPEG: ffmpeg } : env
}

function installedFfmpeg(env: NodeJS.ProcessEnv): string | null {
  try {
    const { binariesDirectory } = resolveRenderPaths(appDir(), { renderer: env.QUENLOMIR_RENDERER })
    return binariesDirectory ? join(binariesDirectory, process.platform === "win32" ? "ffmpeg.exe" : "ffmpeg") : null
  } catch {
    // An installation without its render programs: the render itself says so first.
    return null
  }
}
