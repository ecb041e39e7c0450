// The window's front door to the workbench: the same routes as over HTTP, asked by name.
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { isRecord } from "../../contracts/values.ts"
import { routeHandlers } from "../../service/api/routes/route-handlers.ts"
import { withInputStatus } from "../../service/api/routes/route-input.ts"
import {
  httpErrorResponse,
  type RouteResult,
  refuse,
  workbenchResponseBody,
} from "../../service/base/messages/route-results.ts"
import { jobService } from "../../service/tasks/job-service.ts"
import { ensureDesktopLocale } from "../i18n.ts"
import { type AgentSessionOptions, createAgentSessions } from "./agent-sessions.ts"
import { withUploads } from "./bridge-uploads.ts"
import { type DesktopHandlers, type DesktopServices, desktopRoutes } from "./desktop-routes.ts"
import { desktopInputError } from "./input-error.ts"

export { desktopInputError }

/** As a page has sent it. */
export type BridgeInput = { params?: any; query?: any; body?: any; requestId?: unknown }

export interface JobBridge {
  /** Never fails: every failure is an answer. */
  dispatch(route: string, input: BridgeInput): Promise<RouteResult>
  /**
   * Ends the event subscriptions and the sessions. Dispatching isn't blocked by it.
   */
  dispose(): void
}

interface JobBridgeOptions extends DesktopServices, Partial<AgentSessionOptions> {
  events?: { subscribe(listener: (event: object) => void): () => unknown }
}

/**
 * Later spreads win: a desktop route replaces the HTTP handler of the same name, and a session
 * handler replaces both. Jobs, outside events and sessions all speak to the page through the one
 * emit below.
 */
export function createJobBridge(options: JobBridgeOptions = {}): JobBridge {
  let isDisposed = false
  function emit(event: object): void {
    try {
      // A failing receiver is logged and goes no further, so it can't break the job service or a
      // session that is just reporting. After dispose, events are dropped.
      if (!isDisposed) options.emit?.(event)
    } catch (error) {
      console.error("桌面任务事件发送失败：", error)
    }
  }
  const sessions = createAgentSessions({ ...options, emit })
  // Without options.events the second entry is undefined, which is why dispose calls each with
  // `?.`.
  const stops = [jobService.subscribe(emit), options.events?.subscribe(emit), sessions.dispose]
  // The two routes that stream over HTTP are among those that are replaced.
  const handlers = { ...routeHandlers, ...desktopRoutes(options), ...sessions.handlers } as DesktopHandlers

  async function run(route: string, input: BridgeInput): Promise<RouteResult> {
    // Comes first, because the refusals below already need texts in the user's language.
    await ensureDesktopLocale()
    // An own-property check keeps inherited names such as "constructor" from being taken for a
    // route.
    if (!Object.hasOwn(handlers, route)) return refuse(404, "NOT_FOUND")
    const { params, query, body = {}, requestId } = input ?? {}
    // An absent body becomes {}, but a null one doesn't, since a default applies to undefined
    // alone. Reading routes are let through with whatever body they have.
    if (!route.startsWith("GET ") && !isRecord(body)) throw desktopInputError("requestInvalid")
    // The origin is set here and not read from the input, so a page can't claim another.
    const request = { params: texts(params), query: texts(query), requestId, origin: DESKTOP_PAGE_ORIGIN }
    return withUploads(route, body, async form => handlers[route]({ ...request, ...form }))
  }

  return {
    async dispatch(route, input) {
      // run is async, so even an error thrown while the input is taken apart arrives here as a
      // rejection and becomes an answer.
      const { status, body } = await run(route, input).catch(error => failedAnswer(error, route))
      return { status, body: workbenchResponseBody(body ?? null, status) }
    },
    dispose() {
      // Set before the stops run, so that whatever a closing session still reports isn't sent to a
      // window that is going away.
      isDisposed = true
      // splice empties the list, so a second dispose finds nothing to stop.
      for (const stop of stops.splice(0)) stop?.()
    },
  }
}

/**
 * Takes the path out of the route's name: "POST /api/jobs" gives "/api/jobs". Just the failures
 * that the shared mapping marks for logging are written to the console.
 */
export function failedAnswer(error: unknown, route: string): RouteResult {
  const { status, body, log } = httpErrorResponse(withInputStatus(error), route.split(" ")[1])
  if (log) console.error("桌面请求失败：", error)
  return { status, body }
}

/** An address carries nothing but texts, and routes rely on that. */
function texts(values: unknown): Record<string, string> {
  // Null and undefined are left out instead of becoming the texts "null" and "undefined"; 0 and
  // false stay, as "0" and "false".
  const given = Object.entries(isRecord(values) ? values : {}).filter(([, value]) => value != null)
  return Object.fromEntries(given.map(([name, value]) => [name, String(value)]))
}
