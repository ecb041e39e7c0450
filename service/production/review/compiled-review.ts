// The review of a picture that the user may be watching and editing already. It never throws and never overrides them.

import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import { messageOf, writeJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { stageKeyForText } from "../../base/messages/ui-text-codes.ts"
import type { ContactSheetManifest } from "./contact-sheet.ts"
import { compiledFingerprint } from "./fingerprints.ts"
import { type CompiledFrameCheck, checkCompiledFrames } from "./frame-check.ts"
import { ARTIFACTS, type RestoreHooks, restorePicture, snapshotPicture } from "./picture-snapshot.ts"
import {
  bestRound,
  type FilmReviewRound,
  type FilmReviewSummary,
  failPendingRepair,
  NOT_REVIEWED,
  newReviewFolder,
  newSummary,
  type ReviewPlan,
  type ReviewSteps,
  requestRepair,
  roundFolder,
  SELF_CHECK_FAILED,
  settleRepairs,
  showRound,
  stopwatch,
  UNAVAILABLE,
  writeRound,
  writeSummary,
} from "./review-record.ts"
import { guardSources, type SourceGuard, USER_MODIFIED } from "./source-guard.ts"
import type { FilmReviewVerdict } from "./verdict.ts"
import { COMPILED_STATE, readWork, rewriteWork, withWorkLocked } from "./work-files.ts"

/**
 * Passed on so that callers of the review can take these from here too.
 */
export { ARTIFACTS, COMPILED_STATE, checkCompiledFrames }

/**
 * More than a text for the user: recordFailure compares with it to tell an edit by the user, which
 * is not logged, from a real failure.
 */
export const STOPPED = "审片期间作品被修改，已停止自动修改"

type Summary = FilmReviewSummary<CompiledFrameCheck>
type Steps = ReviewSteps & RestoreHooks & { check?: typeof checkCompiledFrames }
/**
 * The plan together with the state of one review. The summary is changed in place by the steps.
 * The two flags are set on the way and read after the rounds have ended, whether by return or by
 * error.
 */
type Review = ReviewPlan & {
  jobDir: string
  folder: string
  steps: Steps
  sources: SourceGuard
  summary: Summary
  hasFailed?: boolean
  hasCompiled?: boolean
}

/**
 * Runs the rounds, turns any error of theirs into entries of the summary, then puts the best
 * round's picture back and settles the result. The order matters: the flags and reasons set by a
 * failure decide what is restored and which status the summary gets.
 */
export async function runCompiledFilmReview(jobDir: string, plan: ReviewPlan, steps: Steps): Promise<Summary> {
  const elapsed = stopwatch()
  const folder = newReviewFolder(jobDir)
  const sources = guardSources(jobDir)
  const summary: Summary = newSummary(plan, "compiled")
  const review: Review = { ...plan, jobDir, folder, steps, sources, summary }
  await runRounds(review).catch(async error => {
    // Asked for its effect, as the answer is not used: recordFailure reads isStopped next and must
    // know whether the user's edit lies behind the error.
    await sources.hasChanged()
    recordFailure(review, error)
    const code = codeOf(error) ?? messageOf(error)
    // Some errors carry their code as the message. "CONTACT_SHEET_VIDEO_TOO_SHORT" passes the
    // pattern and is kept; a sentence such as "exit code 1" does not and becomes UNAVAILABLE.
    summary.errorCode = /^[A-Z][A-Z0-9_]*$/.test(code) ? code : UNAVAILABLE
    failPendingRepair(summary, sources.isStopped ? USER_MODIFIED : UNAVAILABLE)
  })
  const best = await keepBestRound(review)
  // Needed once a repair has started a compile of its own. Before that the review has not touched
  // the work's status.
  if (review.hasCompiled && (sources.isStopped || review.hasFailed)) {
    await keepPlayable(review).catch(error => console.warn("作品状态未能恢复：", error))
  }

  if (best) {
    const { score, limitations, reason, remainingIssues } = best.result
    // A later failure does not erase an earlier verdict: the best round's score stays, but the
    // status says unreviewed.
    const status = review.hasFailed ? "unreviewed" : "reviewed"
    Object.assign(summary, { status, score, selectedRound: best.round, limitations })
    summary.remainingIssues.push(...(best.machineChecks?.issues ?? []), ...remainingIssues)
    // With a threshold of 80, a score of 72 gives its reason here and one of 80 does not.
    if (score < plan.threshold) summary.summary = reason
  }
  if (summary.status === "unreviewed") summary.remainingIssues.unshift(NOT_REVIEWED)
  // The first of equal entries stays, so the notice put in front just above keeps its place.
  summary.remainingIssues = [...new Set(summary.remainingIssues)]
  settleRepairs(summary)
  summary.totalSeconds = elapsed()
  await writeSummary(folder, summary).catch(error => console.warn("自检记录未能保存：", error))
  return summary
}

/**
 * Looks, judges and repairs until the score is reached. With maxRounds at 3 there are up to three
 * looks but two repairs, as the last round returns before its repair: a changed picture is not
 * left without a look.
 */
async function runRounds(review: Review): Promise<void> {
  const { jobDir, folder, settings, threshold, maxRounds, onProgress, steps, sources, summary } = review
  await mkdir(folder, { recursive: true })
  // Fixes the state that later guards compare with, so it must come before the first of them.
  await sources.expect()
  for (let number = 1; number <= maxRounds; number++) {
    await onProgress(`可以先播放，正在自检 ${number}/${maxRounds}`)
    const { round, sheet, checks } = await lookAtPicture(review, number)
    // A picture that fails the machine check is not sent to be judged. The rounds end here, and
    // hasFailed keeps the summary from reading as reviewed.
    if (!checks.pass) {
      review.hasFailed = true
      return void summary.remainingIssues.push(...(checks.issues?.length ? checks.issues : ["画面尚未成功编译"]))
    }
    const outputDir = join(roundFolder(folder, number), "agent")
    const answer = await steps.review(jobDir, { settings, sheet, outputDir, threshold, maxRounds })
    // If the user edited while the answer was awaited, it is about an older picture and is not
    // entered in the round.
    await sources.guard()
    await writeRound(folder, Object.assign(round, answer, { status: "reviewed" }))

    if (answer.result.score >= threshold || number === maxRounds) return
    await repairPicture(review, number, answer.result, sheet)
  }
}

async function lookAtPicture({ jobDir, folder, steps, sources: { guard }, summary }: Review, number: number) {
  const here = roundFolder(folder, number)
  // Guards stand on both sides of the copying, so an edit made meanwhile cannot end up in a
  // snapshot that is restored later.
  await guard()
  await snapshotPicture(jobDir, join(here, "snapshot"))
  await guard()
  const videoSha256 = await compiledFingerprint(jobDir)
  const unjudged = { status: "unreviewed" as const, result: null, machineChecks: null, contactSheet: null }
  const round: FilmReviewRound<CompiledFrameCheck> = { round: number, videoSha256, ...unjudged }
  // Listed after its snapshot exists and before the sheet is made. If the sheet fails,
  // keepBestRound still has a round to restore. The object is filled in later, and the summary
  // sees that.
  summary.rounds.push(round)

  const sheetSeconds = stopwatch()
  const sheet = await steps.sheet(jobDir, { outputDir: here, source: "compiled" })
  Object.assign(round, { contactSheet: sheet.contactSheet, sheetSeconds: sheetSeconds() })
  await guard()

  const checkSeconds = stopwatch()
  const checks = await (steps.check ?? checkCompiledFrames)(jobDir, sheet)
  Object.assign(round, { machineChecks: checks, checkSeconds: checkSeconds() })
  summary.machineChecks = checks
  await writeJson(join(here, "delivery.json"), checks)
  await guard()
  return { round, sheet, checks }
}

async function repairPicture(review: Review, number: number, result: FilmReviewVerdict, sheet: ContactSheetManifest) {
  const { jobDir, folder, settings, render, steps, sources, summary } = review
  const { guard } = sources
  // Recorded before the work starts, so that failPendingRepair finds it if something throws.
  const repair = requestRepair(summary, result.weakestSceneId, number)
  await guard()
  const outputDir = join(roundFolder(folder, number), "repair")
  const answer = await steps.repair(jobDir, { settings, result, sheet, outputDir, beforeCommit: guard })
  // The repair itself changes the sources. Without the new expected fingerprint the next guard
  // would take that change for an edit by the user.
  await sources.expect(answer?.sourceFingerprint)
  await guard()
  Object.assign(repair, answer, { status: "rendering" })

  // Set before rendering, because a render that throws is the very case that keepPlayable has to
  // mend.
  review.hasCompiled = true
  const elapsed = stopwatch()
  await render({ guard })
  await guard()
  Object.assign(repair, { renderSeconds: elapsed(), status: "rendered", outcome: "rendered" })
}

function recordFailure(review: Review, error: unknown): void {
  const reason = review.sources.isStopped ? STOPPED : reasonOf(error)
  if (reason !== STOPPED) console.warn("自检未完成：", messageOf(error))
  review.hasFailed = true
  review.summary.reason = reason
  review.summary.remainingIssues.push(reason)
}

function reasonOf(error: unknown): string {
  // The code may sit in either place, so both are searched.
  const names = [codeOf(error), messageOf(error)]
  if (names.includes(USER_MODIFIED)) return STOPPED
  if (names.includes("REVIEW_LOCAL_CLI_REQUIRED")) return "当前 AI 连接不支持看图自检，请连接已登录的 Agent 后重试"
  const isOfSheet = names.some(name => name?.startsWith("CONTACT_SHEET_"))
  return isOfSheet ? "自检抽帧未完成，已保留可播放的画面，请稍后重试" : SELF_CHECK_FAILED
}

/** Answers the best round only when the work is as that round saw it. */
async function keepBestRound(review: Review) {
  const { jobDir, folder, steps, sources, summary } = review
  const best = bestRound(summary)
  // With no judged round the first one is restored, which is the picture from before any repair.
  // The answer is then still undefined, so no score is shown.
  const selected = best ?? summary.rounds[0]
  // After an edit by the user nothing is put back, as that would overwrite it.
  if (!selected || sources.isStopped) return undefined
  try {
    await restorePicture(jobDir, join(roundFolder(folder, selected.round), "snapshot"), sources.guard, steps)
    showRound(summary, selected)
    return best
  } catch (error) {
    // Sets hasFailed and answers undefined, so the summary stays unreviewed.
    recordFailure(review, error)
  }
}

/** A compile that the review began and could not end must not leave a playable work marked as failed. */
function keepPlayable({ jobDir, sources, summary: { reason } }: Review): Promise<void> {
  // Reading and rewriting share one lock, so no other change can fall between them.
  return withWorkLocked(jobDir, async () => {
    const { status, verification } = await readWork(jobDir)
    // Other statuses are left alone, and without a project.json there is nothing to play.
    if (!["running", "error", "compiled"].includes(status) || !(await isFile(join(jobDir, "project.json")))) return
    const stage = reason ?? STOPPED
    // A check that is pending with no worker has nobody to finish it and would be waited for
    // without end; it is closed as unavailable.
    const isOrphan = verification?.status === "pending" && !verification.worker
    const error = { code: sources.isStopped ? USER_MODIFIED : UNAVAILABLE, message: reason ?? "自检未完成" }
    await rewriteWork(jobDir, {
      status: "compiled",
      stage,
      stageKey: stageKeyForText(stage),
      error: null,
      errorDetail: null,
      audioPending: false,
      ...(isOrphan && { verification: { ...verification, status: "unavailable", error } }),
    })
  })
}
