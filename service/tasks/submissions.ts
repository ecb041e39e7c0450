// What reaches beyond one session: requests that may be repeated, works that others produce, and what dead sessions left.
import { randomUUID } from "node:crypto"
import { renameSync } from "node:fs"
import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import { clearStaleProcessingLock, processingOwnerAlive } from "../production/processing-lock.ts"
import { withFileLock } from "../workspace/file-lock.ts"
import { getJob, type JobRecord, listJobs, patchJob, readStoredJob } from "../workspace/job-store.ts"
import { CONNECTION_INTERRUPTED_NOTE } from "../workspace/work-status.ts"
import {
  cleanStoppedTask,
  ownerAlive,
  readProcessRecord,
  registeredTaskIds,
  removeProcessRecord,
  terminateTaskProcesses,
  withTaskRecovery,
} from "./process-tree.ts"

export { contentFingerprint as requestFingerprint } from "../workspace/common.ts"

export interface Submission {
  requestId: string
  fingerprint?: string
  /** Runs at most once for a request id; answers the new work or its id. */
  create: () => Promise<string | { id: string }> | string | { id: string }
}

export interface SubmissionResult {
  jobId: string
  created: boolean
}

/** Through the job service of this process, whose listeners hear of it. */
export async function submitIdempotent(submission: Submission): Promise<SubmissionResult> {
  const { jobService } = await import("./job-service.ts")
  return jobService.submitIdempotent(submission)
}

/** The older form of an entry, a text, has no fingerprint. */
type Requests = Record<string, string | { jobId: string; fingerprint: string }>

const isText = (value: unknown, limit = Number.POSITIVE_INFINITY): value is string =>
  typeof value === "string" && value !== "" && value.length <= limit

export async function submitOnce(
  file: string,
  { requestId, fingerprint, create }: Submission,
  onCreated: (jobId: string) => void,
): Promise<SubmissionResult> {
  if (!isText(requestId, 200) || !requestId.trim()) throw new Error("requestId 需要 1～200 字符")
  if (fingerprint !== undefined && !isText(fingerprint, 256)) throw new Error("fingerprint 需要 1～256 字符")
  await mkdir(dirname(file), { recursive: true })
  return withFileLock(`${file}.lock`, async () => {
    const requests = await readRequests(file)
    if (Object.hasOwn(requests, requestId)) {
      const known = requests[requestId]
      const earlier = typeof known === "string" ? { jobId: known, fingerprint: undefined } : known
      if (earlier.fingerprint !== fingerprint) throw conflict(earlier, fingerprint)
      return { jobId: earlier.jobId, created: false }
    }
    const work = await create()
    const jobId = typeof work === "string" ? work : work.id
    await writeRequests(file, { ...requests, [requestId]: fingerprint === undefined ? jobId : { jobId, fingerprint } })
    onCreated(jobId)
    return { jobId, created: true }
  })
}

async function readRequests(file: string): Promise<Requests> {
  const text = await readFile(file, "utf8").catch(error => {
    if (error.code === "ENOENT") return "{}"
    throw error
  })
  const requests = JSON.parse(text)
  const isRecord = typeof requests === "object" && requests !== null && !Array.isArray(requests)
  const isEntry = (entry: any) => typeof entry === "string" || (isText(entry?.jobId) && isText(entry.fingerprint))
  if (!isRecord || !Object.values(requests).every(isEntry)) throw new Error("请求记录格式损坏")
  return requests
}

async function writeRequests(file: string, requests: Requests): Promise<void> {
  const temporary = `${file}.${randomUUID()}.tmp`
  try {
    await writeFile(temporary, JSON.stringify(requests, null, 2), { flag: "wx", flush: true })
    renameSync(temporary, file) // at once: not after this process has ended and its lock is another's
  } finally {
    await rm(temporary, { force: true })
  }
}

function conflict(earlier: { jobId: string; fingerprint?: string }, fingerprint: string | undefined): Error {
  const { jobId } = earlier
  const isUnknown = earlier.fingerprint === undefined || fingerprint === undefined
  const message = isUnknown
    ? "这个 requestId 的旧记录缺少内容指纹，无法确认内容相同"
    : "这个 requestId 已用于不同内容，改动未应用"
  const hint = `修改原任务请用 make_video({jobId:"${jobId}", storyboard, codeDir, compileOnly:true})；创建新任务请换 requestId。`
  const nextActions = [{ tool: "make_video", arguments: { jobId, compileOnly: true }, hint }]
  return Object.assign(new Error(message), {
    code: "REQUEST_ID_CONFLICT",
    path: "requestId",
    jobId,
    hint,
    nextActions,
  })
}

const TERMINAL = new Set(["done", "compiled", "error", "cancelled", "interrupted", "storyboard"])
const POLL_MS = 100
const MAX_TIMER_MS = 2 ** 31 - 1

export interface WaitOptions {
  jobId: string
  timeoutMs: number
  readJob?: (id: string) => Promise<JobRecord>
  /** Events only make the wait answer sooner: what counts is the record. */
  subscribe?: (listener: (event: { jobId: string }) => void) => () => void
  waitFor?: "compiled" | "verified"
}

export interface WaitResult {
  job: JobRecord
  timedOut: boolean
  verificationUnavailable?: { code: string; message: string }
}

export function waitForTerminalJob({
  jobId,
  timeoutMs,
  readJob = getJob,
  subscribe = () => () => {},
  waitFor = "compiled",
}: WaitOptions): Promise<WaitResult> {
  return new Promise((resolve, reject) => {
    let hasExpired = timeoutMs <= 0
    let isSettled = false
    let isLooking = false
    let isWanted = false

    const settle = (answer: () => void) => {
      if (isSettled) return
      isSettled = true
      clearInterval(poll)
      clearTimeout(timer)
      unsubscribe()
      answer()
    }
    const look = async () => {
      isWanted = true
      if (isLooking) return
      isLooking = true
      while (isWanted && !isSettled) {
        isWanted = false
        const isLast = hasExpired
        try {
          const job = await readJob(jobId)
          const ready = readiness(job, waitFor)
          if (ready || isLast) settle(() => resolve({ job, timedOut: !ready, ...ready }))
        } catch (error) {
          settle(() => reject(error))
        }
      }
      isLooking = false
    }
    const expire = () => {
      hasExpired = true
      void look()
    }

    const poll = setInterval(look, POLL_MS)
    const timer = setTimeout(expire, Math.min(timeoutMs, MAX_TIMER_MS))
    const unsubscribe = subscribe(event => {
      if (event.jobId === jobId) void look()
    })
    void look()
  })
}

/** What the answer adds when the work is ready; nothing while it is not. */
function readiness({ status, verification }: JobRecord, waitFor: string): Partial<WaitResult> | undefined {
  if (!TERMINAL.has(status)) return undefined
  const isPlayable = status === "compiled" || status === "done"
  if (waitFor === "compiled" || !isPlayable) return {}
  if (verification?.status === "passed" || verification?.status === "failed") return {}
  if (verification) return undefined
  const message = "这个任务没有运行时检查记录，无法确认已检查；重新编译后再等待 verified。"
  return { verificationUnavailable: { code: "VERIFICATION_UNAVAILABLE", message } }
}

const isDisconnected = (job: JobRecord) => job.interruption?.code === "OWNER_DISCONNECTED"

/** Lets go of a finished work whose session died before it could; true when it did. */
export function releaseEndedTaskRegistration(id: string): Promise<boolean> {
  return withTaskRecovery(id, async () => {
    const record = await readProcessRecord(id)
    if (!record || ownerAlive(record.owner)) return false
    const job = await readExistingJob(id)
    if (!job || !TERMINAL.has(job.status) || isDisconnected(job)) return false
    await terminateTaskProcesses(id, record.token)
    await cleanStoppedTask(id, record.token)
    await removeProcessRecord(id, record.token)
    await clearStaleProcessingLock()
    return true
  })
}

/** A missing or damaged record is no evidence that its task ended. */
async function readExistingJob(id: string): Promise<JobRecord | undefined> {
  try {
    return await getJob(id)
  } catch (error) {
    if ((error as { code?: string }).code === "JOB_NOT_FOUND" || error instanceof SyntaxError) return undefined
    throw error
  }
}

/**
 * Ends what dead sessions left running and marks their works interrupted; answers the ids of these works. Every session
 * waits for this before it accepts work, so one work that cannot be recovered must not keep it from starting.
 */
export async function recoverInterruptedTasks(): Promise<string[]> {
  const isProducing = await processingOwnerAlive()
  for (const id of await registeredTaskIds()) {
    await orKeep(id, () => releaseEndedTaskRegistration(id))
  }
  const listed = (await listJobs()).filter(isLeftBehind).map(job => job.id)
  const recovered: string[] = []
  // Hidden works are not listed, but their tasks are registered like all others.
  for (const id of new Set([...listed, ...(await registeredTaskIds())])) {
    if (await orKeep(id, () => recoverTask(id, isProducing))) recovered.push(id)
  }
  await clearStaleProcessingLock().catch(error => console.warn("制作锁未能清理：", error))
  return recovered
}

async function orKeep(id: string, action: () => Promise<boolean>): Promise<boolean> {
  try {
    return await action()
  } catch (error) {
    console.warn(`任务 ${id} 的登记已保留：${(error as Error).message}`)
    return false
  }
}

const isLeftBehind = (job: JobRecord) => job.status === "running" || job.status === "queued" || isDisconnected(job)

async function recoverTask(id: string, isProducing: boolean): Promise<boolean> {
  if (!(await findAbandoned(id, isProducing))) return false
  return withTaskRecovery(id, async () => {
    // Another session may have recovered it, and queued it again, since.
    const found = await findAbandoned(id, isProducing)
    if (!found) return false
    const { job, record } = found
    if (record) await terminateTaskProcesses(id, record.token)
    await cleanStoppedTask(id, record?.token)
    await patchJob(id, {
      status: "interrupted",
      cancelRequested: false,
      partialArtifacts: true,
      error: null,
      ...(isDisconnected(job)
        ? { stage: CONNECTION_INTERRUPTED_NOTE, interruption: job.interruption }
        : { stage: "制作已中断，可重试" }),
    })
    if (record) await removeProcessRecord(id, record.token)
    return true
  })
}

async function findAbandoned(id: string, isProducing: boolean) {
  const job = await readExistingJob(id)
  if (!job || !isLeftBehind(job)) return undefined
  const record = await readProcessRecord(id)
  const owner = record?.owner ?? job.processingOwner
  if (owner ? ownerAlive(owner) : isProducing) return undefined
  return !record && (await isRecovered(id)) ? undefined : { job, record }
}

/** Works that an earlier start has marked stay as they are: each further start would report them as newly interrupted. */
async function isRecovered(id: string): Promise<boolean> {
  const { status, cancelRequested, partialArtifacts } = await readStoredJob(id)
  return status === "interrupted" && cancelRequested === false && partialArtifacts === true
}
