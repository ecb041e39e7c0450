// Whoever opens a work after editing it must see the edit: the picture before would be confirmed as if it were the new one.
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { fieldsOf } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { workKind } from "../../contracts/work/work-kind.ts"
import { sha256OfFile } from "../../service/base/disk/digest.ts"
import { isSameStamp } from "../../service/base/disk/file-stamp.ts"
import { currentProject, followsProject } from "../../service/opening/current-project.ts"
import { recoverInterruptedTasks } from "../../service/tasks/interrupted-tasks.ts"
import { waitForTerminalJob } from "../../service/tasks/terminal-job.ts"
import { jobPath } from "../../service/workspace/jobs/job-store.ts"
import { runProduction } from "../run-production.ts"
import { PATIENCE_MS } from "./outcome.ts"

export async function currentPicture(id: string): Promise<JobRecord> {
  await recoverInterruptedTasks()
  const { job, timedOut } = await waitForTerminalJob({ jobId: id, timeoutMs: PATIENCE_MS })
  if (timedOut) throw failure("JOB_BUSY")
  const isPlayable = job.status === "compiled" || job.status === "done"
  if (isPlayable && followsProject(job)) return (await currentProject(id, PATIENCE_MS)).job
  const kind = workKind(job)
  const isBehind = kind === "own" ? await wasEdited(jobPath(id)) : await wasOverwritten(job)
  if (isPlayable && !isBehind) return job
  // Also after a rebuild or an export that was killed. A page is never compiled.
  if (kind !== "external-html") return runProduction(id, { compileOnly: true })
  // The sentence of what went wrong says more to a reader than that it can't be played.
  const { errorKey = "JOB_UNPLAYABLE", params } = fieldsOf(job.errorDetail)
  const reason = String(job.error || job.stage)
  throw failure("JOB_UNPLAYABLE", { code: "JOB_NOT_PLAYABLE", errorKey, params: { ...fieldsOf(params), reason } })
}

/** Left to the workbench, the new picture would come with a jump to the last note, away from the second asked for. */
async function wasOverwritten({ sourceVideo }: JobRecord): Promise<boolean> {
  if (!sourceVideo?.fileStat) return false
  const found = await stat(sourceVideo.path).catch(() => null)
  if (!found || isSameStamp(found, sourceVideo.fileStat)) return false
  return (await sha256OfFile(sourceVideo.path)) !== sourceVideo.hash
}

async function wasEdited(folder: string): Promise<boolean> {
  const modules = (await readdir(join(folder, "scenes")).catch(() => [])).filter(name => name.endsWith(".tsx"))
  const files = ["project.json", "storyboard.json", ...modules.map(name => join("scenes", name))]
  const writtenAt = async (file: string) => (await stat(join(folder, file)).catch(() => null))?.mtimeMs ?? 0
  const [compiledAt, ...sources] = await Promise.all(files.map(writtenAt))
  return sources.some(editedAt => editedAt > compiledAt)
}
