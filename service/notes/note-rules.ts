import type { NoteStatus } from "../../contracts/note-status.ts"
import { PENDING_STATUSES } from "../../contracts/note-status.ts"
import { failure } from "../base/messages/failure.ts"
import { NOTE_TRANSITIONS, type ReviewNote } from "./note-model.ts"

export function reviewError(message: string, status = 400): Error {
  return failure(message, { status })
}

export function checkStatus(status: unknown): asserts status is NoteStatus {
  if (typeof status === "string" && Object.hasOwn(NOTE_TRANSITIONS, status)) return
  throw reviewError(`批注的 status 只能是 ${Object.keys(NOTE_TRANSITIONS).join("、")}`)
}

/** A new round never carries the reply, return point or comparison of the one before. */
export function moveStatus(note: ReviewNote, next: NoteStatus, time = new Date(), strict = true): ReviewNote {
  if (strict && next !== note.status && !NOTE_TRANSITIONS[note.status].includes(next)) {
    throw reviewError(`批注 ${note.id} 现在是 ${note.status}，不能直接改成 ${next}；先改回 open 或 queued`, 409)
  }
  if (next === note.status && !note.undoneAt) return note
  note.status = next
  delete note.undoneAt
  delete note.handledAt
  if (PENDING_STATUSES.includes(next)) {
    delete note.agentReply
    delete note.focus
    delete note.beforeRef
  } else note.handledAt = time.toISOString()
  return note
}
