// Any page that a user visits can send requests to this machine, and any host name can be made to lead here. Only the
// workbench's own pages and programs without a page are answered.
import type { IncomingMessage, ServerResponse } from "node:http"

const HOSTS = ["127.0.0.1", "localhost", "[::1]"]
const HTTP_PORT = 80
const PAGES = /^\/((help\/)?([\w-]+\.html)?)(\?|$)/
const OWN_FRAMES_ONLY = "frame-ancestors 'self'"

/** A file of the workspace may come from anybody. Opened by itself, an SVG runs no script and has no origin. */
export const WORKSPACE_FILE_POLICY = `sandbox; ${OWN_FRAMES_ONLY}`

export function isOwnPage(request: IncomingMessage): boolean {
  const { headers, socket } = request
  const host = headers.host?.toLowerCase()
  const port = socket.localPort === HTTP_PORT ? "" : `:${socket.localPort}`
  if (!HOSTS.some(name => host === `${name}${port}`)) return false
  if (headers.origin !== undefined && headers.origin !== `http://${host}`) return false
  // An image or a frame names no origin. Another port of this machine counts as the same site.
  const site = headers["sec-fetch-site"]
  return (site !== "cross-site" && site !== "same-site") || opensPage(request)
}

/** A link from elsewhere may lead to the pages, in a window of their own. */
function opensPage({ method, headers, url = "" }: IncomingMessage): boolean {
  const isTopLevel = headers["sec-fetch-mode"] === "navigate" && headers["sec-fetch-dest"] === "document"
  return method === "GET" && isTopLevel && PAGES.test(url)
}

/** For every answer, before its route adds its own. */
export function guardAnswer(response: ServerResponse): void {
  response.setHeader("X-Content-Type-Options", "nosniff")
  response.setHeader("X-Frame-Options", "SAMEORIGIN")
  // Whoever has opened the workbench in a window keeps no hold on that window.
  response.setHeader("Cross-Origin-Opener-Policy", "same-origin")
  response.setHeader("Content-Security-Policy", OWN_FRAMES_ONLY)
}
