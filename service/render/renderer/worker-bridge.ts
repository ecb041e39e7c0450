// The task side of the channel to the desktop main process, whose offscreen windows draw the frames.
import { randomUUID } from "node:crypto"
import type { RenderTransport } from "../../../engine/render/index.ts"
import { type TaskPeer, taskPeer } from "../../base/processes/task-peer.ts"

const REQUEST_LIMIT_MS = 30_000
export const NO_HOST = "Electron renderer requires desktop task-worker IPC; no Chrome fallback"

export type BridgeOptions = {
  quenlomirOrigin?: string
  quenlomirOrigins?: string[]
  externalNetwork?: boolean
}

type Pending = { resolve(result: any): void; reject(error: Error): void; timer: NodeJS.Timeout }

export type WorkerBridge = { open(options: BridgeOptions): Promise<RenderTransport>; dispose(): void }

export function createWorkerBridge(peer: TaskPeer = taskPeer()): WorkerBridge {
  const pending = new Map<string, Pending>()
  const transports = new Map<string, RenderTransport>()
  let closed = false

  const send = (message: Record<string, unknown>) => {
    if (closed || !canReachHost(peer)) throw new Error(NO_HOST)
    peer.send?.({ type: "electron-render", ...message }, error => {
      if (error) disconnect()
    })
  }

  const settle = (requestId: string) => {
    const request = pending.get(requestId)
    pending.delete(requestId)
    clearTimeout(request?.timer)
    return request
  }

  const request = (action: "open" | "close", fields: Record<string, unknown>) =>
    new Promise<any>((resolve, reject) => {
      const requestId = randomUUID()
      const expire = () => settle(requestId)?.reject(new Error(`Electron host ${action} timeout`))
      pending.set(requestId, { resolve, reject, timer: setTimeout(expire, REQUEST_LIMIT_MS) })
      try {
        send({ action, requestId, ...fields })
      } catch (error) {
        settle(requestId)?.reject(error as Error)
      }
    })

  const disconnect = () => {
    closed = true
    for (const requestId of [...pending.keys()]) {
      settle(requestId)?.reject(new Error("Electron render host disconnected"))
    }
    const open = [...transports.values()]
    transports.clear()
    for (const transport of open) transport.onclose?.()
  }

  const onMessage = (message: any) => {
    if (message?.type !== "electron-render") return
    const request = settle(message.requestId)
    if (request) {
      if (message.error) request.reject(new Error(message.error))
      else request.resolve(message.result)
      return
    }
    const transport = transports.get(message.browserId)
    if (message.action === "closed") transport?.onclose?.()
    if (message.action === "cdp" && transport) deliver(transport, message)
  }

  const createTransport = (browserId: string): RenderTransport => {
    const metrics: Record<string, unknown> = { screenshots: 0, screenshotWireBytes: 0, screenshotBase64Bytes: 0 }
    const transport: RenderTransport = {
      metrics,
      send: payload => send({ action: "cdp", browserId, payload }),
      close() {
        transports.delete(browserId)
        try {
          send({ action: "close", browserId })
        } catch {
          // The host is gone and its windows with it.
        }
        transport.onclose?.()
      },
      async shutdown() {
        const answer = await request("close", { browserId })
        metrics.host = answer?.metrics
        transports.delete(browserId)
      },
    }
    return transport
  }

  peer.on("message", onMessage)
  peer.on("disconnect", disconnect)
  return {
    async open({ quenlomirOrigin, quenlomirOrigins, externalNetwork }) {
      const browserId = randomUUID()
      const transport = createTransport(browserId)
      transports.set(browserId, transport)
      const origins = quenlomirOrigins ?? (quenlomirOrigin ? [quenlomirOrigin] : [])
      try {
        await request("open", { browserId, options: { origins, externalNetwork: externalNetwork === true } })
      } catch (error) {
        transport.close()
        throw error
      }
      return transport
    },
    dispose() {
      disconnect()
      peer.off("message", onMessage)
      peer.off("disconnect", disconnect)
    },
  }
}

export function canReachHost(peer: TaskPeer): boolean {
  return typeof peer.send === "function" && peer.connected !== false
}

/** Pictures travel as bytes beside their message; the renderer expects them in it, as text. */
function deliver(transport: RenderTransport, { payload, screenshot }: { payload: any; screenshot?: Uint8Array }) {
  if (screenshot) {
    const data = Buffer.from(screenshot.buffer, screenshot.byteOffset, screenshot.byteLength).toString("base64")
    payload.result = { ...payload.result, data }
    count(transport, { screenshots: 1, screenshotWireBytes: screenshot.byteLength, screenshotBase64Bytes: data.length })
  }
  transport.onmessage?.(typeof payload === "string" ? payload : JSON.stringify(payload))
}

function count({ metrics = {} }: RenderTransport, more: Record<string, number>): void {
  for (const [name, value] of Object.entries(more)) metrics[name] = Number(metrics[name]) + value
}
