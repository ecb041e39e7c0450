// Will it keep growing? The median projection runs to its peak in 2084, then a band shows how uncertain that is.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "往后", maxLength: 24, help: "标题上方的小字" },
    title: { label: "图表标题", type: "text", default: "人口会一直变多吗？", maxLength: 40, help: "写在画面左上角" },
    note: {
      label: "图表说明",
      type: "text",
      default: "世界人口，单位：亿；虚线是联合国中位预测，色带是 95% 预测区间",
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
    peakCue: { label: "峰值卡点词", type: "text", default: "见顶", maxLength: 24, help: "说到它时虚线到达峰值" },
    peak: { label: "峰值大字", type: "text", default: "约 103 亿", maxLength: 16, help: "标在 2084 年" },
    peakNote: {
      label: "峰值小字",
      type: "text",
      default: "2084 年见顶（中位预测）",
      maxLength: 32,
      help: "写在峰值大字下方",
    },
    fanCue: { label: "色带卡点词", type: "text", default: "不确定", maxLength: 24, help: "说到它时色带展开" },
    fan: { label: "色带名称", type: "text", default: "95% 预测区间", maxLength: 24, help: "写在色带旁" },
    rangeCue: {
      label: "范围卡点词",
      type: "text",
      default: "九十亿",
      maxLength: 24,
      help: "说到它时 2100 年的标尺升起",
    },
    range: { label: "范围大字", type: "text", default: "90–114 亿", maxLength: 24, help: "写在标尺旁" },
    rangeNote: {
      label: "范围小字",
      type: "text",
      default: "2100 年，95% 的概率",
      maxLength: 32,
      help: "写在范围大字下方",
    },
    odds: { label: "见顶概率", type: "text", default: "本世纪内见顶的概率：约 80%", maxLength: 48, help: "写在右上角" },
    fanNote: {
      label: "色带说明",
      type: "text",
      default: "色带的中间年份为示意，只有 2100 年的两端是公布值",
      maxLength: 72,
      help: "图表里的一行小字",
    },
    age: { label: "女孩的年龄", type: "text", default: "{n} 岁", maxLength: 16, help: "写在她头上；{n} 是岁数" },
    source: {
      label: "来源",
      type: "text",
      default: "来源：联合国《世界人口展望 2024》结果摘要。",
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
/**
 * Every coordinate below is written in this 1920 × 1080 space; only `intoFrame` knows the real
 * frame, so positions never need to be adapted to the output size.
 */
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28

/**
 * The band, its outline, its name, the odds line and the ruler share this colour, so that they
 * read as one subject. Keep it a hex value: `alpha` can thin out nothing else.
 */
const BLUE = "#86a9d6"

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

/**
 * Takes `#rgb` and `#rrggbb` only: `#86a9d6` at 0.2 becomes `rgba(134,169,214,0.2)`. A colour in
 * another notation comes back unchanged, so it is painted without the requested transparency.
 */
function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  // Three digits are doubled one by one first, `fa3` to `ffaa33`, so the shifts below always work
  // on a 24-bit number.
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: halfway through its time the value has already covered 0.875 of
 * the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp: a `p` outside 0 to 1 runs past `a` or `b`. Callers that must stay between the
 * two shape `p` with `sm`, `out3` or an easing first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  // The quotient is negative before `from` and above 1 after the end, so the value stands still
  // outside its time only if `shape` holds it to 0 and 1. `seconds` must be above 0.
  return mix(value, target, shape((t - from) / seconds))
}

/**
 * The smaller of the rise and the fall wins, so a scene shorter than `inS + outS` never becomes
 * fully opaque. With the 0.2 and 0.4 used below, opacity is 0.5 at 0.1 s and again 0.2 s before
 * the end.
 */
function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // This is a React hook, so `cues` itself has to be called unconditionally at the top of a
  // component.
  const s = useScene(props)
  // Frames become seconds here and in `t`; all timing further down is in seconds and independent
  // of the frame rate.
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // An empty phrase skips the lookup and goes straight to the fallback. Because of `??`, a word
    // spoken at second 0 still counts as found.
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string is a string and is kept, which lets a text be blanked on purpose. A missing or
  // non-text value falls back to the default in `meta`, and an unknown key to an empty text.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Tolerates a missing record, so `defaultOf` can look two levels deep and simply yield undefined
 * for a key that `meta` does not declare.
 */
const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

function fmt(template: string, values: Record<string, string | number>): string {
  // A placeholder without a value disappears instead of showing its braces. `Object.hasOwn` keeps
  // inherited names such as `toString` from being filled in.
  return template.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))
}

/** Labels a tick given in billions: in hundreds of millions before the unit, or through a template with {b}. */
function inUnit(unit: string) {
  return (billions: number) => {
    if (billions === 0) return "0"
    // For 8 billion, the unit `{b}B` gives "8B", while the default unit gives "80 亿" through the
    // line below. Two decimals are kept only in the template form.
    if (unit.includes("{")) return fmt(unit, { b: Math.round(billions * 100) / 100 })
    return `${Math.round(billions * 10)} ${unit}`
  }
}

// Curves

type Point = readonly [x: number, y: number]
type Curve = (x: number) => number

/** A smooth line through every point that never overshoots between them (Fritsch–Carlson); flat outside. */
function curve(points: readonly Point[]): Curve {
  // Slopes are worked out once per curve, not per lookup. Points must be sorted by rising x
  // without duplicates: two points at one x would divide by zero.
  const m = tangents(points)
  const [first, last] = [points[0], points[points.length - 1]]
  return x => {
    // These two exits also protect the search below, which would otherwise read past the last
    // point.
    if (x <= first[0]) return first[1]
    if (x >= last[0]) return last[1]
    let i = 0
    // Stops at the stretch that contains x. An x lying exactly on a point falls at the end of the
    // stretch before it, where `u` is 1 and the result is that point's own y.
    while (x > points[i + 1][0]) i++
    const [[x0, y0], [x1, y1]] = [points[i], points[i + 1]]
    const h = x1 - x0
    const u = (x - x0) / h
    const [u2, u3] = [u * u, u * u * u]
    // Cubic Hermite form: at `u` = 0 only `y0` is left and at `u` = 1 only `y1`, so the curve
    // passes through the data. At the middle the weights are 0.5, 0.125, 0.5 and -0.125. Slopes
    // are per year while `u` runs from 0 to 1, hence the factor `h`.
    return (2 * u3 - 3 * u2 + 1) * y0 + (u3 - 2 * u2 + u) * h * m[i] + (3 * u2 - 2 * u3) * y1 + (u3 - u2) * h * m[i + 1]
  }
}

function tangents(points: readonly Point[]): number[] {
  // Secant `i` is the slope between points `i` and `i + 1`, so there is one fewer than there are
  // points.
  const secants = points.slice(1).map(([x, y], i) => (y - points[i][1]) / (x - points[i][0]))
  const m = points.map((_, i) => {
    // The first and last point have a neighbour on one side only; the existing secant is used for
    // both sides and becomes their tangent.
    const [before, after] = [secants[i - 1] ?? secants[i], secants[i] ?? secants[i - 1]]
    // Where the data turn or lie flat the tangent is level. At 2084 the slope changes from 0.0015
    // to about -0.0028, so the curve tops out exactly there, at 10.289.
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  // Tangents are corrected in place from left to right, so a stretch may meet a left tangent that
  // the stretch before has already reduced. Reducing never undoes the earlier stretch's limit.
  for (const [i, secant] of secants.entries()) {
    // Beside a flat stretch both tangents are 0 already.
    const steepness = secant === 0 ? 0 : Math.hypot(m[i] / secant, m[i + 1] / secant)
    // Within a radius of 3 the curve cannot overshoot. From 2080 to 2084 the secant is 0.0015 and
    // the left tangent 0.00545, a steepness of about 3.63, so that tangent is cut to 0.0045.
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

/**
 * Built once when the module loads. The annotation tells a bundler that the call has no side
 * effects and may be dropped if the result is unused.
 */
const worldAt = /* @__PURE__ */ curve(WORLD)

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture visible, and the spare room is split evenly. A 1080
  // × 1920 frame gives 0.5625, a picture 607.5 high and 656.25 free above and below.
  const fit = Math.min(width / W, height / H)
  // The order matters: with the origin at the top left, the picture is scaled first and then moved
  // by an offset counted in frame pixels. Swapped, the offset would be scaled too.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
  // Digits of equal width keep numbers from shifting sideways when they change from frame to
  // frame.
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

/**
 * The view box uses the stage's own units, so SVG shapes and absolutely placed HTML share one set
 * of coordinates. Shapes may leave the box; `Stage` clips them at the edge of the picture.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

function Finish({ c, vignette = 0.35 }: { c: Pal; vignette?: number }) {
  const glow = `radial-gradient(ellipse at 50% 38%, ${alpha(c.ink, 0.045)} 0%, transparent 55%)`
  // Clear up to 52% of the way from the centre to the corners, then darkening to the full
  // `vignette` strength there.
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
 * The year 2024 lands at 200 + 1300 × 74 / 150, about 841. Values outside the axis range are
 * placed outside the box, not held at its edge.
 */
const X = (a: Axis, v: number) => mix(a.left, a.right, (v - a.x0) / (a.x1 - a.x0))
/**
 * Starts from `bottom` because SVG's y grows downwards: with the axis below, 2 billion sits at 790
 * and 12.2 billion at 290.
 */
const Y = (a: Axis, v: number) => mix(a.bottom, a.top, (v - a.y0) / (a.y1 - a.y0))

/** The place on the stage of a curve's value at x. */
const on = (a: Axis, f: Curve, x: number) => ({ x: X(a, x), y: Y(a, f(x)) })

function pointText(a: Axis, f: Curve, x: number): string {
  return `${X(a, x).toFixed(1)},${Y(a, f(x)).toFixed(1)}`
}

function linePath(a: Axis, f: Curve, from: number, to: number, step = 0.5): string {
  // Before the line has started to move there is no path at all, rather than a single dot.
  if (to <= from) return ""
  const xs: number[] = []
  for (let x = from; x < to; x += step) xs.push(x)
  // The exact end is added after the regular steps, so the tip grows smoothly and meets the
  // `Head`. From 2024 to 2025.2 the places are 2024, 2024.5, 2025 and 2025.2.
  return `M${[...xs, to].map(x => pointText(a, f, x)).join("L")}`
}

/** The closed outline of what lies between two curves, over the given places. */
function bandPath(a: Axis, upper: Curve, lower: Curve, xs: readonly number[]): string {
  const there = xs.map(x => pointText(a, upper, x))
  // The lower edge is walked backwards, so the outline runs round the band; in forward order it
  // would cross itself.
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

function Axes({ a, xticks, yticks, xlabel = String, ylabel = String, p = 1, c, font, zero = false }: AxesProps) {
  // The grid lines reach the right edge at about `p` = 0.71, while the whole group is still fading
  // in. The baseline has its full length from the start.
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
function Head({ x, y, color, r = 9, glow = 1 }: HeadProps) {
  // The glow is two faint larger circles instead of a filter; `glow` dims only these, and the core
  // stays solid.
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
function Callout({ x, y, title, sub, color, p, c, font, side = "right", dy = -70, size = 40 }: CalloutProps) {
  // Nothing is drawn before the cue. `p` may run on far above 1 as the scene continues, so every
  // use below passes through `clamp` or `out3`.
  if (p <= 0) return null
  const k = out3(p)
  // The dashed leader grows out of the data point and carries the label along, since both texts
  // are placed relative to `tip`.
  const tip = y + dy * k
  // The anchor follows the side, so longer text grows away from the leader instead of across it.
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
function heading(props: SceneInput): Heading {
  return { kicker: txt(props, "kicker"), title: txt(props, "title"), note: txt(props, "note") }
}

/** Stands on the left, or between `x` and the same distance from the right edge. Long texts wrap within `width`. */
function Header({ kicker, title, note, c, font, p = 1, x = 120, y = 56, align = "left", width }: HeaderProps) {
  // `p` may lie outside 0 to 1 here, as both shapes clamp it. The block is opaque at `p` = 0.625
  // and slides up the rest of its 18 px after that.
  const arrival = { opacity: sm(1.6 * p), transform: `translateY(${(1 - out3(p)) * 18}px)` }
  // Without a `width` the box has equal margins on both sides, so centred text sits in the middle
  // of the stage. With one, `right` is left out because the width already decides where the box
  // ends.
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
  // The text never wraps, so an overlong source is cut off at 80 px from the right edge instead of
  // running into a second line.
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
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
   * The ground under her feet. The figure is drawn upwards from there, so the heights inside the
   * group are negative.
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
  // A baby is 42 units high, a one-year-old about 50, and from 17 on she has the full 100.
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  // The head hardly changes its radius while the height doubles, which is what makes the small
  // figure look like a child.
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  // `size` 190 draws a grown figure 190 px high. She appears at 60% of that and swells to full
  // size; the label is outside the scaled group and keeps its type size.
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
  // For a grown woman of 100 units the neck is at -78 and the hem at -26; the hands, three
  // quarters of the way down, come to -39. The dress is drawn after the limbs and hides where they
  // join.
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
  // Drawn before the face, so the parts that reach behind the head are covered by it.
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
  // Counts completed years: 1 in 2024, 61 in 2084 and 77 in 2100. Years before her birth give 0,
  // which draws the baby and leaves the label empty.
  const age = Math.max(0, Math.floor(year - BORN))
  return { age, label: age > 0 ? fmt(txt(props, "age"), { n: age }) : "" }
}
// end of kit

const AXIS: Axis = { x0: 1950, x1: 2100, y0: 2, y1: 12.2, left: 200, right: 1500, top: 290, bottom: 790 }
/**
 * Here the solid line hands over to the dashed one and the band has zero width. The value is
 * itself a point of `WORLD`.
 */
const TODAY = 2024
/**
 * Must agree with the highest point of `WORLD`, because the callout is pinned to the curve at this
 * year rather than to a maximum it looks up.
 */
const PEAK_YEAR = 2084

/** The 95 % prediction interval for 2100, as published. The years before are an illustration. */
const LO_2100 = 9
const HI_2100 = 11.4

/**
 * Runs from 0 in 2024 to 1 in 2100, 76 years later; halfway, in 2062, it is only about 0.35, so
 * the band opens slowly and then faster. The clamp also matters for earlier years, as a negative
 * number to the power 1.5 is NaN.
 */
const widen = (year: number) => clamp((year - TODAY) / 76) ** 1.5
/**
 * Scaling the gap of 2100 makes the band end exactly on the interval: 10.18 - 1.18 gives 9 below
 * and 10.18 + 1.22 gives 11.4 above. The two sides are therefore not quite symmetrical.
 */
const lo = (year: number) => worldAt(year) - (worldAt(2100) - LO_2100) * widen(year)
const hi = (year: number) => worldAt(year) + (HI_2100 - worldAt(2100)) * widen(year)

export default function Peak(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  // Each fallback builds on the beat before it, so the order holds without any narration: the peak
  // comes at 4.3 s, the band at 7.9 s and the range at 10.9 s.
  const peakAt = at(txt(props, "peakCue"), end(0, start(0, 0.3) + 6) - 2)
  const fanAt = at(txt(props, "fanCue"), start(1, peakAt + 3) + 0.6)
  const rangeAt = at(txt(props, "rangeCue"), fanAt + 3)

  const estimated = glide(1950, TODAY, t, 0.15, 1.2)
  // Starts just before the solid line arrives at 1.35 s, so the drawing does not pause. The
  // minimum of one second keeps the duration positive even when the peak word is spoken very
  // early.
  let projected = glide(TODAY, PEAK_YEAR, t, 1.3, Math.max(1, peakAt - 1.3))
  // The second leg starts from wherever the first one stands, so the line cannot jump if the two
  // overlap. With the peak at 4.3 s it rests there briefly and reaches 2100 at 5.9 s.
  projected = glide(projected, 2100, t, peakAt + 0.2, 1.4)

  // She is there for the peak, and walks on to the end of the century with the range.
  const childYear = glide(Math.min(projected, PEAK_YEAR), 2100, t, rangeAt - 1.5, 1.5)

  const axes = sm((t - 0.1) / 0.6)
  // This one progress value opens the band and also times the explanatory note, which appears over
  // its last fifth.
  const fan = easeInOut((t - fanAt) / 1.6)

  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.2, 0.4)}>
      <Header {...heading(props)} {...look} p={(t - 0.1) / 0.7} align="center" />
      <div
        style={{
          position: "absolute",
          right: 140,
          top: 236,
          fontSize: SMALL,
          color: BLUE,
          opacity: sm((t - fanAt - 1.4) / 0.5),
        }}
      >
        {txt(props, "odds")}
      </div>
      <Svg>
        <Axes
          a={AXIS}
          xticks={[1950, 2000, 2050, 2100]}
          yticks={[2, 4, 6, 8, 10, 12]}
          ylabel={inUnit(txt(props, "yUnit"))}
          p={axes}
          {...look}
        />
        <Fan p={fan} name={txt(props, "fan")} />
        <g fill="none" stroke={c.accent}>
          <path d={linePath(AXIS, worldAt, 1950, estimated, 1)} strokeWidth={5} />
          <path d={linePath(AXIS, worldAt, TODAY, projected)} strokeWidth={4.5} strokeDasharray="10 9" />
        </g>
        <Head {...on(AXIS, worldAt, projected > TODAY + 0.2 ? projected : estimated)} color={c.accent} r={7} />
        <Callout
          {...on(AXIS, worldAt, PEAK_YEAR)}
          title={txt(props, "peak")}
          sub={txt(props, "peakNote")}
          color={c.accent}
          p={(t - peakAt) / 0.5}
          side="left"
          dy={-90}
          size={44}
          {...look}
        />
        <Ruler p={out3((t - rangeAt) / 0.5)} range={txt(props, "range")} note={txt(props, "rangeNote")} c={c} />
        <text x={X(AXIS, TODAY) + 60} y={Y(AXIS, 7.4)} fontSize={SMALL} fill={c.muted} opacity={sm((fan - 0.8) / 0.2)}>
          {txt(props, "fanNote")}
        </text>
        <Person
          x={X(AXIS, childYear)}
          y={AXIS.bottom}
          {...aged(props, childYear)}
          p={(t - 1.2) / 0.4}
          size={190}
          c={c}
        />
      </Svg>
      <Source text={txt(props, "source")} {...look} p={axes} />
    </Stage>
  )
}

function Fan({ p, name }: { p: number; name: string }) {
  const reach = mix(TODAY, 2100, p)
  // Waits until the band spans more than a year, as a single year has no area to fill.
  if (reach <= TODAY + 1) return null
  // Whole years only, so the edge advances year by year; at `p` = 1 there are 77 entries, 2024 to
  // 2100 inclusive.
  const years = Array.from({ length: Math.floor(reach - TODAY) + 1 }, (_, i) => TODAY + i)
  return (
    <>
      <path d={bandPath(AXIS, hi, lo, years)} fill={alpha(BLUE, 0.2)} stroke={alpha(BLUE, 0.45)} strokeWidth={1.5} />
      {p > 0.6 && (
        <text
          x={X(AXIS, 2070)}
          y={Y(AXIS, lo(2070)) + 34}
          textAnchor="middle"
          fontSize={SMALL}
          fill={BLUE}
          opacity={sm((p - 0.6) / 0.3)}
        >
          {name}
        </text>
      )}
    </>
  )
}

/** The range of 2100, beside the chart's right edge. */
function Ruler({ p, range, note, c }: { p: number; range: string; note: string; c: Pal }) {
  const x = AXIS.right + 20
  // 10.2 is the middle of 9 and 11.4 and centres the two texts on the ruler. `low` is the larger
  // y, so the bar grows upwards from the lower end.
  const [low, high, middle] = [LO_2100, HI_2100, 10.2].map(billions => Y(AXIS, billions))
  return (
    <g opacity={p}>
      <g stroke={BLUE} strokeWidth={4}>
        <line x1={x} x2={x} y1={low} y2={mix(low, high, p)} />
        <line x1={x - 10} x2={x + 10} y1={low} y2={low} />
        <line x1={x - 10} x2={x + 10} y1={high} y2={high} opacity={p} />
      </g>
      <text x={x + 28} y={middle - 4} fontSize={40} fontWeight={800} fill={BLUE}>
        {range}
      </text>
      <text x={x + 28} y={middle + 36} fontSize={SMALL} fill={c.muted}>
        {note}
      </text>
    </g>
  )
}
