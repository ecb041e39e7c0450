// A Chromium process and the DevTools connection to it.
import { EventEmitter } from "node:events"
import { setTimeout as delay } from "node:timers/promises"
import { type BrowserCommand, spawnPipedBrowser } from "../../service/render/renderer/installed-browser.ts"

type Command = { sessionId?: string; resolve(result: any): void; reject(error: Error): void }
type SessionListener = (method: string, params: any) => void
export type BrowserProcess = Awaited<ReturnType<typeof startBrowserProcess>>

const ENDED = Symbol("ended")
const CLOSING_MS = 2500
const KEPT_OUTPUT = 1500

export async function startBrowserProcess(command: BrowserCommand, env?: NodeJS.ProcessEnv) {
  const { child, transport } = spawnPipedBrowser(command, env)
  const sessions = new EventEmitter().setMaxListeners(0)
  const pending = new Map<number, Command>()
  let lastId = 0
  let isGone = false
  let output = ""

  function failCommands(sessionId?: string): void {
    for (const [id, waiting] of pending) {
      if (sessionId && waiting.sessionId !== sessionId) continue
      pending.delete(id)
      waiting.reject(new Error("Target closed"))
    }
  }

  function kill(): void {
    try {
      if (child.pid) process.kill(process.platform === "win32" ? child.pid : -child.pid, "SIGKILL")
    } catch {
      // The group is gone already.
    }
  }

  const send = (method: string, params: object = {}, sessionId?: string) =>
    new Promise<any>((resolve, reject) => {
      if (isGone) return reject(new Error("Target closed"))
      pending.set(++lastId, { sessionId, resolve, reject })
      transport.send(JSON.stringify({ id: lastId, method, params, sessionId }))
    })

  transport.onmessage = text => {
    const { id, method, params, sessionId = "", result, error } = JSON.parse(text)
    if (id === undefined) {
      if (method === "Target.detachedFromTarget") failCommands(params.sessionId)
      return void sessions.emit(sessionId, method, params)
    }
    const waiting = pending.get(id)
    pending.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result)
  }
  child.stderr?.on("data", chunk => {
    output = (output + chunk).slice(-KEPT_OUTPUT)
  })
  /** True when it has ended in good order. */
  const ended = new Promise<boolean>(resolve => {
    const end = (code: unknown) => {
      if (code instanceof Error) output += code.message
      isGone = true
      kill()
      transport.close()
      failCommands()
      sessions.emit(ENDED)
      resolve(code === 0)
    }
    child.once("exit", end).once("error", end)
  })

  const { product } = await send("Browser.getVersion").catch(() => {
    throw new Error(`The browser did not start: ${output.trim()}`)
  })
  return {
    version: String(product).replace(/^.*\//, ""),
    ended,
    /** Unlike the promise it can be left again, by those who come and go. */
    onEnd(listener: () => void): () => void {
      sessions.once(ENDED, listener)
      return () => void sessions.off(ENDED, listener)
    },
    send,
    /** For commands that only fail when what they speak to is gone, which is told by an event. */
    tell: (method: string, params?: object, sessionId?: string) => void send(method, params, sessionId).catch(() => {}),
    /** The empty session is the browser's own. */
    listen(sessionId: string, listener: SessionListener): () => void {
      sessions.on(sessionId, listener)
      return () => void sessions.off(sessionId, listener)
    },
    /** Gives it the time to write what its pages have stored. */
    async close(): Promise<void> {
      send("Browser.close").catch(() => {})
      await Promise.race([ended, delay(CLOSING_MS, undefined, { ref: false })])
      if (!isGone) kill()
      await ended
    },
  }
}
