// The markup of the HTML viewer.
import { element } from "../../common/elements.ts"
import { escapeHtml } from "../../common/markup.ts"
import { KINDS } from "../../notes/review.ts"
import { t } from "../../text/i18n.ts"

/**
 * The result goes into markup that is set through innerHTML, so the text is escaped here, once for
 * all callers.
 */
const words = (key: string) => escapeHtml(t(key))
/**
 * For controls without text of their own, such as the close icon and the seek slider: a name for
 * screen readers and the same words as a tooltip.
 */
const named = (key: string) => `aria-label="${words(key)}" title="${words(key)}"`

/**
 * The explicit type matters inside the import form, where a plain button would submit the typed
 * path instead of opening a picker. A name such as "play" becomes html.play, which part("play")
 * finds.
 */
const button = (name: string, kind: string, key: string) =>
  `<button type="button" class="${kind}" data-zr="html.${name}">${words(key)}</button>`

/**
 * The shared name makes the radios one group, so choosing a kind releases the one before.
 */
const kindChoice = ([kind, label]: readonly [string, string]) =>
  `<label><input class="sr-only" type="radio" name="noteKind" value="${kind}">${escapeHtml(label)}</label>`

/**
 * A function rather than a constant, so the texts are looked up when a dialog is built and not
 * when the module loads. Most sections start out hidden; at first the heading, the export and
 * close buttons, the import form and the status line are there. The data-zr and data-note names
 * are what the installers and the note tool search for, so a rename here has to be made there too.
 */
const markup = () => `
  <header class="dialog-head">
    <div class="html-heading">
      <h1 class="clip" id="htmlViewerTitle" data-zr="html.title">${words("live.htmlOpenTitle")}</h1>
      <p class="hint" data-zr="html.type"></p>
    </div>
    ${button("export", "secondary", "live.htmlExport")}
    <button type="button" class="icon-button" data-zr="html.close" ${named("live.close")}><i class="icon i-x-lg"></i></button>
  </header>
  <div class="dialog-body stack html-picture">
    <p class="notice" data-zr="html.export-notice" role="status" hidden></p>
    <form class="stack" data-zr="html.import" data-keys-local>
      <label class="field">${words("live.htmlSource")}<input type="text" data-zr="html.source" spellcheck="false" autocomplete="off"></label>
      <div class="row">
        ${button("pick-file", "secondary", "live.htmlPickFile")}
        ${button("pick-folder", "secondary", "live.htmlPickFolder")}
        <button type="submit" class="primary push" data-zr="html.open">${words("live.htmlOpen")}</button>
      </div>
    </form>
    <div class="html-stage" data-zr="html.stage" hidden><div data-zr="html.overlay" hidden><div hidden></div><p hidden></p></div>
      <div class="live-preparing" data-zr="html.stopped" hidden><p class="soft" role="status"></p>${button("reopen", "secondary", "live.reopen")}</div>
    </div>
    <div class="row html-transport" data-zr="html.controls" hidden>
      ${button("play", "secondary", "live.htmlPlay")}
      <input type="range" min="0" step="any" value="0" data-zr="html.seek" ${named("live.htmlSeek")}>
      <span class="number soft" data-zr="html.time"></span>
      ${button("annotate", "primary", "live.htmlAnnotate")}
    </div>
    <p class="hint html-status" data-zr="html.status" role="status"></p>
  </div>
  <div class="dialog-body stack html-below">
    <form class="composer" data-zr="html.composer" data-keys-local hidden>
      <textarea data-note-text aria-label="${words("editor.note")}" placeholder="${words("editor.notePlaceholder")}"></textarea>
      <div class="row">
        <span class="tag" data-note-where></span>
        <button type="button" class="text-button small" data-note-clear>${words("editor.clearRect")}</button>
        <div class="segments" role="radiogroup" aria-label="${words("live.htmlNoteKind")}">${KINDS.map(kindChoice).join("")}</div>
        <span class="hint" data-note-status role="status"></span>
        <button type="button" class="text-button push" data-note-cancel>${words("live.htmlNoteCancel")}</button>
        <button type="submit" class="primary">${words("editor.saveNote")}</button>
      </div>
    </form>
    <section class="html-clips" data-zr="html.clips" hidden></section>
    <section class="html-notes" data-zr="html.notes" data-keys-local hidden>
      <div class="row">
        <h2 class="hint" data-review-count></h2>
        <button type="button" class="text-button small push" data-review-copy><i class="icon i-copy"></i>${words("editor.copyOpenNotes")}</button>
      </div>
      <ol data-zr="html.note-list"></ol>
      <p class="hint" data-review-status role="status"></p>
      <textarea data-review-manual aria-label="${words("editor.copyByHand")}" readonly hidden></textarea>
    </section>
    <div class="row html-settings" data-zr="html.settings" data-keys-local hidden>
      <form class="row" data-zr="html.duration-form" novalidate>
        <label class="choice">${words("live.htmlDuration")}<input type="number" min="0" max="86400" step="any" data-zr="html.duration"></label>
        <button type="submit" class="secondary" data-zr="html.apply">${words("live.htmlDurationApply")}</button>
      </form>
    </div>
  </div>`

/**
 * The installers take this type and pick part from it, so a change to what the function below
 * returns reaches them at compile time.
 */
export type ViewerDialog = ReturnType<typeof createViewerDialog>

/**
 * Builds a new dialog on each call and leaves adding it to the document and opening it to the
 * caller. The title's id is fixed, so two of these dialogs in one document would share it.
 */
export function createViewerDialog() {
  const dialog = element("dialog", "html-viewer")
  // Lets scripts focus the dialog itself without making it a stop for the Tab key.
  dialog.tabIndex = -1
  dialog.dataset.zr = "html.viewer"
  // Points at the heading in the markup, so the dialog's accessible name follows when the title
  // changes.
  dialog.setAttribute("aria-labelledby", "htmlViewerTitle")
  // Has to come before the first use of part, which searches these elements.
  dialog.innerHTML = markup()
  // Looks inside this dialog, not in the whole document, and searches again on each call. The cast
  // hides a null: a name that is not in the markup passes the compiler and fails where the element
  // is first used. Without a type argument the result is taken for a button.
  const part = <Part extends HTMLElement = HTMLButtonElement>(name: string) =>
    dialog.querySelector(`[data-zr="html.${name}"]`) as Part
  return { dialog, part }
}

/** Scripts run, but under no origin: the page can reach neither the workbench nor its storage. */
export function createFrame(url: string, title: string): HTMLIFrameElement {
  const frame = element("iframe")
  // Set before the address, because sandbox flags take effect when a page is loaded and not on one
  // already there. Leaving out allow-same-origin is what makes the page's messages arrive with the
  // origin "null", which htmlFrameController insists on.
  frame.setAttribute("sandbox", "allow-scripts")
  frame.dataset.zr = "html.frame"
  // Loading starts when the caller inserts the frame into a document.
  return Object.assign(frame, { title, referrerPolicy: "no-referrer", src: url })
}
