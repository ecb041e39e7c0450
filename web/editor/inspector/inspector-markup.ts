// The inspector's frame. It is drawn once, so that a field keeps its text, caret and composition through every render.
import type { NoteFilter, Tab } from "../editor-context.ts"
import { button, iconButton, words } from "../editor-markup.ts"

/**
 * The order of the entries is the order of the tabs on screen. Each key also becomes part of the
 * ids and data-zr names of its tab and panel, while the values are text keys, not finished words.
 */
export const TABS: Record<Tab, string> = { notes: "editor.notes", edit: "editor.tabEdit", more: "editor.tabMore" }
/**
 * The order here is the order of the buttons. The keys go into data-filter and the data-zr names.
 */
export const FILTERS: Record<NoteFilter, string> = {
  all: "editor.filterAll",
  pending: "editor.filterPending",
  finished: "editor.filterFinished",
}

/**
 * Makes the label for a tooltip and binds no key: "S" reads as ⌘S on a Mac and as Ctrl+S
 * elsewhere.
 */
const commandKey = (key: string) => `${/Mac/.test(navigator.platform) ? "⌘" : "Ctrl+"}${key}`

/**
 * The id and aria-controls must match the ones that panel writes, or the tab and its panel lose
 * their link for assistive technology. The notes tab alone gets a place for a count, empty at
 * first.
 */
const tabButton = ([tab, key]: string[]) =>
  `<button type="button" role="tab" id="inspector-tab-${tab}" aria-controls="inspector-panel-${tab}" data-zr="tab-${tab}"
    data-tab="${tab}">${words(key)}${tab === "notes" ? '<small data-zr="note-count"></small>' : ""}</button>`

/**
 * The small element is left empty in the frame, as a place for text that changes later.
 */
const filterButton = ([filter, key]: string[]) =>
  `<button type="button" data-zr="note-filter-${filter}" data-filter="${filter}">${words(key)}<small></small></button>`

/**
 * The counterpart of tabButton, with the same pair of ids the other way round. The data-zr name
 * matters too: the Edit tab's content finds "panel-edit" by it to notice when the user leaves.
 */
const panel = (tab: Tab, content: string) =>
  `<div class="inspector-panel" role="tabpanel" id="inspector-panel-${tab}" aria-labelledby="inspector-tab-${tab}"
    data-zr="panel-${tab}">${content}</div>`

/**
 * This piece stands in two panels, and the drawer's toggle carries the same two attributes. A
 * selection's place and times therefore have several elements to fill, and a lookup of the first
 * one is not enough.
 */
const summary = `<div><h2 class="selection-place" data-selection-place></h2><time class="hint" data-selection-times></time></div>`

/**
 * A function and not a constant, so that the words are looked up when the frame is drawn and not
 * when the module loads. The mark's row and both notices start hidden and are shown once there is
 * something to say. The elements whose names end in "slot" stay empty here.
 */
const notesPanel = () => `
  <div class="inspector-write stack">
    <div class="selection-summary">
      ${summary}
      ${button("quick-sentence", "secondary small", "editor.quickSentence", 'title="N"')}
      ${button("quick-moment", "secondary small", "editor.quickMoment")}
    </div>
    <div class="composer" data-zr="note-composer">
      <textarea data-zr="note-input" aria-label="${words("editor.note")}" placeholder="${words("editor.notePlaceholder")}"></textarea>
      <div class="composer-mark" data-zr="note-mark" hidden>
        <span class="tag"><i class="icon i-bounding-box"></i><span class="clip" data-zr="note-mark-text"></span>${iconButton("clear-rect", "x", "editor.clearRect", "")}</span>
        <span class="hint" data-zr="pick-hint"></span>
      </div>
      <div class="row composer-actions">
        ${iconButton("insert-asset", "paperclip", "editor.insertAsset", "")}
        ${button("save-note", "text-button push", "editor.saveNote")}
        ${button("save-note-queue", "primary", "editor.sendToAgent", `title="${commandKey("Enter")}"`)}
      </div>
    </div>
    <p class="hint editor-message" data-zr="editor-message" role="status"></p>
  </div>
  <div class="inspector-list">
    <div class="row" data-zr="note-filters">
      <div class="segments" role="group" aria-label="${words("editor.noteFilter")}">${Object.entries(FILTERS).map(filterButton).join("")}</div>
      ${iconButton("copy-open-notes", "copy", "editor.copyOpenNotes", "small push")}
    </div>
    <p class="hint review-notice" data-zr="review-notice" role="status" hidden></p>
    <p class="hint review-notice review-warning" data-zr="review-warning" role="status" hidden></p>
    <ol data-zr="note-list"></ol>
    <div class="empty" data-zr="notes-empty"></div>
    <div data-zr="agent-handoff-slot"></div>
    <div data-zr="review-batch-slot"></div>
  </div>
  <div class="inspector-foot" data-zr="agent-run-slot"></div>`

/**
 * The container "edit-sections" has its whole content replaced by renderContent, so fixed markup
 * must not go inside it. The summary and the save button stand outside and survive each redraw.
 */
const editPanel = () => `
  <div class="inspector-write stack"><div class="selection-summary">${summary}</div></div>
  <div class="inspector-list inspector-edit" data-zr="edit-sections"></div>
  <div class="inspector-foot" data-message-place>
    <div class="edit-state"><p class="status edit-unsaved" data-state="warning">${words("editor.unsaved")}</p></div>
    ${button("save-refresh", "primary", "editor.saveRefresh", `title="${commandKey("S")}"`)}
  </div>`

/**
 * The section for copying by hand is hidden twice, on the details element and on its text area.
 * copyForAgent lifts both when the clipboard cannot be used, then selects the text, which readonly
 * still allows.
 */
const morePanel = () => `
  <div class="inspector-list inspector-more">
    <div data-zr="whole-video-slot"></div>
    <details class="disclosure" open>
      <summary>${words("editor.ownAgent")}</summary>
      <div class="stack">
        <p class="hint">${words("editor.ownAgentHint")}</p>
        <div class="row">${button("copy-selection", "secondary small", "editor.copySelection")}</div>
        <p class="hint" data-zr="review-location" hidden></p>
      </div>
    </details>
    <details class="disclosure" data-zr="copy-fallback-section" hidden>
      <summary>${words("editor.copyByHand")}</summary>
      <textarea data-zr="copy-fallback" aria-label="${words("editor.copyByHand")}" readonly hidden></textarea>
    </details>
  </div>
  <div class="inspector-foot" data-message-place></div>`

/**
 * All three panels are in the page from the start, whichever tab is chosen, so a part can be found
 * by its data-zr name even while its tab is not shown. The resize handle takes the focus through
 * tabindex because its width can also be changed with the keys. A tab added to TABS needs its
 * panel added in the last line as well.
 */
export const inspectorHtml = () => `
  <div class="inspector-resize" data-zr="inspector-resize" role="separator" aria-orientation="vertical" tabindex="0"
    aria-label="${words("editor.panelWidth")}"></div>
  <button type="button" class="drawer-toggle" data-zr="inspector-drawer-toggle">
    <span class="clip" data-zr="drawer-selection-description"><b data-selection-place></b> · <time class="hint" data-selection-times></time></span>
    <span class="push soft" data-zr="drawer-toggle-label"></span><i class="icon i-chevron-up"></i>
  </button>
  <div class="tabs" role="tablist">${Object.entries(TABS).map(tabButton).join("")}</div>
  ${panel("notes", notesPanel())}${panel("edit", editPanel())}${panel("more", morePanel())}`
