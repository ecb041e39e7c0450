// The compiles of a run, in the queue of the serving process like any other.
import { setTimeout as delay } from "node:timers/promises"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { RunCollaborators } from "./run-collaborators.ts"

const LOOK_AGAIN_MS = 25
/** A task reports its result a moment before its process has gone. */
const WIND_UP_MS = 5000

/** Ends at the limit whether or not the state has come: the step that follows then refuses in its own words. */
export async function waitWhile(isSo: () => boolean, limitMs: number): Promise<void> {
  const deadline = performance.now() + limitMs
  while (isSo() && performance.now() < deadline) await delay(LOOK_AGAIN_MS)
}

export type AgentChange = { beforeRef: string | null }

/** Answers once the compile is queued. `ended` gives the work as it is afterwards, or at the time limit. */
export async function startCompile(jobId: string, tools: RunCollaborators, change?: AgentChange) {
  const { service, compileTimeoutMs: timeoutMs } = tools
  const isHeld = () => service.queued.has(jobId)
  // The last words of the task before would be taken for this one's result.
  await waitWhile(isHeld, WIND_UP_MS)
  await tools.patchJob(jobId, { status: "queued", stage: "等待编译画面（不渲染视频）", progress: 0 })
  await service.enqueue(jobId, {
    fromStoryboard: true,
    compileOnly: true,
    ...(change && { agentChange: true, agentBeforeRef: change.beforeRef ?? undefined }),
  })
  const ended = tools.waitForTerminalJob({ jobId, timeoutMs }).then(async ({ job, timedOut }) => {
    // An undo that follows at once must not be told that the work is busy.
    if (!timedOut) await waitWhile(isHeld, WIND_UP_MS)
    return job
  })
  ended.catch(() => {}) // its caller may be busy with something else when it fails
  return { ended }
}

/** Nothing when the work has its picture. */
export function compileProblem({ status, error, errorDetail }: JobRecord): string | undefined {
  if (status === "compiled" || status === "done") return undefined
  return [error, errorDetail && JSON.stringify(errorDetail)].filter(Boolean).join("\n") || "编译没有完成"
}
