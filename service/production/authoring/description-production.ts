// The production of a work that was asked for in one sentence: drafted once, then compiled, reviewed and exported.
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { FilmReport } from "../../../contracts/work/job-reports.ts"
import { writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { currentProcessOwner } from "../../base/processes/process-tree.ts"
import { getJob, jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { estimateProduction, estimateWorkload } from "../estimates/estimate.ts"
import { productionEstimateForMode } from "../estimates/mode-estimate.ts"
import { type ProductionOptions, produce } from "../pipeline.ts"
import { requestChecklistOf, reviewCompiledDescription } from "../review/film-review-run.ts"
import type { ReportStep } from "./described-storyboard.ts"

/** Where the progress stands when the storyboard is there. */
const DRAFTED_PERCENT = 40

/** A work that has its storyboard is never drafted again: by now it may hold the user's edits. */
export async function produceDescriptionJob(id: string, options: ProductionOptions = {}): Promise<JobRecord> {
  const startedAt = performance.now()
  const { compileOnly = false, onProgress, onProgressState } = options
  const job = await getJob(id)
  const { descriptionRequest, hasStoryboard, settings } = job
  if (!descriptionRequest) throw refusal("JOB_NOT_DESCRIBED")
  const run = { fromStoryboard: true, onProgress, onProgressState, progressFrom: hasStoryboard ? 0 : DRAFTED_PERCENT }

  if (!hasStoryboard) {
    await patchJob(id, { processingOwner: currentProcessOwner() })
    const { draftDescribedWork } = await import("./described-storyboard.ts")
    await draftDescribedWork(job, descriptionRequest, await descriptionProgress(job, options))
  }
  if (!hasStoryboard || compileOnly) {
    await patchJob(id, { descriptionDeliveryPending: true })
    await produce(id, { ...run, compileOnly: true })
    await reviewCompiledDescription(id, { settings, onProgress })
  }
  if (!compileOnly) await produce(id, run)
  return reportProduction(id, (performance.now() - startedAt) / 1000)
}

/** Nobody knows how long an author takes: the percentages are fixed, and the confidence tells pages so. */
async function descriptionProgress(job: JobRecord, options: ProductionOptions): Promise<ReportStep> {
  const { compileOnly, onProgress = console.log, onProgressState } = options
  const estimate = productionEstimateForMode(await estimateProduction(estimateWorkload(job.settings)), { compileOnly })
  let percent = 0
  return async (stage, message, reached) => {
    percent = Math.max(percent, reached)
    const etaSeconds = Math.round((estimate.estimatedSeconds * (100 - percent)) / 100)
    const progress = { stage, percent, etaSeconds, confidence: 0.1, updatedAt: new Date().toISOString() }
    await patchJob(job.id, { status: "running", stage: message, progress: percent, progressEstimate: progress })
    onProgress(message)
    onProgressState?.({ message, progress })
  }
}

/** Under the lock of the page's note of its first picture, which is written into the same report. */
function reportProduction(id: string, totalSeconds: number): Promise<JobRecord> {
  return withFileLock(join(jobPath(id), ".description-report.lock"), async () => {
    const job = await readStoredJob(id)
    if (!job.report) return job
    const { timings = {}, warnings = [] } = job.report
    const { descriptionSource } = job
    const descriptionProduction = {
      ...job.descriptionProduction,
      audioSeconds: timings.audioAndTimelineSeconds ?? 0,
      renderSeconds: timings.renderAndEncodeSeconds ?? 0,
      checkSeconds: timings.verificationAndFramesSeconds ?? 0,
      totalSeconds: thousandths(totalSeconds),
      attempts: job.descriptionRepair?.attempts ?? 1,
    }
    const unused = (descriptionSource?.warnings ?? []).map(message => ({ code: "DOCUMENT_MATERIAL", message }))
    const report: FilmReport = {
      ...job.report,
      ...(await requestChecklistOf(id)),
      warnings: [...warnings, ...unused],
      descriptionProduction,
      descriptionSource,
    }
    await writeJson(join(jobPath(id), "report.json"), report)
    return patchJob(id, { report, descriptionProduction })
  })
}
