// The one path by which edits are written back and the picture is brought up to date.

import { byId } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { renderJobs } from "../home/recent-works.ts"
import { type OpenWork, page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { collectDraft } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { showProjectTitle, updateProjectStatus } from "./work-header.ts"
import { isOpen, isWorking, pictureStale, workRoute } from "./work-record.ts"

export function showStaleNote(): void {
  const job = page.currentJob
  if (!job || page.editorOpening !== job.id) return
  const stale = page.dirty || (pictureStale(job) && !isWorking(job) && !page.editorUpdateTask)
  byId("liveStaleNote").hidden = byId("liveUpdate").hidden = !stale
}

/** Unsaved edits go before whatever else the page would say of itself. */
export function showEditState(otherwise: "ready" | "saved"): void {
  byId("projectView").dataset.state = page.dirty ? "dirty" : otherwise
  showStaleNote()
}

export function markEditorDirty(): void {
  page.dirty = true
  page.editVersion++
  showEditState("ready")
}

export function forgetEdits(): void {
  const discarded = page.dirty
  page.dirty = false
  if (!discarded) return
  page.live?.clearPropsPatches()
  showEditState("ready")
}

export async function save({ refreshEditor = true } = {}): Promise<void> {
  collectDraft()
  const job = page.currentJob
  if (!job || (!page.dirty && JSON.stringify(page.activeSettings) === JSON.stringify(job.settings))) return
  page.dirty = true
  const { editVersion } = page
  const sent = structuredClone({ storyboard: page.draft, settings: page.activeSettings ?? job.settings })
  const answer = await jsonPost<Partial<OpenWork>>(workRoute(job.id, "/storyboard"), sent)
  const kept = answer.settings?.narration
  if (typeof kept === "boolean" && kept !== (sent.settings.narration !== false))
    throw new Error(t("app.workVoiceNotSaved"))
  page.pictureUpdates.add(job.id)
  if (!page.currentJob || !isOpen(job.id)) return

  const title = answer.title || page.draft?.title || job.title
  const saved: OpenWork = { ...page.currentJob, ...answer, ...sent, title }
  page.currentJob = saved
  page.dirty = page.editVersion !== editVersion
  if (!page.dirty) page.live?.updateVoiceSettings(sent.settings)
  const listed = page.state?.jobs.find(({ id }) => id === job.id)
  if (listed) listed.title = title
  showProjectTitle(saved)
  renderJobs()
  showEditState("saved")
  if (page.timeline && refreshEditor && !page.dirty) {
    page.selectionEditor?.update({ storyboard: page.draft, settings: page.activeSettings })
  }
  updateProjectStatus(saved, { refreshReview: refreshEditor })
}

/** Saves and compiles, one update at a time. Never rejects. */
export async function updateEditor({ automatic = false } = {}): Promise<void> {
  const job = page.currentJob
  if (!job) return
  if (page.editorUpdateTask) {
    await page.editorUpdateTask
    if (isOpen(job.id) && page.dirty) await updateEditor({ automatic })
    return
  }
  if (automatic && (!page.dirty || !page.draft)) return
  if (automatic && isWorking(job)) {
    page.autoSavePending = job.id
    return
  }
  page.editorUpdateTask = saveAndCompile(job.id, automatic).finally(() => {
    page.editorUpdateTask = null
    showStaleNote()
  })
  await page.editorUpdateTask
}

async function saveAndCompile(jobId: string, automatic: boolean): Promise<void> {
  const at = page.reviewPosition
  let saved = false
  try {
    await save({ refreshEditor: !automatic })
    saved = true
    if (!isOpen(jobId)) return
    await jsonPost(workRoute(jobId, "/render"), { compileOnly: true })
    if (!isOpen(jobId)) return
    if (!automatic) {
      page.liveResumeRequest = { jobId, at }
      toast(t("app.workUpdating"))
    } else if (page.dirty) page.autoSavePending = jobId
    await refresh()
  } catch (error) {
    const status = t(saved ? "app.workPreviewNotUpdated" : "app.workChangesNotSaved")
    toast(t("app.workUpdateFailed", { status, message: (error as Error).message }))
  }
}

/** An automatic update that had to wait for the work's task. */
export function runDeferredUpdate(): void {
  const job = page.currentJob
  if (!page.autoSavePending || page.editorUpdateTask) return
  if (job?.id === page.autoSavePending && isWorking(job)) return
  const wanted = isOpen(page.autoSavePending)
  page.autoSavePending = null
  if (wanted) void updateEditor({ automatic: true })
}
