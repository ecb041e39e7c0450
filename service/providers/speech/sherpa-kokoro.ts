// The Kokoro voice, spoken in this process from the files of the model store.
import { mkdir } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { speechEngines } from "../../../contracts/workbench/speech-engines.ts"
import { can } from "../../base/channel.ts"
import { getModel, isInstalled as isInStore, modelPath as pathInStore } from "../../models/store.ts"
import { oneByOne } from "./tts-audio.ts"
import type { SpeechSettings, TtsItem } from "./types.ts"

/** By the speaker table of the model's version 1.1. */
export const KOKORO_VOICES: Record<string, number> = { kokoro_zm_010: 59, kokoro_af_maple: 0 }

/**
 * The import goes by the name alone; the version only enters the cache key, so raising it gives
 * new speech another identity.
 */
const RUNTIME = { name: "sherpa-onnx-node", version: "1.13.8" }

type Audio = { samples: Float32Array; sampleRate: number }
type Synthesiser = { generateAsync(request: object): Promise<Audio> }
/**
 * Just the two members of the package that are used here, which is all that a replacement passed
 * as loadRuntime has to offer.
 */
export type KokoroRuntime = {
  OfflineTts: { createAsync(config: object): Promise<Synthesiser> }
  writeWave(file: string, audio: Audio): unknown
}

/**
 * The size lets the reader judge the download, and the command is added only where the edition has
 * a command line.
 */
export function modelNotDownloaded() {
  return failure("MODEL_NOT_DOWNLOADED", {
    model: "kokoro",
    sizeBytes: getModel("kokoro").sizeBytes,
    ...(can("cli") && { downloadCommand: "node tools/run.mjs download-model kokoro" }),
  })
}

/** The package is optional: without it the voice is as absent as without its model. */
export async function importRuntime(): Promise<KokoroRuntime> {
  try {
    return (await import(RUNTIME.name)).default
  } catch (error) {
    // The ending matches both MODULE_NOT_FOUND and ERR_MODULE_NOT_FOUND, the codes of the two
    // module systems of Node. Other errors, such as a fault while the package loads, are thrown on
    // unchanged.
    throw codeOf(error)?.endsWith("MODULE_NOT_FOUND") ? modelNotDownloaded() : error
  }
}

export function createSherpaKokoroProvider(
  settings: SpeechSettings,
  { loadRuntime = importRuntime, isInstalled = isInStore, modelPath = pathInStore } = {},
) {
  // A voice without the prefix, such as "auto" or one of another engine, gives the Chinese
  // default. An unknown name with the prefix is kept and fails in synthesizeOne.
  const selected = settings.voice?.startsWith("kokoro_")
    ? settings.voice
    : speechEngines["sherpa-kokoro"].defaultVoice!.zh
  // One loaded model for all sentences of this provider; it stays undefined until the first
  // sentence needs it.
  let loading: Promise<{ runtime: KokoroRuntime; synthesiser: Synthesiser }> | undefined

  async function load() {
    const runtime = await loadRuntime()
    return { runtime, synthesiser: await runtime.OfflineTts.createAsync(kokoroConfiguration(modelPath("kokoro"))) }
  }

  async function synthesizeOne({ text, output, voice = selected }: TtsItem) {
    if (!text?.trim()) throw failure("KOKORO_TEXT_REQUIRED")
    // Looked up as an own property because speaker 0 is valid and would fail a test for truth, and
    // because inherited names such as "constructor" must not count as voices.
    if (!Object.hasOwn(KOKORO_VOICES, voice)) throw failure("KOKORO_VOICE_UNKNOWN", { params: { voice } })
    // Asked before loading, so an absent model gives the failure that tells how to get it and not
    // an error from the runtime.
    if (!(await isInstalled("kokoro"))) throw modelNotDownloaded()
    // The promise itself is stored, so sentences that arrive during loading wait for the same
    // model instead of loading a second one. A failed load clears it, and the next sentence tries
    // again.
    loading ??= load().catch(error => {
      loading = undefined
      throw error
    })
    const { runtime, synthesiser } = await loading
    const { samples, sampleRate } = await synthesiser.generateAsync({ text, sid: KOKORO_VOICES[voice], speed: 1 })
    // Written as a negation so that a rate of NaN is caught too. Missing or empty samples, or one
    // that is not finite, would otherwise end up in the file.
    if (!(sampleRate > 0 && samples?.length && samples.every(Number.isFinite))) throw failure("KOKORO_SILENT")
    await mkdir(dirname(output), { recursive: true })
    runtime.writeWave(output, { samples, sampleRate })
    // 48,000 samples at a rate of 24,000 make 2 seconds.
    return { sampleRate, samples: samples.length, durationSeconds: samples.length / sampleRate }
  }

  return {
    name: "sherpa-kokoro",
    key: ["sherpa-kokoro", RUNTIME.version, getModel("kokoro").sha256, selected],
    applyRate: true,
    synthesize: synthesizeOne,
    synthesizeOne,
    synthesizeBatch: oneByOne(synthesizeOne),
  }
}

/**
 * The files are looked for under fixed names in the folder; the two lexicons go in as one text
 * joined by a comma.
 */
export function kokoroConfiguration(folder: string, model = "model.int8.onnx") {
  const kokoro = {
    model: join(folder, model),
    voices: join(folder, "voices.bin"),
    tokens: join(folder, "tokens.txt"),
    dataDir: join(folder, "espeak-ng-data"),
    lexicon: ["lexicon-us-en.txt", "lexicon-zh.txt"].map(name => join(folder, name)).join(","),
  }
  return { model: { kokoro, numThreads: 4, debug: false, provider: "cpu" }, maxNumSentences: 1 }
}
