// The latest run of every work: in memory, in the work's agent-run.json, and as an event at every change.
import { readdir, rm } from "node:fs/promises"
import { basename, join } from "node:path"
import type { AgentRun } from "../../../contracts/agent-run.ts"
import { readJson } from "../../base/common.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import { restoreNoteFields } from "../../notes/agent-notes.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { runFailure } from "./run-failures.ts"
import { readSnapshot } from "./run-snapshot.ts"

export interface StoredRun extends AgentRun {
  /** The fingerprint of the editable files as a successful run left them. */
  postHash?: string
  /** It has begun to write into the work. */
  applied?: boolean
  /** It has started a compile. */
  compiled?: boolean
}

/** A field that is given as undefined is cleared. Settles when the record has been written, and never fails. */
export type UpdateRun = (run: StoredRun, changes: Partial<StoredRun>) => Promise<void>

export const viewOf = ({ postHash, applied, compiled, ...run }: StoredRun): AgentRun => structuredClone(run)

const recordFile = (jobId: string) => join(jobsDir(), jobId, "agent-run.json")

export function createRunStore({ now, emit, workCopyDir }: RunCollaborators) {
  const runs = new Map<string, StoredRun>()
  let loaded: Promise<unknown> | undefined
  let writing = Promise.resolve()

  /** In turn: a slow write must not overtake a later one. */
  function write(run: StoredRun): Promise<void> {
    const text = `${JSON.stringify(run, null, 2)}\n`
    // The record in memory is what counts while this process lives.
    writing = writing.then(() => replaceFile(recordFile(run.jobId), text)).catch(() => {})
    return writing
  }

  function publish(run: StoredRun): Promise<void> {
    runs.set(run.jobId, run)
    emit({ type: "agent-run", jobId: run.jobId, run: viewOf(run) })
    return write(run)
  }

  const update: UpdateRun = async (run, changes) => {
    Object.assign(run, "phase" in changes && { activity: undefined }, changes, { updatedAt: now().toISOString() })
    for (const name of Object.keys(run) as (keyof StoredRun)[]) if (run[name] === undefined) delete run[name]
    // The compile after an undo may end when the work has a newer run.
    if (runs.get(run.jobId) === run) await publish(run)
  }

  async function loadWork(jobId: string): Promise<void> {
    const run = await readJson<StoredRun>(recordFile(jobId)).catch(() => null)
    if (typeof run?.id !== "string" || !run.id || run.jobId !== jobId) return
    if (run.status === "running") await closeInterrupted(run)
    // Nobody waits for that compile any more.
    if (run.status === "undone") run.phase = "finished"
    if (!runs.has(jobId)) runs.set(jobId, run)
  }

  async function closeInterrupted(run: StoredRun): Promise<void> {
    try {
      await restoreNoteFields(run.jobId, (await readSnapshot(run)).notes)
      await rm(join(workCopyDir, basename(run.id)), { recursive: true, force: true })
    } catch {
      // Without a snapshot it ended before it had claimed a note or made its copy.
    }
    delete run.activity
    const error = runFailure("INTERRUPTED", run.provider)
    const ended = { error, finishedAt: run.updatedAt, canUndo: run.applied === true }
    await write(Object.assign(run, { status: "failed", phase: "finished", ...ended }))
  }

  async function loadAll(): Promise<void> {
    for (const jobId of await readdir(jobsDir()).catch(() => [])) await loadWork(jobId)
  }

  return {
    load: () => (loaded ??= loadAll()),
    latest: (jobId: string) => runs.get(jobId),
    all: () => [...runs.values()],
    publish,
    update,
  }
}
