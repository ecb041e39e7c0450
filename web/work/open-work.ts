// The one way to open a work, and to close it. Openings overlap freely: the latest wins.

import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { renderJobs } from "../home/recent-works.ts"
import { type OpenWork, page } from "../page.ts"
import { exportTaskState } from "../progress/export-task.ts"
import { showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { showView } from "../views.ts"
import { clearEvidence, loadEvidence } from "./findings/work-evidence.ts"
import { askInPage, canLeave } from "./leave-question.ts"
import { setupPaletteSelect, syncPaletteSelect } from "./palette-select.ts"
import { renderTitleField, showProjectTitle, updateProjectStatus } from "./work-header.ts"
import { claimLiveDeepLink, launchLive, pushRangeThemes, stopLive } from "./work-player.ts"
import { hasStopped, isCompiled, isOpen, workRoute } from "./work-record.ts"
import { resetReview, reviewedWork } from "./work-review.ts"
import { forgetEdits } from "./work-save.ts"

export { askInPage, canLeave, claimLiveDeepLink, launchLive, pushRangeThemes, setupPaletteSelect, syncPaletteSelect }

export interface OpenOptions {
  startSeconds?: number
  autoplay?: boolean
  /** A test of the record as it is read now. */
  accept?: (job: OpenWork) => boolean
  /** Not the user's own choice. */
  automatic?: boolean
  beforePresent?: () => void
  noteId?: string
}

/** The user's own openings that are under way. */
let chosen = 0

export async function selectJob(id: string, options: OpenOptions = {}): Promise<boolean> {
  // Reading the open work again must not overtake a click on another.
  if (options.automatic) return chosen && !options.accept ? false : open(id, options)
  chosen++
  return open(id, options).finally(() => chosen--)
}

async function open(id: string, options: OpenOptions): Promise<boolean> {
  const selection = ++page.jobSelection
  const latest = () => selection === page.jobSelection
  if (!(await canLeave()) || !latest()) return false
  const edits = page.editVersion
  const job = await api<OpenWork>(workRoute(id))
  const valid = () => latest() && (options.accept?.(job) ?? true)
  if (!valid()) return false

  const isHtml = job.kind === "external-html"
  if (page.htmlPreview) {
    const sameJob = isHtml && page.htmlPreview.currentId === id
    if (!(await page.htmlPreview.leave({ explicit: !options.automatic, sameJob, valid })) || !valid()) return false
  }
  if (isHtml) return openHtmlWork(job, options, valid)
  if (edits !== page.editVersion) {
    // An answer that an edit has overtaken would put the old settings back.
    if (isOpen(id) || (page.dirty && !(await canLeave())) || !valid()) return false
  }
  options.beforePresent?.()
  present(job, options)
  return true
}

function present(job: OpenWork, { startSeconds, autoplay = false }: OpenOptions): void {
  const { id } = job
  const reopened = isOpen(id)
  if (page.editorOpening !== id) stopLive()
  if (Number.isFinite(startSeconds)) page.reviewPosition = startSeconds as number
  else if (!page.live && reviewedWork() !== id) page.reviewPosition = 0
  if (!reopened) resetReview()

  page.sceneParamSpecs = job.storyboard?.paramSpecs ?? {}
  page.currentJob = job
  page.draft = structuredClone(job.storyboard ?? null)
  page.activeSettings = structuredClone(job.settings)
  page.basis = { storyboard: job.storyboard ?? null, settings: job.settings }
  forgetEdits()
  if (autoplay && (job.status === "queued" || job.status === "running")) {
    page.liveResumeRequest = { jobId: id, at: page.reviewPosition }
  }

  showView("project")
  showProjectTitle(job)
  showWorkSettings()
  renderTitleField()
  updateProjectStatus(job)
  renderJobs()
  if (hasPicture(job) && !page.live && page.editorOpening !== id) {
    const request = isCompiled(job) ? claimLiveDeepLink(id) : undefined
    if (request) page.pictureUpdates.delete(id)
    void launchLive(job, { startSeconds: page.reviewPosition, autoplay, ...request })
  }
  showInAddress(id)
  loadEvidence(job).catch(error => toast(t("app.settingsEvidenceReadFailed", { error: error.message })))
}

/** The last good picture outlives a task that failed or was cancelled, and an export does not change it. */
function hasPicture(job: OpenWork): boolean {
  if (isCompiled(job)) return true
  return job.hasProject === true && (hasStopped(job) || exportTaskState(job, page.state?.tasks).exporting)
}

async function openHtmlWork(job: OpenWork, options: OpenOptions, valid: () => boolean): Promise<boolean> {
  options.beforePresent?.()
  closeWork()
  showView("create")
  renderJobs()
  const noteId = options.noteId ?? page.deepLinkNote ?? undefined
  page.deepLinkNote = page.liveDeepLink = page.liveDeepLinkSeconds = null
  if (!(await page.htmlPreview?.openJob(job, { ...options, valid, noteId })) || !valid()) return false
  showInAddress(job.id)
  return true
}

export function showInAddress(id: string): void {
  history.replaceState(null, "", `/?job=${encodeURIComponent(id)}`)
}

function closeWork(): void {
  page.versions?.update(null)
  stopLive()
  resetReview()
  clearEvidence()
  page.currentJob = page.draft = page.activeSettings = page.basis = null
  forgetEdits()
}

export function resetSelection(): void {
  page.jobSelection++
  closeWork()
}
