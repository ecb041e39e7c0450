// Answers requests for files, in parts where a player asks for them.
import { createReadStream } from "node:fs"
import { stat } from "node:fs/promises"
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http"
import { extname } from "node:path"
import { pipeline } from "node:stream/promises"

/**
 * Keys are lower case with their dot, since the lookup lowers the extension first. An extension
 * that is not listed is sent as "application/octet-stream".
 */
export const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".htm": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".map": "application/json; charset=utf-8",
  ".txt": "text/plain; charset=utf-8",
  ".vtt": "text/vtt; charset=utf-8",
  ".wasm": "application/wasm",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".avif": "image/avif",
  ".bmp": "image/bmp",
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

/** False when there is no such file; nothing has been answered then. */
export async function sendStaticFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  headers: OutgoingHttpHeaders = {},
): Promise<boolean> {
  // A path that cannot be read counts as missing, and so does a folder. The caller is then free to
  // answer in its own way.
  const status = await stat(file).catch(() => null)
  if (!status?.isFile()) return false
  const { size } = status
  const type = TYPES[extname(file).toLowerCase()] ?? "application/octet-stream"
  const range = rangeOf(request.headers.range, size)
  // For 1000 bytes, "bytes=1000-" starts behind the end and "bytes=5-2" runs backwards; both get
  // 416 with the true size. An empty file refuses every range that was understood.
  if (range && (range.start > range.end || range.start >= size)) {
    response.writeHead(416, { ...headers, "Content-Range": `bytes */${size}` }).end()
    return true
  }

  // `end` is inclusive, hence the 1 added for the length. An empty file gives end -1 and length 0,
  // and must not reach the read stream with that end.
  const { start, end } = range ?? { start: 0, end: size - 1 }
  response.writeHead(range ? 206 : 200, {
    ...headers,
    "Content-Type": type,
    "Accept-Ranges": "bytes",
    ...(range && { "Content-Range": `bytes ${start}-${end}/${size}` }),
    "Content-Length": end - start + 1,
  })
  if (request.method === "HEAD" || !size) response.end()
  // The browser leaves as soon as it has seen enough of a video.
  else pipeline(createReadStream(file, { start, end }), response).catch(() => response.destroy())
  return true
}

/**
 * Null means the whole file, also for a header with several ranges, which the pattern does not
 * match. With 1000 bytes, "bytes=-200" gives 800 to 999, and "bytes=900-5000" is cut to 900 to
 * 999.
 */
function rangeOf(header: string | undefined, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? []
  if (!first && !last) return null
  if (!first) return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}
