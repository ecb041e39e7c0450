import { applyAgentUpdate, checkAgentUpdate } from "./agent-updates.ts"
import type { AgentNoteUpdate, ReviewNote } from "./note-model.ts"
import { reviewError } from "./note-rules.ts"
import { mutate } from "./review-notes.ts"

/** What an agent says about the notes it was given: all of it is stored, or nothing. */
export async function applyAgentNotes(
  jobId: string,
  updates: AgentNoteUpdate[] = [],
  { beforeRef = null }: { beforeRef?: string | null } = {},
): Promise<ReviewNote[]> {
  if (!updates.length) return []
  updates.forEach(checkAgentUpdate)
  return mutate(jobId, ({ notes }) => {
    const byId = new Map(notes.map(note => [note.id, note]))
    const missing = updates.filter(({ id }) => !byId.has(id)).map(({ id }) => id)
    if (missing.length) {
      throw reviewError(`没有这些批注：${missing.join("、")}；先 get_job({jobId, detail:true}) 读当前批注`, 404)
    }
    for (const update of updates) applyAgentUpdate(byId.get(update.id)!, update, { beforeRef })
    return updates.map(({ id }) => structuredClone(byId.get(id)!))
  })
}
