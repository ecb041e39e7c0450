// What the three places have in common: sky, trees, bunting, and the grass at the painter's feet.
import {
  between,
  blob,
  box,
  dry,
  fill,
  form,
  ink,
  leaf,
  oneOf,
  oval,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { tuft } from "../kids-crow-water/ground.ts"

/**
 * Passed on so that the scenes can take all their planting from this one module.
 */
export { tuft }

/**
 * The order counts: tree paints its masses in it, border takes the middle one for the ground, and
 * the great tree on the road gives its loose leaves to the last.
 */
export type Greens = readonly [dark: string, middle: string, light: string]
export const SUMMER: Greens = ["#5f9350", "#86b25a", "#b3cd68"]
export const HAZY: Greens = ["#8fb79a", "#a9c9a2", "#c3d8ae"]
const FLAGS = ["#f07c3c", "#6fae3f", "#4aa3df", "#ffc93c", "#e85a4f", "#9c6ade"]

/**
 * The cream sheet covers the full 1920 by 1080. The coloured wash starts 30 outside it, so that
 * its uneven edges fall beyond the picture, and ends at y 770, where the scenes lay land over it.
 */
export const sky = (colours: string[]) => [
  fill(box(0, 0, 1920, 1080), "#fffaf0"),
  wash({ pool: 0.7, thin: 0.8 }, fill(box(-30, -30, 1980, 800), colours)),
]

/**
 * The point x, y is near the flat base, and size 1 is 440 wide, so 0.5 gives 220. The shade lies
 * along the underside only.
 */
export function cloud(x: number, y: number, size: number, shade = "#d9d6ee"): string {
  const shape = blob(
    "-210 30!, -170 -8, -115 -14!, -80 -66, -15 -72!, 30 -98, 92 -72, 108 -30!, 165 -26, 220 30!, 0 40",
  )
  const lit = form(shape, "#fffdf6", soft(14, fill(oval(10, 48, 220, 30), shade, 0.8)))
  return wash({ waver: 14, rim: 0, pool: 0.2, thin: 0 }, place({ x, y, size }, lit))
}

/** Three masses from dark to light, the upper left one in the sun. */
export function tree(x: number, y: number, size: number, [dark, middle, light]: Greens, bark = "#94694a"): string {
  // The origin is the foot of the trunk and the crown tops out near -321, so a tree of size 2
  // standing on y 800 reaches up to about y 158.
  return place(
    { x, y, size },
    ink("0 6 30, -3 -70 22, 0 -150 16", bark),
    ink("8 4 8, 6 -80 6, 6 -130 4", "#6b4a3a", 0.5),
    fill(puff(0, -215, 104, 106, 10), dark),
    fill(puff(-14, -232, 80, 80, 9), middle),
    fill(puff(-32, -254, 44, 42, 8), light, 0.9),
  )
}

/** Pennants on a sagging line. */
export function bunting(from: readonly number[], to: readonly number[], sag: number, size = 1): string {
  // One pennant to every 58 units of straight distance, scaled by size: poles 430 apart at size
  // 0.9 give 430 / 52.2, rounded to 8.
  const count = Math.round(Math.hypot(to[0] - from[0], to[1] - from[1]) / (58 * size))
  // A parabola added to the straight line: nothing at either end, three quarters of sag at p 0.25
  // and the full sag in the middle.
  const at = (p: number) => [from[0] + (to[0] - from[0]) * p, from[1] + (to[1] - from[1]) * p + sag * 4 * p * (1 - p)]
  const line = times(9, i => `${i ? "," : ""}${at(i / 8).join(" ")} ${4 * size}`)
  // The half step centres each pennant in its share of the line, so none hangs on a pole.
  const pennant = (i: number) => {
    const [x, y] = at((i + 0.5) / count)
    return place(
      { x, y, size },
      fill(blob("-21 0!, 21 0!, 0 50!"), FLAGS[i % FLAGS.length]),
      ink("-15 8 5, -4 32 3", "#fff", 0.4),
    )
  }
  return ink(line, "#8a6a52") + times(count, pennant)
}

/**
 * Seven petals 51.4 degrees apart close the circle. The height is added to their angle, so flowers
 * of different heights are also turned differently.
 */
function flower(x: number, y: number, h: number, colour: string): string {
  const top = x + between(-20, 20)
  return [
    ink(`${x} ${y} 5, ${x + 4} ${y - h / 2} 4, ${top} ${y - h} 3`, "#6f9650"),
    fill(leaf(x + 3, y - h * 0.35, 44, oneOf([-40, -140])), "#7fa956"),
    times(7, i => fill(leaf(top, y - h, 24, i * 51.4 + h, 15, 0), colour)),
    fill(oval(top, y - h, 7), "#f0ae35"),
  ].join("")
}

/** Grass and flowers along the lower edge, higher towards the corners. */
export function border(greens: Greens, height: number): string[] {
  // The factor is 0.35 at x 960 and 1 at both edges, so a height of 70 gives 24.5 in the middle
  // and 70 in the corners. Math.abs is needed: a negative number to the power 1.6 is NaN, which
  // would spoil the left half.
  const rise = (x: number) => height * (0.35 + 0.65 * Math.abs(x / 960 - 1) ** 1.6)
  return [
    wash(
      { waver: 12 },
      fill(
        blob(
          `-40 1120!, -40 ${1080 - height * 0.5}!, 300 ${1080 - height * 0.2}, 960 1074, 1620 ${1080 - height * 0.2}, 1960 ${1080 - height * 0.5}!, 1960 1120!`,
        ),
        greens[1],
      ),
    ),
    wash(
      { waver: 3, thin: 0.3 },
      times(26, i => tuft(i * 77, 1096, rise(i * 77) + between(0, 26), [...greens])),
      times(13, i =>
        flower(
          i * 156 + between(-30, 30),
          1096,
          rise(i * 156) + between(6, 30),
          ["#fffaf0", "#f2806c", "#ffd766"][i % 3],
        ),
      ),
    ),
  ]
}

/**
 * Each dash thickens from 1 at the ends to a fourteenth of its length in the middle, about 3 to
 * 11.
 */
export function speckle(count: number, y0: number, y1: number, colour: string): string {
  return times(count, () => {
    const [x, y, w] = [between(0, 1900), between(y0, y1), between(40, 150)]
    return ink(`${x} ${y} 1, ${x + w / 2} ${y - 3} ${w / 14}, ${x + w} ${y} 1`, colour, 0.4)
  })
}

export const shadow = (x: number, y: number, rx: number, ry: number, colour = "#4d7a4a") =>
  dry(14, fill(oval(x, y, rx, ry), colour, 0.5))
