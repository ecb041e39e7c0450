// The one path by which edits are written back and the picture is brought up to date.

import { type EditChoice, isSameValue } from "../../contracts/merge-edits.ts"
import { byId } from "../common/elements.ts"
import { jsonPost, type RouteError } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { renderJobs } from "../home/recent-works.ts"
import { type EditState, type OpenWork, page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { collectDraft, showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { hideConflicts, showConflicts } from "./edit-conflicts.ts"
import { takeSaved } from "./saved-edits.ts"
import { renderTitleField, showProjectTitle, updateProjectStatus } from "./work-header.ts"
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
  hideConflicts()
  page.dirty = false
  if (!discarded) return
  page.live?.clearPropsPatches()
  showEditState("ready")
}

type SaveOptions = { refreshEditor?: boolean; choices?: EditChoice[] }

let saving: Promise<unknown> = Promise.resolve()

/** One after the other: the next save is based on what this one has stored. */
export function save(options: SaveOptions = {}): Promise<void> {
  const id = page.currentJob?.id
  const saved = saving.then(() => (isOpen(id) ? saveNow(options) : undefined))
  saving = saved.catch(() => {})
  return saved
}

async function saveNow({ refreshEditor = true, choices }: SaveOptions): Promise<void> {
  collectDraft()
  const { currentJob: job, basis, editVersion } = page
  if (!job || !basis || (!page.dirty && isSameValue(page.activeSettings, basis.settings))) return
  page.dirty = true
  const sent = structuredClone({ storyboard: page.draft, settings: page.activeSettings ?? job.settings })
  const answer = await send(job.id, sent, basis, choices)
  const wished = sent.settings.narration !== false
  const kept = answer.settings.narration
  if (wished !== (basis.settings.narration !== false) && !choices && typeof kept === "boolean" && kept !== wished)
    throw new Error(t("app.workVoiceNotSaved"))
  page.pictureUpdates.add(job.id)
  if (!page.currentJob || !isOpen(job.id)) return

  // A control that is being changed belongs to the edits that follow.
  if (page.editVersion !== editVersion) collectDraft()
  // What the user has given up for somebody else's is no edit any more.
  const stored = { storyboard: answer.storyboard ?? null, settings: answer.settings }
  const taken = takeSaved(stored, sent, choices ? sent : basis)
  hideConflicts()
  const title = answer.title || page.draft?.title || job.title
  const saved: OpenWork = { ...page.currentJob, ...answer, title }
  page.currentJob = saved
  page.sceneParamSpecs = answer.storyboard?.paramSpecs ?? page.sceneParamSpecs
  page.dirty = page.editVersion !== editVersion
  if (!page.dirty) page.live?.updateVoiceSettings(answer.settings)
  const listed = page.state?.jobs.find(({ id }) => id === job.id)
  if (listed) listed.title = title
  showProjectTitle(saved)
  renderJobs()
  showEditState("saved")
  if (taken.storyboard) renderTitleField()
  if (taken.settings) showWorkSettings()
  if (page.timeline && (taken.storyboard || taken.settings || (refreshEditor && !page.dirty))) {
    page.selectionEditor?.update({ storyboard: page.draft, settings: page.activeSettings })
  }
  updateProjectStatus(saved, { refreshReview: refreshEditor })
}

async function send(id: string, edits: EditState, basis: EditState, choices?: EditChoice[]): Promise<OpenWork> {
  try {
    return await jsonPost<OpenWork>(workRoute(id, "/storyboard"), { ...edits, base: { ...basis, choices } })
  } catch (error) {
    const { code, detail } = error as RouteError
    if (code === "EDIT_CONFLICT" && isOpen(id)) {
      showConflicts(detail.conflicts, choices => updateEditor({ choices }))
    }
    throw error
  }
}

type UpdateOptions = { automatic?: boolean; choices?: EditChoice[] }

/** Saves and compiles, one update at a time. Never rejects. */
export async function updateEditor({ automatic = false, choices }: UpdateOptions = {}): Promise<void> {
  const job = page.currentJob
  if (!job) return
  if (page.editorUpdateTask) {
    await page.editorUpdateTask
    if (isOpen(job.id) && page.dirty) await updateEditor({ automatic, choices })
    return
  }
  if (automatic && (!page.dirty || !page.draft)) return
  if (automatic && isWorking(job)) {
    page.autoSavePending = job.id
    return
  }
  page.editorUpdateTask = saveAndCompile(job.id, { automatic, choices }).finally(() => {
    page.editorUpdateTask = null
    showStaleNote()
  })
  await page.editorUpdateTask
}

async function saveAndCompile(jobId: string, { automatic, choices }: UpdateOptions): Promise<void> {
  const at = page.reviewPosition
  let saved = false
  try {
    await save({ refreshEditor: !automatic, choices })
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
    const { code } = error as RouteError
    // The question stands in the page.
    if (code === "EDIT_CONFLICT") return
    if (code === "TASK_BUSY") {
      page.autoSavePending = jobId
      if (!automatic) toast(t("app.workUpdateWaits"))
      return
    }
    const status = t(saved ? "app.workPreviewNotUpdated" : "app.workChangesNotSaved")
    toast(t("app.workUpdateFailed", { status, message: (error as Error).message }))
  }
}

/** An update that had to wait for a task. */
export function runDeferredUpdate(): void {
  const job = page.currentJob
  if (!page.autoSavePending || page.editorUpdateTask || page.state?.busy) return
  if (job?.id === page.autoSavePending && isWorking(job)) return
  const wanted = isOpen(page.autoSavePending)
  page.autoSavePending = null
  if (wanted) void updateEditor({ automatic: true })
}
