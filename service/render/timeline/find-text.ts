// Finds the moments of a film where a phrase is spoken or shown, however it was typed.

import type { TimelineIndex, TimelineScene, TimelineSentence } from "../../../contracts/film/timeline-index.ts"
import { thousandths } from "../../../contracts/thousandths.ts"

export type TextCandidate = {
  seconds: number
  sceneId: string
  sentenceId?: string
  /** "narration.words", "narration", "title", or the path of a text in the scene's props. */
  field: string
  snippet: string
  score: number
}

/** The letters and digits of a text, which is all that is compared, and where in the text each of them comes from. */
type Folded = { source: string; text: string; offsets: number[] }
type Match = { score: number; at: number; length: number }
type Query = { text: string; parts: string[] }

const BEST_SCORE = 0.9
const LOWEST_SCORE = 0.4
const SCREEN_WEIGHT = 0.95
/** Two moments of a scene that lie closer, in milliseconds, are one. */
const SAME_MOMENT = 50

/** The moments whose narration, title or texts on screen match a phrase, best first. */
export function findText(
  index: TimelineIndex,
  phrase: string,
  { limit = 3 }: { limit?: number } = {},
): TextCandidate[] {
  const query: Query = {
    text: fold(phrase).text,
    parts: phrase
      .split(/[\s\p{P}]+/u)
      .map(part => fold(part).text)
      .filter(Boolean),
  }
  const last = index.totalSeconds - 1 / index.fps
  const found = index.scenes
    .flatMap(scene => [...spokenMatches(scene, query), ...shownMatches(scene, query, 1 / index.fps)])
    .map(candidate => ({ ...candidate, seconds: Math.max(0, thousandths(Math.min(candidate.seconds, last))) }))
    .sort((a, b) => b.score - a.score || a.seconds - b.seconds)

  const taken: TextCandidate[] = []
  for (const candidate of found) {
    const isTaken = taken.some(
      ({ sceneId, seconds }) =>
        sceneId === candidate.sceneId && Math.round(Math.abs(seconds - candidate.seconds) * 1000) < SAME_MOMENT,
    )
    if (candidate.score >= LOWEST_SCORE && !isTaken) taken.push(candidate)
  }
  return taken.slice(0, limit)
}

function spokenMatches(scene: TimelineScene, query: Query): TextCandidate[] {
  return scene.sentences.flatMap(sentence => {
    const folded = fold(sentence.text)
    const match = matchScore(query, folded.text)
    if (!match) return []
    const word = wordAt(sentence, folded.text.length, match.at)
    const { start, end } = sentence
    const seconds = word?.start ?? start + ((end - start) * match.at) / Math.max(1, folded.text.length)
    return {
      seconds,
      sceneId: scene.id,
      sentenceId: sentence.id,
      field: word ? "narration.words" : "narration",
      snippet: snippetOf(folded, match),
      score: match.score,
    }
  })
}

/** The word at a position of the folded sentence; none when the words do not make up the sentence. */
function wordAt({ words = [] }: TimelineSentence, length: number, position: number) {
  const lengths = words.map(({ text }) => fold(text).text.length)
  if (lengths.reduce((sum, one) => sum + one, 0) !== length) return undefined
  let end = 0
  return words.find((_, i) => {
    end += lengths[i]
    return position < end
  })
}

function shownMatches(scene: TimelineScene, query: Query, frameSeconds: number): TextCandidate[] {
  const { start, end, title, transitionOut, sentences } = scene
  const latest = Math.min(transitionOut?.start ?? end, end) - frameSeconds
  const within = (seconds: number) => Math.max(start, Math.min(seconds, latest))
  // By then most templates have revealed everything.
  const settled = sentences.length ? Math.max(...sentences.map(sentence => sentence.end)) : start + 0.6 * (end - start)
  const texts = [...(title ? [{ field: "title", text: title }] : []), ...screenTexts(scene.props, "props")]

  return texts.flatMap(({ field, text }) => {
    const folded = fold(text)
    const match = matchScore(query, folded.text)
    if (!match) return []
    const words = folded.text.slice(match.at, match.at + match.length)
    const spoken = sentences.find(sentence => fold(sentence.text).text.includes(words))
    return {
      seconds: within(spoken ? spoken.end - frameSeconds : settled),
      sceneId: scene.id,
      field,
      snippet: snippetOf(folded, match),
      score: thousandths(match.score * SCREEN_WEIGHT),
    }
  })
}

const COLOUR = /^#[0-9a-f]{3,8}$/i
const ASSET_ID = /^[0-9a-f]{24}-[0-9a-f]{12}$/
const RELATIVE_PATH = /^[\w.-]+\/[\w./-]+\.\w+$/

function screenTexts(value: unknown, path: string): { field: string; text: string }[] {
  if (typeof value === "string") {
    return [COLOUR, ASSET_ID, RELATIVE_PATH].some(form => form.test(value)) ? [] : [{ field: path, text: value }]
  }
  if (typeof value !== "object" || value === null) return []
  if (Array.isArray(value)) return value.flatMap((item, i) => screenTexts(item, `${path}[${i}]`))
  return Object.entries(value).flatMap(([key, member]) => screenTexts(member, `${path}.${key}`))
}

function fold(source: string): Folded {
  let text = ""
  const offsets: number[] = []
  let offset = 0
  for (const character of source) {
    const kept = character
      .normalize("NFKC")
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]/gu, "")
    text += kept
    for (let i = 0; i < kept.length; i++) offsets.push(offset)
    offset += character.length
  }
  return { source, text, offsets }
}

function matchScore(query: Query, target: string): Match | null {
  const { text, parts } = query
  if (!text || !target) return null
  const whole = target.indexOf(text)
  if (whole >= 0) {
    const score = thousandths(BEST_SCORE + (0.1 * text.length) / target.length)
    return { score, at: whole, length: text.length }
  }

  const common = longestCommon(text, target)
  const best = common.length >= 2 ? { score: thousandths((0.8 * common.length) / text.length), ...common } : null
  if (parts.length < 2) return best
  const found = parts.filter(part => target.includes(part))
  const lengthOf = (list: string[]) => list.reduce((sum, part) => sum + part.length, 0)
  const score = (0.85 * lengthOf(found)) / lengthOf(parts)
  if (!found.length || (best && score <= best.score)) return best
  return { score: thousandths(score), at: target.indexOf(found[0]), length: found[0].length }
}

/** The longest common stretch, as it lies in the target; among equals the one that ends first in the query. */
function longestCommon(query: string, target: string): { at: number; length: number } {
  let best = { at: 0, length: 0 }
  let above = new Uint32Array(target.length + 1)
  for (let i = 0; i < query.length; i++) {
    const row = new Uint32Array(target.length + 1)
    for (let j = 0; j < target.length; j++) {
      if (query[i] !== target[j]) continue
      const length = above[j] + 1
      row[j + 1] = length
      if (length > best.length) best = { at: j + 1 - length, length }
    }
    above = row
  }
  return best
}

/** Half a character that a cut left at an edge: no valid text, and refused by some who read it. */
const HALVES = /^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g

function snippetOf({ source, offsets }: Folded, { at, length }: Match): string {
  const from = Math.max(0, offsets[at] - 8)
  const to = Math.min(source.length, offsets[at + length - 1] + 1 + 12)
  return `${from > 0 ? "…" : ""}${source.slice(from, to).replace(HALVES, "")}${to < source.length ? "…" : ""}`
}
