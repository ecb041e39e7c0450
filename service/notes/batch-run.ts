// The last time that notes were sent straight to an agent tool. A send that fails gives back the notes that the agent has
// not taken up, so that they can be sent again; so does one that ended with the process that waited for it.
import { join } from "node:path"
import type { AgentTool, BatchRun } from "../../contracts/notes/review-note.ts"
import { isRecord } from "../../contracts/values.ts"
import { readJson, writeJson } from "../base/common.ts"
import {
  currentProcessOwner,
  isProcessIdentity,
  ownerAlive,
  type ProcessIdentity,
} from "../base/processes/process-table.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { reopenReviewBatch } from "./agent-notes.ts"

/** As long as it runs, it says who waits for it and which notes it was given. */
type StoredRun = BatchRun & { owner?: ProcessIdentity; ids?: string[] }

const batchRunFile = (jobId: string) => join(jobPath(jobId), "review-batch-run.json")

export async function recordBatchStart(jobId: string, provider: AgentTool, ids: string[]): Promise<void> {
  const running: StoredRun = { status: "running", provider, owner: currentProcessOwner(), ids }
  await writeJson(batchRunFile(jobId), running)
}

export const recordBatchEnd = (jobId: string, provider: AgentTool) =>
  writeJson(batchRunFile(jobId), { status: "exited", provider } satisfies BatchRun)

/** The notes first: as long as they are not given back, a later start finds the run and does it. */
export async function failBatch(jobId: string, run: Omit<BatchRun, "status">, ids: string[]): Promise<void> {
  await reopenReviewBatch(jobId, ids)
  await writeJson(batchRunFile(jobId), { status: "failed", ...run } satisfies BatchRun)
}

export async function readBatchRun(jobId: string): Promise<BatchRun | undefined> {
  const stored = await readJson<StoredRun>(batchRunFile(jobId)).catch(() => undefined)
  if (!isRecord(stored)) return undefined
  const { owner, ids, ...run } = stored as StoredRun
  if (run.status !== "running" || !isProcessIdentity(owner) || ownerAlive(owner)) return run
  await failBatch(jobId, { provider: run.provider }, ids ?? [])
  return { provider: run.provider, status: "failed" }
}
