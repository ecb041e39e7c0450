// The two lists of samples that agents read: one line for every film, and one record for every sample.

import {
  filterCatalogLanguage,
  type LanguageFilter,
  type SampleEntry,
  sampleEntries,
} from "../scenes/catalog/catalog.ts"
import { recipeFields } from "../scenes/catalog/catalogue-file.ts"
import { sampleLanguages } from "../scenes/catalog/sample-locale.ts"
import { sampleCatalog } from "./sample-catalog.ts"
import { isFollowedBy, numberRanges } from "./sample-numbers.ts"

/**
 * Tells agents how to read the lines that lineOf builds; a change in their parts or order has to
 * be made here too.
 */
const LIST_HOW_TO =
  '每行：编号（同题连号）language 标题 画幅 T号；zh+en＝中英两版。language 为各语言编号区间；逐支见 sorvane://samples/index。封面请在工作台样片库按编号查看。list_templates({id:"S040"}) 详情含提示词；fork_template({id:"S040",name}) 复制。?language=zh|en|neutral 精确筛选，?locale=zh|en 含neutral；language优先。'
const INDEX_HOW_TO =
  "language 是内容语言 zh/en/neutral；?language 精确筛选，?locale=zh|en 包含neutral，language优先。group 相同是同题不同画幅；narration=false 表示只有配乐；模板用途见 sorvane://catalog 的 codeTemplates[].bestFor。fork_template({id:no,name}) 复制，list_templates({id}) 详情。"

/**
 * Gives the verified samples that pass the filter, first as number ranges for each language and
 * then as one line for each film.
 */
export async function samplesResource(filter: LanguageFilter = {}) {
  const verified = (await sampleEntries()).filter(({ license }) => license?.verified === true)
  const entries = filterCatalogLanguage(verified, filter)
  // A film in two languages counts in both ranges, while its line further down appears once.
  const offering = (language: string) =>
    numberRanges(entries.filter(entry => sampleLanguages(entry).includes(language)))
  return {
    howTo: LIST_HOW_TO,
    language: { zh: offering("zh"), en: offering("en"), neutral: offering("neutral") },
    samples: runsOf(entries).map(lineOf),
  }
}

/** The same film in several formats, numbered in a row. */
function runsOf(entries: readonly SampleEntry[]): SampleEntry[][] {
  const runs: SampleEntry[][] = []
  for (const entry of entries) {
    const run = runs.at(-1)
    // The number is compared with the run's last entry, the film with its first. Entries are taken
    // in the order given, so formats of one film form a run only where they stand side by side.
    if (run && isFollowedBy(run[run.length - 1], entry) && isSameFilm(run[0], entry)) run.push(entry)
    else runs.push([entry])
  }
  return runs
}

/**
 * The second part of the path: "a/b/c" gives "b". Entries without a folder give undefined and
 * count as equal to each other here.
 */
const folderOf = ({ dir }: SampleEntry) => dir?.split("/")[1]

const isSameFilm = (a: SampleEntry, b: SampleEntry) =>
  a.title === b.title && a.language === b.language && folderOf(a) === folderOf(b)

/**
 * Title, languages and note come from the first format, ratios and templates from all. Empty parts
 * are dropped before joining, so they leave no double spaces. S040 to S042 are written "S040-042",
 * without the second letter that numberRanges keeps.
 */
function lineOf(run: readonly SampleEntry[]): string {
  const [first] = run
  const last = run[run.length - 1]
  const templates = [...new Set(run.flatMap(entry => entry.templates ?? []))]
  return [
    run.length > 1 ? `${first.no}-${last.no.slice(1)}` : first.no,
    sampleLanguages(first).join("+"),
    first.title,
    run.flatMap(({ ratio }) => ratio ?? []).join("/"),
    templates.join(","),
    String(first.note ?? "").includes("重出") ? "需重出" : "",
  ]
    .filter(Boolean)
    .join(" ")
}

/**
 * The cards are put into the locale first, or into the language if no locale is given; the filter
 * then decides which of them stay.
 */
export async function samplesIndexResource(filter: LanguageFilter = {}) {
  const cards = await sampleCatalog({ locale: filter.locale || filter.language })
  const samples = filterCatalogLanguage(cards, filter).map(card => {
    const { no, title, language, languages, titles, ratio, group, category, tags, approxSeconds } = card
    // Only the id and the moment of use are passed on. A card without lessons leaves the field
    // out, but an empty list stays as an empty list.
    const lessons = card.howMade?.lessons?.map(({ id, when }) => ({ id, when }))
    return {
      no,
      title,
      language,
      ...(languages && { languages, titles }),
      ratio,
      group,
      category,
      tags,
      ...recipeFields(card),
      recipeView: card.recipeView,
      templates: card.templates.map(used => used.no),
      approxSeconds,
      narration: card.narration,
      music: card.music,
      ...(lessons && { lessons }),
    }
  })
  return { howTo: INDEX_HOW_TO, count: samples.length, samples }
}
