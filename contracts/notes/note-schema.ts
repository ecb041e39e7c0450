// A note as it is stored. Its type is read off here, so that no field can be kept by the one and dropped by the other.
// Pages know only the type: it stands in review-note.ts, which loads no schema library.
import * as z from "zod"
import { NOTE_STATUSES } from "./note-status.ts"
import { NOTE_KINDS, NOTE_SCOPES } from "./review-note.ts"

export const NOTE_ID = /^n\d+$/

const seconds = z.number().min(0)
const share = z.number().min(0).max(1)
const nonEmpty = z.string().min(1)

/** Where playback returns after a change: a whole-film second, a scene or both. */
export const focusSchema = z
  .object({ atSeconds: seconds.optional(), sceneId: z.string().trim().min(1).max(100).optional() })
  .refine(({ atSeconds, sceneId }) => atSeconds !== undefined || sceneId !== undefined)

/** A text picked on the frame, with the scene property that holds it when the page could tell. */
export const elementSchema = z.object({ text: nonEmpty, sceneId: nonEmpty, propPath: nonEmpty.optional() })

const clipHintSchema = z.object({
  type: z.literal("hyperframes.clip"),
  id: z.string().nullable(),
  start: z.number().nullable(),
  duration: z.number().nullable(),
  track: z.number().nullable(),
  file: z.string(),
  line: z.number(),
})

const originSchema = z.object({
  author: z.string().optional(),
  tool: z.string().optional(),
  /** The user has handed the note to an agent. */
  picked: z.boolean().optional(),
})

export const noteSchema = z.object({
  id: z.string().regex(NOTE_ID),
  /** Identifies the picture that the note was made on. */
  render: z.string(),
  /** Equal to `start`, for readers that know only one time. */
  t: seconds,
  start: seconds,
  end: seconds,
  scope: z.enum(NOTE_SCOPES),
  sceneId: z.string().nullable(),
  sentenceId: z.union([z.string(), z.number()]).nullable(),
  /** The scene that a stretch ends in. */
  endSceneId: z.string().optional(),
  /** Seconds into the scene: the note moves with it. */
  offset: seconds,
  /** Null for an opinion on the whole frame. */
  rect: z.tuple([share, share, share, share]).nullable(),
  kind: z.enum(NOTE_KINDS),
  note: z.string().regex(/\S/),
  status: z.enum(NOTE_STATUSES),
  element: elementSchema.optional(),
  hints: z.array(clipHintSchema).optional(),
  agentReply: z.string().optional(),
  /** Where playback returns after the agent's change. */
  focus: focusSchema.optional(),
  /** The project snapshot from before that change. */
  beforeRef: z.string().optional(),
  handledAt: z.string().optional(),
  undoneAt: z.string().optional(),
  /** Only on words that are neither the user's nor their agent's; by the file's own account, which nobody has checked. */
  origin: originSchema.optional(),
})
