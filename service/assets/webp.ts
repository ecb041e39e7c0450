// A WebP container is taken apart here before any decoder sees it.
import { refusal } from "../../contracts/failure.ts"
import { type Size, validateDimensions } from "./asset-rules.ts"

/**
 * The RIFF header before the first chunk takes 12 bytes, with the length at byte 4.
 */
const FIRST_CHUNK = 12
const ANIMATION_FLAG = 2

const damaged = () => refusal("WEBP_DAMAGED")
const animated = () => refusal("WEBP_ANIMATED")

export function webpDimensions(bytes: Buffer): Size {
  // The length field leaves out its own first 8 bytes: a file of 30 bytes must say 22. Cut or
  // lengthened files fail here. 20 bytes are the header and one chunk's own 8.
  if (bytes.length < 20 || bytes.readUInt32LE(4) + 8 !== bytes.length) throw damaged()
  let canvas: Size | undefined
  let image: Size | undefined
  for (const { type, data, at } of chunks(bytes)) {
    if (type === "ANIM" || type === "ANMF") throw animated()
    if (type === "VP8X") {
      // As it must stand first, a second VP8X is refused as well.
      if (at !== FIRST_CHUNK || data.length !== 10) throw damaged()
      if (data[0] & ANIMATION_FLAG) throw animated()
      canvas = checked(declaredSize(type, data))
    } else if (type === "VP8L" || type === "VP8 ") {
      if (image) throw damaged()
      image = checked(declaredSize(type, data))
    }
  }
  // The canvas is optional, but where there is one it must agree with the image, whichever size a
  // later reader goes by.
  if (!image || (canvas && (canvas.width !== image.width || canvas.height !== image.height))) throw damaged()
  return image
}

function checked(size: Size | null): Size {
  if (!size) throw damaged()
  return validateDimensions(size.width, size.height)
}

/** What a chunk says of the picture's size; null for one that says nothing, or is broken. */
export function declaredSize(type: string, data: Buffer): Size | null {
  if (type === "VP8X" && data.length >= 10) {
    // Both sides are stored less one in three bytes, so 299 means 300.
    return { width: data.readUIntLE(4, 3) + 1, height: data.readUIntLE(7, 3) + 1 }
  }
  if (type === "VP8L" && data.length >= 5 && data[0] === 0x2f) {
    const word = data.readUInt32LE(1)
    // Two 14-bit fields, each less one, sit in the low 28 bits. The top three bits are the version
    // and must be 0.
    return word >>> 29 ? null : { width: (word & 0x3fff) + 1, height: ((word >>> 14) & 0x3fff) + 1 }
  }
  // A clear lowest bit marks a key frame, and the start code must follow. The sizes here are
  // stored as they are; the mask takes off the two scaling bits.
  if (type === "VP8 " && data.length >= 10 && !(data[0] & 1) && data.readUIntBE(3, 3) === 0x9d012a) {
    return { width: data.readUInt16LE(6) & 0x3fff, height: data.readUInt16LE(8) & 0x3fff }
  }
  return null
}

function* chunks(bytes: Buffer): Generator<{ type: string; data: Buffer; at: number }> {
  for (let at = FIRST_CHUNK; at < bytes.length; ) {
    if (at + 8 > bytes.length) throw damaged()
    const size = bytes.readUInt32LE(at + 4)
    const end = at + 8 + size
    const padding = size % 2
    // A chunk of odd length is followed by one zero byte. With 5 bytes at 12, the data ends at 25
    // and the next chunk starts at 26.
    if (end + padding > bytes.length || (padding && bytes[end] !== 0)) throw damaged()
    yield { type: bytes.toString("latin1", at, at + 4), data: bytes.subarray(at + 8, end), at }
    at = end + padding
  }
}
