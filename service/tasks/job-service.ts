// The queue of one serving process: one task at a time, each in a process of its own that can be ended with all it started.

import { refusal } from "../../contracts/failure.ts"
import type { JobRecord, TaskKind } from "../../contracts/work/job.ts"
import {
  isRegistered,
  type ProcessRecord,
  readProcessRecord,
  registerQueuedTask,
  removeProcessRecord,
  takeOverRegistration,
} from "../base/processes/process-tree.ts"
import { cancelUnqueued } from "./cancel-unqueued.ts"
import { recoverInterruptedTasks, releaseDeadRegistration, releaseEndedTaskRegistration } from "./interrupted-tasks.ts"
import { installed, type QueueDependencies } from "./queue-dependencies.ts"
import { type QueueOptions, taskKind, withExport } from "./queue-options.ts"
import { type Submission, submitOnce } from "./submissions.ts"
import { createTaskEvents, type TaskEvent } from "./task-events.ts"
import { createTaskRun, type Entry, NOT_CLEANED } from "./task-run.ts"
import { type WaitOptions, waitForTerminalJob } from "./terminal-job.ts"

export type { QueueOptions, TaskEvent }

/** The entry that the consumer has taken, until it has let go of it. */
interface RunningTask extends Entry {
  run: ReturnType<typeof createTaskRun>
  /** Fails with what kept the task's registration in place. */
  released?: Promise<void>
  /** The newest compile request that came in while this compile ran. */
  rerun?: QueueOptions
}

export function createJobService(dependencies: Partial<QueueDependencies> = {}) {
  const service: QueueDependencies = { ...installed, ...dependencies }
  const isInProcess = Boolean(service.produce)
  const events = createTaskEvents()
  const { emit, subscribe, eventsSince } = events
  const queue: Entry[] = []
  const queued = new Set<string>()
  const cancellations = new Map<string, Promise<JobRecord>>()
  let running: RunningTask | undefined
  let isConsuming = false

  /** The one way in. What a dead session has left of an earlier task of the work is cleared away first. */
  async function enqueue(id: string, options: QueueOptions = {}): Promise<void> {
    const isLeft = !isInProcess && !queued.has(id) && isRegistered(id)
    accept(id, withExport(isLeft ? await releaseDeadRegistration(id) : undefined, options))
  }

  /** Does what a dead session had promised. The caller has seen to what is left of that session's attempt. */
  function resume(record: ProcessRecord, options: QueueOptions): void {
    accept(record.jobId, options, () => takeOverRegistration(record))
  }

  function accept(
    id: string,
    options: QueueOptions,
    register = () => registerQueuedTask(id, options.isPromised ? options : undefined),
  ): void {
    if (queued.has(id)) return void repeat(id, options)
    const claim = isInProcess ? undefined : register()
    const entry = { id, options: { ...options, origin: options.origin ?? "user" }, claim }
    queued.add(id)
    const isPreparation = ({ options }: Entry) => options.origin === "sample-prep"
    const next = isPreparation(entry) ? -1 : queue.findIndex(isPreparation)
    queue.splice(next < 0 ? queue.length : next, 0, entry)
    emit(id, "queued")
    void consumeQueue()
  }

  /** A compile that is asked for while one runs is done once more after it. */
  function repeat(id: string, options: QueueOptions): void {
    const isCompiling = running?.id === id && running.options.compileOnly && !running.run.isCancelled()
    // The user knows nothing of what an agent was promised, and may ask for more than a compile.
    if (!isCompiling || !(options.compileOnly || running!.options.isPromised))
      throw refusal("TASK_QUEUED_BUSY", { status: 409 })
    running!.rerun = withExport(running!.rerun, options)
  }

  async function consumeQueue(): Promise<void> {
    if (isConsuming) return
    isConsuming = true
    // What went wrong with one work is no reason to keep others waiting.
    const report = (error: unknown) => console.error("任务队列执行失败：", error)
    while (queue.length) {
      const entry = queue.shift()!
      const task: RunningTask = { ...entry, run: createTaskRun(entry, service, events) }
      running = task
      task.released = task.run
        .attempt()
        .catch(report)
        .then(() => letGo(task))
      await task.released.catch(report)
    }
    isConsuming = false
  }

  /** Whatever happens in here, the work leaves the queue. */
  async function letGo(task: RunningTask): Promise<void> {
    const { id, run } = task
    try {
      do await run.clear()
      while (!run.isClear())
    } catch (error) {
      free(id)
      emit(id, "interrupted", run.isCancelled() ? undefined : NOT_CLEANED)
      throw error
    }
    free(id)
    if (run.isCancelled()) return emit(id, run.isStopped() ? "cancelled" : "interrupted")
    if (!run.isStopped()) return
    try {
      if (task.rerun) accept(id, task.rerun)
    } finally {
      emit(id, "queue-released")
    }
  }

  function free(id: string): void {
    queued.delete(id)
    running = undefined
  }

  function cancel(id: string): Promise<JobRecord> {
    const pending = cancellations.get(id)
    if (pending) return pending
    const cancellation = cancelOnce(id).finally(() => cancellations.delete(id))
    cancellations.set(id, cancellation)
    return cancellation
  }

  async function cancelOnce(id: string): Promise<JobRecord> {
    const index = queue.findIndex(entry => entry.id === id)
    if (index >= 0) return cancelWaiting(queue.splice(index, 1)[0])
    if (running?.id === id) return cancelRunning(running)
    const job = await service.getJob(id)
    const record = await readProcessRecord(id)
    if (queued.has(id)) return cancelOnce(id) // queued while this was read
    return cancelUnqueued(job, record, service, () => emit(id, "cancelled"))
  }

  async function cancelWaiting({ id, options, claim }: Entry): Promise<JobRecord> {
    queued.delete(id)
    try {
      const lastTaskKind = taskKind(options)
      return await service.patchJob(id, { status: "cancelled", stage: "已取消排队", lastTaskKind })
    } finally {
      if (!isInProcess) await removeProcessRecord(id, claim)
      emit(id, "cancelled")
    }
  }

  async function cancelRunning(task: RunningTask): Promise<JobRecord> {
    task.rerun = undefined
    await task.run.cancel()
    await task.released
    return service.getJob(task.id)
  }

  /** For the list of background tasks: preparations of samples stay out of sight. */
  function tasks(): { id: string; kind: TaskKind; running: boolean }[] {
    return [...(running ? [running] : []), ...queue]
      .filter(({ options }) => options.origin !== "sample-prep")
      .map(entry => ({ id: entry.id, kind: taskKind(entry.options), running: entry === running }))
  }

  return {
    queue,
    queued,
    enqueue,
    resume,
    consumeQueue,
    cancel,
    subscribe,
    eventsSince,
    tasks,
    submitIdempotent: (submission: Submission) =>
      submitOnce(service.requestsFile(), submission, id => emit(id, "submitted")),
    waitForTerminalJob: (options: WaitOptions) =>
      waitForTerminalJob({ readJob: service.getJob, subscribe, ...options }),
    releaseEndedTaskRegistration,
    recoverInterruptedTasks,
  }
}

/** The one service of this process. */
export const jobService = createJobService()
export const { queue, queued, enqueue, consumeQueue, cancel, subscribe, eventsSince, tasks } = jobService
