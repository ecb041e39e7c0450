import type { PictureForm } from "./capture/capture.ts"
import { LOUD, runFfmpeg } from "./ffmpeg.ts"

export type VideoSettings = {
  /** 18 unless given; 0 keeps every pixel. */
  crf?: number | null
  /** In place of a `crf`, such as "8M". */
  videoBitrate?: string | null
  x264Preset?: string | null
  pixelFormat?: string | null
  /** Answers ffmpeg's arguments, changed at will. Each part of the film has an encoder of its own, for which it is called. */
  ffmpegOverride?: (command: { type: "stitcher"; args: string[] }) => string[]
}

export type EncoderOptions = VideoSettings & {
  form: PictureForm
  pixelFormat: string
  fps: number
  threads: number
  output: string
  binariesDirectory?: string | null
  signal: AbortSignal
}

type Encoder = {
  /** Resolves when the picture may be overwritten. */
  write(picture: Uint8Array): Promise<void>
  /** Resolves when the file is complete. */
  end(): Promise<void>
}

export function openEncoder(options: EncoderOptions): Encoder {
  const args = encoderArgs(options)
  const ffmpeg = runFfmpeg(options.ffmpegOverride?.({ type: "stitcher", args }) ?? args, options)
  const { stdin } = ffmpeg
  return {
    write: picture =>
      new Promise((resolve, reject) => {
        stdin.write(picture, error => {
          // Why the encoder went says more than that it went.
          if (error) ffmpeg.done.then(() => reject(error), reject)
          else resolve()
        })
      }),
    end() {
      stdin.end()
      return ffmpeg.done
    },
  }
}

function encoderArgs({ fps, ...options }: EncoderOptions): string[] {
  const { form, pixelFormat } = options
  const range = pixelFormat.startsWith("yuvj") ? "pc" : "tv"
  const input = ["-framerate", String(fps), ...form.input, "-i", "pipe:0"]
  // Colours at half the size need an even one.
  const even = pixelFormat.includes("420") ? "crop=trunc(iw/2)*2:trunc(ih/2)*2:0:0," : ""
  const scale = form.converted ? [] : ["-vf", `${even}scale=out_color_matrix=bt709:out_range=${range}:flags=bilinear`]
  const codec = ["-c:v", "libx264", "-preset", options.x264Preset ?? "veryfast", "-threads", String(options.threads)]
  const quality = options.videoBitrate ? ["-b:v", options.videoBitrate] : ["-crf", String(options.crf ?? 18)]
  const colours = ["-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "bt709", "-color_range", range]
  const encoding = ["-pix_fmt", pixelFormat, ...codec, ...quality, ...colours]
  const file = ["-video_track_timescale", String(timescale(fps)), "-movflags", "+faststart", options.output]
  return [...LOUD, "-y", ...input, ...scale, ...encoding, ...file]
}

const LEAST_TIMESCALE = 48_000

/**
 * The units of time in a second. Videos that count in others do not join, and callers keep parts of films for years: this
 * rule must never change.
 */
export function timescale(fps: number): number {
  let seconds = 1
  while (isBroken(fps * seconds)) seconds++
  let scale = Math.round(fps * seconds)
  while (scale < LEAST_TIMESCALE) scale *= 2
  return scale
}

/** 29.97 is 2997 frames in 100 seconds; 30000 / 1001 is another rate. */
const isBroken = (frames: number) => Math.abs(frames - Math.round(frames)) > 1e-6
