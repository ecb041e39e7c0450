// The song of a music film: in the workspace's store, in its work, and under the exported picture.
import { copyFile, lstat, mkdir, readFile, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { probe, readJson, run, writeJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { safeId, WORK_ID_PATTERN } from "../base/disk/ids.ts"
import { publicDir, publicJobsDir } from "../base/disk/paths.ts"
import { throughPending } from "../base/disk/pending.ts"
import { temporaryName } from "../base/disk/replace-file.ts"
import { STEREO_PCM } from "./signal.ts"

export { parseLrc } from "./lyrics.ts"
export { makeSoundtrackScenes } from "./song-scenes.ts"

const LARGEST_BYTES = 100 * 1024 * 1024
const LONGEST_SECONDS = 1800

const storedSong = (assetId: string) => join(publicDir(), "soundtracks", `${assetId}.wav`)
const secondsOf = async (file: string) => Number((await probe(file)).format.duration)

/** The same bytes always get the same id. */
export async function importSoundtrack(source: string) {
  const found = await lstat(source)
  if (!found.isFile() || !found.size || found.size > LARGEST_BYTES) {
    throw refusal("SONG_FILE_INVALID")
  }
  await probe(source)
  const assetId = sha256(await readFile(source)).slice(0, 40)
  const file = storedSong(assetId)
  await mkdir(dirname(file), { recursive: true })
  return throughPending(file, `${file}.${process.pid}.pending.wav`, async pending => {
    await run("ffmpeg", ["-v", "error", "-y", "-i", source, "-vn", ...STEREO_PCM, pending])
    const duration = await secondsOf(pending)
    if (!(duration > 0 && duration <= LONGEST_SECONDS)) throw refusal("SONG_LENGTH_INVALID")
    return { assetId, duration, file }
  })
}

/** Where the song can be read now, and what the film calls it. Changes nothing. */
export async function findSoundtrack({ assetId }: { assetId: string }, jobId: string) {
  if (typeof assetId !== "string" || !WORK_ID_PATTERN.test(assetId)) throw refusal("SONG_ID_INVALID")
  const { copy, record } = songFilesOf(jobId)
  const [held, found] = await Promise.all([readJson(record), lstat(copy)].map(read => read.catch(() => null)))
  const file = held?.assetId === assetId && found?.isFile() ? copy : storedSong(assetId)
  if (!(await lstat(file)).isFile()) throw refusal("SONG_NOT_FILE")
  return { file, src: `jobs/${jobId}/soundtrack.wav`, duration: await secondsOf(file) }
}

/** The work has a copy of its own, and plays on when the store is cleaned. */
export async function prepareSoundtrackAudio({ assetId }: { assetId: string }, jobId: string) {
  const { file, ...song } = await findSoundtrack({ assetId }, jobId)
  const { copy, record } = songFilesOf(jobId)
  if (file !== copy) {
    await mkdir(dirname(copy), { recursive: true })
    // At no moment may the record name one song while the copy is another.
    await rm(record, { force: true })
    await throughPending(copy, temporaryName(copy), pending => copyFile(file, pending))
    await writeJson(record, { assetId })
  }
  return song
}

function songFilesOf(jobId: string) {
  const folder = join(publicJobsDir(), safeId(jobId))
  return { copy: join(folder, "soundtrack.wav"), record: join(folder, "soundtrack.json") }
}

/** The picture stays as it is; a song that is shorter is filled up with silence. */
export async function muxSoundtrackVideo(video: string, song: string, seconds: number): Promise<void> {
  const streams = ["-i", video, "-i", song, "-map", "0:v:0", "-map", "1:a:0", "-c:v", "copy"]
  const sound = ["-c:a", "aac", "-b:a", "192k", "-af", "apad", "-t", String(seconds)]
  await throughPending(video, `${video}.song.mp4`, pending =>
    run("ffmpeg", ["-v", "error", "-y", ...streams, ...sound, "-movflags", "+faststart", pending]),
  )
}
