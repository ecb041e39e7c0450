// Word documents. They are archives, and a small one may unfold to gigabytes whatever sizes it declares: the reader is
// handed each member only after it has been unpacked within a limit.
import { readFile } from "node:fs/promises"
import type { Readable } from "node:stream"
import type { JSZipObject } from "jszip"
import { headingLine, headingRanks, withoutMarks } from "./heading-lines.ts"
import { documentTooLong } from "./too-long.ts"

const MAX_MEMBER_BYTES = 64 * 1024 * 1024
/** Over six for each character of the longest text that we take; every one costs the reader a kilobyte or two. */
const MAX_TAGS = 400_000

type DocxImage = { read(): Promise<Buffer>; alt: string }

/** A piece of a document as the reader hands it over. */
type Part = { type: string; value?: string; styleId?: string; styleName?: string; children?: Part[] }

/** The reader's own text has no headings. Every paragraph is followed by an empty line. */
export async function docxText(file: string): Promise<string> {
  const { default: mammoth } = await import("mammoth")
  const archive = await openDocx(file)
  const levels = headingLevels(archive.file.exists(STYLES) ? await archive.file.read(STYLES, "utf-8") : "")
  let text = ""
  const transformDocument = (document: Part) => {
    text = textOf(document, levels)
    return { ...document, children: [] }
  }
  await mammoth.convertToHtml(archive as unknown as { path: string }, { transformDocument })
  return text
}

const STYLES = "word/styles.xml"
/** The table of contents names every chapter once more. */
const CONTENTS = /^(?:toc|contents|WPSOffice手动目录)\s/i

function textOf(document: Part, levels: Map<string, number>): string {
  const levelOf = ({ styleId = "" }: Part) => levels.get(styleId) ?? 0
  const plain = ({ type, value = "", children = [] }: Part): string => {
    if (type === "tab") return "\t"
    return type === "break" ? "\n" : value + children.map(plain).join("")
  }
  const paragraphs = (part: Part): Part[] =>
    part.type === "paragraph" ? [part] : (part.children ?? []).flatMap(paragraphs)
  const shown = paragraphs(document).filter(({ styleName }) => !CONTENTS.test(styleName ?? ""))
  const headings = shown.filter(paragraph => levelOf(paragraph) && plain(paragraph).trim())
  const ranks = headingRanks(headings.map(levelOf))
  return shown
    .map(paragraph => {
      const rank = ranks.get(levelOf(paragraph))
      return `${rank ? headingLine(plain(paragraph), rank) : withoutMarks(plain(paragraph))}\n\n`
    })
    .join("")
}

/** By the styles' ids. A house's own style takes its level from the one that it is based on. */
function headingLevels(styles: string): Map<string, number> {
  const found = new Map<string, { base?: string; level?: number }>()
  // Each begins with what counts here. A hostile file could hold few and very long ones.
  const definitions = styles.split(/<w:style(?=\s)/).slice(1)
  for (const definition of definitions.map(text => text.split("</w:style>", 1)[0].slice(0, 4000))) {
    const wordValue = (name: string) => new RegExp(`<w:${name}\\s[^>]*?w:val="([^"]*)"`).exec(definition)?.[1]
    const outline = wordValue("outlineLvl")
    const named = /^heading (\d)$/i.exec(wordValue("name") ?? "")?.[1]
    const level = outline === undefined ? named && Number(named) : Number(outline) + 1
    const id = /w:styleId="([^"]*)"/.exec(definition)?.[1]
    if (id) found.set(id, { base: wordValue("basedOn"), ...(level && { level }) })
  }
  const levelOf = (id = "", depth = 0): number => {
    const { level, base } = found.get(id) ?? {}
    return level ?? (base && depth < 10 ? levelOf(base, depth + 1) : 0)
  }
  const levels = [...found.keys()].map(id => [id, levelOf(id)] as const)
  return new Map(levels.filter(([, level]) => level >= 1 && level <= 6))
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
  const { value: html } = await mammoth.convertToHtml((await openDocx(file)) as unknown as { path: string }, {
    convertImage,
  })
  return { html, images }
}

async function openDocx(path: string) {
  const { default: JSZip } = await import("jszip")
  const archive = await JSZip.loadAsync(await readFile(path))
  let tags = 0
  function read(name: string, encoding: string): Promise<string>
  function read(name: string): Promise<Buffer>
  async function read(name: string, encoding?: string): Promise<Buffer | string> {
    const member = archive.file(name)
    if (!member) throw new Error(`the Word document lacks ${name}`)
    const bytes = await unpack(member)
    if (!encoding) {
      if (!bytes) throw new Error("a picture in the Word document is too large")
      return bytes
    }
    if (bytes) for (let at = bytes.indexOf("<"); at >= 0 && tags <= MAX_TAGS; at = bytes.indexOf("<", at + 1)) tags++
    if (!bytes || tags > MAX_TAGS) throw documentTooLong()
    return new TextDecoder(encoding).decode(bytes)
  }
  // The reader takes an open archive as `file`, which its types do not tell.
  return { file: { exists: (name: string) => archive.file(name) !== null, read } }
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
