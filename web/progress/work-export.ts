// Starting an export and telling of its end. An export is advised on, never refused.

import { workKind } from "../../contracts/work/work-kind.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { byId, showText } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { report, toast } from "../common/toast.ts"
import type { LiveChoice } from "../live/live.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import type { OpenWork, WorkSession } from "../session/session.ts"
import { workRoute } from "../session/work-record.ts"
import { inferredTtsEngine } from "../settings/voice-controls.ts"
import { joinSentences, t } from "../text/i18n.ts"
import { exportCompletionMessage } from "./export-task.ts"

const exportPanel = () => byId<HTMLDetailsElement>("workExportPanel")
export const closeLiveDialog = () => byId<HTMLDialogElement>("liveDialog").close()

/**
 * Saves the draft first and then starts the export, so that the service works from the current
 * edits. If saving throws, no export is begun and the error is reported.
 */
export async function startCurrentExport(work: WorkSession): Promise<void> {
  const panel = exportPanel()
  // Closing the panel would hide a focused control inside it, so the focus goes to the summary,
  // which stays visible.
  if (panel.contains(document.activeElement)) panel.querySelector("summary")?.focus()
  panel.open = false
  try {
    if (work.draft) await work.save()
    const choice = work.live?.choice
    // A choice made in the live view has its own route and messages, so the plain render below is
    // skipped.
    if (choice) return await exportLiveChoice(work, choice)
    await jsonPost(workRoute(work.id, "/render"), {})
    toast(joinSentences(t("app.workExportStarted"), silentExportNote(work.activeSettings)))
    await refresh()
  } catch (error) {
    report(error as Error)
  }
}

/**
 * Sends the live choice itself as the body. A failure is told here and not thrown on, so a caller
 * cannot learn of it from the promise.
 */
export async function exportLiveChoice(work: WorkSession, choice: LiveChoice): Promise<void> {
  const { live } = work
  try {
    await jsonPost(workRoute(work.id, "/live/export"), choice)
    // Worked out before the refresh and the reopening, from the settings the export was started
    // with.
    const note = silentExportNote(work.activeSettings, choice)
    // Only after the service has taken the request; a failed one leaves the look unsaved and the
    // dialog open.
    live?.markLookSaved()
    closeLiveDialog()
    toast(note ? t("app.mainLiveExportStartedNote", { note }) : t("app.mainLiveExportStarted"))
    await refresh()
    // The service has changed the settings: the page's next save would put the old ones back.
    if (!work.dirty) await work.reopen()
  } catch (error) {
    toast((error as Error).message)
  }
}

/**
 * Gives an empty string when the voice will be heard. Narration that is switched off decides
 * first; after that a live choice outweighs the setting, so `voice: true` gives no note even with
 * `voiceMuted` set.
 */
export function silentExportNote(settings?: Partial<VideoSettings> | null, choice?: Partial<LiveChoice>): string {
  const noMusic = settings?.musicFile === "library:none"
  if (settings?.narration === false) return t(noMusic ? "app.mainSilentNoMusicSettings" : "app.mainSilentMusicSettings")
  const muted = typeof choice?.voice === "boolean" ? !choice.voice : settings?.voiceMuted === true
  return muted ? t(noMusic ? "app.mainSilentNoMusicPreview" : "app.mainSilentMusicPreview") : ""
}

function lastUsedSystemVoice({ compilationReport, report }: OpenWork): boolean {
  // An absent or unreadable date counts as 0, the oldest, so a dated report wins over it. With
  // equal times the compilation report is taken.
  const time = (made: typeof report) => Date.parse(made?.generatedAt ?? "") || 0
  const newer = !compilationReport || time(report) > time(compilationReport) ? report : compilationReport
  return newer?.tts?.enginesUsed?.includes("system") === true
}

/**
 * Warns only where a voice will be spoken: narration on and not muted, a draft without its own
 * soundtrack, and a work of the kind "own".
 */
export function renderExportVoiceWarning({ job, activeSettings: settings, draft, dirty }: WorkSession): void {
  const audible = settings.narration !== false && settings.voiceMuted !== true
  const narrated = audible && draft && !draft.soundtrack && workKind(job) === "own"
  // The last report shows which engine really spoke, but it counts only while nothing is unsaved,
  // since it says nothing about edited settings.
  const systemVoice = narrated && (inferredTtsEngine(settings) === "system" || (!dirty && lastUsedSystemVoice(job)))
  byId("exportSystemVoiceWarning").hidden = !systemVoice
}

/**
 * The message is written in every case; opening the panel and moving the focus happen only if that
 * disturbs nobody.
 */
export function announceExport(job: OpenWork): void {
  const landing = byId("exportLanding")
  landing.dataset.jobId = job.id
  showText(landing, exportCompletionMessage(job, page.state, silentExportNote(job.settings)))
  const download = byId("downloadVideo")
  // Without a visible download there is nothing to point at, so the button's state must be up to
  // date before this call.
  if (download.hidden) return
  download.classList.add("just-exported")
  // The highlight lasts until the button first loses the focus, and the listener then removes
  // itself.
  download.addEventListener("blur", () => download.classList.remove("just-exported"), { once: true })
  const focused = document.activeElement as HTMLElement | null
  const typing = focused?.isContentEditable || focused?.matches("input, textarea, select")
  // Someone who is typing or has a dialog open keeps their place; the message and the highlight
  // have to do.
  if (typing || document.querySelector("dialog[open]")) return
  // Opened before the focus is set, as a control inside closed details cannot take it.
  exportPanel().open = true
  download.focus({ preventScroll: true })
  download.scrollIntoView({ behavior: "smooth", block: "center" })
}
