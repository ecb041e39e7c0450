// What a player proved about one request to open a work at a second. The desktop application, the local server and the
// command line speak the same levels, so this module needs little more than the file system.
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { type ErrorKey, refusal } from "../../../contracts/failure.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { fieldsOf } from "../../../contracts/values.ts"
import { replaceFileSync } from "../../base/disk/replace-file.ts"

/**
 * Goes into every file that writePresentation writes; readPresentationRecords takes only the
 * records and doesn't compare this value.
 */
export const OPEN_PROTOCOL = "0.1"
export const PRESENTATION_FILE = "presentation.json"
/**
 * An updated record moves to the end of the list, so the ones dropped are those that have gone
 * longest without an update.
 */
export const MAX_RECORDS = 10
/**
 * Counts pairs of session and counter: one session that goes through 64 counters fills the map
 * alone.
 */
export const MAX_SESSIONS = 64

/** From nothing to everything proven. */
export const LEVELS = Object.freeze(["none", "delivered", "received", "presented", "positioned"] as const)
/**
 * A state stands beside a level and has no rank, so the order here carries no meaning, unlike that
 * of the levels.
 */
export const STATES = Object.freeze(["superseded", "awaiting-permission", "clamped", "stale"] as const)

export type PresentationLevel = (typeof LEVELS)[number]
export type PresentationState = (typeof STATES)[number]
/** What identifies the content of a picture. */
export type ContentRevision = string | number | null

export interface PresentationReport {
  level: PresentationLevel
  state: PresentationState | null
  requestId: string | null
  session: string | null
  kind: "html" | "project"
  counter: number | null
  revision: number | null
  actualSeconds: number | null
  targetSeconds: number | null
}

export interface PresentationRecord {
  requestId: string | null
  sessionId: string | null
  revision: ContentRevision
  current: boolean
  level: PresentationLevel
  actualSeconds: number | null
  targetSeconds: number | null
  state?: PresentationState
  seekPrecision: "approximate" | "frame"
  at: string
}

/**
 * The place in LEVELS is the rank, so reordering that list changes every comparison. An unknown or
 * missing level gives -1, which is lifted to 0 and counts as "none".
 */
export const levelRank = (level: unknown): number => Math.max(0, LEVELS.indexOf(level as PresentationLevel))

/**
 * Holds for "presented" and "positioned". A "clamped" or "superseded" state does not take it away,
 * but "stale" does, and a null value ranks 0 and fails.
 */
export function presentationConfirmed(value: { level?: unknown; state?: unknown } | null | undefined): boolean {
  return levelRank(value?.level) >= levelRank("presented") && value?.state !== "stale"
}

/** Which content a player session showed at each of its counters. Only the process that serves the session knows. */
const sessions = new Map<string, ContentRevision>()

export function noteSessionRevision(session: unknown, counter: unknown, revision?: ContentRevision): void {
  if (typeof session !== "string" || !Number.isInteger(counter)) return
  const key = `${session}:${counter}`
  // A Map keeps a key's first place when it is set again. Deleting it first moves the pair to the
  // end, so the eviction below hits the pair noted longest ago.
  sessions.delete(key)
  sessions.set(key, revision ?? null)
  // A call adds at most one entry, so removing one is enough to hold the limit.
  if (sessions.size > MAX_SESSIONS) sessions.delete(sessions.keys().next().value!)
}

/** Undefined for a counter that this process never handed out; null for one that showed no identified content. */
export function sessionRevision(session: unknown, counter: unknown): ContentRevision | undefined {
  // The key is built as text, so a counter of 3 and a counter of "3" find the same entry.
  return sessions.get(`${session}:${counter}`)
}

const MAX_COUNTER = 1e9
const MAX_SECONDS = 86_400

export function normalizePresentationReport(query: Record<string, unknown> = {}): PresentationReport {
  // A report can claim "received" or more; "none" and "delivered" are refused. A missing level
  // becomes "", which matches no name and is refused too, while a missing state below is allowed.
  const level = oneOf(LEVELS.slice(levelRank("received")), query.level ?? "", "PRESENTATION_LEVEL_INVALID")
  const state = isEmpty(query.state) ? null : oneOf(STATES, query.state, "PRESENTATION_STATE_INVALID")
  return {
    level,
    state,
    requestId: identifier(query.requestId, "PRESENTATION_REQUEST_INVALID"),
    session: identifier(query.session, "PRESENTATION_SESSION_INVALID"),
    kind: query.kind === "html" ? "html" : "project",
    counter: wholeNumber(query.counter, "PRESENTATION_COUNTER_INVALID"),
    revision: wholeNumber(query.revision, "PRESENTATION_REVISION_INVALID"),
    actualSeconds: seconds(query.seconds),
    targetSeconds: seconds(query.target),
  }
}

/**
 * Zero is not empty: a counter or a second of 0 is a real value and goes on to the checks.
 */
const isEmpty = (value: unknown) => value === undefined || value === null || value === ""

const invalid = (key: ErrorKey) => refusal(key, { code: "PRESENTATION_REPORT_INVALID" })

function oneOf<T extends string>(allowed: readonly T[], value: unknown, otherwise: ErrorKey): T {
  const found = allowed.find(name => name === String(value))
  if (!found) throw invalid(otherwise)
  return found
}

/**
 * Absent is null, but a value that is present has to be 1 to 100 letters, digits, underscores or
 * hyphens. A colon is refused, so it cannot blur the joint between session and counter in a key.
 */
function identifier(value: unknown, otherwise: ErrorKey): string | null {
  if (isEmpty(value)) return null
  if (!/^[a-zA-Z0-9_-]{1,100}$/.test(String(value))) throw invalid(otherwise)
  return String(value)
}

/**
 * Query values may arrive as text: "12" gives 12, "1.5" and "-1" are refused, and the limit itself
 * still passes.
 */
function wholeNumber(value: unknown, otherwise: ErrorKey): number | null {
  if (isEmpty(value)) return null
  const number = Number(value)
  if (!Number.isInteger(number) || number < 0 || number > MAX_COUNTER) throw invalid(otherwise)
  return number
}

function seconds(value: unknown): number | null {
  if (isEmpty(value)) return null
  // Plain decimals only: "12.5" passes, while "-1", "1e3" and ".5" become NaN.
  const number = /^\d+(\.\d+)?$/.test(String(value)) ? Number(value) : Number.NaN
  // Written as a negation because every comparison with NaN is false: `number > MAX_SECONDS` would
  // let NaN through.
  if (!(number <= MAX_SECONDS)) throw invalid("PRESENTATION_SECONDS_INVALID")
  return thousandths(number)
}

/** Synchronous, like the write below: two reports in one process can then neither lose each other nor mix in a file. */
export function readPresentationRecords(folder: string): PresentationRecord[] {
  // A missing file, broken JSON and a `records` that is no list all end in the catch, so the
  // caller starts from an empty history.
  try {
    const { records } = JSON.parse(readFileSync(join(folder, PRESENTATION_FILE), "utf8"))
    return records.filter(isPresentationRecord)
  } catch {
    return []
  }
}

function isPresentationRecord(value: unknown): value is PresentationRecord {
  // Merging ranks by the level and findPresentation parses the time, so a record lacking either is
  // dropped by itself and the others stay.
  const { level, at } = fieldsOf(value)
  return LEVELS.some(known => known === level) && typeof at === "string"
}

/**
 * The request id wins over the session id. The prefixes keep a request "a" apart from a session
 * "a"; records with neither id share one key and merge with each other.
 */
const recordKey = ({ requestId, sessionId }: PresentationRecord) =>
  requestId ? `request:${requestId}` : `session:${sessionId ?? ""}`

/** A level only rises for one request; a state qualifies it without taking back what was proven. */
export function mergePresentation(records: PresentationRecord[], record: PresentationRecord): PresentationRecord[] {
  const key = recordKey(record)
  const earlier = records.findLast(other => recordKey(other) === key)
  const merged = earlier ? mergeRecords(earlier, record) : record
  // The merged record goes to the end, which keeps the list in order of last update;
  // writePresentation and findPresentation rely on that. With ten other keys present the list
  // grows to eleven and its first record falls off.
  return [...records.filter(other => recordKey(other) !== key), merged].slice(-MAX_RECORDS)
}

/**
 * A higher level replaces the earlier record; otherwise the earlier one stays the base. Example:
 * "presented" followed by "positioned" gives the new record, while "presented" followed by
 * "received" keeps the level and facts of "presented" with the newer time and, if given, the newer
 * state.
 */
function mergeRecords(earlier: PresentationRecord, next: PresentationRecord): PresentationRecord {
  if (levelRank(next.level) > levelRank(earlier.level)) {
    // That the target was cut short still holds at the higher level, so it carries over unless the
    // new record brings its own state. Other earlier states are dropped.
    return earlier.state === "clamped" ? withState(next, next.state ?? "clamped") : next
  }
  // Once the position is reached on current content the record is final: later reports change
  // neither its state nor its time.
  const settled = earlier.level === "positioned" && earlier.current && earlier.state !== "stale"
  if (settled) return earlier
  const kept = { ...withState(earlier, next.state ?? earlier.state), at: next.at }
  // A lower level says nothing new about the picture. Only an equal one may refresh the revision,
  // the currency and the actual second.
  if (next.level !== earlier.level) return kept
  const { revision, current } = next
  // A repeat without a second keeps the known one. The target stays that of the earlier record.
  return { ...kept, revision, current, actualSeconds: next.actualSeconds ?? earlier.actualSeconds }
}

function withState(record: PresentationRecord, state: PresentationState | undefined): PresentationRecord {
  if (!state) return record
  // JSON is written in the order of insertion, so the record is rebuilt to place a new state ahead
  // of the precision and the time.
  const { seekPrecision, at, ...facts } = record
  return { ...facts, state, seekPrecision, at }
}

/** Answers the record as merged. Playback never waits for this file, so a failed write is no failure. */
export function writePresentation(folder: string, record: PresentationRecord): PresentationRecord {
  const records = mergePresentation(readPresentationRecords(folder), record)
  const text = `${JSON.stringify({ protocol: OPEN_PROTOCOL, records }, null, 2)}\n`
  try {
    replaceFileSync(join(folder, PRESENTATION_FILE), text)
  } catch {}
  // The merge puts its result last and never answers an empty list, so this is the record of this
  // call even when older ones were dropped.
  return records.at(-1)!
}

export interface PresentationMatch {
  requestId?: string | null
  /** Milliseconds since the epoch. */
  since?: number
  /**
   * Null accepts any target; a number has to equal the recorded one exactly.
   */
  targetSeconds?: number | null
}

/** The record that answers one open request. */
export function findPresentation(
  records: PresentationRecord[],
  { requestId = null, since = 0, targetSeconds = null }: PresentationMatch = {},
): PresentationRecord | null {
  // With a request id, the time and the target are ignored. Without one, a time that cannot be
  // parsed gives NaN, fails the comparison and rules the record out.
  const answers = (record: PresentationRecord) =>
    requestId
      ? record.requestId === requestId
      : Date.parse(record.at) >= since && (targetSeconds === null || record.targetSeconds === targetSeconds)
  return records.findLast(answers) ?? null
}

interface PresentationOutcome {
  level?: string
  state?: string | null
  targetSeconds?: number | null
  actualSeconds?: number | null
  channel?: "app" | "browser"
}

/** One line for the sender, in Chinese and English. It never claims more than what was proven. */
export function presentationMessage(outcome: PresentationOutcome): string {
  const { level, state = null, channel = "app" } = outcome
  const browser = channel === "browser"
  const [zh, en] = browser ? ["浏览器工作台", "the browser workbench"] : ["澄幕 App", "Sorvane App"]
  const target = shownSeconds(outcome.targetSeconds)
  const actual = shownSeconds(outcome.actualSeconds)
  // States come before levels, since these three change the message whatever was reached.
  // "clamped" counts only with "positioned"; at a lower level the plain message for that level is
  // used.
  if (state === "stale")
    return `编译失败，${zh}仍显示上一版画面 / Compile failed; ${en} still shows the previous picture.`
  if (state === "awaiting-permission") {
    return `${zh}在等用户授权访问这个文件夹，授权后才会打开 / ${en} is waiting for folder access before it can open the project.`
  }
  if (state === "superseded") {
    return "新画面已出现后用户操作了播放器，以用户操作为准 / The user took over the player; the latest user action wins."
  }
  if (level === "positioned" && state === "clamped") {
    return `已在${zh}打开，目标 ${target} 秒超出片长，停在 ${actual} 秒 / Opened in ${en}; ${target}s is past the end, so it stopped at ${actual}s.`
  }
  if (level === "positioned") return `已在${zh}打开到 ${actual} 秒 / Opened in ${en} at ${actual}s.`
  if (level === "presented") {
    return `${zh}已显示新版画面，还没确认停到目标秒 / ${en} shows the new picture; reaching the target second is not confirmed.`
  }
  if (level === "received") {
    return `${zh}已收到，还没确认新版画面已显示 / ${en} received it; the new picture is not confirmed yet.`
  }
  if (level === "delivered") {
    return browser
      ? "已请浏览器打开，还没收到播放器回报 / Asked the browser to open it; no player report yet."
      : "链接已交给澄幕 App，但没能确认 App 收到 / The link was handed to Sorvane App, but receipt could not be confirmed."
  }
  // Reached for "none" and equally for a missing or unknown level.
  return "没有投递出去 / Nothing was delivered."
}

function shownSeconds(value: unknown): string {
  return typeof value === "number" && Number.isFinite(value) ? String(thousandths(value)) : "?"
}
