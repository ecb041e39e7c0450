import { clamp } from "../clamp.ts"

/** 0 until `from`, 1 from `to` on, and a straight line between. */
export const ramp = (t: number, from: number, to: number) => clamp((t - from) / (to - from))

export const easeOut = (x: number) => 1 - (1 - x) ** 3
export const easeInOut = (x: number) => (x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2)
