// Where the quotes of a board stand in its source text. Offsets count UTF-16 units of the source; ends are exclusive.
const WHITESPACE = /\s/gu

type EvidenceHit = {
  id: string
  quote: string
  start: number | null
  end: number | null
  /** `repaired`: found once white space and letter case are ignored. */
  matched: "exact" | "repaired" | "missing"
}

export function buildEvidence(board: { scenes: { id: string; sourceQuote: string }[] }, source: string) {
  let copy: ReturnType<typeof normalizedCopy> | undefined
  const scenes = board.scenes.map(({ id, sourceQuote: quote }): EvidenceHit => {
    const start = quote.trim() ? source.indexOf(quote) : -1
    if (start >= 0) return { id, quote, start, end: start + quote.length, matched: "exact" }

    const needle = normalize(quote)
    copy ??= normalizedCopy(source)
    const first = needle ? copy.text.indexOf(needle) : -1
    if (first < 0) return { id, quote, start: null, end: null, matched: "missing" }
    const last = first + needle.length - 1
    return { id, quote, start: copy.starts[first], end: copy.ends[last], matched: "repaired" }
  })
  return { scenes }
}

export function normalize(text: string) {
  return text.replace(WHITESPACE, "").toLowerCase()
}

/** The source without white space and in lower case, with the source offsets around each of its units. */
function normalizedCopy(source: string) {
  const starts: number[] = []
  const ends: number[] = []
  let text = ""
  let offset = 0
  for (const character of source) {
    const end = offset + character.length
    const lower = normalize(character)
    text += lower
    for (let unit = 0; unit < lower.length; unit++) {
      starts.push(offset)
      ends.push(end)
    }
    offset = end
  }
  return { text, starts, ends }
}
