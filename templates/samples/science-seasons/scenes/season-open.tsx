// The film's frame: the belief that summer is nearer to the sun, the title, and what remains of it at the end.

export const meta = {
  title: "提问、片名与小结",
  description: "先推翻“夏天离太阳近”（hook），片名（title），以及结尾的对比（recap）。",
  params: {
    part: "hook、title 或 recap",
    tiltDeg: { label: "地轴倾斜多少度", type: "number", default: 23.44, min: 0, max: 90, step: 0.01 },
    question: { label: "问题", type: "text", default: "夏天热，是因为离太阳近？", maxLength: 18 },
    naiveLabel: { label: "错的想法", type: "text", default: "越近越热？", maxLength: 12 },
    stamp: { label: "印章", type: "text", default: "正好相反", maxLength: 6, help: "第二句时盖上" },
    aphelion: { label: "最远的时候", type: "text", default: "七月初 · 离得最远", maxLength: 14 },
    perihelion: { label: "最近的时候", type: "text", default: "一月初 · 离得最近", maxLength: 14 },
    aphelionValue: { label: "最远的距离", type: "text", default: "1.521 亿千米", maxLength: 14 },
    perihelionValue: { label: "最近的距离", type: "text", default: "1.471 亿千米", maxLength: 14 },
    hotLabel: { label: "那时的季节", type: "text", default: "北半球正是盛夏", maxLength: 10 },
    hotCue: { label: "季节卡点词", type: "text", default: "北半球", maxLength: 8 },
    title1: { label: "片名", type: "text", default: "为什么有四季", maxLength: 12 },
    subtitle: { label: "副标题", type: "text", default: "答案藏在一根斜着的轴里", maxLength: 30 },
    footnote: {
      label: "小字说明",
      type: "text",
      default: "太阳和地球的大小是示意，角度和数字按公式计算",
      maxLength: 40,
    },
    cards: { label: "两张卡片", type: "list", default: ["离太阳远近", "地轴倾斜"], min: 2, max: 2, maxLength: 8 },
    cardValues: { label: "卡片上的数", type: "list", default: ["±3.3%", "3.1 倍"], min: 2, max: 2, maxLength: 10 },
    cardNotes: {
      label: "卡片说明",
      type: "list",
      default: ["一年里阳光强弱的变化", "北纬 40° 夏天比冬天"],
      min: 2,
      max: 2,
      maxLength: 20,
    },
    closing: { label: "结束语", type: "text", default: "斜着，才有四季", maxLength: 10 },
    closingSub: { label: "结束语下的小字", type: "text", default: "哪一半朝向太阳，哪一半就是夏天", maxLength: 30 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Scene coordinates are written in this 1920 × 1080 stage, whatever the output size is. FILL and
 * the viewBox in Svg must agree with it, or the HTML, canvas and SVG layers would stop lining up.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles gently: half of the time already gives 0.875 of the way. That suits
 * things that land or pop in.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * The weight is not clamped here, so a p outside 0 to 1 runs past a or b. Callers pass eased
 * values, which stay inside.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Two cubic halves that meet at 0.5, so there is no jump in the middle. A quarter of the time
 * gives 4 × 0.25³ = 0.0625 of the way.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/**
 * The smaller of the two fades wins, so a short scene in which they overlap does not jump. A
 * length of 0 switches that edge off, which also avoids dividing by zero.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // This is a React hook, so cues has to be called unconditionally at the top of a scene
  // component.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // Once any sentence carries word timings, cue times are taken as they come. Otherwise they get
  // the same lag that start() adds to the beginning of a sentence.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the lookup. The fallback is returned without the lag, because callers
    // derive it from start(), which has added the lag already.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Callers chain the fallbacks so that the beats keep their order without narration. In Hook
    // that gives 0.1, then 0.1 + 2.6 = 2.7, then 2.7 + 1.3 = 4.0 seconds.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value, so a text can be blanked on purpose. Anything that is not a
  // string is replaced by the default, not converted.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * An empty array falls through to the default list, but a list that is too short is kept as it is.
 * Whoever reads by index has to cope with a missing entry, as Card does.
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * Takes the first finite number out of the given value and the default, then 0. Numeric strings
 * such as "30" are accepted. The min and max in meta are not applied here.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing part becomes the string "undefined", which matches no key and so selects the first
  // part. The own-property test keeps inherited names such as "constructor" from being taken for a
  // scene.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Reads the defaults out of meta, so they are written down in one place. An entry without a
 * default, like the plain string for part, gives undefined.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Undefined and objects, arrays included, become NaN so that num() passes over them. Without this,
 * Number([]) would count as a valid 0.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * The visible overflow lets shapes reach past the stage. The clipping is left to the boxes in
 * Space, so an element that slides in from outside is cut at the picture's edge.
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
  // Measures in units of the font size and walks code points, so a surrogate pair counts once. Six
  // Chinese characters in a room of 840 could be 140 high, so a size of 118 stays; twelve bring it
  // down to 70. Empty text has width 0, and the division then gives infinity, which leaves the
  // size alone. Letter spacing is not counted, so the room needs some slack for it.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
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
 * The child has to be a plain string because fitted() measures it. With a halo, the stroke is
 * painted before the fill, so the rim grows outwards and does not eat into the letters.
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

/** Page text whose characters rise into place one after another. */
function Reveal({ text, p }: { text: string; p: number }) {
  const chars = [...text]
  return chars.map((char, i) => {
    // Each character takes one unit out of n + 3, starting one unit after its neighbour. With six
    // characters the first has arrived at p = 1/9 and the last at p = 6/9, so the text is complete
    // well before p reaches 1.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

type ArrowProps = SpanProps & { head?: number; dash?: string }

function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  // Draws nothing at the very start; otherwise a full-sized head would sit on the starting point
  // before there is a shaft.
  if (p <= 0.005) return null
  // The easing is applied on top of whatever easing the caller used for p, and the head travels
  // with the growing tip.
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  // Taken from the full span and not from the drawn part, so the direction is steady while the
  // arrow grows. The barbs open by 0.5 radians on either side of it.
  const backwards = Math.atan2(y1 - y2, x1 - x2)
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <line x1={x1} y1={y1} x2={x} y2={y} strokeDasharray={dash} />
      <path d={`M${barb(0.5)}L${x} ${y}L${barb(-0.5)}`} />
    </g>
  )
}

/**
 * Without the empty fill, the open path of an arrow head would be filled as a triangle.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const
// end of kit

// kit
import { noise3d, useCanvas } from "@quenlomir/scene"

const BG = "#070b16"
const TEXT = "#eef2fb"
const MUTED = "#8c97b0"
const SUN = "#ffc94d"
const WARM = "#ff8a3d"
const COLD = "#6cb6ff"
const RED = "#ff5a5f"

/** For readings: their digits stay in place while they count. */
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
/**
 * Multiply by it to get radians, divide by it to get degrees.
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
  // The opacity runs between 0.6 and 1. With the default fade-out of 0.25 s, half of that time
  // before the end gives 0.6 + 0.4 × 0.5 = 0.8.
  const opacity = 0.6 + 0.4 * fadeEdges(t, dur, fadeIn, fadeOut)
  // The smaller ratio shows the whole stage and leaves bars in the background colour. A frame of
  // 1080 × 1920 gives 0.5625, with bars of 656.25 pixels above and below.
  const fit = Math.min(input.width / 1920, input.height / 1080)
  // The shift comes before the scale, so it is in frame pixels. This needs the transform origin at
  // the top left corner.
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
 * Right-handed: x cross y gives z. paintGlobe builds its globe axes with it, so swapping the
 * arguments would mirror them.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
/**
 * A zero vector comes back as zeros, not as NaN.
 */
const norm = (v: V3): V3 => scaled(v, 1 / (Math.hypot(...v) || 1))

/** What is right, up and towards the viewer on the screen. */
type Cam = { R: V3; U: V3; D: V3 }

/** A camera that looks at the sun from so many degrees above the orbit. */
function lookFrom(elevation: number): Cam {
  // At 0 degrees the view is level, with north up. At 90 it looks straight down: up on the screen
  // is then -z, and y points at the viewer. The three vectors stay perpendicular and of length 1,
  // which paintGlobe relies on to turn screen points into directions.
  const [sin, cos] = [Math.sin(elevation * DEG), Math.cos(elevation * DEG)]
  return { R: [1, 0, 0], U: [0, cos, -sin], D: [0, sin, cos] }
}

/** A view of the orbit: the sun's place on the screen, and pixels for one semi-major axis. */
type OrbitView = { cam: Cam; x: number; y: number; k: number }

/**
 * A parallel projection: depth along D is dropped, so nothing shrinks with distance. Up is
 * subtracted because y grows downwards on the screen.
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
  // The distance is in semi-major axes and measured from the sun, which sits in a focus. It runs
  // from 1 - e = 0.9833 to 1 + e = 1.0167; with 318 pixels per axis that is about 313 against 323,
  // so the orbit looks nearly round.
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

/**
 * Unlike Label, it does not shrink its text, since the children may be more than a string. A
 * caller with long text passes a size that has been through fitted().
 */
function Reading({ x, y, children, size = 28, color = MUTED, anchor = "start", ...rest }: ReadingProps) {
  const { opacity, weight = 500 } = rest
  const type = { fontFamily: MONO, fontSize: size, fontWeight: weight }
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
  // An SVG rect does not adapt to its text, so the width is estimated from the characters, plus
  // 1.1 for padding. "1.521 亿千米" has six narrow and three wide ones: 3.72 + 3.06 + 1.1 = 7.88, or
  // about 221 pixels at size 28.
  const letters = [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.62 : 1.02), 0)
  const width = (letters + 1.1) * size
  // The anchor moves the whole pill relative to x. The text inside stays centred in it.
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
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
  // SVG's sweep flag 0 runs counter-clockwise on the screen, which is the way angles grow here.
  // From 90 to 113.44 the arc therefore leans left from the vertical. If both angles are equal,
  // SVG draws no arc.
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
  // One point for every two degrees, closed by Z. With e = 0 it is a circle around the sun, which
  // a slanted camera flattens into an ellipse.
  const points = Array.from({ length: 180 }, (_, i) => {
    const theta = (2 * Math.PI * i) / 180
    const { x, y } = project(e ? keplerPoint(theta, e) : orbitDir(theta), view)
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  const path = `M${points.join("L")}Z`
  return <path d={path} fill="none" stroke={color} strokeWidth={width} strokeDasharray={dash} opacity={opacity} />
}

// The sky

function Stars({ frame, opacity = 1, count = 160 }: { frame: number; opacity?: number; count?: number }) {
  // The generator starts afresh on each render with the same seed, so the stars keep their places
  // from frame to frame. The order of the four draws per star matters: adding or moving one
  // reshuffles the sky.
  const random = seeded(7)
  const stars = Array.from({ length: count }, () => {
    const [x, y, size, turn] = [random() * 1920, random() * 1080, random(), random() * 2 * Math.PI]
    // Swings between 0.5 and 1. Larger stars flicker faster, and each has its own phase, so they
    // do not pulse together.
    const twinkle = 0.75 + 0.25 * Math.sin(0.05 * frame * (1 + size) + turn)
    // The cube keeps medium stars small: a size of 0.5 gives a radius of about 1.2, and 1 would
    // give 3.1.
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
  // The gradients are referenced by id across the whole document. Hook keeps two suns mounted at
  // once, even while one is transparent, so a shared id would make one take the other's gradients.
  const shade = (name: string, stops: readonly (readonly [offset: number, color: string])[]) => (
    <radialGradient id={`${id}-${name}`}>
      {stops.map(([offset, color]) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </radialGradient>
  )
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
   * Should have length 1. paintGlobe normalises it again, but EarthAxis uses it as it is, and a
   * longer vector would lift the sticks off the globe.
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
 * The noise is set up once, when the module loads, with fixed arguments. All globes share it and
 * show the same coasts in each frame.
 */
const LAND = /* @__PURE__ */ noise3d(4403)
const COASTS = /* @__PURE__ */ noise3d(911)

/** Land, sea and ice at a point of a globe that turns about z. */
function groundAt(x: number, y: number, z: number, lat: number): Rgb {
  // Broad shapes plus weaker, finer ones for the coastline. Sampling in space, not by longitude
  // and latitude, avoids a seam and pinched poles.
  const land = LAND(1.7 * x, 1.7 * y, 1.7 * z) + 0.45 * COASTS(4.1 * x, 4.1 * y, 4.1 * z)
  // Tested first, so ice covers land and sea alike. The land value makes the rim uneven: 0.5 moves
  // it from 72 down to 70 degrees.
  if (Math.abs(lat) > 72 - 4 * land) return [222, 232, 244]
  if (land <= 0.2) return [30, 86, 160]
  // Values just above sea level, from 0.2 to 0.26, form a narrow, paler coast.
  return land < 0.26 ? [120, 150, 110] : [86, 138, 92]
}

function linesOf(tilt: number): readonly (readonly [lat: number, color: Rgb, strength: number])[] {
  // For a tilt of 23.44 the lines lie at 0, ±23.44 and ±66.56 degrees. The polar circles follow
  // from 90 minus the tilt, so both pairs move together.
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
 * The same colour as WARM, split into channels for the pixel loop.
 */
const MARK: Rgb = [255, 138, 61]
/**
 * Blends into the colour already in the buffer, so it has to run after the ground has been
 * written. The alpha byte stays as it is, which keeps the soft rim.
 */
function tint(data: Uint8ClampedArray, at: number, color: Rgb, light: number, strength: number): void {
  for (let c = 0; c < 3; c++) data[at + c] = mix(data[at + c], color[c] * light, strength)
}

/**
 * Casts the globe pixel by pixel: from a place on the disc to a point of the unit sphere, from
 * there to latitude and ground, then light, then lines. All that changes between frames comes in
 * through the globe, so a frame can be drawn without the ones before it.
 */
function paintGlobe(context: CanvasRenderingContext2D, size: number, globe: Globe): void {
  const { r, cam, sun, spin, mark, night = 0.16 } = globe
  const axis = norm(globe.axis)
  // Together with east and the axis this forms a perpendicular frame fixed to the globe, with two
  // directions in the plane of the equator.
  const zero = norm(cross(axis, [1, 0, 0]))
  const east = cross(axis, zero)
  const lines = globe.lines === undefined ? [] : linesOf(globe.lines)
  const [sin, cos] = [Math.sin(spin), Math.cos(spin)]
  const image = context.createImageData(size, size)
  const { data } = image
  for (let py = 0; py < size; py++) {
    // In units of the radius, taken at the middle of the pixel. The minus sign turns rows that
    // count downwards into a v that points up.
    const v = -(py + 0.5 - size / 2) / r
    for (let px = 0; px < size; px++) {
      const u = (px + 0.5 - size / 2) / r
      const d2 = u * u + v * v
      // Skips the corners before the square root is taken. The limit has to stay outside the soft
      // rim, which ends 0.6 pixels beyond the radius; that holds for radii from about 21 pixels.
      // Skipped pixels stay transparent.
      if (d2 > 1.06) continue
      // The opacity of the rim falls over one pixel, from full at 0.4 pixels inside the radius to
      // none at 0.6 outside. This smooths the outline.
      const edge = clamp((1 - Math.sqrt(d2)) * r + 0.6)
      if (edge <= 0) continue
      // The height of the sphere towards the viewer. Pixels of the rim just outside the disc would
      // give a negative root, so they count as height 0.
      const w = Math.sqrt(Math.max(0, 1 - d2))
      const nx = u * cam.R[0] + v * cam.U[0] + w * cam.D[0]
      const ny = u * cam.R[1] + v * cam.U[1] + w * cam.D[1]
      const nz = u * cam.R[2] + v * cam.U[2] + w * cam.D[2]
      // This is the sine of the latitude. Rounding, or a rim pixel just outside the disc, can push
      // it past 1, and asin would then return NaN.
      const up = clamp(nx * axis[0] + ny * axis[1] + nz * axis[2], -1, 1)
      const a = nx * zero[0] + ny * zero[1] + nz * zero[2]
      const b = nx * east[0] + ny * east[1] + nz * east[2]
      const lat = Math.asin(up) / DEG
      // The spin turns the point at which the ground is looked up. Latitude and light do not
      // depend on it, so the lines and the shadow stand still while the land moves past.
      const ground = groundAt(a * cos - b * sin, a * sin + b * cos, up, lat)

      // The cosine of the angle to the sun, which holds because callers pass a sun vector of
      // length 1.
      const toSun = nx * sun[0] + ny * sun[1] + nz * sun[2]
      // Twilight is a soft band, from -0.05 on the night side to 0.11 on the day side, not a hard
      // edge.
      const day = sm((toSun + 0.05) / 0.16)
      // Right under the sun the light reaches 1.15, and the clamped array cuts off what exceeds
      // 255. The last factor darkens towards the rim, down to 0.7, and makes the disc look round.
      const light = mix(night, 0.3 + 0.85 * Math.max(0, toSun) ** 0.7, day) * (0.7 + 0.3 * w)
      const at = 4 * (py * size + px)
      for (let c = 0; c < 3; c++) data[at + c] = ground[c] * light
      data[at + 3] = 255 * edge
      // As wide on the screen near the edge as in the middle, as far as that goes.
      const half = 1.1 / (r * DEG) / Math.max(0.35, w)
      // On the night side the lines drop to 0.45 of their brightness, so they do not seem to glow.
      for (const [line, color, strength] of lines) {
        if (Math.abs(lat - line) < half) tint(data, at, color, mix(0.45, 1, day), strength)
      }
      // Comes last and ignores the light, so the marked latitude covers the other lines and can be
      // followed through the night side.
      if (mark !== undefined && Math.abs(lat - mark) < 1.6 * half) tint(data, at, MARK, 1, 0.95)
    }
  }
  // Replaces the pixels together with their alpha, so the canvas need not be cleared first.
  context.putImageData(image, 0, 0)
}

/**
 * A canvas is a layer of its own between Svg layers, so the order of the siblings decides what
 * covers what. Axis, angle and tags that belong over the globe need an Svg after it.
 */
function Earth({ frame, globe, opacity = 1 }: { frame: number; globe: Globe; opacity?: number }) {
  // The spare pixels leave room for the soft rim on all sides, and rounding up gives the canvas a
  // whole number of pixels.
  const size = Math.ceil(2 * globe.r) + 6
  const ref = useCanvas(frame, context => paintGlobe(context, size, globe))
  const place = { left: globe.x - size / 2, top: globe.y - size / 2, width: size, height: size }
  return <canvas ref={ref} width={size} height={size} style={{ position: "absolute", ...place, opacity }} />
}

type AxisProps = { globe: Globe; ext?: number; color?: string; opacity?: number; width?: number }

/** The ends of the axis that stick out, and a rim of air. Goes over the globe. */
function EarthAxis({ globe, ext = 1.45, color = TEXT, opacity, width = 3 }: AxisProps) {
  const { x, y, r, cam, axis } = globe
  // Where the north pole lands on the screen, relative to the centre. It is foreshortened by the
  // camera like the globe itself.
  const [ax, ay] = [dot(axis, cam.R) * r, -dot(axis, cam.U) * r]
  // 1 is the pole on the surface and larger values lie outside it. The southern stick ends at 0.85
  // × ext, so ext must be above about 1.18 for it to show.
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

const FROM_ABOVE: OrbitView = /* @__PURE__ */ { cam: lookFrom(90), x: 960, y: 455, k: 318 }

/**
 * Plays in three steps: the question with the earth moving towards the sun from s0, the stamp at
 * s1, and from s2 the real orbit in place of the first picture. Both pictures are in the tree
 * throughout and are blended by opacity.
 */
function Hook(props: SceneInput) {
  const { frame } = props
  const { t, start, at } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2.6)
  const s2 = start(2, s1 + 1.3)
  // The season tag waits for its word. Without it, the tag comes 2.4 seconds after the third
  // sentence begins.
  const hotT = at(txt(props, "hotCue"), s2 + 2.4)
  const orbit = over(t, s2 - 0.3, s2 + 0.15)
  // Tied to orbit, so the wrong picture leaves exactly as the real one arrives. Near zero its
  // earth is not mounted, which saves painting a second globe pixel by pixel.
  const naive = (1 - orbit) * over(t, s0 + 0.2, s0 + 0.7)
  // Drives both the earth's way from x = 1500 to 1010 and the thermometer, so that heat and
  // nearness rise together.
  const approach = over(t, s0 + 0.5, s0 + 2.1, inOut)
  // Stops at day 185, about half a year after the nearest point at day 2.5, so the earth comes to
  // rest practically at its farthest, to the left of the sun.
  const day = mix(160, 185, over(t, s2 - 0.3, s2 + 0.6, out3))
  const place = keplerPoint(thetaOfDay(day))
  // The light comes from the direction back to the sun, so the day side follows the earth along
  // its orbit.
  const globe: Globe = {
    ...project(place, FROM_ABOVE),
    r: 46,
    cam: FROM_ABOVE.cam,
    sun: norm(scaled(place, -1)),
    axis: axisDir(23.44),
    spin: 1.2 * t,
  }
  // Here the sun is drawn on the left at x = 420, hence the light from -x. The negative tilt leans
  // the north pole that way too.
  const near: Globe = {
    x: mix(1500, 1010, approach),
    y: 540,
    r: 105,
    cam: lookFrom(8),
    sun: [-1, 0, 0],
    axis: axisDir(-23.44),
    spin: t,
  }
  const farPop = over(t, s2 + 0.15, s2 + 0.55, out3)
  const question = txt(props, "question")
  // The question moves up and shrinks to make room for the orbit. Its size is fitted at each step,
  // within a width of 1640.
  const line = { top: mix(150, 64, orbit), fontSize: fitted(mix(84, 54, orbit), question, 1640) }
  return (
    <Space input={props} fadeIn={0.1} zoom={mix(1, 1.13, orbit)}>
      <Stars frame={frame} opacity={0.8} />
      <div style={{ ...CENTERED, ...line, letterSpacing: 4, opacity: over(t, s0 - 0.3, s0 + 0.8) }}>
        <Reveal text={question} p={over(t, s0, s0 + 1.3)} />
      </div>
      <Svg style={{ opacity: naive }}>
        <Sun id="hk" x={420} y={540} r={135} frame={frame} />
        <Arrow
          x1={1500}
          y1={720}
          x2={1080}
          y2={720}
          color={MUTED}
          width={4}
          dash="10 10"
          p={over(t, s0 + 0.4, s0 + 0.8)}
        />
        <Label x={1260} y={785} size={38} anchor="middle" color={WARM} opacity={over(t, s0 + 0.8, s0 + 1.3)}>
          {txt(props, "naiveLabel")}
        </Label>
        <Thermometer heat={approach} opacity={over(t, s0 + 0.6, s0 + 1)} />
      </Svg>
      {naive > 0.01 && <Earth frame={frame} globe={near} opacity={naive} />}
      <Svg style={{ opacity: orbit }}>
        <OrbitPath view={FROM_ABOVE} e={0.0167} />
        <Sun id="hk2" x={FROM_ABOVE.x} y={FROM_ABOVE.y} r={72} frame={frame} />
        <Nearest name={txt(props, "perihelion")} value={txt(props, "perihelionValue")} />
        <Line from={FROM_ABOVE} to={globe} color={WARM} width={2.5} dash="6 8" opacity={0.4 + 0.6 * farPop} />
      </Svg>
      {orbit > 0.01 && <Earth frame={frame} globe={globe} opacity={orbit} />}
      <Svg style={{ opacity: orbit }}>
        <g transform={`translate(${globe.x - 66} ${globe.y}) scale(${0.85 + 0.15 * farPop})`} opacity={farPop}>
          <Tag x={0} y={-58} text={txt(props, "aphelion")} size={30} color={WARM} anchor="end" />
          <Tag x={0} y={8} text={txt(props, "aphelionValue")} color={WARM} anchor="end" mono />
          <Tag
            x={0}
            y={74}
            text={txt(props, "hotLabel")}
            bg="rgba(255,138,61,.28)"
            border={WARM}
            anchor="end"
            opacity={over(t, hotT - 0.05, hotT + 0.35, out3)}
          />
        </g>
      </Svg>
      <Stamp
        text={txt(props, "stamp")}
        p={over(t, s1 - 0.05, s1 + 0.23, out3)}
        opacity={1 - over(t, s2 - 0.15, s2 + 0.15)}
      />
    </Space>
  )
}

/**
 * Spread first by its users, so that a later left or width can override it, as Title does for its
 * text column.
 */
const CENTERED = {
  position: "absolute",
  left: 0,
  width: "100%",
  textAlign: "center",
  fontWeight: 800,
  lineHeight: 1.25,
} as const

/**
 * Uses the same day as the nearest point in keplerPoint, so the ring sits on the real minimum. The
 * two dates have to change together.
 */
function Nearest({ name, value }: { name: string; value: string }) {
  const place = project(keplerPoint(thetaOfDay(2.5)), FROM_ABOVE)
  return (
    <g>
      <Line from={FROM_ABOVE} to={place} color={COLD} width={2} dash="6 8" opacity={0.7} />
      <circle cx={place.x} cy={place.y} r={10} fill="none" stroke={COLD} strokeWidth={2.5} />
      <Tag x={place.x + 34} y={place.y - 40} text={name} color={COLD} anchor="start" />
      <Tag x={place.x + 34} y={place.y + 22} text={value} color={COLD} anchor="start" mono />
    </g>
  )
}

function Thermometer({ heat, opacity }: { heat: number; opacity: number }) {
  // The column is 42.5 to 161.5 high. Its lower end stays at y = 78 because the height is taken
  // off y and added back, so it grows upwards only.
  const height = 170 * mix(0.25, 0.95, heat)
  // The colour switches at once at half heat and does not blend.
  const fill = heat > 0.5 ? WARM : COLD
  return (
    <g transform="translate(1720 500) scale(1.35)" opacity={opacity}>
      <rect x={-14} y={-120} width={28} height={200} rx={14} fill="none" stroke={TEXT} strokeWidth={3} />
      <rect x={-7} y={68 - height} width={14} height={height + 10} rx={7} fill={fill} />
      <circle cy={92} r={26} fill={fill} stroke={TEXT} strokeWidth={3} />
    </g>
  )
}

/** Lands from almost twice its size. */
function Stamp({ text, p, opacity }: { text: string; p: number; opacity: number }) {
  // Transforms have no effect on a plain inline span, hence the inline-block. The background is BG
  // at 72 percent, which keeps the red letters readable over the sun and the globe.
  const box = {
    display: "inline-block",
    padding: "10px 42px",
    border: `8px solid ${RED}`,
    borderRadius: 18,
    background: "rgba(7,11,22,.72)",
    transform: `rotate(-8deg) scale(${mix(1.8, 1, p)})`,
  }
  return (
    <div style={{ ...CENTERED, top: 360, opacity: p * opacity, pointerEvents: "none" }}>
      <span style={{ ...box, color: RED, fontSize: 120, fontWeight: 900, letterSpacing: 12 }}>{text}</span>
    </div>
  )
}

function Title(props: SceneInput) {
  const { frame } = props
  const { t } = cues(props)
  // These times count from the start of the scene, not from a sentence. The first begins before 0,
  // so at the cut the title and the axis are already about a quarter of the way in.
  const [a, b, c] = [over(t, -0.3, 0.6), over(t, 0.5, 1.1), over(t, 1, 1.6)]
  const tilt = num(props, "tiltDeg")
  // The axis leans towards the sun on the left, and the arc from 90 to 90 + tilt opens to the same
  // side. The low camera hardly distorts that angle: 23.44 degrees appear as about 23.56. The
  // lines take the same tilt, so the tropics move with the parameter.
  const globe: Globe = {
    ...{ x: 1590, y: 520, r: 150 },
    cam: lookFrom(6),
    sun: norm([-1, 0, 0.25]),
    axis: axisDir(-tilt),
    spin: 0.9 * t,
    lines: tilt,
  }
  const title = txt(props, "title1")
  const glow = "0 0 40px rgba(255,200,90,.25)"
  return (
    <Space input={props} fadeIn={0.2} fadeOut={0.3}>
      <Stars frame={frame} />
      <Svg>
        <Sun id="tt" x={mix(120, 200, out3(t / 2))} y={520} r={100} frame={frame} />
      </Svg>
      <Earth frame={frame} globe={globe} />
      <Svg>
        <EarthAxis globe={globe} opacity={a} />
        <Upright globe={globe} length={240} opacity={0.7 * b} />
        <path d={arcPath(globe.x, globe.y, 230, 90, 90 + tilt)} fill="none" stroke={SUN} strokeWidth={3} opacity={b} />
      </Svg>
      <div style={{ ...CENTERED, left: 450, width: 920, top: 330 }}>
        <div style={{ fontSize: fitted(118, title, 840), fontWeight: 900, letterSpacing: 10, textShadow: glow }}>
          <Reveal text={title} p={a} />
        </div>
        <div style={{ marginTop: 26, fontSize: 40, fontWeight: 600, letterSpacing: 3, color: SUN, opacity: b }}>
          {txt(props, "subtitle")}
        </div>
        <div style={{ marginTop: 22, fontSize: 28, fontWeight: 400, letterSpacing: 2, color: MUTED, opacity: c }}>
          {txt(props, "footnote")}
        </div>
      </div>
    </Space>
  )
}

/**
 * The perpendicular to the orbit, from which the arc measures the tilt.
 */
const Upright = ({ globe: { x, y }, length, opacity }: { globe: Globe; length: number; opacity: number }) => (
  <Line from={{ x, y: y - length }} to={{ x, y: y + length }} color={MUTED} width={2} dash="8 10" opacity={opacity} />
)

/**
 * Shows two cards, crosses out the first and frames the second, then clears both for the closing
 * line at s1. The earth drops in from above while the cards sink and fade.
 */
function Recap(props: SceneInput) {
  const { frame } = props
  const { t, start } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2.6)
  // Begins after both cards have arrived, the second at s0 + 0.75. The cross and the frame do not
  // follow the cards' rise, so an earlier start would show them out of place.
  const strike = over(t, s0 + 1.1, s0 + 1.5)
  const close = over(t, s1 - 0.05, s1 + 0.55)
  // One offset for the cards, the cross and the frame, so that they sink as one.
  const sunk = mix(70, 330, over(t, s1, s1 + 0.6))
  const tilt = num(props, "tiltDeg")
  // Starts at y = -200 with a radius of 120, entirely above the stage, and comes to rest at 300,
  // over the closing text.
  const globe: Globe = {
    x: 960,
    y: mix(-200, 300, over(t, s1 - 0.1, s1 + 0.8, out3)),
    r: 120,
    cam: lookFrom(10),
    sun: norm([-1, 0.1, 0.3]),
    axis: axisDir(-tilt),
    spin: 1.4 * t,
    lines: 23.44,
    mark: 40,
  }
  // One value per card, the second 0.35 seconds later. The index also picks the card's texts,
  // colour and place.
  const shown = [over(t, s0 - 0.1, s0 + 0.4, out3), over(t, s0 + 0.25, s0 + 0.75, out3)]
  const closing = txt(props, "closing")
  const glow = "0 0 50px rgba(255,170,70,.35)"
  return (
    <Space input={props} fadeIn={0.2} fadeOut={0.5}>
      <Stars frame={frame} opacity={0.7} />
      <Svg>
        {shown.map((p, i) => (
          <Card key={i} props={props} i={i} y={400 + sunk + 40 * (1 - p)} opacity={p * (1 - close)} />
        ))}
        <g opacity={strike * (1 - close)} fill="none" strokeLinecap="round">
          <path
            d={`M190 ${210 + sunk}L870 ${620 + sunk}M870 ${210 + sunk}L190 ${620 + sunk}`}
            stroke={RED}
            strokeWidth={10}
          />
          <rect
            x={1010}
            y={200 + sunk}
            width={760}
            height={430}
            rx={28}
            stroke={WARM}
            strokeWidth={6}
            opacity={0.6 + 0.4 * Math.sin(5 * t)}
          />
        </g>
      </Svg>
      {close > 0.01 && <Earth frame={frame} globe={globe} opacity={close} />}
      <Svg style={{ opacity: close }}>
        <EarthAxis globe={globe} ext={1.5} />
        <Upright globe={globe} length={190} opacity={0.6} />
        <path d={arcPath(globe.x, globe.y, 180, 90, 90 + tilt)} fill="none" stroke={SUN} strokeWidth={4} />
        <Reading x={globe.x + 16} y={globe.y - 170} size={34} color={SUN} weight={700}>
          {`${tilt.toFixed(2)}°`}
        </Reading>
      </Svg>
      <div style={{ ...CENTERED, top: 520, opacity: close }}>
        <div style={{ fontSize: fitted(132, closing, 1500), fontWeight: 900, letterSpacing: 18, textShadow: glow }}>
          <Reveal text={closing} p={over(t, s1, s1 + 0.9)} />
        </div>
        <div
          style={{
            marginTop: 20,
            fontSize: 36,
            fontWeight: 500,
            letterSpacing: 3,
            color: MUTED,
            opacity: over(t, s1 + 1, s1 + 1.7),
          }}
        >
          {txt(props, "closingSub")}
        </div>
      </div>
    </Space>
  )
}

/**
 * Expects i to be 0 or 1, since colour and position come from lists of two. The box covers 380 to
 * either side of its centre, and Recap's frame repeats that for the second card: 1390 - 380 =
 * 1010. Change them together.
 */
function Card({ props, i, y, opacity }: { props: SceneInput; i: number; y: number; opacity: number }) {
  const color = [COLD, WARM][i]
  // A list shorter than the index gives an empty text, so the card is still drawn.
  const [title, value, note] = ["cards", "cardValues", "cardNotes"].map(key => list(props, key)[i] ?? "")
  return (
    <g transform={`translate(${[530, 1390][i]} ${y})`} opacity={opacity}>
      <rect
        x={-380}
        y={-200}
        width={760}
        height={430}
        rx={28}
        fill="rgba(14,20,36,.92)"
        stroke={color}
        strokeOpacity={0.7}
        strokeWidth={3}
      />
      <Label x={0} y={-110} size={52} anchor="middle" color={TEXT}>
        {title}
      </Label>
      <Reading x={0} y={50} size={fitted(128, value, 640)} color={color} anchor="middle" weight={700}>
        {value}
      </Reading>
      <Label x={0} y={160} size={32} weight={500} anchor="middle" color={MUTED} room={680}>
        {note}
      </Label>
    </g>
  )
}

/**
 * Each part is a component of its own, so its hooks stay separate. The hook stands first because
 * Part falls back to the first key.
 */
export default function SeasonOpen(props: SceneInput) {
  return <Part input={props} parts={{ hook: Hook, title: Title, recap: Recap }} />
}
