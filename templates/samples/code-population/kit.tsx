import { clamp, easeInOut, type SceneInput, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

declare const meta: { params: Record<string, unknown> }

// The stage and its colours

export const W = 1920
export const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
export const SMALL = 28

export const BLUE = "#86a9d6"
export const CORAL = "#e4674f"
export const TEAL = "#45b8a6"
export const GOLD = "#ffd58a"

export type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
export function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

export function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

export const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
export const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
export function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  return mix(value, target, shape((t - from) / seconds))
}

export function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
export function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function list({ params }: SceneInput, key: string): unknown[] {
  return [params[key], defaultOf(key)].find(Array.isArray) ?? []
}

/** One field of a list's record, as text. */
export const textOf = (item: unknown, key: string) => String(fieldOf(item, key) ?? "")

const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

export function fmt(template: string, values: Record<string, string | number>): string {
  return template.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))
}

/** Labels a tick given in billions: in hundreds of millions before the unit, or through a template with {b}. */
export function inUnit(unit: string) {
  return (billions: number) => {
    if (billions === 0) return "0"
    if (unit.includes("{")) return fmt(unit, { b: Math.round(billions * 100) / 100 })
    return `${Math.round(billions * 10)} ${unit}`
  }
}

// Curves

export type Point = readonly [x: number, y: number]
export type Curve = (x: number) => number

export const zip = (xs: readonly number[], ys: readonly number[]) => xs.map((x, i): Point => [x, ys[i]])

/** A smooth line through every point that never overshoots between them (Fritsch–Carlson); flat outside. */
export function curve(points: readonly Point[]): Curve {
  const m = tangents(points)
  const [first, last] = [points[0], points[points.length - 1]]
  return x => {
    if (x <= first[0]) return first[1]
    if (x >= last[0]) return last[1]
    let i = 0
    while (x > points[i + 1][0]) i++
    const [[x0, y0], [x1, y1]] = [points[i], points[i + 1]]
    const h = x1 - x0
    const u = (x - x0) / h
    const [u2, u3] = [u * u, u * u * u]
    return (2 * u3 - 3 * u2 + 1) * y0 + (u3 - 2 * u2 + u) * h * m[i] + (3 * u2 - 2 * u3) * y1 + (u3 - u2) * h * m[i + 1]
  }
}

function tangents(points: readonly Point[]): number[] {
  const secants = points.slice(1).map(([x, y], i) => (y - points[i][1]) / (x - points[i][0]))
  const m = points.map((_, i) => {
    const [before, after] = [secants[i - 1] ?? secants[i], secants[i] ?? secants[i - 1]]
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  for (const [i, secant] of secants.entries()) {
    // Beside a flat stretch both tangents are 0 already.
    const steepness = secant === 0 ? 0 : Math.hypot(m[i] / secant, m[i + 1] / secant)
    if (steepness <= 3) continue
    m[i] *= 3 / steepness
    m[i + 1] *= 3 / steepness
  }
  return m
}

/** Where a curve that starts above another meets it, between `lo` and `hi`. */
export function crossing(above: Curve, below: Curve, lo: number, hi: number): number {
  for (let round = 0; round < 40; round++) {
    const middle = (lo + hi) / 2
    if (above(middle) > below(middle)) lo = middle
    else hi = middle
  }
  return (lo + hi) / 2
}

// Data, in billions of people. source.md tells where each table comes from.

/** To 1940: UN, The World at Six Billion (1999). From 1950: World Population Prospects 2024. Year 0 is 1 AD. */
// biome-ignore format: a table
export const WORLD: readonly Point[] = [
  [0, 0.3], [1000, 0.31], [1250, 0.4], [1500, 0.5], [1750, 0.79], [1800, 0.98], [1850, 1.26], [1900, 1.65],
  [1910, 1.75], [1920, 1.86], [1930, 2.07], [1940, 2.3], [1950, 2.493], [1960, 3.015], [1970, 3.695], [1980, 4.448],
  [1990, 5.328], [2000, 6.172], [2010, 7.022], [2020, 7.887], [2022, 8.021], [2023, 8.092], [2024, 8.162],
  [2030, 8.569], [2040, 9.177], [2050, 9.664], [2060, 9.989], [2070, 10.189], [2080, 10.283], [2084, 10.289],
  [2090, 10.272], [2100, 10.18],
]

export const AGE_YEARS = [
  1950, 1970, 1990, 2000, 2010, 2020, 2024, 2030, 2040, 2050, 2060, 2070, 2075, 2080, 2090, 2100,
]
/** Aged 65 and over. */
export const OLD = [
  0.1263, 0.195, 0.3236, 0.4217, 0.5321, 0.7368, 0.8329, 1.0059, 1.3134, 1.5754, 1.8473, 2.0315, 2.1348, 2.2427, 2.3575,
  2.4173,
]
/** Under 18, estimated: all under 15 and three tenths of those from 15 to 24. */
export const KIDS = [
  1.0048, 1.5944, 2.0607, 2.204, 2.2844, 2.4048, 2.398, 2.3613, 2.3381, 2.3538, 2.3135, 2.2512, 2.2257, 2.1989, 2.1254,
  2.0367,
]

export const CI_YEARS = [
  1950, 1960, 1970, 1980, 1990, 2000, 2010, 2015, 2018, 2019, 2020, 2021, 2022, 2023, 2024, 2025, 2030, 2040, 2050,
  2060, 2070, 2080, 2090, 2100,
]
export const CHINA = [
  0.544, 0.6548, 0.8233, 0.9832, 1.1536, 1.2696, 1.3516, 1.3961, 1.419, 1.4235, 1.4261, 1.4264, 1.4252, 1.4226, 1.4193,
  1.4161, 1.3982, 1.3428, 1.2603, 1.1351, 0.9988, 0.8703, 0.7449, 0.6334,
]
export const INDIA = [
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: a population, not the root of 2
  0.3463, 0.436, 0.5459, 0.6874, 0.865, 1.0579, 1.2435, 1.328, 1.3747, 1.389, 1.4026, 1.4142, 1.4254, 1.4381, 1.4509,
  1.4639, 1.5251, 1.6226, 1.6796, 1.701, 1.6892, 1.6455, 1.5803, 1.5053,
]

/** The year in which the world reached each billion, from the first to the eighth. */
export const MILESTONES = [1804, 1927, 1960, 1974, 1987, 1999, 2011, 2022]

export const worldAt = /* @__PURE__ */ curve(WORLD)
export const kidsAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(AGE_YEARS, KIDS))
export const oldAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(AGE_YEARS, OLD))
export const chinaAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(CI_YEARS, CHINA))
export const indiaAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(CI_YEARS, INDIA))

// Layers

export const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
export function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
export function Stage({ c, input, opacity, vignette, children }: StageProps) {
  const type = { fontFamily: input.fonts.text, fontVariantNumeric: "tabular-nums" }
  return (
    <div style={{ position: "absolute", inset: 0, ...type, background: c.bg, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {children}
        <Finish c={c} vignette={vignette} />
      </div>
    </div>
  )
}

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

export function Canvas({ frame, draw, style }: CanvasProps) {
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={{ ...FILL, ...style }} />
}

export function Finish({ c, vignette = 0.35 }: { c: Pal; vignette?: number }) {
  const glow = `radial-gradient(ellipse at 50% 38%, ${alpha(c.ink, 0.045)} 0%, transparent 55%)`
  const corners = `radial-gradient(ellipse at 50% 50%, transparent 52%, rgba(0,0,0,${vignette}) 100%)`
  return (
    <>
      <div style={{ ...FILL, background: glow }} />
      <div style={{ ...FILL, background: corners }} />
    </>
  )
}

// Charts

/** The ranges of the data that are shown, and the box on the stage that shows them. */
export type Axis = Record<"x0" | "x1" | "y0" | "y1" | "left" | "right" | "top" | "bottom", number>

export const X = (a: Axis, v: number) => mix(a.left, a.right, (v - a.x0) / (a.x1 - a.x0))
export const Y = (a: Axis, v: number) => mix(a.bottom, a.top, (v - a.y0) / (a.y1 - a.y0))

/** The place on the stage of a curve's value at x. */
export const on = (a: Axis, f: Curve, x: number) => ({ x: X(a, x), y: Y(a, f(x)) })

function pointText(a: Axis, f: Curve, x: number): string {
  return `${X(a, x).toFixed(1)},${Y(a, f(x)).toFixed(1)}`
}

export function linePath(a: Axis, f: Curve, from: number, to: number, step = 0.5): string {
  if (to <= from) return ""
  const xs: number[] = []
  for (let x = from; x < to; x += step) xs.push(x)
  return `M${[...xs, to].map(x => pointText(a, f, x)).join("L")}`
}

/** The closed outline of what lies between two curves, over the given places. */
export function bandPath(a: Axis, upper: Curve, lower: Curve, xs: readonly number[]): string {
  const there = xs.map(x => pointText(a, upper, x))
  const back = xs.map(x => pointText(a, lower, x)).reverse()
  return `M${[...there, ...back].join("L")}Z`
}

type AxesProps = {
  a: Axis
  xticks: readonly number[]
  yticks: readonly number[]
  xlabel?: (v: number) => string
  ylabel?: (v: number) => string
  p?: number
  c: Pal
  font: string
  /** Draws the grid line of 0 more strongly. */
  zero?: boolean
}

export function Axes({ a, xticks, yticks, xlabel = String, ylabel = String, p = 1, c, font, zero = false }: AxesProps) {
  const gridEnd = mix(a.left, a.right, sm(1.4 * p))
  const rule = (strength: number, strokeWidth: number) => ({ stroke: alpha(c.ink, strength), strokeWidth })
  return (
    <g opacity={p} fontFamily={font}>
      {yticks.map(v => (
        <g key={v}>
          <line x1={a.left} x2={gridEnd} y1={Y(a, v)} y2={Y(a, v)} {...(zero && !v ? rule(0.45, 2) : rule(0.1, 1))} />
          <text x={a.left - 18} y={Y(a, v) + 10} textAnchor="end" fontSize={SMALL} fill={c.muted}>
            {ylabel(v)}
          </text>
        </g>
      ))}
      <line x1={a.left} x2={a.right} y1={a.bottom} y2={a.bottom} {...rule(0.35, 2)} />
      {xticks.map(v => (
        <g key={v}>
          <line x1={X(a, v)} x2={X(a, v)} y1={a.bottom} y2={a.bottom + 10} {...rule(0.35, 2)} />
          <text x={X(a, v)} y={a.bottom + 44} textAnchor="middle" fontSize={SMALL} fill={c.muted}>
            {xlabel(v)}
          </text>
        </g>
      ))}
    </g>
  )
}

type HeadProps = { x: number; y: number; color: string; r?: number; glow?: number }

/** The glowing head of a line that is being drawn. */
export function Head({ x, y, color, r = 9, glow = 1 }: HeadProps) {
  return (
    <g fill={color}>
      <circle cx={x} cy={y} r={3.2 * r} opacity={0.16 * glow} />
      <circle cx={x} cy={y} r={1.8 * r} opacity={0.22 * glow} />
      <circle cx={x} cy={y} r={r} />
    </g>
  )
}

type CalloutProps = {
  x: number
  y: number
  title: string
  sub?: string
  color: string
  p: number
  c: Pal
  font: string
  side?: "left" | "right"
  /** Below 0 the label stands above the point. */
  dy?: number
  size?: number
}

/** A label pinned to a point of the data. */
export function Callout({ x, y, title, sub, color, p, c, font, side = "right", dy = -70, size = 40 }: CalloutProps) {
  if (p <= 0) return null
  const k = out3(p)
  const tip = y + dy * k
  const beside =
    side === "right" ? ({ x: x + 22, textAnchor: "start" } as const) : ({ x: x - 22, textAnchor: "end" } as const)
  return (
    <g opacity={clamp(2.5 * p)} fontFamily={font}>
      <line x1={x} y1={y} x2={x} y2={tip} stroke={color} strokeWidth={2} strokeDasharray="4 6" />
      <circle cx={x} cy={y} r={8 + 10 * (1 - k)} fill="none" stroke={color} strokeWidth={3} opacity={1 - 0.4 * k} />
      <text {...beside} y={tip - 6} fontSize={size} fontWeight={800} fill={color}>
        {title}
      </text>
      {sub && (
        <text {...beside} y={tip + 30} fontSize={SMALL} fill={c.muted}>
          {sub}
        </text>
      )}
    </g>
  )
}

type BlockProps = { c: Pal; font: string; p?: number; x?: number; y?: number }
type Heading = { kicker: string; title: string; note?: string }
type HeaderProps = Heading & BlockProps & { align?: "left" | "center" | "right"; width?: number }

/** The three texts of a chart's title block. */
export function heading(props: SceneInput): Heading {
  return { kicker: txt(props, "kicker"), title: txt(props, "title"), note: txt(props, "note") }
}

/** Stands on the left, or between `x` and the same distance from the right edge. Long texts wrap within `width`. */
export function Header({ kicker, title, note, c, font, p = 1, x = 120, y = 56, align = "left", width }: HeaderProps) {
  const arrival = { opacity: sm(1.6 * p), transform: `translateY(${(1 - out3(p)) * 18}px)` }
  const place: CSSProperties = { position: "absolute", left: x, right: width ? undefined : x, top: y, width }
  return (
    <div style={{ ...place, textAlign: align, fontFamily: font, lineHeight: 1.25, ...arrival }}>
      <div style={{ fontSize: SMALL, letterSpacing: 4, fontWeight: 700, color: c.accent }}>{kicker}</div>
      <div style={{ marginTop: 6, fontSize: 56, letterSpacing: 1, fontWeight: 800, color: c.ink }}>{title}</div>
      {note && <div style={{ marginTop: 8, fontSize: SMALL, color: c.muted }}>{note}</div>}
    </div>
  )
}

/** Where the figures come from: one line just above the captions. */
export function Source({ text, c, font, p = 1, x = 120, y = 866 }: { text: string } & BlockProps) {
  if (!text) return null
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

// The girl of the eighth billion, who grows up along the charts

/** 15 November 2022. */
export const BORN = 2022.87

const HAIR = "#b0673b"

type PersonProps = {
  /** Where she stands. */
  x: number
  y: number
  age: number
  c: Pal
  dress?: string
  /** Her height when she is grown. */
  size?: number
  p?: number
  label?: string
  isBoy?: boolean
}

/** Drawn 100 units high when grown, from a baby to an old woman with a stick. */
export function Person({ x, y, age, c, dress = c.accent, size = 150, p = 1, label, isBoy = false }: PersonProps) {
  if (p <= 0) return null
  const grown = sm(age / 17)
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  const scale = (size / 100) * mix(0.6, 1, out3(p))
  return (
    <g opacity={clamp(2.5 * p)}>
      <g transform={`translate(${x} ${y}) scale(${scale})`} strokeLinecap="round">
        <circle cy={head.y - 1} r={head.r + 2} fill={isOld ? c.muted : HAIR} />
        {age < 1 ? (
          <ellipse cy={-14} rx={12} ry={14} fill={dress} />
        ) : (
          <Body {...{ height, grown, isOld, isBoy, dress, c }} />
        )}
        {age >= 1 && !isBoy && <Locks r={head.r} y={head.y} isChild={age < 13} color={isOld ? c.muted : HAIR} />}
        <circle cy={head.y + 1} r={head.r - 1} fill={c.ink} />
        <path
          d={`M${-head.r},${head.y}A${head.r},${head.r} 0 0 1 ${head.r},${head.y}Q4,${head.y - 2} 1,${head.y - 7}Q-4,${head.y - 1} ${-head.r},${head.y}Z`}
          fill={isOld ? c.muted : HAIR}
        />
        <g fill={c.bg}>
          <circle cx={-3.6} cy={head.y + 2.6} r={1.3} />
          <circle cx={3.6} cy={head.y + 2.6} r={1.3} />
        </g>
        <path d={`M-2.6,${head.y + 6}Q0,${head.y + 8} 2.6,${head.y + 6}`} fill="none" stroke={c.bg} strokeWidth={1.1} />
      </g>
      {label && (
        <text
          x={x}
          y={y - ((height + 4) * size) / 100 - 10}
          textAnchor="middle"
          fontSize={SMALL}
          fontWeight={800}
          fill={c.accent}
        >
          {label}
        </text>
      )}
    </g>
  )
}

type BodyProps = { height: number; grown: number; isOld: boolean; isBoy: boolean; dress: string; c: Pal }

function Body({ height, grown, isOld, isBoy, dress, c }: BodyProps) {
  const [neck, hem, width] = [22 - height, (isBoy ? -0.36 : -0.26) * height, isBoy ? 8 : mix(11, 13, grown)]
  const hand = mix(neck, hem, 0.75)
  return (
    <>
      <g fill="none" stroke={c.ink} strokeWidth={3.6}>
        <path d={`M-4,${hem}V-2M4,${hem}V-2M-5,${neck + 4}L${-width - 1},${hand}M5,${neck + 4}L${width + 1},${hand}`} />
        {isOld && <path d={`M${width + 2},${hand}V-2`} stroke={c.muted} strokeWidth={2.4} />}
      </g>
      <path d={`M-5,${neck}H5L${width},${hem}Q0,${hem + 4} ${-width},${hem}Z`} fill={dress} />
    </>
  )
}

/** Two bunches on a child, a knot on a woman. */
function Locks({ r, y, isChild, color }: { r: number; y: number; isChild: boolean; color: string }) {
  if (!isChild) return <circle cy={y - r - 2} r={0.45 * r} fill={color} />
  return (
    <g fill={color}>
      <circle cx={-r - 3} cy={y + 3} r={0.42 * r} />
      <circle cx={r + 3} cy={y + 3} r={0.42 * r} />
    </g>
  )
}

/** How old she is in a year, and the words for it above her head. */
export function aged(props: SceneInput, year: number) {
  const age = Math.max(0, Math.floor(year - BORN))
  return { age, label: age > 0 ? fmt(txt(props, "age"), { n: age }) : "" }
}

// The disc of dots: one dot is a million people

/** A number from 0 up to 1 that is always the same for the same integers. */
export function hash(i: number, j: number, k = 0): number {
  const sum = Math.imul(i, 374761393) + Math.imul(j, 668265263) + Math.imul(k, 2147483647)
  const h = Math.imul(sum ^ (sum >>> 13), 1274126177)
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296
}

/** Grid points from the centre outwards, so that the first n of them always form a disc. */
export const LATTICE = /* @__PURE__ */ latticeWithin(62)

function latticeWithin(radius: number): Point[] {
  const points: Point[] = []
  for (let i = -radius; i <= radius; i++) {
    for (let j = -radius; j <= radius; j++) if (i * i + j * j <= radius * radius) points.push([i, j])
  }
  const distance = (point: Point) => point[0] ** 2 + point[1] ** 2
  const angle = (point: Point) => Math.atan2(point[1], point[0])
  return points.sort((a, b) => distance(a) - distance(b) || angle(a) - angle(b))
}

/** In steps of the grid. */
export const discRadius = (n: number) => Math.sqrt(n / Math.PI)

type Disc = {
  x: number
  y: number
  spacing: number
  /** The fraction is the opacity of the last dot. */
  n: number
  colorOf: (i: number) => string
  alphaOf?: (i: number) => number
  size?: number
  angle?: number
}

/** The disc moves and turns in here, never by a CSS transform: a resampled bitmap may differ between two renders. */
export function drawDisc(ctx: CanvasRenderingContext2D, disc: Disc): void {
  const { x, y, spacing, colorOf, alphaOf, size = 0.28, angle = 0 } = disc
  const n = Math.min(LATTICE.length, disc.n)
  const r = clamp(spacing * size, 0.9, 7)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (let i = 0; i < n; i++) {
    const opacity = Math.min(1, n - i) * (alphaOf?.(i) ?? 1)
    if (opacity <= 0.01) continue
    const gi = LATTICE[i][0]
    const gj = LATTICE[i][1]
    const px = (gi + (hash(gi, gj, 3) - 0.5) * 0.5) * spacing
    const py = (gj + (hash(gj, gi, 7) - 0.5) * 0.5) * spacing
    ctx.fillStyle = colorOf(i)
    ctx.globalAlpha = opacity * (0.72 + 0.28 * hash(gi, gj, 11))
    fillDot(ctx, x + px * cos - py * sin, y + px * sin + py * cos, r)
  }
  ctx.globalAlpha = 1
}

export function fillDot(ctx: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 6.2832)
  ctx.fill()
}

// The counter

type OdometerProps = { value: number; size: number; color: string; font: string; weight?: number; grouping?: boolean }

/** The last row lets a 9 roll on into 0. */
const WHEEL = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0]

/** A counter whose digits roll like those of a mileage counter. At a whole number they all rest. */
export function Odometer({ value, size, color, font, weight = 800, grouping = true }: OdometerProps) {
  const v = Math.max(0, value)
  const line = 1.1 * size
  const cell: CSSProperties = { display: "inline-block", height: line, verticalAlign: "top", textAlign: "center" }
  const cells: ReactNode[] = []
  for (let d = String(Math.floor(v)).length - 1; d >= 0; d--) {
    const place = 10 ** d
    // All wheels below stand at 9 while a wheel turns.
    const carry = d === 0 ? 0 : sm((v % place) - (place - 1))
    const turned = (Math.floor(v / place) % 10) + carry
    cells.push(
      <span key={d} style={{ ...cell, width: 0.6 * size, overflow: "hidden" }}>
        <span style={{ display: "block", transform: `translateY(${-turned * line}px)` }}>
          {WHEEL.map((digit, row) => (
            <span key={row} style={{ display: "block", height: line }}>
              {digit}
            </span>
          ))}
        </span>
      </span>,
    )
    if (grouping && d > 0 && d % 3 === 0) {
      cells.push(
        <span key={`${d},`} style={{ ...cell, width: 0.26 * size }}>
          ,
        </span>,
      )
    }
  }
  const type = { fontFamily: font, fontSize: size, fontWeight: weight, fontVariantNumeric: "tabular-nums", color }
  return <span style={{ ...cell, ...type, lineHeight: `${line}px`, whiteSpace: "nowrap" }}>{cells}</span>
}

/** The small word above a counter. */
export function CounterLabel({ text, c, marginTop }: { text: string; c: Pal; marginTop?: number }) {
  return <div style={{ marginTop, fontSize: SMALL, letterSpacing: 4, fontWeight: 700, color: c.accent }}>{text}</div>
}

/** The word after a counter, `gap` pixels from it, on a line that is `line` pixels high. */
export function Unit({ text, c, size, gap, line }: { text: string; c: Pal; size: number; gap: number; line: number }) {
  const place = { marginLeft: gap, verticalAlign: "top", lineHeight: `${line}px` }
  return <span style={{ ...place, fontSize: size, color: c.muted }}>{text}</span>
}
