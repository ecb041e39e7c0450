// Records the narration of one language of a film. The same words give the same bytes, so a seed changes only with them.
import { copyFile, mkdir, readFile, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { probe, readJson, run, writeJson } from "../../service/base/common.ts"
import { sha256OfFile } from "../../service/base/disk/digest.ts"
import { configFile } from "../../service/base/disk/paths.ts"
import { inTemporaryFolder } from "../../service/base/disk/pending.ts"
import { unlessMissing } from "../../service/base/disk/unless-missing.ts"
import { SAMPLE_RATE } from "../../service/narration/audio.ts"
import {
  NARRATION_SEED_VERSION,
  type NarratedBoard,
  narrationSeedRoot,
  narrationSeedSettings,
  narrationSentencePlan,
  readNarrationSeed,
  type SeedManifest,
  type SeedSentence,
  seedModel,
} from "../../service/narration/seeds/narration-seed.ts"
import { decodeNarrationSentence } from "../../service/narration/seeds/seed-import.ts"
import { createSentenceRouter, type ProviderFactory } from "../../service/narration/sentence-router.ts"
import { forEach, type Speech, voiceSentences } from "../../service/narration/voice-sentences.ts"
import { speechSamples } from "../../service/narration/wav.ts"
import { voiceCatalog } from "../../service/providers/speech/sentence-voice.ts"
import { voiceName } from "./makers-voice.ts"

export const NARRATE_VERSION = "1"

/**
 * Metadata is dropped and the bitexact flags keep the encoder's version out of the file, as either
 * could change the bytes, and with them the hash, of an unchanged recording.
 */
const AAC = ["-c:a", "aac", "-b:a", "32k", "-map_metadata", "-1", "-fflags", "+bitexact", "-flags:a", "+bitexact"]

/**
 * What depends on the audio file itself. The rest of a manifest's sentence is taken from the plan.
 */
type Recording = Pick<SeedSentence, "file" | "sha256" | "durationSeconds" | "pcmDurationSeconds" | "words">

type RecordOptions = {
  root?: string
  /** Who speaks; the engine of the film's settings when missing. */
  voice?: ProviderFactory
  /** Also speaks what is still said in the same voice. */
  force?: boolean
}

/** Only new sentences are spoken. The seed that was there stays until the new one is whole and fits. */
export async function recordSeed(
  id: string,
  board: NarratedBoard,
  sampleSettings: Partial<VideoSettings>,
  { root = narrationSeedRoot(), voice: speaker, force = false }: RecordOptions = {},
): Promise<{ manifest: SeedManifest; spoken: number }> {
  const settings = narrationSeedSettings(sampleSettings, await readJson(configFile("settings.json")), voiceCatalog)
  const plan = narrationSentencePlan(board, settings)
  if (!plan.length) throw new Error(`${id} has no narration`)
  const { voice, speechRate, tts } = settings
  // With `force` no sentence is wanted from the old seed, so the map starts empty and the whole
  // plan is spoken again.
  const { recordings, alignment } = await recordingsOf(join(root, id), force ? [] : plan)
  const added = plan.filter(({ cacheKey }) => !recordings.has(cacheKey))
  const route = createSentenceRouter(settings, voiceCatalog, speaker)
  // The manifest names the engine of the settings and says `fallback: false`, so a route that
  // chose another engine must stop here, before anything is spoken.
  if (route.selection.engine !== tts?.engine) throw new Error(`${id}: the engine ${tts?.engine} does not run here`)
  const texts = added.map(({ text }) => text)
  // Voicing comes before the stage is opened: if it fails, no file of the existing seed has been
  // touched.
  const speeches = await voiceSentences(texts, route, settings, { beforeVoicing: async () => {} })

  return inStage(root, async stage => {
    await mkdir(join(stage, id))
    // Must run before the new recordings enter the same map, since their files do not exist in the
    // old folder and copying them would fail.
    for (const { file } of recordings.values()) await copyFile(join(root, id, file), join(stage, id, file))
    // The map by cache key encodes a repeated sentence once. Otherwise two ffmpeg runs could write
    // the same `<cacheKey>.m4a` at the same time.
    await forEach(new Map(added.map(({ cacheKey, text }) => [cacheKey, text])), 4, async ([cacheKey, text]) => {
      recordings.set(cacheKey, await encode(speeches.get(text)!, join(stage, id), `${cacheKey}.m4a`))
    })
    const model = seedModel(tts.engine, voiceCatalog)
    // Spread after `model` in the provenance, so a custom command's voice name replaces the
    // engine's model there, while the manifest's own `model` stays. Without a command it is
    // undefined and adds nothing.
    const origin = tts.customCommand && { model: voiceName(tts.customCommand.command), voiceOrigin: "local-command" }
    // By now each planned sentence has a recording, either reused or just encoded, which is why
    // the `!` holds. Sentences with the same key share one file.
    const sentences = plan.map(sentence => ({ ...sentence, ...recordings.get(sentence.cacheKey)! }))
    // The old `alignment` is carried over only if some sentence still has `words`; `encode`
    // returns none for new recordings.
    const manifest: SeedManifest = {
      version: NARRATION_SEED_VERSION,
      no: id,
      codec: "aac",
      model,
      settings: { voice, speechRate, tts: { engine: tts.engine, fallback: false } },
      sentences,
      ...(sentences.some(({ words }) => words) && { alignment }),
      provenance: { model, ...origin, narrateVersion: NARRATE_VERSION },
    }
    await writeJson(join(stage, id, "manifest.json"), manifest)
    // Reads the staged seed back, for which the manifest must already be written. The result is
    // unused: what matters is that an error here prevents the swap below.
    await readNarrationSeed(id, board, sampleSettings, { root: stage })
    await putInPlace(id, stage, root)
    // Counts distinct texts, not sentences: if `a`, `b` and `a` are added, `spoken` is 2.
    return { manifest, spoken: new Set(texts).size }
  })
}

/** Those of a seed that are whole and still wanted, by cache key. */
async function recordingsOf(folder: string, wanted: readonly { cacheKey: string }[]) {
  const keys = new Set(wanted.map(({ cacheKey }) => cacheKey))
  const recordings = new Map<string, Recording>()
  // A film recorded for the first time has no manifest, which leaves the map empty and the
  // alignment undefined.
  const manifest = await unlessMissing(readJson<SeedManifest>(join(folder, "manifest.json")))
  for (const sentence of manifest?.sentences ?? []) {
    const { cacheKey, file, sha256, durationSeconds, pcmDurationSeconds, words } = sentence
    // The file is hashed again rather than trusted by name, so one that was altered or deleted is
    // not reused and its sentence is spoken anew.
    if (!keys.has(cacheKey) || (await unlessMissing(sha256OfFile(join(folder, file)))) !== sha256) continue
    recordings.set(cacheKey, { file, sha256, durationSeconds, pcmDurationSeconds, words })
  }
  return { recordings, alignment: manifest?.alignment }
}

/**
 * Keeps two lengths: `durationSeconds` is what the container of the finished file states,
 * `pcmDurationSeconds` what remains after decoding it.
 */
async function encode({ file: wav, samples }: Speech, folder: string, file: string): Promise<Recording> {
  const output = join(folder, file)
  await run("ffmpeg", ["-y", "-v", "error", "-i", wav, ...AAC, output])
  const durationSeconds = Number((await probe(output)).format.duration)
  return {
    file,
    sha256: await sha256OfFile(output),
    durationSeconds,
    pcmDurationSeconds: await heardSeconds(output, samples),
  }
}

/** As long as a user's copy of it will be: the encoder may drop the last few samples. */
async function heardSeconds(recording: string, samples: number): Promise<number> {
  // The decoded copy lies next to the recording, in the folder that becomes the seed, and so has
  // to be deleted before that folder is moved.
  const decoded = `${recording}.wav`
  await decodeNarrationSentence(await readFile(recording), decoded, samples / SAMPLE_RATE)
  const heard = await speechSamples(decoded)
  await rm(decoded)
  return heard / SAMPLE_RATE
}

/** A second seed root, within the first, whose seeds can be moved over. */
export async function inStage<T>(root: string, action: (stage: string) => Promise<T>): Promise<T> {
  // The temporary folder is created inside the root, so the root must exist first. Being there
  // also keeps both on one file system, without which `rename` would fail.
  await mkdir(root, { recursive: true })
  return inTemporaryFolder(join(root, ".narrate-"), action)
}

/**
 * Swaps by renaming, so that a half-copied seed never stands under the film's name. The old seed
 * is deleted only once the new one is in place.
 */
export async function putInPlace(id: string, stage: string, root: string): Promise<void> {
  const previous = join(root, `${id}-previous`)
  // An interrupted run may have left this folder behind, and a directory cannot be renamed onto
  // one that has content.
  await rm(previous, { recursive: true, force: true })
  // On a first recording there is nothing to set aside, which is no error.
  await unlessMissing(rename(join(root, id), previous))
  await rename(join(stage, id), join(root, id))
  await rm(previous, { recursive: true, force: true })
}
