// What the readers of tables, numbers and figures have in common.

export const DOCUMENT_LIMITS = { figures: 24, tables: 12, rows: 20, columns: 8, numbers: 60, minFigurePixels: 96 }

export const clipText = (text: unknown, length: number): string =>
  String(text ?? "")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, length)

/** What is written in letters is not cut within a word. */
export function clipWords(text: unknown, length: number): string {
  const clipped = clipText(text, length)
  const next = clipText(text, length + 1).slice(clipped.length)
  return /[\p{Script=Latin}\d]/u.test(next) ? clipped.replace(/(?<=\S) \S*$/, "") : clipped
}

export function isPipeRow(line: string): boolean {
  const row = line.trim()
  return row.length > 1 && row.startsWith("|") && row.endsWith("|")
}

/** The cells of a line whose columns are lined up with blanks. */
export const alignedCells = (line: string): string[] =>
  line
    .trim()
    .split(/\s{2,}/)
    .filter(Boolean)

/** Of digits with commas or blanks, and perhaps a typographer's minus. */
export const numberOf = (digits: string): number => Number(digits.replace(/[,\s]/g, "").replace("\u2212", "-"))

export const plainUnit = (unit: string): string => (unit === "％" ? "%" : unit)
