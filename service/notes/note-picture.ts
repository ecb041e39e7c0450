import { stat } from "node:fs/promises"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/job.ts"
import type { TimelineIndex } from "../../contracts/timeline-index.ts"
import { readJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { loadTimelineIndex } from "../render/timeline/timeline-index.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { reviewError } from "./note-rules.ts"

const readOptional = <T = any>(folder: string, name: string): Promise<T | null> =>
  readJson<T>(join(folder, name)).catch(() => null)

const isHtmlWork = (job: Partial<JobRecord> | null) => job?.kind === "external-html" && Boolean(job.sourceHtml)

/** The picture that notes are pinned to. An HTML work has no render model of its own: it is one scene. */
export async function reviewProject(folder: string): Promise<any> {
  const job = await readOptional<JobRecord>(folder, "job.json")
  if (job?.sourceHtml && isHtmlWork(job)) {
    const { fps, width, height, durationSeconds } = job.sourceHtml
    const durationInFrames = Math.ceil(durationSeconds * fps)
    const scene = { id: "html", title: job.title, durationInFrames, sentences: [], captions: [] }
    return { fps, width, height, scenes: [scene] }
  }
  const project = await readJson(join(folder, "project.json")).catch(error => {
    if (error.code !== "ENOENT") throw error
  })
  if (project?.scenes?.length) return project
  throw reviewError("这支视频还没有可播放的画面，请先生成即时画面后再批注", 404)
}

export async function reviewTimeline(jobId: string): Promise<TimelineIndex> {
  const folder = jobPath(jobId)
  return loadTimelineIndex(folder, await reviewProject(folder))
}

/** Identifies the picture that the work in this folder shows now. */
export async function currentRender(folder: string): Promise<string> {
  const job = await readOptional<JobRecord>(folder, "job.json")
  if (job && isHtmlWork(job)) return `html:${sha256(JSON.stringify(job.sourceHtml))}`
  if (job?.status !== "compiled") {
    const generatedAt = (await readOptional(folder, "report.json"))?.generatedAt
    if (generatedAt && typeof generatedAt === "string") return generatedAt
    const film = await stat(join(folder, "preview.mp4")).catch(() => null)
    if (film) return film.mtime.toISOString()
  }
  const project = await reviewProject(folder)
  const index = await loadTimelineIndex(folder, project)
  return `compiled:${sha256(JSON.stringify({ project, index }))}`
}
