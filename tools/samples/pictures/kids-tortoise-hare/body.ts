// What all animals of the race are made of. Each stands with its feet at (0, 0) and is lit from the upper left.
import { cutOut, dry, fill, form, ink, oval, paper, place, stroke, wash } from "../../paint/brush.ts"

export const SHEET = [1700, 1400] as const
export const DARK = "#4a3026"

/** A form with a painted rim, so that pale fur stands out from a pale meadow. */
export const rimmed = (rim: string, d: string, colour: string, ...inside: string[]) =>
  `<path d="${d}" fill="${rim}" stroke="${rim}" stroke-width="13" stroke-linejoin="round"/>${form(d, colour, ...inside)}`

export const limb = (rim: string, line: string, colour: string, ...inside: string[]) =>
  rimmed(rim, stroke(line), colour, ...inside)

export const blush = (x: number, y: number, rx = 34, ry = 22) => dry(6, fill(oval(x, y, rx, ry), "#f2806c", 0.75))

/** An eye that looks at you, with its light. */
export const bead = (x: number, y: number, r = 21) =>
  fill(oval(x, y, r, r * 1.2), DARK) +
  fill(oval(x + r * 0.3, y - r * 0.42, r * 0.36), "#fff") +
  fill(oval(x - r * 0.32, y + r * 0.45, r * 0.17), "#fff", 0.8)

/** Shut: "∩" when happy, "∪" when asleep. */
export const shut = (x: number, y: number, happy: boolean, r = 25) => {
  const rise = happy ? -r * 0.75 : r * 0.6
  return ink(
    `${x - r} ${y} 4, ${x - r * 0.5} ${y + rise * 0.85} 9, ${x + r * 0.5} ${y + rise * 0.85} 9, ${x + r} ${y} 4`,
    DARK,
  )
}

export const sticker = (...marks: string[]) =>
  cutOut(
    9,
    paper(
      0.25,
      place({ x: SHEET[0] / 2, y: SHEET[1] - 140 }, wash({ waver: 4, rim: 0.6, pool: 0.5, thin: 0.15 }, ...marks)),
    ),
  )
