// Where a work's open notes file belongs, how the work is described in it, and whose notes a file holds.
import { basename, dirname, join, relative, resolve, sep } from "node:path"
import { fileURLToPath } from "node:url"
import type { JobRecord } from "../../../contracts/job.ts"
import type { OpenReview } from "../../../contracts/video-review.ts"
import { readJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { FOREIGN_WORDS_RULE } from "../handoff-texts.ts"
import { currentRender } from "../note-picture.ts"
import type { ReviewContext } from "../video-review-format.ts"
import { EXTENSION, extensionOf, merge } from "./owned-fields.ts"

export const REVIEW_FILE = "video-review.json"
export const IMAGES_FOLDER = "video-review"

type Job = Partial<JobRecord>
type Picture = { durationSeconds?: number; durationInFrames?: number; fps?: number; width?: number; height?: number }
type Outside = Picture & { sourceDir?: string; entry?: string; composition?: string }
type Project = Picture & { external?: Outside; scenes?: { external?: Outside }[] }

export interface ReviewDestination {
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
}

export async function readWork(folder: string): Promise<Work> {
  const optional = <T>(name: string) => readJson<T>(join(folder, name)).catch(() => null)
  const [job, project] = await Promise.all([optional<Job>("job.json"), optional<Project>("project.json")])
  return { id: basename(folder), folder, job, project, destination: reviewDestination(job ?? {}, project, folder) }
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
  const { folder, project } = work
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
  const render = unexported ? await currentRender(folder).catch(() => undefined) : undefined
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
  if (job.sourceHtml) return "html"
  return outside || job.externalSource ? "remotion" : "other"
}

/** A file of ours says whose it is. One that another tool wrote is the work's when it describes the same film. */
export async function belongsTo(open: OpenReview, work: Work, file: string): Promise<boolean> {
  const ours = extensionOf(open)
  if ("jobId" in ours || "sourceRoot" in ours) {
    return (
      ours.jobId === work.id && (ours.sourceRoot === undefined || ours.sourceRoot === resolve(work.destination.root))
    )
  }
  const place = (path?: string) => path && resolvedFrom(dirname(file), path)
  const film = ({ media, source }: ReviewContext) =>
    JSON.stringify([place(media.uri), source?.kind, place(source?.root), source?.entry, source?.composition])
  return film(open) === film(await contextOf(work, file))
}

function resolvedFrom(folder: string, path: string): string {
  try {
    return resolve(folder, path.startsWith("file:") ? fileURLToPath(path) : path)
  } catch {
    // The address of a file on another machine.
    return path
  }
}

/** `about` tells those who read the file without having been told of it. */
export function identify(open: OpenReview, work: Work, batchNote?: string): OpenReview {
  const about = open.notes.some(note => extensionOf(note).origin) ? FOREIGN_WORDS_RULE : undefined
  const identity = { jobId: work.id, sourceRoot: resolve(work.destination.root), batchNote, about }
  return { ...open, [EXTENSION]: merge(extensionOf(open), identity) }
}
