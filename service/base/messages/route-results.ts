// What both front doors do with the results and errors of routes, so that every caller sees one answer shape.
import { type ErrorKey, type FailureDetails, refusal } from "../../../contracts/failure.ts"
import { environmentFailure } from "./environment-errors.ts"
import { ERROR_MESSAGES, errorCodeForMessage } from "./ui-text-codes.ts"

export type RouteResult = {
  status: number
  body: any
  /** Asks the front door to queue a full export of the work after answering. */
  enqueue?: true
}

/** What a request or an answer holds, before it is checked. */
type AnyFields = Record<string, any>

/** The answer of a route that does not do what it was asked, as if it had thrown such a refusal. */
export function refused(key: ErrorKey, details: FailureDetails = {}): RouteResult {
  const { message, status, cause, ...fields } = refusal(key, details)
  return { status, body: { error: message, ...fields } }
}

/** For a door that says it in the user's language itself, or leaves it to the bare code. */
export const refuse = (status: number, error: string, code?: unknown): RouteResult => ({
  status,
  body: { error, ...(typeof code === "string" && { code }) },
})

/** Codes of refused input: their status, and the one message that belongs to them. */
export const inputCodes = new Map<unknown, [status: number, message: string]>([
  ["PATH_OUTSIDE_WORKSPACE", [400, "只允许访问当前工作区内的路径"]],
  ["FILE_NOT_FOUND", [404, "工作区文件不存在"]],
  ["INVALID_JOB_ID", [400, "无效的任务编号"]],
])

/** Refused input without a code; the messages of the error dictionary count as well. */
export const inputMessages = new Set<unknown>(["无效的任务编号"])

export const invalidRequestMessage = ERROR_MESSAGES.get("INVALID_REQUEST")!

const INTERNAL_ERROR_MESSAGE = "服务暂时无法完成请求，请稍后重试"

/** Messages for bodies that say no more than a code in `error`. */
export const legacyErrorMessages: ReadonlyMap<string, string> = new Map([
  ...ERROR_MESSAGES,
  ["SERVICE_UNAVAILABLE", INTERNAL_ERROR_MESSAGE],
  ["INTERNAL_ERROR", INTERNAL_ERROR_MESSAGE],
])

const STATUS_CODES = new Map([
  [400, "INVALID_REQUEST"],
  [403, "FORBIDDEN"],
  [404, "NOT_FOUND"],
  [409, "CONFLICT"],
  [410, "SERVICE_CLOSED"],
  [413, "LIMIT_FILE_SIZE"],
  [422, "INVALID_REQUEST"],
  [503, "SERVICE_UNAVAILABLE"],
])
const codeForStatus = (status: number) =>
  STATUS_CODES.get(status) ?? (status >= 500 ? "INTERNAL_ERROR" : "INVALID_REQUEST")

/** The body to send: a success as it is, a failure in the one shape that pages, agents and the command line read. */
export function workbenchResponseBody(body: any, status: number): any {
  if (status < 400 && body?.ok !== false) return body
  const failure = environmentFailure(body ?? {})
  if (failure) return { ok: false, ...failure, error: failure.userMessage }

  const { errorKey: given, ...fields }: AnyFields = typeof body === "object" && body !== null ? body : {}
  const first: AnyFields = (Array.isArray(fields.errors) && fields.errors[0]) || {}
  const bareCode = /^[A-Z][A-Z0-9_]+$/.test(textOf(fields.error)) ? fields.error : undefined
  const own = fields.message || fields.error
  const message = bareCode
    ? (legacyErrorMessages.get(bareCode) ?? inputCodes.get(bareCode)?.[1] ?? invalidRequestMessage)
    : own || first.message || genericMessage(status)
  const code = fields.code || first.code || bareCode || codeForStatus(status)
  const older = bareCode ? undefined : keyInOlderWords(message)
  // A message that puts several findings together has no sentence: that of the first, which also gives the code, is told.
  const found = own && (fields.code || bareCode || older) ? undefined : first.errorKey
  const errorKey = given ?? found ?? older
  const params = fields.params ?? (errorKey && errorKey === first.errorKey ? first.params : undefined)
  return {
    ...fields,
    ok: false,
    code,
    ...(errorKey && errorKey !== code && { errorKey }),
    ...(params && { params }),
    message,
    error: message,
  }
}

/** For failures that were stored without their key. */
function keyInOlderWords(message: unknown): string | undefined {
  const key = errorCodeForMessage(message)
  return key === "INVALID_REQUEST" || key === "INTERNAL_ERROR" ? undefined : key
}

const genericMessage = (status: number) =>
  status >= 500 ? legacyErrorMessages.get("INTERNAL_ERROR")! : invalidRequestMessage

/** What an error may tell the caller beside its message, as long as the caller can do something about it. */
const DIAGNOSTICS = [
  "usage",
  "path",
  "errors",
  "warnings",
  "hint",
  "nextActions",
  "docs",
  "feature",
  "errorKey",
  "params",
  "provider",
  "loginCommand",
  "installCommand",
  "conflicts",
]

type ErrorResponse = {
  status: number
  body: any
  /** The door writes the full error to its log; the answer never says more than the body. */
  log: boolean
}

export function httpErrorResponse(error: any, route: string): ErrorResponse {
  if (environmentFailure(error ?? {})) return { status: 503, body: workbenchResponseBody(error, 503), log: true }
  const thrown: AnyFields = typeof error === "object" && error !== null ? error : {}
  if (route === "/api/jobs/batch" && thrown.code === "LIMIT_FILE_COUNT") {
    const body = { code: "INPUT_INVALID", error: "批量投递请选择 2～20 篇文档" }
    return { status: 400, body: workbenchResponseBody(body, 400), log: false }
  }

  const status = statusOf(thrown)
  const fileSystem = /^E[A-Z0-9]+$/.test(textOf(thrown.code))
  const body: AnyFields = { error: messageOf(thrown, status, fileSystem) }
  const code = codeOf(thrown, fileSystem)
  if (code) body.code = code
  // What the system says of a file names its place on the disk. Of a fault of the service only its sentence is told.
  const told = status >= 500 ? ["errorKey"] : DIAGNOSTICS.filter(name => !fileSystem || name !== "path")
  for (const name of told) if (thrown[name] !== undefined) body[name] = thrown[name]
  return { status, body: workbenchResponseBody(body, status), log: status >= 500 || fileSystem }
}

function statusOf({ code, status, statusCode, message, errorKey }: AnyFields): number {
  if (code === "LIMIT_FILE_SIZE") return 413
  const known = inputCodes.get(code)
  if (known) return known[0]
  const own = status ?? statusCode
  if (Number.isInteger(own) && own >= 400 && own <= 599) return own
  // A sentence with values is known by its key alone.
  const messageCode: string | undefined = errorKey ?? errorCodeForMessage(message)
  if (messageCode?.endsWith("BUSY")) return 409
  if (inputMessages.has(message)) return 400
  return messageCode && messageCode !== "INTERNAL_ERROR" && messageCode !== "SERVICE_UNAVAILABLE" ? 400 : 500
}

function messageOf({ code, message }: AnyFields, status: number, fileSystem: boolean): string {
  if (code === "LIMIT_FILE_SIZE") return "文件不能超过 80 MB"
  if (status >= 500) return INTERNAL_ERROR_MESSAGE
  if (fileSystem) return status === 404 ? "文件不存在" : "文件操作失败，请检查输入后重试"
  return inputCodes.get(code)?.[1] ?? message
}

function codeOf({ code }: AnyFields, fileSystem: boolean): string | undefined {
  if (code === "LIMIT_FILE_SIZE") return code
  if (fileSystem) return "FILE_OPERATION_FAILED"
  return /^[A-Z][A-Z0-9_]{0,79}$/.test(textOf(code)) ? code : undefined
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "")
