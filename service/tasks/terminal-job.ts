// When a work has come to rest, whichever session produces it.
import type { JobRecord } from "../../contracts/work/job.ts"
import { getJob } from "../workspace/jobs/job-store.ts"

export const TERMINAL: ReadonlySet<string> = new Set([
  "done",
  "compiled",
  "error",
  "cancelled",
  "interrupted",
  "storyboard",
])
/**
 * Events may be missed or never come, so the record is read again at this pace whatever happens.
 */
const POLL_MS = 100
/**
 * Node replaces a longer delay with one millisecond, which would end a very long wait almost at
 * once.
 */
const MAX_TIMER_MS = 2 ** 31 - 1

export interface WaitOptions {
  jobId: string
  timeoutMs: number
  readJob?: (id: string) => Promise<JobRecord>
  /** Events only make the wait answer sooner: what counts is the record. */
  subscribe?: (listener: (event: { jobId: string }) => void) => () => void
  waitFor?: "compiled" | "verified"
}

export interface WaitResult {
  job: JobRecord
  timedOut: boolean
  verificationUnavailable?: { code: string; message: string }
}

export function waitForTerminalJob({
  jobId,
  timeoutMs,
  readJob = getJob,
  subscribe = () => () => {},
  waitFor = "compiled",
}: WaitOptions): Promise<WaitResult> {
  return new Promise((resolve, reject) => {
    // With no time to wait, the first read is already the last and answers either way.
    let hasExpired = timeoutMs <= 0
    let isSettled = false
    let isLooking = false
    // A wish that comes during a read leads to one more read after it, however many came: reads
    // never overlap.
    let isWanted = false

    const settle = (answer: () => void) => {
      if (isSettled) return
      isSettled = true
      clearInterval(poll)
      clearTimeout(timer)
      unsubscribe()
      answer()
    }
    const look = async () => {
      isWanted = true
      if (isLooking) return
      isLooking = true
      while (isWanted && !isSettled) {
        isWanted = false
        // Taken before the read. If time runs out meanwhile, `expire` asks for one more read, so
        // the timeout is answered from a record read after the deadline.
        const isLast = hasExpired
        try {
          const job = await readJob(jobId)
          const ready = readiness(job, waitFor)
          if (ready || isLast) settle(() => resolve({ job, timedOut: !ready, ...ready }))
        } catch (error) {
          settle(() => reject(error))
        }
      }
      isLooking = false
    }
    const expire = () => {
      hasExpired = true
      void look()
    }

    const poll = setInterval(look, POLL_MS)
    const timer = setTimeout(expire, Math.min(timeoutMs, MAX_TIMER_MS))
    const unsubscribe = subscribe(event => {
      if (event.jobId === jobId) void look()
    })
    // Stays last: a `readJob` that throws at once settles right here, and `settle` needs `poll`,
    // `timer` and `unsubscribe`.
    void look()
  })
}

/** What the answer adds when the work is ready; nothing while it is not. */
function readiness({ status, verification }: JobRecord, waitFor: string): Partial<WaitResult> | undefined {
  if (!TERMINAL.has(status)) return undefined
  const isPlayable = status === "compiled" || status === "done"
  // A work that failed or stopped has no picture to check, so it ends a wait for "verified" too.
  if (waitFor === "compiled" || !isPlayable) return {}
  if (verification?.status === "passed" || verification?.status === "failed") return {}
  // A check without a result yet keeps the wait going.
  if (verification) return undefined
  const message = "这个任务没有运行时检查记录，无法确认已检查；重新编译后再等待 verified。"
  return { verificationUnavailable: { code: "VERIFICATION_UNAVAILABLE", message } }
}
