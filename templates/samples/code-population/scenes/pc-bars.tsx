// How many years each billion took. A bar rises as the narration speaks its years, and the disc grows by one ring.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "越来越快", maxLength: 24, help: "标题上方的小字" },
    title: {
      label: "图表标题",
      type: "text",
      default: "每多 10 亿人，用了多少年",
      maxLength: 40,
      help: "写在画面左上角",
    },
    note: {
      label: "图表说明",
      type: "text",
      default: "柱子立在达到整十亿的那一年，高度是距上一个 10 亿的年数",
      maxLength: 100,
      help: "标题下方的小字",
    },
    bars: {
      label: "柱子卡点",
      type: "list",
      default: [
        { cue: "一百二十三年", n: 0 },
        { cue: "三十三年", n: 0 },
        { cue: "十四年", n: 0 },
        { cue: "十三年", n: 2 },
        { cue: "十二年", n: 0 },
        { cue: "十二年", n: 1 },
        { cue: "十一年", n: 0 },
      ],
      min: 7,
      max: 7,
      maxLength: 24,
      item: [
        { key: "cue", label: "卡点词" },
        { key: "n", label: "第几次出现", type: "number" },
      ],
      help: "依次是第 2 到第 8 个 10 亿。次数从 0 数起；“十三年”也藏在“三十三年”里，同样算一次",
    },
    firstFmt: { label: "第一根柱顶", type: "text", default: "{n} 年", maxLength: 16, help: "{n} 是年数" },
    yearsFmt: {
      label: "其余柱顶",
      type: "text",
      default: "{n}",
      maxLength: 16,
      help: "{n} 是年数；这些柱子挨得近，宜短",
    },
    firstMark: { label: "起点标注", type: "text", default: "10 亿", maxLength: 16, help: "写在 1804 年的起点上方" },
    total: {
      label: "圆盘下的人口",
      type: "text",
      default: "{n} 亿人",
      maxLength: 32,
      help: "{n} 以亿计，{b} 以十亿计",
    },
    dateCue: { label: "日期卡点词", type: "text", default: "二零二二年", maxLength: 24, help: "说到它时日期戳落下" },
    date: { label: "日期戳", type: "text", default: "2022.11.15", maxLength: 24, help: "达到 80 亿的那一天" },
    dateNote: {
      label: "日期说明",
      type: "text",
      default: "联合国宣布：80 亿人口日",
      maxLength: 40,
      help: "写在日期戳下方",
    },
    childCue: {
      label: "女孩卡点词",
      type: "text",
      default: "女孩",
      maxLength: 24,
      help: "说到它时，圆盘边的一个点放大成她",
    },
    source: {
      label: "来源",
      type: "text",
      default: "来源：联合国人口司（1999）专栏 3；联合国人口基金（2011，70 亿）；联合国（2022，80 亿）。",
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
/**
 * The canvas bitmap has this same size, so dots and svg shapes share one set of coordinates.
 */
const H = 1080

/** The smallest type of the film: it can be read on a telephone. */
const SMALL = 28

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  // Components take these four names and not the theme itself, so a change in how the theme is
  // read stays in this place.
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // A colour that is not 3 or 6 hex digits is returned untouched and keeps its own opacity.
  if (!digits) return color
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  // Red is the top 8 bits, green the middle and blue the lowest: "#ffffff" with 0.4 becomes
  // rgba(255,255,255,0.4).
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Leaves quickly and settles slowly, which gives the bars their jump on the spoken word: at a
 * third of the time, 19/27 of the way is done.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * A plain straight line that continues beyond both ends when p leaves 0 to 1.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  // With a fade-out of 0.3, the scene is at half opacity 0.15 seconds before its end.
  return Math.min(sm(t / inS), sm((dur - t) / outS))
}

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // Runs on each call of `cues`. A render of Bars makes two such calls, one of them through
  // `barTimes`, in an order that must not depend on data.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  return {
    s,
    t: props.frame / props.fps,
    dur,
    count: props.sentences.length,
    // A scene with fewer sentences than the layout expects gets the fallback here, so the beats
    // stay defined for any narration.
    start: (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // Repeated phrases need `occurrence`: the default list asks for the same words twice, with 0
    // for one bar and 1 for the next.
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // Numbers and other types are not converted; they give way to the default text from `meta`.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): unknown[] {
  // A parameter that is an array is used whole, without topping it up from the default, so it may
  // be shorter than the caller expects.
  return [params[key], defaultOf(key)].find(Array.isArray) ?? []
}

/** One field of a list's record, as text. */
const textOf = (item: unknown, key: string) => String(fieldOf(item, key) ?? "")

/**
 * Reading past the end of a list gives undefined as the record, and this then gives undefined too.
 * `barTimes` leans on that.
 */
const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")

function fmt(template: string, values: Record<string, string | number>): string {
  // "{n} 亿人" with n = 80 becomes "80 亿人". Names that are not in `values` are replaced by nothing.
  return template.replace(/\{(\w+)\}/g, (_, name) => (Object.hasOwn(values, name) ? String(values[name]) : ""))
}

// Curves

type Point = readonly [x: number, y: number]

/** The year in which the world reached each billion, from the first to the eighth. */
const MILESTONES = [1804, 1927, 1960, 1974, 1987, 1999, 2011, 2022]

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // For 1280 × 720 this is two thirds and the picture fills the frame; other proportions leave a
  // margin, which shows the background of the Stage.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // At the native size no transform is set at all, so the canvas is shown pixel for pixel.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = { c: Pal; input: SceneInput; opacity: number; vignette?: number; children: ReactNode }

/** The root of every scene, with the finish over all that it holds. */
function Stage({ c, input, opacity, vignette, children }: StageProps) {
  // Keeps the counting labels steady, since each digit takes the same width.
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
  // The viewBox equals the box in size, so one svg unit is one pixel of the stage.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type CanvasProps = { frame: number; draw: (ctx: CanvasRenderingContext2D) => void; style?: CSSProperties }

function Canvas({ frame, draw, style }: CanvasProps) {
  // The width and height attributes set the resolution of the bitmap, the style only its place.
  // `draw` must therefore work in stage pixels.
  return <canvas ref={useCanvas(frame, draw)} width={W} height={H} style={{ ...FILL, ...style }} />
}

function Finish({ c, vignette = 0.35 }: { c: Pal; vignette?: number }) {
  const glow = `radial-gradient(ellipse at 50% 38%, ${alpha(c.ink, 0.045)} 0%, transparent 55%)`
  // Clear up to 52% of the ellipse and then darker towards the corners. It lies over the canvas as
  // well, because Stage puts it after the children.
  const corners = `radial-gradient(ellipse at 50% 50%, transparent 52%, rgba(0,0,0,${vignette}) 100%)`
  return (
    <>
      <div style={{ ...FILL, background: glow }} />
      <div style={{ ...FILL, background: corners }} />
    </>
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
  // The text rises the last 18 pixels while it fades in; both values are bounded, so p can be raw
  // progress.
  const arrival = { opacity: sm(1.6 * p), transform: `translateY(${(1 - out3(p)) * 18}px)` }
  // `right` is left out when a width is given, because the width alone should then decide where
  // the lines wrap.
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
  // Clearing the parameter removes the line altogether.
  if (!text) return null
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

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
function Person({ x, y, age, c, dress = c.accent, size = 150, p = 1, label, isBoy = false }: PersonProps) {
  // Newborn starts the figure later than its glass, and until then the progress is not above 0.
  if (p <= 0) return null
  const grown = sm(age / 17)
  // Below 1 the body is a plain oval and the height is fixed at 42 units; the baby in this scene
  // takes that branch.
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  // At size 280 the baby's 42 units stand about 118 pixels high once she has fully appeared.
  const scale = (size / 100) * mix(0.6, 1, out3(p))
  // Later shapes cover earlier ones, so the back of the hair must come first and the fringe after
  // the face.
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
  // Positions are negative because the feet are at 0. The hem is a share of the height, so the
  // dress keeps its proportions as she grows.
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

// The disc of dots: one dot is a million people

/** A number from 0 up to 1 that is always the same for the same integers. */
function hash(i: number, j: number, k = 0): number {
  // Math.imul multiplies in 32-bit integers, so the result does not suffer from the rounding of
  // large floating numbers. `k` gives independent values for the same grid point.
  const sum = Math.imul(i, 374761393) + Math.imul(j, 668265263) + Math.imul(k, 2147483647)
  // Folding the high bits into the low ones keeps neighbouring points from getting similar values.
  const h = Math.imul(sum ^ (sum >>> 13), 1274126177)
  // `>>> 0` makes the number unsigned, and the division by 2 to the power 32 keeps the result
  // below 1.
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296
}

/** Grid points from the centre outwards, so that the first n of them always form a disc. */
const LATTICE = /* @__PURE__ */ latticeWithin(62)

/**
 * A function declaration is hoisted, which is what allows LATTICE to call it from the line above.
 * Radius 62 holds about 12,000 points, more than the 8,000 dots that eight billions need.
 */
function latticeWithin(radius: number): Point[] {
  const points: Point[] = []
  for (let i = -radius; i <= radius; i++) {
    for (let j = -radius; j <= radius; j++) if (i * i + j * j <= radius * radius) points.push([i, j])
  }
  // The squared distance sorts the same way as the distance itself and stays a whole number, so
  // ties are exact.
  const distance = (point: Point) => point[0] ** 2 + point[1] ** 2
  const angle = (point: Point) => Math.atan2(point[1], point[0])
  // Points at the same distance are taken in order of angle. That leaves no two equal, so the dots
  // have one fixed order and a growing disc fills each ring round its centre.
  return points.sort((a, b) => distance(a) - distance(b) || angle(a) - angle(b))
}

/** In steps of the grid. */
const discRadius = (n: number) => Math.sqrt(n / Math.PI)

type Disc = {
  x: number
  y: number
  /**
   * Pixels between neighbouring grid points; the dots' own radius follows from it.
   */
  spacing: number
  /** The fraction is the opacity of the last dot. */
  n: number
  /**
   * Receives the index in LATTICE, so low numbers are dots near the centre.
   */
  colorOf: (i: number) => string
  alphaOf?: (i: number) => number
  size?: number
  angle?: number
}

/** The disc moves and turns in here, never by a CSS transform: a resampled bitmap may differ between two renders. */
function drawDisc(ctx: CanvasRenderingContext2D, disc: Disc): void {
  const { x, y, spacing, colorOf, alphaOf, size = 0.28, angle = 0 } = disc
  // Past the end of LATTICE there is no point to read, so a larger n is cut to its length.
  const n = Math.min(LATTICE.length, disc.n)
  // Dots shrink with the spacing but stay between 0.9 and 7 pixels: a spacing of 13 gives 3.64,
  // one of 5.55 about 1.55.
  const r = clamp(spacing * size, 0.9, 7)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (let i = 0; i < n; i++) {
    // The last dot fades in with the fraction: for n = 1000.4, dot 1000 has the strength 0.4 and
    // those before it have 1.
    const opacity = Math.min(1, n - i) * (alphaOf?.(i) ?? 1)
    if (opacity <= 0.01) continue
    const gi = LATTICE[i][0]
    const gj = LATTICE[i][1]
    // Each dot is pushed off its grid point by up to a quarter of the spacing, which hides the
    // grid. The push depends on the grid point alone, so a dot does not tremble from frame to
    // frame.
    const px = (gi + (hash(gi, gj, 3) - 0.5) * 0.5) * spacing
    const py = (gj + (hash(gj, gi, 7) - 0.5) * 0.5) * spacing
    ctx.fillStyle = colorOf(i)
    // A fixed share of brightness for each dot, from 0.72 up to 1, on top of the strength given by
    // `alphaOf`.
    ctx.globalAlpha = opacity * (0.72 + 0.28 * hash(gi, gj, 11))
    // The rotation is applied to the offset from the centre, after the push, so the pattern turns
    // as one piece.
    fillDot(ctx, x + px * cos - py * sin, y + px * sin + py * cos, r)
  }
  // The context keeps its state, so without this the last dot's opacity would remain for whatever
  // is drawn next.
  ctx.globalAlpha = 1
}

function fillDot(ctx: CanvasRenderingContext2D, x: number, y: number, r: number): void {
  // Without a new path, each fill would paint all earlier dots again.
  ctx.beginPath()
  // A hair more than a full turn, so the circle closes.
  ctx.arc(x, y, r, 0, 6.2832)
  ctx.fill()
}
// end of kit

const BASE = 740
/**
 * The first bar, 123 years, becomes about 406 pixels and reaches up to y = 334. A larger factor
 * would bring it closer to the title.
 */
const PX_PER_YEAR = 3.3

/**
 * About 4.1 pixels to a year: 1804 lies near 207 and 2022 near 1097. The closest milestones, 11
 * years apart, are about 45 pixels apart, which leaves room between bars 34 wide.
 */
const yearX = (year: number) => mix(150, 1130, (year - 1790) / 240)

/**
 * The times of the seven bars feed everything: the same growth raises a bar and adds its billion
 * to the disc, so the two cannot drift apart.
 */
export default function Bars(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  const times = barTimes(props)
  // Without the spoken date, the stamp falls at the start of the fifth sentence, or two seconds
  // after the sixth bar if there is no such sentence.
  const dateAt = at(txt(props, "dateCue"), start(4, times[5] + 2))
  // Each bar starts 0.05 seconds ahead of its word and takes 0.6 seconds. The value is 0 before
  // that, and the bar is then not rendered.
  const growth = times.map(time => out3((t - time + 0.05) / 0.6))
  const intro = sm((t - 0.1) / 0.5)
  const stamp = out3((t - dateAt) / 0.45)

  // Begins at 1, the billion of 1804, and adds up to 1 for each bar, ending at 8. The factor 1.2
  // completes a ring a little before its bar.
  const billions = growth.reduce((sum, grown) => sum + sm(1.2 * grown), 1)
  const move = easeInOut((t - 0.1) / 1)
  // The disc begins partly behind the place of the last bars and moves aside to 1520 during the
  // first second.
  const x = mix(1150, 1520, move)
  const n = 1000 * billions
  // Once in place, the disc may not exceed a radius of 280. One billion at spacing 13 has a radius
  // of about 232 and stays loose; two billions need about 11.1 and eight about 5.55, so the disc
  // keeps its size and grows denser.
  const disc = { x, y: 430, n, spacing: mix(13, Math.min(13, 280 / discRadius(n)), move), ...rings(billions, c) }

  // The canvas comes first and so lies under the title, the bars and the stamp. The number below
  // the disc is rounded to whole billions, so it steps from 10 to 20 and on to 80.
  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.05, 0.3)}>
      <Canvas frame={props.frame} draw={ctx => drawDisc(ctx, disc)} />
      <Header {...heading(props)} {...look} p={(t - 0.2) / 0.7} />
      <Svg>
        <g opacity={intro} textAnchor="middle">
          <line x1={130} x2={1160} y1={BASE} y2={BASE} stroke={alpha(c.ink, 0.4)} strokeWidth={2} />
          <circle cx={yearX(1804)} cy={BASE} r={9} fill={c.ink} />
          <text x={yearX(1804)} y={BASE - 24} fontSize={SMALL} fontWeight={700} fill={c.ink}>
            {txt(props, "firstMark")}
          </text>
          <text x={yearX(1804)} y={BASE + 40} fontSize={SMALL} fill={c.muted}>
            1804
          </text>
          {growth.map(
            (grown, k) =>
              grown > 0 && (
                <Bar key={k} k={k} grown={grown} t={t} c={c} label={txt(props, k === 0 ? "firstFmt" : "yearsFmt")} />
              ),
          )}
        </g>
        <g
          transform={`translate(${yearX(2022) + 30} 450) scale(${1 + 0.5 * (1 - stamp)})`}
          opacity={clamp(1.5 * stamp)}
          textAnchor="end"
        >
          <text fontSize={56} fontWeight={900} fill={c.accent}>
            {txt(props, "date")}
          </text>
          <text y={44} fontSize={SMALL} fill={c.ink}>
            {txt(props, "dateNote")}
          </text>
        </g>
        <text x={x} y={780} textAnchor="middle" fontSize={40} fontWeight={800} fill={c.ink} opacity={move}>
          {fmt(txt(props, "total"), { n: 10 * Math.round(billions), b: Math.round(billions) })}
        </text>
        <Newborn x={x} p={(t - at(txt(props, "childCue"), times[6] + 1.8)) / 0.5} c={c} />
      </Svg>
      <Source text={txt(props, "source")} {...look} p={intro} />
    </Stage>
  )
}

/** Without their words: one bar in each of the first three sentences, three in the fourth, one in the sixth. */
function barTimes(props: SceneInput): number[] {
  const { at, start } = cues(props)
  // Three bars share this sentence, so their fallbacks are spaced from one start and keep their
  // order.
  const fourth = start(3, 7)
  const fallbacks = [
    start(0, 1) + 1.4,
    start(1, 3) + 0.6,
    start(2, 5) + 0.5,
    fourth + 0.7,
    fourth + 1.6,
    fourth + 2.4,
    start(5, 12) + 1.2,
  ]
  const bars = list(props, "bars")
  // Walks over the fallbacks and not the parameter, so there are seven times even if the list is
  // short. A missing cue becomes an empty phrase and takes the fallback; a missing or unreadable
  // count becomes 0.
  return fallbacks.map((fallback, k) => at(textOf(bars[k], "cue"), fallback, Number(textOf(bars[k], "n")) || 0))
}

/** The billions alternate in strength, and the one that came last is lit. */
function rings(billions: number, c: Pal) {
  // The small subtraction keeps a completed billion lit: at exactly 2, dots 1000 to 1999 belong to
  // number 1, while a plain floor would give 2, where there are no dots yet. At 1 the result is 0.
  const newest = Math.floor(billions - 0.001)
  const billionOf = (dot: number) => Math.floor(dot / 1000)
  return {
    // With only the first billion present nothing counts as new, so the disc starts without the
    // accent colour.
    colorOf: (dot: number) => (newest > 0 && billionOf(dot) === newest ? c.accent : c.ink),
    // Older billions take 0.9 and 0.62 in turn, which makes the rings readable although the dots
    // have one colour.
    alphaOf: (dot: number) => (billionOf(dot) === newest ? 1 : billionOf(dot) % 2 ? 0.62 : 0.9),
  }
}

/** A dot on the disc's rim, seen through a magnifying glass, is a child. */
function Newborn({ x, p, c }: { x: number; p: number; c: Pal }) {
  if (p <= 0) return null
  // The centre is about 368 pixels from that of the disc. With the full radius of 96 the glass
  // reaches just inside the rim at 280.
  const glass = { x: x + 245, y: 430 + 275, r: 96 * out3(p) }
  // The baby follows 0.3 of the progress later, 0.15 seconds here, so that the glass is open
  // before she shows.
  return (
    <g opacity={clamp(2.5 * p)}>
      <circle cx={glass.x} cy={glass.y} r={glass.r} fill={c.bg} stroke={c.accent} strokeWidth={4} />
      <Person x={glass.x} y={glass.y + 62} age={0} size={280} p={p - 0.3} c={c} />
    </g>
  )
}

function Bar({ k, grown, t, c, label }: { k: number; grown: number; t: number; c: Pal; label: string }) {
  // Bar k spans the gap from milestone k to the next one, so k runs from 0 to 6 for eight
  // milestones.
  const [previous, year] = [MILESTONES[k], MILESTONES[k + 1]]
  const [from, x] = [yearX(previous), yearX(year)]
  // Scaled by the growth before use, so the height and the rounded number on top climb together:
  // for 1927 to 1960, up to 33 years and about 109 pixels.
  const years = (year - previous) * grown
  const height = PX_PER_YEAR * years
  // An svg rect grows downwards from its y, so the top has to move up as the height increases.
  const top = BASE - height
  // The last gap, 2011 to 2022, gets the accent colour and a frame whose opacity swings between
  // 0.5 and 1 with the scene's time.
  const isLast = k === MILESTONES.length - 2
  // The coloured strip on the base line runs from the previous milestone, so its length shows the
  // years that the height counts. The year labels alternate between two rows, because neighbours
  // 45 pixels apart would overlap in one.
  return (
    <g>
      <line
        x1={from}
        x2={mix(from, x, grown)}
        y1={BASE + 1}
        y2={BASE + 1}
        stroke={c.accent}
        strokeWidth={5}
        opacity={0.8}
      />
      <rect
        x={x - 17}
        y={top}
        width={34}
        height={height}
        fill={isLast ? c.accent : alpha(c.ink, 0.88)}
        opacity={isLast ? 1 : 0.9}
      />
      {isLast && (
        <rect
          x={x - 27}
          y={top - 10}
          width={54}
          height={height + 10}
          fill="none"
          stroke={c.accent}
          strokeWidth={2}
          opacity={0.5 + 0.5 * Math.sin(5 * t) ** 2}
        />
      )}
      <text
        x={x}
        y={top - 16}
        fontSize={k === 0 ? 36 : isLast ? 34 : 28}
        fontWeight={800}
        fill={isLast ? c.accent : c.ink}
      >
        {fmt(label, { n: Math.round(years) })}
      </text>
      <text x={x} y={BASE + (k % 2 ? 74 : 40)} fontSize={SMALL} fill={c.muted}>
        {year}
      </text>
    </g>
  )
}
