/*
 * Checks an agent's update and writes it into the note object that the caller passes in. The check
 * runs again on applying, so a malformed update is refused before the note is touched. A status
 * moves first, then reply and focus are set; storing the result is left to the caller.
 */
import { refusal } from "../../contracts/failure.ts"
import { focusSchema } from "../../contracts/notes/note-schema.ts"
import { type AgentNoteUpdate, MAX_REPLY, type ReviewNote } from "./note-model.ts"
import { checkStatus, moveStatus } from "./note-rules.ts"

export function checkAgentUpdate({ status, agentReply, focus }: AgentNoteUpdate): void {
  if (status !== undefined) checkStatus(status)
  if (agentReply !== undefined) {
    // Counted in code points after trimming, so an emoji outside the basic plane is one, not two.
    // Anything but a string counts as 0 and is refused.
    const length = typeof agentReply === "string" ? [...agentReply.trim()].length : 0
    if (length < 1 || length > MAX_REPLY) {
      throw refusal("NOTE_REPLY_LENGTH", { params: { limit: MAX_REPLY } })
    }
  }
  if (focus !== undefined && !focusSchema.safeParse(focus).success) {
    throw refusal("FOCUS_PLACE_REQUIRED")
  }
}

/** Changes the note in memory. Whoever calls this holds the lock of its work's notes. */
export function applyAgentUpdate(
  note: ReviewNote,
  update: AgentNoteUpdate,
  { beforeRef = null }: { beforeRef?: string | null } = {},
): ReviewNote {
  checkAgentUpdate(update)
  const { status, agentReply, focus } = update
  // First, because a move removes what the note carried before.
  if (status !== undefined) {
    // The reason may come with this update or already stand on the note; it is looked for before
    // the move can remove it.
    if (status === "wontfix" && agentReply === undefined && !note.agentReply) {
      throw refusal("NOTE_REASON_REQUIRED", { params: { id: note.id } })
    }
    moveStatus(note, status)
    if ((status === "working" || status === "done") && beforeRef && !note.beforeRef) note.beforeRef = beforeRef
  }
  if (agentReply !== undefined) note.agentReply = agentReply.trim()
  if (focus !== undefined) note.focus = focusSchema.parse(focus)
  return note
}
