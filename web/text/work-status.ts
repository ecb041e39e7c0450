// How a work's state reads, the same in its header, in the sidebar and in the task dock.
import type { JobRecord } from "../../contracts/work/job.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { workInterruptionLabels } from "../../contracts/work/work-status.ts"
import { canTryAgain, localizedStage } from "./error-text.ts"
import { formatNumber, t } from "./i18n.ts"

export { isStoryboardValidationFailure } from "../../contracts/work/environment-errors.ts"
/**
 * These labels are worked out once, as the module loads, and stay constants from then on. A
 * language chosen later reaches them only when the page loads again.
 */
export const { INTERRUPTED_WORK_LABEL, CONNECTION_INTERRUPTED_NOTE, RESTART_WORK_LABEL } = workInterruptionLabels(t)

type Work = Partial<JobRecord>
type WorkState = "queued" | "running" | "failed" | "cancelled" | "awaiting-agent" | "ready" | "idle"
/**
 * Both flags follow from the state and are never true together. For "ready", "idle" and
 * "awaiting-agent" both are false.
 */
type WorkStatus = { state: WorkState; label: string; terminal: boolean; working: boolean }

/**
 * Facts about the work that its own record may not hold, such as a place in the queue or a task.
 * They can change the result while the record stays the same.
 */
interface StatusOptions {
  notes?: readonly { status?: string }[]
  queued?: boolean
  task?: { running?: boolean }
  stageText?: string
}

/** "processing" is what older records say. */
const isRunning = ({ status }: Work) => ["running", "processing"].includes(status ?? "")
/**
 * Empty parts drop out before joining, so the separator stands only between two texts that are
 * really there. With no text at all the result is empty.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(t("common.separator"))
const runtimeErrors = ({ verification }: Work) => verification?.runtimeErrors?.length ?? 0

/**
 * The final states answer first and leave out the verification. Only an interrupted work still
 * prefers the caller's stageText; a cancelled or failed one ignores it. Otherwise progress of the
 * self-review comes before stageText, and stageText before the stage in the record, with the state
 * of the check added behind.
 */
export function workStageLabel(work: Work, stageText?: string): string {
  if (work.status === "interrupted") return stageText || localizedStage(work) || t("status.interrupted")
  if (work.status === "cancelled") return t("errors.stage_cancelled")
  if (work.status === "error") return localizedStage(work) || t("app.sidebarError")
  return joined(selfReviewPart(work) || stageText || stagePart(work), verificationPart(work))
}

function selfReviewPart({ reviewProgress }: Work): string {
  const { current = 0, total = 0 } = reviewProgress ?? {}
  // A missing progress counts as 0 of 0 and fails at current < 1. 2 of 5 is shown, while 6 of 5 or
  // 1 of 0 gives an empty text, so the caller falls back to the ordinary stage.
  if (!Number.isInteger(current) || !Number.isInteger(total) || current < 1 || current > total) return ""
  return t("app.workSelfReviewProgress", { current: formatNumber(current), total: formatNumber(total) })
}

function stagePart(work: Work): string {
  if (work.narrationUpdatePending) return t("status.narrationPending")
  // A stage key in the record is more exact than the estimate, so the estimate counts only while
  // the work runs without such a key.
  const drafts = isRunning(work) && !work.stageKey && work.progressEstimate?.stage === "storyboard"
  return drafts ? t("errors.stage_drafting") : localizedStage(work)
}

function verificationPart(work: Work): string {
  const status = work.verification?.status
  if (status === "pending" || status === "running") return t("status.checking")
  if (status !== "passed" && status !== "failed") return ""
  // A passed check that still lists runtime errors reads as a failure with their count. The same
  // rule makes deriveWorkStatus return "failed" for it.
  return status === "passed" && !runtimeErrors(work) ? t("status.checkPassed") : checkFailure(work)
}

function checkFailure(work: Work): string {
  const count = runtimeErrors(work)
  return count ? t("status.runtimeErrors", { count }) : t("status.checkIncomplete")
}

/**
 * The first matching line wins, so the order is the rule: a waiting task, then cancelled, failed
 * or interrupted, then running, queued, a failed check, waiting notes, and at last ready or idle.
 * Moving a line changes what a work reads as when several of them hold.
 */
export function deriveWorkStatus(work: Work, { notes, queued, task, stageText }: StatusOptions = {}): WorkStatus {
  const status = (state: WorkState, label: string) => ({
    state,
    label,
    terminal: state === "failed" || state === "cancelled",
    working: state === "queued" || state === "running",
  })
  // A retry keeps the earlier failure in its record until its worker starts.
  if (task?.running === false) return status("queued", t("app.sidebarQueued"))
  // This stands before the queued test, so a cancelled work whose id is still in the queue does
  // not read as waiting.
  if (work.status === "cancelled") return status("cancelled", workStageLabel(work))
  // The stage of a failed work offers another try.
  if (work.status === "error" && !canTryAgain(work.errorDetail)) return status("failed", t("app.sidebarError"))
  // stageText is left out here, so what the caller says about the stage cannot replace the failure
  // or interruption in the record.
  if (work.status === "error" || work.status === "interrupted") return status("failed", workStageLabel(work))
  const stage = workStageLabel(work, stageText)
  if (isRunning(work)) return status("running", stage)
  if (queued || work.status === "queued") return status("queued", stage)
  // Findings count only once the work neither runs nor waits, since a new run may replace them.
  // They come before the notes: a failed check is shown even if notes wait for the agent.
  if (work.verification?.status === "failed" || runtimeErrors(work)) return status("failed", checkFailure(work))
  if (notes?.some(note => note.status === "queued")) return status("awaiting-agent", t("status.notesSavedHandoff"))
  return status(work.status === "compiled" || work.status === "done" ? "ready" : "idle", stage)
}

export function queuedWorkLabel(work: Work, state: { queued?: readonly string[]; jobs?: readonly Work[] }): string {
  const { queued = [], jobs = [] } = state
  // An id that is not in the queue gives -1, which Math.max turns into 0, so nothing is ahead. A
  // bare -1 would make slice take all but the last entry. For the queue a, b, c and the work c,
  // ahead is a and b; if b is hidden, the count is 1.
  const ahead = queued.slice(0, Math.max(0, queued.indexOf(work.id ?? "")))
  const count = jobs.filter(job => ahead.includes(job.id ?? "") && !job.hidden && job.origin !== "sample-prep").length
  return count ? t("status.queuedAhead", { count }) : t("status.startProduction")
}

export function htmlWorkTypeLabel(work: Work): string {
  if (workKind(work) !== "external-html") return ""
  const { sourceHtml, report } = work
  return t(sourceHtml?.hyperframes || report?.hyperframes ? "live.hyperframesProjectType" : "live.htmlProjectType")
}

function statusMark(state: WorkState): string {
  if (state === "ready") return `${t("app.sidebarReady")} ✓`
  if (state === "failed") return `${t("app.sidebarError")} !`
  if (state === "cancelled") return t("dock.cancelled")
  if (state === "awaiting-agent") return t("editor.queuedStore")
  return t(state === "queued" ? "app.sidebarQueued" : "app.sidebarWorking")
}

interface CardOptions extends StatusOptions {
  document: Document
  title: string
  active?: boolean
  onSelect(id: string): unknown
  onRestart(id: string): unknown
}

export function recentWorkCard(work: Work & { id: string }, options: CardOptions): HTMLElement {
  const { document, title, active = false } = options
  const make = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, attributes: Record<string, string>, text = "") => {
    const made = document.createElement(tag)
    for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value)
    made.textContent = text
    return made
  }
  const { state, label } = deriveWorkStatus(work, options)
  // The row shows only the short mark of the state; the full label goes into the tooltips and the
  // description for screen readers.
  const description = joined(htmlWorkTypeLabel(work), label)
  const row = make("div", { class: "job-row", "data-state": state })
  const select = make("button", {
    type: "button",
    class: active ? "job-item active" : "job-item",
    "data-id": work.id,
    title: `${title} — ${description}`,
    "aria-current": active ? "page" : "false",
    "aria-description": description,
  })
  select.append(
    make("span", { class: "job-title clip" }, title),
    make("span", { class: "job-status clip", title: description }, statusMark(state)),
  )
  select.addEventListener("click", () => options.onSelect(work.id))
  row.append(select)
  // The derived state calls an interrupted work "failed" like others, so the restart button
  // depends on the status in the record itself.
  if (work.status !== "interrupted") return row

  const named = { type: "button", class: "secondary job-restart", "aria-label": t("status.restartWork", { title }) }
  const restart = make("button", named, RESTART_WORK_LABEL)
  // The button stays disabled until onRestart settles, so a second click starts nothing. The
  // finally block enables it again after a failure too, and the user can try once more.
  restart.addEventListener("click", async () => {
    if (restart.disabled) return
    restart.disabled = true
    try {
      await options.onRestart(work.id)
    } finally {
      restart.disabled = false
    }
  })
  row.append(restart)
  return row
}
