// A change never takes the page away from somebody who is typing: it is offered in a notice instead.
import type { FocusEvent } from "../../contracts/work/job-event-types.ts"
import { t } from "../text/i18n.ts"

/**
 * Decides whether an automatic opening would disturb somebody who is typing, and builds the notice
 * that offers the opening instead. There is one notice at a time: a new one replaces the last, and
 * a click hands its request to `onOpen`. Showing a request also marks it as handled, so it is not
 * offered again while its stamp is remembered.
 */
const NOTICE_MS = 120_000
const MAX_STAMPS = 32

export type Focus = Partial<FocusEvent>
type NamedWork = { id: string; title?: string; originalName?: string }

export function automaticNavigationBlocked({
  dirty = false,
  draftPending = false,
  doc = document,
}: {
  dirty?: boolean
  draftPending?: boolean
  doc?: Document
} = {}): boolean {
  if (dirty || draftPending) return true
  const field = doc.activeElement as HTMLInputElement | null
  if (!field?.matches('input, textarea, select, [contenteditable="true"]')) return false
  // An editable element has no `value`, so its text counts. An empty field, or one with only
  // spaces, does not block.
  return (field.value ?? field.textContent)?.trim() !== ""
}

interface PreviewNoticeOptions {
  onOpen: (jobId: string, focus: Focus) => unknown
  doc?: Document
  getHost?: () => HTMLElement | null | undefined
  timers?: { setTimeout(run: () => void, ms: number): unknown; clearTimeout(timer: never): void }
  now?: () => number
}

export function createPreviewNotice(options: PreviewNoticeOptions) {
  const { onOpen, doc = document, getHost, timers = globalThis, now = Date.now } = options
  const handled = new Map<string, Set<unknown>>()
  let active: { jobId: string; focus: Focus; expires: number; timer: unknown } | null = null

  const notice = doc.createElement("div")
  notice.id = "agentPreviewNotice"
  notice.className = "notice preview-notice"
  notice.hidden = true
  notice.dataset.zr = "agent.preview-ready"
  notice.setAttribute("role", "status")
  notice.setAttribute("aria-live", "polite")
  const button = doc.createElement("button")
  button.type = "button"
  button.className = "secondary small"
  notice.append(button)
  button.addEventListener("click", () => {
    // `dismiss` clears `active`, so it is read first.
    const shown = active
    dismiss()
    if (shown && now() < shown.expires) onOpen(shown.jobId, shown.focus)
  })

  // A focus without a time is known by its object, so an equal copy counts as new.
  const stampOf = (focus: Focus) => focus.at ?? focus
  const hasHandled = (jobId: string, focus: Focus) => handled.get(jobId)?.has(stampOf(focus)) === true

  function markHandled(jobId: string, focus: Focus): void {
    const stamps = handled.get(jobId) ?? new Set()
    handled.set(jobId, stamps.add(stampOf(focus)))
    // A set keeps the order of insertion, so the 33rd stamp pushes out the oldest.
    if (stamps.size > MAX_STAMPS) stamps.delete(stamps.values().next().value)
  }

  function dismiss(jobId?: string): void {
    // With an id, only the notice of that work goes; without one, whichever is shown.
    if (jobId && active?.jobId !== jobId) return
    if (active) timers.clearTimeout(active.timer as never)
    active = null
    notice.hidden = true
  }

  function show(job: NamedWork, focus: Focus): void {
    if (hasHandled(job.id, focus)) return
    markHandled(job.id, focus)
    dismiss()
    button.textContent = t("app.mainAgentPreviewReady", { title: job.title || job.originalName || t("app.nvTitle") })
    const host = getHost?.() ?? doc.body
    host.append(notice)
    // A closed dialog would hide the notice with it, so it moves to the body, unless another host
    // has taken it since.
    const leaveHost = () => notice.parentNode === host && doc.body.append(notice)
    if (host !== doc.body) host.addEventListener("close", leaveHost, { once: true })
    notice.hidden = false
    active = { jobId: job.id, focus, expires: now() + NOTICE_MS, timer: timers.setTimeout(() => dismiss(), NOTICE_MS) }
  }

  return { show, dismiss, hasHandled, markHandled }
}
