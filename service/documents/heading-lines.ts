// Headings reach a document's text as Markdown has them; long texts are cut into chapters there.

/** From 1 without gaps: many documents begin with the third level because of its looks. */
export function headingRanks(levels: readonly number[]): Map<number, number> {
  const used = [...new Set(levels)].sort((a, b) => a - b)
  return new Map(used.map((level, at) => [level, at + 1]))
}

export function headingLine(text: string, rank: number): string {
  const title = text.replace(/\s+/g, " ").trim()
  return title && `${"#".repeat(rank)} ${title}`
}

/** A comment in code, or "# of users", is no heading. */
export const withoutMarks = (text: string): string => text.replace(/^([ \t]*#{1,6})[ \t]+/gm, "$1")
