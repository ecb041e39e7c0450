// A work's notes: reading them, and the one path by which they change. Both take in the open notes file on the way.
import { refusal } from "../../contracts/failure.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { markPicked } from "../../contracts/notes/note-origin.ts"
import { placedNote } from "../../contracts/notes/note-time.ts"
import type { ClipHint } from "../../contracts/notes/review-note.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { type Fields, isRecord } from "../../contracts/values.ts"
import { withFileLockInOrder } from "../base/disk/file-lock.ts"
import { isFile } from "../base/disk/is-file.ts"
import { hyperframesHintsAt } from "../render/timeline/hyperframes-clips.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { applyAgentUpdate } from "./agent-updates.ts"
import { readWork } from "./mirror/destination.ts"
import type { SyncOptions } from "./mirror/reconcile.ts"
import { tableOf } from "./mirror/state.ts"
import { readInternalReview, reviewFile, writeInternalReview } from "./note-file.ts"
import { type NoteFocus, nextNoteId, type Review, type ReviewNote } from "./note-model.ts"
import { currentRender, reviewTimeline } from "./note-picture.ts"
import {
  alignedAnchor,
  checkElement,
  checkKind,
  checkNote,
  checkRange,
  checkRect,
  checkSentence,
  checkStatus,
  moveStatus,
} from "./note-rules.ts"
import { readReviewLocation, syncOpenReview } from "./video-review.ts"
import { type WorkFiles, workFiles } from "./work-files.ts"

export { noteSeconds } from "../../contracts/notes/note-time.ts"

const TIME_FIELDS = ["t", "start", "end", "scope"]
const EDITABLE_FIELDS = ["status", "note", "kind", "rect", "sentenceId", "element", ...TIME_FIELDS]

export type ReplyFocus = NoteFocus & { noteIds: string[] }

/** The notes where they lie in the film as it is now. */
export async function readReview(jobId: string): Promise<Review> {
  const files = workFiles(jobPath(jobId))
  const review = await readStoredReview(jobId, files)
  return { ...review, notes: await placedNotes(jobId, review.notes, files) }
}

/** A film without a picture leaves them where they were written. */
export async function placedNotes(jobId: string, notes: ReviewNote[], files?: WorkFiles): Promise<ReviewNote[]> {
  const index = notes.length ? await reviewTimeline(jobId, files).catch(() => null) : null
  return index ? notes.map(note => placedNote(index, note)) : notes
}

/** A work without notes and without an open notes file is read without the lock, and nothing is written for it. */
export async function readStoredReview(jobId: string, files?: WorkFiles): Promise<Review> {
  const review = await readInternalReview(jobId)
  if (!review.notes.length && !(await hasOpenFile(jobId))) return review
  return (await syncReviewSidecar(jobId, files)).review
}

async function hasOpenFile(jobId: string): Promise<boolean> {
  const { job, destination } = await readWork(jobPath(jobId))
  return job !== null && isFile((await readReviewLocation(jobId))?.path ?? destination.file)
}

/** `focus` is where the replies that this very merge has brought lead. */
export function syncReviewSidecar(
  jobId: string,
  files?: WorkFiles,
): Promise<{ review: Review; changed: boolean; focus: ReplyFocus | null }> {
  return transaction(jobId, async () => {
    const review = await readInternalReview(jobId)
    const before = focusTexts(review.notes)
    const persist = (merged: Review) => writeInternalReview(jobId, merged)
    const options = { persist, files }
    const { changed, adopted, externalIds } = await syncOpenReview(jobId, review, applyAgentUpdate, options)
    const ids = tableOf(externalIds)
    const answered = Object.keys(adopted).flatMap(
      fileId => review.notes.find(({ id }) => id === (ids.get(fileId) ?? fileId)) ?? [],
    )
    return { review, changed, focus: newFocus(answered, before) }
  })
}

const focusText = (note: ReviewNote) => JSON.stringify(note.focus ?? null)

export const focusTexts = (notes: ReviewNote[]) => new Map(notes.map(note => [note.id, focusText(note)]))

/** The first focus that was not there before, with all notes that have a new one. */
export function newFocus(notes: ReviewNote[], before: Map<string, string>): ReplyFocus | null {
  const moved = notes.filter(note => note.focus && focusText(note) !== before.get(note.id))
  return moved.length ? { ...moved[0].focus, noteIds: moved.map(({ id }) => id) } : null
}

export async function addReviewNote(jobId: string, given: unknown): Promise<ReviewNote> {
  const body: Fields = isRecord(given) ? given : {}
  const rect = checkRect(body.rect)
  const element = checkElement(body.element)
  const note = checkNote(body.note)
  const kind = checkKind(body.kind ?? (rect || element ? "visual" : body.scope === "sentence" ? "text" : "other"))
  const { status = "open" } = body
  if (status !== "open" && status !== "queued") throw refusal("NOTE_NEW_STATUS_INVALID")
  const files = workFiles(jobPath(jobId))
  const index = await reviewTimeline(jobId, files)
  const { hints, ...place } = placeOf(body, index)
  const render = await currentRender(files.folder, files)
  if (body.sentenceId !== undefined) place.sentenceId = checkSentence(body.sentenceId)

  return mutate(jobId, ({ notes }, reservedIds) => {
    const id = nextNoteId([...notes.map(each => each.id), ...reservedIds])
    const optional = { ...(element && { element }), ...(hints.length > 0 && { hints }) }
    const added: ReviewNote = { id, render, ...place, rect, kind, note, status, ...optional }
    notes.push(added)
    return added
  })
}

function placeOf(body: Fields, index: TimelineIndex, previous?: ReviewNote) {
  const range = checkRange(body, index, previous)
  const hints: ClipHint[] = hyperframesHintsAt(index.clips ?? [], range.start)
  const last = range.end > range.start && alignedAnchor(index, range.end - 1 / index.fps).sceneId
  return { ...range, ...alignedAnchor(index, range.start), ...(last && { endSceneId: last }), hints }
}

/** Whoever sends a note back with its times as they are does not move it, wherever the film ends now. */
const keepsRange = ({ start, end, scope }: Fields, note: ReviewNote) =>
  thousandths(Number(start)) === note.start &&
  thousandths(Number(end)) === note.end &&
  (scope === undefined || scope === note.scope)

/** The user's edit: any status may be set, and none needs a reason. */
export async function updateReviewNote(jobId: string, noteId: string, given: unknown): Promise<ReviewNote> {
  const body: Fields = isRecord(given) ? given : {}
  const gives = (field: string) => body[field] !== undefined
  if (!EDITABLE_FIELDS.some(gives)) throw refusal("NOTE_CHANGE_REQUIRED")
  const { status } = body
  if (status !== undefined) checkStatus(status)
  const fields = {
    ...(gives("note") && { note: checkNote(body.note) }),
    ...(gives("kind") && { kind: checkKind(body.kind) }),
    ...(gives("rect") && { rect: checkRect(body.rect) }),
    ...(gives("element") && { element: checkElement(body.element) }),
  }
  const index = TIME_FIELDS.some(gives) ? await reviewTimeline(jobId) : null

  return mutate(jobId, ({ notes }) => {
    const note = notes.find(({ id }) => id === noteId)
    if (!note) throw refusal("NOTE_UNKNOWN", { params: { id: noteId }, status: 404 })
    const placed = index && placedNote(index, note)
    if (placed && !keepsRange(body, placed)) {
      delete note.endSceneId
      Object.assign(note, placeOf(body, index, placed))
    }
    if (gives("sentenceId")) note.sentenceId = checkSentence(body.sentenceId)
    Object.assign(note, fields)
    if (!note.hints?.length) delete note.hints
    if (!note.element) delete note.element
    if (status === undefined) return note
    markPicked(note, status)
    return moveStatus(note, status, new Date(), false)
  })
}

/** Not to be entered again from inside its action. */
export async function transaction<T>(jobId: string, action: () => Promise<T>): Promise<T> {
  return withFileLockInOrder(`${reviewFile(jobId)}.lock`, action)
}

/** The one way to change notes. A change that throws leaves everything as it was. */
export async function mutate<T>(
  jobId: string,
  change: (review: Review, reservedIds: string[]) => T,
  batch: Pick<SyncOptions, "batchNote" | "batchQueuedIds"> = {},
): Promise<T> {
  const persist = (review: Review) => writeInternalReview(jobId, review)
  return transaction(jobId, async () => {
    // Read under the lock: while this change waited for it, the film may have become another.
    const files = workFiles(jobPath(jobId))
    const review = await readInternalReview(jobId)
    const taken = await syncOpenReview(jobId, review, applyAgentUpdate, { mirror: false, files })
    const answer = await change(review, taken.reservedIds)
    await persist(review)
    const { location } = await syncOpenReview(jobId, review, applyAgentUpdate, {
      ...batch,
      files,
      persist,
      baselineOverrides: taken.adopted,
      writtenOverrides: taken.observed,
      externalIdsOverrides: taken.externalIds,
      warningsOverrides: taken.location.warnings,
    })
    // Still under the lock, so that of two changes the later one has the last word in the agent's sheet.
    const { writeJobBrief } = await import("./job-brief.ts")
    await writeJobBrief(jobId, { notes: review.notes, openReview: location, files }).catch(() => {})
    return answer
  })
}

export function noteRange({ t, start = t, end = start }: Pick<ReviewNote, "t" | "start" | "end">): string {
  return end > start ? `${start.toFixed(2)}–${end.toFixed(2)}` : start.toFixed(2)
}
