// The painter's kit. A picture is SVG text, built back to front from a few kinds of marks.
import { nextSerial } from "./chance.ts"
import { oval, stroke } from "./shapes.ts"

export { begin, between, oneOf } from "./chance.ts"
export { blob, box, leaf, oval, puff, stroke } from "./shapes.ts"

/** Flat, or a list of colours from top to bottom. */
type Colour = string | readonly string[]
export type Placing = { x?: number; y?: number; turn?: number; size?: number; flip?: boolean }
type Wash = { waver?: number; rim?: number; pool?: number; thin?: number }

export const times = (count: number, mark: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => mark(i)).join("")

export function fill(d: string, colour: Colour, opacity = 1): string {
  if (typeof colour === "string") return `<path d="${d}" fill="${colour}" opacity="${opacity}"/>`
  const id = `g${nextSerial()}`
  const stops = colour.map((stop, i) => `<stop offset="${i / (colour.length - 1)}" stop-color="${stop}"/>`).join("")
  return `<linearGradient id="${id}" x2="0" y2="1">${stops}</linearGradient>${fill(d, `url(#${id})`, opacity)}`
}

export const ink = (text: string, colour: Colour, opacity = 1) => fill(stroke(text), colour, opacity)

export const place = ({ x = 0, y = 0, turn = 0, size = 1, flip = false }: Placing, ...marks: string[]) =>
  `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${flip ? -size : size} ${size})">${marks.join("")}</g>`

export const pivot = (x: number, y: number, turn: number, ...marks: string[]) =>
  `<g transform="rotate(${turn} ${x} ${y})">${marks.join("")}</g>`

/** A shape with marks that stay inside it: shadow, light, pattern. */
export function form(d: string, colour: Colour, ...inside: string[]): string {
  const id = `c${nextSerial()}`
  const clip = `<clipPath id="${id}"><path d="${d}"/></clipPath>`
  return `${fill(d, colour)}${clip}<g clip-path="url(#${id})">${inside.join("")}</g>`
}

/** `margin` is how far, in percent of their box, the marks may spread. */
function filtered(steps: string, marks: string[], margin = 25): string {
  const id = `f${nextSerial()}`
  const region = `x="-${margin}%" y="-${margin}%" width="${100 + 2 * margin}%" height="${100 + 2 * margin}%"`
  const filter = `<filter id="${id}" ${region} color-interpolation-filters="sRGB">${steps}</filter>`
  return `${filter}<g filter="url(#${id})">${marks.join("")}</g>`
}

const noise = (frequency: number | string, octaves: number, result: string) =>
  `<feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="${octaves}" seed="${nextSerial()}" result="${result}"/>`

const displaced = (source: string, by: string, scale: number, result: string) =>
  `<feDisplacementMap in="${source}" in2="${by}" scale="${scale}" xChannelSelector="R" yChannelSelector="G" result="${result}"/>`

/** The colour of the paper, as opaque as the matrix row makes it. */
const alphaOf = (source: string, row: string, result: string) =>
  `<feColorMatrix in="${source}" values="0 0 0 0 1 0 0 0 0 .98 0 0 0 0 .92 ${row}" result="${result}"/>`

/** Colour that melts into what lies under it. */
export const soft = (blur: number, ...marks: string[]) =>
  filtered(`<feGaussianBlur stdDeviation="${blur}"/>`, marks, 100)

/** Dry-brush shading: a soft edge broken up by the tooth of the paper. */
export const dry = (blur: number, ...marks: string[]) =>
  filtered(
    `<feGaussianBlur stdDeviation="${blur}" result="b"/>${noise(".32 .2", 3, "n")}${displaced("b", "n", blur * 4.5, "dry")}`,
    marks,
    100,
  )

/** One wash of paint: its edge wavers, pigment gathers at the rim and in pools, and thins elsewhere. */
export function wash({ waver = 7, rim = 0.9, pool = 1, thin = 0.7 }: Wash, ...marks: string[]): string {
  const denser = ["R", "G", "B"].map(channel => `<feFunc${channel} type="gamma" exponent="1.7"/>`).join("")
  const steps = [
    noise(0.035, 4, "w"),
    displaced("SourceGraphic", "w", waver, "paint"),
    `<feComponentTransfer result="dense">${denser}</feComponentTransfer>`,
    `<feGaussianBlur in="paint" stdDeviation="3" result="inner"/>`,
    `<feComposite in="paint" in2="inner" operator="out" result="edge"/>`,
    noise(".005 .009", 6, "n"),
    alphaOf("n", `${2.2 * pool} 0 0 0 ${-0.98 * pool}`, "pools"),
    alphaOf("n", `0 ${1.5 * thin} 0 0 ${-0.7 * thin}`, "pale"),
    `<feComposite in="edge" in2="pools" operator="arithmetic" k2="${2 * rim}" k3="1" result="where"/>`,
    `<feComposite in="dense" in2="where" operator="in"/>`,
    `<feComposite in2="paint" operator="atop" result="pooled"/>`,
    `<feComposite in="pale" in2="pooled" operator="atop"/>`,
  ]
  return filtered(steps.join(""), marks)
}

/** Light that is added to the picture: lamps, fire, sun. */
export function glow(x: number, y: number, r: number, colour: string, strength: number): string {
  const id = `g${nextSerial()}`
  const stops = [1, 0.55, 0.24, 0.07, 0].map(
    (share, i) => `<stop offset="${i / 4}" stop-color="${colour}" stop-opacity="${share * strength}"/>`,
  )
  const light = `<path d="${oval(x, y, r)}" fill="url(#${id})" style="mix-blend-mode:screen"/>`
  return `<radialGradient id="${id}">${stops.join("")}</radialGradient>${light}`
}

/** The grain of the paper, over everything that was painted. */
export function paper(depth: number, ...marks: string[]): string {
  const steps = [
    noise(0.22, 3, "n"),
    `<feDiffuseLighting in="n" surfaceScale="${depth}" diffuseConstant="1">`,
    `<feDistantLight azimuth="225" elevation="58"/></feDiffuseLighting>`,
    `<feComposite in2="SourceGraphic" operator="arithmetic" k1="1.18"/>`,
    `<feComposite in2="SourceGraphic" operator="atop"/>`,
  ]
  return filtered(steps.join(""), marks, 2)
}

/** The pale border of a sticker. */
export function cutOut(width: number, ...marks: string[]): string {
  const steps = [
    `<feGaussianBlur stdDeviation="${width * 0.6}" result="b"/>`,
    alphaOf("b", "0 0 0 30 -1.2", "border"),
    `<feComposite in="SourceGraphic" in2="border"/>`,
  ]
  return filtered(steps.join(""), marks, 8)
}
