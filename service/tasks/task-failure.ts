// What a work keeps of a task that failed.
import { codeOf, type Sentence, sentenceOf } from "../../contracts/failure.ts"
import { fieldsOf } from "../../contracts/values.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { messageOf } from "../base/common.ts"
import { environmentFailure } from "../base/messages/environment-errors.ts"
import { rendererCrashFailure } from "../base/messages/ui-text-codes.ts"
import type { JobPatch } from "../workspace/jobs/job-store.ts"
import type { QueueDependencies } from "./queue-dependencies.ts"
import type { QueueOptions } from "./queue-options.ts"

const RESTORED_FIELDS = [
  "status",
  "stage",
  "stageKey",
  "progress",
  "error",
  "errorDetail",
  "partialArtifacts",
  "cancelRequested",
] as const

/** An export that cannot even begin leaves a video file's work as it was: playable. */
export async function stateBeforeExport(
  id: string,
  { compileOnly, storyboardOnly }: QueueOptions,
  { getJob }: QueueDependencies,
): Promise<JobPatch | undefined> {
  if (compileOnly || storyboardOnly) return undefined
  const job = await getJob(id).catch(() => undefined)
  if (!job || workKind(job) !== "video-file" || job.status === "queued" || job.status === "running") return undefined
  return Object.fromEntries(RESTORED_FIELDS.map(field => [field, job[field] ?? null]))
}

type Tell = (type: "error" | "interrupted", message?: string, sentence?: Sentence) => void

/** Listeners hear of the failure even when the work's record can't be written. */
export async function recordFailure(
  id: string,
  error: unknown,
  before: JobPatch | undefined,
  service: QueueDependencies,
  tell: Tell,
): Promise<void> {
  const message = messageOf(error)
  // The task's process passes on what its own failure was.
  const { detail } = fieldsOf(error)
  const sentence = sentenceOf(service.produce ? error : detail)
  if (codeOf(error) === "VIDEO_EXPORT_PREFLIGHT_FAILED" && before) {
    const lastExportError = { message, at: new Date().toISOString(), ...sentence }
    await service.patchJob(id, { ...before, lastExportError })
    return tell("error", message, sentence)
  }
  if (codeOf(error) === "TASK_INTERRUPTED") {
    const stage = "制作已中断，可重试"
    await service.patchJob(id, { status: "interrupted", stage, partialArtifacts: true, error: null })
    return tell("interrupted")
  }
  const job = await service.getJob(id).catch(() => undefined)
  // The task knows its machine's failure better than the text that came out of it tells.
  const diagnosis =
    job?.status === "error" && job.errorDetail ? environmentFailure({ ...job, ...job.errorDetail }) : null
  // The work keeps what was wrong with its content or this machine, not only that its task failed.
  const cause = !service.produce && detail ? { ...detail, message } : error
  const failure = diagnosis ?? environmentFailure(cause) ?? rendererCrashFailure(message)
  try {
    if (!diagnosis) await service.failJob(id, message, cause)
  } finally {
    if (failure) tell("error", failure.userMessage)
    else tell("error", message, sentence)
  }
}
