import { type Dirent, existsSync, readFileSync, type Stats } from "node:fs"
import { mkdir, readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { setImmediate } from "node:timers/promises"
import { codeOf, refusal } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { rememberFiles } from "../../base/disk/remembered-file.ts"
import { corrected, currentView, parseRecord, recordFile } from "./job-record.ts"

const READS_AT_ONCE = 32
const READING_TURN_MS = 10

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
    .filter(job => job !== undefined)
    .filter(job => job.corrupted || !job.hidden)
    .sort(newestFirst)
}

function newestFirst(a: JobRecord, b: JobRecord): number {
  if (a.createdAt === b.createdAt) return 0
  return a.createdAt < b.createdAt ? 1 : -1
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
    if (job.id !== id || typeof job.createdAt !== "string") throw refusal("JOB_RECORD_DAMAGED", { status: 409 })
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
    if (codeOf(error) === "ENOENT") return undefined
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
