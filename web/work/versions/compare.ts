// The picture before an agent's change and the one after it, in the same player.
import { agentComparisonContext, agentComparisonKey, createAgentComparison } from "../../agents/agent-compare.ts"
import { byId } from "../../common/elements.ts"
import { report, toast } from "../../common/toast.ts"
import { type WorkSession, whileOpen, withWork } from "../../session/session.ts"
import { t } from "../../text/i18n.ts"

// Even reaching for the storage may throw, so it is reached for only inside the controller's guards.
const comparison = createAgentComparison({
  storage: { getItem: key => localStorage.getItem(key), setItem: (key, value) => localStorage.setItem(key, value) },
})

/**
 * A work whose view is hidden counts as inactive, so the comparison can tell it from one on
 * screen.
 */
const context = ({ id, live }: WorkSession) => ({ jobId: id, live, active: !byId("projectView").hidden })
/**
 * A failure is reported here and not passed on, so a caller need not wait for the result.
 */
const returnToPresent = ({ live }: WorkSession) => comparison.restore(live).catch(report)

export function updateCompare(work: WorkSession): void {
  const { job, live } = work
  const group = document.getElementById("liveCompare")
  if (!group) return
  const holds = agentComparisonContext(job, context(work))
  group.hidden = !comparison.visible(job, context(work))
  // Set before the early return below, because this button is offered after a failed check even
  // where the group itself stays hidden.
  byId("previousVersionButton").hidden = !(holds && job.verification?.status === "failed" && agentComparisonKey(job))
  if (group.hidden) {
    // Without its buttons the user could not leave the older picture, so the player is taken back
    // to the present one.
    if (holds) void returnToPresent(work)
    return
  }
  const before = live?.viewing === "before"
  byId("liveCompareBefore").ariaPressed = String(before)
  byId("liveCompareAfter").ariaPressed = String(!before)
  byId("liveCompareNote").textContent = before ? t("live.compareBeforeNote") : ""
}

export async function showVersion(work: WorkSession, before: boolean): Promise<void> {
  const { job, live } = work
  // The older picture needs a key to compare by; the way back to the present does not.
  if (!live || !agentComparisonContext(job, context(work)) || (before && !agentComparisonKey(job))) return
  // The button for the previous version can be used while the group is hidden, and updateCompare
  // turns back to the present in that state, so the comparison is revealed first.
  if (before) comparison.reveal(job)
  try {
    const result = await whileOpen(work, live.refresh(before ? { version: job.beforeRef?.ref } : undefined))
    if (result === "reopen") toast(t("live.compareUnavailable"))
  } catch (error) {
    // A 404 means a missing version only if one was asked for. Every other error is reported
    // without that explanation.
    const isMissing = before && (error as { status?: number }).status === 404
    report(error as Error, isMissing ? () => t("live.compareMissing") : undefined)
  }
  // Reached after a failure too, so the buttons are drawn for what the player really shows.
  work.show({ refreshReview: false })
}

export async function closeCompare(work: WorkSession): Promise<void> {
  if (!agentComparisonContext(work.job, context(work))) return
  // Dismissed before the update, which asks the comparison whether it is still visible.
  comparison.dismiss(work.job)
  updateCompare(work)
  await returnToPresent(work)
}

export function installCompare(): void {
  const onButton = (id: string, action: (work: WorkSession) => unknown) =>
    byId(id).addEventListener("click", withWork(action))
  onButton("liveCompareBefore", work => showVersion(work, true))
  onButton("previousVersionButton", work => showVersion(work, true))
  onButton("liveCompareAfter", work => showVersion(work, false))
  onButton("liveCompareClose", closeCompare)
}
