// What dead sessions left behind: processes that still run, and works that still look busy.

import type { JobRecord } from "../../contracts/work/job.ts"
import { CONNECTION_INTERRUPTED_NOTE } from "../base/messages/work-status.ts"
import {
  cleanStoppedTask,
  ownerAlive,
  type ProcessRecord,
  readProcessRecord,
  registeredTaskIds,
  removeProcessRecord,
  terminateTaskProcesses,
  withTaskRecovery,
} from "../base/processes/process-tree.ts"
import { clearStaleProcessingLock, processingOwnerAlive } from "../base/processes/processing-lock.ts"
import { getJob, listJobs, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { isPromiseOpen, promisedTask } from "../workspace/jobs/open-promise.ts"
import { removeHalfMade } from "../workspace/jobs/unfinished-work.ts"
import { takeBackCutOffRestore } from "../workspace/versions/versions.ts"
import { TERMINAL } from "./terminal-job.ts"

const isDisconnected = (job: JobRecord) => job.interruption?.code === "OWNER_DISCONNECTED"

/** Lets go of a finished work whose session died before it could; true when it did. */
export function releaseEndedTaskRegistration(id: string): Promise<boolean> {
  return withTaskRecovery(id, async () => {
    const record = await readProcessRecord(id)
    if (!record || ownerAlive(record.owner)) return false
    const job = await readExistingJob(id)
    if (!job || !TERMINAL.has(job.status) || isDisconnected(job) || isPromiseOpen(record, job)) return false
    await release(id, record)
    return true
  })
}

/** For a new task of the work, whatever became of the one before. Answers what is still to be done of a promised one. */
export function releaseDeadRegistration(id: string): Promise<object | undefined> {
  return withTaskRecovery(id, async () => {
    const record = await readProcessRecord(id)
    if (!record || ownerAlive(record.owner)) return undefined
    const left = record.promise && promisedTask(record, await readStoredJob(id))
    await release(id, record)
    return left
  })
}

async function release(id: string, { token }: ProcessRecord): Promise<void> {
  await terminateTaskProcesses(id, token)
  await cleanStoppedTask(id, token)
  await removeProcessRecord(id, token)
  await clearStaleProcessingLock()
}

/** A missing or damaged record is no evidence that its task ended. */
async function readExistingJob(id: string): Promise<JobRecord | undefined> {
  try {
    return await getJob(id)
  } catch (error) {
    if ((error as { code?: string }).code === "JOB_NOT_FOUND" || error instanceof SyntaxError) return undefined
    throw error
  }
}

/**
 * Ends what dead sessions left running and marks their works interrupted; answers the ids of these works. Every session
 * waits for this before it accepts work, so one work that cannot be recovered must not keep it from starting.
 */
export async function recoverInterruptedTasks(): Promise<string[]> {
  await removeHalfMade()
  const isProducing = await processingOwnerAlive()
  for (const id of await registeredTaskIds()) {
    await orKeep(id, () => releaseEndedTaskRegistration(id))
  }
  const works = await listJobs()
  const listed = works.filter(isLeftBehind).map(job => job.id)
  const recovered: string[] = []
  // Hidden works are not listed, but their tasks are registered like all others.
  for (const id of new Set([...listed, ...(await registeredTaskIds())])) {
    if (await orKeep(id, () => recoverTask(id, isProducing))) recovered.push(id)
  }
  for (const { id } of works) {
    await takeBackCutOffRestore(id).catch(error => console.warn(`作品 ${id} 的版本恢复未能撤回：`, error))
  }
  await clearStaleProcessingLock().catch(error => console.warn("制作锁未能清理：", error))
  return recovered
}

async function orKeep(id: string, action: () => Promise<boolean>): Promise<boolean> {
  try {
    return await action()
  } catch (error) {
    console.warn(`任务 ${id} 的登记已保留：${(error as Error).message}`)
    return false
  }
}

const isLeftBehind = (job: JobRecord) => job.status === "running" || job.status === "queued" || isDisconnected(job)

async function recoverTask(id: string, isProducing: boolean): Promise<boolean> {
  if (!(await findAbandoned(id, isProducing))) return false
  return withTaskRecovery(id, async () => {
    // Another session may have recovered it, and queued it again, since.
    const found = await findAbandoned(id, isProducing)
    if (!found) return false
    const { job, record } = found
    if (record) await terminateTaskProcesses(id, record.token)
    await cleanStoppedTask(id, record?.token)
    await patchJob(id, {
      status: "interrupted",
      cancelRequested: false,
      partialArtifacts: true,
      error: null,
      ...(isDisconnected(job)
        ? { stage: CONNECTION_INTERRUPTED_NOTE, interruption: job.interruption }
        : { stage: "制作已中断，可重试" }),
    })
    if (record) await removeProcessRecord(id, record.token)
    return true
  })
}

async function findAbandoned(id: string, isProducing: boolean) {
  const job = await readExistingJob(id)
  if (!job || !isLeftBehind(job)) return undefined
  const record = await readProcessRecord(id)
  const owner = record?.owner ?? job.processingOwner
  if (owner ? ownerAlive(owner) : isProducing) return undefined
  if (record && isPromiseOpen(record, await readStoredJob(id))) return undefined
  return !record && (await isRecovered(id)) ? undefined : { job, record }
}

/** Works that an earlier start has marked stay as they are: each further start would report them as newly interrupted. */
async function isRecovered(id: string): Promise<boolean> {
  const { status, cancelRequested, partialArtifacts } = await readStoredJob(id)
  return status === "interrupted" && cancelRequested === false && partialArtifacts === true
}
