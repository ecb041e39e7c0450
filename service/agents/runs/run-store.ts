// The latest run of every work: in the work's agent-run.json, and as an event at every change.
import { existsSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import type { AgentRun } from "../../../contracts/work/agent-run.ts"
import { jsonText, readJson } from "../../base/common.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { rememberFiles } from "../../base/disk/remembered-file.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import type { RunCollaborators } from "./run-collaborators.ts"

export interface StoredRun extends AgentRun {
  /** The fingerprint of the editable files as a successful run left them. */
  postHash?: string
  /** It has begun to write into the work. */
  applied?: boolean
  /** It has started a compile. */
  compiled?: boolean
}

/** A field that is given as undefined is cleared. Never fails; false when the record could not be written. */
export type UpdateRun = (run: StoredRun, changes: Partial<StoredRun>) => Promise<boolean>

export const viewOf = ({ postHash, applied, compiled, ...run }: StoredRun): AgentRun => structuredClone(run)

export const isOpen = ({ status, phase }: StoredRun) => status === "running" || phase !== "finished"

const recordFile = (jobId: string) => join(jobsDir(), jobId, "agent-run.json")

/** The pages ask for all runs every two seconds. */
const readRecord = rememberFiles(file => readJson<StoredRun>(file).catch(() => null))

async function storedRun(jobId: string): Promise<StoredRun | undefined> {
  const file = recordFile(jobId)
  const run = existsSync(file) ? await readRecord(file) : null
  return typeof run?.id === "string" && run.id && run.jobId === jobId ? structuredClone(run) : undefined
}

export function createRunStore({ now, emit }: RunCollaborators) {
  /** Those that this process works on, or could not store. For all others the file counts: any workbench may change it. */
  const held = new Map<string, StoredRun>()
  let writing = Promise.resolve(true)

  /** In turn: a slow write must not overtake a later one. */
  function write(run: StoredRun): Promise<boolean> {
    const text = jsonText(run)
    writing = writing
      .then(() => replaceFile(recordFile(run.jobId), text))
      .then(
        () => true,
        () => false,
      )
    return writing
  }

  async function publish(run: StoredRun): Promise<boolean> {
    held.set(run.jobId, run)
    emit({ type: "agent-run", jobId: run.jobId, run: viewOf(run) })
    const isLast = !isOpen(run)
    const isWritten = await write(run)
    if (isLast && isWritten && held.get(run.jobId) === run) held.delete(run.jobId)
    return isWritten
  }

  const update: UpdateRun = async (run, changes) => {
    Object.assign(run, "phase" in changes && { activity: undefined }, changes, { updatedAt: now().toISOString() })
    for (const name of Object.keys(run) as (keyof StoredRun)[]) if (run[name] === undefined) delete run[name]
    // The compile after an undo may end when the work has a newer run.
    return held.get(run.jobId) !== run || publish(run)
  }

  const hold = (run: StoredRun) => void held.set(run.jobId, run)
  const latest = async (jobId: string) => held.get(jobId) ?? (await storedRun(jobId))

  async function all(): Promise<StoredRun[]> {
    const works = new Set([...(await readdir(jobsDir()).catch(() => [])), ...held.keys()])
    const runs: StoredRun[] = []
    for (const jobId of works) {
      const run = await latest(jobId)
      if (run) runs.push(run)
    }
    return runs
  }

  return { latest, all, hold, publish, update }
}

export type RunStore = ReturnType<typeof createRunStore>
