/*
 * Turns music settings into an audio file, once for the film and once for its outro. For the film,
 * the user's own choice goes first; without one, the ranking proposes a library track, whose id
 * goes back through the same "library:" lookup as a manual choice and so meets the same path
 * checks. The outro finds its sound by style in a separate index. Both index files are read from
 * disk whenever they are needed. Null stands for no music, while a choice that cannot be met is
 * refused with an error.
 */
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { codeOf, refusal } from "../../../contracts/failure.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import { localAsset } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import { BRAND_OUTRO_CONFIG } from "../../base/outro-config.ts"
import { type MusicIntent, type MusicTrack, selectMusic } from "./music-ranking.ts"

export type MusicSettings = {
  musicFile?: string
  typographyPreset?: string
  genre?: string | null
  defaultGenre?: string
  targetSeconds?: number
}
export type MusicBoard = { soundtrack?: unknown; music?: MusicIntent }
export type ProjectMusic = NonNullable<ReturnType<typeof resolveProjectMusic>>
export type OutroMusic = NonNullable<ReturnType<typeof resolveOutroMusic>>

const libraryDir = () => join(appDir(), "public", "music", "library")

/** The tracks of the installed library; none where no library is installed. */
export function getMusicLibrary(): MusicTrack[] {
  try {
    return JSON.parse(readFileSync(join(libraryDir(), "index.json"), "utf8")).tracks
  } catch (error) {
    // Only a missing index counts as an empty library. Broken JSON or a denied read is passed on,
    // so a damaged library is not mistaken for an absent one.
    if (codeOf(error) === "ENOENT") return []
    throw error
  }
}

/** "library:" and a track's id, a file of the user's own music folder, or nothing. */
export function resolveMusicSelection(choice = ""): { file: string; track: MusicTrack | null } | null {
  if (!choice || choice === "library:none") return null
  if (!choice.startsWith("library:")) return { file: localAsset(choice), track: null }
  const track = getMusicLibrary().find(({ id }) => id === choice.slice("library:".length))
  if (!track) throw refusal("MUSIC_TRACK_UNKNOWN")
  // The file name comes from the index and is checked before it is joined to a path. The type test
  // also has to come before the split. "calm/a.mp3" passes, while "/a.mp3", "a//b.mp3" and
  // "../a.mp3" each contain an empty or dotted part and are refused.
  const isPlain = typeof track.file === "string" && /^[\w./-]+$/.test(track.file)
  if (!isPlain || track.file.split("/").some(part => ["", ".", ".."].includes(part)))
    throw refusal("MUSIC_TRACK_PATH_INVALID")
  return { file: join(libraryDir(), track.file), track }
}

/** The track that fits best. A film that is made to a song needs none. */
export function recommendMusic(settings: MusicSettings, board: MusicBoard = {}, seconds = settings.targetSeconds) {
  if (board.soundtrack) return null
  const { typographyPreset, genre, defaultGenre } = settings
  const own = typographyPreset === "poetry" ? "poetry" : genre || defaultGenre || "explainer.techProject"
  // The storyboard's wishes replace the genre chosen above, but the duration is set last, so a
  // storyboard cannot change it. An undefined duration leaves length out of the score.
  const intent = { genre: own, ...board.music, durationSeconds: seconds }
  const best = selectMusic(intent, getMusicLibrary())
  if (!best) return null
  const { track, reasons, score } = best
  const source = board.music ? "storyboard" : "genre-default"
  return { libraryId: track.id, title: track.title, reasons, score, intent, source, changesApplied: false }
}

/** The user's choice, or else the recommended track. */
export function resolveProjectMusic(settings: MusicSettings, board: MusicBoard = {}, seconds?: number) {
  const { musicFile } = settings
  // "library:none" is a deliberate no to music; a missing choice goes on to the recommendation.
  if (board.soundtrack || musicFile === "library:none") return null
  const recommendation = recommendMusic(settings, board, seconds)
  const selection = musicFile || (recommendation ? `library:${recommendation.libraryId}` : "")
  const selected = resolveMusicSelection(selection)
  // The assertion holds because, without a musicFile, only a recommendation can make the selection
  // nonempty.
  return selected && { ...selected, selection, recommendation, mode: musicFile ? "manual" : recommendation!.source }
}

type OutroSoundIndex = {
  license: string
  licenseNote: string
  styles: Record<string, { file: string; sha256: string; integratedLufs: number }>
}

/** The short piece that belongs to the outro's style; none for a film without an outro. */
export function resolveOutroMusic(
  project: { brandOutro?: unknown },
  settings: { outroMusic?: boolean },
  { style = BRAND_OUTRO_CONFIG.madeWith.style as NonNullable<BrandOutroRender["style"]> }: BrandOutroRender = {},
) {
  if (!project.brandOutro || settings.outroMusic === false) return null
  const { directory, gainDb, bedFadeOutSeconds } = BRAND_OUTRO_CONFIG.music
  const folder = join(appDir(), directory)
  const { license, licenseNote, styles } = readOutroSounds(folder)
  // An own-property check keeps a style such as "constructor" from finding an inherited member.
  const entry = Object.hasOwn(styles, style) ? styles[style] : undefined
  // A missing index arrives here as an empty set of styles and ends in the same refusal. The
  // pattern allows lowercase letters and ".mp3" alone, so the file lies directly in the folder.
  if (!entry || !/^[a-z]+\.mp3$/.test(entry.file)) throw refusal("OUTRO_MUSIC_MISSING", { params: { style } })
  const { file, sha256, integratedLufs } = entry
  const sound = { style, file: join(folder, file), sha256, gainDb, bedFadeOutSeconds }
  return { ...sound, license, licenseNote, integratedLufs }
}

function readOutroSounds(folder: string): OutroSoundIndex {
  try {
    return JSON.parse(readFileSync(join(folder, "index.json"), "utf8"))
  } catch (error) {
    if (codeOf(error) === "ENOENT") return { license: "", licenseNote: "", styles: {} }
    throw error
  }
}
