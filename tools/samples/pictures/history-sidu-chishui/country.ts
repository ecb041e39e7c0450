// What the plates share: mountains in their haze, the army as silhouettes, houses, fires.
import {
  between,
  blob,
  box,
  fill,
  form,
  glow,
  ink,
  oval,
  type Placing,
  place,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"
import type { Picture } from "../../paint/source.ts"

/**
 * Pigment for land, figures and things. The limewash below has the same waver and rim and differs
 * just in its lower pool and thin.
 */
export const gouache = (...marks: string[]) => wash({ waver: 5, rim: 0.5, pool: 0.8, thin: 0.18 }, ...marks)

/** Of walls, which have no clouds. */
export const limewash = (...marks: string[]) => wash({ waver: 5, rim: 0.5, pool: 0.3, thin: 0.05 }, ...marks)

/** Marks that lie at one distance: 0 is the sky, 1 the nearest. Light has none. */
export type Layer = readonly [near: number | null, ...marks: string[]]

/** A plate, and the grey picture of how near its parts are. */
export function inRelief(layers: () => Layer[]): { plate: Picture; depth: Picture } {
  const flat = ([near, ...marks]: Layer) => {
    if (near === null) return ""
    // The grey is nearness as a byte: 0.45 gives 114.75, rounded to 115. Each group needs an id of
    // its own, because a filter reference finds its filter by id across the whole drawing.
    const [id, grey] = [`n${nextSerial()}`, Math.round(255 * near)]
    // The flood is kept only where the marks have alpha, so their colours drop out and a
    // half-transparent mark gives a half-transparent grey.
    const flood = `<feFlood flood-color="rgb(${grey},${grey},${grey})"/><feComposite in2="SourceAlpha" operator="in"/>`
    // The brushes' own filters come off, so that plain shapes are measured. The pattern finds a
    // filter attribute only when it is written in just this form, with a space before it.
    const shapes = marks.join("").replace(/ filter="url\([^)]*\)"/g, "")
    return `<filter id="${id}" x="0" y="0" width="100%" height="100%" color-interpolation-filters="sRGB">${flood}</filter><g filter="url(#${id})">${shapes}</g>`
  }
  // Both pictures call `layers` afresh, so their random marks coincide only if chance gives both
  // runs the same numbers. `layers()` has returned before `flat` takes its first serial, so those
  // serials can't fall between the marks.
  return {
    plate: {
      paint: () =>
        layers()
          .flatMap(([, ...marks]) => marks)
          .join(""),
      quality: 0.86,
    },
    depth: {
      // Black ground leaves nearness 0 wherever no layer paints. A later layer covers the grey of
      // an earlier one even if its number is lower, so the order of the list counts here as it
      // does in the plate.
      paint: () => fill(box(0, 0, 1920, 1080), "#000") + soft(16, ...layers().map(flat)),
      width: 402,
      quality: 0.8,
    },
  }
}

export const sky = (...colours: string[]) => fill(box(-20, -20, 1960, 1120), colours)

/** A mountain range from edge to edge; `peak` is how far it rises over its foot at `y`. */
export function range(y: number, peak: number, colours: readonly string[], steps = 14): string {
  const width = 2100 / steps
  const tops = Array.from({ length: steps + 1 }, (_, i) => {
    // With 14 steps the tops stand 150 apart from -90 to 2010, each moved by up to 45, so the
    // range runs past both edges of the 1920 wide picture. A `peak` of 200 gives rises between 50
    // and 200.
    const [x, rise] = [-90 + i * width + between(-0.3, 0.3) * width, peak * between(0.25, 1)]
    return `${x} ${y - rise}, ${x + width * 0.45} ${y - rise * between(0.3, 0.7)}`
  })
  // The shape goes down to 1200, below the picture, so whatever should hide the foot of a range
  // must be painted after it.
  return gouache(form(blob(`-140 1200!, -140 ${y}!, ${tops.join()}, 2080 ${y}!, 2080 1200!`), colours))
}

export const haze = (y: number, height: number, colour: string, opacity: number) =>
  soft(34, fill(box(-100, y, 2120, height), colour, opacity))

type Look = { colour?: string; rim?: string; stride?: number; load?: "pack" | "pole" | "none"; lantern?: boolean }

/** One of the marching army, 200 high, walking to the right on the origin. */
export function soldier(
  at: Placing,
  { colour = "#12171f", rim, stride = 26, load = "pack", lantern }: Look = {},
): string {
  // Points are x, y and width. The body is a function of its paint because a rim light draws it a
  // second time. With a stride of 26 the front foot lands at 26 and the rear one at -34.
  const body = (paint: string) => [
    ink(`2 -96 19, ${stride * 0.55} -52 14, ${stride} -6 9`, paint),
    ink(`-4 -96 19, ${-stride * 0.35} -50 14, ${-stride - 8} -10 9`, paint),
    ink(`${stride - 3} -5 9, ${stride + 13} -3 7`, paint),
    ink(`${-stride - 10} -8 9, ${-stride + 4} -3 7`, paint),
    fill(blob("-20 -86!, 17 -86!, 20 -126, 13 -158, -10 -161, -22 -130"), paint),
    ink("3 -156 10, 5 -172 9", paint),
    fill(oval(6, -178, 12, 14), paint),
    fill(blob("-9 -182!, 19 -183!, 28 -178!, 20 -194, 4 -199, -9 -192!"), paint),
    ink(lantern ? "4 -146 12, 20 -122 10, 40 -112 8" : "2 -146 12, 15 -120 10, 24 -104 8", paint),
  ]
  const loads = {
    pack: [
      fill(blob("-44 -152!, -20 -156!, -18 -112!, -42 -108!"), colour),
      fill(oval(-32, -158, 15, 8), colour),
      ink("-22 -96 4, 12 -208 3", colour),
    ],
    pole: [
      ink("-64 -158 4, 62 -162 4", colour),
      fill(box(-84, -150, 38, 36), colour),
      fill(box(46, -154, 38, 36), colour),
      ink("-65 -158 2, -65 -148 2", colour),
    ],
    none: [],
  }
  // The whole body in the light colour, 3 to the right and 2 up, goes underneath; the dark body
  // then covers all but a thin edge. A flipped soldier has this edge on his other side.
  const light = rim ? place({ x: 3, y: -2 }, ...body(rim)) : ""
  return place(at, light, ...loads[load], ...body(colour))
}

/** A file of them along a line. */
export function file(
  count: number,
  from: readonly number[],
  to: readonly number[],
  size: readonly number[],
  look: Look = {},
) {
  return times(count, i => {
    // A single soldier stands at `from`; without the test, 0 / 0 would make his position NaN.
    const k = count > 1 ? i / (count - 1) : 0
    const [x, y] = [0, 1].map(axis => from[axis] + (to[axis] - from[axis]) * k)
    const loads = ["pack", "pack", "pole", "pack"] as const
    const flip = to[0] < from[0]
    // Three loads in four are packs. The index needs `between` to stay below 4. `look` is spread
    // last, so a given load or stride wins over the random one, though both numbers are drawn all
    // the same.
    const own = { load: loads[Math.floor(between(0, 4))], stride: between(16, 30), ...look }
    return soldier({ x: x + between(-6, 6), y: y + between(-3, 3), size: size[0] + (size[1] - size[0]) * k, flip }, own)
  })
}

type House = { wall?: string; roof?: string; lit?: string }

/** A house of the hills with its tiled roof, 220 wide, standing on the origin. */
export function house(at: Placing, { wall = "#3a3430", roof = "#20242a", lit }: House = {}): string {
  const pane = (x: number) =>
    fill(box(x, -84, 34, 34), lit ?? "#1b1d22") + ink(`${x + 17} -84 3, ${x + 17} -50 3`, roof)
  // The roof comes after wall, posts, panes and door, so it hides their upper ends. Its eaves
  // reach 128 to each side, beyond the wall's 96.
  return place(
    at,
    fill(box(-96, -112, 192, 114), wall),
    times(7, i => ink(`${-96 + i * 32} -110 3, ${-96 + i * 32} 0 3`, roof, 0.7)),
    pane(-74),
    pane(44),
    fill(box(-18, -74, 36, 76), "#191a1e"),
    fill(blob("-128 -104!, -92 -168!, -40 -176, 40 -176, 92 -168!, 128 -104!, 0 -112"), roof),
    times(11, i => ink(`${-88 + i * 18} -166 2, ${-112 + i * 22.5} -108 3`, "#565b60", 0.45)),
  )
}

export const fire = (x: number, y: number, size: number) =>
  [
    ink(`${x - 26 * size} ${y} ${9 * size}, ${x + 26 * size} ${y - 6 * size} ${9 * size}`, "#2a1a14"),
    ink(`${x + 24 * size} ${y} ${9 * size}, ${x - 24 * size} ${y - 8 * size} ${9 * size}`, "#382218"),
    fill(
      blob(
        `${x - 20 * size} ${y - 4 * size}, ${x - 12 * size} ${y - 36 * size}, ${x + 2 * size} ${y - 70 * size}!, ${x + 14 * size} ${y - 34 * size}, ${x + 20 * size} ${y - 4 * size}`,
      ),
      "#f59a3c",
    ),
    fill(blob(`${x - 10 * size} ${y - 4 * size}, ${x} ${y - 42 * size}!, ${x + 11 * size} ${y - 4 * size}`), "#ffe5a0"),
    glow(x, y - 30 * size, 260 * size, "#ff9a40", 0.6),
  ].join("")

/** A pine on a slope. */
export function pine(at: Placing, colour: string): string {
  // Five tiers, each 34 lower and 9 wider to each side than the one above: the tips go from -190
  // down to -54, which makes a pine 190 high at size 1.
  const branch = (i: number) =>
    fill(
      blob(
        `0 ${-190 + i * 34}!, ${16 + i * 9} ${-138 + i * 34}!, ${4 + i * 3} ${-146 + i * 34}, ${-16 - i * 9} ${-136 + i * 34}!`,
      ),
      colour,
    )
  return place(at, ink("0 0 9, 0 -160 4", colour), times(5, branch))
}

export const woods = (
  count: number,
  x: readonly number[],
  y: readonly number[],
  size: readonly number[],
  colour: string,
) =>
  times(count, () => pine({ x: between(x[0], x[1]), y: between(y[0], y[1]), size: between(size[0], size[1]) }, colour))
