// A work's notes as the service stores them and as pages and agents read them.
import type { FocusPlace } from "./job-event-types.ts"
import type { NoteStatus } from "./note-status.ts"
import type { PickRect } from "./note-time.ts"
import type { HyperframesClip } from "./timeline-index.ts"

export const NOTE_SCOPES = ["moment", "sentence", "scene", "range"] as const
export const NOTE_KINDS = ["text", "visual", "pace", "audio", "other"] as const

export type NoteScope = (typeof NOTE_SCOPES)[number]
export type NoteKind = (typeof NOTE_KINDS)[number]
export type NoteFocus = FocusPlace

/** A text picked on the frame, with the scene property that holds it when the page could tell. */
export type NoteElement = { text: string; sceneId: string; propPath?: string }
export type ClipHint = { type: "hyperframes.clip" } & Omit<HyperframesClip, "timingStatus">

/** Of a note that came with the film. By the file's own account, which nobody has checked. */
export type NoteOrigin = {
  author?: string
  tool?: string
  /** The user has handed the note to an agent. */
  picked?: boolean
}

export type ReviewNote = {
  /** "n" and digits. */
  id: string
  /** Identifies the picture that the note was made on. */
  render: string
  /** Equal to `start`, for readers that know only one time. */
  t: number
  start: number
  end: number
  scope: NoteScope
  sceneId: string | null
  sentenceId: string | number | null
  /** The scene that a stretch ends in. */
  endSceneId?: string
  /** Seconds into the scene: the note moves with it. */
  offset: number
  /** Null for an opinion on the whole frame. */
  rect: PickRect | null
  kind: NoteKind
  note: string
  status: NoteStatus
  element?: NoteElement
  hints?: ClipHint[]
  agentReply?: string
  /** Where playback returns after the agent's change. */
  focus?: NoteFocus
  /** The project snapshot from before that change. */
  beforeRef?: string
  handledAt?: string
  undoneAt?: string
  /** Only on words that are neither the user's nor their agent's. */
  origin?: NoteOrigin
}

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
