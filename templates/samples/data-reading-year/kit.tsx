// What the scenes of the reading report share beside the kit of all reports: a study at night, with the lamp's glow on
// dark walnut, paper, and the spines of books.
import type { SceneInput } from "@quenlomir/scene"
import type { ComponentProps, ReactNode } from "react"
import {
  type Anchor,
  cues,
  entries,
  FILL,
  fadeEdges,
  H,
  hash,
  Label,
  Stage,
  Svg,
  textWidth,
  txt,
  W,
} from "../report-kit/report.tsx"

declare const meta: { params: Record<string, unknown> }

export const PAPER = "#f3e6cb"
export const PAPER_EDGE = "#dcc8a3"
export const INK = "#3b2a1e"
export const INK_SOFT = "#7a624c"
export const LINE = "rgba(244,232,212,.14)"
export const SPINES = ["#c8643b", "#d9a441", "#6f8a4e", "#4f8a8b", "#9a4450", "#41607f", "#b9875a", "#7d5a8c"]

/** For large figures, titles and quotes. */
export const SERIF = '"Songti SC", STSong, "Noto Serif CJK SC", "Source Han Serif SC", serif'
export const DEG = Math.PI / 180

/** The study follows the work's colours; books and paper keep their own. */
export function colors({ theme }: SceneInput) {
  return {
    bg: theme?.background || "#1d140f",
    text: theme?.text || "#f4e8d4",
    accent: theme?.accent || "#f0a64a",
    muted: theme?.muted || "#b9a487",
  }
}

/** The scene's clock. This film's voice begins a little sooner than the other reports'. */
export const timing = (props: SceneInput) => cues(props, { lead: 0.35, stored: word => word })

// Params

/** What is no positive number counts as 0, so that months keep their places. */
export const nums = (props: SceneInput, key: string) =>
  entries(props, key).map(item => (Number.isFinite(Number(item)) ? Math.max(0, Number(item)) : 0))

/** A list of records. A text stands for one, with a bar between its fields. */
export function items(props: SceneInput, key: string): Record<string, unknown>[] {
  const params: Record<string, unknown> = meta.params
  const { item } = params[key] as { item: { key: string }[] }
  return entries(props, key).map(entry => {
    if (typeof entry !== "string") return entry as Record<string, unknown>
    const parts = entry.split("|")
    return Object.fromEntries(item.map((field, i) => [field.key, parts[i] ?? ""]))
  })
}

export const textOf = (item: Record<string, unknown> | undefined, key: string) => String(item?.[key] ?? "")

export const fmt = (pattern: string, values: Record<string, string | number>) =>
  pattern.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))

/** Whole percentages that add up to 100: what is missing goes to those that lost most by rounding down. */
export function percents(values: readonly number[]): number[] {
  const total = values.reduce((sum, v) => sum + v, 0)
  if (!total) return values.map(() => 0)
  const shares = values.map(v => (v * 100) / total)
  const floors = shares.map(Math.floor)
  const missing = 100 - floors.reduce((sum, v) => sum + v, 0)
  const lost = (i: number) => shares[i] - floors[i]
  const first = values.map((_, i) => i).sort((a, b) => lost(b) - lost(a) || a - b)
  for (const i of first.slice(0, missing)) floors[i] += 1
  return floors
}

// Layers

type RoomProps = {
  input: SceneInput
  fade?: [number, number]
  glow: [number, number]
  strength?: number
  children: ReactNode
}

/** The scene's stage: the room with the lamp's glow at a point of the frame, and whose report it is. */
export function Room({ input, fade = [0.1, 0.3], glow, strength = 1, children }: RoomProps) {
  const { bg, text } = colors(input)
  const { frame, fps, durationInFrames } = input
  return (
    <Stage
      input={input}
      background={bg}
      color={text}
      opacity={fadeEdges(frame / fps, durationInFrames / fps, ...fade, 0.6)}
    >
      <Backdrop input={input} glow={glow} strength={strength} />
      <Header input={input} />
      {children}
    </Stage>
  )
}

function Backdrop({ input, glow: [x, y], strength }: { input: SceneInput; glow: [number, number]; strength: number }) {
  const amber = (alpha: number) => `rgba(240,166,74,${alpha * strength})`
  const lamp = `radial-gradient(ellipse 70% 80% at ${100 * x}% ${100 * y}%, ${amber(0.2)}, ${amber(0.06)} 45%, transparent 75%)`
  const vignette = "radial-gradient(ellipse 90% 90%, transparent 60%, rgba(0,0,0,.45))"
  return (
    <>
      <div style={{ ...FILL, background: `${lamp}, linear-gradient(${colors(input).bg}, #140d0a)` }} />
      <Svg>
        {Array.from({ length: 260 }, (_, i) => (
          <circle
            key={i}
            cx={hash(i) * W}
            cy={hash(i + 999) * H}
            r={1 + 1.6 * hash(i + 77)}
            fill="#f4dcb0"
            opacity={0.035 + 0.05 * hash(i + 5)}
          />
        ))}
      </Svg>
      <div style={{ ...FILL, background: vignette }} />
    </>
  )
}

function Header({ input }: { input: SceneInput }) {
  const { accent, muted } = colors(input)
  return (
    <Svg>
      <rect x={120} y={78} width={10} height={30} rx={3} fill={accent} />
      <Words x={146} y={103} size={28} weight={600} spacing={2} color={muted}>
        {txt(input, "header")}
      </Words>
      <Tag x={1800} y={98} text={txt(input, "sampleTag")} size={24} color={muted} bg="rgba(20,13,10,.6)" anchor="end" />
    </Svg>
  )
}

export const Words = (props: ComponentProps<typeof Label>) => <Label spacing={1} tabular={false} {...props} />

export const wordsWidth = (text: string, size: number) => textWidth(text, size, 0.58)

type TagProps = {
  x: number
  y: number
  text: string
  color: string
  bg?: string
  size?: number
  opacity?: number
  anchor?: Anchor
  textColor?: string
}

/** A rounded label; `y` is the line on which its words stand. */
export function Tag({ x, y, text, color, bg = "rgba(40,26,18,.92)", size = 30, opacity, ...rest }: TagProps) {
  const { anchor = "middle", textColor = color } = rest
  const w = wordsWidth(text, size) + 1.2 * size
  const left = x - { start: 0, middle: w / 2, end: w }[anchor]
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.08 * size}
        width={w}
        height={1.62 * size}
        rx={0.5 * size}
        fill={bg}
        stroke={color}
        strokeOpacity={0.7}
        strokeWidth={2}
      />
      <Words x={left + w / 2} y={y + 0.02 * size} size={size} color={textColor} anchor="middle">
        {text}
      </Words>
    </g>
  )
}

type SpineProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  i?: number
  opacity?: number
  glow?: number
}

/** A book that lies flat, its spine towards the viewer. */
export function SpineFlat({ x, y, w, h, color, i = 0, opacity, glow = 0 }: SpineProps) {
  const rx = Math.min(8, 0.18 * h)
  const band = Math.max(3, 0.08 * h)
  const label = w * (0.22 + 0.25 * hash(i + 31))
  return (
    <g opacity={opacity}>
      {glow > 0 && (
        <rect x={x - 8} y={y - 6} width={w + 16} height={h + 12} rx={10} fill="#ffc46b" opacity={0.28 * glow} />
      )}
      <rect x={x} y={y} width={w} height={h} rx={rx} fill={color} />
      <rect x={x} y={y + 0.72 * h} width={w} height={0.28 * h} rx={rx} fill="rgba(0,0,0,.16)" />
      <rect x={x + 0.08 * w} y={y} width={band} height={h} fill="rgba(255,255,255,.18)" />
      <rect x={x + 0.92 * w - band} y={y} width={band} height={h} fill="rgba(255,255,255,.18)" />
      <rect
        x={x + (w - label) / 2}
        y={y + 0.36 * h}
        width={label}
        height={Math.max(3, 0.2 * h)}
        rx={2}
        fill="#f8ecd2"
        opacity={0.7}
      />
    </g>
  )
}

export function Star({
  cx,
  cy,
  r,
  fill,
  opacity,
}: {
  cx: number
  cy: number
  r: number
  fill: string
  opacity?: number
}) {
  const points = Array.from({ length: 10 }, (_, k) => {
    const angle = (36 * k - 90) * DEG
    const radius = k % 2 ? 0.45 * r : r
    return `${(cx + radius * Math.cos(angle)).toFixed(1)},${(cy + radius * Math.sin(angle)).toFixed(1)}`
  })
  return <polygon points={points.join(" ")} fill={fill} opacity={opacity} />
}

/** The piece of a ring between two radii and two angles, clockwise from 12 o'clock. */
export function arcPath(cx: number, cy: number, r0: number, r1: number, a0: number, a1: number): string {
  if (a1 - a0 <= 0.01) return ""
  const on = (r: number, angle: number) =>
    `${(cx + r * Math.sin(angle * DEG)).toFixed(2)} ${(cy - r * Math.cos(angle * DEG)).toFixed(2)}`
  const large = a1 - a0 > 180 ? 1 : 0
  return `M${on(r1, a0)}A${r1} ${r1} 0 ${large} 1 ${on(r1, a1)}L${on(r0, a1)}A${r0} ${r0} 0 ${large} 0 ${on(r0, a0)}Z`
}
