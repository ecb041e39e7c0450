// Locks between processes that share nothing but a local file system. None of them may be taken again by its holder.
import { randomUUID } from "node:crypto"
import { link, lstat, mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, failure } from "../messages/failure.ts"
import { releaseLockFolder, takeLockFolder } from "./lock-folder.ts"

// Waits are measured by the steady clock: one that was set, or a machine that slept, must not end them early.
const RETRY_MS = 25
const TIMEOUT_MS = 10_000
const CLOSE_LOOK_EVERY = 20
const MAX_RECLAIM_DEPTH = 16

/** Folder locks that this process had to wait for: others write there too, and its next write lets them go first. */
const wanted = new Set<string>()

/** For transactions of a few milliseconds. The lock of a killed writer is taken over, that of a slow one never. */
export async function withFileLock<T>(lock: string, action: () => Promise<T> | T): Promise<T> {
  const deadline = performance.now() + TIMEOUT_MS
  // Whoever writes again and again would otherwise hold the lock nearly all the time, and the others give up.
  if (wanted.delete(lock)) await delay(RETRY_MS)
  for (let attempt = 1; !takeLockFolder(lock, attempt % CLOSE_LOOK_EVERY === 0); attempt++) {
    wanted.add(lock)
    if (performance.now() >= deadline) {
      throw failure("任务数据正在写入或上次写入被中断，请稍后重试并检查写入锁", { path: lock })
    }
    await delay(RETRY_MS)
  }
  try {
    return await action()
  } finally {
    releaseLockFolder(lock)
  }
}

/** The last transaction under each lock in this process. */
const latest = new Map<string, Promise<unknown>>()

/** Transactions of this process follow each other in the order in which they were asked for: the lock alone keeps none. */
export function withFileLockInOrder<T>(lock: string, action: () => Promise<T> | T): Promise<T> {
  const locked = () => withFileLock(lock, action)
  const next = (latest.get(lock) ?? Promise.resolve()).then(locked, locked)
  latest.set(lock, next)
  const forget = () => {
    if (latest.get(lock) === next) latest.delete(lock)
  }
  next.then(forget, forget)
  return next
}

/** For long operations that may be killed: the holder is on record, and one that is provably dead is replaced. */
export async function withOwnerLock<T>(root: string, action: () => Promise<T> | T): Promise<T> {
  await mkdir(root, { recursive: true })
  const target = join(root, "owner.lock")
  await acquire(root, target, 0)
  try {
    return await action()
  } finally {
    await rm(target, { force: true })
  }
}

interface LockOwner {
  pid: number
  nonce: string
}

async function acquire(root: string, target: string, depth: number): Promise<void> {
  if (depth > MAX_RECLAIM_DEPTH) throw busy()
  const nonce = randomUUID()
  const candidate = join(root, `owner-lock-${nonce}.tmp`)
  try {
    // Flushed first: after a power cut an empty record would hold the lock for ever.
    await writeFile(candidate, JSON.stringify({ pid: process.pid, nonce }), { flag: "wx", mode: 0o600, flush: true })
    await link(candidate, target)
  } catch (error) {
    if (codeOf(error) !== "EEXIST") throw error
    await removeDeadOwner(root, target, depth)
    // Whoever freed the lock starts again at the exclusive link, like everybody else.
    throw busy()
  } finally {
    await rm(candidate, { force: true })
  }
}

async function removeDeadOwner(root: string, target: string, depth: number): Promise<void> {
  const owner = await readOwner(target)
  if (!owner || !isGone(owner.pid)) return
  const claim = join(root, `owner-reclaim-${owner.nonce}.lock`)
  await acquire(root, claim, depth + 1)
  try {
    if ((await readOwner(target))?.nonce === owner.nonce) await rm(target, { force: true })
  } finally {
    await rm(claim, { force: true })
  }
}

async function readOwner(file: string): Promise<LockOwner | undefined> {
  try {
    const { pid, nonce } = JSON.parse(await readFile(file, "utf8"))
    if (Number.isSafeInteger(pid) && pid > 0 && typeof nonce === "string" && /^[0-9a-f-]{36}$/.test(nonce)) {
      return { pid, nonce }
    }
  } catch {
    // Nobody can tell whose lock this is: it counts as held.
  }
}

function isGone(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return false
  } catch (error) {
    return codeOf(error) === "ESRCH"
  }
}

const busy = () => new Error("OWNER_LOCK_BUSY")

/** An owner lock that waits, at a path where earlier versions may have left a folder lock without an owner. */
export async function withRecoverableFileLock<T>(
  lock: string,
  action: () => Promise<T> | T,
  { timeoutMs = TIMEOUT_MS, retryMs = RETRY_MS }: { timeoutMs?: number; retryMs?: number } = {},
): Promise<T> {
  const deadline = performance.now() + timeoutMs
  for (;;) {
    await refuseLegacyLock(lock)
    let entered = false
    try {
      return await withOwnerLock(`${lock}.owner-mutex`, () => {
        entered = true
        return action()
      })
    } catch (error) {
      if (entered || !(error instanceof Error) || error.message !== "OWNER_LOCK_BUSY") throw error
      const left = deadline - performance.now()
      if (left <= 0) {
        const message =
          "视频仍由其他任务占用，或锁持有者无法确认；请等待后重试 / Video is busy or its lock owner cannot be confirmed. Wait and retry."
        throw failure(message, { code: "FILE_LOCK_BUSY", cause: error })
      }
      await delay(Math.min(retryMs, left))
    }
  }
}

async function refuseLegacyLock(lock: string): Promise<void> {
  try {
    await lstat(lock)
  } catch (error) {
    if (codeOf(error) === "ENOENT") return
    throw error
  }
  const message =
    "发现旧版无持有者记录的写入锁，已保留；请先确认旧任务已结束再检查该锁 / A legacy lock has no owner record and was preserved. Confirm the previous task has ended before inspecting the lock."
  throw failure(message, { code: "FILE_LOCK_LEGACY" })
}
