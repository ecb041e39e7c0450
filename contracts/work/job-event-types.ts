/** What a page hears about the works while it listens. It still polls: a lost event costs only time. */
export const JOB_EVENT_TYPES = ["job-updated", "notes-updated", "focus", "agent-run"] as const

/** The second or the scene that playback returns to after a change. */
export type FocusPlace = { atSeconds?: number; sceneId?: string }

export type FocusEvent = FocusPlace & {
  type: "focus"
  jobId: string
  afterCompile: boolean
  at: string
  noteIds?: string[]
  openPreview?: boolean
  /** A page out of sight lets it pass: whoever asks opens a new one then. */
  inView?: true
  /** The page that the user had last shows it, and this is not the one. */
  elsewhere?: true
  sourceRefresh?: true
  /** A note's reply asked for the jump: only a page that plays the work right now follows it. */
  reviewReply?: true
  /** Added by the desktop shell when it opens a deep link. */
  previewSeek?: unknown
  requestId?: string
}

export type JobEvent =
  | { type: "job-updated"; jobId: string; projectChanged?: true }
  | { type: "notes-updated"; jobId: string }
  | FocusEvent
  | { type: "agent-run"; jobId: string; run: unknown }
