// For tests: windows like those of the desktop shell, made of targets of one headless Chromium. Each has a browser
// context of its own and the debugger interface that the shell gives.
import { spawn } from "node:child_process"
import { EventEmitter } from "node:events"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { Readable, Writable } from "node:stream"
import { findBrowser } from "../../../engine/render/browser/browser-executable.ts"
import { browserFlags } from "../../../engine/render/browser/browser-flags.ts"
import { pipeTransport } from "../../../engine/render/browser/pipe-transport.ts"
import type { OffscreenWindow, WindowDebugger } from "./electron-debugger-transport.ts"

/** The first session is the page's own. */
type WindowState = { events: EventEmitter; page: EventEmitter; sessions: string[] }

/**
 * One browser process and one pipe serve every window made here. Replies find their caller by
 * command id, and events find their window by session id. The caller has to end with `close`,
 * which stops the process and removes the profile.
 */
export async function openOffscreenWindows() {
  const profile = await mkdtemp(join(tmpdir(), "offscreen-windows-"))
  const executable = findBrowser()!
  const flags = browserFlags(executable, {}, { width: 1280, height: 720 }, profile)
  const child = spawn(executable, flags, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] })
  const transport = pipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const pending = new Map<number, { resolve(result: any): void; reject(error: Error): void }>()
  const windows = new Set<WindowState>()
  let lastId = 0

  const send = (method: string, params: Record<string, unknown> = {}, sessionId?: string) =>
    new Promise<any>((resolve, reject) => {
      // The executor runs synchronously, so the id raised here is still `lastId` on the next line;
      // the first command gets 1. The entry is stored before sending, so a reply can't come too
      // early.
      pending.set(++lastId, { resolve, reject })
      transport.send(JSON.stringify({ id: lastId, method, params, sessionId }))
    })

  transport.onmessage = text => {
    const { id, method, params, sessionId, result, error } = JSON.parse(text)
    // Events carry no id, so they find no entry here and go on to the window lookup.
    const command = pending.get(id)
    if (command) {
      pending.delete(id)
      if (error) command.reject(new Error(error.message))
      else command.resolve(result)
      return
    }
    // Events of the browser itself, and late ones of a destroyed window, belong to no window and
    // are dropped.
    const window = [...windows].find(({ sessions }) => sessions.includes(sessionId))
    if (!window) return
    // A child target speaks under a session of its own. Noting it here lets its later events find
    // the same window.
    if (method === "Target.attachedToTarget") window.sessions.push(params.sessionId)
    if (method === "Page.frameNavigated") window.events.emit("navigated")
    // The page's own session is reported as undefined, matching `send` below, where a missing
    // child stands for the page.
    window.page.emit("message", method, params, sessionId === window.sessions[0] ? undefined : sessionId)
  }

  const createWindow = async ({ signal }: { signal: AbortSignal }): Promise<OffscreenWindow> => {
    signal.throwIfAborted()
    const { browserContextId } = await send("Target.createBrowserContext")
    const { targetId } = await send("Target.createTarget", { url: "about:blank", browserContextId })
    // With `flatten`, the session's messages travel on the same pipe with a `sessionId` beside
    // them.
    const { sessionId } = await send("Target.attachToTarget", { targetId, flatten: true })
    const state: WindowState = { events: new EventEmitter(), page: new EventEmitter(), sessions: [sessionId] }
    const { events, page } = state
    windows.add(state)
    const pageDebugger: WindowDebugger = {
      attach: () => {},
      detach: () => page.emit("detach"),
      send: (method, params, child) => send(method, params, child ?? sessionId),
      on: (event: string, listener: (...args: any[]) => void) => page.on(event, listener),
      off: (event, listener) => page.off(event, listener),
    }
    const window: OffscreenWindow = {
      debugger: pageDebugger,
      url: () => "about:blank",
      visible: () => false,
      destroyed: () => !windows.has(state),
      destroy() {
        // Membership in `windows` is all that `destroyed` looks at, so it already answers true
        // when the "closed" listeners run.
        windows.delete(state)
        void send("Target.disposeBrowserContext", { browserContextId })
        events.emit("closed")
      },
      on: (event, listener) => events.on(event, listener),
    }
    // A window destroyed earlier is left alone, so an abort doesn't emit "closed" a second time.
    signal.addEventListener("abort", () => window.destroyed() || window.destroy(), { once: true })
    return window
  }

  return {
    createWindow,
    open: () => windows.size,
    async close() {
      child.kill("SIGKILL")
      // The profile is removed after the process has ended, because a running browser still writes
      // to it.
      await new Promise(resolve => child.once("exit", resolve))
      await rm(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
