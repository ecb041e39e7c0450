// The texts of the player's page, in the language of the workbench.
import { join } from "node:path"
import { isRecord } from "../../contracts/values.ts"
import { readJson } from "../base/common.ts"
import { appDir } from "../base/disk/paths.ts"

type Dictionary = Record<string, unknown>

/** The dictionaries in the order in which they are asked. */
export type PlayerI18n = { locale: string; dictionaries: Dictionary[] }

type LocaleIndex = { locales: { code: string }[]; source: string; fallback: string }

export async function loadPlayerI18n(requested?: string | null, root = appDir()): Promise<PlayerI18n> {
  const folder = join(root, "web", "locales")
  const { locales, source, fallback } = await readJson<LocaleIndex>(join(folder, "index.json"))
  const asked = requested ?? source
  const locale = locales.some(({ code }) => code === asked) ? asked : fallback
  const read = async (code: string) => {
    const dictionary = await readJson<unknown>(join(folder, code, "player.json")).catch(() => null)
    return isRecord(dictionary) ? dictionary : {}
  }
  return { locale, dictionaries: await Promise.all([...new Set([locale, fallback, source])].map(read)) }
}

/** Its text is sent to the page, so it uses nothing outside its own body. */
export function createPlayerTranslator({ locale, dictionaries }: PlayerI18n) {
  const number = (value: number) => new Intl.NumberFormat(locale).format(value)

  function t(key: string, params: Record<string, unknown> = {}): string {
    const entries = dictionaries.map(dictionary => (Object.hasOwn(dictionary, key) ? dictionary[key] : null))
    let entry = entries.find(value => value != null && value !== "") ?? key
    if (typeof entry === "object") {
      const forms = entry as Record<string, unknown>
      entry = forms[new Intl.PluralRules(locale).select(Number(params.count) || 0)] ?? forms.other ?? key
    }
    return String(entry).replace(/\{(\w+)\}/g, (placeholder, name: string) => {
      if (!Object.hasOwn(params, name)) return placeholder
      const value = params[name]
      return typeof value === "number" ? number(value) : String(value)
    })
  }

  return { locale, t, number }
}

export function playerI18nScript(i18n: PlayerI18n): string {
  const translator = `Object.freeze((${createPlayerTranslator})(${JSON.stringify(i18n)}))`
  return `Object.defineProperty(window, "__zrPlayerI18n", { value: ${translator} });\n`
}
