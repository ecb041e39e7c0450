// The panel beside the player: what is selected, and the tabs that act on it.

import { frameAt } from "../../contracts/notes/note-time.ts"
import { markTab, steerTabs } from "../common/tabs.ts"
import type { Note } from "../notes/review-note.ts"
import { setText } from "../notes/review-redraw.ts"
import { normalizeSelection, type Selection, selectionAt, selectionKey } from "../notes/selection.ts"
import { fpsOf } from "../notes/selection-frames.ts"
import { selectionPlace, selectionTimes } from "../notes/selection-text.ts"
import { chosenFilm, type EditorContext, type EditorOps, part, type Tab } from "./editor-context.ts"
import { installBatch } from "./inspector/inspector-batch.ts"
import { installNoteCards } from "./inspector/inspector-cards.ts"
import { installComposer } from "./inspector/inspector-composer.ts"
import { installContent } from "./inspector/inspector-content.ts"
import { installDrawer } from "./inspector/inspector-drawer.ts"
import { installHandOver } from "./inspector/inspector-hand-over.ts"
import { inspectorHtml, TABS } from "./inspector/inspector-markup.ts"

export { noteReplyHtml } from "./inspector/inspector-card-markup.ts"

/**
 * Leaves out the picked element and its rectangle, so picking something within the same stretch
 * does not count as going elsewhere and the draft can come along.
 */
const stretchKey = (selection: Selection) => selectionKey({ ...selection, rect: null, element: null })

/**
 * Fills the panel and adds its operations to the shared `ops`. The markup comes first because
 * parts are looked up in it, and the operations are assigned before the other installers run with
 * the same context. Rendering calls operations that are not assigned here, so it has to wait until
 * they are in place.
 */
export function installInspector(context: EditorContext) {
  const { inspector, state, ops, options } = context
  inspector.innerHTML = inspectorHtml()
  const tabs = Object.keys(TABS) as Tab[]
  steerTabs(inspector.querySelector<HTMLElement>('[role="tablist"]')!)
  const messageLine = part(inspector, "editor-message")
  const underComposer = messageLine.parentElement

  function message(text: string, failed = false) {
    setText(messageLine, text)
    messageLine.dataset.state = failed ? "failed" : ""
  }

  function renderTabs() {
    for (const tab of tabs) {
      markTab(part(inspector, `tab-${tab}`), tab === state.tab)
      part(inspector, `panel-${tab}`).hidden = tab !== state.tab
    }
    // The one message line stands in whichever tab is shown.
    const place = part(inspector, `panel-${state.tab}`).querySelector("[data-message-place]") ?? underComposer
    // Appending moves the one element. It is left alone when already in place, so a redraw does
    // not take it out and put it back.
    if (messageLine.parentElement !== place) place?.append(messageLine)
  }

  function renderInspector() {
    if (state.destroyed) return
    const place = selectionPlace(state.selection, chosenFilm(state))
    for (const heading of inspector.querySelectorAll<HTMLElement>("[data-selection-place]")) {
      setText(heading, place)
      heading.title = place
    }
    for (const times of inspector.querySelectorAll("[data-selection-times]")) {
      setText(times, selectionTimes(state.selection))
    }
    renderTabs()
    ops.renderComposer()
    ops.renderNoteList()
    ops.renderBatch()
    ops.renderContent()
    ops.setDrawer(state.drawerOpen)
    options.onInspectorRender?.(inspector)
  }

  // Compares frames rather than seconds: at 30 fps, 5 s and 5.01 s both fall in frame 150, so a
  // mark made at one shows at the other. On any other frame the host is given null, while the
  // selection keeps its rectangle.
  function placeMark() {
    const { index, selection, markedAt } = state
    const [marked, shown] = [markedAt, context.position()].map(seconds => frameAt(seconds, fpsOf(index)))
    options.onMark?.(marked === shown ? selection.rect : null)
  }

  const setSelection: EditorOps["setSelection"] = (value, given = {}) => {
    // Unless told otherwise, focus goes to the composer, except on the edit tab or when the
    // keyboard is in the player's frame.
    const { focus = state.tab !== "edit" && !state.atKeyboard, adjusts = false, chosen = true, markedAt } = given
    // Has to run before the selection is replaced, while the draft's old place is still known.
    ops.storeDraft()
    const previous = state.selection
    state.selection = normalizeSelection(value, state.index)
    // Rectangles are compared as text because two arrays with equal numbers are still different
    // objects. An unchanged rectangle keeps its marked time unless a new one is given.
    if (markedAt !== undefined || String(previous.rect) !== String(state.selection.rect)) {
      state.markedAt = markedAt ?? state.selection.start
    }
    // Text moves along when the same stretch is being adjusted or only its rectangle or element
    // changed. For another stretch it stays behind with the old one.
    if (adjusts || stretchKey(previous) === stretchKey(state.selection)) ops.carryDraft()
    // The page sets the same selection again after every compile: that must not close a card under the user's hands.
    const repeated = !focus && selectionKey(previous) === selectionKey(state.selection)
    if (!repeated || !document.activeElement?.closest("[data-note-card]")) state.activeNoteId = null
    if (!repeated) message("")
    // With `focus` false the last argument adds nothing, so the current tab and the quick state
    // stay.
    Object.assign(state, { pickHint: "", looping: false, chosen }, focus && { tab: "notes", quick: false })
    options.onLoop?.(null)

    ops.renderTimeline()
    renderInspector()
    placeMark()
    if (focus) ops.focusComposer()
  }

  // Selecting comes first because `setSelection` clears the active note and sets `chosen`. With
  // `chosen` false the playhead may later lead the selection away from a note that was only being
  // read. The card's text is looked up after the redraw that opens it.
  function focusNote(note: Note) {
    setSelection(note, { focus: true })
    Object.assign(state, { activeNoteId: note.id, chosen: false })
    ops.setDrawer(true)
    renderInspector()
    ops.revealSelection()
    const text = part(inspector, "existing-note") as HTMLElement | null
    text?.closest("[data-note-card]")?.scrollIntoView({ block: "nearest" })
    text?.focus({ preventScroll: true })
    options.onPausePlayback?.()
    options.onSeek?.(state.selection.start)
  }

  function openQuickComposer(scope: "sentence" | "moment") {
    options.onPausePlayback?.()
    ops.setDrawer(true)
    setSelection(selectionAt(scope, context.position(), state.index), { focus: true })
    // Set after the selection, which resets `quick` whenever it takes focus.
    state.quick = true
    ops.renderComposer()
    ops.goToComposer()
  }

  function switchTab(button: HTMLElement) {
    // Keeps the text before the redraw changes what is shown. Focus then returns to the tab
    // button, so the keyboard stays in the tab list.
    ops.storeDraft()
    Object.assign(state, { tab: button.dataset.tab, quick: false })
    message("")
    renderInspector()
    button.focus()
  }

  context.onButtons(inspector, {
    ...Object.fromEntries(tabs.map(tab => [`tab-${tab}`, switchTab])),
    "quick-sentence": () => openQuickComposer("sentence"),
    "quick-moment": () => openQuickComposer("moment"),
    "clear-rect": () => setSelection({ ...state.selection, rect: null, element: null }),
  })

  Object.assign(ops, { setSelection, placeMark, focusNote, openQuickComposer, renderInspector, message })
  installComposer(context)
  installNoteCards(context)
  installHandOver(context)
  installBatch(context)
  installContent(context)
  installDrawer(context)
}
