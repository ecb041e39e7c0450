// What an asset is, and what the store takes.
import { isRecord } from "../../contracts/values.ts"
import { messageOf } from "../base/common.ts"
import { failure } from "../base/messages/failure.ts"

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
export type AssetFormat = keyof typeof EXTENSIONS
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

/** For what the user must change: it is shown as it is. */
export const badInput = (message: string): Error => failure(message, { status: 400 })

/** For the failure of a tool that reads the user's file. One that is missing or was stopped says nothing of the file. */
export function refuseDamaged(cause: unknown): never {
  if (!/执行失败 \(\d+\)/.test(messageOf(cause))) throw cause
  throw failure("文件已损坏或不完整，无法读取", { status: 400, cause })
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
  const message = "图片像素总量不能超过 2000 万"
  throw isPixelCount(width) && isPixelCount(height) ? oversized(message, { width, height }) : badInput(message)
}

/** Most cameras take larger pictures: whoever brings one is told its size, and which one fits. */
function oversized(message: string, { width, height }: Size): Error {
  const scale = Math.sqrt(ASSET_LIMITS.pixels / (width * height))
  const fitting = [width, height].map(side => Math.max(1, Math.floor(side * scale))).join(" × ")
  const [megapixels, limit] = [width * height, ASSET_LIMITS.pixels].map(pixels => Number((pixels / 1e6).toFixed(1)))
  return failure(message, {
    status: 400,
    errorKey: "IMAGE_OVERSIZED",
    params: { width, height, megapixels, limit, fitting },
    hint: `这张图片是 ${width} × ${height}。先缩小到 ${fitting} 以内再导入。`,
    hintEn: `This picture is ${width} × ${height}. Scale it down to ${fitting} and import it again.`,
  })
}

const TEXT_LIMITS = { url: 2000, title: 2000, credit: 2000, license: 2000, description: 4000 }

export function validateMetadata(given: unknown = {}): AssetMetadata {
  if (!isRecord(given) || Object.keys(given).some(key => key !== "kind" && !Object.hasOwn(TEXT_LIMITS, key))) {
    throw badInput("图片来源字段无效")
  }
  const { kind = "local" } = given
  if (kind !== "local" && kind !== "web" && kind !== "figma") throw badInput("图片来源应为 Figma、网络或本地")
  const texts = Object.entries(TEXT_LIMITS).map(([field, limit]) => {
    const { [field]: text = "" } = given
    if (typeof text !== "string" || text.length > limit) throw badInput(`图片 ${field} 说明过长或格式无效`)
    return [field, text.trim()]
  })
  const metadata: AssetMetadata = { kind, ...Object.fromEntries(texts) }
  if (metadata.url) checkAddress(metadata.url)
  return metadata
}

function checkAddress(address: string): void {
  if (!URL.canParse(address)) throw badInput("图片来源网址需要完整的 HTTP 或 HTTPS 地址")
  const { protocol, username, password } = new URL(address)
  if (!/^https?:$/.test(protocol) || username || password) {
    throw badInput("图片来源网址需要不含登录信息的 HTTP 或 HTTPS 地址")
  }
}
