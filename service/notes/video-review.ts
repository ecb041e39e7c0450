// The open notes file mirrors a work's notes for the user's own agent and for other tools. It is a convenience: whatever
// goes wrong with it becomes a warning, and the work's own notes are saved all the same.

import { codeOf } from "../../contracts/failure.ts"
import { placedNote } from "../../contracts/notes/note-time.ts"
import type { Review, ReviewLocation } from "../../contracts/notes/review-note.ts"
import { UNFINISHED } from "../../contracts/notes/review-note.ts"
import type { OpenReview } from "../../contracts/notes/video-review.ts"
import { isRecord } from "../../contracts/values.ts"
import { messageOf } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { readWork } from "./mirror/destination.ts"
import type { ApplyUpdate } from "./mirror/intake.ts"
import { projectOpen } from "./mirror/projection.ts"
import { reconcileOpenReview, type SyncOptions, type SyncResult } from "./mirror/reconcile.ts"
import { noteIdsOf, readState, writeState } from "./mirror/state.ts"
import { currentTarget } from "./mirror/target.ts"
import { readInternalReview, reviewFile } from "./note-file.ts"
import { reviewTimeline } from "./note-picture.ts"

export type { ReviewLocation } from "../../contracts/notes/review-note.ts"
export { reviewDestination } from "./mirror/destination.ts"
export type { ReviewState } from "./mirror/state.ts"

export async function readReviewLocation(jobId: string): Promise<ReviewLocation | null> {
  const location = (await readState(jobId))?.location
  return isRecord(location) ? location : null
}

/** The notes in the open format, with all that others have added to the file. Nothing is written. */
export async function readOpenReview(jobId: string): Promise<OpenReview> {
  const review = await readInternalReview(jobId)
  const [work, state, stored] = await Promise.all([
    readWork(jobPath(jobId)),
    readState(jobId),
    isFile(reviewFile(jobId)),
  ])
  const target = await currentTarget(work, state?.location).catch(() => null)
  // Where the notes lie in the film as it is now; the file has them as they were written.
  const index = await reviewTimeline(jobId, work.files).catch(() => null)
  if (index) review.notes = review.notes.map(note => placedNote(index, note))
  const mirrored = { work, review, ids: noteIdsOf(review, state ?? {}, { stored }), batchNote: state?.batchNote }
  return projectOpen(mirrored, state?.location?.path ?? work.destination.file, target?.previous ?? null)
}

/** Brings `review` and the file in step. The caller holds the lock of the notes; only a failed `persist` reaches it. */
export async function syncOpenReview(
  jobId: string,
  review: Review,
  applyUpdate: ApplyUpdate,
  options: SyncOptions = {},
): Promise<SyncResult> {
  try {
    return await reconcileOpenReview(jobId, review, applyUpdate, options)
  } catch (error) {
    if (codeOf(error) === "REVIEW_SAVE_FAILED") throw error
    const state = await readState(jobId)
    const location = { ...state?.location, warnings: [UNFINISHED + messageOf(error)] }
    const batchNote = options.batchNote ?? state?.batchNote
    await writeState(jobId, { ...state, location, batchNote }).catch(() => {})
    return { changed: false, location, adopted: {}, observed: {}, externalIds: {}, reservedIds: [] }
  }
}
