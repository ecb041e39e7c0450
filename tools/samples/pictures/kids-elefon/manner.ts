// The manner of the whole film: gouache with a brown outline around whoever acts.
import { blob, dry, fill, form, ink, oval, place, puff, soft, times, wash } from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"

export const [LINE, RED, GOLD] = ["#5b3a24", "#d8493f", "#f3bd4c"]

export const gouache = (...marks: string[]) => wash({ waver: 4, rim: 0.5, pool: 0.6, thin: 0.15 }, ...marks)
export const faint = (opacity: number, ...marks: string[]) => `<g opacity="${opacity}">${marks.join("")}</g>`
export const shadow = (x: number, y: number, rx: number, ry: number, strength = 0.35) =>
  soft(9, fill(oval(x, y, rx, ry), "#4a2f24", strength))

/** One line around everything that stands together. */
export function outlined(width: number, ...marks: string[]): string {
  // Filter ids are looked up across the whole SVG document, so each call needs its own, or one
  // drawing could pick up another's line width.
  const id = `line${nextSerial()}`
  // These are the red, green and blue of LINE as fractions (0x5b / 255 is about .36). A change to
  // LINE has to be repeated here.
  const colour = "0 0 0 0 .36 0 0 0 0 .23 0 0 0 0 .14"
  // The first matrix turns alpha a into 9a - 4.5, so anything at half opacity or less vanishes.
  // The blur spreads what remains, and 30a - 1.2 hardens its faint outer part, from alpha 0.04 up,
  // into a line. For width 6 the blur is 3.6 and the line reaches about 6 outwards. The drawing is
  // then laid on top.
  const steps = [
    // Soft shadows between the limbs get no line of their own.
    `<feColorMatrix in="SourceAlpha" values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 9 -4.5" result="solid"/>`,
    `<feGaussianBlur in="solid" stdDeviation="${width * 0.6}" result="b"/>`,
    `<feColorMatrix in="b" values="${colour} 0 0 0 30 -1.2" result="line"/>`,
    `<feComposite in="SourceGraphic" in2="line"/>`,
  ].join("")
  // The region adds 8% of the drawing's size on each side, and a line that reaches farther is cut
  // off. sRGB is set because filters otherwise compute in linear light, which would change the
  // brown.
  const filter = `<filter id="${id}" x="-8%" y="-8%" width="116%" height="116%" color-interpolation-filters="sRGB">${steps}</filter>`
  return `${filter}<g filter="url(#${id})">${marks.join("")}</g>`
}

export function cloud(x: number, y: number, size: number, colour = "#fffdf6", under = "#d9d6ee"): string {
  const shape = blob(
    "-210 30!, -170 -8, -115 -14!, -80 -66, -15 -72!, 30 -98, 92 -72, 108 -30!, 165 -26, 220 30!, 0 40",
  )
  const lit = form(shape, colour, soft(14, fill(oval(10, 48, 220, 30), under, 0.8)))
  return wash({ waver: 12, rim: 0, pool: 0.2, thin: 0 }, place({ x, y, size }, lit))
}

/** A willow that stands on (x, y) and is about 620 high. */
export function willow(x: number, y: number, size: number, leaves: readonly string[]): string {
  // Spreads 46 strands over 23 roots, two to each. As 23 is odd, the two at one root lean opposite
  // ways. Strand 30 starts at x -80, y -520 and is 260 long. No tip gets below y -67, so the tree
  // stays clear of the ground. leaves must hold at least one colour.
  const strand = (i: number) => {
    const [from, side] = [-220 + (i % 23) * 20, i % 2 ? 1 : -1]
    const top = -560 + Math.abs(from) * 0.5 + (i % 5) * 16
    const long = 190 + ((i * 37) % 130)
    return ink(
      `${from} ${top} 16, ${from + side * 16} ${top + long * 0.5} 13, ${from + side * 8} ${top + long} 2`,
      leaves[i % leaves.length],
      0.92,
    )
  }
  return place(
    { x, y, size },
    gouache(
      ink("-6 0 62, 8 -180 44, -14 -360 34, -60 -470 14", "#8a6244"),
      ink("2 -260 30, 70 -400 20, 130 -480 8", "#8a6244"),
      ink("-22 -10 10, -8 -180 8, -26 -340 5", "#6b4a34", 0.6),
    ),
    wash({ waver: 9, rim: 0.5 }, fill(puff(-10, -500, 220, 110, 11), leaves[0]), times(46, strand)),
  )
}

/**
 * rows lists the stones per layer from the bottom up, and each layer lies 40 higher, painted over
 * the one before. A row of 6 is centred from x -155 to 155; the 5 above it run from -118 to 130,
 * as odd rows shift by 6.
 */
export const stones = (x: number, y: number, size: number, rows = [6, 5, 3, 1]) =>
  place(
    { x, y, size },
    shadow(0, 16, 210, 22),
    outlined(
      4,
      ...rows.map((count, row) =>
        times(count, i => {
          const colour = ["#a9b4be", "#b8b0a6", "#9fb0b3", "#c2bcb2"][(i + row) % 4]
          const [cx, cy] = [(i - (count - 1) / 2) * 62 + (row % 2) * 6, -row * 40]
          return form(
            oval(cx, cy, 36, 28),
            colour,
            dry(6, fill(oval(cx + 10, cy + 18, 34, 14), "#77808a", 0.7)),
            fill(oval(cx - 10, cy - 11, 13, 6), "#fff", 0.5),
            ink(`${cx - 36} ${cy + 4} 2, ${cx} ${cy + 29} 4, ${cx + 36} ${cy + 4} 2`, LINE, 0.5),
          )
        }),
      ),
    ),
  )

/**
 * The origin is the middle of the basket, whose bottom lies at y 48, so y has to be that much
 * above the ground. The contents are drawn first and the front hides their lower halves.
 */
export const basket = (x: number, y: number, size = 1, full = true) =>
  place(
    { x, y, size },
    shadow(0, 50, 90, 12),
    outlined(
      4,
      full ? times(4, i => fill(oval(-48 + i * 32, -58 - (i % 2) * 12, 24, 20), ["#a9b4be", "#c2bcb2"][i % 2])) : "",
      form(
        blob("-78 -48!, 78 -48!, 62 48!, -62 48!"),
        "#e7b96a",
        times(4, i => ink(`${-48 + i * 32} -48 5, ${-38 + i * 26} 48 5`, "#b07a33", 0.8)),
        times(3, i => ink(`-80 ${-22 + i * 26} 5, 80 ${-22 + i * 26} 5`, "#b07a33", 0.8)),
        dry(8, ink("74 -40 30, 60 50 30", "#a8702c", 0.6)),
      ),
      ink("-80 -52 17, 80 -52 17", "#d29b4c"),
    ),
  )

/**
 * Blade 3 stands upright and the others lean outwards in proportion to h. With h 70 the first
 * blade is rooted 12 left of x and its tip ends about 47 left and 52.5 up.
 */
export const grass = (x: number, y: number, h: number, colours: readonly string[]) =>
  times(7, i => {
    const lean = (i - 3) * h * 0.16
    return ink(
      `${x + (i - 3) * 4} ${y} ${h / 12}, ${x + lean * 0.5} ${y - h * 0.55} ${h / 16}, ${x + lean * 1.4} ${y - h * (0.75 + (i % 3) * 0.12)} 1`,
      colours[i % colours.length],
    )
  })
