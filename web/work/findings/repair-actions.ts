// The ways on from a failure that the status box offers.

import { availableVoiceSettings } from "../../../contracts/environment-errors.ts"
import { byId, whileDisabled } from "../../common/elements.ts"
import { api, jsonPost } from "../../common/page-api.ts"
import { toast } from "../../common/toast.ts"
import { page } from "../../page.ts"
import { refresh } from "../../refresh.ts"
import { collectDraft, showWorkSettings } from "../../settings/production-form.ts"
import { storyboardHumanMessage } from "../../text/error-text.ts"
import { t } from "../../text/i18n.ts"
import { selectJob } from "../open-work.ts"
import { restartCurrentJob } from "../work-header.ts"
import { isOpen, workRoute } from "../work-record.ts"
import { markEditorDirty, save } from "../work-save.ts"

type Doctor = { providers?: { tts?: { providers?: Parameters<typeof availableVoiceSettings>[0] } } }

export function onClick(id: string, action: () => unknown, explain = (error: Error) => error.message): void {
  const button = byId<HTMLButtonElement>(id)
  button.addEventListener("click", () => whileDisabled(button, action).catch(error => toast(explain(error))))
}

export function installRepairActions(): void {
  onClick("retryButton", restartCurrentJob)
  onClick("repairDescriptionButton", repairDescription)
  onClick("useAvailableVoice", useAvailableVoice, storyboardHumanMessage)
}

async function followCompile(jobId: string, message: string): Promise<void> {
  page.liveDeepLink = null
  page.liveResumeRequest = { jobId, at: page.reviewPosition }
  toast(message)
  await refresh()
}

async function repairDescription(): Promise<void> {
  const job = page.currentJob
  if (!job?.descriptionRequest) return
  const route = `/api/describe/${encodeURIComponent(job.id)}/repair`
  const answer = await jsonPost<{ id?: string; jobId?: string; job?: { id?: string } }>(route, { compileOnly: true })
  const repaired = answer.id ?? answer.jobId ?? answer.job?.id
  await followCompile(repaired ?? job.id, t("app.workRepaired"))
  if (repaired) await selectJob(repaired)
}

async function useAvailableVoice(): Promise<void> {
  const job = page.currentJob
  if (!job || !page.draft) return
  // Asked afresh: a voice may have been installed since the page started.
  const doctor = await api<Doctor>("/api/doctor")
  if (!isOpen(job.id) || !page.activeSettings) return
  const chosen = availableVoiceSettings(doctor.providers?.tts?.providers ?? [], page.voices, job.errorDetail?.engine)
  if (!chosen) {
    toast(t("app.settingsVoiceUnavailable"))
    byId("openErrorCapabilities").click()
    return
  }
  collectDraft()
  Object.assign(page.activeSettings, chosen)
  showWorkSettings()
  markEditorDirty()
  await save()
  if (!isOpen(job.id)) return
  await jsonPost(workRoute(job.id, "/render"), { compileOnly: true })
  await followCompile(job.id, t("app.settingsVoiceUnified"))
}
