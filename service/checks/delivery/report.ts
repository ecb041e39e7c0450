// What a delivery check finds, and what that means for the film.
import { type Classified, classifyDiagnostic } from "../../scenes/board/style-floors.ts"
import type { CaptionBeatReport } from "../caption-beats.ts"
import type { PerceptualReport } from "../perceptual.ts"
import type { SceneCodeSection } from "../scene-code-check.ts"
import type { SlideshowReport } from "../slideshow.ts"
import type { VisibleCaptions } from "../visible-captions.ts"

/** Of a file that cannot be probed there are only the status and the finding. */
export type VideoArtifact = {
  status: "pass" | "fail"
  file?: string
  bytes?: number
  actualSeconds?: number | null
  expectedSeconds?: number
  width?: number
  height?: number
  diagnostics: Classified[]
}

export type DeliveryCheckReport = {
  schemaVersion: 1
  /** Nothing blocks the delivery. */
  pass: boolean
  /** Every automatic measure had evidence. */
  complete: boolean
  artifact: VideoArtifact
  captionBeats: CaptionBeatReport
  perceptual: PerceptualReport
  cuts: { body: number; outro: number; inSegment: number; logicalApplicable: boolean }
  revealWarnings: Classified[]
  visibleCaptions: VisibleCaptions
  sceneCode?: SceneCodeSection
  duration: {
    estimatedSeconds: number | null
    contentSeconds: number
    targetSeconds: number | null
    deltaSeconds: number | null
  }
  /** Records of the work that could not be read. */
  warnings: Classified[]
  /** The check's folder, below the label of its root. */
  evidence: string
  qualityAndLimits: string
  /** Attached last: it has no part in `pass` and `complete`. */
  slideshow?: SlideshowReport
}

export function deliveryDiagnostics(report: Partial<DeliveryCheckReport>) {
  const { perceptual, artifact, visibleCaptions, sceneCode, revealWarnings = [], warnings = [] } = report
  const sections = [...(perceptual?.dimensions ?? []), artifact, visibleCaptions, sceneCode]
  const measured = sections.flatMap(section => section?.diagnostics ?? [])
  const findings = [...measured, ...revealWarnings, ...warnings].map(normalizeDiagnostic)
  return {
    hardFailures: findings.filter(({ tier }) => tier !== "style"),
    styleWarnings: findings.filter(({ tier }) => tier === "style"),
  }
}

/** The rules decide its tier, whatever a stored report says. Its floor was resolved for its work, and stays. */
function normalizeDiagnostic(finding: Classified): Classified {
  const classified = classifyDiagnostic(finding)
  if (classified.tier !== "style" || !finding.styleFloor) return classified
  const { defaultValue, genre, hint } = finding
  return { ...classified, defaultValue, genre, hint }
}

export const deliveryExitCode = (report: Partial<DeliveryCheckReport>): 0 | 1 =>
  deliveryDiagnostics(report).hardFailures.length ? 1 : 0

/** `inputDiagnostics`: what was wrong with the work's records and floors. */
export function deliveryComplete(report: DeliveryCheckReport, inputDiagnostics: readonly unknown[] = []): boolean {
  const { artifact, perceptual, visibleCaptions, duration, sceneCode } = report
  return (
    [artifact.actualSeconds, artifact.width, artifact.height, duration.estimatedSeconds].every(Number.isFinite) &&
    perceptual.complete &&
    visibleCaptions.status === "pass" &&
    !inputDiagnostics.length &&
    (!sceneCode || sceneCode.status === "pass")
  )
}
