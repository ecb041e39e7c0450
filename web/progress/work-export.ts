// Starting an export and telling of its end. An export is advised on, never refused.
import type { VideoSettings } from "../../contracts/settings.ts"
import { byId, showText } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import type { LiveChoice } from "../live/live.ts"
import { type OpenWork, page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { inferredTtsEngine } from "../settings/voice-controls.ts"
import { joinSentences, t } from "../text/i18n.ts"
import { selectJob } from "../work/open-work.ts"
import { closeLiveDialog } from "../work/work-player.ts"
import { isOpen, workRoute } from "../work/work-record.ts"
import { save } from "../work/work-save.ts"
import { exportCompletionMessage } from "./export-task.ts"

const exportPanel = () => byId<HTMLDetailsElement>("workExportPanel")

export async function startCurrentExport(): Promise<void> {
  const panel = exportPanel()
  if (panel.contains(document.activeElement)) panel.querySelector("summary")?.focus()
  panel.open = false
  const job = page.currentJob
  if (!job) return
  try {
    if (page.draft) await save()
    if (!isOpen(job.id)) return
    const choice = page.live?.choice
    if (choice) return await exportLiveChoice(choice)
    await jsonPost(workRoute(job.id, "/render"), {})
    toast(joinSentences(t("app.workExportStarted"), silentExportNote(page.activeSettings)))
    await refresh()
  } catch (error) {
    toast((error as Error).message)
  }
}

export async function exportLiveChoice(choice: LiveChoice): Promise<void> {
  const { currentJob: job, live } = page
  if (!job) return
  try {
    await jsonPost(workRoute(job.id, "/live/export"), choice)
    const note = silentExportNote(page.activeSettings, choice)
    live?.markLookSaved()
    closeLiveDialog()
    toast(note ? t("app.mainLiveExportStartedNote", { note }) : t("app.mainLiveExportStarted"))
    await refresh()
    // The service has changed the settings: the page's next save would put the old ones back.
    if (isOpen(job.id) && !page.dirty) await selectJob(job.id, { automatic: true })
  } catch (error) {
    toast((error as Error).message)
  }
}

export function silentExportNote(settings?: Partial<VideoSettings> | null, choice?: Partial<LiveChoice>): string {
  const noMusic = settings?.musicFile === "library:none"
  if (settings?.narration === false) return t(noMusic ? "app.mainSilentNoMusicSettings" : "app.mainSilentMusicSettings")
  const muted = typeof choice?.voice === "boolean" ? !choice.voice : settings?.voiceMuted === true
  return muted ? t(noMusic ? "app.mainSilentNoMusicPreview" : "app.mainSilentMusicPreview") : ""
}

function lastUsedSystemVoice({ compilationReport, report }: OpenWork): boolean {
  const time = (made: typeof report) => Date.parse(made?.generatedAt ?? "") || 0
  const newer = !compilationReport || time(report) > time(compilationReport) ? report : compilationReport
  return newer?.tts?.enginesUsed?.includes("system") === true
}

export function renderExportVoiceWarning(): void {
  const { currentJob: job, activeSettings: settings, draft } = page
  const audible = settings && settings.narration !== false && settings.voiceMuted !== true
  const narrated = job && audible && draft && !draft.soundtrack && !job.externalSource
  const systemVoice =
    narrated && (inferredTtsEngine(settings) === "system" || (!page.dirty && lastUsedSystemVoice(job)))
  byId("exportSystemVoiceWarning").hidden = !systemVoice
}

export function announceExport(job: OpenWork): void {
  if (!isOpen(job.id)) return
  const landing = byId("exportLanding")
  landing.dataset.jobId = job.id
  showText(landing, exportCompletionMessage(job, page.state, silentExportNote(job.settings)))
  const download = byId("downloadVideo")
  if (download.hidden) return
  download.classList.add("just-exported")
  download.addEventListener("blur", () => download.classList.remove("just-exported"), { once: true })
  const focused = document.activeElement as HTMLElement | null
  const typing = focused?.isContentEditable || focused?.matches("input, textarea, select")
  if (typing || document.querySelector("dialog[open]")) return
  exportPanel().open = true
  download.focus({ preventScroll: true })
  download.scrollIntoView({ behavior: "smooth", block: "center" })
}
