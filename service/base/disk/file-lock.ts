// Locks between processes that share nothing but a local file system. None of them may be taken again by its holder.
import { randomUUID } from "node:crypto"
import { link, lstat, mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import {
  isProcessIdentity,
  isRunning,
  ownerAlive,
  ownIdentity,
  type ProcessIdentity,
} from "../processes/process-table.ts"
import { releaseLockFolder, takeLockFolder } from "./lock-folder.ts"

// Waits are measured by the steady clock: one that was set, or a machine that slept, must not end them early.
const RETRY_MS = 25
const TIMEOUT_MS = 10_000
const CLOSE_LOOK_EVERY = 20
const MAX_RECLAIM_DEPTH = 16
const CONFIRMED_MS = 1000
/** After this long a record that is still empty stays so. */
const WRITTEN_MS = 60_000
const CANDIDATE = /^owner-lock-[0-9a-f-]{36}\.tmp$/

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
      throw refusal("RECORD_WRITE_BUSY", { status: 409, path: lock })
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
    await removeLeftCandidates(root)
    return await action()
  } finally {
    await rm(target, { force: true })
  }
}

interface LockOwner extends ProcessIdentity {
  nonce: string
  writtenAt: number
}

async function acquire(root: string, target: string, depth: number): Promise<void> {
  if (depth > MAX_RECLAIM_DEPTH) throw busy()
  const nonce = randomUUID()
  const candidate = join(root, `owner-lock-${nonce}.tmp`)
  try {
    // Flushed first: after a power cut an empty record would hold the lock for ever.
    const { pid, birth } = ownIdentity()
    await writeFile(candidate, JSON.stringify({ pid, nonce, birth }), { flag: "wx", mode: 0o600, flush: true })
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

/** Whoever was killed on the way to the lock could not remove its own. */
async function removeLeftCandidates(root: string): Promise<void> {
  for (const name of await readdir(root)) {
    if (!CANDIDATE.test(name)) continue
    const file = join(root, name)
    const owner = await readOwner(file)
    const isLeft = owner ? !isAlive(owner) : (await ageOf(file)) > WRITTEN_MS
    if (isLeft) await rm(file, { force: true })
  }
}

const ageOf = (file: string) =>
  stat(file).then(
    ({ mtimeMs }) => Date.now() - mtimeMs,
    () => 0,
  )

async function removeDeadOwner(root: string, target: string, depth: number): Promise<void> {
  const owner = await readOwner(target)
  if (!owner || isAlive(owner)) return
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
    // Earlier versions left no birth.
    const { pid, nonce, birth = "" } = JSON.parse(await readFile(file, "utf8"))
    // Asked afterwards: should the lock change hands in between, its new holder must not seem younger than its record.
    const { mtimeMs: writtenAt } = await stat(file)
    const isNonce = typeof nonce === "string" && /^[0-9a-f-]{36}$/.test(nonce)
    if (isNonce && isProcessIdentity({ pid, birth })) return { pid, birth, nonce, writtenAt }
  } catch {
    // Nobody can tell whose lock this is: it counts as held.
  }
}

/** Who waits for a lock asks again and again, and some systems take long to tell when a process was born. */
let confirmed = { nonce: "", until: 0 }

function isAlive(owner: LockOwner): boolean {
  const { nonce, pid, writtenAt } = owner
  if (confirmed.nonce === nonce && performance.now() < confirmed.until) return isRunning(pid)
  if (!ownerAlive(owner, writtenAt)) return false
  confirmed = { nonce, until: performance.now() + CONFIRMED_MS }
  return true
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
        throw failure("FILE_LOCK_BUSY", { status: 409, cause: error })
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
  throw failure("FILE_LOCK_LEGACY", { status: 409 })
}
