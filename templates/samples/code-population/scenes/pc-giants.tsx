// China and India from 1950: the point where the two lines cross lights up, then the projection runs on to 2100.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "两个大国", maxLength: 24, help: "标题上方的小字" },
    title: { label: "图表标题", type: "text", default: "人口最多的国家，换了", maxLength: 40, help: "写在画面左上角" },
    note: {
      label: "图表说明",
      type: "text",
      default: "单位：亿人；2024 年起的虚线是联合国中位预测",
      maxLength: 100,
      help: "标题下方的小字",
    },
    yUnit: {
      label: "纵轴单位",
      type: "text",
      default: "亿",
      maxLength: 16,
      help: "跟在以亿计的刻度后；写 {b} 则填入以十亿计的数",
    },
    china: { label: "中国线名", type: "text", default: "中国", maxLength: 16, help: "写在线的上方" },
    india: { label: "印度线名", type: "text", default: "印度", maxLength: 16, help: "写在线的下方" },
    crossCue: { label: "交叉卡点词", type: "text", default: "超过", maxLength: 24, help: "说到它时交叉点亮起" },
    cross: {
      label: "交叉大字",
      type: "text",
      default: "2022–2023 年，印度超过中国",
      maxLength: 32,
      help: "标在交叉点上方",
    },
    crossNote: {
      label: "交叉小字",
      type: "text",
      default: "两国都约为 14.3 亿人；确切日期只是估计",
      maxLength: 56,
      help: "写在交叉大字下方",
    },
    projCue: { label: "预测卡点词", type: "text", default: "减少", maxLength: 24, help: "说到它时画出预测的虚线" },
    chinaEnd: {
      label: "中国 2100 标注",
      type: "text",
      default: "2100 年约 6.3 亿",
      maxLength: 32,
      help: "写在线的末端",
    },
    indiaEnd: {
      label: "印度 2100 标注",
      type: "text",
      default: "2100 年约 15.1 亿",
      maxLength: 32,
      help: "写在线的末端",
    },
    childCue: { label: "女孩卡点词", type: "text", default: "她出生", maxLength: 24, help: "说到它时，她出现在横轴上" },
    topCue: {
      label: "到顶卡点词",
      type: "text",
      default: "四十岁",
      maxLength: 24,
      help: "说到它时，她走到印度人口到顶的那一年",
    },
    top: { label: "印度到顶标注", type: "text", default: "2060 年前后到顶", maxLength: 32, help: "写在印度线的最高处" },
    age: { label: "女孩的年龄", type: "text", default: "{n} 岁", maxLength: 16, help: "写在她头上；{n} 是岁数" },
    source: {
      label: "来源",
      type: "text",
      default:
        "来源：联合国《世界人口展望 2024》年中人口；联合国第 153 号政策简报（2023）。各版修订给出的交叉时间略有不同。",
      maxLength: 160,
      help: "图表下方的一行小字",
    },
  },
}

// kit
import { clamp, easeInOut, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28
/**
 * These colours are fixed: they stay the same whatever theme the work has, so a line keeps its
 * colour from scene to scene. CORAL is China, TEAL is India, GOLD is the crossing.
 */
const CORAL = "#e4674f"
const TEAL = "#45b8a6"
const GOLD = "#ffd58a"

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

/**
 * Reads three or six hex digits and writes them as rgba. "#fa0" is first doubled to "ffaa00",
 * which gives 255, 170, 0. A colour in another notation comes back as it was, without the opacity.
 */
function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: halfway through, 1 - 0.5 ** 3 is already 0.875 of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Not limited to the range from a to b: a p below 0 or above 1 carries on along the same line. The
 * easing functions or the caller have to keep p within bounds.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  // The progress is handed over raw, below 0 before the start and above 1 after the end, so the
  // shape must hold still outside that range. Then two glides can be chained, the result of one
  // being the `value` of the next. `seconds` must be above 0.
  return mix(value, target, shape((t - from) / seconds))
}

function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  // The lower of the two ramps wins. With dur 5 and outS 0.3 the picture starts to fade at 4.7 and
  // is gone at 5; in a very short scene the ramps overlap and full opacity may not be reached.
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  // Frames become seconds here, and the times in the scene below are in seconds too.
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    // The ?? lets a start of 0 stand as a real time; a sentence that does not exist yields the
    // fallback.
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // An empty phrase skips the search and takes the fallback at once, so clearing a cue word in
    // the parameters hands the beat back to its default timing.
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is still a string and is kept, which is how a label can be switched off. A
  // missing value or one of another type gives way to the default in `meta`, and an unknown key
  // ends as an empty text.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * The optional chaining makes a missing record yield undefined, so defaultOf can nest two lookups
 * without checking the first.
 */
const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

function fmt(template: string, values: Record<string, string | number>): string {
  // A placeholder without a value disappears. Object.hasOwn keeps inherited names such as toString
  // from being filled in. "{n} 岁" with n = 7 becomes "7 岁".
  return template.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))
}

/** Labels a tick given in billions: in hundreds of millions before the unit, or through a template with {b}. */
function inUnit(unit: string) {
  return (billions: number) => {
    // Zero stands without a unit, even when the unit is a template.
    if (billions === 0) return "0"
    // Rounds to two decimals, which also removes floating-point noise from the tick.
    if (unit.includes("{")) return fmt(unit, { b: Math.round(billions * 100) / 100 })
    // One billion is ten of these units, so the tick 1.2 reads "12 亿".
    return `${Math.round(billions * 10)} ${unit}`
  }
}

// Curves

type Point = readonly [x: number, y: number]
type Curve = (x: number) => number

/**
 * Pairs by position: `ys` needs a value for each entry of `xs`, or a point gets an undefined
 * height.
 */
const zip = (xs: readonly number[], ys: readonly number[]) => xs.map((x, i): Point => [x, ys[i]])

/** A smooth line through every point that never overshoots between them (Fritsch–Carlson); flat outside. */
function curve(points: readonly Point[]): Curve {
  // The slopes are worked out once, and the returned function reuses them on each call. The points
  // must be in rising order of x with no x twice, since the segments divide by the difference.
  const m = tangents(points)
  const [first, last] = [points[0], points[points.length - 1]]
  return x => {
    // Besides holding the line flat outside the data, these two returns keep the search below
    // inside the array: past them x is less than the last point's, so points[i + 1] exists.
    if (x <= first[0]) return first[1]
    if (x >= last[0]) return last[1]
    let i = 0
    while (x > points[i + 1][0]) i++
    const [[x0, y0], [x1, y1]] = [points[i], points[i + 1]]
    const h = x1 - x0
    // u runs from 0 to 1 across the segment. The slopes are per unit of x, so the formula
    // multiplies them by h. At u = 0 it gives y0 and at u = 1 it gives y1, so neighbouring
    // segments join.
    const u = (x - x0) / h
    const [u2, u3] = [u * u, u * u * u]
    return (2 * u3 - 3 * u2 + 1) * y0 + (u3 - 2 * u2 + u) * h * m[i] + (3 * u2 - 2 * u3) * y1 + (u3 - u2) * h * m[i + 1]
  }
}

function tangents(points: readonly Point[]): number[] {
  // Entry i is the slope from point i to point i + 1, so there is one fewer than there are points.
  // At least two points are needed.
  const secants = points.slice(1).map(([x, y], i) => (y - points[i][1]) / (x - points[i][0]))
  const m = points.map((_, i) => {
    // The first and last points have a neighbour on one side, and its slope serves for both.
    const [before, after] = [secants[i - 1] ?? secants[i], secants[i] ?? secants[i - 1]]
    // Where the slope changes sign the point is a peak or a dip and gets a level tangent. China
    // rises to 1.4264 in 2021 and falls after it, so the curve's top stays exactly on that point
    // instead of swelling past it.
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  for (const [i, secant] of secants.entries()) {
    // Beside a flat stretch both tangents are 0 already.
    const steepness = secant === 0 ? 0 : Math.hypot(m[i] / secant, m[i + 1] / secant)
    // Up to this limit the segment cannot overshoot. Tangents of 4 and 3 times the secant give a
    // steepness of 5, and the factor 3 / 5 brings them down to 2.4 and 1.8 times.
    if (steepness <= 3) continue
    m[i] *= 3 / steepness
    // This also changes the tangent that the next segment starts from. The factor is below 1, so a
    // later pass can only flatten a tangent further and does not undo the limit on the segment
    // before.
    m[i + 1] *= 3 / steepness
  }
  return m
}

/** Where a curve that starts above another meets it, between `lo` and `hi`. */
function crossing(above: Curve, below: Curve, lo: number, hi: number): number {
  // Each round halves the interval, so after 40 the nine years searched below have shrunk far
  // under a second. The first curve must lead at `lo` and trail at `hi`, with one crossing
  // between; otherwise the result is merely some point of the range.
  for (let round = 0; round < 40; round++) {
    const middle = (lo + hi) / 2
    if (above(middle) > below(middle)) lo = middle
    else hi = middle
  }
  return (lo + hi) / 2
}

/**
 * The three tables are read by position: a year added here needs a value at the same place in
 * CHINA and INDIA. The years lie close together from 2018 to 2025, where the two lines meet, and
 * ten years apart elsewhere for the most part.
 */
const CI_YEARS = [
  1950, 1960, 1970, 1980, 1990, 2000, 2010, 2015, 2018, 2019, 2020, 2021, 2022, 2023, 2024, 2025, 2030, 2040, 2050,
  2060, 2070, 2080, 2090, 2100,
]
/**
 * In billions, as the axis and its tick labels expect.
 */
const CHINA = [
  0.544, 0.6548, 0.8233, 0.9832, 1.1536, 1.2696, 1.3516, 1.3961, 1.419, 1.4235, 1.4261, 1.4264, 1.4252, 1.4226, 1.4193,
  1.4161, 1.3982, 1.3428, 1.2603, 1.1351, 0.9988, 0.8703, 0.7449, 0.6334,
]
const INDIA = [
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: a population, not the root of 2
  0.3463, 0.436, 0.5459, 0.6874, 0.865, 1.0579, 1.2435, 1.328, 1.3747, 1.389, 1.4026, 1.4142, 1.4254, 1.4381, 1.4509,
  1.4639, 1.5251, 1.6226, 1.6796, 1.701, 1.6892, 1.6455, 1.5803, 1.5053,
]
/**
 * Both calls carry the mark because a bundler that drops an unused curve would otherwise have to
 * keep the inner call.
 */
const chinaAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(CI_YEARS, CHINA))
const indiaAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(CI_YEARS, INDIA))

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio makes the whole picture fit, and the spare room is split evenly. A frame of
  // 1080 × 1920 gives 0.5625, a picture 607.5 high and 656.25 pixels above it. The offsets count
  // from the top left corner, hence the transform origin of 0 0.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
  const type = { fontFamily: input.fonts.text, fontVariantNumeric: "tabular-nums" }
  // The outer box fills the frame with the background, so bands beside a scaled picture share its
  // colour. The inner one clips to the stage, and Finish comes last in it to lie over the
  // children.
  return (
    <div style={{ position: "absolute", inset: 0, ...type, background: c.bg, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {children}
        <Finish c={c} vignette={vignette} />
      </div>
    </div>
  )
}

/**
 * The view box equals the stage, so coordinates inside are stage pixels. `style` is spread last
 * and can override the rest.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * Stage passes `vignette` on even when it was not given; the undefined value then picks up the
 * default here.
 */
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

// Charts

/** The ranges of the data that are shown, and the box on the stage that shows them. */
type Axis = Record<"x0" | "x1" | "y0" | "y1" | "left" | "right" | "top" | "bottom", number>

/**
 * With the axis below, the year 2000 is a third of the way from 200 to 1560, at about 653.
 */
const X = (a: Axis, v: number) => mix(a.left, a.right, (v - a.x0) / (a.x1 - a.x0))
/**
 * Runs from bottom to top because y grows downwards in SVG. The middle of the range, 1.025, lands
 * at 540.
 */
const Y = (a: Axis, v: number) => mix(a.bottom, a.top, (v - a.y0) / (a.y1 - a.y0))

/** The place on the stage of a curve's value at x. */
const on = (a: Axis, f: Curve, x: number) => ({ x: X(a, x), y: Y(a, f(x)) })

function pointText(a: Axis, f: Curve, x: number): string {
  return `${X(a, x).toFixed(1)},${Y(a, f(x)).toFixed(1)}`
}

function linePath(a: Axis, f: Curve, from: number, to: number, step = 0.5): string {
  // A line that has not started yields an empty path, so nothing shows until its end year moves
  // past its first.
  if (to <= from) return ""
  const xs: number[] = []
  for (let x = from; x < to; x += step) xs.push(x)
  // The exact end is added after the regular samples, so the tip advances smoothly instead of
  // jumping by half years. From 1950 to 1951.2 the points are 1950, 1950.5, 1951 and 1951.2.
  return `M${[...xs, to].map(x => pointText(a, f, x)).join("L")}`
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

function Axes({ a, xticks, yticks, xlabel = String, ylabel = String, p = 1, c, font, zero = false }: AxesProps) {
  // The grid lines reach the right edge at p of about 0.71, while the group is still fading in.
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

type CalloutProps = {
  x: number
  y: number
  title: string
  sub?: string
  color: string
  /**
   * Raw progress: it may be below 0 or above 1, since the component limits it itself.
   */
  p: number
  c: Pal
  font: string
  side?: "left" | "right"
  /** Below 0 the label stands above the point. */
  dy?: number
  size?: number
}

/** A label pinned to a point of the data. */
function Callout({ x, y, title, sub, color, p, c, font, side = "right", dy = -70, size = 40 }: CalloutProps) {
  if (p <= 0) return null
  const k = out3(p)
  // The dashed line grows out of the point and carries the text with it. With dy = -100 and p =
  // 0.5 the tip is already 87.5 pixels up.
  const tip = y + dy * k
  const beside =
    side === "right" ? ({ x: x + 22, textAnchor: "start" } as const) : ({ x: x - 22, textAnchor: "end" } as const)
  // Fully opaque at p = 0.4, while the ring still shrinks from a radius of 18 to 8 around the
  // point.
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
function heading(props: SceneInput): Heading {
  return { kicker: txt(props, "kicker"), title: txt(props, "title"), note: txt(props, "note") }
}

/** Stands on the left, or between `x` and the same distance from the right edge. Long texts wrap within `width`. */
function Header({ kicker, title, note, c, font, p = 1, x = 120, y = 56, align = "left", width }: HeaderProps) {
  // The text is opaque at p = 0.625 but goes on rising to its place until p = 1.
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
function Source({ text, c, font, p = 1, x = 120, y = 866 }: { text: string } & BlockProps) {
  if (!text) return null
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  // The text stays on one line, and whatever runs past the right margin is cut off by the box.
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

// The girl of the eighth billion, who grows up along the charts

/** 15 November 2022. */
const BORN = 2022.87

const HAIR = "#b0673b"

type PersonProps = {
  /** Where she stands. */
  x: number
  /**
   * The ground under her feet. The figure is drawn upwards from it, into negative y.
   */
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
function Person({ x, y, age, c, dress = c.accent, size = 150, p = 1, label, isBoy = false }: PersonProps) {
  if (p <= 0) return null
  const grown = sm(age / 17)
  // A baby has a fixed height of 42; from the first birthday the height runs from about 50 to 100,
  // reached at 17. At 8 it is about 73.
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  // The head hardly changes size while the body doubles, which is what makes a small figure look
  // like a child. Its centre follows the height, so the hair ends close to the top of it.
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  // She pops up at 0.6 of her size and grows to the whole of it while p runs to 1.
  const scale = (size / 100) * mix(0.6, 1, out3(p))
  // Later shapes cover earlier ones: the hair disc leaves a rim around the face, and the fringe
  // goes on top. The label stands outside the scaled group, so its type keeps its size and its
  // height has to be converted to stage pixels.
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
  // Heights are negative, measured up from the ground. A grown woman has her neck at -78 and her
  // hem at -26, which puts the hands, three quarters of the way down, at -39.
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
function aged(props: SceneInput, year: number) {
  // Completed years, not below 0: 2030.5 is 7.63 years on and counts as 7. Before the first
  // birthday the label is empty and Person draws none.
  const age = Math.max(0, Math.floor(year - BORN))
  return { age, label: age > 0 ? fmt(txt(props, "age"), { n: age }) : "" }
}
// end of kit

const AXIS: Axis = { x0: 1950, x1: 2100, y0: 0.2, y1: 1.85, left: 200, right: 1560, top: 290, bottom: 790 }
/**
 * In the tables China leads by 0.0122 in 2021 and trails by 0.0002 in 2022, so the curves meet
 * just before 2022. It must lie before TODAY for the solid lines to run through it.
 */
const CROSS = crossing(chinaAt, indiaAt, 2015, 2024)
/** Where the estimates end and the projection begins. */
const TODAY = 2023.5

/**
 * The year of the highest value in INDIA, 1.701. The level tangent there makes it the top of the
 * curve as well; a change to the table may move it.
 */
const INDIA_TOP = 2060

/** A name stands at `nameYear`, `nameDy` from its line, once the line has reached `namedFrom`. */
const COUNTRIES = [
  { key: "china", f: chinaAt, color: CORAL, nameYear: 1970, nameDy: -44, namedFrom: 1975, anchor: "middle" },
  { key: "india", f: indiaAt, color: TEAL, nameYear: 1985, nameDy: 46, namedFrom: 1990, anchor: "start" },
] as const

/**
 * Each value drawn follows from the current time alone, so a frame can be rendered on its own and
 * in any order. The cue times come first because later beats use earlier ones as their fallback.
 */
export default function Giants(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }

  // Without the cue word the crossing comes 2.6 seconds into the first sentence, or at 2.9 if
  // there is no sentence.
  const crossAt = at(txt(props, "crossCue"), start(0, 0.3) + 2.6)
  const projectAt = at(txt(props, "projCue"), start(1, crossAt + 1) + 1)

  // The first leg ends at crossAt - 0.8, just when the second begins: for a crossing at 2.9 they
  // run from 0.2 to 2.1 and from 2.1 to 3.1. The minimum of one second keeps an early cue from
  // giving a zero or negative duration.
  let year = glide(1950, 2016, t, 0.2, Math.max(1, crossAt - 1))
  year = glide(year, TODAY, t, crossAt - 0.8, 1)
  // Equals TODAY until the projection starts, which leaves the dashed paths empty. The dashes
  // begin where the solid lines stop.
  const projected = glide(TODAY, 2100, t, projectAt - 0.3, 1.8)

  const childAt = at(txt(props, "childCue"), crossAt - 1)
  const topAt = at(txt(props, "topCue"), projectAt + 3)
  // She waits at her birth on the axis from childAt, sets off with the projection and reaches
  // India's peak as its label appears. An early topAt still leaves her one second for the walk.
  const childYear = glide(BORN, INDIA_TOP, t, projectAt, Math.max(1, topAt - projectAt))

  const axes = sm((t - 0.1) / 0.6)
  const lit = sm((t - crossAt) / 0.3)
  // Zero before the crossing through `lit`, then a flash that fades: a second later about 0.17 of
  // it is left.
  const pulse = Math.exp(-1.8 * Math.max(0, t - crossAt)) * lit
  // Either curve would do here, since both have the same value at CROSS.
  const { x, y } = on(AXIS, chinaAt, CROSS)

  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <Header {...heading(props)} {...look} p={(t - 0.1) / 0.7} />
      <Svg>
        <Axes
          a={AXIS}
          xticks={[1950, 2000, 2050, 2100]}
          yticks={[0.4, 0.8, 1.2, 1.6]}
          ylabel={inUnit(txt(props, "yUnit"))}
          p={axes}
          {...look}
        />
        <g fill="none" strokeWidth={5}>
          {COUNTRIES.map(({ key, f, color }) => (
            <path key={key} d={linePath(AXIS, f, 1950, year)} stroke={color} />
          ))}
        </g>
        <g fill="none" strokeWidth={4.5} strokeDasharray="10 9">
          {COUNTRIES.map(({ key, f, color }) => (
            <path key={key} d={linePath(AXIS, f, TODAY, projected)} stroke={color} />
          ))}
        </g>
        <g opacity={lit}>
          <circle cx={x} cy={y} r={60 + 80 * (1 - pulse)} fill={GOLD} opacity={0.12 * pulse} />
          <circle cx={x} cy={y} r={34} fill={alpha(GOLD, 0.18)} />
          <circle cx={x} cy={y} r={12} fill={GOLD} />
        </g>
        <Callout
          x={x}
          y={y}
          title={txt(props, "cross")}
          sub={txt(props, "crossNote")}
          color={GOLD}
          p={(t - crossAt - 0.15) / 0.5}
          side="left"
          dy={-100}
          size={38}
          {...look}
        />
        {COUNTRIES.map(({ key, f, color, nameYear, nameDy, namedFrom, anchor }) => (
          <g key={key} fill={color}>
            <text
              x={X(AXIS, nameYear)}
              y={Y(AXIS, f(nameYear)) + nameDy}
              textAnchor={anchor}
              fontSize={30}
              fontWeight={800}
              opacity={sm((year - namedFrom) / 6)}
            >
              {txt(props, key)}
            </text>
            <text x={AXIS.right + 16} y={Y(AXIS, f(2100)) + 10} fontSize={SMALL} opacity={sm((projected - 2094) / 5)}>
              {txt(props, `${key}End`)}
            </text>
          </g>
        ))}
        <Callout
          {...on(AXIS, indiaAt, INDIA_TOP)}
          title={txt(props, "top")}
          color={TEAL}
          p={(t - topAt) / 0.5}
          dy={-30}
          size={32}
          {...look}
        />
        <Person
          x={X(AXIS, childYear)}
          y={AXIS.bottom}
          {...aged(props, childYear)}
          p={(t - childAt) / 0.4}
          size={190}
          c={look.c}
        />
      </Svg>
      <Source text={txt(props, "source")} {...look} p={axes} />
    </Stage>
  )
}
