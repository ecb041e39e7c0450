import { refusal } from "../../contracts/failure.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { elementSchema } from "../../contracts/notes/note-schema.ts"
import { type NoteStatus, PENDING_STATUSES } from "../../contracts/notes/note-status.ts"
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { NOTE_KINDS, NOTE_SCOPES, type NoteElement, type NoteKind } from "../../contracts/notes/review-note.ts"
import { plainLine } from "../../contracts/quotation.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { type Fields, isFiniteNumber } from "../../contracts/values.ts"
import { locateAt } from "../render/timeline/locate.ts"
import { NOTE_TRANSITIONS, type ReviewNote } from "./note-model.ts"

type NoteRange = Pick<ReviewNote, "start" | "end" | "scope" | "t">
type NoteAnchor = Pick<ReviewNote, "sceneId" | "sentenceId" | "offset">

const SMALLEST_SIDE = 0.001

export function checkStatus(status: unknown): asserts status is NoteStatus {
  if (typeof status === "string" && Object.hasOwn(NOTE_TRANSITIONS, status)) return
  throw refusal("NOTE_STATUS_INVALID", { params: { choices: Object.keys(NOTE_TRANSITIONS).join(", ") } })
}

export function checkNote(note: unknown): string {
  if (typeof note === "string" && note.trim()) return note
  throw refusal("NOTE_TEXT_REQUIRED")
}

export function checkKind(kind: unknown): NoteKind {
  const known = NOTE_KINDS.find(each => each === kind)
  if (known) return known
  throw refusal("NOTE_KIND_INVALID", { params: { choices: NOTE_KINDS.join(", ") } })
}

export function checkElement(element: unknown): NoteElement | null {
  if (element === undefined || element === null) return null
  const { data } = elementSchema.safeParse(element)
  // The scene that was clicked says what its text is.
  const text = plainLine(data?.text)
  if (data && text) return { ...data, text }
  throw refusal("NOTE_ELEMENT_INVALID")
}

export function checkSentence(id: unknown): ReviewNote["sentenceId"] {
  if (id === null || isFiniteNumber(id) || (typeof id === "string" && id)) return id
  throw refusal("NOTE_SENTENCE_INVALID")
}

export function checkRect(rect: unknown): PickRect | null {
  if (rect === undefined || rect === null) return null
  const isShare = (value: unknown) => isFiniteNumber(value) && value >= 0 && value <= 1
  if (!Array.isArray(rect) || rect.length !== 4 || !rect.every(isShare) || !rect[2] || !rect[3]) {
    throw refusal("NOTE_REGION_INVALID")
  }
  const [x, y, width, height] = rect.map(thousandths)
  // A side that was rounded to nothing has no place in the open notes file, which could then never be written again.
  return [x, y, Math.max(width, SMALLEST_SIDE), Math.max(height, SMALLEST_SIDE)]
}

const outsideFilm = ({ totalSeconds }: TimelineIndex) => refusal("NOTE_TIME_OUTSIDE", { params: { totalSeconds } })

/** Checked as given and aligned to frames afterwards: rounding must not hide a time outside the film. */
export function checkRange(input: Fields, index: TimelineIndex, previous?: NoteRange): NoteRange {
  const { fps, totalFrames, totalSeconds } = index
  const legacy = input.t !== undefined && input.start === undefined && input.end === undefined
  const { t = previous?.start } = input
  const { start = t, end = input.t !== undefined || !previous ? start : previous.end } = input
  if (!isFiniteNumber(start) || !isFiniteNumber(end)) {
    const untimed = legacy || (!previous && input.start === undefined)
    throw refusal(untimed ? "NOTES_TIME_REQUIRED" : "NOTE_RANGE_INVALID")
  }
  // `totalSeconds` is rounded to milliseconds, and may fall short of the boundary at which the last scene ends.
  if (start < 0 || start > end || end > Math.max(totalSeconds, totalFrames / fps)) {
    throw legacy ? outsideFilm(index) : refusal("NOTE_RANGE_OUTSIDE", { params: { totalSeconds } })
  }
  const wanted = input.scope ?? (legacy ? "moment" : (previous?.scope ?? (start === end ? "moment" : "range")))
  const scope = NOTE_SCOPES.find(each => each === wanted)
  if (!scope) throw refusal("NOTE_SCOPE_INVALID", { params: { choices: NOTE_SCOPES.join("、") } })
  const align = (seconds: number) => thousandths(Math.min(totalFrames, Math.round(seconds * fps)) / fps)
  return { start: align(start), end: align(end), scope, t: align(start) }
}

/** The scene and sentence at a second. `shownAt` is the same second before it was rounded. */
export function anchorAt(index: TimelineIndex, t: number, shownAt = t): NoteAnchor {
  const located = locateAt(index, shownAt)
  if (located.outOfRange) throw outsideFilm(index)
  const since = (start: number) => thousandths(Math.max(0, t - start))
  const scene = located.scene && index.scenes[located.scene.index]
  if (!scene) return { sceneId: null, sentenceId: null, offset: since(index.outro?.start ?? 0) }
  const sentence =
    scene.sentences.find(({ start, end }) => start <= t && t < end) ?? scene.sentences.findLast(({ end }) => end <= t)
  return { sceneId: scene.id, sentenceId: sentence?.id ?? null, offset: since(scene.start) }
}

/** Cut to milliseconds, the start of a frame may lie in the frame before it, and so in the scene before. */
export function alignedAnchor(index: TimelineIndex, start: number): NoteAnchor {
  return anchorAt(index, start, Math.min(Math.round(start * index.fps) / index.fps, index.totalSeconds))
}

/** A new round never carries the reply, return point or comparison of the one before. */
export function moveStatus(note: ReviewNote, next: NoteStatus, time = new Date(), strict = true): ReviewNote {
  if (strict && next !== note.status && !NOTE_TRANSITIONS[note.status].includes(next)) {
    const params = { id: note.id, status: note.status, next }
    throw refusal("NOTE_MOVE_INVALID", { params, status: 409 })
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
