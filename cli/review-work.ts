import { notesForAgents } from "../contracts/notes/note-origin.ts"
import { reviewBatch } from "../service/agents/runs/review-batch.ts"
import { namedWork } from "./workspace-file.ts"

/** The text is the one that the workbench copies, and like a copy that was not pasted it marks no note. */
export async function reviewWork(name: string) {
  const jobId = await namedWork(name)
  const { review, ...handoff } = await reviewBatch(jobId, {})
  const told = { ...review, notes: notesForAgents(review.notes) }
  return { body: { ok: true, jobId, ...handoff, review: told }, text: handoff.text }
}
