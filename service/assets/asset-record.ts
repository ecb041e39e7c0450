// A record lies where anybody can edit it, and paths are built from it: it is checked whenever it is read.
import { lstat } from "node:fs/promises"
import { join } from "node:path"
import { errorSaying, sentenceOf } from "../../contracts/failure.ts"
import { assetIdSchema } from "../../contracts/keys.ts"
import { type Fields, isFiniteNumber, isRecord } from "../../contracts/values.ts"
import { messageOf, readJson } from "../base/common.ts"
import {
  ASSET_LIMITS,
  type AssetRecord,
  EXTENSIONS,
  storeFault,
  validateDimensions,
  validateMetadata,
} from "./asset-rules.ts"

/** Converting makes a clip or a sound a little longer than its source. */
const TOLERANCE_SECONDS = 1

const matches = (pattern: RegExp, value: unknown) => typeof value === "string" && pattern.test(value)
const isDigest = (value: unknown) => matches(/^[a-f0-9]{64}$/, value)

export const isAssetId = (id: unknown): id is string => assetIdSchema.safeParse(id).success
export const recordFile = (folder: string, id: string) => join(folder, `${id}.json`)

export async function readRecord(folder: string, id: string): Promise<AssetRecord> {
  const file = recordFile(folder, id)
  if (!(await lstat(file)).isFile()) throw storeFault("IMAGE_RECORD_NOT_FILE")
  return checkRecord(await readJson(file), id)
}

export function checkRecord(record: unknown, id: string): AssetRecord {
  if (!isRecord(record) || record.id !== id || !hasBasics(record)) throw storeFault("ASSET_RECORD_INVALID")
  const { format, file, fallback } = record
  if (file !== undefined && !matches(/^[a-f0-9]{64}-(?:24|25|60)\.mp4$/, file)) throw storeFault("CLIP_RECORD_INVALID")
  if (fallback !== undefined && fallback !== null && !isFallbackOf(id, fallback)) throw storeFault("SVG_RECORD_INVALID")
  const isPlayed = format === "mp4" || format === "wav"
  if (isPlayed && !isPlayable(record)) throw storeFault("MEDIA_RECORD_INVALID")
  try {
    if (!isPlayed) validateDimensions(record.width, record.height)
    return { ...record, metadata: validateMetadata(record.metadata) } as AssetRecord
  } catch (cause) {
    // Here it is the store's fault, not that of whoever asks.
    throw errorSaying(messageOf(cause), { ...sentenceOf(cause), status: 409, cause })
  }
}

function hasBasics({ format, sha256, bytes, createdAt }: Fields): boolean {
  if (typeof format !== "string" || !Object.hasOwn(EXTENSIONS, format)) return false
  const limit = ASSET_LIMITS[format === "mp4" ? "videoBytes" : format === "wav" ? "audioBytes" : "bytes"]
  const hasSize = isFiniteNumber(bytes) && Number.isInteger(bytes) && bytes >= 1 && bytes <= limit
  return hasSize && isDigest(sha256) && typeof createdAt === "string"
}

function isFallbackOf(id: string, fallback: unknown): boolean {
  const folder = /^(?:assets|library|jobs\/[\w-]{1,100}\/assets)\//.exec(String(fallback))?.[0]
  return folder !== undefined && fallback === `${folder}${id}.fallback.png`
}

function isPlayable({ format, durationSeconds: seconds, hasAudio, normalizedSha256, orientation }: Fields): boolean {
  const longest = ASSET_LIMITS[format === "mp4" ? "videoSeconds" : "audioSeconds"] + TOLERANCE_SECONDS
  if (!isFiniteNumber(seconds) || seconds <= 0 || seconds > longest) return false
  if (format === "mp4" && !matches(/^(?:landscape|portrait|square)$/, orientation)) return false
  return typeof hasAudio === "boolean" && isDigest(normalizedSha256)
}
