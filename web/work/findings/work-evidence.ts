/*
 * Keeps the page's one evidence loader, which installEvidence ties to its panel; until that has
 * run, loading and clearing do nothing.
 */
import { byId } from "../../common/elements.ts"
import type { WorkSession } from "../../session/session.ts"
import { createEvidenceLoader, projectEvidenceReady } from "./evidence.ts"

let loader: ReturnType<typeof createEvidenceLoader> | undefined

export function installEvidence(): void {
  loader = createEvidenceLoader(byId("evidencePanel"))
}

export async function loadEvidence({ job }: WorkSession): Promise<void> {
  await loader?.load(job.id, { projectReady: projectEvidenceReady(job) })
}

export const clearEvidence = () => loader?.clear()
