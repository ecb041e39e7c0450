// What the engines share: sound is brought to one form, and messages lose the key.
import { open } from "node:fs/promises"
import { type ErrorKey, failure, sentenceOf } from "../../../contracts/failure.ts"
import { probe, readJson, run } from "../../base/common.ts"
import { isWhole, wavLayout } from "../../base/disk/wav.ts"
import type { SpeechSettings, TtsItem } from "./types.ts"

export const SPEECH_ENCODING = ["-ar", "48000", "-ac", "1", "-c:a", "pcm_s16le"]
/** The speech rate at which a voice has its own pace. */
export const NORMAL_RATE = 220

/** A valid header proves nothing: the first stream is decoded to its end. */
export async function decodeTtsAudio(source: string, output: string): Promise<void> {
  await closeStreamedWav(source)
  const streams = await probe(source).then(
    info => info.streams,
    error => (error.syscall ? Promise.reject(error) : []),
  )
  if (!streams.some(({ codec_type }) => codec_type === "audio")) throw failure("SPEECH_UNDECODABLE")
  await run("ffmpeg", [
    "-y",
    "-v",
    "error",
    "-xerror",
    "-i",
    source,
    "-map",
    "0:a:0",
    "-vn",
    ...SPEECH_ENCODING,
    output,
  ])
  if (!(await wavLayout(output))?.dataBytes) throw failure("SPEECH_EMPTY")
}

/** No sentence has this many bytes: such a length stands for "unknown". */
const UNKNOWN_LENGTH = 0x7f000000

/** Whoever streams a WAV cannot know its length, and the strict decoder would take it for one that was cut short. */
async function closeStreamedWav(file: string): Promise<void> {
  const layout = await wavLayout(file)
  if (!layout || isWhole(layout) || layout.dataBytes < UNKNOWN_LENGTH) return
  const length = Buffer.alloc(4)
  length.writeUInt32LE(layout.fileBytes - layout.dataAt)
  const handle = await open(file, "r+")
  await handle.write(length, 0, 4, layout.dataAt - 4).finally(() => handle.close())
}

export function redactTtsError(value: unknown, { tts }: SpeechSettings): string {
  const name = tts?.openaiSpeech?.keyEnv
  const key = name && process.env[name]
  return key ? String(value).replaceAll(key, "[REDACTED]") : String(value)
}

/** The message says of which sentence. People read what went wrong instead, whenever it has a sentence of its own. */
export function notSpoken(key: ErrorKey, error: unknown, values: Record<string, string>, settings: SpeechSettings) {
  const shown = Object.entries(values).map(([name, value]) => [name, redactTtsError(value, settings)])
  const { errorKey = key, params } = sentenceOf(error)
  return failure(key, { errorKey, params: { ...params, ...Object.fromEntries(shown) } })
}

/** The batch of an engine that knows only single sentences. */
export const oneByOne = (speak: (item: TtsItem) => Promise<unknown>) => async (manifest: string | TtsItem[]) => {
  for (const item of Array.isArray(manifest) ? manifest : await readJson<TtsItem[]>(manifest)) await speak(item)
}
