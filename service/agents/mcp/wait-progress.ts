// While an agent waits for a work, its client hears how far the work has come.
import type { ProgressNotification, ProgressToken } from "@modelcontextprotocol/sdk/types.js"
import type { ProgressEstimate } from "../../../contracts/work/job.ts"
import type { TaskEvent } from "../../tasks/job-service.ts"
import { checkedJob } from "../tools/job-views.ts"
import type { McpContext } from "./mcp-tool.ts"

/**
 * Sends progress notifications for one job while a tool call waits for it. `withProgress`
 * subscribes to the service's events, reports the present state, runs the handler and ends the
 * subscription when that is done. Reports queue on one promise per wait, so they leave in order
 * and before the answer. The times of the last reports are shared by all waits of one
 * `createWaitProgress`, keyed by job and token.
 */
export type Notify = (notification: ProgressNotification) => Promise<void>
type Wait = { jobId: string; token: ProgressToken; notify: Notify }

const QUIET_MS = 2000

export function createWaitProgress(service: McpContext["service"]) {
  const lastSent = new Map<string, { at: number; stage: string }>()

  async function report({ jobId, token, notify }: Wait, event?: TaskEvent): Promise<void> {
    const job = await checkedJob(jobId)
    const progress: Partial<ProgressEstimate> = event?.progress ?? job.progressEstimate ?? {}
    const percent = typeof job.progress === "number" ? job.progress : 0
    const stage = progress.stage || job.stage || job.status
    // A missing or unreadable estimate counts as 0, and a negative one is raised to 0.
    const eta = Math.max(0, Number(progress.etaSeconds) || 0)

    const key = `${jobId}:${token}`
    const last = lastSent.get(key)
    // Only progress events within the same stage are held back. At 0, 500 and 2100 ms the first
    // and third go out; the second leaves the stored time alone.
    if (event?.type === "progress" && last?.stage === stage && Date.now() - last.at < QUIET_MS) return
    lastSent.set(key, { at: Date.now(), stage })
    const message = `${event?.message || stage} · ${percent}% · 预计剩余 ${eta} 秒`
    const params = { progressToken: token, progress: percent, total: 100, message }
    await notify({ method: "notifications/progress", params })
  }

  return async function withProgress(wait: Wait, handle: () => unknown): Promise<unknown> {
    // One after another, and all before the answer: after it the client no longer knows the token.
    let sent = Promise.resolve()
    const send = (event?: TaskEvent) => {
      // The catch keeps a failed notification from stopping later ones or the wait itself.
      sent = sent.then(() => report(wait, event)).catch(() => {})
    }
    // Subscribed before the first report, so that no event falls between the two.
    const unsubscribe = service.subscribe(event => {
      if (event.jobId === wait.jobId) send(event)
    })
    try {
      send()
      await sent
      return await handle()
    } finally {
      // Unsubscribing first means nothing more joins the queue, so the await below covers the last
      // report, also when the handler throws.
      unsubscribe()
      await sent
    }
  }
}
