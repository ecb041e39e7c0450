// What the work page asks of a work's record.
import type { JobRecord } from "../../contracts/work/job.ts"
import { page } from "../page.ts"

type Work = Partial<JobRecord>

/** The service's stage of a work whose saved changes are not in the picture yet. */
export const SAVED_STAGE = "修改已保存，更新画面后生效"

export const workRoute = (id: string, rest = "") => `/api/jobs/${encodeURIComponent(id)}${rest}`

export const isQueued = (job: Work) => page.state?.queued?.includes(job.id as string) === true
export const isWorking = (job: Work) => isQueued(job) || ["queued", "running", "processing"].includes(job.status ?? "")
export const isCompiled = (job: Work) => job.status === "compiled" || job.status === "done"
export const hasStopped = (job: Work) => ["error", "cancelled", "interrupted"].includes(job.status ?? "")

/** A picture may play while its narration is still being made. */
export const pictureAvailable = (job: Work) =>
  isCompiled(job) && (!isQueued(job) || (job.status === "compiled" && job.audioPending === true))

export const pictureSound = (job: Work) => isCompiled(job) && job.verification?.status !== "failed"

export const pictureStale = (job: Work) => page.pictureUpdates.has(job.id as string) || job.stage === SAVED_STAGE

export function exportStale(job: Work): boolean {
  const { report } = job
  if (job.hasVideo !== true) return false
  const version = job.contentVersion ?? job.pictureVersion
  if (report?.sourceVersion && version) return report.sourceVersion !== version
  if (report?.compilationToken && job.compilationToken) {
    return pictureStale(job) || report.compilationToken !== job.compilationToken
  }
  if (typeof job.videoStale === "boolean") return job.videoStale
  const exported = Date.parse(job.exportedAt ?? report?.generatedAt ?? "")
  if (Number.isNaN(exported)) return false
  // Not `updatedAt`: compiles and checks change it too.
  const edits = [job.contentUpdatedAt, job.storyboardUpdatedAt, job.settingsUpdatedAt, job.codeUpdatedAt]
  return pictureStale(job) || edits.some(time => Date.parse(time ?? "") > exported)
}
