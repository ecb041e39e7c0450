// A path that comes with a link. Any page that the user visits can send one, so nothing of the file is read before the
// user has seen where the link leads.
import { realpath } from "node:fs/promises"
import { failure } from "../../contracts/failure.ts"
import type { Fields } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { jobMatchesSource } from "../workspace/jobs/job-identity.ts"
import { previewSourcePath } from "./play-link.ts"
import { sourceUnavailable } from "./preview-source.ts"
import { recordIn, workIds } from "./watched-works.ts"

/** Shows the path, and fails unless the user wants it opened. */
export type Confirm = (path: string) => unknown

/** Answers the path that was shown: a link on the way to it may lead elsewhere by now. */
export async function confirmedPath(asked: string, confirm: Confirm, jobsDirectory: string): Promise<string> {
  // Where the application may not look without a grant, the path is shown as it came.
  const path = await unlessMissing(realpath(asked)).catch(() => asked)
  // Not left to the opening: by then the file could have arrived.
  if (path === undefined) throw sourceUnavailable()
  if (!(await isOpened(path, jobsDirectory))) await confirm(path)
  return path
}

/** A page that was opened alone does not vouch for its folder: opening that would let the page read more. */
async function isOpened(path: string, jobsDirectory: string): Promise<boolean> {
  for (const id of await workIds(jobsDirectory)) {
    const job = await recordIn(jobsDirectory, id)
    if (job && ((await jobMatchesSource(job, path)) || (await wasOpenedFrom(job, path)))) return true
  }
  return false
}

async function wasOpenedFrom(job: JobRecord, path: string): Promise<boolean> {
  const source = job.hidden ? undefined : previewSourcePath(job)
  return source !== undefined && (await realpath(source).catch(() => undefined)) === path
}

/** A page that was opened by a link asks its user itself, and then for the very path that it has shown. */
export function confirmInPage({ from }: Fields): Confirm | undefined {
  if (from !== "link") return undefined
  return path => {
    throw failure("PREVIEW_CONFIRMATION_REQUIRED", { status: 409, path })
  }
}
