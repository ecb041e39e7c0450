// A file as the answer to a page of the desktop window: streamed, and by byte ranges so that media can seek.
import { createReadStream } from "node:fs"
import { stat } from "node:fs/promises"
import { extname } from "node:path"
import type { PageResponse } from "../shell/types.ts"

/**
 * Everything is denied first and then opened by kind. Scripts come from the page's own origin and
 * never inline, while inline styles are allowed. Frames may show loopback addresses on any port,
 * which a live preview on a changing port needs.
 */
export const desktopCsp =
  "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; " +
  "media-src 'self' blob:; font-src 'self'; connect-src 'self'; object-src 'none'; base-uri 'none'; " +
  "form-action 'none'; frame-src http://127.0.0.1:*"

/**
 * Names outside this table go out as application/octet-stream, and nosniff keeps the browser from
 * guessing better. A new kind of media therefore has to be added here before a page can rely on
 * its type.
 */
const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".webp": "image/webp",
  ".svg": "image/svg+xml",
  ".mp4": "video/mp4",
  ".webm": "video/webm",
  ".mov": "video/quicktime",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".woff2": "font/woff2",
  ".flac": "audio/flac",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
  ".m4a": "audio/mp4",
  ".ogg": "audio/ogg",
  ".aac": "audio/aac",
  ".srt": "text/plain; charset=utf-8",
  ".md": "text/plain; charset=utf-8",
}

type FileRequest = { method?: string; headers?: Headers | Record<string, string> }

/**
 * A missing file rejects at stat, before any answer is formed. Refusals carry the same base
 * headers as successes.
 */
export async function localFileResponse(file: string, request: FileRequest = {}): Promise<PageResponse> {
  const { size } = await stat(file)
  const { method = "GET" } = request
  const headers: Record<string, string> = {
    "Content-Type": TYPES[extname(file)] ?? "application/octet-stream",
    "Content-Security-Policy": desktopCsp,
    "X-Content-Type-Options": "nosniff",
    "Accept-Ranges": "bytes",
  }
  if (method !== "GET" && method !== "HEAD") return { status: 405, headers, body: null }
  const asked = new Headers(request.headers).get("range")
  // Both ends are inclusive. An empty file gives 0 to -1, so the length below comes to -1 - 0 + 1
  // = 0.
  const range = asked === null ? { start: 0, end: size - 1 } : rangeOf(asked, size)
  if (!range) return { status: 416, headers: { ...headers, "Content-Range": `bytes */${size}` }, body: null }
  if (asked !== null) headers["Content-Range"] = `bytes ${range.start}-${range.end}/${size}`
  headers["Content-Length"] = String(range.end - range.start + 1)
  // createReadStream doesn't accept an end of -1, so an empty file has no body, just as HEAD has
  // none.
  const body = method === "HEAD" || size === 0 ? null : createReadStream(file, range)
  return { status: asked === null ? 200 : 206, headers, body }
}

/**
 * Takes one range and gives inclusive ends, or null for a 416. For 10 bytes, "bytes=8-50" is cut
 * to 8-9, and "bytes=-3" means the last three, 7-9.
 */
function rangeOf(header: string, size: number): { start: number; end: number } | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  // A header that doesn't match leaves both parts undefined and is refused with "bytes=-". An
  // empty part counts as 0 and passes the number check; 9007199254740992 is past the safe integers
  // and doesn't.
  if ((!first && !last) || ![first, last].every(number => Number.isSafeInteger(Number(number)))) return null
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  // "bytes=-0" starts at the size itself and fails here, as does any range of an empty file.
  return start < size && start <= end ? { start, end } : null
}
