// A wish to open a local path, as it comes from a deep link, an address or an agent. No file is touched.
import { isAbsolute, normalize } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { isRecord } from "../../contracts/values.ts"

/**
 * The path is absolute and normalized. Null stands for a second or note that was not given; a
 * given null is refused.
 */
export type PreviewOpenRequest = { path: string; seconds: number | null; note: string | null }

/**
 * Still allowed itself; 86400.1 is not. Links leave out a later second, requests fail on it.
 */
export const LATEST_SECOND = 86_400
export const NOTE_ID_PATTERN = /^[a-zA-Z0-9_-]{1,100}$/

const KEYS = ["path", "t", "note"]
const LONGEST_PATH = 32_768
/**
 * Has to see the path before normalize does, which on POSIX would fold "//host/share" into
 * "/host/share" and hide the host.
 */
const ELSEWHERE = /^([a-z][a-z0-9+.-]*:\/\/|\/\/|\\\\)/i

export function validatePreviewOpen(input: unknown): PreviewOpenRequest {
  // One unknown key refuses the whole request, rather than being ignored.
  if (!isRecord(input) || !Object.keys(input).every(key => KEYS.includes(key))) {
    throw failure("PREVIEW_PATH_INVALID", { status: 400 })
  }
  return {
    path: validatePreviewPath(input.path),
    seconds: input.t === undefined ? null : validSeconds(input.t),
    note: input.note === undefined ? null : validNote(input.note),
  }
}

export function validatePreviewPath(path: unknown): string {
  const isPlain = typeof path === "string" && path.length <= LONGEST_PATH && ![...path].some(isControlCharacter)
  if (isPlain && isAbsolute(path) && !ELSEWHERE.test(path)) return normalize(path)
  throw failure("PREVIEW_PATH_REQUIRED", { code: "PREVIEW_PATH_INVALID", status: 400 })
}

const isControlCharacter = (character: string) => character < " " || character === "\x7f"

function validSeconds(t: unknown): number {
  // Tested as text, since Number would also take "1e3" or an empty string. The limit is checked
  // before rounding, so 86400.0004 fails.
  const isDecimal = (typeof t === "string" || typeof t === "number") && /^\d+(\.\d+)?$/.test(String(t))
  if (isDecimal && Number(t) <= LATEST_SECOND) return thousandths(Number(t))
  throw failure("PREVIEW_SECONDS_INVALID", { status: 400 })
}

function validNote(note: unknown): string {
  if (typeof note === "string" && NOTE_ID_PATTERN.test(note)) return note
  throw failure("PREVIEW_NOTE_INVALID", { status: 400 })
}
