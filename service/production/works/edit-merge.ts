// The user edits a film in the page while an agent edits it in the files. A save brings its own changes into what is
// there by then, field by field.

import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { type EditChoice, isSameValue, mergeEdits, withChoices } from "../../../contracts/board/merge-edits.ts"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { type Fields, fieldsOf, isRecord, listOf } from "../../../contracts/values.ts"
import { readJson } from "../../base/common.ts"
import { editView, sceneSentences } from "../../scenes/board/registry.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { comparable, orAsItIs, storedForm } from "./edited-board.ts"

/** What the editor had read before the edits, and what its user has chosen where somebody else changed the same. */
export type EditBasis = { storyboard?: unknown; settings?: Fields; choices?: EditChoice[] }
type SavedState = { storyboard: unknown; settings: Fields }
type Edits = { board: unknown; settingsPatch: Fields }

/** As a page has sent it. */
export function editBasis(given: unknown): EditBasis | undefined {
  if (!isRecord(given)) return undefined
  const { storyboard, settings, choices } = given
  return { storyboard, settings: fieldsOf(settings), choices: listOf(choices).filter(isRecord) as EditChoice[] }
}

const READ_ATTEMPTS = 10
const HALF_WRITTEN_MS = 50

export async function savedState(id: string): Promise<SavedState> {
  const { settings } = await getJob(id)
  return { settings, storyboard: await savedStoryboard(join(jobPath(id), "storyboard.json")) }
}

/** An agent's tool may be in the middle of writing it. */
async function savedStoryboard(file: string): Promise<unknown> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await readJson(file)
    } catch (error) {
      if (codeOf(error) === "ENOENT") return undefined
      if (!(error instanceof SyntaxError)) throw error
      if (attempt === READ_ATTEMPTS) {
        throw failure("STORYBOARD_UNREADABLE", { status: 409, cause: error })
      }
      await delay(HALF_WRITTEN_MS)
    }
  }
}

/** Fails with EDIT_CONFLICT while both have changed the same field and nobody has chosen. */
export function mergedEdits(saved: SavedState, { board, settingsPatch }: Edits, basis: EditBasis): Edits {
  const { settings: before = saved.settings, storyboard = saved.storyboard, choices = [] } = basis
  const settings = withoutNulls({ ...before, ...settingsPatch })
  const mine = { settings, storyboard: comparable(board, settings) }
  const base = { settings: before, storyboard: orAsItIs(comparable, storyboard, before) }
  const theirs = { settings: saved.settings, storyboard: orAsItIs(comparable, saved.storyboard, saved.settings) }
  const { value, conflicts } = withChoices(mergeEdits(base, mine, theirs), choices)
  if (conflicts.length) {
    throw failure("EDIT_CONFLICT", { status: 409, conflicts })
  }

  const cleared = Object.keys(saved.settings).filter(key => value.settings[key] === undefined)
  const patch = { ...value.settings, ...Object.fromEntries(cleared.map(key => [key, null])) }
  // Another style draws every scene anew, also those that the user has never seen.
  const isRestyled = value.settings.visualStyle !== saved.settings.visualStyle
  const merged = isRestyled ? editView(value.storyboard) : withUntouched(value.storyboard, theirs.storyboard, saved)
  return { board: withRows(merged, board, mine.storyboard), settingsPatch: patch }
}

const withoutNulls = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null))

/** What the user left alone stays in the words in which it was written. */
function withUntouched(merged: any, theirs: any, { storyboard, settings }: SavedState): any {
  const written = orAsItIs((board, settings) => storedForm(board, settings).board, storyboard, settings)
  if (!Array.isArray(merged?.scenes) || !Array.isArray(theirs?.scenes)) return merged
  const scenes = merged.scenes.map((scene: Fields) => {
    const at = theirs.scenes.findIndex(({ id }: Fields) => id === scene.id)
    if (at < 0) return scene
    const keys = Object.keys({ ...scene, ...written.scenes[at] })
    const untouched = keys.filter(key => isSameValue(scene[key], theirs.scenes[at][key]))
    return { ...scene, ...Object.fromEntries(untouched.map(key => [key, written.scenes[at][key]])) }
  })
  return { ...merged, scenes }
}

/** The editor's rows tell which sentence became which. They speak only of narration that is the user's. */
function withRows(merged: any, board: unknown, mine: any): any {
  const { sentences } = fieldsOf(board)
  if (!isRecord(sentences) || !Array.isArray(merged?.scenes)) return merged
  const own = new Map<string, Fields>(mine.scenes.map((scene: Fields) => [scene.id, scene]))
  const rows = merged.scenes.map(({ id, narration }: { id: string; narration?: string }) => {
    const isOwn = own.get(id)?.narration === narration
    return [id, isOwn ? sentences[id] : sceneSentences(narration)]
  })
  return { ...merged, sentences: Object.fromEntries(rows) }
}
