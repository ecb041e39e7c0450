/*
 * Runs the settings dialog and saves what is changed in it. The open work's settings exist once in
 * the page: `placeWholeVideo` moves that one element between the inspector and the dialog, so it
 * has to run after each opening and closing. The ways in from buttons, the desktop bridge and a
 * page reload meet in `openWorkSettings`. Work settings are saved by buttons that check the form's
 * numbers first, whereas the sample language is posted as soon as it is chosen and then read back
 * from `page.state`.
 */
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId, onChoice, whileDisabled } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { readStored, tabStore, writeStored } from "../common/stored.ts"
import { report, toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { openedWork } from "../session/session.ts"
import { t } from "../text/i18n.ts"
import { channelAllows, REOPENS_SETTINGS } from "../views.ts"
import { reportNumbers } from "./production-form.ts"

const dialog = () => byId<HTMLDialogElement>("settingsDialog")
const sampleLanguage = () => byId<HTMLSelectElement>("sampleLanguage")

export function installSettingsDialog(): void {
  byId("settingsButton").addEventListener("click", () => openWorkSettings(false, "language"))
  byId("closeSettings").addEventListener("click", () => dialog().close())
  byId("openMcpPanel").addEventListener("click", () => openAdvancedPanel("mcpHelpPanel"))
  onChoice(sampleLanguage(), () => whileDisabled(sampleLanguage(), saveSampleLanguage))
  dialog().addEventListener("close", () => {
    for (const player of dialog().querySelectorAll("audio")) player.pause()
    // The `close` event comes when the dialog no longer counts as open, so the panel goes back to
    // the inspector if that has a slot.
    placeWholeVideo()
  })
  desktopBridge()?.subscribe(event => {
    if ((event as { type?: string } | null)?.type === "open-settings") openWorkSettings()
  })
  onSave("saveWorkSettings", async () => {
    await openedWork()?.save()
    toast(t("app.settingsWorkSaved"))
  })
  onSave("refreshWorkSettings", async () => {
    await openedWork()?.update()
    // After a refusal the form stays in sight with what was typed.
    if (!openedWork()?.dirty) dialog().close()
  })
}

function onSave(id: string, action: () => Promise<void>): void {
  const button = byId<HTMLButtonElement>(id)
  button.addEventListener("click", () => {
    // When `reportNumbers` doesn't accept the form, the action isn't started; when the action
    // itself fails, the error goes to `report`.
    if (reportNumbers(byId("projectSettings"))) whileDisabled(button, action).catch(report)
  })
}

/** The open work's settings stand in the inspector, and in the dialog for as long as that is open. */
export function placeWholeVideo(): void {
  // The slot is `false` while the dialog is open and `null` when the page has none; either way the
  // panel goes to its home in the dialog.
  const slot = !dialog().open && document.querySelector('[data-zr="whole-video-slot"]')
  const [place, panel] = [slot || byId("workMoreHome"), byId("workMoreContent")]
  // Appending a node again takes it out and puts it back, which would cost a field its focus, so a
  // panel that is already in place is left alone.
  if (panel.parentNode !== place) place.append(panel)
}

export function openWorkSettings(projectOnly = false, focus?: "language"): void {
  const ofWork = byId<HTMLDetailsElement>("editorAdvancedSettings")
  const work = openedWork()
  ofWork.hidden = !work?.draft
  byId("workMoreHome").hidden = !work
  byId("sampleLanguageStatus").textContent = ""
  if (!dialog().open) dialog().showModal()
  // Has to follow `showModal`, because the place is chosen by whether the dialog is open.
  placeWholeVideo()
  if (projectOnly && work?.draft) {
    ofWork.open = true
    ofWork.querySelector("summary")?.focus({ preventScroll: true })
    ofWork.scrollIntoView({ block: "start" })
  }
  if (focus !== "language") return
  byId("uiLanguage").scrollIntoView({ block: "nearest" })
  byId("uiLanguage").focus()
}

/** Another interface language has loaded the page again. */
export function reopenSettings(): void {
  if (readStored(REOPENS_SETTINGS, tabStore()) !== true) return
  // Cleared before opening, so that the next ordinary reload of this tab doesn't bring the dialog
  // back.
  writeStored(REOPENS_SETTINGS, false, tabStore())
  openWorkSettings(false, "language")
}

export function openAdvancedPanel(id = "agentCliPanel"): void {
  openWorkSettings()
  byId<HTMLDetailsElement>("aiConnections").open = true
  // Where the channel doesn't allow the API key form, the dialog still opens with the connections
  // unfolded, but that panel isn't revealed.
  if (id !== "llmSettingsPanel" || channelAllows("apiKeyLlmUi")) revealPanel(id)
}

export function revealPanel(id: string): void {
  const panel = byId(id)
  panel.hidden = false
  if (panel instanceof HTMLDetailsElement) panel.open = true
  // Only the panel's own summary is meant, not one of a nested block. Focus must not scroll, since
  // the scrolling below does that.
  panel.querySelector<HTMLElement>(":scope > summary")?.focus({ preventScroll: true })
  const behavior = matchMedia("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth"
  panel.scrollIntoView({ block: "start", behavior })
}

const savedSampleLanguage = () => page.state?.settings?.sampleLanguage ?? "system"

/** A poll does not take back a choice that is being made or saved. */
export function updateSampleLanguage(): void {
  const select = sampleLanguage()
  if (!select.disabled && select !== document.activeElement && select.value !== savedSampleLanguage())
    select.value = savedSampleLanguage()
}

async function saveSampleLanguage(): Promise<void> {
  byId("sampleLanguageStatus").textContent = ""
  try {
    await jsonPost("/api/settings", { sampleLanguage: sampleLanguage().value })
    await refresh()
    byId("sampleLanguageStatus").textContent = t("app.mainSampleLanguageSaved")
  } catch (error) {
    // Goes back to the last choice known from `page.state`, or to "system" when there is none.
    sampleLanguage().value = savedSampleLanguage()
    toast((error as Error).message)
  }
}
