// Ready parameters for the templates that show figures, made from a document's tables and sentences.
import type { NumberedTable } from "./document-elements.ts"
import { clipText, clipWords } from "./document-lines.ts"
import type { DocumentNumber } from "./document-numbers.ts"
import { parseCellNumber } from "./document-tables.ts"

type Metric = { label: string; value: number; unit: string; compareTo?: number; comparisonLabel?: string }
type Chart = { heading: string; mode: "bar"; labels: string[]; values: number[] }

/** `source` is the id of a table or of a group of numbers. */
export type ComponentSuggestion =
  | { source: string; module: "metrics-cards"; props: { heading: string; metrics: Metric[] } }
  | { source: string; module: "chart-motion"; props: Chart }

type Column = { header: string; cells: { value: number; unit: string }[] }

const MAX_SUGGESTIONS = 12
const MAX_METRICS = 4
const MAX_CHART_ROWS = 5
const ENGLISH_LABEL = 20

export const numberGroupId = (group: number) => `num-${group + 1}`

export function suggestComponentParams(
  tables: readonly NumberedTable[],
  numbers: readonly DocumentNumber[],
  { chartTemplate = false }: { chartTemplate?: boolean } = {},
): ComponentSuggestion[] {
  const suggestions = tables.flatMap(table => {
    const columns = numericColumns(table)
    if (!columns.length) return []
    return [tableCards(table, columns), ...(chartTemplate ? tableCharts(table, columns) : [])]
  })
  for (const group of new Set(numbers.map(number => number.group))) {
    const members = numbers.filter(number => number.group === group)
    if (members.length >= 2 && suggestions.length < MAX_SUGGESTIONS) suggestions.push(sentenceCards(members))
  }
  return suggestions
}

/** The first column holds the labels. A cell without a unit has the one that its header gives in parentheses. */
function numericColumns({ header, rows }: NumberedTable): Column[] {
  if (rows.length < 2) return []
  return header.flatMap((name, index) => {
    const cells = rows.map(row => parseCellNumber(row[index]))
    if (index === 0 || !cells.every(cell => cell !== null)) return []
    const shared = /[(（]([^)）]{1,12})[)）]/.exec(name)?.[1] ?? ""
    return [{ header: name, cells: cells.map(({ value, unit }) => ({ value, unit: unit || shared })) }]
  })
}

function tableCards({ id, caption, rows }: NumberedTable, [first, second]: Column[]): ComponentSuggestion {
  const metrics = rows.slice(0, MAX_METRICS).map(([label], row) => {
    const { value, unit } = first.cells[row]
    const other = second?.cells[row]
    const comparison = other?.unit === unit && { compareTo: other.value, comparisonLabel: clipText(second.header, 10) }
    return { label: clipText(label, 20), value, unit: clipText(unit, 12), ...comparison }
  })
  const title = caption || first.header
  const heading = clipWords(title, isChinese(title) ? 24 : 48)
  return { source: id, module: "metrics-cards", props: { heading, metrics } }
}

/** Letters take less room. */
const isChinese = (text: string) => /\p{Script=Han}/u.test(text)

/** Only of what the template can show whole: a few rows whose numbers mean the same. The unit stands in the heading. */
function tableCharts({ id, caption, rows }: NumberedTable, [{ header, cells }]: Column[]): ComponentSuggestion[] {
  const [{ unit }] = cells
  if (rows.length > MAX_CHART_ROWS || cells.some(cell => cell.unit !== unit)) return []
  const title = caption || header
  const added = unit && !title.includes(unit) ? ` (${unit})` : ""
  const room = isChinese(title) ? 16 : 40
  const props: Chart = {
    heading: clipWords(title, room - added.length) + added,
    mode: "bar",
    labels: rows.map(([label]) => clipText(label, isChinese(label) ? 12 : 20)),
    values: cells.map(({ value }) => value),
  }
  return [{ source: id, module: "chart-motion", props }]
}

function sentenceCards(numbers: DocumentNumber[]): ComponentSuggestion {
  const metrics = numbers
    .slice(0, MAX_METRICS)
    .map(({ context, raw, value, unit }) => ({ label: numberLabel(context, raw), value, unit: clipText(unit, 12) }))
  const [{ group, context }] = numbers
  return { source: numberGroupId(group), module: "metrics-cards", props: { heading: clipWords(context, 24), metrics } }
}

/** What the clause calls the number: "营收" of "其中营收达到12亿元". */
export function numberLabel(context: string, raw: string): string {
  if (!isChinese(context)) return englishLabel(context, raw)
  const before = context.slice(0, Math.max(0, context.indexOf(raw)))
  const subject = before
    .replace(/^.*[，,。；;：:、（(]/s, "")
    .replace(/^(?:其中|同比|环比|约|共|达到|达|为|是|有)+/, "")
    .replace(/(?:达到|达|约为|约|为|是|有|增长|下降|提升|降低)$/, "")
  return clipText(subject, 10) || clipText(context.replace(raw, ""), 10) || "数值"
}

const LEADING = /^(?:(?:and|but|while|with|which|that|it|its|the|an?|in|on|of|to|for|about|around) )+/i
/** The first of two numbers between which something lies. */
const RANGE_START = /(?:from )?\S?\d\S*(?: [a-z]+)? (?:to|and)$/
const TRAILING =
  /(?: |^)(?:an?|the|some|of|to|by|at|in|for|from|about|around|nearly|almost|over|under|only|(?:more|less) than|up to|is|are|was|were|has|had|costs?|rose|fell|grew|reached|and|or)$/i

/** The words just before the number: "average rise" of "recorded an average rise of 3.4 mm". Else those behind it. */
function englishLabel(context: string, raw: string): string {
  const at = context.indexOf(raw)
  let before = context
    .slice(0, Math.max(0, at))
    .trim()
    .replace(RANGE_START, "")
    .replace(/^.*(?:[,;:(]|\d\S*)\s/s, "")
    .trim()
  while (TRAILING.test(before)) before = before.replace(TRAILING, "")
  const nearest = before.length > ENGLISH_LABEL ? before.slice(-ENGLISH_LABEL - 1).replace(/^\S*\s/, "") : before
  const behind = at < 0 ? context : context.slice(at + raw.length).replace(/^[\s,.;:)]+/, "")
  return nearest.replace(LEADING, "") || clipWords(behind, ENGLISH_LABEL).replace(/[.,;:]$/, "") || "Value"
}
