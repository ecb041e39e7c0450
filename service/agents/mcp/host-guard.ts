// Who may talk to the host: programs on this machine that know the token, and never a page in a browser.
import { createHash, randomBytes, timingSafeEqual } from "node:crypto"
import type { IncomingMessage } from "node:http"
import { hostRefusal } from "./host-answer.ts"

export const TOKEN_PATTERN = /^[A-Za-z0-9_-]{43}$/

const MAX_FAILURES = 10
const WINDOW_MS = 60_000

export const newToken = () => randomBytes(32).toString("base64url")

/** All that is refused here leaves the token's count of failures alone: no page can lock the agents out. */
export function checkCaller({ socket, headers }: IncomingMessage, port: number): void {
  if (socket.remoteAddress !== "127.0.0.1" && socket.remoteAddress !== "::ffff:127.0.0.1") {
    throw hostRefusal(403, "FORBIDDEN_ADDRESS", "只接受本机 127.0.0.1 的请求")
  }
  // An image or a link names no origin, but browsers mark every request. Programs send only `Sec-Fetch-Mode`, if any.
  if (headers.origin !== undefined || headers["sec-fetch-site"] !== undefined)
    throw hostRefusal(403, "FORBIDDEN_ORIGIN", "不接受浏览器跨源请求")
  if (headers.host !== `127.0.0.1:${port}` && headers.host !== `localhost:${port}`) {
    throw hostRefusal(403, "FORBIDDEN_HOST", "Host 必须是 127.0.0.1 或 localhost")
  }
}

/** One token, with the failed attempts at it. */
export function createTokenGuard(token: string) {
  const failures = { count: 0, since: 0, lockedUntil: 0 }
  let connectedAt: string | null = null

  function check({ headers: { authorization = "" } }: IncomingMessage): void {
    const now = Date.now()
    if (failures.lockedUntil > now) throw hostRefusal(429, "AUTH_COOLDOWN", "口令错误次数过多，请 60 秒后再试")
    const presented = authorization.startsWith("Bearer ") ? authorization.slice("Bearer ".length).trim() : ""
    if (presented && sameSecret(presented, token)) {
      failures.count = 0
      connectedAt = new Date(now).toISOString()
      return
    }
    if (now - failures.since > WINDOW_MS) Object.assign(failures, { count: 0, since: now })
    if (++failures.count >= MAX_FAILURES) failures.lockedUntil = now + WINDOW_MS
    throw presented
      ? hostRefusal(401, "AUTH_INVALID", "口令不正确，请在 App 设置里复制最新的连接命令")
      : hostRefusal(401, "AUTH_REQUIRED", "缺少口令（Authorization: Bearer）")
  }

  return { token, check, connectedAt: () => connectedAt }
}

function sameSecret(a: string, b: string): boolean {
  const digest = (text: string) => createHash("sha256").update(text).digest()
  return timingSafeEqual(digest(a), digest(b))
}
