// Every isolated render session has a web origin of its own: the render page, and of the public folder only what the
// session's film may use. Content of other works stays out of reach of its scene code.
import { randomBytes } from "node:crypto"
import { readFile } from "node:fs/promises"
import {
  createServer,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type Server,
  type ServerResponse,
} from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { SCENE_CODE_WASM_PATTERN } from "../../scenes/code/scene-code.ts"
import { isolateIndexHtml } from "./isolated-page.ts"
import { SCENE_RUNNER_CSP, sceneConnections, sceneRunnerCsp, withExtras } from "./scene-policy.ts"
import { sendStaticFile, TYPES } from "./static-file.ts"

export { isolateIndexHtml, SCENE_RUNNER_CSP, sceneRunnerCsp, sendStaticFile, TYPES }

/**
 * Spread into the headers of every answer. The session's token is part of the address, and
 * `no-referrer` keeps that address from being passed on in a `Referer` header.
 */
export const SECURITY_HEADERS: Readonly<Record<string, string>> = {
  "X-Content-Type-Options": "nosniff",
  "Referrer-Policy": "no-referrer",
  "Cache-Control": "no-store",
}

/**
 * Scene code can ask for as many wrong paths as it likes, so the record is bounded. Later refusals
 * are still answered, just not written down.
 */
const MAX_DENIED = 200
const MAX_DENIED_PATH = 160

/**
 * Paths are relative to the public folder, decoded, and without a leading slash.
 */
type PublicAllowlist = { prefixes: string[]; files: Set<string>; allows(path: string): boolean }

export type SceneRequests = {
  served: number
  sourceMapsWithheld: number
  denied: { path: string; reason: string }[]
}

export type SceneServer = {
  origin: string
  serveUrl: string
  /** Changes while the server answers. */
  requests: SceneRequests
  allow: PublicAllowlist
  wasm: boolean
  /**
   * Returns the new policy. Answers already begun keep the headers they started with.
   */
  setFrameProxyPort(port: number): string
  close(): Promise<void>
}

type SceneProject = { scenes?: readonly { code?: { src?: unknown } | null }[] }

type SceneServerOptions = {
  bundleDir: string
  publicRoot: string
  jobId: string
  project: SceneProject
  externalNetwork?: boolean
}

/**
 * The page, the allowlist and the WebAssembly decision are fixed here, once; later changes to the
 * project or to `index.html` have no effect on a running session. A missing `index.html` fails
 * before a port is opened.
 */
export async function startSceneServer(options: SceneServerOptions): Promise<SceneServer> {
  const { bundleDir, publicRoot, jobId, project, externalNetwork = false } = options
  // 18 bytes make exactly 24 characters in this encoding, without padding, and need no escaping in
  // a path.
  const token = randomBytes(18).toString("base64url")
  const allow = publicAllowlist(project, jobId)
  const page = isolateIndexHtml(await readFile(join(bundleDir, "index.html"), "utf8"))
  const wasm = await projectUsesWasm(project, publicRoot)
  // Policy and connection headers depend on the same proxy port and are replaced together by
  // `setFrameProxyPort`.
  let policy = withExtras(SCENE_RUNNER_CSP, { wasm, externalNetwork })
  let connections = sceneConnections(undefined, { externalNetwork })
  const requests: SceneRequests = { served: 0, sourceMapsWithheld: 0, denied: [] }

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const headers = { ...SECURITY_HEADERS, ...connections, "Content-Security-Policy": policy }
    const target = locate(request, { token, bundleDir, publicRoot, allow, scripts: page.scripts })
    // Asks for the key and not the value, because `text` is null for the page and may be empty for
    // a script.
    if ("text" in target) {
      sendText(request, response, target.text ?? page.html, target.type, headers)
      requests.served++
      return
    }
    if ("file" in target) {
      // A false result must mean that nothing was sent yet, since `deny` still writes the status
      // line.
      if (await sendStaticFile(request, response, target.file, headers)) requests.served++
      else deny(response, { status: 404, reason: "missing", path: target.path }, headers)
      return
    }
    // Withheld maps are only counted, so they take no place in the bounded list of refusals.
    if (target.reason !== "source-map") return deny(response, target, headers)
    requests.sourceMapsWithheld++
    response.writeHead(404, headers).end()
  }

  // The body is the same for each refusal; the reason goes only into the record.
  const deny = (response: ServerResponse, { status, reason, path }: Refusal, headers: OutgoingHttpHeaders) => {
    if (requests.denied.length < MAX_DENIED) requests.denied.push({ path: path.slice(0, MAX_DENIED_PATH), reason })
    response.writeHead(status, { ...headers, "Content-Type": "text/plain; charset=utf-8" }).end("not found")
  }

  const server = createServer((request, response) => {
    // By now the headers may be out, so no error status can be promised; the connection is cut
    // instead. Uncaught, the rejection could end the whole process.
    answer(request, response).catch(() => response.destroy())
  })
  const port = await listen(server)
  const origin = `http://127.0.0.1:${port}`
  return {
    origin,
    serveUrl: `${origin}/${token}/`,
    requests,
    allow,
    wasm,
    setFrameProxyPort(proxyPort) {
      // An invalid port throws here, before either variable is changed, so the former policy stays
      // in force.
      policy = sceneRunnerCsp(proxyPort, { wasm, externalNetwork })
      connections = sceneConnections(proxyPort, { externalNetwork })
      return policy
    },
    close: () => stop(server),
  }
}

/**
 * The whole string must be a path: `jobs/other/a.mp4` counts, but not a sentence that contains it,
 * nor a path with a space or a leading slash.
 */
const PUBLIC_FILE = /^(assets|library|music|jobs)\/[^\s?#]+\.[A-Za-z0-9]+$/

/** The work's own folder, the shared fonts, and every public file that the film mentions anywhere. */
export function publicAllowlist(project: unknown, jobId: string): PublicAllowlist {
  // The closing slash matters: without it, job `own` would also open `jobs/own2/`.
  const prefixes = [`jobs/${jobId}/`, "fonts/"]
  const files = new Set<string>()
  // A stack of its own instead of recursion, so deep nesting cannot exhaust the call stack.
  // Visited objects are not remembered; the project must be a tree, as parsed JSON is.
  const waiting = [project]
  while (waiting.length) {
    const value = waiting.pop()
    if (typeof value === "string") {
      if (PUBLIC_FILE.test(value) && !value.split("/").includes("..")) files.add(value)
    } else if (typeof value === "object" && value !== null) {
      for (const member of Object.values(value).reverse()) waiting.push(member)
    }
  }
  // Compares text only: `jobs/own/../other/x.mp4` would pass by its prefix. `locate` refuses such
  // segments before it asks.
  return { prefixes, files, allows: path => files.has(path) || prefixes.some(prefix => path.startsWith(prefix)) }
}

/**
 * Answers true at the first source that matches. A file that cannot be read counts as not using
 * WebAssembly, and one outside the public folder is skipped unread.
 */
export async function projectUsesWasm(project: SceneProject, publicRoot: string): Promise<boolean> {
  const sources = (project.scenes ?? []).map(scene => scene.code?.src).filter(src => typeof src === "string")
  for (const src of new Set(sources)) {
    const file = join(publicRoot, ...src.split("/"))
    if (!isPathInside(publicRoot, file)) continue
    if (SCENE_CODE_WASM_PATTERN.test(await readFile(file, "utf8").catch(() => ""))) return true
  }
  return false
}

type Refusal = { status: number; reason: string; path: string }
/** The text is null for the page itself. */
type Target = { text: string | null; type: string } | { file: string; path: string } | Refusal
type Site = Pick<SceneServerOptions, "bundleDir" | "publicRoot"> & {
  token: string
  allow: PublicAllowlist
  scripts: Map<string, string>
}

/**
 * Decides from the address alone, without touching the disk; whether the file exists is found out
 * when it is sent. The order of checks matters: decoding comes before the search for dots, and the
 * public folder is handled before the bundle's rules.
 */
function locate({ method, url = "/" }: IncomingMessage, site: Site): Target {
  const address = url.replace(/[?#].*$/s, "")
  const refuse = (status: number, reason: string, path = address): Refusal => ({ status, reason, path })
  if (method !== "GET" && method !== "HEAD") return refuse(405, "method")
  const base = `/${site.token}/`
  if (!address.startsWith(base)) return refuse(404, "token")
  // Decoded once, ahead of the path checks, so `..%2Fother` is seen as `../other`.
  const path = decoded(address.slice(base.length))
  if (path === null) return refuse(400, "encoding")
  // A backslash separates folders on Windows, and Node's file functions throw on a null character.
  if (/[\0\\]/.test(path) || path.split("/").some(part => part === "." || part === "..")) {
    return refuse(400, "traversal", path)
  }
  if (path === "" || path === "index.html") return { text: null, type: TYPES[".html"] }
  if (path.startsWith("__zr/")) {
    const text = site.scripts.get(path)
    return text === undefined ? refuse(404, "unknown", path) : { text, type: TYPES[".js"] }
  }
  if (path.startsWith("public/")) {
    // Extra slashes are not removed here: `public//jobs/own/a.png` yields `/jobs/own/a.png`, which
    // matches no prefix and is refused.
    const name = path.slice("public/".length)
    const file = join(site.publicRoot, ...name.split("/"))
    if (!site.allow.allows(name)) return refuse(404, "not-in-job", path)
    return isPathInside(site.publicRoot, file) ? { file, path } : refuse(400, "traversal", path)
  }
  // Slashes too many lead to the same file, but not past what is kept back. The public folder has its own rules.
  const name = path.split("/").filter(Boolean).join("/")
  if (name.endsWith(".map")) return refuse(404, "source-map", path)
  const file = join(site.bundleDir, name)
  // `//prebundle-manifest.json` and `//public/...` after the token slip past the branches above
  // and are caught here by their tidied name. `index.html` is held back because the file on disk
  // still has its inline scripts.
  const isKeptBack = ["index.html", "prebundle-manifest.json"].includes(name) || name.startsWith("public/")
  return isPathInside(site.bundleDir, file) && !isKeptBack ? { file, path } : refuse(404, "not-in-bundle", path)
}

function decoded(text: string): string | null {
  try {
    // Throws on a broken escape such as `%zz`.
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

function sendText(
  request: IncomingMessage,
  response: ServerResponse,
  text: string,
  type: string,
  headers: OutgoingHttpHeaders,
): void {
  // Counts bytes, not characters; they differ as soon as the text leaves ASCII.
  response.writeHead(200, { ...headers, "Content-Type": type, "Content-Length": Buffer.byteLength(text) })
  response.end(request.method === "HEAD" ? undefined : text)
}

function listen(server: Server): Promise<number> {
  return new Promise((done, reject) => {
    server.once("error", reject)
    // Port 0 lets the system pick a free one, and the address admits only this machine.
    server.listen(0, "127.0.0.1", () => done((server.address() as AddressInfo).port))
  })
}

function stop(server: Server): Promise<void> {
  return new Promise(done => {
    server.close(() => done())
    // `close` alone waits for open connections, which a browser may hold for long; ending them
    // lets its callback run.
    server.closeAllConnections()
  })
}
