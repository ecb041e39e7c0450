// The review of an exported film: check, critique and repair in rounds, and the best round stays.
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { messageOf, writeJson } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import type { ContactSheetManifest } from "./contact-sheet.ts"
import {
  bestRound,
  type FilmReviewRound,
  type FilmReviewSummary,
  failPendingRepair,
  type MachineChecks,
  NOT_REVIEWED,
  newReviewFolder,
  newSummary,
  type ReviewPlan,
  type ReviewSteps,
  requestRepair,
  roundFolder,
  settleRepairs,
  showRound,
  stopwatch,
  UNAVAILABLE,
  writeRound,
  writeSummary,
} from "./review-record.ts"
import { guardSources, type SourceGuard, USER_MODIFIED } from "./source-guard.ts"
import type { FilmReviewVerdict } from "./verdict.ts"
import { restoreVideo, snapshotVideo } from "./video-snapshot.ts"

type Steps = ReviewSteps & { check: (jobDir: string) => Promise<MachineChecks> }
type Review = ReviewPlan & {
  jobDir: string
  folder: string
  steps: Steps
  sources: SourceGuard
  summary: FilmReviewSummary
  /** The first round that has its snapshot. */
  fallback?: FilmReviewRound
}

const CHECK_FAILED = "硬检查未通过，当前候选不进入视觉评审"

/**
 * A failure inside the rounds ends up as a code in the summary, and the caller still gets an
 * answer. Restoring and writing stand outside that catch, so their failures reject.
 */
export async function runVideoReview(jobDir: string, plan: ReviewPlan, steps: Steps): Promise<FilmReviewSummary> {
  const elapsed = stopwatch()
  const folder = newReviewFolder(jobDir)
  await mkdir(folder, { recursive: true })
  const summary = newSummary<MachineChecks>(plan)
  const review: Review = { ...plan, jobDir, folder, steps, sources: guardSources(jobDir), summary }
  await runRounds(review).catch(error => {
    // Only a message that is a code from end to end goes into the summary. Any other text is
    // logged and replaced by the general code.
    const code = /^REVIEW_[A-Z_]+$/.test(messageOf(error)) ? messageOf(error) : UNAVAILABLE
    if (code === UNAVAILABLE) console.warn("整片审片未完成：", messageOf(error))
    summary.remainingIssues.push(code)
    failPendingRepair(summary, code)
  })
  // This runs after a failure too, so a film that a later round left half repaired is put back.
  await keepBestRound(review)
  settleRepairs(summary)
  summary.totalSeconds = elapsed()
  await writeSummary(folder, summary)
  return summary
}

async function runRounds(review: Review): Promise<void> {
  const { jobDir, folder, settings, threshold, maxRounds, onProgress, steps, sources, summary } = review
  // The baseline must exist before the first guard: without one, the guard reports no change.
  await sources.expect()
  for (let number = 1; number <= maxRounds; number++) {
    await onProgress(`整片审片 ${number}/${maxRounds}：先检查成片`)
    const here = roundFolder(folder, number)
    const round = await checkFilm(review, number)
    // The round ends before its snapshot, so it can never become the fallback. Earlier rounds keep
    // theirs.
    if (!round.machineChecks?.pass) return void summary.remainingIssues.push(CHECK_FAILED)
    await snapshotVideo(jobDir, join(here, "snapshot"))
    // Set only once the copy is complete, and later rounds do not replace it.
    review.fallback ??= round
    await sources.guard()

    const sheetSeconds = stopwatch()
    const sheet = await steps.sheet(jobDir, { outputDir: here })
    Object.assign(round, { sheetSeconds: sheetSeconds(), contactSheet: sheet.contactSheet })
    await onProgress(`整片审片 ${number}/${maxRounds}：评审构图与节奏`)
    // The limits go along as a pair, or not at all when they are 8 and 3. A threshold of 7 with
    // three rounds sends both.
    const limits = threshold === 8 && maxRounds === 3 ? {} : { threshold, maxRounds }
    const answer = await steps.review(jobDir, { settings, sheet, outputDir: join(here, "agent"), ...limits })
    // The round is the same object that the summary holds, so the verdict shows there as well.
    // Writing before the guard keeps the verdict even if the user has saved meanwhile.
    await writeRound(folder, Object.assign(round, answer, { status: "reviewed" }))
    await sources.guard()

    // The last round is judged but not repaired: three rounds allow two repairs at most.
    if (answer.result.score >= threshold || number === maxRounds) return
    await repairFilm(review, number, answer.result, sheet)
  }
}

async function checkFilm({ jobDir, folder, steps, summary }: Review, number: number): Promise<FilmReviewRound> {
  // Not recursive, so a round folder that already exists is an error.
  await mkdir(roundFolder(folder, number))
  const elapsed = stopwatch()
  const machineChecks = await steps.check(jobDir)
  const checkSeconds = elapsed()
  await writeJson(join(roundFolder(folder, number), "delivery.json"), machineChecks)
  summary.machineChecks = machineChecks
  const videoSha256 = await sha256OfFile(join(jobDir, "preview.mp4"))
  const unjudged = { result: null, contactSheet: null, status: "unreviewed" as const }
  const round = { round: number, checkSeconds, videoSha256, machineChecks, ...unjudged }
  // A round is listed only after its check and its hash have succeeded.
  summary.rounds.push(round)
  return round
}

async function repairFilm(review: Review, number: number, result: FilmReviewVerdict, sheet: ContactSheetManifest) {
  const { jobDir, folder, settings, onProgress, render, steps, sources, summary } = review
  await onProgress(`只重做最弱幕 ${result.weakestSceneId}`)
  const repair = requestRepair(summary, result.weakestSceneId, number)
  const outputDir = join(roundFolder(folder, number), "repair")
  // The guard goes along so that the repair step can call it before it commits.
  const request = { settings, result, sheet, outputDir, beforeCommit: sources.guard }
  const { sourceFingerprint, ...answer } = await steps.repair(jobDir, request)
  // The repair changes authored files itself. Its result becomes the new baseline first, or the
  // next guard would take the review's own edit for the user's.
  await sources.expect(sourceFingerprint)
  Object.assign(repair, answer, { status: "rendering" })
  await sources.guard()

  const elapsed = stopwatch()
  await render()
  Object.assign(repair, { renderSeconds: elapsed(), status: "rendered", outcome: "rendered" })
  await sources.guard()
}

async function keepBestRound({ jobDir, folder, threshold, sources, summary, fallback }: Review): Promise<void> {
  const { remainingIssues } = summary
  const best = bestRound(summary)
  // Without any verdict, the first snapshot still brings back the film as it was before repairs.
  const selected = best ?? fallback
  if (selected) {
    await restoreVideo(jobDir, join(roundFolder(folder, selected.round), "snapshot"), sources)
    showRound(summary, selected)
  }
  // Restoring can notice a user's save without throwing, so the code is added here, unless a guard
  // has already reported it.
  if (sources.isStopped && !remainingIssues.includes(USER_MODIFIED)) remainingIssues.push(USER_MODIFIED)
  if (!best) return void remainingIssues.unshift(NOT_REVIEWED)

  const { score, reason, limitations } = best.result
  Object.assign(summary, { status: "reviewed", score, selectedRound: best.round, limitations })
  // A score of 7.5 against a threshold of 8 adds the verdict's reason to the open issues.
  remainingIssues.push(...best.result.remainingIssues, ...(score < threshold ? [reason] : []))
}
