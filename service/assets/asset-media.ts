// Videos and sounds become assets in one form that every renderer plays. Each content is converted only once.
import { dirname, join } from "node:path"
import { probe, run, writeJson } from "../base/common.ts"
import { sha256OfFile } from "../base/disk/digest.ts"
import type { MediaInfo, MediaStream } from "../base/processes/run-program.ts"
import { checkedSize, exists, localPath, newAssetId, realFolder, storeFolder, writeWhole } from "./asset-files.ts"
import { checkRecord, recordFile } from "./asset-record.ts"
import {
  ASSET_LIMITS,
  type AssetRecord,
  badInput,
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

const unusable = (cause?: unknown) => new Error("视频转码结果无效", { cause })

export async function importVideoAsset(
  file: string,
  given: unknown = {},
  { fps = 30 }: { fps?: number } = {},
): Promise<AssetRecord> {
  const metadata = validateMetadata(given)
  const source = localPath(file, "请选择本地视频文件")
  const bytes = await checkedSize(source, ASSET_LIMITS.videoBytes, "视频必须是本地普通文件，大小不超过 500 MB")
  if (!VIDEO_FPS.includes(fps)) throw badInput("视频转码帧率仅支持 24、25、30 或 60")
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
  if (!picture) throw badInput("视频没有可用的视频流")
  if (isProtected({ streams, format })) throw badInput("不支持受 DRM 或加密保护的视频")
  const seconds = Number(format.duration) || Number(picture.duration)
  if (!Number.isFinite(seconds) || seconds <= 0) throw badInput("视频时长无效")
  if (seconds > ASSET_LIMITS.videoSeconds) throw badInput("单段视频最长 60 秒；请先明确入出点或拆分素材")
  if (!isPixelCount(picture.width) || !isPixelCount(picture.height)) throw badInput("视频尺寸无效")
  return picture
}

export async function importAudioAsset(file: string, given: unknown = {}): Promise<AssetRecord> {
  const metadata = validateMetadata(given)
  const source = localPath(file, "请选择本地音频文件")
  const bytes = await checkedSize(source, ASSET_LIMITS.audioBytes, "音频必须是本地普通文件，大小不超过 100 MB")
  const { streams, format } = await probe(source).catch(refuseDamaged)
  if (!streams.some(isSound)) throw badInput("文件中没有音轨")
  const seconds = Number(format.duration)
  if (!(seconds > 0 && seconds <= ASSET_LIMITS.audioSeconds)) {
    throw badInput("幕内音频最长 300 秒；背景音乐请用“导入音乐”")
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
