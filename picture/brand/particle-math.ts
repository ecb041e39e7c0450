/** A particle's place around the origin: x to the right, y down, z toward the viewer, each roughly within -1..1. */
export type Point3 = {
  x: number
  y: number
  z: number
  /** Scales the dot and lifts its opacity; 1 unless given. */
  weight?: number
}

export const TAU = 2 * Math.PI

export const lerp = (a: number, b: number, t: number) => a + (b - a) * t

/** 0 to 1, scattered, and the same for the same number. */
export function hash(s: number): number {
  const value = Math.sin(s * 91.733 + 17.17) * 43758.5453
  return value - Math.floor(value)
}

/** The digits of `i` in the given base, mirrored behind the point: numbers that fill 0..1 evenly in any count. */
export function halton(i: number, base: number): number {
  let result = 0
  for (let rest = i, place = 1 / base; rest > 0; place /= base) {
    result += (rest % base) * place
    rest = Math.floor(rest / base)
  }
  return result
}
