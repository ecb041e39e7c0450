// The catalogue's fixed categories, and how typed words find a sample. The words below are data, not interface text.
import type { Sample } from "./sample-types.ts"

const category = (key: string, source: string, en: string) => Object.freeze({ key, source, zh: source, en })

export const SAMPLE_CATEGORIES = Object.freeze([
  category("kids", "儿童故事", "Kids' Stories"),
  category("classic", "经典故事", "Classic Tales"),
  category("poetry", "诗词文化", "Poetry & Culture"),
  category("promo", "产品宣传", "Product Promos"),
  category("explainer", "科普讲解", "Explainers"),
  category("data", "数据报告", "Data & Reports"),
  category("notice", "生活通知", "Everyday Notices"),
  category("sorvane", "澄幕介绍", "About Sorvane"),
])

/**
 * Looks up the id by the Chinese source name, not by the key, and adds two names that are not
 * among the categories.
 */
export const CATEGORY_ID: Readonly<Record<string, string>> = Object.freeze({
  全部: "all",
  ...Object.fromEntries(SAMPLE_CATEGORIES.map(({ source, key }) => [source, key])),
  早期样片: "early",
})

/**
 * NFKC makes full-width letters equal to plain ones, so "Ａｂ" becomes "ab". Query and text both
 * pass through here; otherwise they would not meet.
 */
export const normalizeSearch = (value: unknown) =>
  String(value ?? "")
    .normalize("NFKC")
    .toLowerCase()

/**
 * Spaces at the ends leave empty pieces, which are dropped. A blank query gives no terms and so
 * counts as no query.
 */
export const searchTerms = (query: unknown) => normalizeSearch(query).split(/\s+/u).filter(Boolean)

/** A hidden sample stays out of browsing only: a search finds it. */
export function isSampleVisible(sample: Pick<Sample, "defaultHidden">, query?: unknown): boolean {
  return sample?.defaultHidden !== true || searchTerms(query).length > 0
}

export function matchesSearchText(text: unknown, query: unknown): boolean {
  const searched = normalizeSearch(text)
  // Each term must occur, in any order and also inside a word. Without terms the test holds for
  // every text.
  return searchTerms(query).every(term => searched.includes(term))
}

export function sampleSearchText(sample: Partial<Sample>): string {
  const { no, title, titles, otherTitle, category, categoryName, tags, kind } = sample
  // A sample may carry the source name or the key. Either way both names are added, so one with
  // "kids" is found by "stories" and by "故事".
  const row = SAMPLE_CATEGORIES.find(({ source, key }) => category === source || category === key)
  const names = [no, title, ...Object.values(titles ?? {}), otherTitle]
  const words = [...names, category, categoryName, row?.zh, row?.en, ...(tags ?? []), kind]
  return normalizeSearch(words.filter(Boolean).join(" "))
}

export const matchesSampleQuery = (sample: Partial<Sample>, query: unknown) =>
  matchesSearchText(sampleSearchText(sample), query)
