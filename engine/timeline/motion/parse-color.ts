/*
 * Turns CSS colour text into red, green, blue and opacity. Words are looked up as hexadecimal
 * digits and share that path with "#" colours; anything else must be a function call, whose parts
 * go to a table of converters. Those converters don't check their input: unreadable numbers become
 * NaN and travel on to one check in the parser, which throws. Only after that are the channels
 * clamped, and they stay unrounded.
 */
import { colorNames } from "./color-names.ts"

/** Red, green and blue from 0 to 255, and opacity from 0 to 1. */
export type Rgba = [number, number, number, number]

/**
 * Filled at the first colour that needs it and kept for later calls.
 */
let names: Map<string, string> | undefined

/** Reads a colour as CSS writes it: words, hexadecimal, rgb(), hsl(), hwb(), oklch(), oklab(). */
export function parseColor(color: string): Rgba {
  const text = typeof color === "string" ? color.trim().toLowerCase() : ""
  if (text === "transparent") return [0, 0, 0, 0]
  names ??= colorNames()
  const hex = text.startsWith("#") ? text.slice(1) : names.get(text)
  if (hex && /^([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/.test(hex)) return fromHex(hex)
  const call = /^([a-z]+)\(([^()]*)\)$/.exec(text)
  // Spaces, commas and slashes all separate, so "10 20 30 / 50%" and "10, 20, 30, 50%" give the
  // same four parts.
  const parts = call?.[2].split(/[\s,/]+/).filter(Boolean)
  const read = call && (parts?.length === 3 || parts?.length === 4) ? FUNCTIONS[call[1]] : undefined
  const rgb = read?.(parts!)
  const alpha = parts?.[3] === undefined ? 1 : clamp(amount(parts[3], 1), 1)
  // `clamp` lets NaN through, so a bad opacity is caught here as well.
  if (!rgb || [...rgb, alpha].some(Number.isNaN)) throw Error(`The colour "${String(color)}" is not understood`)
  return [...(rgb.map(value => clamp(value, 255)) as [number, number, number]), alpha]
}

/**
 * Each converter reads the first three parts only; the parser handles opacity.
 */
const FUNCTIONS: Record<string, (parts: string[]) => [number, number, number]> = {
  rgb: ([r, g, b]) => [amount(r, 255), amount(g, 255), amount(b, 255)],
  rgba: parts => FUNCTIONS.rgb(parts),
  hsl([h, s, l]) {
    const lightness = clamp(percent(l), 1)
    // For hsl(120, 100%, 25%) the spread is 0.25, so green gets 0.25 + 0.25 = 0.5 and the others
    // 0.
    const spread = clamp(percent(s), 1) * Math.min(lightness, 1 - lightness)
    return hueRgb(angle(h), level => lightness + spread * (2 * level - 1))
  },
  hsla: parts => FUNCTIONS.hsl(parts),
  hwb([h, w, b]) {
    const white = clamp(percent(w), 1)
    const black = clamp(percent(b), 1)
    const sum = white + black
    // White and black that together reach 100% leave no room for the hue: 80% and 40% give a grey
    // of 0.8 / 1.2.
    return hueRgb(angle(h), level => (sum >= 1 ? white / sum : white + level * (1 - sum)))
  },
  oklab: ([l, a, b]) => fromOklab(amount(l, 1), amount(a, 0.4), amount(b, 0.4)),
  oklch([l, c, h]) {
    const chroma = amount(c, 0.4)
    const turn = (angle(h) * Math.PI) / 180
    return fromOklab(amount(l, 1), chroma * Math.cos(turn), chroma * Math.sin(turn))
  },
}

function fromHex(hex: string): Rgba {
  // Short forms double each digit, so "abc" reads as "aabbcc".
  const digits = hex.length < 5 ? [...hex].map(digit => digit + digit) : hex.match(/../g)!
  const [r, g, b, a = 255] = digits.map(pair => Number.parseInt(pair, 16))
  return [r, g, b, a / 255]
}

/** A number, or a share of `whole` in percent. */
function amount(text: string, whole: number): number {
  if (text === "none") return 0
  return text.endsWith("%") ? (Number(text.slice(0, -1)) / 100) * whole : Number(text)
}

/** Percent, with or without its sign. */
function percent(text: string): number {
  return text === "none" ? 0 : Number(text.replace("%", "")) / 100
}

function angle(text: string): number {
  // Without a unit the number counts as degrees. Text that doesn't match leaves `number`
  // undefined, which becomes NaN.
  const [, number, unit = "deg"] = /^([-+.\de]+?)(deg|turn|rad|grad)?$/.exec(text) ?? []
  return text === "none" ? 0 : Number(number) * { deg: 1, turn: 360, rad: 180 / Math.PI, grad: 0.9 }[unit]!
}

/** The pure hue's level in each channel, from 0 to 1, passed through `shade`. */
function hueRgb(hue: number, shade: (level: number) => number): [number, number, number] {
  const channel = (offset: number) => {
    // The second round brings negative hues into 0 to 6: -120 with offset 1 gives -1, then 5,
    // which is full blue.
    const sector = (((offset + hue / 60) % 6) + 6) % 6
    return 255 * shade(1 - Math.max(0, Math.min(sector, 4 - sector, 1)))
  }
  return [channel(5), channel(3), channel(1)]
}

function fromOklab(lightness: number, a: number, b: number): [number, number, number] {
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3
  return [
    gamma(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s),
    gamma(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s),
    gamma(-0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s),
  ]
}

/**
 * The sRGB transfer curve. Negative values, from colours outside sRGB, take the straight part, as
 * a fractional power of them would be NaN.
 */
function gamma(linear: number): number {
  return 255 * (linear <= 0.0031308 ? 12.92 * linear : 1.055 * linear ** (1 / 2.4) - 0.055)
}

function clamp(value: number, most: number): number {
  return Math.min(most, Math.max(0, value))
}
