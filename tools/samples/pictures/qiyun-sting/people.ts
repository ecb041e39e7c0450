// The family whose album it is. They dress as people do today.
import { blob, dry, fill, form, ink, oval, place, times } from "../../paint/brush.ts"
import { type Cloth, figure, type Person, type Pose } from "../../paint/figure.ts"
import { curls, parted, swept } from "../../paint/wardrobe.ts"

function jumper([colour, shadow, light]: Cloth, stripe?: string): string {
  const shape = "-36 -14!, 44 -8!, 96 34, 112 150, 106 330!, -110 330!, -118 150, -104 32"
  // The stripes run from -130 to 130, wider than the body, so that they reach both its sides. The
  // collar comes last and lies over them.
  const marks = [
    dry(12, ink("-100 40 34, -106 310 38", light, 0.8), ink("116 110 44, 104 310 60", shadow, 0.8)),
    stripe ? times(4, i => ink(`-130 ${96 + i * 58} 16, 130 ${92 + i * 58} 16`, stripe)) : "",
    ink("-36 -8 16, 4 18 18, 44 -4 16", shadow),
  ]
  return form(blob(shape), colour, ...marks)
}

const CORAL: Cloth = ["#ef7a62", "#c9503f", "#ffac8c"]
const CREAM: Cloth = ["#f6ead2", "#d2b896", "#fffaf0"]
const NAVY: Cloth = ["#3f618c", "#28446a", "#7b9ec4"]
const SUN: Cloth = ["#f7c04a", "#d8922c", "#ffe08c"]

const [DARK, GLOSS] = ["#3b2a2a", "#7d5a4c"]
/**
 * Spread first in each person, so that fields written after it win: DAD replaces skin, tan and
 * blush, GRANDMA skin and brows.
 */
const WARM = { skin: "#f9d4b4", tan: "#dc9c7c", lips: "#c4534c", blush: 0.4, brows: DARK }

export const MUM: Person = {
  ...WARM,
  lashes: true,
  hair: () => swept(DARK, GLOSS),
  clothes: () => jumper(CORAL),
  sleeves: CORAL,
  arm: 60,
}

export const DAD: Person = {
  ...WARM,
  skin: "#f0c39c",
  tan: "#cb8e68",
  blush: 0.25,
  hair: () => parted("#33282a", "#6a5450"),
  clothes: () => jumper(NAVY),
  sleeves: NAVY,
  arm: 76,
}

/** Two bunches, and a fringe. */
function bunches() {
  // Only the front hair is borrowed. The back is painted here with the bunches on it, and each tie
  // sits at 0.93 of its bunch's x, a little nearer the head.
  const { front } = parted(DARK, GLOSS)
  const bunch = (x: number) => fill(oval(x, 40, 34, 46), DARK) + fill(oval(x * 0.93, 0, 13), "#f7c04a")
  return { back: fill(oval(-4, -14, 98, 92), DARK) + bunch(-122) + bunch(116), front }
}

export const GIRL: Person = {
  ...WARM,
  lashes: true,
  hair: bunches,
  clothes: () => jumper(SUN, "#fff3d6"),
  sleeves: SUN,
  arm: 58,
}

export const GRANDMA: Person = {
  ...WARM,
  skin: "#f4d0b4",
  brows: "#8a8088",
  hair: () => curls("#b9b2b8", "#e6e0e4"),
  clothes: () => jumper(CREAM),
  sleeves: CREAM,
  arm: 66,
}

/** A child's head is nearly as large as a grown-up's. */
export function child(who: Person, pose: Pose) {
  const { size = 1 } = pose.at
  const small = figure(who, pose)
  // The pose is drawn twice, and only the head is taken from the larger figure: at size 1.12 it
  // gets 1.12 * 1.32 = 1.48. Overwriting the key keeps its place among the parts, which matters
  // for the order of painting.
  return { ...small, head: figure(who, { ...pose, at: { ...pose.at, size: size * 1.32 } }).head }
}

/**
 * Paints the parts in the order of their keys, so later keys lie on top.
 */
export const layers = (parts: Record<string, string>) => place({}, ...Object.values(parts))
