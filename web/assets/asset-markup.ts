// The fixed markup of the assets view, and the small pieces that its panes share.
import { escapeHtml } from "../common/markup.ts"
import { type TextParams, t } from "../text/i18n.ts"
import type { ShownAsset } from "./asset-context.ts"
import { assetName, assetType } from "./asset-filter.ts"

/**
 * Builds the HTML of the assets view as strings and puts markup into elements of the page. Small
 * builders such as button, option and dialog are nested into larger ones, and viewMarkup joins
 * them into the whole view. Words go through text, which prefixes a key without a dot with
 * "assets." and escapes the result. Arguments that hold ready markup are inserted as they are, so
 * callers escape first. rewrite replaces an element's content and leans on keepingFocus for the
 * keyboard.
 */
export const text = (key: string, params?: TextParams) =>
  escapeHtml(t(key.includes(".") ? key : `assets.${key}`, params))
export const icon = (name: string) => `<i class="icon i-${name}"></i>`
export const labelled = (key: string) => `aria-label="${text(key)}" title="${text(key)}"`
/**
 * content is ready markup and more is a run of extra attributes; both go in unescaped, so the
 * caller must escape any value that a user could have typed.
 */
export const button = (look: string, action: string, content: string, more = "") =>
  `<button type="button" class="${look}" data-asset-action="${action}" ${more}>${content}</button>`
/**
 * The value is compared raw and escaped afterwards, while label is taken as markup. Without chosen
 * no option is marked, and the browser then selects the first.
 */
export const option = (value: string, label: string, chosen?: string) =>
  `<option value="${escapeHtml(value)}"${value === chosen ? " selected" : ""}>${label}</option>`

export const folderOptions = (folders: string[], chosen = "") =>
  option("", text("unfiled"), chosen) + folders.map(name => option(name, escapeHtml(name), chosen)).join("")

/**
 * Fractions are cut off, and null, NaN or a negative number counts as 0. Minutes are not split
 * into hours: 125.9 gives 2:05 and 3725 gives 62:05.
 */
export function clockText(seconds?: number | null): string {
  const whole = Math.max(0, Math.floor(Number(seconds) || 0))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`
}

/**
 * decodeURIComponent throws on a stray percent sign, as in 100%.png; such a segment counts as not
 * encoded yet and is kept as it stands.
 */
function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/**
 * Decoding before encoding gives plain and already encoded paths the same result: "a b.png" and
 * "a%20b.png" both end as "/a%20b.png". The split comes first, so the slashes between segments
 * stay while a # or ? inside a name is encoded.
 */
export function mediaAddress({ src = "" }: ShownAsset): string {
  const segments = src.replace(/^\/+/, "").split("/")
  return `/${segments.map(segment => encodeURIComponent(decoded(segment))).join("/")}`
}

/** A card's video gets its address when it comes into sight: a page may hold only so many players. */
export function preview(asset: ShownAsset, withControls = false): string {
  const [address, name] = [escapeHtml(mediaAddress(asset)), escapeHtml(assetName(asset))]
  // Checked before the type, so that no element asks for a file that is gone.
  if (asset.missing) return `<span class="asset-missing">${icon("exclamation-triangle")}${text("missing")}</span>`
  switch (assetType(asset)) {
    case "video":
      return withControls
        ? `<video src="${address}" controls preload="metadata" aria-label="${name}"></video>`
        : `<video data-src="${address}" muted preload="metadata"></video>
          <span class="cover-badge">${clockText(asset.durationSeconds)}</span>`
    case "audio":
      return withControls
        ? `<audio src="${address}" controls preload="none" aria-label="${name}"></audio>`
        : icon("music-note-beamed")
    case "font":
      return `<span class="asset-font">Aa</span>`
    default:
      return `<img src="${address}" alt="${name}" loading="lazy" decoding="async">`
  }
}

/**
 * Holds the markup string last written to an element, because innerHTML read back is the browser's
 * own serialization and may differ from it. The keys are weak, so removed elements can be
 * collected.
 */
const written = new WeakMap<Element, string>()

/** Only when it differs, and the keyboard stays on the button that it was on. */
export function rewrite(target: HTMLElement, markup: string): void {
  // Skipping equal markup leaves the live elements in place, with a playing video or typed text.
  // Changes made to the target by other means are not noticed here.
  if (written.get(target) === markup) return
  written.set(target, markup)
  keepingFocus(target, () => {
    target.innerHTML = markup
  })
}

/**
 * Runs change and, if the focused button was replaced, focuses the one in area with the same
 * data-asset-action and data-value. From the list layout button, for example, "layout" and "list"
 * lead back to it and not to grid.
 */
export function keepingFocus(area: HTMLElement, change: () => void): void {
  const focused = document.activeElement
  // Must be read before change, since a removed element is no longer inside area.
  const wasInside = area.contains(focused)
  change()
  if (!wasInside || focused === document.activeElement || !(focused instanceof HTMLElement)) return
  const { assetAction, value } = focused.dataset
  const twins = area.querySelectorAll<HTMLElement>(`[data-asset-action="${assetAction}"]`)
  ;[...twins].find(twin => twin.dataset.value === value)?.focus({ preventScroll: true })
}

const dialog = (name: string, title: string, content: string, headEnd = "") => `
  <dialog data-asset-part="${name}-dialog" aria-labelledby="asset-${name}-title">
    <header class="dialog-head"><h2 id="asset-${name}-title">${text(title)}</h2>${headEnd}</header>${content}
  </dialog>`

const addDialog = () =>
  dialog(
    "add",
    "add",
    `<div class="dialog-body stack">
      <p class="soft">${text("dropHint")}</p>
      <div class="row">
        ${button("primary", "files", text("chooseFiles"), "autofocus")}
        ${button("secondary", "directory", text("chooseFolder"))}
      </div>
      <p class="hint">${text("copyHint")}</p>
      <label class="field">${text("folder")}<select data-asset-part="add-folder"></select></label>
      <details class="disclosure"><summary>${text("attribution")}</summary><div class="stack">
        <label class="field">${text("source")}<input type="url" data-asset-part="source" placeholder="https://"></label>
        <label class="field">${text("credit")}<input data-asset-part="credit"></label>
        <label class="field">${text("license")}<input data-asset-part="license" value="${text("own")}"></label>
      </div></details>
      <input type="file" data-asset-part="files" accept="image/*,video/*,audio/*,.otf,.ttf,.woff2" multiple hidden>
      <input type="file" data-asset-part="directory" webkitdirectory multiple hidden>
    </div>`,
    button("icon-button push", "close-add", icon("x-lg"), labelled("common.close")),
  )

/**
 * The save button has no type and so submits the form, which lets the browser check required and
 * maxlength first. Cancel gets type "button" from its builder and doesn't submit.
 */
const folderDialog = () =>
  dialog(
    "folder",
    "newFolder",
    `<form data-asset-part="folder-form">
      <div class="dialog-body"><label class="field">${text("folderName")}
        <input name="name" data-asset-part="folder-name" required maxlength="80" autocomplete="off"></label></div>
      <footer class="dialog-foot">
        ${button("secondary", "close-folder", text("common.cancel"))}
        <button class="primary">${text("common.save")}</button>
      </footer>
    </form>`,
  )

/**
 * autofocus sits on cancel, so Enter pressed right after opening doesn't land on the trash button.
 */
const deleteDialog = () =>
  dialog(
    "delete",
    "deleteTitle",
    `<div class="dialog-body stack" data-asset-part="delete-message"></div>
    <footer class="dialog-foot">
      ${button("secondary", "close-delete", text("common.cancel"), "autofocus")}
      ${button("secondary danger", "confirm-delete", text("trash"), 'data-asset-part="trash"')}
    </footer>`,
  )

/**
 * No option is marked as chosen, so the first entry is the initial choice: allTypes and sortRecent
 * in the view below.
 */
const choices = (values: Record<string, string>) =>
  Object.entries(values)
    .map(([value, key]) => option(value, text(key)))
    .join("")
const layoutButton = (name: string) =>
  button(
    "icon-button",
    "layout",
    icon(name),
    `data-value="${name}" aria-pressed="${name === "grid"}" ${labelled(name)}`,
  )

/**
 * The data-asset-part names are the handles by which elements are found, in the browser tests too,
 * so renaming one breaks its users.
 */
export const viewMarkup = () => `
  <header class="page-header"><h1>${text("title")}</h1>
    ${button("primary push", "add", icon("plus-lg") + text("add"), 'data-zr="assets.add"')}</header>
  <nav data-asset-part="groups" aria-label="${text("groups")}"></nav>
  <div class="stack" data-asset-part="content">
    <div class="row asset-tools" data-asset-part="tools">
      <label class="search">${icon("search")}<input type="search" data-asset-part="search" data-zr="assets.search"
        placeholder="${text("search")}" aria-label="${text("search")}"></label>
      <select class="quiet" data-asset-part="type" aria-label="${text("type")}">
        ${choices({ "": "allTypes", image: "image", video: "video", audio: "audio", font: "font" })}</select>
      <select class="quiet" data-asset-part="sort" aria-label="${text("sort")}">
        ${choices({ recent: "sortRecent", name: "sortName", used: "sortUsed" })}</select>
      ${layoutButton("grid")}${layoutButton("list")}
    </div>
    <div class="notice" data-asset-part="import" hidden><div class="stack">
      <div class="row asset-import-line"><span class="clip" role="status" data-asset-part="import-text"></span>
        ${button("icon-button small push", "close-import", icon("x"), `data-asset-part="import-close" ${labelled("common.close")}`)}
      </div>
      <div class="progress" role="progressbar" data-asset-part="import-progress" aria-label="${text("add")}"></div>
    </div></div>
    <details class="disclosure" data-asset-part="results" hidden></details>
    <div class="notice" data-state="failed" role="alert" data-asset-part="failure" hidden></div>
    <p class="hint" role="status" data-asset-part="count"></p>
    <div class="cards" data-asset-part="items" data-zr="assets.grid"></div>
    <div class="asset-brand" data-asset-part="brand" hidden></div>
  </div>
  <aside class="stack" data-asset-part="detail" data-zr="assets.detail" aria-label="${text("detail")}"></aside>
  ${addDialog()}${folderDialog()}${deleteDialog()}`
