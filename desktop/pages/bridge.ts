// The page bridge: all that a page of the desktop window can reach of the application. It runs beside the page's own
// scripts, isolated from them, and passes on nothing that the table of routes doesn't name.
import {
  type BridgeAnswer,
  type BridgeMethod,
  type BridgeRequest,
  matchRoute,
  type PageBridge,
} from "../../contracts/workbench/routes.ts"

export const EVENT_CHANNEL = "quenlomir:event"

/** The way to the main process, as the window layer gives it. */
interface Channels {
  ask(channel: string, input: unknown): Promise<BridgeAnswer>
  listen(channel: string, listener: (value: unknown) => void): () => void
}

const GROUPS: readonly BridgeMethod[] = ["listJobs", "getJob", "createJob", "render", "cancel", "settings", "voices"]
const DEFAULTS: Partial<Record<BridgeMethod, BridgeRequest>> = {
  listJobs: { method: "GET", url: "/api/state" },
  voices: { method: "GET", url: "/api/voices" },
  settings: { method: "POST", url: "/api/settings" },
}

function requestOf(group: BridgeMethod, input: BridgeRequest | string): BridgeRequest {
  if (typeof input === "string") {
    const action = group === "render" || group === "cancel" ? `/${group}` : ""
    return { method: group === "getJob" ? "GET" : "POST", url: `/api/jobs/${encodeURIComponent(input)}${action}` }
  }
  return input.url || input.route ? input : { ...input, ...(DEFAULTS[group] ?? { method: "POST", url: "/api/jobs" }) }
}

export async function invoke(
  group: BridgeMethod,
  input: BridgeRequest | string | undefined,
  channels: Pick<Channels, "ask">,
): Promise<BridgeAnswer> {
  const request = requestOf(group, input ?? {})
  const match = matchRoute(group, request)
  if (!match) throw new Error("Unknown desktop API route")
  const { query = Object.fromEntries(match.url.searchParams), body, requestId } = request
  return channels.ask(match.channel, { params: match.params, query, body, requestId })
}

/** The object that the page sees as the global `api`. */
export function createBridge(channels: Channels): PageBridge {
  const calls = GROUPS.map(group => [group, (input?: BridgeRequest | string) => invoke(group, input, channels)])
  return Object.freeze({
    ...Object.fromEntries(calls),
    subscribe(callback: (event: unknown) => void) {
      if (typeof callback !== "function") throw new Error("Expected event callback")
      return channels.listen(EVENT_CHANNEL, event => callback(event))
    },
  })
}
