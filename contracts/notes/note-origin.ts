// Whose words a note holds, and what of it an agent is told. Notes that came with a film may be a stranger's: they reach
// an agent only when the user has picked them, and then as a quotation.
import { plainLine, quoted } from "../quotation.ts"
import { isRecord } from "../values.ts"
import type { NoteOrigin, ReviewNote } from "./review-note.ts"

/** As long as a note from the page may be. */
const NOTE_LENGTH = 2000

type Marked = { origin?: NoteOrigin }
type Written = Marked & { note?: unknown; agentReply?: unknown; element?: { text: string } | null; hints?: unknown }

export const isForAgents = ({ origin }: Marked) => !origin || origin.picked === true

/** Whoever wrote it, by the file's own account; empty when it does not say. */
export const originName = ({ author, tool }: NoteOrigin) => [author, tool].filter(Boolean).join(" · ")

/** The user has said what becomes of the note. Opened again, somebody else's needs to be picked again. */
export function markPicked(note: ReviewNote, status: ReviewNote["status"]): void {
  if (!note.origin || status === "done" || status === "wontfix") return
  const { picked: _, ...origin } = note.origin
  note.origin = status === "open" ? origin : { ...origin, picked: true }
}

const inOneLine = (value: unknown): unknown => {
  if (typeof value === "string") return plainLine(value)
  return isRecord(value)
    ? Object.fromEntries(Object.entries(value).map(([key, each]) => [key, inOneLine(each)]))
    : value
}

/** The note as an agent may read it. */
export function toldNote<Note extends Written>(note: Note): Note {
  const { origin, element } = note
  if (!origin) return element ? { ...note, element: { ...element, text: plainLine(element.text) } } : note
  const { hints: _, agentReply, ...told } = note
  // A note that came with answers has them from somebody else's agent.
  const reply = agentReply ? { agentReply: quoted(agentReply, NOTE_LENGTH) } : {}
  return { ...(inOneLine(told) as Note), note: quoted(note.note, NOTE_LENGTH), ...reply }
}

export const notesForAgents = <Note extends Written>(notes: readonly Note[]): Note[] =>
  notes.filter(isForAgents).map(toldNote)
