// Whether every text stays long enough to be read to its end.
import { isFiniteNumber } from "../../contracts/values.ts"
import { perceptualConfig } from "../scenes/board/floors-table.ts"
import type { CheckDiagnostic } from "../scenes/board/style-floors.ts"
import { type CheckContext, type DomSample, isShown, type Skip, samplesOfScene } from "./check-context.ts"

type DwellFloor = Record<
  "textMinSeconds" | "textBaseSeconds" | "hanSeconds" | "latinSeconds" | "formMinSeconds",
  number
>
type Dwell = { sceneId: string; elementId: string; measuredSeconds: number; requiredSeconds: number }

/**
 * Added to the measured time, so that rounding in the division by fps does not fail a text that
 * stays exactly long enough.
 */
const TOLERANCE_SECONDS = 1e-9

/**
 * Digits, spaces and punctuation count in neither script: "你好 AI 3" has 2 Han and 2 Latin
 * characters. Null and undefined count as empty text.
 */
export function textCharacterCounts(value: unknown): { han: number; latin: number } {
  const count = (script: RegExp) => String(value ?? "").match(script)?.length ?? 0
  return { han: count(/\p{Script=Han}/gu), latin: count(/\p{Script=Latin}/gu) }
}

/** Whatever is not of the kind "text" is a form. */
export function minimumDwellSeconds(shown: { kind?: string; text?: unknown; minSeconds?: unknown } = {}): number {
  const floor = perceptualConfig.floors.dwell as unknown as DwellFloor
  // A wish of the caller can raise the minimum but not lower it, as the larger value wins in both
  // returns.
  const least = isFiniteNumber(shown.minSeconds) ? shown.minSeconds : 0
  if (shown.kind !== "text") return Math.max(floor.formMinSeconds, least)
  const { han, latin } = textCharacterCounts(shown.text)
  const reading = floor.textBaseSeconds + floor.hanSeconds * han + floor.latinSeconds * latin
  return Math.max(floor.textMinSeconds, reading, least)
}

export function dwellReport(project: CheckContext) {
  const measurements: Dwell[] = []
  const skips: Skip[] = []
  for (const { id: sceneId } of project.scenes) {
    const samples = samplesOfScene(project, sceneId)
    // A scene without samples is recorded as skipped; otherwise its lack of measurements would
    // look like a pass.
    if (!samples.length) skips.push({ sceneId, reason: "DWELL_DOM_UNMEASURED" })
    for (const [elementId, { text, first, last }] of textSpans(samples)) {
      const requiredSeconds = minimumDwellSeconds({ kind: "text", text })
      // Both the first and the last frame are on screen, hence the 1: frames 10 to 39 at 30 fps
      // make 30 frames, or 1 s.
      measurements.push({ sceneId, elementId, measuredSeconds: (last - first + 1) / project.fps, requiredSeconds })
    }
  }
  const diagnostics: CheckDiagnostic[] = measurements
    .filter(({ measuredSeconds, requiredSeconds }) => measuredSeconds + TOLERANCE_SECONDS < requiredSeconds)
    .map(dwell => ({ code: "TEXT_DWELL_TOO_SHORT", severity: "error", ...dwell }))
  return { measurements, diagnostics, skips }
}

/**
 * Gives one span to each element id, from the lowest to the highest sampled frame that shows it,
 * whatever the order of the samples. The text is the one met first, and elements without text are
 * passed over.
 */
function textSpans(samples: DomSample[]) {
  const spans = new Map<string, { text: string; first: number; last: number }>()
  for (const { frame, elements = [] } of samples) {
    for (const { id, text } of elements.filter(isShown)) {
      if (!text) continue
      const span = spans.get(id) ?? { text, first: frame, last: frame }
      spans.set(id, { text: span.text, first: Math.min(span.first, frame), last: Math.max(span.last, frame) })
    }
  }
  return spans
}
