// What a work's notes are: the records of review.json and what an agent may say about them.
import * as z from "zod"
import type { NoteStatus } from "../../contracts/note-status.ts"
import { NOTE_KINDS, NOTE_SCOPES, type NoteFocus, type Review } from "../../contracts/review-note.ts"
import { isRecord } from "../../contracts/values.ts"

export { NOTE_SCOPES, type NoteFocus, type Review, type ReviewNote } from "../../contracts/review-note.ts"

export const REVIEW_VERSION = 1
export const NOTE_ID = /^n\d+$/
/** In code points. */
export const MAX_REPLY = 500

/** The moves that an agent may make. The user may set any status. */
export const NOTE_TRANSITIONS: Record<NoteStatus, readonly NoteStatus[]> = {
  open: ["queued", "working", "done", "wontfix"],
  queued: ["open", "working", "done", "wontfix"],
  working: ["open", "queued", "done", "wontfix"],
  done: ["open", "queued"],
  wontfix: ["open", "queued"],
}

/** What a hand-off to an agent changes on a note. */
export const HANDOFF_FIELDS = ["status", "agentReply", "focus", "beforeRef", "handledAt", "undoneAt"] as const

const seconds = z.number().min(0)
const share = z.number().min(0).max(1)
const nonEmpty = z.string().min(1)

/** Where playback returns after a change: a whole-film second, a scene or both. */
export const focusSchema = z
  .object({ atSeconds: seconds.optional(), sceneId: z.string().trim().min(1).max(100).optional() })
  .refine(({ atSeconds, sceneId }) => atSeconds !== undefined || sceneId !== undefined)

const statusSchema = z.enum(["open", "queued", "working", "done", "wontfix"] satisfies NoteStatus[])

export const elementSchema = z.object({ text: nonEmpty, sceneId: nonEmpty, propPath: nonEmpty.optional() })

const noteSchema = z.object({
  id: z.string().regex(NOTE_ID),
  render: z.string(),
  t: seconds,
  start: seconds,
  end: seconds,
  scope: z.enum(NOTE_SCOPES),
  sceneId: z.string().nullable(),
  sentenceId: z.union([z.string(), z.number()]).nullable(),
  endSceneId: z.string().optional(),
  offset: seconds,
  rect: z.tuple([share, share, share, share]).nullable(),
  kind: z.enum(NOTE_KINDS),
  note: z.string().regex(/\S/),
  status: statusSchema,
  element: elementSchema.optional(),
  hints: z
    .array(
      z.object({
        type: z.literal("hyperframes.clip"),
        id: z.string().nullable(),
        start: z.number().nullable(),
        duration: z.number().nullable(),
        track: z.number().nullable(),
        file: z.string(),
        line: z.number(),
      }),
    )
    .optional(),
  agentReply: z.string().optional(),
  focus: focusSchema.optional(),
  beforeRef: z.string().optional(),
  handledAt: z.string().optional(),
  undoneAt: z.string().optional(),
  origin: z
    .object({ author: z.string().optional(), tool: z.string().optional(), picked: z.boolean().optional() })
    .optional(),
})

const orderedNoteSchema = noteSchema.refine(({ start, end }) => end >= start, { path: ["end"] })

/** Older notes know a single time. */
function withRange(note: unknown): unknown {
  if (!isRecord(note)) return note
  const { t, start = t, end = start, scope = "moment" } = note
  return { ...note, start, end, scope }
}

export const reviewFileSchema: z.ZodType<Review> = z.object({
  version: z.literal(REVIEW_VERSION),
  notes: z.array(z.preprocess(withRange, orderedNoteSchema)),
})

/** The id above all given ones. Other tools choose ids too, and their numbers may be of any length. */
export function nextNoteId(ids: Iterable<string>): string {
  let highest = 0n
  for (const id of ids) {
    if (NOTE_ID.test(id) && BigInt(id.slice(1)) > highest) highest = BigInt(id.slice(1))
  }
  return `n${highest + 1n}`
}

export interface AgentNoteUpdate {
  id: string
  status?: NoteStatus
  agentReply?: string
  focus?: NoteFocus
}
