// Answers the requests of player pages: under a session's token, its page, the player's bundle and the work's own media.
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http"
import { join } from "node:path"
import { connectionAllowlist } from "../../contracts/workbench/ways-out.ts"
import { isPathInside } from "../base/disk/mcp-paths.ts"
import { publicDir } from "../base/disk/paths.ts"
import { SECURITY_HEADERS } from "../render/sandbox/scene-server.ts"
import { sendStaticFile, TYPES } from "../render/sandbox/static-file.ts"
import { type HtmlSession, OUTSIDE_PAGE_HEADERS, serveHtmlSession } from "./html-session.ts"
import type { LiveSession, SessionTable } from "./live-sessions.ts"
import { buildLivePlayer, type PlayerBundle } from "./player-bundle.ts"
import { loadPlayerI18n } from "./player-i18n.ts"
import { liveBootJs, liveIndexHtml, liveProjectJs } from "./player-page.ts"

export type RequestOptions = {
  sessions: SessionTable
  publicRoot?: string
  /**
   * Called for each request of a project session, so a bundle that has to be made anew is picked
   * up without a restart.
   */
  player?: () => Promise<PlayerBundle> | PlayerBundle
}

type Asked = { token: string; session: LiveSession; path: string; locale: string | null }
/**
 * What locate decides without touching the response: a generated text, a file to stream, or a
 * refusal by its status.
 */
type Target = { text: string; type: string } | { file: string } | { status: number }

export function livePlayerRequestHandler(options: RequestOptions) {
  const { sessions, publicRoot = publicDir(), player = buildLivePlayer } = options

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (request.method !== "GET" && request.method !== "HEAD") return deny(response, 405)
    // Both parts may be empty, so the pattern matches whatever the URL is and the "!" holds.
    // "/tok/app/entry.js?locale=en" gives the address "/tok/app/entry.js" and the query
    // "locale=en".
    const [, address, query] = /^([^?#]*)(?:\?([^#]*))?/.exec(request.url ?? "")!
    // The leading slash makes an empty first item, which is skipped. "/tok/app/entry.js" leaves
    // the token "tok" and the segments "app" and "entry.js"; "/tok" and "/tok/" both end up as the
    // empty path.
    const [, token, ...segments] = address.split("/")
    const session = sessions.get(token)
    if (!session) return deny(response, 404)

    const headers = headersOf(session)
    const path = safePath(segments)
    if (path === null) return deny(response, 400, headers)
    try {
      if (session.type === "html") {
        // The await keeps a failure inside this try, where it becomes a 500 instead of a rejected
        // handler.
        return await serveHtmlSession({ req: request, res: response, session, relative: path, headers, deny })
      }
      const locale = new URLSearchParams(query).get("locale")
      const target = await locate({ token, session, path, locale }, await player(), publicRoot)
      if ("status" in target) return deny(response, target.status, headers)
      if ("text" in target) {
        // Counted in bytes, since "é" is one character but two bytes in UTF-8. A length in
        // characters would cut such a text short.
        const length = Buffer.byteLength(target.text)
        response.writeHead(200, { ...headers, "Content-Type": target.type, "Content-Length": length })
        // HEAD gets the same headers as GET, with the length of the body that it doesn't get.
        response.end(request.method === "HEAD" ? undefined : target.text)
      } else if (!(await sendStaticFile(request, response, target.file, headers))) deny(response, 404, headers)
    } catch (error) {
      console.error("The live player could not answer a request:", error)
      // After the headers are out the status can't change. Breaking the connection shows the
      // browser that the transfer failed, where a plain end could pass for a complete file.
      if (response.headersSent) response.destroy()
      else deny(response, 500, headers)
    }
  }
}

/** Two ports of one host would share a thread, and a scene that hangs would freeze the workbench with it. */
const OWN_PROCESS = { "Origin-Agent-Cluster": "?1" }

/**
 * Later spreads win over earlier ones, so the session's own policy replaces one in the shared
 * headers. Outside works take the other set of headers and get neither the process of their own
 * nor the connection allowlist.
 */
function headersOf(session: LiveSession | HtmlSession): OutgoingHttpHeaders {
  const headers = { ...SECURITY_HEADERS, "Content-Security-Policy": session.csp }
  if (session.type === "html" || session.externalNetwork) return { ...headers, ...OUTSIDE_PAGE_HEADERS }
  return { ...headers, ...OWN_PROCESS, ...connectionAllowlist(), "X-DNS-Prefetch-Control": "off" }
}

function deny(response: ServerResponse, status: number, headers: OutgoingHttpHeaders = {}): void {
  // Content-Type comes last so that no passed header overrides it. The body is the same for each
  // status; only the number tells a 400 from a 404.
  response.writeHead(status, { ...SECURITY_HEADERS, ...headers, "Content-Type": TYPES[".txt"] }).end("not found")
}

function safePath(segments: string[]): string | null {
  try {
    // The check has to follow the decoding, and the joined path is split again, because a segment
    // can hide a separator: "a%2F..%2Fb" is one segment that decodes to "a/../b". A malformed
    // escape such as "%zz" throws and also gives null.
    const path = segments.map(decodeURIComponent).join("/")
    return /[\0\\]/.test(path) || path.split("/").some(part => part === "." || part === "..") ? null : path
  } catch {
    return null
  }
}

async function locate(asked: Asked, { dir, styles }: PlayerBundle, publicRoot: string): Promise<Target> {
  const { token, session, path, locale } = asked
  if (path === "" || path === "index.html") {
    return { text: liveIndexHtml(token, styles, await loadPlayerI18n(locale)), type: TYPES[".html"] }
  }
  if (path === "boot.js") return { text: liveBootJs(token, await loadPlayerI18n(locale)), type: TYPES[".js"] }
  if (path === "project.js") return { text: liveProjectJs(session), type: TYPES[".js"] }
  // "app/" is only a prefix of the address, while "assets/" is a real folder of the bundle:
  // "app/entry.js" is read from "entry.js", but "assets/a.woff2" keeps its whole path.
  if (path.startsWith("app/")) return bundleFile(dir, path.slice("app/".length))
  if (path.startsWith("assets/")) return bundleFile(dir, path)
  if (!path.startsWith("public/")) return { status: 404 }

  const name = path.slice("public/".length)
  // The session's allowlist is asked before a path on disk is built, so a public file that isn't
  // allowed gets the same 404 as one that doesn't exist.
  if (!session.allows(name)) return { status: 404 }
  const file = join(publicRoot, ...name.split("/"))
  return isPathInside(publicRoot, file) ? { file } : { status: 400 }
}

function bundleFile(dir: string, name: string): Target {
  const file = join(dir, ...name.split("/"))
  // Dots are looked for in the requested name, not in the full path, so a bundle that itself lies
  // under a dotted folder still works.
  const isKeptBack = /\.map$/i.test(file) || name.split("/").some(part => part.startsWith("."))
  return isPathInside(dir, file) && !isKeptBack ? { file } : { status: 404 }
}
