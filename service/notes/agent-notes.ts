import { isDeepStrictEqual } from "node:util"
import { failure, refusal } from "../../contracts/failure.ts"
import { markPicked } from "../../contracts/notes/note-origin.ts"
import type { NoteStatus } from "../../contracts/notes/note-status.ts"
import { applyAgentUpdate, checkAgentUpdate } from "./agent-updates.ts"
import { type AgentNoteUpdate, HANDOFF_FIELDS, type Review, type ReviewNote } from "./note-model.ts"
import { mutate, placedNotes, readReview } from "./review-notes.ts"

/** What an agent says about the notes it was given: all of it is stored, or nothing. Answers them as they lie now. */
export async function applyAgentNotes(
  jobId: string,
  updates?: AgentNoteUpdate[] | null,
  { beforeRef = null }: { beforeRef?: string | null } = {},
): Promise<ReviewNote[]> {
  if (!updates?.length) return []
  updates.forEach(checkAgentUpdate)
  return placedNotes(jobId, await mutate(jobId, ({ notes }) => applyAll(notes, updates, beforeRef)))
}

/** Refuses what `applyAgentNotes` would refuse, and stores none of it. */
export async function tryAgentNotes(jobId: string, updates: AgentNoteUpdate[]): Promise<void> {
  updates.forEach(checkAgentUpdate)
  applyAll(structuredClone((await readReview(jobId)).notes), updates, null)
}

function applyAll(notes: ReviewNote[], updates: AgentNoteUpdate[], beforeRef: string | null): ReviewNote[] {
  const byId = new Map(notes.map(note => [note.id, note]))
  const missing = updates.filter(({ id }) => !byId.has(id)).map(({ id }) => id)
  if (missing.length) {
    throw refusal("NOTES_UNKNOWN", { params: { ids: missing.join("、") }, status: 404 })
  }
  for (const update of updates) applyAgentUpdate(byId.get(update.id)!, update, { beforeRef })
  return updates.map(({ id }) => structuredClone(byId.get(id)!))
}

/** What a hand-off may change on a note, as it was before. */
export type NoteSnapshot = Pick<ReviewNote, "id" | (typeof HANDOFF_FIELDS)[number]>

/**
 * Takes back what a run did to its notes. What the user has edited meanwhile stays, and with `from` also a note that has
 * left this status.
 */
export async function restoreNoteFields(
  jobId: string,
  snapshots: NoteSnapshot[],
  { undoneAt, from }: { undoneAt?: string; from?: NoteStatus } = {},
): Promise<string[]> {
  if (!snapshots.length) return []
  return mutate(jobId, ({ notes }) =>
    snapshots.flatMap(snapshot => {
      const note = notes.find(({ id }) => id === snapshot.id)
      if (!note || (from && note.status !== from)) return []
      const saved: NoteSnapshot = undoneAt ? { id: note.id, status: snapshot.status, undoneAt } : snapshot
      for (const field of HANDOFF_FIELDS) {
        if (saved[field] === undefined) delete note[field]
        else Object.assign(note, { [field]: structuredClone(saved[field]) })
      }
      return note.id
    }),
  )
}

/** Hands open notes to an agent, all or none. `asRead` are the notes that the agent is told of. */
export function queueReviewBatch(jobId: string, ids: string[], batchNote = "", asRead?: ReviewNote[]): Promise<Review> {
  const queue = (review: Review) => {
    const selected = ids.flatMap(id => review.notes.find(note => note.id === id && note.status === "open") ?? [])
    if (!ids.length || selected.length < ids.length) throw failure("REVIEW_BATCH_CHANGED", { status: 409 })
    const copyOf = (note: ReviewNote) => asRead?.find(({ id }) => id === note.id)
    if (asRead && selected.some(note => !isDeepStrictEqual(note, copyOf(note)))) {
      throw failure("REVIEW_BATCH_NOTES_CHANGED", { code: "REVIEW_BATCH_CHANGED", status: 409 })
    }
    for (const note of selected) {
      note.status = "queued"
      markPicked(note, note.status)
    }
    return review
  }
  return mutate(jobId, queue, { batchNote: batchNote.trim(), batchQueuedIds: ids })
}

/** The agent that they were handed to has failed: what it has not taken up can be handed over again. */
export function reopenReviewBatch(jobId: string, ids: string[]): Promise<void> {
  return mutate(jobId, ({ notes }) => {
    for (const note of notes) {
      if (note.status !== "queued" || !ids.includes(note.id)) continue
      note.status = "open"
      markPicked(note, note.status)
    }
  })
}
