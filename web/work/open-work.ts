// The one way to open a work, and to close it. Openings overlap freely: the latest wins.

import { workKind } from "../../contracts/work/work-kind.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { stopLivePlayer } from "../live/live.ts"
import { htmlPreview } from "../outside/html-host.ts"
import { page, tell } from "../page.ts"
import { exportTaskState } from "../progress/export-task.ts"
import { canLeave } from "../session/leave-question.ts"
import {
  beginWork,
  endWork,
  isOpen,
  type OpenWork,
  openedWork,
  recordOf,
  type WorkSession,
} from "../session/session.ts"
import { hasStopped, isCompiled, workRoute } from "../session/work-record.ts"
import { showWorkSettings } from "../settings/production-form.ts"
import { t } from "../text/i18n.ts"
import { showInAddress, showView } from "../views.ts"
import { clearEvidence, loadEvidence } from "./findings/work-evidence.ts"
import { versions } from "./versions/work-versions.ts"
import { renderTitleField, showProjectTitle, updateProjectStatus } from "./work-header.ts"
import { claimLiveDeepLink, launchLive, resumeAfterOwnCompile, type StartOptions, stopLive } from "./work-player.ts"
import { endReview, reviewIfChanged } from "./work-review.ts"
import { forgetEdits, markEditorDirty, save, showStaleNote, updateEditor } from "./work-save.ts"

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
/** Counts the openings and closings: only the latest goes on after a wait. */
let latestSelection = 0

export async function selectJob(id: string, options: OpenOptions = {}): Promise<boolean> {
  // Reading the open work again must not overtake a click on another.
  if (options.automatic) return chosen && !options.accept ? false : open(id, options)
  chosen++
  const isPresented = await open(id, options).finally(() => chosen--)
  // On the button that has opened it, the space key would open it again and not play it.
  if (isPresented) byId("statusBox").focus({ preventScroll: true })
  return isPresented
}

async function open(id: string, options: OpenOptions): Promise<boolean> {
  const selection = ++latestSelection
  const latest = () => selection === latestSelection
  if (!(await canLeave()) || !latest()) return false
  const edits = openedWork()?.editVersion
  const job = await api<OpenWork>(workRoute(id))
  const valid = () => latest() && (options.accept?.(job) ?? true)
  if (!valid()) return false

  const isHtml = workKind(job) === "external-html"
  if (htmlPreview) {
    const sameJob = isHtml && htmlPreview.currentId === id
    if (!(await htmlPreview.leave({ explicit: !options.automatic, sameJob, valid })) || !valid()) return false
  }
  if (isHtml) return openHtmlWork(job, options, valid)
  if (edits !== openedWork()?.editVersion) {
    // An answer that an edit has overtaken would put the old settings back.
    if (isOpen(id) || !(await canLeave()) || !valid()) return false
  }
  options.beforePresent?.()
  present(job, options)
  return true
}

/** Makes the one session that all views of the work are handed. The work that was open ends here. */
function openWork(job: OpenWork): WorkSession {
  stopLivePlayer()
  const work = beginWork(job, work => ({
    show: options => show(work, options),
    markEdited: () => markEditorDirty(work),
    save: options => save(work, options),
    update: options => updateEditor(work, options),
    reopen: async () => !work.signal.aborted && selectJob(work.id, { automatic: true }),
  }))
  work.signal.addEventListener("abort", () => {
    stopLive(work)
    endReview(work)
    forgetEdits(work)
    clearEvidence()
    versions?.update(null)
  })
  return work
}

function show(work: WorkSession, { refreshReview = true } = {}): void {
  if (work.signal.aborted) return
  updateProjectStatus(work)
  showStaleNote(work)
  if (!refreshReview) return
  reviewIfChanged(work)
  resumeAfterOwnCompile(work)
}

/** What is open stays so, with its player and its place in the film. */
function renewWork(work: WorkSession, job: OpenWork): WorkSession {
  if (!work.playerStarted) stopLive(work)
  if (!work.live && !work.reviewKey) work.reviewPosition = 0
  Object.assign(work, recordOf(job))
  forgetEdits(work)
  return work
}

function present(job: OpenWork, options: OpenOptions): void {
  const { startSeconds, autoplay = false } = options
  const opened = openedWork()
  const work = opened?.id === job.id ? renewWork(opened, job) : openWork(job)
  if (Number.isFinite(startSeconds)) work.reviewPosition = startSeconds as number
  if (autoplay && (job.status === "queued" || job.status === "running")) work.resumeAt = work.reviewPosition

  showView("project")
  showProjectTitle(job)
  showWorkSettings(work)
  renderTitleField(work)
  work.show()
  tell("works")
  if (hasPicture(job) && !work.playerStarted) {
    const request = isCompiled(job) ? claimLiveDeepLink(work) : undefined
    if (request) page.pictureUpdates.delete(job.id)
    void launchLive(work, request ?? startOf(work, options))
  }
  showInAddress(job.id)
  loadEvidence(work).catch(error => toast(t("app.settingsEvidenceReadFailed", { error: error.message })))
}

/** A second or a note that was asked for wins over the cover. A video file has a picture from the beginning. */
function startOf({ job, reviewPosition }: WorkSession, { startSeconds, autoplay = false }: OpenOptions): StartOptions {
  const isAsked = autoplay || startSeconds !== undefined || reviewPosition > 0 || page.deepLinkNote !== null
  return isAsked || job.sourceVideo ? { startSeconds: reviewPosition, autoplay } : { standsForScene: true }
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
  tell("works")
  const noteId = options.noteId ?? page.deepLinkNote ?? undefined
  page.deepLinkNote = page.liveDeepLink = page.liveDeepLinkSeconds = null
  if (!(await htmlPreview?.openJob(job, { ...options, valid, noteId })) || !valid()) return false
  showInAddress(job.id)
  return true
}

function closeWork(): void {
  endWork()
  stopLivePlayer()
}

export function resetSelection(): void {
  latestSelection++
  closeWork()
}
