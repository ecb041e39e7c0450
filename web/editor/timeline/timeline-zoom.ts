// Every way to another view of the timeline: slider, buttons, wheel, the overview's window and a change of size.

import { clamp } from "../../../contracts/values.ts"
import { capturePointer } from "../../notes/review-redraw.ts"
import { durationOf } from "../../notes/selection-frames.ts"
import { type EditorContext, part } from "../editor-context.ts"
import { fitSelectionViewport, overviewViewport, wheelIntent, zoomViewport } from "../timeline-navigation.ts"

/** In widths of the viewport. */
const WINDOW_STEPS: Record<string, number> = {
  ArrowLeft: -0.1,
  ArrowRight: 0.1,
  PageUp: -1,
  PageDown: 1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}

export function installTimelineZoom({ timeline, state, ops, listen, onButtons, signal }: EditorContext) {
  const scroll = part(timeline, "timeline-scroll")
  const notes = part(timeline, "note-track")
  const overview = part(timeline, "timeline-overview")
  const viewWindow = part(timeline, "overview-window")
  const slider = part<HTMLInputElement>(timeline, "timeline-zoom")
  /** While the window is dragged: how far from its left edge it is held, as a fraction of the film. */
  let grabOffset: number | null = null

  // Read anew at each call, since zoom, scroll position and width change between events.
  const view = () => ({
    seconds: durationOf(state.index),
    width: state.viewportWidth,
    zoom: state.zoom,
    scrollLeft: state.scrollLeft,
  })

  function scrollTo(left: number) {
    // The canvas is zoom times as wide as the viewport, so 800 pixels at zoom 4 can scroll by
    // 2400, and zoom 1 not at all. The infinite steps of Home and End also become finite here.
    scroll.scrollLeft = clamp(left, 0, state.viewportWidth * (state.zoom - 1))
    ops.syncOverview()
  }

  ops.revealSelection = () => {
    const { seconds, width, zoom, scrollLeft } = view()
    const [left, right] = [state.selection.start, state.selection.end].map(
      time => (time / (seconds || 1)) * width * zoom,
    )
    // Scrolls only when the selection is wholly out of sight, and leaves a tenth of the width
    // before it. In a film of 60 s at width 800 and zoom 4, a start at 45 lies at 2400, so the
    // view goes to 2320.
    if (right < scrollLeft || left > scrollLeft + width) scrollTo(left - width / 10)
    const blocks = Array.from(notes.children) as HTMLElement[]
    const open = blocks.find(({ dataset }) => dataset.noteId === state.activeNoteId)
    if (!open) return
    const { offsetTop, offsetHeight } = open
    // Moves the track no further than needed to show the open note. For a block from 48 to 72 in a
    // track 40 high, the position is held between 32 and 48.
    notes.scrollTop = clamp(notes.scrollTop, offsetTop + offsetHeight - notes.clientHeight, offsetTop)
  }

  onButtons(timeline, {
    "timeline-fit-all": () => ops.applyTimelineView({ zoom: 1, scrollLeft: 0 }),
    "timeline-fit-selection": () =>
      ops.applyTimelineView(fitSelectionViewport(view(), state.selection.start, state.selection.end)),
  })
  listen(slider, "input", () => ops.applyTimelineView(zoomViewport(view(), slider.valueAsNumber)))
  listen(scroll, "scroll", ops.syncOverview)

  function onWheel(event: WheelEvent) {
    const intent = wheelIntent(event, state.viewportWidth)
    if (!intent) return
    // Only a wheel turn that was understood is taken from the browser; others keep their usual
    // effect.
    event.preventDefault()
    if (intent.type === "pan") return scrollTo(scroll.scrollLeft + intent.delta)
    const pointerX = event.clientX - scroll.getBoundingClientRect().left
    ops.applyTimelineView(zoomViewport(view(), state.zoom * intent.factor, pointerX))
  }
  // The browser ignores preventDefault in a passive listener, so this one has to be declared as
  // not passive.
  listen(scroll, "wheel", onWheel, { passive: false })

  function fractionAt({ clientX }: PointerEvent) {
    const { left, width } = overview.getBoundingClientRect()
    return clamp((clientX - left) / (width || 1), 0, 1)
  }

  function moveOverview(event: PointerEvent) {
    // A drag elsewhere on the timeline also arrives here, and a null offset leaves it alone. Held
    // at 0.1 with the pointer at 0.5, the view goes to 0.4 of the canvas: 1280 pixels at width 800
    // and zoom 4.
    if (grabOffset !== null) scrollTo((fractionAt(event) - grabOffset) * state.viewportWidth * state.zoom)
  }

  function endOverviewDrag() {
    grabOffset = null
  }

  listen(overview, "pointerdown", (event, target) => {
    if (event.button !== 0 || target.closest("[data-note-id]")) return
    event.preventDefault()
    const { left, width } = overviewViewport(state.viewportWidth, state.zoom, state.scrollLeft)
    // The window keeps the point by which it was taken. A press beside it puts its middle under
    // the pointer, and the call below does so before any movement.
    grabOffset = target === viewWindow ? fractionAt(event) - left : width / 2
    moveOverview(event)
    capturePointer(overview, event)
  })
  listen(timeline, "pointermove", moveOverview)
  listen(timeline, "pointerup", endOverviewDrag)
  listen(timeline, "pointercancel", endOverviewDrag)
  listen(viewWindow, "keydown", event => {
    const step = WINDOW_STEPS[event.key]
    if (!step) return
    event.preventDefault()
    scrollTo(state.scrollLeft + step * state.viewportWidth)
  })

  // A frame later, since a new view may change the sizes that are being reported.
  const sizes = new ResizeObserver(() =>
    requestAnimationFrame(() => {
      // A frame that was already requested can still run after the observer is disconnected, hence
      // the check for a destroyed editor. A change of height alone needs no new view.
      if (state.destroyed || scroll.clientWidth === state.viewportWidth) return
      ops.applyTimelineView(state)
      ops.syncShortcuts()
    }),
  )
  sizes.observe(scroll)
  signal.addEventListener("abort", () => sizes.disconnect())
}
