// The world grows old: people under 18 and people of 65 and over from 1950 to 2100, and where the two lines cross.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "正在变老", maxLength: 24, help: "标题上方的小字" },
    title: { label: "图表标题", type: "text", default: "老人将多过孩子", maxLength: 40, help: "写在画面左上角" },
    note: {
      label: "图表说明",
      type: "text",
      default: "单位：亿人；2024 年以后的虚线是联合国中位预测",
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
    kids: { label: "孩子线名", type: "text", default: "18 岁以下（估算）", maxLength: 24, help: "写在线的下方" },
    old: { label: "老人线名", type: "text", default: "65 岁及以上", maxLength: 24, help: "写在线的上方" },
    cards: {
      label: "数字卡",
      type: "list",
      default: [
        { title: "3.3 → 2.25", sub: "每名女性平均生育的孩子数，1990 年与 2024 年", cue: "生得少" },
        { title: "73.3 岁", sub: "全球出生时预期寿命，2024 年", cue: "活得更久" },
      ],
      min: 2,
      max: 2,
      maxLength: 48,
      item: [
        { key: "title", label: "大字" },
        { key: "sub", label: "小字" },
        { key: "cue", label: "卡点词" },
      ],
      help: "右侧的两张卡，各在说到自己的卡点词时滑入",
    },
    crossCue: { label: "交叉卡点词", type: "text", default: "多过", maxLength: 24, help: "说到它时标出交叉点" },
    cross: { label: "交叉大字", type: "text", default: "2070 年代末", maxLength: 24, help: "标在交叉点上方" },
    crossNote: {
      label: "交叉小字",
      type: "text",
      default: "65 岁及以上约 22 亿人，多过 18 岁以下",
      maxLength: 56,
      help: "写在交叉大字下方",
    },
    age: { label: "女孩的年龄", type: "text", default: "{n} 岁", maxLength: 16, help: "写在她头上；{n} 是岁数" },
    source: {
      label: "来源",
      type: "text",
      default:
        "来源：联合国《世界人口展望 2024》要点 3、5、8 及分年龄组数据；18 岁以下 = 15 岁以下 + 15–24 岁的十分之三（估算）。",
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
 * Coordinates in the scene are written for this 1920 × 1080 stage. A change here moves nothing by
 * itself: AXIS, the cards and the texts carry their own pixel numbers.
 */
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28

/**
 * Fixed, so the line of the old and the second card keep this colour whatever theme the work uses.
 */
const BLUE = "#86a9d6"

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

/**
 * Gives a hex colour an opacity. Only "#" with 3 or 6 hex digits is converted; another notation
 * comes back as it went in, without `a` applied.
 */
function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  // Short notation is doubled digit by digit first, so "#abc" is read as "aabbcc" and both forms
  // become one 24-bit number.
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  // Each shift and mask takes 8 bits: "#86a9d6" with 0.5 becomes rgba(134,169,214,0.5).
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: halfway through the time it already gives 0.875.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Not bounded: p = 1.5 between 10 and 20 gives 25. Callers that need a value to stop at its ends
 * must shape p first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  // The progress passed to `shape` is negative before `from` and above 1 after the stage, so
  // `shape` has to hold its ends for the value to rest there. `seconds` must be above 0.
  return mix(value, target, shape((t - from) / seconds))
}

/**
 * Takes the smaller of the two ramps, so a scene shorter than both together never becomes fully
 * opaque but still starts and ends at 0.
 */
function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // Called as a hook, so `cues` belongs in the body of a component, outside conditions and loops.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    // Sentences count from 0. `??` keeps a real start of 0 seconds, which `||` would replace by
    // the fallback.
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // An empty phrase is not searched for and goes straight to the fallback. `occurrence` counts
    // from 0 and picks one of several places where the phrase is spoken.
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value, so a text can be blanked on purpose. The default steps in
  // only when the parameter is missing or is not a string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): unknown[] {
  // The first real array wins, even an empty one. The final [] keeps callers able to slice and
  // index when neither source is a list.
  return [params[key], defaultOf(key)].find(Array.isArray) ?? []
}

/** One field of a list's record, as text. */
const textOf = (item: unknown, key: string) => String(fieldOf(item, key) ?? "")

/**
 * Yields undefined for a null record or an absent key, which lets the lookups in `defaultOf` and
 * `textOf` chain without checks of their own.
 */
const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

/**
 * Fills "{n} 岁" with n = 12 as "12 岁". A placeholder without a value disappears, and Object.hasOwn
 * keeps inherited names such as {toString} from being filled in.
 */
function fmt(template: string, values: Record<string, string | number>): string {
  return template.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))
}

/** Labels a tick given in billions: in hundreds of millions before the unit, or through a template with {b}. */
function inUnit(unit: string) {
  // Returns the function that Axes calls for each tick, with the unit already bound.
  return (billions: number) => {
    if (billions === 0) return "0"
    // A single "{" switches to the template, where the number stays in billions, rounded to two
    // decimals.
    if (unit.includes("{")) return fmt(unit, { b: Math.round(billions * 100) / 100 })
    // One billion is ten of 亿, so the tick 1.5 reads "15 亿".
    return `${Math.round(billions * 10)} ${unit}`
  }
}

// Curves

type Point = readonly [x: number, y: number]
/**
 * Here x is a year and the result is a number of people in billions.
 */
type Curve = (x: number) => number

/**
 * Pairs by position, so `ys` needs a value for each x; a shorter list would put undefined into the
 * points.
 */
const zip = (xs: readonly number[], ys: readonly number[]) => xs.map((x, i): Point => [x, ys[i]])

/** A smooth line through every point that never overshoots between them (Fritsch–Carlson); flat outside. */
function curve(points: readonly Point[]): Curve {
  // The slopes are worked out once and kept by the returned function, which then runs cheaply for
  // the many samples of each frame. It needs at least two points, with x strictly rising.
  const m = tangents(points)
  const [first, last] = [points[0], points[points.length - 1]]
  return x => {
    // These two exits also protect the search below: with x strictly inside the range, the loop
    // stops before it runs past the last point.
    if (x <= first[0]) return first[1]
    if (x >= last[0]) return last[1]
    let i = 0
    while (x > points[i + 1][0]) i++
    const [[x0, y0], [x1, y1]] = [points[i], points[i + 1]]
    const h = x1 - x0
    // The position within the segment, from 0 to 1. For 2026, between the points 2024 and 2030, h
    // is 6 and u is 1/3.
    const u = (x - x0) / h
    const [u2, u3] = [u * u, u * u * u]
    // Cubic Hermite form: two weights for the end heights and two for the end slopes. At u = 1/3
    // the heights weigh 20/27 and 7/27. The slopes are per year, so they are multiplied by h to
    // suit u.
    return (2 * u3 - 3 * u2 + 1) * y0 + (u3 - 2 * u2 + u) * h * m[i] + (3 * u2 - 2 * u3) * y1 + (u3 - u2) * h * m[i + 1]
  }
}

/**
 * Finds the slope of the curve at each point in two passes: average the neighbouring secants, then
 * shrink the slopes that would make a segment overshoot.
 */
function tangents(points: readonly Point[]): number[] {
  // After slice(1) the index i names the point before, so secants[i] joins points[i] to points[i +
  // 1] and there is one secant fewer than points.
  const secants = points.slice(1).map(([x, y], i) => (y - points[i][1]) / (x - points[i][0]))
  const m = points.map((_, i) => {
    // The first and last points have one neighbour only, whose secant then serves for both sides.
    const [before, after] = [secants[i - 1] ?? secants[i], secants[i] ?? secants[i - 1]]
    // A sign change marks a peak or a dip, and a slope of 0 there keeps the curve from passing
    // beyond the point. The line of the children has one at 2020, between 2.2844 and 2.398.
    // Otherwise the mean is used: 0.0240 and 0.0288 give the old about 0.0264 at 2024.
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  for (const [i, secant] of secants.entries()) {
    // Beside a flat stretch both tangents are 0 already.
    const steepness = secant === 0 ? 0 : Math.hypot(m[i] / secant, m[i + 1] / secant)
    // A segment stays monotone while its two slopes, measured against the secant, lie within a
    // circle of radius 3. Ratios of 4 and 3 have length 5, so both are multiplied by 0.6 and
    // become 2.4 and 1.8.
    if (steepness <= 3) continue
    m[i] *= 3 / steepness
    // This changes a slope that the next round reads again. The factor is below 1, so it cannot
    // push the segment before back over the limit.
    m[i + 1] *= 3 / steepness
  }
  return m
}

/** Where a curve that starts above another meets it, between `lo` and `hi`. */
function crossing(above: Curve, below: Curve, lo: number, hi: number): number {
  // Bisection: 40 halvings shrink a span of 15 years to far less than a pixel. `above` must be
  // higher at `lo` and lower at `hi`, with one crossing between them. If the curves do not meet,
  // the result is simply one end of the range.
  for (let round = 0; round < 40; round++) {
    const middle = (lo + hi) / 2
    if (above(middle) > below(middle)) lo = middle
    else hi = middle
  }
  return (lo + hi) / 2
}

/**
 * Shared by both lists below, which must keep the same length and order: index 6 is 2024, with
 * 0.8329 billion old and 2.398 billion young. The steps are uneven, which the curve allows, but
 * the years have to rise.
 */
const AGE_YEARS = [1950, 1970, 1990, 2000, 2010, 2020, 2024, 2030, 2040, 2050, 2060, 2070, 2075, 2080, 2090, 2100]
/** Aged 65 and over. */
const OLD = [
  0.1263, 0.195, 0.3236, 0.4217, 0.5321, 0.7368, 0.8329, 1.0059, 1.3134, 1.5754, 1.8473, 2.0315, 2.1348, 2.2427, 2.3575,
  2.4173,
]
/** Under 18, estimated: all under 15 and three tenths of those from 15 to 24. */
const KIDS = [
  1.0048, 1.5944, 2.0607, 2.204, 2.2844, 2.4048, 2.398, 2.3613, 2.3381, 2.3538, 2.3135, 2.2512, 2.2257, 2.1989, 2.1254,
  2.0367,
]
/**
 * Built once when the module loads, so `zip` and the lists must stand above it. The PURE marks let
 * a bundler drop the call if its result is not used.
 */
const kidsAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(AGE_YEARS, KIDS))
const oldAt = /* @__PURE__ */ curve(/* @__PURE__ */ zip(AGE_YEARS, OLD))

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture visible and leaves bars on the other axis.
  const fit = Math.min(width / W, height / H)
  // Half of the spare room goes on each side. A frame of 1080 × 1920 has fit 0.5625, a picture
  // 607.5 high and a shift of 656.25 downwards. The shift is in frame pixels, which holds because
  // the origin is the top left corner.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
  // Digits of equal width keep a changing number from shifting its neighbours.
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
  // Drawing may spill over the edge of the svg itself, but Stage's inner box still cuts it at the
  // picture's edge. `style` comes last and can override the placement.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * Stage passes `vignette` on even when it is undefined, and only then does 0.35 apply; an explicit
 * 0 removes the dark corners.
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
 * Year to pixels: on AXIS, 1950 lies at 800, 2024 at about 1283.5 and 2100 at 1780. Values beyond
 * the range land outside the box.
 */
const X = (a: Axis, v: number) => mix(a.left, a.right, (v - a.x0) / (a.x1 - a.x0))
/**
 * Starts from `bottom` because y grows downwards on the stage: 0 lies at 790 and 2.7 at 130.
 */
const Y = (a: Axis, v: number) => mix(a.bottom, a.top, (v - a.y0) / (a.y1 - a.y0))

/** The place on the stage of a curve's value at x. */
const on = (a: Axis, f: Curve, x: number) => ({ x: X(a, x), y: Y(a, f(x)) })

/**
 * One decimal is finer than the eye can see and keeps the path strings short.
 */
function pointText(a: Axis, f: Curve, x: number): string {
  return `${X(a, x).toFixed(1)},${Y(a, f(x)).toFixed(1)}`
}

function linePath(a: Axis, f: Curve, from: number, to: number, step = 0.5): string {
  // An empty path draws nothing. The dashed forecasts depend on this until the year has passed
  // 2024.
  if (to <= from) return ""
  const xs: number[] = []
  // Stops short of `to`, which is then added by itself, so the line ends exactly under its Head.
  // From 1950 to 1952.3 by 1, the samples are 1950, 1951, 1952 and 1952.3.
  for (let x = from; x < to; x += step) xs.push(x)
  return `M${[...xs, to].map(x => pointText(a, f, x)).join("L")}`
}

type AxesProps = {
  a: Axis
  xticks: readonly number[]
  yticks: readonly number[]
  xlabel?: (v: number) => string
  ylabel?: (v: number) => string
  /**
   * Progress from 0 to 1; it is used directly as the opacity of the whole group.
   */
  p?: number
  c: Pal
  font: string
  /** Draws the grid line of 0 more strongly. */
  zero?: boolean
}

function Axes({ a, xticks, yticks, xlabel = String, ylabel = String, p = 1, c, font, zero = false }: AxesProps) {
  // The grid lines grow to the right and are complete at p of about 0.71, before the axes have
  // fully faded in.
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
  // Both halos scale with r, so r = 6 gives rings of 19.2 and 10.8. A glow of 0 leaves just the
  // solid core.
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
  // Callers pass raw progress, negative until the beat; nothing is drawn before it.
  if (p <= 0) return null
  const k = out3(p)
  // The dashed stem grows out of the point and carries the texts with it, while the ring closes
  // from radius 18 to 8.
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
function heading(props: SceneInput): Heading {
  return { kicker: txt(props, "kicker"), title: txt(props, "title"), note: txt(props, "note") }
}

/** Stands on the left, or between `x` and the same distance from the right edge. Long texts wrap within `width`. */
function Header({ kicker, title, note, c, font, p = 1, x = 120, y = 56, align = "left", width }: HeaderProps) {
  // p may lie outside 0 to 1, because both shapes bound it. The block is opaque at p = 0.625 and
  // goes on rising to its place after that.
  const arrival = { opacity: sm(1.6 * p), transform: `translateY(${(1 - out3(p)) * 18}px)` }
  // With a width the box is fixed on the left. Without one, equal margins on both sides make
  // "center" mean the centre of the picture.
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
  // The text stays on one line, and what passes the right margin is cut off, so a long source must
  // be shortened by hand.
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
   * The ground under her feet; the figure is drawn upwards from here.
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
  // A baby has a fixed 42 units. From the first birthday the height runs from about 50 to 100 and
  // stops growing at 17; at 8 it is about 73.
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  // The feet are at 0 and up is negative, so a grown head has its centre at -87. It hardly changes
  // in size, which is what makes a child look large-headed.
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  // `size` is the height in pixels of 100 units, so 190 gives a scale of 1.9, reached from 60% of
  // it as she appears.
  const scale = (size / 100) * mix(0.6, 1, out3(p))
  // The order of drawing makes the figure: hair behind, then body and locks, then the face, then
  // the fringe over the face. The label stays outside the scaled group to keep its type size, so
  // its y repeats the height in pixels.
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
  // For a grown girl the neck is at -78 and the hem at -26, which puts the hand at -39, three
  // quarters of the way down.
  const [neck, hem, width] = [22 - height, (isBoy ? -0.36 : -0.26) * height, isBoy ? 8 : mix(11, 13, grown)]
  const hand = mix(neck, hem, 0.75)
  // The limbs come first so that the dress covers the shoulders and the tops of the legs.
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
  // Touches the top of the head; the two bunches sit at its sides instead.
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
  // Completed years, never below 0: in 2078 she is 55. At 0 the label is empty, which Person takes
  // as no label.
  const age = Math.max(0, Math.floor(year - BORN))
  return { age, label: age > 0 ? fmt(txt(props, "age"), { n: age }) : "" }
}
// end of kit

const AXIS: Axis = { x0: 1950, x1: 2100, y0: 0, y1: 2.7, left: 800, right: 1780, top: 130, bottom: 790 }
/**
 * The search range is chosen so that the young still lead at its start and the old at its end; the
 * lines meet between 2075 and 2080. New figures may need another range.
 */
const CROSS = crossing(kidsAt, oldAt, 2070, 2085)
/**
 * The solid lines end here and the dashed ones begin. It is also one of the AGE_YEARS, so the
 * change falls on a given figure and not on an interpolated one.
 */
const TODAY = 2024

/**
 * One value, `year`, drives the lines, their heads, their names and the girl. It is computed
 * afresh from the frame's time, so any frame can be drawn without those before it.
 */
export default function Aging(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  // The past is drawn by the end of the first sentence, the forecast starts with the second. With
  // no narration the beats are 3, 3.3 and, for the crossing, 6.1 seconds.
  const estimated = end(0, 3)
  const projectAt = start(1, estimated + 0.3)
  const crossAt = at(txt(props, "crossCue"), end(1, projectAt + 4) - 1.2)
  // Each card takes its colour from the entry of `groups` with the same index, and there are two
  // of those.
  const cards = list(props, "cards").slice(0, 2)
  const cardTimes = cards.map((card, i) => at(textOf(card, "cue"), start(0, 0.3) + 0.4 + 1.1 * i))

  // At least one second long, so a very short first sentence cannot give a zero or negative
  // duration.
  let year = glide(1950, TODAY, t, 0.3, Math.max(1, estimated - 0.3))
  // Starts from the value of the first stage, so there is no jump even if the two overlap. The
  // year 2100 is reached 0.9 seconds after the crossing beat, or later when the minimum of 1.2
  // seconds applies.
  year = glide(year, 2100, t, projectAt, Math.max(1.2, crossAt + 0.9 - projectAt))

  // She waits at her birth until the year catches up, then walks along the axis and stops below
  // the crossing while the lines run on.
  const childYear = Math.min(Math.max(year, BORN), CROSS)

  const axes = sm((t - 0.1) / 0.6)
  // The halos go out between 2090 and 2096, so the lines come to rest as plain dots.
  const glow = 1 - sm((year - 2090) / 6)
  // A name stands at `nameYear`, `nameDy` from its line, once the line has reached `namedFrom`.
  const groups = [
    { key: "kids", f: kidsAt, color: c.accent, nameYear: 1975, nameDy: 76, namedFrom: 1995 },
    { key: "old", f: oldAt, color: BLUE, nameYear: 1953, nameDy: -50, namedFrom: 1985 },
  ]

  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <Header {...heading(props)} {...look} p={(t - 0.1) / 0.7} y={90} width={520} />
      <Svg>
        <Axes
          a={AXIS}
          xticks={[1950, 2000, 2050, 2100]}
          yticks={[0, 0.5, 1, 1.5, 2, 2.5]}
          ylabel={inUnit(txt(props, "yUnit"))}
          p={axes}
          {...look}
        />
        <line
          x1={X(AXIS, TODAY)}
          x2={X(AXIS, TODAY)}
          y1={AXIS.top}
          y2={AXIS.bottom}
          stroke={alpha(c.ink, 0.18)}
          strokeWidth={1.5}
          strokeDasharray="4 6"
          opacity={axes}
        />
        <g fill="none" strokeWidth={5}>
          {groups.map(({ key, f, color }) => (
            <path key={key} d={linePath(AXIS, f, 1950, Math.min(year, TODAY), 1)} stroke={color} />
          ))}
        </g>
        <g fill="none" strokeWidth={4.5} strokeDasharray="10 9">
          {groups.map(({ key, f, color }) => (
            <path key={key} d={linePath(AXIS, f, TODAY, year)} stroke={color} />
          ))}
        </g>
        {year > 1951 &&
          groups.map(({ key, f, color }) => <Head key={key} {...on(AXIS, f, year)} color={color} r={6} glow={glow} />)}
        {groups.map(({ key, f, color, nameYear, nameDy, namedFrom }) => (
          <text
            key={key}
            x={X(AXIS, nameYear)}
            y={Y(AXIS, f(nameYear)) + nameDy}
            fontSize={SMALL}
            fontWeight={800}
            fill={color}
            opacity={sm((year - namedFrom) / 8)}
          >
            {txt(props, key)}
          </text>
        ))}
        <Callout
          {...on(AXIS, oldAt, CROSS)}
          title={txt(props, "cross")}
          sub={txt(props, "crossNote")}
          color={c.ink}
          p={(t - crossAt) / 0.5}
          side="left"
          dy={-110}
          {...look}
        />
        <Person
          x={X(AXIS, childYear)}
          y={AXIS.bottom}
          {...aged(props, childYear)}
          p={(t - projectAt) / 0.4}
          size={190}
          c={c}
        />
      </Svg>
      {cards.map((card, i) => (
        <Card key={i} card={card} top={500 + 172 * i} color={groups[i].color} p={(t - cardTimes[i]) / 0.45} c={c} />
      ))}
      <Source text={txt(props, "source")} {...look} p={axes} />
    </Stage>
  )
}

function Card({ card, top, color, p, c }: { card: unknown; top: number; color: string; p: number; c: Pal }) {
  // Comes in from 40 pixels on the left. Before its cue p is negative, which leaves the card
  // transparent but still in the page.
  const arrival = { opacity: clamp(2 * p), transform: `translateX(${(out3(p) - 1) * 40}px)` }
  // With border-box the coloured edge and the padding count within the 520, matching the width of
  // the Header above.
  const box: CSSProperties = { position: "absolute", left: 120, top, width: 520, boxSizing: "border-box" }
  return (
    <div style={{ ...box, ...arrival, borderLeft: `4px solid ${color}`, paddingLeft: 20 }}>
      <div style={{ fontSize: 48, lineHeight: 1.2, fontWeight: 800, color: c.ink, whiteSpace: "nowrap" }}>
        {textOf(card, "title")}
      </div>
      <div style={{ marginTop: 2, fontSize: SMALL, lineHeight: 1.3, color: c.muted }}>{textOf(card, "sub")}</div>
    </div>
  )
}
