// Which of a document's pictures are kept as figures: each once, none that is too small to show, and not too many.
import { readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { EXTENSIONS } from "../assets/asset-rules.ts"
import type { PictureFormat } from "../assets/media-kinds.ts"
import { run } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { clipText, DOCUMENT_LIMITS } from "./document-lines.ts"
import { type ImageInfo, imageInfo } from "./image-size.ts"

export interface DocumentFigure {
  id: string
  file: string
  /** Of a PDF file, from 1. */
  page: number | null
  caption: string
  alt: string
  width: number
  height: number
  format: PictureFormat
  /** Of the bytes as the document held them. */
  sha256: string
  role: "figure" | "logo"
}

/** What the steps of one extraction share. */
export type FigureContext = { folder: string; figures: DocumentFigure[]; seen: Set<string>; warnings: string[] }
type Description = Partial<Pick<DocumentFigure, "caption" | "alt" | "page" | "role">> & { name?: string }

const LOGO_HINT = /logo|标志|标识|徽标|商标/i

/** FFmpeg also reads playlists, and would fetch the files that one names: a document gets no further than pictures. */
const PICTURE_READERS =
  "gif,gif_pipe,bmp_pipe,tiff_pipe,ico,psd_pipe,j2k_pipe,jpegxl_pipe,jpeg_pipe,pbm_pipe,pgm_pipe,ppm_pipe,pam_pipe,mov"

export const isFull = ({ figures }: FigureContext) => figures.length >= DOCUMENT_LIMITS.figures

/** Answers whether the picture was kept. */
export async function saveFigure(bytes: Buffer, description: Description, context: FigureContext): Promise<boolean> {
  const { caption = "", alt = "", page = null, name = "" } = description
  if (isFull(context)) return false
  const digest = sha256(bytes)
  if (context.seen.has(digest)) return false
  context.seen.add(digest)

  const id = `fig-${context.figures.length + 1}`
  const known = imageInfo(bytes)
  const file = join(context.folder, `${id}.${EXTENSIONS[known?.format ?? "png"]}`)
  if (known) await writeFile(file, bytes)
  const info = known ?? (await convertToPng(bytes, join(context.folder, `${id}.bin`), file))
  if (!info) context.warnings.push(`跳过无法识别的图片${name && `：${name}`}`)
  if (!info || (info.format !== "svg" && Math.min(info.width, info.height) < DOCUMENT_LIMITS.minFigurePixels)) {
    await rm(file, { force: true })
    return false
  }
  const role = description.role ?? (LOGO_HINT.test(`${caption} ${alt} ${name}`) ? "logo" : "figure")
  const texts = { caption: clipText(caption, 80), alt: clipText(alt, 80) }
  context.figures.push({ id, file, page, ...texts, ...info, sha256: digest, role })
  return true
}

async function convertToPng(bytes: Buffer, source: string, target: string): Promise<ImageInfo | null> {
  await writeFile(source, bytes)
  try {
    const input = ["-format_whitelist", PICTURE_READERS, "-i", source]
    await run("ffmpeg", ["-v", "error", "-y", ...input, "-frames:v", "1", target], { timeout: 30_000 })
    return imageInfo(await readFile(target))
  } catch {
    return null
  } finally {
    await rm(source, { force: true })
  }
}
