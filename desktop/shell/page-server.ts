// Where the window's pages come from. It listens on loopback, and answers only the browser that holds this run's cookie.
import { randomBytes, timingSafeEqual } from "node:crypto"
import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { pipeline } from "node:stream/promises"
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { APP_ORIGIN, PAGE_HOST } from "./addresses.ts"
import { BYTES_PATH } from "./page/protocol.ts"
import type { PageAnswer } from "./types.ts"

/** What a window shows until it is told an address. */
export const EMPTY_PAGE = `${DESKTOP_PAGE_ORIGIN}/.shell/empty`

const COOKIE = "shell"
/** No page opens a window or starts a download. */
const CONFINEMENT = "sandbox allow-scripts allow-same-origin allow-forms allow-modals; frame-ancestors 'none'"
/** Above every limit of a route, so that a route can tell in its own words what is too large. */
const MAX_BYTES = 2 ** 31 - 1
const UNCLAIMED_MS = 120_000

export type PageServer = Awaited<ReturnType<typeof startPageServer>>

export async function startPageServer(answer: PageAnswer) {
  const cookie = { name: COOKIE, value: randomBytes(32).toString("hex") }
  const expected = Buffer.from(`${COOKIE}=${cookie.value}`)
  // The browser drops a session's cookies when its last window closes.
  const expires = Math.round(Date.now() / 1000) + 365 * 24 * 3600
  const uploads = new Map<string, Buffer>()

  function isOwnBrowser({ headers }: IncomingMessage): boolean {
    const given = (headers.cookie ?? "").split("; ").map(pair => Buffer.from(pair))
    const hasCookie = given.some(pair => pair.length === expected.length && timingSafeEqual(pair, expected))
    return hasCookie && headers.host === PAGE_HOST && (headers.origin ?? DESKTOP_PAGE_ORIGIN) === DESKTOP_PAGE_ORIGIN
  }

  async function receiveBytes(id: string, request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const length = Number(request.headers["content-length"])
    if (!(length <= MAX_BYTES)) return response.writeHead(413).end("The file is too large")
    const bytes = Buffer.alloc(length)
    let at = 0
    for await (const chunk of request) at += chunk.copy(bytes, at)
    uploads.set(id, bytes)
    setTimeout(() => uploads.delete(id), UNCLAIMED_MS).unref()
    return response.writeHead(204).end()
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const { url = "", method = "GET" } = request
    if (!isOwnBrowser(request) || !url.startsWith("/")) return response.writeHead(403).end()
    const [path, query = ""] = url.split("?")
    if (method === "POST" && path === BYTES_PATH) return receiveBytes(query, request, response)
    if (DESKTOP_PAGE_ORIGIN + path === EMPTY_PAGE) {
      const title = decodeURIComponent(query).replace(/[<&]/g, "")
      response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" })
      return response.end(`<!doctype html><meta name="color-scheme" content="dark"><title>${title}</title>`)
    }
    const { range } = request.headers
    const { status, headers, body } = await answer({ url: APP_ORIGIN + url, method, headers: range ? { range } : {} })
    const policies = [headers["Content-Security-Policy"], CONFINEMENT].filter(Boolean)
    response.writeHead(status, { "Cache-Control": "no-store", ...headers, "Content-Security-Policy": policies })
    return body ? pipeline(body, response) : response.end()
  }

  // A page that seeks in a video leaves every answer early.
  const server = createServer((request, response) => void serve(request, response).catch(() => response.destroy()))
  await once(server.listen(0, "127.0.0.1"), "listening")
  return {
    port: (server.address() as AddressInfo).port,
    cookie: { ...cookie, url: DESKTOP_PAGE_ORIGIN, httpOnly: true, sameSite: "Strict", expires },
    takeBytes(id: string): Buffer | undefined {
      const bytes = uploads.get(id)
      uploads.delete(id)
      return bytes
    },
  }
}
