/*
 * Puts a sound file under a finished video with ffmpeg, copying the video stream and encoding only
 * the sound. The film is both input and final target, so ffmpeg writes to the separate path that
 * `writeWhole` hands over.
 */
import { LOUD, runFfmpeg } from "../ffmpeg.ts"
import { writeWhole } from "../write-whole.ts"

const AUDIO_CODECS: Record<string, string[]> = {
  aac: ["-c:a", "aac", "-b:a", "320k"],
  mp3: ["-c:a", "libmp3lame", "-b:a", "320k"],
  "pcm-16": ["-c:a", "pcm_s16le"],
}

type SoundOptions = {
  /** A silent video, which gets the sound. */
  film: string
  sound: string
  audioCodec?: string | null
  binariesDirectory?: string | null
  signal: AbortSignal
}

/** The pictures are not encoded again. */
export async function addSound({ film, sound, audioCodec, ...run }: SoundOptions): Promise<void> {
  // Null or nothing means aac; an unknown name fails before ffmpeg starts.
  const codec = AUDIO_CODECS[audioCodec ?? "aac"]
  if (!codec) throw new Error(`Unknown audioCodec "${audioCodec}". Known are: ${Object.keys(AUDIO_CODECS).join(", ")}`)
  const args = [...LOUD, "-y", "-i", film, "-i", sound, "-map", "0:v", "-map", "1:a", "-c:v", "copy", ...codec]
  await writeWhole(film, unfinished => runFfmpeg([...args, "-movflags", "+faststart", unfinished], run).done)
}
