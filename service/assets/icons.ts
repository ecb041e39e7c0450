// The icons that come with the application, found by their name or by words in English and Chinese.
import icons from "../../capabilities/shared/icons/bootstrap-filled.json"
import { failure } from "../../contracts/failure.ts"

export type Icon = { name: string; keywords: string[]; viewBox: string; path: string }

export const iconCount: number = icons.length

/**
 * null and undefined become an empty string, so callers can pass unchecked input.
 */
const normalised = (value: unknown) =>
  String(value ?? "")
    .trim()
    .toLocaleLowerCase()
/**
 * Drops spaces, underscores and hyphens, so "Arrow Right" and "arrow-right" both become
 * "arrowright".
 */
const compacted = (value: unknown) => normalised(value).replace(/[\s_-]+/g, "")

/**
 * Tries the name as given and without a final "-filled", so "House-Filled" also finds an icon
 * named "house". There is no partial matching here; that is left to searchIcons.
 */
export function findIcon(name: unknown): Icon | undefined {
  const wanted = normalised(name)
  return icons.find(icon => icon.name === wanted || icon.name === wanted.replace(/-filled$/, ""))
}

export function iconNotFound(name: unknown): Error {
  const hint = "请先用 search_icons（或 node tools/run.mjs icon-search 关键词）查找实心图标的名称。"
  return failure("ICON_NOT_FOUND", { params: { name: String(name) }, hint })
}

export function resolveIcon(name: unknown): Icon {
  const icon = findIcon(name)
  if (!icon) throw iconNotFound(name)
  return icon
}

/** The best first. */
export function searchIcons(query: unknown, { limit = 12 }: { limit?: number } = {}): Icon[] {
  // The limit is kept between 1 and 50: 0 gives 1, 80 gives 50, and NaN gives the default of 12.
  const count = Number.isNaN(limit) ? 12 : Math.min(50, Math.max(1, limit))
  const needle = normalised(query)
  if (!needle) return icons.slice(0, count)
  // Equal scores are ordered by name under a fixed locale, so the order does not depend on the
  // machine's language.
  return icons
    .map(icon => ({ icon, score: scoreOf(icon, needle) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.icon.name.localeCompare(b.icon.name, "en"))
    .slice(0, count)
    .map(({ icon }) => icon)
}

/**
 * The best match over name and keywords counts: 3 for a whole term, 2 for its beginning, 1 for a
 * part once separators are dropped, 0 for none. For an icon "arrow-right", "arrow" scores 2 and
 * "right" scores 1, unless a keyword does better.
 */
function scoreOf({ name, keywords }: Icon, needle: string): number {
  const terms = [name, ...keywords].map(normalised)
  if (terms.includes(needle)) return 3
  if (terms.some(term => term.startsWith(needle))) return 2
  return terms.some(term => compacted(term).includes(compacted(needle))) ? 1 : 0
}
