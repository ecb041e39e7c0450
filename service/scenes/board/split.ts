// Cuts a narration into the sentences that are voiced. A sentence's text is part of the key under which its speech is
// cached and seeded: any change of the rules below makes voiced narration stale.

export const MAX_SENTENCE_CHARS = 120
export const MAX_PART_CHARS = 80

const CLOSING = /^[”’」』】）》〉)\]}]+/u
const OPENING = /^[“‘（([{「『【《]$/u
const HYPHEN = /^[-‐‑]$/u
/** At the start of a word: "gelöst." ends its sentence, while a Han character before "U.S." belongs to another word. */
const ABBREVIATIONS = /(?<![\p{Script=Latin}\p{M}\w])(?:(?:mrs?|ms|dr|prof|sr|jr|st|vs|etc)\.|(?:[a-z]\.){2,})/giu
const HAN = /\p{Script=Han}/u
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u
const OTHER_LETTER = /(?!\p{Script=Han})\p{L}/u
const NUMBER = /^\p{N}/u

/** An ASCII character takes about half the time of a Han character to say. */
export function lengthOf(text: string): number {
  let length = 0
  for (const character of text) length += character.codePointAt(0)! < 128 ? 0.5 : 1
  return length
}

export const isChineseOnly = (text: string): boolean => HAN.test(text) && !OTHER_LETTER.test(text)

export function narrationLocales(text: string): string[] {
  if (KANA.test(text)) return ["ja"]
  return HAN.test(text) ? ["zh-CN"] : ["en"]
}

export function splitNarration(text: string): string[] {
  if (isChineseOnly(text)) return splitLegacyChinese(text)
  const locales = narrationLocales(text)
  const { guarded, restore } = protectAbbreviations(text)
  const sentences = [...new Intl.Segmenter(locales, { granularity: "sentence" }).segment(guarded)]
  const pieces = sentences.flatMap(({ segment }) => trimmed(restore(segment).match(/[^；;]+[；;]?/gu) ?? [segment]))
  return attachClosingPunctuation(
    pieces.flatMap(piece => {
      if (lengthOf(piece) <= MAX_SENTENCE_CHARS) return [piece]
      return trimmed(splitSafeClauses(piece)).flatMap(clause =>
        lengthOf(clause) <= MAX_SENTENCE_CHARS ? [clause] : splitAtWordBoundaries(clause, locales),
      )
    }),
  )
}

const trimmed = (parts: readonly string[]) => parts.map(part => part.trim()).filter(Boolean)

/** Hides the periods of abbreviations, which end no sentence, from the segmenter. */
function protectAbbreviations(text: string) {
  let code = 0xe000
  while (text.includes(String.fromCodePoint(code))) code += 1
  const marker = String.fromCodePoint(code)
  return {
    guarded: text.replace(ABBREVIATIONS, found => found.replaceAll(".", marker)),
    restore: (part: string) => part.replaceAll(marker, "."),
  }
}

// Kept exactly as it is: the cached speech of every Chinese narration was made with it.
function splitLegacyChinese(text: string): string[] {
  const sentences = trimmed(text.match(/[^。！？!?；;]+[。！？!?；;]?/gu) ?? [text])
  return attachClosingPunctuation(
    sentences.flatMap(sentence => {
      if (lengthOf(sentence) <= MAX_SENTENCE_CHARS) return [sentence]
      return trimmed(trimmed(sentence.match(/[^，,：:]+[，,：:]?/gu) ?? [sentence]).flatMap(chunks))
    }),
  )
}

function chunks(clause: string): string[] {
  const characters = [...clause]
  const count = Math.ceil(characters.length / MAX_PART_CHARS)
  return Array.from({ length: count }, (_, i) =>
    characters.slice(i * MAX_PART_CHARS, (i + 1) * MAX_PART_CHARS).join(""),
  )
}

/** Cuts after clause marks, but neither inside numbers and times nor inside addresses. Joined, the clauses are the input. */
export function splitSafeClauses(sentence: string): string[] {
  const characters = [...sentence]
  const clauses: string[] = []
  let clause = ""
  for (const [i, character] of characters.entries()) {
    clause += character
    const before = characters[i - 1] ?? ""
    const after = characters[i + 1] ?? ""
    const insideNumber = /[,:]/.test(character) && NUMBER.test(before) && NUMBER.test(after)
    const insideAddress = character === ":" && after === "/"
    if (/[，,:：]/u.test(character) && !insideNumber && !insideAddress) {
      clauses.push(clause)
      clause = ""
    }
  }
  return clause ? [...clauses, clause] : clauses
}

function splitAtWordBoundaries(clause: string, locales: string[]): string[] {
  const parts: string[] = []
  let current = ""
  for (const unit of wordUnits(clause, locales)) {
    if (current && lengthOf((current + unit).trimEnd()) > MAX_PART_CHARS) {
      parts.push(current.trim())
      current = unit.trimStart()
    } else current += unit
  }
  if (current.trim()) parts.push(current.trim())
  return attachClosingPunctuation(parts)
}

/** Words with the punctuation that must not leave them: an opening mark before, everything else behind. */
function wordUnits(clause: string, locales: string[]): string[] {
  const units: string[] = []
  let prefix = ""
  let joins = false
  for (const { segment, isWordLike } of new Intl.Segmenter(locales, { granularity: "word" }).segment(clause)) {
    if (isWordLike) {
      if (joins) units[units.length - 1] += prefix + segment
      else units.push(prefix + segment)
      prefix = ""
      joins = false
    } else if (!units.length || prefix || OPENING.test(segment)) {
      // What follows an opening mark must not get in front of it.
      prefix += segment
    } else {
      units[units.length - 1] += segment
      if (HYPHEN.test(segment)) joins = true
    }
  }
  if (!units.length) return prefix ? [prefix] : []
  units[units.length - 1] += prefix
  return units
}

/** A closing mark that a cut left at the start of a part goes back to the part that it closes. */
function attachClosingPunctuation(parts: readonly string[]): string[] {
  const kept: string[] = []
  for (const part of parts) {
    const closing = kept.length ? (part.match(CLOSING)?.[0] ?? "") : ""
    if (closing) kept[kept.length - 1] += closing
    const rest = part.slice(closing.length)
    if (rest) kept.push(rest)
  }
  return kept
}
