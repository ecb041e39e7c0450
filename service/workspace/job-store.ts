// A work is a folder, and its job.json the one truth about its state. Every read goes to the disk: any number of
// processes share these records, and nothing but the disk tells them apart from yesterday's.
import { type Dirent, existsSync, readFileSync, type Stats } from "node:fs"
import { access, mkdir, readdir, readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import { setImmediate } from "node:timers/promises"
import type { VideoSettings } from "../../contracts/settings.ts"
import { environmentFailure } from "../api/environment-errors.ts"
import { rendererCrashFailure, stageKeyForText, stageParamsForText } from "../api/ui-text-codes.ts"
import { normalizeVoiceSettings, REMOVED_VOICE_NOTICE } from "../narration/voice-settings.ts"
import { processingOwnerAlive } from "../production/processing-lock.ts"
import { currentProcessOwner, ownerAlive, type ProcessIdentity, readProcessRecord } from "../tasks/process-tree.ts"
import { writeJson } from "./common.ts"
import { withFileLock } from "./file-lock.ts"
import { safeId } from "./ids.ts"
import { jobsDir, resolveJobInput } from "./paths.ts"
import { rememberFiles } from "./remembered-file.ts"
import { CONNECTION_INTERRUPTED_NOTE, RESTART_WORK_LABEL } from "./work-status.ts"

export type JobStatus =
  "queued" | "running" | "storyboard" | "compiled" | "done" | "error" | "cancelled" | "interrupted"

/** What every work has. Later steps add fields of their own. */
export interface JobRecord {
  schemaVersion?: number
  id: string
  title: string
  originalName: string
  inputFile: string
  settings: VideoSettings
  processingOwner?: ProcessIdentity
  status: JobStatus
  stage: string
  stageKey: string | null
  createdAt: string
  updatedAt: string
  progress: number
  [field: string]: any
}

export const jobPath = (id: string) => join(jobsDir(), safeId(id))
const recordFile = (id: string) => join(jobPath(id), "job.json")

const READS_AT_ONCE = 32
const READING_TURN_MS = 10

const isActive = (status: JobStatus) => status === "queued" || status === "running"

export async function readStoredJob(id: string): Promise<JobRecord> {
  return corrected(await readRecord(id))
}

async function readRecord(id: string): Promise<JobRecord> {
  try {
    return parseRecord(await readFile(recordFile(id), "utf8"))
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "ENOENT") throw cause
    throw Object.assign(new Error("作品不存在", { cause }), { code: "JOB_NOT_FOUND", status: 404 })
  }
}

function parseRecord(text: string): JobRecord {
  const job = JSON.parse(text)
  if (typeof job !== "object" || job === null || Array.isArray(job)) throw new Error("任务记录格式无效")
  return job
}

/** Raw messages of local programs never reach a page, and a voice that no longer exists is replaced. */
function corrected(job: JobRecord): JobRecord {
  const failure = job.status === "error" ? environmentFailure({ ...job, ...job.errorDetail }) : null
  const shown = failure ? { ...job, error: failure.userMessage, errorDetail: failure } : job
  const settings = normalizeVoiceSettings(shown.settings)
  if (settings === shown.settings) return shown
  const notices = new Set([...(shown.settingsNotices ?? []), REMOVED_VOICE_NOTICE])
  return { ...shown, settings, settingsNotices: [...notices] }
}

/** The work as the rest of the system sees it: interrupted when whoever produced it is gone. */
export async function getJob(id: string): Promise<JobRecord> {
  return currentView(await readStoredJob(id))
}

async function currentView(job: JobRecord): Promise<JobRecord> {
  return (await hasLostOwner(job)) ? interruptedView(job) : job
}

async function hasLostOwner(job: JobRecord): Promise<boolean> {
  if (job.status === "interrupted") return job.interruption?.code === "OWNER_DISCONNECTED"
  if (!isActive(job.status)) return false
  const owner = (await readProcessRecord(job.id))?.owner ?? job.processingOwner
  return Boolean(owner) && !ownerAlive(owner!)
}

async function interruptedView(job: JobRecord): Promise<JobRecord> {
  return {
    ...job,
    status: "interrupted",
    stage: CONNECTION_INTERRUPTED_NOTE,
    stageKey: "disconnected",
    interruption: { code: "OWNER_DISCONNECTED" },
    retryable: true,
    progressEstimate: null,
    nextActions: [{ label: RESTART_WORK_LABEL, ...(await restartAction(job)) }],
  }
}

async function restartAction(job: JobRecord) {
  const hasStoryboard = await access(join(jobPath(job.id), "storyboard.json")).then(
    () => true,
    () => false,
  )
  if (hasStoryboard) return { tool: "make_video", arguments: { jobId: job.id, compileOnly: true } }
  if (!job.inputFile) return { available: false, reason: "请在工作台重新导入原文开始制作。" }
  const filePath = resolveJobInput(job)
  return { tool: "make_video", arguments: { filePath, settings: job.settings, compileOnly: true } }
}

/** Every open page asks for all works every two seconds: what did not change since is neither read nor parsed again. */
const listedRecord = rememberFiles(async file => {
  await othersTurn()
  // Synchronous: on a busy machine a thousand small files take a fraction of the time.
  return freeze(corrected(parseRecord(readFileSync(file, "utf8"))))
})

let turnEnd = 0
let pause: Promise<void> | undefined

/** After every few milliseconds of reading, whatever else the process has to do goes first. */
function othersTurn(): Promise<void> | undefined {
  if (performance.now() < turnEnd) return undefined
  pause ??= setImmediate().then(() => {
    turnEnd = performance.now() + READING_TURN_MS
    pause = undefined
  })
  return pause
}

function freeze<T>(value: T): T {
  if (typeof value === "object" && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value)
    for (const member of Object.values(value)) freeze(member)
  }
  return value
}

/**
 * All visible works, newest first. A record that cannot be read is shown as damaged and left as it is. Other callers get
 * the same records: they cannot be changed.
 */
export async function listJobs(): Promise<JobRecord[]> {
  await mkdir(jobsDir(), { recursive: true })
  const entries = await readdir(jobsDir(), { withFileTypes: true })
  const works = entries.filter(entry => /^[a-zA-Z0-9_-]+$/.test(entry.name))
  const jobs = await inParallel(works, listedJob)
  return jobs
    .filter(job => job !== undefined && (job.corrupted || !job.hidden))
    .sort((a, b) => (a!.createdAt < b!.createdAt ? 1 : a!.createdAt > b!.createdAt ? -1 : 0)) as JobRecord[]
}

/** As many at a time as the disk can use: a file more than the process may open would make a sound record look damaged. */
async function inParallel<T, R>(items: T[], action: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = []
  let next = 0
  const work = async () => {
    while (next < items.length) {
      const index = next++
      results[index] = await action(items[index])
    }
  }
  await Promise.all(Array.from({ length: READS_AT_ONCE }, work))
  return results
}

const toldDamage = new Map<string, string>()

/** Once for each damage: works are listed many times a second. */
function tellDamage(id: string, error: unknown): void {
  if (toldDamage.get(id) === String(error)) return
  toldDamage.set(id, String(error))
  console.warn(`任务 ${id} 记录损坏：`, error)
}

async function listedJob(entry: Dirent): Promise<JobRecord | undefined> {
  const id = entry.name
  const folder = entry.isDirectory() ? undefined : await statFolder(id)
  if (!entry.isDirectory() && !folder?.isDirectory()) return undefined
  try {
    const job = await currentView(await listedRecord(recordFile(id)))
    if (job.id !== id || typeof job.createdAt !== "string") throw new Error("任务记录格式无效")
    return job
  } catch (error) {
    // Films and other outputs lie here too: a folder without a record is not a work.
    if (!existsSync(join(jobsDir(), id, "job.json"))) return undefined
    tellDamage(id, error)
    const changed = await statFolder(id)
    return changed && damagedJob(id, changed.mtime.toISOString())
  }
}

async function statFolder(id: string): Promise<Stats | undefined> {
  try {
    return await stat(join(jobsDir(), id))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}

function damagedJob(id: string, changedAt: string): JobRecord {
  const job: Partial<JobRecord> = {
    id,
    title: `损坏的任务（${id}）`,
    status: "error",
    stage: "任务记录损坏",
    corrupted: true,
    error: "任务记录无法读取，请恢复 job.json 后重试",
    createdAt: changedAt,
    updatedAt: changedAt,
    progress: 0,
  }
  return job as JobRecord
}

/** The last pending change of each work in this process: the lock between processes keeps no order. */
const jobPatches = new Map<string, Promise<unknown>>()

function inOrder<T>(id: string, action: () => Promise<T>): Promise<T> {
  const previous = jobPatches.get(id) ?? Promise.resolve()
  const next = previous.then(action, action)
  jobPatches.set(id, next)
  const forget = () => {
    if (jobPatches.get(id) === next) jobPatches.delete(id)
  }
  next.then(forget, forget)
  return next
}

/**
 * The one way to change a work's record. `change` gets it as stored and answers the new one, or null to leave it. It
 * runs under the work's lock, which nobody takes twice: no other change of the same work may be waited for inside.
 */
export async function mutateJob(
  id: string,
  change: (job: JobRecord) => JobRecord | null | Promise<JobRecord | null>,
): Promise<JobRecord | null> {
  const folder = jobPath(id)
  return inOrder(id, () =>
    withFileLock(join(folder, ".patch.lock"), async () => {
      const changed = await change(await readRecord(id))
      if (!changed) return null
      const written = { ...changed, updatedAt: new Date().toISOString() }
      await writeJson(recordFile(id), written)
      return written
    }),
  )
}

export type JobPatch = Partial<JobRecord>

export function patchJob(id: string, patch: JobPatch): Promise<JobRecord>
export function patchJob(
  id: string,
  patch: JobPatch,
  options: { expectedCompilation?: string | null },
): Promise<JobRecord | null>
export function patchJob(
  id: string,
  patch: JobPatch,
  { expectedCompilation }: { expectedCompilation?: string | null } = {},
): Promise<JobRecord | null> {
  return mutateJob(id, stored => {
    const current = corrected(stored)
    // A compilation that has been superseded may not publish its result.
    const { compilationToken = null } = current
    if (expectedCompilation !== undefined && expectedCompilation !== compilationToken) return null
    return merge(current, patch)
  })
}

function merge(current: JobRecord, patch: JobPatch): JobRecord {
  // A field that is undefined was not named: written as it is, it would vanish from the record.
  const named = Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined))
  const { retryable, nextActions, ...job } = { ...current, ...named } as JobRecord
  if ("stage" in named) nameStage(job)
  if (isActive(job.status)) {
    // A new attempt never carries the owner of an older one.
    if (job.status !== current.status) job.processingOwner = currentProcessOwner()
  } else job.progressEstimate = null
  if (job.status !== "interrupted") delete job.interruption
  if (job.status !== "error" || !job.errorDetail) delete job.errorDetail
  return job
}

/** Pages translate a stage by its key and by the numbers in its text. */
function nameStage(job: JobRecord): void {
  job.stageKey = stageKeyForText(job.stage)
  job.stageParams = stageParamsForText(job.stage)
  if (!job.stageParams) delete job.stageParams
}

const CONTENT_FAILURES = new Set([
  "DOCUMENT_TEXT_TOO_SHORT",
  "DOCUMENT_TEXT_TOO_LONG",
  "DOCUMENT_EXTRACTION_FAILED",
  "DESCRIPTION_VALIDATION_FAILED",
])

/** Marks a work failed, in words for its user; what a program said stays in the log. */
export async function failJob(id: string, message: string, cause?: unknown): Promise<JobRecord> {
  const environment = environmentFailure(cause ?? { message })
  const crash = environment ? null : rendererCrashFailure(message)
  if (environment) console.error("制作环境错误：", cause ?? message)
  if (crash) console.error("本机渲染页面退出：", cause ?? message)
  const { code } = (cause ?? {}) as { code?: unknown }
  const content = typeof code === "string" && CONTENT_FAILURES.has(code) ? { code } : null
  return patchJob(id, {
    status: "error",
    stage: environment ? "本机环境需要处理，内容已保留" : "任务未完成，可重试",
    error: environment?.userMessage ?? crash?.userMessage ?? message,
    errorDetail: environment ?? content ?? (crash && { code: crash.code }),
  })
}

/** Asks the drafting attempt under way to stop, once it has run for as long as the user was told. */
export async function requestStoryboardStop(id: string, attemptId: string): Promise<{ requested: boolean }> {
  const { status, storyboardWait } = await getJob(id)
  const requested =
    status === "running" && storyboardWait?.attemptId === attemptId && storyboardWait?.warningAt <= Date.now()
  if (requested) await patchJob(id, { storyboardStopRequested: attemptId })
  return { requested }
}

/** Fails the works that a dead producer left behind. */
export async function recoverInterruptedJobs(): Promise<void> {
  if (await processingOwnerAlive()) return
  for (const job of await listJobs()) {
    if (isActive(job.status) || job.interruption?.code === "OWNER_DISCONNECTED") {
      await failJob(job.id, "上次制作进程已退出。已有分镜和产物已保留，可以手动重试。")
    }
  }
}
