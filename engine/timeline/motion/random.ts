/** A number from 0 up to 1 that depends on the seed alone; with `null` another one at every call. */
export function random(seed: number | string | null): number {
  if (seed === null) return Math.random()
  if (typeof seed === "string") return mulberry32(hash(seed))
  if (typeof seed === "number") return mulberry32(seed * 1e10)
  throw TypeError(`random() takes a number, a text or null as its seed, but got ${String(seed)}`)
}

function mulberry32(seed: number): number {
  let state = seed + 0x6d2b79f5
  state = Math.imul(state ^ (state >>> 15), state | 1)
  state ^= state + Math.imul(state ^ (state >>> 7), state | 61)
  return ((state ^ (state >>> 14)) >>> 0) / 2 ** 32
}

function hash(text: string): number {
  let value = 0
  for (let index = 0; index < text.length; index++) value = (Math.imul(value, 31) + text.charCodeAt(index)) | 0
  return value
}
