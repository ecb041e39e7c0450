// How long the user waited for the first picture of a described video.
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { FilmReport } from "../../../contracts/work/job-reports.ts"
import { writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"

/**
 * One day in seconds.
 */
const MAX_ELAPSED = 86_400

/** Only the first report counts. */
export async function recordDescriptionPlayable(id: string, body: Fields = {}): Promise<RouteResult> {
  const elapsed = body?.elapsedSeconds
  // Written as a negated range so that NaN is refused too, since its comparisons are false. 0 and
  // 86,400 themselves are accepted.
  if (typeof elapsed !== "number" || !(elapsed >= 0 && elapsed <= MAX_ELAPSED)) {
    return refused("PLAYBACK_TIME_INVALID")
  }
  await getJob(id)
  const folder = jobPath(id)
  await withFileLock(join(folder, ".description-report.lock"), async () => {
    // Read again inside the lock: another report may have been stored since the first read.
    // Without this, two pages reporting together could both find `descriptionPlayback` empty and
    // the later one would overwrite the first.
    const job = await getJob(id)
    if (!job.descriptionRequest || !job.hasVideo) throw refusal("VIDEO_NOT_PLAYABLE")
    // A later report changes nothing but still gets the ordinary 200 answer.
    if (job.descriptionPlayback) return
    const seconds = thousandths(elapsed)
    const source = "browser-loadeddata"
    const report = withPlayback(job.report, seconds, source)
    // The same report goes to report.json and, below, into the job, so the two copies agree.
    if (report) await writeJson(join(folder, "report.json"), report)
    await patchJob(id, {
      descriptionPlayback: { seconds, observedAt: new Date().toISOString(), source },
      ...(report && { report, descriptionProduction: report.descriptionProduction }),
    })
  })
  return { status: 200, body: { ok: true } }
}

/**
 * Without `descriptionProduction` there is nothing to extend, so the caller stores
 * `descriptionPlayback` alone. Otherwise a copy is returned and the job's report object stays
 * unchanged.
 */
function withPlayback(report: FilmReport | null | undefined, seconds: number, source: string): FilmReport | undefined {
  if (!report?.descriptionProduction) return undefined
  const timing = {
    firstVideoSeconds: seconds,
    browserFirstPlayableSeconds: seconds,
    firstVideoTimingSource: source,
  }
  return {
    ...report,
    first_video_seconds: seconds,
    descriptionProduction: { ...report.descriptionProduction, ...timing },
  }
}
