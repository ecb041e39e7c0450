// The way from a task process back to whoever launched it, the same for both kinds of start.
import { EventEmitter } from "node:events"

export interface TaskPeer {
  on(event: "message" | "disconnect", listener: (message: any) => void): unknown
  once(event: "message" | "disconnect", listener: (message: any) => void): unknown
  off(event: "message" | "disconnect", listener: (message: any) => void): unknown
  connected?: boolean
  /** True when the message was handed over. Absent in a process that nobody launched over a channel. */
  send?(message: unknown, callback?: (error: Error | null) => void): boolean
}

interface ParentPort {
  on(event: "message", listener: (event: { data: unknown }) => void): unknown
  postMessage(message: unknown): void
}

const parentPort = () => (process as { parentPort?: ParentPort }).parentPort

/** Whether this process is a utility process of the desktop shell. */
export const utilityWorker = () => Boolean(parentPort())

let adapter: TaskPeer | undefined

export function taskPeer(): TaskPeer {
  const port = parentPort()
  if (!port) return process as TaskPeer
  adapter ??= adaptPort(port)
  return adapter
}

function adaptPort(port: ParentPort): TaskPeer {
  const events = new EventEmitter()
  port.on("message", ({ data }) => events.emit("message", data))
  return Object.assign(events, {
    connected: true,
    send(message: unknown, callback?: (error: Error | null) => void) {
      let failure: Error | null = null
      try {
        port.postMessage(message)
      } catch (error) {
        failure = error as Error
      }
      setImmediate(() => callback?.(failure))
      return failure === null
    },
  })
}
