// Notes in words: for the user's agent, and for a list.

import { isForAgents, notesForAgents } from "../../contracts/notes/note-origin.ts"
import { PENDING_STATUSES } from "../../contracts/notes/note-status.ts"
import { noteSeconds, placedNote } from "../../contracts/notes/note-time.ts"
import type { ReviewLocation } from "../../contracts/notes/review-note.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { kindLabel, statusLabel } from "./review-labels.ts"
import type { Note } from "./review-note.ts"
import {
  externalRemotionLocation,
  externalRemotionSource,
  hasSourceVideo,
  type SourceRecord,
  sourceVideoLocation,
  withOpenReview,
} from "./review-source.ts"
import { durationOf, type FilmIndex, fpsOf, type MaybeIndex, scenesOf } from "./selection-frames.ts"
import { ownWorkLocation, remotionInstruction, remotionProject, type StoryboardDraft } from "./selection-text.ts"
import { secondsText } from "./timeline-strip.ts"

/** What an agent can be given. */
export const isWaiting = (note: Note) => isPending(note) && isForAgents(note)

export const isPending = ({ status }: Pick<Note, "status">) => PENDING_STATUSES.includes(status)

/** One line that says what is asked, then the pending notes as a JSON list with one note on each line. */
export function agentBrief(
  jobId: string,
  notes: readonly Note[],
  index?: MaybeIndex,
  storyboard?: StoryboardDraft | null,
  sourceVideo?: SourceRecord | null,
  openReview?: ReviewLocation | null,
) {
  // The source that is passed in wins over the one in the index, and that over the storyboard's. A
  // null counts as not given.
  const given = sourceVideo ?? index?.sourceVideo ?? storyboard?.sourceVideo
  const source = hasSourceVideo(given) ? given : null
  const isHtml = source?.kind === "html"
  const external = externalRemotionSource(index, storyboard)

  // Says where a note lies. The location in an external project replaces the one in the source,
  // though the source itself stays in the entry. Without either, the place in the own work is
  // used, and without an index nothing is added.
  const whereabouts = (note: Note) => {
    const played = source && {
      [isHtml ? "sourceHtml" : "sourceVideo"]: source,
      location: sourceVideoLocation(source, note),
    }
    if (external) {
      return { ...played, external: remotionProject(external), location: externalRemotionLocation(external, note) }
    }
    return played ?? (index && { location: ownWorkLocation(note, index, storyboard) })
  }
  const lines = notesForAgents(notes.filter(isPending)).map(note => {
    // Older notes may have only `t`. A note with `t` 3 becomes start 3, end 3 and scope "moment".
    // The times are filled in before `whereabouts` reads them.
    const start = note.start ?? note.t
    const entry: Note = { ...note, start, end: note.end ?? start, scope: note.scope ?? "moment", t: start }
    // JSON escapes line breaks in a note's text, which keeps each note on one line.
    return `  ${JSON.stringify({ ...entry, ...whereabouts(entry) })}`
  })

  const sentences = [t("review.agentBrief", { jobId })]
  // The same order as in `whereabouts`, so that the instruction fits the locations listed below
  // it.
  if (external) sentences.push(remotionInstruction(external))
  else if (source) sentences.push(t(isHtml ? "review.sourceHtmlInstruction" : "review.sourceVideoInstruction"))
  // Looks at all given notes, including those that are not pending.
  if (notes.some(({ origin }) => origin)) sentences.push(t("review.foreignRule"))
  sentences.push(t("editor.intentRule"))
  // With nothing pending, the list is still valid JSON: "[]".
  return withOpenReview(`${sentences.join(" ")}\n${lines.length ? `[\n${lines.join(",\n")}\n]` : "[]"}`, openReview)
}

/**
 * An index may lack its totals. The seconds are then worked out from it, and the frames count as
 * 0.
 */
function timesOf(index: FilmIndex) {
  const { totalSeconds = durationOf(index), totalFrames = 0 } = index
  return { fps: fpsOf(index), scenes: scenesOf(index), totalSeconds, totalFrames }
}

/** The service answers notes with the times that they were written at. */
export const placedNotes = (notes: readonly Note[], index: FilmIndex): Note[] =>
  notes.map(note => placedNote(timesOf(index), note))

/**
 * Without an index a missing or unreadable time becomes 0, never NaN, which would upset the
 * sorting of the list.
 */
const secondsOf = (note: Note, index: MaybeIndex) => (index ? noteSeconds(timesOf(index), note) : Number(note.t) || 0)

export function noteSummary(note: Note, index?: MaybeIndex) {
  const seconds = secondsOf(note, index)
  const scene = scenesOf(index).find(({ id }) => id === note.sceneId)
  // Used only when no scene matches the note. A note at or after the start of the outro is placed
  // there; otherwise the place stays empty.
  const elsewhere = index?.outro && seconds >= index.outro.start ? t("editor.outro") : ""
  return {
    seconds,
    time: secondsText(seconds),
    where: scene ? t("editor.sceneNumber", { number: formatNumber(scene.index + 1) }) : elsewhere,
    kind: kindLabel(note.kind ?? "other"),
    status: statusLabel(note.status),
    framed: Array.isArray(note.rect),
  }
}
