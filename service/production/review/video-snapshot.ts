// An exported work as one round of its review found it.
import { readdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { authoredFingerprint, filesBelow } from "./fingerprints.ts"
import type { SourceGuard } from "./source-guard.ts"
import {
  COMPILED_STATE,
  copyFiles,
  publishFiles,
  readWork,
  rewriteWork,
  withStaging,
  withWorkLocked,
} from "./work-files.ts"

const NOTES = "review.json"
/** Others write these while a review runs, and the review never does: their old state is nobody's wish. */
const NEVER_RESTORED = new Set([
  "job.json",
  "source.txt",
  "focus.json",
  "presentation.json",
  "delivery.json",
  "review-batch-run.json",
])

const isAuthored = (file: string) => file === "storyboard.json" || file.startsWith("scenes/")

export async function snapshotVideo(jobDir: string, snapshot: string): Promise<void> {
  await copyFiles(jobDir, snapshot, [...(await ownFiles(jobDir)), ...(await folderFiles(jobDir))])
}

/** What the user has saved meanwhile stays: then only the film goes back. */
export async function restoreVideo(jobDir: string, snapshot: string, sources: SourceGuard): Promise<void> {
  const own = (await ownFiles(snapshot)).filter(file => !NEVER_RESTORED.has(file))
  const saved = [...own, ...(await folderFiles(snapshot))]
  const job = await readWork(snapshot)
  const authored = await authoredFingerprint(snapshot).catch(() => null)
  await withStaging(join(snapshot, "restore"), async staging => {
    // A film takes longer to copy than anybody waits for the lock.
    const staged = await copyFiles(snapshot, staging, saved)
    await withWorkLocked(jobDir, async () => {
      const isSpared = (await sources.hasChanged()) || (await authoredFingerprint(jobDir)) === authored
      const files = isSpared ? staged.filter(file => !isAuthored(file)) : staged
      await publishFiles(staging, jobDir, files, await (isSpared ? filesBelow(jobDir, "frames") : folderFiles(jobDir)))
      await rewriteWork(jobDir, Object.fromEntries(["report" as const, ...COMPILED_STATE].map(key => [key, job[key]])))
    })
  })
  await rm(join(jobDir, "preview.pending.mp4"), { force: true })
}

async function ownFiles(folder: string): Promise<string[]> {
  const files = (await readdir(folder, { withFileTypes: true })).filter(entry => entry.isFile())
  return files.map(({ name }) => name).filter(name => name !== NOTES && !name.endsWith(".tmp"))
}

const folderFiles = async (folder: string) => [
  ...(await filesBelow(folder, "scenes")),
  ...(await filesBelow(folder, "frames")),
]
