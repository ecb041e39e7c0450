// The runs of agent tools that this process starts on a work's notes: start, cancel and undo. One at a time for a work.
import { randomBytes } from "node:crypto"
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"
import { isForAgents } from "../../../contracts/notes/note-origin.ts"
import type { ReviewNote } from "../../../contracts/notes/review-note.ts"
import type { AgentRun } from "../../../contracts/work/agent-run.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { readReview } from "../../notes/review-notes.ts"
import { isActive, recordFile } from "../../workspace/jobs/job-record.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { batchActive, legacyActive } from "./agent-invocation.ts"
import { createRunExecution, timelineScenes } from "./agent-run-execution.ts"
import { editableHashes, fingerprint } from "./editable-files.ts"
import { pickAgent } from "./pick-agent.ts"
import { installedCollaborators, type RunCollaborators } from "./run-collaborators.ts"
import { waitWhile } from "./run-compile.ts"
import { createRunEndings, type RunStep } from "./run-endings.ts"
import { runFailure } from "./run-failures.ts"
import { createRunStore, isOpen, type StoredRun, viewOf } from "./run-store.ts"
import { hasStep, recordedStep, takeOverStep } from "./step-record.ts"

/**
 * Manages the agent runs of a process, with at most one at a time for a work. A start checks the
 * work and its notes, records the run on disk, registers it in memory and answers, while carryOut
 * works on in the background and afterwards starts a follow-up if notes arrived meanwhile.
 * Cancelling aborts and waits for that background promise; undoing requires that the files are
 * still as the run left them. Steps recorded on disk tell a living process from a dead one, and
 * what a dead one left is finished before a start, an undo or a listing goes on.
 */
const MAX_NOTES = 50
const LISTED_MS = 24 * 60 * 60_000
/**
 * Stands in followUp for a request that named no notes; startNext then asks for all queued ones.
 */
const ALL_NOTES = "*"

/**
 * The run object is changed in place while it is carried out, which is why carryOut can read the
 * final status from it. Awaiting ended is how cancel, undo and settled wait for the background
 * work.
 */
interface ActiveRun {
  run: StoredRun
  cancel: AbortController
  ended: Promise<void>
  /** The notes that were sent meanwhile. */
  followUp: Set<string>
}

type Answer<Run = AgentRun> = { status: number; body: { run: Run; followUp?: true } }
type StartRequest = { noteIds?: unknown } | null

/**
 * The code that callers test for is the key itself unless a second one is given, as with
 * JOB_HANDOFF_BUSY, which is reported as JOB_BUSY.
 */
const conflict = (key: ErrorKey, code: string = key) => failure(key, { code, status: 409 })
const agentRunning = () => conflict("AGENT_RUNNING")

/**
 * Given collaborators replace the installed ones. The map of active runs belongs to one instance,
 * whereas legacyActive and batchActive are imported and so shared by all instances in the process.
 */
export function createAgentRuns(collaborators: Partial<RunCollaborators> = {}) {
  const tools = { ...installedCollaborators(), ...collaborators }
  const store = createRunStore(tools)
  const { latest, publish, update } = store
  const endings = createRunEndings(tools, store)
  const execution = createRunExecution(tools, update, endings)
  const active = new Map<string, ActiveRun>()
  let recovered: Promise<void> | undefined

  // Synchronous on purpose of its use: a caller can check and then claim a work with no await
  // between, so no other request gets in.
  const isTaken = (jobId: string) => active.has(jobId) || legacyActive.has(jobId) || batchActive.has(jobId)
  const isProducing = ({ id, status }: JobRecord) => tools.service.queued.has(id) || isActive(status)

  /** Makes an end of what a dead process has left of a run. One whose process lives is none of ours. */
  async function recover(jobId: string): Promise<void> {
    // With neither a recorded step nor an open run there is nothing to clear up, which spares most
    // calls the rest.
    if (!hasStep(jobId) && !(await unrecordedStep(jobId))) return
    // Asked a second time because another request may have claimed the work while the step was
    // read. The claim on the next line follows without a wait.
    if (isTaken(jobId) || (await recordedStep(jobId)).of !== "nobody" || isTaken(jobId)) return
    legacyActive.add(jobId)
    let run: StoredRun | undefined
    try {
      const step = (await takeOverStep(jobId, () => unrecordedStep(jobId))) as RunStep | undefined
      if (!step) return
      const stored = await latest(jobId)
      // The stored run is used if it is the one the step belongs to; otherwise the copy inside the
      // step serves.
      run = stored?.id === step.id ? stored : step.run
      // The compile of the dead process would still write into the work, and keep it from being queued.
      await tools.service.recoverInterruptedTasks()
      await endings.finishStep(step, run)
    } catch (cause) {
      console.error("上次的 Agent 处理未能收尾：", cause)
      // Only a run still marked as running is closed as failed here, so that it does not look busy
      // forever. For others the error is just logged.
      if (run?.status !== "running") return
      const error = runFailure("RESTORE_FAILED", run.provider, cause)
      store.hold(run)
      await update(run, { status: "failed", phase: "finished", error, canUndo: false })
    } finally {
      legacyActive.delete(jobId)
    }
  }

  // Derives a step from the stored run when no step was recorded: a running one counts as "run",
  // any other open one as "compile".
  async function unrecordedStep(jobId: string): Promise<RunStep | undefined> {
    const run = await latest(jobId)
    return run && isOpen(run) ? { id: run.id, name: run.status === "running" ? "run" : "compile", run } : undefined
  }

  /** Another workbench may have the same works. */
  async function assertNotElsewhere(jobId: string): Promise<void> {
    // Recovery comes first, so that a step still owned by another process afterwards belongs to a
    // living one.
    await recover(jobId)
    if ((await recordedStep(jobId)).of === "other") throw agentRunning()
  }

  // Resolves when the run is recorded, not when it has ended. If this instance already works on
  // the job, the notes are remembered for a following run and the answer carries followUp.
  async function start(jobId: string, body?: StartRequest): Promise<Answer> {
    await assertNotElsewhere(jobId)
    if (batchActive.has(jobId)) throw agentRunning()
    if (!tools.canRunAgent()) {
      const nextActions = [{ action: "copy-for-agent" }]
      throw refusal("AGENT_NOT_IN_EDITION", { code: "CHANNEL_UNSUPPORTED", nextActions })
    }
    const job = await tools.getJob(jobId)
    const { noteIds } = body ?? {}
    // Without a list the value stays undefined, which later means every queued note. From a list,
    // only strings are kept, at most 50: ["n1", 7] becomes ["n1"].
    const wanted = Array.isArray(noteIds) ? noteIds.filter(id => typeof id === "string").slice(0, MAX_NOTES) : undefined
    const current = active.get(jobId)
    if (current) {
      for (const id of wanted?.length ? wanted : [ALL_NOTES]) current.followUp.add(id)
      return { status: 202, body: { run: viewOf(current.run), followUp: true } }
    }

    const notes = await notesToWorkOn(job, wanted)
    const { provider, model } = await pickAgent(await tools.getSettings(), tools.inspectAgentCli)
    const startedAt = tools.now().toISOString()
    // The id is the start time in UTC reduced to its 14 digits from year to second, plus six hex
    // digits, which keep apart runs started within the same second.
    const run: StoredRun = {
      id: `${startedAt.replace(/\D/g, "").slice(0, 14)}-${randomBytes(3).toString("hex")}`,
      jobId,
      title: job.title || jobId,
      provider,
      status: "running",
      phase: "preparing",
      noteIds: notes.map(({ id }) => id),
      scenes: await noteScenes(jobId, notes),
      startedAt,
      updatedAt: startedAt,
      attempts: 0,
    }
    // From here to the registration nothing may wait.
    if (isTaken(jobId)) throw agentRunning()
    const cancel = new AbortController()
    // The step is recorded before the run is published, so a process that dies in between still
    // leaves something for recover to find.
    const recorded = endings.note(run, { name: "run" }).then(() => publish(run))
    // If the recording fails, the second handler frees the work again, and the caller of start
    // gets the error through its own await below.
    const ended = recorded.then(
      () => carryOut(run, cancel.signal, model),
      () => release(jobId),
    )
    active.set(jobId, { run, cancel, ended, followUp: new Set() })
    legacyActive.add(jobId)
    // Taken before the wait, because carryOut may already be changing the run when recorded
    // resolves.
    const view = viewOf(run)
    await recorded
    return { status: 202, body: { run: view } }
  }

  // Refuses in order a work that is being produced, one without project.json, and a request for
  // which no queued note meant for agents is left.
  async function notesToWorkOn(job: JobRecord, wanted?: string[]): Promise<ReviewNote[]> {
    if (isProducing(job)) throw conflict("JOB_HANDOFF_BUSY", "JOB_BUSY")
    if (!(await isFile(join(jobPath(job.id), "project.json")))) {
      throw conflict("JOB_NOT_PLAYABLE")
    }
    const { notes } = await readReview(job.id)
    const isWanted = ({ id }: ReviewNote) => !wanted || wanted.includes(id)
    const queued = notes.filter(note => note.status === "queued" && isForAgents(note) && isWanted(note))
    if (!queued.length) throw conflict("NO_HANDED_NOTES", "NO_NOTES")
    return queued
  }

  async function carryOut(run: StoredRun, signal: AbortSignal, model?: string): Promise<void> {
    const { jobId } = run
    try {
      await execution.execute(run, signal, model)
    } catch (cause) {
      // Whatever execute throws ends as a failed run, so that the run does not stay open.
      console.error("Agent 处理失败：", cause)
      const error = runFailure("AGENT_FAILED", run.provider, cause)
      await endings.end(run, { status: "failed", error, finishedAt: tools.now().toISOString() })
    }
    // Read before release, which deletes the entry. Notes sent during a run that did not end as
    // done start nothing.
    const { followUp } = active.get(jobId)!
    release(jobId)
    // When it is refused, the notes stay queued and the page offers to start.
    if (run.status === "done" && followUp.size) startNext(jobId, followUp).catch(() => {})
  }

  function release(jobId: string): void {
    active.delete(jobId)
    legacyActive.delete(jobId)
  }

  async function startNext(jobId: string, followUp: Set<string>): Promise<void> {
    // The compile's task goes on after the picture is ready, for as long as the sound takes.
    await waitWhile(() => tools.service.queued.has(jobId), tools.compileTimeoutMs)
    // One request for all notes outweighs the single ids collected beside it.
    await start(jobId, followUp.has(ALL_NOTES) ? {} : { noteIds: [...followUp] })
  }

  // Without an active run this still answers 200, with the latest stored run or null. A run in
  // another living process can only be refused, since its abort controller is not here.
  async function cancel(jobId: string): Promise<Answer<AgentRun | null>> {
    const current = active.get(jobId)
    if (!current) await recover(jobId)
    if (!current && (await recordedStep(jobId)).of === "other") {
      throw conflict("TASK_OTHER_SESSION_BUSY")
    }
    current?.cancel.abort()
    // A task that cannot be ended is waited for: the run is cancelled after it.
    if (current?.run.phase === "compiling") await tools.service.cancel(jobId).catch(() => {})
    // Waiting for the end lets the answer show the final state, with the files already taken back.
    await current?.ended
    const run = current?.run ?? (await latest(jobId))
    return { status: 200, body: { run: run ? viewOf(run) : null } }
  }

  // The answer comes with 202, since compiling the restored work may still go on. The work is
  // claimed for as long as the checks and the restoring take.
  async function undo(jobId: string): Promise<Answer> {
    await assertNotElsewhere(jobId)
    const run = await latest(jobId)
    if (run?.status !== "done" || !run.canUndo) throw conflict("NOTHING_TO_UNDO")
    // It has said that it is done, and is only clearing its copy away.
    if (active.has(jobId)) return active.get(jobId)!.ended.then(() => undo(jobId))
    if (isTaken(jobId)) throw conflict("AGENT_UNDO_RUNNING", "AGENT_RUNNING")
    legacyActive.add(jobId)
    try {
      if (isProducing(await tools.getJob(jobId))) throw conflict("JOB_UNDO_BUSY", "JOB_BUSY")
      await assertAsLeft(run)
      return { status: 202, body: { run: await endings.undo(run, tools.now().toISOString()) } }
    } finally {
      legacyActive.delete(jobId)
    }
  }

  async function assertAsLeft({ id, jobId, postHash }: StoredRun): Promise<void> {
    const { step, of } = await recordedStep(jobId)
    // An undo that failed on its way, as on a full disk, goes on where it stopped.
    if (of === "this" && step?.id === id && step.name === "undo") return
    // The hash stored at the end of the run must match the files now; any later save makes them
    // differ, and an undo would then overwrite it.
    if (fingerprint(await editableHashes(jobPath(jobId))) === postHash) return
    throw conflict("CHANGED_SINCE")
  }

  async function list(): Promise<AgentRun[]> {
    // The promise is kept, so calls arriving together share one sweep over all works.
    recovered ??= recoverAll()
    await recovered
    const isRecent = ({ finishedAt, updatedAt }: AgentRun) =>
      +tools.now() - Date.parse(finishedAt ?? updatedAt) <= LISTED_MS
    // Open runs are looked at on every call, as their process may have died since the sweep. A
    // running one is listed whatever its age.
    const runs = (await store.all()).map(run => (isOpen(run) ? settledRun(run) : run))
    return (await Promise.all(runs)).filter(run => run.status === "running" || isRecent(run)).map(viewOf)
  }

  /** Another workbench may die while this one lives. */
  async function settledRun(run: StoredRun): Promise<StoredRun> {
    await recover(run.jobId)
    // Read again, because recovery may have changed the stored run.
    return (await latest(run.jobId)) ?? run
  }

  async function recoverAll(): Promise<void> {
    // A jobs folder that cannot be read counts as empty. Works are recovered one after another.
    for (const jobId of await readdir(jobsDir()).catch(() => [])) if (hasStep(jobId)) await recover(jobId)
  }

  const isRunning = async (jobId: string) => active.has(jobId) || (await recordedStep(jobId)).of === "other"
  const settled = async (jobId: string) => active.get(jobId)?.ended
  return { start, cancel, undo, list, isRunning, settled }
}

/**
 * Gives scene numbers from 1 in film order, each once: with scenes tide and moon and two notes on
 * moon the result is [2].
 */
async function noteScenes(jobId: string, notes: ReviewNote[]): Promise<number[]> {
  const scenes = await timelineScenes(jobId)
  return scenes.flatMap(({ id }, index) => (notes.some(({ sceneId }) => sceneId === id) ? [index + 1] : []))
}

export type AgentRuns = ReturnType<typeof createAgentRuns>

let ofThisProcess: AgentRuns | undefined

/**
 * One instance for the process, so that the routes and assertNoAgentRun see the same active runs.
 */
export function agentRuns(): AgentRuns {
  ofThisProcess ??= createAgentRuns()
  return ofThisProcess
}

/** Refuses while an agent changes the work. */
export async function assertNoAgentRun(jobId: string): Promise<void> {
  if (await agentRuns().isRunning(jobId)) throw agentRunning()
}

export async function agentRunRoute(route: string, jobId: string, body?: StartRequest, runs = agentRuns()) {
  if (route === "POST /api/jobs/:id/agent-run/cancel") return runs.cancel(jobId)
  if (route === "POST /api/jobs/:id/agent-run/undo") return runs.undo(jobId)
  if (route !== "POST /api/jobs/:id/agent-run") throw failure("ROUTE_UNKNOWN", { status: 404 })

  // The sources of these works lie in the user's own project, where no copy can stand in for them.
  const job = await readJson<JobRecord>(recordFile(jobId)).catch(() => null)
  // An unreadable record arrives as null, and the kind decided from it must be "own" for the run
  // to start. Cancel and undo were answered above without this check.
  const kind = workKind(job)
  if (kind === "video-file") throw failure("SOURCE_VIDEO_AGENT_COPY", { status: 400 })
  if (kind !== "own") throw failure("EXTERNAL_REMOTION_AGENT_COPY", { status: 400 })
  return runs.start(jobId, body)
}
