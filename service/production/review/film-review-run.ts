import { join } from "node:path"
import type { JobRecord } from "../../../contracts/job.ts"
import type { FilmReport } from "../../../contracts/job-reports.ts"
import type { VideoSettings } from "../../../contracts/settings.ts"
import { writeJson } from "../../base/common.ts"
import { missingFeature } from "../../base/messages/missing-feature.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { PLAN_FILE, readRecord } from "../authoring/records.ts"

/** Judges an exported film and repairs its weakest scene. */
export const reviewRender = missingFeature("自动审片")

const REVIEW_MISSING = "还不能评审整片，请自行查看成片"
/** What a film gets whose review was asked for: there is no reviewer yet. */
export const UNREVIEWED = {
  status: "unreviewed",
  score: null,
  selectedRound: null,
  rounds: [],
  repairs: [],
  reason: REVIEW_MISSING,
  remainingIssues: ["未评审", REVIEW_MISSING],
}

/** Ends the first compile of a described work with its report. The picture plays whatever becomes of that. */
export async function reviewCompiledDescription(
  id: string,
  { settings }: { settings: Pick<VideoSettings, "review"> },
): Promise<JobRecord> {
  const review = settings.review && settings.review !== "off" ? UNREVIEWED : undefined
  const job = await readStoredJob(id)
  const compiled = job.compilationReport ?? job.report
  const report = { ...compiled, ...(review && { review }), ...(await requestChecklistOf(id)) } as FilmReport
  await writeJson(join(jobPath(id), "report.json"), report).catch(error => console.warn("报告未能保存：", error))
  const stage = review ? "可以播放，自检未完成" : stageText("compiled")
  const ended = { report, descriptionDeliveryPending: false, reviewProgress: null }
  return patchJob(id, { ...ended, ...(job.status === "compiled" && { stage }) })
}

export async function requestChecklistOf(id: string): Promise<Pick<FilmReport, "requestChecklist">> {
  const plan = await readRecord<{ requestChecklist?: unknown }>(jobPath(id), PLAN_FILE).catch(() => undefined)
  return Array.isArray(plan?.requestChecklist) ? { requestChecklist: plan.requestChecklist } : {}
}
