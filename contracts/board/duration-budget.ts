import { refusal } from "../failure.ts"

export const MAX_SCENES = 120

const LONGEST_SECONDS = 1800
const EXPERIMENTAL_SECONDS = 240
const SECONDS_PER_SCENE = 12
const CHARACTERS_PER_SECOND = 3
// What a scene spends without speaking: padding, pauses between sentences and a visual hold.
const SILENCE_PER_SCENE = 2.4

/** Of a film that has been voiced. */
export type MeasuredSpeech = { characters: number; speechSeconds: number; filmSeconds: number }

/** How much the film can say in that time if it goes on speaking as fast, and resting as long, as it does. */
export function measuredBudget(seconds: number, { characters, speechSeconds, filmSeconds }: MeasuredSpeech): number {
  const rests = filmSeconds - speechSeconds
  return Math.max(0, Math.round((characters * (seconds - rests)) / speechSeconds))
}

/** How much to write for a film of the wanted length; its real length is decided by the voiced narration. */
export function durationBudget(seconds: number) {
  if (!Number.isFinite(seconds) || seconds <= 0 || seconds > LONGEST_SECONDS) {
    throw refusal("DRAFT_LENGTH_INVALID")
  }
  const scenes = Math.min(MAX_SCENES, Math.max(2, Math.round(seconds / SECONDS_PER_SCENE)))
  const spoken = Math.max(1, seconds - SILENCE_PER_SCENE * scenes)
  return {
    seconds,
    scenes,
    characters: Math.max(20, Math.round(CHARACTERS_PER_SECOND * spoken)),
    experimental: seconds > EXPERIMENTAL_SECONDS,
  }
}
