// How long every caption stands and how much it asks to be read, against the work's floors.
import { isFiniteNumber, isRecord } from "../../contracts/values.ts"
import { median } from "../base/median.ts"
import { captionTextLength } from "../narration/caption-phrases.ts"
import { type FloorDiagnostic, resolveStyleFloors } from "../scenes/board/style-floors.ts"
import { loadCheckContext, printReport } from "./command.ts"

/**
 * One caption of one scene. `sceneId` and `beatIndex` together lead back to it, also in the lists
 * that cover the whole film.
 */
export type CaptionBeat = {
  sceneId: string
  /** Within its scene. */
  beatIndex: number
  durationSeconds: number
  weightedChars: number
  text: string
}

/**
 * The numbers describe all beats given, while the two lists hold only those over a threshold. One
 * beat can stand in both lists.
 */
export type CaptionBeatSummary = {
  beatCount: number
  medianSeconds: number | null
  maxSeconds: number | null
  medianWeightedChars: number | null
  longDurationBeats: CaptionBeat[]
  denseTextBeats: CaptionBeat[]
}

type Thresholds = {
  tier: string
  enabled: boolean
  maxSeconds: number
  maxWeightedChars: number
  medianMaxSeconds: number
}

export type CaptionBeatReport = {
  scenes: ({ sceneId: string } & CaptionBeatSummary)[]
  overall: CaptionBeatSummary
  diagnostics: FloorDiagnostic[]
  thresholds: Thresholds
}

/**
 * Faults in the project's shape throw, while findings about the floors come back in `diagnostics`.
 * The rate must be above zero because every duration is divided by it.
 */
export function captionBeatReport(project: unknown, settings: unknown = {}): CaptionBeatReport {
  const { floors, diagnostics } = resolveStyleFloors(project, settings)
  const thresholds = floors.captionBeats as Thresholds
  if (!isRecord(project) || !Array.isArray(project.scenes)) throw new TypeError("project scenes must be an array")
  const { fps } = project
  if (!isFiniteNumber(fps) || fps <= 0) throw new TypeError("project fps must be a positive number")

  const scenes = project.scenes.map((scene, index) => beatsOf(scene, index, fps))
  // The overall figures need the beats themselves, not the scenes' medians. Scenes with beats of
  // [1, 1, 1], [5] and [5] seconds have medians 1, 5 and 5, whose median is 5, but the median of
  // all five beats is 1.
  const all = scenes.flatMap(({ beats }) => beats)
  return {
    scenes: scenes.map(({ sceneId, beats }) => ({ sceneId, ...summarize(beats, thresholds) })),
    overall: summarize(all, thresholds),
    diagnostics,
    thresholds,
  }
}

function beatsOf(scene: unknown, index: number, fps: number): { sceneId: string; beats: CaptionBeat[] } {
  if (!isRecord(scene)) throw new TypeError(`scene ${index} must be an object`)
  const sceneId = typeof scene.id === "string" && scene.id ? scene.id : String(index)
  const captions = scene.captions ?? []
  if (!Array.isArray(captions)) throw new TypeError(`scene ${index} captions must be an array`)
  const beats = captions.map((caption, beatIndex) => {
    // A caption that is no object becomes an empty one, so it fails below with its scene and
    // position in the message.
    const { text, startFrame, endFrame } = isRecord(caption) ? caption : ({} as Record<string, unknown>)
    const place = `scene ${index} caption ${beatIndex}`
    if (typeof text !== "string") throw new TypeError(`${place} must contain text`)
    if (!isFiniteNumber(startFrame) || !isFiniteNumber(endFrame) || startFrame < 0 || endFrame <= startFrame) {
      throw new TypeError(`${place} has invalid frame bounds`)
    }
    // Frames 30 to 75 at 30 fps give 45 / 30 = 1.5 seconds.
    const durationSeconds = (endFrame - startFrame) / fps
    return { sceneId, beatIndex, durationSeconds, weightedChars: captionTextLength(text), text }
  })
  return { sceneId, beats }
}

/**
 * Both limits are strict: a beat of exactly `maxSeconds` is not listed. With `enabled` false the
 * lists are empty but the figures remain. The longest beat of none is null, because `Math.max()`
 * without arguments is -Infinity.
 */
function summarize(beats: CaptionBeat[], { enabled, maxSeconds, maxWeightedChars }: Thresholds): CaptionBeatSummary {
  const seconds = beats.map(({ durationSeconds }) => durationSeconds)
  return {
    beatCount: beats.length,
    medianSeconds: median(seconds),
    maxSeconds: beats.length ? Math.max(...seconds) : null,
    medianWeightedChars: median(beats.map(({ weightedChars }) => weightedChars)),
    longDurationBeats: beats.filter(({ durationSeconds }) => enabled && durationSeconds > maxSeconds),
    denseTextBeats: beats.filter(({ weightedChars }) => enabled && weightedChars > maxWeightedChars),
  }
}

/**
 * Exits with 1 for a missing argument, a failed report or a diagnostic of severity error. Long or
 * dense beats are printed but do not change the exit code.
 */
export async function main([file]: string[]): Promise<number> {
  if (!file) {
    console.error(JSON.stringify({ error: "USAGE", usage: "npm run check:caption-beats -- <project.json>" }))
    return 1
  }
  try {
    const report = captionBeatReport(await loadCheckContext(file))
    printReport(report)
    return report.diagnostics.some(({ severity }) => severity === "error") ? 1 : 0
  } catch {
    console.error(JSON.stringify({ error: "CAPTION_BEAT_REPORT_FAILED" }))
    return 1
  }
}
