import { writeFile } from "node:fs/promises"
import { LOUD, runFfmpeg } from "./ffmpeg.ts"
import { writeWhole } from "./write-whole.ts"

const AUDIO_CODECS: Record<string, string[]> = {
  aac: ["-c:a", "aac", "-b:a", "320k"],
  mp3: ["-c:a", "libmp3lame", "-b:a", "320k"],
  "pcm-16": ["-c:a", "pcm_s16le"],
}

export type Piece = { file: string; seconds: number }

export type JoinOptions = {
  /** Encoded alike, in the film's order. */
  pieces: Piece[]
  sound?: string
  audioCodec?: string | null
  output: string
  binariesDirectory?: string | null
  signal: AbortSignal
}

/** Puts the pieces one after another without encoding them again. The output appears when it is complete. */
export async function joinPieces({ pieces, sound, audioCodec, output, ...run }: JoinOptions): Promise<void> {
  const codec = AUDIO_CODECS[audioCodec ?? "aac"]
  if (!codec) throw new Error(`Unknown audioCodec "${audioCodec}". Known are: ${Object.keys(AUDIO_CODECS).join(", ")}`)
  const list = `${pieces[0]!.file}.txt`
  // Without the durations a last frame that is shown before others would leave a gap.
  const lines = pieces.map(({ file, seconds }) => `file ${quoted(file)}\nduration ${seconds.toFixed(6)}\n`)
  await writeFile(list, lines.join(""))
  const inputs = ["-f", "concat", "-safe", "0", "-i", list, ...(sound ? ["-i", sound] : [])]
  const maps = ["-map", "0:v", ...(sound ? ["-map", "1:a", ...codec] : [])]
  const copied = [...LOUD, "-y", ...inputs, ...maps, "-c:v", "copy", "-movflags", "+faststart"]
  await writeWhole(output, unfinished => runFfmpeg([...copied, unfinished], run).done)
}

/** A quoted text cannot hold an apostrophe: it stands between two of them. */
function quoted(file: string): string {
  return `'${file.replaceAll("'", "'\\''")}'`
}
