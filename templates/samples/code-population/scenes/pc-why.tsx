// Why growth sped up, as a schematic: deaths fall first and births much later, and the gap between them is growth.
// Five causes drop in as the narration names them.

export const meta = {
  params: {
    kicker: { label: "小标签", type: "text", default: "为什么", maxLength: 24, help: "标题上方的小字" },
    title: {
      label: "图表标题",
      type: "text",
      default: "死亡率先降，出生率很久才跟上",
      maxLength: 40,
      help: "写在画面左上角",
    },
    note: {
      label: "图表说明",
      type: "text",
      default: "人口转变示意图：曲线只表示形状，不是实测数据",
      maxLength: 100,
      help: "标题下方的小字",
    },
    birth: { label: "出生线名", type: "text", default: "出生率", maxLength: 12, help: "跟着线头移动" },
    death: { label: "死亡线名", type: "text", default: "死亡率", maxLength: 12, help: "跟着线头移动" },
    gap: { label: "缺口说明", type: "text", default: "人口增长", maxLength: 24, help: "写在两条线之间" },
    dropCue: { label: "下降卡点词", type: "text", default: "死亡变少", maxLength: 24, help: "说到它时死亡率开始下降" },
    chips: {
      label: "五个原因",
      type: "list",
      default: [
        { label: "疫苗", cue: "疫苗" },
        { label: "抗生素", cue: "抗生素" },
        { label: "干净的水", cue: "干净的水" },
        { label: "化肥", cue: "化肥" },
        { label: "良种", cue: "良种" },
      ],
      min: 5,
      max: 5,
      maxLength: 16,
      item: [
        { key: "label", label: "文字" },
        { key: "cue", label: "卡点词" },
      ],
      help: "图标依次是针筒、胶囊、水滴、麻袋、麦穗",
    },
    axisY: { label: "纵轴说明", type: "text", default: "每年每千人", maxLength: 24, help: "写在纵轴上方" },
    axisX: { label: "横轴说明", type: "text", default: "时间 →", maxLength: 16, help: "写在横轴右端" },
    livedCue: {
      label: "孩子卡点词",
      type: "text",
      default: "活了下来",
      maxLength: 24,
      help: "说到它时，活下来的孩子站进两条线之间",
    },
    source: {
      label: "来源",
      type: "text",
      default: "示意图，依据人口转变模型绘制；各国经历这一过程的早晚和快慢不同。",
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
 * The fixed colour of the death side: the death line and its name, the chips of row 0 and the
 * children other than the middle one. Births use the palette's ink instead, so the two lines stay
 * apart in colour.
 */
const BLUE = "#86a9d6"

type Pal = { bg: string; ink: string; muted: string; accent: string }

/** All but the four colours of the data series follow the work's palette. */
function pal({ theme }: SceneInput): Pal {
  return { bg: theme.background, ink: theme.text, muted: theme.muted, accent: theme.accent }
}

/**
 * Takes hex colours of three or six digits. A colour in another notation comes back as it was
 * given, without `a` applied. For BLUE at 0.5 the result is rgba(134,169,214,0.5).
 */
function alpha(color: string, a: number): string {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return color
  // Each digit of the short form is doubled before parsing, so #1af is read as 11aaff. The shifts
  // below need the full 24 bits.
  const rgb = Number.parseInt(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, 16)
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${a})`
}

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at the start and slow at the landing: halfway through the time, 0.875 of the way is done.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp `p`, so the callers' easing has to keep it within 0 to 1 where overshoot is
 * unwanted.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** One stage of a moving value: from where it stands to `target`, starting at second `from`, in `seconds`. */
function glide(value: number, target: number, t: number, from: number, seconds: number, shape = easeInOut) {
  return mix(value, target, shape((t - from) / seconds))
}

function fadeEdges(t: number, dur: number, inS = 0.25, outS = 0.3): number {
  // The lower of the two ramps wins, so a scene shorter than `inS` plus `outS` dims again before
  // it has reached full opacity.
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
    // An empty phrase skips the lookup and takes the fallback. The test is for null and not for
    // falsiness, so a word spoken at second 0 still counts as found.
    at: (phrase: string, fallback: number, occurrence = 0) => (phrase ? s.cue(phrase, occurrence) : null) ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is a string, so a text that was cleared on purpose stays empty. The default
  // steps in for a missing value or one of another type.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): unknown[] {
  // The first of the two that is an array wins, even an empty one; if neither is, callers still
  // get an array to map over.
  return [params[key], defaultOf(key)].find(Array.isArray) ?? []
}

/** One field of a list's record, as text. */
const textOf = (item: unknown, key: string) => String(fieldOf(item, key) ?? "")

/**
 * Tolerates a null or undefined record, which lets `defaultOf` nest two lookups for a key that
 * `meta` does not have, and lets `textOf` read a damaged list item as an empty text.
 */
const fieldOf = (record: unknown, key: string) => (record as Record<string, unknown> | null | undefined)?.[key]
const defaultOf = (key: string) => fieldOf(fieldOf(meta.params, key), "default")
type Curve = (x: number) => number

// Layers

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture visible and leaves bars on the other axis. A frame
  // of 1080 × 1080 gives 0.5625: the picture is 607.5 high and starts 236.25 from the top.
  const fit = Math.min(width / W, height / H)
  // The translation stands before the scale, and the origin is the top left corner, so the offsets
  // count in pixels of the frame and are not scaled themselves.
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

/**
 * Shares the stage's coordinates one to one, so chart positions and the HTML layers line up.
 * Shapes may run past the view box; the clipping is left to the inner box of `Stage`.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * Lies over the scene because `Stage` renders it after the children. `vignette` is the opacity of
 * the black in the corners, and when `Stage` passes undefined the default here applies.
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
 * Maps a data value linearly onto the stage. `Y` runs from bottom to top because y grows downwards
 * in SVG. On AXIS, time 0.5 lands at x = 960 and a rate of 24 at y = 565. A range of zero width
 * would divide by zero.
 */
const X = (a: Axis, v: number) => mix(a.left, a.right, (v - a.x0) / (a.x1 - a.x0))
const Y = (a: Axis, v: number) => mix(a.bottom, a.top, (v - a.y0) / (a.y1 - a.y0))

function pointText(a: Axis, f: Curve, x: number): string {
  return `${X(a, x).toFixed(1)},${Y(a, f(x)).toFixed(1)}`
}

function linePath(a: Axis, f: Curve, from: number, to: number, step = 0.5): string {
  // Nothing has been drawn yet at this point, and an empty path is valid, whereas a path with a
  // single point would show as a dot under round line caps.
  if (to <= from) return ""
  const xs: number[] = []
  for (let x = from; x < to; x += step) xs.push(x)
  // The loop stops short of `to`, and `to` itself is added here, so the line ends exactly at the
  // moving head. From 0 to 0.01 in steps of 0.004 the places are 0, 0.004, 0.008 and 0.01.
  return `M${[...xs, to].map(x => pointText(a, f, x)).join("L")}`
}

/** The closed outline of what lies between two curves, over the given places. */
function bandPath(a: Axis, upper: Curve, lower: Curve, xs: readonly number[]): string {
  const there = xs.map(x => pointText(a, upper, x))
  // The lower edge is walked from right to left. In the same direction as the upper one, the
  // outline would cross itself.
  const back = xs.map(x => pointText(a, lower, x)).reverse()
  return `M${[...there, ...back].join("L")}Z`
}

/**
 * `p` is the progress of an entrance, from 0 to 1. `Header` eases it itself, while `Source` uses
 * it directly as an opacity and so expects a value that is already eased.
 */
type BlockProps = { c: Pal; font: string; p?: number; x?: number; y?: number }
type Heading = { kicker: string; title: string; note?: string }
type HeaderProps = Heading & BlockProps & { align?: "left" | "center" | "right"; width?: number }

/** The three texts of a chart's title block. */
function heading(props: SceneInput): Heading {
  return { kicker: txt(props, "kicker"), title: txt(props, "title"), note: txt(props, "note") }
}

/** Stands on the left, or between `x` and the same distance from the right edge. Long texts wrap within `width`. */
function Header({ kicker, title, note, c, font, p = 1, x = 120, y = 56, align = "left", width }: HeaderProps) {
  // The text is fully opaque at p = 0.625, while the rise of 18 pixels goes on until p = 1.
  const arrival = { opacity: sm(1.6 * p), transform: `translateY(${(1 - out3(p)) * 18}px)` }
  // Without a width, the equal distances left and right make the box symmetrical, so centred text
  // sits in the middle of the stage. With a width, `right` has to go, and `x` alone places the
  // box.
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
  // The line does not wrap, so a text that is too long is cut off 80 pixels from the right edge.
  const place: CSSProperties = { position: "absolute", left: x, right: 80, top: y, overflow: "hidden" }
  const type: CSSProperties = { fontFamily: font, fontSize: SMALL, lineHeight: 1.25, whiteSpace: "nowrap" }
  return <div style={{ ...place, ...type, color: alpha(c.muted, 0.9), opacity: p }}>{text}</div>
}

const HAIR = "#b0673b"

type PersonProps = {
  /** Where she stands. */
  x: number
  /**
   * The ground under the feet. The figure is drawn upwards from here, in negative y.
   */
  y: number
  /**
   * In years. Below 1 a plain oval replaces the body, growth ends at 17, and from 65 on the hair
   * turns to the muted colour and the stick appears.
   */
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
  // In units of the drawing, where 100 is a grown person. A child of 3 has `grown` at about 0.08
  // and is about 54 units high, which is some 78 pixels at size 145.
  const height = age < 1 ? 42 : mix(50, 100, grown)
  const isOld = age >= 65
  // The head hardly changes size with age, which is what makes the small figures look like
  // children. Its centre hangs 13 units below the top of the figure.
  const head = { r: mix(11, 10.5, grown), y: 13 - height }
  // The figure grows from 60 % to full size as it appears. The scale works around the feet, so
  // they stay on the ground meanwhile.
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
  // All heights are negative, since the ground is 0. For a grown woman of 100 units the neck is at
  // -78 and the hem at -26. A boy's hem sits higher and is narrower, which leaves more leg
  // showing.
  const [neck, hem, width] = [22 - height, (isBoy ? -0.36 : -0.26) * height, isBoy ? 8 : mix(11, 13, grown)]
  // Three quarters of the way from neck to hem; the stick starts at this height too, so that it
  // meets the hand.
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
// end of kit

const [L, R, TOP, BOT] = [220, 1700, 330, 800]
/** Schematic time from 0 to 1, and births or deaths per thousand people a year. */
const AXIS: Axis = { x0: 0, x1: 1, y0: 0, y1: 48, left: L, right: R, top: TOP, bottom: BOT }

const ux = (u: number) => X(AXIS, u)
const vy = (rate: number) => Y(AXIS, rate)

/**
 * Births hold at 38 until u = 0.6 and reach 13 at 0.96. Deaths, below, fall from 0.16 to 0.52 and
 * end at 9.5. Between 0.52 and 0.6 the gap is therefore at its widest, 28.5, and at the end 3.5
 * remains.
 */
const birthAt = (u: number) => 38 - 25 * sm((u - 0.6) / 0.36)
/** The wobble at the start is famine and plague. */
const deathAt = (u: number) => 35.5 + 2.2 * Math.sin(61 * u) * (1 - sm((u - 0.12) / 0.1)) - 26 * sm((u - 0.16) / 0.36)

/**
 * Time spans just 0 to 1 here, so the step must be far finer than the default of `linePath`; 0.004
 * is about 6 pixels.
 */
const path = (f: Curve, from: number, to: number) => linePath(AXIS, f, from, to, 0.004)

function gapPath(to: number): string {
  if (to <= 0.14) return ""
  // Counted in steps: a sum of them would fall just short of the heads where these rest.
  const places = Array.from({ length: Math.floor((to - 0.14) / 0.005 + 1e-9) + 1 }, (_, i) => 0.14 + 0.005 * i)
  // The maximum keeps the upper edge from dropping below the death line. Should the curves be
  // changed so that they cross, the band closes to nothing there instead of turning inside out.
  return bandPath(AXIS, u => Math.max(birthAt(u), deathAt(u)), deathAt, places)
}

/** Row 0, under the death line, is for fewer deaths; row 1, above the birth line, for more food. */
const SPOTS = [
  { u: 0.2, row: 0 },
  { u: 0.32, row: 0 },
  { u: 0.45, row: 0 },
  { u: 0.47, row: 1 },
  { u: 0.57, row: 1 },
]

/** Where the children stand who would have died before. */
const LIVED = [0.36, 0.41, 0.46, 0.51, 0.56]

/**
 * Everything shown follows from the current frame, with no state kept between frames. `cues` turns
 * narration into seconds, `u` says how far both curves are drawn, and the band and the line names
 * follow `u`. Children and chips wait for their own cues.
 */
export default function Why(props: SceneInput) {
  const { t, dur, count, at, start, end } = cues(props)
  const look = { c: pal(props), font: props.fonts.text, input: props }
  const { c } = look

  const drop = at(txt(props, "dropCue"), start(0, 0.5) + 1.6)
  // The last index is -1 when there are no sentences; one second before the end of the scene is
  // the fallback for a sentence that is not found.
  const lastEnd = end(count - 1, dur - 1)
  const [health, food] = [start(1, 4), start(2, 7)]
  // One time per chip, in the order of SPOTS: three in the health sentence, two in the food
  // sentence. They count when a chip's own cue word is not found.
  const fallbacks = [health + 0.1, health + 0.8, health + 1.6, food + 0.1, food + 0.7]

  // Each stage takes the result of the one before as its starting value, so the three lines must
  // keep this order. The first rests at 0.16, exactly where deaths begin to fall.
  let u = glide(0, 0.16, t, 0.2, 1.2, sm)
  // Rests at 0.6, just before births begin to fall, so the wide gap stands while the causes are
  // named.
  u = glide(u, 0.6, t, drop - 0.1, 1.6)
  // The fall in births is held back until the narration is about to end.
  u = glide(u, 1, t, lastEnd - 0.6, 1.6)

  const axes = sm((t - 0.1) / 0.5)
  // The two heads start almost together, so their names begin further apart.
  const [birthDy, deathDy] = u < 0.2 ? [-14, 34] : [10, 10]

  // SVG paints in document order: the band lies under the curves, and children and chips come last
  // so that they cover the lines.
  return (
    <Stage {...look} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <Header {...heading(props)} {...look} p={(t - 0.1) / 0.7} align="center" />
      <Svg>
        <g opacity={axes} fontSize={SMALL} fill={c.muted}>
          <path d={`M${L},${TOP - 20}V${BOT}H${R + 20}`} fill="none" stroke={alpha(c.ink, 0.4)} strokeWidth={2} />
          <text x={L} y={TOP - 34}>
            {txt(props, "axisY")}
          </text>
          <text x={R + 20} y={BOT + 42} textAnchor="end">
            {txt(props, "axisX")}
          </text>
        </g>
        <path d={gapPath(u)} fill={alpha(c.accent, 0.28)} opacity={sm((t - drop - 0.4) / 0.6)} />
        <g fill="none" strokeWidth={5} strokeLinecap="round">
          <path d={path(birthAt, 0, u)} stroke={c.ink} />
          <path d={path(deathAt, 0, u)} stroke={BLUE} />
        </g>
        {u > 0.02 && (
          <g fontSize={28} fontWeight={800}>
            <text x={ux(u) + 16} y={vy(birthAt(u)) + birthDy} fill={c.ink}>
              {txt(props, "birth")}
            </text>
            <text x={ux(u) + 16} y={vy(deathAt(u)) + deathDy} fill={BLUE}>
              {txt(props, "death")}
            </text>
          </g>
        )}
        <text
          x={ux(0.55)}
          y={vy((birthAt(0.55) + deathAt(0.55)) / 2) - 34}
          textAnchor="middle"
          fontSize={34}
          fontWeight={800}
          fill={c.accent}
          opacity={sm((t - drop - 1.4) / 0.5)}
        >
          {txt(props, "gap")}
        </text>
        {LIVED.map((place, i) => (
          <Person
            key={place}
            x={ux(place)}
            y={vy(deathAt(place)) - 3}
            age={3 + ((i * 5) % 7)}
            dress={i === 2 ? c.accent : BLUE}
            isBoy={i % 2 === 1}
            p={(t - at(txt(props, "livedCue"), food - 1) - 0.15 * i) / 0.4}
            size={145}
            c={c}
          />
        ))}
        {placeChips(list(props, "chips")).map((chip, i) => (
          <Chip key={i} chip={chip} kind={i} p={(t - at(chip.cue, fallbacks[i])) / 0.45} c={c} />
        ))}
      </Svg>
      <Source text={txt(props, "source")} {...look} p={axes} />
    </Stage>
  )
}

/**
 * `u` remains the true place on the curve, and `dx` is how far the chip was pushed to the right of
 * it. `width` is an estimate from the number of characters, not a measurement.
 */
type PlacedChip = { label: string; cue: string; u: number; row: number; isLatin: boolean; width: number; dx: number }

/** Latin labels are wider than the spots are apart: each moves right until it is clear of the one before. */
function placeChips(items: unknown[]): PlacedChip[] {
  // One right edge per row. Minus infinity means that the first chip of a row is never pushed.
  const rightEdges = [-Infinity, -Infinity]
  // Surplus items are dropped because there are five spots, and a shorter list leaves the last
  // spots empty.
  return SPOTS.slice(0, items.length).map(({ u, row }, i) => {
    const label = textOf(items[i], "label")
    // A single Han character makes the whole label count as not Latin, and so does an empty label.
    const isLatin = label !== "" && !/[\u3400-\u9fff]/.test(label)
    // Two Han characters give 120, and the eight letters of "Vaccines" give 188.4. Spreading the
    // label counts whole characters, where `length` would count a surrogate pair twice.
    const width = isLatin ? 70 + 14.8 * label.length : 60 + 30 * [...label].length
    // Half the chip's own width plus a space of 10 must fit after the previous edge. "Vaccines" at
    // x = 516 ends at 610.2, so "Antibiotics", 232.8 wide and due at 693.6, moves about 43 to the
    // right.
    const dx = isLatin ? Math.max(0, rightEdges[row] + width / 2 + 10 - ux(u)) : 0
    // Records the edge after the push, so one push can carry on to the next chip. This relies on
    // SPOTS running from left to right within each row.
    rightEdges[row] = ux(u) + dx + width / 2
    return { label, cue: textOf(items[i], "cue"), u, row, isLatin, width, dx }
  })
}

function Chip({ chip, kind, p, c }: { chip: PlacedChip; kind: number; p: number; c: Pal }) {
  if (p <= 0) return null
  const { label, u, row, isLatin, width, dx } = chip
  // Row 0 stands on one fixed height near the bottom axis, while row 1 keeps 92 above the birth
  // line, at about y = 336.
  const y = row === 0 ? 755 : vy(birthAt(u)) - 92
  const color = row === 0 ? BLUE : c.accent
  // The leader is drawn in the chip's own coordinates, hence the `- y`. It starts 6 outside the
  // pill and stops 14 short of the curve. Its far end is moved back by `dx`, so a pushed chip
  // still points at its true place.
  const leader =
    row === 0
      ? { y1: -36, y2: vy(deathAt(u)) + 14 - y, stroke: alpha(BLUE, 0.5) }
      : { y1: 36, y2: 78, stroke: alpha(c.ink, 0.5) }
  // Taken from `width` and not from `pill`, so the extra 12 for Han labels is all added at the
  // right end, and icon and text keep their places.
  const left = -width / 2
  // Han characters fill their boxes and would touch the round end.
  const pill = isLatin ? width : width + 12
  const text = isLatin ? { x: left + 58, y: 10, fontSize: SMALL } : { x: left + 62, y: 10, fontSize: 28 }
  return (
    <g transform={`translate(${ux(u) + dx} ${y}) scale(${0.6 + 0.4 * out3(p)})`} opacity={clamp(2.5 * p)}>
      <line x1={0} x2={-dx} {...leader} strokeWidth={2} strokeDasharray="3 5" />
      <rect
        x={left}
        y={-30}
        width={pill}
        height={60}
        rx={30}
        fill={alpha(c.bg, 0.9)}
        stroke={color}
        strokeWidth={2.5}
      />
      <g transform={`translate(${left + 34} 0) scale(0.85)`}>
        <Icon2 kind={kind} color={color} />
      </g>
      <text {...text} fontWeight={700} fill={c.ink}>
        {label}
      </text>
    </g>
  )
}

/** In a box of 40 by 40 around the origin. */
function Icon2({ kind, color }: { kind: number; color: string }) {
  // The position in the list picks the icon, not the label, so reordering the chips changes which
  // picture a cause gets. An index past the first four falls through to the ear of wheat.
  const Shape = [Syringe, Capsule, Drop, Sack][kind] ?? WheatEar
  return (
    <g color={color} fill="none" stroke={color} strokeWidth={3.2} strokeLinecap="round" strokeLinejoin="round">
      <Shape />
    </g>
  )
}

/**
 * Drawn upright and then tilted as a group, which keeps the coordinates simple. Colour and line
 * width come from the group in `Icon2`, as for the other icons.
 */
const Syringe = () => (
  <g transform="rotate(-45)">
    <rect x={-8} y={-12} width={16} height={26} rx={3} />
    <path d="M0,-12V-20M-7,-20H7M0,14V22M-8,0H-3M-8,6H-3" />
  </g>
)

/**
 * The lower half is filled with `currentColor`, which resolves to the `color` set in `Icon2`; the
 * inherited fill is none.
 */
const Capsule = () => (
  <g transform="rotate(-35)">
    <rect x={-9} y={-18} width={18} height={36} rx={9} />
    <path d="M-9,0H9V9A9,9 0 0 1 -9,9Z" fill="currentColor" />
  </g>
)

const Drop = () => <path d="M0,-19C8,-8 14,0 14,7A14,14 0 0 1 -14,7C-14,0 -8,-8 0,-19Z" />

const Sack = () => (
  <g>
    <path d="M-13,-10H13L16,18H-16ZM-9,-10L-6,-17H6L9,-10" />
    <circle cy={5} r={4} />
  </g>
)

/**
 * A stalk with three mirrored pairs of grains; the numbers are the heights of the pairs, from top
 * to bottom.
 */
const WheatEar = () => (
  <g>
    <path d="M0,20V-20" />
    {[-14, -5, 4].map(y => (
      <g key={y}>
        <ellipse rx={4} ry={7} transform={`translate(-6 ${y}) rotate(-30)`} />
        <ellipse rx={4} ry={7} transform={`translate(6 ${y}) rotate(30)`} />
      </g>
    ))}
  </g>
)
