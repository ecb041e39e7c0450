// The one frame-exact description of a stretch of a work, shared by the timeline, the notes and every hand-off.
import { frameAt, type PickRect } from "../../contracts/notes/note-time.ts"
import { plainLine } from "../../contracts/quotation.ts"
import { isFiniteNumber, isRecord } from "../../contracts/values.ts"
import {
  alignTime,
  durationOf,
  fpsOf,
  framesOf,
  holdsFrame,
  intersects,
  type MaybeIndex,
  SCOPES,
  type Selection,
  sceneAtFrame,
  scenesOf,
  sentencesOf,
  type Timed,
} from "./selection-frames.ts"

export type { Selection } from "./selection-frames.ts"
export {
  alignTime,
  durationOf,
  fpsOf,
  framesOf,
  intersects,
  parseTime,
  SCOPES,
  sentencesOf,
} from "./selection-frames.ts"
export { snapTime } from "./selection-snap.ts"

/** A selection, a note, or an older note that has only `t`. */
export type SelectionLike = {
  start?: number
  end?: number
  /**
   * Stands in for a missing `start`, and for `end` when both are missing.
   */
  t?: number
  scope?: string
  sceneId?: string | null
  sentenceId?: string | number | null
  rect?: readonly number[] | null
  element?: Selection["element"] | null
}

type Props = Record<string, unknown>
/** A scene of a storyboard or of the index. */
export type SceneRecord = {
  id?: string
  title?: string
  props?: Props
  code?: { props?: Props }
  /**
   * Only the object form can carry props; a plain string gives none.
   */
  component?: string | { id?: string; params?: Props }
}

/**
 * Takes x, y, width and height as fractions of the frame. The small allowance above 1 keeps a rect
 * that touches the right or bottom edge from failing over a rounding error.
 */
function isRect(value: unknown): value is PickRect {
  if (!Array.isArray(value) || value.length !== 4 || !value.every(isFiniteNumber)) return false
  const [x, y, w, h] = value
  return x >= 0 && y >= 0 && w > 0 && h > 0 && x + w <= 1.000001 && y + h <= 1.000001
}

/**
 * Brings loose input to one form, and the other builders here end in it. Fields that are null or
 * unusable are left out instead of being stored as null, and rect and element are copied so the
 * result doesn't share them with the input.
 */
export function normalizeSelection(value: SelectionLike | null | undefined, index: MaybeIndex): Selection {
  const { t, sceneId, sentenceId, rect, element, ...given } = value ?? {}
  const align = (seconds: unknown) => alignTime(seconds, fpsOf(index), durationOf(index))
  // Both ends are aligned before sorting, so a reversed drag comes out in order: 99 and 2 in a
  // film of 32 s give 2 and 32. The comparator matters, as a plain sort compares numbers as text
  // and puts 10 before 2.
  const [start, end] = [align(given.start ?? t), align(given.end ?? given.start ?? t)].sort((a, b) => a - b)
  // An unknown or missing scope is judged by length: equal ends make a moment, others a range.
  const scope = SCOPES.find(known => known === given.scope) ?? (start === end ? "moment" : "range")

  const selection: Selection = { start, end: scope === "moment" ? start : end, scope }
  if (sceneId != null) selection.sceneId = sceneId
  if (sentenceId != null) selection.sentenceId = sentenceId
  if (isRect(rect)) selection.rect = [...rect]
  if (typeof element?.text === "string") selection.element = { ...element }
  return selection
}

/** The scene that a selection begins in, and where that scene began when it was made. */
export type SceneAnchor = { sceneId: string; start: number }

/**
 * Must be taken with the index the selection was made on, before the film changes, since
 * followScene measures the offset from this start. Gives undefined where no scene holds the frame.
 */
export function anchorOf({ start }: Selection, index: MaybeIndex): SceneAnchor | undefined {
  const fps = fpsOf(index)
  const scene = sceneAtFrame(index, Math.round(start * fps))
  return scene && { sceneId: scene.id, start: framesOf(scene, fps)[0] / fps }
}

/** The selection after a change of the film: it stays with its scene. */
export function followScene(selection: Selection, anchor: SceneAnchor | undefined, index: MaybeIndex): Selection {
  const scene = scenesOf(index).find(({ id }) => id === anchor?.sceneId)
  // With its scene gone the selection keeps its times, held to the new length of the film.
  if (!scene || !anchor) return normalizeSelection(selection, index)
  const { scope, sentenceId } = selection
  const fps = fpsOf(index)
  const sentence = sentencesOf(index).find(({ id, sceneId }) => id === sentenceId && sceneId === scene.id)
  // A selected scene or sentence takes its new bounds even if its length changed. A sentence that
  // no longer exists leaves this undefined, and the selection moves by its offset instead.
  const whole = scope === "scene" ? scene : scope === "sentence" ? sentence : undefined
  if (whole) {
    const [start, end] = framesOf(whole, fps).map(frame => frame / fps)
    return normalizeSelection({ ...selection, start, end }, index)
  }
  const [first, end] = framesOf(scene, fps)
  // Keeps the distance to the scene's start: 12 s in a scene that moved from 10 to 15 becomes 17
  // s. If the scene got shorter, the start stops at its last frame; the inner max covers a scene
  // with no frames.
  const start = Math.min(first / fps + selection.start - anchor.start, Math.max(first, end - 1) / fps)
  return normalizeSelection({ ...selection, start, end: start + selection.end - selection.start }, index)
}

/**
 * Finds what lies at a time, going from sentence to scene to outro, and at last to an empty range.
 * A moment skips all of these and only notes its scene.
 */
export function selectionAt(scope: string, time: number, index: MaybeIndex): Selection {
  const fps = fpsOf(index)
  const at = alignTime(frameAt(time, fps) / fps, fps, durationOf(index))
  // `at` already lies on a frame, but multiplying back can give 60.999 for 61, so it is rounded,
  // not cut.
  const frame = Math.round(at * fps)
  const scene = sceneAtFrame(index, frame)
  const spanOf = (item: Timed, fields: SelectionLike) => {
    const [first, end] = framesOf(item, fps)
    return normalizeSelection({ start: first / fps, end: end / fps, ...fields }, index)
  }

  if (scope === "sentence") {
    // Only sentences of the scene at this frame count, so a time in a pause can't pick a line of a
    // neighbouring scene. Next come the last line already finished and, before any speech, the
    // scene's first.
    const spoken = scene ? sentencesOf(index).filter(({ sceneId }) => sceneId === scene.id) : []
    const sentence =
      spoken.find(item => holdsFrame(item, frame, fps)) ??
      spoken.findLast(item => framesOf(item, fps)[1] <= frame) ??
      spoken[0]
    if (!sentence) return selectionAt("scene", at, index)
    return spanOf(sentence, { scope, sceneId: sentence.sceneId, sentenceId: sentence.id })
  }
  if (scope === "scene" && scene) return spanOf(scene, { scope, sceneId: scene.id })
  if (scope === "scene" && index?.outro && frame >= framesOf(index.outro, fps)[0]) return spanOf(index.outro, { scope })
  return normalizeSelection({ t: at, scope: scope === "moment" ? scope : "range", sceneId: scene?.id }, index)
}

/**
 * The default rate suits a film of 30 frames a second; pass the film's own rate for others, or
 * touching notes may be judged wrongly.
 */
export function overlappingNotes<Item extends Timed>(selection: Timed, notes: readonly Item[] = [], fps = 30): Item[] {
  return notes.filter(note => intersects(selection, note, fps))
}

export const selectionScenes = (selection: Timed, index: MaybeIndex) =>
  scenesOf(index).filter(scene => intersects(selection, scene, fpsOf(index)))

export const selectionSentences = (selection: Timed, index: MaybeIndex) =>
  sentencesOf(index).filter(sentence => intersects(selection, sentence, fpsOf(index)))

/** Gives each note the first row in which it overlaps no other. */
export function stackNotes<Item extends Timed>(notes: readonly Item[] = [], fps = 30) {
  const rate = fpsOf({ fps })
  // For each row, the frame after its last note, which is the first one free.
  const occupiedUpTo: number[] = []
  return notes
    .map(note => ({ note, frames: framesOf(note, rate) }))
    .sort((a, b) => a.frames[0] - b.frames[0])
    .map(({ note, frames: [first, end] }) => {
      // Works only because the notes are sorted by start: no later note can begin before this one,
      // so one number per row is enough.
      const free = occupiedUpTo.findIndex(frame => frame <= first)
      const row = free < 0 ? occupiedUpTo.length : free
      // A note without length still takes up one frame, or two moments at the same time would lie
      // on top of each other.
      occupiedUpTo[row] = Math.max(first + 1, end)
      return { note, start: first / rate, end: end / rate, row }
    })
}

export const cleanText = (text: unknown) =>
  String(text ?? "")
    .trim()
    .replace(/\s+/g, " ")

export function componentProps(scene: SceneRecord | null | undefined) {
  const props = typeof scene?.component === "object" ? scene.component?.params?.props : undefined
  return isRecord(props) ? props : undefined
}

type PropText = { propPath: string; text: string }

/**
 * Walks objects and lists to any depth, joining the keys with dots; list positions serve as keys,
 * as in `items.1.label`. Numbers, booleans and null are passed over.
 */
function textsIn(value: unknown, path: string[]): PropText[] {
  if (typeof value === "string") return [{ propPath: path.join("."), text: value }]
  if (typeof value !== "object" || value === null) return []
  return Object.entries(value).flatMap(([key, inner]) => textsIn(inner, [...path, key]))
}

/** Finds the prop that holds a text picked on the frame. A text that stands twice never picks one by itself. */
export function matchElement(
  text: string,
  scene: SceneRecord | null | undefined,
): { status: "match" | "ambiguous" | "miss"; propPath?: string; candidates: PropText[] } {
  // As short as the picked text may be.
  const target = plainLine(text)
  // An empty pick matches nothing; otherwise it would match each empty prop.
  const matches = (own: string) => target !== "" && plainLine(own) === target
  // The first source present is used alone, not merged, so even an empty `code.props` hides the
  // others.
  const props = scene?.code?.props ?? componentProps(scene) ?? scene?.props ?? {}
  const candidates = textsIn(props, []).filter(candidate => matches(candidate.text))

  const title = scene?.title
  // A prop at the path `title` already stands for this text; adding the scene's title too would
  // turn a clear match into an ambiguous one.
  if (typeof title === "string" && matches(title) && !candidates.some(({ propPath }) => propPath === "title")) {
    candidates.push({ propPath: "title", text: title })
  }
  if (candidates.length === 1) return { status: "match", propPath: candidates[0].propPath, candidates }
  return { status: candidates.length ? "ambiguous" : "miss", candidates }
}

/**
 * Gives equal selections the same string whatever the order of their fields, so keys can be
 * compared directly. Of the element only scene, text and path count.
 */
export function selectionKey({ start, end, scope, sceneId, sentenceId, rect, element }: SelectionLike) {
  // In a list JSON writes null for what is missing.
  const picked = element && [element.sceneId, element.text, element.propPath]
  return JSON.stringify([start, end, scope, sceneId, sentenceId, rect, picked])
}
