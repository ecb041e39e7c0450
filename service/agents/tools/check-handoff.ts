// What an agent says of notes, and where it sends the user, is refused before anything begins: afterwards a compile would
// be under way already, and a retry under the same request id would drop what was refused.
import { join } from "node:path"
import { codeOf, errorSaying, refusal, sentenceOf } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isFilled, listOf } from "../../../contracts/values.ts"
import { messageOf, readJson } from "../../base/common.ts"
import type { AgentNoteUpdate, NoteFocus } from "../../notes/note-model.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"

type Handoff = { notes?: AgentNoteUpdate[]; focus?: NoteFocus }

const NAMED_SCENES = 20

export async function checkNotes(jobId: string, notes?: AgentNoteUpdate[]): Promise<void> {
  if (!notes?.length) return
  const { tryAgentNotes } = await import("../../notes/agent-notes.ts")
  await tryAgentNotes(jobId, notes).catch(error => {
    if (codeOf(error)) throw error
    throw errorSaying(messageOf(error), { code: "NOTES_INVALID", path: "notes", cause: error, ...sentenceOf(error) })
  })
}

/** The scene must stand in one of the storyboards. Where none can be read yet, any may still come. */
export function checkFocus({ notes = [], focus }: Handoff, boards: unknown[]): void {
  const scenes = boards.flatMap(board => listOf(fieldsOf(board).scenes).map(scene => fieldsOf(scene).id))
  if (!scenes.length || !scenes.every(isFilled)) return
  const places = [{ focus, path: "focus" }, ...notes.map(({ focus }, i) => ({ focus, path: `notes.${i}.focus` }))]
  for (const { focus, path } of places) {
    const sceneId = focus?.sceneId
    if (sceneId === undefined || scenes.includes(sceneId)) continue
    const known = [...new Set(scenes)].slice(0, NAMED_SCENES).join("、")
    const params = { sceneId, known }
    throw refusal("FOCUS_SCENE_UNKNOWN", { code: "FOCUS_INVALID", path: `${path}.sceneId`, params })
  }
}

/** What a work's player can go to: an outside project has its scenes in the timeline alone. */
export async function savedScenes(jobId: string): Promise<Fields[]> {
  const files = ["storyboard.json", "timeline.json"].map(name => join(jobPath(jobId), name))
  const read = await Promise.all(files.map(file => readJson(file).catch(() => null)))
  return read.map(fieldsOf)
}
