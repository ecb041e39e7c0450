/*
 * Settles which film a work's notes are placed on, and gives that film a fingerprint. An outside
 * HTML work takes its own path: one scene made up from the job record, and a hash of its source.
 * Other works are read from project.json and the film's index. The same `files` object is handed
 * from function to function, so one call reads a work through one set of files.
 */
import { stat } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { sha256 } from "../base/disk/digest.ts"
import { loadTimelineIndex } from "../render/timeline/timeline-index.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { filmIndex, type WorkFiles, workFiles } from "./work-files.ts"

/** The picture that notes are pinned to. An HTML work has no render model of its own: it is one scene. */
export async function reviewProject(folder: string, files = workFiles(folder)): Promise<any> {
  const job = await files.optional<JobRecord>("job.json")
  if (job?.sourceHtml) {
    const { fps, width, height, durationSeconds } = job.sourceHtml
    // Rounded up, so that a part of a frame counts as one: 2.01 s at 30 fps is 60.3, hence 61
    // frames.
    const durationInFrames = Math.ceil(durationSeconds * fps)
    const scene = { id: "html", title: job.title, durationInFrames, sentences: [], captions: [] }
    return { fps, width, height, scenes: [scene] }
  }
  // Just an absent file goes on to the refusal below. Other errors keep their own cause.
  const project = await files.json("project.json").catch(error => {
    if (error.code !== "ENOENT") throw error
  })
  if (project?.scenes?.length) return project
  throw refusal("NOTES_PICTURE_MISSING", { status: 404 })
}

export async function reviewTimeline(jobId: string, files = workFiles(jobPath(jobId))): Promise<TimelineIndex> {
  const project = await reviewProject(files.folder, files)
  return workKind(await files.optional<JobRecord>("job.json")) === "external-html"
    ? loadTimelineIndex(files.folder, project)
    : filmIndex(files)
}

/** Identifies the picture that the work in this folder shows now. */
export function currentRender(folder: string, files = workFiles(folder)): Promise<string> {
  return files.once("the picture's fingerprint", () => fingerprint(files))
}

async function fingerprint(files: WorkFiles): Promise<string> {
  const job = await files.optional<JobRecord>("job.json")
  if (workKind(job) === "external-html") return `html:${sha256(JSON.stringify(job?.sourceHtml))}`
  // A compiled job goes straight to the hash. Otherwise the report's time comes first, then the
  // preview's.
  if (job?.status !== "compiled") {
    const generatedAt = (await files.optional("report.json"))?.generatedAt
    if (generatedAt && typeof generatedAt === "string") return generatedAt
    const film = await stat(join(files.folder, "preview.mp4")).catch(() => null)
    if (film) return film.mtime.toISOString()
  }
  const project = await reviewProject(files.folder, files)
  const index = await filmIndex(files)
  // Hashed together, so a change to either gives a new fingerprint.
  return `compiled:${sha256(JSON.stringify({ project, index }))}`
}
