// The four rows of choices above the grid, with what each choice would show.
import { byId } from "../../common/elements.ts"
import { escapeHtml } from "../../common/markup.ts"
import { availableRecipeScenarios } from "../../samples/recipe-ui.ts"
import { SAMPLE_CATEGORIES } from "../../samples/sample-search.ts"
import type { SampleGroup } from "../../samples/sample-types.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import type { Filters } from "../library-context.ts"
import { RATIOS, ratioName, valueLabel } from "../sample-labels.ts"
import { hasSound, inCategory, inScenario, itemsOfRatio, matchesQuery } from "./sample-groups.ts"

/**
 * Draws the rows of radio buttons for scenario, category, ratio and voice, with counts taken from
 * the groups passed in. drawFilterRows may set scenario and then cat back to "all" in the caller's
 * own object, so it has to run before the list is filtered by them. The order inside matters as
 * well, because the categories are counted within the scenario settled above them. drawRow turns
 * the options into markup and leaves out choices that have nothing available.
 */
const CATEGORIES = ["all", ...SAMPLE_CATEGORIES.map(({ key }) => key), "other", "early"]
const VOICES = new Map([
  ["all", "library.soundAll"],
  ["voice", "library.soundNarration"],
  ["music", "library.soundMusic"],
])

/** The filter that each row sets. */
export const ROW_FILTERS = { scenario: "scenario", category: "cat", ratio: "ratio", voice: "voice" } as const
export type Row = keyof typeof ROW_FILTERS

/**
 * count is the number displayed, while available decides whether the choice is drawn. Where
 * available is absent, count serves for both.
 */
type Option = { value: string; label: string; count: number; available?: number }

export const filterRow = (row: Row) => byId("libraryFilters").querySelector<HTMLElement>(`[data-row="${row}"]`)!

function drawRow(row: Row, filters: Filters, options: Option[]): void {
  const current = filters[ROW_FILTERS[row]]
  const markup = ({ value, label, count }: Option) => `<label${row === "scenario" ? ' class="chip"' : ""}>
    <input type="radio" name="library-${row}" value="${value}" data-zr="library.filter.${row}" data-zr-key="${value}"
      ${value === current ? "checked" : ""}>${escapeHtml(label)}${
        value !== "all" || row === "category" ? `<small>${formatNumber(count)}</small>` : ""
      }</label>`
  // The current choice stays even with nothing available, so the row still has a checked radio.
  // All radios are replaced, so whoever had the focus in the row must restore it, as
  // listenToFilters does.
  filterRow(row).innerHTML = options
    .filter(({ value, count, available = count }) => value === "all" || value === current || available > 0)
    .map(markup)
    .join("")
}

/** A scenario or category that nothing is left in goes back to "all". */
export function drawFilterRows(groups: readonly SampleGroup[], filters: Filters): void {
  const draw = (row: Row, values: Iterable<string>, describe: (value: string) => Omit<Option, "value">) =>
    drawRow(
      row,
      filters,
      Array.from(values, value => ({ value, ...describe(value) })),
    )
  // Topics are counted as groups, samples as items: one topic in three ratios is 1 here and 3 in
  // samples.
  const topics = (test: (group: SampleGroup) => boolean) => groups.filter(test).length
  const samples = (among: SampleGroup[], cat: string) =>
    among.filter(group => inCategory(group, cat)).flatMap(({ items }) => items).length

  const scenarios = availableRecipeScenarios(groups.flatMap(({ items }) => items))
  // Written before the row is drawn, so that "all" is the one checked.
  if (!scenarios.includes(filters.scenario)) filters.scenario = "all"
  draw("scenario", scenarios, value => ({
    label: valueLabel("scenario", value),
    count: topics(group => inScenario(group, value)),
  }))

  // A scenario narrows by use already.
  const hasCategories = filters.scenario === "all" || filters.scenario === "more"
  const ofScenario = groups.filter(group => inScenario(group, filters.scenario))
  // The search narrows the counts but not what is available. A category with 3 samples of which
  // none match the query stays in the row with 0, so the row does not jump about while someone
  // types.
  const found = ofScenario.filter(group => matchesQuery(group, filters.q))
  if (!hasCategories || !ofScenario.some(({ category }) => category === filters.cat)) filters.cat = "all"
  // The row is hidden just when cat has been set to "all" above, so no category filters unseen.
  filterRow("category").hidden = !hasCategories
  draw("category", CATEGORIES, value => ({
    label: valueLabel("category", value),
    count: samples(found, value),
    available: samples(ofScenario, value),
  }))

  // Counted over all the groups given, whatever scenario or category is chosen.
  draw("ratio", RATIOS.keys(), value => ({
    label: ratioName(value),
    count: topics(group => itemsOfRatio(group, value).length > 0),
  }))

  const narrated = topics(({ narration }) => narration)
  // With 12 topics of which 0 or all 12 are narrated, the choice would divide nothing.
  filterRow("voice").hidden = narrated === 0 || narrated === groups.length
  draw("voice", VOICES.keys(), value => ({
    label: t(VOICES.get(value)!),
    count: topics(group => hasSound(group, value)),
  }))
}
