// The words and the cover by which samples and templates are shown.
import { escapeHtml } from "../common/markup.ts"
import type { Sample, UsedTemplate } from "../samples/sample-types.ts"
import { catalogText } from "../text/catalog-text.ts"
import { formatDuration, formatNumber, t } from "../text/i18n.ts"

export const RATIOS = new Map([
  ["all", "library.ratioAll"],
  ["16:9", "library.ratioLandscape"],
  ["9:16", "library.ratioPortrait"],
  ["1:1", "library.ratioSquare"],
])

const MOST_USES = 3

export const prefersStillness = () => matchMedia("(prefers-reduced-motion: reduce)").matches

/** A text of the catalogue, ready to stand in markup. */
export const text = (key: string, params?: Record<string, unknown>) => escapeHtml(t(key, params))

/** The text of a value among several: "category" and "kids" give that of the key that ends in "categoryKids". */
export const valueLabel = (row: string, value: string) => t(`library.${row}${value[0].toUpperCase()}${value.slice(1)}`)

export const ratioName = (ratio = "") => (RATIOS.has(ratio) ? t(RATIOS.get(ratio)!) : ratio)

export const coverFit = (ratio?: string) => (ratio === "9:16" ? "portrait" : ratio === "1:1" ? "square" : "landscape")

export const listed = (phrases: readonly string[]) => phrases.join(t("library.listSeparator"))

export const placeLabel = (index: number, total: number) => `${formatNumber(index + 1)} / ${formatNumber(total)}`

export const sceneTitle = (template?: UsedTemplate) =>
  catalogText("scene", template?.no, "title", template?.title ?? "")

export const templateName = (template: UsedTemplate) => `${template.no} ${sceneTitle(template)}`.trim()

export const sceneBestFor = (no: string, phrases: readonly string[] = []) =>
  phrases.map((phrase, at) => catalogText("scene", no, `bestFor_${at + 1}`, phrase))

export function soundLabel({ narration, music }: Pick<Sample, "narration" | "music">): string {
  if (narration) return t(music ? "library.soundBoth" : "library.soundNarration")
  return t(music ? "library.soundMusic" : "library.soundSilent")
}

/** The first use of every template comes before any second one. */
export function fitFor(templates: readonly UsedTemplate[], uses: ReadonlyMap<string, readonly string[]>): string[] {
  const ranked = templates.flatMap(({ no }) => (uses.get(no) ?? []).map((phrase, rank) => ({ phrase, rank })))
  const phrases = ranked.toSorted((a, b) => a.rank - b.rank).map(({ phrase }) => phrase)
  return [...new Set(phrases)].slice(0, MOST_USES)
}

/** The catalogue's lengths are about right. */
export const durationClock = (seconds: number) => formatDuration(Math.round(seconds))

export function coverMarkup({ cover, title, ratio }: Pick<Sample, "cover" | "title" | "ratio">): string {
  if (!cover) return `<span class="cover-title" aria-hidden="true">${escapeHtml(title)}</span>`
  return `<img class="${coverFit(ratio)}" src="${escapeHtml(cover)}" alt="" loading="lazy">`
}
