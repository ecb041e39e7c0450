// Which frame a whole-film second means, and where a review note sits: a note, its screenshot and the player's seek land
// on the same frame because all of them ask here.

import type { TimelineIndex, TimelineScene } from "../film/timeline-index.ts"
import { thousandths } from "../thousandths.ts"
import { clamp, isFiniteNumber } from "../values.ts"

/** x, y, width and height in fractions of the picture, from its top left corner. */
export type PickRect = [x: number, y: number, width: number, height: number]

/** Notes and scenes are stored in milliseconds: two times may differ by this much and mean the same frame. */
const ROUNDING = 0.0015

type TimeIndex = Pick<TimelineIndex, "fps" | "totalSeconds" | "totalFrames"> & {
  scenes: (Pick<TimelineScene, "id" | "startFrame" | "endFrame"> & { start?: number; end?: number })[]
}

type NotePlace = {
  sceneId?: string | null
  endSceneId?: string
  scope?: unknown
  offset?: unknown
  start?: unknown
  end?: unknown
  /** The whole-film second of older notes. */
  t?: unknown
  rect?: unknown
}

export function frameAt(seconds: unknown, fps: number) {
  // A second computed from a frame's start may fall short of it by a rounding error.
  return Math.max(0, Math.floor((Number(seconds) || 0) * fps + 0.000001))
}

function framesOfScene({ fps, scenes }: TimeIndex, sceneId: string | null | undefined): [number, number] | null {
  const scene = sceneId ? scenes.find(({ id }) => id === sceneId) : undefined
  if (!scene) return null
  const { start, end, startFrame, endFrame } = scene
  return [
    isFiniteNumber(start) ? Math.round(start * fps) : startFrame,
    isFiniteNumber(end) ? Math.round(end * fps) : endFrame,
  ]
}

/** The whole-film second of a note. One that is pinned to a scene moves with it. */
export function noteSeconds(index: TimeIndex, note: NotePlace) {
  const { fps, totalSeconds } = index
  const scene = framesOfScene(index, note.sceneId)
  if (scene && isFiniteNumber(note.offset)) {
    const [start, end] = scene
    // Offsets are stored in milliseconds: rounding restores the frame before the scene's start is added.
    const frame = start + Math.round(note.offset * fps)
    return clamp(frame, start, Math.max(start, end)) / fps
  }
  return clamp(Number(note.start ?? note.t) || 0, 0, totalSeconds)
}

/** A note that its scene has become too short for is about that scene's last frame, not about the next one's first. */
function shownSeconds(index: TimeIndex, note: NotePlace): number {
  const { fps, totalFrames } = index
  const seconds = noteSeconds(index, note)
  const scene = isFiniteNumber(note.offset) ? framesOfScene(index, note.sceneId) : null
  if (!scene || scene[1] >= totalFrames) return seconds
  return Math.min(seconds, Math.max(scene[0], scene[1] - 1) / fps)
}

/** How long the note lasts in the film as it is now: it does not reach out of the scene that it ended in. */
function noteLength(index: TimeIndex, note: NotePlace, start: number): number {
  const length = Number(note.end) - Number(note.start ?? Number.NaN)
  if (!(length > 0)) return 0
  const last = framesOfScene(index, note.endSceneId ?? (note.scope === "range" ? null : note.sceneId))
  const [from, to] = last ? last.map(frame => frame / index.fps) : [start, index.totalSeconds]
  return Math.max(0, clamp(start + length, from, Math.max(from, to)) - start)
}

/** The note with the times that it has in the film as it is now. Only one that is pinned to a scene moves. */
export function placedNote<Note extends NotePlace>(index: TimeIndex, note: Note): Note {
  if (!framesOfScene(index, note.sceneId)) return note
  const seconds = shownSeconds(index, note)
  const [start, end] = [seconds, seconds + noteLength(index, note, seconds)].map(thousandths)
  const from = note.start ?? note.t
  const hasMoved = [start - Number(from), end - Number(note.end ?? from)].some(by => Math.abs(by) > ROUNDING)
  return hasMoved ? { ...note, t: start, start, end } : note
}

/** The frame to picture for a note: a stretch is shown at its middle, unless a rectangle was picked at its start. */
export function noteShotTime(index: TimeIndex, note: NotePlace) {
  const start = shownSeconds(index, note)
  const middle = note.rect ? 0 : noteLength(index, note, start) / 2
  const frameNumber = Math.min(frameAt(start + middle, index.fps), Math.max(0, index.totalFrames - 1))
  return { frameNumber, atSeconds: Math.round((frameNumber / index.fps) * 1000) / 1000 }
}
