// One task that the queue has taken, from its start until nothing of it is left.
import { refusal, sourceSentence } from "../../contracts/failure.ts"
import { removeProcessRecord } from "../base/processes/process-tree.ts"
import type { JobPatch } from "../workspace/jobs/job-store.ts"
import { CANCELLED, type QueueDependencies } from "./queue-dependencies.ts"
import { type QueueOptions, taskKind } from "./queue-options.ts"
import type { createTaskEvents } from "./task-events.ts"
import { recordFailure, stateBeforeExport } from "./task-failure.ts"
import { createTaskProcess } from "./task-process.ts"

export interface Entry {
  id: string
  options: QueueOptions
  /** Proof of its registration. A task that runs in this process has none. */
  claim?: string
}

export const NOT_CLEANED = sourceSentence("TASK_CLEANUP_UNCONFIRMED")

export function createTaskRun(
  { id, options, claim }: Entry,
  service: QueueDependencies,
  { emit, emitProgress }: ReturnType<typeof createTaskEvents>,
) {
  const { produce } = service
  const process = createTaskProcess(id, claim, service)
  /** Nothing of the task runs any more. */
  let isStopped = Boolean(produce)
  /** Started by a cancellation: from then on the task is a cancelled one. */
  let termination: Promise<void> | undefined
  /** The termination that the last clearing knew of. */
  let cleared: Promise<void> | undefined

  async function attempt(): Promise<void> {
    let before: JobPatch | undefined
    const act = async () => {
      if (termination) return
      if (produce) return void (await produce(id, inProcessOptions()))
      before = await stateBeforeExport(id, options, service)
      await runProcess()
    }
    emit(id, "running")
    try {
      // Others may be at it: the workbench, which builds a project again after an edit, or another session.
      await service.exclusive(act, () => !termination)
      if (!termination) emit(id, "completed")
    } catch (error) {
      if (!termination) await settleFailure(error, before)
    }
  }

  function inProcessOptions() {
    return { ...options, onProgress, onProgressState: (value: unknown) => void emitProgress(id, value) }
  }

  function onProgress(value: unknown): void {
    const text = emitProgress(id, value)
    try {
      options.onProgress?.(text)
    } catch (error) {
      console.error("任务事件监听失败：", error)
    }
  }

  async function runProcess(): Promise<void> {
    const lastTaskKind = taskKind(options)
    await service.patchJob(id, { status: "running", lastTaskKind, cancelRequested: false, partialArtifacts: false })
    if (termination) return
    await process.run(options, onProgress)
    isStopped = true
  }

  async function settleFailure(error: unknown, before: JobPatch | undefined): Promise<void> {
    if (!produce) {
      try {
        await process.end()
        await service.cleanStoppedTask(id, claim)
      } catch (cause) {
        console.error(`${NOT_CLEANED}：`, cause)
        return emit(id, "interrupted", NOT_CLEANED)
      }
      isStopped = true
      if (termination) return
      // Only what it had started took long to go.
      if (process.hasSucceeded()) return emit(id, "completed")
    }
    await recordFailure(id, error, before, service, (type, message, sentence) =>
      emit(id, type, message, undefined, sentence),
    )
  }

  async function cancel(): Promise<void> {
    if (produce) throw refusal("TASK_CANCEL_UNSUPPORTED")
    termination = process.end()
    try {
      await termination
    } catch (error) {
      process.giveUp() // other works are waiting
      throw error
    }
  }

  /** Removes what the task has left. What was not stopped for certain stays registered. */
  async function clear(): Promise<void> {
    cleared = termination
    if (termination) await settleCancellation(termination)
    if (!isStopped || produce) return
    // The next task of this work makes the folder anew.
    await service.removeTaskTemp(id).catch(() => {})
    await removeProcessRecord(id, claim)
  }

  async function settleCancellation(termination: Promise<void>): Promise<void> {
    isStopped = await termination.then(
      () => true,
      () => false, // its caller has been told
    )
    if (!isStopped) return
    await service.cleanStoppedTask(id, claim)
    await service.patchJob(id, CANCELLED)
  }

  return {
    attempt,
    cancel,
    clear,
    /** A cancellation can come until the very end. */
    isClear: () => cleared === termination,
    isCancelled: () => termination !== undefined,
    isStopped: () => isStopped,
  }
}
