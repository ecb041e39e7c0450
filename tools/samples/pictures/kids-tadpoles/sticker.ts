// What all the animals share: how a sticker is finished, and their eyes.
import { cutOut, fill, form, ink, oval, paper, place, wash } from "../../paint/brush.ts"
import type { Picture } from "../../paint/source.ts"

export const LINE = "#2f2a35"

/** Small shapes stay crisp in it. */
export const paint = (...marks: string[]) => wash({ waver: 4, rim: 0.7, pool: 0.7, thin: 0.25 }, ...marks)

/** Marks around (0, 0), with a pale border and a shadow. */
export function sticker(aspect: number, marks: () => string): Picture {
  const shadow = "filter:drop-shadow(0 7px 6px rgba(30,40,40,.45))"
  return {
    size: [1600, 1300],
    aspect,
    width: 480,
    paint: () => `<g style="${shadow}">${cutOut(7, paper(0.25, place({ x: 800, y: 650 }, marks())))}</g>`,
  }
}

type Eye = { x: number; y: number; r: number; look?: readonly [x: number, y: number]; white?: string }

export const eye = ({ x, y, r, look = [0.12, 0.05], white = "#fffdf4" }: Eye) =>
  form(
    oval(x, y, r, r * 1.08),
    white,
    place(
      { x: x + look[0] * r, y: y + look[1] * r, size: r / 40 },
      fill(oval(0, 0, 25, 28), LINE),
      fill(oval(9, -11, 9), "#fff"),
      fill(oval(-9, 11, 4.5), "#fff"),
    ),
  )

export const smile = (x: number, y: number, w: number, width = 8, colour = LINE) =>
  ink(
    `${x - w / 2} ${y} 2, ${x - w / 5} ${y + w * 0.2} ${width}, ${x + w / 5} ${y + w * 0.2} ${width}, ${x + w / 2} ${y} 2`,
    colour,
  )
