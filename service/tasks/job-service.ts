// The queue of one serving process: one task at a time, each in a process of its own that can be ended with all it started.

import { refusal, sentenceOf, sourceSentence } from "../../contracts/failure.ts"
import type { JobRecord, TaskKind } from "../../contracts/job.ts"
import { fieldsOf } from "../../contracts/values.ts"
import { workKind } from "../../contracts/work-kind.ts"
import { messageOf } from "../base/common.ts"
import { requestsFile } from "../base/disk/paths.ts"
import { environmentFailure } from "../base/messages/environment-errors.ts"
import { codeOf } from "../base/messages/failure.ts"
import { rendererCrashFailure } from "../base/messages/ui-text-codes.ts"
import {
  cleanStoppedTask,
  currentProcessOwner,
  isRegistered,
  ownerAlive,
  type ProcessRecord,
  readProcessRecord,
  registerQueuedTask,
  removeProcessRecord,
  removeTaskTemp,
  takeOverRegistration,
  terminateTaskProcesses,
  withTaskRecovery,
} from "../base/processes/process-tree.ts"
import { clearStaleProcessingLock, exclusiveInTurn } from "../base/processes/processing-lock.ts"
import { failJob, getJob, type JobPatch, patchJob } from "../workspace/jobs/job-store.ts"
import { recoverInterruptedTasks, releaseDeadRegistration, releaseEndedTaskRegistration } from "./interrupted-tasks.ts"
import { type Submission, submitOnce } from "./submissions.ts"
import { createTaskEvents, type TaskEvent } from "./task-events.ts"
import { launchTaskProcess } from "./task-launch.ts"
import { type WaitOptions, waitForTerminalJob } from "./terminal-job.ts"

export type { TaskEvent }

export interface QueueOptions {
  /** Produce from the saved storyboard instead of the source document. */
  fromStoryboard?: boolean
  storyboardOnly?: boolean
  /** Compile the picture and render no video file. */
  compileOnly?: boolean
  versionSource?: "me" | "agent" | "system"
  restoredFrom?: { id: string; createdAt: string }
  agentChange?: boolean
  agentBeforeRef?: string
  /** A work made from a one-line description. */
  description?: boolean
  origin?: "user" | "sample-prep"
  /** Whoever asked was told that it will be done, and may be gone: it survives this session. */
  isPromised?: boolean
  onProgress?: (message: string) => void
}

interface Entry {
  id: string
  options: QueueOptions
}

/** The entry that the consumer has taken, until it has let go of it. */
interface RunningTask extends Entry {
  /** Nothing of the task runs any more. */
  isStopped: boolean
  hasSucceeded?: boolean
  /** Under way between the decision to start the task's process and its start. */
  launch?: Promise<unknown>
  /** Started by a cancellation: from then on the task is a cancelled one. */
  termination?: Promise<unknown>
  /** Ends the wait for a task that could not be ended in the ordinary way. */
  giveUp?: () => void
  /** The newest compile request that came in while this compile ran. */
  rerun?: QueueOptions
  /** With the failure that kept the task's registration in place, if there was one. */
  released: Promise<unknown>
  release: (failure?: unknown) => void
}

interface Launch {
  child?: { kill?(signal: "SIGKILL"): unknown }
  done: Promise<unknown>
}

const installed = {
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

export type JobServiceDependencies = typeof installed & {
  /** Runs the tasks in this process: nothing is registered then, and a running task cannot be cancelled. */
  produce: (id: string, options: object) => Promise<unknown>
}

const GIVE_UP_MS = 2200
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
const CANCELLED: JobPatch = {
  status: "cancelled",
  stage: "已取消，可重试",
  cancelRequested: false,
  partialArtifacts: true,
}
const NOT_CLEANED = sourceSentence("TASK_CLEANUP_UNCONFIRMED")

export function createJobService(dependencies: Partial<JobServiceDependencies> = {}) {
  const { produce } = dependencies
  const service = { ...installed, ...dependencies }
  const { emit, subscribe, eventsSince } = createTaskEvents()
  const queue: Entry[] = []
  const queued = new Set<string>()
  const claims = new Map<string, string>()
  const cancellations = new Map<string, Promise<JobRecord>>()
  let running: RunningTask | undefined
  let isConsuming = false

  /** The one way in. What a dead session has left of an earlier task of the work is cleared away first. */
  async function enqueue(id: string, options: QueueOptions = {}): Promise<void> {
    const isLeft = !produce && !queued.has(id) && isRegistered(id)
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
    if (queued.has(id)) {
      const isCompiling = running?.id === id && running.options.compileOnly && !running.termination
      // The user knows nothing of what an agent was promised, and may ask for more than a compile.
      if (!isCompiling || !(options.compileOnly || running!.options.isPromised))
        throw refusal("TASK_QUEUED_BUSY", { status: 409 })
      running!.rerun = withExport(running!.rerun, options)
      return
    }
    if (!produce) claims.set(id, register())
    const entry = { id, options: { ...options, origin: options.origin ?? "user" } }
    queued.add(id)
    const isPreparation = ({ options }: Entry) => options.origin === "sample-prep"
    const next = isPreparation(entry) ? -1 : queue.findIndex(isPreparation)
    queue.splice(next < 0 ? queue.length : next, 0, entry)
    emit(id, "queued")
    void consumeQueue()
  }

  async function consumeQueue(): Promise<void> {
    if (isConsuming) return
    isConsuming = true
    while (queue.length) {
      try {
        await run(queue.shift()!)
      } catch (error) {
        console.error("任务队列执行失败：", error) // what went wrong with one work is no reason to keep others waiting
      }
    }
    isConsuming = false
  }

  async function run({ id, options }: Entry): Promise<void> {
    let release!: RunningTask["release"]
    const released = new Promise<unknown>(resolve => {
      release = resolve
    })
    const task: RunningTask = { id, options, isStopped: Boolean(produce), released, release }
    running = task
    emit(id, "running")
    let before: JobPatch | undefined
    try {
      // Others may be at it: the workbench, which builds a project again after an edit, or another session.
      await service.exclusive(
        async () => {
          if (task.termination) return
          if (produce) return void (await produce(id, inProcessOptions(task)))
          before = await stateBeforeExport(task)
          await runIsolated(task)
        },
        () => !task.termination,
      )
      if (!task.termination) emit(id, "completed")
    } catch (error) {
      if (!task.termination) await settleFailure(task, error, before)
    } finally {
      await letGo(task)
    }
  }

  function inProcessOptions({ id, options }: Entry) {
    const onProgressState = (value: unknown) => void emitProgress(id, value)
    return { ...options, onProgress: progressHandler(id, options), onProgressState }
  }

  /** An export that cannot even begin leaves a video file's work as it was: playable. */
  async function stateBeforeExport({ id, options }: Entry): Promise<JobPatch | undefined> {
    if (options.compileOnly || options.storyboardOnly) return undefined
    const job = await service.getJob(id).catch(() => undefined)
    if (!job || workKind(job) !== "video-file" || job.status === "queued" || job.status === "running") return undefined
    return Object.fromEntries(RESTORED_FIELDS.map(field => [field, job[field] ?? null]))
  }

  async function runIsolated(task: RunningTask): Promise<void> {
    const { id, options } = task
    const lastTaskKind = taskKind(options)
    await service.patchJob(id, { status: "running", lastTaskKind, cancelRequested: false, partialArtifacts: false })
    if (task.termination) return
    const launch = service.launchTaskProcess(id, workerOptions(options), progressHandler(id, options), claims.get(id))
    task.launch = Promise.resolve(launch)
    const { child, done } = await launch
    task.launch = undefined
    await Promise.race([done, givenUp(task, child)])
    task.hasSucceeded = true
    await service.terminateTaskProcesses(id, claims.get(id))
    task.isStopped = true
  }

  /** Fails some time after `giveUp`. A child that nobody has waited for keeps its id: it can be killed without a doubt. */
  function givenUp(task: RunningTask, child: Launch["child"]): Promise<never> {
    return new Promise((_, reject) => {
      task.giveUp = () => {
        child?.kill?.("SIGKILL")
        setTimeout(reject, GIVE_UP_MS, refusal("TASK_CLEANUP_UNCONFIRMED", { status: 409 }))
      }
    })
  }

  function progressHandler(id: string, options: QueueOptions) {
    return (value: unknown) => {
      const text = emitProgress(id, value)
      try {
        options.onProgress?.(text)
      } catch (error) {
        console.error("任务事件监听失败：", error)
      }
    }
  }

  /** Productions report a text, or a record of a text and their estimate. */
  function emitProgress(id: string, value: unknown): string {
    const { message, progress } = typeof value === "string" ? { message: value } : ((value ?? {}) as Partial<TaskEvent>)
    const text = message || "制作进度已更新"
    emit(id, "progress", text, progress)
    return text
  }

  async function settleFailure(task: RunningTask, error: unknown, before: JobPatch | undefined): Promise<void> {
    const { id } = task
    if (!produce) {
      try {
        await service.terminateTaskProcesses(id, claims.get(id))
        await service.cleanStoppedTask(id, claims.get(id))
      } catch (cause) {
        console.error(`${NOT_CLEANED}：`, cause)
        return emit(id, "interrupted", NOT_CLEANED)
      }
      task.isStopped = true
      if (task.termination) return
      // Only what it had started took long to go.
      if (task.hasSucceeded) return emit(id, "completed")
    }
    const message = messageOf(error)
    // The task's process passes on what its own failure was.
    const { detail } = fieldsOf(error)
    const sentence = sentenceOf(produce ? error : detail)
    if (codeOf(error) === "VIDEO_EXPORT_PREFLIGHT_FAILED" && before) {
      const lastExportError = { message, at: new Date().toISOString(), ...sentence }
      await service.patchJob(id, { ...before, lastExportError })
      return emit(id, "error", message, undefined, sentence)
    }
    if (codeOf(error) === "TASK_INTERRUPTED") {
      const stage = "制作已中断，可重试"
      await service.patchJob(id, { status: "interrupted", stage, partialArtifacts: true, error: null })
      return emit(id, "interrupted")
    }
    const job = await service.getJob(id).catch(() => undefined)
    // The task knows its machine's failure better than the text that came out of it tells.
    const diagnosis =
      job?.status === "error" && job.errorDetail ? environmentFailure({ ...job, ...job.errorDetail }) : null
    // The work keeps what was wrong with its content or this machine, not only that its task failed.
    const cause = !produce && detail ? { ...detail, message } : error
    const failure = diagnosis ?? environmentFailure(cause) ?? rendererCrashFailure(message)
    try {
      if (!diagnosis) await service.failJob(id, message, cause)
    } finally {
      if (failure) emit(id, "error", failure.userMessage)
      else emit(id, "error", message, undefined, sentence)
    }
  }

  /** Whatever happens in here, the work leaves the queue. What was not stopped for certain stays registered. */
  async function letGo(task: RunningTask): Promise<void> {
    const { id } = task
    let failure: unknown
    let seen: Promise<unknown> | undefined
    try {
      do {
        seen = task.termination
        if (seen) await settleCancellation(task, seen)
        if (task.isStopped && !produce) await unregister(id)
      } while (task.termination !== seen) // a cancellation can come until the very end
    } catch (error) {
      failure = error
      task.isStopped = false
    }
    queued.delete(id)
    running = undefined
    task.release(failure)

    if (task.termination) emit(id, task.isStopped ? "cancelled" : "interrupted")
    else if (failure) emit(id, "interrupted", NOT_CLEANED)
    else if (task.isStopped) {
      try {
        if (task.rerun) accept(id, task.rerun)
      } finally {
        emit(id, "queue-released")
      }
    }
    if (failure) throw failure
  }

  async function settleCancellation(task: RunningTask, termination: Promise<unknown>): Promise<void> {
    task.isStopped = await termination.then(
      () => true,
      () => false, // its caller has been told
    )
    if (!task.isStopped) return
    await service.cleanStoppedTask(task.id, claims.get(task.id))
    await service.patchJob(task.id, CANCELLED)
  }

  async function unregister(id: string): Promise<void> {
    try {
      await service.removeTaskTemp(id)
    } catch {
      // The next task of this work makes the folder anew.
    }
    await removeProcessRecord(id, claims.get(id))
    claims.delete(id)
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
    return cancelElsewhere(id)
  }

  async function cancelWaiting({ id, options }: Entry): Promise<JobRecord> {
    queued.delete(id)
    try {
      const lastTaskKind = taskKind(options)
      return await service.patchJob(id, { status: "cancelled", stage: "已取消排队", lastTaskKind })
    } finally {
      if (!produce) {
        await removeProcessRecord(id, claims.get(id))
        claims.delete(id)
      }
      emit(id, "cancelled")
    }
  }

  async function cancelRunning(task: RunningTask): Promise<JobRecord> {
    const { id } = task
    task.rerun = undefined
    if (produce) throw refusal("TASK_CANCEL_UNSUPPORTED")
    const terminate = async () => service.terminateTaskProcesses(id, claims.get(id))
    // Before its process exists there would be nothing to find.
    task.termination = task.launch ? task.launch.then(terminate, terminate) : terminate()
    try {
      await task.termination
    } catch (error) {
      task.giveUp?.() // other works are waiting
      throw error
    }
    const failure = await task.released
    if (failure) throw failure
    return service.getJob(id)
  }

  async function cancelElsewhere(id: string): Promise<JobRecord> {
    const job = await service.getJob(id)
    const record = await readProcessRecord(id)
    if (queued.has(id)) return cancelOnce(id) // queued while this was read
    if (record && isOwn(record)) return cancelUnconfirmed(job, record)
    if (record && !ownerAlive(record.owner)) return withTaskRecovery(id, () => cancelOfDeadSession(id))
    if (job.interruption?.code === "OWNER_DISCONNECTED") {
      await service.cleanStoppedTask(id)
      const cancelled = await service.patchJob(id, { ...CANCELLED, error: null })
      emit(id, "cancelled")
      return cancelled
    }
    if (job.status === "running" || job.status === "queued") {
      throw refusal("TASK_OTHER_SESSION_BUSY", { status: 409 })
    }
    return job
  }

  /** A task of this session whose end could not be confirmed when the queue let go of it. */
  async function cancelUnconfirmed(job: JobRecord, record: ProcessRecord): Promise<JobRecord> {
    const { id } = job
    await service.terminateTaskProcesses(id, record.token)
    await service.cleanStoppedTask(id, record.token)
    // It may have finished its work before it failed to go: then only the registration is in the way.
    const isOpen = job.status === "running" || job.status === "queued"
    const settled = isOpen ? await service.patchJob(id, { ...CANCELLED, error: null }) : job
    await removeProcessRecord(id, record.token)
    claims.delete(id)
    if (isOpen) emit(id, "cancelled")
    return settled
  }

  async function cancelOfDeadSession(id: string): Promise<JobRecord> {
    const job = await service.getJob(id)
    const record = await readProcessRecord(id)
    if (!record) return job
    if (ownerAlive(record.owner)) throw refusal("TASK_ACTIVE_SESSION_BUSY", { status: 409 })
    await service.terminateTaskProcesses(id, record.token)
    await service.cleanStoppedTask(id, record.token)
    const cancelled = await service.patchJob(id, { ...CANCELLED, error: null })
    await removeProcessRecord(id, record.token)
    await clearStaleProcessingLock()
    emit(id, "cancelled")
    return cancelled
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

export function isOwn({ owner }: ProcessRecord): boolean {
  const { pid, birth } = currentProcessOwner()
  return owner.pid === pid && owner.birth === birth
}

/** The newest of two requests for a work, but for an export that was asked for before: it makes the new picture too. */
export const withExport = (earlier: QueueOptions | undefined, newest: QueueOptions): QueueOptions =>
  earlier && !earlier.compileOnly && newest.compileOnly ? earlier : newest

export function taskKind({ description, compileOnly, storyboardOnly, fromStoryboard }: QueueOptions): TaskKind {
  if (description) return "make"
  if (compileOnly) return "compile"
  if (storyboardOnly) return "storyboard"
  return fromStoryboard ? "export" : "make"
}

/** What crosses to the task's process. */
function workerOptions(options: QueueOptions) {
  const { fromStoryboard, storyboardOnly, versionSource, restoredFrom, agentBeforeRef } = options
  return {
    fromStoryboard,
    storyboardOnly,
    ...(versionSource && { versionSource }),
    ...(restoredFrom && { restoredFrom }),
    ...(options.compileOnly && { compileOnly: true }),
    ...(options.description && { description: true }),
    ...(options.agentChange && { agentChange: true, ...(agentBeforeRef && { agentBeforeRef }) }),
  }
}

/** The one service of this process. */
export const jobService = createJobService()
export const { queue, queued, enqueue, consumeQueue, cancel, subscribe, eventsSince, tasks } = jobService
