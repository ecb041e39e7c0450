import { stat } from "node:fs/promises"
import { extname, isAbsolute } from "node:path"

export type LocalImage = { file: string; mimeType: string; extension: string }

const MEDIA_TYPES = new Map([
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".webp", "image/webp"],
  [".gif", "image/gif"],
])

/** The pictures that a tool is to be shown. An absolute path can never be read as an option. */
export async function localImages(images: unknown = []): Promise<LocalImage[]> {
  if (!Array.isArray(images)) throw new Error("images 必须是本地图片绝对路径数组")
  return Promise.all(images.map(localImage))
}

async function localImage(given: unknown): Promise<LocalImage> {
  const file = typeof given === "string" ? given : ""
  const extension = extname(file).toLowerCase()
  const mimeType = MEDIA_TYPES.get(extension)
  if (!mimeType || !isAbsolute(file)) throw new Error("图片必须是本地 PNG、JPEG、WebP 或 GIF 的绝对路径")
  const found = await stat(file).catch(() => null)
  if (!found) throw new Error("本地图片不存在或无法读取")
  if (!found.isFile()) throw new Error("图片路径必须指向文件")
  return { file, mimeType, extension }
}
