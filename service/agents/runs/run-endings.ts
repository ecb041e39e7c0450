// How a run ends. Each ending changes the work in several places, so it is written down first: after a kill another
// process goes through it again from its beginning.
import { readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { PENDING_STATUSES } from "../../../contracts/notes/note-status.ts"
import type { AgentRun } from "../../../contracts/work/agent-run.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { isRunning } from "../../base/processes/process-table.ts"
import { applyAgentNotes } from "../../notes/agent-notes.ts"
import type { AgentNoteUpdate } from "../../notes/note-model.ts"
import { readReview } from "../../notes/review-notes.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { editableHashes, fingerprint } from "./editable-files.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { startCompile } from "./run-compile.ts"
import { runFailure } from "./run-failures.ts"
import { restoreSnapshot } from "./run-snapshot.ts"
import { isOpen, type RunStore, type StoredRun, viewOf } from "./run-store.ts"
import { noteStep, type Step, strikeStep } from "./step-record.ts"

interface Answers {
  name: "answer"
  notes: AgentNoteUpdate[]
  beforeRef: string | null
  ending: Partial<StoredRun>
}

interface Undo {
  name: "undo"
  undoneAt: string
}

/** From its start until its change has its picture, a run is one to be taken back. */
type Ending = { name: "run" } | Answers | Undo | { name: "compile" }
export type RunStep = Step & Ending & { run: StoredRun }

export function createRunEndings(tools: RunCollaborators, { hold, update }: RunStore) {
  async function note(run: StoredRun, ending: Ending): Promise<void> {
    if (await noteStep(run.jobId, { ...ending, id: run.id, run })) return
    throw failure("AGENT_RUNNING", { status: 409 })
  }

  /** A step whose result could not be stored stays on record, for the next start. */
  async function end(run: StoredRun, changes: Partial<StoredRun> = {}): Promise<void> {
    if (!(await update(run, { ...changes, phase: "finished" }))) return
    await strikeStep(run.jobId, run.id).catch(error => console.error("Agent 处理记录未能清理：", error))
  }

  /** The agent's change is in the picture: its answers follow. */
  async function answer(run: StoredRun, answers: Omit<Answers, "name">): Promise<void> {
    await note(run, { name: "answer", ...answers })
    // A note that the user has settled or removed meanwhile stays so, and is no reason to throw the change away.
    const { notes } = await readReview(run.jobId)
    const isPending = ({ id }: { id: string }) => notes.some(n => n.id === id && PENDING_STATUSES.includes(n.status))
    await applyAgentNotes(run.jobId, answers.notes.filter(isPending), { beforeRef: answers.beforeRef })
    hold(run)
    await end(run, answers.ending)
  }

  async function undo(run: StoredRun, undoneAt: string): Promise<AgentRun> {
    const { jobId } = run
    await note(run, { name: "undo", undoneAt })
    try {
      await restoreSnapshot(run, tools, undoneAt)
      await tools.patchJob(jobId, { beforeRef: null })
      await rm(join(jobPath(jobId), "focus.json"), { force: true })
    } catch (error) {
      // What has not begun is not to be finished by a later start; the rest is, or by another click.
      if (fingerprint(await editableHashes(jobPath(jobId))) === run.postHash) await strikeStep(jobId, run.id)
      throw error
    }
    hold(run)
    await update(run, { status: "undone", canUndo: false, phase: "compiling", focus: undefined, results: undefined })
    const view = viewOf(run)
    await recompile(run)
    return view
  }

  /** Answers once the compile is queued. */
  async function recompile(run: StoredRun): Promise<void> {
    await note(run, { name: "compile" })
    const queued = startCompile(run.jobId, tools)
    void queued
      .then(({ ended }) => ended)
      .catch(error => console.error("恢复后的编译失败：", error))
      .then(() => end(run))
    await Promise.allSettled([queued])
  }

  /** For a run whose process has died. */
  async function takeBack(run: StoredRun): Promise<void> {
    const isChanged = await restoreSnapshot(run, tools)
    hold(run)
    const error = runFailure("INTERRUPTED", run.provider)
    const ending = { status: "failed", error, finishedAt: run.updatedAt, canUndo: false } as const
    if (!isChanged) return end(run, ending)
    await update(run, { ...ending, phase: "compiling" })
    await recompile(run)
  }

  async function removeLeftovers({ id, jobId }: StoredRun): Promise<void> {
    await removeEntries(tools.workCopyDir, name => name === id || name.startsWith(`${id}-scenes-`))
    for (const folder of [jobPath(jobId), join(jobPath(jobId), "scenes")]) await removeEntries(folder, isHalfWritten)
  }

  /** The step of a dead process, which is this one's by now. `run` is as last stored. */
  async function finishStep(step: RunStep, run: StoredRun): Promise<void> {
    await removeLeftovers(run)
    if (step.name !== "undo" && hasEnded(run)) return strikeStep(run.jobId, run.id)
    if (step.name === "answer") return answer(run, step)
    if (step.name === "undo") return void (await undo(run, step.undoneAt))
    if (step.name === "run") return takeBack(run)
    hold(run)
    await recompile(run)
  }

  return { note, end, answer, undo, finishStep }
}

/** Its end is stored: the process died before it had struck the step out. */
const hasEnded = (run: StoredRun) => !isOpen(run) && run.error?.code !== "RESTORE_FAILED"

async function removeEntries(folder: string, isMeant: (name: string) => boolean): Promise<void> {
  const names = (await unlessMissing(readdir(folder))) ?? []
  for (const name of names.filter(isMeant)) await rm(join(folder, name), { recursive: true, force: true })
}

/** The workbench and the compile that it had started may both have died while they wrote a file. */
function isHalfWritten(name: string): boolean {
  const [, writer] = /\.(\d+)\.[0-9a-f]+\.tmp$/.exec(name) ?? []
  return writer !== undefined && !isRunning(Number(writer))
}

export type RunEndings = ReturnType<typeof createRunEndings>
