// Whoever looks at a project's picture after an edit must see the edit. The workbench follows the sources too, but a
// moment later, and only while it runs.
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, errorSaying, failure, sentenceOf } from "../../contracts/failure.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { RefreshWarning } from "../../contracts/work/job-sources.ts"
import { exclusiveInTurn } from "../base/processes/processing-lock.ts"
import { externalRefreshWarning, inspectExternalSource, type SourceInventory } from "../outside/source-state.ts"
import { waitForTerminalJob } from "../tasks/terminal-job.ts"
import { getJob } from "../workspace/jobs/job-store.ts"

export const followsProject = ({ externalSource }: JobRecord) =>
  externalSource?.kind === "remotion" && externalSource.mode !== "copied"

type CurrentProject = {
  job: JobRecord
  /** Why nobody can tell whether the picture is that of the sources. */
  warning?: RefreshWarning
}

const LOOK_AGAIN_MS = 100

/** Builds the work again when its sources have changed, and fails with their faults when that can't be done. */
export async function currentProject(id: string, patienceMs: number): Promise<CurrentProject> {
  const deadline = performance.now() + patienceMs
  const isInTime = () => performance.now() < deadline
  const job = await getJob(id)
  if (!followsProject(job)) return { job }
  const { readRoot, dir, watchHash } = job.externalSource!
  let inventory: SourceInventory
  try {
    inventory = await writtenSource(readRoot ?? dir, isInTime)
  } catch (error) {
    return { job, warning: externalRefreshWarning(error) }
  }
  if (inventory.hash === watchHash) return { job }
  const { timedOut } = await waitForTerminalJob({ jobId: id, timeoutMs: deadline - performance.now() })
  if (timedOut) throw busy()
  // Loaded only now: it brings the whole production with it.
  const { refreshExternalRemotion } = await import("./remotion-refresh.ts")
  const exclusive = async <T>(action: () => Promise<T> | T) => (await exclusiveInTurn(action, isInTime)) as T
  const rebuilt = await refreshExternalRemotion(id, { inventory, exclusive, isBusy: () => false })
  const now = rebuilt ?? (await getJob(id))
  if (rebuilt || now.externalSource?.watchHash === inventory.hash) return { job: now }
  if (!now.refreshWarning) throw busy()
  const { code, message, details: errors = [] } = now.refreshWarning
  throw errorSaying(message, { ...sentenceOf(now.refreshWarning), code, errors, status: 409 })
}

const busy = () => failure("JOB_BUSY", { status: 409 })

async function writtenSource(folder: string, isInTime: () => boolean): Promise<SourceInventory> {
  for (;;) {
    try {
      return await inspectExternalSource(folder)
    } catch (error) {
      if (codeOf(error) !== "EXTERNAL_SOURCE_WRITING" || !isInTime()) throw error
    }
    await delay(LOOK_AGAIN_MS)
  }
}
