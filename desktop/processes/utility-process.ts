// The store edition may not start its own executable. Its tasks run in utility processes of the shell, which the
// queue sees as child processes.
import { EventEmitter } from "node:events"
import { type LaunchedProcess, setTaskLauncher, type TaskLauncher } from "../../service/tasks/task-launch.ts"
import type { Shell, UtilityProcess } from "../shell/types.ts"
import { builtProgram } from "./process-start.ts"

export function adaptUtilityProcess(utility: UtilityProcess): LaunchedProcess & EventEmitter {
  // A signal asked for before the process has a pid; the `spawn` handler delivers it.
  let deferredSignal: NodeJS.Signals | undefined
  const child = Object.assign(new EventEmitter(), {
    pid: undefined as number | undefined,
    connected: true,
    // It shares the application's group, which must never be signalled.
    ownGroup: false,
    stderr: utility.stderr,
    send(message: unknown, callback?: (error: Error | null) => void): boolean {
      let failure: Error | null = null
      try {
        if (!child.connected) throw new Error("Task worker channel closed")
        utility.postMessage(message)
      } catch (error) {
        failure = error as Error
      }
      // The callback runs in a later turn whether or not the sending worked, while the return
      // value tells of a failure at once.
      setImmediate(() => callback?.(failure))
      return failure === null
    },
    kill(signal?: NodeJS.Signals): boolean {
      if (!child.connected) return false
      if (child.pid === undefined) {
        deferredSignal = signal ?? "SIGTERM"
        return true
      }
      try {
        // A named signal goes straight to the pid; without one the shell's own `kill` is used. For
        // a process that is gone `process.kill` throws, which counts as false.
        return signal ? process.kill(child.pid, signal) : utility.kill()
      } catch {
        return false
      }
    },
    unref() {},
  })

  // The pid is set before `spawn` is told, so that listeners can read it; a deferred signal
  // follows last.
  utility.once("spawn", () => {
    child.pid = utility.pid
    child.emit("spawn")
    if (deferredSignal) child.kill(deferredSignal)
  })
  utility.on("message", message => child.emit("message", message))
  utility.on("error", (kind, place) => {
    const error = new Error(`Utility process failed: ${kind}${place ? ` at ${place}` : ""}`)
    // An EventEmitter throws on `error` when nobody listens, so without a listener the failure is
    // only logged.
    if (child.listenerCount("error")) child.emit("error", error)
    else console.error(error)
  })
  utility.once("exit", code => {
    // Cleared first, so that a `send` or `kill` from a listener of the two events below is already
    // refused.
    child.connected = false
    child.emit("disconnect")
    child.emit("exit", code, null)
  })
  return child
}

type Forker = Pick<Shell, "forkUtility" | "packaged">

export const createUtilityLauncher =
  ({ forkUtility, packaged }: Forker): TaskLauncher =>
  ({ entry, args, env, stderr }) => {
    // The "-" tells utility-entry.ts to load nothing ahead of the target.
    const first = packaged ? builtProgram("worker-runtime") : "-"
    return adaptUtilityProcess(forkUtility(builtProgram("utility-entry"), [first, entry, ...args], { env, stderr }))
  }

export const installUtilityLauncher = (shell: Forker) => setTaskLauncher(createUtilityLauncher(shell))
