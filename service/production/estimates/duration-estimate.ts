// Tells how long a narration will take before anybody has spoken it. Sentences and voices are those that will be used,
// so that every sentence is compared with measurements of its own kind.
import { durationBudget, MAX_SCENES } from "../../../contracts/board/duration-budget.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { listAssets } from "../../assets/scene-assets.ts"
import { readJson } from "../../base/common.ts"
import { configFile } from "../../base/disk/paths.ts"
import { clipWindow, sentenceGapSeconds } from "../../narration/scene-timing.ts"
import { detectSentenceLanguage, pickVoiceForSentence, selectedEngine } from "../../providers/speech/index.ts"
import type { VoiceCatalog } from "../../providers/speech/sentence-voice.ts"
import { splitNarration } from "../../scenes/board/split.ts"
import {
  checkedSpeechRate,
  type DurationBucket,
  type DurationCalibration,
  type DurationSample,
  durationCalibrationFor,
  durationCharacterCount,
  readDurationCalibration,
} from "./duration-calibration.ts"

export { durationBudget, MAX_SCENES }

type Settings = Pick<VideoSettings, "speechRate" | "tts"> & { voice?: string; sentenceGapSeconds?: number }
type Catalog = Pick<VoiceCatalog, "voices">

type EstimateOptions = {
  /** Calibration records to read in place of the usual ones. */
  file?: string
  /** Already read, as `voiceCatalog`: whoever estimates many scenes reads them once. */
  records?: readonly DurationSample[]
  /**
   * Null means that there is no catalog and is taken as it is. Leaving it undefined makes
   * bucketFinder read the installed voices.
   */
  voiceCatalog?: Catalog | null
}

type BucketCalibration = DurationBucket & DurationCalibration
/**
 * seconds is the time used for the sentence, and fallbackSeconds is what the plain rate gives. The
 * two are equal when the bucket is not calibrated.
 */
type Segment = BucketCalibration & { text: string; characters: number; seconds: number; fallbackSeconds: number }

/**
 * Without calibration estimatedSeconds equals synthesisSeconds, even though paddingSeconds is
 * still filled in. Adding the two up is therefore not a way to get the total.
 */
type NarrationEstimate = {
  characters: number
  synthesisSeconds: number
  paddingSeconds: number
  estimatedSeconds: number
  /** Every sentence is of a kind that was measured often enough. */
  calibrated: boolean
  /** At least one is. */
  usedCalibration: boolean
  /**
   * The smallest count among the kinds of sentences, or 0 for an empty text.
   */
  sampleCount: number
  calibrationBuckets: BucketCalibration[]
  segments: Segment[]
}

type Media = Parameters<typeof clipWindow>[1]
/**
 * A narration that is a string, even an empty one, is used in place of the sentences.
 */
type Scene = {
  narration?: unknown
  sentences?: readonly { text?: string }[]
  duration?: { mode?: string } | null
  durationMode?: string
  clip?: Parameters<typeof clipWindow>[0]
}

type SceneEstimateOptions = EstimateOptions & {
  media?: Media
  resolveAsset?: (assetId: string | undefined) => Media | Promise<Media>
}

type SceneEstimate = NarrationEstimate &
  ({ durationSource: "narration" } | { durationSource: "clip"; narrationEstimatedSeconds: number; clipSeconds: number })

/**
 * Holds at the neutral rate and grows in proportion to the speech rate: 220 gives 3 characters a
 * second, 440 gives 6.
 */
const CHARACTERS_PER_SECOND = 3
const NEUTRAL_RATE = 220
/** The silence before and after the speech of a scene. */
const SCENE_PADDING = 1.15

/** What an author is told about the length of the text. */
export function durationInstruction(targetSeconds: number): string {
  const { scenes, characters } = durationBudget(targetSeconds)
  return `正文预算约 ${targetSeconds.toFixed(1)} 秒；建议 ${scenes} 幕，总旁白约 ${characters} 个中文字符，每幕旁白建议不超过120字（上限450字），预算已给画面留白留出时间。
短片优先一个核心结论；长片按原文分主题，增加场景而不是堆长屏显文字。原文不足时宁可短于目标，不重复凑时长、不编造事实。实际时长按本地语音测量，本预算不保证精确秒数。`
}

export async function estimateNarrationDuration(
  narration: string | null | undefined,
  settings: Settings,
  options: EstimateOptions = {},
): Promise<NarrationEstimate> {
  // Checked first, because the rate is a divisor below and part of each bucket.
  const speechRate = checkedSpeechRate(settings.speechRate)
  const fallbackSeconds = (characters: number) => characters / ((CHARACTERS_PER_SECOND * speechRate) / NEUTRAL_RATE)
  const bucketOf = await bucketFinder(settings, speechRate, options)

  // Each sentence is matched with a bucket of its own, since language and voice can change within
  // one narration.
  const sentences = splitNarration(narration ?? "").map(text => ({ text, bucket: bucketOf(text) }))
  // The Set compares objects by identity. This removes duplicates only because bucketFinder hands
  // out the same object for the same kind.
  const calibrationBuckets = [...new Set(sentences.map(({ bucket }) => bucket))]
  const segments = sentences.map(({ text, bucket }): Segment => {
    const characters = durationCharacterCount(text)
    const fallback = fallbackSeconds(characters)
    const { secondsPerCharacter } = bucket
    // A sentence without a measured pace falls back to the plain rate on its own, so measured and
    // unmeasured sentences can stand in one sum.
    const seconds = secondsPerCharacter === undefined ? fallback : characters * secondsPerCharacter
    return { text, characters, ...bucket, seconds, fallbackSeconds: fallback }
  })

  const characters = durationCharacterCount(narration)
  const usedCalibration = calibrationBuckets.some(({ calibrated }) => calibrated)
  // As soon as one kind is calibrated the sentences are summed one by one. Otherwise the plain
  // rate is applied to the whole text.
  const synthesisSeconds = usedCalibration
    ? segments.reduce((total, { seconds }) => total + seconds, 0)
    : fallbackSeconds(characters)
  // With no segments the && yields 0. Otherwise there is one padding for the scene and a gap
  // between neighbours: two sentences with a gap of 0.5 give 1.15 + 0.5 = 1.65.
  const paddingSeconds = segments.length && SCENE_PADDING + (segments.length - 1) * sentenceGapSeconds(settings)
  // An empty list passes every() and has a minimum of Infinity. The checks on usedCalibration and
  // segments.length turn these into false and 0.
  return {
    characters,
    synthesisSeconds,
    paddingSeconds,
    // The plain rate already allows for the silence.
    estimatedSeconds: usedCalibration ? synthesisSeconds + paddingSeconds : synthesisSeconds,
    calibrated: usedCalibration && calibrationBuckets.every(({ calibrated }) => calibrated),
    usedCalibration,
    sampleCount: segments.length && Math.min(...calibrationBuckets.map(({ sampleCount }) => sampleCount)),
    calibrationBuckets,
    segments,
  }
}

/** Sentences of one kind get the very same record. */
async function bucketFinder(settings: Settings, speechRate: number, options: EstimateOptions) {
  // The defaults are read only when the option is undefined, and once per finder, not once per
  // sentence.
  const { voiceCatalog = await installedVoices(), records = await readDurationCalibration(options.file) } = options
  const selected = selectedEngine(settings, voiceCatalog)
  const buckets = new Map<string, BucketCalibration>()
  // The language found in the sentence leads to the voice, and both go into the bucket. This has
  // to follow the voice choice of the real synthesis, or the sentence is compared with the wrong
  // measurements.
  return (sentence: string): BucketCalibration => {
    const spoken = detectSentenceLanguage(sentence)
    const { engine, voice } = pickVoiceForSentence({
      ...spoken,
      engine: selected,
      settings: { ...settings, voice: settings.voice ?? "" },
      voices: voiceCatalog?.voices ?? [],
    })
    const bucket = { engine, voice, speechRate, language: spoken.language }
    const key = JSON.stringify(bucket)
    // The records are searched only for the first sentence of a kind. Later ones get the stored
    // object, which the Set in estimateNarrationDuration depends on.
    const found = buckets.get(key) ?? { ...bucket, ...durationCalibrationFor(records, bucket) }
    buckets.set(key, found)
    return found
  }
}

/**
 * A voice list that cannot be read gives null, and the estimate goes on with an empty list of
 * voices.
 */
const installedVoices = (): Promise<Catalog | null> => readJson(configFile("voices.json")).catch(() => null)

/** A clip lasts as long as the part of it that is shown, whatever is said over it. */
export async function estimateSceneDuration(
  scene: Scene,
  settings: Settings,
  options: SceneEstimateOptions = {},
): Promise<SceneEstimate> {
  const { narration, sentences = [], duration, durationMode, clip } = scene
  // Sentences are joined without a separator, and one without text adds nothing.
  const spoken = typeof narration === "string" ? narration : sentences.map(({ text }) => text ?? "").join("")
  const estimate = await estimateNarrationDuration(spoken, settings, options)
  // duration.mode wins over durationMode. A clip on the scene is not enough: without the mode
  // "clip" the words decide.
  if ((duration?.mode ?? durationMode) !== "clip") return { ...estimate, durationSource: "narration" }

  const { resolveAsset = storedAsset } = options
  // Media given directly saves the lookup. Otherwise the asset is resolved by its id, which may be
  // undefined.
  const media = options.media ?? (await resolveAsset(clip?.assetId))
  const { durationSeconds: clipSeconds } = clipWindow(clip, media)
  // The clip length must come after the spread to replace the narration's total, which stays
  // available as narrationEstimatedSeconds. The other figures still describe the speech.
  return {
    ...estimate,
    narrationEstimatedSeconds: estimate.estimatedSeconds,
    clipSeconds,
    estimatedSeconds: clipSeconds,
    durationSource: "clip",
  }
}

/**
 * Gives undefined when there is no id, no asset with that id or no known duration, and leaves the
 * reaction to clipWindow.
 */
async function storedAsset(assetId: string | undefined): Promise<Media> {
  if (!assetId) return undefined
  const { durationSeconds } = (await listAssets()).find(({ id }) => id === assetId) ?? {}
  return durationSeconds === undefined ? undefined : { durationSeconds }
}
