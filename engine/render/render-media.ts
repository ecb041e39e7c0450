import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { openForCall } from "./browser/browser-opener.ts"
import { abortSignalOf, type Cancellation } from "./cancel.ts"
import { isUnfit, type Way } from "./capture/capture.ts"
import { fastWay } from "./capture/fast.ts"
import { sureWay } from "./capture/sure.ts"
import { type Composition, type DrawnFilm, drawFilm, type FilmJob, type PictureJob } from "./drawing/draw-film.ts"
import type { Stills } from "./drawing/draw-frames.ts"
import { type Range, workerCount } from "./drawing/workers.ts"
import type { VideoSettings } from "./encoder.ts"
import { renderCall } from "./render-call.ts"
import { addSound } from "./sound/add-sound.ts"
import { mixPageSounds } from "./sound/page-sound.ts"
import type { RenderBrowser, RenderCallOptions } from "./types.ts"
import { writeAllWhole, writeWhole } from "./write-whole.ts"

export type RenderMediaOptions = RenderCallOptions &
  VideoSettings & {
    composition: Composition
    outputLocation: string
    codec?: "h264" | "wav"
    audioCodec?: "aac" | "mp3" | "pcm-16" | null
    /** The first and the last frame, or the only one. */
    frameRange?: [number, number] | number | null
    muted?: boolean
    /** Where the mixed sound goes as a WAV file; the video is silent then. */
    separateAudioTo?: string | null
    /**
     * Several videos in place of the one at `outputLocation`, each from a frame of its own on. They are silent. Those that
     * are complete stay when the render fails.
     */
    parts?: { first: number; outputLocation: string }[]
    /** Frames of which a JPEG is wanted as well: no page must then be loaded again for them. */
    stills?: Stills
    /** How pictures reach the encoder when they are taken as screenshots. */
    imageFormat?: "png" | "jpeg" | null
    jpegQuality?: number | null
    /** Pages that draw side by side: a number, or a share of the cores such as "50%". */
    concurrency?: number | string | null
    onStart?: (start: { frameCount: number }) => void
    onProgress?: (progress: { renderedFrames: number; progress: number }) => void
  }

/** Draws the asked frames of a composition into a video, or only its sound into a WAV file. */
export async function renderMedia(options: RenderMediaOptions): Promise<void> {
  const range = askedRange(options)
  await renderCall(options, async (browser, cancellation, serveUrl) => {
    const folder = await mkdtemp(join(tmpdir(), "sorvane-render-"))
    try {
      await render({ options, browser, cancellation, range, folder, serveUrl, signal: abortSignalOf(cancellation) })
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  })
}

type Call = {
  options: RenderMediaOptions
  browser: RenderBrowser
  cancellation: Cancellation
  range: Range
  folder: string
  serveUrl: string
  signal: AbortSignal
}

async function render(call: Call): Promise<void> {
  const { options, browser, serveUrl, folder, range, signal } = call
  const { codec = "h264", composition, binariesDirectory, audioCodec, muted, separateAudioTo } = options
  const mix = ({ sounds: frames, before }: DrawnFilm, file: string) =>
    mixPageSounds({ ...options, browser, serveUrl }, { frames, before, fps: composition.fps, output: file, signal })
  if (codec === "wav") {
    const heard = await drawFilm(jobOf(call))
    return writeWhole(resolve(options.outputLocation), file => mix(heard, file))
  }

  const parts = options.parts ?? [{ first: range.first, outputLocation: options.outputLocation }]
  const outputs = parts.map(({ outputLocation }) => resolve(outputLocation))
  const whole = new Set<string>()
  const write = async (files: string[]) => {
    const last = (index: number) => (parts[index + 1]?.first ?? range.last + 1) - 1
    const film = await drawPictures(
      call,
      files.map((output, index) => ({ first: parts[index]!.first, last: last(index), output })),
      whole,
    )
    if (muted) return
    if (separateAudioTo) return writeWhole(resolve(separateAudioTo), file => mix(film, file))
    if (options.parts || !film.sounds.some(sounds => sounds.length > 0)) return
    const sound = join(folder, "sound.wav")
    await mix(film, sound)
    await addSound({ film: files[0]!, sound, audioCodec, binariesDirectory, signal })
  }
  await writeAllWhole(outputs, write, options.parts && whole)
}

/** Takes the fast way, and starts over on the sure one when the film turns out not to be fit for it. */
async function drawPictures(call: Call, parts: PictureJob["parts"], whole: Set<string>): Promise<DrawnFilm> {
  const { options, browser, cancellation, range } = call
  const job = jobOf(call)
  const { crf, videoBitrate, x264Preset, ffmpegOverride, binariesDirectory } = options
  const pixelFormat = options.pixelFormat ?? "yuv420p"
  const { fps } = options.composition
  const encoding = { crf, videoBitrate, x264Preset, pixelFormat, ffmpegOverride, binariesDirectory, fps }
  const draw = async (way: Way, onFrames: FilmJob["onFrames"]) => {
    try {
      return await drawFilm({ ...job, onFrames }, { way, encoding, parts, stills: options.stills, whole })
    } finally {
      await way.close()
    }
  }

  let drawn = 0
  const follow = (frames: number) => {
    drawn = frames
    job.onFrames(frames)
  }
  try {
    const halfColours = encoding.pixelFormat === "yuv420p"
    return await draw(fastWay({ browser, size: job.viewport, halfColours, binariesDirectory }), follow)
  } catch (error) {
    if (!isUnfit(error)) throw error
    whole.clear()
    if (options.logLevel !== "error") console.warn(`Drawing with screenshots, which takes longer: ${error.message}`)
  }
  const { imageFormat, jpegQuality } = options
  const open = () => openForCall({ ...options, beginFrameControl: true }, cancellation)
  const way = await sureWay({ browser, open, imageFormat: imageFormat ?? "png", jpegQuality: jpegQuality ?? 80 })
  // Whoever shows the progress sees it go on from where it was, in smaller steps.
  const left = 1 - drawn / (range.last - range.first + 1)
  return draw(way, frames => job.onFrames(drawn + frames * left))
}

function jobOf({ options, browser, range, serveUrl, signal }: Call): FilmJob {
  const { composition, concurrency, onProgress } = options
  const { width, height } = composition
  const frameCount = range.last - range.first + 1
  options.onStart?.({ frameCount })
  return {
    ...range,
    page: { ...options, serveUrl },
    browser,
    composition,
    viewport: { width, height },
    workers: workerCount(frameCount, composition, concurrency),
    signal,
    onFrames: renderedFrames => onProgress?.({ renderedFrames, progress: renderedFrames / frameCount }),
  }
}

function askedRange({ frameRange, composition: { id, durationInFrames } }: RenderMediaOptions): Range {
  const end = durationInFrames - 1
  const [first, last] = typeof frameRange === "number" ? [frameRange, frameRange] : (frameRange ?? [0, end])
  if (Number.isInteger(first) && Number.isInteger(last) && first >= 0 && first <= last && last <= end)
    return { first, last }
  throw new RangeError(`The frames ${first} to ${last} are not all part of "${id}", which has 0 to ${end}`)
}
