// The earth's way round the sun: its distance hardly changes, and its axis keeps its direction.

export const meta = {
  title: "绕太阳一圈",
  description: "按比例画的轨道（distance）、倾斜的地轴（tilt），以及从六月走到十二月（seasons）。",
  params: {
    part: "distance、tilt 或 seasons",
    tiltDeg: { label: "地轴倾斜多少度", type: "number", default: 23.44, min: 0, max: 90, step: 0.01 },
    eccentricity: { label: "轨道的偏心率", type: "number", default: 0.0167, min: 0, max: 0.5, step: 0.0001 },
    nearValue: { label: "最近的距离", type: "number", default: 1.471, min: 0, step: 0.001 },
    farValue: { label: "最远的距离", type: "number", default: 1.521, min: 0, step: 0.001 },
    eccLabel: { label: "偏心率的标签", type: "text", default: "偏心率 0.0167", maxLength: 24 },
    circleLabel: { label: "虚线的标签", type: "text", default: "虚线是正圆", maxLength: 16 },
    nearLabel: { label: "最近的标签", type: "text", default: "一月初，最近", maxLength: 12 },
    farLabel: { label: "最远的标签", type: "text", default: "七月初，最远", maxLength: 12 },
    unit: { label: "距离的单位", type: "text", default: "亿千米", maxLength: 8 },
    diffLabel: { label: "相差多少", type: "text", default: "只差约 3%", maxLength: 12 },
    farCue: { label: "最远卡点词", type: "text", default: "最远", maxLength: 8 },
    diffCue: { label: "相差卡点词", type: "text", default: "只差", maxLength: 8 },
    sameDay: { label: "同一天的标签", type: "text", default: "七月的同一天", maxLength: 12 },
    north: { label: "北半球", type: "text", default: "北半球：夏天", maxLength: 10 },
    south: { label: "南半球", type: "text", default: "南半球：冬天", maxLength: 10 },
    puzzle: { label: "比较的结论", type: "text", default: "距离一样，季节却相反", maxLength: 20 },
    tiltTitle: { label: "倾斜的标题", type: "text", default: "地球斜着身子", maxLength: 12 },
    normalLabel: { label: "直立的虚线", type: "text", default: "竖直方向", maxLength: 10 },
    planeLabel: { label: "轨道平面", type: "text", default: "轨道平面", maxLength: 10 },
    axisLabel: { label: "地轴", type: "text", default: "地轴", maxLength: 6 },
    polaris: { label: "地轴指向哪里", type: "text", default: "北极星的方向", maxLength: 14 },
    months: {
      label: "四个位置的日子",
      type: "list",
      default: ["12 月 冬至", "3 月 春分", "6 月 夏至", "9 月 秋分"],
      min: 4,
      max: 4,
      maxLength: 10,
      help: "依次在画面的右、远、左、近处",
    },
    summer: { label: "六月的状态", type: "text", default: "北半球是夏天", maxLength: 14 },
    winter: { label: "十二月的状态", type: "text", default: "北半球是冬天", maxLength: 14 },
    directSummer: { label: "六月太阳直射哪里", type: "text", default: "太阳直射北回归线", maxLength: 18 },
    directWinter: { label: "十二月太阳直射哪里", type: "text", default: "太阳直射南回归线", maxLength: 18 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Every position below is given in this fixed 1920 × 1080 space, which Space scales to the real
 * frame. Space and Stars write the same two numbers out as literals, so a new stage size has to
 * change them as well.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles gently: halfway through its time the value is already 0.875. Used for
 * things that grow, such as the bars.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * p is not clamped here, so a p outside 0 to 1 runs past a or b. The callers pass fixed fractions
 * or values that have already been eased or clamped.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends, for movements. The two halves meet at 0.5, where both formulas give 0.5; at a
 * quarter of the time the value is still just 0.0625.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/**
 * Takes the lower of the fade in and the fade out, so a scene shorter than both fades never
 * reaches 1. A length of 0 for a or b switches that fade off, which also avoids dividing by zero.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // If at least one sentence carries words, the times from cue are used as they are. Otherwise
  // at() adds the same 0.08 s that start() adds, so that both kinds of beat stay in step.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the search and gives the fallback, just as a phrase that is not found
    // does. The comparison is with undefined because a cue at second 0 is a valid answer.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // The lag is added to a real sentence and not to the fallback. Callers chain their fallbacks,
    // as in start(1, s0 + 2), so a scene without narration still gets beats in the right order.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as an answer and stays empty, so a label can be blanked. A value of
  // another type gives way to the default from meta, and a key without a default gives "".
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Whatever is not an array drops out here, then the first array that has entries wins. An empty
  // list in the params therefore falls back to the default list, and the length that meta asks for
  // is not enforced.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

function num({ params }: SceneInput, key: string): number {
  // The first finite number wins: the param, then the default, then 0. Text such as "abc" becomes
  // NaN and falls through to the default. The min and max of meta are not applied here.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing param turns into the text "undefined", which matches no part. Object.hasOwn keeps
  // inherited names such as "toString" from counting as parts. The fallback is the first key, so
  // the order of the parts object matters.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Gives undefined for an unknown key, and also for `part`, whose entry in meta is a plain string
 * without a default.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Objects and arrays are turned away by hand because Number([]) would be 0 and Number([5]) would
 * be 5. null passes the test and becomes 0, as does an empty string.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * One transparent layer over the whole stage. The globes are canvases, not SVG, so a scene stacks
 * Svg, Earth and Svg again; what comes later in the markup covers what comes earlier.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // The width in units of the type size. Spreading the string counts code points, so a surrogate
  // pair counts once. "偏心率 0.0167" gives 3 + 7 × 0.56 = 6.92.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  // With a width of 6.92 and a room of 200, a size of 34 shrinks to about 28.9. Without a room, or
  // with an empty text, the quotient is infinite and the size stays. Letter spacing is not
  // counted.
  return Math.min(size, room / width)
}

type LabelProps = {
  x: number
  y: number
  color: string
  children: string
  size?: number
  anchor?: Anchor
  weight?: number
  spacing?: number
  opacity?: number
  /** Smaller type where the text would be wider. */
  room?: number
  /** The colour of a rim that sets the letters off from what lies behind them. */
  halo?: string
}

/**
 * The child has to be one plain string, because fitted measures it character by character. The
 * halo is painted before the fill, so of its 8 pixels only the outer 4 show around the letters.
 */
function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
  const { x, y, color, opacity, halo } = rest
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      fontWeight={weight}
      letterSpacing={spacing}
      {...(halo && { stroke: halo, strokeWidth: 8, strokeLinejoin: "round", paintOrder: "stroke" })}
    >
      {children}
    </text>
  )
}
// end of kit

// kit
import { noise3d, useCanvas } from "@quenlomir/scene"

const BG = "#070b16"
const TEXT = "#eef2fb"
const MUTED = "#8c97b0"
const SUN = "#ffc94d"
/**
 * WARM goes with the far distance and with summer, COLD with the near distance and with winter.
 * The translucent tag backgrounds further down repeat both colours as rgba values.
 */
const WARM = "#ff8a3d"
const COLD = "#6cb6ff"

/** For readings: their digits stay in place while they count. */
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
/**
 * Multiply by it to turn degrees into radians, divide by it for the way back. Tilts, latitudes and
 * camera elevations are in degrees; spin and theta are in radians.
 */
const DEG = Math.PI / 180

/** A fade from second a to second b. */
const over = (t: number, a: number, b: number, ease = sm) => ease((t - a) / (b - a))

/** The deep blue that space takes on between the sun and the edge of the picture. */
const SKY = `radial-gradient(ellipse 75% 85% at 50% 42%, #1d3568 0%, #12224a 45%, ${BG} 100%)`

type SpaceProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; zoom?: number; children: ReactNode }

/**
 * The root of every scene: a stage of 1920 × 1080, scaled into the frame. At a cut the picture gets darker, but never
 * black. It zooms from its upper edge.
 */
function Space({ input, fadeIn = 0.15, fadeOut = 0.25, zoom = 1, children }: SpaceProps) {
  const [t, dur] = [input.frame / input.fps, input.durationInFrames / input.fps]
  // The fade covers just the upper 0.4 of the opacity, so the first frame starts at 0.6 and not at
  // 0.
  const opacity = 0.6 + 0.4 * fadeEdges(t, dur, fadeIn, fadeOut)
  // The smaller ratio keeps the whole stage visible, and the offsets below centre it. A frame of
  // 1080 × 1920 gives 0.5625: the stage is 607.5 high and starts 656.25 from the top, with BG
  // above and below it.
  const fit = Math.min(input.width / 1920, input.height / 1080)
  // The translation stands before the scale and the origin is the upper left corner, so the
  // offsets count in pixels of the frame and are not scaled themselves.
  const place = `translate(${(input.width - 1920 * fit) / 2}px, ${(input.height - 1080 * fit) / 2}px) scale(${fit})`
  const type = { color: TEXT, fontFamily: input.fonts.text }
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: BG, ...type }}>
      <div style={{ ...FILL, overflow: "hidden", transform: place, transformOrigin: "0 0", opacity, background: SKY }}>
        <div style={{ ...FILL, transform: `scale(${zoom})`, transformOrigin: "50% 2%" }}>{children}</div>
      </div>
    </div>
  )
}

// Directions. The orbit lies in the plane of x and z with the sun in the origin; y points to the north.

type V3 = readonly [x: number, y: number, z: number]

const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const scaled = ([x, y, z]: V3, k: number): V3 => [k * x, k * y, k * z]
/**
 * Right-handed: x cross y gives z. The order of the arguments matters, since swapping them turns
 * the result round.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
/**
 * A vector of length 0 comes back as zeros instead of NaN.
 */
const norm = (v: V3): V3 => scaled(v, 1 / (Math.hypot(...v) || 1))

/** What is right, up and towards the viewer on the screen. */
type Cam = { R: V3; U: V3; D: V3 }

/** A camera that looks at the sun from so many degrees above the orbit. */
function lookFrom(elevation: number): Cam {
  // The three directions are perpendicular unit vectors, which project and paintGlobe rely on. At
  // 0 degrees the orbit is seen edge-on and north is up; at 90 degrees the view is straight down
  // from the north, and up on the screen is -z.
  const [sin, cos] = [Math.sin(elevation * DEG), Math.cos(elevation * DEG)]
  return { R: [1, 0, 0], U: [0, cos, -sin], D: [0, sin, cos] }
}

/** A view of the orbit: the sun's place on the screen, and pixels for one semi-major axis. */
type OrbitView = { cam: Cam; x: number; y: number; k: number }

/**
 * A parallel projection: depth is dropped, so nothing shrinks with distance. The minus sign is
 * there because y grows downwards on the screen. For x 960, y 480, k 700 and 26 degrees, the March
 * point [0, 0, -1] lands at 960 and about 173.
 */
const project = (p: V3, { cam, x, y, k }: OrbitView) => ({ x: x + k * dot(p, cam.R), y: y - k * dot(p, cam.U) })

/** From the sun to the earth: 0 is December, a quarter turn March, half a turn June. */
const orbitDir = (theta: number): V3 => [Math.cos(theta), 0, -Math.sin(theta)]

/** Where the north pole points. In June it leans towards the sun. */
const axisDir = (tilt: number): V3 => [Math.sin(tilt * DEG), Math.cos(tilt * DEG), 0]

/** Days count from 0 on 1 January. */
const thetaOfDay = (day: number) => (2 * Math.PI * (day - 355)) / 365.25

/** The earth's place on its ellipse, which is nearest to the sun in early January. */
function keplerPoint(theta: number, e = 0.0167): V3 {
  // The equation of an ellipse with the sun in one focus, in units of the semi-major axis. The
  // cosine is 1 at day 2.5, which gives 1 - e = 0.9833; on the opposite side the distance is 1 + e
  // = 1.0167. The result is therefore not a unit vector, unlike orbitDir.
  return scaled(orbitDir(theta), (1 - e * e) / (1 + e * Math.cos(theta - thetaOfDay(2.5))))
}

// Texts

type Align = "start" | "middle" | "end"
type ReadingProps = {
  x: number
  y: number
  children: ReactNode
  size?: number
  color?: string
  opacity?: number
  anchor?: Align
  weight?: number
}

function Reading({ x, y, children, size = 28, color = MUTED, anchor = "start", ...rest }: ReadingProps) {
  const { opacity, weight = 500 } = rest
  const type = { fontFamily: MONO, fontSize: size, fontWeight: weight }
  // Without "pre", SVG text would collapse runs of spaces, and padded figures would shift.
  return (
    <text x={x} y={y} fill={color} opacity={opacity} textAnchor={anchor} style={{ ...type, whiteSpace: "pre" }}>
      {children}
    </text>
  )
}

type TagProps = {
  x: number
  y: number
  text: string
  color?: string
  bg?: string
  border?: string
  size?: number
  opacity?: number
  anchor?: Align
  mono?: boolean
}

function Tag({ x, y, text, color = TEXT, bg = "rgba(14,20,36,.88)", size = 28, ...rest }: TagProps) {
  const { border = color, opacity = 1, anchor = "middle", mono } = rest
  // SVG offers no width before layout, so the box is sized from an estimate, with characters up to
  // U+00FF counted as narrow. The factors are larger than those in fitted, so that the text keeps
  // clear of the border.
  const letters = [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.62 : 1.02), 0)
  // The extra 1.1 is the padding of both ends together. "只差约 3%" at size 44 gives (3 × 1.02 + 3 ×
  // 0.62 + 1.1) × 44, about 265 pixels.
  const width = (letters + 1.1) * size
  // The anchor says which part of the box x stands for: its left end, its middle or its right end.
  // The text itself is centred in the box in all three cases.
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  // y is close to the baseline and not the top of the box. The box runs from 1.05 sizes above y to
  // 0.55 below it, so a change of size grows it mostly upwards.
  return (
    <g opacity={opacity}>
      <rect
        x={left}
        y={y - 1.05 * size}
        width={width}
        height={1.6 * size}
        rx={0.8 * size}
        fill={bg}
        stroke={border}
        strokeOpacity={0.55}
        strokeWidth={2}
      />
      <text
        x={left + width / 2}
        y={y + 0.1 * size}
        fontSize={size}
        fontWeight={700}
        fill={color}
        textAnchor="middle"
        style={mono ? { fontFamily: MONO } : undefined}
      >
        {text}
      </text>
    </g>
  )
}

// Lines

/** An arc round (cx, cy) from one angle to the other: 0 points right, and angles grow upwards. */
function arcPath(cx: number, cy: number, r: number, from: number, to: number): string {
  const on = (angle: number) => `${cx + r * Math.cos(angle * DEG)} ${cy - r * Math.sin(angle * DEG)}`
  // The first flag picks the long way round for more than 180 degrees. The second is 0 for growing
  // angles, because SVG counts clockwise as 1 on a screen whose y points down. Equal angles put
  // both ends on one point, and SVG then draws no arc.
  return `M${on(from)}A${r} ${r} 0 ${Math.abs(to - from) > 180 ? 1 : 0} ${to > from ? 0 : 1} ${on(to)}`
}

type LineProps = {
  from: { x: number; y: number }
  to: { x: number; y: number }
  color: string
  width?: number
  dash?: string
  opacity?: number
}

/**
 * Round caps lengthen each dash by the line's width: "14 12" at width 3 shows as 17 on and 9 off.
 * A dash offset is not set here, so one on a surrounding group is inherited; Sunlight depends on
 * that.
 */
const Line = ({ from, to, color, width = 3, dash, opacity }: LineProps) => (
  <line
    x1={from.x}
    y1={from.y}
    x2={to.x}
    y2={to.y}
    stroke={color}
    strokeWidth={width}
    strokeLinecap="round"
    strokeDasharray={dash}
    opacity={opacity}
  />
)

type OrbitProps = { view: OrbitView; e?: number; color?: string; width?: number; dash?: string; opacity?: number }

function OrbitPath({ view, e = 0, color = "rgba(200,215,255,.55)", width = 2.5, dash, opacity }: OrbitProps) {
  // A point every 2 degrees, joined by straight lines and closed by Z, so the last point must not
  // repeat the first.
  const points = Array.from({ length: 180 }, (_, i) => {
    const theta = (2 * Math.PI * i) / 180
    // Without an eccentricity this is a circle round the sun with the radius k. With one, the sun
    // sits in a focus, so the two curves drawn in Distance come apart slightly.
    const { x, y } = project(e ? keplerPoint(theta, e) : orbitDir(theta), view)
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  const path = `M${points.join("L")}Z`
  return <path d={path} fill="none" stroke={color} strokeWidth={width} strokeDasharray={dash} opacity={opacity} />
}

// The sky

function Stars({ frame, opacity = 1, count = 160 }: { frame: number; opacity?: number; count?: number }) {
  // The generator is made anew for each render, and the stars stay in place because the same seed
  // starts the same row of numbers. Each star takes four numbers in a fixed order, so one more
  // call would rearrange the whole sky.
  const random = seeded(7)
  const stars = Array.from({ length: count }, () => {
    const [x, y, size, turn] = [random() * 1920, random() * 1080, random(), random() * 2 * Math.PI]
    // Swings between 0.5 and 1. Larger stars flicker up to twice as fast, and turn gives each its
    // own starting point.
    const twinkle = 0.75 + 0.25 * Math.sin(0.05 * frame * (1 + size) + turn)
    // The cube keeps most stars small: a size of 0.5 gives a radius of about 1.2, while the
    // largest come close to 3.1.
    return { x, y, r: 0.9 + 2.2 * size ** 3, opacity: (0.3 + 0.65 * size) * twinkle }
  })
  return (
    <Svg style={{ opacity }}>
      {stars.map(({ x, y, r, opacity }, i) => (
        <circle key={i} cx={x} cy={y} r={r} fill="#dfe8ff" opacity={opacity} />
      ))}
    </Svg>
  )
}

type SunProps = { id: string; x: number; y: number; r: number; frame: number; opacity?: number; rays?: boolean }

/** Each sun of a frame needs an id of its own. */
function Sun({ id, x, y, r, frame, opacity, rays = true }: SunProps) {
  // Gradient ids count for the whole document, not for one svg, so two suns with the same id would
  // share one set of colours. The offsets serve as keys and have to differ within a gradient.
  const shade = (name: string, stops: readonly (readonly [offset: number, color: string])[]) => (
    <radialGradient id={`${id}-${name}`}>
      {stops.map(([offset, color]) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </radialGradient>
  )
  // Painted from back to front: the glow, then the rays, then the disc. Even rays reach 1.75 radii
  // and odd ones 1.45, and the whole wreath turns 0.15 degrees per frame.
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      {shade("core", [
        [0, "#fffbe8"],
        [0.55, "#ffe08a"],
        [1, "#ffb53d"],
      ])}
      {shade("glow", [
        [0, "rgba(255,200,80,.55)"],
        [0.45, "rgba(255,170,60,.16)"],
        [1, "rgba(255,150,40,0)"],
      ])}
      <circle r={3.4 * r} fill={`url(#${id}-glow)`} />
      {rays && (
        <g
          transform={`rotate(${0.15 * frame})`}
          stroke="#ffd36b"
          strokeOpacity={0.55}
          strokeWidth={0.07 * r}
          strokeLinecap="round"
        >
          {Array.from({ length: 16 }, (_, i) => (
            <line key={i} x1={1.15 * r} x2={(i % 2 ? 1.45 : 1.75) * r} transform={`rotate(${22.5 * i})`} />
          ))}
        </g>
      )}
      <circle r={r} fill={`url(#${id}-core)`} />
    </g>
  )
}

// The earth

type Globe = {
  x: number
  y: number
  r: number
  cam: Cam
  /** From the earth towards the sun. */
  sun: V3
  /**
   * Has to be a unit vector. paintGlobe would normalise it, but EarthAxis multiplies it by the
   * radius as it is, and its line would then miss the pole.
   */
  axis: V3
  /** How far it has turned, in radians. */
  spin: number
  /** Where the tropics and the polar circles lie; without it there are no lines. */
  lines?: number
  /** A latitude that stands out. */
  mark?: number
  /** How bright the side without sun is. */
  night?: number
}

type Rgb = readonly [r: number, g: number, b: number]

/**
 * Made once when the module loads, so the continents keep their shapes from frame to frame. LAND
 * sets the large forms, and COASTS roughens their edges at a higher frequency and less than half
 * the weight.
 */
const LAND = /* @__PURE__ */ noise3d(4403)
const COASTS = /* @__PURE__ */ noise3d(911)

/** Land, sea and ice at a point of a globe that turns about z. */
function groundAt(x: number, y: number, z: number, lat: number): Rgb {
  const land = LAND(1.7 * x, 1.7 * y, 1.7 * z) + 0.45 * COASTS(4.1 * x, 4.1 * y, 4.1 * z)
  // Ice is tested first and so covers land and sea alike. It reaches further from the pole over
  // land: a land value of 0.5 puts the edge at 70 degrees, one of -0.5 at 74.
  if (Math.abs(lat) > 72 - 4 * land) return [222, 232, 244]
  if (land <= 0.2) return [30, 86, 160]
  return land < 0.26 ? [120, 150, 110] : [86, 138, 92]
}

/**
 * The tilt fixes all four circles: 23.44 puts the tropics at ±23.44 and the polar circles at
 * ±66.56. The equator comes first, and where bands overlap, the later entry is blended over the
 * earlier one.
 */
function linesOf(tilt: number): readonly (readonly [lat: number, color: Rgb, strength: number])[] {
  const [tropic, polar]: Rgb[] = [
    [255, 205, 120],
    [200, 225, 255],
  ]
  return [
    [0, [190, 210, 235], 0.55],
    [tilt, tropic, 0.5],
    [-tilt, tropic, 0.5],
    [90 - tilt, polar, 0.4],
    [tilt - 90, polar, 0.4],
  ]
}

/**
 * The same orange as WARM, as numbers, because tint blends channel by channel.
 */
const MARK: Rgb = [255, 138, 61]
/**
 * Blends into the pixel that is already there, so the ground colour must be written first. The
 * clamped array rounds and cuts off at 0 and 255, so a light above 1 cannot overflow. The alpha
 * byte stays as it is.
 */
function tint(data: Uint8ClampedArray, at: number, color: Rgb, light: number, strength: number): void {
  for (let c = 0; c < 3; c++) data[at + c] = mix(data[at + c], color[c] * light, strength)
}

/**
 * Works backwards from the screen: for each pixel inside the disc it finds the point of the sphere
 * that faces the viewer, asks for that point's latitude and ground, and then lights it by its
 * angle to the sun.
 */
function paintGlobe(context: CanvasRenderingContext2D, size: number, globe: Globe): void {
  const { r, cam, sun, spin, mark, night = 0.16 } = globe
  const axis = norm(globe.axis)
  // Together with east, this spans the plane of the equator. For an axis from axisDir it is [0, 0,
  // -1]. An axis that lay exactly along x would have a cross product of zero, and no such
  // direction would come out.
  const zero = norm(cross(axis, [1, 0, 0]))
  const east = cross(axis, zero)
  const lines = globe.lines === undefined ? [] : linesOf(globe.lines)
  const [sin, cos] = [Math.sin(spin), Math.cos(spin)]
  // A new image is fully transparent, so the pixels skipped below stay clear around the globe.
  const image = context.createImageData(size, size)
  const { data } = image
  for (let py = 0; py < size; py++) {
    // u and v are the pixel's centre measured in radii; v is negated because rows run downwards
    // and up is positive here.
    const v = -(py + 0.5 - size / 2) / r
    for (let px = 0; px < size; px++) {
      const u = (px + 0.5 - size / 2) / r
      const d2 = u * u + v * v
      // A cheap test ahead of the square root. For a radius above about 20 it lies outside the
      // soft rim computed next, so it cuts away nothing that would be seen.
      if (d2 > 1.06) continue
      // How much of the pixel the globe covers, which smooths the rim: 0.6 exactly on the edge, 1
      // from 0.4 pixels inside it, and 0 from 0.6 pixels outside.
      const edge = clamp((1 - Math.sqrt(d2)) * r + 0.6)
      if (edge <= 0) continue
      // The height of the sphere towards the viewer. Rim pixels can lie just outside the disc,
      // where 1 - d2 is negative and the root would be NaN.
      const w = Math.sqrt(Math.max(0, 1 - d2))
      // Turns the screen direction (u, v, w) into the coordinates of the orbit, in which sun and
      // axis are given.
      const nx = u * cam.R[0] + v * cam.U[0] + w * cam.D[0]
      const ny = u * cam.R[1] + v * cam.U[1] + w * cam.D[1]
      const nz = u * cam.R[2] + v * cam.U[2] + w * cam.D[2]
      // The sine of the latitude. The clamp catches rounding and the rim pixels whose vector is a
      // little longer than 1; Math.asin would return NaN for them.
      const up = clamp(nx * axis[0] + ny * axis[1] + nz * axis[2], -1, 1)
      const a = nx * zero[0] + ny * zero[1] + nz * zero[2]
      const b = nx * east[0] + ny * east[1] + nz * east[2]
      const lat = Math.asin(up) / DEG
      // The spin turns the point at which the ground is looked up and nothing else. Latitude and
      // light are taken from the unturned point, so the circles and the edge of the night stay put
      // while the land moves.
      const ground = groundAt(a * cos - b * sin, a * sin + b * cos, up, lat)

      // The cosine of the sun's angle, provided that sun has length 1. paintGlobe does not
      // normalise it as it does the axis, so a caller with a longer or shorter vector has to.
      const toSun = nx * sun[0] + ny * sun[1] + nz * sun[2]
      // A soft edge between night and day: 0 up to a cosine of -0.05, one half at 0.03, and 1 from
      // 0.11.
      const day = sm((toSun + 0.05) / 0.16)
      // The power below 1 lifts the light where the sun stands low; a negative base would give
      // NaN, hence the Math.max. The last factor darkens the globe towards its rim. With the sun
      // overhead in the middle of the disc, the light is 1.15.
      const light = mix(night, 0.3 + 0.85 * Math.max(0, toSun) ** 0.7, day) * (0.7 + 0.3 * w)
      const at = 4 * (py * size + px)
      for (let c = 0; c < 3; c++) data[at + c] = ground[c] * light
      data[at + 3] = 255 * edge
      // As wide on the screen near the edge as in the middle, as far as that goes.
      const half = 1.1 / (r * DEG) / Math.max(0.35, w)
      // half is in degrees of latitude and comes from 1.1 pixels: at a radius of 225 it is about
      // 0.28, for a line some 2.2 pixels wide. Near the rim it grows to at most 1 / 0.35 times
      // that.
      for (const [line, color, strength] of lines) {
        // A line keeps 0.45 of its light on the night side, so it can still be followed through
        // the dark half.
        if (Math.abs(lat - line) < half) tint(data, at, color, mix(0.45, 1, day), strength)
      }
      if (mark !== undefined && Math.abs(lat - mark) < 1.6 * half) tint(data, at, MARK, 1, 0.95)
    }
  }
  // Replaces the pixels of the canvas, their transparency included, instead of blending. The
  // previous frame therefore needs no clearing.
  context.putImageData(image, 0, 0)
}

function Earth({ frame, globe, opacity = 1 }: { frame: number; globe: Globe; opacity?: number }) {
  // A canvas needs whole pixels, and the 6 leave at least 3 on each side for the soft rim. A
  // radius of 46 gives 98.
  const size = Math.ceil(2 * globe.r) + 6
  const ref = useCanvas(frame, context => paintGlobe(context, size, globe))
  const place = { left: globe.x - size / 2, top: globe.y - size / 2, width: size, height: size }
  return <canvas ref={ref} width={size} height={size} style={{ position: "absolute", ...place, opacity }} />
}

type AxisProps = { globe: Globe; ext?: number; color?: string; opacity?: number; width?: number }

/** The ends of the axis that stick out, and a rim of air. Goes over the globe. */
function EarthAxis({ globe, ext = 1.45, color = TEXT, opacity, width = 3 }: AxisProps) {
  const { x, y, r, cam, axis } = globe
  // The axis as it appears on the screen, one radius long at most; a camera further above the
  // orbit shortens it. at(1) and at(-1) are where the poles appear, and the ends are drawn
  // outwards from there.
  const [ax, ay] = [dot(axis, cam.R) * r, -dot(axis, cam.U) * r]
  const at = (k: number) => ({ x: x + k * ax, y: y + k * ay })
  const tip = at(ext)
  return (
    <g opacity={opacity}>
      <circle cx={x} cy={y} r={r + 2} fill="none" stroke="rgba(140,190,255,.35)" strokeWidth={Math.max(2, 0.05 * r)} />
      <Line from={at(1)} to={tip} color={color} width={width} />
      <Line from={at(-1)} to={at(-0.85 * ext)} color={color} width={width} opacity={0.6} />
      <circle cx={tip.x} cy={tip.y} r={1.6 * width} fill={color} />
    </g>
  )
}
// end of kit

function Distance(props: SceneInput) {
  const { frame } = props
  const { t, start, end, at } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2.4)
  const s2 = start(2, s1 + 6)
  const e1 = end(1, s2 - 0.2)
  // If the word is not found, the beat falls 36 % into the second sentence, and the one for the
  // difference 80 % into it. With no narration at all that means about 4.6 s and 7.1 s.
  const farT = at(txt(props, "farCue"), mix(s1, e1, 0.36))
  const diffT = at(txt(props, "diffCue"), mix(s1, e1, 0.8))
  // The orbit's fade starts before the scene does, so the first frame already shows it at about
  // 0.39 and is not empty.
  const [draw, circle] = [over(t, -0.3, 0.4), over(t, s0 + 0.7, s0 + 1.3)]
  // Moves the orbit from the middle to the left. Its circle then ends at 560 + 350 = 910, clear of
  // the bars that begin at 1080.
  const slide = over(t, s1 - 0.1, s1 + 0.7, inOut)
  const view: OrbitView = {
    cam: lookFrom(90),
    x: mix(960, 560, slide),
    y: mix(455, 440, slide),
    k: mix(318, 350, slide),
  }
  // Starts in early July and covers 0.55 of a year by s2, which ends at day 386 or so. A count
  // beyond one year does no harm, because the angle goes into sine and cosine. The minimum of 4 s
  // keeps the earth from racing when the sentences are short.
  const day = 185 + (365.25 * 0.55 * (t - s0)) / Math.max(4, s2 - s0)
  const e = num(props, "eccentricity")
  const place = keplerPoint(thetaOfDay(day), e)
  const tilt = num(props, "tiltDeg")
  // place is a little longer or shorter than 1, so the direction to the sun is normalised here.
  // The scenes that use orbitDir can do without that.
  const globe: Globe = {
    ...project(place, view),
    r: 46,
    cam: view.cam,
    sun: norm(scaled(place, -1)),
    axis: axisDir(tilt),
    spin: 1.5 * t,
  }
  return (
    <Space input={props}>
      <Stars frame={frame} opacity={0.7} />
      <Svg>
        <OrbitPath view={view} e={e} color="rgba(220,230,255,.85)" width={3} opacity={draw} />
        <OrbitPath view={view} color={SUN} width={2} dash="4 10" opacity={0.9 * circle} />
        <Sun id="ds" x={view.x} y={view.y} r={76} frame={frame} />
        <Tag
          x={view.x}
          y={view.y + view.k + 50}
          text={txt(props, "eccLabel")}
          opacity={circle * (1 - 0.4 * slide)}
          mono
        />
        <Label x={view.x} y={view.y - view.k - 26} size={28} anchor="middle" color={SUN} opacity={circle}>
          {txt(props, "circleLabel")}
        </Label>
      </Svg>
      <Earth frame={frame} globe={globe} opacity={draw} />
      <Svg style={{ opacity: (1 - over(t, s2 - 0.3, s2)) * over(t, s1 - 0.2, s1 + 0.3) }}>
        <Bars
          props={props}
          near={over(t, s1 + 0.1, s1 + 1, out3)}
          far={over(t, farT - 0.05, farT + 0.85, out3)}
          diff={over(t, diffT - 0.05, diffT + 0.35, out3)}
        />
      </Svg>
      <Hemispheres props={props} from={s2} />
    </Space>
  )
}

/** Both distances from one line on, so that the far one's surplus stands beside the end of the near one. */
function Bars({ props, near, far, diff }: { props: SceneInput; near: number; far: number; diff: number }) {
  const [nearValue, farValue] = [num(props, "nearValue"), num(props, "farValue")]
  // The far value fills the whole 680 pixels. With 1.471 and 1.521, the near bar is about 658
  // long, which leaves some 22 pixels of surplus, or 3.3 %. The chain of || avoids a division by
  // zero when values are 0.
  const perUnit = 680 / (farValue || nearValue || 1)
  // label is the key of the param and the React key at once. grown drives both the length of the
  // bar and the figure below it, so the two count up together.
  const bars = [
    { value: nearValue, grown: near, color: COLD, label: "nearLabel", y: 330 },
    { value: farValue, grown: far, color: WARM, label: "farLabel", y: 530 },
  ]
  // Taken from the full value and not from the growing one, so the dashed line stands still while
  // the far bar runs past it.
  const nearEnd = 1080 + nearValue * perUnit
  return (
    <>
      {bars.map(({ value, grown, color, label, y }) => (
        <g key={label}>
          <Label x={1080} y={y - 34} size={32} color={color} opacity={sm(3 * grown)}>
            {txt(props, label)}
          </Label>
          <rect x={1080} y={y} width={680} height={44} rx={10} fill="rgba(255,255,255,.05)" />
          <rect x={1080} y={y} width={value * perUnit * grown} height={44} rx={10} fill={color} opacity={0.85} />
          <Reading x={1080} y={y + 100} size={40} color={TEXT} weight={700} opacity={sm(2 * grown)}>
            {`${(value * grown).toFixed(3)} ${txt(props, "unit")}`}
          </Reading>
        </g>
      ))}
      <Line from={{ x: nearEnd, y: 300 }} to={{ x: nearEnd, y: 590 }} color={TEXT} width={2} dash="4 6" opacity={far} />
      <g transform={`translate(1420 730) scale(${0.8 + 0.2 * diff})`} opacity={diff}>
        <Tag x={0} y={0} text={txt(props, "diffLabel")} size={44} color={SUN} />
      </g>
    </>
  )
}

/** One day, one distance, and two seasons. */
function Hemispheres({ props, from }: { props: SceneInput; from: number }) {
  // cues calls useScene, so it stays above the early return; hooks have to run in the same order
  // in each render.
  const { t } = cues(props)
  const shown = over(t, from - 0.05, from + 0.65)
  // Nothing is mounted until the globe can be seen, which spares painting a large canvas pixel by
  // pixel behind the bars.
  if (shown <= 0.01) return null
  const tilt = num(props, "tiltDeg")
  // The negative tilt leans the north pole to the left, where the sun stands, so the north has
  // summer. The 0.2 in the sun's direction turns a little more of the lit side towards the viewer.
  const globe: Globe = {
    ...{ x: 1330, y: 440, r: 225 },
    cam: lookFrom(4),
    sun: norm([-1, 0, 0.2]),
    axis: axisDir(-tilt),
    spin: 0.8 * t,
    lines: tilt,
  }
  // key is also the name of the param that holds the text. line holds the heights of the pointer's
  // two ends, from the globe at x 1500 to the tag at 1590, and the south follows half a second
  // after the north.
  const sides = [
    { key: "north", at: from + 0.3, line: [330, 300], color: WARM, bg: "rgba(255,138,61,.22)" },
    { key: "south", at: from + 0.8, line: [560, 600], color: COLD, bg: "rgba(108,182,255,.2)" },
  ]
  return (
    <>
      <Earth frame={props.frame} globe={globe} opacity={shown} />
      <Svg style={{ opacity: shown }}>
        <EarthAxis globe={globe} ext={1.35} />
        <Tag x={1330} y={100} text={txt(props, "sameDay")} size={32} />
        {sides.map(({ key, at, line: [y1, y2], color, bg }) => (
          <g key={key} opacity={over(t, at, at + 0.5)}>
            <Line from={{ x: 1500, y: y1 }} to={{ x: 1590, y: y2 }} color={color} />
            <Tag x={1600} y={y2} text={txt(props, key)} size={32} color={color} bg={bg} anchor="start" />
          </g>
        ))}
        <Label x={1330} y={800} size={40} anchor="middle" color={SUN} opacity={over(t, from + 1.4, from + 2)}>
          {txt(props, "puzzle")}
        </Label>
      </Svg>
    </>
  )
}

function Tilt(props: SceneInput) {
  const { frame } = props
  const { t, start } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2)
  const s2 = start(2, s1 + 3.5)
  // Despite its name, this drives a cross-fade of 0.9 s. The easing is clamped and reaches exactly
  // 0 and 1, so the two views are mounted together during the change and singly before and after
  // it.
  const zoom = over(t, s2 - 0.15, s2 + 0.75, inOut)
  return (
    <Space input={props}>
      <Stars frame={frame} opacity={0.7} />
      {zoom < 1 && (
        <div style={{ ...FILL, opacity: 1 - zoom }}>
          <CloseUp props={props} s0={s0} s1={s1} />
        </div>
      )}
      {zoom > 0 && (
        <div style={{ ...FILL, opacity: zoom }}>
          <Panorama props={props} from={s2} />
        </div>
      )}
    </Space>
  )
}

/** The axis tips from upright, and the angle is measured. */
function CloseUp({ props, s0, s1 }: { props: SceneInput; s0: number; s1: number }) {
  const { t } = cues(props)
  const whole = num(props, "tiltDeg")
  // The globe tips first; the arc and the figure run on their own clock, measured, with the second
  // sentence. The globe's lines take the whole tilt, so the circles keep their latitudes while it
  // tips.
  const tilt = whole * over(t, s0 + 0.5, s0 + 1.7, inOut)
  const measured = whole * over(t, s1 + 0.1, s1 + 1.5, inOut)
  const guide = over(t, s1 - 0.1, s1 + 0.4)
  const [x, y, r] = [960, 430, 230]
  const globe: Globe = {
    ...{ x, y, r },
    cam: lookFrom(4),
    sun: norm([-1, 0, 0.25]),
    axis: axisDir(tilt),
    spin: 0.7 * t,
    lines: whole,
  }
  // The orbit's plane is drawn before the globe and hidden where the globe covers it. The axis,
  // the upright and the arc come afterwards and lie on top.
  return (
    <>
      <Svg>
        <ellipse
          cx={x}
          cy={y}
          rx={560}
          ry={60}
          fill="none"
          stroke="rgba(200,215,255,.35)"
          strokeWidth={2}
          strokeDasharray="6 10"
        />
        <Label x={1500} y={510} size={28} anchor="end" color={MUTED}>
          {txt(props, "planeLabel")}
        </Label>
      </Svg>
      <Earth frame={props.frame} globe={globe} />
      <Svg>
        <EarthAxis globe={globe} ext={1.55} width={4} />
        <Label
          x={x + 1.6 * r * Math.sin(tilt * DEG) + 18}
          y={y - 1.6 * r * Math.cos(tilt * DEG) + 10}
          size={34}
          color={TEXT}
        >
          {txt(props, "axisLabel")}
        </Label>
        <g opacity={guide}>
          <Line from={{ x, y: 40 }} to={{ x, y: 760 }} color={MUTED} width={2.5} dash="10 10" />
          <Label x={x - 20} y={70} size={28} anchor="end" color={MUTED}>
            {txt(props, "normalLabel")}
          </Label>
          <path d={arcPath(x, y, 300, 90, 90 - measured)} fill="none" stroke={SUN} strokeWidth={4} />
          <Reading x={1300} y={170} size={92} color={SUN} weight={700}>
            {`${measured.toFixed(2)}°`}
          </Reading>
        </g>
        <Label x={120} y={160} size={64} weight={800} color={TEXT} opacity={over(t, s0, s0 + 0.5)}>
          {txt(props, "tiltTitle")}
        </Label>
      </Svg>
    </>
  )
}

/**
 * Quarter turns counted from December: December, March, June, September. On the screen they are
 * right, far, left and near. The months param and the destructuring in Seasons use the same order.
 */
const SOLSTICES = [0, 1, 2, 3].map(i => (i * Math.PI) / 2)

/** A whole year: wherever the earth has been, its axis points to one star. */
function Panorama({ props, from }: { props: SceneInput; from: number }) {
  const { frame } = props
  const { t, dur } = cues(props)
  const view: OrbitView = { cam: lookFrom(26), x: 960, y: 480, k: 700 }
  // Runs from 0 to 1, starting 0.2 s after the view appears and ending 0.6 s before the scene
  // does. The 2.5 s are a lower limit, so in a very short scene the year is cut off instead of
  // rushed.
  const year = clamp((t - from - 0.2) / Math.max(2.5, dur - from - 0.8))
  const axis = axisDir(num(props, "tiltDeg"))
  // Uses a circle, not the ellipse. place therefore has length 1, and its negative can serve as
  // the sun's direction without normalising. The axis is the same object for each position.
  const earthAt = (theta: number, r: number, spin: number): Globe => {
    const place = orbitDir(theta)
    return { ...project(place, view), r, cam: view.cam, sun: scaled(place, -1), axis, spin, night: 0.4 }
  }
  // Starts at half a turn, which is June, and makes one full turn. A quarter of the way through,
  // the angle is 1.5 π, and the earth passes in front of the sun in September.
  const moving = earthAt(Math.PI * (1 + 2 * year), 70, 2 * t)
  const passed = SOLSTICES.map((theta, i) => {
    // When the earth gets there, as a share of the year: June 0, September 0.25, December 0.5,
    // March 0.75. The copy begins to show 0.02 ahead of that and is complete 0.04 after it.
    const since = ((i + 2) % 4) / 4
    return { globe: earthAt(theta, 56, i), on: sm((year - since + 0.02) / 0.06) }
  })
  // The lean of the axis on the screen. It is shared by all positions, which is why the dashed
  // lines come out parallel.
  const [ax, ay] = [dot(axis, view.cam.R), -dot(axis, view.cam.U)]
  const pole = over(year, 0.5, 0.7)
  return (
    <>
      <Svg>
        <OrbitPath view={view} />
        <Sun id="tl" x={view.x} y={view.y} r={88} frame={frame} />
        {passed.map(({ globe, on }, i) => {
          const far = { x: globe.x + 260 * ax, y: globe.y + 260 * ay }
          return <Line key={i} from={globe} to={far} color={SUN} width={2} dash="5 9" opacity={0.55 * on} />
        })}
        <Polaris ax={ax} text={txt(props, "polaris")} opacity={pole} />
      </Svg>
      {passed.map(({ globe, on }, i) => on > 0 && <Earth key={i} frame={frame} globe={globe} opacity={0.8 * on} />)}
      <Earth frame={frame} globe={moving} />
      <Svg>
        {passed.map(({ globe, on }, i) => (
          <EarthAxis key={i} globe={globe} ext={1.7} width={2.5} color={SUN} opacity={on} />
        ))}
        <EarthAxis globe={moving} ext={1.6} />
      </Svg>
    </>
  )
}

/** It stands at the upper edge, further right the more the axis leans, and clear of the earth that passes below. */
function Polaris({ ax, text, opacity }: { ax: number; text: string; opacity: number }) {
  // Ten corners in steps of 36 degrees, with radii of 25 and 10 in turn, make a star with five
  // points. The 90 degrees taken off put the first point at the top.
  const points = Array.from({ length: 10 }, (_, i) => {
    const [r, a] = [i % 2 ? 10 : 25, (36 * i - 90) * DEG]
    return `${r * Math.cos(a)} ${r * Math.sin(a)}`
  })
  // At 23.44 degrees the star stands near x 1318. The limit of 1500 takes hold from a tilt of
  // about 37 degrees and leaves room for the text to its right.
  return (
    <g transform={`translate(${Math.min(1500, 960 + 900 * ax)} 84)`} opacity={opacity}>
      <polygon points={points.join(" ")} fill="#fff4c4" />
      <Label x={40} y={10} size={32} color="#fff4c4">
        {text}
      </Label>
    </g>
  )
}

/** How large the earth is while it travels from June to December. */
const GLOBE = 124

function Seasons(props: SceneInput) {
  const { frame } = props
  const { t, dur, start, end } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 3.2)
  // The earth has arrived when the voice tells what it is like there.
  const arrival = mix(s1, end(1, dur - 1.3), 0.75)
  const view: OrbitView = { cam: lookFrom(22), x: 960, y: 420, k: 680 }
  // Sets off 0.3 s after the second sentence begins and takes at least 2 s, even if that means
  // arriving after the planned moment.
  const travel = inOut((t - s1 - 0.3) / Math.max(2, arrival - s1 - 0.3))
  const tilt = num(props, "tiltDeg")
  const earthAt = (theta: number, spin: number): Globe => {
    const place = orbitDir(theta)
    const turned = { sun: scaled(place, -1), axis: axisDir(tilt), spin, lines: tilt, night: 0.3 }
    return { ...project(place, view), r: GLOBE, cam: view.cam, ...turned }
  }
  // Half a turn, from June on the left past September in front to December on the right.
  const globe = earthAt(Math.PI * (1 + travel), 1.6 * t)
  // A faint copy left behind at the start, with a fixed spin so that it stands still beside the
  // moving globe. It is mounted once the journey has begun.
  const june = earthAt(Math.PI, 0)
  const [right, far, left, near] = SOLSTICES.map(theta => project(orbitDir(theta), view))
  // Ends with the journey and not with the clock: the June texts are gone by the time 15 % of the
  // way is done. Those for December come in between 93 % and 99 %, just before the earth stops.
  const summer = over(t, s0 - 0.05, s0 + 0.45) * (1 - sm((travel - 0.05) / 0.1))
  const winter = sm((travel - 0.93) / 0.06)
  const months = list(props, "months")
  // The indexes follow the order of the months param, so June is entry 2 and December entry 0. The
  // 196 pixels clear the globe's radius of 124. A list that is too short gives undefined, which is
  // drawn as an empty label.
  const tags = [
    { text: months[2], x: left.x, y: left.y - 196, color: WARM, size: 44, opacity: over(t, s0, s0 + 0.4) },
    { text: months[1], x: far.x, y: far.y - 40, color: TEXT, size: 32, opacity: 0.9 * over(t, s1 + 0.2, s1 + 0.8) },
    { text: months[3], x: near.x, y: near.y + 168, color: TEXT, size: 32, opacity: sm((travel - 0.4) / 0.1) },
    { text: months[0], x: right.x, y: right.y - 196, color: COLD, size: 44, opacity: winter },
  ]
  return (
    <Space input={props}>
      <Stars frame={frame} opacity={0.7} />
      <Svg>
        <OrbitPath view={view} />
        <Sunlight from={view} to={globe} frame={frame} />
        <Sun id="ss" x={view.x} y={view.y} r={100} frame={frame} />
        {[right, far, left, near].map(({ x, y }) => (
          <circle key={`${x} ${y}`} cx={x} cy={y} r={7} fill={TEXT} opacity={0.5} />
        ))}
      </Svg>
      {travel > 0.02 && <Earth frame={frame} globe={june} opacity={0.35} />}
      <Earth frame={frame} globe={globe} />
      <Svg>
        <EarthAxis globe={globe} ext={1.5} />
        {tags.map(({ text, ...place }, i) => (
          <Label key={i} anchor="middle" {...place}>
            {text ?? ""}
          </Label>
        ))}
        <State
          at={left}
          texts={[txt(props, "summer"), txt(props, "directSummer")]}
          color={WARM}
          bg="rgba(255,138,61,.3)"
          opacity={summer}
        />
        <State
          at={right}
          texts={[txt(props, "winter"), txt(props, "directWinter")]}
          color={COLD}
          bg="rgba(108,182,255,.25)"
          opacity={winter}
        />
      </Svg>
    </Space>
  )
}

type Place = { x: number; y: number }

/** Three parallel rays, marching towards the earth. */
function Sunlight({ from, to, frame }: { from: Place; to: Place; frame: number }) {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  const [ux, uy] = [(to.x - from.x) / length, (to.y - from.y) / length]
  // Goes along the line to the earth and then sideways by off, at a right angle. In June the
  // direction is (-1, 0), so a ray with off 56 starts at x 830, y 364 and ends at x 412.
  const at = (along: number, off: number) => ({ x: from.x + along * ux - off * uy, y: from.y + along * uy + off * ux })
  // The lines inherit the offset from this group. A negative offset pushes the dashes from the sun
  // towards the earth, 2 pixels per frame. A ray needs 130 + 124 + 8 = 262 pixels; at the near
  // point the distance is about 255, so its ends would swap and the rays are hidden.
  return (
    <g strokeDashoffset={-2 * frame}>
      {[-56, 0, 56].map(off => (
        <Line
          key={off}
          from={at(130, off)}
          to={at(length - GLOBE - 8, off)}
          color="#ffd36b"
          dash="14 12"
          opacity={length > GLOBE + 138 ? 0.7 : 0}
        />
      ))}
    </g>
  )
}

type StateProps = { at: Place; texts: readonly string[]; color: string; bg: string; opacity: number }

/**
 * Expects two texts, the season first. The upper tag begins 158 pixels below the centre of the
 * globe and so clears its radius of 124; the second follows 18 pixels under the first.
 */
function State({ at: { x, y }, texts, color, bg, opacity }: StateProps) {
  return (
    <g opacity={opacity}>
      <Tag x={x} y={y + 200} text={texts[0]} size={40} bg={bg} border={color} />
      <Tag x={x} y={y + 274} text={texts[1]} size={32} color={color} />
    </g>
  )
}

/**
 * The keys are the values that the `part` param accepts. distance stands first and is therefore
 * what an unknown or missing part shows.
 */
export default function SeasonOrbit(props: SceneInput) {
  return <Part input={props} parts={{ distance: Distance, tilt: Tilt, seasons: Seasons }} />
}
