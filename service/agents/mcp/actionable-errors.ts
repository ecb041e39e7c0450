// Every failure tells an agent what went wrong, what to do about it, which tool to call next and what to read.
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import { environmentFailure } from "../../base/messages/environment-errors.ts"
import { importFindings } from "../../production/works/storyboard-import.ts"
import { adviceFor } from "./failure-advice.ts"
import { result, type ToolResult } from "./mcp-result.ts"

/**
 * The fields that an agent can rely on in each failure; Fields leaves room for extras such as line
 * or duration.
 */
export type Actionable = Fields & {
  code: string
  message: string
  hint: string
  hintEn: string
  nextActions: unknown[]
  docs: string
}

/**
 * Copied only when the error has them, so an absent place is left out and a null is passed on.
 */
const COPIED = ["path", "jobId", "originalJobId", "suggestedValue", "module", "sceneId", "line", "column"]
/** The production's refusal of a film that is too long has no code of its own. */
const TOO_LONG = /(?:超过|达到).{0,40}(?:秒上限|秒的要求)/
/**
 * Needs all four numbers. A message that matches TOO_LONG alone still gets the code
 * DURATION_MISMATCH, but no duration.
 */
const LENGTHS = /当前内容\s+([\d.]+)\s+秒，加品牌片尾\s+([\d.]+)\s+秒，共\s+([\d.]+)\s+秒，超过\s+([\d.]+)\s+秒上限/

/**
 * An empty string counts as absent, so the ?? chains below go on to their next choice.
 */
const textOf = (value: unknown) => (typeof value === "string" && value ? value : undefined)
const ownCode = (error: unknown) => textOf(fieldsOf(error).code) ?? "OPERATION_FAILED"

/**
 * Turns whatever was thrown into one complete record. Failures of the machine are told apart
 * first; for others, what the error says itself wins over advice looked up by path, code and
 * message.
 */
export function actionableError(error: unknown): Actionable {
  const environment = environmentFailure(error)
  if (environment) {
    // No tool call is suggested for these, and the looked-up hints replace the ones that
    // environmentFailure brought, as advice is spread last.
    const advice = { ...adviceFor(environment.code, environment.message), nextActions: [] }
    if (environment.code === "DISK_FULL") return { ...environment, ...advice, docs: "sorvane://guide/errors" }
    return { ...environment, sceneId: null, path: "settings.tts", ...advice, docs: "sorvane://environment" }
  }
  const fields = fieldsOf(error)
  // The text meant for users comes first. A thrown string has no fields and ends up as itself, so
  // "boom" stays "boom".
  const message = textOf(fields.userMessage) ?? textOf(fields.message) ?? String(error)
  // The wording outranks the error's own code, so a film that is too long gets the same code
  // wherever it was refused.
  const code = TOO_LONG.test(message) ? "DURATION_MISMATCH" : ownCode(error)
  const duration = durationOf(message)
  const advice = adviceFor(code, message, textOf(fields.path))
  return {
    code,
    message,
    hint: textOf(fields.hint) ?? advice.hint,
    hintEn: textOf(fields.hintEn) ?? advice.hintEn,
    nextActions: Array.isArray(fields.nextActions) ? fields.nextActions : usualActions(code),
    docs: textOf(fields.docs) ?? guideDocsForError(ownCode(error), textOf(fields.path)),
    ...Object.fromEntries(COPIED.filter(name => fields[name] !== undefined).map(name => [name, fields[name]])),
    ...(duration && { duration }),
  }
}

function usualActions(code: string): Fields[] {
  if (code === "DURATION_MISMATCH") return [{ tool: "estimate_duration" }]
  return code === "JOB_BUSY" ? [{ tool: "wait_job" }] : []
}

function durationOf(message: string) {
  // The groups follow the order of the sentence: content, outro, total, limit. Without a match all
  // four are undefined, which the next line catches.
  const [contentSeconds, outroSeconds, actualSeconds, targetSeconds] = LENGTHS.exec(message)?.slice(1).map(Number) ?? []
  if (targetSeconds === undefined) return undefined
  return {
    targetSeconds,
    actualSeconds,
    contentSeconds,
    outroSeconds,
    sceneHolds: "减少 sceneHolds；每幕范围 0～8 秒。",
    speechRate: "提高 speechRate（范围 120～360）后重新估算。",
  }
}

export function guideDocsForError(code = "", path = ""): string {
  // Compares whole segments between the dots: settings.theme.accent contains theme, while
  // settings.musicFiles does not contain musicFile.
  const names = (...wanted: string[]) => path.split(".").some(segment => wanted.includes(segment))
  if (names("music", "musicFile", "musicVolume") || code.includes("MUSIC")) return "sorvane://guide/music"
  if (names("theme", "aspectPreset", "width", "height", "platform")) return "sorvane://guide/design"
  return "sorvane://guide/errors"
}

/**
 * A body without an errors array is returned as the same object, so successful answers can pass
 * through too.
 */
export function actionableBody<Body>(body: Body): Body {
  if (!isRecord(body) || !Array.isArray(body.errors)) return body
  return { ...body, errors: body.errors.map(completedEntry) }
}

/**
 * The entry's own fields are spread over the completed record. The last four are then chosen
 * again, because an empty hint or a nextActions that is no array would otherwise cover the
 * completed value.
 */
function completedEntry(entry: unknown): Actionable {
  const record = actionableError(entry)
  const own = fieldsOf(entry)
  return {
    ...record,
    ...own,
    hint: textOf(own.hint) ?? record.hint,
    hintEn: textOf(own.hintEn) ?? record.hintEn,
    nextActions: Array.isArray(own.nextActions) ? own.nextActions : record.nextActions,
    docs: textOf(own.docs) ?? record.docs,
  }
}

export function errorResult(error: unknown): ToolResult {
  const findings = importFindings(error)
  const record = actionableError(error)
  const [only, ...others] = findings
  // A lone finding with the error's own code is the same failure told twice, so the two are merged
  // and the record's fields win.
  const isSingle = only?.code === ownCode(error) && !others.length
  const errors = isSingle ? [{ ...only, ...record }] : findings
  const body = { ok: false, errors, warnings: fieldsOf(error).warnings || [] }
  // The record goes over the body, so the top level describes the error as a whole while errors
  // keeps the single findings.
  return result({ ...actionableBody(body), ...record, ...outsideEntries(error) }, true)
}

/** With them an agent can name the entry that it meant. */
function outsideEntries(error: unknown): Fields {
  const { code, entries, inspection } = fieldsOf(error)
  if (code !== "EXTERNAL_ENTRY_INVALID") return {}
  // The error's own entries come first, then those of its inspection, then an empty list.
  return { entries: entries ?? fieldsOf(inspection).entries ?? [], inspection }
}
