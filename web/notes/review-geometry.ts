// Where a picture lies in its player element, and rectangles on it.
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { clamp } from "../../contracts/values.ts"

export type Point = { x: number; y: number }
type Box = { left: number; top: number; width: number; height: number }

const SMALLEST_SIDE = 0.01

/** The picture fitted into the element without cropping; the letterbox bars lie outside. */
export function contentBox(
  pictureWidth: number,
  pictureHeight: number,
  elementWidth: number,
  elementHeight: number,
): Box {
  if (![pictureWidth, pictureHeight, elementWidth, elementHeight].every(size => size > 0)) {
    return { left: 0, top: 0, width: Math.max(0, elementWidth), height: Math.max(0, elementHeight) }
  }
  const scale = Math.min(elementWidth / pictureWidth, elementHeight / pictureHeight)
  const width = pictureWidth * scale
  const height = pictureHeight * scale
  return { left: (elementWidth - width) / 2, top: (elementHeight - height) / 2, width, height }
}

function side(a: number, b: number, origin: number, size: number) {
  const round = (value: number) => Math.round(value * 10000) / 10000
  const from = clamp((Math.min(a, b) - origin) / size, 0, 1)
  const length = clamp((Math.max(a, b) - origin) / size, 0, 1) - from
  // The subtraction may leave a side of exactly the smallest size a hair short.
  if (length < SMALLEST_SIDE - 1e-12) return null
  return { from: round(from), length: Math.min(round(length), round(1 - round(from))) }
}

/** The rectangle between two corners, without what lies on the bars; null for a click or a thin stroke. */
export function normalizeRect(a: Point, b: Point, box: Box): PickRect | null {
  if (!(box.width > 0 && box.height > 0)) return null
  const across = side(a.x, b.x, box.left, box.width)
  const down = side(a.y, b.y, box.top, box.height)
  return across && down && [across.from, down.from, across.length, down.length]
}

export function rectPixels([x, y, w, h]: PickRect, box: Box): Box {
  return { left: box.left + x * box.width, top: box.top + y * box.height, width: w * box.width, height: h * box.height }
}
