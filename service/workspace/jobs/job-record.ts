// A work is a folder, and its job.json the one truth about its state. Every read goes to the disk: any number of
// processes share these records, and nothing but the disk tells them apart from yesterday's.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import type { JobRecord, JobStatus } from "../../../contracts/work/job.ts"
import { safeId } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { jobsDir, resolveJobInput } from "../../base/disk/paths.ts"
import { environmentFailure } from "../../base/messages/environment-errors.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { CONNECTION_INTERRUPTED_NOTE, RESTART_WORK_LABEL } from "../../base/messages/work-status.ts"
import { ownerAlive, readProcessRecord } from "../../base/processes/process-tree.ts"
import { normalizeVoiceSettings, REMOVED_VOICE_NOTICE } from "../settings/voice-settings.ts"
import { isKept } from "./open-promise.ts"

export const jobPath = (id: string) => join(jobsDir(), safeId(id))
export const recordFile = (id: string) => join(jobPath(id), "job.json")

export const isActive = (status: JobStatus) => status === "queued" || status === "running"

export async function readStoredJob(id: string): Promise<JobRecord> {
  return corrected(await readRecord(id))
}

export async function readRecord(id: string): Promise<JobRecord> {
  try {
    return parseRecord(await readFile(recordFile(id), "utf8"))
  } catch (cause) {
    if (codeOf(cause) !== "ENOENT") throw cause
    throw failure("JOB_NOT_FOUND", { status: 404, cause })
  }
}

export function parseRecord(text: string): JobRecord {
  const job: JobRecord = JSON.parse(text)
  if (!isRecord(job)) throw refusal("JOB_RECORD_DAMAGED", { status: 409 })
  return job
}

/** Raw messages of local programs never reach a page, and a voice that no longer exists is replaced. */
export function corrected(job: JobRecord): JobRecord {
  const failure = job.status === "error" ? environmentFailure({ ...job, ...job.errorDetail }) : null
  const shown = failure ? { ...job, error: failure.userMessage, errorDetail: failure } : job
  const settings = normalizeVoiceSettings(shown.settings)
  if (settings === shown.settings) return shown
  const notices = new Set([...(shown.settingsNotices ?? []), REMOVED_VOICE_NOTICE])
  return { ...shown, settings, settingsNotices: [...notices] }
}

/** The work as the rest of the system sees it: interrupted when whoever produced it is gone. */
export async function getJob(id: string): Promise<JobRecord> {
  return currentView(await readStoredJob(id))
}

export async function currentView(job: JobRecord): Promise<JobRecord> {
  if (await hasLostOwner(job)) return interruptedView(job)
  return (await isInNoQueue(job)) ? unqueuedView(job) : job
}

/** A work reads "queued" a moment before it is. */
const QUEUEING_MS = 10_000

async function isInNoQueue({ id, status, hasStoryboard, updatedAt }: JobRecord): Promise<boolean> {
  if (status !== "queued" || !hasStoryboard || Date.now() - Date.parse(updatedAt) < QUEUEING_MS) return false
  return (await readProcessRecord(id)) === undefined
}

/** Nobody is making it: what it has is what its user can go on from. */
async function unqueuedView(job: JobRecord): Promise<JobRecord> {
  const hasPicture = await isFile(join(jobPath(job.id), "project.json"))
  const stageKey = hasPicture ? "storyboardSaved" : "storyboardReady"
  return { ...job, status: hasPicture ? "compiled" : "storyboard", stage: stageText(stageKey), stageKey }
}

async function hasLostOwner(job: JobRecord): Promise<boolean> {
  if (job.status === "interrupted") return job.interruption?.code === "OWNER_DISCONNECTED"
  if (!isActive(job.status)) return false
  const record = await readProcessRecord(job.id)
  const owner = record?.owner ?? job.processingOwner
  return Boolean(owner) && !ownerAlive(owner!) && !(record && isKept(record, job))
}

async function interruptedView(job: JobRecord): Promise<JobRecord> {
  return {
    ...job,
    status: "interrupted",
    stage: CONNECTION_INTERRUPTED_NOTE,
    stageKey: "disconnected",
    interruption: { code: "OWNER_DISCONNECTED" },
    retryable: true,
    progressEstimate: null,
    nextActions: [{ label: RESTART_WORK_LABEL, ...(await restartAction(job)) }],
  }
}

async function restartAction(job: JobRecord) {
  if (await isFile(join(jobPath(job.id), "storyboard.json")))
    return { tool: "make_video", arguments: { jobId: job.id, compileOnly: true } }
  if (!job.inputFile) return { available: false, reason: "请在工作台重新导入原文开始制作。" }
  const filePath = resolveJobInput(job)
  return { tool: "make_video", arguments: { filePath, settings: job.settings, compileOnly: true } }
}
