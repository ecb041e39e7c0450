// The geometry of the zoomed timeline. A zoom is the canvas's width as a multiple of the viewport's.
import { clamp } from "../../contracts/values.ts"

export type TimelineView = { zoom: number; scrollLeft: number }
type Viewport = { seconds: number; width: number }
type Wheel = Partial<Pick<WheelEvent, "deltaMode" | "deltaX" | "deltaY" | "metaKey" | "ctrlKey" | "shiftKey">>
type WheelIntent = { type: "zoom"; factor: number } | { type: "pan"; delta: number }

const MOST_PIXELS_PER_SECOND = 100
const LINE_PIXELS = 16

export function zoomBounds(seconds: number, width: number) {
  return { min: 1, max: Math.max(1, (Math.max(0, seconds) * MOST_PIXELS_PER_SECOND) / Math.max(1, width)) }
}

/** The point of the film under the pointer stays under it. */
export function zoomViewport(
  view: Viewport & TimelineView,
  requested: number,
  pointerX = view.width / 2,
): TimelineView {
  const { seconds, width } = view
  const zoom = clamp(Number(requested) || 1, 1, zoomBounds(seconds, width).max)
  const anchor = clamp(pointerX, 0, width)
  const fraction = (view.scrollLeft + anchor) / Math.max(1, width * view.zoom)
  return { zoom, scrollLeft: clamp(fraction * width * zoom - anchor, 0, Math.max(0, width * (zoom - 1))) }
}

/** Centres a stretch, with a tenth of its length free on each side. */
export function fitSelectionViewport({ seconds, width }: Viewport, start: number, end: number): TimelineView {
  const left = clamp(Math.min(start, end), 0, seconds)
  const right = clamp(Math.max(start, end), 0, seconds)
  const zoom = clamp(seconds / (Math.max(0.01, right - left) * 1.2), 1, zoomBounds(seconds, width).max)
  const middle = ((left + right) / 2 / Math.max(0.01, seconds)) * width * zoom
  return { zoom, scrollLeft: clamp(middle - width / 2, 0, width * (zoom - 1)) }
}

/** The part of the film in view, in fractions of it. */
export function overviewViewport(width: number, zoom: number, scrollLeft = 0) {
  return { left: clamp(scrollLeft / Math.max(1, width * zoom), 0, 1 - 1 / zoom), width: 1 / zoom }
}

/** Null leaves a plain vertical wheel to the page's own scrolling. */
export function wheelIntent(wheel: Wheel, pageWidth = 1): WheelIntent | null {
  const { deltaMode = 0, deltaX = 0, deltaY = 0 } = wheel
  const unit = [1, LINE_PIXELS, pageWidth][deltaMode] ?? 1
  if (wheel.metaKey || wheel.ctrlKey)
    return { type: "zoom", factor: Math.exp(-clamp(deltaY * unit, -240, 240) * 0.005) }
  if (wheel.shiftKey || deltaX !== 0) return { type: "pan", delta: (deltaX || deltaY) * unit }
  return null
}

type PlacedNote = { id?: string; start?: number; t?: number }

const timeOf = (note: PlacedNote) => note.start ?? note.t ?? 0

export const inFilmOrder = <Item extends PlacedNote>(notes: readonly Item[]) =>
  notes.toSorted((a, b) => timeOf(a) - timeOf(b))

/** The note before or after the active one, or the current second without one. It never wraps. */
export function noteNavigation<Item extends PlacedNote>(
  notes: readonly Item[],
  direction: number,
  seconds: number,
  activeId?: string | null,
): Item | null {
  const ordered = inFilmOrder(notes)
  const active = activeId == null ? -1 : ordered.findIndex(({ id }) => id === activeId)
  if (active >= 0) return ordered[active + (direction < 0 ? -1 : 1)] ?? null
  if (direction < 0) return ordered.findLast(note => timeOf(note) < seconds) ?? null
  return ordered.find(note => timeOf(note) >= seconds) ?? null
}
