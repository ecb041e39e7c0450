// The notes of a work, whoever reads or changes them. The open notes file beside the user's sources is not followed yet:
// what is stored here is all there is.
import { join } from "node:path"
import { readJson, writeJson } from "../base/common.ts"
import { withFileLockInOrder } from "../base/disk/file-lock.ts"
import { missingFeature } from "../base/messages/missing-feature.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { readInternalReview, reviewFile } from "./note-file.ts"
import { type Review, type ReviewNote, reviewFileSchema } from "./note-model.ts"

export { noteSeconds } from "../../contracts/note-time.ts"

export const readReview = (jobId: string): Promise<Review> => readInternalReview(jobId)

/** The notes as the pages read them, with the latest hand-over to an agent tool. */
export async function readReviewResponse(jobId: string) {
  const review = await readReview(jobId)
  const batchRun = await readJson(join(jobPath(jobId), "review-batch-run.json")).catch(() => undefined)
  return { ...review, ...(batchRun && { batchRun }) }
}

export const addReviewNote = missingFeature("批注")
export const updateReviewNote = missingFeature("批注")

/** Not to be entered again from inside its action. */
export function transaction<T>(jobId: string, action: () => Promise<T>): Promise<T> {
  return withFileLockInOrder(`${reviewFile(jobId)}.lock`, action)
}

/** The one way to change notes. A change that throws leaves everything as it was. */
export async function mutate<T>(jobId: string, change: (review: Review) => T): Promise<T> {
  const result = await transaction(jobId, async () => {
    const review = await readInternalReview(jobId)
    const changed = change(review)
    await writeJson(reviewFile(jobId), reviewFileSchema.parse(review))
    return changed
  })
  // After the lock is free: the agent sheet reads the notes.
  const { writeJobBrief } = await import("./job-brief.ts")
  await writeJobBrief(jobId).catch(() => {})
  return result
}

export function noteRange({ t, start = t, end = start }: Pick<ReviewNote, "t" | "start" | "end">): string {
  return end > start ? `${start.toFixed(2)}–${end.toFixed(2)}` : start.toFixed(2)
}
