export type NoteStatus = "open" | "queued" | "working" | "done" | "wontfix"

/** Notes that still wait for somebody. */
export const PENDING_STATUSES: readonly NoteStatus[] = ["open", "queued", "working"]
