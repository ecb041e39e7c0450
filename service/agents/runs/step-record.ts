// A step that changes a work in several places is written down before it begins and struck out after it. When its
// process dies in between, another one takes it over, with all that it needs to finish the step or to take it back.
import { existsSync } from "node:fs"
import { rename, rm, stat, utimes, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { isRecord } from "../../../contracts/values.ts"
import { jsonText, readJson } from "../../base/common.ts"
import { withFileLockInOrder } from "../../base/disk/file-lock.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { logOnce } from "../../base/messages/log-once.ts"
import {
  currentProcessOwner,
  isProcessIdentity,
  ownerAlive,
  type ProcessIdentity,
  processPlace,
} from "../../base/processes/process-table.ts"
import { jobPath } from "../../workspace/jobs/job-record.ts"

/** A work has one at a time. What else it holds is the matter of whoever takes it. */
export interface Step {
  /** Steps that follow from each other share it. */
  id: string
  name: string
}

interface Entry {
  jobId: string
  owner: ProcessIdentity
  /** Absent in records of earlier versions. */
  place?: string
  step: Step
}

/** A process of another machine, or of a container, cannot be asked: it touches its record for as long as it lives. */
const TOUCHED_EVERY_MS = 15_000
const SILENT_MS = 120_000

const fileOf = (jobId: string) => join(jobPath(jobId), ".agent-run-step.json")

const locked = <T>(jobId: string, action: () => Promise<T>) =>
  withFileLockInOrder(join(jobPath(jobId), ".agent-run-step.lock"), action)

async function read(jobId: string): Promise<Entry | undefined> {
  const file = fileOf(jobId)
  const entry = await unlessMissing(readJson(file)).catch(error => {
    if (!(error instanceof SyntaxError)) throw error
    logOnce(`未完成步骤的记录已损坏：${file}`)
  })
  // A copy of a work's folder begins without the steps of its original.
  const isSound = isRecord(entry) && entry.jobId === jobId && isProcessIdentity(entry.owner) && isRecord(entry.step)
  return isSound ? (entry as unknown as Entry) : undefined
}

const isOwn = ({ owner }: Entry) => {
  const { pid, birth } = currentProcessOwner()
  return owner.pid === pid && owner.birth === birth
}

async function isAlive({ jobId, owner, place = processPlace() }: Entry): Promise<boolean> {
  if (place === processPlace()) return ownerAlive(owner)
  const stats = await unlessMissing(stat(fileOf(jobId)))
  return stats !== undefined && Date.now() - stats.mtimeMs < SILENT_MS
}

const touching = new Map<string, NodeJS.Timeout>()

function showLife(jobId: string): void {
  if (touching.has(jobId)) return
  const touch = () => utimes(fileOf(jobId), new Date(), new Date()).catch(() => {})
  touching.set(jobId, setInterval(touch, TOUCHED_EVERY_MS).unref())
}

/** Under the lock, so that one draft is enough: what a killed process leaves of it goes with the next step. */
async function write(jobId: string, step: Step): Promise<void> {
  const draft = `${fileOf(jobId)}.tmp`
  await writeFile(draft, jsonText({ jobId, owner: currentProcessOwner(), place: processPlace(), step }), {
    flush: true,
  })
  await rename(draft, fileOf(jobId))
  showLife(jobId)
}

/** Takes the place of this process's earlier step. False while the work has one of another process. */
export function noteStep<S extends Step>(jobId: string, step: S): Promise<boolean> {
  return locked(jobId, async () => {
    const found = await read(jobId)
    if (found && !isOwn(found)) return false
    await write(jobId, step)
    return true
  })
}

export const hasStep = (jobId: string) => existsSync(fileOf(jobId))

/** What is on record, and whose: this process's own, that of another one that lives, or nobody's any more. */
export async function recordedStep(jobId: string): Promise<{ step?: Step; of: "this" | "other" | "nobody" }> {
  const found = hasStep(jobId) ? await read(jobId) : undefined
  if (!found) return { of: "nobody" }
  return { step: found.step, of: isOwn(found) ? "this" : (await isAlive(found)) ? "other" : "nobody" }
}

/**
 * The step of a dead process: of all who ask, one gets it. `unrecorded` tells of one that was begun without a record, as
 * earlier versions did.
 */
export function takeOverStep(jobId: string, unrecorded: () => Promise<Step | undefined>): Promise<Step | undefined> {
  return locked(jobId, async () => {
    const found = await read(jobId)
    if (found && (await isAlive(found))) return undefined
    const step = found?.step ?? (await unrecorded())
    if (step) await write(jobId, step)
    return step
  })
}

export function strikeStep(jobId: string, id: string): Promise<void> {
  return locked(jobId, async () => {
    const found = await read(jobId)
    if (!found || !isOwn(found) || found.step.id !== id) return
    clearInterval(touching.get(jobId))
    touching.delete(jobId)
    await rm(fileOf(jobId), { force: true })
  })
}
