// Works of the first record format hold their document as an absolute path, which breaks when the workspace moves.
import { constants } from "node:fs"
import { copyFile, readdir } from "node:fs/promises"
import { join, relative, sep } from "node:path"
import { readJson, writeJson } from "./common.ts"
import type { JobRecord } from "./job-store.ts"
import { jobsDir, resolveJobInput } from "./paths.ts"

/**
 * `total` is always `toMigrate` plus `skipped`; `migrated` stays 0 in a dry run.
 */
export interface MigrationSummary {
  dryRun: boolean
  total: number
  toMigrate: number
  skipped: number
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
  const records = await readRecords()
  // Every plan is made before the first write, so an error in any record stops the run with the
  // disk unchanged.
  const plans = records.flatMap(({ name, job }) => {
    if (job.schemaVersion !== 2) return [{ job, migrated: portable(name, job) }]
    // Called only for its check: a record already in the new format is not rewritten, but an
    // unsound path in it still stops the run.
    resolveJobInput(job)
    return []
  })

  for (const { job, migrated } of plans) {
    const change = `${JSON.stringify(job.inputFile)} -> ${JSON.stringify(migrated.inputFile)}`
    log(`${dryRun ? "[dry-run]" : "[migrate]"} ${job.id}: ${change}`)
    // A dry run logs the same changes and stops short of the disk.
    if (dryRun) continue
    const folder = join(jobsDir(), job.id)
    // The copy has to come before the overwrite, and COPYFILE_EXCL makes it fail rather than
    // replace an existing job.v1.json, which may hold the only original.
    await copyFile(join(folder, "job.json"), join(folder, "job.v1.json"), constants.COPYFILE_EXCL)
    await writeJson(join(folder, "job.json"), migrated)
  }

  const total = records.length
  const toMigrate = plans.length
  const summary = { dryRun, total, toMigrate, skipped: total - toMigrate, migrated: dryRun ? 0 : toMigrate }
  log(`Summary: ${JSON.stringify(summary)}`)
  return summary
}

async function readRecords(): Promise<{ name: string; job: JobRecord }[]> {
  const entries = await readdir(jobsDir(), { withFileTypes: true }).catch(error => {
    // No folder of works means nothing to migrate; other errors, such as denied access, go up.
    if (error.code === "ENOENT") return []
    throw error
  })
  const names = entries.filter(entry => entry.isDirectory()).map(entry => entry.name)
  const records: { name: string; job: JobRecord }[] = []
  // readdir promises no order; sorting keeps the log the same from run to run.
  for (const name of names.sort()) {
    const job = await readJson<JobRecord>(join(jobsDir(), name, "job.json")).catch(error => {
      // A folder without a record is passed over, while one that cannot be read or parsed ends the
      // run with its name in the message.
      if (error.code === "ENOENT") return undefined
      throw new Error(`任务记录无法读取：${name}（${error.message}）`, { cause: error })
    })
    if (job === undefined) continue
    if (typeof job !== "object" || job === null) throw new Error(`任务记录格式无效：${name}`)
    records.push({ name, job })
  }
  return records
}

function portable(name: string, job: JobRecord): JobRecord {
  // migrateJobs writes to the folder named by the id, so a mismatch would touch another work's
  // record.
  if (job.id !== name) throw new Error(`任务编号与目录不符：${name}`)
  // With works in /w/jobs, /w/jobs/a/text.md becomes "a/text.md". Forward slashes keep the record
  // readable on systems with another separator.
  const inputFile = relative(jobsDir(), resolveJobInput(job)).split(sep).join("/")
  const migrated = { ...job, schemaVersion: 2, inputFile }
  // Refuses a document outside the work's own folder.
  resolveJobInput(migrated)
  return migrated
}
