// The open notes file as an agent reads it through the service. Whoever wrote the file first may not be the user: of what
// is not ours it holds only the notes that the user has picked.
import { notesForAgents } from "../../contracts/notes/note-origin.ts"
import type { ReviewNote } from "../../contracts/notes/review-note.ts"
import type { OpenReview } from "../../contracts/notes/video-review.ts"
import { plainLine } from "../../contracts/quotation.ts"
import { EXTENSION, extensionOf } from "./mirror/owned-fields.ts"
import { internalId, noteIdsOf, readState } from "./mirror/state.ts"
import { readInternalReview } from "./note-file.ts"
import { readOpenReview } from "./video-review.ts"
import type { OpenNote } from "./video-review-format.ts"

const MEDIA = ["uri", "sha256", "duration", "fps", "width", "height", "render"]
const SOURCE = ["kind", "root", "entry", "composition"]

/**
 * Joins two readings of the same notes: the open file gives the order and the entries, the
 * internal review decides which of them are told. Both are matched through the internal id.
 */
export async function readReviewForAgents(jobId: string): Promise<OpenReview> {
  const review = await readInternalReview(jobId)
  // The rest is gathered only to read the extension from it; other top-level fields of the file
  // are not handed on.
  const { spec, media, source, notes, ...more } = await readOpenReview(jobId)
  const { sourceRoot, batchNote, about } = extensionOf(more)
  const ids = noteIdsOf(review, (await readState(jobId)) ?? {}, { stored: true })
  const told = new Map(notesForAgents(review.notes).map(note => [note.id, note]))
  return {
    spec,
    media: knownFields(media, MEDIA),
    ...(source && { source: knownSource(source) }),
    notes: notes.flatMap(open => {
      // An entry whose id leads to no told note is dropped. One with an origin is rebuilt field by
      // field, the others pass as the file has them.
      const note = told.get(internalId(ids, open.id))
      if (!note) return []
      return note.origin ? quotation(open, note) : open
    }),
    [EXTENSION]: { jobId, sourceRoot, batchNote, about },
  } as OpenReview
}

export const knownSource = (source: NonNullable<OpenReview["source"]>) => knownFields(source, SOURCE)

function knownFields<Given extends object>(given: Given, names: string[]): Given {
  // Names outside the list are dropped, and strings go through plainLine with a limit of 1000;
  // numbers and other values stay as they are.
  const entries = Object.entries(given).filter(([name]) => names.includes(name))
  return Object.fromEntries(
    entries.map(([name, value]) => [name, typeof value === "string" ? plainLine(value, 1000) : value]),
  ) as Given
}

/**
 * Text, status, kind and region come from the internal note. The open entry adds its id, its
 * origin and its time, for which the internal start and end stand in when it has none.
 */
function quotation(open: OpenNote, given: ReviewNote): OpenNote {
  const { note, rect, status, kind } = given
  const { start, end } = open.target?.time ?? given
  // Without a rect the four values are undefined, but region is then undefined too and is left out
  // of the target.
  const [x, y, w, h] = rect ?? []
  const region = rect && { x, y, w, h }
  const { origin } = extensionOf(open)
  return {
    id: open.id,
    body: note,
    status,
    kind,
    target: { time: { start, end }, ...(region && { region }) },
    [EXTENSION]: { origin },
  } as OpenNote
}
