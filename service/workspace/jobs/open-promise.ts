// A task that somebody was promised is done also when its session dies: by a session that keeps promises.
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { ProcessRecord } from "../../base/processes/process-tree.ts"

/** A task that takes its sessions along must not do so for ever. */
const SESSIONS_TRIED = 3

/** For the record of a dead session. */
export function isPromiseOpen({ promise }: ProcessRecord, { status, audioPending, verification }: JobRecord): boolean {
  if (!promise || promise.sessions >= SESSIONS_TRIED) return false
  // A picture is published before its sound is mixed and its check begun.
  const isHalfDone = audioPending || (verification?.status === "pending" && !verification.worker)
  return status === "compiled" ? Boolean(isHalfDone) : status === "queued" || status === "running"
}

/** What another session then has to do. What was written by then is not written again. */
export const promisedTask = (record: ProcessRecord, job: JobRecord): object | undefined =>
  isPromiseOpen(record, job) ? { ...record.promise?.options, fromStoryboard: job.hasStoryboard } : undefined

let keepers = 0

/** This process takes such tasks over within a moment, and tells nobody meanwhile that they are interrupted. */
export function becomeKeeper(): () => void {
  keepers++
  return () => void keepers--
}

export const isKept = (record: ProcessRecord, job: JobRecord) => keepers > 0 && isPromiseOpen(record, job)
