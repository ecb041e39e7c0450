// Where the toy's eyes are on each plate. The toy is painted around them, and the scenes light them up.
import type { Eyes } from "./toy.ts"

type Four = readonly [x: number, y: number, rx: number, ry: number]
const eyes = (left: Four, right: Four): Eyes => {
  const [a, b] = [left, right].map(([x, y, rx, ry]) => ({ x, y, rx, ry }))
  return [a, b]
}

export const HELLO = eyes([1267, 402, 34, 38], [1464, 422, 40, 40])
export const HERO = eyes([965, 409, 35, 34], [1140, 400, 30, 32])
export const SAD = eyes([1156, 651, 17, 20], [1260, 642, 20, 21])
export const ENGLISH = eyes([1176, 516, 19, 21], [1290, 525, 22, 23])
export const BIRTHDAY = eyes([1098, 638, 22, 23], [1212, 629, 19, 21])
export const STORY = eyes([1211, 437, 26, 27], [1359, 436, 26, 27])
