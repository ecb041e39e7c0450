// What others wrote into the open notes file: answers to our notes, and notes of their own.

import { focusSchema, NOTE_ID } from "../../../contracts/notes/note-schema.ts"
import { PENDING_STATUSES } from "../../../contracts/notes/note-status.ts"
import type { NoteOrigin } from "../../../contracts/notes/review-note.ts"
import type { OpenReview } from "../../../contracts/notes/video-review.ts"
import { plainLine } from "../../../contracts/quotation.ts"
import { isRecord } from "../../../contracts/values.ts"
import { messageOf } from "../../base/common.ts"
import type { applyAgentUpdate } from "../agent-updates.ts"
import { HANDOFF_FIELDS, MAX_REPLY, nextNoteId, type ReviewNote } from "../note-model.ts"
import { fromOpenReview, type OpenNote } from "../video-review-format.ts"
import { EXTENSION, extensionOf } from "./owned-fields.ts"
import type { Mirrored } from "./projection.ts"
import { fileIds, internalId, type NoteIds, type NoteResult, resultFields } from "./state.ts"

export type ApplyUpdate = typeof applyAgentUpdate

interface Known {
  /** Gains the pairs that are found. */
  ids: NoteIds
  /** The notes of the file as we last wrote or saw them, and their results. */
  written: Map<string, OpenNote>
  baseline: Map<string, NoteResult>
  /** False when the work remembers nothing of its file. */
  remembers: boolean
  /** Whether this workspace has written the file: what stood there before may be anybody's. */
  isOurFile: boolean
  /** Another work here has written the file: a note there and one of ours may have the same id by chance. */
  isMoved: boolean
  /** The notes of that work: what stands there too is the user's. */
  moved: ReviewNote[]
}

export interface Intake {
  notes: ReviewNote[]
  changed: boolean
  adopted: Map<string, NoteResult>
  warnings: string[]
}

/** How the warnings about one note begin: they hold until that note is answered again. */
export const warningAbout = (fileId: string) => `批注 ${fileId} 在批注文件里的改动未采纳：`

/** The notes that are given stay as they are. */
export function takeIn(file: OpenReview | null, stored: ReviewNote[], known: Known, applyUpdate: ApplyUpdate): Intake {
  const intake: Intake = { notes: [...stored], changed: false, adopted: new Map(), warnings: [] }
  const theirs = file?.notes.filter(({ id }) => !known.ids.deleted.has(id)) ?? []
  pairNotes(theirs, stored, known)
  // What another work's file holds is the user's only as far as that work knows it.
  const source = { isOurFile: known.isOurFile && !known.isMoved, moved: known.moved }
  const positions = new Map(stored.map(({ id }, position) => [id, position]))
  for (const open of theirs) {
    const position = positions.get(internalId(known.ids, open.id))
    if (position === undefined) {
      if (open.target?.time) importNote(intake, file!, open, internalId(known.ids, open.id), source)
      continue
    }
    // Whoever wrote it cannot have been asked anything.
    if (!known.isOurFile) continue
    const result = resultFields(open)
    const baseline = known.baseline.get(open.id)
    if (baseline ? JSON.stringify(result) === JSON.stringify(baseline) : agrees(result, stored[position])) continue
    const note = structuredClone(stored[position])
    const refusal = adopt(note, result, baseline, applyUpdate)
    if (refusal) intake.warnings.push(warningAbout(open.id) + refusal)
    intake.notes[position] = note
    intake.adopted.set(open.id, result)
    intake.changed = true
  }
  return intake
}

/**
 * Takes in what lies at the usual place of a work that keeps a separate file. `usedIds` are those that no note may get. A
 * process may die before it could remember this, so a note that is there already does not come again.
 */
export function takeInGuest(
  file: OpenReview,
  stored: ReviewNote[],
  usedIds: Iterable<string>,
  moved: ReviewNote[],
): Intake {
  const intake: Intake = { notes: [...stored], changed: false, adopted: new Map(), warnings: [] }
  let latest = nextNoteId([...usedIds, ...stored.map(({ id }) => id)])
  for (const open of file.notes) {
    if (!open.target?.time || stored.some(note => saysSame(note, open))) continue
    importNote(intake, file, open, latest, { isOurFile: false, moved })
    latest = nextNoteId([latest])
  }
  return intake
}

const saysSame = ({ note, start }: ReviewNote, { body, target }: OpenNote) =>
  note === body && start === target?.time?.start

const agrees = (result: NoteResult, { status, agentReply, focus }: ReviewNote) =>
  result.status === status &&
  result.message === agentReply &&
  result.time === focus?.atSeconds &&
  result.sceneId === focus?.sceneId

/**
 * Gives each note of the file the internal id that it has or will have. Whoever adds a note there picks its id without
 * asking, perhaps the very one that a note from the page got at that time: both notes stay, each under the id that its
 * writer knows.
 */
function pairNotes(theirs: OpenNote[], ours: ReviewNote[], known: Known): void {
  const { ids, written, baseline, remembers, isOurFile, isMoved } = known
  const { external, deleted } = ids
  const byId = new Map(ours.map(note => [note.id, note]))
  const inFile = new Set(theirs.map(({ id }) => id))
  const renamed = fileIds(ids)
  const taken = () => [...byId.keys(), ...inFile, ...deleted, ...external.keys(), ...external.values()]
  let latest: string | undefined
  const freshId = () => {
    latest = nextNoteId(latest ? [latest] : taken())
    return latest
  }
  const isUnwritten = ({ id }: ReviewNote) => !renamed.has(id) && !baseline.has(id) && !inFile.has(id)
  // A note of the user's never stood in somebody else's file, whatever id or words one there has.
  const mayStandThere = (note: ReviewNote | undefined) => isOurFile || !note || note.origin !== undefined
  const unwritten = new Set(ours.filter(note => isUnwritten(note) && mayStandThere(note)))

  for (const open of theirs) {
    const paired = external.get(open.id)
    if (paired && mayStandThere(byId.get(paired))) continue
    const namesake = byId.get(open.id)
    const time = open.target?.time
    // Ours with other words still bears our extension; a note that was added to an older copy of the file does not.
    const isOurs = (note: ReviewNote) => {
      if (!mayStandThere(note)) return false
      if (isMoved) return saysSame(note, open)
      if ([note.note, written.get(open.id)?.body].includes(open.body)) return true
      return remembers ? baseline.has(open.id) && EXTENSION in open : note.start === time?.start
    }
    const clashes = paired || renamed.has(open.id) || (namesake && !isOurs(namesake))
    if (!clashes && (NOTE_ID.test(open.id) || !time)) continue
    // Taken in already, by a process that died before it could remember that.
    const twin = [...unwritten].find(note => saysSame(note, open))
    if (twin) unwritten.delete(twin)
    external.set(open.id, twin?.id ?? freshId())
  }

  const named = fileIds(ids)
  for (const { id } of ours) {
    if (named.has(id) || !(external.has(id) || deleted.has(id))) continue
    const used = new Set(taken())
    let number = 2
    while (used.has(`${id}-${number}`)) number++
    external.set(`${id}-${number}`, id)
  }
}

/**
 * Nobody who makes a film can guess the id of a work here, nor what the user has written and where. An agent that writes the
 * file anew may leave out the id, and keeps the notes.
 */
export function isOurFile(file: OpenReview, { work, review, ids }: Pick<Mirrored, "work" | "review" | "ids">): boolean {
  if (extensionOf(file).jobId === work.id) return true
  const own = new Map(review.notes.flatMap(note => (note.origin ? [] : [[note.id, note]])))
  return file.notes.some(({ id, body, target }) => {
    const note = own.get(internalId(ids, id))
    return note !== undefined && note.note === body && note.start === target?.time?.start
  })
}

/** Decides whose words a note of the file holds: none are the user's that came with the film, whatever they say. */
function originOf(open: OpenNote, isOurFile: boolean): NoteOrigin | undefined {
  if (isOurFile && !isRecord(extensionOf(open).origin)) return undefined
  const { type, name, model } = open.author ?? {}
  const writer = plainLine([name, model].filter(Boolean).join(" "), 60)
  return writer ? { [type === "agent" ? "tool" : "author"]: writer } : {}
}

function importNote(
  intake: Intake,
  { spec, media: { uri, render, sha256 } }: OpenReview,
  open: OpenNote,
  id: string,
  { isOurFile, moved }: Pick<Known, "isOurFile" | "moved">,
): void {
  const same = moved.filter(note => !note.origin && saysSame(note, open))
  const own = same.find(note => note.id === open.id) ?? same[0]
  const origin = own ? undefined : originOf(open, isOurFile)
  try {
    const { notes } = fromOpenReview({ spec, media: { uri, render, sha256 }, notes: [{ ...open, id }] })
    for (const note of notes) {
      if (origin) note.origin = origin
      // An agent that was told to take these up was not the user's.
      if (origin && PENDING_STATUSES.includes(note.status)) note.status = "open"
      intake.notes.push(own ? answered(own, note) : note)
    }
    intake.changed = true
  } catch {
    // It stays in the file as it is, and must not keep the others out.
    intake.warnings.push(`${warningAbout(open.id)}内容不合约定，原样留在文件里`)
  }
}

/** What the user has written comes from where they wrote it; the file adds only what became of it. */
function answered(own: ReviewNote, inFile: ReviewNote): ReviewNote {
  const note = { ...own, id: inFile.id }
  for (const field of HANDOFF_FIELDS) {
    if (inFile[field] === undefined) delete note[field]
    else Object.assign(note, { [field]: inFile[field] })
  }
  return note
}

/** The reply is always taken. Answers why the status was not. */
function adopt(note: ReviewNote, result: NoteResult, baseline: NoteResult | undefined, applyUpdate: ApplyUpdate) {
  const { status, message = "", time, sceneId, before } = result
  const agentReply = [...message.trim()].slice(0, MAX_REPLY).join("") || undefined
  const focus = [{ atSeconds: time, sceneId }, { atSeconds: time }]
    .map(place => focusSchema.safeParse(JSON.parse(JSON.stringify(place))).data)
    .find(Boolean)
  const reply = { id: note.id, agentReply, focus }
  // Without a baseline "open" may as well be what the file said all along.
  const moved = status !== note.status && status !== (baseline?.status ?? "open")
  let refusal: string | undefined
  if (moved && baseline && note.status !== baseline.status) refusal = `它已在澄幕里改成 ${note.status}`
  else if (moved) {
    try {
      applyUpdate(note, { ...reply, status })
    } catch (error) {
      refusal = messageOf(error)
    }
  }
  applyUpdate(note, reply)
  if (before && (note.status === "working" || note.status === "done")) note.beforeRef ??= before
  return refusal
}
