// The hard cuts of a film, and which of them fall inside what its author meant as one section.
import { type Fields, isFiniteNumber, isRecord } from "../../contracts/values.ts"
import {
  type CheckDiagnostic,
  type Classified,
  classifyDiagnostic,
  resolveStyleFloors,
} from "../scenes/board/style-floors.ts"
import type { CheckContext, CheckedScene, Skip } from "./check-context.ts"
import { loadCheckContext, printReport } from "./command.ts"

/**
 * The place between two neighbouring scenes, so a film of five scenes has four, numbered 0 to 3.
 */
export type CutBoundary = {
  /** The index of the outgoing scene. */
  boundaryIndex: number
  fromSceneId: string
  toSceneId: string
  /**
   * Both scenes carry the same section name, so `reason` says which kind of name they share.
   */
  logical: boolean
  reason: "segment" | "diagram-kicker" | null
  transitionKind: string
  /** No compiled transition stands for it. */
  implicit: boolean
  hardCut: boolean
}

/**
 * `pass` and `applicable` are independent: a film without logical boundaries is not applicable,
 * yet fails if its timeline data has errors.
 */
export type CutsReport = {
  pass: boolean
  applicable: boolean
  measurements: {
    boundaryCount: number
    logicalBoundaryCount: number
    hardCutCount: number
    hardCutsInSegment: number
    maxHardCuts: number
  }
  diagnostics: Classified[]
  skips: Skip[]
  boundaries: CutBoundary[]
}

const EXECUTABLE_KINDS: unknown[] = ["crossfade", "handoff", "wipe"]

/**
 * Joins the scenes with the compiled transitions, then judges the hard cuts inside sections.
 * Without a scene array there are no boundaries, and without a timeline every boundary is an
 * implicit cut.
 */
export function cutsReport(project: unknown, settings: unknown = {}): CutsReport {
  const resolution = resolveStyleFloors(project, settings)
  const maxHardCuts = resolution.floors.cuts.maxHardCuts as number
  const film = (isRecord(project) ? project : {}) as Partial<CheckContext>
  const scenes = Array.isArray(film.scenes) ? film.scenes : []
  const { kinds, faults } = compiledKinds(film.timeline)
  // Dropping the first scene shifts the index, so `to` is scene `index + 1` while `scenes[index]`
  // is the outgoing one. That index is also the key in `kinds`.
  const boundaries = scenes.slice(1).map((to, index) => boundaryOf(scenes[index], to, index, kinds.get(index)))
  const logical = boundaries.filter(boundary => boundary.logical)
  const inSegment = logical.filter(({ hardCut }) => hardCut)

  const found = [...resolution.diagnostics, ...faults, ...surplusCuts(inSegment, scenes, maxHardCuts)]
  // Classification comes before the verdict, since `pass` looks at the classified severities and
  // not at those first given.
  const diagnostics = found.map(finding => classifyDiagnostic(finding, resolution))
  return {
    pass: diagnostics.every(({ severity }) => severity !== "error"),
    applicable: logical.length > 0,
    measurements: {
      boundaryCount: boundaries.length,
      logicalBoundaryCount: logical.length,
      hardCutCount: boundaries.filter(({ hardCut }) => hardCut).length,
      hardCutsInSegment: inSegment.length,
      maxHardCuts,
    },
    diagnostics,
    skips: logical.length ? [] : [{ reason: "NO_LOGICAL_SEGMENT_BOUNDARIES" }],
    boundaries,
  }
}

/** By outgoing scene. A transition that cannot be drawn counts as a cut. */
function compiledKinds(timeline: unknown) {
  const kinds = new Map<number, string>()
  const faults: CheckDiagnostic[] = []
  const report = (reason: string, place = {}) =>
    faults.push({ code: "CUTS_DATA_INVALID", severity: "error", reason, ...place })
  if (!timeline) return { kinds, faults }
  const { transitions } = timeline as Fields
  if (!Array.isArray(transitions)) {
    report("TRANSITIONS_MISSING")
    return { kinds, faults }
  }
  for (const [transitionIndex, transition] of transitions.entries()) {
    // Without a usable `outIndex` the entry cannot be tied to a boundary, so it is reported and
    // left out of the map.
    if (!isRecord(transition) || !isCount(transition.outIndex)) {
      report(isRecord(transition) ? "OUT_INDEX_INVALID" : "TRANSITION_NOT_OBJECT", { transitionIndex })
      continue
    }
    const boundaryIndex = transition.outIndex
    const reasons = [faultOf(transition), kinds.has(boundaryIndex) && "DUPLICATE_BOUNDARY"].filter(Boolean)
    for (const reason of reasons) report(reason as string, { transitionIndex, boundaryIndex })
    // Any fault turns the boundary into a cut. Two sound crossfades for boundary 2 end so as well:
    // the first is stored, the second is a duplicate and replaces it with "cut".
    kinds.set(boundaryIndex, reasons.length ? "cut" : (transition.kind as string))
  }
  return { kinds, faults }
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/**
 * Gives the first fault only, so the later tests can rely on whole, non-negative numbers. A
 * crossfade of 12 frames from 48 to 60 is sound; ending at 61 it is not, as 61 - 48 = 13. A cut
 * needs 0 frames and an empty window.
 */
function faultOf({ kind, durationInFrames: frames, start, end }: Fields): string | null {
  if (kind !== "cut" && !EXECUTABLE_KINDS.includes(kind)) return "KIND_INVALID"
  if (!isCount(frames)) return "DURATION_INVALID"
  if (!isCount(start) || !isCount(end) || end < start) return "WINDOW_INVALID"
  if (kind === "cut") return frames === 0 && end === start ? null : "CUT_WINDOW_INVALID"
  return frames > 0 && end - start === frames ? null : "EXECUTABLE_WINDOW_INVALID"
}

function boundaryOf(from: CheckedScene, to: CheckedScene, index: number, kind?: string): CutBoundary {
  // Two scenes without a name do not share one, hence the test for null. The comparison is strict,
  // so segment 1 and segment "1" differ.
  const shares = (nameOf: (scene: CheckedScene) => unknown) => nameOf(from) !== null && nameOf(from) === nameOf(to)
  const reason = shares(labelOf) ? "segment" : shares(diagramKickerOf) ? "diagram-kicker" : null
  const transitionKind = kind ?? "cut"
  return {
    boundaryIndex: index,
    fromSceneId: from?.id ?? String(index),
    toSceneId: to?.id ?? String(index + 1),
    logical: reason !== null,
    reason,
    transitionKind,
    implicit: kind === undefined,
    hardCut: transitionKind === "cut",
  }
}

function labelOf(scene: CheckedScene): string | number | null {
  const label = scene?.segment
  return isFiniteNumber(label) || (typeof label === "string" && label.trim()) ? label : null
}

/**
 * Returns the kicker untrimmed, or null when the scene is no diagram or its kicker is blank. A
 * missing scene stops at `isDiagram`, before `scene.kicker` is read.
 */
function diagramKickerOf(scene: CheckedScene): string | null {
  const isDiagram = scene?.diagram || scene?.component?.id === "motion.diagram"
  return (isDiagram && typeof scene.kicker === "string" && scene.kicker.trim()) || null
}

/** Every section has the allowance for itself, also one whose scenes lie apart. */
function surplusCuts(cuts: CutBoundary[], scenes: CheckedScene[], limit: number): CheckDiagnostic[] {
  // The totals are complete before any finding is built. With a limit of 1 and three cuts in one
  // section, the counts are 1, 2 and 3: the second and third cut are reported, both with
  // `measured` 3.
  const totals = new Map<string, number>()
  const counted = cuts.map(cut => {
    const nameOf = cut.reason === "segment" ? labelOf : diagramKickerOf
    // The reason is part of the key, so a segment and a kicker of the same text have separate
    // allowances. JSON also keeps 1 apart from "1". The outgoing scene is enough, because both
    // sides share the name.
    const section = JSON.stringify([cut.reason, nameOf(scenes[cut.boundaryIndex])])
    const count = (totals.get(section) ?? 0) + 1
    totals.set(section, count)
    return { cut, section, count }
  })
  return counted
    .filter(({ count }) => count > limit)
    .map(({ cut: { logical: _, hardCut: __, ...place }, section }) => ({
      code: "HARD_CUT_IN_SEGMENT",
      severity: "error",
      ...place,
      measured: totals.get(section),
      limit,
      hint: "同一逻辑段内请使用非 cut 转场。",
    }))
}

/**
 * Without an argument the empty path fails to load, which ends in the same error and exit code 1
 * as any other failure.
 */
export async function main([file = ""]: string[]): Promise<number> {
  try {
    const report = cutsReport(await loadCheckContext(file))
    printReport(report)
    return report.pass ? 0 : 1
  } catch {
    console.error(JSON.stringify({ error: "CUTS_REPORT_FAILED" }))
    return 1
  }
}
