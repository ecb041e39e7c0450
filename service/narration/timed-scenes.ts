// Gives every scene of a board its voice, its length and its captions.

import { codeOf } from "../../contracts/failure.ts"
import type { Caption, ClipMediaAsset, TimedScene } from "../../contracts/film/project.ts"
import type { NarrationReport } from "../../contracts/work/job-reports.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { requestedEngine } from "../../contracts/workbench/speech-engines.ts"
import { assertTtsAvailable, type inspectTtsProviders } from "../providers/speech/index.ts"
import { voiceCatalog } from "../providers/speech/sentence-voice.ts"
import type { SpeechSettings } from "../providers/speech/types.ts"
import type { RenderBoard } from "../scenes/board/registry.ts"
import { readStoredJob } from "../workspace/jobs/job-store.ts"
import { type Alignment, alignSentences, captionMarks } from "./alignment.ts"
import { SAMPLE_RATE } from "./audio.ts"
import { beatCaptions, joinCaptionText } from "./caption-beats.ts"
import { narrationReport } from "./narration-report.ts"
import { layNarration, type NarrationLayout, writeSceneNarrations } from "./scene-narration.ts"
import { clipWindow, holdOf, sentenceGapSeconds, silentSceneFrames } from "./scene-timing.ts"
import { createSentenceRouter, type ProviderFactory, seedEngineRunnable } from "./sentence-router.ts"
import { type Speech, type VoicingOptions, voiceSentences } from "./voice-sentences.ts"

export type { NarrationReport }

type Scene = RenderBoard["scenes"][number]
type Settings = SpeechSettings & { fps: number } & Partial<
    Pick<VideoSettings, "narration" | "sceneHolds" | "sentencePauses" | "sentenceGapSeconds">
  >

/**
 * Parts that a caller may replace, for instance to time a board without real engines. What is left
 * out falls back to the usual implementation.
 */
export type SpeechCollaborators = {
  ttsProvider?: ProviderFactory
  inspectTtsProviders?: typeof inspectTtsProviders
  alignSentences?: typeof alignSentences
  writeSceneNarrations?: typeof writeSceneNarrations
}

/**
 * `beforeVoicing` is not offered here, because `voiceBoard` supplies its own.
 */
export type TimingOptions = SpeechCollaborators &
  Pick<VoicingOptions, "onProgress" | "signal"> & {
    /** The clips by scene id. */
    clipMedia?: Record<string, ClipMediaAsset>
    /**
     * Called once voices and alignment are there but before the scene files are written, and not
     * at all with narration turned off.
     */
    onReport?(report: NarrationReport): void
  }

/** With narration turned off, scenes last as long as what stands on screen takes to read. */
export async function makeTimedScenes(
  { scenes }: Pick<RenderBoard, "scenes">,
  settings: Settings,
  jobId: string,
  options: TimingOptions = {},
): Promise<TimedScene[]> {
  const { fps, narration, sentencePauses = {} } = settings
  // Before anything is voiced: a length that is refused should not cost a minute of speech.
  const ownFrames = scenes.map(scene => ownFramesOf(scene, settings, options))
  const silent = (scene: Scene, durationInFrames: number) => ({
    ...scene,
    durationInFrames,
    audioSrc: "",
    captions: [],
  })
  // With narration off `ownFramesOf` gives every scene a number, so the assertion holds.
  if (!narration) return scenes.map((scene, i) => silent(scene, ownFrames[i]!))

  const { speechOf, alignment } = await voiceBoard(scenes, settings, jobId, options)
  const layouts = new Map<string, NarrationLayout>()
  const timed = scenes.map((scene, i): TimedScene => {
    // Speech is found by text, so equal sentences share one file; the pause is found by the id of
    // the sentence and is 0 if none is set.
    const spoken = scene.sentences.map(({ id, text }) => ({ ...speechOf(text), pause: sentencePauses[id] ?? 0 }))
    const layout = layNarration(spoken, sentenceGapSeconds(settings))
    // The hold is added to the length only. It stays out of the layout, so changing it leaves the
    // sound of the scene as it is.
    const seconds = layout.samples / SAMPLE_RATE + holdOf(settings, scene.id)
    // Rounded up so that the last part of a frame is not lost: 3.15 s at 30 frames a second are
    // 94.5 frames and become 95.
    const durationInFrames = ownFrames[i] ?? Math.ceil(seconds * fps)
    // A scene without sentences still gets its length from the empty layout, but no sound file.
    if (!spoken.length) return silent(scene, durationInFrames)

    // Named by position, counted from 1, not by scene id: moving a scene changes which file it
    // refers to.
    const name = `scene-${i + 1}.wav`
    layouts.set(name, layout)
    const timings = sentenceTimings(spoken, layout, alignment, fps)
    return {
      ...scene,
      durationInFrames,
      audioSrc: `jobs/${jobId}/${name}`,
      captions: beatCaptions({ fps, durationInFrames, narration: scene.narration }, timings),
      sentenceCaptions: insideScene(timings, durationInFrames),
    }
  })
  // The last chance to stop before the sound files of the job are touched.
  options.signal?.throwIfAborted()
  await (options.writeSceneNarrations ?? writeSceneNarrations)(jobId, layouts)
  return timed
}

/** None for a scene that its voice times. */
function ownFramesOf(scene: Scene, settings: Settings, { clipMedia = {} }: TimingOptions): number | undefined {
  const { id, durationMode = "narration", clip, sentences } = scene
  if (settings.narration && durationMode === "narration") return undefined
  // Looks at own properties only, so that a scene id such as "constructor" does not find something
  // inherited.
  const media = Object.hasOwn(clipMedia, id) ? clipMedia[id] : undefined
  const clipSeconds = durationMode === "clip" ? clipWindow(clip, media).durationSeconds : undefined
  const isSpoken = settings.narration && sentences.length > 0
  // A spoken scene of fixed or clip length passes on nothing but the frame rate, so its hold does
  // not count: 3 s with a hold of 2 s stay 90 frames.
  return silentSceneFrames(scene, isSpoken ? { fps: settings.fps } : settings, clipSeconds)
}

async function voiceBoard(scenes: Scene[], settings: Settings, jobId: string, options: TimingOptions) {
  const { ttsProvider, inspectTtsProviders: inspect, alignSentences: align = alignSentences } = options
  const seed = await seedOf(jobId)
  // A recorded work is only looked up when its engine cannot run here. That is so for every custom
  // command; "mlx-qwen" may speak new sentences once its voice is ready.
  const seedIdentity = Boolean(seed) && !seedEngineRunnable(requestedEngine(settings))
  const route = createSentenceRouter(settings, voiceCatalog, ttsProvider, { seedIdentity })
  // Keeps repeated sentences, each with its scene, because the report needs them all; voicing and
  // alignment reduce them to distinct texts.
  const said = scenes.flatMap(({ id, sentences }) => sentences.map(({ text }) => ({ sceneId: id, text })))
  const texts = said.map(({ text }) => text)

  const speeches = await voiceSentences(texts, route, settings, {
    ...options,
    // Stands after the spread options so that nothing in them replaces it. Recordings skip the
    // check, as their engine will not be run.
    async beforeVoicing() {
      if (!route.isDataOnly) await assertTtsAvailable(settings, voiceCatalog, { inspect })
    },
  })
  // Every text of the board was handed to `voiceSentences`, so each lookup finds its speech.
  const speechOf = (text: string) => speeches.get(text)!
  const items = [...new Set(texts)].map(speechOf).map(({ file, text, language }) => ({ wav: file, text, language }))
  const alignment = await align(items, {
    cacheOnly: route.isDataOnly,
    onProgress: text => options.onProgress?.(text, 1),
  })
  const sentences = said.map(({ sceneId, text }) => ({ sceneId, ...speechOf(text) }))
  // The warning concerns the resolved selection, which recordings do not use.
  const warning = route.isDataOnly ? undefined : route.selection.warning
  options.onReport?.(narrationReport({ sentences, voice: settings.voice, alignment, seed, warning }))
  return { speechOf, alignment }
}

/** A makers' tool may time a board that is no work. */
async function seedOf(jobId: string) {
  try {
    return (await readStoredJob(jobId)).narrationSeed
  } catch (error) {
    // Only a job that does not exist counts as having no recordings; a job that cannot be read
    // still fails the timing.
    if (codeOf(error) !== "JOB_NOT_FOUND") throw error
  }
}

/** However short a sentence is, it has a frame of its own. */
function sentenceTimings(spoken: Speech[], { starts }: NarrationLayout, { units }: Alignment, fps: number): Caption[] {
  const frameOf = (sample: number) => Math.round((sample / SAMPLE_RATE) * fps)
  // Carried from sentence to sentence, so that rounding and the minimum of one frame never make
  // two captions overlap.
  let endFrame = 0
  return spoken.map(({ text, file, samples }, i) => {
    const startFrame = Math.max(endFrame, frameOf(starts[i]))
    // A sentence of 480 samples that starts at sample 19200 would round to frame 12 at both ends,
    // with 48000 samples and 30 frames a second; it gets 12 to 13.
    endFrame = Math.max(startFrame + 1, frameOf(starts[i] + samples))
    // The units of a file count from its own beginning, so the start within the scene is passed
    // along. Without marks the caption has no such field.
    const marks = captionMarks(text, units.get(file), starts[i] / SAMPLE_RATE, fps)
    return { text, startFrame, endFrame, ...(marks && { marks }) }
  })
}

/** Scene code must find every sentence: those that a fixed length cuts off join the last one that begins in time. */
function insideScene(timings: Caption[], durationInFrames: number): Caption[] {
  // A sentence that starts exactly at the end of the scene no longer counts as begun.
  const count = timings.filter(({ startFrame }) => startFrame < durationInFrames).length
  if (count === timings.length) return timings
  // With starts at 12, 80 and 147 in 90 frames, two begin in time: the first stays alone and the
  // second takes in the text of the third. If none begins in time, a single caption over the whole
  // scene holds them all.
  const kept = Math.max(0, count - 1)
  const { startFrame, endFrame } = count ? timings[kept] : { startFrame: 0, endFrame: durationInFrames }
  // Reducing without a first value needs at least one caption; there is one, since boards with
  // nothing cut off have returned above.
  const text = timings
    .slice(kept)
    .map(({ text }) => text)
    .reduce(joinCaptionText)
  return [...timings.slice(0, kept), { text, startFrame, endFrame }]
}
