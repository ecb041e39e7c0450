// The format and the size of a picture, read from its first bytes. Nothing is decoded or judged here.
import type { Size } from "../assets/asset-rules.ts"
import { type PictureFormat, pictureFormat } from "../assets/media-kinds.ts"
import { svgSize, svgTokens } from "../assets/svg-tokens.ts"
import { declaredSize } from "../assets/webp.ts"

export type ImageInfo = Size & { format: PictureFormat }

const SIZE_READERS: Record<PictureFormat, (bytes: Buffer) => Size | null> = {
  png: bytes => (bytes.length < 24 ? null : { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }),
  jpeg: jpegSize,
  webp: bytes => declaredSize(bytes.toString("latin1", 12, 16), bytes.subarray(20)),
  svg: rootSize,
}

export function imageInfo(bytes: Buffer): ImageInfo | null {
  const format = pictureFormat(bytes) ?? (/<!DOCTYPE\s+svg\b/i.test(bytes.toString("utf8", 0, 4096)) ? "svg" : null)
  const size = format && SIZE_READERS[format](bytes)
  return format && size && { ...size, format }
}

/** Among the markers of frame headers, these three begin tables. */
const JPEG_TABLES = [0xc4, 0xc8, 0xcc]

function jpegSize(bytes: Buffer): Size | null {
  for (let at = 2; at + 9 <= bytes.length && bytes[at] === 0xff; ) {
    const marker = bytes[at + 1]
    if (marker >> 4 === 0xc && !JPEG_TABLES.includes(marker)) {
      return { width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) }
    }
    at += marker === 0xff ? 1 : 2 + bytes.readUInt16BE(at + 2)
  }
  return null
}

function rootSize(bytes: Buffer): Size | null {
  const text = bytes.toString("utf8").replace(/<!DOCTYPE[^>[]*(?:\[[^\]]*\]\s*)?>/i, "")
  try {
    for (const token of svgTokens(text)) if (token.type === "open") return svgSize(token)
  } catch {
    // What cannot be read as far as its root is no picture.
  }
  return null
}
