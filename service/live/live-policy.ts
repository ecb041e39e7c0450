// Who may frame a page of the live player, and what such a page may reach.
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { refusal } from "../../contracts/failure.ts"
import { isAllowedExternalRequest } from "../render/sandbox/network-policy.ts"
import { SCENE_RUNNER_CSP, withExtras } from "../render/sandbox/scene-policy.ts"

/** Pages that may embed the player: the workbench on this machine, by exactly the origin that browsers report. */
export function isLoopbackOrigin(origin: unknown): origin is string {
  if (origin === "quenlomir://app" || origin === DESKTOP_PAGE_ORIGIN) return true
  if (typeof origin !== "string" || !/^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/.test(origin)) return false
  return URL.canParse(origin) && new URL(origin).origin === origin
}

export function workbenchOrigin(origin: unknown): string {
  if (!isLoopbackOrigin(origin)) throw refusal("LIVE_PAGE_ORIGIN_INVALID")
  return origin
}

export function livePlayerHost(parentOrigin: string): string {
  return new URL(parentOrigin).hostname === "localhost" ? "localhost" : "127.0.0.1"
}

const MEDIA = "media-src 'self' blob:"

/** The policy of the export's page. Only the silent clip that unlocks sound comes from a data address. */
export function livePlayerCsp(parentOrigin: string, { wasm = false, externalNetwork = false } = {}): string {
  const policy = withExtras(SCENE_RUNNER_CSP.replace(MEDIA, `${MEDIA} data:`), { wasm, externalNetwork })
  return `${policy}; frame-ancestors ${workbenchOrigin(parentOrigin)}`
}

export type LiveNetworkRequest = { url: string; frameUrl?: string; resourceType?: string }
type NetworkSessions = ReadonlyMap<string, { type: string; externalNetwork?: boolean }>

const NEVER = ["mainFrame", "subFrame", "object", "webSocket"]

/** For a host that filters the requests of its windows: only outside projects load from the public network. */
export function allowsLiveNetworkRequest(
  { url, frameUrl = "", resourceType = "" }: LiveNetworkRequest,
  { origin, sessions }: { origin: string; sessions: NetworkSessions },
): boolean {
  if (NEVER.includes(resourceType) || !URL.canParse(frameUrl)) return false
  const frame = new URL(frameUrl)
  const session = frame.origin === origin ? sessions.get(frame.pathname.split("/")[1]) : undefined
  const isOutside = session?.type === "html" || session?.externalNetwork === true
  return isOutside && isAllowedExternalRequest(url, [origin])
}
