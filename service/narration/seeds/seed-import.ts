// Decodes a seed into the sentence cache, where a production then finds every sentence spoken already.
import { randomUUID } from "node:crypto"
import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { probe, run } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { voiceCacheDir } from "../../base/disk/paths.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { ALIGNER, alignmentFile } from "../alignment.ts"
import { DAMAGED_SEED, type NarrationSeed, type SeedSentence, seedSourceNote } from "./narration-seed.ts"

const TOLERANCE_SECONDS = 0.15
const AT_ONCE = 4

export type ImportOptions = { cacheDir?: string; decode?: typeof decodeNarrationSentence }

/** Cut back to the recorded length: what AAC adds to twenty sentences would move the film by a third of a second. */
export async function decodeNarrationSentence(bytes: Uint8Array, output: string, seconds = 0): Promise<void> {
  const compressed = `${output}.m4a`
  const cut = seconds > 0 ? ["-t", String(seconds)] : []
  try {
    await writeFile(compressed, bytes)
    await run("ffmpeg", [
      "-y",
      "-v",
      "error",
      "-i",
      compressed,
      ...cut,
      "-ar",
      "48000",
      "-ac",
      "1",
      "-c:a",
      "pcm_s16le",
      output,
    ])
  } finally {
    await rm(compressed, { force: true })
  }
}

/** Answers what a work keeps on record of its seed. */
export async function importNarrationSeed(
  { directory, manifest, settings }: NarrationSeed,
  options: ImportOptions = {},
) {
  const { cacheDir = voiceCacheDir(), decode = decodeNarrationSentence } = options
  await mkdir(cacheDir, { recursive: true })
  const sentences = [...new Map(manifest.sentences.map(sentence => [sentence.cacheKey, sentence])).values()]
  const recordings = await Promise.all(sentences.map(({ file }) => readFile(join(directory, file))))
  if (sentences.some((sentence, i) => sha256(recordings[i]) !== sentence.sha256)) throw new Error(DAMAGED_SEED)

  const isAligned = manifest.alignment?.model === ALIGNER.model && manifest.alignment.version === ALIGNER.version
  const bring = async (sentence: SeedSentence, bytes: Buffer) => {
    const wav = join(cacheDir, `${sentence.cacheKey}.wav`)
    if (!(await isFile(wav))) {
      await throughPending(wav, join(cacheDir, `${sentence.cacheKey}.${randomUUID()}.pending.wav`), async pending => {
        await decode(bytes, pending, sentence.pcmDurationSeconds)
        await checkLength(pending, lengthOf(sentence))
      })
    }
    if (!isAligned || !hasWordTimes(sentence)) return
    const text = JSON.stringify({ model: ALIGNER.model, units: sentence.words })
    await throughPending(alignmentFile(wav), `${alignmentFile(wav)}.${randomUUID()}.pending`, file =>
      writeFile(file, text),
    )
  }
  const left = sentences.entries()
  const bringAll = async () => {
    for (const [i, sentence] of left) await bring(sentence, recordings[i])
  }
  const failed = (await Promise.allSettled(Array.from({ length: AT_ONCE }, bringAll))).find(
    end => end.status === "rejected",
  )
  if (failed) throw failed.reason

  const { no, version, model, provenance = null } = manifest
  const { voice, speechRate, tts } = settings
  const origin = { engine: tts?.engine ?? "mlx-qwen", model, voice, speechRate }
  return { no, version, provenance, origin, sourceNote: seedSourceNote(manifest) }
}

const lengthOf = ({ pcmDurationSeconds, durationSeconds }: SeedSentence) => pcmDurationSeconds ?? durationSeconds

async function checkLength(file: string, expected: number): Promise<void> {
  const { streams, format } = await probe(file)
  const seconds = Number(format.duration)
  const isHeard = streams.some(({ codec_type }) => codec_type === "audio")
  if (!(isHeard && seconds > 0 && Math.abs(seconds - expected) <= TOLERANCE_SECONDS))
    throw new Error("随包旁白解码时长无效")
}

function hasWordTimes(sentence: SeedSentence): boolean {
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
