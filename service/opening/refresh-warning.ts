// The warning on a work whose source could not be followed. A work that was deleted meanwhile stays deleted.
import { randomUUID } from "node:crypto"
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { RefreshWarning } from "../../contracts/work/job-sources.ts"
import { readJson } from "../base/common.ts"
import { withFileLockInOrder } from "../base/disk/file-lock.ts"
import { throughPending } from "../base/disk/pending.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"

type Warning = RefreshWarning | null | undefined

const isSame = (a: Warning, b: Warning) => JSON.stringify(a ?? null) === JSON.stringify(b ?? null)

/** With `expected`, only that warning is replaced: a newer one stays. */
export async function patchWarning(folder: string, warning: RefreshWarning | null, expected?: RefreshWarning) {
  const file = join(folder, "job.json")
  const write = async () => {
    const job = await readJson<JobRecord>(file)
    if ((expected && !isSame(job.refreshWarning, expected)) || isSame(job.refreshWarning, warning)) return
    const text = `${JSON.stringify({ ...job, ...withoutFailedHash(job), refreshWarning: warning }, null, 2)}\n`
    await throughPending(file, join(folder, `.warning-${randomUUID()}.json`), pending =>
      writeFile(pending, text, { flag: "wx", mode: 0o600, flush: true }),
    )
  }
  await unlessMissing(withFileLockInOrder(join(folder, ".patch.lock"), write))
}

/** Broken sources are passed over only while their warning stands: undone and redone, they would fail unannounced. */
export function withoutFailedHash({ externalSource }: JobRecord): Pick<JobRecord, "externalSource"> {
  return externalSource?.failedWatchHash ? { externalSource: { ...externalSource, failedWatchHash: null } } : {}
}
