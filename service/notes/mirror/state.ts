// What a work remembers of its open notes file from one pass to the next.
import { join } from "node:path"
import type { NoteStatus } from "../../../contracts/notes/note-status.ts"
import type { Review, ReviewLocation } from "../../../contracts/notes/review-note.ts"
import { fieldsOf, isRecord } from "../../../contracts/values.ts"
import { readJson } from "../../base/common.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import type { OpenNote } from "../video-review-format.ts"
import { extensionOf, merge } from "./owned-fields.ts"
import { writeAtomic } from "./shared-file.ts"

const STATE_FILE = "video-review-state.json"

/** What an agent may change on a note through the file. */
export type NoteResult = {
  status: NoteStatus
  message?: string
  at?: string
  before?: string
  time?: number
  sceneId?: unknown
}

/** Notes are named by their ids in the file. */
export interface ReviewState {
  location?: ReviewLocation
  /** The internal ids of those that are called differently in the file. */
  externalIds?: Record<string, string>
  /** Removed from the work: an old copy of the file does not bring them back. */
  deletedIds?: string[]
  batchNote?: string
  /** The owner of the file at the usual place whose notes have been taken in: they come once. */
  tookFrom?: string
  /** A file has been written beside the source. */
  userWritten?: boolean
  writtenNotes?: Record<string, OpenNote>
  /** The results as last written: whatever differs from them is somebody's answer. */
  baseline?: Record<string, NoteResult>
}

export const stateFile = (jobId: string) => join(jobPath(jobId), STATE_FILE)

/** Null when it is missing or damaged. */
export async function readState(jobId: string): Promise<ReviewState | null> {
  const state = await readJson<unknown>(stateFile(jobId)).catch(() => null)
  return isRecord(state) ? state : null
}

export const writeState = (jobId: string, state: ReviewState) => writeAtomic(stateFile(jobId), state)

export function resultFields({ status, reply }: OpenNote): NoteResult {
  const { message, at, before, focus } = reply ?? {}
  return merge(
    {},
    { status, message, at, before, time: focus?.time, sceneId: extensionOf(focus).sceneId },
  ) as NoteResult
}

/** Later records win. A map, because other tools choose the ids: "constructor" is one. */
export const tableOf = <T>(...records: (Record<string, T> | undefined)[]) =>
  new Map(records.flatMap(record => Object.entries(fieldsOf(record)) as [string, T][]))

/** How the notes of the file and those of the work belong together. */
export interface NoteIds {
  external: Map<string, string>
  deleted: Set<string>
}

export const internalId = ({ external }: NoteIds, fileId: string) => external.get(fileId) ?? fileId

/** The other way round, for the internal ids that are called differently in the file. */
export const fileIds = ({ external, deleted }: NoteIds) =>
  new Map([...external].filter(([fileId]) => !deleted.has(fileId)).map(([fileId, id]) => [id, fileId]))

/** A note that we wrote and no longer have was deleted, unless all notes went at once with their file. */
export function noteIdsOf(
  review: Review,
  state: ReviewState,
  { stored, overrides }: { stored: boolean; overrides?: Record<string, string> },
): NoteIds {
  const deleted = new Set(Array.isArray(state.deletedIds) ? state.deletedIds : [])
  const ids = { external: tableOf(state.externalIds, overrides), deleted }
  if (!stored) return ids
  const kept = new Set(review.notes.map(({ id }) => id))
  for (const fileId of tableOf<unknown>(state.writtenNotes, state.baseline).keys()) {
    if (!kept.has(internalId(ids, fileId))) deleted.add(fileId)
  }
  return ids
}
