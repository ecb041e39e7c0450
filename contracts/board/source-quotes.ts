// Where the quotes of a board stand in its source text, and which sentence is most like one that does not.
import { buildEvidence, normalize } from "./evidence.ts"

export type SourceRange = {
  start: number
  end: number
  /** Counted from 1. */
  paragraph: number
  method: "exact" | "normalized-whitespace" | "closest-match"
  /** The author's quote that an accepted suggestion replaced; only with `closest-match`. */
  originalQuote?: string
}

export type QuotedScene = { id: string; sourceQuote?: string }

/** Empty for a source without a sentence. */
type NearestSentence = { closestMatch?: string; similarity?: number; closestMatchRange?: SourceRange | null }

/** Scene id to the place of its quote in the source, or null when it is not there. */
export function sourceRanges(board: { scenes: QuotedScene[] }, source: string): Record<string, SourceRange | null> {
  const paragraphs = sourceParagraphs(source)
  const scenes = board.scenes.map(({ id, sourceQuote = "" }) => ({ id, sourceQuote }))
  const ranges = buildEvidence({ scenes }, source).scenes.map(({ id, start, end, matched }) => {
    if (start === null || end === null) return [id, null] as const
    const method: SourceRange["method"] = matched === "exact" ? "exact" : "normalized-whitespace"
    return [id, { start, end, paragraph: paragraphAt(paragraphs, start, end), method }] as const
  })
  return Object.fromEntries(ranges)
}

/** Blank lines separate paragraphs; wrapped lines stay in one. */
export function sourceParagraphs(source: string) {
  const paragraphs: { start: number; end: number; paragraph: number }[] = []
  let open = false
  let offset = 0
  for (const [index, part] of source.split(/(\r\n|\r|\n)/).entries()) {
    const end = offset + part.length
    const isLine = index % 2 === 0
    if (isLine && part.trim()) {
      if (open) paragraphs.at(-1)!.end = end
      else paragraphs.push({ start: offset, end, paragraph: paragraphs.length + 1 })
    }
    if (isLine) open = part.trim() !== ""
    offset = end
  }
  return paragraphs
}

function paragraphAt(paragraphs: ReturnType<typeof sourceParagraphs>, start: number, end: number) {
  return paragraphs.find(paragraph => paragraph.start < end && paragraph.end > start)?.paragraph ?? 1
}

/** The sentence of the source that is most like a quote which it does not contain. */
export function nearestSentence(quote: string, source: string) {
  return sentenceFinder(source)(quote)
}

/** Reads the source once for any number of quotes. */
export function sentenceFinder(source: string) {
  const paragraphs = sourceParagraphs(source)
  const sentences = (source.match(/[^。！？!?\r\n]+[。！？!?]?/g) ?? []).map(text => text.trim()).filter(Boolean)
  const sizes: number[] = []
  const holders = new Map<string, number[]>()
  for (const [index, sentence] of sentences.entries()) {
    const pairs = pairsOf(sentence)
    sizes.push(pairs.size)
    for (const pair of pairs) {
      const indexes = holders.get(pair)
      if (indexes) indexes.push(index)
      else holders.set(pair, [index])
    }
  }

  return (quote: string): NearestSentence => {
    if (!sentences.length) return {}
    const pairs = pairsOf(quote)
    const shared = new Uint32Array(sentences.length)
    for (const pair of pairs) {
      for (const index of holders.get(pair) ?? []) shared[index]++
    }
    let best = 0
    let similarity = 0
    for (const [index, count] of shared.entries()) {
      const likeness = count && count / (pairs.size + sizes[index] - count)
      if (likeness > similarity) {
        best = index
        similarity = likeness
      }
    }
    const closestMatch = sentences[best]
    const start = source.indexOf(closestMatch)
    const end = start + closestMatch.length
    return {
      closestMatch,
      similarity: Math.round(similarity * 10_000) / 10_000,
      closestMatchRange: { start, end, paragraph: paragraphAt(paragraphs, start, end), method: "exact" },
    }
  }
}

/** The neighbouring pairs of characters, white space and letter case ignored. */
function pairsOf(text: string) {
  const characters = [...normalize(text)]
  if (characters.length < 2) return new Set(characters)
  return new Set(characters.slice(1).map((character, index) => characters[index] + character))
}
