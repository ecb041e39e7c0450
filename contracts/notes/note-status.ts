export const NOTE_STATUSES = ["open", "queued", "working", "done", "wontfix"] as const
export type NoteStatus = (typeof NOTE_STATUSES)[number]

/** Notes that still wait for somebody. */
export const PENDING_STATUSES: readonly NoteStatus[] = ["open", "queued", "working"]
