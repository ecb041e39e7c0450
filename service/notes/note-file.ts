import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { messageOf, writeJson } from "../base/common.ts"
import { codeOf, failure } from "../base/messages/failure.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { REVIEW_VERSION, type Review, reviewFileSchema } from "./note-model.ts"
import { reviewError } from "./note-rules.ts"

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
  const [list, index, field] = error.issues[0].path
  const message =
    list === "notes" && typeof index === "number"
      ? `review.json 第 ${index + 1} 条批注的 ${String(field ?? "内容")} 不合约定，请修正或删除后重试`
      : "review.json 需要 {version: 1, notes: [...]}，请修正或删除后重试"
  throw reviewError(message, 422)
}

export async function writeInternalReview(jobId: string, review: Review): Promise<void> {
  const checked = reviewFileSchema.parse(review)
  await writeJson(reviewFile(jobId), checked).catch(error => {
    throw saveFailure(error)
  })
}

export function saveFailure(cause: unknown): Error {
  if (codeOf(cause) === "REVIEW_SAVE_FAILED") return cause as Error
  return failure(`批注未能保存：${messageOf(cause)}`, { code: "REVIEW_SAVE_FAILED", cause })
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ""))
  } catch {
    throw reviewError("review.json 不是有效 JSON，请修正或删除后重试", 422)
  }
}
