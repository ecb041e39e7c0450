// Runs the compiled scenes of a work once more, in a process of its own, while the work is played already. Every compile
// has its token and every check its own: what does not carry the work's present tokens changes nothing.

import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { join } from "node:path"
import { codeOf, refusal } from "../../contracts/failure.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { fieldsOf, listOf } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { Verification, VerificationWorker } from "../../contracts/work/job-reports.ts"
import { messageOf, readJson, writeJson } from "../base/common.ts"
import { appDir, publicDir } from "../base/disk/paths.ts"
import { birth, entryAlive } from "../base/processes/process-tree.ts"
import { taskPeer, utilityWorker } from "../base/processes/task-peer.ts"
import type { SmokeOptions } from "../render/smoke/scene-runtime-smoke.ts"
import { jobPath, mutateJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { connectRenderWorker, type LaunchedProcess, spawnUnregistered, taskLauncher } from "./task-launch.ts"

/**
 * Can be replaced, so that the path around it runs without drawing scenes. The answer is spread
 * into the saved verification; ok and runtimeChecked decide its status, and a rejection becomes a
 * failed check.
 */
type Smoke = (project: VideoProject, options: SmokeOptions) => Promise<Record<string, unknown>>

/**
 * A check that no signal reaches notices a new compile after about this long, plus the time of one
 * read.
 */
const POLL_MS = 100
const cancelled = () => refusal("VERIFICATION_CANCELLED")

const now = () => new Date().toISOString()

/** Before a production changes any compiled file. Ends the check of the compile before. */
export async function beginJobVerification(id: string, { verify = true }: { verify?: boolean } = {}) {
  // Drawn even when no check is wanted, since the changed token is what makes the earlier check
  // outdated.
  const compilationToken = randomUUID()
  const verification: Verification | null = verify
    ? {
        status: "pending",
        compilationToken,
        runToken: randomUUID(),
        runtimeErrors: [],
        checkedScenes: [],
        runtimeChecked: false,
        checkedAt: null,
        requestedAt: now(),
      }
    : null
  let previous: VerificationWorker | undefined
  await mutateJob(id, job => {
    // Taken from the very record that this change replaces; afterwards the entry is gone from the
    // work.
    previous = workerOf(job)
    // Findings about the old picture must not stand beside the new one.
    const cleared = { runtimeErrors: null, summary: null, compilationReport: null }
    return { ...job, status: "running", compilationToken, verification, ...cleared }
  })
  // The new tokens are saved by now, so a worker that is not reached can no longer write its
  // result. That is why a failure here is a warning and does not stop the production.
  try {
    if (previous) stop(previous)
  } catch (error) {
    console.warn("旧检查已作废，但进程身份检查未完成：", (error as Error).message)
  }
  return { compilationToken, verification }
}

/**
 * Gives the worker only if it was entered for the present compile and the present check.
 */
function workerOf({ verification, compilationToken }: JobRecord): VerificationWorker | undefined {
  const worker = verification?.worker
  const isCurrent = worker?.runToken === verification?.runToken && worker?.compilationToken === compilationToken
  return isCurrent ? worker : undefined
}

function stop(worker: VerificationWorker): void {
  // One that is still starting will see the new compile by itself.
  if (!worker.birth || !entryAlive(worker)) return
  try {
    process.kill(worker.pid, "SIGTERM")
  } catch (error) {
    // The process ended between the look and the signal, which is what was wanted.
    if (codeOf(error) !== "ESRCH") throw error
  }
}

/** Starts the check of a compiled work and does not wait for it. */
export async function scheduleJobVerification(id: string, compilationToken: string): Promise<JobRecord> {
  const drawsInShell = await isDrawnInShell()
  const peer = taskPeer()
  // A task, or a process that belongs to the shell, leaves the start to its parent, so the checker
  // is not a child of a process about to end. An open channel alone is not enough. The work
  // answered here does not show a worker yet.
  if (peer.send && peer.connected && (process.env.PXN_TASK_TMP || drawsInShell || utilityWorker())) {
    const message = { type: "schedule-verification", id, compilationToken }
    // Waits until the message is handed over, because the caller may close its channel right
    // afterwards. A failed send rejects and is not recorded in the work.
    await new Promise<void>((resolve, reject) => {
      peer.send!(message, error => (error ? reject(error) : resolve()))
    })
    return readStoredJob(id)
  }

  // A change that answers null yields no work, so the one that was looked at is kept for the
  // return.
  let current!: JobRecord
  const changed = await mutateJob(id, async job => {
    current = job
    const { verification } = job
    const isDue = job.compilationToken === compilationToken && job.status === "compiled"
    if (!isDue || verification?.status !== "pending") return null
    // A live worker keeps the check. If it has gone while the check is still pending, another may
    // start with the same run token.
    if (verification.worker && entryAlive(verification.worker, Date.parse(job.updatedAt))) return null
    const run = { id, compilationToken, runToken: verification.runToken }
    try {
      const child = await startWorker(run, drawsInShell)
      if (child.pid !== undefined) return withWorker(job, run, child.pid)
      child.once("spawn", () => recordWorker(run, child.pid!))
      return null
    } catch (error) {
      // A failed start fails the check and not the work: the job stays compiled and can be played.
      return { ...job, verification: { ...verification, ...failureOf(error), checkedAt: now() } }
    }
  })
  return changed ?? current
}

async function isDrawnInShell(): Promise<boolean> {
  return (await import("../render/renderer/electron-renderer.ts")).isElectronRenderer()
}

/**
 * What a worker has to carry to be allowed to write. isCurrent compares both tokens with the
 * stored work.
 */
interface Run {
  id: string
  compilationToken: string
  runToken: string
}

/**
 * Needs a work that has a verification. The birth stays empty until the worker enters itself, and
 * stop sends no signal before that.
 */
function withWorker(job: JobRecord, { compilationToken, runToken }: Run, pid: number, birth = ""): JobRecord {
  const worker: VerificationWorker = { pid, birth, group: false, kind: "verification", compilationToken, runToken }
  return { ...job, verification: { ...job.verification!, worker } }
}

/** For a start by the desktop shell, which tells the process id later. By then the check may have begun. */
function recordWorker(run: Run, pid: number): void {
  // Only while pending: over a running check this would replace the birth that the worker saved
  // with an empty one, and stop would then pass it by.
  mutateJob(run.id, job => (isCurrent(job, run, ["pending"]) ? withWorker(job, run, pid) : null)).catch(logUnsaved)
}

const logUnsaved = (error: unknown) => console.error("画面检查结果未能保存：", error)

async function startWorker(run: Run, drawsInShell: boolean): Promise<LaunchedProcess> {
  const entry = join(appDir(), "dist", "service", "tasks", "job-verification-worker.js")
  const args = [run.id, run.compilationToken, run.runToken]
  const launcher = taskLauncher()
  const child = launcher
    ? launcher({ entry, args, env: { ...process.env }, kind: "verification", stderr: false })
    : spawnWorker([entry, ...args], drawsInShell)
  // May be called more than once, for an error and then an exit. The first outcome saved leaves
  // the check neither pending nor running, so finish ignores the next.
  const fail = (error: unknown) => void finish(run, failureOf(error)).catch(logUnsaved)
  // Rejects if the process cannot be started, so that scheduleJobVerification records the failure
  // itself. A launcher's child is not waited for, since its process id may come later.
  if (!launcher) await once(child as never, "spawn")
  child.on("error", fail)
  child.once("exit", (code, signal) => {
    // A worker that exits with 0 has dealt with its result itself. Otherwise the reason is the
    // signal, such as SIGKILL, or the exit code, such as 1.
    if (code !== 0) fail(refusal("VERIFICATION_EXITED", { params: { reason: signal ?? Number(code) } }))
  })
  try {
    if (drawsInShell) connectRenderWorker(child)
  } catch (error) {
    // The start counts as failed from here on, so its process must not go on checking.
    child.kill("SIGKILL")
    throw error
  }
  // Lets the scheduling process end while the check goes on.
  child.unref()
  return child
}

function spawnWorker(args: string[], drawsInShell: boolean): LaunchedProcess {
  const child = spawnUnregistered(process.execPath, args, {
    env: { ...process.env, SORVANE_PLAIN_RUNTIME: "1" },
    detached: true,
    stdio: drawsInShell ? ["ignore", "ignore", "ignore", "ipc"] : "ignore",
    serialization: "advanced",
  })
  // An open channel would keep this process alive even though the child itself is unreferenced.
  child.channel?.unref()
  return child as LaunchedProcess
}

/** The check itself, in its worker. Answers the work as saved, or null when its picture is another by now. */
export async function runJobVerification(
  id: string,
  compilationToken: string,
  runToken: string,
  { signal, smoke = smokeProject }: { signal?: AbortSignal; smoke?: Smoke } = {},
): Promise<JobRecord | null> {
  const run = { id, compilationToken, runToken }
  const startedAt = performance.now()
  const cancellation = new AbortController()
  const cancel = () => cancellation.abort(cancelReason(signal!))
  // A signal that is already aborted sends no event any more.
  if (signal?.aborted) cancel()
  signal?.addEventListener("abort", cancel, { once: true })
  let poll: NodeJS.Timeout | undefined
  try {
    const job = await mutateJob(id, job => {
      // Claims the check by moving it from pending to running. A second worker with the same
      // tokens finds it running and ends without a result.
      if (cancellation.signal.aborted || !isCurrent(job, run, ["pending"])) return null
      const started = withWorker(job, run, process.pid, birth(process.pid))
      return { ...started, verification: { ...started.verification!, status: "running", startedAt: now() } }
    })
    if (!job) return null

    poll = pollForNewCompile(run, cancellation)
    // A check that throws becomes a failed result here, so the worker still saves it and exits
    // with 0.
    const result = await check(id, cancellation.signal, smoke).catch(failureOf)
    // Rounded to whole milliseconds and given in seconds: 1534.4 ms becomes 1.534.
    const durationSeconds = Math.round(performance.now() - startedAt) / 1000
    // Awaited here so that the poll and the listener are removed only after the result has been
    // saved or refused.
    return await finish(run, { ...result, durationSeconds })
  } finally {
    clearInterval(poll)
    signal?.removeEventListener("abort", cancel)
  }
}

/** A cancel without a reason carries the platform's own, which says nothing to a reader. */
function cancelReason({ reason }: AbortSignal): unknown {
  return reason instanceof DOMException && reason.name === "AbortError" ? cancelled() : reason
}

/**
 * The caller names the statuses it may change: pending to claim a check, pending or running to
 * finish it. A work without a verification has no run token to match, so its status is not read.
 */
function isCurrent(job: JobRecord, { compilationToken, runToken }: Run, statuses: string[]): boolean {
  const { verification } = job
  const hasTokens = job.compilationToken === compilationToken && verification?.runToken === runToken
  return hasTokens && job.status === "compiled" && statuses.includes(verification.status)
}

/**
 * Reaches the workers that stop does not signal, such as one whose birth was not yet saved when
 * the new compile began.
 */
function pollForNewCompile(run: Run, cancellation: AbortController): NodeJS.Timeout {
  let isReading = false
  return setInterval(async () => {
    // A read may take longer than the interval, and two should not overlap.
    if (isReading) return
    isReading = true
    try {
      const { status, compilationToken, verification } = await readStoredJob(run.id)
      const hasTokens = compilationToken === run.compilationToken && verification?.runToken === run.runToken
      if (!hasTokens || status !== "compiled") cancellation.abort(refusal("VERIFICATION_OUTDATED"))
    } catch (error) {
      // A work that cannot be read ends the check as well, with the read error as its reason.
      cancellation.abort(error)
    } finally {
      isReading = false
    }
  }, POLL_MS)
}

async function check(id: string, signal: AbortSignal, smoke: Smoke) {
  const jobDir = jobPath(id)
  const project = await readJson(join(jobDir, "project.json"))
  signal.throwIfAborted()
  const result = await smoke(project, { jobId: id, jobDir, publicDir: publicDir(), signal })
  // The status comes last and so wins over one in the result. Being ok is not enough: with
  // runtimeChecked false nothing was proven, and the check fails.
  return { ...result, status: result.ok && result.runtimeChecked === true ? "passed" : "failed" }
}

const smokeProject: Smoke = async (project, options) =>
  (await import("../render/smoke/scene-runtime-smoke.ts")).smokeSceneCodeProject(project, options)

/**
 * Puts an error into the form of a result. Scenes and errors that it carries are kept, and an
 * error without a code gets the general one; a missing project.json keeps its ENOENT.
 */
function failureOf(error: unknown) {
  const { runtimeErrors, checkedScenes } = fieldsOf(error)
  return {
    status: "failed" as const,
    runtimeChecked: false,
    runtimeErrors: listOf(runtimeErrors),
    checkedScenes: listOf(checkedScenes),
    error: {
      code: codeOf(error) || "SCENE_RUNTIME_SMOKE_UNAVAILABLE",
      message: messageOf(error),
    },
  }
}

function finish(run: Run, result: object): Promise<JobRecord | null> {
  return mutateJob(run.id, async job => {
    // Pending is allowed too, for a worker that ended before it could claim the check. With other
    // tokens, or once an outcome is saved, nothing is written.
    if (!isCurrent(job, run, ["pending", "running"])) return null
    const verification: Verification = { ...job.verification!, ...result, checkedAt: now() }
    const { runtimeErrors, runtimeChecked } = verification
    // A work without a summary keeps none; the report then falls back on a summary of its own.
    const summary = job.summary && { ...job.summary, runtimeErrors, runtimeChecked }
    const report = job.compilationReport
    const compilationReport = report && {
      ...report,
      summary: summary ?? (report.summary && { ...report.summary, runtimeErrors, runtimeChecked }),
      sceneCode: { ...report.sceneCode, runtime: verification },
    }
    // Comes after the test of the tokens, so an outdated check leaves the report of a newer
    // compile alone.
    if (report) await writeJson(join(jobPath(run.id), "compile-report.json"), compilationReport)
    return { ...job, verification, runtimeErrors, summary, compilationReport }
  })
}

/** The main of the worker process. */
export async function verificationMain(args: string[], smoke?: Smoke): Promise<void> {
  // The same order in which startWorker puts them.
  const [id, compilationToken, runToken] = args
  const cancellation = new AbortController()
  // Leads to an orderly end in which the cancellation is saved as the reason. A second SIGTERM
  // meets no listener and ends the process at once.
  process.once("SIGTERM", () => cancellation.abort(cancelled()))
  try {
    await runJobVerification(id, compilationToken, runToken, { signal: cancellation.signal, smoke })
  } catch (error) {
    // A failed check does not arrive here, but a work that cannot be read or saved does. The exit
    // code of 1 then makes the starting process try to record the failure.
    console.error(error)
    process.exitCode = 1
  }
  // Without an argument, exit keeps the code set above.
  if (utilityWorker()) process.exit()
  if (process.connected && (await isDrawnInShell())) process.disconnect()
}
