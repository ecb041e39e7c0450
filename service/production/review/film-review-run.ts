// A review as part of a production: how it produces again, and what the work's record says of it afterwards.
import { join } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { FilmReport } from "../../../contracts/work/job-reports.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { messageOf, readJson, writeJson } from "../../base/common.ts"
import { workspacePath, workspaceTree } from "../../base/disk/mcp-paths.ts"
import { publicJobsDir, resolveJobInput } from "../../base/disk/paths.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { scheduleJobVerification } from "../../tasks/job-verification.ts"
import { failJob, getJob, jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { PLAN_FILE, readRecord } from "../authoring/records.ts"
import { captureSources } from "../picture-publish.ts"
import { produce } from "../pipeline.ts"
import type { RunSettings } from "../run-settings.ts"
import type { FilmReviewOperations, runFilmReview } from "./film-review.ts"
import { NOT_REVIEWED, SELF_CHECK_FAILED } from "./review-record.ts"

type Progress = (message: string) => void

/** Loaded only when it runs: it brings the renderer with it. */
const runReview: typeof runFilmReview = async (...given) => (await import("./film-review.ts")).runFilmReview(...given)

/** Judges an exported film, also when the work's own review is off. Callers hold the processing lock. */
export async function reviewRender(
  id: string,
  { onProgress = () => {}, finalize = true }: { onProgress?: Progress; finalize?: boolean } = {},
) {
  const job = await getJob(id)
  const jobDir = jobPath(id)
  await workspaceTree(jobDir)
  await workspaceTree(join(publicJobsDir(), id))
  if (job.inputFile) await workspacePath(resolveJobInput(job), { mustExist: false })
  const reportFile = join(jobDir, "report.json")
  const reviewCandidate = asExported(job, await readJson(join(jobDir, "project.json")), await readJson(reportFile))

  try {
    const review = await runReview(jobDir, {
      settings: { ...job.settings, review: job.settings.review === "strict" ? "strict" : "auto" },
      async onProgress(stage) {
        await patchJob(id, { status: "running", stage })
        onProgress(stage)
      },
      render: () => produce(id, { fromStoryboard: true, skipReview: true, reviewCandidate, onProgress }),
    })
    const { contactSheet = null, machineChecks = null } = review
    const kept = await readJson<FilmReport>(reportFile)
    const report = { ...kept, review, ...(machineChecks && { delivery: machineChecks }) }
    await writeJson(reportFile, report)
    const stage = review.status === "reviewed" ? `视频已生成，整片评审 ${review.score} 分` : "视频已生成，未评审"
    // The record is as the kept round left it, while the user may have saved since.
    const contentVersion = (await captureSources(await readStoredJob(id))).state?.fingerprint
    await patchJob(id, { status: finalize ? "done" : "running", stage, error: null, report, contentVersion })
    return { contactSheet, machineChecks, review }
  } catch (error) {
    // No task ends this run for it: the work would stay busy for as long as this process lives.
    if (finalize && (await readStoredJob(id)).status === "running") await failJob(id, messageOf(error), error)
    throw error
  }
}

/** A repaired film has the size, frame rate and outro of the delivered one, whatever the settings say by now. */
function asExported({ settings }: JobRecord, project: VideoProject, report: FilmReport): RunSettings {
  const { width, height, fps, brandOutro } = project
  const outro = { brandOutro: brandOutro?.variant ?? "off", brandOutroMadeWith: !settings.brandOutroCustom }
  return { ...settings, width, height, fps, ...outro, ...report.reviewRenderSettings } as RunSettings
}

type SelfReview = { settings: Partial<VideoSettings>; render?: typeof produce; onProgress?: Progress }
type Reviewer = { review?: typeof runFilmReview; reviewDeps?: FilmReviewOperations }

/** Ends the first compile of a described work with its report. The picture plays whatever becomes of that. */
export async function reviewCompiledDescription(
  id: string,
  options: SelfReview,
  reviewer: Reviewer = {},
): Promise<JobRecord> {
  const isAsked = options.settings.review && options.settings.review !== "off"
  const review = isAsked ? await reviewPicture(id, options, reviewer).catch(unreviewed) : undefined
  // Only now: it has the compile report of the picture that the review kept.
  const job = await readStoredJob(id)
  const compiled = job.compilationReport ?? job.report
  const report = { ...compiled, ...(review && { review }), ...(await requestChecklistOf(id)) } as FilmReport
  await writeJson(join(jobPath(id), "report.json"), report).catch(error => console.warn("报告未能保存：", error))
  const outcome = review?.status === "reviewed" ? `可以播放，自检 ${review.score} 分` : "可以播放，自检未完成"
  const stage = review ? outcome : stageText("compiled")
  const ended = { report, descriptionDeliveryPending: false, reviewProgress: null }
  return patchJob(id, { ...ended, ...(job.status === "compiled" && { stage }) })
}

async function reviewPicture(
  id: string,
  { settings, render = produce, onProgress = () => {} }: SelfReview,
  { review = runReview, reviewDeps }: Reviewer,
) {
  const compile = { fromStoryboard: true, compileOnly: true, skipReview: true, onProgress }
  const onRestore = async () => scheduleJobVerification(id, (await readStoredJob(id)).compilationToken!)
  const tell = async (stage: string) => {
    const [, current, total] = stage.match(/自检 (\d+)\/(\d+)/) ?? []
    await patchJob(id, { stage, reviewProgress: current ? { current: Number(current), total: Number(total) } : null })
    onProgress(stage)
  }
  const plan = { settings, source: "compiled" as const, threshold: 7, maxRounds: 2, onProgress: tell }
  return review(
    jobPath(id),
    { ...plan, render: hooks => render(id, { ...compile, reviewSourceGuard: hooks?.guard }) },
    { onRestore, ...reviewDeps },
  )
}

function unreviewed(error: unknown) {
  console.warn("自检未完成：", error)
  const nothing = { status: "unreviewed" as const, score: null, selectedRound: null, rounds: [], repairs: [] }
  return { ...nothing, reason: SELF_CHECK_FAILED, remainingIssues: [NOT_REVIEWED, SELF_CHECK_FAILED] }
}

export async function requestChecklistOf(id: string): Promise<Pick<FilmReport, "requestChecklist">> {
  const plan = await readRecord<{ requestChecklist?: unknown }>(jobPath(id), PLAN_FILE).catch(() => undefined)
  return Array.isArray(plan?.requestChecklist) ? { requestChecklist: plan.requestChecklist } : {}
}
