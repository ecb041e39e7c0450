/*
 * Delivers events synchronously and tells the sender whether a listener objected: `emit` hands the
 * listeners added by `on` one shared `refuse`, which counts only if called before `emit` returns,
 * not after an `await`.
 */
import { EventEmitter } from "node:events"
import type { Listen } from "./types.ts"

/** Events that a listener may refuse. */
export function createEvents<Events>() {
  const emitter = new EventEmitter().setMaxListeners(0)
  const on: Listen<Events> = (name, listener) => {
    emitter.on(name as string, listener)
    return () => void emitter.off(name as string, listener)
  }

  /** False when a listener has refused. */
  function emit<Name extends keyof Events>(name: Name, data?: Events[Name]): boolean {
    let isAccepted = true
    const refuse = () => {
      isAccepted = false
    }
    emitter.emit(name as string, { ...data, refuse })
    return isAccepted
  }
  return { on, emit }
}
