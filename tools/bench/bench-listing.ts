// How fast a large library is listed.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { jobPath, listJobs } from "../../service/workspace/jobs/job-store.ts"

const WORKS = 1000

export async function measure(folder: string) {
  // Set before the first jobPath() call, so that the works are written and listed under the same
  // folder.
  process.env.PXN_WORKSPACE = folder
  process.env.PXN_DATA = join(folder, "data")
  for (let i = 0; i < WORKS; i++) {
    // Creation times lie one millisecond apart, so no two works share one.
    const job = { id: `work-${i}`, title: `Work ${i}`, status: "done", settings: {}, createdAt: new Date(i) }
    await mkdir(jobPath(job.id), { recursive: true })
    await writeFile(join(jobPath(job.id), "job.json"), JSON.stringify(job))
  }
  const startedAt = performance.now()
  // Counts what the listing returned, not what was written, so a work left out would show in the
  // figures.
  const works = (await listJobs()).length
  const milliseconds = Math.round(performance.now() - startedAt)
  return { figures: { works, milliseconds }, text: `listing: ${works} works in ${milliseconds} ms` }
}
