/*
 * Sets the phases that a mode leaves out to zero seconds and sums the total anew.
 */
import { type Estimate, type Phase, totalSeconds } from "./estimate.ts"

export type ProductionMode = { compileOnly?: boolean; storyboardOnly?: boolean }

/** The estimate without the phases that a run leaves out. */
export function productionEstimateForMode<Given extends Estimate>(
  estimate: Given,
  { compileOnly = false, storyboardOnly = false }: ProductionMode,
): Given {
  if (!compileOnly && !storyboardOnly) return estimate
  const omitted: Phase[] = ["renderPreparation", "render", "verification"]
  if (storyboardOnly) omitted.push("audio")
  // Copied, as is each phase that changes, so that the caller's estimate keeps its own seconds.
  const phases = { ...estimate.phases }
  for (const phase of omitted) phases[phase] = { ...phases[phase], seconds: 0 }
  return { ...estimate, phases, estimatedSeconds: totalSeconds(phases) }
}
