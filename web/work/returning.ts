// Returning to the changed second: what the page does with a request to open a work there.
import type { TimelineIndex } from "../../contracts/timeline-index.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { expectPresentation, pendingPresentation, supersedePresentation } from "../common/presentation.ts"
import { toast } from "../common/toast.ts"
import { type OpenWork, page } from "../page.ts"
import { selectJob } from "./open-work.ts"
import { automaticNavigationBlocked, createPreviewNotice, type Focus } from "./preview-navigation.ts"
import { updateCompare } from "./versions/compare.ts"
import { launchLive, stopLive } from "./work-player.ts"
import { hasStopped, isOpen, pictureAvailable, pictureSound, workRoute } from "./work-record.ts"
import { loadReview, seekTo } from "./work-review.ts"

type Requests = ReadonlyMap<string, Focus>
type Work = NonNullable<typeof page.state>["jobs"][number]

/** Those that the user is opening from the notice right now; automatic passes leave them alone. */
const explicitRequests = new Set<Focus>()
let notice: ReturnType<typeof createPreviewNotice> | undefined
let serving: Promise<boolean> | undefined

export const automaticPreviewBlocked = () => automaticNavigationBlocked({ dirty: page.dirty })

export function previewNotice() {
  notice ??= createPreviewNotice({
    onOpen: openFromNotice,
    getHost: () =>
      document.querySelector<HTMLElement>("dialog[open]") ?? (byId("projectView").hidden ? null : byId("workAlerts")),
  })
  return notice
}

async function openFromNotice(jobId: string, focus: Focus): Promise<void> {
  page.pendingFocus.set(jobId, focus)
  explicitRequests.add(focus)
  try {
    await openRequestedPreview(new Map([[jobId, focus]]), { userRequested: true })
  } catch (error) {
    dropFocus(jobId, focus)
    toast((error as Error).message)
  } finally {
    explicitRequests.delete(focus)
  }
}

function dropFocus(jobId: string, focus: Focus | undefined): void {
  if (page.pendingFocus.get(jobId) === focus) page.pendingFocus.delete(jobId)
}

export async function focusSeconds(jobId: string, focus?: Focus | null): Promise<number | undefined> {
  if (Number.isFinite(focus?.atSeconds)) return focus?.atSeconds
  if (!focus?.sceneId) return undefined
  const index = await api<TimelineIndex>(workRoute(jobId, "/timeline")).catch(() => null)
  return index?.scenes.find(({ id }) => id === focus.sceneId)?.start ?? 0
}

export async function jumpToFocus(jobId: string, focus: Focus): Promise<void> {
  const seconds = await focusSeconds(jobId, focus)
  if (seconds !== undefined && isOpen(jobId)) seekTo(seconds)
}

/**
 * One pass at a time. A compile raises several events, and the state read of the second would otherwise overtake the
 * opening that the first has begun, which would then decline a request that nobody refused.
 */
export async function openRequestedPreview(requests: Requests, { userRequested = false } = {}): Promise<boolean> {
  while (serving) await serving.catch(() => false)
  serving = serveFirst(requests, userRequested).finally(() => {
    serving = undefined
  })
  return serving
}

async function serveFirst(requests: Requests, userRequested: boolean): Promise<boolean> {
  for (const [jobId, focus] of requests) {
    const request = requestOf(jobId, focus, userRequested)
    if (!focus.openPreview || !request.owned()) continue
    const job = page.state?.jobs.find(({ id }) => id === jobId)
    if (job && !hasStopped(job) && !pictureAvailable(job) && !compiledSince(job, focus)) continue
    if (!job || !pictureSound(job)) dropFocus(jobId, focus)
    else if (!request.deferred(job)) return serve(job, request)
  }
  return false
}

/** Its task takes a while longer to leave the queue, and nothing tells the page when it has. */
const compiledSince = ({ status, compiledAt }: Work, { at }: Focus) =>
  status === "compiled" && Date.parse(compiledAt ?? "") > Date.parse(at ?? "")

function requestOf(jobId: string, focus: Focus, userRequested: boolean) {
  const owned = () => page.pendingFocus.get(jobId) === focus && (userRequested || !explicitRequests.has(focus))
  const editing = () => !userRequested && automaticPreviewBlocked()
  function deferred(job: Work): boolean {
    if (!owned() || !editing()) return false
    previewNotice().show(job, focus)
    dropFocus(jobId, focus)
    return true
  }
  return { focus, userRequested, owned, editing, deferred }
}

async function serve(job: Work, request: ReturnType<typeof requestOf>): Promise<boolean> {
  const { focus, owned } = request
  const { id } = job
  const seconds = (await focusSeconds(id, focus)) ?? 0
  if (!owned() || request.deferred(job)) return false

  if (!(await present(job, request, seconds))) {
    if (!owned() || request.deferred(job)) return false
    dropFocus(id, focus)
    if (focus.requestId && pendingPresentation(id)?.requestId === focus.requestId) supersedePresentation(id)
    return false
  }
  if (!owned()) return false
  dropFocus(id, focus)
  previewNotice().markHandled(id, focus)
  previewNotice().dismiss(id)
  return true
}

async function present(job: Work, request: ReturnType<typeof requestOf>, seconds: number): Promise<boolean> {
  const { focus, owned, editing, userRequested } = request
  const { id } = job
  const noteId = focus.noteIds?.[0]
  const accept = (fresh: OpenWork) => owned() && !editing() && pictureSound(fresh)
  const beforePresent = () => {
    expectPresentation({ jobId: id, requestId: focus.requestId, seconds })
    if (job.kind !== "external-html") page.deepLinkNote = noteId ?? null
  }
  const opening = { accept, automatic: !userRequested, beforePresent, noteId }
  const shown = isOpen(id) && page.live && !byId("projectView").hidden

  if (focus.previewSeek && shown) {
    beforePresent()
    seekTo(seconds)
    if (page.deepLinkNote && page.currentJob) void loadReview(page.currentJob)
    return true
  }
  if (focus.previewSeek) {
    if (isOpen(id)) stopLive()
    return selectJob(id, { ...opening, startSeconds: seconds, autoplay: false })
  }
  if (isOpen(id) && page.live) {
    if (!(await selectJob(id, opening)) || !page.currentJob || !accept(page.currentJob)) return false
    return hotUpdateLive(id, { focus, ownsRequest: owned })
  }
  // A player that is still starting would not claim the request.
  if (isOpen(id)) stopLive()
  page.liveDeepLink = id
  page.liveDeepLinkSeconds = seconds
  const opened = await selectJob(id, { ...opening, startSeconds: seconds })
  if (!opened && page.liveDeepLink === id && owned()) page.liveDeepLink = page.liveDeepLinkSeconds = null
  return opened
}

export async function hotUpdateLive(
  jobId: string,
  request: { focus?: Focus; ownsRequest?: () => boolean } = { focus: page.pendingFocus.get(jobId) },
): Promise<boolean> {
  const { ownsRequest } = request
  const focus = "focus" in request ? request.focus : page.pendingFocus.get(jobId)
  const { live } = page
  const current = () => isOpen(jobId) && page.live === live && (ownsRequest?.() ?? true)
  const possible = () =>
    current() && page.currentJob && pictureSound(page.currentJob) && page.pendingFocus.get(jobId) === focus
  if (!live || !possible()) return false
  const target = focus && focus.openPreview !== false ? await focusSeconds(jobId, focus) : undefined
  if (!possible()) return false
  if (!ownsRequest) dropFocus(jobId, focus)

  const source = page.currentJob?.externalSource
  const unaimed = source && source.mode !== "copied" ? { pauseOnChange: true } : {}
  try {
    const result = await live.refresh(target === undefined ? unaimed : { seconds: target, playFocus: true })
    if (!current() || !page.currentJob) return false
    if (result === "reopen") {
      stopLive()
      await launchLive(page.currentJob, {
        startSeconds: target ?? live.currentTime,
        autoplay: target === undefined && !live.paused,
        preferSound: !live.muted,
        focusPlayback: target !== undefined,
      })
    }
  } catch (error) {
    if (current()) toast((error as Error).message)
    return false
  }
  if (ownsRequest?.() === false) return false
  updateCompare(page.currentJob)
  return true
}
