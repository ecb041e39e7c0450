/*
 * Keeps the notes of a job in one JSON file and checks them against the schema both when reading
 * and when writing. A missing file reads as an empty review, while a damaged one is refused with
 * the place of its first fault. A failed write gets the code REVIEW_SAVE_FAILED, which the pass
 * over the open notes file looks for.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, failure, refusal } from "../../contracts/failure.ts"
import { messageOf, writeJson } from "../base/common.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { REVIEW_VERSION, type Review, reviewFileSchema } from "./note-model.ts"

export const reviewFile = (jobId: string) => join(jobPath(jobId), "review.json")

/** The notes as stored. A damaged file is never repaired by reading it: it holds what the user wrote. */
export async function readInternalReview(jobId: string): Promise<Review> {
  let text: string
  try {
    text = await readFile(reviewFile(jobId), "utf8")
  } catch (error) {
    if (codeOf(error) === "ENOENT") return { version: REVIEW_VERSION, notes: [] }
    throw error
  }
  const { data, error } = reviewFileSchema.safeParse(parse(text))
  if (data) return data
  // A path of "notes", 2, "status" is reported as note 3 with the field "status"; one that ends at
  // the index names the note alone.
  const [list, index, field] = error.issues[0].path
  if (list !== "notes" || typeof index !== "number") throw refusal("NOTES_FILE_FORM_INVALID", { status: 422 })
  const number = index + 1
  throw field === undefined
    ? refusal("NOTES_FILE_NOTE_INVALID", { params: { number }, status: 422 })
    : refusal("NOTES_FILE_FIELD_INVALID", { params: { number, field: String(field) }, status: 422 })
}

export async function writeInternalReview(jobId: string, review: Review): Promise<void> {
  // Throws before the file is touched if the review is out of form.
  const checked = reviewFileSchema.parse(review)
  await writeJson(reviewFile(jobId), checked).catch(error => {
    throw saveFailure(error)
  })
}

export function saveFailure(cause: unknown): Error {
  // An error that has the code already is passed on, so that it is not wrapped twice.
  if (codeOf(cause) === "REVIEW_SAVE_FAILED") return cause as Error
  return failure("REVIEW_SAVE_FAILED", { params: { reason: messageOf(cause) }, status: 409, cause })
}

function parse(text: string): unknown {
  try {
    // JSON.parse fails on a leading byte order mark, which some editors write.
    return JSON.parse(text.replace(/^\uFEFF/, ""))
  } catch {
    throw refusal("NOTES_FILE_INVALID", { status: 422 })
  }
}
