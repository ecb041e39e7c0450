// An agent may end as soon as it has been told that its film is queued, and end the session with the queue. A workbench,
// the one that runs or the next one, then does what that session had promised.

import { setInterval } from "node:timers"
import { logOnce } from "../base/messages/log-once.ts"
import {
  cleanStoppedTask,
  ownerAlive,
  readProcessRecord,
  registeredTaskIds,
  terminateTaskProcesses,
  withTaskRecovery,
} from "../base/processes/process-tree.ts"
import { patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { becomeKeeper, promisedTask } from "../workspace/jobs/open-promise.ts"
import { jobService } from "./job-service.ts"

const LOOK_EVERY_MS = 300

type Queue = Pick<typeof jobService, "resume">

/** Resolves when the tasks that are there already are queued. Answers how to stop looking for more. */
export async function keepPromises(service: Queue = jobService): Promise<() => void> {
  const retire = becomeKeeper()
  await takeOverTasks(service)
  let isLooking = false
  const look = async () => {
    if (isLooking) return
    isLooking = true
    await takeOverTasks(service)
    isLooking = false
  }
  const timer = setInterval(look, LOOK_EVERY_MS).unref()
  return () => {
    clearInterval(timer)
    retire()
  }
}

async function takeOverTasks(service: Queue): Promise<void> {
  const ids = await registeredTaskIds().catch(() => [])
  for (const id of ids) {
    try {
      if (await findAbandoned(id)) await withTaskRecovery(id, () => takeOver(id, service))
    } catch (error) {
      logOnce(`任务 ${id} 未能接手：${(error as Error).message}`)
    }
  }
}

async function findAbandoned(id: string) {
  const record = await readProcessRecord(id)
  if (!record?.promise || ownerAlive(record.owner)) return undefined
  const options = promisedTask(record, await readStoredJob(id))
  return options && { record, options }
}

async function takeOver(id: string, service: Queue): Promise<void> {
  // Another session may have been first.
  const found = await findAbandoned(id)
  if (!found) return
  const { record, options } = found
  await terminateTaskProcesses(id, record.token)
  await cleanStoppedTask(id, record.token)
  await patchJob(id, { status: "queued", stage: "等待生成", progress: 0 })
  service.resume(record, options)
}
