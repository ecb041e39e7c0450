// The pictures that a document refers to, kept beside the work's copy of it: its own folder may be gone tomorrow.
import { mkdir, readFile, realpath, stat, writeFile } from "node:fs/promises"
import path from "node:path"
import { isPathBelow } from "../base/disk/mcp-paths.ts"
import { DOCUMENT_LIMITS } from "./document-lines.ts"
import { markdownFigureCandidates } from "./figure-candidates.ts"
import { parseHtml } from "./parse-html.ts"
import { readTextFile } from "./text-file.ts"

const IMAGE_EXT = /\.(?:png|jpe?g|webp|svg|gif|bmp)$/i
const MAX_IMAGE_BYTES = 20 * 1024 * 1024

interface RelativeImage {
  file: string
  /** The path below the document's folder. */
  relative: string
}

/** The picture below `folder` that a document names, or null for one that lies elsewhere. */
export function relativeImage(source: string, folder: string): RelativeImage | null {
  if (/^(?:[a-z][a-z0-9+.-]*:|\/\/)/i.test(source)) return null
  let name: string
  try {
    name = decodeURIComponent(source.replace(/[?#].*$/s, ""))
  } catch {
    return null
  }
  const file = path.resolve(folder, name)
  const relative = path.relative(folder, file)
  return isPathBelow(folder, file) && IMAGE_EXT.test(relative) ? { file, relative } : null
}

/** The bytes of a picture that a document holds or has beside it. Nothing is ever fetched. */
export async function localImage(source: string, folder: string): Promise<Buffer | "missing" | "not local"> {
  const inline = /^data:image\/[\w.+-]+;base64,/i.exec(source)
  if (inline) return Buffer.from(source.slice(inline[0].length), "base64")
  const image = relativeImage(source, folder)
  return image ? ((await readImage(image.file, folder)) ?? "missing") : "not local"
}

/** Copies a document's own pictures below `target`, under the paths that the document names. Answers these paths. */
export async function snapshotDocumentImages(document: string, target: string): Promise<string[]> {
  const copied: string[] = []
  for (const { source } of await references(document)) {
    if (copied.length === DOCUMENT_LIMITS.figures) break
    const folder = path.dirname(document)
    const image = relativeImage(source, folder)
    if (!image || copied.includes(image.relative)) continue
    const bytes = await readImage(image.file, folder, MAX_IMAGE_BYTES)
    if (!bytes) continue
    const copy = path.join(target, image.relative)
    await mkdir(path.dirname(copy), { recursive: true })
    await writeFile(copy, bytes)
    copied.push(image.relative)
  }
  return copied
}

async function references(document: string): Promise<{ source: string }[]> {
  const extension = path.extname(document).toLowerCase()
  if (extension === ".md") return markdownFigureCandidates(await readTextFile(document))
  if (extension !== ".html" && extension !== ".htm") return []
  return Array.from(parseHtml(await readTextFile(document))("img"), image => ({ source: image.attribs.src ?? "" }))
}

/** Null for one that is missing or too large, or that a link brings from elsewhere: the folder may be a download. */
async function readImage(named: string, folder: string, maxBytes = Infinity): Promise<Buffer | null> {
  try {
    const file = await realpath(named)
    const found = await stat(file)
    const isOwn = found.isFile() && isPathBelow(await realpath(folder), file)
    return isOwn && found.size <= maxBytes ? await readFile(file) : null
  } catch {
    return null
  }
}
