// A wish to open a local path, as it comes from a deep link, an address or an agent. No file is touched.
import { isAbsolute, normalize } from "node:path"
import { thousandths } from "../../contracts/thousandths.ts"
import { isRecord } from "../../contracts/values.ts"
import { failure } from "../base/messages/failure.ts"

export type PreviewOpenRequest = { path: string; seconds: number | null; note: string | null }

export const LATEST_SECOND = 86_400
export const NOTE_ID_PATTERN = /^[a-zA-Z0-9_-]{1,100}$/

const KEYS = ["path", "t", "note"]
const LONGEST_PATH = 32_768
const ELSEWHERE = /^([a-z][a-z0-9+.-]*:\/\/|\/\/|\\\\)/i

export function validatePreviewOpen(input: unknown): PreviewOpenRequest {
  if (!isRecord(input) || !Object.keys(input).every(key => KEYS.includes(key))) {
    throw failure("打开预览参数无效", { code: "PREVIEW_PATH_INVALID", status: 400 })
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
  throw failure("请提供本机文件或工程文件夹的绝对路径，不接受网址、网络共享或相对路径", {
    code: "PREVIEW_PATH_INVALID",
    status: 400,
  })
}

const isControlCharacter = (character: string) => character < " " || character === "\x7f"

function validSeconds(t: unknown): number {
  const isDecimal = (typeof t === "string" || typeof t === "number") && /^\d+(\.\d+)?$/.test(String(t))
  if (isDecimal && Number(t) <= LATEST_SECOND) return thousandths(Number(t))
  throw failure("跳转秒数需要是 0 到 86400 之间的有限非负十进制数", { code: "PREVIEW_SECONDS_INVALID", status: 400 })
}

function validNote(note: unknown): string {
  if (typeof note === "string" && NOTE_ID_PATTERN.test(note)) return note
  throw failure("批注编号无效", { code: "PREVIEW_NOTE_INVALID", status: 400 })
}
