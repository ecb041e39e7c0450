// A work made of a sample. Its narration comes from the sample's recording, or there is none: nothing is ever spoken here.
import { copyFile, mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { messageOf } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { readNarrationSeed, type SeedOptions, seededVoice } from "../narration/seeds/narration-seed.ts"
import { importNarrationSeed } from "../narration/seeds/seed-import.ts"
import type { CreationOptions } from "../production/works/create-job.ts"
import { createImportedStoryboardJob } from "../production/works/storyboard-import.ts"
import { sampleLanguages, seedIdFor } from "../scenes/catalog/sample-locale.ts"
import { modulesIn } from "../scenes/code/template-meta.ts"
import { failJob, type JobPatch, jobPath, patchJob } from "../workspace/jobs/job-store.ts"
import { ownSourceText } from "./own-text.ts"
import { copyTree } from "./sample-files.ts"
import { builtinModule, type LibraryRef, readSample, type SampleContent } from "./sample-version.ts"

export type Settings = Partial<VideoSettings>
/** May change both in place. */
export type Adjustment = (board: Storyboard, settings: Settings) => unknown
export type Enqueue = (id: string, options: any) => unknown

const NO_RECORDING = "这支样片暂时没有预置配音，画面与配乐照常；复制后可开启本机配音。"

/**
 * Reads the sample, settles its narration, lets the caller adjust board and settings, then creates
 * the job and fills its scenes folder. The job is not queued here; that is left to the caller.
 */
export async function createSampleJob(
  item: LibraryRef,
  adjust: Adjustment = () => {},
  seedOptions: SeedOptions = {},
  ownText?: string,
  { language, ...creation }: Pick<CreationOptions, "hidden" | "rotateOutro"> & { language?: string } = {},
): Promise<JobRecord> {
  const content = await readSample(item, language)
  const storyboard = JSON.parse(content.storyboardText)
  const own: Settings = JSON.parse(content.settingsText || "{}")
  // A recording speaks the sample's own words in one language, so a template or a text of the
  // user's gets no seed.
  const seedId = item.kind === "sample" && !ownText ? seedIdFor(item.entry, content.language) : undefined
  // What remains in notice is either empty or the one sampleNarrationNotice, ready to be patched
  // into the job.
  const { voiced, narrationSeed, ...notice } = seedId
    ? await recordedNarration(seedId, storyboard, own, seedOptions)
    : { voiced: undefined }
  const settings = playingSettings(own, voiced)
  // Runs after the recording was matched against the untouched storyboard, and after
  // playingSettings, so that the caller's changes have the last word. Both objects are changed in
  // place and passed on below.
  await adjust(storyboard, settings)

  const sourceText = (ownText ? ownSourceText(ownText) : content.sourceText) || undefined
  const sourceOf = content.codeDir ? modulesIn(content.codeDir) : undefined
  const imported = { storyboard, sourceText, settings, narrationSeed, sourceOf, ...creation }
  const job = await createImportedStoryboardJob(imported)
  // The target folder is named by the job's id, so the scenes can only follow once the job exists.
  await copyScenes(content, job.id)
  const isOneOfSeveral = item.kind === "sample" && sampleLanguages(item.entry).length > 1
  const patch: JobPatch = { ...notice, ...(isOneOfSeveral && { sampleLanguage: content.language }) }
  return Object.keys(patch).length ? patchJob(job.id, patch) : job
}

/**
 * A limit of length was set for another voice, and the outro's style is the user's unless the sample has one. Without its
 * recording, who made that says nothing: narration that is switched on later is spoken by the user's own voice.
 */
export function playingSettings({ tts, ...own }: Settings, voiced?: VideoSettings): Settings {
  // With a recording, its settings replace the sample's own entirely. Without one, {narration:
  // true, tts, speechRate: 200, maxDurationSeconds: 60} becomes {speechRate: 200, narration:
  // false}.
  const played = voiced ? { ...voiced, ...seededVoice(voiced) } : { ...own, narration: false }
  const { maxDurationSeconds: _, outroStyle, ...settings } = played
  // The sample's own settings decide whether a style is kept, but its value comes from the
  // settings played, hence from the recording if there is one.
  return { ...settings, ...("outroStyle" in own && { outroStyle }) }
}

/**
 * Never fails the job: a seed that is absent, unreadable or not importable leads to the same
 * silent result. The notice is added only if the sample asks for narration with an explicit true.
 */
async function recordedNarration(seedId: string, board: Storyboard, own: Settings, options: SeedOptions) {
  try {
    const seed = await readNarrationSeed(seedId, board, own, options)
    if (seed) return { voiced: seed.settings, narrationSeed: await importNarrationSeed(seed) }
  } catch (error) {
    console.warn(`${seedId} 旁白种子未启用：${messageOf(error)}`)
  }
  return { voiced: undefined, ...(own.narration === true && { sampleNarrationNotice: NO_RECORDING }) }
}

async function copyScenes({ codeDir, modules }: SampleContent, id: string): Promise<void> {
  const folder = join(jobPath(id), "scenes")
  try {
    // Without a code folder the empty one must still be made, or the copies below would have
    // nowhere to go.
    await (codeDir ? copyTree(codeDir, folder) : mkdir(folder, { recursive: true }))
    for (const name of modules) {
      const file = join(folder, `${name}.tsx`)
      // A scene file that the sample brought along wins over the built-in module of the same name.
      if (!(await isFile(file))) await copyFile(builtinModule(name), file)
    }
  } catch (error) {
    // A job with half its scenes could not be told from a whole one, so its folder goes before the
    // error is passed on.
    await rm(jobPath(id), { recursive: true, force: true })
    throw error
  }
}

/** A work that reads "queued" and stands in no queue would be waited for until the next start. */
export async function queueCompile(enqueue: Enqueue, id: string, origin: "user" | "sample-prep"): Promise<void> {
  try {
    // The await is needed for the catch to see a promise that is rejected, not only an error
    // thrown at once.
    await enqueue(id, { fromStoryboard: true, compileOnly: true, versionSource: "system", origin })
  } catch (error) {
    await failJob(id, messageOf(error), error)
    throw error
  }
}
