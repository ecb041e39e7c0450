// What the queue does to works and to processes; a test may put its own in their place.
import type { JobRecord } from "../../contracts/work/job.ts"
import { requestsFile } from "../base/disk/paths.ts"
import { cleanStoppedTask, removeTaskTemp, terminateTaskProcesses } from "../base/processes/process-tree.ts"
import { exclusiveInTurn } from "../base/processes/processing-lock.ts"
import { failJob, getJob, type JobPatch, patchJob } from "../workspace/jobs/job-store.ts"
import { launchTaskProcess } from "./task-launch.ts"

export interface Launch {
  child?: { kill?(signal: "SIGKILL"): unknown }
  done: Promise<unknown>
}

export const installed = {
  exclusive: exclusiveInTurn as (action: () => Promise<void>, isWanted: () => boolean) => Promise<unknown>,
  getJob,
  patchJob: patchJob as (id: string, patch: JobPatch) => Promise<JobRecord>,
  failJob: failJob as (id: string, message: string, cause?: unknown) => Promise<unknown>,
  requestsFile,
  launchTaskProcess: launchTaskProcess as (...task: Parameters<typeof launchTaskProcess>) => Promise<Launch> | Launch,
  terminateTaskProcesses: terminateTaskProcesses as (id: string, token?: string) => Promise<unknown>,
  cleanStoppedTask,
  removeTaskTemp,
}

export type QueueDependencies = typeof installed & {
  /** Runs the tasks in this process: nothing is registered then, and a running task cannot be cancelled. */
  produce?: (id: string, options: object) => Promise<unknown>
}

export const CANCELLED: JobPatch = {
  status: "cancelled",
  stage: "已取消，可重试",
  cancelRequested: false,
  partialArtifacts: true,
}
