// The manner of the whole film: gouache by lamplight.
import { box, fill, oval, paper, soft, wash } from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"

export const [WOOD, DARK, BRASS, SNOW] = ["#7d4c30", "#452a22", "#d9a441", "#e9effa"]

export const gouache = (...marks: string[]) => wash({ waver: 4, rim: 0.6, pool: 0.7, thin: 0.15 }, ...marks)
export const faint = (opacity: number, ...marks: string[]) => `<g opacity="${opacity}">${marks.join("")}</g>`
export const shadow = (x: number, y: number, rx: number, ry: number) =>
  soft(14, fill(oval(x, y, rx, ry), "#1d1220", 0.6))

const tint = (paint: string) => `<rect width="100%" height="100%" fill="${paint}" style="mix-blend-mode:multiply"/>`

/** Evening over all that is painted so far: warm at a point, given in parts of the sheet, and `far` at the edges. */
export function dusk(x: number, y: number, far = "#6a5478"): string {
  const id = `dusk${nextSerial()}`
  const stops = `<stop offset=".2" stop-color="#ffe2b0"/><stop offset="1" stop-color="${far}"/>`
  return `<radialGradient id="${id}" cx="${x}" cy="${y}" r=".75">${stops}</radialGradient>${tint(`url(#${id})`)}`
}

export const indoors = (...marks: string[]) => paper(0.2, ...marks, tint("#fff0dc"))
export const outdoors = (...marks: string[]) => paper(0.16, ...marks)

/** Lets a plate run out into the scene's black, where the camera looks a little past its edge. */
export function darkEdges(...sides: ("top" | "left" | "right" | "bottom")[]): string {
  const strips = {
    top: box(-200, -200, 2320, 236),
    bottom: box(-200, 1044, 2320, 236),
    left: box(-200, -200, 236, 1480),
    right: box(1884, -200, 236, 1480),
  }
  return soft(20, ...sides.map(side => fill(strips[side], "#0b0807")))
}
