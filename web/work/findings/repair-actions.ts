// The ways on from a failure that the status box offers.

import { availableVoiceSettings } from "../../../contracts/work/environment-errors.ts"
import { onClick } from "../../common/buttons.ts"
import { byId } from "../../common/elements.ts"
import { api, jsonPost } from "../../common/page-api.ts"
import { toast } from "../../common/toast.ts"
import { page } from "../../page.ts"
import { refresh } from "../../refresh.ts"
import { type WorkSession, whileOpen, withWork } from "../../session/session.ts"
import { workRoute } from "../../session/work-record.ts"
import { offers } from "../../settings/offers.ts"
import { collectDraft, showWorkSettings } from "../../settings/production-form.ts"
import { storyboardHumanMessage } from "../../text/error-text.ts"
import { t } from "../../text/i18n.ts"
import { selectJob } from "../open-work.ts"
import { restartCurrentJob } from "../work-header.ts"

/**
 * Each level is optional, and useAvailableVoice falls back to an empty provider list when one is
 * absent.
 */
type Doctor = { providers?: { tts?: { providers?: Parameters<typeof availableVoiceSettings>[0] } } }

export function installRepairActions(): void {
  onClick("retryButton", withWork(restartCurrentJob))
  onClick("repairDescriptionButton", withWork(repairDescription))
  onClick("useAvailableVoice", withWork(useAvailableVoice), storyboardHumanMessage)
}

/**
 * Shared end of both repairs, called once the server has taken the request. The fields are set
 * before refresh, since the fresh record is handled there: a resumeAt that isn't null makes
 * takePicture reopen the work without a hot update of the open player.
 */
async function followCompile(work: WorkSession, message: string): Promise<void> {
  page.liveDeepLink = null
  work.resumeAt = work.reviewPosition
  toast(message)
  await refresh()
}

/**
 * The repair may answer with another job's id, so the current work is refreshed first and the
 * answered one selected last. Without an id the page stays where it is.
 */
async function repairDescription(work: WorkSession): Promise<void> {
  if (!work.job.descriptionRequest) return
  const route = `/api/describe/${encodeURIComponent(work.id)}/repair`
  const posted = jsonPost<{ id?: string; jobId?: string; job?: { id?: string } }>(route, { compileOnly: true })
  const answer = await whileOpen(work, posted)
  await followCompile(work, t("app.workRepaired"))
  // The id is accepted in three places, the top-level id first.
  const repaired = answer.id ?? answer.jobId ?? answer.job?.id
  if (repaired) await selectJob(repaired)
}

async function useAvailableVoice(work: WorkSession): Promise<void> {
  if (!work.draft) return
  // Asked afresh: a voice may have been installed since the page started.
  const doctor = await api<Doctor>("/api/doctor", { signal: work.signal })
  const engine = work.job.errorDetail?.engine
  const chosen = availableVoiceSettings(doctor.providers?.tts?.providers ?? [], offers.voices, engine)
  // With no voice to switch to, the click on the capabilities button leads on from the message,
  // and neither draft nor server is touched.
  if (!chosen) {
    toast(t("app.settingsVoiceUnavailable"))
    byId("openErrorCapabilities").click()
    return
  }
  // The order matters: the form is collected first, the chosen voice is laid over the settings,
  // and the form is then shown again with it.
  collectDraft(work)
  Object.assign(work.activeSettings, chosen)
  showWorkSettings(work)
  work.markEdited()
  // The save is awaited before the render is posted, so a save that fails starts no render and the
  // render finds the new voice stored.
  await work.save()
  await whileOpen(work, jsonPost(workRoute(work.id, "/render"), { compileOnly: true }))
  await followCompile(work, t("app.settingsVoiceUnified"))
}
