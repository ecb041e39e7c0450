import { type AgentNoteUpdate, focusSchema, MAX_REPLY, type ReviewNote } from "./note-model.ts"
import { checkStatus, moveStatus, reviewError } from "./note-rules.ts"

export function checkAgentUpdate({ status, agentReply, focus }: AgentNoteUpdate): void {
  if (status !== undefined) checkStatus(status)
  if (agentReply !== undefined) {
    const length = typeof agentReply === "string" ? [...agentReply.trim()].length : 0
    if (length < 1 || length > MAX_REPLY) {
      throw reviewError(`agentReply 需要 1～${MAX_REPLY} 字：一句话告诉用户改了什么或为什么没改`)
    }
  }
  if (focus !== undefined && !focusSchema.safeParse(focus).success) {
    throw reviewError("focus 需要 {atSeconds（改后全片秒）或 sceneId}")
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
    if (status === "wontfix" && agentReply === undefined && !note.agentReply) {
      throw reviewError(`批注 ${note.id} 标 wontfix 时要在 agentReply 里写明原因或还需要用户补充什么`)
    }
    moveStatus(note, status)
    if ((status === "working" || status === "done") && beforeRef && !note.beforeRef) note.beforeRef = beforeRef
  }
  if (agentReply !== undefined) note.agentReply = agentReply.trim()
  if (focus !== undefined) note.focus = focusSchema.parse(focus)
  return note
}
