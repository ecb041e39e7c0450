// What the bed, the effects and the generated music are made with.
import { clamp } from "../../contracts/values.ts"

/** Sample frames that are computed and written at a time. */
export const BLOCK = 16384
export const STEREO_PCM = ["-ar", "48000", "-ac", "2", "-c:a", "pcm_s16le"]

export function smoothStep(value: number): number {
  const v = clamp(value, 0, 1)
  return v * v * (3 - 2 * v)
}

/** The mulberry32 generator: numbers from 0 up to 1, the same for the same seed. */
export function makeRandom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
