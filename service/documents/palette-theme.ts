// A film's colours from one colour of a brand, readable whatever that colour is.
import type { Theme } from "../../contracts/workbench/settings.ts"

/**
 * Least contrast between accent and background; an accent that reaches it is lightened no further.
 */
const READABLE = 4.5
const STEP = 0.04
const LIGHTEST = 0.9

/**
 * Gives `theme` back as it came unless `primary` is "#" with six hex digits; otherwise builds all
 * four colours from it and ignores `theme`.
 */
export function paletteTheme<Own extends Theme | undefined>(
  palette: { primary?: unknown } | null | undefined,
  theme: Own,
): Theme | Own {
  const primary = palette?.primary
  if (typeof primary !== "string" || !/^#[0-9a-f]{6}$/i.test(primary)) return theme
  const [hue, saturation, lightness] = toHsl(primary)
  const background = fromHsl(hue, Math.min(saturation, 0.45), 0.09)
  let accent = primary.toUpperCase()
  let level = lightness
  // A colour that is readable already stays exactly as given. Others grow lighter by STEP; the
  // limit is tested before the step, so the last level can end just above LIGHTEST.
  while (contrast(accent, background) < READABLE && level < LIGHTEST) {
    level += STEP
    accent = fromHsl(hue, Math.max(saturation, 0.55), level)
  }
  return { background, accent, text: "#F5F4EC", muted: fromHsl(hue, 0.14, 0.7) }
}

const channels = (colour: string) => [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16) / 255)

function toHsl(colour: string): [hue: number, saturation: number, lightness: number] {
  const [red, green, blue] = channels(colour)
  const most = Math.max(red, green, blue)
  const range = most - Math.min(red, green, blue)
  const lightness = most - range / 2
  // Grey has no hue, and the divisions by `range` below need it above zero.
  if (range === 0) return [0, 0, lightness]
  // Sixths of the colour circle, counted from red. With red greatest the result can be negative:
  // #FF0080 gives about -0.5, so -30 degrees, which the last line turns into 330.
  let sector = (red - green) / range + 4
  if (most === red) sector = (green - blue) / range
  else if (most === green) sector = (blue - red) / range + 2
  return [(sector * 60 + 360) % 360, range / (1 - Math.abs(2 * lightness - 1)), lightness]
}

function fromHsl(hue: number, saturation: number, lightness: number): string {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation
  const second = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ]
  // Lifts all three channels alike, so that the middle between the highest and the lowest is the
  // lightness.
  const base = lightness - chroma / 2
  const digits = (value: number) =>
    Math.round(Math.min(255, Math.max(0, (value + base) * 255)))
      .toString(16)
      .padStart(2, "0")
  return `#${sectors[Math.min(5, Math.floor(hue / 60))].map(digits).join("")}`.toUpperCase()
}

/** From 1 for the same colour to 21 for black on white. */
export function contrast(one: string, other: string): number {
  // Sorted, so the order of the arguments does not matter.
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b)
  return (lighter + 0.05) / (darker + 0.05)
}

function luminance(colour: string): number {
  const linear = (value: number) => (value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
  const [red, green, blue] = channels(colour).map(linear)
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
