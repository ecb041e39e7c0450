/*
 * Gives a caller an address to load a bundle from. A web address is passed through as it is, while
 * a folder gets a small HTTP server on the loopback that lasts until `close`. Each request is
 * mapped to a file below the folder and streamed back, whole or as the one byte range asked for.
 * Whatever fails on the way there rejects and ends as a 404.
 */
import { createReadStream } from "node:fs"
import { stat } from "node:fs/promises"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import { extname, join, resolve, sep } from "node:path"
import { listen } from "./local-server.ts"

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".wasm": "application/wasm",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".avif": "image/avif",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".m4a": "audio/mp4",
  ".aac": "audio/aac",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".flac": "audio/flac",
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
  ".mov": "video/quicktime",
  ".webm": "video/webm",
}

export type Site = { url: string; close: () => Promise<void> }

/** The render page's address; a bundle folder is served until `close`. */
export async function openSite(serveUrl: string): Promise<Site> {
  // `close` does nothing for a web address, whose server was not started here. `resolve` makes a
  // folder absolute, the form that the prefix check in `answer` compares against.
  return /^https?:\/\//i.test(serveUrl) ? { url: serveUrl, close: async () => {} } : serveFolder(resolve(serveUrl))
}

/** Serves a bundle folder on the loopback for as long as a call needs it. */
export async function serveFolder(folder: string): Promise<Site> {
  const server = createServer((request, response) => {
    answer(folder, request, response).catch(() => {
      // Once the headers are out the status can no longer change, so the response is only ended.
      if (!response.headersSent) response.writeHead(404)
      response.end()
    })
  })
  const { port, close } = await listen(server)
  return { url: `http://127.0.0.1:${port}/`, close }
}

async function answer(root: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const path = decodeURIComponent(new URL(request.url ?? "/", "http://localhost").pathname)
  const file = join(root, path === "/" ? "index.html" : path)
  if (!file.startsWith(root + sep)) throw new Error("outside the bundle")
  const status = await stat(file)
  if (!status.isFile()) throw new Error("not a file")
  const { size } = status

  const headers = {
    "content-type": TYPES[extname(file).toLowerCase()] ?? "application/octet-stream",
    "accept-ranges": "bytes",
    "cache-control": "no-store",
  }
  const range = rangeOf(request.headers.range, size)
  // With 100 bytes, `bytes=100-` and `bytes=9-5` end here. So does each range of an empty file.
  if (range && (range.start > range.end || range.start >= size)) {
    response.writeHead(416, { "content-range": `bytes */${size}` }).end()
    return
  }
  const { start, end } = range ?? { start: 0, end: size - 1 }
  response.writeHead(range ? 206 : 200, {
    ...headers,
    "content-length": end - start + 1,
    ...(range && { "content-range": `bytes ${start}-${end}/${size}` }),
  })
  // An empty file has `end` at -1, which a read stream must not get.
  if (request.method === "HEAD" || !size) {
    response.end()
    return
  }
  const body = createReadStream(file, { start, end })
  body.on("error", () => response.destroy())
  // A player that seeks drops its connection early; without this the file would stay open.
  response.on("close", () => body.destroy())
  body.pipe(response)
}

/**
 * Of 1000 bytes, `bytes=-200` gives 800 to 999 and `bytes=900-5000` gives 900 to 999. Null, as for
 * several ranges at once, means the whole file.
 */
function rangeOf(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? []
  if (!first && !last) return null
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}
