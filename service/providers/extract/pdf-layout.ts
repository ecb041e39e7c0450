// A PDF page knows only where each piece of text stands: lines and paragraphs are worked out from these places.

export interface PdfTextItem {
  str?: unknown
  /** [a, b, c, d, x, y], with y growing upwards. */
  transform?: unknown
  width?: number
  height?: number
}

type Glyph = { text: string; x: number; y: number; width: number; height: number; characterWidth: number }
type Line = { glyphs: Glyph[]; y: number; height: number; visible: number; sumOfY: number }

/**
 * Returns one string for a page, with an empty line before a paragraph. A page without usable
 * items gives an empty string.
 */
export function layoutPdfPage(items: readonly PdfTextItem[]): string {
  const lines = linesOf(items.flatMap(glyphOf).sort((a, b) => b.y - a.y || a.x - b.x))
  const beginsParagraph = (line: Line, index: number) => index > 0 && lines[index - 1].y - line.y > 2 * line.height
  return lines.map((line, index) => (beginsParagraph(line, index) ? "\n" : "") + textOf(line)).join("\n")
}

/** A blank has no height: it neither begins a line nor moves one. */
function glyphOf({ str: text, transform, ...size }: PdfTextItem): Glyph[] {
  if (typeof text !== "string" || !text || !Array.isArray(transform)) return []
  const [a, b, c, d, x, y] = transform
  const height = positive(size.height) || Math.hypot(c, d) || Math.hypot(a, b) || size.height || 0
  const width = positive(size.width)
  const characters = [...text.replace(/\s/g, "")].length
  // The width is shared among the visible characters, counted by code point. Without a width, half
  // the height stands in.
  const characterWidth = width / Math.max(1, characters) || height / 2
  return [{ text, x, y, width, height: characters ? height || 1 : 0, characterWidth }]
}

/**
 * Undefined, NaN and negative sizes become 0, so that the fallbacks after || apply.
 */
const positive = (value = 0) => Math.max(0, value || 0)

/**
 * Needs the glyphs sorted from top to bottom: a glyph is compared with the last line and no other.
 */
function linesOf(glyphs: Glyph[]): Line[] {
  const lines: Line[] = []
  for (const glyph of glyphs) {
    const { y, height } = glyph
    const line = lines.at(-1)
    // The limit is half the smaller height. With height 10, texts at 100, 96 and 94 join, since
    // the line's mean moves to 98 after the second. One of height 4 at 93 is 3.67 from the new
    // mean, over its limit of 2, and begins a line.
    if (line && Math.abs(line.y - y) < Math.min(line.height, height || line.height) / 2) join(line, glyph)
    else if (height) lines.push({ glyphs: [glyph], y, height, visible: 1, sumOfY: y })
  }
  return lines
}

function join(line: Line, glyph: Glyph): void {
  line.glyphs.push(glyph)
  if (!glyph.height) return
  line.visible++
  line.sumOfY += glyph.y
  line.y = line.sumOfY / line.visible
  line.height = Math.max(line.height, glyph.height)
}

function textOf({ glyphs }: Line): string {
  let text = ""
  let previous: Glyph | undefined
  // Within a line the glyphs still stand in order of y, so they are sorted again by x.
  for (const glyph of glyphs.toSorted((a, b) => a.x - b.x)) {
    const endsInWord = text.slice(-1).trim() !== ""
    if (!glyph.height) text += endsInWord ? " " : ""
    else text += (endsInWord && previous && standsApart(previous, glyph) ? " " : "") + glyph.text
    previous = glyph
  }
  return text
}

/**
 * A gap must exceed the mean character width of the text before it. After a text at 10 that is 5
 * wide, one at 21 leaves 6 and gets a space; one at 15 would not. Text that begins with a blank
 * brings its own.
 */
function standsApart(previous: Glyph, glyph: Glyph): boolean {
  const gap = glyph.x - (previous.x + previous.width)
  return gap > (positive(previous.characterWidth) || glyph.characterWidth) && !/^\s/.test(glyph.text)
}
