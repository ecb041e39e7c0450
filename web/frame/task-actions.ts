// What the buttons of a task card do.
import { showAgentRun } from "../agents/agent-host.ts"
import { CONNECT_CODES } from "../agents/agent-run-text.ts"
import { byId } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { page } from "../page.ts"
import { type TaskCard, viewTarget } from "../progress/task-dock.ts"
import { refresh } from "../refresh.ts"
import { openedWork } from "../session/session.ts"
import { workRoute } from "../session/work-record.ts"
import { selectJob } from "../work/open-work.ts"
import { focusSeconds } from "../work/returning.ts"
import { stopLive } from "../work/work-player.ts"

export async function openTaskCard(card: TaskCard): Promise<void> {
  const { jobId, focus, autoplay } = viewTarget(card)
  if (autoplay) {
    const seconds = await focusSeconds(jobId, focus)
    // Not before the user has agreed to leave their edits. Only a player that starts claims the request.
    const beforePresent = () => {
      const work = openedWork()
      if (work?.id === jobId) stopLive(work)
      page.liveDeepLink = jobId
      page.liveDeepLinkSeconds = seconds ?? null
    }
    await selectJob(jobId, { startSeconds: seconds, beforePresent })
    return
  }
  if (!(await selectJob(jobId)) || card.action?.type !== "open-video") return
  byId<HTMLDetailsElement>("workExportPanel").open = true
  byId("downloadVideo").focus()
}

export async function retryTaskCard(card: TaskCard): Promise<void> {
  const { type, jobId } = card.retry ?? {}
  if (!jobId) return
  try {
    if (type === "agent") await retryAgent(jobId)
    else if (type === "compile") await jsonPost(workRoute(jobId, "/render"), { compileOnly: true }).then(refresh)
    else await selectJob(jobId)
  } catch (error) {
    const { code = "", message } = error as Error & { code?: string }
    // The work's inspector offers to connect the agent; a work that does not open leaves the first failure to tell.
    if (CONNECT_CODES.includes(code)) await selectJob(jobId).catch(() => false)
    toast(message)
  }
}

async function retryAgent(jobId: string): Promise<void> {
  const { run } = await jsonPost<{ run?: AgentRun }>(workRoute(jobId, "/agent-run"), {})
  if (run) showAgentRun(run)
}
