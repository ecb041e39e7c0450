// Requests that may be repeated: the same request never makes a second work, whichever session it reaches.
import { mkdir, readFile, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { failure, refusal } from "../../contracts/failure.ts"
import { isRecord } from "../../contracts/values.ts"
import { sha256 } from "../base/disk/digest.ts"
import { withFileLock } from "../base/disk/file-lock.ts"
import { replaceFileSync } from "../base/disk/replace-file.ts"
import { createNoted } from "./cut-off-requests.ts"

export { contentFingerprint as requestFingerprint } from "../base/common.ts"
export { recoverInterruptedTasks, releaseEndedTaskRegistration } from "./interrupted-tasks.ts"
export { waitForTerminalJob } from "./terminal-job.ts"

/**
 * The fingerprint stands for the content of the request. A repeat must bring the same one, or none
 * if the first had none.
 */
export interface Submission {
  requestId: string
  fingerprint?: string
  /** Runs at most once for a request id; answers the new work or its id. */
  create: () => Promise<string | { id: string }> | string | { id: string }
}

/**
 * When `created` is false, `jobId` is that of the work made by the earlier request.
 */
export interface SubmissionResult {
  jobId: string
  created: boolean
}

/** Through the job service of this process, whose listeners hear of it. */
export async function submitIdempotent(submission: Submission): Promise<SubmissionResult> {
  const { jobService } = await import("./job-service.ts")
  return jobService.submitIdempotent(submission)
}

/** The older form of an entry, a text, has no fingerprint. */
type Requests = Record<string, string | { jobId: string; fingerprint: string }>

/**
 * The limit is inclusive and counts UTF-16 units; an empty text never passes.
 */
const isText = (value: unknown, limit = Number.POSITIVE_INFINITY): value is string =>
  typeof value === "string" && value !== "" && value.length <= limit

/**
 * Looks up the id, creates the work and records it under one lock, so a simultaneous repeat waits
 * and then finds the entry. The lock belongs to the file, not to the id, so a slow `create` also
 * holds up other requests.
 */
export async function submitOnce(
  file: string,
  { requestId, fingerprint, create }: Submission,
  onCreated: (jobId: string) => void,
): Promise<SubmissionResult> {
  if (!isText(requestId, 200) || !requestId.trim()) throw refusal("REQUEST_ID_LENGTH", { params: { limit: 200 } })
  if (fingerprint !== undefined && !isText(fingerprint, 256))
    throw refusal("FINGERPRINT_LENGTH", { params: { limit: 256 } })
  // The lock lies beside the file, so their folder has to exist before it is taken.
  await mkdir(dirname(file), { recursive: true })
  return withFileLock(`${file}.lock`, async () => {
    const requests = await readRequests(file)
    // Only own keys count; otherwise an id such as "constructor" would seem to be on record
    // already.
    if (Object.hasOwn(requests, requestId)) {
      const known = requests[requestId]
      const earlier = typeof known === "string" ? { jobId: known, fingerprint: undefined } : known
      // Two absent fingerprints are equal, so an older text entry still answers a repeat that
      // brings none.
      if (earlier.fingerprint !== fingerprint) throw conflict(earlier, fingerprint)
      return { jobId: earlier.jobId, created: false }
    }
    // Hashing gives a file name of fixed length whatever the id contains. The array keeps id and
    // fingerprint apart, and an absent fingerprint is written as null.
    const note = join(`${file}.begun`, sha256(JSON.stringify([requestId, fingerprint])))
    const jobId = await createNoted(note, async () => {
      const work = await create()
      return typeof work === "string" ? work : work.id
    })
    const entry = fingerprint === undefined ? jobId : { jobId, fingerprint }
    // The computed key creates an own property even for "__proto__". The entry must be on disk
    // before the note goes: a process stopped between the two steps in reverse order would leave
    // no trace of the work, and a repeat would make another.
    replaceFileSync(file, JSON.stringify({ ...requests, [requestId]: entry }, null, 2), { flush: true })
    await rm(note, { force: true })
    // Comes last, so that listeners hear only of works already on record.
    onCreated(jobId)
    return { jobId, created: true }
  })
}

/**
 * No file means no requests yet, while other read errors reach the caller. Unusable content is
 * renamed first, so the next write cannot overwrite it.
 */
async function readRequests(file: string): Promise<Requests> {
  const text = await readFile(file, "utf8").catch(error => {
    if (error.code === "ENOENT") return "{}"
    throw error
  })
  const requests = parseRequests(text)
  if (requests) return requests
  const aside = `${file}.damaged-${Date.now()}`
  await rename(file, aside)
  console.warn(`请求记录格式损坏，已另存为 ${aside}`)
  return {}
}

/**
 * One bad entry makes the whole text count as damaged, and the answer is then undefined rather
 * than the entries that could be read.
 */
function parseRequests(text: string): Requests | undefined {
  const isEntry = (entry: unknown) =>
    typeof entry === "string" || (isRecord(entry) && isText(entry.jobId) && isText(entry.fingerprint))
  try {
    const requests = JSON.parse(text)
    return isRecord(requests) && Object.values(requests).every(isEntry) ? (requests as Requests) : undefined
  } catch {
    return undefined
  }
}

/**
 * The first argument to `failure` picks the wording, while the explicit code makes both cases look
 * alike to callers. The hint names the earlier job so that it can be changed instead.
 */
function conflict(earlier: { jobId: string; fingerprint?: string }, fingerprint: string | undefined): Error {
  const { jobId } = earlier
  const isUnknown = earlier.fingerprint === undefined || fingerprint === undefined
  const hint = `修改原任务请用 make_video({jobId:"${jobId}", storyboard, codeDir, compileOnly:true})；创建新任务请换 requestId。`
  const nextActions = [{ tool: "make_video", arguments: { jobId, compileOnly: true }, hint }]
  return failure(isUnknown ? "REQUEST_ID_UNCONFIRMED" : "REQUEST_ID_CONFLICT", {
    code: "REQUEST_ID_CONFLICT",
    status: 409,
    path: "requestId",
    jobId,
    hint,
    nextActions,
  })
}
