// While writing a note: choose an asset, which is copied into the work and named in the note.
import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"
import { type AssetShell, assetRoute, type ShownAsset } from "./asset-context.ts"
import { assetName, assetType, filterLibraryAssets } from "./asset-library.ts"
import { icon, labelled, preview, text } from "./asset-markup.ts"

/**
 * Builds one modal dialog, reused by later calls of open, in which a click on an asset posts its
 * use in a work and then hands a text to the caller's insertText. Each open with a job makes an
 * Opening record that becomes latest, loads the library into it and draws the list. Loading and
 * choosing both run through busy, which locks the list, shows a failure in the status line and
 * unlocks again. Answers that arrive after the dialog was closed or reopened are dropped by
 * isShown.
 */
export type AssetPicker = ReturnType<typeof createAssetPicker>
type Opening = { jobId: string; insertText(text: string): void; assets: ShownAsset[]; isBusy: boolean }

const markup = () => `
  <header class="dialog-head"><h2 id="assetPickerTitle">${text("choose")}</h2>
    <button type="button" class="icon-button push" ${labelled("common.close")}>${icon("x-lg")}</button></header>
  <div class="dialog-body stack">
    <label class="search">${icon("search")}
      <input type="search" placeholder="${text("search")}" aria-label="${text("search")}"></label>
    <p class="hint" role="status"></p><div class="asset-results"></div>
  </div>`

function resultMarkup(asset: ShownAsset, isBusy: boolean): string {
  // Nothing here turns the data-src of a video preview into src, so a video gets a plain icon.
  const picture = assetType(asset) === "video" ? icon("film") : preview(asset)
  return `<button type="button" class="menu-item" data-asset-id="${escapeHtml(asset.id)}" ${isBusy ? "disabled" : ""}
    ><span class="cover" aria-hidden="true">${asset.missing ? icon("exclamation-triangle") : picture}</span
    ><span class="clip">${escapeHtml(assetName(asset))}</span></button>`
}

export function createAssetPicker({ api, post, toast }: AssetShell) {
  const dialog = Object.assign(document.createElement("dialog"), { className: "asset-picker", innerHTML: markup() })
  dialog.dataset.zr = "assets.picker"
  dialog.setAttribute("aria-labelledby", "assetPickerTitle")
  document.body.append(dialog)
  const search = dialog.querySelector("input")!
  const [status, results] = [dialog.querySelector("[role=status]")!, dialog.querySelector(".asset-results")!]
  /** An answer counts only for the opening that asked, and only while that is on the screen. */
  let latest: Opening | undefined
  // Both tests are needed: after closing, latest still holds the old opening, and after reopening
  // dialog.open is true again, but for another one.
  const isShown = (opening: Opening) => dialog.open && opening === latest

  function draw(): void {
    if (!latest) return
    const { assets, isBusy } = latest
    const found = filterLibraryAssets(assets, { query: search.value })
    results.innerHTML = found.map(asset => resultMarkup(asset, isBusy)).join("")
    // An existing status text stays, so a failed load isn't reported as an empty library.
    if (!found.length && !isBusy && !status.textContent) status.textContent = t("assets.empty")
  }

  async function busy(opening: Opening, work: () => Promise<void>): Promise<void> {
    opening.isBusy = true
    status.textContent = ""
    draw()
    try {
      await work()
    } catch (error) {
      if (isShown(opening)) status.textContent = (error as Error).message
    }
    opening.isBusy = false
    if (isShown(opening)) draw()
  }

  async function open(jobId: string | null | undefined, insertText: Opening["insertText"]): Promise<void> {
    if (!jobId) return
    const opening: Opening = { jobId, insertText, assets: [], isBusy: true }
    latest = opening
    search.value = ""
    if (!dialog.open) dialog.showModal()
    search.focus()
    await busy(opening, async () => {
      opening.assets = (await api("/api/assets/library")).assets ?? []
    })
  }

  async function choose(opening: Opening, asset: ShownAsset): Promise<void> {
    await post(assetRoute(asset.id, "use"), { jobId: opening.jobId })
    // If the picker was closed meanwhile, the asset has been posted as used but the note stays as
    // it is.
    if (!isShown(opening)) return
    // Closed first: behind a modal dialog the note could not take the focus back.
    dialog.close()
    opening.insertText(t("assets.useInNote", { name: assetName(asset) }))
    toast(t("assets.usedInWork"))
  }

  dialog.querySelector("button")!.addEventListener("click", () => dialog.close())
  search.addEventListener("input", () => {
    // Cleared so that draw can judge the new query; an old message would block the text for an
    // empty list.
    status.textContent = ""
    draw()
  })
  // One listener on the container outlives the buttons that draw replaces, and closest finds the
  // button when its picture or name was clicked.
  results.addEventListener("click", ({ target }) => {
    const [opening, id] = [latest, (target as Element).closest("button")?.dataset.assetId]
    const asset = opening?.assets.find(one => one.id === id)
    if (opening && asset && !opening.isBusy) busy(opening, () => choose(opening, asset))
  })
  return { open }
}
