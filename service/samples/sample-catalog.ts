// The samples as the sample library shows them. Only samples whose content rights are verified are listed.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { isFilled } from "../../contracts/values.ts"
import { readJson } from "../base/common.ts"
import { appDir } from "../base/disk/paths.ts"
import {
  type BuiltinTemplate,
  builtinTemplates,
  type MakingNotes,
  promptText,
  type SampleEntry,
  sampleEntries,
  sampleHowMade,
  samplePromptFiles,
} from "../scenes/catalog/catalog.ts"
import { recipeFields, sampleSummary } from "../scenes/catalog/catalogue-file.ts"
import type { HowMade } from "../scenes/catalog/how-made.ts"
import { type RecipeView, recipeView } from "../scenes/catalog/recipe.ts"
import { localizedField, sampleLanguages } from "../scenes/catalog/sample-locale.ts"
import { samplePreviewDurations } from "./preview-durations.ts"
import { isFollowedBy } from "./sample-numbers.ts"

export { sampleDetail } from "./sample-detail.ts"
export { samplesIndexResource, samplesResource } from "./sample-resources.ts"

type SampleFiles = ReadonlyMap<string, MakingNotes>

type CatalogOptions = {
  /** Of prompts and how-made views. */
  locale?: string | null
  /** Of recipes and descriptions. */
  recipeLocale?: string | null
  files?: SampleFiles
}

type UsedTemplate = { no: string } & Record<"id" | "title" | "category" | "language", string | null>

type SampleCard = {
  no: string
  title: string
  language: string
  ratio?: string
  languages?: string[]
  titles?: Record<string, string>
  covers?: Record<string, string | null>
  scenario?: string
  recipe?: string
  minutesToAdapt?: number
  recipeView: RecipeView | null
  kind?: string
  group: string
  defaultHidden?: true
  description: string
  approxSeconds: number | null
  previewDurations: Record<string, number | null>
  tags: string[]
  category: string
  templates: UsedTemplate[]
  narration: boolean
  music: boolean
  heavy: boolean
  coverAt: number | null
  cover: string | null
  hasCover: boolean
  prompt: { language: string; text: string } | null
  howMade?: HowMade
}

const samplesDir = () => join(appDir(), "templates", "samples")

/** Gives the address of a cover that exists. */
async function readCovers(): Promise<(name: string) => string | null> {
  const names = new Set(await readdir(join(samplesDir(), "covers")).catch(() => []))
  return name => (names.has(`${name}.webp`) ? `/samples/covers/${name}.webp` : null)
}

export async function sampleCatalog({ locale, recipeLocale, files }: CatalogOptions = {}): Promise<SampleCard[]> {
  const [entries, templates, coverOf, notes] = await Promise.all([
    sampleEntries(),
    builtinTemplates(),
    readCovers(),
    files ?? samplePromptFiles(),
  ])
  const listed = entries.filter(({ license }) => license?.verified === true)
  const groups = groupNumbers(listed)
  return Promise.all(listed.map((entry, i) => cardOf(entry, groups[i])))

  async function cardOf(entry: SampleEntry, group: string): Promise<SampleCard> {
    const { no, title, language, ratio, kind, category } = entry
    const languages = sampleLanguages(entry)
    const several = languages.length > 1
    const data = notes.get(no)
    const shownIn = recipeLocale || locale || language
    const howMade = sampleHowMade(data, no, locale || language, { generic: false })
    const cover = coverOf(no)
    return {
      no,
      title,
      language,
      ratio,
      ...(several && { languages }),
      ...titlesOf(entry, several ? languages : []),
      ...(several && {
        covers: byLanguage(languages, code => coverOf(code === language ? no : `${no}-${code}`) ?? cover),
      }),
      ...recipeFields(entry),
      recipeView: await recipeView(entry, { locale: shownIn }),
      ...(typeof kind === "string" && { kind }),
      group,
      ...(entry.defaultHidden === true && { defaultHidden: true }),
      description: describe(entry, shownIn),
      approxSeconds: entry.approxSeconds ?? null,
      previewDurations: await samplePreviewDurations(entry),
      tags: entry.tags ?? [],
      category: category ?? "",
      templates: (entry.templates ?? []).map(used => usedTemplate(used, templates)),
      narration: (await settingsOf(entry)).narration !== false,
      music: Boolean(entry.music),
      heavy: entry.heavy === true,
      coverAt: entry.coverAt ?? null,
      cover,
      hasCover: cover !== null,
      prompt: promptText(data?.prompt as any, locale || language),
      ...(Object.keys(howMade).length > 0 && { howMade }),
    }
  }
}

/** One film in several formats stands under consecutive numbers; the first one names the group. */
function groupNumbers(entries: readonly SampleEntry[]): string[] {
  const groups: string[] = []
  for (const [i, entry] of entries.entries()) {
    const previous = entries[i - 1]
    const joins =
      previous &&
      isFollowedBy(previous, entry) &&
      previous.title === entry.title &&
      previous.category === entry.category &&
      previous.language === entry.language &&
      previous.tags?.[0] === entry.tags?.[0]
    groups.push(joins ? groups[i - 1] : entry.no)
  }
  return groups
}

const byLanguage = <Value>(languages: readonly string[], value: (language: string) => Value) =>
  Object.fromEntries(languages.map(language => [language, value(language)]))

function titlesOf(entry: SampleEntry, languages: readonly string[]): { titles?: Record<string, string> } {
  if (!languages.length && !entry.titles) return {}
  return { titles: { ...entry.titles, ...byLanguage(languages, code => localizedField(entry, "title", code)) } }
}

function describe(entry: SampleEntry, shownIn: string): string {
  const { description, summary, category } = entry
  const isDescribed = isFilled(description)
  const isChinese = /^zh(?:[-_]|$)/i.test(String(shownIn).trim())
  return sampleSummary(
    { ...entry, summary: isDescribed ? description : summary },
    isChinese ? { lang: "zh", category: category || "视频" } : { lang: "en", category: "video" },
  )
}

async function settingsOf({ settings }: SampleEntry): Promise<{ narration?: unknown }> {
  if (!settings) return {}
  return (await readJson(join(appDir(), settings)).catch(() => null)) ?? {}
}

function usedTemplate(no: string, templates: readonly BuiltinTemplate[]): UsedTemplate {
  const { id = null, title = null, category = null, language = null } = templates.find(known => known.no === no) ?? {}
  return { no, id, title, category, language }
}

export async function sampleLibrary(options: CatalogOptions = {}) {
  const [samples, templates, coverOf, { columns }] = await Promise.all([
    sampleCatalog(options),
    builtinTemplates(),
    readCovers(),
    readJson(join(samplesDir(), "columns.json")),
  ])
  return { samples, columns, templates: templates.map(template => templateCard(template, samples, coverOf)) }
}

function templateCard(
  { no, id, title, language, category, aesthetic, bestFor }: BuiltinTemplate,
  samples: readonly SampleCard[],
  coverOf: (name: string) => string | null,
) {
  const using = samples.filter(({ templates }) => templates.some(used => used.no === no))
  const example = using.find(({ tags }) => tags[0] === "模板样片")
  const cover = example?.cover ?? coverOf(no)
  const english = coverOf(`${no}-en`) ?? example?.covers?.en ?? null
  return {
    no,
    id,
    title,
    language,
    category,
    aesthetic,
    bestFor,
    samples: using.length,
    ...(english && { languages: ["zh", "en"] }),
    example: example?.no ?? null,
    cover,
    covers: { zh: cover, en: english ?? cover },
  }
}
