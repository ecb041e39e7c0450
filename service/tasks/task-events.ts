/*
 * Numbers each task event, keeps the latest in memory and hands it to the current listeners. A
 * client that comes back passes the last cursor it saw and gets what followed, as far as that is
 * still kept. Listeners, events and counter belong to one `createTaskEvents` call, so a new
 * instance counts from 1 again.
 */
import type { Sentence } from "../../contracts/failure.ts"

export interface TaskEvent extends Sentence {
  cursor: number
  at: string
  type:
    | "submitted"
    | "queued"
    | "running"
    | "progress"
    | "completed"
    | "error"
    | "interrupted"
    | "cancelled"
    | "queue-released"
  jobId: string
  message?: string
  progress?: unknown
}

const EVENTS_KEPT = 400

/** The latest events, for listeners and for clients that come back. A work's state itself is in its record. */
export function createTaskEvents() {
  const listeners = new Set<(event: TaskEvent) => void>()
  const kept: TaskEvent[] = []
  let cursor = 0

  function emit(
    jobId: string,
    type: TaskEvent["type"],
    message?: string,
    progress?: unknown,
    sentence?: Sentence,
  ): void {
    const event: TaskEvent = { cursor: ++cursor, at: new Date().toISOString(), type, jobId, ...sentence }
    if (message) event.message = message
    if (progress) event.progress = progress
    kept.push(event)
    // After event 401 the list holds cursors 2 to 401, so a client that asks from 0 no longer gets
    // the first.
    if (kept.length > EVENTS_KEPT) kept.shift()
    for (const listener of listeners) {
      // Caught one by one, so a listener that throws stops neither the others nor the task that
      // emits.
      try {
        listener(event)
      } catch (error) {
        console.error("任务事件监听失败：", error)
      }
    }
  }

  /** Productions report a text, or a record of a text and their estimate. */
  function emitProgress(jobId: string, value: unknown): string {
    // Null and undefined become an empty record; like an empty text, they end up with the default
    // message.
    const { message, progress } = typeof value === "string" ? { message: value } : ((value ?? {}) as Partial<TaskEvent>)
    const text = message || "制作进度已更新"
    emit(jobId, "progress", text, progress)
    return text
  }

  return {
    emit,
    emitProgress,
    subscribe(listener: (event: TaskEvent) => void): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    eventsSince: (after = 0, jobId?: string): TaskEvent[] =>
      kept.filter(event => event.cursor > after && (jobId === undefined || event.jobId === jobId)),
  }
}
