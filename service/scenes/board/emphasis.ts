// Titles may mark words to be drawn in the accent colour: ==word==.

type EmphasisPart = { text: string; emphasis: boolean }

/** Marks that do not enclose words on one line are ordinary text. */
export function parseEmphasis(text: string): EmphasisPart[] {
  const parts: EmphasisPart[] = []
  let end = 0
  for (const { 0: span, 1: words, index } of text.matchAll(/==([^=\r\n]+)==/g)) {
    if (index > end) parts.push({ text: text.slice(end, index), emphasis: false })
    parts.push({ text: words, emphasis: true })
    end = index + span.length
  }
  if (end < text.length || !parts.length) parts.push({ text: text.slice(end), emphasis: false })
  return parts
}

export const emphasisText = (text: string): string =>
  parseEmphasis(text)
    .map(part => part.text)
    .join("")
