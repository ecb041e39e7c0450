// The texts of the main process: menus, dialogs and its own answers. They come from the catalogue of the pages.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { editionCopy } from "../contracts/channel.ts"
import { chooseLocale } from "../contracts/locale.ts"
import { isRecord } from "../contracts/values.ts"
import { capabilitiesFor } from "../service/base/channel.ts"
import { appDir } from "../service/base/disk/paths.ts"
import { getSettings } from "../service/workspace/settings/settings-store.ts"

type Dictionary = Record<string, unknown>
type Params = Record<string, unknown>
type Policy = { locales: { code: string }[]; source: string; fallback: string }

/** The dictionaries stand in the order in which they are asked. */
type DesktopTexts = { locale: string; dictionaries: Dictionary[]; errors: Dictionary[]; policy: Policy }

export const TEXTS_CHANNEL = "quenlomir:texts"

/**
 * A set, so the same function subscribed twice is called once and one unsubscribe removes it.
 */
const listeners = new Set<() => void>()
/**
 * Until the first load the empty list makes t answer with the bare key, and it is also the sign by
 * which ensureDesktopLocale knows that nothing is loaded.
 */
let current: DesktopTexts = {
  locale: "zh-CN",
  dictionaries: [],
  errors: [],
  policy: { locales: [], source: "zh-CN", fallback: "en" },
}

export const desktopTexts = () => current

/**
 * Rejects for an absent file as for broken JSON. For index.json that fails the whole load; for a
 * dictionary readDictionaries turns it into {}.
 */
const read = async (folder: string, name: string) =>
  JSON.parse(await readFile(join(folder, "web", "locales", name), "utf8"))
/**
 * The set drops repeats but keeps the order: "en" with fallback "en" and source "zh-CN" gives
 * ["en", "zh-CN"].
 */
const lookupOrder = (locale: string, { fallback, source }: Policy) => [...new Set([locale, fallback, source])]

function readDictionaries(folder: string, languages: string[], namespace: string): Promise<Dictionary[]> {
  const forEdition = (entries: unknown) =>
    isRecord(entries) ? editionCopy<Dictionary>(entries, capabilitiesFor().helpEdition) : {}
  // One result for each language, at the same position, even where the file could not be read.
  // loadDesktopLocale pairs the namespaces by that position.
  return Promise.all(
    languages.map(language => read(folder, `${language}/${namespace}.json`).then(forEdition, () => ({}))),
  )
}

/**
 * Only reads and answers; the current texts change in replace alone. A failed load therefore
 * leaves the former language in use.
 */
export async function loadDesktopLocale(languages: readonly string[], stored?: unknown, folder = appDir()) {
  const policy: Policy = await read(folder, "index.json")
  const codes = policy.locales.map(({ code }) => code)
  const locale = chooseLocale(codes, policy.fallback, languages, stored)
  const order = lookupOrder(locale, policy)
  const [desktop, app, errors] = await Promise.all(
    ["desktop", "app", "errors"].map(name => readDictionaries(folder, order, name)),
  )
  // The later spread wins, so a desktop entry covers the application's entry of the same name
  // within one language, before the next language is asked.
  return { locale, dictionaries: order.map((_, at) => ({ ...app[at], ...desktop[at] })), errors, policy }
}

function replace(texts: DesktopTexts): DesktopTexts {
  // The new texts must stand before the listeners run, because they call t. The copy of the set
  // lets a listener subscribe or leave during the round without changing who is called in it.
  current = texts
  for (const listener of [...listeners]) listener()
  return texts
}

export async function ensureDesktopLocale(): Promise<void> {
  // Without a system language to go by, "zh-CN" is passed as the stored choice. Texts that are
  // already loaded stay.
  if (!current.dictionaries.length) replace(await loadDesktopLocale([], "zh-CN"))
}

export async function refreshDesktopLocale(languages: readonly string[]): Promise<DesktopTexts> {
  return replace(await loadDesktopLocale(languages, (await getSettings()).uiLanguage))
}

export function subscribeDesktopLocale(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/**
 * Only "errors." selects other dictionaries. Any other prefix is cut off without a look at it.
 */
export const t = (key: string, params?: Params) =>
  textIn(key.startsWith("errors.") ? current.errors : current.dictionaries, key, params)

/** For what is seldom said in the words of another namespace. */
export async function translatorOf(namespace: string) {
  // The language is fixed at this moment: a translator that is kept does not follow a later
  // refresh.
  const dictionaries = await readDictionaries(appDir(), lookupOrder(current.locale, current.policy), namespace)
  return (key: string, params?: Params) => textIn(dictionaries, key, params)
}

function textIn(dictionaries: Dictionary[], key: string, params: Params = {}): string {
  // Cuts up to the first dot, so "desktop.menuQuit" asks for "menuQuit". Without a dot, indexOf
  // gives -1 and the whole key is the name.
  const name = key.slice(key.indexOf(".") + 1)
  const entries = dictionaries.map(texts => texts[name])
  // An empty text counts as absent and the next language is asked; after the last one the key
  // stands in.
  const text = entries.find((entry): entry is string => typeof entry === "string" && entry !== "") ?? key
  // Only own properties fill a placeholder. An unknown one stays as it is written, such as {app},
  // instead of becoming "undefined".
  return text.replace(/\{(\w+)\}/g, (whole, param) => (Object.hasOwn(params, param) ? String(params[param]) : whole))
}

export const formatNumber = (value: number) => new Intl.NumberFormat(current.locale).format(value)
