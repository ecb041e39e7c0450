// Opens a file or folder of this machine in place. Through whichever door a path comes, it ends in the same work.
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { sha256 } from "../base/disk/digest.ts"
import { withRecoverableFileLock } from "../base/disk/file-lock.ts"
import { dataDir, jobsDir } from "../base/disk/paths.ts"
import { findExistingPreviewWork } from "../workspace/jobs/job-identity.ts"
import { untilWhole } from "../workspace/jobs/unfinished-work.ts"
import { type Confirm, confirmedPath } from "./linked-path.ts"
import { validatePreviewOpen } from "./preview-request.ts"
import { type Authorize, type PreviewSource, previewSource, readingSource } from "./preview-source.ts"

export { validatePreviewPath } from "./preview-request.ts"
export { findExistingPreviewWork, validatePreviewOpen }

interface Importers {
  video(path: string): Promise<JobRecord>
  html(request: { source: string; mode: "in-place" }): Promise<{ job: JobRecord }>
  remotion(request: { dir: string; mode: "in-place"; defaultComposition: "first"; entry?: string }): Promise<JobRecord>
}

export interface PreviewOpenSteps extends Partial<Importers> {
  authorize?: Authorize
  /** For a path that came with a link. Not asked for one that is a work already. */
  confirm?: Confirm
  dataDirectory?: string
  jobsDirectory?: string
}

interface OpenedPreview {
  path: string
  seconds: number | null
  note: string | null
  jobId: string
  job: JobRecord
  reused: boolean
  kind: "html" | "video" | "remotion"
  composition?: string
  compositions?: unknown[]
}

/** Each is loaded when it is needed: a video must not wait for the bundler. */
const IMPORTERS: Importers = {
  video: async path => (await import("./video-file-job.ts")).createVideoFileJob(path),
  html: async request => (await import("../outside/html/html-import.ts")).importHtmlPreview(request),
  // Left to itself a production logs its stages, into the answer of a command.
  remotion: async request => (await import("./remotion-service.ts")).importInTurn(request, { onProgress() {} }),
}

type Found = { job: JobRecord; reused: boolean }

/** By the path of their lock. */
const opening = new Map<string, Promise<Found>>()

export async function openPreviewPath(request: unknown, steps: PreviewOpenSteps = {}): Promise<OpenedPreview> {
  const { authorize = () => {}, confirm, dataDirectory = dataDir(), jobsDirectory = jobsDir() } = steps
  const { path, seconds, note } = validatePreviewOpen(request)
  const source = await previewSource(confirm ? await confirmedPath(path, confirm, jobsDirectory) : path, authorize)
  const locks = join(dataDirectory, "preview-open")
  await mkdir(locks, { recursive: true })

  const { job, reused } = await once(join(locks, `${sha256(source.identity)}.lock`), async () => {
    const existing = await findExistingPreviewWork(source.identity, jobsDirectory)
    const isComplete = existing !== null && !isWidenedBy(source, existing)
    const job = isComplete ? existing : await untilWhole(() => readingSource(source.path, createWork(source, steps)))
    return { job, reused: existing !== null }
  })
  return { path: source.path, seconds, note, jobId: job.id, job, reused, ...kindOf(job) }
}

/** In this process a second open joins the first; in another it waits, and then finds the first one's work. */
async function once(lock: string, open: () => Promise<Found>): Promise<Found> {
  const running = opening.get(lock)
  if (running) return { ...(await running), reused: true }
  const own = withRecoverableFileLock(lock, open)
  opening.set(lock, own)
  try {
    return await own
  } finally {
    opening.delete(lock)
  }
}

/** The work of a single page gets only what that page names, until the user opens the folder around it. */
const isWidenedBy = ({ kind, path, identity }: PreviewSource, { sourceHtml }: JobRecord) =>
  kind === "html" && path !== identity && sourceHtml?.sourceIsDirectory === false

async function createWork({ path, kind, entry }: PreviewSource, steps: Partial<Importers>): Promise<JobRecord> {
  const { video = IMPORTERS.video, html = IMPORTERS.html, remotion = IMPORTERS.remotion } = steps
  if (kind === "video") return video(path)
  if (kind === "html") return (await html({ source: path, mode: "in-place" })).job
  if (kind === "remotion") {
    return remotion({ dir: path, mode: "in-place", defaultComposition: "first", ...(entry && { entry }) })
  }
  throw failure("PREVIEW_PATH_KIND", { code: "PREVIEW_PATH_INVALID", status: 400 })
}

function kindOf(job: JobRecord): Pick<OpenedPreview, "kind" | "composition" | "compositions"> {
  const { externalSource, externalCompositions: compositions = [] } = job
  const chosen = externalSource?.kind === "remotion" && { composition: externalSource.composition, compositions }
  const kind = workKind(job)
  if (kind === "external-html") return { kind: "html", ...chosen }
  return { kind: kind === "video-file" ? "video" : "remotion", ...chosen }
}
