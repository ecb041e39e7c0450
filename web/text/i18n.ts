// Every text of the pages. A sentence is one entry with placeholders, never two pieces put together.
import type { Channel } from "../../contracts/channel.ts"
import { chooseLocale } from "../../contracts/locale.ts"
import manifest from "../locales/index.json" with { type: "json" }
import { type Dictionary, loadDictionary } from "./dictionaries.ts"

export { loadDictionary }

type DictionarySet = Record<string, Dictionary>
export type TextParams = Record<string, unknown>

export const LOCALES: readonly string[] = Object.freeze(manifest.locales.map(({ code }) => code))
export const SOURCE_LOCALE = manifest.source
export const FALLBACK_LOCALE = manifest.fallback
export const NAMESPACES: readonly string[] = Object.freeze([...manifest.namespaces])
export const UI_LANGUAGE_KEY = manifest.storageKey

/**
 * Without a document, as under Node, the texts are those of the source language and neither the
 * navigator nor the storage is asked.
 */
const inPage = typeof document !== "undefined"
const locale = inPage
  ? pickLocale(navigator.languages?.length ? navigator.languages : [navigator.language ?? ""], storedUiLanguage())
  : SOURCE_LOCALE
/**
 * The order in which languages are consulted. The source has to stay last, because `sourceTexts`
 * is taken from the end of the chain; the set drops the double when the reader's language is
 * itself the fallback.
 */
const consulted = locale === SOURCE_LOCALE ? [locale] : [...new Set([locale, FALLBACK_LOCALE, SOURCE_LOCALE])]
/**
 * Importing modules wait for this, which is why `t` can be synchronous and may be called while
 * they load.
 */
const chain = await Promise.all(consulted.map(loadLanguage))
const plurals = new Intl.PluralRules(locale)
const plainNumbers = new Intl.NumberFormat(locale)
let edition: Channel = inPage && document.documentElement.dataset.edition === "mas" ? "mas" : "direct"
if (inPage) document.documentElement.lang = locale
// A page without a script of its own.
if (inPage && document.documentElement.hasAttribute("data-i18n-start")) applyTranslations()

/** The Chinese texts, by which those that the service sends are recognised. */
export const sourceTexts: DictionarySet = chain[chain.length - 1]

/**
 * `loadDictionary` turns a failed read into an empty dictionary, so one missing file does not
 * reject the whole language.
 */
async function loadLanguage(code: string): Promise<DictionarySet> {
  return Object.fromEntries(await Promise.all(NAMESPACES.map(async name => [name, await loadDictionary(code, name)])))
}

export const currentLocale = () => locale
export const currentEdition = () => edition
export const localeOptions = () => manifest.locales.map(option => ({ ...option }))

/**
 * Holds for lookups from now on. Texts already written into the page stay until they are
 * translated again.
 */
export function setChannelEdition(next: Channel): void {
  edition = next
}

export function pickLocale(preferred: readonly unknown[] = [], stored?: unknown): string {
  return chooseLocale(LOCALES, FALLBACK_LOCALE, preferred, stored)
}

export function storedUiLanguage(): string {
  try {
    const stored = localStorage.getItem(UI_LANGUAGE_KEY)
    // A stored language that is no longer listed counts as no choice.
    return stored && LOCALES.includes(stored) ? stored : "system"
  } catch {
    return "system"
  }
}

export function setUiLanguage(choice: string): void {
  // Refused before the storage is touched, so an unlisted code is never saved by this function.
  if (choice !== "system" && !LOCALES.includes(choice)) throw new TypeError(`不支持的界面语言：${choice}`)
  try {
    if (choice === "system") localStorage.removeItem(UI_LANGUAGE_KEY)
    else localStorage.setItem(UI_LANGUAGE_KEY, choice)
  } catch {
    // A storage that refuses costs only the memory of the choice.
  }
  // The locale, the chain and the plural rules are fixed when the module loads, so a new choice
  // takes effect only through a reload.
  globalThis.location?.reload()
}

/**
 * Splits at the first dot, so a name may hold further dots. `dot < 1` turns away keys without a
 * namespace, such as `.a`, and the own-key checks keep inherited names like `constructor` from
 * passing as texts.
 */
function entryOf(set: DictionarySet, key: string) {
  const dot = key.indexOf(".")
  const [namespace, name] = [key.slice(0, dot), key.slice(dot + 1)]
  if (dot < 1 || !Object.hasOwn(set, namespace) || !Object.hasOwn(set[namespace], name)) return undefined
  return set[namespace][name] ?? undefined
}

/**
 * An empty entry counts as untranslated, and the search goes on to the next language.
 */
function lookUp(key: string) {
  for (const set of chain) {
    const entry = entryOf(set, key)
    if (entry !== undefined && entry !== "") return entry
  }
  return undefined
}

/** With `only`, no other dictionaries are consulted. A key that is found nowhere stands for itself. */
export function t(key: string, params: TextParams = {}, only?: DictionarySet): string {
  const variant = `${key}@${edition}`
  // The variant is sought through the whole chain before the plain key. One that exists only in a
  // later language therefore wins over the plain entry in the reader's own.
  const entry = only ? (entryOf(only, variant) ?? entryOf(only, key)) : (lookUp(variant) ?? lookUp(key))
  if (entry === undefined) return key
  const text = typeof entry === "object" ? pluralForm(entry, Number(params.count)) : String(entry)
  // A replacing function inserts values literally, so `$&` in a value has no special meaning, and
  // braces within a value are not filled in turn. A placeholder without a value stays visible;
  // `localizedError` relies on that to notice a gap.
  return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(params, name) && params[name] !== undefined ? String(params[name]) : placeholder,
  )
}

/**
 * The category is reckoned for the page's language. An entry that lacks it, or a count that is no
 * number, gets `other`.
 */
const pluralForm = (forms: Record<string, string>, count: number) =>
  forms[Number.isFinite(count) ? plurals.select(count) : "other"] ?? forms.other ?? ""

export function applyTranslations(root: ParentNode | null = globalThis.document): void {
  if (!root?.querySelectorAll) return
  // Set as text, so markup in an entry would appear as characters.
  for (const marked of root.querySelectorAll("[data-i18n]")) marked.textContent = t(marked.getAttribute("data-i18n")!)
  for (const marked of root.querySelectorAll("[data-i18n-attr]")) {
    // Several pairs are parted by semicolons, each an attribute, a colon and a key; incomplete
    // pairs are skipped.
    for (const pair of marked.getAttribute("data-i18n-attr")!.split(";")) {
      const [attribute, key] = pair.split(":").map(part => part.trim())
      if (attribute && key) marked.setAttribute(attribute, t(key))
    }
  }
}

/** In decimal units, as the language writes them: French has Mo and Go. */
export function formatBytes(bytes: number, gigabyteDigits: number): string {
  const style = { style: "unit", unitDisplay: "short" } as const
  // Below a gigabyte the number is whole and at least 1: 147e6 bytes give 147, and 300,000 give 1
  // rather than 0. `gigabyteDigits` counts only from 1e9 upwards.
  if (bytes < 1e9) return formatNumber(Math.max(1, Math.round(bytes / 1e6)), { ...style, unit: "megabyte" })
  const digits = { minimumFractionDigits: gigabyteDigits, maximumFractionDigits: gigabyteDigits }
  return formatNumber(bytes / 1e9, { ...style, unit: "gigabyte", ...digits })
}

export function joinSentences(...sentences: (string | null | undefined | false)[]): string {
  return sentences.filter(Boolean).join(["zh-CN", "zh-Hant", "ja"].includes(locale) ? "" : " ")
}

/** Making a format takes far longer than using it, and a timeline asks for hundreds of numbers at once. */
const numberFormats = new Map<string, Intl.NumberFormat>()

export function formatNumber(value: number, options?: Intl.NumberFormatOptions): string {
  if (!options) return plainNumbers.format(value)
  const key = JSON.stringify(options)
  if (!numberFormats.has(key)) numberFormats.set(key, new Intl.NumberFormat(locale, options))
  return numberFormats.get(key)!.format(value)
}

export function formatDate(
  value: Date | number | string | null | undefined,
  options: Intl.DateTimeFormatOptions = { dateStyle: "medium", timeStyle: "short" },
): string {
  // `new Date(null)` would be the start of 1970, so an absent value is turned into NaN and ends as
  // an empty text.
  const date = new Date(value ?? Number.NaN)
  return Number.isNaN(date.getTime()) ? "" : new Intl.DateTimeFormat(locale, options).format(date)
}

export function formatList(items: readonly string[], options: Intl.ListFormatOptions = { type: "conjunction" }) {
  return new Intl.ListFormat(locale, options).format(items)
}

/** A film's length, in the player's own form: "0:28", "1:02:03". */
export function formatDuration(value: unknown): string {
  // Whatever is no number, and whatever is negative, counts as 0; fractions are cut, so 59.6 gives
  // "0:59".
  const whole = Math.max(0, Math.floor(Number(value) || 0))
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  const two = (part: number) => formatNumber(part, { minimumIntegerDigits: 2 })
  const ahead = hours ? `${formatNumber(hours)}:${two(minutes)}` : formatNumber(minutes)
  return `${ahead}:${two(seconds)}`
}
