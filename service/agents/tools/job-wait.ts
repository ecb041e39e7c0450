import type { WaitOptions } from "../../tasks/terminal-job.ts"
import type { McpContext } from "../mcp/mcp-tool.ts"
import { checkedJob, waitView } from "./job-views.ts"

/** The work as the wait has left it, whichever session produces it. */
export async function waitForJob({ service }: McpContext, wait: Pick<WaitOptions, "jobId" | "timeoutMs" | "waitFor">) {
  const { job, ...flags } = await service.waitForTerminalJob({ ...wait, readJob: checkedJob })
  return waitView(job, service.eventsSince(0, job.id).at(-1), flags)
}
