import { page } from "./page-globals.ts"

/** The translator answers with the key itself when it has nothing. */
export function playerText(key: string, fallback: string): string {
  const text = page.__zrPlayerI18n?.t(key)
  return text && text !== key ? text : fallback
}
