// The texts of the player's page, in the language of the workbench.
import { join } from "node:path"
import { isRecord } from "../../contracts/values.ts"
import { readJson } from "../base/common.ts"
import { appDir } from "../base/disk/paths.ts"
import type { PlayerI18n } from "./player-translator.ts"

type LocaleIndex = { locales: { code: string }[]; source: string; fallback: string }

export async function loadPlayerI18n(requested?: string | null, root = appDir()): Promise<PlayerI18n> {
  const folder = join(root, "web", "locales")
  const { locales, source, fallback } = await readJson<LocaleIndex>(join(folder, "index.json"))
  // No request at all means the source language, whereas a code that the index doesn't list means
  // the fallback.
  const asked = requested ?? source
  const locale = locales.some(({ code }) => code === asked) ? asked : fallback
  const read = async (code: string) => {
    // A missing or broken dictionary counts as empty, so its words come from the next one. A
    // broken index, in contrast, rejects.
    const dictionary = await readJson<unknown>(join(folder, code, "player.json")).catch(() => null)
    return isRecord(dictionary) ? dictionary : {}
  }
  // The order is the order of lookup, and the Set drops repeats: "de" with "en" as both fallback
  // and source reads just "de" and "en".
  return { locale, dictionaries: await Promise.all([...new Set([locale, fallback, source])].map(read)) }
}
