// Works of the first record format hold their document as an absolute path, which breaks when the workspace moves.

import { constants } from "node:fs"
import { copyFile, readdir } from "node:fs/promises"
import { join, relative, sep } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { jobsDir, resolveJobInput } from "../../base/disk/paths.ts"

/**
 * Folders without a record appear in no number, so `total` is `toMigrate` plus `skipped`.
 */
interface MigrationSummary {
  dryRun: boolean
  total: number
  toMigrate: number
  skipped: number
  /**
   * Stays 0 in a dry run, however many records are due.
   */
  migrated: number
}

/** Rewrites every such record of the workspace, once all of them have proven sound. */
export async function migrateJobs({
  dryRun = true,
  log = console.log,
}: {
  dryRun?: boolean
  log?: (line: string) => void
} = {}): Promise<MigrationSummary> {
  // Each record is read and checked here before the first one is written, so an unsound one throws
  // while the workspace is still untouched.
  const { total, plans } = await planRecords()
  for (const { id, from, to } of plans) {
    log(`${dryRun ? "[dry-run]" : "[migrate]"} ${id}: ${JSON.stringify(from)} -> ${JSON.stringify(to)}`)
    if (!dryRun) await migrate(id)
  }

  const toMigrate = plans.length
  // A failing `migrate` throws out of the loop, so on a real run this line is reached with every
  // plan carried out.
  const summary = { dryRun, total, toMigrate, skipped: total - toMigrate, migrated: dryRun ? 0 : toMigrate }
  log(`Summary: ${JSON.stringify(summary)}`)
  return summary
}

async function planRecords() {
  const entries = await readdir(jobsDir(), { withFileTypes: true }).catch(error => {
    // A workspace without a jobs folder has nothing to migrate; other errors are passed on.
    if (error.code === "ENOENT") return []
    throw error
  })
  const names = entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
  const plans: { id: string; from: string; to: string }[] = []
  let total = 0
  for (const name of names.sort()) {
    const job = await readRecord(name)
    if (job === undefined) continue
    total++
    // Called for its check alone: a bad path throws, and the result is not needed.
    if (job.schemaVersion === 2) resolveJobInput(job)
    else plans.push({ id: name, from: job.inputFile, to: portable(name, job).inputFile })
  }
  return { total, plans }
}

async function readRecord(name: string): Promise<JobRecord | undefined> {
  const job = await readJson<JobRecord>(join(jobsDir(), name, "job.json")).catch(error => {
    if (error.code === "ENOENT") return undefined
    throw failure("JOB_RECORD_UNREADABLE", { params: { id: name, reason: error.message }, cause: error })
  })
  // `null`, a number or a string is valid JSON too, and `typeof null` is "object", hence the
  // separate test.
  if (job !== undefined && (typeof job !== "object" || job === null))
    throw failure("JOB_RECORD_MALFORMED", { params: { id: name } })
  return job
}

/** Reads the record again under its lock: a workbench that runs meanwhile may have changed it since it was planned. */
async function migrate(id: string): Promise<void> {
  const folder = join(jobsDir(), id)
  const file = join(folder, "job.json")
  // The same lock file that `mutateJob` takes, so no patch can land between reading and writing.
  await withFileLock(join(folder, ".patch.lock"), async () => {
    const migrated = portable(id, await readJson(file))
    // Comes before the record is overwritten. COPYFILE_EXCL fails with EEXIST if a backup is
    // there, and the record then stays as it was.
    await copyFile(file, join(folder, "job.v1.json"), constants.COPYFILE_EXCL)
    await writeJson(file, migrated)
  })
}

function portable(name: string, job: JobRecord): JobRecord {
  if (job.id !== name) throw failure("JOB_RECORD_MISPLACED", { params: { id: name } })
  // With jobs in `/w/jobs`, `/w/jobs/a/source.md` becomes `a/source.md`. Forward slashes are
  // stored on every platform, so a record written on Windows can be read elsewhere.
  const inputFile = relative(jobsDir(), resolveJobInput(job)).split(sep).join("/")
  const migrated = { ...job, schemaVersion: 2, inputFile }
  // Refuses a document outside the work's own folder.
  resolveJobInput(migrated)
  return migrated
}
