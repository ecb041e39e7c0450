// Every process of a task can be found and ended again, by this session or by the next one, and nobody else's ever is.
import { execFileSync } from "node:child_process"
import { existsSync } from "node:fs"
import { rm, stat } from "node:fs/promises"
import { uptime } from "node:os"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, refusal } from "../../../contracts/failure.ts"
import { safeId } from "../disk/ids.ts"
import { lockHolder, releaseLockFolder, takeLockFolder } from "../disk/lock-folder.ts"
import { dataDir, jobsDir } from "../disk/paths.ts"
import {
  checkClaim,
  type ProcessEntry,
  type ProcessRecord,
  processRecordFile,
  readProcessRecord,
} from "./process-record.ts"
import { lastSave, refreshRecord } from "./process-scan.ts"
import { entryAlive, isOfEarlierBoot, isRunning } from "./process-table.ts"

export {
  isRegistered,
  type ProcessEntry,
  type ProcessRecord,
  processRecordFile,
  readProcessRecord,
  registeredTaskIds,
  registerQueuedTask,
  removeProcessRecord,
  saveProcessRecord,
  takeOverRegistration,
} from "./process-record.ts"
export { scanTaskMembers } from "./process-scan.ts"
export {
  birth,
  currentProcessOwner,
  entryAlive,
  ownerAlive,
  type ProcessIdentity,
} from "./process-table.ts"
export { withTaskRecovery } from "./task-recovery.ts"
export {
  installTaskProcessRegistry,
  liveTaskChildren,
  registerTaskChild,
  withoutRegistration,
} from "./task-registry.ts"

const STOP_LIMIT_MS = 2200
const STOP_CHECK_MS = 20
const LOCK_LIMIT_MS = 1000
const LOCK_CHECK_MS = 25
/** What a task may hold when it is killed: the work's record, its versions and its notes. */
const TASK_LOCKS = [".patch.lock", ".versions.lock", "review.json.lock"]

/** A launch by the desktop shell, which tells the process id only once the process runs. */
interface StartingLaunch {
  kill(signal: NodeJS.Signals): unknown
  once(event: "exit", listener: () => void): unknown
}

/** Launches of this session without a process id yet, by work. */
export const startingLaunches = new Map<string, StartingLaunch>()
/** Launches that were cancelled before they were ready: they never get their task. */
export const cancelledLaunches = new WeakSet<StartingLaunch>()

/** `scanned`: the entry comes from a scan just made, which has dropped ids that name other processes by now. */
export function signalEntry(entry: ProcessEntry, signal: NodeJS.Signals, scanned = false): void {
  if (scanned ? !entry.group && !isRunning(entry.pid) : !entryAlive(entry)) return
  const target = entry.group ? (entry.pgid ?? entry.pid) : entry.pid
  if (target <= 1) return // -1 is everybody
  try {
    if (process.platform === "win32") execFileSync("taskkill", ["/PID", String(entry.pid), "/T", "/F"])
    else process.kill(entry.group ? -target : target, signal)
  } catch (error) {
    if (codeOf(error) !== "ESRCH" && isRunning(entry.pid)) throw error
  }
}

/** Ends every process of a task and answers the ids that it waited for. */
export async function terminateTaskProcesses(id: string, token?: string): Promise<number[]> {
  let record = await readProcessRecord(id)
  checkClaim(record, token)
  if (await stopStartingLaunch(id)) record = await readProcessRecord(id)
  if (!record) return []

  const file = processRecordFile(id)
  const worker = record.entries.find(entry => entry.kind === "worker")
  // Suspended first, so that it starts nothing new while its children die.
  if (worker && process.platform !== "win32" && entryAlive(worker, lastSave(file))) suspend(worker.pid)

  record = (await readProcessRecord(id)) ?? record
  checkClaim(record, token)
  const savedAt = lastSave(file)
  const isScanned = await refreshRecord(record, file, "cancel")
  const entries = isScanned ? record.entries : registeredOnly(record, savedAt)
  const isWorker = (entry: ProcessEntry) => entry.kind === "worker"
  const newestFirst = entries.toReversed()
  for (const entry of newestFirst.filter(entry => !isWorker(entry))) signalEntry(entry, "SIGKILL", true)
  for (const entry of newestFirst.filter(isWorker)) signalEntry(entry, "SIGKILL", true)

  const pids = entries.filter(entry => !entry.exited).map(entry => entry.pid)
  const deadline = performance.now() + STOP_LIMIT_MS
  while (pids.some(isRunning)) {
    if (performance.now() >= deadline) throw refusal("TASK_STOPPING_BUSY", { status: 409 })
    await delay(STOP_CHECK_MS)
  }
  return pids
}

async function stopStartingLaunch(id: string): Promise<boolean> {
  const launch = startingLaunches.get(id)
  if (!launch) return false
  cancelledLaunches.add(launch)
  const exit = new Promise<void>(resolve => launch.once("exit", resolve))
  launch.kill("SIGKILL")
  await Promise.race([exit, delay(STOP_LIMIT_MS, undefined, { ref: false })])
  return true
}

function suspend(pid: number): void {
  try {
    process.kill(pid, "SIGSTOP")
  } catch (error) {
    if (codeOf(error) !== "ESRCH") throw error
  }
}

/** Without a process table: what is confirmed one by one, and groups of this boot whose leader has ended. */
function registeredOnly(record: ProcessRecord, savedAt: number): ProcessEntry[] {
  const isOfThisBoot = !isOfEarlierBoot(record.owner) && savedAt > Date.now() - uptime() * 1000
  return record.entries.filter(entry =>
    isRunning(entry.pid) ? !entry.exited && entryAlive(entry, savedAt) : entry.group && isOfThisBoot,
  )
}

/** Removes what a stopped task leaves behind: its locks in the work's folder, a half-made film, its temporary files. */
export async function cleanStoppedTask(id: string, token?: string): Promise<void> {
  checkClaim(await readProcessRecord(id), token)
  const folder = join(jobsDir(), safeId(id))
  await Promise.all(TASK_LOCKS.map(name => releaseAbandonedLock(join(folder, name))))
  await rm(join(folder, "preview.pending.mp4"), { force: true })
  await removeTaskTemp(id)
}

/**
 * A lock with a holder on record goes only when that holder is dead. One without was left by a killed writer if it
 * stands still for far longer than a transaction takes.
 */
async function releaseAbandonedLock(lock: string): Promise<void> {
  const deadline = performance.now() + LOCK_LIMIT_MS
  let first: string | undefined
  while (existsSync(lock)) {
    if (lockHolder(lock)) {
      if (takeLockFolder(lock, true)) releaseLockFolder(lock)
      return
    }
    const seen = await stat(lock).then(
      ({ ino, ctimeMs }) => `${ino} ${ctimeMs}`,
      () => undefined,
    )
    first ??= seen
    if (seen !== first) return
    if (performance.now() >= deadline) return await rm(lock, { recursive: true, force: true })
    await delay(LOCK_CHECK_MS)
  }
}

export const taskTempDir = (id: string) => join(dataDir(), "tmp", `task-${safeId(id)}`)

export async function removeTaskTemp(id: string): Promise<void> {
  await rm(taskTempDir(id), { recursive: true, force: true })
}
