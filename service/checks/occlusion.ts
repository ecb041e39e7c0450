// Whether what a scene draws keeps to the safe area and clear of the captions.
import { isFiniteNumber, isRecord } from "../../contracts/values.ts"
import type { Rect, SceneLayout } from "../../picture/components/layout.ts"
import { platformSceneLayout } from "../../picture/platform-layout.ts"
import { perceptualConfig } from "../scenes/board/floors-table.ts"
import type { CheckDiagnostic } from "../scenes/board/style-floors.ts"
import { type CheckContext, type DomSample, isShown, type Skip, samplesOfScene } from "./check-context.ts"

/**
 * A frozen copy, so nobody can change the limit through this export. The cast checks nothing: a
 * floor missing from the table would show up as undefined.
 */
export const occlusionFloor = Object.freeze({ ...perceptualConfig.floors.occlusion }) as Readonly<{
  tier: string
  captionGapPx: number
}>

type Occlusion = {
  sceneId: string
  frames: number
  boundsChecked: number
  /**
   * Null until an element that must stay clear of the captions was measured. It is negative when a
   * box reaches past the top of the band.
   */
  minCaptionGapPx: number | null
  requiredCaptionGapPx: number
}
type OcclusionReport = { measurements: Occlusion[]; diagnostics: CheckDiagnostic[]; skips: Skip[] }

const INVALID = { code: "OCCLUSION_DATA_INVALID", severity: "error" }
const UNMEASURED = "本幕没有渲染页实测的 DOM 包围盒；遮挡未覆盖。"

export function occlusionReport(context: unknown): OcclusionReport {
  const report: OcclusionReport = { measurements: [], diagnostics: [], skips: [] }
  // A malformed project gives a finding instead of an exception, so a direct caller gets a report
  // in either case.
  if (!isRecord(context) || !Array.isArray(context.scenes)) {
    return { ...report, diagnostics: [{ ...INVALID, message: "project.scenes must be an array" }] }
  }
  const project = context as CheckContext
  for (const scene of project.scenes) {
    const sceneId = String(scene?.id)
    const samples = samplesOfScene(project, sceneId)
    // A scene without samples must leave a skip, or a film measured only in part would pass this
    // dimension.
    if (!samples.length) {
      report.skips.push({ code: "OCCLUSION_DOM_UNMEASURED", sceneId, reason: UNMEASURED })
      continue
    }
    // The layout is worked out for each scene because it depends on that scene's captions. Only a
    // literal true counts as a presenter.
    const layout = platformSceneLayout(project, scene.captions, project.presenter === true)
    const { measurement, diagnostics } = measureScene(sceneId, samples, layout)
    report.measurements.push(measurement)
    report.diagnostics.push(...diagnostics)
  }
  return report
}

function measureScene(sceneId: string, samples: DomSample[], layout: SceneLayout) {
  const diagnostics: CheckDiagnostic[] = []
  let boundsChecked = 0
  let minCaptionGapPx: number | null = null
  for (const { frame, elements = [] } of samples) {
    for (const { id, role, rect } of elements.filter(element => isRecord(element) && isShown(element))) {
      // Backgrounds are left out before their box is looked at, so even an invalid box of theirs
      // is not reported.
      if (role === "background") continue
      // An unusable box is an error of its own and is not counted in boundsChecked. Comparing NaN
      // would be false throughout and let it through.
      if (!isBox(rect)) {
        diagnostics.push({ ...INVALID, sceneId, frame, id, message: "DOM 包围盒无效" })
        continue
      }
      boundsChecked++
      // Any other role is dropped here, so such an element is held to the ordinary rules.
      const issues = checkLayoutBounds(rect, layout, String(id), role === "belowCaption" ? role : undefined)
      diagnostics.push(...issues.map(issue => ({ ...issue, severity: "error", sceneId, frame, source: "dom" })))
      const gap = layout.captionBand.top - rect.bottom
      // The first gap seeds the minimum. What belongs below the captions is left out, since its
      // gap is negative by design and would hide the real minimum.
      if (role !== "belowCaption") minCaptionGapPx = Math.min(minCaptionGapPx ?? gap, gap)
    }
  }
  const requiredCaptionGapPx = occlusionFloor.captionGapPx
  const measurement = { sceneId, frames: samples.length, boundsChecked, minCaptionGapPx, requiredCaptionGapPx }
  return { measurement, diagnostics }
}

function isBox(rect: Rect | undefined): rect is Rect {
  if (!rect) return false
  const { left, top, right, bottom } = rect
  // A box without width or height is valid, one with swapped edges is not.
  return [left, top, right, bottom].every(isFiniteNumber) && right >= left && bottom >= top
}

/** What is meant to sit under the captions may leave the safe area downwards, and must not reach up into their band. */
export function checkLayoutBounds(
  rect: Rect,
  { safeArea: safe, captionBand: band }: SceneLayout,
  id: string,
  role?: "belowCaption",
): CheckDiagnostic[] {
  const isBelow = role === "belowCaption"
  // Touching an edge of the safe area is still inside.
  const leaves =
    rect.left < safe.left || rect.right > safe.right || rect.top < safe.top || (!isBelow && rect.bottom > safe.bottom)
  // A gap equal to the floor passes. With a band from 900 and a floor of 20, a bottom of 880 is
  // clear and 881 is not.
  const enters = isBelow ? rect.top < band.bottom : band.top - rect.bottom < occlusionFloor.captionGapPx
  // One box can break both rules and then gives two findings.
  return [
    ...(leaves ? [{ code: "LAYOUT_OUTSIDE_SAFE_AREA", id, rect, safeArea: safe }] : []),
    ...(enters ? [{ code: "LAYOUT_IN_CAPTION_BAND", id, rect, captionBand: band }] : []),
  ]
}
