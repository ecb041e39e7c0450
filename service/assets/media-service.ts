// Media that users bring along. Only what lies in the music folder already can be listed yet.
import { readdir } from "node:fs/promises"
import { extname, join } from "node:path"
import { publicDir } from "../base/disk/paths.ts"
import { missingFeature } from "../base/messages/missing-feature.ts"

export const MUSIC_EXTENSIONS = [".mp3", ".m4a", ".wav", ".aac", ".ogg", ".flac"]

export async function listUserMusic(): Promise<string[]> {
  const names = await readdir(join(publicDir(), "music")).catch(error => {
    if (error.code === "ENOENT") return []
    throw error
  })
  return names.filter(name => !name.startsWith(".") && MUSIC_EXTENSIONS.includes(extname(name).toLowerCase()))
}

export const importUserMusic = missingFeature("音乐导入")
export const findIcons = missingFeature("图标库")
export const importIcon = missingFeature("图标库")
