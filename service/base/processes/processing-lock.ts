// One production at a time over all processes that share the lock folder.
import { mkdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { withOwnerLock } from "../disk/file-lock.ts"
import { lockDir } from "../disk/paths.ts"
import { currentProcessOwner, ownerAlive, type ProcessIdentity } from "./process-tree.ts"

/** Between creating the folder and naming its owner a taker needs a moment. */
const OWNERLESS_LOCK_GRACE_MS = 10_000
const RECLAIM_LIMIT_MS = 10_000
const RETRY_MS = 25
const LOOK_AGAIN_MS = 50

const BUSY = "PRODUCTION_BUSY"
const busyHere = () => failure(BUSY, { status: 409 })
const busyElsewhere = (cause?: unknown) => failure("PRODUCTION_ELSEWHERE_BUSY", { code: BUSY, status: 409, cause })

let busy = false

/** Whether this process produces right now. */
export const isBusy = () => busy

/** For what takes long before it needs the lock. */
export async function refuseWhenBusy(): Promise<void> {
  if (busy) throw busyHere()
  if (await processingOwnerAlive()) throw busyElsewhere()
}

export async function exclusive<T>(action: () => Promise<T> | T): Promise<T> {
  if (busy) throw busyHere()
  busy = true
  try {
    const lock = lockDir()
    const record = await take(lock)
    try {
      return await action()
    } finally {
      if ((await readOwnerText(lock)) === record) await rm(lock, { recursive: true, force: true })
    }
  } finally {
    busy = false
  }
}

/** Waits for its turn instead of failing. Once it is no longer wanted, nothing is done. */
export async function exclusiveInTurn<T>(action: () => Promise<T> | T, isWanted = () => true): Promise<T | undefined> {
  let hasBegun = false
  while (isWanted()) {
    if (!busy && !(await processingOwnerAlive())) {
      try {
        return await exclusive(() => {
          hasBegun = true
          return action()
        })
      } catch (error) {
        // Another may have been faster.
        if (hasBegun || codeOf(error) !== BUSY) throw error
      }
    }
    await delay(LOOK_AGAIN_MS)
  }
}

async function take(lock: string): Promise<string> {
  const record = `${JSON.stringify({ ...currentProcessOwner(), startedAt: new Date().toISOString() }, null, 2)}\n`
  await mkdir(dirname(lock), { recursive: true })
  while (!(await createFolder(lock))) {
    if (await processingOwnerAlive()) throw busyElsewhere()
    await reclaimProcessingLock()
  }
  try {
    // Exclusive: a taker that slept through its grace time must not put its name on somebody else's lock.
    await writeFile(join(lock, "owner.json"), record, { flag: "wx", flush: true })
    return record
  } catch (error) {
    if (codeOf(error) === "EEXIST" || codeOf(error) === "ENOENT") throw busyElsewhere()
    await rm(lock, { recursive: true, force: true })
    throw error
  }
}

async function createFolder(folder: string): Promise<boolean> {
  try {
    await mkdir(folder)
    return true
  } catch (error) {
    if (codeOf(error) === "EEXIST") return false
    throw error
  }
}

/** Whether a live production, of any process, holds the lock. */
export async function processingOwnerAlive(): Promise<boolean> {
  return (await stateOf(lockDir())) === "held"
}

async function stateOf(lock: string): Promise<"free" | "held" | "stale"> {
  const text = await readOwnerText(lock)
  const owner = parseOwner(text)
  if (!owner) return ownerlessState(lock)
  if (ownerAlive(owner)) return "held"
  // Read again: the owner may have let go before it ended, and the lock may be another's by now.
  return (await readOwnerText(lock)) === text ? "stale" : stateOf(lock)
}

async function ownerlessState(lock: string) {
  try {
    const age = Date.now() - (await stat(lock)).mtimeMs
    // Either way off: a clock that was set back must not keep an abandoned lock for years.
    return Math.abs(age) < OWNERLESS_LOCK_GRACE_MS ? "held" : "stale"
  } catch (error) {
    if (codeOf(error) === "ENOENT") return "free"
    throw error
  }
}

/**
 * Removes a lock that nobody alive holds; true when it did. Removers take turns and look again, so that none of them
 * removes the lock that another process has taken since.
 */
export async function reclaimProcessingLock(): Promise<boolean> {
  const lock = lockDir()
  const deadline = performance.now() + RECLAIM_LIMIT_MS
  for (;;) {
    try {
      return await withOwnerLock(`${lock}.reclaim`, async () => {
        if ((await stateOf(lock)) !== "stale") return false
        await rm(lock, { recursive: true, force: true })
        return true
      })
    } catch (error) {
      if ((error as Error).message !== "OWNER_LOCK_BUSY") throw error
      if (performance.now() >= deadline) throw busyElsewhere(error)
      await delay(RETRY_MS)
    }
  }
}

/** At start-up and after a dead session's task: only a lock whose named owner is gone; others keep their grace time. */
export async function clearStaleProcessingLock(): Promise<boolean> {
  const owner = parseOwner(await readOwnerText(lockDir()))
  return owner !== undefined && owner.pid > 1 && !ownerAlive(owner) && (await reclaimProcessingLock())
}

async function readOwnerText(lock: string): Promise<string | undefined> {
  return readFile(join(lock, "owner.json"), "utf8").catch(() => undefined)
}

function parseOwner(text: string | undefined): ProcessIdentity | undefined {
  try {
    const { pid, birth = "" } = JSON.parse(text ?? "")
    return Number.isSafeInteger(pid) && pid > 0 ? { pid, birth: String(birth) } : undefined
  } catch {
    return undefined
  }
}
