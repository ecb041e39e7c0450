// Whose notes an open notes file holds, for a work that finds it at its place.
import { dirname, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import { WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import type { ReviewContext } from "../video-review-format.ts"
import { contextOf, readWork, type Work } from "./destination.ts"
import { extensionOf } from "./owned-fields.ts"
import { readState } from "./state.ts"

/**
 * "moved": a work here that keeps its notes elsewhere, as its folder was moved or copied. "unknown": a work of somebody
 * else's, about the same film. "another": all other works.
 */
export type Holder = { is: "this" | "unknown" | "another" } | { is: "moved"; id: string }

/** A file of ours says whose it is. One that another tool wrote is the work's when it describes the same film. */
export async function holderOf(open: OpenReview, work: Work, file: string): Promise<Holder> {
  const { jobId, sourceRoot } = extensionOf(open)
  const isHere = sourceRoot === undefined || sourceRoot === resolve(work.destination.root)
  if (jobId === work.id && isHere) return { is: "this" }
  const here = await contextOf(work, file)
  if (jobId === undefined && sourceRoot === undefined) {
    return { is: samePlace(open, here, file) && sameSource(open, here, file) ? "this" : "another" }
  }
  if (!isSameFilm(open, here, file)) return { is: "another" }
  if (jobId === work.id) return { is: "this" }
  const owner = await ownerOf(jobId)
  if (!owner) return { is: "unknown" }
  const written = (await readState(owner.id))?.location?.path ?? owner.destination.file
  return [written, owner.destination.file].includes(file) ? { is: "another" } : { is: "moved", id: owner.id }
}

async function ownerOf(jobId: unknown): Promise<Work | null> {
  if (typeof jobId !== "string" || !WORK_ID_PATTERN.test(jobId)) return null
  const owner = await readWork(jobPath(jobId))
  return owner.job && owner
}

/** Once a film is exported, a notes file about a project names the export, which lies elsewhere for everybody. */
function isSameFilm(open: OpenReview, here: ReviewContext, file: string): boolean {
  if (here.media.sha256 && open.media.sha256 === here.media.sha256) return true
  return sameSource(open, here, file) && (here.source !== undefined || samePlace(open, here, file))
}

const samePlace = (a: ReviewContext, b: ReviewContext, file: string) =>
  placeOf(a.media.uri, file) === placeOf(b.media.uri, file)

function sameSource(a: ReviewContext, b: ReviewContext, file: string): boolean {
  const film = ({ source }: ReviewContext) =>
    JSON.stringify([source?.kind, placeOf(source?.root, file), source?.entry, source?.composition])
  return film(a) === film(b)
}

/** How a relative path is written does not matter. */
function placeOf(path: string | undefined, file: string): string | undefined {
  if (!path) return path
  try {
    return resolve(dirname(file), path.startsWith("file:") ? fileURLToPath(path) : path)
  } catch {
    // The address of a file on another machine.
    return path
  }
}
