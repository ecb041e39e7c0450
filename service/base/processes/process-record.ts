// One record per queued work: which session queued it and every process of its task. All sessions of a data folder share it.
import { randomUUID } from "node:crypto"
import { existsSync, linkSync, mkdirSync, rmSync, writeFileSync } from "node:fs"
import { readdir, readFile, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { safeId, WORK_ID_PATTERN } from "../disk/ids.ts"
import { dataDir } from "../disk/paths.ts"
import { replaceFileSync, temporaryName } from "../disk/replace-file.ts"
import { currentProcessOwner, isProcessIdentity, ownerAlive, type ProcessIdentity } from "./process-table.ts"

export interface ProcessEntry extends ProcessIdentity {
  pgid?: number
  /** The process leads a group of its own, and signals go to the whole group. */
  group: boolean
  kind: "worker" | "browser" | "encoder" | "tts" | "child" | "descendant"
  /** The leader has ended; the entry stands for what is left of its group. */
  exited?: boolean
}

export interface ProcessRecord {
  jobId: string
  /** Proof of the registration; absent only in records of older versions. */
  token?: string
  owner: ProcessIdentity
  entries: ProcessEntry[]
  /** What is to be done, when somebody was promised it: another session does it if this one dies. */
  promise?: { options: object; sessions: number }
  sampler?: { psCalls: number; warnings: string[]; lastScanAt: string }
}

export const recordsDir = () => join(dataDir(), "processes")

export const processRecordFile = (id: string) => join(recordsDir(), `${safeId(id)}.json`)

export async function readProcessRecord(id: string): Promise<ProcessRecord | undefined> {
  let text: string
  try {
    text = await readFile(processRecordFile(id), "utf8")
  } catch (error) {
    if (codeOf(error) === "ENOENT") return undefined
    throw error
  }
  try {
    const record = JSON.parse(text)
    if (isRecordOf(id, record)) return record
    throw new Error("not a process record of this work")
  } catch (cause) {
    throw failure("TASK_REGISTRATION_INVALID", { status: 409, params: { id }, cause })
  }
}

function isRecordOf(id: string, value: unknown): value is ProcessRecord {
  if (!isRecord(value)) return false
  const hasToken = value.token === undefined || (typeof value.token === "string" && value.token !== "")
  if (value.jobId !== id || !hasToken || !isProcessIdentity(value.owner)) return false
  return Array.isArray(value.entries) && value.entries.every(isEntry)
}

function isEntry(entry: unknown): boolean {
  return isRecord(entry) && isProcessIdentity(entry) && (entry.pgid === undefined || Number.isSafeInteger(entry.pgid))
}

export async function registeredTaskIds(): Promise<string[]> {
  const names = await readdir(recordsDir()).catch(error => {
    if (error.code === "ENOENT") return []
    throw error
  })
  return names
    .filter(name => name.endsWith(".json"))
    .map(name => name.slice(0, -".json".length))
    .filter(id => WORK_ID_PATTERN.test(id))
}

export const isRegistered = (id: string) => existsSync(processRecordFile(id))

/** Registers a work for this session alone, before it returns. */
export function registerQueuedTask(id: string, promised?: object): string {
  const record = newRecord(id, promised && { options: promised, sessions: 1 })
  if (!createWhole(processRecordFile(id), JSON.stringify(record))) {
    throw refusal("TASK_REGISTERED_BUSY", { status: 409 })
  }
  return record.token
}

/** Makes a dead session's task this one's, at no moment leaving it without a registration. */
export function takeOverRegistration({ jobId, promise }: ProcessRecord): string {
  const record = newRecord(jobId, promise && { ...promise, sessions: promise.sessions + 1 })
  saveProcessRecord(processRecordFile(jobId), record)
  return record.token
}

function newRecord(jobId: string, promise: ProcessRecord["promise"]) {
  return { jobId, token: randomUUID(), owner: currentProcessOwner(), entries: [], promise } satisfies ProcessRecord
}

export async function removeProcessRecord(id: string, token?: string): Promise<void> {
  checkClaim(await readProcessRecord(id), token)
  await rm(processRecordFile(id), { force: true })
}

/** Who acts on a registered task holds its token, or the session that registered it is gone. */
export function checkClaim(record: ProcessRecord | undefined, token?: string): void {
  if (!record) return
  if (token === undefined ? ownerAlive(record.owner) : record.token !== token) {
    throw refusal("TASK_OTHER_SESSION_BUSY", { status: 409 })
  }
}

/** Immediate, so that exit handlers can save; other processes see the old record or the new one. */
export function saveProcessRecord(file: string, record: ProcessRecord): void {
  replaceFileSync(file, JSON.stringify(record), { mode: 0o600, flush: true })
}

/** Creates a file that nobody ever sees half written; false when the name is taken. */
export function createWhole(file: string, text: string, temporary = temporaryName(file)): boolean {
  mkdirSync(dirname(file), { recursive: true })
  try {
    writeFileSync(temporary, text, { flag: "wx", mode: 0o600, flush: true })
    linkSync(temporary, file)
    return true
  } catch (error) {
    if (codeOf(error) === "EEXIST") return false
    throw error
  } finally {
    rmSync(temporary, { force: true })
  }
}
