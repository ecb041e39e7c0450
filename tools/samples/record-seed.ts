// Records the narration of one language of a film. The same words give the same bytes, so a seed changes only with them.
import { mkdir, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import type { VideoSettings } from "../../contracts/settings.ts"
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
import { createSentenceRouter } from "../../service/narration/sentence-router.ts"
import { forEach, type Speech, voiceSentences } from "../../service/narration/voice-sentences.ts"
import { voiceCatalog } from "../../service/providers/speech/sentence-voice.ts"

export const NARRATE_VERSION = "1"

const AAC = ["-c:a", "aac", "-b:a", "32k", "-map_metadata", "-1", "-fflags", "+bitexact", "-flags:a", "+bitexact"]

type Recording = Pick<SeedSentence, "file" | "sha256" | "durationSeconds" | "pcmDurationSeconds">

/** The seed that was there stays until the new one is whole and fits. */
export async function recordSeed(
  id: string,
  board: NarratedBoard,
  sampleSettings: Partial<VideoSettings>,
  { root = narrationSeedRoot() } = {},
): Promise<SeedManifest> {
  const settings = narrationSeedSettings(sampleSettings, await readJson(configFile("settings.json")), voiceCatalog)
  const plan = narrationSentencePlan(board, settings)
  if (!plan.length) throw new Error(`${id} has no narration`)
  const { voice, speechRate, tts } = settings
  const route = createSentenceRouter(settings, voiceCatalog)
  if (route.selection.engine !== tts?.engine) throw new Error(`${id}: the engine ${tts?.engine} does not run here`)
  const texts = plan.map(({ text }) => text)
  const speeches = await voiceSentences(texts, route, settings, { beforeVoicing: async () => {} })

  return inStage(root, async stage => {
    await mkdir(join(stage, id))
    const recordings = new Map<string, Recording>()
    await forEach(new Map(plan.map(({ cacheKey, text }) => [cacheKey, text])), 4, async ([cacheKey, text]) => {
      recordings.set(cacheKey, await encode(speeches.get(text)!, join(stage, id), `${cacheKey}.m4a`))
    })
    const model = seedModel(tts.engine, voiceCatalog)
    const speaker = tts.customCommand && { model: tts.customCommand.command[0], voiceOrigin: "local-command" }
    const manifest: SeedManifest = {
      version: NARRATION_SEED_VERSION,
      no: id,
      codec: "aac",
      model,
      settings: { voice, speechRate, tts: { engine: tts.engine, fallback: false } },
      sentences: plan.map(sentence => ({ ...sentence, ...recordings.get(sentence.cacheKey)! })),
      provenance: { model, ...speaker, narrateVersion: NARRATE_VERSION },
    }
    await writeJson(join(stage, id, "manifest.json"), manifest)
    await readNarrationSeed(id, board, sampleSettings, { root: stage })
    await putInPlace(id, stage, root)
    return manifest
  })
}

async function encode({ file: wav, samples }: Speech, folder: string, file: string): Promise<Recording> {
  const output = join(folder, file)
  await run("ffmpeg", ["-y", "-v", "error", "-i", wav, ...AAC, output])
  const durationSeconds = Number((await probe(output)).format.duration)
  return { file, sha256: await sha256OfFile(output), durationSeconds, pcmDurationSeconds: samples / SAMPLE_RATE }
}

/** A second seed root, within the first, whose seeds can be moved over. */
export async function inStage<T>(root: string, action: (stage: string) => Promise<T>): Promise<T> {
  await mkdir(root, { recursive: true })
  return inTemporaryFolder(join(root, ".narrate-"), action)
}

export async function putInPlace(id: string, stage: string, root: string): Promise<void> {
  const previous = join(root, `${id}-previous`)
  await rm(previous, { recursive: true, force: true })
  await unlessMissing(rename(join(root, id), previous))
  await rename(join(stage, id), join(root, id))
  await rm(previous, { recursive: true, force: true })
}
