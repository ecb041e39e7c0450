// What the page does with news of the service: every state that is read, and every event.

import type { ReviewResponse } from "../../contracts/notes/review-note.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { FocusEvent, JobEvent } from "../../contracts/work/job-event-types.ts"
import { showAgentRun } from "../agents/agent-host.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { expectPresentation } from "../common/presentation.ts"
import { report } from "../common/toast.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { showWorkspace, updateHomeAction } from "../home/create-view.ts"
import { library } from "../library/library-host.ts"
import { htmlPreview } from "../outside/html-host.ts"
import { page, tell } from "../page.ts"
import { updateStoryboardWait } from "../progress/storyboard-wait.ts"
import { scheduleEventRefresh } from "../refresh.ts"
import { isOpen, openedWork, type WorkSession } from "../session/session.ts"
import { workRoute } from "../session/work-record.ts"
import { updateSampleLanguage } from "../settings/settings-dialog.ts"
import { applyChannelVisibility } from "../views.ts"
import { followOpenWork } from "../work/follow-work.ts"
import { automaticPreviewBlocked, jumpToFocus, openRequestedPreview, previewNotice } from "../work/returning.ts"

/** The work whose notes are read again once nobody types in them. */
let notesWaitFor: WorkSession | undefined

export function showState(): void {
  tell("accounts")
  updateSampleLanguage()
  if (page.state) library?.setState(page.state)
  applyChannelVisibility()
  showWorkspace()
  updateHomeAction()
  tell("works")
  updateStoryboardWait()
}

/**
 * Stored requests to open a preview go first, and if one is taken up, nothing else happens. The
 * open work is looked up only after that wait, because the user may have changed it meanwhile. A
 * work that is gone from the list, or a state that is no longer the newest, is not followed.
 */
export async function takeState(requests: typeof page.pendingFocus, isNewest: () => boolean): Promise<void> {
  showState()
  if (await openRequestedPreview(requests)) return
  const work = openedWork()
  const fresh: JobRecord | undefined = page.state?.jobs.find(({ id }) => id === work?.id)
  if (work && fresh && isNewest()) await followOpenWork(work, fresh, requests.get(work.id))
}

export function onJobEvent(event: JobEvent): void {
  const work = openedWork()
  if (event.type === "focus") onFocus(event)
  else if (event.type === "job-updated") scheduleEventRefresh()
  else if (event.type === "agent-run") onAgentRun(event.jobId, event.run as AgentRun | undefined)
  else if (work?.id === event.jobId) void reloadNotes(work)
  else if (htmlPreview?.currentId === event.jobId) htmlPreview.reloadNotes()
}

/** The newest request to open wins, whichever page it is for. */
function dropOpenings(): void {
  previewNotice().dismiss()
  // Only requests to open are removed; a focus that merely waits for its work stays.
  for (const [jobId, { openPreview }] of page.pendingFocus) if (openPreview) page.pendingFocus.delete(jobId)
}

function jump(focus: FocusEvent): void {
  const work = openedWork()
  // A focus for a work that isn't open is dropped here, not kept for later.
  if (work?.id === focus.jobId) jumpToFocus(work, focus).catch(report)
}

/**
 * The order of the checks matters. Replies and openings elsewhere are settled before the page asks
 * whether it is visible, and a request that was already handled returns before it could clear the
 * waiting ones.
 */
function onFocus(focus: FocusEvent): void {
  const { jobId, openPreview, requestId, atSeconds } = focus
  if (focus.sourceRefresh) return
  if (focus.reviewReply) {
    followReply(focus)
    return
  }
  if (focus.elsewhere) {
    dropOpenings()
    return
  }
  if (focus.inView && document.hidden) return
  if (openPreview) {
    if (previewNotice().hasHandled(jobId, focus)) return
    // The newest request to open wins.
    previewNotice().dismiss()
    // Every waiting focus goes, not only the openings, so the request stored below is the only one
    // left.
    page.pendingFocus.clear()
  } else if (typeof requestId === "string") {
    // Noted before the jump below, so that the expectation is already in place when the second is
    // reached.
    expectPresentation({ jobId, requestId, seconds: Number.isFinite(atSeconds) ? atSeconds : undefined })
  }
  // What can't be shown yet waits in the map, by work, and a later focus for the same work
  // replaces it. The rest is shown at once.
  if (focus.afterCompile || openPreview || !isOpen(jobId)) page.pendingFocus.set(jobId, focus)
  else jump(focus)
  if (openPreview) scheduleEventRefresh()
}

/** A reply suggests a second: now or never, and only in the work that is being watched. */
function followReply(focus: FocusEvent): void {
  const live = openedWork()?.live
  // Nothing moves under a user who is scrubbing, or while automatic previews are blocked. The
  // reply isn't stored, so its second is simply passed over.
  if (automaticPreviewBlocked() || live?.scrubbing) return
  if (htmlPreview?.currentId === focus.jobId) {
    if (Number.isFinite(focus.atSeconds)) htmlPreview.seekTo(focus.atSeconds as number)
  } else if (live || !byId("previewVideo").hidden) jump(focus)
}

function onAgentRun(jobId: string, run: AgentRun | undefined): void {
  if (!run) return
  // The result of an undone run is no longer there to be shown, so its waiting focus goes too.
  if (run.status === "undone") page.pendingFocus.delete(jobId)
  showAgentRun(run)
}

export async function reloadNotes(work: WorkSession): Promise<void> {
  const inspector = byId("selectionInspector")
  // The empty composer has the keyboard most of the time, and nobody is typing in it.
  const typing = ':is(input, textarea, select):focus:not([data-zr="note-input"]:placeholder-shown)'
  // New notes would redraw the fields under the user's hands, so the read is put off until the
  // focus leaves.
  if (inspector.querySelector(typing)) return reloadAfterTyping(inspector, work)
  // After a failure the next event reads again.
  const signal = work.nextNotesRead()
  // A failed or aborted read gives null, and the notes on show stay as they are.
  const review = await api<ReviewResponse>(workRoute(work.id, "/review"), { signal }).catch(() => null)
  if (!review) return
  work.selectionEditor?.setNotes(review.notes, review)
  work.live?.setNotes(review.notes)
  work.show({ refreshReview: false })
  tell("works")
}

function reloadAfterTyping(inspector: HTMLElement, work: WorkSession): void {
  // Many events may arrive during one spell of typing; a single listener serves them all.
  if (notesWaitFor === work) return
  notesWaitFor = work
  const reload = () => {
    // Cleared before the read, because reloadNotes may find the user typing in the next field and
    // has to be able to wait again.
    notesWaitFor = undefined
    if (!work.signal.aborted) void reloadNotes(work)
  }
  // The focus is still on its way during focusout. The timeout lets it arrive, so that a step from
  // one field to the next counts as typing. The signal removes the listener with the work, and the
  // check in reload covers a timer that is already running.
  inspector.addEventListener("focusout", () => setTimeout(reload), { once: true, signal: work.signal })
}
