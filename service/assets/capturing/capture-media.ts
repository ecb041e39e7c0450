// What was captured is checked, and becomes a PNG picture or an H.264 clip.
import { lstat } from "node:fs/promises"
import { probe } from "../../base/common.ts"
import { underPlainName } from "../asset-files.ts"
import { ASSET_LIMITS } from "../asset-rules.ts"
import { isProtected } from "../media-kinds.ts"
import { type CaptureSentence, captureError } from "./capture-error.ts"
import type { CaptureOptions } from "./capture-options.ts"

/**
 * Shrinks but does not enlarge: 2880 by 1800 becomes 1728 by 1080, while 640 by 480 stays. Even
 * sides are needed because yuv420p halves the colour planes.
 */
const FIT_INSIDE_HD =
  "scale=w='min(1920,iw)':h='min(1080,ih)':force_original_aspect_ratio=decrease:force_divisible_by=2,setsar=1"

/**
 * One code for whatever is wrong with the file; the sentence says what.
 */
const unfit = (sentence: CaptureSentence) => captureError(sentence, { code: "INVALID_INPUT" })

/**
 * Holds for recordings and imports alike. The cheap look at type and size comes first, so ffprobe
 * is not started on a folder, a link or an empty file.
 */
export async function checkInput(file: string, { image, seconds }: CaptureOptions): Promise<void> {
  if (!file) throw unfit("FILE_REQUIRED")
  const found = await lstat(file)
  if (!found.isFile() || !found.size || found.size > (image ? ASSET_LIMITS.bytes : ASSET_LIMITS.videoBytes))
    throw unfit("FILE_INVALID")
  const { streams, format } = await underPlainName(file, probe)
  const picture = streams.find(({ codec_type }) => codec_type === "video")
  if (!picture) throw unfit("PICTURE_MISSING")
  // A missing width or height gives NaN, which fails the comparison `pixels > 0` below.
  const pixels = Number(picture.width) * Number(picture.height)
  // The codec alone would not do: a film may be a series of JPEGs with sound, so a second stream
  // rules a still out.
  const isStill = streams.length === 1 && ["png", "mjpeg", "webp"].includes(String(picture.codec_name))
  if (image && !(isStill && pixels > 0 && pixels <= ASSET_LIMITS.pixels)) throw unfit("PICTURE_UNSUPPORTED")
  if (isProtected({ streams, format })) throw unfit("FILE_PROTECTED")
  // A recording may run up to 2 seconds over what was asked, as recorders do not stop to the
  // instant: 1.5 allows 3.5. An unreadable duration is NaN and is refused.
  const duration = Number(format.duration)
  if (!image && !(duration > 0 && duration <= (seconds ? seconds + 2 : ASSET_LIMITS.videoSeconds)))
    throw unfit("LENGTH_INVALID")
}

/**
 * `-n` makes ffmpeg refuse to overwrite, and only the first video stream is taken.
 */
export function normalisingArgs(input: string, output: string, { image, seconds, audio }: CaptureOptions): string[] {
  const reading = ["-n", "-v", "error", "-xerror", "-i", input, "-map", "0:v:0"]
  if (image) return [...reading, "-frames:v", "1", "-c:v", "png", output]
  // Devices record a frame only when the picture changes: the last one is held for as long as was recorded.
  const filter = seconds ? `tpad=stop_mode=clone:stop_duration=${seconds},${FIT_INSIDE_HD}` : FIT_INSIDE_HD
  // Sound is kept for "keep" and "duck"; the question mark in the mapping lets a silent file
  // through.
  return [
    ...reading,
    ...(seconds ? ["-t", String(seconds)] : []),
    ...["-vf", filter, "-r", "30", "-c:v", "libx264", "-pix_fmt", "yuv420p"],
    ...(audio === "mute" ? ["-an"] : ["-map", "0:a?", "-c:a", "aac"]),
    ...["-movflags", "+faststart", output],
  ]
}
