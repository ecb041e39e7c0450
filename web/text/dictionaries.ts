// Reading the catalogue's files: in a page from beside it, elsewhere from the application's folder.
import { isRecord } from "../../contracts/values.ts"

/** A text, or its plural forms by their CLDR category. */
export type Dictionary = Record<string, string | Record<string, string>>

/** One that is missing or damaged is empty: its texts then come from the next language. */
export async function loadDictionary(locale: string, namespace: string): Promise<Dictionary> {
  const path = `locales/${locale}/${namespace}.json`
  const read = await (typeof document === "undefined" ? fromDisk(path) : fromPage(path)).catch(() => null)
  return isRecord(read) ? (read as Dictionary) : {}
}

async function fromPage(path: string): Promise<unknown> {
  const response = await fetch(`/${path}`)
  return response.ok ? response.json() : null
}

/** This module runs from a bundle somewhere below the application's folder. */
async function fromDisk(path: string): Promise<unknown> {
  const { existsSync, readFileSync } = await import("node:fs")
  let folder = new URL(".", import.meta.url)
  while (!existsSync(new URL("web/locales/index.json", folder))) {
    const parent = new URL("..", folder)
    if (parent.href === folder.href) return null
    folder = parent
  }
  return JSON.parse(readFileSync(new URL(`web/${path}`, folder), "utf8"))
}
