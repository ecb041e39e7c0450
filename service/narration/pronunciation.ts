// The user's pronunciation dictionary, and the layer that gives every speech engine Chinese as it is to be read.
import { randomUUID } from "node:crypto"
import { readFileSync } from "node:fs"
import { mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, refusal } from "../../contracts/failure.ts"
import { isRecord } from "../../contracts/values.ts"
import { readJson, writeJson } from "../base/common.ts"
import { configFile, dataDir } from "../base/disk/paths.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { type Dictionary, foldWidth, normalizeZh, type ZhReading } from "./zh-reading.ts"

export { readZhNumber } from "./zh-numbers.ts"
export { normalizeZh }

/**
 * Stands in the key of every sentence that the rules handle, so changing it gives all of those a
 * new key. A revision touches fewer.
 */
export const ZH_RULE_VERSION = "zh-reading-v1"
/** In the key of only those sentences that the revision reads otherwise. */
const ZH_RULE_REVISIONS = { 1: [], 2: ["zh-reading-r2"], 3: ["zh-reading-r3"] }

const FILE = "pronunciation.json"
/**
 * The bytes are those of the whole text in UTF-8, while word and reading are measured by string
 * length.
 */
const LIMITS = { bytes: 65_536, entries: 500, word: 100, reading: 300 }

export function getPronunciationText(): string {
  try {
    return readFileSync(join(dataDir(), FILE), "utf8")
  } catch (error) {
    // The configured dictionary steps in only when the user has none. A file that exists but
    // cannot be read is an error, not a silent change of pronunciation.
    if (codeOf(error) !== "ENOENT") throw error
    return readFileSync(configFile(FILE), "utf8")
  }
}

/** Stored as it was written, comments included. */
export async function savePronunciationText(text: string): Promise<string> {
  // Throws before anything is written, so an invalid text cannot replace a valid one.
  parsePronunciation(text)
  await mkdir(dataDir(), { recursive: true })
  await replaceFile(join(dataDir(), FILE), text)
  return text
}

/**
 * The pattern refuses control characters, line breaks and tabs among them.
 */
const isEntryText = (text: unknown, limit: number) =>
  typeof text === "string" && text.trim() !== "" && text.length <= limit && !/[\0-\x1f]/.test(text)

export function parsePronunciation(text: string): Dictionary {
  const entries = entriesOf(text)
  // Words that become equal when their width is folded collapse into one key, and the count below
  // then differs from that of the entries. Unreadable text has no entries, so undefined is
  // compared with 0 and is refused too, while an empty object passes.
  const dictionary = Object.fromEntries((entries ?? []).map(([word, reading]) => [foldWidth(word), reading]))
  const isValid =
    entries?.length === Object.keys(dictionary).length &&
    entries.length <= LIMITS.entries &&
    entries.every(([word, reading]) => isEntryText(word, LIMITS.word) && isEntryText(reading, LIMITS.reading))
  if (!isValid) throw refusal("PRONUNCIATION_INVALID")
  return dictionary as Dictionary
}

function entriesOf(text: unknown): [string, unknown][] | undefined {
  if (typeof text !== "string" || Buffer.byteLength(text) > LIMITS.bytes) return undefined
  try {
    // Only lines that begin with # are comments. JSON strings cannot hold a raw line break, so no
    // entry is torn apart by removing lines.
    const value = JSON.parse(
      text
        .split("\n")
        .filter(line => !/^\s*#/.test(line))
        .join("\n")
        .trim(),
    )
    return isRecord(value) ? Object.entries(value) : undefined
  } catch {
    return undefined
  }
}

type Item = { text: string }
type Speaker = {
  pronunciationKey?: (text: string) => string[]
  synthesizeOne?: (item: any, ...rest: any[]) => unknown
  synthesizeBatch?: (manifest: any, ...rest: any[]) => unknown
}

/** One production hears one state of the dictionary. The key changes only for sentences that hold a changed word. */
export function withZhPronunciation<Provider extends Speaker>(
  provider: Provider,
  dictionary = parsePronunciation(getPronunciationText()),
): Provider & { pronunciationKey(text: string): string[] } {
  // Key and speech of a sentence come from the same reading. Keeping it by text alone is enough
  // because the dictionary is fixed for this wrapper.
  const readings = new Map<string, ZhReading>()
  const read = (text: string) => {
    if (!readings.has(text)) readings.set(text, normalizeZh(text, dictionary))
    return readings.get(text)!
  }
  // The caller's item keeps the written text.
  const spoken = (item: Item) => ({ ...item, text: read(item.text).text })

  async function synthesizeBatch(manifest: string | Item[], ...rest: unknown[]) {
    if (Array.isArray(manifest)) return provider.synthesizeBatch!(manifest.map(spoken), ...rest)
    // The random part keeps two runs over the same manifest from sharing a copy.
    const copy = `${manifest}.${randomUUID()}.zh.json`
    try {
      await writeJson(copy, (await readJson<Item[]>(manifest)).map(spoken))
      // The await matters: without it the copy would be deleted while the engine may still be
      // reading it.
      return await provider.synthesizeBatch!(copy, ...rest)
    } finally {
      await rm(copy, { force: true })
    }
  }
  return {
    ...provider,
    pronunciationKey(text) {
      const { active, dictionaryHash, revision } = read(text)
      // The engine's own key is asked with the written text, not with the reading.
      const own = provider.pronunciationKey?.(text) ?? []
      // Text that the rules leave alone gets only the engine's own key, so neither rules nor
      // dictionary affect it.
      return [...(active ? [ZH_RULE_VERSION, dictionaryHash, ...ZH_RULE_REVISIONS[revision]] : []), ...own]
    },
    synthesizeOne: (item: Item, ...rest: unknown[]) => provider.synthesizeOne!(spoken(item), ...rest),
    ...(provider.synthesizeBatch && { synthesizeBatch }),
  }
}
