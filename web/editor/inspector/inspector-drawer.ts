// The inspector's size: a drawer in a narrow window, a width that can be dragged in a wide one.

import { clamp } from "../../../contracts/values.ts"
import { capturePointer, setText } from "../../notes/review-redraw.ts"
import { describeSelection } from "../../notes/selection-text.ts"
import { t } from "../../text/i18n.ts"
import { type EditorContext, part } from "../editor-context.ts"

/**
 * The numbers are in CSS pixels. The variable is the custom property through which the width
 * reaches the style sheet.
 */
const WIDTH = { min: 360, usual: 400, max: 520, variable: "--editor-inspector-width" }
/**
 * The inspector is measured from its right edge, so moving the handle left widens it. Home and End
 * step by the full maximum and rely on the clamp: from 400, Home asks for -120 and gets 360, End
 * asks for 920 and gets 520.
 */
const WIDTH_STEPS: Record<string, number> = { ArrowLeft: 16, ArrowRight: -16, Home: -WIDTH.max, End: WIDTH.max }

export function installDrawer({ inspector, state, ops, options, listen, onButtons }: EditorContext) {
  const toggle = part(inspector, "inspector-drawer-toggle")
  const handle = part(inspector, "inspector-resize")
  const workView = inspector.closest<HTMLElement>("#projectView") ?? inspector.parentElement ?? inspector
  let resizing = false

  // May be called with the state it already has, to refresh the labels and the description. Moving
  // the focus and telling the page are kept for a real change.
  ops.setDrawer = open => {
    const changed = open !== state.drawerOpen
    // Read before the drawer's state is written, since closing can take the focus from a field
    // inside it.
    const heldFocus = inspector.contains(document.activeElement)
    state.drawerOpen = open
    inspector.dataset.drawer = open ? "open" : "closed"
    toggle.ariaExpanded = String(open)
    const description = describeSelection(state.selection, state.index)
    toggle.title = t(open ? "editor.drawerCollapse" : "editor.drawerExpand", { description })
    setText(part(toggle, "drawer-toggle-label"), t(open ? "editor.collapse" : "editor.expand"))
    if (!changed) return
    // In a wide window the toggle is not shown and takes no focus.
    if (!open && heldFocus) toggle.focus()
    options.onDrawerChange?.(open)
  }

  // Dragging, keys and the first setting all pass through here, so the limits hold for each. The
  // rounded ARIA value is also what the keys count from.
  function setInspectorWidth(requested: number) {
    const width = clamp(requested, WIDTH.min, WIDTH.max)
    workView.style.setProperty(WIDTH.variable, `${width}px`)
    handle.ariaValueNow = String(Math.round(width))
  }

  Object.assign(handle, { ariaValueMin: String(WIDTH.min), ariaValueMax: String(WIDTH.max) })
  // A width already set on the view is taken over. Without one parseFloat gives NaN, and the usual
  // width applies.
  setInspectorWidth(Number.parseFloat(workView.style.getPropertyValue(WIDTH.variable)) || WIDTH.usual)

  listen(handle, "pointerdown", event => {
    if (event.button !== 0) return
    event.preventDefault()
    resizing = true
    // Capture keeps the moves coming to the handle when the pointer runs ahead of it.
    capturePointer(handle, event)
  })
  listen(handle, "pointermove", ({ clientX }) => {
    // Moves also arrive when the pointer merely hovers, hence the flag. With the right edge at
    // 1400 and the pointer at 950 the width becomes 450.
    if (resizing) setInspectorWidth(inspector.getBoundingClientRect().right - clientX)
  })
  for (const type of ["pointerup", "pointercancel"] as const) {
    listen(handle, type, () => {
      resizing = false
    })
  }
  listen(handle, "keydown", event => {
    // No step is 0, so a falsy entry means a key that is not handled, and its default action
    // stays.
    if (!WIDTH_STEPS[event.key]) return
    event.preventDefault()
    setInspectorWidth(Number(handle.ariaValueNow) + WIDTH_STEPS[event.key])
  })
  onButtons(inspector, { "inspector-drawer-toggle": () => ops.setDrawer(!state.drawerOpen) })
}
