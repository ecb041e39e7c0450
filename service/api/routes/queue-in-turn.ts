// What the user asks for while another session still has the work, an agent's as a rule, waits until that has let go.
import { setTimeout as delay } from "node:timers/promises"
import { ownerAlive, readProcessRecord } from "../../base/processes/process-tree.ts"
import { isOwn } from "../../tasks/cancel-unqueued.ts"
import { jobService } from "../../tasks/job-service.ts"
import { type QueueOptions, taskKind, withExport } from "../../tasks/queue-options.ts"

const LOOK_AGAIN_MS = 250

/** By work, in the order in which they were asked for. */
const waiting = new Map<string, QueueOptions>()

export const waitingTasks = () => [...waiting].map(([id, options]) => ({ id, kind: taskKind(options), running: false }))
export const stopWaiting = (id: string) => waiting.delete(id)

export async function queueInTurn(id: string, options: QueueOptions): Promise<void> {
  if (!waiting.has(id) && (await hasQueued(id, options))) return
  const asked = waiting.get(id)
  waiting.set(id, withExport(asked, options))
  if (!asked) void queueWhenFree(id)
}

async function queueWhenFree(id: string): Promise<void> {
  try {
    for (let options = waiting.get(id); options && !(await hasQueued(id, options)); options = waiting.get(id)) {
      await delay(LOOK_AGAIN_MS, undefined, { ref: false })
    }
  } catch (error) {
    // The work shows what has become of the session before it, and that its changes are not in the picture yet.
    console.warn(`任务 ${id} 等待后未能排队：`, error)
  } finally {
    waiting.delete(id)
  }
}

/** False while another session has the work. */
async function hasQueued(id: string, options: QueueOptions): Promise<boolean> {
  if (await isHeldElsewhere(id)) return false
  try {
    await jobService.enqueue(id, options)
    return true
  } catch (error) {
    if (await isHeldElsewhere(id)) return false
    throw error
  }
}

async function isHeldElsewhere(id: string): Promise<boolean> {
  const record = await readProcessRecord(id)
  return record !== undefined && !isOwn(record) && ownerAlive(record.owner)
}
