// The pane of the selected asset. A field is saved when the focus leaves it.
import type { AssetUsage } from "../../contracts/workbench/library-asset.ts"
import { escapeHtml } from "../common/markup.ts"
import { formatDate, t } from "../text/i18n.ts"
import { type AssetContext, type ShownAsset, selectedAsset } from "./asset-context.ts"
import { assetName, assetUses } from "./asset-filter.ts"
import { button, clockText, folderOptions, icon, preview, text } from "./asset-markup.ts"

/**
 * The form carries the id of its asset, which tells the listeners below whose values it holds. The
 * field names are also the keys of the patch sent to the server, so they must match what
 * currentAndTyped expects.
 */
const formMarkup = (asset: ShownAsset, folders: string[]) => `
  <form class="stack" data-asset-id="${escapeHtml(asset.id)}">
    <label class="field">${text("name")}
      <input name="name" required maxlength="200" autocomplete="off" value="${escapeHtml(assetName(asset))}"></label>
    <label class="field"><span>${text("tags")} <span class="hint">· ${text("tagsHint")}</span></span>
      <input name="tags" autocomplete="off" value="${escapeHtml((asset.tags ?? []).join(", "))}"></label>
    <label class="field">${text("folder")}<select name="folder">${folderOptions(folders, asset.folder)}</select></label>
  </form>`

/**
 * The button's value is the position in assetUses(asset). The "open-use" action looks it up in the
 * same list, so the uses must not be filtered or sorted here.
 */
function useMarkup({ jobId, title, atSeconds }: AssetUsage, index: number): string {
  const time = atSeconds == null ? "" : `<time class="job-status">${clockText(atSeconds)}</time>`
  const content = `<span class="job-title clip">${escapeHtml(title || jobId)}</span>${time}`
  return button("job-item", "open-use", content, `data-value="${index}"`)
}

function attributionMarkup({ metadata = {}, addedAt, createdAt }: ShownAsset): string {
  const line = (key: string, value: string) => `<dt class="hint">${text(key)}</dt><dd>${escapeHtml(value)}</dd>`
  return `<details class="disclosure"><summary>${text("attribution")}</summary><dl>
    ${line("source", metadata.url || metadata.source || t("assets.own"))}
    ${line("license", metadata.license || t("assets.own"))}${line("added", formatDate(addedAt || createdAt))}
  </dl></details>`
}

/**
 * The "use" button appears when the host offers useAsset and a job is open at the moment of
 * drawing. The action asks for the job again on click, as it may have been closed since.
 */
function detailMarkup(asset: ShownAsset, { state, useAsset, getCurrentJob }: AssetContext): string {
  const uses = assetUses(asset).map(useMarkup).join("")
  return `<div class="cover">${preview(asset, true)}</div>
    ${asset.missing ? `<p class="hint">${text("missingHint")}</p>` : ""}${formMarkup(asset, state.folders)}
    <div class="row">
      ${useAsset && getCurrentJob?.() ? button("secondary small", "use", text("useInWork")) : ""}
      ${button("secondary small", "copy", text("copyAgent"))}${button("secondary small", "reveal", text("reveal"))}
    </div>
    <div class="asset-uses"><h2>${text("usedIn")}</h2>${uses || `<p class="hint">${text("unused")}</p>`}</div>
    ${attributionMarkup(asset)}
    <div>${button("text-button danger", "delete", icon("trash3") + text("trash"))}</div>`
}

/**
 * Returns the stored and the typed value in the same shape, so that their JSON can be compared.
 * The name is compared with what the field showed: an unnamed asset displayed by its id is not
 * renamed just because the focus passed through.
 */
function currentAndTyped(asset: ShownAsset, field: string, value: string): [unknown, unknown] {
  if (field === "name") return [assetName(asset), value]
  if (field === "folder") return [asset.folder ?? "", value]
  // Both the ASCII and the full-width comma separate tags: "red, ,blue，green" gives red, blue and
  // green, the blank one being dropped.
  const tags = value.split(/[,，]/).map(tag => tag.trim())
  return [asset.tags ?? [], tags.filter(Boolean)]
}

export function assetDetail(context: AssetContext): () => void {
  const { state, part, update } = context
  const pane = part("detail")
  pane.addEventListener("submit", event => event.preventDefault())
  // Enter saves by taking the focus away, which leads to the focusout listener. During composition
  // Enter confirms the input method's suggestion and must not end the typing.
  pane.addEventListener("keydown", ({ key, isComposing, target }) => {
    if (key === "Enter" && !isComposing && target instanceof HTMLInputElement) target.blur()
  })
  // focusout bubbles where blur does not, so one listener on the pane serves every form drawn into
  // it.
  pane.addEventListener("focusout", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLSelectElement
    // An emptied name fails the required rule here and is not sent.
    if (!isField || !target.checkValidity()) return
    // The asset comes from the form, not from the selection, which may already point to another
    // card when the focus leaves.
    const asset = state.assets.find(({ id }) => id === target.form?.dataset.assetId)
    if (!asset) return
    const [current, typed] = currentAndTyped(asset, target.name, target.value)
    // The detail pane is not redrawn after this save, as the user may already be in the next
    // field.
    if (JSON.stringify(current) !== JSON.stringify(typed)) update(asset.id, { [target.name]: typed }, false)
  })

  return () => {
    const asset = selectedAsset(state)
    const typing = pane.querySelector<HTMLInputElement>("input:focus")
    // A read that arrives while the user types must not take the words away.
    if (asset && typing?.form?.dataset.assetId === asset.id) return
    // Reached with a focused input when the selection has changed. The blur comes before the
    // markup is replaced, so focusout still finds the old form and saves its words to the old
    // asset.
    typing?.blur()
    pane.innerHTML = asset ? detailMarkup(asset, context) : `<div class="empty"><p>${text("selectHint")}</p></div>`
  }
}
