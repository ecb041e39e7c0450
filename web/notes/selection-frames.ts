// A film on its frame grid. A span is half-open, and a point is the one frame that it starts.

import type { TimelineIndex, TimelineScene, TimelineSentence } from "../../contracts/film/timeline-index.ts"
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { NOTE_SCOPES, type NoteScope } from "../../contracts/notes/review-note.ts"
import { clamp, isFiniteNumber } from "../../contracts/values.ts"
import type { SourceRecord } from "./review-source.ts"

/**
 * The scopes come from the shared contract, so the notes and the editor's selections use the same
 * set.
 */
export const SCOPES = NOTE_SCOPES
type Scope = NoteScope

/** Whole-film seconds on frame boundaries. */
export type Selection = {
  start: number
  end: number
  scope: Scope
  sceneId?: string
  sentenceId?: string | number
  rect?: PickRect
  element?: { sceneId?: string; text: string; propPath?: string }
}

/**
 * A bare number is in seconds; of an object, the snapping code takes the first of `time`,
 * `seconds` and `t` that is set.
 */
export type Beat = number | { time?: number; seconds?: number; t?: number }
export type FilmSentence = TimelineSentence & { sceneId: string; order?: number }

/** A timeline index of which any part may be missing, as for an HTML work. */
export type FilmIndex = Partial<Omit<TimelineIndex, "beats">> & {
  duration?: number
  beats?: readonly Beat[]
  sentences?: FilmSentence[]
  sourceVideo?: SourceRecord | null
}
export type MaybeIndex = FilmIndex | null | undefined

export type Timed = { startFrame?: number; endFrame?: number; start?: number; end?: number; t?: number }

/**
 * Takes numeric strings too, so "25" gives 25. Zero, negative, missing or unreadable rates become
 * 30, which keeps the divisions below from failing.
 */
const rateOf = (fps: unknown) => (isFiniteNumber(Number(fps)) && Number(fps) > 0 ? Number(fps) : 30)

export const fpsOf = (index: MaybeIndex) => rateOf(index?.fps)

export function durationOf(index: MaybeIndex) {
  // The frame count goes before the durations in seconds: 450 frames at 30 give 15. With nothing
  // usable the result is 0, not NaN.
  if (isFiniteNumber(index?.totalFrames)) return Math.max(0, index.totalFrames / fpsOf(index))
  return Math.max(0, Number(index?.duration ?? index?.totalSeconds) || 0)
}

export const scenesOf = (index: MaybeIndex): TimelineScene[] => (Array.isArray(index?.scenes) ? index.scenes : [])

export function sentencesOf(index: MaybeIndex): FilmSentence[] {
  // The index's own list wins even when it is empty. Otherwise the scenes' sentences are joined,
  // and `order` counts from 0 within each scene.
  if (Array.isArray(index?.sentences)) return index.sentences
  return scenesOf(index).flatMap(({ id, sentences }) =>
    Array.isArray(sentences) ? sentences.map((sentence, order) => ({ ...sentence, sceneId: id, order })) : [],
  )
}

export function framesOf(item: Timed | null | undefined, fps = 30): [first: number, end: number] {
  const { startFrame, endFrame, start, end, t } = item ?? {}
  const frame = (seconds: unknown) => Math.round((Number(seconds) || 0) * rateOf(fps))
  // Each side prefers its frame number to its seconds. A missing end falls back to the start and
  // then to `t`, so { t: 12.5 } at 30 becomes [375, 375], a point.
  return [
    isFiniteNumber(startFrame) ? startFrame : frame(start ?? t),
    isFiniteNumber(endFrame) ? endFrame : frame(end ?? start ?? t),
  ]
}

export function intersects(a: Timed, b: Timed, fps = 30) {
  const [aStart, aEnd] = framesOf(a, fps)
  const [bStart, bEnd] = framesOf(b, fps)
  // A point is widened to one frame, or it could meet nothing. Point 375 thus meets the span
  // 375–450 but not 300–375, since spans that only touch don't overlap.
  return aStart < (bStart === bEnd ? bEnd + 1 : bEnd) && bStart < (aStart === aEnd ? aEnd + 1 : aEnd)
}

export function holdsFrame(item: Timed, frame: number, fps: number) {
  const [first, end] = framesOf(item, fps)
  // Nothing is widened here, so a point holds no frame.
  return first <= frame && frame < end
}

/** In a transition that is the scene that comes in. */
export const sceneAtFrame = (index: MaybeIndex, frame: number) =>
  scenesOf(index).findLast(scene => holdsFrame(scene, frame, fpsOf(index)))

/** The nearest frame boundary. */
export function alignTime(seconds: unknown, fps = 30, duration = Number.POSITIVE_INFINITY) {
  const rate = rateOf(fps)
  // The limit is itself rounded to a frame, so the end of the film stays reachable on the grid.
  const limit = isFiniteNumber(duration) ? Math.max(0, Math.round(duration * rate)) : Number.POSITIVE_INFINITY
  // For example, 12.51 at 30 gives 375.3, then frame 375, then 12.5. Negative and unreadable times
  // become 0.
  return clamp(Math.round((Number(seconds) || 0) * rate), 0, limit) / rate
}

/** Reads 12.5, 1:05.25, 1:02:03.5 and, with a frame count, 1:05:12f; null for anything else. */
export function parseTime(text: string, fps = 30): number | null {
  const typed = String(text ?? "")
    .trim()
    .replaceAll("：", ":")
  // Frames need at least minutes and seconds before them, so 5:12f is refused.
  const withFrames = /^(\d+(?::\d{1,2}){1,2}):(\d+)f$/i.exec(typed)
  const clock = withFrames ? withFrames[1] : typed
  if (!/^\d+(\.\d+)?(:\d+(\.\d+)?){0,2}$/.test(clock)) return null
  // The frame number must be below the rate: at 30, 1:05:29f passes and 1:05:30f doesn't.
  if (withFrames && !(fps > 0 && Number(withFrames[2]) < fps)) return null

  const fields = clock.split(":").map(Number)
  // Only the last field may have a fraction, and fields after the first stay below 60. The first
  // is free, so 90:00 is valid.
  if (/\..*:/.test(clock) || fields.slice(1).some(field => field >= 60)) return null
  // Each step multiplies by 60: 1:02:03.5 gives (1 × 60 + 2) × 60 + 3.5 = 3723.5, and 1:05:12f at
  // 30 gives 65 + 12 / 30 = 65.4.
  const seconds = fields.reduce((sum, field) => sum * 60 + field) + (withFrames ? Number(withFrames[2]) / fps : 0)
  return Number.isFinite(seconds) ? alignTime(seconds, fps) : null
}
