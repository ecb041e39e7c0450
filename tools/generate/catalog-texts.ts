// Writes the Chinese `catalog` dictionary from the records that the service sends, which it must equal to the letter.
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Fields } from "../../contracts/values.ts"
import { appDir } from "../../service/base/disk/paths.ts"

const SOURCE_CATALOG = "web/locales/zh-CN/catalog.json"

type Entry = [name: string, text: string]
type Listed = { id: string }

const read = (path: string) => JSON.parse(readFileSync(join(appDir(), path), "utf8"))

/** A text that differs by edition is an object of both. */
function entries(kind: string, id: string, record: Fields, fields: string[]): Entry[] {
  return fields.flatMap((field): Entry[] => {
    const [name, text] = [`${kind}_${id}_${field}`, record[field] as string | Record<string, string> | undefined]
    if (typeof text === "string") return [[name, text]]
    // The plain name gets the text for `direct`, or the one for `mas` if there is none, and each
    // edition is listed as well: { direct: "A", mas: "B" } under n gives n = A, n@direct = A and
    // n@mas = B. A field that the record lacks gives no entry.
    return text ? [[name, text.direct ?? text.mas], ...variants(name, text)] : []
  })
}

const variants = (name: string, texts: Record<string, string>) =>
  Object.entries(texts).map(([edition, text]): Entry => [`${name}@${edition}`, text])

/**
 * Counts from 1, so the first text of a list ends in _1. A missing list gives nothing.
 */
const numbered = (prefix: string, texts: string[] = []) => texts.map((text, at): Entry => [`${prefix}${at + 1}`, text])

function recordTexts(): Entry[] {
  const templates = readdirSync(join(appDir(), "config/templates")).map(file => read(`config/templates/${file}`))
  const installable = "config/optional-capabilities.json"
  // The list of optional capabilities may be absent; then no capability texts are produced.
  const capabilities = existsSync(join(appDir(), installable)) ? read(installable) : []
  return [
    ...templates.flatMap(one => {
      const texts = { ...one, structure: one.strategy.structure.join(" → ") }
      return entries("template", one.id, texts, ["name", "description", "audience", "structure"])
    }),
    ...read("config/llm-presets.json").flatMap((one: Listed) => entries("preset", one.id, one, ["name", "notes"])),
    ...read("config/voices.json").voices.flatMap((one: Listed) => entries("voice", one.id, one, ["name"])),
    ...Object.entries<Fields>(read("config/channel-copy.json")).flatMap(([key, copy]) =>
      entries("channel", key, copy, ["reason", "hint"]),
    ),
    ...read("templates/scenes/index.json").templates.flatMap((one: { no: string; bestFor?: string[] }) => [
      ...entries("scene", one.no, one, ["title", "category"]),
      ...numbered(`scene_${one.no}_bestFor_`, one.bestFor),
    ]),
    ...(capabilities.capabilities ?? capabilities).flatMap((one: Listed) =>
      entries("capability", one.id, one, ["name", "benefit", "fallback", "license", "note", "channelAlternative"]),
    ),
  ]
}

/** The page's own sentences and the titles of install steps are written by hand, and stay. */
export function sourceCatalog(): Record<string, string> {
  // Drops each name whose part after the last underscore does not begin with installTitle, as
  // recordTexts makes those anew; this way the texts of a deleted record disappear too. A name
  // without an underscore stays. A handwritten sentence therefore must not get an underscore in
  // its name, or the next run removes it.
  const kept = Object.entries<string>(read(SOURCE_CATALOG)).filter(([name]) => !/_(?!installTitle)[^_]+$/.test(name))
  // Compared by code units and not by locale, so the order is the same on every machine.
  return Object.fromEntries([...kept, ...recordTexts()].sort(([a], [b]) => (a < b ? -1 : 1)))
}

export function main(): number {
  writeFileSync(join(appDir(), SOURCE_CATALOG), `${JSON.stringify(sourceCatalog(), null, 2)}\n`)
  return 0
}
