// What the sun's height does: one beam on more or less ground, a city at both solstices, and a whole year.

export const meta = {
  title: "太阳高低",
  description:
    "同一束光照在多大的地上（beam），一座城市的影子和白天（beijing），一年每天的阳光（year）。都按纬度算出。",
  params: {
    part: "beam、beijing 或 year",
    latitude: { label: "城市的纬度", type: "number", default: 40, min: -66, max: 66, step: 0.1, help: "北纬为正" },
    tiltDeg: { label: "地轴倾斜多少度", type: "number", default: 23.44, min: 0, max: 45, step: 0.01 },
    highAlt: { label: "太阳高的时候（度）", type: "number", default: 73.44, min: 5, max: 90, step: 0.01 },
    lowAlt: { label: "太阳低的时候（度）", type: "number", default: 26.56, min: 5, max: 90, step: 0.01 },
    question: { label: "光束的问题", type: "text", default: "斜着照，为什么不热？", maxLength: 16 },
    beamLabel: { label: "光束的标签", type: "text", default: "一样宽的光", maxLength: 10 },
    altLabel: { label: "太阳高度", type: "text", default: "太阳高度", maxLength: 8 },
    areaLabel: { label: "照到的面积", type: "text", default: "照到的地", maxLength: 8 },
    shareLabel: { label: "每格分到多少", type: "text", default: "每格分到", maxLength: 8 },
    concentrated: { label: "光集中时", type: "text", default: "集中，晒得热", maxLength: 12 },
    spread: { label: "光摊开时", type: "text", default: "摊开，晒不热", maxLength: 12 },
    cityTag: { label: "城市", type: "text", default: "北京，约北纬 40°", maxLength: 16 },
    summerName: { label: "夏天的正午", type: "text", default: "夏至正午", maxLength: 8 },
    winterName: { label: "冬天的正午", type: "text", default: "冬至正午", maxLength: 8 },
    shadowLabel: { label: "杆子的标签", type: "text", default: "1 米高的杆", maxLength: 10 },
    south: { label: "画面左边", type: "text", default: "南", maxLength: 2, help: "南半球的城市左右对调" },
    northSide: { label: "画面右边", type: "text", default: "北", maxLength: 2 },
    ratioCue: { label: "倍数卡点词", type: "text", default: "摊开", maxLength: 8 },
    ratioText: { label: "倍数前面的话", type: "text", default: "同样的光，摊开", maxLength: 12 },
    dayTitle: { label: "白天长短的标题", type: "text", default: "白天有多长", maxLength: 16 },
    approx: { label: "约数的写法", type: "text", default: "约 ", maxLength: 4 },
    hourUnit: { label: "小时", type: "text", default: "小时", maxLength: 4 },
    minuteUnit: { label: "分钟", type: "text", default: "分", maxLength: 4 },
    yearTitle: { label: "曲线的标题", type: "text", default: "北纬 40° 每天的阳光", maxLength: 16 },
    yearUnit: { label: "曲线的单位", type: "text", default: "日平均 W/m²", maxLength: 12 },
    monthNames: {
      label: "十二个月",
      type: "list",
      default: ["1月", "2月", "3月", "4月", "5月", "6月", "7月", "8月", "9月", "10月", "11月", "12月"],
      min: 12,
      max: 12,
      maxLength: 4,
    },
    tiltCurve: { label: "阳光曲线的名字", type: "text", default: "地球斜着转", maxLength: 14 },
    distCurve: { label: "距离曲线的名字", type: "text", default: "如果只有远近", maxLength: 12 },
    distNote: { label: "距离曲线的说明", type: "text", default: "一月反而最强", maxLength: 14 },
    yearNote: { label: "怎么算的", type: "text", default: "按大气层顶计算，不算云", maxLength: 24 },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Coordinates in the scenes are pixels of this fixed stage, and Space scales the stage into the
 * real frame. Space, Grid, Stars and Soil also write 1920 or 1080 out as plain numbers, so
 * changing these two alone would not resize the picture.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: halfway through the time it has already reached 0.875. Input
 * outside 0 to 1 is clamped, so a caller may pass times from before or after the movement.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp p, so a p outside 0 to 1 runs past a or b. The callers pass eased or clamped
 * values.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The two cubic halves meet at 0.5 without a jump: 0.25 gives 0.0625 and 0.75
 * gives 0.9375, its mirror image.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/**
 * A length of 0 switches that edge off and also avoids a division by zero. The smaller of the two
 * fades wins, so in a very short scene where they overlap the picture follows whichever is darker.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word timings is enough to turn the lag off for cues. Without any, a cue gets
  // the same delay that start adds to a sentence.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the lookup and goes straight to the fallback. The fallback is returned
    // without the lag, because callers build it from start and end times that are already final.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // The lag is added to a real sentence, not to the fallback. Scenes chain their fallbacks, each
    // one built on the beat before, so the order holds without narration: Beam then gets 0.1, 2.1,
    // 3.7 and 6.1 seconds.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    // The end of a sentence takes no lag. The nullish operator keeps an end of 0 instead of
    // replacing it.
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a given value, so a label can be blanked on purpose. A value of
  // another type gives way to the default from meta, and a key without a default gives an empty
  // string.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first non-empty array, first from the params and then from the defaults, so an empty
 * list counts as missing. The length is not checked against meta, which is why Year handles a
 * missing month name itself.
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * Tries the param, then the default, then settles for 0. A real 0 survives, since the nullish
 * operator replaces just undefined. The min and max in meta are not applied here, so the geometry
 * gets the number as it was passed in.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  const asked = String(input.params.part)
  // The own-property test keeps inherited names such as toString from being taken for a part. An
  // unknown or absent name falls to the first key, so the order of the keys in the parts object
  // decides the default scene.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  // Rendered as an element and not called as a function, so the hooks of the chosen scene belong
  // to that scene's own component.
  return <Asked {...input} />
}

/**
 * The cast allows a lookup by any string. In meta the entry for part is a plain string instead of
 * an object, and reading its default simply gives undefined.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Undefined and real objects become NaN so that num moves on to the next candidate. Numeric
 * strings are accepted, so "40" gives 40. Null and an empty string convert to 0 and therefore
 * count as given.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/**
 * Visible overflow lets shapes run past the viewBox, until the stage in Space clips them. The
 * caller's style is spread last and can override the defaults.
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
  // The width is counted in units of the type size. Spreading the string walks by code point, so a
  // character made of two UTF-16 units is counted once. Letter spacing is not part of the
  // estimate.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  // Ten Chinese characters in a room of 1560 could be 156 pixels high, so a wanted size of 130
  // stays; sixteen of them bring it down to 97.5. Empty text divides by zero, which gives Infinity
  // and leaves the size as it was.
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
 * In SVG, y is the baseline of the text, not its top. With a halo the stroke is painted before the
 * fill, so the rim grows outwards behind the letters instead of eating into them. Without a room
 * the size is used unchanged.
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
    // Each character takes one unit of p times (n + 3), and the next one starts when it is done.
    // With 10 characters and p at 0.5 the product is 6.5: six have arrived and the seventh is
    // halfway. The extra 3 makes the last one land at p of about 0.77, well before the end.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    // Inline-block is needed because a transform has no effect on plain inline text. A normal
    // space alone in such a block would collapse to no width, hence the non-breaking one.
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}
// end of kit

// kit
import { noise3d, useCanvas } from "@quenlomir/scene"

const BG = "#070b16"
const TEXT = "#eef2fb"
const MUTED = "#8c97b0"
const SUN = "#ffc94d"
/**
 * WARM and COLD work as a pair across the scenes: the high sun, the summer and the strongest day
 * against the low sun, the winter and the weakest day. Year also draws its distance curve in COLD.
 */
const WARM = "#ff8a3d"
const COLD = "#6cb6ff"

/** For readings: their digits stay in place while they count. */
const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
/**
 * Multiply degrees by it to get radians, and divide radians by it to get degrees.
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
  // The fade covers just the upper 40 percent of the opacity, so the first and last frames still
  // show the picture at 0.6.
  const opacity = 0.6 + 0.4 * fadeEdges(t, dur, fadeIn, fadeOut)
  // The smaller ratio makes the whole stage fit and leaves bars on the other axis. A frame of 1080
  // × 1920 gives 0.5625, so the stage is 607.5 pixels high.
  const fit = Math.min(input.width / 1920, input.height / 1080)
  // The shift comes before the scale, so it counts in frame pixels, and the transform origin has
  // to stay at the upper left corner for it to centre the stage. In the 1080 × 1920 frame it moves
  // the stage down by 656.25.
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
const scaled = ([x, y, z]: V3, k: number): V3 => [k * x, k * y, k * z]
/**
 * The order of the arguments sets the sign: x crossed with y gives z, and swapping them gives the
 * opposite direction.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
/**
 * A vector of length zero is divided by 1 and stays zero, instead of turning into NaN.
 */
const norm = (v: V3): V3 => scaled(v, 1 / (Math.hypot(...v) || 1))

/** What is right, up and towards the viewer on the screen. */
type Cam = { R: V3; U: V3; D: V3 }

/** A camera that looks at the sun from so many degrees above the orbit. */
function lookFrom(elevation: number): Cam {
  // The three directions are perpendicular unit vectors, which paintGlobe relies on. At 0 degrees
  // the viewer stands on the z axis with y up; at 90 degrees he looks straight down on the orbit
  // and up on the screen is minus z.
  const [sin, cos] = [Math.sin(elevation * DEG), Math.cos(elevation * DEG)]
  return { R: [1, 0, 0], U: [0, cos, -sin], D: [0, sin, cos] }
}

/** Where the north pole points. In June it leans towards the sun. */
const axisDir = (tilt: number): V3 => [Math.sin(tilt * DEG), Math.cos(tilt * DEG), 0]

// The sun in the sky: angles in degrees

const noonAltitude = (lat: number, decl: number) => 90 - Math.abs(lat - decl)

/** Hours from sunrise to sunset; the sun's edge and the air's bending make them a little longer. */
function dayLength(lat: number, decl: number): number {
  const [phi, delta] = [lat * DEG, decl * DEG]
  // The cosine of the hour angle at which the sun's centre stands 0.833° below the horizon. It
  // divides by the cosine of the latitude, so the poles themselves are outside its range. For 40°
  // and a declination of 23.44° it comes to about -0.384.
  const c = (Math.sin(-0.833 * DEG) - Math.sin(phi) * Math.sin(delta)) / (Math.cos(phi) * Math.cos(delta))
  // Clamping turns a sun that never sets into 24 hours and one that never rises into 0, where acos
  // would give NaN. The angle is doubled for morning and afternoon, and 15 degrees make an hour:
  // 112.6° gives about 15.0 hours, and the winter value for 40° is about 9.3.
  return (2 * Math.acos(clamp(c, -1, 1))) / DEG / 15
}

/**
 * Day 0 is the first of January, as in FIRST_DAYS. The angle is near zero about ten days before
 * that, where the result is close to minus the tilt, the northern winter solstice. The sine term
 * makes the year run slightly unevenly and vanishes on day 2, the day on which distanceFactor
 * peaks.
 */
function declination(day: number, tilt = 23.44): number {
  const year = (2 * Math.PI) / 365.24
  const angle = year * (day + 10) + 2 * 0.0167 * Math.sin(year * (day - 2))
  return -Math.asin(Math.sin(tilt * DEG) * Math.cos(angle)) / DEG
}

/** How much stronger the sun shines for being nearer. */
const distanceFactor = (day: number) => 1 + 0.0334 * Math.cos((2 * Math.PI * (day - 2)) / 365.25)

/** What reaches the top of the air on average over a day, in W/m². */
function dailyInsolation(lat: number, day: number, tilt = 23.44): number {
  const [phi, delta] = [lat * DEG, declination(day, tilt) * DEG]
  // The hour angle of sunset in radians. Clamping gives 0 for a polar night, which makes the whole
  // result 0, and π for a day without sunset. Unlike dayLength it uses the plain geometric
  // horizon.
  const sunset = Math.acos(clamp(-Math.tan(phi) * Math.tan(delta), -1, 1))
  // The sine of the sun's height, summed from noon to sunset. On the equator with the sun overhead
  // at noon it is exactly 1, so before the distance factor the day's average there is 1361 / π,
  // about 433 W/m².
  const height = sunset * Math.sin(phi) * Math.sin(delta) + Math.cos(phi) * Math.cos(delta) * Math.sin(sunset)
  return (1361 / Math.PI) * height * distanceFactor(day)
}

/** To the nearest five minutes. */
function fmtHours(hours: number, hourUnit: string, minuteUnit: string): string {
  // Rounding happens on the total, before hours and minutes are split, so a reading of 60 minutes
  // can't occur: 8.99 hours become 540 minutes and print as 9 hours. For 9.32 hours it gives 560,
  // which is 9 hours and 20 minutes.
  const minutes = 5 * Math.round(12 * hours)
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} ${hourUnit}${rest ? ` ${rest} ${minuteUnit}` : ""}`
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
  // The fixed-width face goes in through the style together with white-space pre, so several
  // spaces in a row keep their width and columns of digits don't shift.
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
  // The box is sized from an estimate, not by measuring: narrow characters count 0.62, the others
  // 1.02, and 1.1 is added for the padding. Six Chinese characters at size 38 give 7.22 × 38,
  // about 274 pixels. The type never shrinks; a longer text gets a longer box.
  const letters = [...text].reduce((sum, char) => sum + (char <= "\u00ff" ? 0.62 : 1.02), 0)
  const width = (letters + 1.1) * size
  // The anchor says which part of the box sits at x. The text is centred in the box whatever the
  // anchor, so an error in the estimate is split evenly between both sides.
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
  // The sine is subtracted because y grows downwards in SVG while the angles here grow upwards.
  const on = (angle: number) => `${cx + r * Math.cos(angle * DEG)} ${cy - r * Math.sin(angle * DEG)}`
  // The first flag picks the long way round for more than 180 degrees; the second is 0 for growing
  // angles, which means counterclockwise on the screen. Equal start and end points draw nothing,
  // so a full circle can't be made this way.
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

function Grid({ opacity = 1, step = 60 }: { opacity?: number; step?: number }) {
  // The extra line closes the far edge: 1920 at a step of 60 gives 33 lines, from 0 to 1920.
  const lines = (length: number) => Array.from({ length: Math.ceil(length / step) + 1 }, (_, i) => i * step)
  return (
    <Svg style={{ opacity }}>
      <g stroke="rgba(140,170,230,.10)">
        {lines(1920).map(x => (
          <line key={x} x1={x} x2={x} y1={0} y2={1080} />
        ))}
        {lines(1080).map(y => (
          <line key={y} x1={0} x2={1920} y1={y} y2={y} />
        ))}
      </g>
    </Svg>
  )
}

// The sky

function Stars({ frame, opacity = 1, count = 160 }: { frame: number; opacity?: number; count?: number }) {
  // The generator is created afresh with the same seed on each render, so the stars keep their
  // places from frame to frame. The order of the four draws per star matters: another draw in
  // between would move the whole sky.
  const random = seeded(7)
  const stars = Array.from({ length: count }, () => {
    const [x, y, size, turn] = [random() * 1920, random() * 1080, random(), random() * 2 * Math.PI]
    // The frame enters just here. The factor swings between 0.5 and 1, faster for larger stars,
    // and the random phase keeps them from blinking together.
    const twinkle = 0.75 + 0.25 * Math.sin(0.05 * frame * (1 + size) + turn)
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
  // Gradient ids hold for the whole document, so they carry the sun's id as a prefix. City can
  // show two suns at once, and with equal ids one would take its colours from the other.
  const shade = (name: string, stops: readonly (readonly [offset: number, color: string])[]) => (
    <radialGradient id={`${id}-${name}`}>
      {stops.map(([offset, color]) => (
        <stop key={offset} offset={offset} stopColor={color} />
      ))}
    </radialGradient>
  )
  // Everything is drawn round the origin and then moved by the group, so the rays turn about the
  // sun's own centre. The glow and the rays come first and the core covers their inner ends.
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
  /**
   * Its three directions must be perpendicular and of length 1, as lookFrom makes them; otherwise
   * the sphere is distorted.
   */
  cam: Cam
  /** From the earth towards the sun. */
  sun: V3
  /**
   * May have any length, since paintGlobe normalises it. The sun's direction is used as given, so
   * that one has to be a unit vector or the border between day and night moves.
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
 * Both noise fields are made once when the module loads, from fixed seeds, so the continents are
 * the same in each frame and on each render. The pure mark lets a bundler drop them when nothing
 * uses them.
 */
const LAND = /* @__PURE__ */ noise3d(4403)
const COASTS = /* @__PURE__ */ noise3d(911)

/** Land, sea and ice at a point of a globe that turns about z. */
function groundAt(x: number, y: number, z: number, lat: number): Rgb {
  // Coarse noise shapes the continents and finer noise at less than half the strength roughens
  // their coasts.
  const land = LAND(1.7 * x, 1.7 * y, 1.7 * z) + 0.45 * COASTS(4.1 * x, 4.1 * y, 4.1 * z)
  // Ice is tested before sea and land, so it covers both. The limit moves with the land value,
  // which makes the edge ragged: at a value of 0.2 the ice begins at 71.2°, at 0.5 it begins at
  // 70°.
  if (Math.abs(lat) > 72 - 4 * land) return [222, 232, 244]
  if (land <= 0.2) return [30, 86, 160]
  return land < 0.26 ? [120, 150, 110] : [86, 138, 92]
}

function linesOf(tilt: number): readonly (readonly [lat: number, color: Rgb, strength: number])[] {
  const [tropic, polar]: Rgb[] = [
    [255, 205, 120],
    [200, 225, 255],
  ]
  // The tropics lie at the tilt itself and the polar circles at 90° minus the tilt, so 23.44° puts
  // them at 66.56°. The order is also the painting order where lines meet.
  return [
    [0, [190, 210, 235], 0.55],
    [tilt, tropic, 0.5],
    [-tilt, tropic, 0.5],
    [90 - tilt, polar, 0.4],
    [tilt - 90, polar, 0.4],
  ]
}

/**
 * The same colour as WARM, written as numbers because the pixels can't take a CSS colour. The two
 * have to be changed together, or the city's line no longer matches its label.
 */
const MARK: Rgb = [255, 138, 61]
function tint(data: Uint8ClampedArray, at: number, color: Rgb, light: number, strength: number): void {
  // Blends into what is already in the pixel, so it has to run after the ground is written. The
  // alpha byte is left alone, which keeps the soft rim of the globe.
  for (let c = 0; c < 3; c++) data[at + c] = mix(data[at + c], color[c] * light, strength)
}

/**
 * Works backwards from the screen: for each pixel of the disc it finds the point of the sphere
 * seen there, turns it into the globe's own coordinates, asks groundAt for the colour and then
 * adds light and lines.
 */
function paintGlobe(context: CanvasRenderingContext2D, size: number, globe: Globe): void {
  const { r, cam, sun, spin, mark, night = 0.16 } = globe
  const axis = norm(globe.axis)
  // Zero and east span the equator and, together with the axis, form a right-handed frame. The
  // axis must not lie along x, since the cross product would then be zero and the frame would
  // collapse.
  const zero = norm(cross(axis, [1, 0, 0]))
  const east = cross(axis, zero)
  const lines = globe.lines === undefined ? [] : linesOf(globe.lines)
  const [sin, cos] = [Math.sin(spin), Math.cos(spin)]
  // New image data is fully transparent, so the pixels skipped below stay clear and the stars show
  // through round the disc.
  const image = context.createImageData(size, size)
  const { data } = image
  for (let py = 0; py < size; py++) {
    // The sign is turned because rows run downwards. The half samples the middle of the pixel.
    const v = -(py + 0.5 - size / 2) / r
    for (let px = 0; px < size; px++) {
      const u = (px + 0.5 - size / 2) / r
      const d2 = u * u + v * v
      // A cheap test that spares the square root in the corners. It drops nothing that the edge
      // test would keep as long as r is above about 20 pixels; the globe in City never gets
      // smaller than 70.
      if (d2 > 1.06) continue
      // Coverage of the rim, used as alpha: full from 0.4 pixels inside the circle, none from 0.6
      // pixels outside. Without it the outline would be jagged.
      const edge = clamp((1 - Math.sqrt(d2)) * r + 0.6)
      if (edge <= 0) continue
      // The height of the sphere towards the viewer. Rim pixels may lie a little outside the unit
      // circle, where the root would be NaN without the limit at 0.
      const w = Math.sqrt(Math.max(0, 1 - d2))
      const nx = u * cam.R[0] + v * cam.U[0] + w * cam.D[0]
      const ny = u * cam.R[1] + v * cam.U[1] + w * cam.D[1]
      const nz = u * cam.R[2] + v * cam.U[2] + w * cam.D[2]
      // The sine of the latitude. At the rim the normal can be slightly longer than 1, and asin
      // would return NaN without the clamp.
      const up = clamp(nx * axis[0] + ny * axis[1] + nz * axis[2], -1, 1)
      const a = nx * zero[0] + ny * zero[1] + nz * zero[2]
      const b = nx * east[0] + ny * east[1] + nz * east[2]
      const lat = Math.asin(up) / DEG
      // The point is rotated by the spin before the ground is looked up. Height above the equator
      // and latitude don't change with it, so the ice and the lines stay where they are while the
      // continents move.
      const ground = groundAt(a * cos - b * sin, a * sin + b * cos, up, lat)

      const toSun = nx * sun[0] + ny * sun[1] + nz * sun[2]
      // A soft border between night and day: it starts just behind the geometric edge at -0.05, is
      // half done at 0.03 and complete at 0.11.
      const day = sm((toSun + 0.05) / 0.16)
      // In full sun the light reaches 1.15, and values above 255 are cut off by the clamped array.
      // The last factor darkens the rim to 0.7, which makes the disc look round.
      const light = mix(night, 0.3 + 0.85 * Math.max(0, toSun) ** 0.7, day) * (0.7 + 0.3 * w)
      const at = 4 * (py * size + px)
      for (let c = 0; c < 3; c++) data[at + c] = ground[c] * light
      data[at + 3] = 255 * edge
      // As wide on the screen near the edge as in the middle, as far as that goes.
      const half = 1.1 / (r * DEG) / Math.max(0.35, w)
      for (const [line, color, strength] of lines) {
        // On the night side the lines are drawn at 0.45 of their brightness, so they stay visible
        // there without glowing.
        if (Math.abs(lat - line) < half) tint(data, at, color, mix(0.45, 1, day), strength)
      }
      // Painted last and wider than the other lines, with a light of 1, so the city's latitude is
      // equally bright by day and by night.
      if (mark !== undefined && Math.abs(lat - mark) < 1.6 * half) tint(data, at, MARK, 1, 0.95)
    }
  }
  // This replaces the pixels including their alpha, so the canvas needs no clearing between
  // frames.
  context.putImageData(image, 0, 0)
}

function Earth({ frame, globe, opacity = 1 }: { frame: number; globe: Globe; opacity?: number }) {
  // Six extra pixels leave at least three on each side for the soft rim. The size follows the
  // radius, so the canvas shrinks along with the globe in City.
  const size = Math.ceil(2 * globe.r) + 6
  const ref = useCanvas(frame, context => paintGlobe(context, size, globe))
  const place = { left: globe.x - size / 2, top: globe.y - size / 2, width: size, height: size }
  return <canvas ref={ref} width={size} height={size} style={{ position: "absolute", ...place, opacity }} />
}
// end of kit

/** The two words of the film's language that the scenes themselves write or leave out. */
const TIMES = "倍"
/**
 * City cuts this word from the season names for its day bars, so 夏至正午 becomes 夏至. A name that
 * doesn't contain it stays whole.
 */
const NOON = "正午"

const BOX = "rgba(14,20,36,.88)"

// One beam

const GROUND = 700
/**
 * The width across the beam, which never changes. The width on the ground is this divided by the
 * sine of the altitude, and the whole scene rests on that quotient.
 */
const BEAM = 220

function Beam(props: SceneInput) {
  const { frame } = props
  const { t, start } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2)
  const s2 = start(2, s1 + 1.6)
  const s3 = start(3, s2 + 2.4)
  const drop = over(t, s3 + 0.2, s3 + 1.8, inOut)
  // The one value that moves. The sun's place, the footprint, the tiles and the readings are all
  // worked out from it in each frame, so the numbers can't drift away from the picture.
  const altitude = mix(num(props, "highAlt"), num(props, "lowAlt"), drop)
  const [sin, cos] = [Math.sin(altitude * DEG), Math.cos(altitude * DEG)]
  const on = over(t, s1 - 0.1, s1 + 0.5)
  // The sun travels on a circle of 530 pixels round the middle of the lit ground, so the beam
  // keeps its length while it tilts.
  const sun = { x: 960 + 530 * cos, y: GROUND - 530 * sin }
  // The altitude must stay above 0, since the sine divides. At 73.44° the strip is about 230
  // pixels wide, at 26.56° about 492: a bit more than twice the ground for the same beam.
  const [left, right] = [960 - BEAM / sin / 2, 960 + BEAM / sin / 2]
  const tone = drop > 0.5 ? COLD : WARM
  /** A point beside the sun, `off` pixels across the beam. */
  const beside = (off: number) => ({ x: sun.x + off * sin, y: sun.y + off * cos })
  // The corners at the sun. The upper one belongs to the left end on the ground and the lower one
  // to the right end; swapped, the beam would cross itself.
  const [upper, lower] = [beside(-BEAM / 2), beside(BEAM / 2)]
  // A point 55 percent of the way up the beam. The line drawn across it keeps its 220 pixels while
  // the bracket under the ground grows, and that contrast is what the viewer compares.
  const caliper = { x: mix(960, sun.x, 0.55), y: mix(GROUND, sun.y, 0.55) }
  const across = (off: number) => ({ x: caliper.x + off * sin, y: caliper.y + off * cos })
  const question = txt(props, "question")
  /** The question fills the picture until there is a beam to look at. */
  const asked = over(t, s1 - 0.7, s1, inOut)
  const headline = {
    left: 120,
    top: mix(420, 70, asked),
    fontSize: mix(fitted(130, question, 1560), 56, asked),
    fontWeight: 800,
    letterSpacing: 3,
  }
  return (
    <Space input={props}>
      <Grid opacity={0.6} />
      <Soil from={GROUND + 34} />
      <div style={{ position: "absolute", ...headline }}>
        <Reveal text={question} p={over(t, s0 - 0.4, s0 + 0.6)} />
      </div>
      <Svg>
        <Tiles from={left} to={right} sin={sin} on={on} />
        <Line from={{ x: 120, y: GROUND }} to={{ x: 1800, y: GROUND }} color={MUTED} />
        <g opacity={on}>
          <linearGradient id="beam" gradientUnits="userSpaceOnUse" x1={sun.x} y1={sun.y} x2={960} y2={GROUND}>
            <stop offset={0} stopColor="rgba(255,214,110,.05)" />
            <stop offset={1} stopColor="rgba(255,214,110,.42)" />
          </linearGradient>
          <path
            d={`M${left} ${GROUND}L${right} ${GROUND}L${lower.x} ${lower.y}L${upper.x} ${upper.y}Z`}
            fill="url(#beam)"
          />
          <Line from={upper} to={{ x: left, y: GROUND }} color="#ffd36b" width={2} opacity={0.7} />
          <Line from={lower} to={{ x: right, y: GROUND }} color="#ffd36b" width={2} opacity={0.7} />
          {Array.from({ length: 60 }, (_, n) => {
            const lane = n % 15
            // Fifteen lanes, evenly spaced from -110 to 110 across the beam. On the ground each
            // lane lands at its offset divided by the sine, so the same grains arrive further
            // apart when the sun is low.
            const off = (lane / 14 - 0.5) * BEAM
            // A trip takes 46 frames. Each lane carries four grains a quarter of a trip apart, and
            // a shift of 0.37 per lane keeps them from falling in rows. Grain 17 is in lane 2 and
            // starts at 0.74 + 0.25 = 0.99.
            const k = (frame / 46 + ((0.37 * lane) % 1) + Math.floor(n / 15) / 4) % 1
            const from = beside(off)
            // The opacity fades in at the sun and out at the ground, which hides the jump when k
            // returns from 1 to 0.
            return (
              <circle
                key={n}
                cx={mix(from.x, 960 + off / sin, k)}
                cy={mix(from.y, GROUND, k)}
                r={5}
                fill="#fff2b0"
                opacity={sm(6 * k) * (1 - sm((k - 0.9) / 0.1))}
              />
            )
          })}
        </g>
        <Sun id="bs" {...sun} r={mix(100, 62, asked)} frame={frame} />
        <g opacity={on}>
          <path
            d={`M${left} 748V776M${left} 762H${right}M${right} 748V776`}
            fill="none"
            stroke={tone}
            strokeWidth={4}
            strokeLinecap="round"
          />
          <path d={arcPath(left, GROUND, 90, 0, altitude)} fill="none" stroke={SUN} strokeWidth={3} />
          <Reading x={left - 24} y={680} size={34} color={SUN} anchor="end" weight={700}>
            {`${altitude.toFixed(1)}°`}
          </Reading>
          <g opacity={over(t, s1 + 0.3, s1 + 0.8)}>
            <Line from={across(-BEAM / 2)} to={across(BEAM / 2)} color={TEXT} />
            <Label x={across(-BEAM / 2).x - 18} y={across(-BEAM / 2).y} size={30} anchor="end" color={TEXT}>
              {txt(props, "beamLabel")}
            </Label>
          </g>
          <Readings
            rows={[
              [txt(props, "altLabel"), `${altitude.toFixed(1)}°`, TEXT],
              [txt(props, "areaLabel"), `×${(1 / sin).toFixed(2)}`, TEXT],
              [txt(props, "shareLabel"), `${Math.round(100 * sin)}%`, tone],
            ]}
          />
        </g>
        <Tag
          x={960}
          y={836}
          text={txt(props, "concentrated")}
          size={38}
          color={WARM}
          bg="rgba(255,138,61,.22)"
          opacity={over(t, s2 - 0.05, s2 + 0.35) * (1 - over(t, s3, s3 + 0.3))}
        />
        <Tag
          x={960}
          y={836}
          text={txt(props, "spread")}
          size={38}
          color={COLD}
          bg="rgba(108,182,255,.2)"
          opacity={over(t, s3 + 1.2, s3 + 1.7)}
        />
      </Svg>
    </Space>
  )
}

/** What lies under the ground line, down to the edge of the picture. */
function Soil({ from, opacity }: { from: number; opacity?: number }) {
  const color = "linear-gradient(#3b3a34, #1c2226 45%, #0b1119)"
  return <div style={{ ...FILL, top: from, height: 1080 - from, background: color, opacity }} />
}

/** The ground in pieces of one size: the more light falls on one, the redder it is. */
function Tiles({ from, to, sin, on }: { from: number; to: number; sin: number; on: number }) {
  return Array.from({ length: 20 }, (_, i) => {
    const x = 160 + 80 * i
    // The share of the tile that lies in the light; a tile outside gives a negative overlap and is
    // clamped to 0. With the sun at 73.44° the strip starts near 845, so the tile from 800 to 880
    // is covered to about 0.43.
    const cover = clamp((Math.min(to, x + 80) - Math.max(from, x)) / 80)
    // The sine acts twice: a high sun makes the tile both redder and more opaque. Overhead the
    // green is 150 and the opacity 0.92; at 26.56° they are about 183 and 0.48.
    const heat = `rgba(255,${Math.round(150 + 60 * (1 - sin))},70,${(0.12 + 0.8 * sin) * cover * on})`
    const fill = cover * on > 0 ? heat : "rgba(140,160,200,.12)"
    return <rect key={i} x={x + 2} y={GROUND} width={76} height={34} rx={4} fill={fill} />
  })
}

function Readings({ rows }: { rows: readonly (readonly [name: string, value: string, color: string])[] }) {
  // The rows stand 62 pixels apart from 60 down, so the box of 220 holds three. A fourth would
  // fall outside.
  return (
    <g transform="translate(1360 110)">
      <rect width={440} height={220} rx={20} fill={BOX} stroke="rgba(200,215,255,.25)" />
      {rows.map(([name, value, color], i) => (
        <g key={i} transform={`translate(0 ${60 + 62 * i})`}>
          <Label x={28} y={0} size={30} weight={500} color={MUTED} room={200}>
            {name}
          </Label>
          <Reading x={412} y={2} size={38} color={color} anchor="end" weight={700}>
            {value}
          </Reading>
        </g>
      ))}
    </g>
  )
}

// One city

function City(props: SceneInput) {
  const { frame } = props
  const { t, start, end, at } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 2.4)
  const s2 = start(2, s1 + 5)
  const e2 = end(2, s2 + 4.5)
  const s3 = start(3, e2 + 0.2)
  const s4 = start(4, s3 + 2)
  // The ratio appears when its cue word is spoken, or else 72 percent of the way through the
  // winter sentence. Without narration that sentence runs from 7.5 to 12 seconds and the tag comes
  // at 10.74.
  const ratioT = at(txt(props, "ratioCue"), mix(s2, e2, 0.72))
  const [lat, tilt] = [num(props, "latitude"), num(props, "tiltDeg")]
  /** Over which tropic the sun stands in the city's own summer and winter. */
  const [june, december] = lat >= 0 ? [tilt, -tilt] : [-tilt, tilt]
  // For 40° and a tilt of 23.44° these are 73.44° and 26.56°. With a larger tilt the low one can
  // be zero or less, for instance -6° at latitude 66 with a tilt of 30°; the winter sun and the
  // ratio are then left out.
  const [high, low] = [noonAltitude(lat, june), noonAltitude(lat, december)]
  const shrink = over(t, s1 - 0.3, s1 + 0.5, inOut)
  // Ends before the first sentence starts, so with the fallback of 0.1 seconds the globe is
  // already fully visible in the first frame.
  const intro = over(t, s0 - 0.5, s0 - 0.2)
  // The globe shows where the city lies, not a season: its light comes from a fixed direction and
  // its axis leans by just 0.4 of the tilt. The lines do use the full tilt.
  const globe: Globe = {
    ...{ x: mix(960, 1730, shrink), y: mix(400, 120, shrink), r: mix(270, 70, shrink) },
    cam: lookFrom(8),
    sun: norm([-0.6, 0.2, 0.8]),
    axis: axisDir(-0.4 * tilt),
    spin: 1.2 + 0.25 * t,
    lines: tilt,
    mark: lat,
  }
  const [summer, winter] = [over(t, s1 - 0.05, s1 + 0.45), over(t, s2 - 0.05, s2 + 0.45)]
  const ratioOn = over(t, ratioT - 0.05, ratioT + 0.4, out3)
  // How many times more ground the same light covers in winter: 0.959 / 0.447 is about 2.1. It is
  // shown just when low is above 0, as the quotient has no meaning otherwise.
  const ratio = Math.sin(high * DEG) / Math.sin(low * DEG)
  // The sun rises from 30 percent of its height and not from the horizon, because Noon divides by
  // the sine and the shadow would be endless at 0. For 26.56° it starts at about 8°.
  const rise = (altitude: number, from: number) => altitude * mix(0.3, 1, over(t, from + 0.1, from + 1.3, inOut))
  const names = [txt(props, "summerName"), txt(props, "winterName")]
  return (
    <Space input={props}>
      <Stars frame={frame} opacity={0.35} />
      <Soil from={760} opacity={summer} />
      <Houses opacity={summer * (1 - over(t, s3 - 0.7, s3 - 0.2))} />
      <Earth frame={frame} globe={globe} opacity={intro} />
      <Svg>
        <Tag x={960} y={760} text={txt(props, "cityTag")} size={44} color={WARM} opacity={intro * (1 - shrink)} />
        <Label x={1640} y={132} size={32} anchor="end" color={WARM} opacity={shrink}>
          {txt(props, "cityTag")}
        </Label>
        <g opacity={summer}>
          <Line from={{ x: 0, y: 760 }} to={{ x: 1920, y: 760 }} color={MUTED} />
          <rect x={514} y={520} width={12} height={240} rx={3} fill={TEXT} />
          <Label x={538} y={506} size={30} weight={500} color={MUTED}>
            {txt(props, "shadowLabel")}
          </Label>
          <Label x={80} y={744} size={32} color={MUTED}>
            {txt(props, "south")}
          </Label>
          <Label x={1060} y={744} size={32} anchor="end" color={MUTED}>
            {txt(props, "northSide")}
          </Label>
        </g>
        <Noon
          id="cs"
          frame={frame}
          altitude={rise(high, s1)}
          color={WARM}
          name={names[0]}
          opacity={summer * (1 - 0.45 * winter)}
        />
        {low > 0 && (
          <Noon id="cw" frame={frame} altitude={rise(low, s2)} color={COLD} name={names[1]} opacity={winter} />
        )}
        <Reading x={1110} y={262} size={38} color={WARM} weight={700} opacity={over(t, s1 + 0.4, s1 + 1)}>
          {sumOf(lat, june, high)}
        </Reading>
        <Reading x={1110} y={322} size={38} color={COLD} weight={700} opacity={over(t, s2 + 0.3, s2 + 0.9)}>
          {sumOf(lat, december, low)}
        </Reading>
        {low > 0 && (
          <g transform={`translate(1455 830) scale(${0.85 + 0.15 * ratioOn})`} opacity={ratioOn}>
            <Tag x={0} y={0} text={`${txt(props, "ratioText")} ${ratio.toFixed(1)} ${TIMES}`} size={38} color={SUN} />
          </g>
        )}
        <g opacity={over(t, s3 - 0.4, s3 + 0.1)}>
          <Clock title={txt(props, "dayTitle")} />
          {[june, december].map((decl, i) => (
            <Day
              key={i}
              props={props}
              y={[480, 610][i]}
              color={[WARM, COLD][i]}
              name={names[i].replace(NOON, "")}
              hours={dayLength(lat, decl)}
              grown={over(t, [s3, s4][i] - 0.05, [s3, s4][i] + 0.85, out3)}
            />
          ))}
        </g>
      </Svg>
    </Space>
  )
}

/** The city, until its days are measured where it stands: left edge, width and height of each house. */
const HOUSES = [
  [1150, 96, 150],
  [1256, 120, 250],
  [1386, 84, 190],
  [1480, 130, 310],
  [1620, 100, 220],
  [1730, 116, 270],
] as const

/**
 * The windows of a house are one thick dashed line, with dashes of 14 and gaps of 20, so a taller
 * house gets more of them without further data. The houses stand on y 758, just above the ground
 * line.
 */
function Houses({ opacity }: { opacity: number }) {
  return (
    <Svg style={{ opacity }}>
      {HOUSES.map(([x, width, height]) => (
        <g key={x}>
          <rect x={x} y={758 - height} width={width} height={height} fill="#36558f" />
          <rect x={x + 0.72 * width} y={758 - height} width={0.28 * width} height={height} fill="#294375" />
          <path
            d={`M${x + 0.36 * width} ${780 - height}V740`}
            stroke="#ffdf9a"
            strokeWidth={0.44 * width}
            strokeDasharray="14 20"
            opacity={0.55}
          />
        </g>
      ))}
    </Svg>
  )
}

/** The noon altitude as a sum: it is 90° less the way from the city to where the sun stands overhead. */
function sumOf(lat: number, decl: number, altitude: number): string {
  // Opposite signs mean that the sun stands over the other hemisphere, and the tilt is then
  // subtracted. A latitude or declination of 0 also lands on the minus side, where nothing changes
  // because one term is 0.
  const isSameSide = lat * decl > 0
  const way = [`${Math.abs(lat).toFixed(0)}°`, `${Math.abs(decl).toFixed(2)}°`]
  // Inside the tropics the summer sun stands beyond the city.
  const [less, more] = isSameSide && Math.abs(decl) > Math.abs(lat) ? way.reverse() : way
  // In summer 40° gives 90° − 40° + 23.44° = 73.44°, in winter 90° − 40° − 23.44° = 26.56°. A city
  // at 10° swaps the terms in its summer: 90° − 23.44° + 10° = 76.56°.
  return `90° − ${less} ${isSameSide ? "+" : "−"} ${more} = ${altitude.toFixed(2)}°`
}

type NoonProps = { id: string; frame: number; altitude: number; color: string; name: string; opacity: number }

/** The sun at noon, and the shadow of a pole that stands for one metre. */
function Noon({ id, frame, altitude, color, name, opacity }: NoonProps) {
  const [sin, cos] = [Math.sin(altitude * DEG), Math.cos(altitude * DEG)]
  // The sun sits on a circle round the top of the pole at (520, 520). That puts the sun, the top
  // and the tip of the shadow on one straight line, so the dashed ray touches the pole exactly.
  const sun = { x: 520 - 420 * cos, y: 520 - 420 * sin }
  // The shadow in metres for a pole of one metre: about 0.30 at 73.44° and 2.00 at 26.56°. The
  // altitude must be above 0.
  const shadow = cos / sin
  // The pole is 240 pixels high in City, so 240 pixels are one metre here. Changing the pole there
  // without this factor would make the drawn shadow disagree with its reading.
  const tip = 520 + 240 * shadow
  return (
    <g opacity={opacity}>
      <Line from={sun} to={{ x: tip, y: 760 }} color={color} dash="10 8" />
      <Line from={{ x: 520, y: 764 }} to={{ x: tip, y: 764 }} color={color} width={10} opacity={0.85} />
      <path d={arcPath(tip, 760, 90, 180, 180 - altitude)} fill="none" stroke={color} strokeWidth={4} />
      <Reading x={tip - 100} y={736} size={40} color={color} anchor="end" weight={700}>
        {`${altitude.toFixed(1)}°`}
      </Reading>
      <Sun id={id} {...sun} r={40} frame={frame} rays={false} />
      <Label x={sun.x} y={sun.y - 58} size={32} anchor="middle" color={color}>
        {name}
      </Label>
      <Reading x={tip} y={812} size={34} color={color} anchor="middle" weight={700}>
        {`${shadow.toFixed(2)} m`}
      </Reading>
    </g>
  )
}

/**
 * Midnight lies at 1110, noon at 1455 and the next midnight at 1800. Clock and Day share this
 * scale, which keeps the bars in line with the hour marks.
 */
const hourX = (hour: number) => 1110 + (690 * hour) / 24

function Clock({ title }: { title: string }) {
  return (
    <>
      <Label x={1110} y={400} size={34} color={TEXT}>
        {title}
      </Label>
      {[0, 6, 12, 18, 24].map(hour => (
        <g key={hour}>
          <Line
            from={{ x: hourX(hour), y: 440 }}
            to={{ x: hourX(hour), y: 670 }}
            color="rgba(200,215,255,.18)"
            width={1.5}
          />
          <Reading x={hourX(hour)} y={708} anchor="middle">
            {`${hour}:00`}
          </Reading>
        </g>
      ))}
    </>
  )
}

type DayProps = { props: SceneInput; y: number; color: string; name: string; hours: number; grown: number }

/** From sunrise to sunset, growing from noon to both sides. */
function Day({ props, y, color, name, hours, grown }: DayProps) {
  // The bar is centred on 12:00, so it shows solar time, with noon when the sun is highest.
  // Fifteen hours run from 4:30 to 19:30. The written length doesn't count along but stands at its
  // final value from the start.
  const half = (hours * grown) / 2
  const reading = txt(props, "approx") + fmtHours(hours, txt(props, "hourUnit"), txt(props, "minuteUnit"))
  return (
    <g opacity={sm(2 * grown)}>
      <Label x={1110} y={y - 16} size={32} color={color}>
        {name}
      </Label>
      <Reading x={1800} y={y - 14} size={36} color={TEXT} anchor="end" weight={700}>
        {reading}
      </Reading>
      <rect x={1110} y={y} width={690} height={46} rx={8} fill="rgba(30,40,70,.9)" />
      <rect x={hourX(12 - half)} y={y} width={(690 * 2 * half) / 24} height={46} rx={8} fill={color} opacity={0.85} />
    </g>
  )
}

// One year

const FIRST_DAYS = [0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334]
/**
 * Divides by 364 because the days are numbered 0 to 364, so the last one lands exactly on the
 * right end at 1680.
 */
const dayX = (day: number) => 300 + (1380 * day) / 364

function Year(props: SceneInput) {
  const { t, start } = cues(props)
  const s0 = start(0, 0.1)
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 2.2)
  const [lat, tilt] = [num(props, "latitude"), num(props, "tiltDeg")]
  const days = Array.from({ length: 365 }, (_, day) => day)
  const light = days.map(day => dailyInsolation(lat, day, tilt))
  const mean = light.reduce((sum, value) => sum + value, 0) / light.length
  // The distance effect is laid on the year's own mean, so both curves share one scale and can be
  // compared directly. It moves this one by little more than 3 percent either way.
  const byDistance = days.map(day => mean * distanceFactor(day))
  // The axis reaches at least 550, and otherwise the next multiple of 50 plus 50 of headroom: a
  // strongest day of 520 gives 600. Labels of the peak thus keep some space above them.
  const top = Math.max(550, 50 * Math.ceil(Math.max(...light) / 50) + 50)
  // Zero lies at 690 and the top of the axis at 190, the same two heights between which the
  // gradient of the area runs.
  const valueY = (value: number) => 690 - (500 * value) / top
  // The curve takes 90 percent of the time up to the second beat, so it is finished before the
  // extremes appear. The lower limit of 1.5 seconds also prevents a division by zero when both
  // beats coincide.
  const draw = clamp((t - s0 + 0.4) / Math.max(1.5, 0.9 * (s1 - s0)))
  const distDraw = clamp((t - s2 - 0.1) / 1.8)
  // The curve grows by whole days. At least two points are kept, so there is a line to draw even
  // at p = 0; at 0.5 the path holds days 0 to 182, and at 1 all 365.
  const curve = (values: readonly number[], p: number) =>
    `M${values
      .slice(0, Math.max(1, Math.floor(364 * p)) + 1)
      .map((value, day) => `${dayX(day).toFixed(1)} ${valueY(value).toFixed(1)}`)
      .join("L")}`
  // Kept because it is used twice: as the line, and as the upper edge of the area, which is closed
  // by going down to 690 and back to 300.
  const whole = curve(light, draw)
  const peak = light.indexOf(Math.max(...light))
  // With equal values the first day wins. In a polar night with many days of 0 the mark therefore
  // stands at the first of them in the calendar year.
  const trough = light.indexOf(Math.min(...light))
  const nearest = byDistance.indexOf(Math.max(...byDistance))
  const note = over(t, s0 + 0.2, s0 + 0.7)
  const beside = { x: dayX(nearest) + 24, y: valueY(byDistance[nearest]) }
  const named = sm((distDraw - 0.4) / 0.3)
  // The chart is drawn between 300 and 1680 and the zoom spreads it to about 208 and 1781.
  // Anything placed nearer to the edges than about 118 pixels would be cut off at the sides.
  return (
    <Space input={props} zoom={1.14}>
      <Grid opacity={0.5} />
      <Svg>
        <Label x={300} y={110} size={46} weight={800} color={TEXT}>
          {txt(props, "yearTitle")}
        </Label>
        <Reading x={300} y={158} opacity={note}>
          {txt(props, "yearUnit")}
        </Reading>
        <Reading x={1680} y={110} anchor="end" opacity={note}>
          {txt(props, "yearNote")}
        </Reading>
        {[0, 100, 200, 300, 400, 500]
          .filter(value => value < top)
          .map(value => (
            <g key={value}>
              <path d={`M300 ${valueY(value)}H1680`} stroke="rgba(200,215,255,.12)" />
              <Reading x={286} y={valueY(value) + 10} anchor="end">
                {value}
              </Reading>
            </g>
          ))}
        {FIRST_DAYS.map((day, i) => (
          <Reading key={day} x={dayX(day + 15)} y={734} anchor="middle">
            {list(props, "monthNames")[i] ?? ""}
          </Reading>
        ))}
        <Line from={{ x: 300, y: 690 }} to={{ x: 1680, y: 690 }} color={MUTED} width={2} />
        <linearGradient id="year" gradientUnits="userSpaceOnUse" x1={0} y1={190} x2={0} y2={690}>
          <stop offset={0} stopColor="rgba(255,138,61,.45)" />
          <stop offset={1} stopColor="rgba(108,182,255,.08)" />
        </linearGradient>
        <path d={`${whole}V690H300Z`} fill="url(#year)" />
        <path d={whole} fill="none" stroke={WARM} strokeWidth={5} strokeLinejoin="round" />
        <Label
          x={dayX(peak) - 70}
          y={valueY(light[peak]) - 16}
          size={32}
          anchor="end"
          color={WARM}
          opacity={sm((draw - 0.8) / 0.2)}
        >
          {txt(props, "tiltCurve")}
        </Label>
        <Extremes
          marks={[
            { x: dayX(peak), y: valueY(light[peak]), value: light[peak], color: WARM },
            { x: dayX(trough), y: valueY(light[trough]), value: light[trough], color: COLD },
          ]}
          p={over(t, s1 - 0.05, s1 + 0.45)}
        />
        <g opacity={over(t, s2 - 0.05, s2 + 0.45)}>
          <path d={curve(byDistance, distDraw)} fill="none" stroke={COLD} strokeWidth={4} strokeDasharray="12 9" />
          <circle cx={dayX(nearest)} cy={beside.y} r={9} fill={COLD} opacity={sm(4 * distDraw)} />
          <Tag
            {...beside}
            y={beside.y - 76}
            text={txt(props, "distCurve")}
            color={COLD}
            anchor="start"
            opacity={named}
          />
          <Tag
            {...beside}
            y={beside.y - 22}
            text={txt(props, "distNote")}
            color={COLD}
            anchor="start"
            opacity={named}
          />
        </g>
      </Svg>
    </Space>
  )
}

type Extreme = { x: number; y: number; value: number; color: string }

/** The brightest and the darkest day, and how many times the one is the other. */
function Extremes({ marks: [most, least], p }: { marks: readonly [Extreme, Extreme]; p: number }) {
  // The colours serve as keys, so the two marks need different ones. The factor is left out when
  // the darkest day has no sun, as it would divide by zero. At 40° roughly 480 against 155 gives
  // about ×3.1.
  return (
    <g opacity={p}>
      {[most, least].map(({ x, y, value, color }) => (
        <g key={color}>
          <Line from={{ x, y: y + 14 }} to={{ x, y: 690 }} color={color} width={2} dash="5 7" />
          <circle cx={x} cy={y} r={10} fill={color} />
          <Reading x={x} y={y - 24} size={34} color={color} anchor="middle" weight={700}>
            {Math.round(value)}
          </Reading>
        </g>
      ))}
      {least.value > 0 && (
        <g transform={`translate(${(most.x + least.x) / 2} ${most.y + 30}) scale(${0.8 + 0.2 * p})`}>
          <Tag x={0} y={0} text={`×${(most.value / least.value).toFixed(1)}`} size={56} color={SUN} mono />
        </g>
      )}
    </g>
  )
}

export default function SeasonLight(props: SceneInput) {
  // Beam comes first and is therefore what an unknown or missing part shows. The names of these
  // keys are the values that the part param accepts.
  return <Part input={props} parts={{ beam: Beam, beijing: City, year: Year }} />
}
