// The two times at the selection's edges: labels that turn into fields for an exact time.

import { clamp } from "../../../contracts/values.ts"
import { isComposing, setText } from "../../notes/review-redraw.ts"
import { alignTime, durationOf, fpsOf, parseTime } from "../../notes/selection-frames.ts"
import { selectionTimeText } from "../../notes/selection-text.ts"
import { t } from "../../text/i18n.ts"
import { type EditorContext, part, type Side } from "../editor-context.ts"

const SIDES = ["start", "end"] as const
/**
 * Steps in seconds. The table also decides which keys nudge: any key without an entry here falls
 * through to the field.
 */
const NUDGES: Record<string, number> = { ArrowUp: 0.1, ArrowDown: -0.1 }

/** m:ss.mmm */
function boundaryClock(seconds: number) {
  // Rounding comes before the split into minutes and seconds, so 59.9996 becomes 60000 ms and
  // reads 1:00.000, not 0:60.000.
  const milliseconds = Math.round(seconds * 1000)
  return `${Math.floor(milliseconds / 60_000)}:${((milliseconds % 60_000) / 1000).toFixed(3).padStart(6, "0")}`
}

export function installBoundaries({ timeline, state, ops, options, listen }: EditorContext) {
  const canvas = part(timeline, "timeline-canvas")
  const snapLabel = part(timeline, "snap-label")
  const labels = { start: part(timeline, "boundary-start"), end: part(timeline, "boundary-end") }
  const fields = {
    start: part<HTMLInputElement>(timeline, "boundary-start-input"),
    end: part<HTMLInputElement>(timeline, "boundary-end-input"),
  }

  const typedTime = (side: Side) => parseTime(fields[side].value, fpsOf(state.index))
  // Each edge may go as far as the other one, and the ends of the film bound the outer sides. Both
  // limits are inclusive, so start and end may be equal.
  const limits = (side: Side): [number, number] =>
    side === "start" ? [0, state.selection.end] : [state.selection.start, durationOf(state.index)]

  /** All are measured before any is moved: a drag pays for one layout. */
  function syncBoundaryTimes() {
    for (const side of SIDES) {
      const time = selectionTimeText(state.selection[side])
      setText(labels[side], time)
      labels[side].ariaLabel = `${fields[side].ariaLabel} · ${time}`
    }
    // Each side has either its label or its field on show, and only that one is measured.
    const shown = [...SIDES.map(side => (fields[side].hidden ? labels : fields)[side]), snapLabel]
    // The shifts of the last call are cleared first, since the boxes below must be measured at
    // their unshifted places.
    for (const element of shown) element.style.translate = ""
    const { left, right, width } = canvas.getBoundingClientRect()
    if (!width) return
    const boxes = shown.map(element => element.getBoundingClientRect())
    for (const [position, box] of boxes.entries()) {
      // A box that sticks out is pushed back by the overhang: with a canvas from 0 to 500 and a
      // box from 480 to 530, the shift is max(-480, min(0, -30)) = -30px. Where a box is wider
      // than the canvas, its left edge wins.
      if (box.width) shown[position].style.translate = `${Math.max(left - box.left, Math.min(0, right - box.right))}px`
    }
  }

  function showField(side: Side, shown: boolean) {
    labels[side].hidden = shown
    fields[side].hidden = !shown
    syncBoundaryTimes()
  }

  function openBoundaryInput(side: Side) {
    options.onPausePlayback?.()
    fields[side].value = boundaryClock(state.selection[side])
    showField(side, true)
    fields[side].focus({ preventScroll: true })
    fields[side].select()
  }

  function closeBoundaryInput(side: Side, commit: boolean) {
    // After Enter or Escape the focus moves to the label, and the field's focusout asks for a
    // commit. The field is hidden by then, so this line stops a second commit, and keeps Escape
    // from committing at all.
    if (fields[side].hidden) return
    showField(side, false)
    if (!commit) return
    const time = typedTime(side)
    // A time outside the limits is refused with a message. It isn't moved to the nearest limit, as
    // a nudge is.
    const accepted = time !== null && time === clamp(time, ...limits(side))
    setText(part(timeline, "timeline-message"), accepted ? "" : t("editor.invalidRange"))
    if (!accepted || time === state.selection[side]) return
    // With an edge set by hand the selection is a free range, so it lets go of its sentence.
    const moved = { ...state.selection, [side]: time, scope: "range", sentenceId: null }
    ops.setSelection(moved, { focus: false, adjusts: true })
  }

  function onFieldKey(side: Side, event: KeyboardEvent) {
    event.stopPropagation()
    if (isComposing(event)) return
    if (event.key === "Enter" || event.key === "Escape") {
      event.preventDefault()
      closeBoundaryInput(side, event.key === "Enter")
      labels[side].focus({ preventScroll: true })
    } else if (NUDGES[event.key]) {
      event.preventDefault()
      // Counts from what is typed, or from the selection while the text can't be read as a time.
      // Only the field changes here; the selection follows when the field closes.
      const nudged = clamp((typedTime(side) ?? state.selection[side]) + NUDGES[event.key], ...limits(side))
      fields[side].value = boundaryClock(alignTime(nudged, fpsOf(state.index)))
    }
  }

  for (const side of SIDES) {
    listen(labels[side], "click", () => openBoundaryInput(side))
    listen(labels[side], "keydown", event => {
      if ((event.key !== "Enter" && event.key !== " ") || event.metaKey || event.ctrlKey) return
      // Without this the button would also send its own click, and the field would be opened
      // twice.
      event.preventDefault()
      event.stopPropagation()
      openBoundaryInput(side)
    })
    listen(fields[side], "keydown", event => onFieldKey(side, event))
    listen(fields[side], "focusout", () => closeBoundaryInput(side, true))
  }

  Object.assign(ops, { syncBoundaryTimes, closeBoundaryInput })
}
