// The desktop main process serves every task process with offscreen windows over the task's channel. A task reaches only
// the browsers that it opened itself.
import type { RenderTransport } from "../../../engine/render/index.ts"
import { createDebuggerTransport, type OffscreenWindow, type ShellVersions } from "./electron-debugger-transport.ts"

/** A task process as its launcher has it. */
type RenderWorkerChannel = {
  /**
   * Only an explicit false holds messages back; a channel without this field counts as connected.
   */
  connected?: boolean
  send(message: unknown, callback?: (error: Error | null) => void): unknown
  on(event: string, listener: (...args: any[]) => void): unknown
  off?(event: string, listener: (...args: any[]) => void): unknown
}

type RenderWorkerHostOptions = {
  createWindow(request: { origins: string[]; signal: AbortSignal; externalNetwork: boolean }): Promise<OffscreenWindow>
  versions: ShellVersions
}

/**
 * Admits no colon, so the first colon in a screenshot key always ends the browser's part.
 */
const IDENTITY = /^[0-9a-f-]{36}$/
const ENDINGS = ["exit", "disconnect", "error"]
/** What may wait for a task that has stopped reading. */
const QUEUE_LIMIT = 128 * 1024 * 1024
/**
 * Flat charge for messages with neither a text payload nor a picture, such as answers and notices
 * of closing.
 */
const SMALL_MESSAGE = 256

export function createRenderWorkerHost(options: RenderWorkerHostOptions) {
  const connections = new Set<() => void>()
  return {
    /** Answers what ends the connection. */
    connect(channel: RenderWorkerChannel): () => void {
      // The callback reads `end` when the connection ends, and by then the constant is assigned.
      const end = serveWorker(channel, options, () => connections.delete(end))
      connections.add(end)
      return end
    },
    dispose() {
      for (const end of [...connections]) end()
    },
  }
}

function serveWorker(
  channel: RenderWorkerChannel,
  { createWindow, versions }: RenderWorkerHostOptions,
  onEnd: () => void,
): () => void {
  const browsers = new Map<string, RenderTransport>()
  /** Screenshot commands under way, by browser and command. */
  const screenshots = new Set<string>()
  let dead = false
  let queuedBytes = 0
  let sending: Promise<void> = Promise.resolve()

  // Runs once, though several of the ending events may follow each other. `dead` is set first, so
  // an onclose that fires while the browsers are closed sends nothing.
  const dispose = () => {
    if (dead) return
    dead = true
    for (const browser of [...browsers.values()]) browser.close()
    browsers.clear()
    channel.off?.("message", onMessage)
    for (const event of ENDINGS) channel.off?.(event, dispose)
    onEnd()
  }

  // Messages leave one at a time, in order, and their bytes count from acceptance until the
  // channel has taken them. With 100 MiB waiting, a picture of 30 MiB passes the limit of 128 MiB
  // and ends the whole connection.
  const send = (message: Record<string, any>) => {
    if (dead) return
    const { payload, screenshot } = message
    const bytes = screenshot?.length ?? (typeof payload === "string" ? Buffer.byteLength(payload) : SMALL_MESSAGE)
    if (queuedBytes + bytes > QUEUE_LIMIT) return dispose()
    queuedBytes += bytes
    sending = sending.then(async () => {
      try {
        // Checked again, because the connection may have ended while this message waited its turn.
        if (!dead && channel.connected !== false) await handOver({ type: "electron-render", ...message })
      } catch {
        // Catching keeps the chain resolved; after a rejection the later steps would be skipped
        // and their bytes never given back.
        dispose()
      } finally {
        queuedBytes -= bytes
      }
    })
  }
  const handOver = (message: object) =>
    new Promise<void>((resolve, reject) => {
      channel.send(message, error => (error ? reject(error) : resolve()))
    })

  const open = (browserId: string, { origins, externalNetwork }: Record<string, any> = {}) => {
    if (browsers.has(browserId)) throw new Error("Duplicate browser")
    if (!Array.isArray(origins) || !origins.every(isLoopbackOrigin)) {
      throw new Error("Render host requires exact loopback origins")
    }
    const browser = createDebuggerTransport({
      createWindow: signal => createWindow({ origins, signal, externalNetwork: externalNetwork === true }),
      versions,
    })
    browser.onmessage = text => send({ action: "cdp", browserId, ...withoutPicture(browserId, text) })
    // The browser stays in the map here, so a later close still finds its metrics.
    browser.onclose = () => send({ action: "closed", browserId })
    browsers.set(browserId, browser)
    return { versions }
  }

  /** A picture travels as bytes beside its message, not as text within. */
  const withoutPicture = (browserId: string, text: string): { payload: unknown; screenshot?: Buffer } => {
    // Spares parsing each message while no screenshot is awaited.
    if (!screenshots.size) return { payload: text }
    const message = JSON.parse(text)
    // Events carry no id. The deletion both recognises a screenshot's answer and forgets it, even
    // if the command failed.
    if (message.id === undefined || !screenshots.delete(`${browserId}:${message.id}`)) return { payload: text }
    if (typeof message.result?.data !== "string") return { payload: text }
    const { data, ...result } = message.result
    // An answer with id 1 and data "AP8H" leaves as { id: 1, result: {} } beside the bytes 0, 255,
    // 7.
    return { payload: { ...message, result }, screenshot: Buffer.from(data, "base64") }
  }

  // An unknown browser is no error: the answer then has no metrics.
  const close = (browserId: string) => {
    const browser = browsers.get(browserId)
    browsers.delete(browserId)
    browser?.close()
    return { remainingBrowsers: browsers.size, metrics: browser?.metrics }
  }

  const command = (browserId: string, payload: unknown) => {
    const browser = browsers.get(browserId)
    if (!browser) throw new Error("Browser does not belong to task worker")
    if (typeof payload !== "string") throw new Error("Invalid CDP payload")
    const { id, method } = JSON.parse(payload)
    // Noted before sending, so that even an immediate answer is recognised.
    if (method === "Page.captureScreenshot") screenshots.add(`${browserId}:${id}`)
    browser.send(payload)
  }

  const onMessage = (message: any) => {
    if (dead || message?.type !== "electron-render") return
    const { action, browserId, requestId, options, payload } = message
    try {
      if (typeof browserId !== "string" || !IDENTITY.test(browserId)) throw new Error("Invalid browser identity")
      if (action === "cdp") return command(browserId, payload)
      if (action !== "open" && action !== "close") throw new Error("Unknown render-host action")
      const result = action === "open" ? open(browserId, options) : close(browserId)
      if (requestId) send({ requestId, result })
    } catch (error) {
      if (requestId) return send({ requestId, error: (error as Error).message })
      // Its end says so by itself.
      if (browsers.has(browserId)) close(browserId)
      else send({ action: "closed", browserId })
    }
  }

  channel.on("message", onMessage)
  for (const event of ENDINGS) channel.on(event, dispose)
  return dispose
}

function isLoopbackOrigin(value: unknown): boolean {
  if (typeof value !== "string" || !URL.canParse(value)) return false
  const { origin, protocol, hostname, port } = new URL(value)
  return origin === value && protocol === "http:" && ["127.0.0.1", "localhost"].includes(hostname) && port !== ""
}
