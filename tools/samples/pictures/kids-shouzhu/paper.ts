// Cut paper: sheets with a pale edge that throw a soft shadow, and what stands on the field.
import { blob, box, dry, fill, form, ink, leaf, oval, place, puff, soft, times, wash } from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"

export const [INK, PAPER] = ["#3b2a1e", "#fffaf0"]

/** Painted paper: nearly flat, with a little of the brush left in it. */
export const painted = (...marks: string[]) => wash({ waver: 2, rim: 0.25, pool: 0.45, thin: 0.1 }, ...marks)

/** One sheet that lies on those painted before. */
export function sheet(d: string, colour: string | readonly string[], ...inside: string[]): string {
  const shade = place({ y: -7 }, soft(9, fill(d, "#2c4a3a", 0.3)))
  return `${shade}<path d="${d}" fill="${PAPER}" stroke="${PAPER}" stroke-width="9" stroke-linejoin="round"/>${painted(form(d, colour, ...inside))}`
}

/** A cut-out with its pale edge and a shadow. `visible` is its box on the sheet, edge included. */
export function sticker(visible: readonly [x: number, y: number, w: number, h: number], ...marks: string[]): string {
  const id = `edge${nextSerial()}`
  const steps = [
    // Soft shadows between the limbs get no edge of their own.
    `<feColorMatrix in="SourceAlpha" values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 9 -4.5" result="solid"/>`,
    `<feGaussianBlur in="solid" stdDeviation="8" result="b"/>`,
    `<feColorMatrix in="b" values="0 0 0 0 1 0 0 0 0 .98 0 0 0 0 .94 0 0 0 30 -1.2" result="edge"/>`,
    `<feComposite in="SourceGraphic" in2="edge" result="cut"/>`,
    `<feDropShadow in="cut" dx="0" dy="7" stdDeviation="7" flood-color="${INK}" flood-opacity=".3"/>`,
  ].join("")
  const filter = `<filter id="${id}" x="-12%" y="-12%" width="124%" height="124%" color-interpolation-filters="sRGB">${steps}</filter>`
  // Two specks that nobody sees keep the margins, in which the shadow lies, from being cropped.
  const [x, y, w, h] = visible
  const margin = 0.035 * h
  const specks = fill(box(x - margin, y - margin, 2, 2) + box(x + w + margin - 2, y + h + margin - 2, 2, 2), INK, 0.12)
  return `${filter}<g filter="url(#${id})">${marks.join("")}</g>${w ? specks : ""}`
}

/** Its foot is the origin; it is 480 wide and 346 high. */
export const stump = (...behind: string[]) =>
  painted(
    ...behind,
    form(
      blob(
        "-182 -300!, 182 -300!, 174 -160, 188 -70, 240 0!, 130 -14, 60 2!, 0 -16, -70 2!, -140 -14, -240 0!, -190 -70, -174 -160",
      ),
      "#a8703f",
      dry(14, ink("150 -290 70, 150 -20 90", "#6f4424", 0.8), ink("-150 -280 24, -156 -40 30", "#d09a5e", 0.9)),
      ...[-110, -50, 20, 84].map((x, i) =>
        ink(`${x} ${-250 + (i % 2) * 30} 3, ${x + 8} -140 9, ${x - 4} ${-40 - (i % 2) * 30} 3`, "#6f4424", 0.7),
      ),
    ),
    fill(oval(0, -300, 186, 46), "#8a5a30"),
    fill(oval(0, -302, 174, 38), "#f0cd92"),
    ...[118, 76, 36].map(r => fill(oval(4, -301, r, r * 0.25), r === 76 ? "#f0cd92" : "#d7a865")),
    fill(oval(4, -301, 14, 4), "#8a5a30"),
    fill(leaf(150, -190, 74, -40, 34), "#8bc34a"),
    fill(leaf(150, -186, 62, 8, 28), "#66a83a"),
  )

export const flower = (x: number, y: number, r: number, colour: string) =>
  times(5, i => fill(leaf(x, y, r, i * 72 + x, r * 0.62, 0), colour)) + fill(oval(x, y, r * 0.26), "#ffc93c")

export const crop = (x: number, y: number, h: number) =>
  [
    ink(`${x} ${y} ${h * 0.07}, ${x} ${y - h * 0.7} ${h * 0.05}`, "#5c9a35"),
    ...[-150, -32, -118, -62].map((degrees, i) =>
      fill(leaf(x, y - h * (0.12 + 0.16 * i), h * 0.56, degrees, h * 0.17), i % 2 ? "#8bc34a" : "#6fae3c"),
    ),
    // Millet, heavy with grain.
    ink(
      `${x} ${y - h * 0.68} ${h * 0.07}, ${x + h * 0.08} ${y - h * 0.95} ${h * 0.15}, ${x + h * 0.28} ${y - h * 0.86} ${h * 0.14}, ${x + h * 0.36} ${y - h * 0.66} ${h * 0.05}`,
      "#f2bd45",
    ),
  ].join("")

export const bush = (x: number, y: number, size: number, colour: string) =>
  place({ x, y, size }, sheet(puff(0, -60, 130, 74, 9), colour))
