// What the operating system says of its processes. A process id alone names nobody: ids are given out again, so every
// comparison takes the start of the process with it.
import { execFile, execFileSync } from "node:child_process"
import { readFileSync, readlinkSync } from "node:fs"
import { readdir, readFile } from "node:fs/promises"
import { hostname } from "node:os"
import { performance } from "node:perf_hooks"
import { codeOf, refusal } from "../../../contracts/failure.ts"

export interface ProcessIdentity {
  pid: number
  /** The start-time identity; empty while it has not been learned. */
  birth: string
}

export interface ProcessRow extends ProcessIdentity {
  pgid: number
  ppid: number
  /** Milliseconds since the epoch, good to about a tenth of a second. */
  startedAt: number
}

const PS_LIMIT_MS = 2000
const POWERSHELL_LIMIT_MS = 1500
const PS_OUTPUT_LIMIT = 8 * 1024 * 1024
const TICKS_PER_SECOND = 100
const WINDOWS_EPOCH_MS = 62_135_596_800_000 // its ticks count from the year 1
const START_TOLERANCE_MS = 1000
const unconfirmed = () => refusal("TASK_IDENTITY_BUSY", { status: 409 })
// The same process must read the same whatever time zone and language its reader has.
const PS_ENVIRONMENT = { LC_ALL: "C", TZ: "UTC" }

/** A zombie has ended: only its parent has not taken note yet, and it cannot be ended any further. */
export function isRunning(pid: number): boolean {
  if (!Number.isSafeInteger(pid) || pid <= 0) return false
  try {
    process.kill(pid, 0)
  } catch (error) {
    return codeOf(error) === "EPERM"
  }
  return process.platform !== "linux" || !/^[ZX]/.test(readStat(pid) ?? "")
}

/** The start-time identity of a running process; empty when it does not run or cannot be asked. */
export function birth(pid: number): string {
  if (!isRunning(pid)) return ""
  try {
    if (process.platform === "linux") return parseStat(pid, readStat(pid) ?? "")?.birth ?? ""
    return process.platform === "win32" ? windowsBirth(pid) : psBirth(pid)
  } catch {
    return ""
  }
}

/** When a running process began, in milliseconds since the epoch; not a number when it cannot be told. */
export function startedAt(pid: number): number {
  if (process.platform === "linux") return parseStat(pid, readStat(pid) ?? "")?.startedAt ?? Number.NaN
  const known = birth(pid)
  if (process.platform !== "win32") return Date.parse(`${known} UTC`)
  return known ? Number(known) / 10_000 - WINDOWS_EPOCH_MS : Number.NaN
}

function psBirth(pid: number): string {
  return execFileSync("ps", ["-p", String(pid), "-o", "lstart="], {
    encoding: "utf8",
    env: { ...process.env, ...PS_ENVIRONMENT },
    stdio: ["ignore", "pipe", "ignore"],
    timeout: PS_LIMIT_MS,
  }).trim()
}

function windowsBirth(pid: number): string {
  const query = `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").CreationDate.ToUniversalTime().Ticks`
  return execFileSync("powershell.exe", ["-NoProfile", "-NonInteractive", "-Command", query], {
    encoding: "utf8",
    stdio: ["ignore", "pipe", "ignore"],
    timeout: POWERSHELL_LIMIT_MS,
    windowsHide: true,
  }).trim()
}

let place: string | undefined

/** Where a process id means the same as here: on this machine, and in a container only there. */
export function processPlace(): string {
  place ??= `${hostname()} ${pidNamespace()}`
  return place
}

function pidNamespace(): string {
  try {
    return readlinkSync("/proc/self/ns/pid")
  } catch {
    // Only Linux has them, and not every one.
    return ""
  }
}

let own: ProcessIdentity | undefined

/** Without a birth where the system does not tell it. */
export function ownIdentity(): ProcessIdentity {
  own ??= { pid: process.pid, birth: birth(process.pid) }
  return { ...own }
}

export function currentProcessOwner(): ProcessIdentity {
  const known = ownIdentity()
  if (known.birth) return known
  own = undefined
  throw unconfirmed()
}

/**
 * Whether the process that left its identity somewhere may still run. One that left no birth is judged by when it
 * wrote: a process that started later is another one.
 */
export function ownerAlive(owner: ProcessIdentity, writtenAt = Number.NEGATIVE_INFINITY): boolean {
  if (!isRunning(owner.pid)) return false
  // A start that cannot be told proves nothing.
  if (!owner.birth) return !(startedAt(owner.pid) > writtenAt + START_TOLERANCE_MS)
  const now = birth(owner.pid)
  // A probe that fails on a running process must not hand a live session's work to another.
  return now === "" ? isRunning(owner.pid) : now === owner.birth
}

/**
 * Whether a registered process is still that process. One without an identity is taken by its id, but only when it
 * started before its record was saved: after a restart of the machine the id belongs to somebody else.
 */
export function entryAlive(entry: ProcessIdentity | undefined, savedAt = Number.POSITIVE_INFINITY): boolean {
  if (!entry || !isRunning(entry.pid)) return false
  if (!entry.birth) return savedAt === Number.POSITIVE_INFINITY || startedBy(startedAt(entry.pid), savedAt)
  const now = birth(entry.pid)
  if (now) return now === entry.birth
  if (!isRunning(entry.pid)) return false
  throw unconfirmed()
}

/** Clocks of processes and files differ a little. */
export function startedBy(start: number, savedAt: number): boolean {
  return start <= savedAt + START_TOLERANCE_MS
}

export function isProcessIdentity(value: unknown): value is ProcessIdentity {
  const { pid, birth } = (value ?? {}) as Partial<ProcessIdentity>
  return Number.isSafeInteger(pid) && (pid as number) > 0 && typeof birth === "string"
}

/** Whether the identity was taken before the machine was last started; false where it does not tell. */
export function isOfEarlierBoot({ birth }: ProcessIdentity): boolean {
  const boot = /^([0-9a-f-]{36}):\d+$/.exec(birth)?.[1]
  return process.platform === "linux" && boot !== undefined && boot !== bootId()
}

/** All processes of the machine. Windows is not asked: there the system's own tool ends whole trees. */
export function readProcessTable(): Promise<ProcessRow[]> {
  return process.platform === "linux" ? readProcFolder() : readPs()
}

async function readProcFolder(): Promise<ProcessRow[]> {
  const pids = (await readdir("/proc")).filter(name => /^\d+$/.test(name)).map(Number)
  const rows = await Promise.all(
    pids.map(async pid => {
      // A process may end between the listing and the reading.
      const text = await readFile(`/proc/${pid}/stat`, "latin1").catch(() => "")
      return parseStat(pid, afterName(text))
    }),
  )
  return rows.filter(row => row !== undefined)
}

function readPs(): Promise<ProcessRow[]> {
  return new Promise((resolve, reject) => {
    const options = {
      env: { ...process.env, ...PS_ENVIRONMENT },
      timeout: PS_LIMIT_MS,
      killSignal: "SIGKILL" as const,
      maxBuffer: PS_OUTPUT_LIMIT,
    }
    const scanner = execFile("ps", ["-axo", "pid=,pgid=,ppid=,lstart="], options, (error, stdout) => {
      if (error) reject(error)
      else resolve(parsePs(stdout).filter(row => row.pid !== scanner.pid))
    })
  })
}

export function parsePs(text: string): ProcessRow[] {
  return text.split("\n").flatMap(line => {
    const [, pid, pgid, ppid, birth] = /^\s*(\d+)\s+(\d+)\s+(\d+)\s+(\S.*?)\s*$/.exec(line) ?? []
    if (!birth) return []
    return [{ pid: Number(pid), pgid: Number(pgid), ppid: Number(ppid), birth, startedAt: Date.parse(`${birth} UTC`) }]
  })
}

function readStat(pid: number): string | undefined {
  try {
    return afterName(readFileSync(`/proc/${pid}/stat`, "latin1"))
  } catch {
    return undefined
  }
}

/** The fields from the state on: the name before them may hold blanks and brackets. */
function afterName(stat: string): string {
  return stat.slice(stat.lastIndexOf(")") + 2)
}

function parseStat(pid: number, fields: string): ProcessRow | undefined {
  const [state, ppid, pgid, , , , , , , , , , , , , , , , , ticks] = fields.split(" ")
  if (!ticks || /[ZX]/.test(state)) return undefined
  return {
    pid,
    pgid: Number(pgid),
    ppid: Number(ppid),
    birth: `${bootId()}:${ticks}`,
    startedAt: performance.timeOrigin + ((Number(ticks) - ownTicks()) * 1000) / TICKS_PER_SECOND,
  }
}

let boot: string | undefined

function bootId(): string {
  boot ??= readFileSync("/proc/sys/kernel/random/boot_id", "latin1").trim()
  return boot
}

let ticksAtStart: number | undefined

/** The system counts from its start; this process's own start ties that to the clock. */
function ownTicks(): number {
  ticksAtStart ??= Number(readStat(process.pid)?.split(" ")[19])
  return ticksAtStart
}
