// Looks at a film as a reviewer would and improves it in a few rounds. Its caller holds the processing lock.
import { checkDelivery } from "../../checks/delivery.ts"
import { createContactSheet } from "./contact-sheet.ts"
import { repairWeakestScene, reviewFilm } from "./critique.ts"
import type { RestoreHooks } from "./picture-snapshot.ts"
import { refusal } from "./refusal.ts"
import type { FilmReviewRepair, FilmReviewRound, FilmReviewSummary, ReviewPlan, ReviewSteps } from "./review-record.ts"
import { runVideoReview } from "./video-review.ts"

export type { FilmReviewRepair, FilmReviewRound, FilmReviewSummary }

/**
 * A caller must give settings and render. The rest of the plan has defaults in runFilmReview.
 */
export type FilmReviewOptions = Pick<ReviewPlan, "settings" | "render"> &
  Partial<ReviewPlan> & { source?: "mp4" | "compiled" }
export type FilmReviewOperations = Partial<ReviewSteps> & RestoreHooks & { check?: (...given: any[]) => Promise<any> }

type SwitchedOff = Partial<Omit<FilmReviewSummary, "status">> & { status: "off" }

/**
 * Settles whether a review runs and with what limits and steps, then hands over to the one for the
 * source. A review that is switched off touches no file.
 */
export async function runFilmReview(
  jobDir: string,
  options: FilmReviewOptions,
  operations: FilmReviewOperations = {},
): Promise<FilmReviewSummary | SwitchedOff> {
  const { settings, render, onProgress = () => {}, source = "mp4", threshold = 8, maxRounds = 3 } = options
  // Comes before the options are checked, so wrong limits do no harm while the review is off.
  // Missing settings count as off.
  if (!settings?.review || settings.review === "off") return { status: "off", rounds: [], repairs: [], score: null }
  // Both ends are allowed. Number.isFinite also turns away NaN and numbers given as text.
  const hasTarget = Number.isFinite(threshold) && threshold >= 0 && threshold <= 10
  const hasRounds = Number.isInteger(maxRounds) && maxRounds >= 1
  if (!["mp4", "compiled"].includes(source) || !hasTarget || !hasRounds) throw refusal("REVIEW_OPTIONS_INVALID")

  const plan = { settings, render, onProgress, threshold, maxRounds }
  const { sheet = createContactSheet, review = reviewFilm, repair = repairWeakestScene } = operations
  // The settled steps come after the spread, so an operation passed as undefined cannot erase its
  // default.
  const steps = { ...operations, sheet, review, repair }
  // Only a finished video has a delivery to check, so the compiled review gets no default for it.
  if (source === "mp4") return runVideoReview(jobDir, plan, { ...steps, check: operations.check ?? checkDelivery })
  // Imported on demand, so a review of an mp4 does not load the compiled path.
  return (await import("./compiled-review.ts")).runCompiledFilmReview(jobDir, plan, steps)
}
