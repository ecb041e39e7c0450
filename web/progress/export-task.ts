// Whether a work is being exported, and what is said when the file is there.
import type { JobRecord } from "../../contracts/work/job.ts"
import { formatDuration, joinSentences, t } from "../text/i18n.ts"

type Work = Partial<JobRecord>
type Task = { id: string; kind?: string; running?: boolean }

/** `revealExport` names the platform where the door can show a file in its folder. */
export type ExportState = { capabilities?: { revealExport?: unknown } | null } | null | undefined

export function exportTaskState(job: Work, tasks: readonly Task[] = []) {
  const task = tasks.find(({ id }) => id === job.id)
  const isExport = (task?.kind ?? job.lastTaskKind) === "export"
  const terminal = job.status === "cancelled" || job.status === "error" || job.status === "interrupted"
  // A task that waits has not yet replaced the status of the one before it.
  const waiting = task?.running === false
  const active = waiting || (!terminal && (Boolean(task) || job.status === "running" || job.status === "queued"))
  return { exporting: isExport && active, retryExport: isExport && !active && terminal }
}

/** An export of a video file that could not begin leaves the work's status as it was: only this tells of it. */
export function exportRefusal({ lastExportError, compiledAt, report }: Work): Work["lastExportError"] {
  if (!lastExportError) return undefined
  const isPast = [compiledAt, report?.generatedAt].some(time => time && time > lastExportError.at)
  return isPast ? undefined : lastExportError
}

export function exportLanded(before: Work | null | undefined, fresh: Work, watched: boolean, queued = false): boolean {
  if (!watched || queued || fresh.status !== "done" || !fresh.hasVideo) return false
  return fresh.report?.generatedAt !== before?.report?.generatedAt
}

export function cancelExport<Answer>(jobId: string, post: (url: string, body: object) => Answer): Answer {
  return post(`/api/jobs/${encodeURIComponent(jobId)}/cancel`, {})
}

export function revealLabel(platform: unknown): string {
  if (platform === "darwin") return t("status.revealFinder")
  return t(platform === "win32" ? "status.revealExplorer" : "status.revealFolder")
}

export const hasShareCard = (job: Work) => job.report?.shareCard === "share.png"

export function exportFacts({ duration, report }: Work): string {
  const facts = [
    duration && Number.isFinite(duration) && formatDuration(duration),
    report?.width && report.height && `${report.width} × ${report.height}`,
  ]
  return facts.filter(Boolean).join(t("common.separator"))
}

export function exportCompletionMessage(job: Work, state: ExportState, silentNote = ""): string {
  const platform = state?.capabilities?.revealExport
  const facts = exportFacts(job)
  const saved = t(platform ? "status.exportSaved" : "status.exportReady", {
    facts: facts && t("status.exportFacts", { facts }),
  })
  const action = platform
    ? t(hasShareCard(job) ? "status.exportRevealHintShare" : "status.exportRevealHint", {
        reveal: revealLabel(platform),
      })
    : t(hasShareCard(job) ? "status.exportDownloadHintShare" : "status.exportDownloadHint")
  return joinSentences(saved, action, silentNote)
}
