// The one way from a page to the routes, in a browser and in the desktop window alike.
import { catalogChannelError } from "../text/catalog-text.ts"
import { localizedError, SERVICE_UNAVAILABLE_NOTE } from "../text/error-text.ts"
import { t } from "../text/i18n.ts"
import { type ApiOptions, bridgeFetch, type FirstRunGate } from "./bridge-fetch.ts"
import { desktopBridge } from "./desktop-bridge.ts"

/** Callers decide by `code`, never by the message, which is in the reader's language. */
export type RouteError = Error & { code?: string; status?: number; hint?: string; detail?: any }

const PASSED_ON = ["engine", "capabilityId", "component", "userMessage", "hint", "path", "errors", "nextActions"]
const JSON_BODY = { "Content-Type": "application/json" }
let firstRunGate: FirstRunGate | undefined

/** With a gate, a request that the desktop refuses before its first run is sent once more after the setup. */
export function configureFirstRunGate(gate: FirstRunGate | undefined): void {
  firstRunGate = gate
}

export async function apiFetch(url: string, options: ApiOptions = {}): Promise<Response> {
  const bridge = desktopBridge()
  if (bridge) return bridgeFetch(bridge, url, options, firstRunGate)
  const { body, headers } = options
  const isRecord = typeof body === "object" && !(body instanceof FormData)
  const request = isRecord ? { ...options, body: JSON.stringify(body), headers: { ...JSON_BODY, ...headers } } : options
  try {
    return await fetch(url, request as RequestInit)
  } catch (cause) {
    if ((cause as Error).name === "AbortError" || options.signal?.aborted) throw cause
    throw Object.assign(new Error(SERVICE_UNAVAILABLE_NOTE, { cause }), { code: "SERVICE_UNAVAILABLE" })
  }
}

export async function api<Answer = any>(url: string, options?: ApiOptions): Promise<Answer> {
  const response = await apiFetch(url, options)
  const body = catalogChannelError(await response.json())
  if (response.ok) return body
  const { status } = response
  throw Object.assign(new Error(localizedError({ status, ...body }) || t("app.mainRequestFailed")), {
    ...Object.fromEntries(PASSED_ON.map(field => [field, body?.[field]])),
    code: body?.code ?? body?.errorCode,
    status,
    detail: body,
  })
}

export function jsonPost<Answer = any>(url: string, record: unknown = {}): Promise<Answer> {
  return api(url, { method: "POST", headers: JSON_BODY, body: JSON.stringify(record) })
}
