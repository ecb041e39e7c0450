// Returning to the changed second: what the page does with a request to open a work there.
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { expectPresentation, pendingPresentation, supersedePresentation } from "../common/presentation.ts"
import { report, toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { isOpen, type OpenWork, openedWork, type WorkSession, whileOpen } from "../session/session.ts"
import { hasStopped, pictureAvailable, pictureSound, workRoute } from "../session/work-record.ts"
import { selectJob } from "./open-work.ts"
import { automaticNavigationBlocked, createPreviewNotice, type Focus } from "./preview-navigation.ts"
import { updateCompare } from "./versions/compare.ts"
import { launchLive, stopLive } from "./work-player.ts"
import { loadReview } from "./work-review.ts"
import { seekTo } from "./work-seek.ts"

/**
 * Takes the waiting requests in `page.pendingFocus` and brings the page to the place each one
 * names. A pass picks the first request that can be served, works out its second, opens or updates
 * the work, and then removes the request. A request counts only while the map still holds that
 * very object, so this is tested again after waits, and a newer focus for the same work makes the
 * older one give up. If the user is typing, an automatic request becomes a notice, and a click on
 * it comes back here as the user's own.
 */
type Requests = ReadonlyMap<string, Focus>
type Work = NonNullable<typeof page.state>["jobs"][number]

/** Those that the user is opening from the notice right now; automatic passes leave them alone. */
const explicitRequests = new Set<Focus>()
let notice: ReturnType<typeof createPreviewNotice> | undefined
let serving: Promise<boolean> | undefined

export const automaticPreviewBlocked = () => automaticNavigationBlocked({ dirty: openedWork()?.dirty })

export function previewNotice() {
  notice ??= createPreviewNotice({
    onOpen: openFromNotice,
    // An open dialog comes first, as it lies over the rest. Null sends the notice to the body.
    getHost: () =>
      document.querySelector<HTMLElement>("dialog[open]") ?? (byId("projectView").hidden ? null : byId("workAlerts")),
  })
  return notice
}

async function openFromNotice(jobId: string, focus: Focus): Promise<void> {
  // Offering the notice dropped the request, and `owned` needs it back in the map.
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
  // Compared by object, so a newer focus for the same work survives.
  if (page.pendingFocus.get(jobId) === focus) page.pendingFocus.delete(jobId)
}

export async function focusSeconds(jobId: string, focus?: Focus | null): Promise<number | undefined> {
  // A given second wins over a scene. A scene gives its start, or 0 if the timeline cannot be read
  // or lacks it; undefined means that no place was asked for.
  if (Number.isFinite(focus?.atSeconds)) return focus?.atSeconds
  if (!focus?.sceneId) return undefined
  const index = await api<TimelineIndex>(workRoute(jobId, "/timeline")).catch(() => null)
  return index?.scenes.find(({ id }) => id === focus.sceneId)?.start ?? 0
}

export async function jumpToFocus(work: WorkSession, focus: Focus): Promise<void> {
  const seconds = await whileOpen(work, focusSeconds(work.id, focus))
  if (seconds !== undefined) seekTo(work, seconds)
}

/**
 * One pass at a time. A compile raises several events, and the state read of the second would otherwise overtake the
 * opening that the first has begun, which would then decline a request that nobody refused.
 */
export async function openRequestedPreview(requests: Requests, { userRequested = false } = {}): Promise<boolean> {
  // A loop, because several waiting passes wake together: the first of them sets `serving` again,
  // and the others must wait once more.
  while (serving) await serving.catch(() => false)
  serving = serveFirst(requests, userRequested).finally(() => {
    serving = undefined
  })
  return serving
}

async function serveFirst(requests: Requests, userRequested: boolean): Promise<boolean> {
  // At most one work is served in a pass. A request that became a notice lets the next have its
  // turn.
  for (const [jobId, focus] of requests) {
    const request = requestOf(jobId, focus, userRequested)
    if (!focus.openPreview || !request.owned()) continue
    const job = page.state?.jobs.find(({ id }) => id === jobId)
    // Still being made, so the request stays for a later pass. A missing date parses to NaN, which
    // compares as false and also means waiting.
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
  // True means that the request is now a notice and no longer waits. False also covers a request
  // that was lost, so callers test `owned` separately.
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
  // Without a place a film opens at its cover, and one that is open stays where it stands. A page has no cover.
  const standing = job.kind === "external-html" ? 0 : isOpen(id) ? openedWork()?.live?.currentTime : undefined
  const seconds = (await focusSeconds(id, focus)) ?? standing
  // Reading the timeline takes time, in which the user may have begun to type or a newer request
  // may have come.
  if (!owned() || request.deferred(job)) return false

  if (!(await present(job, request, seconds))) {
    if (!owned() || request.deferred(job)) return false
    dropFocus(id, focus)
    // Only the presentation of this request is given up, not one that another has announced since.
    if (focus.requestId && pendingPresentation(id)?.requestId === focus.requestId) supersedePresentation(id)
    return false
  }
  if (!owned()) return false
  dropFocus(id, focus)
  previewNotice().markHandled(id, focus)
  previewNotice().dismiss(id)
  return true
}

async function present(job: Work, request: ReturnType<typeof requestOf>, seconds?: number): Promise<boolean> {
  const { focus, owned, editing, userRequested } = request
  const { id } = job
  const noteId = focus.noteIds?.[0]
  // Runs on the record that was just read, so typing that began meanwhile still stops an automatic
  // opening.
  const accept = (fresh: OpenWork) => owned() && !editing() && pictureSound(fresh)
  const beforePresent = () => {
    expectPresentation({ jobId: id, requestId: focus.requestId, seconds })
    if (workKind(job) !== "external-html") page.deepLinkNote = noteId ?? null
  }
  const opening = { accept, automatic: !userRequested, beforePresent, noteId }
  const work = isOpen(id) ? openedWork() : undefined

  const isAimed = focus.atSeconds !== undefined || focus.sceneId !== undefined
  // A focus of only `atSeconds: 3` is aimed, so the changed stretch is played; with `previewSeek`,
  // or with no place at all, the player just stands there.
  const stands = Boolean(focus.previewSeek) || !isAimed
  if (stands && seconds !== undefined && work?.live && !byId("projectView").hidden) {
    beforePresent()
    seekTo(work, seconds)
    if (page.deepLinkNote) void loadReview(work)
    return true
  }
  if (stands) {
    // `selectJob` launches a player only where none has started, so the old one has to go first.
    if (work) stopLive(work)
    return selectJob(id, { ...opening, startSeconds: seconds, autoplay: false })
  }
  if (work?.live) {
    // This renews the record and keeps the player, which then takes up the change in place.
    if (!(await selectJob(id, opening)) || !accept(work.job)) return false
    return hotUpdateLive(work, { focus, ownsRequest: owned })
  }
  // A player that is still starting would not claim the request.
  if (work) stopLive(work)
  // Set before the opening, because presenting the work is what claims it. A failed opening takes
  // it back below, if it is still this one.
  page.liveDeepLink = id
  page.liveDeepLinkSeconds = seconds ?? null
  const opened = await selectJob(id, { ...opening, startSeconds: seconds })
  if (!opened && page.liveDeepLink === id && owned()) page.liveDeepLink = page.liveDeepLinkSeconds = null
  return opened
}

/** `ownsRequest`: whoever opened the work for this focus also takes it from the waiting ones. */
export async function hotUpdateLive(
  work: WorkSession,
  { focus, ownsRequest }: { focus: Focus | undefined; ownsRequest?: () => boolean },
): Promise<boolean> {
  const { id, live } = work
  // A player that was replaced during a wait must not be touched on behalf of the old one.
  const current = () => work.live === live && (ownsRequest?.() ?? true)
  const possible = () => current() && pictureSound(work.job) && page.pendingFocus.get(id) === focus
  if (!live || !possible()) return false
  const target = focus && focus.openPreview !== false ? await focusSeconds(id, focus) : undefined
  if (!possible()) return false
  // Without `ownsRequest` nobody else removes the request, so it is done here.
  if (!ownsRequest) dropFocus(id, focus)

  const { externalSource: source, beforeRef } = work.job
  // Whoever compares stays at the picture before the change: any rewrite of the record leads here.
  const version = live.viewing === "before" ? beforeRef?.ref : undefined
  const unaimed = { version, pauseOnChange: source ? source.mode !== "copied" : false }
  try {
    const result = await live.refresh(target === undefined ? unaimed : { seconds: target, playFocus: true })
    if (!current()) return false
    if (result === "reopen") {
      stopLive(work)
      // Without a target the new player carries on at the same second, playing or paused as
      // before. With one it starts there and plays the stretch.
      await launchLive(work, {
        startSeconds: target ?? live.currentTime,
        autoplay: target === undefined && !live.paused,
        preferSound: !live.muted,
        focusPlayback: target !== undefined,
      })
    }
  } catch (error) {
    // An error from a player that is no longer current concerns nobody, so it is not shown.
    if (current()) report(error as Error)
    return false
  }
  if (ownsRequest?.() === false) return false
  updateCompare(work)
  return true
}
