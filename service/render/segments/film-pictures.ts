// Single pictures that an export need not draw again, stored beside the segments of films.
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { sha256 } from "../../base/disk/digest.ts"
import { partFile, segmentCacheDir, touch } from "./segment-cache.ts"

const DIGEST_LENGTH = 64

export const pictureFile = (name: string) => join(segmentCacheDir(), `${name}.picture`)

/** Null also for a damaged one: every picture is stored behind its own digest. */
export async function storedPicture(name: string): Promise<Buffer | null> {
  const file = pictureFile(name)
  const content = await readFile(file).catch(() => null)
  if (!content) return null
  const picture = content.subarray(DIGEST_LENGTH)
  if (sha256(picture) !== content.toString("latin1", 0, DIGEST_LENGTH)) return null
  await touch(file).catch(() => {})
  return picture
}

/** Answers a file that does not have its name yet; null where none can be written, which only costs time later. */
export async function writePicture(name: string, picture: Uint8Array): Promise<string | null> {
  const file = partFile(`${name}.`, "picture")
  try {
    await mkdir(segmentCacheDir(), { recursive: true })
    await writeFile(file, Buffer.concat([Buffer.from(sha256(picture), "latin1"), picture]))
    return file
  } catch (error) {
    console.warn("画面未能存入缓存：", error)
    await rm(file, { force: true }).catch(() => {})
    return null
  }
}

export async function storePicture(name: string, picture: Uint8Array): Promise<void> {
  const file = await writePicture(name, picture)
  if (file) await rename(file, pictureFile(name))
}
