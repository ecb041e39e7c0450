// One run from its start to its end: the agent works on a copy, gets a second attempt when its change does not pass,
// and after any failure the work and its notes are as before.

import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import type { TimelineIndex } from "../../../contracts/film/timeline-index.ts"
import type { ReviewNote } from "../../../contracts/notes/review-note.ts"
import type { FocusPlace } from "../../../contracts/work/job-event-types.ts"
import { messageOf, readJson } from "../../base/common.ts"
import { applyAgentNotes } from "../../notes/agent-notes.ts"
import { writeJobFocus } from "../../notes/focus.ts"
import { readReview } from "../../notes/review-notes.ts"
import { type NoteShot, noteShots } from "../../notes/review-shots.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { snapshotProject } from "../../workspace/versions/project-versions.ts"
import type { Activity } from "./agent-activity.ts"
import type { AgentResult } from "./agent-answer.ts"
import { invoke } from "./agent-attempt.ts"
import { editableHashes, fingerprint, STORYBOARD, scenesForFile } from "./editable-files.ts"
import { apply, type Running } from "./run-apply.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { type AgentChange, compileProblem, startCompile } from "./run-compile.ts"
import type { RunEndings } from "./run-endings.ts"
import { assertNotCancelled, isFailureCode, runError, runFailure } from "./run-failures.ts"
import { buildAgentInstruction, type InstructionParts } from "./run-instruction.ts"
import { restoreSnapshot, takeSnapshot } from "./run-snapshot.ts"
import type { StoredRun, UpdateRun } from "./run-store.ts"
import { prepareWorkspace } from "./work-copy.ts"

export { fingerprint } from "./editable-files.ts"
export { AGENT_TIMEOUT_MS, COMPILE_TIMEOUT_MS } from "./run-collaborators.ts"
export { snapshotDir } from "./run-snapshot.ts"

/**
 * Everything the steps of one run share. `before` is the state at the start, and `expected` begins
 * as the same value.
 */
interface Prepared extends Running, AgentChange {
  model?: string
  instruction: InstructionParts
  onActivity: (activity: Activity) => void
}

/**
 * A timeline that is missing, unreadable or without a list of scenes gives an empty list, so
 * callers need not handle an error.
 */
export async function timelineScenes(jobId: string) {
  const timeline = await readJson<TimelineIndex>(join(jobPath(jobId), "timeline.json")).catch(() => null)
  return Array.isArray(timeline?.scenes) ? timeline.scenes : []
}

export function createRunExecution(tools: RunCollaborators, update: UpdateRun, endings: RunEndings) {
  // Leads the run through snapshot, claim, preparation, attempts and ending. Errors inside the
  // `try` go to `fail` and are not thrown on. Those in the steps before it reach the caller, and
  // no restoring is started.
  async function execute(run: StoredRun, signal: AbortSignal, model?: string): Promise<void> {
    const { jobId, noteIds } = run
    const job = await tools.getJob(jobId)
    const notes = (await readReview(jobId)).notes.filter(({ id }) => noteIds.includes(id))
    // Has to come before the notes are claimed, so that it is taken while they still have their
    // earlier status.
    const before = await takeSnapshot(run, job, notes)
    // Without this version the run goes on, with null as the reference.
    const beforeRef = await snapshotProject(jobId).catch(() => null)
    const root = join(tools.workCopyDir, run.id)
    try {
      const claims = notes.map(({ id }) => ({ id, status: "working" as const }))
      const claimed = await applyAgentNotes(jobId, claims, { beforeRef })
      const parts = await prepare(run, job.title || run.title, claimed, root)
      // Both attempts and `succeed` get this same object, so what `apply` records on it stays
      // visible to the later steps. A copy passed to `apply` would break that.
      const prepared = { run, signal, model, tools, update, before, expected: before, beforeRef, ...parts }
      await succeed(prepared, await attempts(prepared))
    } catch (error) {
      await fail(run, error)
    } finally {
      // The copy goes after every ending, and a failure to delete it does not change the outcome.
      await rm(root, { recursive: true, force: true }).catch(() => {})
    }
  }

  /** The agent can work without shots and with an older brief. */
  async function prepare(run: StoredRun, title: string, notes: ReviewNote[], root: string) {
    const { jobId } = run
    const scenes = await timelineScenes(jobId)
    const storyboard = await readJson(join(jobPath(jobId), STORYBOARD)).catch(() => null)
    const shots = await noteShots(jobId, notes, { render: tools.renderShot }).catch(() => new Map<string, NoteShot>())
    // The brief is written before the copy is made, because `AGENTS.md` is read from the copy
    // below.
    await tools.writeJobBrief(jobId).catch(() => {})
    const copy = await prepareWorkspace(jobPath(jobId), root, [...shots.values()])
    const brief = await readFile(join(root, "AGENTS.md"), "utf8").catch(() => "")
    // Scenes are set only when the edited file belongs to some, so an activity without one leaves
    // the earlier scenes in place. The update is not awaited, as the output of the tool must not
    // wait for it.
    function onActivity({ text, file = "" }: Activity): void {
      const edited = scenesForFile(storyboard, file)
      void update(run, { activity: text, ...(edited.length > 0 && { scenes: edited }) })
    }
    return { copy, instruction: { title, notes, scenes, shots, brief }, onActivity }
  }

  // At most two attempts are made, and only a returned `problem` leads to the second; thrown
  // errors end the run at once. The second works in the same copy, on top of the changes of the
  // first, with the problem added to its instruction.
  async function attempts(prepared: Prepared): Promise<AgentResult> {
    const first = await attempt(prepared)
    if (!first.problem) return first.result
    const second = await attempt(prepared, first.problem)
    if (second.problem) throw runError("COMPILE_FAILED", second.problem)
    return second.result
  }

  /** `problem` is what the agent could mend. */
  async function attempt(prepared: Prepared, retryReason?: string): Promise<{ result: AgentResult; problem?: string }> {
    const { run, signal } = prepared
    await update(run, retryReason ? { phase: "fixing", attempts: 2 } : { phase: "agent", attempts: 1 })
    const prompt = buildAgentInstruction(prepared.instruction, retryReason)
    const result = await invoke(run, { ...prepared, prompt }, tools)
    assertNotCancelled(signal)
    // An answer in which no item is valid ends the run; it is not given back to the agent as
    // something to mend.
    if (!result.answers.length) throw runError("AGENT_OUTPUT_INVALID")

    await update(run, { phase: "applying" })
    try {
      await apply(prepared)
    } catch (error) {
      // Only a change that was refused as invalid is reported back to the agent. Other errors
      // while applying, such as a cancellation, end the run.
      if (codeOf(error) !== "APPLY_INVALID") throw error
      return { result, problem: messageOf(error) }
    }
    // The focus is that of the first answer that has one, even if several notes name a place.
    if (run.applied) return { result, problem: await compileChange(prepared, result.answers.find(a => a.focus)?.focus) }
    // "done" with nothing applied contradicts itself and fails the run. If all the answers are
    // "wontfix", an unchanged work is a proper result and needs no compile.
    if (result.answers.some(({ status }) => status === "done")) throw runError("NO_CHANGES")
    return { result }
  }

  async function compileChange({ run, signal, beforeRef }: Prepared, focus?: FocusPlace) {
    const { jobId, noteIds } = run
    await update(run, { phase: "compiling", focus })
    assertNotCancelled(signal)
    // Comes back once the compile has been started, and `ended` settles later. That leaves time to
    // pass on a cancellation or store the focus while it is running.
    const { ended } = await startCompile(jobId, tools, { beforeRef })
    run.compiled = true
    // A cancellation of a moment ago found no task yet.
    if (signal.aborted) await tools.service.cancel(jobId).catch(() => {})
    else if (focus) await writeJobFocus(jobId, focus, { afterCompile: true, noteIds }).catch(() => {})
    const job = await ended
    // Tested before the result is judged, or a cancelled compile could be taken for a problem and
    // sent to the agent for a second attempt.
    if (signal.aborted || job.status === "cancelled") throw runError("CANCELLED")
    return compileProblem(job)
  }

  async function succeed({ run, beforeRef, expected }: Prepared, { answers, unanswered }: AgentResult) {
    const { jobId, applied = false } = run
    // These notes were claimed as "working" at the start. They go back to "queued" so that they do
    // not stay claimed by a finished run.
    const returned = unanswered.map(id => ({ id, status: "queued" as const }))
    const ending: Partial<StoredRun> = {
      status: "done",
      finishedAt: tools.now().toISOString(),
      results: answers.map(({ focus, ...result }) => result),
      unanswered,
      canUndo: applied,
      // Not read anew after a change: what the user has saved during the compile is nothing that an undo may take.
      postHash: fingerprint(applied ? expected : await editableHashes(jobPath(jobId))),
    }
    // The notes and the ending of the run are handed over in one call. An error here still reaches
    // `fail`, because `execute` awaits this inside its `try`.
    await endings.answer(run, { notes: [...answers, ...returned], beforeRef, ending })
  }

  // Restores the work, then ends the run as failed or cancelled. The order matters: the final
  // status is written only when restoring has succeeded or has itself failed.
  async function fail(run: StoredRun, cause: unknown): Promise<void> {
    const thrown = codeOf(cause)
    const code = isFailureCode(thrown) ? thrown : "AGENT_FAILED"
    // A cause without a known code is logged, since the run itself will only say AGENT_FAILED.
    if (code !== thrown) console.error("Agent 处理失败：", cause)
    let error = runFailure(code, run.provider, cause)
    await update(run, { phase: "restoring" })
    try {
      // The answers may have been under way: from here on nothing of the run is to be finished.
      await endings.note(run, { name: "run" })
      const isChanged = await restoreSnapshot(run, tools)
      // A new compile is needed only if restoring changed something. It is awaited, and a problem
      // in it counts as a failed restore.
      const problem = isChanged && compileProblem(await (await startCompile(run.jobId, tools)).ended)
      if (problem) throw new Error(problem)
    } catch (reason) {
      // This replaces the first error, as a work that could not be put back matters more. The
      // status below still follows the first cause, so a cancelled run stays "cancelled" even with
      // this error.
      error = runFailure("RESTORE_FAILED", run.provider, reason)
    }
    const finishedAt = tools.now().toISOString()
    await endings.end(run, { status: code === "CANCELLED" ? "cancelled" : "failed", error, finishedAt, canUndo: false })
  }

  return { execute }
}
