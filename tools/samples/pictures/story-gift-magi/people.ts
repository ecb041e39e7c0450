// Della, Jim and Madame Sofronie, each written once.
import { between, blob, fill, form, ink, leaf, oneOf, oval, stroke, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { coat, curls, dress, parted, pinned, swept, waistcoat } from "../../paint/wardrobe.ts"

/**
 * Describes the people of the story as data: skin, cloth colours, and functions that draw hair and
 * clothes. One record for her and one for him hold the common features, and each change of dress
 * or hair spreads such a record and replaces a few fields. Hair comes in a back and a front part,
 * so extra locks are added behind the face and a hat before it. A separate function paints her
 * loose hair as a long fall for views that need more than a figure's head.
 */
export const [CHESTNUT, SHINE] = ["#7c4126", "#c47f45"]
/**
 * A cloth is a middle tone, a darker one and a lighter one, in that order, and painters pick them
 * by index. The skirt reuses the first two bodice tones as its light and middle, so recolour both
 * together.
 */
export const BODICE: Cloth = ["#b5484a", "#7c2f3c", "#ea8a68"]
export const SKIRT: Cloth = ["#7c2f3c", "#54202e", "#b5484a"]
const JACKET: Cloth = ["#8a5c3a", "#573626", "#c4935c"]
export const OVERCOAT: Cloth = ["#3f5f73", "#283c52", "#9a9a84"]
const PLUM: Cloth = ["#3d3a62", "#25223f", "#7a70a0"]

/**
 * The base of her other versions: whatever they do not replace is taken from here when this module
 * loads.
 */
export const DELLA: Person = {
  skin: "#f8d3b4",
  tan: "#d99878",
  lips: "#c2504e",
  blush: 0.7,
  brows: CHESTNUT,
  lashes: true,
  hair: () => curls(CHESTNUT, SHINE),
  clothes: seated => dress(BODICE, SKIRT, "#fbeed8", seated),
  sleeves: BODICE,
  arm: 62,
}
export const DELLA_PINNED: Person = { ...DELLA, hair: () => pinned(CHESTNUT, SHINE) }
export const DELLA_LOOSE: Person = { ...DELLA, hair: () => swept(CHESTNUT, SHINE) }

const hat = () =>
  form(
    blob("-98 -60!, -92 -124, -30 -156, 40 -146, 70 -88!"),
    JACKET[0],
    ink("-100 -76 24, -10 -100 24, 74 -102 22", BODICE[0]),
  ) +
  ink("-142 -40 10, -70 -64 26, 20 -82 26, 118 -84 10", JACKET[1]) +
  fill(leaf(-70, -90, 84, -140, 26), "#e8d4ac")

/** What Madame Sofronie left of it, not curled yet. */
function cropped() {
  const { back, front } = swept(CHESTNUT, SHINE)
  // Six locks, each 17 further right and 8 lower than the last and turned 11 less: the first is at
  // (-108, 34) with turn 118, the sixth at (-23, 74) with turn 63.
  const tip = (i: number) => fill(leaf(-108 + i * 17, 34 + i * 8, 52, 118 - i * 11, 24), i % 2 ? CHESTNUT : "#8f5030")
  return { back: back + times(6, tip), front }
}
export const DELLA_CROPPED: Person = { ...DELLA, hair: cropped }

/** In her old brown jacket and her old brown hat. */
export const DELLA_OUT: Person = {
  ...DELLA,
  // The hat follows the front hair so that it covers it; joined to the back part it would vanish
  // behind the head.
  hair() {
    const { back, front } = cropped()
    return { back, front: front + hat() }
  },
  clothes: seated => dress(JACKET, SKIRT, BODICE[0], seated),
  sleeves: JACKET,
}
/** On her way to Madame Sofronie. */
export const DELLA_LEAVING: Person = {
  ...DELLA_OUT,
  // Still the uncut hair under the hat; jacket and sleeves come from the record above.
  hair() {
    const { back, front } = swept(CHESTNUT, SHINE)
    return { back, front: front + hat() }
  },
}

export const JIM: Person = {
  skin: "#efc19c",
  tan: "#c98a66",
  lips: "#96493c",
  blush: 0.35,
  brows: "#3a2a28",
  hair: () => parted("#3a2a28", "#75564a"),
  clothes: () => coat(OVERCOAT, "#a9793f", "#8c3438"),
  sleeves: OVERCOAT,
  trousers: ["#39435a", "#232a40", "#66708a"],
  arm: 82,
}
/**
 * Hair, skin and trousers stay; only the garment, the sleeves and the arm change.
 */
export const JIM_AT_HOME: Person = {
  ...JIM,
  clothes: () => waistcoat(["#a9793f", "#744c2a", "#d8ac68"], "#8c3438"),
  sleeves: ["#eadcc2", "#b09c88", "#fff7e6"],
  arm: 76,
}

export const MADAME: Person = {
  skin: "#f3dcc8",
  tan: "#cba48e",
  lips: "#8e3440",
  blush: 0.3,
  brows: "#4d4654",
  hair() {
    const { back, front } = pinned("#6f6874", "#b9b2b8")
    // Left unfilled so the eyes show through. The bridge runs from x 20 to x 38, just where the
    // two rims end: -5 + 25 and 59 - 21.
    const lens = (x: number, r: number) => `<path d="${oval(x, 10, r)}" fill="none" stroke="#b98a34" stroke-width="3"/>`
    return {
      back,
      front:
        front +
        lens(-5, 25) +
        lens(59, 21) +
        ink("20 6 3, 29 2 3, 38 6 3", "#b98a34") +
        fill(oval(-72, 52, 8), "#7fd0c4"),
    }
  },
  // Widens the dress by 1.3 and leaves its height, which makes her stout without a dress of her
  // own.
  clothes: seated => `<g transform="scale(1.3 1)">${dress(PLUM, PLUM, "#cfc4cc", seated)}</g>`,
  sleeves: PLUM,
  arm: 78,
}

/** A fall of Della's hair through "x y width, …", with `count` locks that wander across it. */
export function tresses(course: string, count: number): string {
  // Turns "512 320 200, 520 470 190" into [[512, 320, 200], [520, 470, 190]].
  const points = course.split(",").map(point => point.trim().split(" ").map(Number))
  // Here across is a share of the fall's width, with 0 in the middle and 0.5 at an edge, so a lock
  // narrows and widens with the hair. The small random part differs at each point and makes the
  // lock wander.
  const lock = (across: number, thickness: number, from: number, to: number) => {
    const line = points.map(([x, y, width], i) => {
      // An end point has one neighbour and stands in for the other itself, so its direction comes
      // from a single segment.
      const [before, after] = [points[i - 1] ?? points[i], points[i + 1] ?? points[i]]
      // A right angle to the course. Where the hair falls straight down this points left, so a
      // positive share moves the lock to the left.
      const side = Math.atan2(after[1] - before[1], after[0] - before[0]) + Math.PI / 2
      const off = width * (across + between(-0.035, 0.035))
      // The first and last points of the stretch are 0.5 thick, which tapers the lock to nothing
      // at both ends.
      return `${x + Math.cos(side) * off} ${y + Math.sin(side) * off} ${i === from || i === to ? 0.5 : thickness}`
    })
    return line.slice(from, to + 1).join()
  }
  const strand = () => {
    const from = Math.floor(between(0, points.length - 2))
    // Runs two to four points on but stops at the last: with eight points, a start at 5 ends at 7
    // at the latest.
    const line = lock(between(-0.48, 0.48), between(4, 13), from, Math.min(points.length - 1, from + oneOf([2, 3, 4])))
    return ink(line, oneOf([SHINE, "#b0703c", "#9c5830", "#8a4a2a", "#6a3820", "#5a2c1a"]), between(0.3, 0.6))
  }
  const [x, y, width] = points[points.length - 1]
  const tip = () => {
    const across = between(-0.5, 0.5) * width
    // Locks near the edge are shorter, which rounds the bottom. At width 184 a middle one hangs 92
    // to 239 below the end, one at the very edge only 37 to 184.
    const length = between(0.5, 1.3) * width - Math.abs(across) * 0.6
    const line = `${x + across} ${y - 90} 1, ${x + across} ${y} 11, ${x + across * 0.9 + 10} ${y + length * 0.6} 8, ${x + across * 0.7} ${y + length} 1`
    return ink(line, oneOf([CHESTNUT, CHESTNUT, "#9c5830", "#522818", SHINE]))
  }
  // The solid fall lies underneath, the tips break its lower end, and the strands go over both.
  return fill(stroke(course), CHESTNUT) + times(70, tip) + times(count, strand)
}
