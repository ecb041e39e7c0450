// Whoever opens a work after editing it must see the edit: the picture before would be confirmed as if it were the new one.
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/job.ts"
import { failure } from "../../service/base/messages/failure.ts"
import { recoverInterruptedTasks } from "../../service/tasks/interrupted-tasks.ts"
import { waitForTerminalJob } from "../../service/tasks/terminal-job.ts"
import { jobPath } from "../../service/workspace/jobs/job-store.ts"
import { runProduction } from "../run-production.ts"
import { PATIENCE_MS } from "./outcome.ts"

export async function currentPicture(id: string): Promise<JobRecord> {
  await recoverInterruptedTasks()
  const { job, timedOut } = await waitForTerminalJob({ jobId: id, timeoutMs: PATIENCE_MS })
  if (timedOut) throw failure("任务正在处理中", { code: "JOB_BUSY" })
  const isPlayable = job.status === "compiled" || job.status === "done"
  // What was opened in place follows its source by itself.
  const isOwn = !job.sourceVideo && !job.sourceHtml && !job.externalSource
  if (isOwn && (!isPlayable || (await wasEdited(jobPath(id))))) return runProduction(id, { compileOnly: true })
  if (isPlayable) return job
  throw failure(`作品现在不能播放：${job.error || job.stage}`, { code: "JOB_NOT_PLAYABLE" })
}

async function wasEdited(folder: string): Promise<boolean> {
  const modules = (await readdir(join(folder, "scenes")).catch(() => [])).filter(name => name.endsWith(".tsx"))
  const files = ["project.json", "storyboard.json", ...modules.map(name => join("scenes", name))]
  const writtenAt = async (file: string) => (await stat(join(folder, file)).catch(() => null))?.mtimeMs ?? 0
  const [compiledAt, ...sources] = await Promise.all(files.map(writtenAt))
  return sources.some(editedAt => editedAt > compiledAt)
}
