// The speech of single sentences, kept for all works under the name of what was said and by whom. A file there is
// complete, or it is not there.
import { rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { isLocalEngine } from "../../contracts/workbench/speech-engines.ts"
import { probe, run, writeJson } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { voiceCacheDir } from "../base/disk/paths.ts"
import { throughPending } from "../base/disk/pending.ts"
import { environmentFailure } from "../base/messages/environment-errors.ts"
import { NORMAL_RATE, SPEECH_ENCODING } from "../providers/speech/tts-audio.ts"
import { type SentenceRoute, ttsSentenceCacheKey } from "./sentence-router.ts"
import { speechSamples } from "./wav.ts"

export type RoutedSentence = SentenceRoute & { text: string; speechRate: number }

/**
 * The rate is part of the name. Passing "own pace" in its place gives one base file that all
 * speech rates of a sentence share.
 */
const fileAt = (rate: number | string, { provider, text, language, voice }: RoutedSentence, ending: string) =>
  join(voiceCacheDir(), ttsSentenceCacheKey(provider, rate, text, language, voice) + ending)

export const sentenceFile = (sentence: RoutedSentence) => fileAt(sentence.speechRate, sentence, ".wav")

/** Speech that takes long or costs money is also kept at its own pace: another speech rate needs no new one. */
const baseFile = (sentence: RoutedSentence) => fileAt("own pace", sentence, ".base.wav")
/**
 * A local engine other than the neural one is asked again for each rate, and so is a provider that
 * does not have its rate applied here.
 */
const keepsBase = ({ engine, provider }: RoutedSentence) =>
  engine === "mlx-qwen" || (!isLocalEngine(engine) && provider.applyRate === true)

/**
 * There are three ways to the target: from the kept base with a changed tempo, from fresh speech
 * with a changed tempo, or straight from the provider where applyRate is not set. A base made by
 * voiceNeuralBatch is found here and not spoken again.
 */
export async function voiceSentence(sentence: RoutedSentence): Promise<void> {
  const { provider, text, voice, language, speechRate } = sentence
  const speak = (output: string) => provider.synthesizeOne({ text, voice, language, output })
  const target = sentenceFile(sentence)
  const raw = `${target}.raw.wav`
  // A rate 20 percent above NORMAL_RATE gives atempo=1.2, which shortens the speech without
  // raising its pitch.
  const tempo = ["-af", `atempo=${speechRate / NORMAL_RATE}`]
  try {
    await publish(target, async pending => {
      if (keepsBase(sentence)) {
        const base = baseFile(sentence)
        // The base is published on its own first, so it stays for the next try even if the
        // conversion after it fails.
        if (!(await speechSamples(base))) await publish(base, speak)
        await convert(base, pending, tempo)
      } else if (provider.applyRate) {
        // Spoken into a file of its own because ffmpeg cannot read and write the same file.
        await speak(raw)
        await convert(raw, pending, tempo)
      } else await speak(pending)
    })
  } finally {
    await rm(raw, { force: true })
  }
}

/** The neural voice loads its model once for all sentences. Answers the errors of those that it has not spoken. */
export async function voiceNeuralBatch(sentences: RoutedSentence[], onProgress: (line: string) => void) {
  const errors = new Map<string, unknown>()
  const wanted: RoutedSentence[] = []
  for (const sentence of sentences) {
    const isNeural = sentence.engine === "mlx-qwen" && sentence.provider.synthesizeBatch
    // Only sentences without a usable base are sent, so nothing is loaded when all of them are
    // kept already.
    if (isNeural && !(await speechSamples(baseFile(sentence)))) wanted.push(sentence)
  }
  if (!wanted.length) return errors

  // The batch writes beside the base and not onto it, so a broken run cannot leave half a file
  // under the kept name.
  const outputOf = (sentence: RoutedSentence) => `${baseFile(sentence)}.batch.wav`
  const items = wanted.map(one => ({ text: one.text, voice: one.voice, language: one.language, output: outputOf(one) }))
  const manifest = join(voiceCacheDir(), `batch-${process.pid}.json`)
  const clean = () => Promise.all([manifest, ...wanted.map(outputOf)].map(file => rm(file, { force: true })))
  try {
    // Needed before the run as well: a file left by an earlier one would pass for speech of this
    // batch in the check below.
    await clean()
    await writeJson(manifest, items)
    // A batch that fails midway may have finished some sentences. Its failure is held back so that
    // those are kept and only the rest get the error.
    const [batch] = await Promise.allSettled([wanted[0].provider.synthesizeBatch!(manifest, { onProgress })])
    for (const sentence of wanted) {
      const output = outputOf(sentence)
      if (await isFile(output)) {
        // Moving the file into the pending place puts it through the same sound check as any other
        // speech. A failure here is recorded for this sentence and does not stop the others.
        await publish(baseFile(sentence), pending => rename(output, pending)).catch(error =>
          errors.set(sentence.text, error),
        )
      } else if (batch.status === "rejected") errors.set(sentence.text, batch.reason)
    }
  } finally {
    await clean()
  }
  return errors
}

/**
 * Both files and batches go through here: write, accept if the form is right, otherwise convert
 * once and check again. The target gets its name only after that, which is why readers may rely on
 * a file that is there.
 */
function publish(target: string, write: (pending: string) => Promise<unknown>): Promise<void> {
  return throughPending(target, `${target}.pending.wav`, async pending => {
    await write(pending)
    if (await speechSamples(pending)) return
    // An engine may write sound of another form.
    await throughPending(pending, `${target}.converted.wav`, converted => convert(pending, converted))
    // Still no samples after the conversion means that the engine wrote a file without sound.
    if (!(await speechSamples(pending))) throw failure("VOICE_SILENT")
  })
}

async function convert(source: string, output: string, filter: string[] = []): Promise<void> {
  try {
    await run("ffmpeg", ["-y", "-v", "error", "-i", source, ...filter, ...SPEECH_ENCODING, output])
  } catch (error) {
    // An error of the environment, or one with a source that does hold sound, is passed on as it
    // is. Only a source without sound is reported as silent, with the original error as its cause.
    throw environmentFailure(error) || (await holdsSound(source)) ? error : failure("VOICE_SILENT", { cause: error })
  }
}

async function holdsSound(file: string): Promise<boolean> {
  // A file that cannot be probed counts as one without sound.
  const info = await probe(file).catch(() => null)
  return Boolean(info?.streams.some(({ codec_type }) => codec_type === "audio") && Number(info.format.duration) > 0)
}
