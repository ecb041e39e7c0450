// Reading and writing a file that agents and editors write as well, without any lock.
import { closeSync, fstatSync, openSync, readSync, renameSync, statSync } from "node:fs"
import { readFile, rm, stat, writeFile } from "node:fs/promises"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { replaceFile, temporaryName } from "../../base/disk/replace-file.ts"

/** Nobody writes that many notes, and reading more would hold up everybody else. */
const MAX_BYTES = 4_000_000
/** How long a writer may take between emptying a file and filling it. */
const FILLING_MS = 500
const LOOK_MS = 20

// Bytes are compared, not texts: decoding hundreds of Chinese notes costs more than all else in a pass.
const readBytes = (file: string) => readFile(file).catch(() => null)
const same = (a: Buffer | null, b: Buffer | null) => (a && b ? a.equals(b) : a === b)

/** Null when there is nothing to read. A file that has just been emptied is about to be filled. */
export async function readShared(file: string): Promise<Buffer | null> {
  assertSize(file, (await stat(file).catch(() => null))?.size ?? 0)
  for (let waited = 0; ; waited += LOOK_MS) {
    const content = await readBytes(file)
    if (content?.length !== 0 || waited >= FILLING_MS) return content
    const changed = (await stat(file).catch(() => null))?.mtimeMs ?? 0
    if (Date.now() - changed >= FILLING_MS) return content
    await delay(LOOK_MS)
  }
}

function assertSize(file: string, bytes: number): void {
  if (bytes <= MAX_BYTES) return
  throw failure("OPEN_REVIEW_TOO_LARGE", { code: "OPEN_REVIEW_INVALID", params: { path: file }, status: 409 })
}

const changedMeanwhile = () => failure("OPEN_REVIEW_CHANGED", { status: 409 })

/** Writes only what differs. With `expected` (null: no file) it gives way to whoever has written since. */
export async function writeAtomic(file: string, value: unknown, expected?: Buffer | null): Promise<void> {
  const content = Buffer.from(`${JSON.stringify(value, null, 2)}\n`)
  const current = await readBytes(file)
  if (expected !== undefined && !same(current, expected)) throw changedMeanwhile()
  if (same(current, content)) return
  if (expected === undefined) return replaceFile(file, content)
  assertSize(file, content.length)

  const temporary = temporaryName(file)
  try {
    await writeFile(temporary, content, { flush: true })
    await replaceUnchanged(file, temporary, expected)
  } finally {
    await rm(temporary, { force: true }).catch(() => {})
  }
}

/** Compares and renames without a pause between: writing the temporary file took long enough for another writer. */
async function replaceUnchanged(file: string, temporary: string, expected: Buffer | null): Promise<void> {
  const old = openExisting(file)
  if (old === null) {
    if (expected !== null) throw changedMeanwhile()
    return renameSync(temporary, file)
  }
  try {
    if (!same(bytesBehind(old), expected) || fstatSync(old).ino !== statSync(file, { throwIfNoEntry: false })?.ino) {
      throw changedMeanwhile()
    }
    renameSync(temporary, file)
    if (same(bytesBehind(old), expected)) return
    // Somebody opened the old file in that very instant, and writes where nobody would ever read.
    await delay(FILLING_MS)
    await replaceFile(file, bytesBehind(old))
    throw changedMeanwhile()
  } finally {
    closeSync(old)
  }
}

/** A file that is there but cannot be read fails: it may hold notes. */
function openExisting(file: string): number | null {
  try {
    return openSync(file, "r")
  } catch (error) {
    if (codeOf(error) === "ENOENT") return null
    throw error
  }
}

function bytesBehind(descriptor: number): Buffer {
  const content = Buffer.allocUnsafe(fstatSync(descriptor).size)
  return content.subarray(0, readSync(descriptor, content, 0, content.length, 0))
}
