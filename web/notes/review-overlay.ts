// The layer over a player on which a rectangle is drawn or a note's rectangle is shown.
import type { PickRect } from "../../contracts/notes/note-time.ts"
import { contentBox, normalizeRect, type Point, rectPixels } from "./review-geometry.ts"
import { capturePointer, showLine } from "./review-redraw.ts"

/** A video element, or an object that behaves like one. */
export type ReviewPlayer = Pick<
  HTMLVideoElement,
  "videoWidth" | "videoHeight" | "clientWidth" | "clientHeight" | "hidden" | "duration" | "currentTime" | "pause"
> & { addEventListener(type: "seeked", listener: () => void): void }

/** `overlay` holds the rectangle element, then the hint element. `onDragEnd` gets null for a mere click. */
export function createOverlay(overlay: HTMLElement, video: ReviewPlayer, onDragEnd: (rect: PickRect | null) => void) {
  // Taken by position, so the order of the two children matters.
  const [outline, hint] = overlay.children as HTMLCollectionOf<HTMLElement>
  overlay.classList.add("review-overlay")
  outline.classList.add("review-rect")
  hint.classList.add("review-hint")
  // Null means that no drag is under way, and the move and release listeners then do nothing.
  let dragStart: Point | null = null

  // Measured at each use, because the player can change its size between two drawings.
  const box = () => contentBox(video.videoWidth, video.videoHeight, video.clientWidth, video.clientHeight)

  // Measured from the overlay's corner while the box is measured from the player's, so the two
  // corners have to coincide.
  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const { left, top } = overlay.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  function draw(rect: PickRect | null | undefined, label = "") {
    outline.hidden = !rect
    outline.dataset.label = label
    if (!rect) return
    // The keys of the box are CSS property names. A 1600 by 900 picture in an 800 by 600 player is
    // 450 high with 75 above it, so a rectangle at y 0.5 gets a top of 300px.
    for (const [side, pixels] of Object.entries(rectPixels(rect, box()))) outline.style.setProperty(side, `${pixels}px`)
  }

  overlay.addEventListener("pointerdown", event => {
    if (event.button !== 0 || !overlay.classList.contains("drawing")) return
    dragStart = pointOf(event)
    capturePointer(overlay, event)
  })
  overlay.addEventListener("pointermove", event => {
    // While the stroke is too thin, the result is null and the outline is hidden.
    if (dragStart) draw(normalizeRect(dragStart, pointOf(event), box()))
  })
  for (const type of ["pointerup", "pointercancel"] as const) {
    overlay.addEventListener(type, event => {
      if (!dragStart) return
      const rect = type === "pointerup" ? normalizeRect(dragStart, pointOf(event), box()) : null
      // Cleared before the callback, which may draw or change the mode itself.
      dragStart = null
      onDragEnd(rect)
    })
  }

  function setMode(mode: "hidden" | "showing" | "drawing") {
    // A change of mode drops a drag in progress, so its release no longer reaches `onDragEnd`. The
    // outline is cleared too, so a rectangle has to be drawn after the mode is set.
    dragStart = null
    overlay.hidden = mode === "hidden"
    overlay.classList.toggle("drawing", mode === "drawing")
    draw(null)
  }

  return { draw, setMode, hint: (text: string) => showLine(hint, text), isDrawn: () => !outline.hidden }
}
