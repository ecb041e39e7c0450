// The pictures that a document refers to, kept beside the work's copy of it: its own folder may be gone tomorrow.
import { mkdir, readFile, stat, writeFile } from "node:fs/promises"
import path from "node:path"
import { isPathInside } from "../base/disk/mcp-paths.ts"

const IMAGE_EXT = /\.(?:png|jpe?g|webp|svg|gif|bmp)$/i
const MAX_IMAGES = 24
const MAX_IMAGE_BYTES = 20 * 1024 * 1024
const MARKDOWN_IMAGE = /!\[[^\]]*\]\(\s*<?([^\s)<>]+)>?(?:\s+"[^"]*")?\s*\)/g

export interface RelativeImage {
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
  return isPathInside(folder, file) && IMAGE_EXT.test(relative) ? { file, relative } : null
}

/** Copies a document's own pictures below `target`, under the paths that the document names. Answers these paths. */
export async function snapshotDocumentImages(document: string, target: string): Promise<string[]> {
  const copied: string[] = []
  for (const source of await imageSources(document)) {
    if (copied.length === MAX_IMAGES) break
    const image = relativeImage(source, path.dirname(document))
    if (!image || copied.includes(image.relative)) continue
    const bytes = await readImage(image.file)
    if (!bytes) continue
    const copy = path.join(target, image.relative)
    await mkdir(path.dirname(copy), { recursive: true })
    await writeFile(copy, bytes)
    copied.push(image.relative)
  }
  return copied
}

async function imageSources(document: string): Promise<string[]> {
  const extension = path.extname(document).toLowerCase()
  if (extension === ".md") {
    return Array.from((await readFile(document, "utf8")).matchAll(MARKDOWN_IMAGE), ([, source]) => source)
  }
  if (extension !== ".html" && extension !== ".htm") return []
  const { load } = await import("cheerio")
  const page = load(await readFile(document, "utf8"))
  return Array.from(page("img"), image => page(image).attr("src") ?? "")
}

/** Null for one that is missing or too large. */
async function readImage(file: string): Promise<Buffer | null> {
  try {
    const found = await stat(file)
    return found.isFile() && found.size <= MAX_IMAGE_BYTES ? await readFile(file) : null
  } catch {
    return null
  }
}
