// The product on black. Its middle is the film's: (540, 945).
import { box, fill, glow, oval, soft } from "../../paint/brush.ts"
import { glasses, type View } from "./glasses.ts"

const BLACK = "#020304"

/** On dark glass, which shows it a second time. */
function onBlack(view: View, floor: number): string {
  const mirrored = `<g transform="translate(0 ${2 * floor}) scale(1 -1)" opacity=".2">${glasses({ ...view, studio: true })}</g>`
  return [
    fill(box(0, 0, 1080, 1920), BLACK),
    glow(540, 900, 620, "#2a8a8e", 0.5),
    soft(16, fill(oval(540, floor, 380, 16), "#8ffce4", 0.45)),
    soft(5, mirrored),
    fill(box(0, floor + 40, 1080, 1920), ["rgba(2,3,4,0)", "rgba(2,3,4,.7)", BLACK]),
    glasses({ ...view, studio: true }),
  ].join("")
}

export const product = () => onBlack({ x: 397, y: 940, size: 4.35, yaw: -33, pitch: 8, roll: -2 }, 1058)
export const productFront = () => onBlack({ x: 540, y: 935, size: 5.5, pitch: 5 }, 1082)
