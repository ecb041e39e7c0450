// The assets view and the asset picker in the workbench page.

import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { openWorkSettings } from "../settings/settings-dialog.ts"
import { t } from "../text/i18n.ts"
import { showView } from "../views.ts"
import { selectJob } from "../work/open-work.ts"
import { assetRoute } from "./asset-context.ts"
import { createAssetLibrary } from "./asset-library.ts"
import { createAssetPicker } from "./asset-picker.ts"

export function installAssets(): void {
  const shell = { api, post: jsonPost, toast }
  page.assetPicker = createAssetPicker(shell)
  page.assetLibrary = createAssetLibrary({
    ...shell,
    root: byId("assetsView"),
    getCurrentJob: () => page.currentJob?.id,
    openJob: (id, startSeconds) => selectJob(id, { startSeconds }),
    openOutro,
    useAsset,
  })
  byId("assetsButton").addEventListener("click", showAssets)
}

async function useAsset(id: string): Promise<void> {
  await jsonPost(assetRoute(id, "use"), { jobId: page.currentJob?.id })
  await refreshAssets()
  toast(t("assets.usedInWork"))
}

function openOutro(): void {
  if (page.currentJob) openWorkSettings(true)
  else showCreateSettings()
}

function showCreateSettings(): void {
  showView("create")
  const form = byId("createSettings")
  for (let fold = form.closest("details"); fold; fold = fold.parentElement?.closest("details") ?? null) fold.open = true
  form.scrollIntoView()
}

/** A library that can't be read must not keep the works from being used: the view itself shows that failure. */
export async function refreshAssets(): Promise<void> {
  await page.assetLibrary?.refresh().catch(() => {})
}

export async function showAssets(): Promise<void> {
  showView("assets")
  await page.assetLibrary?.show().catch(() => {})
}
