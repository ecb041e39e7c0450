// One pass over the open notes file: take in what others wrote, save it, then write the file anew. It runs under the
// lock of the work's notes.

import { mkdir } from "node:fs/promises"
import { dirname } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { NOTE_ID } from "../../../contracts/notes/note-schema.ts"
import type { Review, ReviewLocation } from "../../../contracts/notes/review-note.ts"
import { UNFINISHED } from "../../../contracts/notes/review-note.ts"
import { messageOf } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { readInternalReview, reviewFile, saveFailure } from "../note-file.ts"
import type { ReviewNote } from "../note-model.ts"
import type { OpenNote } from "../video-review-format.ts"
import type { WorkFiles } from "../work-files.ts"
import { IMAGES_FOLDER, readWork } from "./destination.ts"
import { type ApplyUpdate, type Intake, isOurFile, takeIn, takeInGuest, warningAbout } from "./intake.ts"
import { extensionOf } from "./owned-fields.ts"
import { type Mirrored, projectOpen, withShots } from "./projection.ts"
import { writeAtomic } from "./shared-file.ts"
import {
  internalId,
  type NoteResult,
  noteIdsOf,
  type ReviewState,
  readState,
  resultFields,
  tableOf,
  writeState,
} from "./state.ts"
import { currentTarget, fallbackTarget, type Target } from "./target.ts"

/**
 * Only the newest distinct warnings are kept in the stored location; the oldest fall off first.
 */
const MAX_WARNINGS = 20

export interface SyncOptions {
  /** What the caller has read of the work already. */
  files?: WorkFiles
  /** False: take in only, and write nothing. */
  mirror?: boolean
  /**
   * Called only when taking in has changed the notes. Without it the change stays in the `review`
   * object of the caller, and the answers read are not counted as seen.
   */
  persist?: (review: Review) => Promise<unknown>
  // What a pass without writing has learnt, for the pass that writes.
  baselineOverrides?: Record<string, NoteResult>
  /**
   * Notes by file id as an earlier pass read them. They win over the stored ones and are
   * remembered even if this pass fails before writing.
   */
  writtenOverrides?: Record<string, OpenNote>
  externalIdsOverrides?: Record<string, string>
  /**
   * Replaces the warnings of the stored location instead of adding to them.
   */
  warningsOverrides?: string[]
  batchNote?: string
  /** Needs no care of its own: a status that was set here wins over the file's anyway. */
  batchQueuedIds?: string[]
}

/** Notes are named by their ids in the file. */
export interface SyncResult {
  /**
   * Whether the notes of the work changed, not whether the file was written.
   */
  changed: boolean
  location: ReviewLocation
  adopted: Record<string, NoteResult>
  /**
   * The file's notes as read, before this pass wrote anything.
   */
  observed: Record<string, OpenNote>
  externalIds: Record<string, string>
  /** Ids that a new note must not get. */
  reservedIds: string[]
}

/**
 * `tookFrom` is set only when a guest's notes come in during this pass; otherwise the one in
 * `state` goes on.
 */
type Pass = Mirrored & { state: ReviewState; warnings: string[]; tookFrom?: string }

const resultsOf = (notes: Map<string, OpenNote>) => [...notes].map(([id, note]) => [id, resultFields(note)] as const)

/**
 * Changes `review.notes` in place. The order matters: the answers are taken in and saved first,
 * and only then is the file overwritten, so that a failed save leaves them in the file for the
 * next pass.
 */
export async function reconcileOpenReview(
  jobId: string,
  review: Review,
  applyUpdate: ApplyUpdate,
  options: SyncOptions = {},
): Promise<SyncResult> {
  const { mirror = true, persist, baselineOverrides, writtenOverrides, externalIdsOverrides } = options
  const [work, saved, stored] = await Promise.all([
    readWork(jobPath(jobId), options.files),
    options.files ? options.files.once("state of the notes file", () => readState(jobId)) : readState(jobId),
    isFile(reviewFile(jobId)),
  ])
  const state = saved ?? {}
  // `stored` tells a note that was deleted from a review file that is gone: without that file, no
  // missing note is counted as deleted.
  const ids = noteIdsOf(review, state, { stored, overrides: externalIdsOverrides })
  const seen = tableOf(writtenOverrides)
  // Warnings that begin with UNFINISHED are not carried over; they stay only if this pass raises
  // them again.
  const lasting = (options.warningsOverrides ?? state.location?.warnings ?? []).filter(
    text => !text.startsWith(UNFINISHED),
  )
  const pass: Pass = { work, review, ids, state, batchNote: options.batchNote ?? state.batchNote, warnings: lasting }
  try {
    const target = await currentTarget(work, state.location)
    const isMoved = target.movedFrom !== undefined
    // What this work has written last tells nothing of a file that another one has written.
    const { writtenNotes, baseline } = isMoved ? {} : state
    // In these tables later records win. If the stored baseline has n1 as "queued" and an override
    // has it as "done", then "done" in the file is no new answer.
    const known = {
      ids,
      written: tableOf(writtenNotes, writtenOverrides),
      baseline: tableOf(baseline, Object.fromEntries(resultsOf(seen)), baselineOverrides),
      remembers: saved !== null,
      isMoved,
      isOurFile: target.previous !== null && isOurFile(target.previous, pass),
      moved: await notesOf(target.movedFrom),
    }
    const taken = takeIn(target.previous, review.notes, known, applyUpdate)
    const { notes, changed, adopted, warnings } = await withGuest(pass, target, taken)
    // A warning about a note that has now been answered is out of date, so it goes before the new
    // ones are added.
    const answered = [...adopted.keys()].map(warningAbout)
    pass.warnings = [...lasting.filter(text => !answered.some(start => text.startsWith(start))), ...warnings]
    if (changed) {
      review.notes = notes
      await save(review, persist)
    }
    const observed = new Map(target.previous?.notes.map(note => [note.id, note]))
    // What was read counts as seen only if it changed nothing or has been saved. Otherwise a
    // failed write would remember answers that no review holds.
    if (!changed || persist) for (const [id, note] of observed) seen.set(id, note)
    return {
      changed,
      location: mirror ? await writeMirror(pass, target) : { ...state.location, warnings: pass.warnings },
      adopted: Object.fromEntries(adopted),
      observed: Object.fromEntries(observed),
      externalIds: Object.fromEntries(ids.external),
      reservedIds: reservedIds(pass, observed.keys()),
    }
  } catch (error) {
    // After a failed save the answers must stay unknown to the state, or the next pass would take
    // them for old ones.
    if (mirror && codeOf(error) !== "REVIEW_SAVE_FAILED") await rememberIntake(pass, seen)
    throw error
  }
}

/**
 * A review that cannot be read counts as one without notes, so that another work's damaged file
 * does not stop this pass.
 */
const notesOf = async (jobId: string | undefined): Promise<ReviewNote[]> =>
  jobId
    ? readInternalReview(jobId).then(
        ({ notes }) => notes,
        () => [],
      )
    : []

/** Notes that came with the film in somebody else's file come in once, and their file stays as it is. */
async function withGuest(pass: Pass, { previous, guest }: Target, taken: Intake): Promise<Intake> {
  // Made a string so that a missing job id can be remembered and compared like any other.
  const owner = guest && String(extensionOf(guest.open).jobId)
  if (!guest || owner === pass.state.tookFrom) return taken
  pass.tookFrom = owner
  const usedIds = reservedIds(pass, previous?.notes.map(({ id }) => id) ?? [])
  // Works on the notes as the first intake left them, and keeps clear of ids that are in use in
  // the work's own file.
  const { notes, changed, warnings } = takeInGuest(guest.open, taken.notes, usedIds, await notesOf(guest.movedFrom))
  return { ...taken, notes, changed: taken.changed || changed, warnings: [...taken.warnings, ...warnings] }
}

async function save(review: Review, persist: SyncOptions["persist"]): Promise<void> {
  try {
    await persist?.(review)
  } catch (error) {
    // Gives the error the code by which `reconcileOpenReview` knows that nothing was saved.
    throw saveFailure(error)
  }
}

/**
 * With notes n1 and n2, a deleted n3 is returned. A new note under that id would be left out by
 * `ofOurNotes`, which skips deleted ids.
 */
function reservedIds({ review, ids }: Pass, inFile: Iterable<string>): string[] {
  const ours = new Set(review.notes.map(({ id }) => id))
  const used = new Set([...inFile, ...ids.deleted, ...ids.external.keys(), ...ids.external.values()])
  return [...used].filter(id => NOTE_ID.test(id) && !ours.has(id))
}

/** The entries of those notes of the file that are the work's. */
function ofOurNotes<T>({ review, ids }: Pass, entries: Iterable<readonly [string, T]>): Record<string, T> {
  const ours = new Set(review.notes.map(({ id }) => id))
  // Entries of other people's notes must stay out: `noteIdsOf` takes every remembered id without a
  // note in the work for a deleted one.
  return Object.fromEntries([...entries].filter(([id]) => ours.has(internalId(ids, id)) && !ids.deleted.has(id)))
}

/** The file could not be written, but what it said is saved: taken in again, it would undo what the user does next. */
async function rememberIntake(pass: Pass, seen: Map<string, OpenNote>): Promise<void> {
  const { work, state, ids, tookFrom = state.tookFrom } = pass
  // Nothing was learnt, so the state stays untouched.
  if (!seen.size && tookFrom === state.tookFrom) return
  await writeState(work.id, {
    ...state,
    tookFrom,
    externalIds: Object.fromEntries(ids.external),
    writtenNotes: { ...state.writtenNotes, ...ofOurNotes(pass, seen) },
    baseline: { ...state.baseline, ...ofOurNotes(pass, resultsOf(seen)) },
  })
}

async function writeMirror(pass: Pass, current: Target): Promise<ReviewLocation> {
  let target = current
  // Tries the data folder once. A file that somebody changed meanwhile is no reason to move away
  // from it, so that error goes to the caller.
  const notes = await writeTarget(pass, target).catch(async error => {
    if (target.fallback || codeOf(error) === "OPEN_REVIEW_CHANGED") throw error
    pass.warnings.push(`原位置无法写入批注文件，已改存到数据目录：${messageOf(error)}`)
    target = await fallbackTarget(pass.work, pass.warnings)
    return writeTarget(pass, target)
  })

  const { work, state, ids, batchNote, tookFrom = state.tookFrom } = pass
  const { path, fallback, existingReview } = target
  // True on the first write beside the source, and on the first to a separate file. `notice` stays
  // true from then on, though the next pass finds `userWritten` set and gets false here.
  const isFirst = (!fallback && !state.userWritten) || (existingReview && !state.location?.existingReview)
  const location: ReviewLocation = {
    path,
    fallback,
    ...(existingReview && { existingReview }),
    notice: state.location?.notice === true || isFirst,
    warnings: [...new Set(pass.warnings)].slice(-MAX_WARNINGS),
  }
  const written = new Map(notes.map(note => [note.id, note]))
  // Replaces the whole state, where `rememberIntake` adds to the old one: the file has just been
  // written in full, so older entries have no use.
  await writeState(work.id, {
    location,
    externalIds: Object.fromEntries(ids.external),
    deletedIds: [...ids.deleted],
    batchNote,
    tookFrom,
    userWritten: state.userWritten === true || !fallback,
    writtenNotes: ofOurNotes(pass, written),
    baseline: ofOurNotes(pass, resultsOf(written)),
  })
  return location
}

async function writeTarget(pass: Pass, target: Target): Promise<OpenNote[]> {
  const { path, fallback, existingReview, previous, content } = target
  // Comes before any folder or picture is made, and sends `writeMirror` to the data folder.
  if (target.occupied) throw failure("OPEN_REVIEW_OCCUPIED", { params: { path }, status: 409 })
  if (fallback || existingReview) await mkdir(dirname(path), { recursive: true })
  const images = fallback ? IMAGES_FOLDER : pass.work.destination.images
  const open = await withShots(await projectOpen(pass, path, previous), pass, path, images)
  // `content` is what the pass has read. If the file differs by now, or exists where there was
  // none, the write fails with OPEN_REVIEW_CHANGED.
  await writeAtomic(path, open, content)
  return open.notes
}
