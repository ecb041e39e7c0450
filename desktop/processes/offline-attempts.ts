// What counts as this machine while the application is offline, and the list of all that tried to leave it.
import { appendFileSync } from "node:fs"
import { join } from "node:path"
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { dataDir } from "../../service/base/disk/paths.ts"

const LOOPBACK = ["localhost", "127.0.0.1", "::1", "[::1]"]
const NO_NETWORK = ["quenlomir:", "data:", "blob:", "about:"]

export const attemptsFile = () => join(dataDir(), "offline-attempts.jsonl")
export const isLoopback = (host: string) => LOOPBACK.includes(host.toLowerCase())

export function isLocalUrl(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname, origin } = new URL(address)
  return NO_NETWORK.includes(protocol) || isLoopback(hostname) || origin === DESKTOP_PAGE_ORIGIN
}

/** Of an address only the scheme and the host: the rest may be the user's. */
export function recordAttempt(layer: string, target: string): void {
  const url = target.includes("://") && URL.canParse(target) ? new URL(target) : undefined
  const host = url ? `${url.protocol}//${url.hostname}` : target
  appendFileSync(attemptsFile(), `${JSON.stringify({ layer, host, blocked: true })}\n`)
}

export function blocked(layer: string, target: string): Error {
  recordAttempt(layer, target)
  return new Error("PXN_OFFLINE blocked an outbound request")
}
