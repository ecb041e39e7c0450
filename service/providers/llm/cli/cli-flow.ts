// The processes of an installation or a sign-in: in a group of their own, so that a stop reaches all that they started.
import { type ChildProcess, spawn } from "node:child_process"
import { mkdir } from "node:fs/promises"
import { endGroupWithThisProcess, signalGroup } from "../../../base/processes/process-group.ts"

const KILL_AFTER_MS = 500

export interface FlowResult {
  ok: boolean
  message: string
}

interface FlowOptions {
  cwd: string
  platform: NodeJS.Platform
  signal?: AbortSignal
  timeoutMs: number
  /** The two reasons for a stop that every flow has. */
  cancelled: string
  timedOut: string
  /** Called once for each output stream. */
  relay: () => { write(chunk: Buffer): void; end(): void }
}

/** How a process ended; `startError` when it never ran. */
export type Ending = { code: number | null; startError?: Error }

/** Runs one process at a time, under one time limit. Whoever opens a flow closes it. */
export async function openFlow({ cwd, platform, signal, timeoutMs, cancelled, timedOut, relay }: FlowOptions) {
  if (signal?.aborted) throw new Error(cancelled)
  await mkdir(cwd, { recursive: true })
  if (signal?.aborted) throw new Error(cancelled)

  let child: ChildProcess | undefined
  let stopReason: string | undefined
  let isClosed = false

  function stop(reason: string): void {
    if (stopReason || isClosed) return
    stopReason = reason
    const stopped = child
    if (!stopped) return
    signalGroup(stopped, "SIGTERM")
    // Also when the process itself has gone by then: its descendants may not have.
    setTimeout(() => {
      signalGroup(stopped, "SIGKILL")
      // One that has left the group, such as a browser, would hold the streams and with them the flow.
      stopped.stdout?.destroy()
      stopped.stderr?.destroy()
    }, KILL_AFTER_MS)
  }
  const cancel = () => stop(cancelled)
  const limit = setTimeout(() => stop(timedOut), timeoutMs)
  signal?.addEventListener("abort", cancel, { once: true })

  const run = (command: string, args: readonly string[], input: "pipe" | "ignore" = "ignore") =>
    new Promise<Ending>(resolve => {
      if (stopReason) return resolve({ code: null })
      const env = { ...process.env, NO_COLOR: "1" }
      child = spawn(command, args, { cwd, env, stdio: [input, "pipe", "pipe"], detached: platform !== "win32" })
      endGroupWithThisProcess(child)
      child.stdin?.on("error", () => {}) // the tool may end without reading
      for (const stream of [child.stdout, child.stderr]) {
        const { write, end } = relay()
        stream?.on("data", write).on("end", end)
      }
      child.on("error", startError => resolve({ code: null, startError }))
      child.on("close", code => resolve({ code }))
    }).catch((startError): Ending => ({ code: null, startError }))

  return {
    run,
    stop,
    stopReason: () => stopReason,
    isRunning: () => !stopReason && !isClosed,
    type: (key: string) => void child?.stdin?.write(key),
    close(): void {
      isClosed = true
      clearTimeout(limit)
      signal?.removeEventListener("abort", cancel)
    },
  }
}

export type Flow = Awaited<ReturnType<typeof openFlow>>
