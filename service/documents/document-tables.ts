// The tables of a document: from Markdown, from a page, or from the lined-up text of a PDF page.
import type { CheerioAPI } from "cheerio"
import { alignedCells, clipText, DOCUMENT_LIMITS, isPipeRow, numberOf, plainUnit } from "./document-lines.ts"
import { quantityOf } from "./document-numbers.ts"

export { extractNumbers } from "./document-numbers.ts"
export { clipText, DOCUMENT_LIMITS }

export interface DocumentTable {
  caption: string
  header: string[]
  /** A row may be shorter than the header. */
  rows: string[][]
  /** Of a PDF file, from 1. */
  page?: number
}

/**
 * The word alone is not enough, a number must follow: "Table 2" and "表二" are captions, "table of
 * contents" is not.
 */
export const TABLE_CAPTION = /^\s*(?:表|table)\s*[\d一二三四五六七八九十]/i
/**
 * One number and then at most six characters without digits or spaces. "3.5 亿" fits; "3 to 4" does
 * not, nor does "2.45 million".
 */
const CELL_NUMBER = /^([+\-\u2212]?\d[\d,]*(?:\.\d+)?)\s*([^\d\s]{0,6})$/
const SEPARATOR = /^\s*(?:\|\s*)?:?--/

export function parseCellNumber(cell: unknown): { value: number; unit: string } | null {
  const text = String(cell ?? "").trim()
  const [, digits, unit] = CELL_NUMBER.exec(text) ?? []
  // The digits are still a string here, so a cell of "0" passes this check and is not lost.
  if (digits) return { value: numberOf(digits), unit: plainUnit(unit) }
  const quantity = quantityOf(text)
  return quantity ? { value: quantity.value, unit: quantity.unit } : null
}

/**
 * Every reader here ends in this function, so the limits hold for all tables alike. Header and
 * rows are cut at the same column and stay in step.
 */
export function makeTable(header: string[], rows: string[][], caption = "", extra = {}): DocumentTable {
  const cut = (cells: string[]) => cells.slice(0, DOCUMENT_LIMITS.columns).map(cell => clipText(cell, 24))
  const kept = rows.slice(0, DOCUMENT_LIMITS.rows).map(cut)
  return { caption: clipText(caption, 60), header: cut(header), rows: kept, ...extra }
}

const firstCaption = (...lines: (string | undefined)[]) => lines.find(line => line && TABLE_CAPTION.test(line))
/**
 * Nearest line first, so that the closest caption wins. Without the lower bound of 0, a table near
 * the top would pass slice a negative start, which counts from the end.
 */
const linesAbove = (lines: string[], at: number) => lines.slice(Math.max(0, at - 3), at).reverse()

/** Totals are often bold. */
const withoutEmphasis = (cell: string) => cell.trim().replace(/^(\*{1,3}|__|`)(.+)\1$/, "$2")

export function markdownTables(text: string): DocumentTable[] {
  const lines = text.split(/\r?\n/)
  const cells = (row: string) => row.trim().slice(1, -1).split("|").map(withoutEmphasis)
  const tables: DocumentTable[] = []
  // A header needs a separator below it, so the last line is never tried.
  for (let at = 0; at + 1 < lines.length; at++) {
    if (!isPipeRow(lines[at]) || !SEPARATOR.test(lines[at + 1])) continue
    let end = at + 2
    while (end < lines.length && isPipeRow(lines[end])) end++
    // Only the nearest line with text counts. If that is no caption, the line right below the
    // table is asked, which may be undefined at the end of the text.
    const above = linesAbove(lines, at).find(line => line.trim())
    tables.push(makeTable(cells(lines[at]), lines.slice(at + 2, end).map(cells), firstCaption(above, lines[end])))
    // The loop's own step then lands on the first line after the table, and its rows are not tried
    // as headers.
    at = end - 1
  }
  return tables
}

export function htmlTables($: CheerioAPI): DocumentTable[] {
  return Array.from($("table")).flatMap(element => {
    const table = $(element)
    // One row more than the limit is taken, since the first becomes the header whether its cells
    // are th or td. Cutting before the text is read spares the work on huge tables.
    const [header, ...rows] = Array.from(table.find("tr").slice(0, DOCUMENT_LIMITS.rows + 1), row =>
      Array.from($(row).find("th, td").slice(0, DOCUMENT_LIMITS.columns), cell => $(cell).text()),
    )
    // A table of one row has a header and no data, and is left out.
    if (!rows.length) return []
    const before = table.prevAll("p, h1, h2, h3, h4, h5, h6, div").first().text()
    // The table's own caption is taken whatever it says; text beside it must look like "Table 1".
    const caption = table.find("caption").text().trim() || firstCaption(before, table.nextAll("p").first().text())
    return [makeTable(header, rows, caption)]
  })
}

/** Any line of two cells or more is a header when at least two rows with numbers follow it. */
export function layoutTables(text: string, page: number): DocumentTable[] {
  const lines = text.split("\n")
  const tables: DocumentTable[] = []
  for (let at = 0; at < lines.length; at++) {
    const header = alignedCells(lines[at])
    if (header.length < 2) continue
    const { rows, last } = numericRows(lines, at, header.length)
    // The next line is then tried as a header itself, so a title of two cells does not hide the
    // table below it.
    if (rows.length < 2) continue
    // Up to three lines above, nearest first, then up to four below the last row.
    const caption = firstCaption(...linesAbove(lines, at), ...lines.slice(last + 1, last + 5))
    tables.push(makeTable(header, rows, caption, { page }))
    at = last
  }
  return tables
}

/** One blank line may stand between two rows. */
function numericRows(lines: string[], header: number, columns: number): { rows: string[][]; last: number } {
  const rows: string[][] = []
  let last = header
  for (let at = header + 1; at < lines.length && at <= last + 2; at++) {
    const cells = alignedCells(lines[at])
    if (!cells.length) continue
    // The first cell is the row's label, so a number there does not count. parseCellNumber answers
    // with an object, so a value of 0 still counts as a number.
    if (cells.length !== columns || !cells.slice(1).some(parseCellNumber)) break
    rows.push(cells)
    last = at
  }
  return { rows, last }
}
