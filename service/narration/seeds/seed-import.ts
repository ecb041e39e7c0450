// Decodes a seed into the sentence cache, where a production then finds every sentence spoken already.
import { randomUUID } from "node:crypto"
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { probe, run } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { voiceCacheDir } from "../../base/disk/paths.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { ALIGNER, alignmentFile, SEED_ALIGNER } from "../alignment.ts"
import { SAMPLE_RATE } from "../audio.ts"
import { forEach } from "../voice-sentences.ts"
import { speechSamples } from "../wav.ts"
import { DAMAGED_SEED, type NarrationSeed, type SeedSentence, seedSourceNote } from "./narration-seed.ts"

/**
 * Allowed between a decoded file and its recorded length, and also for a last word that ends
 * slightly after the sentence.
 */
const TOLERANCE_SECONDS = 0.15
const AT_ONCE = 4
/** Starting the decoder takes many times as long as a sentence, and a user waits for this after a click. */
const SENTENCES_A_RUN = 16

/**
 * A decode given here replaces the shared run and is called once for each sentence.
 */
export type ImportOptions = { cacheDir?: string; decode?: typeof decodeNarrationSentence }
type Decoding = { bytes: Uint8Array; output: string; seconds?: number }

export const decodeNarrationSentence = (bytes: Uint8Array, output: string, seconds = 0) =>
  decodeTogether([{ bytes, output, seconds }])

/** Cut back to the recorded length: what AAC adds to twenty sentences would move the film by a third of a second. */
async function decodeTogether(decodings: Decoding[]): Promise<void> {
  // The position of an input is its number in ffmpeg, so inputs and outputs must be built from the
  // same list in the same order: output 1 maps "1:a:0", the first sound track of the second file.
  const inputs = decodings.flatMap(({ output }) => ["-i", `${output}.m4a`])
  const outputs = decodings.flatMap(({ output, seconds = 0 }, i) => [
    ...["-map", `${i}:a:0`, ...(seconds > 0 ? ["-t", String(seconds)] : [])],
    ...["-ar", "48000", "-ac", "1", "-c:a", "pcm_s16le", output],
  ])
  try {
    for (const { bytes, output } of decodings) await writeFile(`${output}.m4a`, bytes)
    await run("ffmpeg", ["-y", "-v", "error", ...inputs, ...outputs])
  } finally {
    // The encoded copies go even when the decoder fails; force covers those that were never
    // written.
    await Promise.all(decodings.map(({ output }) => rm(`${output}.m4a`, { force: true })))
  }
}

/** Answers what a work keeps on record of its seed. */
export async function importNarrationSeed(
  { directory, manifest, settings }: NarrationSeed,
  options: ImportOptions = {},
) {
  const { cacheDir = voiceCacheDir(), decode } = options
  await mkdir(cacheDir, { recursive: true })
  // One entry for each key, since repeated sentences would otherwise be decoded twice into the
  // same cache file.
  const sentences = [...new Map(manifest.sentences.map(sentence => [sentence.cacheKey, sentence])).values()]
  const recordings = await Promise.all(sentences.map(({ file }) => readFile(join(directory, file))))
  // The bytes that are about to be decoded are checked here, as the files may have changed since
  // the seed was read. Nothing has been decoded at this point.
  if (sentences.some((sentence, i) => sha256(recordings[i]) !== sentence.sha256)) throw new Error(DAMAGED_SEED)

  const wavOf = ({ cacheKey }: SeedSentence) => join(cacheDir, `${cacheKey}.wav`)
  const missing: (Decoding & { sentence: SeedSentence })[] = []
  for (const [i, sentence] of sentences.entries()) {
    // A sentence that is already in the cache is left as it is, so importing again decodes only
    // what is missing.
    if (await isFile(wavOf(sentence))) continue
    // The random part keeps two imports of the same sentence from writing to one file.
    const output = join(cacheDir, `${sentence.cacheKey}.${randomUUID()}.pending.wav`)
    missing.push({ sentence, bytes: recordings[i], output, seconds: sentence.pcmDurationSeconds })
  }
  const size = decode ? 1 : SENTENCES_A_RUN
  // With 40 sentences missing, this makes runs of 16, 16 and 8. With a given decode, each run
  // holds one sentence, which is why taking the first of them below is enough.
  const runs = Array.from({ length: Math.ceil(missing.length / size) }, (_, i) =>
    missing.slice(i * size, (i + 1) * size),
  )
  await forEach(runs, AT_ONCE, async together => {
    try {
      const [{ bytes, output, seconds }] = together
      await (decode ? decode(bytes, output, seconds) : decodeTogether(together))
      for (const { sentence, output } of together) {
        // The length is checked under the pending name and the rename comes after it, so a file of
        // the wrong length never gets the name that a production looks for.
        await checkLength(output, lengthOf(sentence))
        await rename(output, wavOf(sentence))
      }
    } finally {
      // Renamed files are gone by now, so this removes only what a failed run has left.
      await Promise.all(together.map(({ output }) => rm(output, { force: true })))
    }
  })

  const { model: named, version: ofAligner } = manifest.alignment ?? {}
  // Word times are kept only if a known aligner made them, in that very version. Otherwise they
  // are skipped and the import still succeeds.
  const aligner = [ALIGNER, SEED_ALIGNER].find(({ model, version }) => model === named && version === ofAligner)
  for (const sentence of aligner ? sentences.filter(hasWordTimes) : []) {
    const file = alignmentFile(wavOf(sentence))
    const text = JSON.stringify({ model: aligner!.model, units: sentence.words })
    await throughPending(file, `${file}.${randomUUID()}.pending`, pending => writeFile(pending, text))
  }

  const { no, version, model, provenance = null } = manifest
  const { voice, speechRate, tts } = settings
  const origin = { engine: tts?.engine ?? "mlx-qwen", model, voice, speechRate }
  return { no, version, provenance, origin, sourceNote: seedSourceNote(manifest) }
}

const lengthOf = ({ pcmDurationSeconds, durationSeconds }: SeedSentence) => pcmDurationSeconds ?? durationSeconds

async function checkLength(file: string, expected: number): Promise<void> {
  // Zero or NaN from the header leads on to the slower probe, which can measure files that
  // speechSamples does not accept.
  const seconds = (await speechSamples(file)) / SAMPLE_RATE || (await probedSeconds(file))
  // The negated form also refuses a NaN length, for which every comparison is false.
  if (!(seconds > 0 && Math.abs(seconds - expected) <= TOLERANCE_SECONDS))
    throw failure("NARRATION_SEED_LENGTH_INVALID")
}

async function probedSeconds(file: string): Promise<number> {
  const { streams, format } = await probe(file)
  return streams.some(({ codec_type }) => codec_type === "audio") ? Number(format.duration) : 0
}

/**
 * One bad word discards the times of the whole sentence. Words need text and an end no earlier
 * than their start, but their order among each other is not checked.
 */
export function hasWordTimes(sentence: SeedSentence): boolean {
  const { words } = sentence
  const last = lengthOf(sentence) + TOLERANCE_SECONDS
  const isTimed = ({ start, end }: { start: number; end: number }) =>
    Number.isFinite(start) && Number.isFinite(end) && start >= 0 && end >= start && end <= last
  return (
    Array.isArray(words) &&
    words.length > 0 &&
    words.every(word => typeof word?.text === "string" && word.text && isTimed(word))
  )
}
