// A production's report as plain statements. Only what a user can act on is shown; the rest stays in the report.
import { type Fields, isFilled, isRecord, listOf } from "../../../contracts/values.ts"
import { byId, element, showText } from "../../common/elements.ts"
import { formatNumber, t } from "../../text/i18n.ts"

/**
 * The cap is applied after an unreviewed report's reason has been put in front, so a reason plus
 * five remaining issues shows the reason and the first four.
 */
const MAX_ISSUES = 5
/**
 * A status without an entry here gets no row at all: requestRow drops the request rather than
 * showing it unmarked.
 */
const REQUEST_STATES = new Map([
  ["done", { mark: "✓", key: "app.workSelfReviewDone" }],
  ["changed", { mark: "↪", key: "app.workSelfReviewChanged" }],
  ["unavailable", { mark: "−", key: "app.workSelfReviewUnavailable" }],
])

/** Reports of every age lie on disk, so nothing in them is taken on trust. */
const part = (value: unknown, name: string): Fields => (isRecord(value) && isRecord(value[name]) ? value[name] : {})
/**
 * Number.isFinite converts nothing, so "3", null and NaN are all refused, while 0 passes as a real
 * measurement.
 */
const isAmount = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0

/**
 * Content given as strings is appended as text, so markup inside a report shows as characters. The
 * mark is hidden from screen readers, which leaves them the words alone.
 */
function markedRow(mark: string, ...content: (string | Node)[]): HTMLLIElement {
  const sign = element("span", "review-mark", mark)
  sign.ariaHidden = "true"
  const row = element("li")
  row.append(sign, ...content)
  return row
}

/**
 * Gives a list of one row or none, so that flatMap in renderWorkSelfReview leaves out entries that
 * can't be shown.
 */
function requestRow(entry: unknown): HTMLLIElement[] {
  if (!isRecord(entry) || !isFilled(entry.request)) return []
  // The cast only satisfies the type checker. A status that isn't a string finds no key in the map
  // and ends at the next check.
  const state = REQUEST_STATES.get(entry.status as string)
  if (!state) return []
  const row = markedRow(state.mark, `${t(state.key)} · ${entry.request}`)
  row.dataset.status = String(entry.status)
  if (isFilled(entry.how)) row.append(element("small", "hint", entry.how))
  return [row]
}

/**
 * Each id needs a second element on the page named after it with "Heading" at the end; list and
 * heading are shown or hidden together. Replacing all children keeps rows of an earlier work from
 * staying.
 */
function showRows(id: string, rows: HTMLElement[]): void {
  byId(id).replaceChildren(...rows)
  byId(id).hidden = byId(`${id}Heading`).hidden = !rows.length
}

export function renderWorkSelfReview(job: object): void {
  const section = document.getElementById("workSelfReview")
  if (!section) return
  const report = part(job, "report")
  const review = part(report, "review")
  // The filter makes a new array, so the unshift further down changes this list and not the report
  // itself.
  const issues = listOf(review.remainingIssues).filter(isFilled)
  // Scores run from 0 to 10. A 0 is kept and shown, which is why later checks compare with null;
  // an 11 counts as no score.
  const score = isAmount(review.score) && review.score <= 10 ? review.score : null
  const unreviewed = review.status === "unreviewed"
  // This can be settled before the reason joins the issues, because a reason is only added when
  // the review is "unreviewed", and that alone shows the section.
  section.hidden = !unreviewed && score === null && !issues.length

  const scored =
    score === null ? "" : t("app.workSelfReviewScore", { score: formatNumber(score, { maximumFractionDigits: 1 }) })
  // "Unreviewed" wins over a score, should a report hold both.
  showText(byId("workSelfReviewResult"), unreviewed ? t("app.workSelfReviewUnreviewed") : scored)
  // The reason goes first so that the cap can't cut it off, and is skipped when the issues already
  // name it.
  if (unreviewed && isFilled(review.reason) && !issues.includes(review.reason)) issues.unshift(review.reason)
  showRows(
    "workSelfReviewIssues",
    issues.slice(0, MAX_ISSUES).map(issue => markedRow("△", issue)),
  )
  showRows("workSelfReviewRequests", listOf(report.requestChecklist).flatMap(requestRow))
}

function timingParts(production: Fields): string[] {
  // The same figure gets one of two labels: first playable when a browser measured it, MP4 ready
  // for any other or missing source.
  const measuredHere = production.firstVideoTimingSource === "browser-loadeddata"
  const steps = [
    [t("app.settingsTimingAuthoring"), production.authoringSeconds],
    [t("app.workVoice"), production.audioSeconds],
    [t("app.workRendering"), production.renderSeconds],
    [t("app.settingsTimingCheck"), production.checkSeconds],
    [t(measuredHere ? "app.settingsTimingFirstPlayable" : "app.settingsTimingMp4Ready"), production.firstVideoSeconds],
    [t("app.settingsTimingTotal"), production.totalSeconds],
  ]
  const oneDecimal = { minimumFractionDigits: 1, maximumFractionDigits: 1 }
  // A step without a usable time is left out rather than shown as zero: { audioSeconds: 4,
  // renderSeconds: -1 } gives one part, for the voice at 4.0.
  return steps.flatMap(([label, seconds]) =>
    isAmount(seconds) ? t("app.settingsTimingSeconds", { label, seconds: formatNumber(seconds, oneDecimal) }) : [],
  )
}

/**
 * Speaks only when hasDocument is exactly false. A job without a description request, or one that
 * leaves the field out, gets an empty text. The job's own note comes before the report's, and the
 * general sentence stands in when neither is filled.
 */
function provenanceOf(job: object): string {
  if (part(job, "descriptionRequest").hasDocument !== false) return ""
  const notes = [job, part(job, "report")].map(holder => part(holder, "descriptionSource").note)
  return notes.find(isFilled) ?? t("app.settingsNoDocumentProvenance")
}

export function renderDeliveryQuality(job: object): void {
  renderWorkSelfReview(job)
  const report = part(job, "report")
  const { qualityAndLimits } = part(report, "delivery")
  const quality = typeof qualityAndLimits === "string" ? qualityAndLimits : ""
  const production = part(report, "descriptionProduction")
  const timings = timingParts(production)
  const provenance = provenanceOf(job)
  // Number(null) would be 0 and read as "0 attempts"; falling back to NaN makes the integer check
  // drop it.
  const count = Number(production.attempts ?? Number.NaN)
  const attempts = Number.isInteger(count) ? [t("app.settingsAuthoringAttempts", { count })] : []
  // Attempts don't count here: a report with nothing but an attempt count leaves the panel hidden,
  // though its text is still written.
  byId("deliveryQualityPanel").hidden = !quality && !timings.length && !provenance
  showText(byId("deliveryQualityText"), quality)
  showText(byId("descriptionProvenance"), provenance)
  showText(byId("descriptionProductionTiming"), [...timings, ...attempts].join(" · "))
}

export function documentAssetsNote(job: object): string {
  const { figures, tables, figuresUsed } = part(job, "documentAssets")
  // Zero and missing are alike here, so a note needs at least one figure or table.
  if (!figures && !tables) return ""
  const found = { figures: formatNumber(Number(figures) || 0), tables: formatNumber(Number(tables) || 0) }
  // A figuresUsed of 0 is finite and still gives the "used" sentence; only a missing or
  // non-numeric count falls back to what was found.
  return Number.isFinite(figuresUsed)
    ? t("app.settingsDocumentAssetsUsed", { ...found, used: formatNumber(figuresUsed as number) })
    : t("app.settingsDocumentAssetsFound", found)
}
