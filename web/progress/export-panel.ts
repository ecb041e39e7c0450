// The export menu of the work page: its files, and the three ways to share the film.

import { onClick } from "../common/buttons.ts"
import { byId, closeMenuOnLeave, whileDisabled } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { type OpenWork, type WorkSession, withWork } from "../session/session.ts"
import { exportStale, workRoute } from "../session/work-record.ts"
import { openWorkSettings } from "../settings/settings-dialog.ts"
import { t } from "../text/i18n.ts"
import { cancelExport, exportFacts, hasShareCard } from "./export-task.ts"
import { renderExportActions, shareText } from "./share-card.ts"
import { renderExportVoiceWarning, startCurrentExport } from "./work-export.ts"

/** Every export has the same file names; its time keeps them apart in the browser's cache. */
export function workFileAddress(job: OpenWork, name: string): string {
  return `/jobs/${encodeURIComponent(job.id)}/${name}?v=${encodeURIComponent(job.report?.generatedAt ?? "")}`
}

/**
 * Draws the whole panel anew from the record, so it can be called at any time and as often as
 * needed.
 */
export function renderExportPanel(work: WorkSession, working: boolean): void {
  const { job, draft } = work
  const exported = job.hasVideo === true
  // There must be something to export, a draft or a project, and no work under way.
  byId<HTMLButtonElement>("exportButton").disabled = working || (!draft && !job.hasProject)
  byId("exportStaleNote").hidden = !exportStale(job)
  for (const id of ["exportActions", "downloadVideo", "exportFiles"]) byId(id).hidden = !exported
  const landing = byId("exportLanding")
  // The landing belongs to the work whose id it carries, and goes as soon as another is open or
  // work begins.
  if (landing.dataset.jobId !== job.id || working) landing.hidden = true
  if (byId("shareTextStatus").dataset.jobId !== job.id) byId("shareCardStatus").textContent = ""
  renderExportActions(job, page.state)
  renderExportVoiceWarning(work)
  // Without a video the links keep their old addresses, but they are hidden above.
  if (exported) renderFiles(job)
}

function renderFiles(job: OpenWork): void {
  const download = byId<HTMLAnchorElement>("downloadVideo")
  download.href = workFileAddress(job, "preview.mp4")
  download.download = `${job.title || job.id}.mp4`
  byId("exportFacts").textContent = exportFacts(job)
  for (const link of byId("exportFiles").querySelectorAll<HTMLAnchorElement>("[data-work-file]")) {
    // The page names each file in `data-work-file`; only the address around it depends on the
    // work.
    link.href = workFileAddress(job, link.dataset.workFile as string)
  }
  byId("shareCard").hidden = !hasShareCard(job)
  if (!hasShareCard(job)) return
  const card = workFileAddress(job, "share.png")
  const preview = byId<HTMLImageElement>("shareCardPreview")
  // The attribute is compared because the property `src` answers the full address and would never
  // equal this one. Setting it only on a change keeps the picture from loading at every draw.
  if (preview.getAttribute("src") !== card) preview.src = card
  byId<HTMLAnchorElement>("downloadShareCard").href = card
}

/** `action` answers the sentence for the status line. */
function onShare(id: string, statusId: string, failedKey: string, action: (job: OpenWork) => Promise<string>): void {
  const button = byId<HTMLButtonElement>(id)
  const status = byId(statusId)
  const share = async ({ job, signal }: WorkSession) => {
    if (!job.hasVideo) return
    // The result of the press before must not stand while this one runs.
    status.textContent = ""
    // A failure becomes a sentence too, with the error's message in it, so `share` goes on to the
    // status line either way. An action that answers "" leaves the line empty.
    const result = await action(job).catch(error => t(failedKey, { error: error.message }))
    // The session may have ended during the wait, and its result must not appear under another
    // work.
    if (!signal.aborted) status.textContent = result
  }
  button.addEventListener("click", () => whileDisabled(button, withWork(share)))
}

async function copyShareText(job: OpenWork): Promise<string> {
  // Browsers offer the clipboard only in a secure context, so it may be missing altogether. The
  // message thrown here is what `onShare` puts in its sentence.
  if (!navigator.clipboard?.writeText) throw new Error(t("app.settingsCopyTextUnavailable"))
  await navigator.clipboard.writeText(shareText(job, { website: page.state?.share?.website }))
  return t("app.settingsShareTextCopied")
}

async function copyShareCard(job: OpenWork): Promise<string> {
  if (!hasShareCard(job)) return ""
  if (!navigator.clipboard?.write || !globalThis.ClipboardItem) throw new Error(t("app.settingsCopyImageUnavailable"))
  const answer = await fetch(workFileAddress(job, "share.png"))
  // `fetch` does not reject on an error status, so without this an error page would be taken for
  // the card.
  if (!answer.ok) throw new Error(t("app.settingsShareCardNotReady"))
  const picture = await answer.blob()
  // The type is checked because the clipboard item below declares its content as PNG.
  if (picture.type !== "image/png") throw new Error(t("app.settingsShareCardInvalidFormat"))
  await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })])
  return t("app.settingsShareCardCopied")
}

async function revealVideo(job: OpenWork): Promise<string> {
  // Where the server does not report this capability, nothing is requested and the status line
  // stays empty.
  if (!page.state?.capabilities?.revealExport) return ""
  await jsonPost(workRoute(job.id, "/reveal"), {})
  return t("app.settingsVideoFolderOpened")
}

export function installExportPanel(): void {
  closeMenuOnLeave(byId<HTMLDetailsElement>("workExportPanel"))
  // The event comes at opening and at closing, so the warning is drawn again both times.
  byId("workExportPanel").addEventListener("toggle", withWork(renderExportVoiceWarning))
  byId("exportButton").addEventListener("click", withWork(startCurrentExport))
  byId("exportVoiceSettings").addEventListener("click", () => openWorkSettings(true))
  onClick("exportAgainButton", withWork(startCurrentExport))
  onClick(
    "cancelExportButton",
    withWork(({ id }) => cancelExport(id, jsonPost).then(refresh)),
  )
  // Copying the text and revealing the video share one status line, so the later result replaces
  // the earlier.
  onShare("copyShareText", "shareTextStatus", "app.settingsCopyFailed", copyShareText)
  onShare("copyShareCard", "shareCardStatus", "app.settingsCopyFailed", copyShareCard)
  onShare("revealVideo", "shareTextStatus", "app.settingsRevealFailed", revealVideo)
}
