import { spawn } from "node:child_process"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import { ffmpegProgram } from "./ffmpeg.ts"
import { type LocalServer, listen } from "./local-server.ts"
import { SELF_CONTAINED } from "./media-access.ts"

/** Times are fractions: a little after its beginning, a picture is surely there. */
const INSIDE = 0.002

type ProxyOptions = {
  /** The render page's address: media are taken from below it and from nowhere else. */
  serveUrl: string
  binariesDirectory?: string | null
}

/** What the ports that sessions hold answer for; nothing between their calls. */
const held = new Map<number, ProxyOptions | undefined>()

/** Takes a free port for all calls of a session. Looked for and taken later, somebody else could have it by then. */
export async function holdFrameProxy(): Promise<LocalServer> {
  const server = createServer((request, response) => {
    const options = held.get(port)
    if (options) answer(request, response, options)
    else response.writeHead(503).end()
  })
  const { port, close } = await listen(server)
  held.set(port, undefined)
  return {
    port,
    close() {
      held.delete(port)
      return close()
    },
  }
}

/**
 * Pictures out of videos that the browser itself cannot play: GET /frame?src=…&seconds=… answers a PNG.
 * Render pages reach it as http://localhost:port, which their policy names for images.
 */
export async function openFrameProxy(port: number, options: ProxyOptions): Promise<LocalServer> {
  if (!held.has(port))
    return listen(
      createServer((request, response) => answer(request, response, options)),
      { port },
    )
  held.set(port, options)
  return { port, close: async () => void (held.get(port) === options && held.set(port, undefined)) }
}

function answer(request: IncomingMessage, response: ServerResponse, { serveUrl, binariesDirectory }: ProxyOptions) {
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://localhost")
  const seconds = Number(searchParams.get("seconds") || 0)
  const source = URL.canParse(searchParams.get("src") ?? "") ? new URL(searchParams.get("src")!) : null
  if (request.method !== "GET" || pathname !== "/frame" || !(seconds >= 0)) return void response.writeHead(400).end()
  if (!source || !isBelow(source, new URL(".", serveUrl))) return void response.writeHead(403).end()

  const moment = (seconds + INSIDE).toFixed(3)
  // Nothing a medium refers to is fetched on its behalf, only the medium.
  const only = ["-protocol_whitelist", "http,tcp", ...SELF_CONTAINED]
  const input = [...only, "-noaccurate_seek", "-ss", moment, "-copyts", "-i", source.href]
  // The picture that stands at this moment, which may have begun long before; beyond the end, the last one.
  const filter = `tpad=stop=-1:stop_mode=clone,fps=fps=1000:start_time=${moment}:round=up`
  const picture = ["-vf", filter, "-frames:v", "1", "-c:v", "png", "-compression_level", "1", "-f", "image2pipe", "-"]
  const child = spawn(ffmpegProgram(binariesDirectory), ["-v", "error", ...input, ...picture], {
    stdio: ["ignore", "pipe", "ignore"],
  })
  const parts: Buffer[] = []
  child.stdout.on("data", part => parts.push(part))
  child.on("error", () => response.writeHead(500).end())
  child.on("close", () => {
    if (response.headersSent) return
    const body = Buffer.concat(parts)
    const headers = { "content-type": "image/png", "access-control-allow-origin": source.origin }
    response.writeHead(body.length ? 200 : 404, headers).end(body)
  })
  response.on("close", () => child.kill("SIGKILL"))
}

function isBelow(address: URL, root: URL): boolean {
  return address.protocol === "http:" && address.origin === root.origin && address.pathname.startsWith(root.pathname)
}
