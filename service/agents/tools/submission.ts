// What all of an agent's submissions have in common.
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { FilmReport } from "../../../contracts/work/job-reports.ts"
import { contentFingerprint, readJson } from "../../base/common.ts"
import { systemVoiceWarning } from "../../narration/voice-guidance.ts"
import type { ProductionMode } from "../../production/estimates/mode-estimate.ts"
import { selectedEngine } from "../../providers/speech/index.ts"
import type { QueueOptions } from "../../tasks/job-service.ts"
import type { Submission } from "../../tasks/submissions.ts"
import { jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { readVoiceCatalog } from "./job-failure.ts"
import { isPlayable } from "./job-play.ts"
import { checkedJob, jobEstimate, pollAfterMs, waitView } from "./job-views.ts"

export type Submitted = Fields & { jobId: string; reused?: boolean; warnings?: unknown[] }

/**
 * Goes out with a new submission only; a repeated one gets what waitView says instead.
 */
const HOW_TO_WAIT = "调用 wait_job({jobId, timeoutMs})；有 progressToken 时会收到进度通知，否则按 pollAfterMs 轮询。"

/** `create` runs once for a request id and its content. A call without an id is always a new one. */
export async function submitWork(
  { service }: McpContext,
  requestId: string | undefined,
  content: Fields & { kind: string },
  create: Submission["create"],
): Promise<{ job: JobRecord; created: boolean }> {
  // `kind` is part of the fingerprinted content, so equal arguments to two kinds of submission are
  // told apart. `create` is handed over here and not called.
  const submission = {
    requestId: requestId ?? `auto-${randomUUID()}`,
    fingerprint: contentFingerprint(content),
    create,
  }
  const { jobId, created } = await service.submitIdempotent(submission)
  // The record is read by the id that came back, so a repeated request shows the state its work
  // has now, not the one it began with.
  return { job: await checkedJob(jobId), created }
}

/** The agent is told that it will be done. */
export const promise = ({ service, endsWithAgent }: McpContext, jobId: string, options: QueueOptions) =>
  service.enqueue(jobId, { ...options, ...(endsWithAgent && { isPromised: true }) })

/**
 * The record says queued before the service hears of the job. The other way round, this patch
 * could overwrite a status written by a task that has already started. The record returned is that
 * of the patch, from before the enqueueing.
 */
export async function queueAgain(context: McpContext, jobId: string, options: QueueOptions): Promise<JobRecord> {
  const stage = options.compileOnly ? "等待编译画面（不渲染视频）" : "等待生成"
  const job = await patchJob(jobId, { status: "queued", stage, progress: 0 })
  await promise(context, jobId, options)
  return job
}

/**
 * A repeated request is answered with the present state of its work, which may be far along;
 * fields of `mode` win over those of the same name in that view. A new one is answered from a
 * fresh estimate.
 */
export async function submissionView(job: JobRecord, created: boolean, mode: ProductionMode): Promise<Submitted> {
  if (!created) return { ...(await waitView(job)), ...mode, reused: true }
  const estimate = await jobEstimate(job, mode)
  await patchJob(job.id, { estimate })
  const { estimatedSeconds, phases } = estimate
  return {
    jobId: job.id,
    status: "queued",
    estimatedSeconds,
    stageEstimates: phases,
    pollAfterMs: pollAfterMs(estimatedSeconds),
    howToWait: HOW_TO_WAIT,
  }
}

/**
 * With nothing to add, the same view comes back and gains no empty `warnings` key. Otherwise a
 * copy is made with the earlier warnings first: [a] and [b] give [a, b].
 */
export function withWarnings(view: Submitted, warnings: unknown[]): Submitted {
  return warnings.length ? { ...view, warnings: [...(view.warnings ?? []), ...warnings] } : view
}

/** An export's report says nothing of the voice of a later compile. */
async function latestSpeech({ id, status, compilationReport }: JobRecord): Promise<FilmReport | null> {
  // Any other case falls to report.json, and a file that is missing or cannot be read counts as no
  // report.
  if (status === "compiled" && compilationReport?.tts) return compilationReport
  return readJson<FilmReport>(join(jobPath(id), "report.json")).catch(() => null)
}

/**
 * A work that cannot be played yet has no report to go by, so the warning then rests on its record
 * and the selected engine.
 */
export async function withVoiceWarning(view: Submitted): Promise<Submitted> {
  const job = await checkedJob(view.jobId)
  const report = isPlayable(job) ? await latestSpeech(job) : null
  const warning = systemVoiceWarning(job, report, selectedEngine(job.settings, await readVoiceCatalog()))
  return withWarnings(view, warning ? [warning] : [])
}
