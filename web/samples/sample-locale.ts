// Samples are made in Chinese or English: which of them an interface language shows, and in which version.
import { currentLocale, t } from "../text/i18n.ts"
import { isSampleVisible, searchTerms } from "./sample-search.ts"
import type { ContentLanguage, Sample, SampleGroup } from "./sample-types.ts"

type Spoken = Pick<Sample, "language" | "languages">
type Narrowing = { locale?: string; showAll?: boolean; query?: string }

const LANGUAGE_KEYS = new Map<unknown, string>([
  ["zh", "library.languageChinese"],
  ["en", "library.languageEnglish"],
  ["neutral", "library.languageNeutral"],
])

export function sampleContentLanguage(locale?: unknown): ContentLanguage {
  // The code must end after "zh" or go on with a hyphen or underscore: "zh-TW" and "ZH_cn" give
  // "zh", while "zhx" or no locale gives "en".
  return /^\s*zh([-_]|\s*$)/i.test(String(locale ?? "")) ? "zh" : "en"
}

export const uiSampleLanguage = () => sampleContentLanguage(currentLocale())

export const languageLabel = (language: unknown) => t(LANGUAGE_KEYS.get(language) ?? "library.languageUnknown")

export function visibleLanguage({ language, languages }: Spoken, locale?: unknown): boolean {
  const wanted = sampleContentLanguage(locale)
  return language === wanted || language === "neutral" || (Array.isArray(languages) && languages.includes(wanted))
}

/** A Chinese film has a title for each script that the pages are written in. */
function titleOf({ title, titles = {} }: Sample, spoken = ""): string {
  const locale = currentLocale()
  // The script's own title counts only when the version is in the interface's language. For
  // "zh-TW" and a Chinese version the order is titles["zh-TW"], titles.zh, title; an English
  // version begins at titles.en.
  return (sampleContentLanguage(locale) === spoken && titles[locale]) || titles[spoken] || title
}

export function localizeSample(item: Sample, language: unknown = uiSampleLanguage()): Sample {
  // With fewer than two languages there is no version to choose: only the title may change, and
  // cover and length stay.
  if (!Array.isArray(item.languages) || item.languages.length < 2) {
    return { ...item, title: titleOf(item, item.language) }
  }
  const wanted = sampleContentLanguage(language)
  const variantLanguage = item.languages.includes(wanted) ? wanted : item.language
  // A null in the covers counts as none, so the sample's main cover steps in.
  const cover = item.covers?.[variantLanguage ?? ""] ?? item.cover ?? null
  const title = titleOf(item, variantLanguage)
  // The catalogue's length is that of the first language.
  const seconds = variantLanguage !== item.language && item.previewDurations?.[variantLanguage ?? ""]
  // Spreading false, null or 0 adds nothing, so without a length for this version the catalogue's
  // one stays. The fields after the spread must follow it to replace the old ones.
  return {
    ...item,
    ...(seconds && { approxSeconds: seconds }),
    variantLanguage,
    title,
    cover,
    hasCover: Boolean(cover),
  }
}

export function languageItems<Item extends Spoken>(items: readonly Item[], options: Narrowing = {}): Item[] {
  const { locale = "zh", showAll = false, query = "" } = options
  // A query with at least one word searches across the languages, as showAll does. The result is a
  // new array in each case.
  return showAll || searchTerms(query).length ? [...items] : items.filter(item => visibleLanguage(item, locale))
}

export function localizedGroups(groups: readonly SampleGroup[], options: Narrowing & { browse?: boolean } = {}) {
  return groups.flatMap((group): SampleGroup[] => {
    const spoken = languageItems(group.items, options)
    const items = options.browse ? spoken.filter(item => isSampleVisible(item, options.query)) : spoken
    if (!items.length) return []
    const shown = group.items[group.active]?.no
    const kept = items.findIndex(({ no }) => no === shown)
    // The active index counts places in the full list, so the film is found again by its number.
    // With A, B, C and active 2, narrowing to B, C gives 1. If that film is gone, -1 becomes 0.
    const active = Math.max(0, kept)
    const narration = items.some(item => item.narration)
    const music = items.some(item => item.music)
    return [{ ...group, items, active, title: items[active].title ?? group.title, narration, music }]
  })
}

export function localizedReel(samples: readonly Sample[], order: readonly string[], locale?: string): string[] {
  const visible = languageItems(samples, { locale }).map(({ no }) => no)
  // Visible samples that the order does not name are left out, unless it names none that is
  // visible: then all of them come, in catalogue order.
  const ordered = order.filter(no => visible.includes(no))
  return ordered.length ? ordered : visible
}

const browserLanguages = () => globalThis.navigator?.languages ?? []

export function browserLanguageUrl(address: string, languages: readonly string[] = browserLanguages()): string {
  // The address must not have a query yet. The list travels as JSON: ["en"] becomes
  // %5B%22en%22%5D.
  return `${address}?languages=${encodeURIComponent(JSON.stringify(languages))}`
}

/**
 * Passing undefined on still brings in the browser's languages, since the default applies to it.
 */
export const browserStateUrl = (languages?: readonly string[]) => browserLanguageUrl("/api/state", languages)

/** Scene code could send the same report, so this may only drive what is shown. */
export function isPlaybackEnd(message: Record<string, any> | null | undefined, seconds: number, fps: number): boolean {
  if (message?.kind !== "ended" || message.naturalEnd !== true || message.playing !== false) return false
  if (![seconds, fps].every(value => Number.isFinite(value) && value > 0) || message.fps !== fps) return false
  // Frames count from 0: 2.5 seconds at 30 fps are 75 frames, and the end is reported at frame 74.
  // Any other length or frame is refused.
  const frames = Math.round(seconds * fps)
  return frames > 0 && message.durationInFrames === frames && message.frame === frames - 1
}
