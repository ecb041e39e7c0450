// Moving an asset to the trash, after the user has seen which works use it.
import type { AssetUsage } from "../../contracts/workbench/library-asset.ts"
import { whileDisabled } from "../common/elements.ts"
import { escapeHtml } from "../common/markup.ts"
import type { RouteError } from "../common/page-api.ts"
import { t } from "../text/i18n.ts"
import { type AssetContext, assetRoute, type ShownAsset } from "./asset-context.ts"
import { assetName, assetUses } from "./asset-filter.ts"
import { clockText, icon, text } from "./asset-markup.ts"

/**
 * Drawn from the asset's own usage at first, and again from the server's list when it refuses the
 * deletion.
 */
function question(asset: ShownAsset, uses: AssetUsage[]): string {
  // The test is against null, so a use at second 0 still gets its time.
  const line = ({ title, jobId, atSeconds }: AssetUsage) =>
    `<li>${escapeHtml(title || jobId)}${atSeconds == null ? "" : ` · ${clockText(atSeconds)}`}</li>`
  const warning = `<div class="notice" data-state="warning">${icon("exclamation-triangle")}
    <div class="stack"><p>${text("deleteWarning")}</p><ul class="soft">${uses.map(line).join("")}</ul></div></div>`
  return `<p>${text("deletePrompt", { name: assetName(asset) })}</p>${uses.length ? warning : ""}
    <p class="hint">${text("trashHint")}</p>`
}

export function assetDeletion({ state, part, post, toast, reload, onChanged }: AssetContext) {
  const dialog = part<HTMLDialogElement>("delete-dialog")
  // Kept apart from state.selected, so that the confirmation deletes the asset named in the
  // question even if the selection has moved since.
  let doomed: ShownAsset | undefined

  async function askToDelete(): Promise<void> {
    // The selection is noted before the wait, because it can change during the read. The read
    // brings the current uses, and an asset that is gone by then opens no dialog.
    const { selected } = state
    await reload(false)
    doomed = state.assets.find(({ id }) => id === selected)
    if (!doomed) return
    part("delete-message").innerHTML = question(doomed, assetUses(doomed))
    if (!dialog.open) dialog.showModal()
  }

  async function trash(asset: ShownAsset): Promise<void> {
    try {
      await post(assetRoute(asset.id, "delete"), { confirmed: true })
    } catch (error) {
      // A 409 with a usage list redraws the question with those uses. The error is thrown on in
      // either case, so the dialog stays open and the steps below are skipped.
      const { status, detail } = error as RouteError
      if (status === 409 && Array.isArray(detail?.usage))
        part("delete-message").innerHTML = question(asset, detail.usage)
      throw error
    }
    dialog.close()
    // Cleared before the reload, which draws the detail pane from the selection and so empties it.
    state.selected = null
    await reload()
    await onChanged?.()
    toast(t("assets.trashed"))
  }

  // Does nothing until askToDelete has found an asset.
  const confirmDelete = () => whileDisabled(part("trash"), () => doomed && trash(doomed))
  return { askToDelete, confirmDelete }
}
