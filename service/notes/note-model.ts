// What a work's notes are: the records of review.json and what an agent may say about them.
import * as z from "zod"
import { NOTE_ID, noteSchema } from "../../contracts/notes/note-schema.ts"
import type { NoteStatus } from "../../contracts/notes/note-status.ts"
import type { NoteFocus, Review } from "../../contracts/notes/review-note.ts"
import { isRecord } from "../../contracts/values.ts"

export { NOTE_SCOPES, type NoteFocus, type Review, type ReviewNote } from "../../contracts/notes/review-note.ts"

export const REVIEW_VERSION = 1
/** In code points. */
export const MAX_REPLY = 500

/** The moves that an agent may make. The user may set any status. */
export const NOTE_TRANSITIONS: Record<NoteStatus, readonly NoteStatus[]> = {
  open: ["queued", "working", "done", "wontfix"],
  queued: ["open", "working", "done", "wontfix"],
  working: ["open", "queued", "done", "wontfix"],
  done: ["open", "queued"],
  wontfix: ["open", "queued"],
}

/** What a hand-off to an agent changes on a note. */
export const HANDOFF_FIELDS = ["status", "agentReply", "focus", "beforeRef", "handledAt", "undoneAt"] as const

const orderedNoteSchema = noteSchema.refine(({ start, end }) => end >= start, { path: ["end"] })

/** Older notes know a single time. */
function withRange(note: unknown): unknown {
  if (!isRecord(note)) return note
  const { t, start = t, end = start, scope = "moment" } = note
  return { ...note, start, end, scope }
}

export const reviewFileSchema: z.ZodType<Review> = z.object({
  version: z.literal(REVIEW_VERSION),
  notes: z.array(z.preprocess(withRange, orderedNoteSchema)),
})

/** The id above all given ones. Other tools choose ids too, and their numbers may be of any length. */
export function nextNoteId(ids: Iterable<string>): string {
  let highest = 0n
  for (const id of ids) {
    if (NOTE_ID.test(id) && BigInt(id.slice(1)) > highest) highest = BigInt(id.slice(1))
  }
  return `n${highest + 1n}`
}

export interface AgentNoteUpdate {
  id: string
  status?: NoteStatus
  agentReply?: string
  focus?: NoteFocus
}
