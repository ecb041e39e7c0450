// In which language catalogue entries count, and in which one prompts are shown.

import { failure } from "../../../contracts/failure.ts"
import { isFilled } from "../../../contracts/values.ts"

export type LanguageFilter = { language?: string | null; locale?: string | null }
type SpokenEntry = { language?: string; languages?: readonly string[] }

/**
 * Content can be neutral, but a reader's locale cannot, hence two lists.
 */
const LANGUAGES = ["zh", "en", "neutral"]
const LOCALES = ["zh", "en"]

export function catalogLanguageFilter({ language, locale }: LanguageFilter = {}): LanguageFilter {
  // Null and undefined both mean no filter. An empty string is a value and is refused.
  if (language != null && !LANGUAGES.includes(language)) {
    throw failure("CATALOG_LANGUAGE_INVALID", { code: "INVALID_LANGUAGE", path: "language", status: 400 })
  }
  if (locale != null && !LOCALES.includes(locale)) {
    throw failure("CATALOG_LOCALE_INVALID", { code: "INVALID_LOCALE", path: "locale", status: 400 })
  }
  return { language, locale }
}

/** A language selects exactly that content; a locale also what has no language. The language wins over the locale. */
export function filterCatalogLanguage<Entry extends SpokenEntry>(
  entries: readonly Entry[],
  filter: LanguageFilter = {},
  { keepUnspecified = false }: { keepUnspecified?: boolean } = {},
): Entry[] {
  // Checked before filtering, so a wrong value fails even when there are no entries.
  const { language, locale } = catalogLanguageFilter(filter)
  return entries.filter(entry => {
    // Looks at the single language field alone, and comes first: such an entry stays even when a
    // language is asked for explicitly.
    if (keepUnspecified && !entry.language) return true
    if (language != null) return offers(entry, language)
    return locale == null || offers(entry, locale) || entry.language === "neutral"
  })
}

const offers = ({ language, languages }: SpokenEntry, wanted: string) =>
  language === wanted || (Array.isArray(languages) && languages.includes(wanted))

/** In the order of the workbench's page languages. */
export const PROMPT_LOCALES = ["zh-CN", "en", "zh-Hant", "ja", "ko", "es", "de", "fr", "pt-BR"] as const
type PromptLocale = (typeof PROMPT_LOCALES)[number]
export type PromptTexts = Partial<Record<PromptLocale, string>>

/**
 * The order matters: "zh_HK" must meet the test for traditional script before the general one for
 * "zh". The last step compares the part before the first separator, so "pt" gives "pt-BR" and
 * "en-US" gives "en". An unknown language, or a value that is not a string, gives null.
 */
export function promptLocale(locale: unknown): PromptLocale | null {
  const value = typeof locale === "string" ? locale : ""
  const exact = PROMPT_LOCALES.find(known => known === value)
  if (exact) return exact
  const lower = value.toLowerCase()
  if (/^zh[-_](tw|hk|mo|hant)/.test(lower)) return "zh-Hant"
  if (lower.startsWith("zh")) return "zh-CN"
  return PROMPT_LOCALES.find(known => known.split("-")[0] === lower.split(/[-_]/)[0]) ?? null
}

/** Nothing: the content's own language decides. */
export function uiPromptLocale(
  settings: { uiLanguage?: unknown } | null | undefined,
  languages: readonly unknown[] = [],
): string | undefined {
  // The result is not normalised here; promptLocale does that when promptText receives it.
  const chosen = settings?.uiLanguage
  if (typeof chosen === "string" && chosen && chosen !== "system") return chosen
  return languages.find(isFilled)?.trim()
}

export function promptText(
  prompt: PromptTexts | null | undefined,
  locale?: unknown,
): { language: PromptLocale; text: string } | null {
  if (!prompt) return null
  // A locale that maps to null is skipped, as is an empty text. The language returned is that of
  // the text found, which may differ from the one asked for.
  for (const language of [promptLocale(locale), "en", "zh-CN"] as const) {
    const text = language && prompt[language]
    if (text && typeof text === "string") return { language, text }
  }
  return null
}
