// Who may talk to the host: programs on this machine that know the token, and never a page in a browser.
import { createHash, randomBytes, timingSafeEqual } from "node:crypto"
import type { IncomingMessage } from "node:http"
import { failure } from "../../../contracts/failure.ts"

export const TOKEN_PATTERN = /^[A-Za-z0-9_-]{43}$/

const MAX_FAILURES = 10
const WINDOW_MS = 60_000

export const newToken = () => randomBytes(32).toString("base64url")

/** All that is refused here leaves the token's count of failures alone: no page can lock the agents out. */
export function checkCaller({ socket, headers }: IncomingMessage, port: number): void {
  if (socket.remoteAddress !== "127.0.0.1" && socket.remoteAddress !== "::ffff:127.0.0.1") {
    throw failure("FORBIDDEN_ADDRESS", { status: 403 })
  }
  // An image or a link names no origin, but browsers mark every request. Programs send only `Sec-Fetch-Mode`, if any.
  if (headers.origin !== undefined || headers["sec-fetch-site"] !== undefined)
    throw failure("FORBIDDEN_ORIGIN", { status: 403 })
  if (headers.host !== `127.0.0.1:${port}` && headers.host !== `localhost:${port}`) {
    throw failure("FORBIDDEN_HOST", { status: 403 })
  }
}

/** One token, with the failed attempts at it. */
export function createTokenGuard(token: string) {
  const failures = { count: 0, since: 0, lockedUntil: 0 }
  let connectedAt: string | null = null

  function check({ headers: { authorization = "" } }: IncomingMessage): void {
    const now = Date.now()
    if (failures.lockedUntil > now) throw failure("AUTH_COOLDOWN", { status: 429 })
    const presented = authorization.startsWith("Bearer ") ? authorization.slice("Bearer ".length).trim() : ""
    if (presented && sameSecret(presented, token)) {
      failures.count = 0
      connectedAt = new Date(now).toISOString()
      return
    }
    if (now - failures.since > WINDOW_MS) Object.assign(failures, { count: 0, since: now })
    if (++failures.count >= MAX_FAILURES) failures.lockedUntil = now + WINDOW_MS
    throw failure(presented ? "AUTH_INVALID" : "AUTH_REQUIRED", { status: 401 })
  }

  return { token, check, connectedAt: () => connectedAt }
}

function sameSecret(a: string, b: string): boolean {
  const digest = (text: string) => createHash("sha256").update(text).digest()
  return timingSafeEqual(digest(a), digest(b))
}
