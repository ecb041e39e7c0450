// A work exists from its first record on, but most ways to make one go on after that. One whose maker was killed on the
// way is nobody's: it has a stand-in for a title, and not all of its files.
import { AsyncLocalStorage } from "node:async_hooks"
import { existsSync } from "node:fs"
import { lstat, readdir, readFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { jobsDir, publicJobsDir, uploadsDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { readProcessRecord } from "../../base/processes/process-tree.ts"
import { noteUnfinished, removeUnfinished } from "../../base/processes/unfinished.ts"
import { jobPath, parseRecord } from "./job-record.ts"

/** The user has gone on with a work that holds one of these. */
const SIGNS_OF_USE = ["review.json", "versions"]
/** A copied folder that was touched later than this has found a user as well. */
const COPYING_MS = 60_000

type Making = { notes?: (() => void)[] }
const making = new AsyncLocalStorage<Making>()

/** Answers what to call when the work's record is written. */
export function beginWork(id: string): () => void {
  const release = noteUnfinished(jobPath(id), join(publicJobsDir(), id))
  return () => {
    const { notes } = making.getStore() ?? {}
    if (notes) notes.push(release)
    else release()
  }
}

/** The works that the action makes are whole when it has succeeded, and not before. */
export async function untilWhole<T>(action: () => Promise<T>): Promise<T> {
  if (making.getStore()?.notes) return action()
  const own: Making = { notes: [] }
  try {
    const result = await making.run(own, action)
    for (const release of own.notes!) release()
    return result
  } finally {
    // What the action has started may live on, and make works of its own.
    own.notes = undefined
  }
}

/**
 * For the start of a session, before works are taken for interrupted ones. What cannot be read is no evidence: it fails
 * here, and everything stays.
 */
export const removeHalfMade = () =>
  removeUnfinished(async (path, notedAt) => {
    if (dirname(path) === uploadsDir()) return isNamedByWork(basename(path))
    const record = await unlessMissing(readFile(join(path, "job.json"), "utf8"))
    if (record !== undefined) return isInUse(path, parseRecord(record))
    // A folder of the works without a record is no work.
    return dirname(path) !== jobsDir() && isTouched(path, notedAt)
  })

/** A video that was uploaded stays where it is, as the source of its work. */
async function isNamedByWork(name: string): Promise<boolean> {
  for (const id of (await unlessMissing(readdir(jobsDir()))) ?? []) {
    const record = await unlessMissing(readFile(join(jobsDir(), id, "job.json"), "utf8"))
    if (record?.includes(name)) return true
  }
  return false
}

/** Somebody has queued the work all the same, or it had only to be let go of. */
async function isInUse(folder: string, { status }: JobRecord): Promise<boolean> {
  if (status !== "queued" || SIGNS_OF_USE.some(name => existsSync(join(folder, name)))) return true
  return (await readProcessRecord(basename(folder))) !== undefined
}

/**
 * The system's own time of the change, which a file keeps neither when it is moved here nor when it is copied with its
 * dates. An earlier time than the note's comes from a clock that was set back.
 */
async function isTouched(folder: string, notedAt: number): Promise<boolean> {
  const entries = (await unlessMissing(readdir(folder, { recursive: true }))) ?? []
  for (const entry of ["", ...entries]) {
    const changed = await unlessMissing(lstat(join(folder, entry)))
    if (changed && Math.abs(changed.ctimeMs - notedAt) > COPYING_MS) return true
  }
  return false
}
