import { clamp, noise3d, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }

// The stage and its colours

export const W = 1920
export const H = 1080

export const BG = "#061a1f"
export const PANEL = "rgba(10,40,46,.86)"
export const TEXT = "#eafaf6"
export const MUTED = "#8fb3b0"
export const LINE = "rgba(120,220,205,.16)"
/** A satellite keeps its colour through all scenes. */
export const SAT_COLORS = ["#ff7a59", "#ffcc4d", "#3ee6b0", "#b18cff"] as const
export const DOT = "#4aa8ff"
export const ERR = "#ff4d6d"
export const OK = "#3ee6b0"
export const SIGNAL = "#7ff5dc"

export const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
export const DEG = Math.PI / 180

// Time

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes 10 % too far, and comes back. */
export function outBack(v: number): number {
  const left = clamp(v) - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}

/** A cut breathes instead of going through black. */
export const fadeEdges = (t: number, dur: number, a = 0.25, b = 0.3) =>
  0.6 + 0.4 * Math.min(sm(t / a), sm((dur - t) / b))

/** From the start of a sentence's recording to its first sound. */
export const VOICE_LEAD = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
export function cues(props: SceneInput) {
  const { t, seconds, cue } = useScene(props)
  const lead = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LEAD
  return {
    t,
    dur: seconds,
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    at(phrase: string, fallback: number): number {
      const spoken = phrase ? cue(phrase) : undefined
      return spoken === undefined ? fallback : spoken + lead
    },
  }
}

// Params

type Specs = Record<string, { default?: unknown } | undefined>

const defaultOf = (key: string) => (meta.params as Record<string, unknown> as Specs)[key]?.default

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function num({ params }: SceneInput, key: string): number {
  const given = params[key] === "" || params[key] == null ? Number.NaN : Number(params[key])
  return Number.isFinite(given) ? given : Number(defaultOf(key)) || 0
}

export function list({ params }: SceneInput, key: string): string[] {
  const given = params[key]
  const value = Array.isArray(given) && given.length ? given : defaultOf(key)
  return Array.isArray(value) ? value.map(String) : []
}

// Texts

/** 1234567 is written 1 234 567. */
export const group = (v: number) => String(Math.round(v)).replace(/\B(?=(\d{3})+$)/g, " ")

/** Nine digits of a second in groups of three. */
export const nanos = (second: number) => group(1e9 + Math.floor((second % 1) * 1e9 + 1e-3)).slice(2)

/** An estimate: what the text takes on the screen. */
export function textWidth(text: string, size: number, mono = false): number {
  return [...text].reduce((sum, one) => sum + (one.codePointAt(0)! > 0xff ? 1.02 : mono ? 0.61 : 0.58), 0) * size
}

/** The size at which a text keeps within its room. */
export const fit = (text: string, size: number, room: number, mono = false) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size, mono)))

type LabelProps = {
  x: number
  y: number
  text: string
  size?: number
  color?: string
  weight?: number
  anchor?: "start" | "middle" | "end"
  opacity?: number
}

export function Label({ text, size = 30, color = TEXT, weight = 700, anchor = "start", ...rest }: LabelProps) {
  return (
    <text {...rest} fontSize={size} fill={color} fontWeight={weight} letterSpacing={1} textAnchor={anchor}>
      {text}
    </text>
  )
}

/** Figures in a type whose digits all have one width. */
export function Mono({ text, size = 28, color = MUTED, weight = 600, anchor = "start", ...rest }: LabelProps) {
  return (
    <text
      {...rest}
      fontFamily={MONO}
      fontSize={size}
      fill={color}
      fontWeight={weight}
      textAnchor={anchor}
      xmlSpace="preserve"
    >
      {text}
    </text>
  )
}

/** A text that is written character by character. */
export function Reveal({ text, p }: { text: string; p: number }) {
  const characters = [...text]
  return characters.map((character, i) => {
    const q = clamp(p * (characters.length + 3) - i)
    const rise = `translateY(${((1 - out3(q)) * 18).toFixed(2)}px)`
    return (
      <span key={i} style={{ display: "inline-block", whiteSpace: "pre", opacity: sm(q), transform: rise }}>
        {character}
      </span>
    )
  })
}

// The picture

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
export function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every scene. */
export function Stage({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) {
  const light = `radial-gradient(ellipse at 50% 45%, #0b2a31, ${BG} 62%, #03100f)`
  const dots = "radial-gradient(circle, rgba(140,230,215,.13) 1.6px, transparent 2.2px) 0 0 / 48px 48px"
  return (
    <div style={{ position: "absolute", inset: 0, background: BG, fontFamily: input.fonts.text, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        <div style={{ ...FILL, background: `${dots}, ${light}` }} />
        {children}
      </div>
    </div>
  )
}

export function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** This point of a drawing stands in the middle of the frame, `k` times as large. */
export type Shot = { x: number; y: number; k: number }

export const WHOLE: Shot = { x: W / 2, y: H / 2, k: 1 }

/** The camera goes from shot to shot. It sets out for each, after the first, at the second `from`. */
export function shotAt(t: number, first: Shot, ...others: (Shot & { from: number })[]): string {
  const { x, y, k } = others.reduce<Shot>((now, next) => {
    const p = sm((t - next.from) / 1.3)
    return { x: mix(now.x, next.x, p), y: mix(now.y, next.y, p), k: mix(now.k, next.k, p) }
  }, first)
  return `translate(${W / 2 - k * x} ${H / 2 - k * y}) scale(${k})`
}

type ChipProps = {
  x: number
  y: number
  text: string
  color?: string
  background?: string
  size?: number
  anchor?: "start" | "middle" | "end"
  mono?: boolean
  border?: string
  opacity?: number
}

/** A label in a box; `y` is the middle of its text. */
export function Chip(props: ChipProps) {
  const {
    x,
    y,
    text,
    color = TEXT,
    background = PANEL,
    size = 30,
    anchor = "middle",
    mono = false,
    border,
    opacity,
  } = props
  const w = textWidth(text, size, mono) + 1.2 * size
  const left = x - { start: 0, middle: w / 2, end: w }[anchor]
  const frame = { stroke: border ?? color, strokeWidth: 2, strokeOpacity: 0.6 }
  return (
    <g opacity={opacity}>
      <rect x={left} y={y - 1.08 * size} width={w} height={1.62 * size} rx={0.5 * size} fill={background} {...frame} />
      <text
        x={left + w / 2}
        y={y + 0.07 * size}
        fontFamily={mono ? MONO : undefined}
        fontSize={size}
        fontWeight={700}
        fill={color}
        textAnchor="middle"
        xmlSpace="preserve"
      >
        {text}
      </text>
    </g>
  )
}

type ArrowProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  color?: string
  width?: number
  head?: number
  opacity?: number
}

export function Arrow({ x1, y1, x2, y2, color = TEXT, width = 4, head = 18, opacity }: ArrowProps) {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  const [bx, by, half] = [x2 - ux * head, y2 - uy * head, 0.55 * head]
  return (
    <g opacity={opacity} stroke={color} fill={color}>
      <line x1={x1} y1={y1} x2={bx} y2={by} strokeWidth={width} strokeLinecap="round" />
      <path d={`M${x2},${y2}L${bx - uy * half},${by + ux * half}L${bx + uy * half},${by - ux * half}Z`} stroke="none" />
    </g>
  )
}

/** Two strokes over something that is wrong. */
export function Cross({
  x,
  y,
  r,
  width = 7,
  opacity,
}: {
  x: number
  y: number
  r: number
  width?: number
  opacity?: number
}) {
  const strokes = `M${x - r},${y - r}L${x + r},${y + r}M${x + r},${y - r}L${x - r},${y + r}`
  return <path d={strokes} stroke={ERR} strokeWidth={width} strokeLinecap="round" opacity={opacity} />
}

type CircleProps = { cx: number; cy: number; r: number; p?: number; color: string; fill: string }

/** Draws itself clockwise from the top. */
export function GrowCircle({ cx, cy, r, p = 1, color, fill }: CircleProps) {
  if (p <= 0) return null
  const length = 2 * Math.PI * r
  const path = `M${cx},${cy - r}A${r},${r} 0 0 1 ${cx},${cy + r}A${r},${r} 0 0 1 ${cx},${cy - r}`
  const dash = p < 1 ? `${length * p} ${length + 10}` : undefined
  return (
    <g>
      <circle cx={cx} cy={cy} r={r} fill={fill} opacity={sm(p)} />
      <path d={path} fill="none" stroke={color} strokeWidth={5} strokeLinecap="round" strokeDasharray={dash} />
    </g>
  )
}

type SourceProps = {
  x: number
  y: number
  s?: number
  color?: string
  /** Degrees by which a satellite is turned. */
  angle?: number
  frame?: number
  label?: string
  labelSize?: number
  /** From the centre to the label's line; negative is above. */
  labelY?: number
  opacity?: number
}

export function Satellite(props: SourceProps) {
  const { x, y, s = 30, color = SAT_COLORS[0], angle = 0, frame = 0, opacity } = props
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <g transform={`rotate(${angle}) scale(${s})`}>
        {[-1, 1].map(side => (
          <g key={side} transform={`scale(${side} 1)`}>
            <path d="M1,0H1.4" stroke="#b8cdd0" strokeWidth={0.14} />
            <rect
              x={1.35}
              y={-0.62}
              width={2.2}
              height={1.24}
              rx={0.08}
              fill="#2a5bb0"
              stroke="#8fc0ff"
              strokeWidth={0.06}
            />
            <path
              d="M1.9,-.62V.62M2.45,-.62V.62M3,-.62V.62M1.35,0H3.55"
              stroke="#8fc0ff"
              strokeWidth={0.05}
              opacity={0.7}
            />
          </g>
        ))}
        <path d="M0,.85V1.2M-.5,1.2A.5,.42 0 0 0 .5,1.2Z" fill="#dbe7e9" stroke="#b8cdd0" strokeWidth={0.1} />
        <rect x={-1} y={-0.85} width={2} height={1.7} rx={0.24} fill="#dbe7e9" stroke={color} strokeWidth={0.12} />
        <rect x={-0.6} y={-0.2} width={1.2} height={0.66} rx={0.12} fill={color} opacity={0.85} />
        <circle cx={0.7} cy={-0.6} r={0.14} fill={color} opacity={frame % 36 < 12 ? 1 : 0.35} />
      </g>
      <SourceLabel {...props} />
    </g>
  )
}

function SourceLabel({ s = 30, color = SAT_COLORS[0], label, labelSize = 28, labelY = -1.35 * s }: SourceProps) {
  return label ? <Label x={0} y={labelY} text={label} size={labelSize} color={color} anchor="middle" /> : null
}

/** The same role on the ground, for films about radio masts or earthquakes. */
export function Station(props: SourceProps) {
  const { x, y, s = 30, color = SAT_COLORS[0], frame = 0, opacity } = props
  const ripple = (frame % 40) / 40
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <g transform={`scale(${s})`} fill="none" stroke="#dbe7e9" strokeWidth={0.12} strokeLinecap="round">
        <path d="M-.9,1.1L0,-.9L.9,1.1M-.45,.1H.45" />
        <path d="M-1.2,1.15H1.2" stroke={color} strokeWidth={0.2} />
        {[ripple, (ripple + 0.5) % 1].map((q, i) => (
          <circle key={i} cy={-0.9} r={0.5 + 1.1 * q} stroke={color} strokeWidth={0.09} opacity={1 - q} />
        ))}
        <circle cy={-0.9} r={0.3} fill={color} stroke="none" />
      </g>
      <SourceLabel {...props} />
    </g>
  )
}

export const Source = ({ glyph, ...rest }: SourceProps & { glyph: string }) =>
  glyph === "station" ? <Station {...rest} /> : <Satellite {...rest} />

type DotProps = { x: number; y: number; r?: number; frame?: number; heading?: number; halo?: boolean; opacity?: number }

/** The map's own position dot. A heading of -90 points up. */
export function BlueDot({ x, y, r = 16, frame = 0, heading = -90, halo = true, opacity }: DotProps) {
  const q = (frame % 45) / 45
  const edge = (side: number) => {
    const a = (heading + side) * DEG
    return `${(3.4 * r * Math.cos(a)).toFixed(1)},${(3.4 * r * Math.sin(a)).toFixed(1)}`
  }
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      {halo && <circle r={mix(1.4, 3.6, q) * r} fill={DOT} opacity={0.35 * (1 - q)} />}
      <path d={`M0,0L${edge(-28)}A${3.4 * r},${3.4 * r} 0 0 1 ${edge(28)}Z`} fill={DOT} opacity={0.22} />
      <circle r={1.25 * r} fill="#fff" />
      <circle r={r} fill={DOT} />
    </g>
  )
}

// The phone and its map, which is measured from 0 to 1

export type Point = readonly [x: number, y: number]

/** The first six are main roads. */
// biome-ignore format: a table
const ROADS: readonly (readonly Point[])[] = [
  [[0, 0.18], [0.42, 0.2], [1, 0.16]],
  [[0, 0.52], [0.3, 0.5], [0.62, 0.55], [1, 0.5]],
  [[0, 0.84], [0.5, 0.82], [1, 0.86]],
  [[0.16, 0], [0.18, 0.5], [0.14, 1]],
  [[0.5, 0], [0.48, 0.55], [0.52, 1]],
  [[0.82, 0], [0.85, 0.5], [0.8, 1]],
  [[0, 0.34], [0.48, 0.38]],
  [[0.52, 0.7], [1, 0.68]],
  [[0.3, 0.5], [0.36, 1]],
  [[0.66, 0], [0.62, 0.55]],
]
// biome-ignore format: a table
const ROUTE: readonly Point[] = [[0.14, 0.96], [0.16, 0.52], [0.48, 0.55], [0.5, 0.2], [0.84, 0.16]]
/** Left, top, width, height; the first is a park. */
// biome-ignore format: a table
const BLOCKS = [
  [0.21, 0.56, 0.08, 0.22], [0.21, 0.23, 0.24, 0.1], [0.54, 0.22, 0.08, 0.26], [0.68, 0.22, 0.13, 0.25],
  [0.22, 0.03, 0.24, 0.12], [0.37, 0.57, 0.1, 0.21],
] as const

/** The place on the route after the part `p` of its length, and where the road leads there, in degrees. */
export function routeAt(p: number): { x: number; y: number; heading: number } {
  const parts = ROUTE.slice(1).map(([x, y], i) => ({ from: ROUTE[i], dx: x - ROUTE[i][0], dy: y - ROUTE[i][1] }))
  const lengths = parts.map(({ dx, dy }) => Math.hypot(dx, dy))
  let left = clamp(p) * lengths.reduce((sum, length) => sum + length, 0)
  let i = 0
  while (i < parts.length - 1 && left > lengths[i]) left -= lengths[i++]
  const { from, dx, dy } = parts[i]
  const k = clamp(left / lengths[i])
  return { x: from[0] + dx * k, y: from[1] + dy * k, heading: Math.atan2(dy, dx) / DEG }
}

type MapProps = {
  x: number
  y: number
  w: number
  h: number
  p?: number
  route?: boolean
  /** How clearly the middle of the main roads is marked, for a map that is seen from near. */
  lanes?: number
}

export function MapStreets({ x, y, w, h, p = 1, route = true, lanes = 0 }: MapProps) {
  const path = (points: readonly Point[]) => `M${points.map(([px, py]) => `${px * w},${py * h}`).join("L")}`
  return (
    <g transform={`translate(${x} ${y})`} fill="none" strokeLinecap="round" strokeLinejoin="round">
      <rect width={w} height={h} fill="#0d2a2f" />
      {BLOCKS.map(([bx, by, bw, bh], i) => (
        <rect key={i} x={bx * w} y={by * h} width={bw * w} height={bh * h} rx={6} fill={i ? "#143a40" : "#1b5a45"} />
      ))}
      <path d={`M${0.62 * w},${h}Q${0.7 * w},${0.78 * h} ${w},${0.76 * h}V${h}Z`} fill="#12465f" />
      {ROADS.map((road, i) => (
        <path key={i} d={path(road)} stroke="#2f5a60" strokeWidth={(i < 6 ? 0.028 : 0.016) * w} />
      ))}
      {lanes > 0 && (
        <path
          d={ROADS.slice(0, 6).map(path).join("")}
          stroke="#8fb3b0"
          strokeWidth={0.0008 * w}
          strokeLinecap="butt"
          strokeDasharray={`${0.004 * w} ${0.004 * w}`}
          opacity={lanes}
        />
      )}
      {route && (
        <path
          d={path(ROUTE)}
          stroke={DOT}
          strokeWidth={0.018 * w}
          strokeDasharray={`${p * lengthOf(w, h)} ${4 * (w + h)}`}
          opacity={0.75}
        />
      )}
    </g>
  )
}

/** Of the route on a map of this size. */
const lengthOf = (w: number, h: number) =>
  ROUTE.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot((x - ROUTE[i][0]) * w, (y - ROUTE[i][1]) * h), 0)

/** The body's width and the screen of a phone of height `h` centred at (x, y). */
export const phoneBox = (x: number, y: number, h: number) => ({
  w: 0.5 * h,
  sx: x - 0.225 * h,
  sy: y - 0.44 * h,
  sw: 0.45 * h,
  sh: 0.88 * h,
})

type PhoneProps = { id: string; x: number; y: number; h: number; children: ReactNode }

export function Phone({ id, x, y, h, children }: PhoneProps) {
  const { w, sx, sy, sw, sh } = phoneBox(x, y, h)
  const [left, top] = [x - w / 2, y - h / 2]
  return (
    <g>
      <clipPath id={id}>
        <rect x={sx} y={sy} width={sw} height={sh} rx={0.03 * h} />
      </clipPath>
      <rect
        x={left - 4}
        y={top - 4}
        width={w + 8}
        height={h + 8}
        rx={0.075 * h}
        fill="#0a1a1d"
        stroke="#5f8f8c"
        strokeWidth={3}
      />
      <rect x={left} y={top} width={w} height={h} rx={0.07 * h} fill="#050f11" />
      <g clipPath={`url(#${id})`}>{children}</g>
      <rect x={x - 0.05 * h} y={top + 0.025 * h} width={0.1 * h} height={0.012 * h} rx={0.006 * h} fill="#2f5a60" />
    </g>
  )
}

type PhoneMapProps = {
  id: string
  x: number
  y: number
  h: number
  p: number
  dot: number
  frame: number
  bar?: ReactNode
}

/** A phone that shows the map, with the dot at the part `p` of the route. */
export function MapPhone({ id, x, y, h, p, dot, frame, bar }: PhoneMapProps) {
  const { sx, sy, sw, sh } = phoneBox(x, y, h)
  const barHeight = (bar ? 0.07 : 0) * h
  const [top, height] = [sy + barHeight, sh - barHeight]
  const at = routeAt(p)
  return (
    <Phone {...{ id, x, y, h }}>
      <MapStreets x={sx} y={top} w={sw} h={height} p={p} />
      <BlueDot x={sx + at.x * sw} y={top + at.y * height} r={dot} frame={frame} heading={at.heading} />
      {bar && <rect x={sx} y={sy} width={sw} height={barHeight} fill="#0a1a1d" />}
      {bar}
    </Phone>
  )
}

export function NoWifi({ x, y, s = 24, color = ERR }: { x: number; y: number; s?: number; color?: string }) {
  const arc = (k: number) => `M${-0.8 * k},${-0.35 * k}A${1.1 * k},${1.1 * k} 0 0 1 ${0.8 * k},${-0.35 * k}`
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} fill="none" strokeLinecap="round">
      <path d={[1, 0.68, 0.36].map(arc).join("")} transform="translate(0 .4)" stroke={MUTED} strokeWidth={0.16} />
      <circle cy={0.55} r={0.14} fill={MUTED} />
      <path d="M-.9,-.5L.9,.8" stroke={color} strokeWidth={0.18} />
    </g>
  )
}

type PulsesProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  phase: number
  color?: string
  n?: number
  r?: number
  opacity?: number
}

/** Signals on their way along a line. */
export function Pulses({ x1, y1, x2, y2, phase, color = SIGNAL, n = 3, r = 7, opacity }: PulsesProps) {
  const on = (k: number) => ({ x: mix(x1, x2, k), y: mix(y1, y2, k) })
  return (
    <g opacity={opacity} fill={color} stroke={color}>
      {Array.from({ length: n }, (_, i) => {
        const k = (((phase + i / n) % 1) + 1) % 1
        const [head, tail] = [on(k), on(Math.max(0, k - 0.08))]
        return (
          <g key={i} opacity={sm(k / 0.1) * sm((1 - k) / 0.1)}>
            <line x1={tail.x} y1={tail.y} x2={head.x} y2={head.y} strokeWidth={0.9 * r} opacity={0.45} />
            <circle cx={head.x} cy={head.y} r={r} stroke="none" />
          </g>
        )
      })}
    </g>
  )
}

export function AtomIcon({ x, y, s = 30, color = SIGNAL, frame = 0 }: SourceProps) {
  return (
    <g transform={`translate(${x} ${y})`}>
      {[0, 60, 120].map((turn, i) => {
        const a = 0.12 * frame + 2.1 * i
        return (
          <g key={turn} transform={`rotate(${turn})`}>
            <ellipse rx={s} ry={0.36 * s} fill="none" stroke={color} strokeWidth={0.07 * s} />
            <circle cx={s * Math.cos(a)} cy={0.36 * s * Math.sin(a)} r={0.11 * s} fill={TEXT} />
          </g>
        )
      })}
      <circle r={0.18 * s} fill={color} />
    </g>
  )
}

// Space: Y points to the north pole, and the earth's radius is 1

export type V3 = readonly [x: number, y: number, z: number]

export const add = (a: V3, b: V3): V3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
export const mul = (a: V3, k: number): V3 => [a[0] * k, a[1] * k, a[2] * k]
export const sub = (a: V3, b: V3): V3 => add(a, mul(b, -1))
export const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const len3 = (a: V3) => Math.hypot(...a)
export const norm = (a: V3): V3 => mul(a, 1 / (len3(a) || 1))
export const cross = (a: V3, b: V3): V3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

/** Right and up on the screen, and towards the viewer. */
export type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `yaw` about the earth's axis, and seen from the height `elev`, in degrees. */
export function camera(yaw: number, elev: number): Cam {
  const [a, e] = [yaw * DEG, elev * DEG]
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), -Math.cos(e) * Math.cos(a)]
  const R = norm(cross([0, 1, 0], D))
  return { R, U: cross(D, R), D }
}

export type Projected = { x: number; y: number; z: number }

/** Without perspective, `k` pixels for a unit; in front of the centre `z` is positive. */
export const project = (p: V3, cam: Cam, cx: number, cy: number, k: number): Projected => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

const LANDN = /* @__PURE__ */ noise3d(2026)
const LANDN2 = /* @__PURE__ */ noise3d(129)
const LAND_POINTS = /* @__PURE__ */ landPoints()

/** Dots at about equal distances, where the noise says that there is land. */
function landPoints(): V3[] {
  const points: V3[] = []
  for (let latitude = -78; latitude <= 80; latitude += 3.2) {
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    for (let longitude = -180; longitude < 180; longitude += 3.2 / Math.max(0.25, circle)) {
      const [x, z] = [circle * Math.cos(longitude * DEG), circle * Math.sin(longitude * DEG)]
      if (LANDN(1.6 * x, 1.6 * y, 1.6 * z) + 0.5 * LANDN2(3.6 * x, 3.6 * y, 3.6 * z) > 0.12) points.push([x, y, z])
    }
  }
  return points
}

const circleOf = (steps: number, at: (turn: number) => V3) =>
  Array.from({ length: steps + 1 }, (_, i) => at((i / steps) * 2 * Math.PI))

/** The part of a line that lies on the viewer's side. */
export function frontPath(points: readonly Projected[]): string {
  let pen = "M"
  return points.reduce((path, { x, y, z }) => {
    const step = z > 0 ? `${pen}${x.toFixed(1)},${y.toFixed(1)}` : ""
    pen = z > 0 ? "L" : "M"
    return path + step
  }, "")
}

/** Towards the globe's edge its dots are smaller and fainter. A path for each dot would take long to draw. */
const SHADES = [1, 2, 3, 4, 5, 6, 7, 8]

type GlobeProps = { id: string; cx: number; cy: number; r: number; cam: Cam; spin?: number; opacity?: number }

export function Globe({ id, cx, cy, r, cam, spin = 0, opacity }: GlobeProps) {
  const [cos, sin] = [Math.cos(spin * DEG), Math.sin(spin * DEG)]
  const place = ([x, y, z]: V3) => project([x * cos + z * sin, y, z * cos - x * sin], cam, cx, cy, r)
  const land = LAND_POINTS.map(place)
  const parallels = [-60, -30, 0, 30, 60].map(latitude => {
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    return circleOf(72, a => [circle * Math.cos(a), y, circle * Math.sin(a)])
  })
  const meridians = [0, 30, 60, 90, 120, 150].map(longitude => {
    const [x, z] = [Math.cos(longitude * DEG), Math.sin(longitude * DEG)]
    return circleOf(72, a => [x * Math.cos(a), Math.sin(a), z * Math.cos(a)])
  })
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-air`}>
        <stop offset=".86" stopColor="#5adcff" stopOpacity={0} />
        <stop offset=".93" stopColor="#5adcff" stopOpacity={0.28} />
        <stop offset="1" stopColor="#5adcff" stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-sea`} cx=".38" cy=".34" r=".75">
        <stop offset="0" stopColor="#1d6f86" />
        <stop offset=".6" stopColor="#0d3d4d" />
        <stop offset="1" stopColor="#06222c" />
      </radialGradient>
      <circle cx={cx} cy={cy} r={1.08 * r} fill={`url(#${id}-air)`} />
      <circle cx={cx} cy={cy} r={r} fill={`url(#${id}-sea)`} />
      <path
        d={[...parallels, ...meridians].map(line => frontPath(line.map(place))).join("")}
        fill="none"
        stroke="rgba(160,240,225,.2)"
        strokeWidth={1.4}
      />
      {SHADES.map(shade => {
        const dots = land.filter(({ z }) => z > 0.02 && Math.ceil(z * SHADES.length) === shade)
        const z = (shade - 0.5) / SHADES.length
        return (
          <path
            key={shade}
            d={dots.map(({ x, y }) => `M${x.toFixed(1)},${y.toFixed(1)}h0`).join("")}
            stroke="#7fe0c6"
            strokeWidth={r * 0.032 * (0.55 + 0.45 * z)}
            strokeLinecap="round"
            opacity={0.25 + 0.65 * z}
          />
        )
      })}
    </g>
  )
}

/** A satellite after `u` degrees of its circle, which crosses the equator northwards at the longitude `raan`. */
export function orbitPoint(raan: number, u: number, radius: number, inc = 55): V3 {
  const [o, i, a] = [raan * DEG, inc * DEG, u * DEG]
  const node: V3 = [Math.cos(o), 0, Math.sin(o)]
  const side: V3 = [-Math.sin(o) * Math.cos(i), Math.sin(i), Math.cos(o) * Math.cos(i)]
  return add(mul(node, radius * Math.cos(a)), mul(side, radius * Math.sin(a)))
}

/** Behind the globe, and not only behind the middle of the scene. */
export const hidden = ({ x, y, z }: Projected, cx: number, cy: number, r: number) =>
  z < 0 && Math.hypot(x - cx, y - cy) < r

type ConstellationProps = {
  globe: GlobeProps
  /** In earth radii. */
  radius: number
  satellites: readonly (Projected & { color: string })[]
  lines: { opacity: number; width: number; dash?: string }
  behind: number
  front: number
}

/** Six orbits with their satellites. The globe covers what crosses its disc. */
export function Constellation({ globe, radius, satellites, lines, behind, front }: ConstellationProps) {
  const { cx, cy, r, cam } = globe
  const orbit = (raan: number) =>
    Array.from({ length: 121 }, (_, i) => {
      const { x, y } = project(orbitPoint(raan, 3 * i, radius), cam, cx, cy, r)
      return `${x.toFixed(1)},${y.toFixed(1)}`
    }).join("L")
  return (
    <g>
      {PLANES.map((raan, i) => (
        <path
          key={raan}
          d={`M${orbit(raan)}`}
          fill="none"
          stroke={SAT_COLORS[i % 4]}
          strokeWidth={lines.width}
          strokeDasharray={lines.dash}
          opacity={lines.opacity}
        />
      ))}
      {satellites.map((one, i) =>
        one.z < 0 && !hidden(one, cx, cy, r) ? (
          <circle key={i} cx={one.x} cy={one.y} r={6} fill={one.color} opacity={behind} />
        ) : null,
      )}
      <Globe {...globe} />
      {satellites.map((one, i) =>
        one.z >= 0 ? <circle key={i} cx={one.x} cy={one.y} r={8} fill={one.color} opacity={front} /> : null,
      )}
    </g>
  )
}

/** Where the planes cross the equator, in degrees. */
export const PLANES = [0, 60, 120, 180, 240, 300]

// Circles that meet

export type P2 = { x: number; y: number }

export const between = (a: P2, b: P2) => Math.hypot(b.x - a.x, b.y - a.y)

/** The receiver and three satellites, whose circles pass exactly through it. */
export function planeGeo(cx: number, cy: number, scale: number) {
  const P: P2 = { x: cx, y: cy }
  const satellites = [
    [-200, -215],
    [250, -125],
    [-125, 150],
  ].map(([dx, dy]) => ({ x: cx + dx * scale, y: cy + dy * scale, r: Math.hypot(dx, dy) * scale }))
  return { P, satellites }
}

/** The points where two circles meet. */
export function circleX(a: P2, ra: number, b: P2, rb: number): P2[] {
  const d = between(a, b)
  if (!d || d > ra + rb || d < Math.abs(ra - rb)) return []
  const along = (ra ** 2 - rb ** 2 + d ** 2) / (2 * d)
  const h = Math.sqrt(Math.max(0, ra ** 2 - along ** 2))
  const u = { x: (b.x - a.x) / d, y: (b.y - a.y) / d }
  const m = { x: a.x + along * u.x, y: a.y + along * u.y }
  return [
    { x: m.x - u.y * h, y: m.y + u.x * h },
    { x: m.x + u.y * h, y: m.y - u.x * h },
  ]
}

export const nearest = (points: P2[], to: P2) => [...points].sort((a, b) => between(a, to) - between(b, to))[0]
export const far = (points: P2[], to: P2) => [...points].sort((a, b) => between(b, to) - between(a, to))[0]

// Spheres that meet. The receiver is the origin.

export const SPACE: readonly V3[] = [
  [-2.4, 2.5, 0.6],
  [2.5, 2.3, -0.4],
  [0.2, 2.6, -2.2],
]
export const ORIGIN: V3 = [0, 0, 0]

/** The other point that lies on all three spheres: the receiver, mirrored in the plane of the satellites. */
export function mirrored(): V3 {
  const [A, B, C] = SPACE
  const n = norm(cross(sub(B, A), sub(C, A)))
  return mul(n, 2 * dot(A, n))
}

/** The circle in which the first two spheres meet; at 0 it passes through the receiver. */
export function ringOf([A, B]: readonly V3[]) {
  const d = len3(sub(B, A))
  const u = norm(sub(B, A))
  const a = (d ** 2 + len3(A) ** 2 - len3(B) ** 2) / (2 * d)
  const center = add(A, mul(u, a))
  const r = Math.sqrt(Math.max(0, len3(A) ** 2 - a ** 2))
  const f = norm(mul(center, -1))
  const g = cross(u, f)
  const at = (angle: number) => add(center, mul(add(mul(f, Math.cos(angle)), mul(g, Math.sin(angle))), r))
  return { center, r, at }
}
