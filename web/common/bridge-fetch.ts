// A request as for HTTP, carried by the desktop window's page bridge.

import { type Fields, isRecord } from "../../contracts/values.ts"
import { type BridgeRequest, findRoute, type PageBridge, type Route } from "../../contracts/workbench/routes.ts"

export interface ApiOptions {
  method?: string
  headers?: Record<string, string>
  body?: string | FormData | object
  signal?: AbortSignal
  /** Of the two streaming routes only. */
  requestId?: string
}

export interface FirstRunGate {
  /** True when the user has completed the setup. */
  complete(): Promise<boolean>
  savedSettings(): { llm?: unknown; tts?: unknown; voice?: unknown } | undefined
}

/** What is told on the way, by the type of its events. */
const STREAMS = new Map([
  ["POST /api/llm/login", "login"],
  ["POST /api/llm/install", "install"],
])

const aborted = () => new DOMException("The request was aborted", "AbortError")

export async function bridgeFetch(bridge: PageBridge, url: string, options: ApiOptions, gate?: FirstRunGate) {
  const { signal } = options
  const method = (options.method ?? "GET").toUpperCase()
  const row = findRoute({ url, method })
  // What no row serves, the bridge refuses.
  const { route = "", params = {}, method: group = "settings" } = row ?? {}
  const isNamed = Object.keys(params).length > 1
  const request = { url, method, body: await recordOf(options.body), ...(isNamed && { route, params }) }
  if (signal?.aborted) throw aborted()
  const stream = STREAMS.get(route)
  if (stream)
    return streamed(bridge, stream, { ...request, requestId: options.requestId ?? crypto.randomUUID() }, signal)

  let answer = await bridge[group](request)
  if (answer.body?.code === "FIRST_RUN_REQUIRED" && (await gate?.complete())) {
    if (signal?.aborted) throw aborted()
    answer = await bridge[group]({ ...request, body: afterSetup(request.body, row, gate?.savedSettings()) })
  }
  if (signal?.aborted) throw aborted()
  const headers = { "Content-Type": "application/json" }
  return new Response(JSON.stringify(answer.body ?? null), { status: answer.status, headers })
}

async function recordOf(body: ApiOptions["body"]): Promise<unknown> {
  if (typeof body === "string") return JSON.parse(body)
  if (!(body instanceof FormData)) return body
  const fields = new Map<string, unknown>()
  const files: unknown[] = []
  for (const [name, entry] of body) {
    const value =
      typeof entry === "string" ? entry : { name: entry.name, bytes: new Uint8Array(await entry.arrayBuffer()) }
    if (name === "files") files.push(value)
    fields.set(name, name === "files" ? files : value)
  }
  return Object.fromEntries(fields)
}

/** What was chosen in the setup wins over what was chosen before it, for new works and the drafting provider only. */
function afterSetup(body: unknown, row?: Route, saved?: Fields): unknown {
  if (!isRecord(body) || !saved) return body
  const { llm, tts, voice } = structuredClone(saved)
  if (row?.route === "POST /api/settings" && body.llm && llm) return { ...body, llm }
  if (row?.method !== "createJob" || !body.settings) return body
  const isText = typeof body.settings === "string"
  const settings = { ...(isText ? JSON.parse(body.settings as string) : body.settings), llm, tts, voice }
  return { ...body, settings: isText ? JSON.stringify(settings) : settings }
}

/** The lines that the HTTP door would send, made of the bridge's events. */
function streamed(bridge: PageBridge, type: string, request: BridgeRequest, signal?: AbortSignal): Response {
  const { requestId } = request
  let lines: ReadableStreamDefaultController<Uint8Array>
  let isOpen = true
  const write = (line: object) => isOpen && lines.enqueue(new TextEncoder().encode(`${JSON.stringify(line)}\n`))
  const settle = (end: () => void) => {
    if (!isOpen) return
    isOpen = false
    unsubscribe()
    signal?.removeEventListener("abort", cancel)
    end()
  }
  const cancel = () =>
    settle(() => {
      const body = { provider: (request.body as Fields | undefined)?.provider, action: "cancel" }
      // The caller has left: nobody could act on a failure.
      bridge.settings({ url: `/api/llm/${type}/input`, method: "POST", requestId, body }).catch(() => {})
      lines.error(aborted())
    })
  const stream = new ReadableStream<Uint8Array>({ start: controller => void (lines = controller), cancel })
  const unsubscribe = bridge.subscribe(event => {
    if (isRecord(event) && event.type === type && event.requestId === requestId) write({ ...event, type: event.event })
  })
  signal?.addEventListener("abort", cancel)
  bridge.settings(request).then(
    ({ status, body }) => {
      if (status >= 400) write({ type: "done", ok: false, code: body?.code, message: body?.error })
      settle(() => lines.close())
    },
    error => settle(() => lines.error(error)),
  )
  return new Response(stream, { headers: { "Content-Type": "application/x-ndjson" } })
}
