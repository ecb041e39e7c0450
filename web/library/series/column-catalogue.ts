// Columns hold series, and series hold samples as episodes: checked, narrowed to a language, and walked in order.
import { isRecord } from "../../../contracts/values.ts"
import { localizeSample, visibleLanguage } from "../../samples/sample-locale.ts"
import type { Column, Episode, Sample, Series } from "../../samples/sample-types.ts"
import type { ColumnMemory } from "./column-memory.ts"

export type ShownColumn = Column<Episode>
export type Place = { series: Series<Episode>; episode: Episode }

/**
 * Collects messages instead of stopping at the first problem, and an empty list means the document
 * is valid. Only a wrong outer shape ends the check at once, since there would be nothing to walk.
 */
export function validateColumns(document: unknown, samples: readonly Pick<Sample, "no">[]): string[] {
  if (!isRecord(document) || document.version !== 1 || !Array.isArray(document.columns)) {
    return ["Invalid columns document"]
  }
  const errors: string[] = []
  const known = new Set<unknown>(samples.map(({ no }) => no))
  // These sets span the whole document, so a series id or an episode may occur once across all
  // columns, not just once within its own.
  const [keys, ids, episodes] = [new Set(), new Set(), new Set()]
  // Asking also records the name: the first call for a name gives true, the second gives false.
  const isNew = (seen: Set<unknown>, name: unknown) => !seen.has(name) && Boolean(seen.add(name))
  const checkTitles = (name: unknown, titles?: Record<string, unknown>) => {
    const isTitled = ["zh", "en"].every(code => typeof titles?.[code] === "string" && titles[code].trim())
    if (!isTitled) errors.push(`${name}: missing zh/en titles`)
  }
  function checkSeries({ id, titles, episodes: numbers }: Partial<Series>): void {
    if (!id || !isNew(ids, id)) errors.push(`Invalid/duplicate series: ${id}`)
    checkTitles(id, titles)
    if (!Array.isArray(numbers) || !numbers.length) return void errors.push(`${id}: missing episodes`)
    for (const no of numbers) {
      if (!known.has(no)) errors.push(`Unknown episode: ${no}`)
      if (!isNew(episodes, no)) errors.push(`Duplicate episode: ${no}`)
    }
  }
  for (const column of document.columns) {
    const { key, titles, series }: Partial<Column> = column ?? {}
    if (!key || !isNew(keys, key)) errors.push(`Invalid/duplicate column: ${key}`)
    checkTitles(key, titles)
    if (Array.isArray(series)) for (const one of series) checkSeries(one ?? {})
    else errors.push(`${key}: missing series`)
  }
  return errors
}

export function filterColumns(columns: readonly Column[], samples: readonly Sample[], locale: string): ShownColumn[] {
  const available = samples.filter(sample => !sample.defaultHidden && visibleLanguage(sample, locale))
  const byNumber = new Map(available.map(sample => [sample.no, sample]))
  const shownSeries = (series: Series) => ({
    ...series,
    episodes: series.episodes
      .flatMap(no => byNumber.get(no) ?? [])
      .map((sample, index) => ({ ...localizeSample(sample, locale), episode: index + 1 })),
  })
  // Series left without episodes go first, so that a column holding only such series is then
  // dropped as well.
  return columns
    .map(column => ({ ...column, series: column.series.map(shownSeries).filter(({ episodes }) => episodes.length) }))
    .filter(({ series }) => series.length)
}

const placesOf = (column: ShownColumn): Place[] =>
  column.series.flatMap(series => series.episodes.map(episode => ({ series, episode })))

export function resumeEpisode(column: ShownColumn, { last }: ColumnMemory): Place | null {
  const places = placesOf(column)
  // A remembered episode that is no longer shown has no place here and is passed over. Of the rest
  // the latest time wins: with 100 and 250 it is the one at 250. With none left, the column's
  // first episode is taken.
  const played = places.filter(({ series, episode }) => last[series.id]?.no === episode.no)
  return played.toSorted((a, b) => last[b.series.id].at - last[a.series.id].at)[0] ?? places[0] ?? null
}

export function nextEpisode(column: ShownColumn, seriesId: string, no: string, delta = 1): Place | null {
  const places = placesOf(column)
  const index = places.findIndex(({ series, episode }) => series.id === seriesId && episode.no === no)
  // The check for -1 matters: with a delta of 1, an unknown episode would otherwise lead to index
  // 0, the first place. Known places run on across series, and stepping beyond either end gives
  // null.
  return index < 0 ? null : (places[index + delta] ?? null)
}
