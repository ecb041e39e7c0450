// Dragging a new range or one of its handles. Until the drag ends only the range's own element moves.

import { clamp } from "../../../contracts/values.ts"
import { capturePointer, setText } from "../../notes/review-redraw.ts"
import { normalizeSelection, type SelectionLike, snapTime } from "../../notes/selection.ts"
import { durationOf, fpsOf, type Selection } from "../../notes/selection-frames.ts"
import { frameAt, frameCenter } from "../../notes/timeline-strip.ts"
import { type EditorContext, part } from "../editor-context.ts"

/**
 * One drag from press to release. The selection is a copy from the start, so each move is worked
 * out from there and not from the move before.
 */
type Drag = {
  side: "handle-start" | "handle-end" | "range"
  /** The second under the pointer where the drag began. */
  origin: number
  originX: number
  selection: Selection
  moved: boolean
}

const CLICK_PIXELS = 4

/**
 * A handle stops at the opposite edge and can't cross it. A new range may be drawn either way:
 * from origin 5 back to 3 gives 3 to 5.
 */
function draggedTo({ side, origin, selection }: Drag, time: number): SelectionLike {
  if (side === "handle-start") return { ...selection, start: Math.min(time, selection.end) }
  if (side === "handle-end") return { ...selection, end: Math.max(time, selection.start) }
  return { start: Math.min(origin, time), end: Math.max(origin, time) }
}

export function installTimelineDrag({ timeline, state, ops, options, listen, position }: EditorContext) {
  const canvas = part(timeline, "timeline-canvas")
  const snapLabel = part(timeline, "snap-label")
  let drag: Drag | null = null

  function measure({ clientX }: PointerEvent) {
    const box = canvas.getBoundingClientRect()
    const [width, length] = [box.width || 1, durationOf(state.index)]
    // A pointer beyond the canvas counts as the film's start or end. With the canvas at 100, 800
    // wide, and a film of 40 s, clientX 300 gives 0.25 * 40 = 10 s at 20 pixels per second.
    return { seconds: clamp((clientX - box.left) / width, 0, 1) * length, pixelsPerSecond: width / (length || 1) }
  }

  function showSnap(text: string) {
    setText(snapLabel, text)
    snapLabel.toggleAttribute("data-snapped", text !== "")
  }

  function startDrag(event: PointerEvent, target: HTMLElement) {
    const control = target.closest<HTMLElement>("button, input")
    // A press on no control starts a range. A press on any button or input other than the two
    // handles leaves side without a match, and no drag begins.
    const side = control ? control.dataset.zr : "range"
    if (event.button !== 0 || (side !== "range" && side !== "handle-start" && side !== "handle-end")) return
    // Open fields are committed first, so that a typed time is already in the selection when it is
    // copied below.
    ops.closeBoundaryInput("start", true)
    ops.closeBoundaryInput("end", true)
    ops.storeDraft()
    state.activeNoteId = null
    event.preventDefault()
    options.onPausePlayback?.()
    const selection = { ...state.selection }
    drag = { side, origin: measure(event).seconds, originX: event.clientX, selection, moved: false }
    capturePointer(canvas, event)
  }

  function moveDrag(event: PointerEvent) {
    if (!drag) return
    // Small movements still count as a click, but only until the range has first moved. Handles
    // follow from the first pixel.
    if (drag.side === "range" && !drag.moved && Math.abs(event.clientX - drag.originX) < CLICK_PIXELS) return
    const { index, beats } = state
    const { seconds, pixelsPerSecond } = measure(event)
    const snap = snapTime(seconds, { index, pixelsPerSecond, playhead: position(), beats, altKey: event.altKey })
    // Written straight into the state while the pointer moves; setSelection runs once, in endDrag.
    state.selection = normalizeSelection({ ...draggedTo(drag, snap.time), scope: "range", sentenceId: null }, index)
    drag.moved = true
    if (drag.side !== "range") ops.carryDraft()

    ops.placeSelection()
    showSnap(snap.snapped ? snap.label : "")
    snapLabel.dataset.side = drag.side === "handle-start" ? "start" : "end"
    ops.syncBoundaryTimes()
  }

  /** A click on the ruler or between the blocks moves the playhead, and leaves the keys to the film. */
  function seekTo(seconds: number) {
    const fps = fpsOf(state.index)
    // The film's end is not a frame of its own: 10 s at 30 fps has frames 0 to 299, so a click at
    // the far right shows frame 299.
    const lastFrame = Math.max(0, Math.round(durationOf(state.index) * fps) - 1)
    ;(document.activeElement as HTMLElement | null)?.blur()
    options.onSeek?.(frameCenter(Math.min(frameAt(seconds, fps), lastFrame), fps))
  }

  function endDrag(event: PointerEvent) {
    if (!drag) return
    const { side, origin, moved } = drag
    // Cleared before the calls below, so that a second pointerup or pointercancel finds no drag to
    // end.
    drag = null
    showSnap("")
    if (moved) return ops.setSelection(state.selection)
    ops.renderInspector()
    // A press on a handle without movement seeks nowhere, and neither does a cancelled pointer.
    if (side === "range" && event.type === "pointerup") seekTo(origin)
  }

  listen(canvas, "pointerdown", startDrag)
  // Listening on the whole timeline is enough: the canvas captures the pointer, and its events
  // bubble up to here.
  listen(timeline, "pointermove", moveDrag)
  listen(timeline, "pointerup", endDrag)
  listen(timeline, "pointercancel", endDrag)
}
