// After a save the page goes on from what is stored, which may hold changes of others. What the user is typing, and the
// fields that write into the draft, stay as they are.
import { isSameValue, mergeEdits } from "../../contracts/board/merge-edits.ts"
import { type Fields, isRecord } from "../../contracts/values.ts"
import type { EditableStoryboard } from "../editor/scene-params.ts"
import type { EditState, WorkSession } from "../session/session.ts"

/**
 * `sent` is what the page has saved, and its user may have gone on since. `before` is the state that the saved edits are
 * counted from. Answers what others have changed.
 */
export function takeSaved(work: WorkSession, saved: EditState, sent: EditState, before: EditState) {
  const { draft, activeSettings } = work
  work.basis = saved
  const settings = activeSettings as Fields
  // A setting that the save has cleared is none any more, and no edit that is still to be saved.
  for (const key in settings) if (settings[key] === null && !(key in saved.settings)) delete settings[key]
  return {
    storyboard: Boolean(draft && saved.storyboard) && turnInto(draft, mergedBoard(draft, saved, sent, before)),
    settings: turnInto(settings, goneOn(before.settings, sent.settings, saved.settings, settings)),
  }
}

/** What the user has saved stays in his own words. */
const goneOn = <T>(before: unknown, sent: unknown, saved: unknown, present: T): T =>
  mergeEdits(sent, present, mergeEdits(before, sent, saved).value).value

/** The rows belong to the narration that they were cut from. */
function mergedBoard(
  draft: EditableStoryboard | null,
  saved: EditState,
  sent: EditState,
  before: EditState,
): EditableStoryboard {
  const content = ({ storyboard }: Pick<EditState, "storyboard">) => {
    const { sentences, paramSpecs, ...board } = storyboard ?? { scenes: [] }
    return board
  }
  const board = goneOn(content(before), content(sent), content(saved), content({ storyboard: draft }))
  const narrations = new Map(draft?.scenes.map(({ id, narration }) => [id, narration]))
  const rows = board.scenes.map(({ id, narration }) => {
    const isShown = narrations.get(id) === narration
    return [id, (isShown ? draft : saved.storyboard)?.sentences?.[id] ?? []]
  })
  return { ...board, sentences: Object.fromEntries(rows), paramSpecs: saved.storyboard?.paramSpecs }
}

/** Records keep their identity: an open field writes into the one that it was drawn for. Answers whether any changed. */
function turnInto(target: unknown, value: unknown): boolean {
  if (!isRecord(target) || !isRecord(value) || isSameValue(target, value)) return false
  for (const key of Object.keys(target)) if (value[key] === undefined) delete target[key]
  for (const [key, next] of Object.entries(value)) target[key] = successor(target[key], next)
  return true
}

function successor(present: unknown, next: unknown): unknown {
  if (isSameValue(present, next)) return present
  if (isRecord(present) && isRecord(next)) {
    turnInto(present, next)
    return present
  }
  if (!Array.isArray(present) || !Array.isArray(next)) return structuredClone(next)
  const byId = new Map(present.filter(isRecord).map((item: Fields) => [item.id, item]))
  return next.map(item =>
    isRecord(item) && item.id !== undefined ? successor(byId.get(item.id), item) : structuredClone(item),
  )
}
