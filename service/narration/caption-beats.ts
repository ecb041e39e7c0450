// How the words of a scene are shown: in beats that follow the voice, but are neither too long to read nor too short.
import type { Caption } from "../../contracts/film/project.ts"
import { isChineseOnly, splitSafeClauses } from "../scenes/board/split.ts"
import {
  beatGap,
  type CaptionClock,
  captionAtoms,
  captionTextLength,
  chineseCaptionPhrases,
  LONGEST_BEAT_UNITS,
  SHORTEST_BEAT_SECONDS,
  visibleCount,
} from "./caption-phrases.ts"

export { captionAtoms, captionTextLength, chineseCaptionPhrases }

type Scene = { fps: number; durationInFrames: number; narration: string }

const READING_PAD_SECONDS = 0.4
const LONGEST_BEAT_SECONDS = 3.5
/**
 * Besides the scripts it covers their punctuation and the full-width forms.
 */
const TIGHT = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]/u

/**
 * Sentences are cut into phrases and timed, then clipped to the scene, and beats that are too
 * short are merged. Merging can make a Chinese beat too long again, so such beats are cut a second
 * time.
 */
export function beatCaptions({ fps, durationInFrames, narration }: Scene, sentences: readonly Caption[]): Caption[] {
  const isChinese = isChineseOnly(narration)
  const phrasesOf = isChinese ? chinesePhrases : clauses
  const beats = sentences.flatMap(sentence => timed(sentence, phrasesOf(sentence, fps), fps))
  // This changes a fresh object from timed, not the caller's caption. It must come before the
  // clipping, which keeps the longer beat within the scene.
  if (beats.length) beats[beats.length - 1].endFrame += Math.round(READING_PAD_SECONDS * fps)
  return withoutFlashes(until(durationInFrames, beats), fps).flatMap(beat =>
    isChinese && isTooLong(beat, fps) ? until(beat.endFrame, timed(beat, chinesePhrases(beat, fps), fps)) : beat,
  )
}

/** Absent unless every character has its mark. */
export function captionClock({ text, marks }: Caption): CaptionClock | undefined {
  // Marks are looked up by the count of visible characters, so a differing number would shift all
  // that follow.
  if (!marks?.length || marks.length !== visibleCount(text)) return undefined
  // The start of the next character is taken, so a pause counts to the text before it. After the
  // last character there is no next one, and the end of its own mark is used.
  return spoken => marks[visibleCount(spoken.join(""))]?.[0] ?? marks[marks.length - 1][1]
}

const sliceMarks = ({ marks = [] }: Caption, before: string[], after: string[]) =>
  marks.slice(visibleCount(before.join("")), visibleCount(after.join("")))

const framesOf = ({ startFrame, endFrame }: Caption) => endFrame - startFrame

const chinesePhrases = (caption: Caption, fps: number) =>
  chineseCaptionPhrases(caption.text, framesOf(caption), fps, captionClock(caption))

/** A clause that would flash by joins its neighbour. */
function clauses(sentence: Caption, fps: number): string[] {
  // Clauses are trimmed only for this test. Their spaces stay, so merged clauses still read as in
  // the text.
  const phrases = splitSafeClauses(sentence.text).filter(clause => clause.trim())
  const clock = captionClock(sentence)
  // A text without visible characters would otherwise divide by zero.
  const length = Math.max(1, captionTextLength(sentence.text))
  for (let i = 0; phrases.length > 1 && i < phrases.length; ) {
    const seconds = clock
      ? (clock(phrases.slice(0, i + 1)) - clock(phrases.slice(0, i))) / fps
      : ((framesOf(sentence) / fps) * captionTextLength(phrases[i])) / length
    const isLast = i === phrases.length - 1
    // A clause that is followed by another loses 0.15 s to the gap, so it needs 1.35 s of speech,
    // the last one 1.2 s.
    if (seconds - (isLast ? 0 : 0.15) >= SHORTEST_BEAT_SECONDS) i += 1
    else {
      const left = isLast ? i - 1 : i
      phrases.splice(left, 2, phrases[left] + phrases[left + 1])
      // Going back one step lets the merged clause be measured again, as it may still be too
      // short.
      i = Math.max(0, i - 1)
    }
  }
  return phrases
}

/** By the marks where there are any, else by each phrase's share of the text. */
function timed(whole: Caption, phrases: string[], fps: number): Caption[] {
  const clock = captionClock(whole)
  const length = Math.max(1, captionTextLength(whole.text))
  // Without marks the voice is taken to run evenly. Of 108 frames and 13.5 units, a phrase of 6.5
  // units ends after 52.
  const frameAfter: CaptionClock =
    clock ?? (spoken => whole.startFrame + Math.round((framesOf(whole) * captionTextLength(spoken.join(""))) / length))
  return phrases.map((phrase, i) => {
    const [before, after] = [phrases.slice(0, i), phrases.slice(0, i + 1)]
    return {
      text: phrase.trim(),
      startFrame: frameAfter(before),
      endFrame: i === phrases.length - 1 ? whole.endFrame : frameAfter(after) - beatGap(fps),
      ...(clock && { marks: sliceMarks(whole, before, after) }),
    }
  })
}

/**
 * Besides clipping, this drops beats that start at or after the frame and those whose gap has
 * eaten up their whole time.
 */
const until = (frame: number, beats: Caption[]) =>
  beats.map(beat => ({ ...beat, endFrame: Math.min(frame, beat.endFrame) })).filter(beat => framesOf(beat) > 0)

/**
 * Both limits must be passed, so a short text spoken slowly stays whole.
 */
const isTooLong = (beat: Caption, fps: number) =>
  framesOf(beat) / fps > LONGEST_BEAT_SECONDS && captionTextLength(beat.text) > LONGEST_BEAT_UNITS

/** A short beat merges with the neighbour that gives the shorter text, also across sentences. */
function withoutFlashes(given: Caption[], fps: number): Caption[] {
  const beats = [...given]
  // The 1000 makes a merge into an overlong beat the last resort. Beyond either end the cost is
  // infinite, so a first or last beat takes its one neighbour.
  const costAt = (left: number) => {
    if (left < 0 || left + 1 >= beats.length) return Number.POSITIVE_INFINITY
    const beat = merged(beats[left], beats[left + 1])
    return captionTextLength(beat.text) + (isTooLong(beat, fps) ? 1000 : 0)
  }
  for (let i = 0; beats.length > 1 && i < beats.length; ) {
    if (framesOf(beats[i]) >= Math.ceil(SHORTEST_BEAT_SECONDS * fps)) i += 1
    else {
      // On equal cost the earlier neighbour wins.
      const left = costAt(i - 1) <= costAt(i) ? i - 1 : i
      beats.splice(left, 2, merged(beats[left], beats[left + 1]))
      i = Math.max(0, left - 1)
    }
  }
  return beats
}

/**
 * Marks survive only if both sides have them, since a partial set would not match the characters
 * of the joined text.
 */
const merged = (left: Caption, right: Caption): Caption => ({
  text: joinCaptionText(left.text, right.text),
  startFrame: left.startFrame,
  endFrame: right.endFrame,
  ...(left.marks && right.marks && { marks: [...left.marks, ...right.marks] }),
})

/** Scripts that set their words apart keep a space at the joint. */
export function joinCaptionText(left: string, right: string): string {
  // Spreading goes by code points, so a character outside the basic plane is not cut in half.
  const joint = [[...left].at(-1), [...right][0]]
  const isTight = joint.some(character => !character || /\s/.test(character) || TIGHT.test(character))
  return isTight ? left + right : `${left} ${right}`
}
