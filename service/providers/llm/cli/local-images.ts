/*
 * Turns an unknown value into a checked list of pictures with their media types. Each path is
 * tested for its form first and only then looked up on the disk, and one bad entry rejects the
 * whole list. Order is kept, and no list at all gives an empty one.
 */
import { stat } from "node:fs/promises"
import { extname, isAbsolute } from "node:path"
import { refusal } from "../../../../contracts/failure.ts"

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
  if (!Array.isArray(images)) throw refusal("PICTURES_NOT_LISTED")
  return Promise.all(images.map(localImage))
}

async function localImage(given: unknown): Promise<LocalImage> {
  const file = typeof given === "string" ? given : ""
  const extension = extname(file).toLowerCase()
  const mimeType = MEDIA_TYPES.get(extension)
  // The type rests on the file's ending alone; its content is not read.
  if (!mimeType || !isAbsolute(file)) throw refusal("PICTURE_PATH_INVALID")
  const found = await stat(file).catch(() => null)
  if (!found) throw refusal("PICTURE_FILE_MISSING")
  if (!found.isFile()) throw refusal("PICTURE_NOT_FILE")
  return { file, mimeType, extension }
}
