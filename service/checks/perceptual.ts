// A film as a viewer perceives it, in the dimensions of the floors table. What has no evidence is a skip, never a pass.
import { codeOf, errorSaying } from "../../contracts/failure.ts"
import { type Fields, isFiniteNumber, isRecord } from "../../contracts/values.ts"
import { type DimensionRow, perceptualConfig } from "../scenes/board/floors-table.ts"
import {
  type CheckDiagnostic,
  type Classified,
  classifyDiagnostic,
  resolveStyleFloors,
} from "../scenes/board/style-floors.ts"
import { captionBeatReport } from "./caption-beats.ts"
import type { CheckContext, Skip } from "./check-context.ts"
import { loadCheckContext, printReport } from "./command.ts"
import { cutsReport } from "./cuts.ts"
import { dwellReport } from "./dwell.ts"
import { occlusionReport } from "./occlusion.ts"

export { loadProject as loadPerceptualProject } from "./command.ts"

export type DimensionResult = Pick<DimensionRow, "id" | "dimension" | "coverage"> & {
  status: "pass" | "fail" | "skip"
  measurements: Fields[]
  diagnostics: Classified[]
  skips: Skip[]
  codes: string[]
}

/**
 * Read pass and complete together: pass means that nothing failed and holds even when each
 * dimension was skipped, while complete means that nothing was skipped.
 */
export type PerceptualReport = {
  schemaVersion: number
  pass: boolean
  complete: boolean
  summary: Record<DimensionResult["status"], number>
  dimensions: DimensionResult[]
}

/**
 * What a measure leaves out is read as empty. Without measurements the dimension cannot pass.
 */
type Measured = { measurements?: Fields | Fields[]; diagnostics?: CheckDiagnostic[]; skips?: Skip[] }
type Measure = (project: CheckContext, settings: unknown) => Measured

/**
 * The keys must match the dimension ids in the floors table. A dimension without an entry here
 * fails with PERCEPTUAL_DATA_INVALID.
 */
const MEASURES = new Map<string, Measure>([
  ["dwell", dwellReport],
  ["captionBeats", measureCaptionBeats],
  ["occlusion", occlusionReport],
  ["reveal", measureReveal],
  ["cuts", cutsReport],
])

/**
 * Resolves the style floors once, then takes each dimension of the table through measuring,
 * classifying and a status. Only a project that cannot be timed at all makes it throw; trouble
 * inside one measure stays in that dimension.
 */
export function runPerceptualChecks(project: unknown, settings: unknown = {}): PerceptualReport {
  if (!isMeasurable(project)) {
    throw errorSaying("Invalid project dimensions or timed scenes", { code: "PERCEPTUAL_PROJECT_INVALID" })
  }
  const resolution = resolveStyleFloors(project, settings)
  const dimensions = perceptualConfig.dimensions.map(({ id, dimension, coverage }): DimensionResult => {
    const { measurements: taken = [], diagnostics: own = [], skips = [] } = measure(id, project, settings)
    // A measure may return one record or a list, and the report holds a list in both cases.
    const measurements = [taken].flat()
    // Findings about the settings themselves are attached to this one dimension, so they are
    // reported once and not under each.
    const found = id === "captionBeats" ? [...own, ...resolution.diagnostics] : own
    // Classification has to come before the status, because it can settle the severity: the
    // measures below push findings that carry none.
    const diagnostics = found.map(finding => classifyDiagnostic(finding, resolution))
    // Anything but a warning fails, including a finding that still has no severity.
    const isFailed = diagnostics.some(({ severity }) => severity !== "warning")
    // A failure outweighs a skip, and a single skip outweighs any number of good measurements.
    const status = isFailed ? "fail" : skips.length || !measurements.length ? "skip" : "pass"
    const codes = [...new Set(diagnostics.map(({ code }) => code))]
    return { id, dimension, status, coverage, measurements, diagnostics, skips, codes }
  })
  return { schemaVersion: perceptualConfig.schemaVersion, ...tally(dimensions) }
}

export function tally(dimensions: DimensionResult[]): Omit<PerceptualReport, "schemaVersion"> {
  const summary = { pass: 0, fail: 0, skip: 0 }
  for (const { status } of dimensions) summary[status]++
  return { pass: !summary.fail, complete: !summary.skip, summary, dimensions }
}

function isMeasurable(project: unknown): project is CheckContext {
  if (!isRecord(project) || !Array.isArray(project.scenes) || !project.scenes.length) return false
  const isPositive = (value: unknown) => isFiniteNumber(value) && value > 0
  // A length of 1.5 frames is refused, as the measures count in whole frames. The optional access
  // turns a null scene into a refusal instead of a crash.
  const isTimed = (scene: Fields) => Number.isInteger(scene?.durationInFrames) && isPositive(scene.durationInFrames)
  return [project.fps, project.width, project.height].every(isPositive) && project.scenes.every(isTimed)
}

/** A measure that throws fails its own dimension only. */
function measure(id: string, project: CheckContext, settings: unknown): Measured {
  const failed = (code = "PERCEPTUAL_DATA_INVALID") => ({ diagnostics: [{ code, severity: "error" }] })
  try {
    // The fallback serves an id that has no measure. An error without a code ends in the same
    // default code through the parameter.
    return MEASURES.get(id)?.(project, settings) ?? failed()
  } catch (error) {
    return failed(codeOf(error))
  }
}

function measureCaptionBeats(project: CheckContext, settings: unknown): Measured {
  const { overall, thresholds } = captionBeatReport(project, settings)
  // The two lists of beats become diagnostics below, so only the remaining figures are kept as
  // measurements.
  const { longDurationBeats, denseTextBeats, ...measurements } = overall
  const { enabled, maxSeconds, maxWeightedChars, medianMaxSeconds } = thresholds
  // Must stay ahead of the median comparison, which takes medianSeconds to be a number.
  if (!overall.beatCount) return { skips: [{ reason: "NO_CAPTIONS" }] }

  const diagnostics: CheckDiagnostic[] = []
  for (const { sceneId, beatIndex, durationSeconds: value, weightedChars } of longDurationBeats) {
    // Then the voice is slow, not the text heavy.
    const audioBound = weightedChars <= maxWeightedChars && { severity: "warning", reason: "AUDIO_BOUND" }
    // Spread last, audioBound adds its severity and reason, or nothing when it is false. A beat of
    // four seconds with two characters becomes a warning, while a long and heavy one is left to
    // the classification.
    diagnostics.push({ code: "CAPTION_BEAT_TOO_LONG", sceneId, beatIndex, value, limit: maxSeconds, ...audioBound })
  }
  for (const { sceneId, beatIndex, weightedChars: value } of denseTextBeats) {
    diagnostics.push({ code: "CAPTION_BEAT_TOO_DENSE", sceneId, beatIndex, value, limit: maxWeightedChars })
  }
  // The switch is tested here because this comparison is made here and not in captionBeatReport. A
  // median equal to the limit passes.
  if (enabled && overall.medianSeconds! > medianMaxSeconds) {
    diagnostics.push({ code: "CAPTION_MEDIAN_TOO_LONG", value: overall.medianSeconds, limit: medianMaxSeconds })
  }
  return { measurements, diagnostics }
}

/** Diagrams reveal their text inside the render page, so there is nothing here to measure. */
function measureReveal({ scenes }: CheckContext): Measured {
  // A scene counts as a diagram through its own field or through a component that is given both
  // nodes and edges. Others add nothing, as flatMap drops the empty list.
  const skips = scenes.flatMap(({ id, diagram, component }) => {
    const { nodes, edges } = (component?.params ?? {}) as Fields
    return diagram || (nodes && edges) ? { sceneId: id, reason: "DIAGRAM_REVEAL_NOT_RENDERED" } : []
  })
  // One skip is returned in either case, so this dimension can never pass by having nothing to
  // say.
  return { skips: skips.length ? skips : [{ reason: "NO_DIAGRAM_REVEALS" }] }
}

/** The floors as a table for the manuals. */
export function perceptualMarkdown(): string {
  const { dimensions, additionalRows } = perceptualConfig
  const head = ["维度 / 用户感知", "下限", "错误码", "来源脚本", "测试", "覆盖层", "tier", "级别", "hint"]
  const rows = [...dimensions, ...additionalRows].map(row => [
    `${row.dimension} / ${row.perception}`,
    ruleText(row),
    row.codes.join(" / "),
    row.source,
    row.tests.join(" / "),
    row.coverage,
    row.tier,
    row.severity,
    row.hint,
  ])
  // A pipe or a line break inside a text would split its table row.
  const cell = (text: string) => text.replaceAll("|", " / ").replace(/\r\n|[\r\n]/g, " ")
  const lines = [head, head.map(() => "---"), ...rows].map(cells => `| ${cells.map(cell).join(" | ")} |`)
  return ["<!-- Generated by the perceptual command: npm run check:perceptual -- --markdown -->", ...lines].join("\n")
}

function ruleText({ id, rule }: DimensionRow): string {
  const { floors } = perceptualConfig
  // An object would otherwise be written as "[object Object]".
  const written = (value: unknown) => (typeof value === "object" ? JSON.stringify(value) : String(value))
  // A name in braces is looked up among the floors of the row's own id. The dwell limit is written
  // out by its full name instead, so that a row with another id can quote it too; only its first
  // mention is replaced.
  return rule
    .replace(/\{(\w+)\}/g, (_, key) => written(floors[id]?.[key]))
    .replace("dwell.formMinSeconds", `${floors.dwell.formMinSeconds}s`)
}

/**
 * Returns the exit code: 0 when nothing failed, 1 when a dimension failed, 2 for wrong usage or
 * input that could not be checked. A film with skips alone still ends in 0, and the summary line
 * then mentions the incomplete coverage.
 */
export async function main(args: string[]): Promise<number> {
  if (args.length !== 1) {
    console.error("usage: npm run check:perceptual -- <job-dir|project.json|--markdown>")
    return 2
  }
  if (args[0] === "--markdown") {
    console.log(perceptualMarkdown())
    return 0
  }
  try {
    const report = runPerceptualChecks(await loadCheckContext(args[0]))
    const { pass, fail, skip } = report.summary
    printReport(report)
    console.error(
      `perceptual: ${pass} pass, ${fail} fail, ${skip} skip${report.complete ? "" : " (incomplete coverage)"}`,
    )
    return report.pass ? 0 : 1
  } catch (error) {
    // Only the check's own codes are passed on. A file that is not there, for example, is reported
    // as PERCEPTUAL_INPUT_INVALID, and the error's message is not printed.
    const code = codeOf(error)?.startsWith("PERCEPTUAL_") ? codeOf(error) : "PERCEPTUAL_INPUT_INVALID"
    console.log(JSON.stringify({ pass: false, error: { code } }))
    console.error("perceptual: input failed")
    return 2
  }
}
