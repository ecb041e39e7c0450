// Cuts a Chinese sentence into phrases that can be read at a glance.

/** The frame at which the voice has come through the given pieces of a text. */
export type CaptionClock = (spoken: readonly string[]) => number

export const SHORTEST_BEAT_SECONDS = 1.2
export const LONGEST_BEAT_UNITS = 14

const OPENING = /[“‘（「『【《]/u
const CLAUSE_END = /[，、；：,:;]\s*$/u
const CONNECTORS = new Set(["但", "但是", "但凡", "而", "而且", "就", "就是", "再", "然后"])
const WIDE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu

/** Between the end of a beat and the speech of the next. */
export const beatGap = (fps: number) => Math.round(0.15 * fps)

export const visibleCount = (text: string) => text.match(/\S/gu)?.length ?? 0

/** In Han characters: all others count half, white space nothing. */
export const captionTextLength = (text: string) => (visibleCount(text) + (text.match(WIDE)?.length ?? 0)) / 2

let words: Intl.Segmenter | undefined

/** "3:2", "8:30" and "5-6" stay whole. */
const BEFORE_DIGIT = /\d[:：/~～–—-]$/u

/** Words with their punctuation. Joined, they are the text. */
export function captionAtoms(text: string): string[] {
  words ??= new Intl.Segmenter("zh-CN", { granularity: "word" })
  const atoms: string[] = []
  let prefix = ""
  for (const { segment, isWordLike } of words.segment(text)) {
    if (!prefix && /^\d/.test(segment) && BEFORE_DIGIT.test(atoms.at(-1) ?? "")) {
      atoms[atoms.length - 1] += segment
    } else if (isWordLike) {
      atoms.push(prefix + segment)
      prefix = ""
    } else if (!atoms.length || prefix || OPENING.test(segment)) {
      // What follows an opening mark must not get in front of it.
      prefix += segment
    } else atoms[atoms.length - 1] += segment
  }
  return prefix ? [...atoms.slice(0, -1), (atoms.at(-1) ?? "") + prefix] : atoms
}

/** The partition of least cost. One long phrase is better than several that flash by. */
export function chineseCaptionPhrases(text: string, frames: number, fps: number, clock?: CaptionClock): string[] {
  const atoms = captionAtoms(text)
  const last = atoms.length
  if (!last) return [text]
  const weights = [0]
  for (const [i, atom] of atoms.entries()) weights.push(weights[i] + captionTextLength(atom))
  const total = weights[last] || 1
  const edges = weights.map((weight, i) => (clock ? clock(atoms.slice(0, i)) : Math.round((frames * weight) / total)))
  const isNatural = atoms.map((atom, i) => i === 0 || CLAUSE_END.test(atoms[i - 1]) || CONNECTORS.has(atom.trim()))

  const best = weights.map((_, i) => ({ cost: i ? Number.POSITIVE_INFINITY : 0, start: 0 }))
  for (let end = 1; end <= last; end++) {
    for (let start = 0; start < end; start++) {
      const seconds = (edges[end] - edges[start] - (end < last ? beatGap(fps) : 0)) / fps
      if (seconds < SHORTEST_BEAT_SECONDS && !(start === 0 && end === last)) continue
      const cost = best[start].cost + phraseCost(weights[end] - weights[start], seconds) + (isNatural[start] ? 0 : 4)
      if (cost < best[end].cost) best[end] = { cost, start }
    }
  }
  const phrases: string[] = []
  for (let end = last; end > 0; end = best[end].start) phrases.unshift(atoms.slice(best[end].start, end).join(""))
  return phrases
}

const outside = (value: number, from: number, to: number) => Math.max(0, from - value) + Math.max(0, value - to)

const phraseCost = (count: number, seconds: number) =>
  12 * outside(count, 6, LONGEST_BEAT_UNITS) +
  6 * outside(seconds, 1.5, 3) +
  ((count - 10) / 5) ** 2 +
  ((seconds - 2.1) / 1.5) ** 2
