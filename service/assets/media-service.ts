// Media that users bring along, the same through every door: background music, assets of any kind, icons.
import { copyFile, mkdir, readdir, rename, rm } from "node:fs/promises"
import { basename, dirname, extname, join, resolve } from "node:path"
import { codeOf, refusal } from "../../contracts/failure.ts"
import { messageOf, probe } from "../base/common.ts"
import { sha256OfFile } from "../base/disk/digest.ts"
import { publicDir } from "../base/disk/paths.ts"
import type { MediaInfo } from "../base/processes/run-program.ts"
import { checkedSize, writeWhole } from "./asset-files.ts"
import { importAudioAsset, importVideoAsset } from "./asset-media.ts"
import type { AssetRecord } from "./asset-rules.ts"
import { importAsset, importBundledIcon } from "./assets.ts"
import { type Icon, searchIcons } from "./icons.ts"
import { isSound, sniffMedia } from "./media-kinds.ts"

export const MUSIC_EXTENSIONS = [".mp3", ".m4a", ".wav", ".aac", ".ogg", ".flac"]
export const MUSIC_MAX_BYTES = 80 * 1024 * 1024

const OTHER_FAMILY = { image: "ASSET_IS_IMAGE", video: "ASSET_IS_VIDEO", audio: "ASSET_IS_AUDIO" } as const

interface MusicImport {
  /** What `musicFile` holds in a work's settings. */
  name: string
  sha256: string
  bytes: number
  durationSeconds: number | null
  reused: boolean
}

const musicFolder = () => join(publicDir(), "music")

/** Half a song under its final name would be taken for the whole one by every later import. */
async function copyWhole(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true })
  await writeWhole(to, partial => copyFile(from, partial), { hidden: true })
}

/** Uploads and the workspace may lie on different volumes. */
export async function moveFile(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true })
  try {
    await rename(from, to)
  } catch (error) {
    if (codeOf(error) !== "EXDEV") throw error
    await copyWhole(from, to)
    await rm(from)
  }
}

export async function listUserMusic(): Promise<string[]> {
  const names = await readdir(musicFolder()).catch(error => {
    if (codeOf(error) === "ENOENT") return []
    throw error
  })
  return names.filter(name => !name.startsWith(".") && MUSIC_EXTENSIONS.includes(extname(name).toLowerCase()))
}

/** With `move` the file is gone afterwards: it was an upload. */
export async function importUserMusic(
  file: string,
  { originalName = basename(file), move = false }: { originalName?: string; move?: boolean } = {},
): Promise<MusicImport> {
  const extension = extname(originalName).toLowerCase()
  if (!MUSIC_EXTENSIONS.includes(extension)) throw refusal("AUDIO_UNSUPPORTED")
  const bytes = await checkedSize(file, MUSIC_MAX_BYTES, "AUDIO_FILE_INVALID")
  const info = await probeReadable(file)
  if (!info?.streams.some(isSound)) throw refusal("AUDIO_TRACK_MISSING")

  const sha256 = await sha256OfFile(file)
  const ending = `-${sha256.slice(0, 12)}${extension}`
  const known = (await listUserMusic()).find(name => name.endsWith(ending))
  const name = known ?? stemOf(originalName) + ending
  if (!known) await (move ? moveFile : copyWhole)(file, join(musicFolder(), name))
  else if (move) await rm(file)
  return { name, sha256, bytes, durationSeconds: Number(info.format.duration) || null, reused: known !== undefined }
}

/** Null for a file that is no medium: that is the user's to mend, unlike a tool that is missing or hangs. */
async function probeReadable(file: string): Promise<MediaInfo | null> {
  try {
    return await probe(resolve(file))
  } catch (error) {
    if (codeOf(error) === "MEDIA_PLAYLIST" || messageOf(error).startsWith("ffprobe 执行失败 (1)")) return null
    throw error
  }
}

function stemOf(name: string): string {
  const stem = basename(name, extname(name)).replace(/[^\p{L}\p{N}_ -]/gu, "_")
  // Half a character would be another name on the disk than in the settings.
  return (
    stem
      .trim()
      .slice(0, 70)
      .replace(/\p{Cs}$/u, "") || "music"
  )
}

export async function importUserAsset(
  file: string,
  metadata: unknown = {},
  { fps = 30, expect }: { fps?: number; expect?: keyof typeof OTHER_FAMILY } = {},
): Promise<AssetRecord> {
  const kind = await sniffMedia(file)
  const family = kind === "svg" ? "image" : kind
  if (expect && expect !== family) throw refusal(OTHER_FAMILY[family])
  if (family === "video") return importVideoAsset(file, metadata, { fps })
  return family === "audio" ? importAudioAsset(file, metadata) : importAsset(file, metadata)
}

export function findIcons(query: unknown, limit = 20): Pick<Icon, "name" | "keywords">[] {
  return searchIcons(query, { limit }).map(({ name, keywords }) => ({ name, keywords }))
}

export const importIcon = (name: unknown, { color }: { color?: unknown } = {}): Promise<AssetRecord> =>
  importBundledIcon(name, color)
