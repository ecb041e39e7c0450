// An export becomes a work's film only as a whole: until then, and for good when it fails, the last film stays.
import { open, readdir, rename, rm } from "node:fs/promises"
import { join } from "node:path"

const PENDING = "preview.pending.mp4"
/** What a render puts beside the pending film and a killed one leaves there. */
const LEFTOVERS = [
  /^preview\.pending\.mp4(\.[0-9a-f]{8}\.(video\.mp4|wav|audio\.mp4|outro\.mp4))?(\.segments\.txt)?$/,
  /^\.unfinished-[\w-]+\.(mp4|wav)$/,
]

type ExportStaging = {
  pending: string
  publish(): Promise<void>
  cleanup(): Promise<void>
}

export function createExportStaging({ jobDir }: { jobDir: string }): ExportStaging {
  const pending = join(jobDir, PENDING)
  return {
    pending,
    async publish() {
      // Before the old film is gone, the new one must be on the disk and not only on its way there.
      const file = await open(pending, "r+")
      await file.sync().finally(() => file.close())
      await rename(pending, join(jobDir, "preview.mp4"))
    },
    /** Lets go of what is held besides the pending film: nothing here. */
    async cleanup() {},
  }
}

/** `prepare` writes the film to the pending path that it is given. */
export async function stageVerifiedExport<Result>({
  jobDir,
  prepare,
}: {
  jobDir: string
  prepare: (pending: string) => Promise<Result>
}): Promise<Result> {
  const staging = createExportStaging({ jobDir })
  try {
    await removeLeftovers(jobDir)
    const result = await prepare(staging.pending)
    await staging.publish()
    return result
  } finally {
    await staging.cleanup()
  }
}

/** One export at a time writes here, so that whatever lies there is of one that was killed. */
async function removeLeftovers(jobDir: string): Promise<void> {
  const names = (await readdir(jobDir)).filter(name => LEFTOVERS.some(form => form.test(name)))
  await Promise.all(names.map(name => rm(join(jobDir, name), { force: true })))
}
