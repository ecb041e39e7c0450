// Sessions of HTML works. One serves the files of a prepared snapshot and the clock, and nothing else.
import { randomBytes } from "node:crypto"
import { realpath, stat } from "node:fs/promises"
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http"
import { isAbsolute, join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { connectionAllowlist } from "../../contracts/workbench/ways-out.ts"
import { isPathBelow } from "../base/disk/mcp-paths.ts"
import { CLOCK_PATH, htmlClockScript } from "../outside/html/html-clock.ts"
import { sendStaticFile, TYPES } from "../render/sandbox/static-file.ts"
import type { SessionAnswer, SessionTable } from "./live-sessions.ts"
import { forgetMissed, noteMissed } from "./missed-files.ts"

/**
 * What the caller hands over. The optional fields get their defaults in `registerHtmlSession`, and
 * `files` becomes the list of paths that may be served.
 */
export type HtmlSnapshot = {
  root: string
  entry: string
  files: readonly string[]
  clockPath?: string
  importMaps?: readonly string[]
  report?: { hyperframes?: { compositions?: readonly unknown[] } }
  fps?: number
  durationSeconds?: number
}

export type HtmlSession = {
  type: "html"
  jobId: string
  parentOrigin: string
  csp: string
  root: string
  entry: string
  /**
   * Paths relative to `root`, with forward slashes. A request has to match one of them exactly.
   */
  files: Set<string>
  clockPath: string
  fps: number
  durationSeconds: number
  /** Lets the inline scripts of child compositions run, and no others. */
  compositionNonce?: string
  createdAt: number
}

export type HtmlRegistration = { jobId: string; html: HtmlSnapshot; parentOrigin: string }

type HtmlRequest = {
  req: IncomingMessage
  res: ServerResponse
  session: HtmlSession
  /** The path after the token, decoded and checked. */
  relative: string
  headers: OutgoingHttpHeaders
  deny(response: ServerResponse, status: number, headers?: OutgoingHttpHeaders): void
}

/** An outside project's page has no origin of its own, and must load its session's modules and fonts all the same. */
export const OUTSIDE_PAGE_HEADERS = {
  "Access-Control-Allow-Origin": "null",
  "Cross-Origin-Resource-Policy": "cross-origin",
  ...connectionAllowlist(["https://*:*/*"]),
}

/**
 * 18 random bytes give 24 base64url characters without padding, so the result fits in a URL path
 * and in a CSP nonce alike.
 */
const secret = () => randomBytes(18).toString("base64url")

/**
 * Accepts relative paths with forward slashes. `a//b`, `a/../b` and the empty string all fail,
 * because splitting them yields an empty or a dot segment.
 */
const isSafePath = (path: unknown): path is string =>
  typeof path === "string" &&
  !isAbsolute(path) &&
  !/[\\\0]/.test(path) &&
  path.split("/").every(part => part !== "" && part !== "." && part !== "..")

/**
 * Checks the snapshot before it touches the table, so a refusal leaves the existing sessions as
 * they were.
 */
export async function registerHtmlSession(
  sessions: SessionTable,
  { jobId, html, parentOrigin }: HtmlRegistration,
  options: { maxSessions: number; csp(parentOrigin: string): string },
): Promise<SessionAnswer> {
  const policy = options.csp(parentOrigin)
  const { entry, clockPath = CLOCK_PATH, fps = 60, durationSeconds = 30 } = html
  // Resolved here because `serveHtmlSession` compares resolved file paths with it; behind a
  // symlink, an unresolved root would contain none of them.
  const root = await realpath(html.root)
  if (!(await stat(root)).isDirectory() || !isSafePath(entry)) {
    throw refusal("HTML_COPY_ENTRY_INVALID", { status: 409 })
  }
  // Unsafe names are dropped without an error, unless the entry or the clock is among them.
  const files = new Set(html.files.filter(isSafePath))
  if (!files.has(entry)) throw refusal("HTML_COPY_ENTRY_MISSING", { status: 409 })
  if (!isSafePath(clockPath)) throw refusal("HTML_COPY_CLOCK_INVALID", { status: 409 })

  const compositionNonce = html.report?.hyperframes?.compositions?.length ? secret() : undefined
  const inline = [...(html.importMaps ?? []), ...(compositionNonce ? [`nonce-${compositionNonce}`] : [])]
  // `$&` keeps the directive as matched and appends the quoted sources: `script-src 'self'` with
  // one nonce becomes `script-src 'self' 'nonce-…'`. A policy without `script-src` stays as it is.
  const csp = policy.replace(/script-src [^;]*/, `$&${inline.map(source => ` '${source}'`).join("")}`)
  const film = { root, entry, files, clockPath, fps, durationSeconds, ...(compositionNonce && { compositionNonce }) }
  const token = secret()
  forgetMissed(jobId)
  sessions.set(token, { type: "html", jobId, parentOrigin, csp, ...film, createdAt: Date.now() })
  // The size is read again at each key, so deletion stops as soon as the table fits: with 9
  // sessions and a limit of 8, one goes.
  for (const oldest of sessions.keys()) if (sessions.size > options.maxSessions) sessions.delete(oldest)
  return { token, revision: 1, hot: false, unchanged: false }
}

export async function serveHtmlSession({ req, res, session, relative, deny, ...request }: HtmlRequest): Promise<void> {
  const path = relative || session.entry
  const headers = { ...request.headers, ...OUTSIDE_PAGE_HEADERS }
  // Tested before the file list, so the generated clock wins over a snapshot file of the same
  // path.
  if (path === session.clockPath) {
    const script = htmlClockScript(session)
    // Counted in bytes, not characters. HEAD gets the same length without the body.
    res.writeHead(200, { ...headers, "Content-Type": TYPES[".js"], "Content-Length": Buffer.byteLength(script) })
    res.end(req.method === "HEAD" ? undefined : script)
    return
  }
  // Listed names alone reach the disk. The resolved path is then compared with the root, since a
  // listed name may be a symlink that leads out. A file that has vanished becomes null and ends in
  // the 404 below.
  const file = session.files.has(path) && (await realpath(join(session.root, ...path.split("/"))).catch(() => null))
  const isSent = file && isPathBelow(session.root, file) && (await sendStaticFile(req, res, file, headers))
  if (isSent) return
  noteMissed(session.jobId, path)
  deny(res, 404, headers)
}
