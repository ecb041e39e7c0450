// The first billion. Today's disc rewinds to year 1 and grows again, one dot for each million people, until a ring
// closes around it in about 1804.

export const meta = {
  params: {
    legend: { label: "图例", type: "text", default: "一个点 = 100 万人", maxLength: 32, help: "写在圆盘下方" },
    legendCue: {
      label: "图例卡点词",
      type: "text",
      default: "一个点",
      maxLength: 24,
      help: "说到它时图例出现，随后年份开始走",
    },
    yearLabel: { label: "年份标签", type: "text", default: "公元", maxLength: 16, help: "年份上方的小字" },
    yearUnit: { label: "年份单位", type: "text", default: "年", maxLength: 8, help: "跟在年份后面" },
    popLabel: { label: "人口标签", type: "text", default: "世界人口", maxLength: 16, help: "人口数上方的小字" },
    popUnit: { label: "人口单位", type: "text", default: "亿人", maxLength: 16, help: "须与单位换算一致" },
    popScale: {
      label: "人口数字的单位换算",
      type: "number",
      default: 100,
      min: 1,
      max: 1000,
      step: 1,
      help: "以百万计的人数除以它：100 是亿，1 是百万",
    },
    ring: {
      label: "凑满一圈的说明",
      type: "text",
      default: "第一个 10 亿 · 约 1804 年",
      maxLength: 32,
      help: "写在圆环右上方",
    },
    yearCue: {
      label: "年份到站卡点词",
      type: "text",
      default: "一八零四年",
      maxLength: 24,
      help: "说到它之后，年份走到 1804",
    },
    ringCue: { label: "凑满卡点词", type: "text", default: "凑满", maxLength: 24, help: "说到它时圆环合拢" },
    source: {
      label: "来源",
      type: "text",
      default: "来源：联合国人口司《六十亿人的世界》（1999）表 1、专栏 3；点数按年份插值。",
      maxLength: 160,
      help: "图表下方的一行小字",
    },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  return mix(value, target, shape((t - from) / seconds))
}

function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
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

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

// Curves

type Point = readonly [x: number, y: number]
type Curve = (x: number) => number

/** A smooth line through every point that never overshoots between them (Fritsch–Carlson); flat outside. */
function curve(points: readonly Point[]): Curve {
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

// Data, in billions of people. source.md tells where each table comes from.

/** To 1940: UN, The World at Six Billion (1999). From 1950: World Population Prospects 2024. Year 0 is 1 AD. */
// biome-ignore format: a table
const WORLD: readonly Point[] = [
  [0, 0.3], [1000, 0.31], [1250, 0.4], [1500, 0.5], [1750, 0.79], [1800, 0.98], [1850, 1.26], [1900, 1.65],
  [1910, 1.75], [1920, 1.86], [1930, 2.07], [1940, 2.3], [1950, 2.493], [1960, 3.015], [1970, 3.695], [1980, 4.448],
  [1990, 5.328], [2000, 6.172], [2010, 7.022], [2020, 7.887], [2022, 8.021], [2023, 8.092], [2024, 8.162],
  [2030, 8.569], [2040, 9.177], [2050, 9.664], [2060, 9.989], [2070, 10.189], [2080, 10.283], [2084, 10.289],
  [2090, 10.272], [2100, 10.18],
]

const worldAt = /* @__PURE__ */ curve(WORLD)

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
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

function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

function Canvas({ frame, draw, style }: CanvasProps) {
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={{ ...FILL, ...style }} />
}

function Finish({ c, vignette = 0.35 }: { c: Pal; vignette?: number }) {
  const glow = `radial-gradient(ellipse at 50% 38%, ${alpha(c.ink, 0.045)} 0%, transparent 55%)`
  const corners = `radial-gradient(ellipse at 50% 50%, transparent 52%, rgba(0,0,0,${vignette}) 100%)`
  return (
    <>
      <div style={{ ...FILL, background: glow }} />
      <div style={{ ...FILL, background: corners }} />
    </>
  )
}

type BlockProps = { c: Pal; font: string; p?: number; x?: number; y?: number }

/** Where the figures come from: one line just above the captions. */
function Source({ text, c, font, p = 1, x = 120, y = 866 }: { text: string } & BlockProps) {
  if (!text) return null
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

// The disc of dots: one dot is a million people

/** A number from 0 up to 1 that is always the same for the same integers. */
function hash(i: number, j: number, k = 0): number {
  const sum = Math.imul(i, 374761393) + Math.imul(j, 668265263) + Math.imul(k, 2147483647)
  const h = Math.imul(sum ^ (sum >>> 13), 1274126177)
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296
}

/** Grid points from the centre outwards, so that the first n of them always form a disc. */
const LATTICE = /* @__PURE__ */ latticeWithin(62)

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
const discRadius = (n: number) => Math.sqrt(n / Math.PI)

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
function drawDisc(ctx: CanvasRenderingContext2D, disc: Disc): void {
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

function fillDot(ctx: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  ctx.beginPath()
  ctx.arc(x, y, r, 0, 6.2832)
  ctx.fill()
}

// The counter

type OdometerProps = { value: number; size: number; color: string; font: string; weight?: number; grouping?: boolean }

/** The last row lets a 9 roll on into 0. */
const WHEEL = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0]

/** A counter whose digits roll like those of a mileage counter. At a whole number they all rest. */
function Odometer({ value, size, color, font, weight = 800, grouping = true }: OdometerProps) {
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
function CounterLabel({ text, c, marginTop }: { text: string; c: Pal; marginTop?: number }) {
  return <div style={{ marginTop, fontSize: SMALL, letterSpacing: 4, fontWeight: 700, color: c.accent }}>{text}</div>
}

/** The word after a counter, `gap` pixels from it, on a line that is `line` pixels high. */
function Unit({ text, c, size, gap, line }: { text: string; c: Pal; size: number; gap: number; line: number }) {
  const place = { marginLeft: gap, verticalAlign: "top", lineHeight: `${line}px` }
  return <span style={{ ...place, fontSize: size, color: c.muted }}>{text}</span>
}
// end of kit

const CY = 430

export default function Field(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  const legendAt = at(txt(props, "legendCue"), start(0, 0.3) + 0.8)
  const done = at(txt(props, "ringCue"), start(1, legendAt + 3) + 1.6)
  const runAt = legendAt + 0.6
  const arrive = Math.min(done, at(txt(props, "yearCue"), start(1, runAt + 2.5)) + 0.7)

  const rewind = easeInOut((t - 0.1) / 0.9)
  const isRunning = t >= runAt
  const year = isRunning ? glide(1, 1804, t, runAt, Math.max(0.8, arrive - runAt), sm) : mix(2024, 1, rewind)
  const filled = sm((t - done) / 0.25)
  const count = isRunning ? Math.max(Math.min(1000, 1000 * worldAt(year)), 1000 * filled) : mix(8000, 300, rewind)

  const x = mix(1250, 1150, rewind)
  const spacing = mix(330 / discRadius(8000), 13, rewind)
  const isNew = (i: number) => isRunning && i > count - 26
  const colorOf = (i: number) => (isNew(i) ? c.accent : c.ink)
  const alphaOf = (i: number) => (isNew(i) ? 1 : 0.9)

  const ringR = discRadius(1000) * spacing + 16
  const sinceDone = Math.max(0, t - done)
  const flash = Math.exp(-2.2 * sinceDone) * filled
  const legend = sm((t - legendAt) / 0.4)

  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.05, 0.25)}>
      <Canvas frame={props.frame} draw={ctx => drawDisc(ctx, { x, y: CY, spacing, n: count, colorOf, alphaOf })} />
      <Svg>
        <g fill="none" stroke={c.accent}>
          <circle cx={x} cy={CY} r={ringR} strokeWidth={3 + 6 * flash} opacity={filled * (0.55 + 0.45 * flash)} />
          <circle
            cx={x}
            cy={CY}
            r={ringR + 30 * (1 - Math.exp(-3 * sinceDone))}
            strokeWidth={2}
            opacity={0.6 * flash}
          />
        </g>
        <text
          x={x + 0.74 * ringR + 24}
          y={CY - 0.74 * ringR - 10}
          fontSize={32}
          fontWeight={800}
          fill={c.accent}
          opacity={filled}
        >
          {txt(props, "ring")}
        </text>
        <g fill={c.ink} opacity={legend}>
          <circle cx={x - 120} cy={CY + 300} r={6} />
          <text x={x - 100} y={CY + 309} fontSize={28}>
            {txt(props, "legend")}
          </text>
        </g>
      </Svg>
      <Counters props={props} year={year} millions={count} opacity={sm((t - 0.6) / 0.5)} />
      <Source text={txt(props, "source")} {...look} p={legend} />
    </Stage>
  )
}

type CountersProps = { props: SceneInput; year: number; millions: number; opacity: number }

function Counters({ props, year, millions, opacity }: CountersProps) {
  const c = pal(props)
  const digits = { color: c.ink, font: props.fonts.text }
  const { popScale } = props.params
  const scale = typeof popScale === "number" && popScale > 0 ? popScale : 100
  return (
    <div style={{ position: "absolute", left: 120, top: 240, whiteSpace: "nowrap", opacity }}>
      <CounterLabel text={txt(props, "yearLabel")} c={c} />
      <div style={{ marginTop: 8 }}>
        <Odometer value={year} size={92} {...digits} grouping={false} />
        <Unit text={txt(props, "yearUnit")} c={c} size={34} gap={10} line={100} />
      </div>
      <CounterLabel text={txt(props, "popLabel")} c={c} marginTop={40} />
      <div style={{ marginTop: 8 }}>
        <Odometer value={Math.round(millions / scale)} size={72} {...digits} />
        <Unit text={txt(props, "popUnit")} c={c} size={30} gap={10} line={80} />
      </div>
    </div>
  )
}
