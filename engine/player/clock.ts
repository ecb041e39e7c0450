/**
 * What the leading sound tells: the film frame that is heard, null while it waits for data, undefined when nothing
 * sounds.
 */
export type Heard = number | null | undefined

/** A sound further away than this, in milliseconds, is followed at once; less is made up for little by little. */
const JUMP = 100
/** How much of a small distance each step makes up for. */
const PULL = 0.05
/** A sound that plays but never moves, as on a broken device, holds the film for so many milliseconds. */
const PATIENCE = 1000

/**
 * The film's position in frames, with its fraction. From step to step the page's own time counts, which runs evenly;
 * in the long run the sound does, whose device has a speed of its own.
 */
export function createClock() {
  let position = 0
  let steppedAt = 0
  let first: { heard: number; at: number } | undefined
  let moves = false

  /** Where the film is when the page's own time says `next`. */
  function follow(next: number, now: number, speed: number, heard: Heard): number {
    if (heard === null) return position
    if (heard === undefined) return next

    first ??= { heard, at: now }
    moves ||= heard !== first.heard
    // A sound takes a moment to come out of the device; the picture begins with it.
    if (!moves) return now - first.at < PATIENCE ? position : next
    const distance = heard - next
    return Math.abs(distance) > JUMP * speed ? heard : next + distance * PULL
  }

  return {
    start(frame: number, now: number) {
      position = frame
      steppedAt = now
      first = undefined
      moves = false
    },

    /** `speed` in frames a millisecond. */
    step(now: number, speed: number, heard: Heard): number {
      const next = position + (now - steppedAt) * speed
      steppedAt = now
      position = follow(next, now, speed, heard)
      return position
    },
  }
}
