// The picture before an agent's change and the one after it, in the same player.
import { agentComparisonContext, agentComparisonKey, createAgentComparison } from "../../agents/agent-compare.ts"
import { byId } from "../../common/elements.ts"
import { toast } from "../../common/toast.ts"
import { type OpenWork, page } from "../../page.ts"
import { t } from "../../text/i18n.ts"

// Even reaching for the storage may throw, so it is reached for only inside the controller's guards.
const comparison = createAgentComparison({
  storage: { getItem: key => localStorage.getItem(key), setItem: (key, value) => localStorage.setItem(key, value) },
})

const context = () => ({ jobId: page.currentJob?.id, live: page.live, active: !byId("projectView").hidden })
const returnToPresent = () => comparison.restore(page.live).catch(error => toast(error.message))

export function updateCompare(job: OpenWork | null): void {
  const group = document.getElementById("liveCompare")
  if (!group) return
  const holds = agentComparisonContext(job, context())
  group.hidden = !comparison.visible(job, context())
  byId("previousVersionButton").hidden = !(holds && job?.verification?.status === "failed" && agentComparisonKey(job))
  if (group.hidden) {
    if (holds) void returnToPresent()
    return
  }
  const before = page.live?.viewing === "before"
  byId("liveCompareBefore").ariaPressed = String(before)
  byId("liveCompareAfter").ariaPressed = String(!before)
  byId("liveCompareNote").textContent = before ? t("live.compareBeforeNote") : ""
}

export async function showVersion(before: boolean): Promise<void> {
  const { currentJob: job, live } = page
  if (!live || !agentComparisonContext(job, context()) || (before && !agentComparisonKey(job))) return
  if (before) comparison.reveal(job)
  try {
    const result = await live.refresh(before ? { version: job?.beforeRef?.ref } : undefined)
    if (result === "reopen") toast(t("live.compareUnavailable"))
  } catch (error) {
    const { status, message } = error as Error & { status?: number }
    toast(before && status === 404 ? t("live.compareMissing") : message)
  }
  updateCompare(page.currentJob)
}

export async function closeCompare(): Promise<void> {
  const job = page.currentJob
  if (!agentComparisonContext(job, context())) return
  comparison.dismiss(job)
  updateCompare(job)
  await returnToPresent()
}

export function installCompare(): void {
  byId("liveCompareBefore").addEventListener("click", () => showVersion(true))
  byId("previousVersionButton").addEventListener("click", () => showVersion(true))
  byId("liveCompareAfter").addEventListener("click", () => showVersion(false))
  byId("liveCompareClose").addEventListener("click", closeCompare)
}
