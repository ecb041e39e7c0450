// The export menu of the work page: its files, and the three ways to share the film.

import { byId, closeMenuOnLeave, whileDisabled } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { type OpenWork, page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { openWorkSettings } from "../settings/settings-dialog.ts"
import { t } from "../text/i18n.ts"
import { onClick } from "../work/findings/repair-actions.ts"
import { exportStale, workRoute } from "../work/work-record.ts"
import { cancelExport, exportFacts, hasShareCard } from "./export-task.ts"
import { renderExportActions, shareText } from "./share-card.ts"
import { renderExportVoiceWarning, startCurrentExport } from "./work-export.ts"

/** Every export has the same file names; its time keeps them apart in the browser's cache. */
export function workFileAddress(job: OpenWork, name: string): string {
  return `/jobs/${encodeURIComponent(job.id)}/${name}?v=${encodeURIComponent(job.report?.generatedAt ?? "")}`
}

export function renderExportPanel(job: OpenWork, working: boolean): void {
  const exported = job.hasVideo === true
  byId<HTMLButtonElement>("exportButton").disabled = working || (!page.draft && !job.hasProject)
  byId("exportStaleNote").hidden = !exportStale(job)
  for (const id of ["exportActions", "downloadVideo", "exportFiles"]) byId(id).hidden = !exported
  const landing = byId("exportLanding")
  if (landing.dataset.jobId !== job.id || working) landing.hidden = true
  if (byId("shareTextStatus").dataset.jobId !== job.id) byId("shareCardStatus").textContent = ""
  renderExportActions(job, page.state)
  renderExportVoiceWarning()
  if (exported) renderFiles(job)
}

function renderFiles(job: OpenWork): void {
  const download = byId<HTMLAnchorElement>("downloadVideo")
  download.href = workFileAddress(job, "preview.mp4")
  download.download = `${job.title || job.id}.mp4`
  byId("exportFacts").textContent = exportFacts(job)
  for (const link of byId("exportFiles").querySelectorAll<HTMLAnchorElement>("[data-work-file]")) {
    link.href = workFileAddress(job, link.dataset.workFile as string)
  }
  byId("shareCard").hidden = !hasShareCard(job)
  if (!hasShareCard(job)) return
  const card = workFileAddress(job, "share.png")
  const preview = byId<HTMLImageElement>("shareCardPreview")
  if (preview.getAttribute("src") !== card) preview.src = card
  byId<HTMLAnchorElement>("downloadShareCard").href = card
}

/** `action` answers the sentence for the status line. */
function onShare(id: string, statusId: string, failedKey: string, action: (job: OpenWork) => Promise<string>): void {
  const button = byId<HTMLButtonElement>(id)
  const status = byId(statusId)
  button.addEventListener("click", () =>
    whileDisabled(button, async () => {
      const job = page.currentJob
      if (!job?.hasVideo) return
      status.textContent = ""
      const result = await action(job).catch(error => t(failedKey, { error: error.message }))
      if (page.currentJob?.id === job.id) status.textContent = result
    }),
  )
}

async function copyShareText(job: OpenWork): Promise<string> {
  if (!navigator.clipboard?.writeText) throw new Error(t("app.settingsCopyTextUnavailable"))
  await navigator.clipboard.writeText(shareText(job, { website: page.state?.share?.website }))
  return t("app.settingsShareTextCopied")
}

async function copyShareCard(job: OpenWork): Promise<string> {
  if (!hasShareCard(job)) return ""
  if (!navigator.clipboard?.write || !globalThis.ClipboardItem) throw new Error(t("app.settingsCopyImageUnavailable"))
  const answer = await fetch(workFileAddress(job, "share.png"))
  if (!answer.ok) throw new Error(t("app.settingsShareCardNotReady"))
  const picture = await answer.blob()
  if (picture.type !== "image/png") throw new Error(t("app.settingsShareCardInvalidFormat"))
  await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })])
  return t("app.settingsShareCardCopied")
}

async function revealVideo(job: OpenWork): Promise<string> {
  if (!page.state?.capabilities?.revealExport) return ""
  await jsonPost(workRoute(job.id, "/reveal"), {})
  return t("app.settingsVideoFolderOpened")
}

export function installExportPanel(): void {
  closeMenuOnLeave(byId<HTMLDetailsElement>("workExportPanel"))
  byId("workExportPanel").addEventListener("toggle", renderExportVoiceWarning)
  byId("exportButton").addEventListener("click", startCurrentExport)
  byId("exportVoiceSettings").addEventListener("click", () => openWorkSettings(true))
  onClick("exportAgainButton", startCurrentExport)
  onClick("cancelExportButton", async () => {
    if (page.currentJob) await cancelExport(page.currentJob.id, jsonPost)
    await refresh()
  })
  onShare("copyShareText", "shareTextStatus", "app.settingsCopyFailed", copyShareText)
  onShare("copyShareCard", "shareCardStatus", "app.settingsCopyFailed", copyShareCard)
  onShare("revealVideo", "shareTextStatus", "app.settingsRevealFailed", revealVideo)
}
