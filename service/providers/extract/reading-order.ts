// pdftotext orders the lines of a page by where they stand. It then reads across narrow columns, puts a column's first
// line before the column beside it, and takes tables apart by their columns. Most files hold their text in the order in
// which it is read; but there words can run into each other.

const letters = (line: string) => line.replace(/\s+/g, "")
const wordsIn = (text: string) => text.split(/\s+/).length

/** `arranged` is the program's usual text, `stored` that of "-raw". */
export function inReadingOrder(arranged: string, stored: string): string {
  const drawn = stored.split("\f")
  const pages = arranged.split("\f")
  return pages.length === drawn.length ? pages.map((page, at) => pageInOrder(page, drawn[at])).join("\f") : arranged
}

/** More than a page can show; every line is compared with every other. */
const MOST_LINES = 1000
/** Some files are drawn row by row, whatever the columns. The cells of a table are shorter than these. */
const COLUMN = 16

function holdsTwoColumns(drawn: string[], lines: string[]): boolean {
  const long = lines.filter(({ length }) => length >= COLUMN)
  return drawn.some(row => long.some(line => row.startsWith(line) && long.includes(row.slice(line.length))))
}

function pageInOrder(arranged: string, stored: string): string {
  const lines = arranged.split("\n")
  const order = stored.split("\n").filter(line => line.trim())
  if (Math.max(lines.length, order.length) > MOST_LINES) return arranged
  const keys = order.map(letters)
  const found = lines.flatMap(line => {
    const at = keys.indexOf(letters(line))
    return at >= 0 && at === keys.lastIndexOf(keys[at]) ? at : []
  })
  // Single lines go astray. Whole passages in another order mean that the file was drawn like that.
  const passages = found.filter((at, i) => found[i - 1] === at - 1 || found[i + 1] === at + 1)
  if (passages.some((at, i) => at < passages[i - 1]) || holdsTwoColumns(keys, lines.map(letters))) return arranged

  const spaced = new Map(lines.map((line, at) => [letters(line), at && !lines[at - 1].trim() ? `\n${line}` : line]))
  const text = `${order.map(line => spaced.get(letters(line)) ?? line).join("\n")}\n`
  return wordsIn(text) < 0.9 * wordsIn(arranged) ? arranged : text
}
