import type { PictureForm } from "./capture/capture.ts"
import { LOUD, runFfmpeg } from "./ffmpeg.ts"

export type VideoSettings = {
  /** 18 unless given; 0 keeps every pixel. */
  crf?: number | null
  /** In place of a `crf`, such as "8M". */
  videoBitrate?: string | null
  x264Preset?: string | null
  pixelFormat?: string | null
  /** Answers ffmpeg's arguments, changed at will. Each piece of the film has an encoder of its own, for which it is called. */
  ffmpegOverride?: (command: { type: "stitcher"; args: string[] }) => string[]
}

export type EncoderOptions = VideoSettings & {
  form: PictureForm
  pixelFormat: string
  fps: number
  /** Frames of the render that lie before this piece. Its timestamps count from the render's beginning. */
  skipped: number
  /** Frames, counted from the render's beginning, that must begin with an IDR frame. */
  keyFrames?: number[]
  threads: number
  output: string
  binariesDirectory?: string | null
  signal: AbortSignal
}

export type Encoder = {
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

function encoderArgs({ fps, skipped, keyFrames = [], ...options }: EncoderOptions): string[] {
  const { form, pixelFormat } = options
  const range = pixelFormat.startsWith("yuvj") ? "pc" : "tv"
  const offset = skipped / fps
  // A piece begins with one anyway. Those before it would be made up for, one with each of its frames.
  const forced = keyFrames.filter(frame => frame > skipped).sort((a, b) => a - b)
  // A little early: some versions round to the nearest frame, others take the first one that isn't earlier.
  const moments = forced.map(frame => seconds((frame - 0.25) / fps)).join()

  const input = ["-itsoffset", seconds(offset), "-framerate", String(fps), ...form.input, "-i", "pipe:0"]
  const scale = form.converted ? [] : ["-vf", `scale=out_color_matrix=bt709:out_range=${range}:flags=bilinear`]
  const codec = ["-c:v", "libx264", "-preset", options.x264Preset ?? "veryfast", "-threads", String(options.threads)]
  const quality = options.videoBitrate ? ["-b:v", options.videoBitrate] : ["-crf", String(options.crf ?? 18)]
  const colours = ["-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "bt709", "-color_range", range]
  const keys = moments ? ["-forced-idr", "1", "-force_key_frames", moments] : []
  const output = ["-output_ts_offset", seconds(-offset), "-f", "nut", options.output]
  const encoding = ["-pix_fmt", pixelFormat, ...codec, ...quality, ...colours, ...keys]
  return [...LOUD, "-y", ...input, ...scale, ...encoding, ...output]
}

const seconds = (value: number) => value.toFixed(6)
