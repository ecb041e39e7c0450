// The assets view and the asset picker in the workbench page.

import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { openedWork } from "../session/session.ts"
import { openWorkSettings } from "../settings/settings-dialog.ts"
import { t } from "../text/i18n.ts"
import { showView } from "../views.ts"
import { assetRoute } from "./asset-context.ts"
import { type AssetLibrary, createAssetLibrary } from "./asset-library.ts"
import { type AssetPicker, createAssetPicker } from "./asset-picker.ts"

/**
 * Connects the asset library and the picker to the workbench page. installAssets has to run first:
 * it creates both from one shared shell and gives the library callbacks that reach the opened work
 * and its settings. Until then assetPicker is undefined, and refreshAssets and showAssets go
 * without a library.
 */
export let assetPicker: AssetPicker | undefined
let assetLibrary: AssetLibrary | undefined

export function installAssets(openWork: (id: string, options: { startSeconds?: number }) => unknown): void {
  const shell = { api, post: jsonPost, toast }
  assetPicker = createAssetPicker(shell)
  assetLibrary = createAssetLibrary({
    ...shell,
    root: byId("assetsView"),
    getCurrentJob: () => openedWork()?.id,
    openJob: (id, startSeconds) => openWork(id, { startSeconds }),
    openOutro,
    useAsset,
  })
  byId("assetsButton").addEventListener("click", showAssets)
}

/**
 * A failed post rejects before the refresh and the toast; a failed refresh doesn't stop the toast,
 * as refreshAssets swallows it.
 */
async function useAsset(id: string): Promise<void> {
  await jsonPost(assetRoute(id, "use"), { jobId: openedWork()?.id })
  await refreshAssets()
  toast(t("assets.usedInWork"))
}

function openOutro(): void {
  if (openedWork()) openWorkSettings(true)
  else showCreateSettings()
}

function showCreateSettings(): void {
  showView("create")
  const form = byId("createSettings")
  // Opens the enclosing folds from the inside out. The search goes on from parentElement, because
  // closest would find the same fold again.
  for (let fold = form.closest("details"); fold; fold = fold.parentElement?.closest("details") ?? null) fold.open = true
  form.scrollIntoView()
}

/** A library that can't be read must not keep the works from being used: the view itself shows that failure. */
export async function refreshAssets(): Promise<void> {
  await assetLibrary?.refresh().catch(() => {})
}

export async function showAssets(): Promise<void> {
  // The view is switched before loading, so it is on screen also when show fails.
  showView("assets")
  await assetLibrary?.show().catch(() => {})
}
