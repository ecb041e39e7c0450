// What a sample's recipe is for, and how cards and the live dialog show it.
import { RECIPE_SCENARIOS } from "../../contracts/workbench/samples.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { escapeRecipeHTML, renderRecipeMarkdown } from "./recipe-markdown.ts"
import type { Recipe, Sample } from "./sample-types.ts"

export { RECIPE_SCENARIOS }

type Entry = Partial<Sample> | null | undefined

const SHOWN_SECTIONS = 3

/**
 * A missing sample and an unknown scenario both fall under "more", so the filter and the list of
 * scenarios agree on where each one belongs.
 */
export const sampleScenario = (sample: Entry): string =>
  RECIPE_SCENARIOS.find(key => key === sample?.scenario) ?? "more"

export const matchesRecipeScenario = (sample: Entry, scenario: string) =>
  scenario === "all" || sampleScenario(sample) === scenario

export function availableRecipeScenarios(samples: readonly Entry[] = []): string[] {
  const present = new Set(samples.map(sampleScenario))
  // The order is that of the fixed list, not of the samples. With no samples the answer is still
  // ["all"].
  return ["all", ...[...RECIPE_SCENARIOS, "more"].filter(key => present.has(key))]
}

/**
 * Uses || so that an empty text, too, gives way to the next one.
 */
export const recipeSummary = (sample: Entry) =>
  sample?.recipeView?.summary || sample?.description || sample?.summary || ""

export function recipeAdaptationLabel(sample: Entry): string {
  // Missing, zero, negative and endless values all give an empty label.
  const minutes = sample?.minutesToAdapt ?? 0
  return Number.isFinite(minutes) && minutes > 0
    ? t("library.recipeAdaptation", { minutes: formatNumber(minutes) })
    : ""
}

export const recipeStartLabel = () => t("library.recipeStart")

export function recipeSectionsHTML(recipe?: Recipe | null): string {
  const sections = Array.isArray(recipe?.sections) ? recipe.sections : []
  // The title is escaped here, but the body is not: the Markdown renderer escapes it, and doing it
  // twice would show the entities as text.
  return sections
    .slice(0, SHOWN_SECTIONS)
    .map(({ title, body }) => `<section><h4>${escapeRecipeHTML(title)}</h4>${renderRecipeMarkdown(body)}</section>`)
    .join("")
}
