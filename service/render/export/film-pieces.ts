// Encoded pieces of a film: checked and joined as they are, without encoding them again.
import { rm, writeFile } from "node:fs/promises"
import { filmSize } from "../../../contracts/film/film-size.ts"
import { run } from "../../base/common.ts"
import { filmHeader } from "./film-header.ts"
import { sideBySide } from "./side-by-side.ts"

const TIME_LIMIT_MS = 600_000
/** Where a film's sound ends is written in these, and in whole milliseconds otherwise. */
const TIMESCALE = "48000"
/** How many files are looked at side by side. */
export const PROBES = 8

type Size = { width: number; height: number }

/**
 * Null for a file that is not exactly the expected piece. Only pieces with equal fingerprints, those of their parameter
 * sets, play on after each other.
 */
export async function probeSegment(file: string, frames: number, size: Size): Promise<string | null> {
  const { width, height } = filmSize(size)
  try {
    const entries = ["-show_entries", "stream=codec_name,width,height,nb_read_packets,extradata_hash", "-of", "json"]
    const hash = ["-show_data_hash", "SHA256"]
    const probe = ["-v", "error", "-count_packets", "-select_streams", "v:0", ...hash, ...entries, file]
    const [stream] = JSON.parse((await run("ffprobe", probe)).stdout).streams
    const isWhole = stream.codec_name === "h264" && Number(stream.nb_read_packets) === frames
    return isWhole && stream.width === width && stream.height === height ? stream.extradata_hash || "none" : null
  } catch {
    return null
  }
}

/** The same by the file's own index. A probe would also count a last picture of which only a part is there. */
export async function probePiece(file: string, frames: number, size: Size): Promise<string | null> {
  const video = (await filmHeader(file))?.video
  const { width, height } = filmSize(size)
  const isWhole = video?.packets === frames && video.width === width && video.height === height
  return isWhole ? video.fingerprint : null
}

/** The number of packets by the kind of stream; none of a film that is not whole. */
export async function countPackets(file: string): Promise<{ video?: number; audio?: number }> {
  const { video, audio } = (await filmHeader(file)) ?? {}
  return { ...(video && { video: video.packets }), ...(audio && { audio: audio.packets }) }
}

/** A file that was cut off plays up to there and joins without a complaint. */
export async function isWholeTrack(file: string): Promise<boolean> {
  return Boolean((await filmHeader(file))?.audio)
}

/** `seconds` are the lengths of the files' pictures, where the caller knows them. */
export async function concatSegments(
  files: string[],
  track: string | null,
  output: string,
  seconds?: readonly number[],
): Promise<void> {
  const list = `${output}.segments.txt`
  const inputs = ["-f", "concat", "-safe", "0", "-auto_convert", "0", "-i", list, ...(track ? ["-i", track] : [])]
  const sound = track ? ["-map", "1:a:0", "-c:a", "copy"] : []
  const copy = ["-c:v", "copy", "-movie_timescale", TIMESCALE, "-movflags", "+faststart", output]
  const args = [...inputs, "-map", "0:v:0", ...sound, ...copy]
  try {
    await writeFile(list, joinList(files, seconds ?? (await pictureLengths(files))))
    await run("ffmpeg", ["-v", "error", "-y", ...args], { timeout: TIME_LIMIT_MS })
  } finally {
    await rm(list, { force: true })
  }
}

/**
 * Files round their length to milliseconds, and pieces cut out of a run begin late by the frames that their encoder
 * reordered. With the lengths of the pictures themselves every piece begins exactly where the one before it ends.
 */
function joinList(files: string[], lengths: readonly (number | null)[]): string {
  let end = 0
  const lines = files.map((file, index) => {
    const seconds = lengths[index]
    if (!seconds) return `file ${quoted(file)}\n`
    const start = end
    end += seconds
    // Rounded where it ends, so that what is lost does not add up.
    return `file ${quoted(file)}\nduration ${(Number(end.toFixed(6)) - Number(start.toFixed(6))).toFixed(6)}\n`
  })
  return lines.join("")
}

async function pictureLengths(files: string[]): Promise<(number | null)[]> {
  const lengths: (number | null)[] = []
  await sideBySide(files.keys(), PROBES, async index => {
    lengths[index] = await pictureSeconds(files[index])
  })
  return lengths
}

/** Null when the file is none; joining says so. */
async function pictureSeconds(file: string): Promise<number | null> {
  try {
    const entries = ["-show_entries", "stream=duration_ts,time_base", "-of", "json"]
    const { stdout } = await run("ffprobe", ["-v", "error", "-select_streams", "v:0", ...entries, file])
    const [{ duration_ts, time_base }] = JSON.parse(stdout).streams
    const [numerator, denominator] = time_base.split("/")
    return (duration_ts * numerator) / denominator
  } catch {
    return null
  }
}

/** A quoted text cannot hold an apostrophe: it stands between two of them. */
const quoted = (file: string) => `'${file.replaceAll("'", "'\\''")}'`
