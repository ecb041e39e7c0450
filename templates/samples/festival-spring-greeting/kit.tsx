// What the three modules of the greeting share: red and gold, its timing, paper cards, labels and brush characters.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { Centred, f1, f3, H, out3, path, pen, textWidth, W } from "../film-kit/drawing.tsx"
import { defaultOf, voiceOf } from "../film-kit/timing.tsx"

export const CREAM = "#fff3dc"
export const PAPER = "#fbe6c2"
export const VERMILION = "#e0321f"
export const CINNABAR = "#c8231a"
export const INK = "#5a0d0a"
export const WOOD = "#d79a5a"
export const EMBER = "#ff9a2e"

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
const LAST_FONTS = '"LXGW WenKai", serif, "Noto Serif CJK SC"'
/**
 * The order is the order of preference: for each character the browser takes the first family that
 * has it.
 */
export const KAI = `"Kaiti SC", "STKaiti", "KaiTi", "Kaiti TC", "BiauKai", ${LAST_FONTS}`
export const XING = `"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`
export const SEAL = `"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", ${LAST_FONTS}`

export type Colors = { background: string; text: string; accent: string; muted: string }

/**
 * `||` makes an empty string count as missing, so each field ends up non-empty. The background
 * should be a six-digit hex colour: `shade` hands back other notations unchanged, and the gradient
 * in `Defs` would then have three equal stops.
 */
export const colors = ({ theme }: SceneInput): Colors => ({
  background: theme?.background || "#8a1414",
  text: theme?.text || "#fff2d6",
  accent: theme?.accent || "#f4c24f",
  muted: theme?.muted || "#f3b9a0",
})

/** Scales a colour "#rrggbb"; any other stays as it is. */
export function shade(hex: string, f: number): string {
  // The hash and outer spaces are optional here, yet a match comes back in the strict form: "
  // 8A1414 " at 0.5 gives "#450a0a".
  const digits = /^\s*#?([0-9a-f]{6})\s*$/i.exec(hex)?.[1]
  if (!digits) return hex
  // Each channel is scaled by itself and capped at 255, so brightening can shift the hue once one
  // channel hits the cap. For "8a", 138 × 0.78 is 107.64, rounded to 108, or "6c".
  const scaled = [0, 2, 4].map(at => Math.min(255, Math.round(Number.parseInt(digits.slice(at, at + 2), 16) * f)))
  // Padding keeps two digits per channel: a level of 10 must become "0a", or the string would be
  // too short for a colour.
  return `#${scaled.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

/** An empty list stays empty. */
export function list({ params }: SceneInput, key: string): string[] {
  // Any array in the params wins, even an empty one, which is how a list is switched off. A
  // missing key or a value that is no array falls back to the default.
  const items = Array.isArray(params[key]) ? params[key] : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/**
 * In seconds, added to a sentence's start: one that begins at 2 gives its first cue at 2.42.
 */
export const VOICE_LEAD = 0.42
export const timing = (props: SceneInput) => voiceOf(props, VOICE_LEAD)

/**
 * Runs from 0 at v = 0 to 1 at v = 1, but overshoots to about 1.09 near v = 0.59 before it
 * settles. Callers that must not exceed 1 need their own cap.
 */
export const outBack = (v: number) => 1 + 2.6 * (clamp(v) - 1) ** 3 + 1.6 * (clamp(v) - 1) ** 2
/**
 * Spreading splits by code point, so a rare character stored as a surrogate pair stays whole.
 * `InkRow` relies on `rowXs` splitting the same way, as it pairs characters and centres by index.
 */
export const chars = (text: unknown) => [...String(text)]

const NARROW = /[\s“”‘’·，、：；。！？（）]/

/** The centres of a row's characters, the whole row centred on `cx`. */
export function rowXs(text: string, size: number, cx: number, track = 1.04): number[] {
  // Widths are estimates, not measurements: 0.55 of the size for spaces and listed marks, 0.62 for
  // other characters up to U+00FF, a full square for the rest. The narrow test has to come first,
  // since the space and "·" also lie below U+00FF.
  const widths = [...text].map(character => {
    if (NARROW.test(character)) return 0.55 * size * track
    return (character.codePointAt(0)! <= 0xff ? 0.62 : 1) * size * track
  })
  // Begins at the row's left edge: a row 317 wide around 960 starts at 801.5. The map below moves
  // `left` on as it goes, so a first character 100 wide takes it to 901.5 and is centred at 851.5.
  // Empty text gives an empty array.
  let left = cx - widths.reduce((sum, width) => sum + width, 0) / 2
  return widths.map(width => {
    left += width
    return left - width / 2
  })
}

// ---- Ground ----

const MEANDER = "M8 8 H88 V88 H24 V24 H72 V72 H40 V40 H56"

/** What every scene refers to. `k` is the scene's prefix, which begins every id in it. */
export function Defs({ k, c }: { k: string; c: Colors }) {
  // Widens a filter's region beyond the shape on all sides, since a blur is cut off where the
  // region ends. A margin of 100 gives an offset of -100% and a width of 300%.
  const wide = (margin: number) => ({
    x: `${-margin}%`,
    y: `${-margin}%`,
    width: `${100 + 2 * margin}%`,
    height: `${100 + 2 * margin}%`,
  })
  return (
    <defs>
      <filter id={`${k}grain`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
        <feTurbulence type="fractalNoise" baseFrequency={0.9} numOctaves={2} seed={11} />
        <feColorMatrix values="0 0 0 0 1  0 0 0 0 0.85  0 0 0 0 0.6  0.22 0.22 0.22 0 -0.24" />
      </filter>
      <filter id={`${k}drop`} x="-10%" y="-10%" width="125%" height="125%" colorInterpolationFilters="sRGB">
        <feOffset in="SourceAlpha" dx={5} dy={8} result="below" />
        <feFlood floodColor="#2a0503" floodOpacity={0.38} />
        <feComposite in2="below" operator="in" />
        <feMerge>
          <feMergeNode />
          <feMergeNode in="SourceGraphic" />
        </feMerge>
      </filter>
      <filter id={`${k}glow`} {...wide(100)} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={26} />
      </filter>
      <filter id={`${k}soft`} {...wide(60)} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={7} />
      </filter>
      <radialGradient id={`${k}bg`} cx={0.5} cy={0.45} r={0.75}>
        <stop offset={0} stopColor={c.background} />
        <stop offset={0.7} stopColor={shade(c.background, 0.78)} />
        <stop offset={1} stopColor={shade(c.background, 0.55)} />
      </radialGradient>
      <pattern id={`${k}huiwen`} patternUnits="userSpaceOnUse" width={96} height={96}>
        <path d={MEANDER} fill="none" stroke={c.accent} strokeWidth={3} opacity={0.5} />
      </pattern>
    </defs>
  )
}

/**
 * Needs `Defs` with the same `k` in the drawing, as the fills and the filter are found by id. The
 * last rectangle has no fill because the grain filter puts its own noise in place of what it is
 * applied to.
 */
export function Backdrop({ k, pattern = 0.05 }: { k: string; pattern?: number }) {
  return (
    <>
      <rect width={W} height={H} fill={`url(#${k}bg)`} />
      {pattern > 0 && <rect width={W} height={H} fill={`url(#${k}huiwen)`} opacity={pattern} />}
      <rect width={W} height={H} filter={`url(#${k}grain)`} opacity={0.55} />
    </>
  )
}

// ---- Text ----

type ChipProps = {
  x: number
  y: number
  text?: string
  size?: number
  color: string
  bg: string
  font: string
  opacity?: number
  scale?: number
  stroke?: string
}

/** A rounded label. */
export function Chip(props: ChipProps) {
  const { x, y, text, size = 36, color, bg, font, opacity = 1, scale = 1, stroke = color } = props
  // Without text there would still be a bare plate 1.3 sizes wide, so nothing is drawn.
  if (opacity <= 0 || !text) return null
  const width = textWidth(text, size) + 1.3 * size
  // Centred on the origin, so `scale` grows the label from its middle. At size 36 the plate is
  // 46.8 wider than the text and 61.9 high.
  const plate = { x: f1(-width / 2), y: f1(-0.86 * size), width: f1(width), height: f1(1.72 * size), rx: f1(size / 2) }
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(scale)})`} opacity={f3(opacity)}>
      <rect {...plate} {...pen(stroke, 2.5, 0.7)} fill={bg} />
      <Centred font={font} size={size} fill={color}>
        {text}
      </Centred>
    </g>
  )
}

type InkCharProps = {
  ch: string
  x: number
  y: number
  size: number
  start: number
  t: number
  color: string
  font?: string
  weight?: number
  opacity?: number
}

/** One character that lands like a fresh brush stroke. */
export function InkChar({ ch, x, y, size, start, t, color, font = XING, weight = 700, opacity = 1 }: InkCharProps) {
  // `t` and `start` are seconds on the same clock. The margin of 0.02 lets the character mount
  // just before its moment, while its opacity is still 0.
  if (t < start - 0.02) return null
  const p = clamp((t - start) / 0.32)
  // Grows from 0.6 of its size, passes full size by about 4% near 0.19 s and settles at 0.32 s.
  // Opacity rises faster and is full after about 0.15 s, before the overshoot peaks.
  const place = `translate(${f1(x)} ${f1(y)}) scale(${f3(0.6 + 0.4 * outBack(p))})`
  return (
    <g transform={place} opacity={f3(opacity * clamp(2.2 * p))}>
      <Centred font={font} size={size} fontWeight={weight} fill={color}>
        {ch}
      </Centred>
    </g>
  )
}

type InkRowProps = Omit<InkCharProps, "ch" | "x"> & { text: string; cx: number; track?: number; gap: number }

/** These stand in the left half of their square, of which `rowXs` leaves them only a half. */
const LEFT_MARK = /[，、：；。！？]/

/** A centred row, one character every `gap` seconds. */
export function InkRow({ text, cx, track, gap, start, ...rest }: InkRowProps) {
  const xs = rowXs(text, rest.size, cx, track)
  // Spaces and marks use up a beat too: with a start of 2 and a gap of 0.1 the fourth character
  // comes at 2.3.
  return chars(text).map((ch, j) => {
    // Moves only the drawn mark, by 20 at size 100; the centres of its neighbours stay as `rowXs`
    // set them.
    const x = xs[j] + (LEFT_MARK.test(ch) ? 0.2 * rest.size : 0)
    return <InkChar key={j} {...rest} ch={ch} x={x} start={start + gap * j} />
  })
}

/** Font size and centres of a seal's characters; the right column is read first. */
function sealLayout(count: number) {
  // Positions are in the seal's own square of 100 units, centred on 0. Characters fill the right
  // column from the top, then the left, so three leave the lower left corner empty.
  if (count > 2) return { size: 34, xs: [21, 21, -21, -21], ys: [-16, 24, -16, 24] }
  return count === 2 ? { size: 38, xs: [0, 0], ys: [-18, 24] } : { size: 60, xs: [0], ys: [2] }
}

type SealProps = {
  cx: number
  cy: number
  size: number
  text: string
  color?: string
  paper?: string
  opacity?: number
}

/** Pressed down as its opacity rises. */
export function Seal({ cx, cy, size, text, color = CINNABAR, paper = CREAM, opacity = 1 }: SealProps) {
  if (opacity <= 0) return null
  // The layout has four places at most, so further characters are dropped.
  const label = chars(text).slice(0, 4)
  const { size: font, xs, ys } = sealLayout(label.length)
  // The seal is drawn 100 units wide and scaled to `size`. It starts a quarter too large and
  // reaches its true size at opacity 1: size 120 at opacity 0.5 gives 1.2 × 1.125 = 1.35.
  const scale = (size / 100) * (1.25 - 0.25 * opacity)
  return (
    <g transform={`translate(${f1(cx)} ${f1(cy)}) rotate(-3) scale(${scale.toFixed(4)})`} opacity={f3(opacity)}>
      <rect x={-50} y={-50} width={100} height={100} rx={8} fill={color} />
      <rect x={-43} y={-43} width={86} height={86} rx={4} {...pen(paper, 3)} />
      {label.map((character, i) => (
        <Centred key={i} x={xs[i]} y={ys[i]} font={SEAL} size={font} fill={paper}>
          {character}
        </Centred>
      ))}
    </g>
  )
}

// ---- Cards ----

type CardProps = {
  /**
   * Must match the prefix given to `Defs`. The clip's id is made from it alone, so two cards under
   * one prefix would share that id.
   */
  k: string
  x: number
  y: number
  w: number
  h: number
  gold: string
  dark?: boolean
  opacity?: number
  /**
   * Drawn last, in the scene's coordinates and not relative to the card, since the card sets no
   * transform. They fade with the card but are not clipped to it.
   */
  children?: ReactNode
}

/** The sheet of cut paper that carries a scene. */
export function Card({ k, x, y, w, h, gold, dark = false, opacity = 1, children }: CardProps) {
  const paper = dark ? "#3d0a0a" : PAPER
  // `gold` takes effect only on a dark sheet; a light one is lined in cinnabar.
  const line = dark ? gold : CINNABAR
  const sheet = { x, y, width: w, height: h, rx: 14 }
  // One ornament, drawn for the top left, serves all four corners: each entry is a position and
  // two signs, and a negative sign mirrors it inwards. The signs also make the keys unique.
  const corners = [
    [x + 16, y + 16, 1, 1],
    [x + w - 16, y + 16, -1, 1],
    [x + 16, y + h - 16, 1, -1],
    [x + w - 16, y + h - 16, -1, -1],
  ]
  // The grain filter's region is the whole frame, so without the clip its noise would spill over
  // everything around the sheet.
  return (
    <g opacity={f3(opacity)}>
      <rect {...sheet} fill={paper} filter={`url(#${k}drop)`} />
      <clipPath id={`${k}card`}>
        <rect {...sheet} />
      </clipPath>
      <g clipPath={`url(#${k}card)`}>
        <rect {...sheet} filter={`url(#${k}grain)`} opacity={dark ? 0.25 : 0.5} />
      </g>
      <rect x={x + 16} y={y + 16} width={w - 32} height={h - 32} rx={8} {...pen(line, 3, 0.65)} />
      {corners.map(([cx, cy, sx, sy]) => (
        <g key={`${sx}${sy}`} transform={`translate(${cx} ${cy}) scale(${sx} ${sy})`}>
          <path d="M0 0 H90 Q60 14 46 46 Q14 60 0 90 Z" fill={line} />
          <circle cx={30} cy={30} r={10} fill={paper} />
          <path d="M62 8 Q50 22 40 24 M8 62 Q22 50 24 40" {...pen(paper, 5)} />
        </g>
      ))}
      {children}
    </g>
  )
}

type HeadingProps = {
  /**
   * The centre of the disc, not the left edge: the disc has radius 34 and the name begins 54 to
   * the right.
   */
  x: number
  y: number
  no: string
  text: string
  color: string
  numColor: string
  numBg: string
  font: string
  p?: number
}

/** A number on a disc and a name, sliding in from the left. */
export function Heading({ x, y, no, text, color, numColor, numBg, font, p = 1 }: HeadingProps) {
  if (p <= 0) return null
  const name = { fontFamily: XING, fontWeight: 700, fontSize: 64, fill: color }
  // Where `out3(p)` is 0.5, the heading stands 15 left of its place at half opacity.
  return (
    <g transform={path`translate(${x - 30 * (1 - out3(p))} ${y})`} opacity={f3(out3(p))}>
      <circle r={34} fill={numBg} />
      <Centred y={2} font={font} size={38} fontWeight={800} fill={numColor}>
        {no}
      </Centred>
      <text x={54} y={2} dominantBaseline="central" {...name}>
        {text}
      </text>
    </g>
  )
}

/** How far a label has come in by its moment, with a small leap. */
export const leap = (since: number, seconds: number) => Math.min(1, outBack(since / seconds))
