// Word documents. They are archives, and a small one may unfold to gigabytes whatever sizes it declares: the reader is
// handed each member only after it has been unpacked within a limit.
import { readFile } from "node:fs/promises"
import type { Readable } from "node:stream"
import type { JSZipObject } from "jszip"
import { documentTooLong } from "./too-long.ts"

const MAX_MEMBER_BYTES = 64 * 1024 * 1024
/** Over six for each character of the longest text that we take; every one costs the reader a kilobyte or two. */
const MAX_TAGS = 400_000

export type DocxImage = { read(): Promise<Buffer>; alt: string }

/** Every paragraph is followed by an empty line. */
export async function docxText(file: string): Promise<string> {
  const { default: mammoth } = await import("mammoth")
  return (await mammoth.extractRawText(await openDocx(file))).value
}

/** The page names the pictures as "docx-image:0" and so on; each is unpacked only when it is read. */
export async function docxHtml(file: string): Promise<{ html: string; images: Map<string, DocxImage> }> {
  const { default: mammoth } = await import("mammoth")
  const images = new Map<string, DocxImage>()
  const convertImage = mammoth.images.imgElement(async image => {
    const src = `docx-image:${images.size}`
    images.set(src, { read: () => image.readAsBuffer(), alt: (image as { altText?: string }).altText ?? "" })
    return { src }
  })
  const { value: html } = await mammoth.convertToHtml(await openDocx(file), { convertImage })
  return { html, images }
}

async function openDocx(path: string) {
  const { default: JSZip } = await import("jszip")
  const archive = await JSZip.loadAsync(await readFile(path))
  let tags = 0
  async function read(name: string, encoding?: string): Promise<Buffer | string> {
    const member = archive.file(name)
    if (!member) throw new Error(`Word 文档里缺少 ${name}`)
    const bytes = await unpack(member)
    if (!encoding) {
      if (!bytes) throw new Error("图片过大")
      return bytes
    }
    if (bytes) for (let at = bytes.indexOf("<"); at >= 0 && tags <= MAX_TAGS; at = bytes.indexOf("<", at + 1)) tags++
    if (!bytes || tags > MAX_TAGS) throw documentTooLong()
    return new TextDecoder(encoding).decode(bytes)
  }
  // The reader takes an open archive as `file`, which its types do not tell.
  return { file: { exists: (name: string) => archive.file(name) !== null, read } } as unknown as { path: string }
}

/** Null for a member that is too large. */
function unpack(member: JSZipObject): Promise<Buffer | null> {
  return new Promise((resolve, reject) => {
    const stream = member.nodeStream() as Readable
    const pieces: Buffer[] = []
    let size = 0
    stream.on("error", reject).on("end", () => resolve(Buffer.concat(pieces)))
    stream.on("data", (piece: Buffer) => {
      size += piece.length
      if (size <= MAX_MEMBER_BYTES) return void pieces.push(piece)
      stream.pause()
      resolve(null)
    })
  })
}
