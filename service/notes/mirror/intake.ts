// What others wrote into the open notes file: answers to our notes, and notes of their own.
import type { OpenReview } from "../../../contracts/video-review.ts"
import { messageOf } from "../../base/common.ts"
import type { applyAgentUpdate } from "../agent-updates.ts"
import { focusSchema, MAX_REPLY, NOTE_ID, nextNoteId, type ReviewNote } from "../note-model.ts"
import { fromOpenReview, type OpenNote } from "../video-review-format.ts"
import { EXTENSION } from "./owned-fields.ts"
import { fileIds, internalId, type NoteIds, type NoteResult, resultFields } from "./state.ts"

export type ApplyUpdate = typeof applyAgentUpdate

export interface Known {
  /** Gains the pairs that are found. */
  ids: NoteIds
  /** The notes of the file as we last wrote or saw them, and their results. */
  written: Map<string, OpenNote>
  baseline: Map<string, NoteResult>
  /** False when the work remembers nothing of its file. */
  remembers: boolean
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
  const positions = new Map(stored.map(({ id }, position) => [id, position]))
  for (const open of theirs) {
    const position = positions.get(internalId(known.ids, open.id))
    if (position === undefined) {
      if (open.target?.time) importNote(intake, file!, open, internalId(known.ids, open.id))
      continue
    }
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
function pairNotes(theirs: OpenNote[], ours: ReviewNote[], { ids, written, baseline, remembers }: Known): void {
  const { external, deleted } = ids
  const byId = new Map(ours.map(note => [note.id, note]))
  const inFile = new Set(theirs.map(({ id }) => id))
  const renamed = fileIds(ids)
  const taken = () => [...byId.keys(), ...inFile, ...deleted, ...external.keys(), ...external.values()]
  const isUnwritten = ({ id }: ReviewNote) => !renamed.has(id) && !baseline.has(id) && !inFile.has(id)
  const unwritten = new Set(ours.filter(isUnwritten))

  for (const open of theirs) {
    if (external.has(open.id)) continue
    const namesake = byId.get(open.id)
    const time = open.target?.time
    // Ours with other words still bears our extension; a note that was added to an older copy of the file does not.
    const isOurs = (note: ReviewNote) =>
      [note.note, written.get(open.id)?.body].includes(open.body) ||
      (remembers ? baseline.has(open.id) && EXTENSION in open : note.start === time?.start)
    const clashes = renamed.has(open.id) || (namesake && !isOurs(namesake))
    if (!clashes && (NOTE_ID.test(open.id) || !time)) continue
    // Taken in already, by a process that died before it could remember that.
    const twin = [...unwritten].find(({ note, start }) => note === open.body && start === time?.start)
    if (twin) unwritten.delete(twin)
    external.set(open.id, twin?.id ?? nextNoteId(taken()))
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

function importNote(intake: Intake, file: OpenReview, open: OpenNote, id: string): void {
  try {
    intake.notes.push(...fromOpenReview({ ...file, notes: [{ ...open, id }] }).notes)
    intake.changed = true
  } catch {
    // It stays in the file as it is, and must not keep the others out.
    intake.warnings.push(`${warningAbout(open.id)}内容不合约定，原样留在文件里`)
  }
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
