// Where a work's open notes file belongs, and how the work is described in it.
import { basename, dirname, join, relative, resolve, sep } from "node:path"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { FOREIGN_WORDS_RULE } from "../handoff-texts.ts"
import { currentRender } from "../note-picture.ts"
import type { ReviewContext } from "../video-review-format.ts"
import { type WorkFiles, workFiles } from "../work-files.ts"
import { EXTENSION, extensionOf, merge } from "./owned-fields.ts"

export const REVIEW_FILE = "video-review.json"
export const IMAGES_FOLDER = "video-review"

type Job = Partial<JobRecord>
type Picture = { durationSeconds?: number; durationInFrames?: number; fps?: number; width?: number; height?: number }
type Outside = Picture & { sourceDir?: string; entry?: string; composition?: string }
type Project = Picture & { external?: Outside; scenes?: { external?: Outside }[] }

interface ReviewDestination {
  file: string
  /** The name of the folder beside the file. */
  images: string
  root: string
  /** The file in the data folder, for when the place beside the source cannot be used. */
  fallback: string
}

export interface Work {
  id: string
  folder: string
  /** Null when the folder has no readable record. */
  job: Job | null
  project: Project | null
  destination: ReviewDestination
  files: WorkFiles
}

export async function readWork(folder: string, files = workFiles(folder)): Promise<Work> {
  const [job, project] = await Promise.all([files.optional<Job>("job.json"), files.optional<Project>("project.json")])
  const destination = reviewDestination(job ?? {}, project, folder)
  return { id: basename(folder), folder, job, project, destination, files }
}

const outsideOf = (project: Project | null) =>
  project?.external ?? project?.scenes?.find(scene => scene.external)?.external

/** The folder of the user's own project, for a work that was opened from one. */
export const projectRoot = (job: Job, project: Project | null): string | undefined =>
  job.sourceHtml?.root ?? job.externalSource?.dir ?? outsideOf(project)?.sourceDir

export function reviewDestination(job: Job, project: Project | null, dir: string): ReviewDestination {
  const { sourceVideo: video, sourceHtml: html } = job
  const root = video ? dirname(video.path) : (projectRoot(job, project) ?? dir)
  const single = video?.path ?? (html?.sourceIsDirectory === false ? html.path : undefined)
  const images = single ? `${basename(single)}.review` : IMAGES_FOLDER
  const identity = video && /^[0-9a-f]{64}$/i.test(video.hash) ? video.hash : sha256(single ?? root)
  const fallback = join(dataDir(), IMAGES_FOLDER, identity, REVIEW_FILE)
  return { file: join(root, `${images}.json`), images, root, fallback }
}

/** For a work whose usual file holds another work's notes. */
export const separateFile = ({ id, destination: { root, images } }: Work) => join(root, images, id, REVIEW_FILE)

/** The work as seen from a notes file: its paths are relative, so that they hold wherever the project is moved. */
export async function contextOf(work: Work, file: string): Promise<ReviewContext> {
  const { folder, project, files } = work
  const job = work.job ?? {}
  const { sourceVideo: video, sourceHtml: html, externalSource } = job
  const outside = outsideOf(project)
  const from = (path: string) => relative(dirname(file), path).replaceAll(sep, "/") || "."
  const picture = describe(video ?? html ?? outside ?? project ?? {})
  if (video) return { media: defined({ uri: from(video.path), sha256: video.hash, ...picture }) }

  const root = projectRoot(job, project)
  const entry = html?.entry ?? outside?.entry
  const start = entry ?? externalSource?.entry
  const film = join(folder, "preview.mp4")
  const unexported = Boolean(start) && !(await isFile(film))
  const uri = from(unexported && root ? resolve(root, start!) : film)
  // Notes stay readable while a project has no picture.
  const render = unexported ? await currentRender(folder, files).catch(() => undefined) : undefined
  const composition = outside?.composition ?? externalSource?.composition
  return {
    media: defined({ uri, ...picture, render }),
    source: defined({ kind: sourceKind(job, outside), root: from(root ?? folder), entry, composition }),
  }
}

const defined = <T extends object>(fields: T) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== null)) as T

function describe({ durationSeconds, durationInFrames, fps, width, height }: Picture) {
  return {
    duration: durationSeconds ?? (durationInFrames && fps ? durationInFrames / fps : undefined),
    fps,
    // A page may be sized in parts of a pixel; the format takes whole ones only.
    width: width && Math.ceil(width),
    height: height && Math.ceil(height),
  }
}

function sourceKind(job: Job, outside?: Outside): NonNullable<ReviewContext["source"]>["kind"] {
  if (job.sourceHtml?.hyperframes || job.sourceKind === "hyperframes") return "hyperframes"
  const kind = workKind(job)
  if (kind === "external-html") return "html"
  return outside || kind === "external-remotion" ? "remotion" : "other"
}

/** `about` tells those who read the file without having been told of it. */
export function identify(open: OpenReview, work: Work, batchNote?: string): OpenReview {
  const about = open.notes.some(note => extensionOf(note).origin) ? FOREIGN_WORDS_RULE : undefined
  const identity = { jobId: work.id, sourceRoot: resolve(work.destination.root), batchNote, about }
  return { ...open, [EXTENSION]: merge(extensionOf(open), identity) }
}
