// The three places: under the water, the pond cut open at its surface, and the big leaf.
import {
  between,
  blob,
  box,
  dry,
  fill,
  form,
  glow,
  ink,
  leaf,
  oneOf,
  oval,
  paper,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { tadpoles } from "./tadpoles.ts"

/**
 * Builds three full backgrounds as strings of marks, in which later marks cover earlier ones, so
 * the helpers are called from far to near. Views above water start with sky and bank, then lay
 * water over their lower edges; views below it use the depth and bed layers, and the pond uses
 * both. Floating leaves come late, so they cover the water and the glints on it. The water levels
 * are plain numbers repeated between calls: move one and the sky, bank, reeds and leaves beside it
 * must move too.
 */
const WATER = ["#bfe9de", "#7fd0c9", "#45a7a9", "#2a7f86", "#1f5f68"]
/**
 * The tall weeds take these by i % 4, so the list needs at least four entries.
 */
const WEED = ["#3f8f5a", "#5aa862", "#82bf62", "#2f7350"]

/**
 * A tapering stroke from the root at (x, y) to a tip h above it. The middle points swing to
 * opposite sides, which makes an S: with x 60, y 1010, h 300 and lean 50 it runs through x 60, 95,
 * 40 and 110.
 */
const weed = (x: number, y: number, h: number, colour: string, w = 20) => {
  const lean = between(-70, 70)
  return ink(
    `${x} ${y} ${w}, ${x + lean * 0.7} ${y - h * 0.35} ${w * 0.9}, ${x - lean * 0.4} ${y - h * 0.7} ${w * 0.6}, ${x + lean} ${y - h} 1`,
    colour,
    0.9,
  )
}

/**
 * Flattened: r 100 gives a stone 200 wide but only 112 high, and y lies a little below its middle.
 */
const stone = (x: number, y: number, r: number, colour: string) =>
  form(
    blob(
      `${x - r} ${y + r * 0.3}, ${x - r * 0.7} ${y - r * 0.4}, ${x} ${y - r * 0.62}, ${x + r * 0.8} ${y - r * 0.3}, ${x + r} ${y + r * 0.3}, ${x} ${y + r * 0.5}`,
    ),
    colour,
    dry(r * 0.14, ink(`${x - r} ${y + r * 0.36} ${r * 0.4}, ${x + r} ${y + r * 0.36} ${r * 0.5}`, "#2f5a5c", 0.7)),
    dry(
      r * 0.1,
      ink(`${x - r * 0.4} ${y - r * 0.4} ${r * 0.16}, ${x + r * 0.4} ${y - r * 0.4} ${r * 0.14}`, "#e8f2d0", 0.7),
    ),
  )

/** Sand, stones and plants along the lower edge. */
function bed(): string {
  const sand = form(
    blob("-40 1120!, -40 968, 300 930, 700 986, 1100 1000, 1500 946, 1960 920!, 1960 1120!"),
    ["#a9bd8c", "#7d9f7d"],
    dry(20, ink("100 980 40, 700 1020 40, 1300 1020 40, 1900 960 40", "#dfe3a8", 0.55)),
  )
  // Each is x, y, r and colour; "as const" keeps them tuples, so that the numbers and the colour
  // keep their own types when taken apart.
  const stones = [
    [250, 1000, 92, "#8ba7a0"],
    [380, 1030, 60, "#a9b79a"],
    [1560, 1000, 104, "#86a09c"],
    [1700, 1030, 66, "#b0b596"],
    [1010, 1052, 46, "#93ab9c"],
  ] as const
  // Tall weeds first, because the sand must cover their roots at y 1010. They stand in two groups,
  // x 60 to 494 and 1400 to 1862, which leaves the middle open. The short ones come last, rooted
  // at 1090, below the page's 1080.
  return [
    wash(
      { waver: 9 },
      times(16, i => weed(i < 8 ? 60 + i * 62 : 1400 + (i - 8) * 66, 1010, between(180, 420), WEED[i % 4])),
    ),
    wash({ waver: 9 }, sand),
    wash({ waver: 5 }, ...stones.map(([x, y, r, colour]) => stone(x, y, r, colour))),
    wash(
      { waver: 5 },
      times(22, () => weed(between(-20, 1940), 1090, between(50, 120), oneOf(WEED), 12)),
    ),
  ].join("")
}

/**
 * The height is worked out from top, so the water ends at y 1130 whatever its level.
 */
const depth = (top: number) => [
  wash({ waver: 6, pool: 0.7, thin: 0.5, rim: 0 }, fill(box(-30, top, 1980, 1130 - top), WATER)),
  glow(860, top + 80, 760, "#fff8cf", 0.5),
]

/** A leaf that floats, seen nearly from the side. */
function pad(x: number, y: number, w: number, colour = "#79b356"): string {
  const h = w * 0.16
  // Shadow, dark underside, then the face: the underside lies 0.28 h lower, so a strip of it shows
  // as the leaf's thickness. The 11 veins step by PI / 5.5, which is one full turn.
  return [
    soft(10, fill(oval(x + 6, y + h * 1.1, w * 0.94, h * 0.8), "#1f5f68", 0.45)),
    wash(
      { waver: 4, thin: 0.3 },
      fill(oval(x, y + h * 0.28, w, h), "#3f7a3c"),
      form(
        oval(x, y, w, h),
        colour,
        dry(h * 0.2, ink(`${x - w} ${y + h * 0.6} ${h * 0.5}, ${x + w} ${y + h * 0.6} ${h * 0.6}`, "#4d8a40", 0.7)),
        dry(
          h * 0.16,
          ink(`${x - w * 0.6} ${y - h * 0.5} ${h * 0.3}, ${x + w * 0.5} ${y - h * 0.55} ${h * 0.3}`, "#c5e08a", 0.8),
        ),
        times(11, i =>
          ink(
            `${x} ${y} ${h * 0.05}, ${x + w * 1.05 * Math.cos((i * Math.PI) / 5.5)} ${y + h * 1.05 * Math.sin((i * Math.PI) / 5.5)} 1`,
            "#4d8a40",
            0.6,
          ),
        ),
      ),
    ),
  ].join("")
}

function blossom(x: number, y: number, size: number): string {
  // Angles count from the right, so taking off 90 makes a turn of 0 point straight up.
  const petal = (turn: number, length: number, colour: string) =>
    fill(leaf(0, 0, length, turn - 90, length * 0.46, 0), colour)
  const ring = (turns: number[], length: number, colour: string) =>
    turns.map(turn => petal(turn, length, colour)).join("")
  // The rings overlap from back to front, and the yellow middle must come last to cover the
  // petals' common root.
  return place(
    { x, y, size },
    wash(
      { waver: 3, thin: 0.25 },
      ring([-76, 76, -52, 52], 92, "#ef9fb0"),
      ring([-32, 32, 0], 104, "#f7bfc6"),
      ring([-62, 62], 78, "#fbd3d6"),
      ring([-18, 18, -42, 42], 82, "#fde6e4"),
      fill(oval(0, -16, 20, 14), "#f7cf5c"),
    ),
  )
}

/** Hanging twigs of a willow. */
const willow = (x0: number, x1: number, count: number, longest: number) =>
  wash(
    { waver: 4, thin: 0.2 },
    times(count, i => {
      // The count divides the span, so the last twig stops one step short of x1: 13 twigs from 20
      // to 330 end near 306, give or take the jitter.
      const [x, h] = [x0 + ((x1 - x0) * i) / count + between(-14, 14), longest * between(0.45, 1)]
      const sway = between(-30, 40)
      const leaves = times(Math.round(h / 22), j => {
        // How far down the twig this leaf hangs: h 220 gives ten leaves, from 0.1 to 1. Squaring
        // it for x keeps the leaves close to the twig, which bends mostly near its tip.
        const k = (j + 1) / (h / 22)
        return fill(
          leaf(x + sway * k * k, h * k - 20, 34, j % 2 ? 60 : 118, 10, 0),
          oneOf(["#9cc860", "#b9d96e", "#7fb556"]),
        )
      })
      return ink(`${x} -30 5, ${x + sway * 0.3} ${h * 0.5} 4, ${x + sway} ${h} 1`, "#8a9a4c") + leaves
    }),
  )

/**
 * The wash runs 30 below the given bottom, so that the water painted later overlaps it and no gap
 * opens at the horizon.
 */
const sky = (bottom: number) => [
  fill(box(0, 0, 1920, 1080), "#fffaf0"),
  wash({ pool: 0.5, thin: 0.7 }, fill(box(-30, -30, 1980, bottom + 60), ["#a9d9ec", "#d8edea", "#fdf3cf"])),
  glow(420, 60, 520, "#fff0b8", 0.8),
]

/** Hills, bushes and reeds that end at the water. */
function bank(y: number): string {
  const bushes = [
    [90, 70, 46],
    [250, 60, 34],
    [560, 96, 40],
    [760, 60, 28],
    [1180, 90, 36],
    [1420, 70, 44],
    [1680, 110, 52],
    [1880, 80, 60],
  ]
  // Hills, bushes, then the near strip. Hills and strip reach 20 and 24 below y, where the water
  // covers them.
  return [
    wash(
      { waver: 10 },
      fill(
        blob(
          `-40 ${y + 20}!, -40 ${y - 110}, 260 ${y - 150}, 620 ${y - 90}, 980 ${y - 130}, 1400 ${y - 90}, 1700 ${y - 160}, 1960 ${y - 120}!, 1960 ${y + 20}!`,
        ),
        ["#bcd9d2", "#d6e6bc"],
      ),
    ),
    wash(
      { waver: 8, thin: 0.4 },
      ...bushes.map(([x, w, h]) => fill(puff(x, y - h * 0.5, w * 1.5, h, 9), oneOf(["#9ec77a", "#b5d383", "#86b670"]))),
    ),
    wash(
      { waver: 8 },
      fill(
        blob(
          `-40 ${y + 24}!, -40 ${y - 16}, 500 ${y - 10}, 1000 ${y - 16}, 1500 ${y - 8}, 1960 ${y - 18}!, 1960 ${y + 24}!`,
        ),
        "#8dba66",
      ),
    ),
  ].join("")
}

function reeds(x: number, y: number, count: number): string {
  return wash(
    { waver: 3, thin: 0.2 },
    times(count, i => {
      const [px, h] = [x + i * 24 + between(-8, 8), between(120, 230)]
      const top = px + between(-20, 20)
      // Every third reed, from the first on, has a brown head that starts at the tip and runs 56
      // down.
      const head = i % 3 === 0 ? ink(`${top} ${y - h} 14, ${top + 2} ${y - h + 56} 15`, "#9a6a3c") : ""
      return ink(`${px} ${y} 7, ${px} ${y - h * 0.5} 6, ${top} ${y - h} 1`, oneOf(["#6fa352", "#8dba5c"])) + head
    }),
  )
}

/** The surface lies at y 333; the mother sits on the leaf at x 1490. */
export function pond(): string {
  const surface = times(26, () => {
    const [x, w] = [between(0, 1900), between(50, 160)]
    return ink(`${x} ${between(333, 352)} 1, ${x + w / 2} ${between(336, 350)} 4, ${x + w} 341 1`, "#f6fff4", 0.8)
  })
  // The water starts at 333 and so covers the reeds' feet at 338. The long stem comes after the
  // bed but before the mother's leaf, which hides its upper end.
  return paper(
    0.16,
    ...sky(333),
    bank(326),
    willow(20, 330, 13, 250),
    reeds(1720, 338, 8),
    ...depth(333),
    bed(),
    ink("1484 330 14, 1460 560 12, 1500 820 12, 1470 1000 12", "#4a9060", 0.75),
    wash({ waver: 3, thin: 0 }, surface),
    pad(1490, 312, 186),
    pad(1240, 330, 74, "#8fc065"),
    blossom(1690, 322, 0.62),
    pad(360, 332, 92, "#8fc065"),
  )
}

/** All under water, with the title's place free above the tadpoles. */
export function title(): string {
  const crew = [
    { x: 960, y: 690, size: 0.62, name: "tad0" },
    { x: 560, y: 600, size: 0.36, name: "tad0" },
    { x: 1390, y: 570, size: 0.34, name: "tad0" },
    { x: 640, y: 850, size: 0.42, name: "tad0" },
    { x: 1330, y: 830, size: 0.44, name: "tad0" },
  ]
  // A sticker's marks are centred at (800, 650) on its sheet, so that point, scaled, is taken off
  // to put the middle at (x, y): the large one at 960, 690 with size 0.62 is placed at 464, 287.
  const swimmers = crew.map(({ x, y, size, name }) =>
    place({ x: x - 800 * size, y: y - 650 * size, size }, tadpoles[name].paint()),
  )
  return paper(
    0.16,
    fill(box(0, 0, 1920, 1080), "#bfe9de"),
    ...depth(-30),
    glow(960, 20, 820, "#fffbe0", 0.8),
    bed(),
    ...[
      [150, 20, 260],
      [560, -6, 170],
      [1420, -2, 190],
      [1790, 22, 260],
    ].map(([x, y, w]) => pad(x, y, w, "#5d9c55")),
    ...swimmers,
  )
}

/** The big leaf: feet stand at y 790, and the water in front mirrors from y 952. */
export function lotus(): string {
  const gleams = times(46, () => {
    const [x, y, w] = [between(-20, 1900), between(380, 1070), between(60, 220)]
    return ink(`${x} ${y} 1, ${x + w / 2} ${y - 3} ${w / 26}, ${x + w} ${y} 1`, "#eafff2", 0.5)
  })
  // Each is x, y and half the width. The blossoms below are placed by hand on three of these, so
  // move them together.
  const small = [
    [230, 520, 130],
    [520, 440, 84],
    [1610, 500, 150],
    [1370, 420, 76],
    [140, 800, 170],
    [1800, 760, 180],
    [930, 408, 60],
  ]
  // The big leaf comes last, over water, gleams and small leaves; it spans x 425 to 1545.
  return paper(
    0.16,
    ...sky(360),
    bank(366),
    willow(1560, 1920, 15, 330),
    reeds(30, 392, 7),
    wash(
      { waver: 6, pool: 0.7, thin: 0.5, rim: 0 },
      fill(box(-30, 366, 1980, 760), ["#cfeee0", "#8fd3c6", "#58b0ae", "#37898f"]),
    ),
    glow(960, 470, 700, "#fff6cf", 0.55),
    wash({ waver: 8, thin: 0 }, gleams),
    ...small.map(([x, y, w]) => pad(x, y, w, oneOf(["#8fc065", "#79b356"]))),
    blossom(330, 506, 0.9),
    blossom(1720, 480, 1.05),
    blossom(1850, 742, 1.35),
    pad(985, 800, 560, "#86bd58"),
  )
}
