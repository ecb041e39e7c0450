// What a file is, by what it begins with. Its ending says nothing.
import { open } from "node:fs/promises"
import { refusal } from "../../contracts/failure.ts"
import { probe } from "../base/common.ts"
import type { MediaInfo, MediaStream } from "../base/processes/run-program.ts"
import { localPath } from "./asset-files.ts"
import { type AssetKind, refuseDamaged } from "./asset-rules.ts"

export type PictureFormat = "png" | "jpeg" | "webp" | "svg"

const HEAD_BYTES = 4096
/**
 * Blank space, one XML declaration and any number of comments may stand before the root tag; a
 * doctype there makes the match fail. The character after "<svg" keeps longer tag names from
 * matching.
 */
const SVG_START = /^\s*(?:<\?xml(?:(?!\?>).)*\?>\s*)?(?:<!--(?:(?!-->).)*-->\s*)*<svg[\s>]/is

/**
 * latin1 turns each byte into one character, so bytes above 0x7f compare exactly. A buffer that is
 * too short gives a shorter string and no match.
 */
const has = (bytes: Buffer, signature: string, at = 0) =>
  bytes.toString("latin1", at, at + signature.length) === signature
/**
 * WebP, WAVE and AVI share the RIFF start; four bytes of length follow it, and the type stands at
 * byte 8.
 */
const isRiff = (bytes: Buffer, type: string) => has(bytes, "RIFF") && has(bytes, type, 8)

export function pictureFormat(bytes: Buffer): PictureFormat | null {
  if (has(bytes, "\x89PNG\r\n\x1a\n")) return "png"
  if (has(bytes, "\xff\xd8\xff")) return "jpeg"
  if (isRiff(bytes, "WEBP")) return "webp"
  return SVG_START.test(bytes.toString("utf8", 0, HEAD_BYTES)) ? "svg" : null
}

/** The cover of a song is a video stream too. */
export const isMovingPicture = ({ codec_type, disposition }: MediaStream): boolean =>
  codec_type === "video" && !(disposition as { attached_pic?: number } | undefined)?.attached_pic
export const isSound = ({ codec_type }: MediaStream): boolean => codec_type === "audio"

/**
 * Keys and values of the tags are searched alike, so a mere comment "DRM" is enough.
 */
export const isProtected = ({ streams, format }: MediaInfo): boolean =>
  streams.some(isEncrypted) || /drm|encrypt(?:ed|ion)/i.test(JSON.stringify(format.tags ?? {}))

function isEncrypted(stream: MediaStream): boolean {
  const isMarked = stream.is_encrypted || stream.encrypted || /^(?:enc[av]|drm[is])$/.test(`${stream.codec_tag_string}`)
  return Boolean(isMarked) || /encrypt|drm/i.test(JSON.stringify(stream.side_data_list ?? []))
}

export async function sniffMedia(file: string): Promise<AssetKind> {
  const path = localPath(file, "ASSET_LOCAL_FILE_REQUIRED")
  const head = await readHead(path)
  const picture = pictureFormat(head)
  if (picture) return picture === "svg" ? "svg" : "image"
  // An MPEG audio frame starts with eleven set bits: 0xff 0xfb passes, since 0xfb & 0xe0 is 0xe0.
  // An empty file has no head[0] and fails the first comparison.
  const isSoundFrame = head[0] === 0xff && (head[1] & 0xe0) === 0xe0
  if (isRiff(head, "WAVE") || has(head, "fLaC") || has(head, "ID3") || isSoundFrame) return "audio"
  if (isRiff(head, "AVI ")) return "video"
  // These containers hold films as well as songs, so only the streams can tell. Moving pictures
  // are asked for first, because a film usually has sound too, while a song's cover does not count
  // as one.
  if (has(head, "ftyp", 4) || has(head, "\x1a\x45\xdf\xa3") || has(head, "OggS")) {
    const { streams } = await probe(path).catch(refuseDamaged)
    if (streams.some(isMovingPicture)) return "video"
    if (streams.some(isSound)) return "audio"
  }
  throw refusal("ASSET_TYPE_UNKNOWN")
}

export async function readHead(file: string): Promise<Buffer> {
  const handle = await open(file)
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(HEAD_BYTES)).finally(() => handle.close())
  // Cut to what was read, or a short file would seem to end in zero bytes.
  return buffer.subarray(0, bytesRead)
}
