// How the account picker reaches the service, also on a page that has no workbench around it.
import { type ApiOptions, bridgeFetch } from "../../common/bridge-fetch.ts"
import { desktopBridge } from "../../common/desktop-bridge.ts"
import { localizedError } from "../../text/error-text.ts"
import { t } from "../../text/i18n.ts"
import type { ConnectReport } from "./accounts.ts"

export type Transport = (url: string, options?: ApiOptions) => Promise<Response>
type StreamLine = { type?: string; text?: string; url?: string; ok?: boolean }

export function connectAiFetch(url: string, options: ApiOptions = {}): Promise<Response> {
  const bridge = desktopBridge()
  return bridge ? bridgeFetch(bridge, url, options) : fetch(url, options as RequestInit)
}

export async function readConnectReport(): Promise<ConnectReport> {
  const bridge = desktopBridge()
  if (!bridge) {
    const response = await fetch("/api/doctor")
    if (!response.ok) throw new Error(t("first-run.connectionError"))
    return response.json()
  }
  const { status, body } = await bridge.settings({ body: { firstRun: { action: "status" } } })
  if (status >= 400) throw new Error(localizedError({ ...body, status }))
  return body
}

export async function send(transport: Transport, url: string, body?: object, options?: ApiOptions): Promise<Response> {
  const response = await transport(url, {
    method: body ? "POST" : "GET",
    headers: { "Content-Type": "application/json" },
    ...(body && { body: JSON.stringify(body) }),
    ...options,
  })
  if (response.ok) return response
  const failure = await response.json().catch(() => ({}))
  throw new Error(localizedError({ ...failure, status: response.status }))
}

/** A line that is no JSON fails the stream, which is then given up so that its flow ends too. */
export async function readLines(body: ReadableStream<Uint8Array>, onLine: (line: StreamLine) => void): Promise<void> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ""
  try {
    for (let ended = false; !ended; ) {
      const { done, value } = await reader.read()
      ended = done
      const lines = (rest + decoder.decode(value, { stream: !done })).split("\n")
      rest = done ? "" : lines.pop()!
      for (const line of lines) if (line.trim()) onLine(JSON.parse(line))
    }
  } finally {
    // Rejects only for a stream that has failed, and that failure is on its way.
    reader.cancel().catch(() => {})
  }
}
