// What varies within a picture. Every picture begins anew, so that changing one leaves the others as they are.
let state = 1
let serial = 0

/** The same seed gives the same picture. */
export function begin(seed: number): void {
  state = seed
  serial = 0
}

export function between(low: number, high: number): number {
  state = (Math.imul(state, 1664525) + 1013904223) >>> 0
  return low + (high - low) * (state / 2 ** 32)
}

export const oneOf = <T>(list: readonly T[]): T => list[Math.floor(between(0, list.length))]

/** A number that this picture has not used yet: for ids and the seeds of noise. */
export const nextSerial = () => serial++
