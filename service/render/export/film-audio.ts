// A film's sound track: drawn as a lossless WAV, encoded once, straight into an MP4. Only so does the file record the
// samples that the encoder puts in front, which players then skip.
import { join } from "node:path"
import { contentLength } from "../../../contracts/film/film-length.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { run } from "../../base/common.ts"
import { publicDir } from "../../base/disk/paths.ts"

const SAMPLE_RATE = 48_000
/** The track's end is written in the file's own units of time, which are whole milliseconds unless told otherwise. */
export const AAC_ENCODE: readonly string[] = ["-c:a", "aac", "-b:a", "320k", "-movie_timescale", String(SAMPLE_RATE)]

const FORMAT = `aresample=${SAMPLE_RATE},aformat=sample_rates=${SAMPLE_RATE}:channel_layouts=stereo`
const TIME_LIMIT_MS = 600_000

/** What is heard under the outro: the film's mixed sound from there on. */
type AudioTail = { file: string; startSeconds: number }

export function encodeAudioArgs(wav: string, output: string, seconds?: number, tail?: AudioTail | null): string[] {
  const encode = [...AAC_ENCODE, "-movflags", "+faststart", output]
  const length = seconds === undefined ? "" : `apad=whole_dur=${seconds},atrim=duration=${seconds}`
  if (!tail || !length) {
    return ["-v", "error", "-y", "-i", wav, "-map", "0:a:0", "-vn", ...(length ? ["-af", length] : []), ...encode]
  }
  const cut = Math.round(tail.startSeconds * SAMPLE_RATE)
  // Each is silent where the other is heard, so that their sum joins them on the sample.
  const graph = [
    `[0:a:0]${FORMAT},apad=whole_len=${cut},atrim=end_sample=${cut}[body]`,
    `[1:a:0]${FORMAT},atrim=start_sample=${cut},asetpts=PTS-STARTPTS,adelay=${cut}S:all=1[tail]`,
    `[body][tail]amix=inputs=2:normalize=0:duration=longest,${length}[out]`,
  ]
  const inputs = ["-v", "error", "-y", "-i", wav, "-i", tail.file]
  return [...inputs, "-filter_complex", graph.join(";"), "-map", "[out]", "-vn", ...encode]
}

export async function encodeAudioTrack(
  wav: string,
  output: string,
  env: NodeJS.ProcessEnv = process.env,
  seconds?: number,
  tail?: AudioTail | null,
): Promise<void> {
  await run("ffmpeg", encodeAudioArgs(wav, output, seconds, tail), { env, timeout: TIME_LIMIT_MS })
}

export function outroAudioTail(project: VideoProject, publicRoot = publicDir()): AudioTail | undefined {
  const { brandOutro, timelineAudioSrc, fps } = project
  if (!brandOutro || !timelineAudioSrc) return undefined
  return { file: join(publicRoot, ...timelineAudioSrc.split("/")), startSeconds: contentLength(project) / fps }
}
