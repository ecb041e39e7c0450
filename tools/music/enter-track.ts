// Puts a finished recording into the music library, or replaces the one of the same id.
import { copyFile } from "node:fs/promises"
import { join } from "node:path"
import { readJson, run, writeJson } from "../../service/base/common.ts"
import { withFileLock } from "../../service/base/disk/file-lock.ts"
import { appDir, configFile } from "../../service/base/disk/paths.ts"
import { getMusicLibrary } from "../../service/workspace/settings/music-choice.ts"
import type { MusicTrack } from "../../service/workspace/settings/music-ranking.ts"
import { measureTrack } from "./measure-onsets.ts"

/**
 * Adds the sound file, its index entry and its features together, under a lock that keeps two
 * entries from overwriting each other's lists. The files are written one after another, so a
 * failure midway leaves the earlier ones changed.
 */
export async function enterTrack(track: MusicTrack, recording: string, instruments: string[]): Promise<void> {
  const library = join(appDir(), "public", "music", "library")
  const [indexFile, featuresFile] = [join(library, "index.json"), configFile("music-features.json")]
  // Measured before the lock is taken: a recording that cannot be decoded fails while nothing has
  // changed yet.
  const { onsetsPerSecond } = measureTrack(recording)
  await withFileLock(join(appDir(), "dist", "music-library.lock"), async () => {
    await copyFile(recording, join(library, track.file))
    // A copy, so that the array the library answered is not altered.
    const tracks = [...getMusicLibrary()]
    const place = tracks.findIndex(({ id }) => id === track.id)
    // An id not found gives -1, and the track goes to the end; otherwise it takes its old place.
    tracks[place < 0 ? tracks.length : place] = track
    await writeJson(indexFile, { tracks })
    const features = await readJson(featuresFile)
    features.tracks[track.id] = { onsetsPerSecond, instruments }
    await writeJson(featuresFile, features)
    const biome = join(appDir(), "node_modules", "@biomejs", "biome", "bin", "biome")
    // Runs Biome's script with the current Node binary, so it does not depend on the search path.
    await run(process.execPath, [biome, "format", "--write", indexFile, featuresFile], { cwd: appDir() })
  })
}
