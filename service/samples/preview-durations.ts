// How long each language of a sample plays on this machine, worked out without speaking, compiling or writing anything.
import { filmLength } from "../../contracts/film/film-length.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { contentFingerprint } from "../base/common.ts"
import { SAMPLE_RATE } from "../narration/audio.ts"
import { layNarration } from "../narration/scene-narration.ts"
import { holdOf, sentenceGapSeconds, silentSceneFrames } from "../narration/scene-timing.ts"
import {
  narrationSeedDigest,
  readNarrationSeed,
  type SeedOptions,
  type SeedSentence,
} from "../narration/seeds/narration-seed.ts"
import { runSettings } from "../production/run-settings.ts"
import { getTimelinePlan } from "../production/timing.ts"
import { compileRegisteredTransitions, type RenderBoard, renderBoard } from "../scenes/board/registry.ts"
import { splitNarration } from "../scenes/board/split.ts"
import { prepareStoryboard } from "../scenes/board/storyboard-check.ts"
import type { SampleEntry } from "../scenes/catalog/catalog.ts"
import { readSampleTexts, type SampleTexts, sampleLanguages, seedIdFor } from "../scenes/catalog/sample-locale.ts"
import { getSettings, validateSettings } from "../workspace/settings/settings-store.ts"
import { resolveTemplateSettings } from "../workspace/settings/topic-templates.ts"
import { playingSettings } from "./sample-job.ts"

/**
 * The part of the settings that decides a scene's length. Only `fps` is required; without
 * `narration` a scene counts as silent.
 */
type Timing = { fps: number } & Partial<
  Pick<VideoSettings, "narration" | "sceneHolds" | "sentencePauses" | "sentenceGapSeconds">
>
type Recorded = Pick<SeedSentence, "sceneId" | "sentenceIndex" | "text" | "pcmDurationSeconds">

/** Every listing asks for every sample, and an answer reads a whole recording. By seed id, with what it was made from. */
const known = new Map<string, { basis: string; seconds: number }>()

/** Null for a language whose length cannot be worked out: that keeps no sample from opening. */
export async function samplePreviewDurations(entry: SampleEntry, seedOptions: SeedOptions = {}) {
  // Read once, so that all languages of one answer rest on the same settings.
  const saved = await getSettings()
  const secondsIn = async (language: string) => {
    const id = seedIdFor(entry, language)
    const texts = await readSampleTexts(entry, language)
    // A change to the texts, the saved settings or the recording gives another basis, and the
    // length is worked out anew. A failure throws before it is stored, so the next listing tries
    // again.
    const basis = contentFingerprint([texts, saved, await narrationSeedDigest(id, seedOptions.root)])
    if (known.get(id)?.basis !== basis)
      known.set(id, { basis, seconds: await secondsOf(id, texts, saved, seedOptions) })
    return known.get(id)!.seconds
  }
  // Each language catches its own failure, so one that can't be worked out gives null and the
  // others keep their lengths.
  const lengths = sampleLanguages(entry).map(async language => [language, await secondsIn(language).catch(() => null)])
  return Object.fromEntries(await Promise.all(lengths)) as Record<string, number | null>
}

/**
 * Takes the storyboard through settings, checks and drawing, gives each scene its frames, then
 * measures the whole film with its outro and transitions.
 */
async function secondsOf(
  id: string,
  texts: SampleTexts,
  saved: VideoSettings,
  seedOptions: SeedOptions,
): Promise<number> {
  const [stored, own] = [JSON.parse(texts.storyboardText), JSON.parse(texts.settingsText || "{}")]
  // Without a recording that fits it plays silently, and is as long as that.
  const seed = await readNarrationSeed(id, stored, own, seedOptions).catch(() => null)
  // Settings are laid in layers, and the later one wins: this base, then what the storyboard sets,
  // then what drawing the board settles.
  const base = validateSettings((await resolveTemplateSettings(saved, playingSettings(own, seed?.settings))).settings)
  const prepared = prepareStoryboard(stored, texts.sourceText, base)
  const played = runSettings(validateSettings({ ...base, ...prepared.settings }), { compileOnly: true })
  const { board, settings: drawn } = renderBoard(prepared.board, played)
  const settings = { ...played, ...drawn }
  const scenes = board.scenes.map(scene => {
    const durationInFrames = previewSceneFrames(scene, settings, seed?.manifest.sentences)
    // Only lengths matter here, so sound and captions stay empty.
    return { ...scene, durationInFrames, audioSrc: "", captions: [] }
  })
  const { brandOutro } = getTimelinePlan(scenes, settings)
  const film = { ...board, scenes, fps: settings.fps, ...(brandOutro && { brandOutro }) } as object as VideoProject
  // The length comes in frames; divided by the frames per second it gives seconds.
  return filmLength(compileRegisteredTransitions(film)) / settings.fps
}

/**
 * The order of the cases matters: with narration off even a clip scene gets a silent length, while
 * with it on a clip throws. That error, like one for a missing recording, ends as null for the
 * language in `samplePreviewDurations`.
 */
export function previewSceneFrames(
  scene: RenderBoard["scenes"][number],
  settings: Timing,
  recorded: readonly Recorded[] = [],
): number {
  const { id, durationMode, fixedSeconds, narration = "" } = scene
  const { fps, sentencePauses = {} } = settings
  if (!settings.narration) return silentSceneFrames(scene, settings)
  // The hold is added only if nothing is said. Two fixed seconds at 30 fps with a hold of 0.5 give
  // 75 frames without words, and 60 with them.
  if (durationMode === "fixed") return Math.ceil((fixedSeconds! + (narration.trim() ? 0 : holdOf(settings, id))) * fps)
  if (durationMode === "clip") throw new Error("Clip duration requires prepared media")
  const spoken = splitNarration(narration).map((text, i) => {
    // Scene, position and text must all agree. A sentence changed since the recording finds
    // nothing, rather than the length of its old wording.
    const found = recorded.find(one => one.sceneId === id && one.sentenceIndex === i && one.text === text)
    // This catches both a sentence without a recording and a recording without a usable duration.
    if (!Number.isFinite(found?.pcmDurationSeconds)) throw new Error("Missing decoded PCM duration")
    const samples = Math.round(found!.pcmDurationSeconds! * SAMPLE_RATE)
    // `sentencePauses` goes by the sentence's id, not its position; a sentence without an entry
    // adds no pause of its own.
    return { file: "", samples, pause: sentencePauses[scene.sentences?.[i]?.id] ?? 0 }
  })
  const { samples } = layNarration(spoken, sentenceGapSeconds(settings))
  // Rounded up, so that the last part of a frame is not cut off: 3.01 seconds of speech and a hold
  // of 0.5 at 30 fps make 105.3, so 106 frames.
  return Math.ceil((samples / SAMPLE_RATE + holdOf(settings, id)) * fps)
}
