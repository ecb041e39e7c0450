// Videos and sounds become assets in one form that every renderer plays. Each content is converted only once.
import { dirname, join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { probe, run, writeJson } from "../base/common.ts"
import { sha256OfFile } from "../base/disk/digest.ts"
import type { MediaInfo, MediaStream } from "../base/processes/run-program.ts"
import { checkedSize, exists, localPath, newAssetId, realFolder, storeFolder, writeWhole } from "./asset-files.ts"
import { checkRecord, recordFile } from "./asset-record.ts"
import {
  ASSET_LIMITS,
  type AssetRecord,
  isPixelCount,
  refuseDamaged,
  VIDEO_FPS,
  validateMetadata,
} from "./asset-rules.ts"
import { isMovingPicture, isProtected, isSound } from "./media-kinds.ts"

const VIDEO_TIMEOUT_MS = 900_000
const EVEN_SIZE = "scale=trunc(iw/2)*2:trunc(ih/2)*2"
const H264 = ["-c:v", "libx264", "-preset", "veryfast", "-crf", "18", "-pix_fmt", "yuv420p", "-vf", EVEN_SIZE]
const AAC = ["-c:a", "aac", "-b:a", "192k"]
/** As loud as the narration. The channels are mixed into two first, which changes how loud they are. */
const LEVEL = "aformat=channel_layouts=stereo,loudnorm=I=-18:TP=-2:LRA=11"
const LEVELLED_WAV = ["-af", LEVEL, "-ar", "48000", "-ac", "2", "-c:a", "pcm_s16le"]

const unusable = (cause?: unknown) => refusal("CLIP_CONVERSION_FAILED", { cause })

export async function importVideoAsset(
  file: string,
  given: unknown = {},
  { fps = 30 }: { fps?: number } = {},
): Promise<AssetRecord> {
  const metadata = validateMetadata(given)
  const source = localPath(file, "CLIP_FILE_REQUIRED")
  const bytes = await checkedSize(source, ASSET_LIMITS.videoBytes, "CLIP_FILE_INVALID")
  if (!VIDEO_FPS.includes(fps)) throw refusal("CLIP_FPS_UNSUPPORTED")
  const picture = checkedPicture(await probe(source).catch(refuseDamaged))

  const sha256 = await sha256OfFile(source)
  const name = fps === 30 ? `${sha256}.mp4` : `${sha256}-${fps}.mp4`
  const input = ["-xerror", "-i", source, "-map", `0:${picture.index}`, "-map", "0:a?"]
  const output = ["-r", `${fps}`, ...H264, ...AAC, "-movflags", "+faststart"]
  const stored = await convertOnce(`video/${name}`, [...input, ...output], VIDEO_TIMEOUT_MS)
  const { streams, format } = await probe(stored).catch(cause => Promise.reject(unusable(cause)))
  const { codec_name: codec, width = 0, height = 0 } = streams.find(isMovingPicture) ?? {}
  if (codec !== "h264") throw unusable()
  return writeRecord({
    id: newAssetId(sha256),
    src: `assets/video/${name}`,
    width,
    height,
    format: "mp4",
    bytes,
    sha256,
    ...(fps !== 30 && { file: name }),
    normalizedSha256: await sha256OfFile(stored),
    durationSeconds: Number(format.duration),
    hasAudio: streams.some(isSound),
    orientation: width > height ? "landscape" : width < height ? "portrait" : "square",
    fps,
    metadata,
  })
}

function checkedPicture({ streams, format }: MediaInfo): MediaStream {
  const picture = streams.find(isMovingPicture)
  if (!picture) throw refusal("CLIP_PICTURE_MISSING")
  if (isProtected({ streams, format })) throw refusal("CLIP_PROTECTED")
  const seconds = Number(format.duration) || Number(picture.duration)
  if (!Number.isFinite(seconds) || seconds <= 0) throw refusal("CLIP_LENGTH_INVALID")
  if (seconds > ASSET_LIMITS.videoSeconds) throw refusal("CLIP_TOO_LONG")
  if (!isPixelCount(picture.width) || !isPixelCount(picture.height)) throw refusal("CLIP_SIZE_INVALID")
  return picture
}

export async function importAudioAsset(file: string, given: unknown = {}): Promise<AssetRecord> {
  const metadata = validateMetadata(given)
  const source = localPath(file, "AUDIO_CLIP_REQUIRED")
  const bytes = await checkedSize(source, ASSET_LIMITS.audioBytes, "AUDIO_CLIP_FILE_INVALID")
  const { streams, format } = await probe(source).catch(refuseDamaged)
  if (!streams.some(isSound)) throw refusal("AUDIO_TRACK_MISSING")
  const seconds = Number(format.duration)
  if (!(seconds > 0 && seconds <= ASSET_LIMITS.audioSeconds)) {
    throw refusal("AUDIO_CLIP_TOO_LONG")
  }

  const sha256 = await sha256OfFile(source)
  const name = `audio/${sha256}.wav`
  const stored = await convertOnce(name, ["-i", source, "-vn", ...LEVELLED_WAV])
  return writeRecord({
    id: newAssetId(sha256),
    src: `assets/${name}`,
    width: 1,
    height: 1,
    format: "wav",
    bytes,
    sha256,
    normalizedSha256: await sha256OfFile(stored),
    durationSeconds: Number((await probe(stored)).format.duration),
    hasAudio: true,
    metadata,
  })
}

/** Answers the converted file. */
async function convertOnce(name: string, args: string[], timeout?: number): Promise<string> {
  const target = join(await realFolder(storeFolder()), name)
  await realFolder(dirname(target))
  if (!(await exists(target))) {
    await writeWhole(target, partial => run("ffmpeg", ["-y", "-v", "error", ...args, partial], { timeout }))
  }
  return target
}

/** One record that cannot be read again would fail the listing of all. */
async function writeRecord(fields: Omit<AssetRecord, "createdAt">): Promise<AssetRecord> {
  const record = { ...fields, createdAt: new Date().toISOString() }
  try {
    checkRecord(record, record.id)
  } catch (cause) {
    throw unusable(cause)
  }
  await writeJson(recordFile(storeFolder(), record.id), record)
  return record
}
