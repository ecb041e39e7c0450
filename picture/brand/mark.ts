// The brand mark, three caption bars of which the last closes with a play key, and the application icon made of it.
// Every surface that draws the mark takes its numbers from here; one unit is a hundredth of the mark's square.

export const BRAND_ACCENT = "#C9F65A"
export const BRAND_PAPER = "#F2F3EF"

/** Height of a bar; its ends are half circles. */
export const MARK_STROKE = 13
/** Left, top and width. The third bar stops short, so that the play key ends with the others. */
export const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
] as const
/** `x` is its left edge and `cy` its vertical centre. */
export const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 } as const
export const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 } as const

/** Width of the play key over its height. */
const PLAY_SLENDER = 0.9
/** The play key's optical centre, from which animations scale it. */
export const MARK_PLAY_ORIGIN = { x: MARK_PLAY.x + PLAY_SLENDER * 0.35 * MARK_PLAY.h, y: MARK_PLAY.cy } as const
/** A stroke of this width in the key's own colour rounds its corners like the ends of the bars. */
export const PLAY_ROUNDING = round(0.12 * MARK_PLAY.h)

export type AppIconOptions = { platform: "mac" | "win"; flat?: boolean }

function round(value: number): number {
  return Number(value.toFixed(2))
}

export function roundedRect(x: number, y: number, w: number, h: number, radius: number): string {
  const r = Math.min(radius, w / 2, h / 2)
  const arc = (toX: number, toY: number) => `A${round(r)} ${round(r)} 0 0 1 ${round(toX)} ${round(toY)}`
  return (
    `M${round(x + r)} ${round(y)}H${round(x + w - r)}${arc(x + w, y + r)}V${round(y + h - r)}${arc(x + w - r, y + h)}` +
    `H${round(x + r)}${arc(x, y + h - r)}V${round(y + r)}${arc(x + r, y)}Z`
  )
}

export function playPath(): string {
  const { x, cy, h } = MARK_PLAY
  return `M${round(x)} ${round(cy - h / 2)}L${round(x + PLAY_SLENDER * h)} ${round(cy)}L${round(x)} ${round(cy + h / 2)}Z`
}

/** The icon as a document on a square of 1024 units; `flat` is for sizes at which gradients and glow smear. */
export function appIconSVG({ platform, flat = false }: AppIconOptions): string {
  // The Mac's template asks for a transparent margin.
  const [x, side] = platform === "mac" ? [100, 824] : [16, 992]
  const u = side / 100
  const radius = 0.225 * side
  const body = roundedRect(x, x, side, side, radius)
  const placed = (right: number, down: number, scale: number, content: string) =>
    `<g transform="translate(${round(x + right * u)} ${round(x + down * u)}) scale(${round(scale * u)})">${content}</g>`
  const content = flat
    ? `<path d="${body}" fill="#1C3134"/>${placed(10.5, 8.2, 0.78, MARK_BARS.map(flatBar).join("") + playKey())}`
    : [
        definitions(platform),
        `<g${platform === "mac" ? ' filter="url(#shadow)"' : ""}><path d="${body}" fill="url(#body)"/></g>`,
        `<path d="${body}" fill="url(#accent)"/>`,
        placed(13.6, 10.8, 0.72, halo() + MARK_BARS.map(glassBar).join("") + playKey()),
        `<path d="${body}" fill="url(#sheen)"/>`,
        `<path d="${roundedRect(x + 0.5 * u, x + 0.5 * u, side - u, side - u, radius - 0.5 * u)}" fill="none" ` +
          `stroke="#fff" stroke-opacity="0.12" stroke-width="${round(0.8 * u)}"/>`,
      ].join("")
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024">${content}</svg>`
}

type Bar = (typeof MARK_BARS)[number]

const barPath = ([left, top, width]: Bar) => roundedRect(left, top, width, MARK_STROKE, MARK_STROKE / 2)
const flatBar = (bar: Bar) => `<path d="${barPath(bar)}" fill="${BRAND_PAPER}"/>`

function glassBar(bar: Bar): string {
  const [left, top, width] = bar
  const highlight = roundedRect(left + 3, top + 1.6, width - 6, 2.6, 1.3)
  return `<path d="${barPath(bar)}" fill="url(#bar)"/><path d="${highlight}" fill="#fff" fill-opacity="0.55"/>`
}

const playKey = () =>
  `<path d="${playPath()}" fill="${BRAND_ACCENT}" stroke="${BRAND_ACCENT}" stroke-width="${PLAY_ROUNDING}" stroke-linejoin="round"/>`

const halo = () => `<path d="${playPath()}" fill="${BRAND_ACCENT}" filter="url(#glow)" opacity="0.95"/>`

function definitions(platform: AppIconOptions["platform"]): string {
  // Filters count in linear light by default, which leaves bands in the dark body.
  const filter = 'color-interpolation-filters="sRGB"'
  const shadow =
    `<filter id="shadow" ${filter} x="-10%" y="-10%" width="120%" height="125%">` +
    '<feDropShadow dx="0" dy="10" stdDeviation="12" flood-color="#000" flood-opacity="0.32"/></filter>'
  const fade = (at: number, opacity: number, color = "#fff") =>
    `<stop offset="${at}" stop-color="${color}" stop-opacity="${opacity}"/>`
  return (
    `<defs>${platform === "mac" ? shadow : ""}` +
    '<radialGradient id="body" cx="0.3" cy="0.18" r="1.05"><stop offset="0" stop-color="#2C4841"/>' +
    '<stop offset="0.5" stop-color="#142523"/><stop offset="1" stop-color="#090F0E"/></radialGradient>' +
    `<radialGradient id="accent" cx="0.72" cy="0.7" r="0.38">${fade(0, 0.16, BRAND_ACCENT)}${fade(1, 0, BRAND_ACCENT)}</radialGradient>` +
    `<linearGradient id="bar" x1="0" y1="0" x2="0" y2="1">${fade(0, 0.96)}${fade(1, 0.62)}</linearGradient>` +
    `<linearGradient id="sheen" x1="0" y1="0" x2="0" y2="1">${fade(0, 0.16)}${fade(0.5, 0)}</linearGradient>` +
    `<filter id="glow" ${filter} x="-60%" y="-60%" width="220%" height="220%">` +
    '<feGaussianBlur stdDeviation="4"/></filter></defs>'
  )
}
