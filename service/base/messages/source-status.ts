// Lets service code speak in the words of the pages' own catalogue.

import { fillText } from "../../../contracts/fill-text.ts"
import type { Translate } from "../../../contracts/work/environment-errors.ts"
import statusTexts from "../../../web/locales/zh-CN/status.json"

const PREFIX = "status."

export const sourceStatusText = statusTextIn(statusTexts)

/** For a catalogue of any language. */
export function statusTextIn(catalogue: Record<string, unknown>): Translate {
  const texts = new Map(Object.entries(catalogue))
  return (key, params = {}) => {
    if (!key.startsWith(PREFIX)) return key
    const name = key.slice(PREFIX.length)
    const text = texts.get(`${name}@direct`) ?? texts.get(name)
    return typeof text === "string" ? fillText(text, params) : key
  }
}
