import { readFileSync } from "node:fs"
import { join } from "node:path"
import { localAsset } from "../workspace/common.ts"
import { appDir } from "../workspace/paths.ts"

export interface MusicTrack {
  id: string
  file: string
  title: string
  [field: string]: unknown
}

const libraryDir = () => join(appDir(), "public", "music", "library")

/** The tracks of the installed library; none where no library is installed. */
export function getMusicLibrary(): MusicTrack[] {
  try {
    return JSON.parse(readFileSync(join(libraryDir(), "index.json"), "utf8")).tracks
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return []
    throw error
  }
}

/** "library:" and a track's id, a file of the user's own music folder, or nothing. */
export function resolveMusicSelection(choice = ""): { file: string; track: MusicTrack | null } | null {
  if (!choice || choice === "library:none") return null
  if (!choice.startsWith("library:")) return { file: localAsset(choice), track: null }
  const track = getMusicLibrary().find(({ id }) => id === choice.slice("library:".length))
  if (!track) throw new Error("请选择随包曲库中存在的音乐")
  const isPlain = typeof track.file === "string" && /^[\w./-]+$/.test(track.file)
  if (!isPlain || track.file.split("/").some(part => ["", ".", ".."].includes(part)))
    throw new Error("随包音乐路径无效")
  return { file: join(libraryDir(), track.file), track }
}

/** The track that fits a storyboard best; none while no library is installed to choose from. */
export function recommendMusic(_settings: unknown, _storyboard: unknown): null {
  if (getMusicLibrary().length > 0) throw new Error("the installed music cannot be ranked yet")
  return null
}
