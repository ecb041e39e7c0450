// New York in the snow: houses, lamps and those who pass.
import {
  between,
  blob,
  box,
  fill,
  form,
  glow,
  ink,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { gouache, SNOW } from "./light.ts"

export const NIGHT = ["#111a3c", "#27396b", "#5f6f9e", "#b39aa0"]
/** A winter afternoon under snow clouds, when the lamps are already lit. */
export const AFTERNOON = ["#7484b4", "#a6abcc", "#dcc8cc"]
/** Four o'clock, in December. */
export const DUSK = ["#2c3a72", "#6d6a9c", "#d49c98"]
const IRON = "#1c1f36"

export const flakes = (x: number, y: number, w: number, h: number, count: number) =>
  times(count, () => fill(oval(between(x, x + w), between(y, y + h), between(1, 3.4)), "#fff", between(0.3, 0.8)))

export const snowcap = (x: number, y: number, w: number, depth: number) =>
  ink(
    `${x} ${y} ${depth * 0.6}, ${x + w * 0.3} ${y - 2} ${depth * between(0.9, 1.3)}, ${x + w * 0.7} ${y} ${depth * between(0.8, 1.2)}, ${x + w} ${y} ${depth * 0.6}`,
    SNOW,
  )

/** Far roofs and spires in one colour, from `left` to `right`, with a few lit panes. */
export function skyline(left: number, right: number, top: number, ground: number, colour: string, size = 1): string {
  const marks = []
  for (let x = left; x < right; ) {
    const [w, y] = [between(60, 120) * size, top + between(0, 110) * size]
    const gable = oneOf([0, 0, 0.35, 0.35, 0.9]) * w
    const pane = () =>
      fill(
        box(x + between(8, w - 20 * size), y + between(16, 150) * size, 9 * size, 14 * size),
        "#ffd37a",
        between(0.4, 0.95),
      )
    marks.push(
      fill(box(x + w * 0.7, y - 26 * size, 12 * size, 40 * size), colour),
      fill(
        blob(`${x} ${ground}!, ${x} ${y}!, ${x + w / 2} ${y - gable}!, ${x + w} ${y}!, ${x + w} ${ground}!`),
        colour,
      ),
      ink(`${x} ${y} ${4 * size}, ${x + w / 2} ${y - gable} ${8 * size}!, ${x + w} ${y} ${4 * size}`, SNOW, 0.6),
      times(4, pane),
    )
    x += w * 0.92
  }
  return marks.join("")
}

/** A brick house three windows wide, standing on its lower left corner. It is 240 wide, and a floor is 100 high. */
export function house(at: Placing, floors: number, brick: string): string {
  const top = -floors * 100 - 30
  const sash = (i: number) => {
    const [x, y] = [26 + (i % 3) * 72, top + 38 + Math.floor(i / 3) * 100]
    const isLit = between(0, 1) < 0.55
    return [
      fill(box(x - 4, y - 8, 52, 8), IRON, 0.5),
      fill(box(x, y, 44, 62), isLit ? ["#ffe09a", "#f2a04c"] : ["#1c2548", "#34446f"]),
      fill(box(x, y + 29, 44, 3) + box(x + 21, y, 3, 62), IRON, 0.7),
      snowcap(x - 3, y + 64, 50, 7),
      isLit ? glow(x + 22, y + 30, 70, "#ffa850", 0.3) : "",
    ].join("")
  }
  const bricks = times(floors * 26, () =>
    fill(box(between(0, 230), between(top, 0), 20, 7), oneOf([IRON, "#c08a78"]), 0.16),
  )
  return place(
    at,
    fill(box(160, top - 44, 34, 50), brick),
    snowcap(158, top - 44, 38, 10),
    form(box(0, top, 240, -top), brick, bricks, fill(box(222, top, 18, -top), IRON, 0.35)),
    fill(box(-8, top - 4, 256, 18), IRON, 0.85),
    snowcap(-8, top - 6, 256, 16),
    times(floors * 3, sash),
  )
}

/** A gas lamp whose mantle is at (x, y) and whose post stands on `ground`. */
export function streetLamp(x: number, y: number, ground: number, size: number): string {
  const foot = (ground - y) / size
  const marks = [
    soft(12, fill(oval(0, foot + 4, 150, 26), "#ffd9a0", 0.55)),
    ink(`0 36 8, 0 ${foot - 90} 13, 0 ${foot - 70} 22, 0 ${foot - 8} 28`, IRON),
    ink("-30 62 5, 30 62 5", IRON),
    fill(blob("-30 -30!, 30 -30!, 18 34!, -18 34!"), ["#fff0c0", "#f8b858"]),
    ink("-30 -30 4, -18 34 4!, 18 34 6!, 30 -30 4", IRON),
    fill(blob("-38 -28!, 0 -62!, 38 -28!"), IRON),
    ink("-34 -35 5, 0 -62 11!, 34 -35 5", SNOW),
    fill(oval(0, foot + 2, 34, 10), SNOW),
  ]
  return place({ x, y, size }, ...marks) + glow(x, y, 150 * size, "#ffbe62", 0.55)
}

const PASSERS = {
  man: (cloth: string) =>
    ink("-8 -80 20, -22 -4 13!, -10 -2 10", IRON) +
    ink("8 -80 20, 22 -6 13!, 36 -4 10", IRON) +
    fill(oval(5, -218, 16, 19), "#d8a888") +
    fill(blob("-14 -202!, 16 -200, 32 -170, 36 -66!, -40 -62!, -32 -170"), cloth) +
    fill(box(-12, -262, 32, 34), IRON) +
    ink("-22 -228 6, 30 -228 6", IRON) +
    ink("-14 -199 12, 16 -196 12", "#b5484a") +
    fill(box(20, -146, 42, 36), "#e0c48c") +
    fill(box(38, -146, 6, 36), "#b5484a"),
  woman: (cloth: string) =>
    fill(oval(5, -202, 15, 18), "#d8a888") +
    fill(blob("-12 -186!, 14 -184, 26 -156, 18 -120, 44 -2!, -56 -2!, -22 -120, -26 -160"), cloth) +
    fill(blob("-14 -188!, 18 -186, 32 -140!, 0 -128, -34 -136!"), IRON, 0.45) +
    fill(oval(0, -222, 19, 14), cloth) +
    ink("-30 -210 5, 0 -216 9, 34 -216 5", IRON) +
    fill(oval(26, -126, 16, 13), "#d9cfd0"),
}

/** Somebody far enough to need no face, about 250 high, standing on the origin. */
export const passer = (at: Placing, kind: keyof typeof PASSERS, cloth: string) =>
  place(at, soft(5, fill(oval(0, 2, 60, 9), "#2a3560", 0.5)), PASSERS[kind](cloth))

/** Snow on the ground from `horizon` down, with blue hollows. */
export function snowfield(horizon: number): string {
  const hollow = () => {
    const y = between(horizon + 20, 1080)
    return fill(
      oval(between(0, 1920), y, between(60, 260), (y - horizon) / 22 + 3),
      oneOf(["#5f72a8", "#dfe6f6"]),
      0.45,
    )
  }
  return gouache(
    form(box(-20, horizon, 1960, 1100 - horizon), ["#b9bedb", "#8e9cc8", "#56669c"], soft(5, times(46, hollow))),
  )
}
