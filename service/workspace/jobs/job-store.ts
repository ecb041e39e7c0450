// Changes of works' records. Reading them is the matter of the two modules below.

import { join } from "node:path"
import { sentenceOf, sourceSentence } from "../../../contracts/failure.ts"
import { fieldsOf } from "../../../contracts/values.ts"
import type { ErrorDetail, JobRecord } from "../../../contracts/work/job.ts"
import { writeJson } from "../../base/common.ts"
import { withFileLockInOrder } from "../../base/disk/file-lock.ts"
import { environmentFailure } from "../../base/messages/environment-errors.ts"
import { rendererCrashFailure, stageKeyForText, stageParamsForText } from "../../base/messages/ui-text-codes.ts"
import { currentProcessOwner } from "../../base/processes/process-tree.ts"
import { processingOwnerAlive } from "../../base/processes/processing-lock.ts"
import { listJobs } from "./job-list.ts"
import { corrected, getJob, isActive, jobPath, readRecord, recordFile } from "./job-record.ts"

export { listJobs } from "./job-list.ts"
export { getJob, jobPath, readStoredJob } from "./job-record.ts"

/**
 * The one way to change a work's record. `change` gets it as stored and answers the new one, or null to leave it. It
 * runs under the work's lock, which nobody takes twice: no other change of the same work may be waited for inside.
 */
export async function mutateJob(
  id: string,
  change: (job: JobRecord) => JobRecord | null | Promise<JobRecord | null>,
): Promise<JobRecord | null> {
  return withFileLockInOrder(join(jobPath(id), ".patch.lock"), async () => {
    const changed = await change(await readRecord(id))
    if (!changed) return null
    const written = { ...changed, updatedAt: new Date().toISOString() }
    await writeJson(recordFile(id), written)
    return written
  })
}

export type JobPatch = Partial<JobRecord>

export function patchJob(id: string, patch: JobPatch): Promise<JobRecord>
export function patchJob(
  id: string,
  patch: JobPatch,
  options: { expectedCompilation?: string | null },
): Promise<JobRecord | null>
export function patchJob(
  id: string,
  patch: JobPatch,
  { expectedCompilation }: { expectedCompilation?: string | null } = {},
): Promise<JobRecord | null> {
  return mutateJob(id, stored => {
    const current = corrected(stored)
    // A compilation that has been superseded may not publish its result.
    const { compilationToken = null } = current
    if (expectedCompilation !== undefined && expectedCompilation !== compilationToken) return null
    return merge(current, patch)
  })
}

function merge(current: JobRecord, patch: JobPatch): JobRecord {
  // A field that is undefined was not named: written as it is, it would vanish from the record.
  const named = Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined))
  const { retryable, nextActions, ...job } = { ...current, ...named } as JobRecord
  if ("stage" in named) nameStage(job)
  if (isActive(job.status)) {
    // A new attempt never carries the owner of an older one.
    if (job.status !== current.status) job.processingOwner = currentProcessOwner()
  } else job.progressEstimate = null
  if (job.status !== "interrupted") delete job.interruption
  if (job.status !== "error" || !job.errorDetail) delete job.errorDetail
  return job
}

/** Pages translate a stage by its key and by the numbers in its text. */
function nameStage(job: JobRecord): void {
  job.stageKey = stageKeyForText(job.stage)
  job.stageParams = stageParamsForText(job.stage)
  if (!job.stageParams) delete job.stageParams
}

/** The codes of failures that a work keeps: pages offer a way out of each. */
const CONTENT_FAILURES = new Set([
  "DOCUMENT_TEXT_TOO_SHORT",
  "DOCUMENT_TEXT_TOO_LONG",
  "DOCUMENT_EXTRACTION_FAILED",
  "DESCRIPTION_VALIDATION_FAILED",
  // Their messages end with the tool's own reason, by which no page could know them.
  "DESCRIPTION_PROVIDER_FAILED",
  "CLI_FAILED",
  "CLI_NOT_LOGGED_IN",
])

/** Marks a work failed, in words for its user; what a program said stays in the log. */
export async function failJob(id: string, message: string, cause?: unknown): Promise<JobRecord> {
  const environment = environmentFailure(cause ?? { message })
  const crash = environment ? null : rendererCrashFailure(message)
  if (environment) console.error("制作环境错误：", cause ?? message)
  if (crash) console.error("本机渲染页面退出：", cause ?? message)
  const content = environment || crash ? null : contentFailure(cause)
  return patchJob(id, {
    status: "error",
    stage: environment ? "本机环境需要处理，内容已保留" : "任务未完成，可重试",
    error: environment?.userMessage ?? crash?.userMessage ?? message,
    errorDetail: environment ?? content ?? (crash && { code: crash.code }),
  })
}

function contentFailure(cause: unknown): ErrorDetail | null {
  const { code, status } = fieldsOf(cause)
  const kept = typeof code === "string" && CONTENT_FAILURES.has(code) && { code }
  const sentence = sentenceOf(cause)
  if (!sentence.errorKey) return kept || null
  return { ...kept, ...sentence, ...(typeof status === "number" && { status }) }
}

/** Asks the drafting attempt under way to stop, once it has run for as long as the user was told. */
export async function requestStoryboardStop(id: string, attemptId: string): Promise<{ requested: boolean }> {
  const { status, storyboardWait } = await getJob(id)
  const requested =
    status === "running" && storyboardWait?.attemptId === attemptId && storyboardWait?.warningAt <= Date.now()
  if (requested) await patchJob(id, { storyboardStopRequested: attemptId })
  return { requested }
}

/** Fails the works that a dead producer left behind. */
export async function recoverInterruptedJobs(): Promise<void> {
  if (await processingOwnerAlive()) return
  for (const job of await listJobs()) {
    if (isActive(job.status) || job.interruption?.code === "OWNER_DISCONNECTED") {
      await failJob(job.id, sourceSentence("TASK_INTERRUPTED"))
    }
  }
}
