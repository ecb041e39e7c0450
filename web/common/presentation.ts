// The page's side of opening a work at a second and confirming it: which request this window follows, and the reports
// about it. A report is only a fact. Nobody waits for it, and playback never depends on it.
import { thousandths } from "../../contracts/thousandths.ts"

const ID = /^[a-zA-Z0-9_-]{1,100}$/
const MAX_AGE_MS = 120_000

interface Expectation {
  requestId: string
  seconds: number | null
  at: number
  /** Set by a player once it has sent the second to its picture. */
  dispatched?: boolean
}

type ReportFields = Record<string, string | number | null | undefined>
type Sender = (jobId: string, query: string) => unknown

const expectations = new Map<string, Expectation>()
let sender: Sender | undefined

const isId = (value: unknown): value is string => typeof value === "string" && ID.test(value)

export function configurePresentationReporter(report: Sender | undefined): void {
  sender = report
}

export function reportPresentation(jobId: string, fields: ReportFields): void {
  const send = sender
  if (!send || !isId(jobId)) return
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(fields)) {
    if (value === null || value === undefined || value === "") continue
    query.set(name, String(typeof value === "number" ? thousandths(value) : value))
  }
  // No timer: a tab in the background would hold the report back for a second or more.
  Promise.resolve()
    .then(() => send(jobId, query.toString()))
    .catch(() => {})
}

export function expectPresentation(request: {
  jobId: string
  requestId?: unknown
  seconds?: number | null
  now?: number
}): boolean {
  const { jobId, requestId, seconds, now = Date.now() } = request
  if (!isId(jobId) || !isId(requestId)) return false
  for (const [otherId, other] of expectations) {
    if (other.requestId !== requestId) supersedePresentation(otherId)
  }
  expectations.set(jobId, { requestId, seconds: Number.isFinite(seconds) ? (seconds as number) : null, at: now })
  return true
}

export function pendingPresentation(jobId: string, now = Date.now()): Expectation | null {
  const expectation = expectations.get(jobId)
  if (expectation && now - expectation.at <= MAX_AGE_MS) return expectation
  expectations.delete(jobId)
  return null
}

export function supersedePresentation(jobId: string, fields: ReportFields = {}): void {
  const expectation = expectations.get(jobId)
  if (!expectation) return
  expectations.delete(jobId)
  const { requestId, seconds } = expectation
  reportPresentation(jobId, { level: "received", ...fields, state: "superseded", requestId, target: seconds })
}
