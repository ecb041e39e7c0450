/*
 * Turns text messages on one transport into commands that return promises and into events for
 * listeners. A command gets a fresh id and waits in `pending` until a reply with that id, the end
 * of its session or the close of the transport settles it. Messages without an id go to the
 * listeners under their session and method. `ends` remembers why a session is over, so later
 * commands to it are refused before they reach the transport.
 */
import type { Cdp, RenderTransport } from "../types.ts"

export type CdpConnection = {
  browser: Cdp
  session(sessionId: string): Cdp
  /** Why commands to the session fail from now on, or undefined while it lives. */
  endOf(sessionId: string): string | undefined
  isClosed(): boolean
  closed: Promise<void>
}

type Listener = (params: any) => void
type Pending = { sessionId: string; method: string; resolve(result: any): void; reject(error: Error): void }

const BROWSER = ""

/** DevTools over one transport, with flat sessions. A command whose session ends fails at once. */
export function connectCdp(transport: RenderTransport): CdpConnection {
  const pending = new Map<number, Pending>()
  const listeners = new Map<string, Set<Listener>>()
  const ends = new Map<string, string>()
  let id = 0
  let over = false
  let resolveClosed = () => {}
  const closed = new Promise<void>(resolve => {
    resolveClosed = resolve
  })

  const failPending = (why: string, sessionId?: string) => {
    // A Map may lose the current entry while it is iterated; the loop still reaches the rest.
    // Without `sessionId`, the commands of all sessions fail.
    for (const [key, command] of pending) {
      if (sessionId !== undefined && command.sessionId !== sessionId) continue
      pending.delete(key)
      command.reject(new Error(`${why} (${command.method})`))
    }
  }

  const endSession = (sessionId: string, why: string) => {
    // A page that crashed is detached later on; the first reason is the one that helps.
    if (!ends.has(sessionId)) ends.set(sessionId, why)
    failPending(why, sessionId)
  }

  transport.onmessage = text => {
    const message = JSON.parse(text)
    if (message.id !== undefined) {
      const command = pending.get(message.id)
      pending.delete(message.id)
      // The command was already rejected when its session ended, so a late reply has nobody to go
      // to.
      if (!command) return
      if (message.error) command.reject(new Error(`${message.error.message} (${command.method})`))
      else command.resolve(message.result)
      return
    }
    const { method, params, sessionId = BROWSER } = message
    if (method === "Inspector.targetCrashed") endSession(sessionId, "Page crashed!")
    if (method === "Target.detachedFromTarget") endSession(params.sessionId, "Target closed")
    // An end is recorded before the listeners run, so one that asks `endOf` gets the reason. The
    // copy lets a listener call `on` or `off` without changing the round under way.
    for (const listener of [...(listeners.get(`${sessionId} ${method}`) ?? [])]) listener(params)
  }

  transport.onclose = () => {
    if (over) return
    over = true
    failPending("Target closed")
    resolveClosed()
  }

  const session = (sessionId: string): Cdp => ({
    send(method, params = {}) {
      const why = over ? "Session closed" : ends.get(sessionId)
      if (why) return Promise.reject(new Error(`${why} (${method})`))
      return new Promise((resolve, reject) => {
        // Stored before sending, so that a reply that comes during `send` finds its command.
        pending.set(++id, { sessionId, method, resolve, reject })
        try {
          transport.send(JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) }))
        } catch (error) {
          pending.delete(id)
          reject(error)
        }
      })
    },
    on(event, listener) {
      const key = `${sessionId} ${event}`
      const set = listeners.get(key)
      if (set) set.add(listener)
      else listeners.set(key, new Set([listener]))
    },
    off(event, listener) {
      const key = `${sessionId} ${event}`
      const set = listeners.get(key)
      set?.delete(listener)
      if (!set?.size) listeners.delete(key)
    },
  })

  return { browser: session(BROWSER), session, endOf: sessionId => ends.get(sessionId), isClosed: () => over, closed }
}
