import type { ReviewResponse } from "../../contracts/notes/review-note.ts"
import { readBatchRun } from "./batch-run.ts"
import { readReview } from "./review-notes.ts"
import { readReviewLocation } from "./video-review.ts"

/** The notes as the pages read them, with their open file and the latest hand-over to an agent tool. */
export async function readReviewResponse(jobId: string): Promise<ReviewResponse> {
  // First, because it may give notes back.
  const batchRun = await readBatchRun(jobId)
  const review = await readReview(jobId)
  const openReview = await readReviewLocation(jobId)
  return { ...review, ...(openReview && { openReview }), ...(batchRun && { batchRun }) }
}
