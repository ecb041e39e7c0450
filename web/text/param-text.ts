// The labels and help of a scene's parameters in the page's language. Values are the author's and stay as they are.
import type { ParamSpec } from "../../contracts/code/scene-code.ts"
import sourceTexts from "../param-source.json" with { type: "json" }
import { currentLocale, t } from "./i18n.ts"

type Field = "label" | "help"
type Texts = Partial<Record<Field, string>>
type Described = Texts & { locales?: Readonly<Record<string, Texts | undefined>> }

/**
 * Finds a key by its source text. If two keys share a text, the later one stands.
 */
const sourceKeys = new Map(Object.entries<string>(sourceTexts).map(([key, text]) => [text, key]))

/**
 * Makes a label out of a parameter's key when no text will do: `cards[].0.fontSize` loses its
 * brackets and index, is parted at the capital and becomes "Cards font size".
 */
function readableKey(key: string): string {
  const words = key
    .replace(/^component\.params\./, "")
    .replaceAll("[]", "")
    .split(".")
    .filter(part => !/^\d+$/.test(part))
    .join(" ")
    .replace(/([A-Z]+)([A-Z][a-z])/g, "$1 $2")
    .replace(/([a-z\d])([A-Z])/g, "$1 $2")
    .replace(/[_-]+/g, " ")
    .toLowerCase()
    .trim()
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/**
 * Prefers the author's translation for this language, then the catalogue's if the text is one of
 * its source texts.
 */
function localized(spec: Described, field: Field, fallback: string): string {
  const locale = currentLocale()
  const written = (code: string) => {
    const text = spec.locales?.[code]?.[field]
    return typeof text === "string" && text.trim() ? text : undefined
  }
  const text = spec[field]
  const sourceKey = text && sourceKeys.get(text)
  const known = written(locale) ?? (sourceKey ? t(`params.${sourceKey}`) : undefined)
  if (known) return known
  if (locale.startsWith("zh")) return text ?? fallback
  // Text with Han characters is withheld from readers of other languages; the fallback takes its
  // place unless the author wrote an English version.
  return written("en") ?? (text === undefined || /\p{Script=Han}/u.test(text) ? fallback : text)
}

function withTexts<Spec extends Described>(key: unknown, spec: Spec): Spec {
  const help = localized(spec, "help", "")
  // An empty `help` is still written if the spec had one, since otherwise the spread would let the
  // untranslated help through.
  return { ...spec, label: localized(spec, "label", readableKey(String(key))), ...((help || spec.help) && { help }) }
}

export function localizedParamSpec<Spec extends ParamSpec>(key: string, spec: Spec): Spec {
  const { options, item } = spec
  return {
    ...withTexts(key, spec),
    ...(Array.isArray(options) && { options: options.map(option => withTexts(option.value, option)) }),
    ...(Array.isArray(item) && { item: item.map(field => withTexts(field.key, field)) }),
  }
}
