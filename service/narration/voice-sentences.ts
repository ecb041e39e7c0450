// Finds the speech of all sentences of a film, and has what is missing spoken.
import { mkdir } from "node:fs/promises"
import { availableParallelism } from "node:os"
import { messageOf } from "../base/common.ts"
import { voiceCacheDir } from "../base/disk/paths.ts"
import { ttsFallbackAllowed } from "../providers/speech/index.ts"
import { NORMAL_RATE } from "../providers/speech/tts-audio.ts"
import type { SpeechSettings } from "../providers/speech/types.ts"
import { sideBySide } from "../render/export/side-by-side.ts"
import { type RoutedSentence, sentenceFile, voiceNeuralBatch, voiceSentence } from "./sentence-files.ts"
import type { SentenceRouter } from "./sentence-router.ts"
import { speechSamples } from "./wav.ts"

export type Speech = RoutedSentence & {
  file: string
  samples: number
  /** Not found in the cache. */
  isNew?: boolean
  isFallback?: boolean
}

export type VoicingOptions = {
  /** Called before the first sentence is spoken, and not at all when every one is in the cache. */
  beforeVoicing(): Promise<void>
  onProgress?(message: string, share: number): void
  signal?: AbortSignal
}

/** A service limits its requests, a command may load a model for each sentence, and Kokoro has threads of its own. */
const AT_ONCE: Record<string, number> = { "openai-speech": 2, "custom-command": 4, "sherpa-kokoro": 1 }

/** By text. */
export async function voiceSentences(
  texts: string[],
  route: SentenceRouter,
  settings: SpeechSettings,
  { beforeVoicing, onProgress, signal }: VoicingOptions,
): Promise<Map<string, Speech>> {
  const { speechRate = NORMAL_RATE } = settings
  const find = async (text: string, isFallback = false): Promise<Speech> => {
    const sentence = { ...route(text, isFallback), text, speechRate }
    const file = sentenceFile(sentence)
    return { ...sentence, file, samples: await speechSamples(file), isFallback }
  }
  const speeches = new Map<string, Speech>()
  await forEach(new Set(texts), 16, async text => void speeches.set(text, await find(text)))
  const missing = [...new Set(texts)].map(text => speeches.get(text)!).filter(({ samples }) => !samples)
  if (!missing.length) return speeches

  await beforeVoicing()
  await mkdir(voiceCacheDir(), { recursive: true })
  let done = 0
  const tell = (share = done / missing.length) => onProgress?.(`配音 ${done}/${missing.length} 句`, share)
  tell()
  // Its script counts the sentences as "3/40".
  const errors = await voiceNeuralBatch(missing, line =>
    tell(Number(/(\d+)\/\d+$/.exec(line)?.[1] ?? 0) / missing.length),
  )

  const speak = async (speech: Speech): Promise<Speech> => {
    signal?.throwIfAborted()
    try {
      if (!speech.isFallback && errors.has(speech.text)) throw errors.get(speech.text)
      await voiceSentence(speech)
      return { ...speech, samples: await speechSamples(speech.file), isNew: true }
    } catch (error) {
      if (route.isDataOnly || !ttsFallbackAllowed(error, settings, speech.engine)) throw error
      console.warn(`这一句改用系统语音：${messageOf(error)}`)
      const substitute = await find(speech.text, true)
      return substitute.samples ? substitute : speak(substitute)
    }
  }
  const width = Math.min(availableParallelism(), AT_ONCE[route.selection.engine] ?? Number.POSITIVE_INFINITY)
  await forEach(missing, width, async speech => {
    speeches.set(speech.text, await speak(speech))
    done += 1
    tell()
  })
  return speeches
}

/** Fails only when all that were begun have ended, so that none of them writes afterwards. */
export async function forEach<Item>(items: Iterable<Item>, width: number, task: (item: Item) => Promise<void>) {
  const failures = await sideBySide(items, width, task)
  if (failures.length) throw failures[0]
}
