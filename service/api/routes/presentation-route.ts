/*
 * Stores what a player reports to have shown of a work and answers how much that proves. The query
 * is normalized, turned into a revision and compared with the one the job has now; only a match
 * keeps the reported level. The record that writePresentation gives back is what gets noted and
 * answered, so the write has to come first.
 */
import { safeId } from "../../base/disk/ids.ts"
import type { RouteResult } from "../../base/messages/route-results.ts"
import { presentationRevision } from "../../workspace/jobs/job-delivery.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { noteOpenPresentation } from "../../workspace/jobs/open-receipts.ts"
import {
  type ContentRevision,
  normalizePresentationReport,
  type PresentationRecord,
  type PresentationReport,
  sessionRevision,
  writePresentation,
} from "../../workspace/jobs/presentation.ts"

/** A GET although it stores a fact: reports must still arrive while the application drains its queue before quitting. */
export async function presentationRoute(id: string, query: Record<string, unknown>): Promise<RouteResult> {
  const job = await getJob(safeId(id))
  const report = normalizePresentationReport(query)
  const revision = shownRevision(report)
  // A report without a revision is never current, even if the job has none either.
  const current = revision !== null && revision === presentationRevision(job)
  // An error or a refresh warning on the job outweighs the state that the player sent.
  const state = job.status === "error" || job.refreshWarning ? "stale" : report.state
  const record: PresentationRecord = {
    requestId: report.requestId,
    sessionId: report.session,
    revision,
    current,
    // What was shown of an older picture proves no more than that the player is there.
    level: current ? report.level : "received",
    actualSeconds: report.actualSeconds,
    targetSeconds: report.targetSeconds,
    ...(state && { state }),
    seekPrecision: report.kind === "html" ? "approximate" : "frame",
    at: new Date().toISOString(),
  }
  const stored = writePresentation(jobPath(id), record)
  noteOpenPresentation(stored.requestId, stored)
  const { level } = stored
  return {
    status: 200,
    body: { ok: true, level, ...(stored.state && { state: stored.state }), current: stored.current },
  }
}

function shownRevision({ kind, revision, session, counter }: PresentationReport): ContentRevision {
  // Revision 3 of an HTML preview becomes html-3. Other kinds need both the session and its
  // counter.
  if (kind === "html") return revision === null ? null : `html-${revision}`
  if (session === null || counter === null) return null
  return sessionRevision(session, counter) ?? null
}
