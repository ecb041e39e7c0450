// Between a work's own notes and the open format that other tools read and answer. No file is touched here.

import { NOTE_ID } from "../../contracts/notes/note-schema.ts"
import { type OpenReview, openReviewSchema, VIDEO_REVIEW_SPEC } from "../../contracts/notes/video-review.ts"
import { type Fields, fieldsOf, isFiniteNumber } from "../../contracts/values.ts"
import {
  CLIP_HINT,
  EXTENSION,
  extensionOf,
  type Hint,
  knownClip,
  merge,
  mergeHints,
  PROP_HINT,
  SCENE_HINT,
  TEXT_HINT,
  textOf,
  unlessEmpty,
} from "./mirror/owned-fields.ts"
import { NOTE_SCOPES, REVIEW_VERSION, type Review, type ReviewNote, reviewFileSchema } from "./note-model.ts"

export { clipHintKey, mergeHints } from "./mirror/owned-fields.ts"

export type OpenNote = OpenReview["notes"][number]
/** The work as seen from the folder of an open notes file. */
export type ReviewContext = { media: OpenReview["media"]; source?: OpenReview["source"] }

/** Takes a text or a parsed value. Some editors begin a file with a byte order mark. */
export function parseOpenReview(raw: unknown): OpenReview {
  // Throws on broken JSON and on anything the schema refuses. The mark has to go first, because
  // JSON.parse does not accept it.
  return openReviewSchema.parse(typeof raw === "string" ? JSON.parse(raw.replace(/^\uFEFF/, "")) : raw)
}

/** One for each note: an id of our form is kept, the others get the lowest free ones. */
export function internalIds(notes: Pick<OpenNote, "id">[]): string[] {
  // Holds the ids of the whole file, so a given id cannot collide with one that only comes later
  // in the list.
  const used = new Set(notes.map(({ id }) => id))
  let number = 0
  return notes.map(({ id }) => {
    if (NOTE_ID.test(id)) return id
    // The count runs on across notes and does not start again, so no number is given twice: "a",
    // "n2", "b" become n1, n2, n3.
    do number++
    while (used.has(`n${number}`))
    return `n${number}`
  })
}

/**
 * Checked twice: the input against the open format, the result against the rules for a work's own
 * notes. Either check throws.
 */
export function fromOpenReview(raw: unknown): Review {
  const { media, notes } = parseOpenReview(raw)
  const ids = internalIds(notes)
  const read = notes.map((note, position) => internalNote(note, ids[position], media))
  return reviewFileSchema.parse({ version: REVIEW_VERSION, notes: read })
}

const present = (fields: Fields) => merge({}, fields)
/**
 * A missing, negative or non-numeric offset gives undefined, and a scene hint with such an offset
 * is then passed over.
 */
const offsetOf = (value: unknown) => (isFiniteNumber(value) && value >= 0 ? value : undefined)
const sentenceOf = (value: unknown) => (isFiniteNumber(value) ? value : textOf(value))

/**
 * Brings a date that can be parsed into the ISO form in UTC; a missing or unreadable one becomes
 * undefined instead of throwing.
 */
function isoTime(value: unknown): string | undefined {
  const time = Date.parse(textOf(value) ?? "")
  return Number.isNaN(time) ? undefined : new Date(time).toISOString()
}

/**
 * Builds the fields of one note. For scene, sentence and offset, a hint goes before our own
 * extension, and that before a default, so that what another tool has put into the hints counts.
 */
function internalNote(open: OpenNote, id: string, media: OpenReview["media"]): Fields {
  const { time, region, hints = [] } = open.target ?? {}
  const { message, at, before, focus } = open.reply ?? {}
  // A note without a time is held as 0 to 0. targetOf knows this pair again and writes no time for
  // it.
  const { start, end } = time ?? { start: 0, end: 0 }
  const ours = extensionOf(open)
  const scene = hints.find(
    ({ type, sceneId, offset }) => type === SCENE_HINT && textOf(sceneId) && offsetOf(offset) !== undefined,
  )
  // Hints that knownClip cannot read turn into an empty list, which flatMap drops.
  const clips = hints.flatMap(hint => (hint.type === CLIP_HINT && knownClip(hint)) || [])
  return present({
    id,
    render: textOf(ours.render) ?? media.render ?? media.sha256 ?? "open-review",
    t: start,
    start,
    end,
    scope: NOTE_SCOPES.find(scope => scope === ours.scope) ?? (start === end ? "moment" : "range"),
    sceneId: scene?.sceneId ?? textOf(ours.sceneId) ?? null,
    sentenceId: sentenceOf(scene?.sentenceId) ?? sentenceOf(ours.sentenceId) ?? null,
    offset: scene?.offset ?? offsetOf(ours.offset) ?? 0,
    rect: region ? [region.x, region.y, region.w, region.h] : null,
    kind: open.kind ?? "other",
    note: open.body,
    status: open.status,
    element: elementOf(fieldsOf(ours.element), hints),
    hints: clips.length ? clips.map(clip => ({ type: CLIP_HINT, ...clip })) : undefined,
    undoneAt: isoTime(ours.undoneAt),
    agentReply: message?.trim() ? message : undefined,
    handledAt: isoTime(at),
    beforeRef: before,
    focus: unlessEmpty(present({ atSeconds: focus?.time, sceneId: textOf(extensionOf(focus).sceneId) })),
  })
}

/**
 * Our own extension wins if it has both text and scene. Otherwise a text hint and a prop hint are
 * needed together: "潮汐" with scene "moon" and path "title" make one element, while either hint
 * alone gives undefined.
 */
function elementOf({ text, sceneId, propPath }: Fields, hints: Hint[]): Fields | undefined {
  if (textOf(text) && textOf(sceneId)) return present({ text, sceneId, propPath: textOf(propPath) })
  const words = hints.find(hint => hint.type === TEXT_HINT && textOf(hint.value))
  const prop = hints.find(hint => hint.type === PROP_HINT && textOf(hint.sceneId) && textOf(hint.propPath))
  return words && prop && { text: words.value, sceneId: prop.sceneId, propPath: prop.propPath }
}

/** Our notes, written over the previous file: what is not ours stays in each of them and around them. */
export function toOpenReview(internal: Review, { media, source }: ReviewContext, previousOpen?: unknown): OpenReview {
  const { notes } = reviewFileSchema.parse(internal)
  const previous = previousOpen ? parseOpenReview(previousOpen) : undefined
  // The same numbering as in fromOpenReview, so that a note read as n2 finds the note "a" it came
  // from. This holds only as long as the previous file still gives its notes the same ids.
  const ids = internalIds(previous?.notes ?? [])
  const counterparts = new Map(previous?.notes.map((note, position) => [ids[position], note]))
  const file = {
    spec: previous?.spec ?? VIDEO_REVIEW_SPEC,
    media: merge(previous?.media, media),
    source: source && merge(previous?.source, source),
    notes: notes.map(note => openNote(note, counterparts.get(note.id))),
  }
  // The merged file has to pass the open schema before anyone gets to write it.
  return openReviewSchema.parse(merge(previous, file, ["notes"]))
}

/**
 * Writes one note over its counterpart, if it has one. The counterpart's id is kept, so n2 goes
 * back as "a" and other tools still recognise it. Fields the open format has no place for, such as
 * `scope` and `undoneAt`, go into the extension.
 */
function openNote(note: ReviewNote, old?: OpenNote): Fields {
  const { scope, render, sceneId, sentenceId, offset, element, undoneAt } = note
  const origin = note.origin && present({ author: note.origin.author, tool: note.origin.tool })
  const next = {
    id: old?.id ?? note.id,
    body: note.note,
    status: note.status,
    kind: note.kind,
    target: unlessEmpty(targetOf(note, old)),
    [EXTENSION]: merge(extensionOf(old), { scope, render, sceneId, sentenceId, offset, element, undoneAt, origin }),
    reply: unlessEmpty(replyOf(note, old?.reply)),
  }
  return merge(old, next, ["body", "status", "kind", "target", "reply"])
}

/**
 * Gives the place of a note in several forms at once: time, region, hints and a media fragment.
 * All are derived from the same values, so a change to one form must be carried into the others.
 */
function targetOf(note: ReviewNote, old?: OpenNote): Fields {
  const { start, end, rect } = note
  const target = old?.target
  // Only for a note that had no time in the file and still stands at 0 to 0. A new note at the
  // very start has no counterpart and gets its time written.
  const cameUntimed = old && !target?.time && start === 0 && end === 0
  const hints = mergeHints(target?.hints ?? [], ownedHints(note), clearedHints(note, extensionOf(old)))
  // Shares become percentages: 0.25, 0.5, 0.125, 0.75 give 25,50,12.5,75.
  const area = rect ? `&xywh=percent:${rect.map(share => share * 100).join(",")}` : ""
  return merge(target, {
    time: cameUntimed ? undefined : merge(target?.time, { start, end }),
    region: rect ? merge(target?.region, { x: rect[0], y: rect[1], w: rect[2], h: rect[3] }) : undefined,
    hints: hints.length ? hints : undefined,
    fragment: cameUntimed ? undefined : `#t=${start},${end}${area}`,
  })
}

/**
 * The hints that follow from our note as it is now. A null scene gives no scene hint, and an
 * element without a path gives only its text.
 */
function ownedHints({ sceneId, sentenceId, offset, element, hints = [] }: ReviewNote): Hint[] {
  return [
    ...(sceneId === null ? [] : [{ type: SCENE_HINT, sceneId, sentenceId, offset }]),
    ...(element ? [{ type: TEXT_HINT, value: element.text }] : []),
    ...(element?.propPath ? [{ type: PROP_HINT, sceneId: element.sceneId, propPath: element.propPath }] : []),
    ...hints,
  ]
}

/**
 * Names the hint types whose content our note has lost since the last writing. It goes by the
 * extension of the earlier note, not by its hints, so a hint from another tool that was not yet
 * taken into our fields does not count as cleared. An element that loses only its path gives just
 * the prop type.
 */
function clearedHints({ sceneId, element }: ReviewNote, earlier: Fields): string[] {
  return [
    ...(textOf(earlier.sceneId) && sceneId === null ? [SCENE_HINT] : []),
    ...(earlier.element && !element ? [TEXT_HINT] : []),
    ...(earlier.element && !element?.propPath ? [PROP_HINT] : []),
  ]
}

/**
 * Merges from the inside out: the scene into the focus's extension, that into the focus, and the
 * focus into the reply. A focus of ours that has been cleared thus leaves foreign fields at each
 * level in place, and a level with nothing left is dropped.
 */
function replyOf({ agentReply, handledAt, beforeRef, focus }: ReviewNote, old: OpenNote["reply"]): Fields {
  const scene = merge(extensionOf(old?.focus), { sceneId: focus?.sceneId })
  const place = merge(old?.focus, { time: focus?.atSeconds, [EXTENSION]: unlessEmpty(scene) })
  return merge(old, { message: agentReply, at: handledAt, before: beforeRef, focus: unlessEmpty(place) })
}
