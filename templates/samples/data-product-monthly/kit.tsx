// What the scenes of the monthly report share beside the kit of all reports: a light page on which green only ever means
// a rise, red a fall, grey the month before and blue this month.
import type { SceneInput } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { FILL, group, Headline, list, outBack, Stage, txt } from "../report-kit/report.tsx"

export const BG = "#f3f5f9"
export const CARD = "#ffffff"
export const INK = "#18202d"
export const MUTED = "#5c6778"
export const FAINT = "#8a94a6"
export const GRID = "#e2e7ef"
export const EDGE = "#dfe4ec"
export const BRAND = "#3a5bf0"
export const BRAND_SOFT = "#e7ecff"
export const BRAND_DEEP = "#2440c4"
export const UP = "#11a05a"
export const UP_SOFT = "#e3f6ec"
export const DOWN = "#e0484e"
export const DOWN_SOFT = "#fde9ea"
export const PREV = "#a7b0bf"
export const PALE = "#eef1f6"

export const CHIP = { color: BRAND, bg: BRAND_SOFT }
export const TAG = { bg: "#fff7e0", edge: "#f0c75e", dot: "#e3a008", text: "#8a6100" }

/** How what comes in goes too far: a little more than in other reports. */
export const pop = (v: number) => outBack(v, 1.6)

// Numbers

export function nums(props: SceneInput, key: string): number[] {
  const numbers = list(props, key).map(item => Number(item.replace(/[,\s]/g, "")))
  return numbers.filter(Number.isFinite)
}

export const trim = (v: number, digits = 1) => String(Number(v.toFixed(digits)))
export const pct = (v: number, digits = 1) => `${v.toFixed(digits)}%`
export const signed = (v: number, digits = 0) => `${v < 0 ? "−" : "+"}${Math.abs(v).toFixed(digits)}`

/** With one decimal, unless it is a whole number. */
export const signedPoints = (v: number) => signed(v, Number.isInteger(Number(v.toFixed(6))) ? 0 : 1)

/** For an axis: from ten thousand on, `unit` says how it is written, with {w} for ten thousands or {k} for thousands. */
export function short(v: number, unit: string): string {
  if (!unit || Math.abs(v) < 10000) return group(v)
  return unit.replace("{w}", trim(v / 10000)).replace("{k}", trim(v / 1000))
}

export const mean = (values: readonly number[]) => values.reduce((sum, v) => sum + v, 0) / Math.max(1, values.length)

// Layers

/** The scene's stage. */
export const Page = ({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) => (
  <Stage input={input} background={BG} color={INK} opacity={opacity}>
    <div style={{ ...FILL, background: `radial-gradient(at 50% 40%, #fbfcfe, ${BG} 70%, #eaeef4)` }} />
    {children}
  </Stage>
)

/** The moon at daybreak. */
export function BrandMark({ x, y, s = 44 }: { x: number; y: number; s?: number }) {
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`}>
      <rect width={1} height={1} rx={0.26} fill={BRAND} />
      <circle cx={0.44} cy={0.56} r={0.24} fill="#fff" />
      <circle cx={0.55} cy={0.47} r={0.21} fill={BRAND} />
      <g stroke="#fff" strokeWidth={0.07} strokeLinecap="round" opacity={0.9}>
        {[-40, -10, 20].map(angle => (
          <path key={angle} d="M.14 0H.3" transform={`translate(.62 .4) rotate(${angle})`} />
        ))}
      </g>
    </g>
  )
}

type HeaderProps = { props: SceneInput; title?: string; opacity?: number }

export const Header = ({ props, title, opacity }: HeaderProps) => (
  <Headline
    props={props}
    mark={<BrandMark x={96} y={50} s={46} />}
    name={txt(props, "brand")}
    title={title}
    opacity={opacity}
  />
)

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  opacity?: number
  stroke?: string
  fill?: string
  r?: number
}

export function Card({ x, y, w, h, opacity, stroke = EDGE, fill = CARD, r = 22 }: CardProps) {
  const size = { x, width: w, height: h, rx: r }
  return (
    <g opacity={opacity}>
      <rect {...size} y={y + 6} fill="rgba(30,45,80,.06)" />
      <rect {...size} y={y + 2} fill="rgba(30,45,80,.05)" />
      <rect {...size} y={y} fill={fill} stroke={stroke} strokeWidth={2} />
    </g>
  )
}

type TriProps = { x: number; y: number; s?: number; up?: boolean; color?: string }

/** Points up for a rise and down for a fall. */
export function Tri({ x, y, s = 16, up = false, color = up ? UP : DOWN }: TriProps) {
  const way = up ? 1 : -1
  return (
    <path
      d={`M${x - s} ${y + 0.55 * s * way}L${x} ${y - 0.75 * s * way}L${x + s} ${y + 0.55 * s * way}Z`}
      fill={color}
    />
  )
}
