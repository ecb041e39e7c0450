// A lock that is a folder. Its one entry is named after its holder, and the folder comes and goes by a rename: it never
// stands without that record, and of all who find its holder dead only one can put their own name there.

import { randomUUID } from "node:crypto"
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import { isRunning, ownerAlive, ownIdentity, type ProcessIdentity } from "../processes/process-table.ts"

const RECORD = /^holder\.(\d+)\.([0-9a-f]*)\.[0-9a-f-]{36}$/
/** How the systems refuse to rename a folder onto one that is not empty. */
const TAKEN = ["ENOTEMPTY", "EEXIST", ...(process.platform === "win32" ? ["EPERM"] : [])]

/** A process that is told to end often does so in the middle of a transaction, which is over then. */
const held = new Set<string>()

function ownRecord(): string {
  const { pid, birth } = ownIdentity()
  return `holder.${pid}.${Buffer.from(birth).toString("hex")}.${randomUUID()}`
}

/** One attempt. Asking whether the holder's process id was given out again is slow on some systems: `closely` does. */
export function takeLockFolder(lock: string, closely = false): boolean {
  const isTaken = existsSync(lock) ? takeOver(lock, closely) : create(lock)
  if (!isTaken) return false
  if (!process.listeners("exit").includes(releaseAll)) process.on("exit", releaseAll)
  held.add(lock)
  return true
}

function create(lock: string): boolean {
  const candidate = `${lock}.${randomUUID()}.tmp`
  mkdirSync(candidate)
  try {
    writeFileSync(join(candidate, ownRecord()), "")
    renameSync(candidate, lock)
    return true
  } catch (error) {
    rmSync(candidate, { recursive: true, force: true })
    if (TAKEN.includes(codeOf(error) ?? "")) return false
    throw error
  }
}

function takeOver(lock: string, closely: boolean): boolean {
  const holder = lockHolder(lock)
  if (!holder || (closely ? ownerAlive(holder, writtenAt(join(lock, holder.record))) : isRunning(holder.pid)))
    return false
  try {
    renameSync(join(lock, holder.record), join(lock, ownRecord()))
    return true
  } catch (error) {
    if (codeOf(error) === "ENOENT") return false
    throw error
  }
}

/** A record that is gone was let go of just now. */
const writtenAt = (record: string) => statSync(record, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()

/** None when the lock is free, or was made by something that leaves no record. */
export function lockHolder(lock: string): (ProcessIdentity & { record: string }) | undefined {
  try {
    const [record, pid, born] = readdirSync(lock).flatMap(name => RECORD.exec(name) ?? [])
    if (record) return { record, pid: Number(pid), birth: Buffer.from(born, "hex").toString() }
  } catch (error) {
    if (codeOf(error) !== "ENOENT" && codeOf(error) !== "ENOTDIR") throw error
  }
}

export function releaseLockFolder(lock: string): void {
  held.delete(lock)
  const gone = `${lock}.${randomUUID()}.tmp`
  try {
    renameSync(lock, gone)
  } catch (error) {
    // The transaction has deleted the folder that its lock lay in.
    if (codeOf(error) === "ENOENT") return
    throw error
  }
  rmSync(gone, { recursive: true, force: true })
}

function releaseAll(): void {
  for (const lock of held) releaseLockFolder(lock)
}
