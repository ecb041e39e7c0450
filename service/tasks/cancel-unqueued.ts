// Cancels a work that the queue doesn't hold: it could not end the task, or the task is another session's.
import { refusal } from "../../contracts/failure.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import {
  currentProcessOwner,
  ownerAlive,
  type ProcessRecord,
  readProcessRecord,
  removeProcessRecord,
  withTaskRecovery,
} from "../base/processes/process-tree.ts"
import { clearStaleProcessingLock } from "../base/processes/processing-lock.ts"
import { CANCELLED, type QueueDependencies } from "./queue-dependencies.ts"

const isUnderWay = ({ status }: JobRecord) => status === "running" || status === "queued"

export function isOwn({ owner }: ProcessRecord): boolean {
  const { pid, birth } = currentProcessOwner()
  return owner.pid === pid && owner.birth === birth
}

export async function cancelUnqueued(
  job: JobRecord,
  record: ProcessRecord | undefined,
  service: QueueDependencies,
  onCancelled: () => void,
): Promise<JobRecord> {
  const { id } = job
  const markCancelled = () => service.patchJob(id, { ...CANCELLED, error: null })
  if (record && isOwn(record)) return cancelUnconfirmed(record)
  if (record && !ownerAlive(record.owner)) return withTaskRecovery(id, cancelOfDeadSession)
  if (job.interruption?.code === "OWNER_DISCONNECTED") {
    await service.cleanStoppedTask(id)
    const cancelled = await markCancelled()
    onCancelled()
    return cancelled
  }
  if (isUnderWay(job)) throw refusal("TASK_OTHER_SESSION_BUSY", { status: 409 })
  return job

  /** A task of this session whose end could not be confirmed when the queue let go of it. */
  async function cancelUnconfirmed(record: ProcessRecord): Promise<JobRecord> {
    await stop(record)
    // It may have finished its work before it failed to go: then only the registration is in the way.
    const settled = isUnderWay(job) ? await markCancelled() : job
    await removeProcessRecord(id, record.token)
    if (isUnderWay(job)) onCancelled()
    return settled
  }

  async function cancelOfDeadSession(): Promise<JobRecord> {
    // Another session may have recovered it, and queued it again, since.
    const job = await service.getJob(id)
    const record = await readProcessRecord(id)
    if (!record) return job
    if (ownerAlive(record.owner)) throw refusal("TASK_ACTIVE_SESSION_BUSY", { status: 409 })
    await stop(record)
    const cancelled = await markCancelled()
    await removeProcessRecord(id, record.token)
    await clearStaleProcessingLock()
    onCancelled()
    return cancelled
  }

  async function stop({ token }: ProcessRecord): Promise<void> {
    await service.terminateTaskProcesses(id, token)
    await service.cleanStoppedTask(id, token)
  }
}
