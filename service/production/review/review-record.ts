// What a review puts on record, whether it looks at an MP4 or at the compiled picture.
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { writeJson } from "../../base/common.ts"
import type { DeliveryCheckReport } from "../../checks/delivery.ts"
import type { createContactSheet } from "./contact-sheet.ts"
import type { FilmReviewVerdict, repairWeakestScene, reviewFilm } from "./critique.ts"
import type { AnswerFacts } from "./question.ts"
import type { RepairAnswer } from "./scene-repair.ts"

/** The report of the delivery check, or of a compiled picture's frame check. */
export type MachineChecks = Pick<DeliveryCheckReport, "pass" | "complete"> &
  Partial<Pick<DeliveryCheckReport, "artifact" | "sceneCode" | "perceptual" | "slideshow">>

export type FilmReviewRound<Checks = MachineChecks> = Partial<AnswerFacts> & {
  round: number
  checkSeconds?: number
  /** Of a compiled picture, its fingerprint. */
  videoSha256: string
  machineChecks: Checks | null
  result: FilmReviewVerdict | null
  contactSheet: string | null
  status: "unreviewed" | "reviewed"
  sheetSeconds?: number
}

export type FilmReviewRepair = Partial<RepairAnswer> & {
  sceneId: string
  afterRound: number
  status: "requested" | "rendering" | "rendered" | "selected" | "discarded"
  outcome: "pending" | "rendered" | "failed"
  renderSeconds?: number
  error?: string
}

export type FilmReviewSummary<Checks = MachineChecks> = {
  status: "unreviewed" | "reviewed"
  mode: VideoSettings["review"] | undefined
  source?: "compiled"
  threshold: number
  maxRounds: number
  score: number | null
  selectedRound: number | null
  rounds: FilmReviewRound<Checks>[]
  repairs: FilmReviewRepair[]
  remainingIssues: string[]
  contactSheet: string | null
  machineChecks: Checks | null
  videoSha256?: string
  limitations?: string[]
  /** These three of a compiled picture: why its review failed, and why its score is below the target. */
  reason?: string
  errorCode?: string
  summary?: string
  totalSeconds?: number
}

export type ReviewPlan = {
  settings: Partial<VideoSettings>
  /** Produces the work again from its saved storyboard, and starts no review. */
  render: (hooks?: { guard: () => Promise<void> }) => Promise<unknown>
  onProgress: (message: string) => unknown
  threshold: number
  maxRounds: number
}

export type ReviewSteps = {
  sheet: typeof createContactSheet
  review: typeof reviewFilm
  repair: typeof repairWeakestScene
}

export const NOT_REVIEWED = "未评审"
export const UNAVAILABLE = "REVIEW_UNAVAILABLE"
export const SELF_CHECK_FAILED = "自检未完成，已保留可播放的画面，请稍后重试"

export const newReviewFolder = (jobDir: string) => join(jobDir, "review", randomUUID())
export const roundFolder = (folder: string, round: number) => join(folder, `round-${round}`)

/** Answers how to ask for the seconds since now. */
export function stopwatch(): () => number {
  const startedAt = performance.now()
  return () => (performance.now() - startedAt) / 1000
}

export function newSummary<Checks>(plan: ReviewPlan, source?: "compiled"): FilmReviewSummary<Checks> {
  const { settings, threshold, maxRounds } = plan
  return {
    status: "unreviewed",
    mode: settings.review,
    ...(source && { source }),
    threshold,
    maxRounds,
    score: null,
    selectedRound: null,
    rounds: [],
    repairs: [],
    remainingIssues: [],
    contactSheet: null,
    machineChecks: null,
  }
}

type Judged<Checks> = FilmReviewRound<Checks> & { result: FilmReviewVerdict }

/** Of equal scores the earlier: a repair has to prove itself. */
export function bestRound<Checks>({ rounds }: FilmReviewSummary<Checks>): Judged<Checks> | undefined {
  const judged = rounds.filter((round): round is Judged<Checks> => round.status === "reviewed")
  return judged.sort((a, b) => b.result.score - a.result.score)[0]
}

export function showRound<Checks>(summary: FilmReviewSummary<Checks>, round: FilmReviewRound<Checks>): void {
  const { machineChecks, contactSheet, videoSha256 } = round
  Object.assign(summary, { machineChecks, contactSheet, videoSha256 })
}

export function requestRepair({ repairs }: FilmReviewSummary, sceneId: string, afterRound: number): FilmReviewRepair {
  const repair: FilmReviewRepair = { sceneId, afterRound, status: "requested", outcome: "pending" }
  repairs.push(repair)
  return repair
}

export function failPendingRepair({ repairs }: FilmReviewSummary, error: string): void {
  const repair = repairs.at(-1)
  if (repair?.outcome === "pending") Object.assign(repair, { outcome: "failed", error })
}

/** The repairs before the selected round are part of the film that stays. */
export function settleRepairs({ repairs, selectedRound }: FilmReviewSummary): void {
  for (const repair of repairs) repair.status = repair.afterRound < (selectedRound ?? 0) ? "selected" : "discarded"
}

export const writeRound = (folder: string, round: FilmReviewRound) =>
  writeJson(join(roundFolder(folder, round.round), "review.json"), round)

export async function writeSummary(folder: string, summary: FilmReviewSummary): Promise<void> {
  for (const round of summary.rounds) await writeRound(folder, round)
  await writeJson(join(folder, "summary.json"), summary)
}
