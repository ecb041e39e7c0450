// A production as any session makes it: in a process of its own, which a terminal's Ctrl-C reaches only through here.

import { setTimeout as delay } from "node:timers/promises"
import { errorSaying, sentenceOf } from "../contracts/failure.ts"
import type { JobRecord } from "../contracts/work/job.ts"
import { processingOwnerAlive } from "../service/base/processes/processing-lock.ts"
import { findingsInMessage } from "../service/scenes/code/scene-code-invalid.ts"
import { jobService } from "../service/tasks/job-service.ts"
import { getJob } from "../service/workspace/jobs/job-store.ts"
import { stageLine } from "./findings.ts"
import { say } from "./language.ts"
import { tell } from "./service-log.ts"

const SIGNALS = { SIGINT: 130, SIGTERM: 143, SIGHUP: 129 }
const LOOK_EVERY_MS = 10

export async function runProduction(id: string, { compileOnly = false } = {}): Promise<JobRecord> {
  await jobService.recoverInterruptedTasks()
  if (await processingOwnerAlive()) {
    console.error(say("另一个视频正在制作，完成后接着做这一个。", "Another video is being made. This one follows it."))
  }

  const line = progressLine()
  const unsubscribe = jobService.subscribe(({ jobId, type, message = "", progress }) => {
    if (jobId === id && type === "progress" && progress)
      line.show((progress as { percent: number }).percent, stageLine(message))
  })
  const startedAt = new Date().toISOString()
  const release = cancelOnSignal(id)
  try {
    await jobService.enqueue(id, { fromStoryboard: true, compileOnly })
    while (jobService.queued.has(id)) await delay(LOOK_EVERY_MS)
  } finally {
    line.end()
    unsubscribe()
    release()
  }
  const job = await getJob(id)
  // An export of a video file that could not begin leaves the work as it was, with its earlier film.
  if (job.lastExportError && job.lastExportError.at >= startedAt) {
    const { message } = job.lastExportError
    throw errorSaying(message, { code: "VIDEO_EXPORT_PREFLIGHT_FAILED", ...sentenceOf(job.lastExportError) })
  }
  if (job.status !== (compileOnly ? "compiled" : "done")) throw failureOf(job)
  return job
}

/** The exit code tells of the signal. A second one ends this process at once, and its task sees to itself. */
function cancelOnSignal(id: string): () => void {
  const cancel = (signal: NodeJS.Signals) => {
    process.exitCode = SIGNALS[signal as keyof typeof SIGNALS]
    jobService.cancel(id).catch(error => tell(error.message))
  }
  const signals = Object.keys(SIGNALS) as NodeJS.Signals[]
  for (const signal of signals) process.once(signal, cancel)
  return () => {
    for (const signal of signals) process.off(signal, cancel)
  }
}

/** What a task says of scene code crosses from its process as text. */
function failureOf({ error, errorDetail, stage, stageKey }: JobRecord): Error {
  // One that was cancelled or interrupted has no error: its stage tells it.
  if (!error && stageKey) return errorSaying(stage, { errorKey: `stage_${stageKey}` })
  const message: string = error || stage
  const errors = findingsInMessage(message)
  if (errors.length) return errorSaying(message, { code: "SCENE_CODE_INVALID", errors })
  const { code, component, engine } = errorDetail ?? {}
  return errorSaying(message, { code, component, engine, ...sentenceOf(errorDetail) })
}

/** One line that renews itself on a terminal; in a log, a line for each new step. */
function progressLine() {
  const { stderr } = process
  let last = ""
  return {
    show(percent: number, message: string) {
      if (stderr.isTTY) stderr.write(`\r\x1b[K${String(percent).padStart(3)} %  ${message}`)
      else if (message !== last) stderr.write(`${String(percent).padStart(3)} %  ${message}\n`)
      last = message
    },
    end() {
      if (stderr.isTTY && last) stderr.write("\r\x1b[K")
    },
  }
}
