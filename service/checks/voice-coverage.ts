// How much of a film its narration fills. A voice that never pauses leaves the picture no time of its own.

import type { TimedScene } from "../../contracts/film/project.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import type { SpeechReport, VoiceCoverage } from "../../contracts/work/job-reports.ts"
import { captionTextLength } from "../narration/caption-phrases.ts"

/**
 * Divides the voiced seconds of each scene, and of the whole film, by their length and compares
 * the shares with a threshold. voiceCoverageReport adds a suggestion once either kind of share is
 * above it, and remedyFor works out for each such scene how much silence to add or how much
 * narration to cut.
 */
export const VOICE_COVERAGE_THRESHOLD = 0.8
const MAX_HOLD_SECONDS = 8
/** Keeps a quotient that is whole on paper from being rounded up to the next step. */
const EPSILON = 1e-9
const HINT =
  "在数字、结论或转折之后给该幕加 hold（分镜 hold 或 settings.sceneHolds），或删减旁白；也可调大 settings.sentenceGapSeconds。只是建议，不影响出片。"

type Film = { fps: number; scenes: Pick<TimedScene, "id" | "durationInFrames" | "narration">[] }
type SceneCoverage = VoiceCoverage["scenes"][number]

/** Null for a film without a voiced sentence. */
export function voiceCoverageReport(
  project: Film,
  tts: SpeechReport | null | undefined,
  { threshold = VOICE_COVERAGE_THRESHOLD } = {},
): VoiceCoverage | null {
  // Written as a negation so that NaN is refused too. At 0 or 1 remedyFor would divide by zero.
  if (!(threshold > 0 && threshold < 1)) throw new RangeError("threshold must lie between 0 and 1")
  if (!tts?.sentences?.length) return null
  const voiced = new Map<string, number>()
  for (const { sceneId, durationSeconds } of tts.sentences) {
    // Sentences of one scene add up; a duration that is no number counts as 0.
    voiced.set(sceneId, (voiced.get(sceneId) ?? 0) + (Number(durationSeconds) || 0))
  }
  const scenes = project.scenes.map(({ id, durationInFrames }): SceneCoverage => {
    const voice = voiced.get(id) ?? 0
    const seconds = durationInFrames / project.fps
    const coverage = shareOf(voice, seconds)
    return { sceneId: id, voiceSeconds: thousandths(voice), sceneSeconds: thousandths(seconds), coverage }
  })
  const sum = (field: "voiceSeconds" | "sceneSeconds") => scenes.reduce((total, scene) => total + scene[field], 0)
  // Taken from the summed seconds, not as a mean of the shares, so long scenes weigh more.
  const overall = shareOf(sum("voiceSeconds"), sum("sceneSeconds"))
  const high = scenes.flatMap((scene, index) =>
    scene.coverage > threshold ? remedyFor(scene, project.scenes[index].narration, threshold) : [],
  )
  if (overall <= threshold && !high.length) return { threshold, overall, scenes }

  const percent = (share: number) => Math.round(share * 100)
  const message = `全片语音占比 ${percent(overall)}%，${high.length} 幕超过 ${percent(threshold)}%：旁白几乎填满每一秒，画面没有自己说话的时间，容易显得像念稿配图。`
  const advice = { code: "VOICE_COVERAGE_HIGH", principle: "画面需要呼吸", blocking: false as const }
  return { threshold, overall, scenes, suggestion: { ...advice, message, hint: HINT, scenes: high } }
}

const shareOf = (voice: number, seconds: number) => (seconds > 0 ? thousandths(voice / seconds) : 0)

/** Either of the two brings the scene down to the threshold. */
function remedyFor(scene: SceneCoverage, narration: string | undefined, threshold: number) {
  const { sceneId, coverage, voiceSeconds: voice, sceneSeconds: seconds } = scene
  // Lengthens the scene around the same voice. With 9 voiced seconds of 10 and a threshold of 0.8,
  // it needs 11.25 seconds, so the hold is 1.25, rounded up to 1.3.
  const hold = Math.ceil((voice / threshold - seconds) * 10 - EPSILON) / 10
  // Cutting voice shortens the scene as well, hence the division by 1 - threshold: 1 / 0.2 = 5
  // seconds, and 4 of 5 is 0.8.
  const surplus = (voice - threshold * seconds) / (1 - threshold)
  const rate = voice ? captionTextLength(narration ?? "") / voice : 0
  // At 5 characters a second those 5 seconds are 25 characters; without EPSILON the floating-point
  // result would round up to 26.
  const trimCharacters = Math.max(0, Math.ceil(surplus * rate - EPSILON))
  return { sceneId, coverage, holdSeconds: Math.min(MAX_HOLD_SECONDS, hold), trimCharacters }
}
