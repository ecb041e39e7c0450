// The field, and the opening picture. The weeds, the weather and everybody who acts come from the scenes.
import { between, blob, box, fill, ink, leaf, oneOf, oval, paper, place, puff, soft, wash } from "../../paint/brush.ts"
import { puzzledAt } from "./farmer.ts"
import { bush, crop, flower, INK, painted, sheet, stump } from "./paper.ts"
import { peeping } from "./rabbit.ts"

/**
 * Runs past the left and top edges, and down to y 730, well below the crest of the nearest green
 * ridge, so its lower edge stays covered.
 */
const sky = () =>
  wash({ pool: 0.4, thin: 0.4, waver: 2 }, fill(box(-30, -30, 1980, 760), ["#8fd3f4", "#b5e3f6", "#e4f5f4"]))

/**
 * Spreads the heights evenly from x -40 to 1960 and measures them upwards from `y`. Seven heights
 * lie 333 apart, so ridge(520, [30, 110, ...]) starts at (-40, 490) and goes on to (293, 410).
 * Only the two outer points get the "!" of the bottom corners. At least two heights are needed,
 * since a single one would divide zero by zero.
 */
const ridge = (y: number, heights: readonly number[]) =>
  blob(
    [
      `-40 1130!`,
      ...heights.map(
        (h, i) => `${-40 + (i * 2000) / (heights.length - 1)} ${y - h}${i && i < heights.length - 1 ? "" : "!"}`,
      ),
      `1960 1130!`,
    ].join(),
  )

/** Its lit windows are at x 1712 and 1808, from y 500 to 570. */
const house = () =>
  [
    bush(1660, 616, 0.7, "#7cb860"),
    sheet(box(1664, 452, 192, 160), "#f7e3bd", fill(box(1664, 452, 192, 26), "#cfae74", 0.6)),
    ...[1712, 1808].map(x => fill(box(x - 25, 497, 50, 76), "#8a5a30") + fill(box(x - 20, 502, 40, 66), "#5f4436")),
    sheet(box(1742, 528, 38, 86), "#b07b4a"),
    sheet(
      blob("1624 470!, 1676 380!, 1844 380!, 1896 470!, 1760 456"),
      "#e0b45c",
      ...several(9, i => ink(`${1690 + i * 18} 380 4, ${1640 + i * 30} 468 7`, "#b9852f", 0.6)),
    ),
    bush(1896, 622, 0.8, "#8cc46a"),
  ].join("")

/**
 * Gives an array, so callers spread or join it. `house` may use it from above because it runs only
 * when a picture is painted, after this line has been set.
 */
const several = <T>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

/**
 * The foot of the trunk is at (x, y). The crown comes second and hides the top of the trunk.
 */
const tree = (x: number, y: number, size: number, colour: string) =>
  place({ x, y, size }, painted(ink("0 0 20, 4 -90 14", "#8a5a30")), sheet(puff(0, -150, 74, 80, 8), colour))

/** Rows that run towards the viewer, and the crop that stands on them. */
function crops(): string {
  const row = (i: number) => {
    // The rows stand at y 668, 714 and 760.
    const y = 668 + i * 46
    const stalk = (k: number) => {
      // Nearer rows start further in and stand wider apart, by 74, 87 and 100, with a jitter of up
      // to 8 so that they don't look ruled.
      const x = 30 + i * 22 + k * (74 + i * 13) + between(-8, 8)
      // The way home stays free.
      return Math.abs(x - 1760) < 60 + i * 34 ? "" : crop(x, y + between(-5, 5), 62 + i * 18)
    }
    // Fewer stalks as the gaps grow: 27, 24 and 21. The last ones still come to about x 1954, 2053
    // and 2074, so no row stops short of the right side. The free strip round x 1760 grows too,
    // from 60 to 94 to 128 on either side, as the path widens.
    return several(27 - i * 3, stalk).join("")
  }
  // From back to front, so that the taller stalks of a near row cover the feet of the row behind.
  return [0, 1, 2].map(row).join("")
}

/**
 * The order is the depth. Each ridge is filled down to y 1130 and covers whatever was painted
 * before it below its crest, so the house has to come before the ridge at 620, which hides the
 * foot of its walls, and the path and the crops after it. Moving a ridge later would bury what
 * stands on it.
 */
export const field = () =>
  paper(
    0.12,
    sky(),
    sheet(ridge(520, [30, 110, 60, 140, 70, 120, 40]), ["#a9c8e4", "#c6dcec"]),
    sheet(ridge(560, [20, 60, 90, 40, 70, 30, 66]), ["#a8d39a", "#bfdfa2"]),
    tree(150, 560, 0.8, "#84bd74"),
    tree(262, 566, 0.6, "#97c97e"),
    tree(1120, 556, 0.55, "#8cc47a"),
    house(),
    sheet(ridge(620, [6, 20, 8, 24, 10, 16, 4]), ["#cfe38a", "#b4d56c"]),
    // The way home.
    painted(
      fill(blob("1752 614!, 1778 614!, 1750 664, 1800 720, 1900 800!, 1640 800!, 1700 724, 1716 664"), "#f0dca6"),
    ),
    painted(crops()),
    sheet(ridge(826, [4, 16, 6, 12, 2, 14, 6]), ["#ecd49a", "#e2c386", "#d3ae70"]),
    painted(
      ...several(30, () => {
        // From y 850 down, which keeps the streaks on the bare earth in front, below the crest of
        // the last ridge.
        const [x, y, w] = [between(0, 1900), between(850, 1070), between(30, 110)]
        // A streak thins to 1 at both ends; one that is 60 long is 5 thick in the middle.
        return ink(`${x} ${y} 1, ${x + w / 2} ${y - 2} ${w / 12}, ${x + w} ${y} 1`, "#bf9552", 0.45)
      }),
    ),
    ...[
      [70, 1000],
      [420, 1050],
      [1420, 1044],
      [1800, 990],
    ].map(([x, y]) =>
      painted(...several(5, i => fill(leaf(x + i * 9 - 18, y, 54, -130 + i * 20, 15), oneOf(["#8bc34a", "#7cb342"])))),
    ),
    ...[
      [150, 1030, "#f2665c"],
      [1690, 1040, "#fffaf0"],
      [1560, 1010, "#f2a0b4"],
    ].map(([x, y, colour]) => painted(flower(Number(x), Number(y), 22, String(colour)))),
  )

/** He looks at the stump, whose middle is at (1010, 735); the rabbit looks on. Above lies only sky, for the title. */
export const opening = () =>
  paper(
    0.12,
    wash({ pool: 0.4, thin: 0.4, waver: 2 }, fill(box(-30, -30, 1980, 800), ["#8fd3f4", "#bfe8f6", "#fdf0cf"])),
    sheet(ridge(560, [40, 130, 70, 160, 60, 130, 50]), ["#a9c8e4", "#cfe0ec"]),
    sheet(ridge(640, [20, 70, 40, 90, 50, 110, 60]), ["#a8d39a", "#c6e3a4"]),
    tree(1640, 590, 1, "#84bd74"),
    tree(1770, 600, 0.75, "#97c97e"),
    tree(180, 620, 0.9, "#8cc47a"),
    sheet(ridge(740, [4, 26, 14, 30, 12, 22, 40]), ["#c4df7e", "#a9cf66", "#8fbf55"]),
    painted(...several(16, i => crop(60 + i * 126, 752 + (i % 3) * 8, 62))),
    place({ x: 1500, y: 800 }, peeping({ x: -10, y: -168, size: 0.8, flip: true })),
    bush(1500, 850, 1.25, "#7cb860"),
    bush(1640, 860, 0.9, "#8fca6c"),
    sheet(ridge(850, [10, 6, 18, 8, 14, 4, 12]), ["#ecd49a", "#dcb878"]),
    soft(10, fill(oval(1010, 838, 150, 16), INK, 0.3)),
    place({ x: 1010, y: 838, size: 0.58 }, stump()),
    soft(10, fill(oval(650, 872, 110, 14), INK, 0.3)),
    puzzledAt({ x: 650, y: 660, size: 0.4 }),
    ...[90, 330, 1260, 1760].map(x =>
      painted(
        ...several(6, i => fill(leaf(x + i * 12 - 30, 1090, 120, -130 + i * 16, 30), i % 2 ? "#8bc34a" : "#6fae3c")),
      ),
    ),
    ...[
      [200, 1010, "#f2665c"],
      [480, 1040, "#fffaf0"],
      [1400, 1030, "#f2a0b4"],
      [1620, 1000, "#fffaf0"],
    ].map(([x, y, colour]) => painted(flower(Number(x), Number(y), 30, String(colour)))),
  )
