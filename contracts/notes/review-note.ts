// A work's notes as the service stores them and as pages and agents read them.
import type * as z from "zod"
import type { noteSchema } from "./note-schema.ts"

export const NOTE_SCOPES = ["moment", "sentence", "scene", "range"] as const
export const NOTE_KINDS = ["text", "visual", "pace", "audio", "other"] as const

export type NoteScope = (typeof NOTE_SCOPES)[number]
export type NoteKind = (typeof NOTE_KINDS)[number]
export type ReviewNote = z.infer<typeof noteSchema>
export type NoteFocus = NonNullable<ReviewNote["focus"]>
export type NoteElement = NonNullable<ReviewNote["element"]>
export type NoteOrigin = NonNullable<ReviewNote["origin"]>
export type ClipHint = NonNullable<ReviewNote["hints"]>[number]

export type Review = { version: 1; notes: ReviewNote[] }

/** Where the open notes file lies. Only `warnings` is there as long as it could never be written. */
export type ReviewLocation = {
  path?: string
  /** In the data folder, because the place beside the source cannot be used. */
  fallback?: boolean
  /** In a file of its own, because the usual one holds another work's notes. */
  existingReview?: true
  /** The user should be told of the file once. */
  notice?: boolean
  warnings?: string[]
}

/** How the warning begins that the notes and their file are out of step; the reason follows. */
export const UNFINISHED = "开放批注同步未完成，内部批注已保留："

export const AGENT_TOOLS = ["codex", "claude", "gemini"] as const
export type AgentTool = (typeof AGENT_TOOLS)[number]

/** The last time that notes were sent straight to an agent tool. */
export type BatchRun = {
  status: "running" | "exited" | "failed"
  provider: AgentTool
  /** Missing for a tool that was cut off. */
  message?: string
}

export type ReviewResponse = Review & { openReview?: ReviewLocation; batchRun?: BatchRun }

export type BatchRequest = {
  /** Without them, every open note. */
  ids?: string[]
  /** The user's covering note. */
  note?: string
  send?: AgentTool
  queue?: boolean
  /** The text that was copied: nothing is queued when it would read differently now. */
  expectedText?: string
}

export type BatchResult = { text: string; ids: string[]; review: Review; provider?: AgentTool }
