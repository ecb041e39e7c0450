// Lets service code speak in the words of the pages' own catalogue.
import statusTexts from "../../../web/locales/zh-CN/status.json"

const PREFIX = "status."
const TEXTS = new Map<string, string>(Object.entries(statusTexts))

export function sourceStatusText(key: string, params: Record<string, string | number> = {}): string {
  if (!key.startsWith(PREFIX)) return key
  const name = key.slice(PREFIX.length)
  const text = TEXTS.get(`${name}@direct`) ?? TEXTS.get(name)
  return text === undefined ? key : fillText(text, params)
}

/** Puts the parameters into their {name} placeholders; one without a value stays as it stands. */
export function fillText(text: string, params: Record<string, string | number>): string {
  return text.replace(/\{(\w+)\}/g, (whole, name) => (Object.hasOwn(params, name) ? String(params[name]) : whole))
}
