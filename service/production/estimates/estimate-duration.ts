// How long a storyboard will play, before a word of it is spoken, and what to change when that is too long.

import { isPureVisualScene } from "../../../contracts/board/storyboard.ts"
import { refusal } from "../../../contracts/failure.ts"
import { resolveOutro } from "../../../contracts/film/outro-choice.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { migrateStoryboard } from "../../scenes/board/storyboard-migration.ts"
import { getSettings, validateSettings } from "../../workspace/settings/settings-store.ts"
import { resolveTemplateSettings } from "../../workspace/settings/topic-templates.ts"
import { BUDGET_MARGIN, getBrandOutro } from "../timing.ts"
import { type DurationSample, readDurationCalibration } from "./duration-calibration.ts"
import { estimateNarrationDuration } from "./duration-estimate.ts"

const MAX_SPEECH_RATE = 360

/**
 * Rounds to two decimals, for the figures that are shown and to remove floating point residue
 * before a comparison.
 */
const hundredths = (value: number) => Math.round(value * 100) / 100

/**
 * Brings the storyboard to its current form, settles the settings, estimates each scene, then adds
 * the outro and derives the suggestions. A storyboard without a list of scenes is refused, while
 * an empty list is valid and has no content seconds.
 */
export async function estimateDuration(storyboard: unknown, given: Fields = {}) {
  if (!isRecord(storyboard) || !Array.isArray(storyboard.scenes)) {
    const params = { field: "storyboard.scenes" }
    throw refusal("FIELD_NOT_LIST", { code: "INVALID_ARGUMENT", path: "storyboard", params })
  }
  const { board, settings: implied } = migrateStoryboard(storyboard, given)
  // What the storyboard implies is spread last and so wins over what the caller gave.
  const resolved = await resolveTemplateSettings(await getSettings(), { ...given, ...implied })
  const settings = validateSettings(resolved.settings)
  const { choice, applied, settings: exported } = resolveOutro(settings, { purpose: "export" })
  // The outro is counted in frames and turned into seconds. No outro counts as 0.
  const outroLength = (getBrandOutro({ ...exported, fps: settings.fps })?.durationInFrames ?? 0) / settings.fps

  // Read once and handed to the rows, so that the scenes share the same measurements and the file
  // is not read for each of them.
  const records = await readDurationCalibration()
  const scenes = await Promise.all((board.scenes as unknown[]).map((scene, i) => sceneRow(scene, i, settings, records)))
  // Adds up the rounded rows, so the total agrees with the scene lengths that are returned.
  const content = scenes.reduce((sum, { estimatedSeconds }) => sum + estimatedSeconds, 0)
  // A maximum of 0 counts as not set, and the target length takes its place.
  const lengths = {
    targetSeconds: settings.maxDurationSeconds || settings.targetSeconds,
    estimatedSeconds: hundredths(content + outroLength),
    contentSeconds: hundredths(content),
    outroSeconds: hundredths(outroLength),
  }
  // Without scenes calibrated is false and sampleCount is 0. The length checks prevent the true
  // and Infinity that an empty list would give.
  return {
    ...lengths,
    effectiveOutro: exported.brandOutro,
    outro: { choice, applied },
    calibrated: scenes.length > 0 && scenes.every(({ calibrated }) => calibrated),
    sampleCount: scenes.length && Math.min(...scenes.map(({ sampleCount }) => sampleCount)),
    speechRate: settings.speechRate,
    sceneHolds: settings.sceneHolds ?? {},
    scenes,
    suggestions: suggestionsFor(lengths, settings.speechRate),
  }
}

async function sceneRow(given: unknown, index: number, settings: VideoSettings, records: DurationSample[]) {
  // An entry that is no record is treated as an empty scene and keeps its place in the list.
  const scene = isRecord(given) ? given : {}
  // A missing or empty id is replaced by the position counted from 1, and this is also the key
  // looked up in sceneHolds.
  const id = String(scene.id || index + 1)
  const estimate = await estimateNarrationDuration(narrationOf(scene), settings, { records })
  const { characters, usedCalibration, calibrated, sampleCount, calibrationBuckets } = estimate
  const { sceneHolds = {}, fps } = settings
  // A hold in the settings replaces the scene's own instead of adding to it. The own-property
  // check keeps an id such as "constructor" from finding something inherited, and a value that is
  // no number becomes 0.
  const holdSeconds = Number(Object.hasOwn(sceneHolds, id) ? sceneHolds[id] : scene.hold) || 0
  // A scene without a word lasts as long as it says itself.
  const ownSeconds = isPureVisualScene(scene) ? (scene.duration as { seconds: number }).seconds : undefined
  const seconds = (ownSeconds ?? estimate.estimatedSeconds) + holdSeconds
  // With calibration the length is rounded up to whole frames: at 30 frames a second, 10.65
  // seconds become 320 frames, or 10.67. Padding is reported as 0 without calibration, since it
  // was not added then.
  return {
    id,
    characters,
    speechSeconds: hundredths(estimate.synthesisSeconds),
    holdSeconds,
    paddingSeconds: usedCalibration ? estimate.paddingSeconds : 0,
    estimatedSeconds: hundredths(usedCalibration ? Math.ceil(seconds * fps) / fps : seconds),
    calibrated,
    sampleCount,
    calibrationBuckets,
  }
}

function narrationOf({ narration, sentences }: Fields): string {
  if (typeof narration === "string") return narration
  return Array.isArray(sentences) ? sentences.map(sentence => sentence?.text ?? "").join("") : ""
}

type Lengths = { targetSeconds: number; estimatedSeconds: number; outroSeconds: number }

function suggestionsFor({ targetSeconds, estimatedSeconds, outroSeconds }: Lengths, speechRate: number) {
  // Rounding first keeps a plan that fits exactly from turning slightly negative through floating
  // point residue.
  const remaining = hundredths(targetSeconds - estimatedSeconds - BUDGET_MARGIN)
  if (remaining >= 0) {
    return { sceneHolds: "可用 sceneHolds 增加阅读停留；单幕允许 0～8 秒。", speechRate: "语速保持不变即可。" }
  }
  // The floor of one second keeps the divisor positive when outro and margin use up the target.
  const budget = Math.max(1, targetSeconds - outroSeconds - BUDGET_MARGIN)
  // Rounded up, because a lower rate would speak too slowly, and capped at the highest rate
  // allowed.
  const rate = Math.min(MAX_SPEECH_RATE, Math.ceil((speechRate * estimatedSeconds) / budget))
  return {
    reduceSeconds: -remaining,
    sceneHolds: "减少 sceneHolds；单幕允许 0～8 秒。",
    speechRate: `将 speechRate 提高到约 ${rate}（范围 120～360）。`,
  }
}
