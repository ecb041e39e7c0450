// The props that depend on the recorded voice, written into the storyboard or its overlay for the modules that declare them.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { readJson } from "../../service/base/common.ts"
import { appDir, dataDir } from "../../service/base/disk/paths.ts"
import { replaceFile } from "../../service/base/disk/replace-file.ts"
import { wavLayout } from "../../service/base/disk/wav.ts"
import { SAMPLE_RATE } from "../../service/narration/audio.ts"
import type { NarrationSeed, SeedSentence } from "../../service/narration/seeds/narration-seed.ts"
import { importNarrationSeed } from "../../service/narration/seeds/seed-import.ts"
import type { SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { localeFile } from "../../service/scenes/catalog/sample-locale.ts"
import { jobParamSpecs } from "../../service/scenes/code/template-meta.ts"
import { formatted } from "./command.ts"

/** Of the sentence's loudest sample. */
const AUDIBLE = 0.05

/** Not the voice cache, which may hold a sentence as it was before it was encoded. */
const decodedDir = () => join(dataDir(), "decoded-seeds")

/** Seconds from the start of a sentence's file to its first sound. */
async function leadOf({ cacheKey }: SeedSentence): Promise<number> {
  const file = join(decodedDir(), `${cacheKey}.wav`)
  const [{ dataAt, dataBytes }, bytes] = [(await wavLayout(file))!, await readFile(file)]
  const levels = Array.from({ length: dataBytes >> 1 }, (_, i) => Math.abs(bytes.readInt16LE(dataAt + 2 * i)))
  const floor = levels.reduce((a, b) => Math.max(a, b), 0) * AUDIBLE
  return levels.findIndex(level => level >= floor) / SAMPLE_RATE
}

/** Answers the file when it has changed. */
export async function writeMeasuredParams(entry: SampleEntry, language: string, seed: NarrationSeed) {
  const board = await readJson(join(appDir(), entry.storyboard!))
  const specs = await jobParamSpecs(join(appDir(), entry.dir), board)
  const listening = board.scenes.filter((scene: any) => specs[scene.component?.params?.module]?.voiceLeads)
  if (!listening.length) return undefined

  await importNarrationSeed(seed, { cacheDir: decodedDir() })
  const isPrimary = language === entry.language
  const path = isPrimary ? entry.storyboard! : localeFile(entry, language)
  const stored = await readJson(join(appDir(), path))
  const changed = isPrimary ? board : structuredClone(stored)
  for (const { id, component } of listening) {
    const sentences = seed.manifest.sentences.filter(({ sceneId }) => sceneId === id)
    const leads = await Promise.all(sentences.map(async one => `${(await leadOf(one)).toFixed(2)}|${one.text}`))
    const holder = isPrimary ? component.params : (changed.scenes[id] ??= {})
    holder.props = { ...holder.props, voiceLeads: leads }
  }
  if (isDeepStrictEqual(changed, stored)) return undefined
  await replaceFile(join(appDir(), path), formatted("storyboard.json", JSON.stringify(changed, null, 2)))
  return path
}
