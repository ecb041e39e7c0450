// Which frame a whole-film second means, and where a review note sits: a note, its screenshot and the player's seek land
// on the same frame because all of them ask here.

import type { TimelineIndex, TimelineScene } from "./timeline-index.ts"
import { clamp, isFiniteNumber } from "./values.ts"

/** x, y, width and height in fractions of the picture, from its top left corner. */
export type PickRect = [x: number, y: number, width: number, height: number]

type TimeIndex = Pick<TimelineIndex, "fps" | "totalSeconds" | "totalFrames"> & {
  scenes: (Pick<TimelineScene, "id" | "startFrame" | "endFrame"> & { start?: number; end?: number })[]
}

type NotePlace = {
  sceneId?: string | null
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

/** The whole-film second of a note. One that is pinned to a scene moves with it. */
export function noteSeconds(index: TimeIndex, note: NotePlace) {
  const { fps, scenes, totalSeconds } = index
  const scene = note.sceneId ? scenes.find(({ id }) => id === note.sceneId) : undefined
  if (scene && isFiniteNumber(note.offset)) {
    const start = isFiniteNumber(scene.start) ? Math.round(scene.start * fps) : scene.startFrame
    const end = isFiniteNumber(scene.end) ? Math.round(scene.end * fps) : scene.endFrame
    // Offsets are stored in milliseconds: rounding restores the frame before the scene's start is added.
    const frame = start + Math.round(note.offset * fps)
    return clamp(frame, start, Math.max(start, end)) / fps
  }
  return clamp(Number(note.start ?? note.t) || 0, 0, totalSeconds)
}

/** The frame to picture for a note: a stretch is shown at its middle, unless a rectangle was picked at its start. */
export function noteShotTime(index: TimeIndex, note: NotePlace) {
  const length = Number(note.end) - Number(note.start ?? Number.NaN)
  const middle = length > 0 && !note.rect ? length / 2 : 0
  const frameNumber = Math.min(
    frameAt(noteSeconds(index, note) + middle, index.fps),
    Math.max(0, index.totalFrames - 1),
  )
  return { frameNumber, atSeconds: Math.round((frameNumber / index.fps) * 1000) / 1000 }
}
