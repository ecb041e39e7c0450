// Brings the work records of the current workspace to the portable format.
import { migrateJobs } from "../../service/workspace/jobs/migrate-jobs.ts"

const USAGE = "usage: node tools/run.mjs migrate-jobs [--dry-run]"

export async function main(args: string[]) {
  const [flag, ...rest] = args
  if ((flag !== undefined && flag !== "--dry-run") || rest.length) {
    console.error(USAGE)
    return 1
  }
  try {
    await migrateJobs({ dryRun: flag === "--dry-run" })
    return 0
  } catch (error) {
    console.error((error as Error).message)
    return 1
  }
}
