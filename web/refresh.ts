// What the page does with news: every state read goes through `refresh`, every event through `onJobEvent`.

import type { JobRecord } from "../contracts/job.ts"
import type { FocusEvent, JobEvent } from "../contracts/job-event-types.ts"
import type { ReviewResponse } from "../contracts/review-note.ts"
import { showAgentRun } from "./agents/agent-host.ts"
import type { AgentRun } from "./agents/agent-run-text.ts"
import { byId, showText } from "./common/elements.ts"
import { api } from "./common/page-api.ts"
import { expectPresentation } from "./common/presentation.ts"
import { toast } from "./common/toast.ts"
import { showWorkspace, updateHomeAction } from "./home/create-view.ts"
import { renderJobs } from "./home/recent-works.ts"
import { browserStateUrl } from "./library/sample-locale.ts"
import { page, type WorkbenchState } from "./page.ts"
import { updateStoryboardWait } from "./progress/storyboard-wait.ts"
import { updateSampleLanguage } from "./settings/settings-dialog.ts"
import { applyChannelVisibility } from "./views.ts"
import { followOpenWork } from "./work/follow-work.ts"
import { automaticPreviewBlocked, jumpToFocus, openRequestedPreview, previewNotice } from "./work/returning.ts"
import { updateProjectStatus } from "./work/work-header.ts"
import { isOpen, workRoute } from "./work/work-record.ts"

/** A compile writes several files within a moment. */
const GATHER_MS = 25

let isScheduled = false
let readsBegun = 0
let newestRead = 0
let notesRead = 0
let notesWaitFor: string | undefined

export function readState(): Promise<WorkbenchState> {
  return api(browserStateUrl())
}

export function showState(state: WorkbenchState): void {
  page.state = state
  page.newVideo?.update(state)
  updateSampleLanguage()
  page.library?.setState(state)
  applyChannelVisibility()
  showWorkspace()
  updateHomeAction()
  renderJobs()
  updateStoryboardWait()
}

export async function refresh(): Promise<void> {
  // A request that arrives during the read is left to the next one: this answer may be older than its compile.
  const requests = new Map(page.pendingFocus)
  const read = ++readsBegun
  const state = await readState()
  if (read < newestRead) return
  newestRead = read
  showState(state)
  if (await openRequestedPreview(requests)) return
  const fresh: JobRecord | undefined = page.state?.jobs.find(({ id }) => isOpen(id))
  if (fresh && read === newestRead) await followOpenWork(fresh, requests.get(fresh.id))
}

export function scheduleEventRefresh(): void {
  if (isScheduled) return
  isScheduled = true
  setTimeout(() => {
    isScheduled = false
    refresh().catch(error => showText(byId("serviceStatus"), error.message))
  }, GATHER_MS)
}

export function onJobEvent(event: JobEvent): void {
  if (event.type === "focus") onFocus(event)
  else if (event.type === "job-updated") scheduleEventRefresh()
  else if (event.type === "agent-run") onAgentRun(event.jobId, event.run as AgentRun | undefined)
  else if (isOpen(event.jobId)) void reloadNotes(event.jobId)
  else if (page.htmlPreview?.currentId === event.jobId) page.htmlPreview.reloadNotes()
}

function jump(focus: FocusEvent): void {
  jumpToFocus(focus.jobId, focus).catch(error => toast(error.message))
}

function onFocus(focus: FocusEvent): void {
  const { jobId, openPreview, requestId, atSeconds } = focus
  if (focus.sourceRefresh) return
  if (focus.reviewReply) {
    followReply(focus)
    return
  }
  if (openPreview) {
    if (previewNotice().hasHandled(jobId, focus)) return
    // The newest request to open wins.
    previewNotice().dismiss()
    page.pendingFocus.clear()
  } else if (typeof requestId === "string") {
    expectPresentation({ jobId, requestId, seconds: Number.isFinite(atSeconds) ? atSeconds : undefined })
  }
  if (focus.afterCompile || openPreview || !isOpen(jobId)) page.pendingFocus.set(jobId, focus)
  else jump(focus)
  if (openPreview) scheduleEventRefresh()
}

/** A reply suggests a second: now or never, and only in the work that is being watched. */
function followReply(focus: FocusEvent): void {
  if (automaticPreviewBlocked() || page.live?.scrubbing) return
  if (page.htmlPreview?.currentId === focus.jobId) {
    if (Number.isFinite(focus.atSeconds)) page.htmlPreview.seekTo(focus.atSeconds as number)
  } else if (isOpen(focus.jobId) && (page.live || !byId("previewVideo").hidden)) jump(focus)
}

function onAgentRun(jobId: string, run: AgentRun | undefined): void {
  if (!run) return
  if (run.status === "undone") page.pendingFocus.delete(jobId)
  showAgentRun(run)
}

export async function reloadNotes(jobId: string): Promise<void> {
  const inspector = byId("selectionInspector")
  // The empty composer has the keyboard most of the time, and nobody is typing in it.
  const typing = ':is(input, textarea, select):focus:not([data-zr="note-input"]:placeholder-shown)'
  if (inspector.querySelector(typing)) return reloadAfterTyping(inspector, jobId)
  const read = ++notesRead
  // After a failure the next event reads again.
  const review = await api<ReviewResponse>(workRoute(jobId, "/review")).catch(() => null)
  if (!review || read !== notesRead || !page.currentJob || !isOpen(jobId)) return
  page.selectionEditor?.setNotes(review.notes, review)
  page.live?.setNotes(review.notes)
  updateProjectStatus(page.currentJob, { refreshReview: false })
  renderJobs()
}

function reloadAfterTyping(inspector: HTMLElement, jobId: string): void {
  if (notesWaitFor === jobId) return
  notesWaitFor = jobId
  const reload = () => {
    notesWaitFor = undefined
    if (isOpen(jobId)) void reloadNotes(jobId)
  }
  inspector.addEventListener("focusout", () => setTimeout(reload), { once: true })
}
