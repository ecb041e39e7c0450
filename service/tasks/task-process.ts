// The process of one task, with all that it starts.
import { refusal } from "../../contracts/failure.ts"
import type { Launch, QueueDependencies } from "./queue-dependencies.ts"
import { type QueueOptions, workerOptions } from "./queue-options.ts"

const GIVE_UP_MS = 2200

export function createTaskProcess(id: string, claim: string | undefined, service: QueueDependencies) {
  /** Under way between the decision to start the process and its start. */
  let launching: Promise<Launch> | undefined
  let hasSucceeded = false
  let giveUp = () => {}

  /** Resolves when the task has succeeded and nothing of it runs any more. */
  async function run(options: QueueOptions, onProgress: (value: unknown) => void): Promise<void> {
    launching = Promise.resolve(service.launchTaskProcess(id, workerOptions(options), onProgress, claim))
    const { child, done } = await launching
    launching = undefined
    await Promise.race([done, givenUp(child)])
    hasSucceeded = true
    await end()
  }

  /** Fails some time after `giveUp`. A child that nobody has waited for keeps its id: it can be killed without a doubt. */
  function givenUp(child: Launch["child"]): Promise<never> {
    return new Promise((_, reject) => {
      giveUp = () => {
        child?.kill?.("SIGKILL")
        setTimeout(reject, GIVE_UP_MS, refusal("TASK_CLEANUP_UNCONFIRMED", { status: 409 }))
      }
    })
  }

  async function end(): Promise<void> {
    // Before the process exists there would be nothing to find.
    if (launching) await launching.catch(() => {}) // told by `run`
    await service.terminateTaskProcesses(id, claim)
  }

  return {
    run,
    end,
    /** Ends the wait for a process that could not be ended in the ordinary way. */
    giveUp: () => giveUp(),
    hasSucceeded: () => hasSucceeded,
  }
}
