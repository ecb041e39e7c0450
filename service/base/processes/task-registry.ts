// Inside a task process: whatever it starts is on its record at once, so that a cancellation misses nothing.
import { ChildProcess } from "node:child_process"
import { refusal } from "../../../contracts/failure.ts"
import {
  type ProcessEntry,
  type ProcessRecord,
  processRecordFile,
  readProcessRecord,
  saveProcessRecord,
} from "./process-record.ts"
import { scanTaskMembers } from "./process-scan.ts"
import { birth, currentProcessOwner, entryAlive, ownerAlive, readProcessTable } from "./process-table.ts"

const SCAN_INTERVAL_MS = 5000

let current: { file: string; record: ProcessRecord } | undefined
let isPaused = false

export async function installTaskProcessRegistry(id: string): Promise<void> {
  const record = await readProcessRecord(id)
  if (!record || !ownerAlive(record.owner)) throw refusal("TASK_SESSION_ENDED", { status: 409 })
  current = { file: processRecordFile(id), record }

  const own = currentProcessOwner()
  const worker = record.entries.find(entry => entry.pid === own.pid)
  if (worker) worker.birth = own.birth
  else {
    // A utility process of the desktop shell lives in the application's group.
    const group = !("parentPort" in process && process.parentPort) && process.platform !== "win32"
    record.entries.push({ ...own, group, ...(group && { pgid: own.pid }), kind: "worker" })
  }
  saveProcessRecord(current.file, record)
  hookChildCreation()
  scanPeriodically(current.file, record)
}

/** All ways to start a child end in this one method, also for modules that took hold of `spawn` long ago. */
function hookChildCreation(): void {
  const prototype = ChildProcess.prototype as unknown as { spawn(options: SpawnOptions): unknown }
  const start = prototype.spawn
  prototype.spawn = function (this: ChildProcess, options) {
    const result = start.call(this, options)
    if (!isPaused) registerTaskChild(this, options.detached === true, options.file)
    return result
  }
}

interface SpawnOptions {
  file: string
  detached?: boolean
}

function scanPeriodically(file: string, record: ProcessRecord): void {
  let isScanning = false
  const scan = async () => {
    if (isScanning) return
    isScanning = true
    try {
      await scanTaskMembers(record, file, "fallback", () => withoutRegistration(readProcessTable))
    } catch (error) {
      console.warn("任务进程登记未能更新：", error)
    } finally {
      isScanning = false
    }
  }
  setInterval(scan, SCAN_INTERVAL_MS).unref()
}

/** Children started inside `start` outlive the task, or are the registry's own. */
export function withoutRegistration<T>(start: () => T): T {
  const before = isPaused
  isPaused = true
  try {
    return start()
  } finally {
    isPaused = before
  }
}

/** Puts a child on the record of this task; does nothing outside a task process. */
export function registerTaskChild(child: ChildProcess, group: boolean, command: string): void {
  const { pid } = child
  if (!current || pid === undefined) return
  const { record } = current
  // Cheap on Linux; elsewhere it would be a query of the process table, which the next scan makes for all at once.
  const identity = process.platform === "linux" ? birth(pid) : ""
  const isSame = (entry: ProcessEntry) => !entry.exited && (!identity || !entry.birth || entry.birth === identity)
  if (record.entries.some(entry => entry.pid === pid && isSame(entry))) return

  const entry: ProcessEntry = { pid, birth: identity, group, ...(group && { pgid: pid }), kind: kindOf(command) }
  // An older entry with this id names a process whose id was free again.
  record.entries = [...record.entries.filter(other => other.pid !== pid), entry]
  save()
  child.once("exit", () => {
    if (!record.entries.includes(entry)) return
    if (group && process.platform !== "win32") {
      // Stays as the anchor of its group: a browser's helpers may live on.
      entry.exited = true
      entry.birth = ""
      entry.pgid ??= pid
    } else record.entries = record.entries.filter(other => other !== entry)
    save()
  })
}

function kindOf(command: string): ProcessEntry["kind"] {
  if (/chrom(?:e|ium)-headless-shell/.test(command)) return "browser"
  if (/ffmpeg|remotion.*compositor/s.test(command)) return "encoder"
  return command.includes("python") ? "tts" : "child"
}

/** A full disk must not end the task here: the entry stays in memory and goes out with the next save. */
function save(): void {
  if (!current) return
  try {
    saveProcessRecord(current.file, current.record)
  } catch (error) {
    console.warn("任务进程登记未能保存：", error)
  }
}

/** The processes of this task besides itself, newest first, as far as they are still the same. */
export function liveTaskChildren(): ProcessEntry[] {
  const entries = current?.record.entries ?? []
  return entries.filter(entry => entry.pid !== process.pid && entryAlive(entry)).reverse()
}
