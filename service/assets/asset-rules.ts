// What an asset is, and what the store takes.
import { type ErrorKey, refusal } from "../../contracts/failure.ts"
import { isRecord } from "../../contracts/values.ts"
import { messageOf } from "../base/common.ts"

const MIB = 1024 * 1024

export const ASSET_LIMITS = {
  bytes: 20 * MIB,
  pixels: 20_000_000,
  videoBytes: 500 * MIB,
  videoSeconds: 60,
  audioBytes: 100 * MIB,
  audioSeconds: 300,
}

export const VIDEO_FPS = [24, 25, 30, 60]

export const EXTENSIONS = { png: "png", jpeg: "jpg", webp: "webp", svg: "svg", mp4: "mp4", wav: "wav" }
type AssetFormat = keyof typeof EXTENSIONS
export type AssetKind = "image" | "svg" | "video" | "audio"
export type Size = { width: number; height: number }

/** Where an asset came from, and on which terms. */
export type AssetMetadata = {
  kind: "local" | "web" | "figma"
  url: string
  title: string
  credit: string
  license: string
  description: string
}

export type AssetRecord = {
  id: string
  /** Below the public folder. */
  src: string
  width: number
  height: number
  format: AssetFormat
  /** Size and digest are those of the stored picture, but of a video or a sound as it was given. */
  bytes: number
  sha256: string
  /** Of an SVG: its size before it was rebuilt, and its PNG twin. */
  sourceBytes?: number
  fallback?: string | null
  /** Of a video that is not at 30 frames a second. */
  file?: string
  normalizedSha256?: string
  durationSeconds?: number
  hasAudio?: boolean
  orientation?: "landscape" | "portrait" | "square"
  fps?: number
  metadata: AssetMetadata
  createdAt: string
}

/** The store is at fault, not what was asked: once its files are put right, the same can be asked again. */
export const storeFault = (key: ErrorKey) => refusal(key, { status: 409 })

/** For the failure of a tool that reads the user's file. One that is missing or was stopped says nothing of the file. */
export function refuseDamaged(cause: unknown): never {
  if (!/执行失败 \(\d+\)/.test(messageOf(cause))) throw cause
  throw refusal("ASSET_DAMAGED", { cause })
}

export function assetKind({ format }: { format: string }): AssetKind {
  if (format === "mp4") return "video"
  if (format === "wav") return "audio"
  return format === "svg" ? "svg" : "image"
}

export function storedName({ id, format, sha256, file }: Pick<AssetRecord, "id" | "format" | "sha256" | "file">) {
  if (format === "mp4") return `video/${file ?? `${sha256}.mp4`}`
  return format === "wav" ? `audio/${sha256}.wav` : `${id}.${EXTENSIONS[format]}`
}

export const isPixelCount = (side: unknown): side is number => Number.isInteger(side) && (side as number) >= 1

export function validateDimensions(width: unknown, height: unknown): Size {
  if (isPixelCount(width) && isPixelCount(height) && width * height <= ASSET_LIMITS.pixels) return { width, height }
  throw isPixelCount(width) && isPixelCount(height) ? oversized({ width, height }) : refusal("IMAGE_TOO_MANY_PIXELS")
}

/** Most cameras take larger pictures: whoever brings one is told its size, and which one fits. */
function oversized({ width, height }: Size): Error {
  const scale = Math.sqrt(ASSET_LIMITS.pixels / (width * height))
  const fitting = [width, height].map(side => Math.max(1, Math.floor(side * scale))).join(" × ")
  const [megapixels, limit] = [width * height, ASSET_LIMITS.pixels].map(pixels => Number((pixels / 1e6).toFixed(1)))
  return refusal("IMAGE_TOO_MANY_PIXELS", {
    errorKey: "IMAGE_OVERSIZED",
    params: { width, height, megapixels, limit, fitting },
    hint: `这张图片是 ${width} × ${height}。先缩小到 ${fitting} 以内再导入。`,
    hintEn: `This picture is ${width} × ${height}. Scale it down to ${fitting} and import it again.`,
  })
}

const TEXT_LIMITS = { url: 2000, title: 2000, credit: 2000, license: 2000, description: 4000 }

export function validateMetadata(given: unknown = {}): AssetMetadata {
  if (!isRecord(given) || Object.keys(given).some(key => key !== "kind" && !Object.hasOwn(TEXT_LIMITS, key))) {
    throw refusal("IMAGE_SOURCE_FIELDS_INVALID")
  }
  const { kind = "local" } = given
  if (kind !== "local" && kind !== "web" && kind !== "figma") throw refusal("IMAGE_SOURCE_KIND_INVALID")
  const texts = Object.entries(TEXT_LIMITS).map(([field, limit]) => {
    const { [field]: text = "" } = given
    if (typeof text !== "string" || text.length > limit) {
      throw refusal("IMAGE_SOURCE_TEXT_INVALID", { params: { field } })
    }
    return [field, text.trim()]
  })
  const metadata: AssetMetadata = { kind, ...Object.fromEntries(texts) }
  if (metadata.url) checkAddress(metadata.url)
  return metadata
}

function checkAddress(address: string): void {
  if (!URL.canParse(address)) throw refusal("IMAGE_SOURCE_URL_INVALID")
  const { protocol, username, password } = new URL(address)
  if (!/^https?:$/.test(protocol) || username || password) {
    throw refusal("IMAGE_SOURCE_URL_LOGIN")
  }
}
