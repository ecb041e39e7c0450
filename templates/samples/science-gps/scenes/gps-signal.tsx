// What a satellite sends, how far it is away, and how exact its clock must be; `part` chooses.

import type { SceneComponent } from "@quenlomir/scene"

/**
 * The defaults here are also the fallbacks at run time: txt, num and list look them up by key
 * through defaultOf, so renaming a key means changing the string in those calls too. msgLabels,
 * msgValues and msgCues belong together by index, and so do ladderNs and ladderNames.
 */
export const meta = {
  params: {
    part: "broadcast、distance 或 precision",
    stats: {
      label: "星座三件事",
      type: "list",
      default: ["约 12 小时一圈", "30 多颗卫星", "6 个轨道面"],
      min: 3,
      max: 3,
      maxLength: 16,
    },
    heightLabel: { label: "轨道高度", type: "text", default: "20 200 km", maxLength: 14 },
    scaleNote: { label: "比例说明", type: "text", default: "地球和轨道按真实比例", maxLength: 26 },
    satName: { label: "卫星名称", type: "text", default: "GPS 卫星 07", maxLength: 16 },
    clockLabel: { label: "钟的名称", type: "text", default: "原子钟", maxLength: 12 },
    msgLabels: {
      label: "三条消息",
      type: "list",
      default: ["我是谁", "我在哪儿", "现在几点"],
      min: 3,
      max: 3,
      maxLength: 6,
    },
    msgValues: {
      label: "消息内容",
      type: "list",
      default: ["07 号卫星", "我的轨道数据", "原子钟时间"],
      min: 3,
      max: 3,
      maxLength: 18,
    },
    msgCues: {
      label: "消息卡点词",
      type: "list",
      default: ["我是谁", "我在哪儿", "现在几点"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    glyph: {
      label: "信号源",
      type: "select",
      default: "satellite",
      options: [
        { value: "satellite", label: "卫星" },
        { value: "station", label: "地面站" },
      ],
    },
    lightLabel: { label: "光速", type: "text", default: "光速 ≈ 300 000 km/s", maxLength: 22 },
    sendLabel: { label: "发出时间", type: "text", default: "发出 12:00:00.000", maxLength: 20 },
    recvPrefix: {
      label: "收到时间",
      type: "text",
      default: "收到 12:00:00.",
      maxLength: 18,
      help: "后面接上路上的时间",
    },
    watchLabel: { label: "秒表说明", type: "text", default: "信号走了多久", maxLength: 16 },
    seconds: { label: "路上的秒数", type: "number", default: 0.07, min: 0.001, max: 1, step: 0.001 },
    speed: { label: "光速（km/s）", type: "number", default: 300000, min: 1, step: 1000 },
    distUnit: { label: "距离单位", type: "text", default: "公里", maxLength: 4 },
    distShort: { label: "距离", type: "text", default: "约 2.1 万公里", maxLength: 12 },
    timesCue: { label: "乘号卡点词", type: "text", default: "乘上", maxLength: 6 },
    distCue: { label: "距离卡点词", type: "text", default: "两万", maxLength: 10 },
    headline: { label: "标题", type: "text", default: "定位，就是计时", maxLength: 22 },
    ladderNs: { label: "误差（纳秒）", type: "list", item: "number", default: [1000, 100, 10, 1], min: 2, max: 5 },
    ladderNames: {
      label: "误差的写法",
      type: "list",
      default: ["1 微秒", "100 纳秒", "10 纳秒", "1 纳秒"],
      min: 2,
      max: 5,
      maxLength: 10,
    },
    ladderTitle: { label: "阶梯标题", type: "text", default: "时间差多少，距离偏多少", maxLength: 40 },
    firstRow: { label: "先亮哪一行", type: "number", default: 0, min: 0, max: 4, step: 1 },
    targetRow: { label: "再亮哪一行", type: "number", default: 2, min: 0, max: 4, step: 1 },
    targetCue: { label: "第二行卡点词", type: "text", default: "十纳秒", maxLength: 6 },
    mapScaleM: { label: "比例尺（米）", type: "number", default: 100, min: 1, step: 1 },
    pxPerMeter: { label: "每米像素", type: "number", default: 1.1, min: 0.01, step: 0.01 },
    relTitle: { label: "相对论", type: "text", default: "相对论：卫星钟每天快 38 微秒", maxLength: 28 },
    relNote: { label: "相对论说明", type: "text", default: "不改正，一天能偏出十一公里", maxLength: 36 },
    meterUnit: { label: "米", type: "text", default: "米", maxLength: 4 },
    cmUnit: { label: "厘米", type: "text", default: "厘米", maxLength: 4 },
  },
}

// kit
import { clamp, noise3d, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
const H = 1080

const BG = "#061a1f"
const PANEL = "rgba(10,40,46,.86)"
const TEXT = "#eafaf6"
const MUTED = "#8fb3b0"
const LINE = "rgba(120,220,205,.16)"
/** A satellite keeps its colour through all scenes. */
const SAT_COLORS = ["#ff7a59", "#ffcc4d", "#3ee6b0", "#b18cff"] as const
const DOT = "#4aa8ff"
const ERR = "#ff4d6d"
const SIGNAL = "#7ff5dc"

const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
/**
 * Multiply degrees by this to get radians; divide radians by it to get degrees, as routeAt and
 * PATH_ANGLE do.
 */
const DEG = Math.PI / 180

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Sets out fast and settles slowly: halfway through it has already reached 1 - 0.5³ = 0.875, where
 * sm is at 0.5.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Here `p` is not limited, so a value above 1 goes past `b`. The callers in this file pass eased
 * or clamped values.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes 10 % too far, and comes back. */
function outBack(v: number): number {
  // Runs from -1 to 0, so the curve starts at 1 - 2.7 + 1.7 = 0 and ends at 1. In between it peaks
  // near 1.1 at about v = 0.58, so whoever uses the result must cope with values above 1.
  const left = clamp(v) - 1
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2
}

/** A cut breathes instead of going through black. */
const fadeEdges = (t: number, dur: number, a = 0.25, b = 0.3) => 0.6 + 0.4 * Math.min(sm(t / a), sm((dur - t) / b))

/** From the start of a sentence's recording to its first sound. */
const VOICE_LEAD = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const { t, seconds, cue } = useScene(props)
  // When any sentence carries word times, cue's answer is taken as it is. With none, it is moved
  // by VOICE_LEAD, the same shift that `start` gives to a sentence without words.
  const lead = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LEAD
  return {
    t,
    dur: seconds,
    // Gives the time of a sentence's first word, or its start plus VOICE_LEAD when it has no
    // words. The fallback counts only when there is no sentence `i`; the scenes chain these
    // fallbacks (s1 from s0, s2 from s1), so a scene without narration still has its beats in
    // order.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      // With `??` a first word at second 0 is kept, and an empty list of words falls through to
      // the sentence's own start.
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    // An empty phrase is never looked up and gives the fallback straight away, so clearing a cue
    // field in the params puts the beat back on its default time.
    at(phrase: string, fallback: number): number {
      const spoken = phrase ? cue(phrase) : undefined
      // The test is for undefined, so a phrase spoken at second 0 still counts. The fallback gets
      // no lead, because the callers already derive it from `start`.
      return spoken === undefined ? fallback : spoken + lead
    },
  }
}

// Params

type Specs = Record<string, { default?: unknown } | undefined>

/**
 * The cast is needed because `part` is a plain string and not an object with a default. For it, as
 * for an unknown key, the result is undefined, which the readers below turn into an empty text, 0
 * or an empty list.
 */
const defaultOf = (key: string) => (meta.params as Record<string, unknown> as Specs)[key]?.default

/**
 * An empty string is a string and is returned as it stands, so a text can be switched off by
 * clearing it. A missing value, or one of another type, gives the default.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Number("") and Number(null) are both 0 and would pass for a given value, so empty and missing
  // params are made NaN first and end up at the default.
  const given = params[key] === "" || params[key] == null ? Number.NaN : Number(params[key])
  // A given 0 is kept, since it is finite. The `|| 0` at the end catches a key without a numeric
  // default. The min and max from meta are not applied here.
  return Number.isFinite(given) ? given : Number(defaultOf(key)) || 0
}

/**
 * An empty array counts as missing and gives the default. The items come back as strings even for
 * a list of numbers, so Precision turns ladderNs back with Number. The length is not checked,
 * which is why Broadcast slices to three and looks up values with a fallback.
 */
function list({ params }: SceneInput, key: string): string[] {
  const given = params[key]
  const value = Array.isArray(given) && given.length ? given : defaultOf(key)
  return Array.isArray(value) ? value.map(String) : []
}

// Texts

/** 1234567 is written 1 234 567. */
const group = (v: number) => String(Math.round(v)).replace(/\B(?=(\d{3})+$)/g, " ")

/** Nine digits of a second in groups of three. */
const nanos = (second: number) => group(1e9 + Math.floor((second % 1) * 1e9 + 1e-3)).slice(2)

/** An estimate: what the text takes on the screen. */
function textWidth(text: string, size: number, mono = false): number {
  // The spread walks over code points, so a character outside the basic plane counts once.
  // Whatever lies above 0xff is taken as full width, 1.02 of the size, including signs such as ≈.
  // "GPS 卫星 07" at size 40 gives (7 × 0.58 + 2 × 1.02) × 40 = 244 px, so `fit` leaves it at 40 in
  // a room of 460.
  return [...text].reduce((sum, one) => sum + (one.codePointAt(0)! > 0xff ? 1.02 : mono ? 0.61 : 0.58), 0) * size
}

/** The size at which a text keeps within its room. */
const fit = (text: string, size: number, room: number, mono = false) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size, mono)))

type LabelProps = {
  x: number
  y: number
  text: string
  size?: number
  color?: string
  weight?: number
  anchor?: "start" | "middle" | "end"
  opacity?: number
}

/**
 * What is not named here, that is x, y and opacity, goes straight to the SVG text element, so `y`
 * is the baseline and not the middle.
 */
function Label({ text, size = 30, color = TEXT, weight = 700, anchor = "start", ...rest }: LabelProps) {
  return (
    <text {...rest} fontSize={size} fill={color} fontWeight={weight} letterSpacing={1} textAnchor={anchor}>
      {text}
    </text>
  )
}

/** Figures in a type whose digits all have one width. */
function Mono({ text, size = 28, color = MUTED, weight = 600, anchor = "start", ...rest }: LabelProps) {
  // A count that changes from frame to frame, such as the clock's nanoseconds, would jitter in a
  // type with uneven digits. Preserved spaces keep the groups of digits apart as they were
  // written.
  return (
    <text
      {...rest}
      fontFamily={MONO}
      fontSize={size}
      fill={color}
      fontWeight={weight}
      textAnchor={anchor}
      xmlSpace="preserve"
    >
      {text}
    </text>
  )
}

/** A text that is written character by character. */
function Reveal({ text, p }: { text: string; p: number }) {
  const characters = [...text]
  return characters.map((character, i) => {
    // Character `i` appears while `p` goes from i / (n + 3) to (i + 1) / (n + 3), so they come one
    // after the other. With seven characters the last one runs from 0.6 to 0.7 and the text stands
    // complete before `p` reaches 1.
    const q = clamp(p * (characters.length + 3) - i)
    // Each character rises 18 px into place. The span has to be an inline-block, because a
    // transform has no effect on a plain inline box, and `pre` keeps a space from collapsing to
    // nothing inside it.
    const rise = `translateY(${((1 - out3(q)) * 18).toFixed(2)}px)`
    return (
      <span key={i} style={{ display: "inline-block", whiteSpace: "pre", opacity: sm(q), transform: rise }}>
        {character}
      </span>
    )
  })
}

// The picture

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller of the two ratios, so that the whole picture fits and the other direction has room
  // to spare. This `fit` is a number and hides the text function of the same name.
  const fit = Math.min(width / W, height / H)
  // Centres the scaled picture. In a frame of 1080 × 1920 the scale is 0.5625, the picture is
  // 607.5 high, and it is moved down by (1920 - 607.5) / 2 = 656.25. The sums count from the top
  // left corner, hence the transform origin of 0 0 below.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every scene. */
function Stage({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) {
  // The outer div fills the real frame with BG, so the bands beside a scaled picture are not left
  // empty. The inner div holds the 1920 × 1080 picture and cuts off what reaches beyond it. The
  // opacity sits on the outer one and dims the background along with the drawing.
  const light = `radial-gradient(ellipse at 50% 45%, #0b2a31, ${BG} 62%, #03100f)`
  const dots = "radial-gradient(circle, rgba(140,230,215,.13) 1.6px, transparent 2.2px) 0 0 / 48px 48px"
  return (
    <div style={{ position: "absolute", inset: 0, background: BG, fontFamily: input.fonts.text, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        <div style={{ ...FILL, background: `${dots}, ${light}` }} />
        {children}
      </div>
    </div>
  )
}

/**
 * Uses the same 1920 × 1080 units as the HTML beside it, so a coordinate means the same place in
 * both. The overflow is visible here because Stage does the clipping.
 */
function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** This point of a drawing stands in the middle of the frame, `k` times as large. */
type Shot = { x: number; y: number; k: number }

/**
 * With shotAt this comes out as no movement and a scale of 1, so coordinates then read as plain
 * stage pixels.
 */
const WHOLE: Shot = { x: W / 2, y: H / 2, k: 1 }

/** The camera goes from shot to shot. It sets out for each, after the first, at the second `from`. */
function shotAt(t: number, first: Shot, ...others: (Shot & { from: number })[]): string {
  // Every shot is blended over the result of those before it. Until its `from` it has no effect,
  // and 1.3 seconds later it has replaced them, so the list has to be in order of time. A shot
  // that starts during another move takes over from wherever the camera is then.
  const { x, y, k } = others.reduce<Shot>((now, next) => {
    const p = sm((t - next.from) / 1.3)
    return { x: mix(now.x, next.x, p), y: mix(now.y, next.y, p), k: mix(now.k, next.k, p) }
  }, first)
  // Puts the point (x, y) in the middle of the stage. The shot 650, 330 at k = 1.5 gives
  // translate(-15 45), and 650 × 1.5 - 15 is 960, half of W.
  return `translate(${W / 2 - k * x} ${H / 2 - k * y}) scale(${k})`
}

type ChipProps = {
  x: number
  y: number
  text: string
  color?: string
  background?: string
  size?: number
  anchor?: "start" | "middle" | "end"
  mono?: boolean
  border?: string
  opacity?: number
}

/** A label in a box; `y` is the middle of its text. */
function Chip(props: ChipProps) {
  const {
    x,
    y,
    text,
    color = TEXT,
    background = PANEL,
    size = 30,
    anchor = "middle",
    mono = false,
    border,
    opacity,
  } = props
  // The box is as wide as the estimated text plus 0.6 of the size on either side. Stats uses the
  // same 1.2 to work out how wide its chips will be, so the two numbers must change together.
  const w = textWidth(text, size, mono) + 1.2 * size
  // The anchor places the box, not the text. The text is centred inside it, so an error in the
  // estimated width is shared by both sides.
  const left = x - { start: 0, middle: w / 2, end: w }[anchor]
  const frame = { stroke: border ?? color, strokeWidth: 2, strokeOpacity: 0.6 }
  return (
    <g opacity={opacity}>
      <rect x={left} y={y - 1.08 * size} width={w} height={1.62 * size} rx={0.5 * size} fill={background} {...frame} />
      <text
        x={left + w / 2}
        y={y + 0.07 * size}
        fontFamily={mono ? MONO : undefined}
        fontSize={size}
        fontWeight={700}
        fill={color}
        textAnchor="middle"
        xmlSpace="preserve"
      >
        {text}
      </text>
    </g>
  )
}

/**
 * Satellite, Station, AtomIcon and SourceLabel share these, which lets Source swap one drawing for
 * the other without its caller knowing.
 */
type SourceProps = {
  x: number
  y: number
  s?: number
  color?: string
  /** Degrees by which a satellite is turned. */
  angle?: number
  /**
   * The number of the video frame. It drives the blinking light, the ripples and the electrons;
   * left at 0, the drawing stands still.
   */
  frame?: number
  label?: string
  labelSize?: number
  /** From the centre to the label's line; negative is above. */
  labelY?: number
  opacity?: number
}

function Satellite(props: SourceProps) {
  // The drawing is made in units of `s`: the body is 2 wide and the panels reach out to 3.55, so
  // at s = 44 a satellite takes about 156 px to each side of its centre. One panel is drawn and
  // mirrored for the other side. The label stays outside the turned and scaled group, so it is
  // upright and keeps its own size.
  const { x, y, s = 30, color = SAT_COLORS[0], angle = 0, frame = 0, opacity } = props
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <g transform={`rotate(${angle}) scale(${s})`}>
        {[-1, 1].map(side => (
          <g key={side} transform={`scale(${side} 1)`}>
            <path d="M1,0H1.4" stroke="#b8cdd0" strokeWidth={0.14} />
            <rect
              x={1.35}
              y={-0.62}
              width={2.2}
              height={1.24}
              rx={0.08}
              fill="#2a5bb0"
              stroke="#8fc0ff"
              strokeWidth={0.06}
            />
            <path
              d="M1.9,-.62V.62M2.45,-.62V.62M3,-.62V.62M1.35,0H3.55"
              stroke="#8fc0ff"
              strokeWidth={0.05}
              opacity={0.7}
            />
          </g>
        ))}
        <path d="M0,.85V1.2M-.5,1.2A.5,.42 0 0 0 .5,1.2Z" fill="#dbe7e9" stroke="#b8cdd0" strokeWidth={0.1} />
        <rect x={-1} y={-0.85} width={2} height={1.7} rx={0.24} fill="#dbe7e9" stroke={color} strokeWidth={0.12} />
        <rect x={-0.6} y={-0.2} width={1.2} height={0.66} rx={0.12} fill={color} opacity={0.85} />
        <circle cx={0.7} cy={-0.6} r={0.14} fill={color} opacity={frame % 36 < 12 ? 1 : 0.35} />
      </g>
      <SourceLabel {...props} />
    </g>
  )
}

/**
 * Without a label nothing is drawn. The default for `labelY` is worked out from `s` and moves up
 * as the drawing grows: 40.5 px above the centre at s = 30.
 */
function SourceLabel({ s = 30, color = SAT_COLORS[0], label, labelSize = 28, labelY = -1.35 * s }: SourceProps) {
  return label ? <Label x={0} y={labelY} text={label} size={labelSize} color={color} anchor="middle" /> : null
}

/** The same role on the ground, for films about radio masts or earthquakes. */
function Station(props: SourceProps) {
  const { x, y, s = 30, color = SAT_COLORS[0], frame = 0, opacity } = props
  // Goes from 0 to 1 in 40 frames. The second ring is half a round behind the first, and both fade
  // to nothing as they grow, so the outer edge of a ring does not vanish at a jump.
  const ripple = (frame % 40) / 40
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <g transform={`scale(${s})`} fill="none" stroke="#dbe7e9" strokeWidth={0.12} strokeLinecap="round">
        <path d="M-.9,1.1L0,-.9L.9,1.1M-.45,.1H.45" />
        <path d="M-1.2,1.15H1.2" stroke={color} strokeWidth={0.2} />
        {[ripple, (ripple + 0.5) % 1].map((q, i) => (
          <circle key={i} cy={-0.9} r={0.5 + 1.1 * q} stroke={color} strokeWidth={0.09} opacity={1 - q} />
        ))}
        <circle cy={-0.9} r={0.3} fill={color} stroke="none" />
      </g>
      <SourceLabel {...props} />
    </g>
  )
}

/**
 * A glyph other than "station", including an empty one, is drawn as a satellite.
 */
const Source = ({ glyph, ...rest }: SourceProps & { glyph: string }) =>
  glyph === "station" ? <Station {...rest} /> : <Satellite {...rest} />

type DotProps = { x: number; y: number; r?: number; frame?: number; heading?: number; halo?: boolean; opacity?: number }

/** The map's own position dot. A heading of -90 points up. */
function BlueDot({ x, y, r = 16, frame = 0, heading = -90, halo = true, opacity }: DotProps) {
  // One round of the halo in 45 frames: it swells from 1.4 to 3.6 times the dot's radius and is
  // fully transparent when it starts again.
  const q = (frame % 45) / 45
  // Gives a corner of the cone that shows the heading, `side` degrees away from it and 3.4 radii
  // out. On the screen y grows downwards, so angles run clockwise and the cone opens 28° to either
  // side.
  const edge = (side: number) => {
    const a = (heading + side) * DEG
    return `${(3.4 * r * Math.cos(a)).toFixed(1)},${(3.4 * r * Math.sin(a)).toFixed(1)}`
  }
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      {halo && <circle r={mix(1.4, 3.6, q) * r} fill={DOT} opacity={0.35 * (1 - q)} />}
      <path d={`M0,0L${edge(-28)}A${3.4 * r},${3.4 * r} 0 0 1 ${edge(28)}Z`} fill={DOT} opacity={0.22} />
      <circle r={1.25 * r} fill="#fff" />
      <circle r={r} fill={DOT} />
    </g>
  )
}

// The phone and its map, which is measured from 0 to 1

type Point = readonly [x: number, y: number]

/** The first six are main roads. */
// biome-ignore format: a table
const ROADS: readonly (readonly Point[])[] = [
  [[0, 0.18], [0.42, 0.2], [1, 0.16]],
  [[0, 0.52], [0.3, 0.5], [0.62, 0.55], [1, 0.5]],
  [[0, 0.84], [0.5, 0.82], [1, 0.86]],
  [[0.16, 0], [0.18, 0.5], [0.14, 1]],
  [[0.5, 0], [0.48, 0.55], [0.52, 1]],
  [[0.82, 0], [0.85, 0.5], [0.8, 1]],
  [[0, 0.34], [0.48, 0.38]],
  [[0.52, 0.7], [1, 0.68]],
  [[0.3, 0.5], [0.36, 1]],
  [[0.66, 0], [0.62, 0.55]],
]
// biome-ignore format: a table
const ROUTE: readonly Point[] = [[0.14, 0.96], [0.16, 0.52], [0.48, 0.55], [0.5, 0.2], [0.84, 0.16]]
/** Left, top, width, height; the first is a park. */
// biome-ignore format: a table
const BLOCKS = [
  [0.21, 0.56, 0.08, 0.22], [0.21, 0.23, 0.24, 0.1], [0.54, 0.22, 0.08, 0.26], [0.68, 0.22, 0.13, 0.25],
  [0.22, 0.03, 0.24, 0.12], [0.37, 0.57, 0.1, 0.21],
] as const

/** The place on the route after the part `p` of its length, and where the road leads there, in degrees. */
function routeAt(p: number): { x: number; y: number; heading: number } {
  // After slice(1) the index `i` belongs to the point before, so each part runs from ROUTE[i] to
  // the point that is being mapped.
  const parts = ROUTE.slice(1).map(([x, y], i) => ({ from: ROUTE[i], dx: x - ROUTE[i][0], dy: y - ROUTE[i][1] }))
  const lengths = parts.map(({ dx, dy }) => Math.hypot(dx, dy))
  // The distance still to go, in units of the 0 to 1 map. The loop below uses it up part by part.
  // For p = 0.5 it is about 0.727; the first part takes 0.440, and the remaining 0.287 lies within
  // the second, at about (0.446, 0.547).
  let left = clamp(p) * lengths.reduce((sum, length) => sum + length, 0)
  let i = 0
  // Stops at the last part even if rounding leaves a little distance over, so `i` never runs past
  // the end of `parts`.
  while (i < parts.length - 1 && left > lengths[i]) left -= lengths[i++]
  const { from, dx, dy } = parts[i]
  const k = clamp(left / lengths[i])
  // The angle follows the screen, with y downwards: 0 points right and -90 points up, as BlueDot
  // expects.
  return { x: from[0] + dx * k, y: from[1] + dy * k, heading: Math.atan2(dy, dx) / DEG }
}

type MapProps = {
  x: number
  y: number
  w: number
  h: number
  p?: number
  route?: boolean
  /** How clearly the middle of the main roads is marked, for a map that is seen from near. */
  lanes?: number
}

function MapStreets({ x, y, w, h, p = 1, route = true, lanes = 0 }: MapProps) {
  // Stretches points measured from 0 to 1 to the map's size. The result starts with its own M, so
  // several roads can be joined into one path without lines between them.
  const path = (points: readonly Point[]) => `M${points.map(([px, py]) => `${px * w},${py * h}`).join("L")}`
  // Later shapes cover earlier ones: ground, blocks, water, roads, lane marks, route. Widths are
  // parts of `w`, so streets look the same on a phone and on a large map. The route is one dash as
  // long as the part `p` of it, followed by a gap of 4 × (w + h), which is longer than the route,
  // so that no second dash shows.
  return (
    <g transform={`translate(${x} ${y})`} fill="none" strokeLinecap="round" strokeLinejoin="round">
      <rect width={w} height={h} fill="#0d2a2f" />
      {BLOCKS.map(([bx, by, bw, bh], i) => (
        <rect key={i} x={bx * w} y={by * h} width={bw * w} height={bh * h} rx={6} fill={i ? "#143a40" : "#1b5a45"} />
      ))}
      <path d={`M${0.62 * w},${h}Q${0.7 * w},${0.78 * h} ${w},${0.76 * h}V${h}Z`} fill="#12465f" />
      {ROADS.map((road, i) => (
        <path key={i} d={path(road)} stroke="#2f5a60" strokeWidth={(i < 6 ? 0.028 : 0.016) * w} />
      ))}
      {lanes > 0 && (
        <path
          d={ROADS.slice(0, 6).map(path).join("")}
          stroke="#8fb3b0"
          strokeWidth={0.0008 * w}
          strokeLinecap="butt"
          strokeDasharray={`${0.004 * w} ${0.004 * w}`}
          opacity={lanes}
        />
      )}
      {route && (
        <path
          d={path(ROUTE)}
          stroke={DOT}
          strokeWidth={0.018 * w}
          strokeDasharray={`${p * lengthOf(w, h)} ${4 * (w + h)}`}
          opacity={0.75}
        />
      )}
    </g>
  )
}

/** Of the route on a map of this size. */
const lengthOf = (w: number, h: number) =>
  ROUTE.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot((x - ROUTE[i][0]) * w, (y - ROUTE[i][1]) * h), 0)

/** The body's width and the screen of a phone of height `h` centred at (x, y). */
const phoneBox = (x: number, y: number, h: number) => ({
  w: 0.5 * h,
  sx: x - 0.225 * h,
  sy: y - 0.44 * h,
  sw: 0.45 * h,
  sh: 0.88 * h,
})

type PhoneProps = { id: string; x: number; y: number; h: number; children: ReactNode }

/**
 * The id names the clip path, so two phones in one picture need different ids. The body comes
 * first, then the children cut to the screen, and the slot at the top last, so that the children
 * cannot cover it.
 */
function Phone({ id, x, y, h, children }: PhoneProps) {
  const { w, sx, sy, sw, sh } = phoneBox(x, y, h)
  const [left, top] = [x - w / 2, y - h / 2]
  return (
    <g>
      <clipPath id={id}>
        <rect x={sx} y={sy} width={sw} height={sh} rx={0.03 * h} />
      </clipPath>
      <rect
        x={left - 4}
        y={top - 4}
        width={w + 8}
        height={h + 8}
        rx={0.075 * h}
        fill="#0a1a1d"
        stroke="#5f8f8c"
        strokeWidth={3}
      />
      <rect x={left} y={top} width={w} height={h} rx={0.07 * h} fill="#050f11" />
      <g clipPath={`url(#${id})`}>{children}</g>
      <rect x={x - 0.05 * h} y={top + 0.025 * h} width={0.1 * h} height={0.012 * h} rx={0.006 * h} fill="#2f5a60" />
    </g>
  )
}

type PhoneMapProps = {
  id: string
  x: number
  y: number
  h: number
  p: number
  dot: number
  frame: number
  bar?: ReactNode
}

/** A phone that shows the map, with the dot at the part `p` of the route. */
function MapPhone({ id, x, y, h, p, dot, frame, bar }: PhoneMapProps) {
  const { sx, sy, sw, sh } = phoneBox(x, y, h)
  // A bar takes 7 % of the phone's height from the map; without one the map has the whole screen.
  // The streets and the dot both use the reduced top and height, and must, or the dot would leave
  // its road.
  const barHeight = (bar ? 0.07 : 0) * h
  const [top, height] = [sy + barHeight, sh - barHeight]
  const at = routeAt(p)
  return (
    <Phone {...{ id, x, y, h }}>
      <MapStreets x={sx} y={top} w={sw} h={height} p={p} />
      <BlueDot x={sx + at.x * sw} y={top + at.y * height} r={dot} frame={frame} heading={at.heading} />
      {bar && <rect x={sx} y={sy} width={sw} height={barHeight} fill="#0a1a1d" />}
      {bar}
    </Phone>
  )
}

type PulsesProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  phase: number
  color?: string
  n?: number
  r?: number
  opacity?: number
}

/** Signals on their way along a line. */
function Pulses({ x1, y1, x2, y2, phase, color = SIGNAL, n = 3, r = 7, opacity }: PulsesProps) {
  // The point after the part `k` of the line, so a pulse crosses it in the same time whatever the
  // line's length.
  const on = (k: number) => ({ x: mix(x1, x2, k), y: mix(y1, y2, k) })
  return (
    <g opacity={opacity} fill={color} stroke={color}>
      {Array.from({ length: n }, (_, i) => {
        // The pulses are spread evenly over the line. In JavaScript % keeps the sign, so 1 is
        // added and the rest taken again: a phase of -0.2 becomes 0.8 instead of a place before
        // the start of the line.
        const k = (((phase + i / n) % 1) + 1) % 1
        // The tail trails by 8 % of the line and is held at its start, so a new pulse does not
        // reach back behind the sender.
        const [head, tail] = [on(k), on(Math.max(0, k - 0.08))]
        // A pulse fades in over the first tenth of the way and out over the last. That hides the
        // jump when it goes back from the end to the start.
        return (
          <g key={i} opacity={sm(k / 0.1) * sm((1 - k) / 0.1)}>
            <line x1={tail.x} y1={tail.y} x2={head.x} y2={head.y} strokeWidth={0.9 * r} opacity={0.45} />
            <circle cx={head.x} cy={head.y} r={r} stroke="none" />
          </g>
        )
      })}
    </g>
  )
}

function AtomIcon({ x, y, s = 30, color = SIGNAL, frame = 0 }: SourceProps) {
  return (
    <g transform={`translate(${x} ${y})`}>
      {[0, 60, 120].map((turn, i) => {
        // The electrons move 0.12 radians per frame, about 52 frames for a round, and are 2.1
        // radians apart so that they do not move in step. Their cosine and sine take the ellipse's
        // own radii, which keeps them on the line.
        const a = 0.12 * frame + 2.1 * i
        return (
          <g key={turn} transform={`rotate(${turn})`}>
            <ellipse rx={s} ry={0.36 * s} fill="none" stroke={color} strokeWidth={0.07 * s} />
            <circle cx={s * Math.cos(a)} cy={0.36 * s * Math.sin(a)} r={0.11 * s} fill={TEXT} />
          </g>
        )
      })}
      <circle r={0.18 * s} fill={color} />
    </g>
  )
}

// Space: Y points to the north pole, and the earth's radius is 1

type V3 = readonly [x: number, y: number, z: number]

const add = (a: V3, b: V3): V3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
const mul = (a: V3, k: number): V3 => [a[0] * k, a[1] * k, a[2] * k]
const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const len3 = (a: V3) => Math.hypot(...a)
/**
 * A vector of length 0 is divided by 1 and stays 0, where a division by its length would give NaN
 * and spoil the drawing.
 */
const norm = (a: V3): V3 => mul(a, 1 / (len3(a) || 1))
/**
 * The order of the two matters: swapping them turns the result round, and in `camera` that would
 * mirror the picture.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]

/** Right and up on the screen, and towards the viewer. */
type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `yaw` about the earth's axis, and seen from the height `elev`, in degrees. */
function camera(yaw: number, elev: number): Cam {
  const [a, e] = [yaw * DEG, elev * DEG]
  // `D` has length 1 by its construction, which lets `project` use it directly as a measure of
  // depth.
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), -Math.cos(e) * Math.cos(a)]
  // Taken at right angles to the earth's axis, so the screen's horizontal stays level and the
  // globe does not lean. With a yaw and height of 0 this is the direction [-1, 0, 0].
  const R = norm(cross([0, 1, 0], D))
  // `D` and `R` are of length 1 and at right angles, so their cross product needs no `norm`.
  return { R, U: cross(D, R), D }
}

/**
 * x and y are pixels on the stage, but z stays in earth radii. On the globe's surface it lies
 * between -1 and 1, and the shades of the land rely on that.
 */
type Projected = { x: number; y: number; z: number }

/** Without perspective, `k` pixels for a unit; in front of the centre `z` is positive. */
const project = (p: V3, cam: Cam, cx: number, cy: number, k: number): Projected => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

const LANDN = /* @__PURE__ */ noise3d(2026)
const LANDN2 = /* @__PURE__ */ noise3d(129)
/**
 * Worked out once, when the module loads, and shared by every globe. It has to stay below the two
 * noise functions, because landPoints reads them at that moment. The PURE marks let a bundler drop
 * these constants where nothing uses them.
 */
const LAND_POINTS = /* @__PURE__ */ landPoints()

/** Dots at about equal distances, where the noise says that there is land. */
function landPoints(): V3[] {
  const points: V3[] = []
  for (let latitude = -78; latitude <= 80; latitude += 3.2) {
    // `y` is the height above the equator's plane, and `circle` is the radius of the circle of
    // latitude there.
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    // Nearer to the poles the circles are shorter, so the step in longitude grows: 3.2° at the
    // equator and 6.4° where `circle` is 0.5. The limit of 0.25 stops it at 12.8°.
    for (let longitude = -180; longitude < 180; longitude += 3.2 / Math.max(0.25, circle)) {
      const [x, z] = [circle * Math.cos(longitude * DEG), circle * Math.sin(longitude * DEG)]
      // A coarse pattern makes the large shapes and a finer one at half its weight roughens the
      // coasts; a higher threshold leaves less land. The noise is read at the point in space, not
      // at its longitude, so there is no seam where -180° meets 180°.
      if (LANDN(1.6 * x, 1.6 * y, 1.6 * z) + 0.5 * LANDN2(3.6 * x, 3.6 * y, 3.6 * z) > 0.12) points.push([x, y, z])
    }
  }
  return points
}

/**
 * There is one point more than there are steps, so the last falls on the first and the line
 * closes.
 */
const circleOf = (steps: number, at: (turn: number) => V3) =>
  Array.from({ length: steps + 1 }, (_, i) => at((i / steps) * 2 * Math.PI))

/** The part of a line that lies on the viewer's side. */
function frontPath(points: readonly Projected[]): string {
  // The command for the next visible point. After a point on the far side it goes back to M, so
  // the line is interrupted there and does not cut straight across the globe. The path starts with
  // M or is empty, which lets Globe join many of them.
  let pen = "M"
  return points.reduce((path, { x, y, z }) => {
    const step = z > 0 ? `${pen}${x.toFixed(1)},${y.toFixed(1)}` : ""
    pen = z > 0 ? "L" : "M"
    return path + step
  }, "")
}

/** Towards the globe's edge its dots are smaller and fainter. A path for each dot would take long to draw. */
const SHADES = [1, 2, 3, 4, 5, 6, 7, 8]

/**
 * The id is the prefix of both gradients' names, so two globes in one picture must not share it.
 * `r` is in pixels.
 */
type GlobeProps = { id: string; cx: number; cy: number; r: number; cam: Cam; spin?: number; opacity?: number }

function Globe({ id, cx, cy, r, cam, spin = 0, opacity }: GlobeProps) {
  const [cos, sin] = [Math.cos(spin * DEG), Math.sin(spin * DEG)]
  // Turns a point about the earth's axis by `spin` and then projects it. The height `y` does not
  // change. This turn belongs to the globe alone; the orbits and satellites keep to the camera's
  // view, so the ground moves beneath them.
  const place = ([x, y, z]: V3) => project([x * cos + z * sin, y, z * cos - x * sin], cam, cx, cy, r)
  const land = LAND_POINTS.map(place)
  const parallels = [-60, -30, 0, 30, 60].map(latitude => {
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    return circleOf(72, a => [circle * Math.cos(a), y, circle * Math.sin(a)])
  })
  // Each of these is a full circle through both poles and shows as two meridians, which is why the
  // list ends at 150.
  const meridians = [0, 30, 60, 90, 120, 150].map(longitude => {
    const [x, z] = [Math.cos(longitude * DEG), Math.sin(longitude * DEG)]
    return circleOf(72, a => [x * Math.cos(a), Math.sin(a), z * Math.cos(a)])
  })
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-air`}>
        <stop offset=".86" stopColor="#5adcff" stopOpacity={0} />
        <stop offset=".93" stopColor="#5adcff" stopOpacity={0.28} />
        <stop offset="1" stopColor="#5adcff" stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-sea`} cx=".38" cy=".34" r=".75">
        <stop offset="0" stopColor="#1d6f86" />
        <stop offset=".6" stopColor="#0d3d4d" />
        <stop offset="1" stopColor="#06222c" />
      </radialGradient>
      <circle cx={cx} cy={cy} r={1.08 * r} fill={`url(#${id}-air)`} />
      <circle cx={cx} cy={cy} r={r} fill={`url(#${id}-sea)`} />
      <path
        d={[...parallels, ...meridians].map(line => frontPath(line.map(place))).join("")}
        fill="none"
        stroke="rgba(160,240,225,.2)"
        strokeWidth={1.4}
      />
      {SHADES.map(shade => {
        // Puts the dots into eight groups by their depth: a dot at z = 0.5 falls into shade 4.
        // Dots at the very rim, up to 0.02, and those on the far side are left out.
        const dots = land.filter(({ z }) => z > 0.02 && Math.ceil(z * SHADES.length) === shade)
        // The middle of the group stands for all its dots. For shade 4 it is 0.4375, which gives
        // an opacity of about 0.53 and a width of about 0.75 of the full one.
        const z = (shade - 0.5) / SHADES.length
        // `h0` draws a line without length, and the round cap turns it into a dot. With another
        // cap the land would disappear.
        return (
          <path
            key={shade}
            d={dots.map(({ x, y }) => `M${x.toFixed(1)},${y.toFixed(1)}h0`).join("")}
            stroke="#7fe0c6"
            strokeWidth={r * 0.032 * (0.55 + 0.45 * z)}
            strokeLinecap="round"
            opacity={0.25 + 0.65 * z}
          />
        )
      })}
    </g>
  )
}

/** A satellite after `u` degrees of its circle, which crosses the equator northwards at the longitude `raan`. */
function orbitPoint(raan: number, u: number, radius: number, inc = 55): V3 {
  const [o, i, a] = [raan * DEG, inc * DEG, u * DEG]
  // Where the orbit crosses the equator going north, as a direction of length 1.
  const node: V3 = [Math.cos(o), 0, Math.sin(o)]
  // The direction a quarter of the circle later, tilted by `inc`. It is of length 1 and at right
  // angles to `node`, so every point stays at the distance `radius`. Its y is sin(inc), hence an
  // orbit reaches no higher latitude than its inclination.
  const side: V3 = [-Math.sin(o) * Math.cos(i), Math.sin(i), Math.cos(o) * Math.cos(i)]
  return add(mul(node, radius * Math.cos(a)), mul(side, radius * Math.sin(a)))
}

/** Behind the globe, and not only behind the middle of the scene. */
const hidden = ({ x, y, z }: Projected, cx: number, cy: number, r: number) => z < 0 && Math.hypot(x - cx, y - cy) < r

type ConstellationProps = {
  globe: GlobeProps
  /** In earth radii. */
  radius: number
  /**
   * Already projected, and in the same order from frame to frame. They must come from the camera,
   * centre and radius that `globe` has, or they would lie beside their orbits.
   */
  satellites: readonly (Projected & { color: string })[]
  lines: { opacity: number; width: number; dash?: string }
  /**
   * This and `front` are opacities, for the satellites on the far and on the near side.
   */
  behind: number
  front: number
}

/** Six orbits with their satellites. The globe covers what crosses its disc. */
function Constellation({ globe, radius, satellites, lines, behind, front }: ConstellationProps) {
  const { cx, cy, r, cam } = globe
  const orbit = (raan: number) =>
    Array.from({ length: 121 }, (_, i) => {
      // 120 steps of 3° make the full circle, and the point at 360° closes it.
      const { x, y } = project(orbitPoint(raan, 3 * i, radius), cam, cx, cy, r)
      return `${x.toFixed(1)},${y.toFixed(1)}`
    }).join("L")
  // The order of drawing replaces a test for depth: orbits, satellites on the far side, globe,
  // satellites on the near side. The far ones are smaller, and those within the globe's disc are
  // left out.
  return (
    <g>
      {PLANES.map((raan, i) => (
        <path
          key={raan}
          d={`M${orbit(raan)}`}
          fill="none"
          stroke={SAT_COLORS[i % 4]}
          strokeWidth={lines.width}
          strokeDasharray={lines.dash}
          opacity={lines.opacity}
        />
      ))}
      {satellites.map((one, i) =>
        one.z < 0 && !hidden(one, cx, cy, r) ? (
          <circle key={i} cx={one.x} cy={one.y} r={6} fill={one.color} opacity={behind} />
        ) : null,
      )}
      <Globe {...globe} />
      {satellites.map((one, i) =>
        one.z >= 0 ? <circle key={i} cx={one.x} cy={one.y} r={8} fill={one.color} opacity={front} /> : null,
      )}
    </g>
  )
}

/** Where the planes cross the equator, in degrees. */
const PLANES = [0, 60, 120, 180, 240, 300]
// end of kit

/** The speed of light, in km/s. */
const C_KMS = 299792.458

// What a satellite sends

/** GPS orbits in earth radii, to scale. */
const ORBIT = 26560 / 6371
/**
 * In stage pixels. The orbits come out at 4.17 × 88 ≈ 367 px, so they reach from about 193 to 927
 * and stay clear of the panels, which begin at 1060.
 */
const SKY = { cx: 560, cy: 500, r: 88 }

/**
 * The view starts 18° below the equator and rises by 2.2° a second. Broadcast and satellitesAt
 * both take it from here, so the globe and the satellites are always seen from the same side.
 */
const skyView = (t: number) => camera(20, -18 + 2.2 * t)

/**
 * Four satellites a quarter turn apart on each of the six planes, with 23° of shift from one plane
 * to the next. They move 9° a second, a round in 40 seconds. An index stands for the same
 * satellite at any `t`, and closeUpAt depends on that.
 */
const satellitesAt = (t: number) =>
  PLANES.flatMap((raan, i) =>
    [0, 1, 2, 3].map(j => ({
      ...project(orbitPoint(raan, 23 * i + 90 * j + 9 * t, ORBIT), skyView(t), SKY.cx, SKY.cy, SKY.r),
      color: SAT_COLORS[i % 4],
    })),
  )

/** Of the satellites in front of the earth, the one furthest to the right. */
function closeUpAt(t: number): number {
  const satellites = satellitesAt(t)
  // The filter makes a new array, so sorting it leaves the order of `satellites` alone.
  const inFront = satellites.filter(({ z }) => z > 0).sort((a, b) => b.x - a.x)
  // Returns the index and not the satellite, so that the caller can find the same one again at a
  // later time. indexOf works because the filter passes on the same objects. Index 5 stands in
  // when none is in front.
  return inFront.length ? satellites.indexOf(inFront[0]) : 5
}

/** A reading shortly after noon. */
function clockReading(sinceNoon: number): string {
  // Expects seconds that are not negative; Broadcast holds them at 0. 65.25 is written
  // 12:01:05.250 000 000.
  const whole = Math.floor(sinceNoon)
  const two = (v: number) => String(v).padStart(2, "0")
  return `12:${two(Math.floor(whole / 60))}:${two(whole % 60)}.${nanos(sinceNoon)}`
}

function Broadcast(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 4)
  const s2 = start(2, s1 + 2.2)
  const cam = skyView(t)
  const satellites = satellitesAt(t)
  // The choice is made for the moment `s1`, but the position is the current one. Choosing anew in
  // each frame would let the marker jump as soon as another satellite was further to the right.
  const chosen = satellites[closeUpAt(s1)]
  // Starts 0.2 seconds before the scene does, so the first frame already shows about 37 % of the
  // growth and not an empty sky.
  const grow = out3((t + 0.2) / 1.4)
  // The change from the overview to the close-up: one value brings in the panel, the marker and
  // its line, takes away the note on the scale and dims the height to 40 %.
  const close = out3((t - s1 + 0.15) / 0.5)
  const yellow = SAT_COLORS[1]
  // The clock stands at noon until the second sentence starts. The panel and the third message use
  // this one reading, so the two cannot differ.
  const reading = clockReading(Math.max(0, t - s1))
  const { frame, fonts } = props
  // The same direction at two distances from the earth's centre. The line from radius 1 to ORBIT
  // is therefore the height of the orbit, to the same scale as the globe.
  const onSky = (radius: number) => project(mul(norm([-0.85, 0.5, 0.3]), radius), cam, SKY.cx, SKY.cy, SKY.r)
  const [ground, top] = [onSky(1), onSky(ORBIT)]
  const cueWords = list(props, "msgCues")
  // The orbits draw themselves by a growing dash. A full one is at most about 2305 px long, so a
  // dash of 2600 covers it, and the gap of 2700 keeps a second dash from showing. The chips go
  // aside during the 0.9 seconds before `s1`, which clears the place for the panel.
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <Constellation
          globe={{ id: "bc", ...SKY, cam, spin: 10 * t }}
          {...{ satellites }}
          radius={ORBIT}
          lines={{ opacity: 0.5, width: 2.6, dash: `${grow * 2600} 2700` }}
          behind={0.55 * grow}
          front={grow}
        />
        <g opacity={sm((t - s0 - 0.8) / 0.5) * (1 - 0.6 * close)}>
          <line
            {...{ x1: ground.x, y1: ground.y, x2: top.x, y2: top.y }}
            stroke={TEXT}
            strokeWidth={3}
            strokeDasharray="6 8"
          />
          <circle cx={top.x} cy={top.y} r={7} fill={TEXT} />
          <Chip x={top.x - 16} y={top.y - 28} text={txt(props, "heightLabel")} mono anchor="end" />
        </g>
        <CloseUp at={chosen} since={t - s2} opacity={close} />
        <Label
          x={SKY.cx}
          y={908}
          text={txt(props, "scaleNote")}
          size={28}
          color={MUTED}
          weight={500}
          anchor="middle"
          opacity={0.9 * grow * (1 - close)}
        />
        <Stats
          texts={list(props, "stats").slice(0, 3)}
          p={i => out3((t - s0 - 0.4 - 0.35 * i) / 0.4)}
          aside={(t - s1 + 0.9) / 0.9}
        />
        <g opacity={close} transform={`translate(${80 * (1 - close)} 0)`}>
          <rect
            x={1060}
            y={230}
            width={780}
            height={200}
            rx={24}
            fill={PANEL}
            stroke={yellow}
            strokeOpacity={0.5}
            strokeWidth={2}
          />
          <Satellite x={1200} y={330} s={34} color={yellow} angle={-6} frame={frame} />
          <Label
            x={1350}
            y={286}
            text={txt(props, "satName")}
            size={fit(txt(props, "satName"), 40, 460)}
            color={yellow}
          />
          <AtomIcon x={1376} y={336} s={24} frame={frame} />
          <Label x={1414} y={348} text={txt(props, "clockLabel")} size={34} color={MUTED} weight={600} />
          <Mono x={1350} y={404} text={reading} size={36} color={TEXT} weight={700} />
        </g>
        {list(props, "msgLabels")
          .slice(0, 3)
          .map((label, i) => {
            // A message comes with its cue word, or else 0.9, 1.7 and 2.5 seconds after `s2`. A
            // missing cue word becomes an empty phrase, for which `at` gives the fallback.
            const k = outBack((t - at(cueWords[i] ?? "", s2 + 0.9 + 0.8 * i) + 0.05) / 0.45)
            const value = list(props, "msgValues")[i] ?? ""
            // The third message also shows the running clock, cut after twelve characters, which
            // is the reading down to the milliseconds: 12:00:01.250.
            return <Message key={i} {...{ i, k, label, value }} time={i === 2 ? reading.slice(0, 12) : ""} />
          })}
      </Svg>
    </Stage>
  )
}

/** Points out one satellite, and what it sends in all directions. */
function CloseUp({ at: { x, y }, since, opacity }: { at: { x: number; y: number }; since: number; opacity: number }) {
  const color = SAT_COLORS[1]
  // The dashed line ends at 1060, 330, the middle of the panel's left edge. Moving the panel in
  // Broadcast means moving this point as well.
  return (
    <g opacity={opacity} fill="none" stroke={color}>
      <line x1={x} y1={y} x2={1060} y2={330} strokeWidth={2} strokeDasharray="4 8" opacity={0.7} />
      <circle cx={x} cy={y} r={16} strokeWidth={3} />
      {[0, 1, 2].map(k => {
        // Three rings, a third of a round apart. While `since` is still negative the remainder can
        // be too, and such a ring is skipped, so its radius and opacity stay within their range.
        const phase = (since * 0.9 + k / 3) % 1
        return since > -0.2 && phase > 0 ? (
          <circle key={k} cx={x} cy={y} r={20 + 220 * phase} strokeWidth={3} opacity={0.7 * (1 - phase)} />
        ) : null
      })}
    </g>
  )
}

/** Large and one below the other, until they go aside into one row. */
function Stats({ texts, p, aside }: { texts: string[]; p: (i: number) => number; aside: number }) {
  // The width of the panel below, less 18 px for each gap: 744 for three chips.
  const room = 780 - 18 * (texts.length - 1)
  // The widths of the chips at size 1, padding included, so that multiplying by a size gives
  // pixels.
  const widths = texts.map(text => textWidth(text, 1) + 1.2)
  // The largest size at which the row fits, but no more than 30. The default texts add up to about
  // 22.1, so 744 would allow 33.7 and the limit of 30 applies.
  const small = Math.min(30, room / widths.reduce((sum, width) => sum + width, 0))
  // They part before they rise, so that none covers another.
  const [parted, risen] = [sm(aside / 0.6), sm((aside - 0.4) / 0.6)]
  // While they stand in a column the size is at most 64, and less if the widest chip would take
  // more than 720 px.
  const size = mix(Math.min(64, 720 / Math.max(...widths)), small, parted)
  let x = 1060
  return texts.map((text, i) => {
    // Read before `x` moves on, so this is the chip's own place in the row. In the column all of
    // them start at 1090.
    const left = mix(1090, x, parted)
    // Counts with the final small size and not with the current one, so the places in the row stay
    // fixed while the chips shrink towards them.
    x += widths[i] * small + 18
    return (
      <Chip
        key={i}
        x={left}
        y={mix(370 + 150 * i, 150, risen)}
        text={text}
        size={size}
        anchor="start"
        color={[TEXT, SIGNAL, SAT_COLORS[3]][i]}
        opacity={p(i)}
      />
    )
  })
}

type MessageProps = { i: number; k: number; label: string; value: string; time: string }

function Message({ i, k, label, value, time }: MessageProps) {
  const color = SAT_COLORS[1]
  const bubble =
    "M22,-54H758A22,22 0 0 1 780,-32V28A22,22 0 0 1 758,50H22A22,22 0 0 1 0,28V14L-26,0L0,-14V-32A22,22 0 0 1 22,-54Z"
  // `k` comes from outBack and goes a little above 1. The scale follows it and swells to about
  // 1.01, while the slide is clamped and stops at its place. The rows are 128 px apart and a
  // bubble is 104 high.
  const place = `translate(${1060 + 50 * (1 - clamp(k))} ${530 + 128 * i}) scale(${0.9 + 0.1 * k})`
  // With a time on the right the value has 210 px and ends by 510. The twelve characters of the
  // time take about 220 px back from 752, so the two do not meet.
  return (
    <g transform={place} opacity={clamp(k)}>
      <path d={bubble} fill={PANEL} stroke={color} strokeOpacity={0.45} strokeWidth={2} />
      <Label x={34} y={14} text={label} size={fit(label, 44, 240)} color={color} weight={800} />
      <Label x={300} y={12} text={value} size={fit(value, 38, time ? 210 : 440)} weight={600} />
      {time && <Mono x={752} y={12} text={time} size={30} color={SIGNAL} anchor="end" />}
    </g>
  )
}

// From time to distance

const FROM = { x: 340, y: 300 }
const PHONE = { x: 1610, y: 600, h: 470 }
/**
 * The signal's end, 8 px below the phone's top edge, which is at 600 - 470 / 2 = 365. It is not
 * derived from PHONE, so the two have to be moved together. The phone is drawn after the path and
 * covers its tip.
 */
const TO = { x: 1610, y: 373 }
/**
 * About 3.3°: the path falls slightly from left to right.
 */
const PATH_ANGLE = Math.atan2(TO.y - FROM.y, TO.x - FROM.x) / DEG

/** Beside the middle of the signal's path, and turned with it. */
function OnPath({ dy, children, opacity }: { dy: number; children: ReactNode; opacity: number }) {
  const middle = `translate(${(FROM.x + TO.x) / 2} ${(FROM.y + TO.y) / 2})`
  // The shift by `dy` comes after the rotation, so it is measured at right angles to the path; a
  // negative one lies above the line.
  return (
    <g transform={`${middle} rotate(${PATH_ANGLE}) translate(0 ${dy})`} opacity={opacity}>
      {children}
    </g>
  )
}

function Distance(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 3)
  const s2 = start(2, s1 + 3.4)
  // Both beats fall back to times after `s2`, so without these words in the narration the
  // multiplication sign still comes before the distance.
  const [timesIn, distIn] = [at(txt(props, "timesCue"), s2 + 1.6), at(txt(props, "distCue"), s2 + 3)]
  // The three steps of the sum: the time, then the sign with the speed, then the result. Each
  // takes 0.4 seconds.
  const [eq0, eq1, eq2] = [s2, timesIn, distIn].map(from => out3((t - from + 0.05) / 0.4))
  const [seconds, speed] = [num(props, "seconds"), num(props, "speed")]
  const lightIn = out3((t - s0 + 0.1) / 0.5)
  // The flight starts half a second after `s1` and lasts 2.3 seconds at an even pace, without
  // easing, since light does not speed up or slow down. The time of arrival appears at s1 + 2.8,
  // when it ends.
  const fly = clamp((t - s1 - 0.5) / 2.3)
  const show = out3((t - s1 + 0.1) / 0.5)
  // Starts close to the sender and draws back 0.9 seconds before `s1`. The move takes 1.3 seconds,
  // so the camera is at rest 0.1 seconds before the signal leaves.
  const shot = shotAt(t, { x: 650, y: 330, k: 1.5 }, { ...WHOLE, from: s1 - 0.9 })
  const head = { x: mix(FROM.x, TO.x, fly), y: mix(FROM.y, TO.y, fly) }
  const path = { x1: FROM.x, y1: FROM.y, x2: TO.x, y2: TO.y }
  const red = SAT_COLORS[0]
  // Below one second the milliseconds are padded to three digits and continue the prefix: 0.07
  // becomes 070, read as 12:00:00.070. The prefix therefore has to end with the decimal point.
  const received =
    txt(props, "recvPrefix") + (seconds < 1 ? String(Math.round(seconds * 1000)).padStart(3, "0") : `${seconds} s`)
  const { frame, fonts } = props
  // The sum stands outside the SVG, so the camera's move does not touch it. Its parts are hidden
  // by opacity and keep their room, so nothing shifts as they appear. 0.07 × 300 000 gives 21 000,
  // which `group` also rounds to a whole number.
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <g transform={shot}>
          <line {...path} stroke={red} strokeWidth={3} strokeDasharray="12 12" opacity={0.5} />
          <Pulses {...path} phase={1.4 * t} color={red} n={5} opacity={lightIn * (1 - 0.75 * show)} />
          <OnPath dy={-34} opacity={lightIn}>
            <Chip x={0} y={0} text={txt(props, "lightLabel")} size={36} color={red} mono />
          </OnPath>
          {fly > 0 && (
            <line
              x1={FROM.x}
              y1={FROM.y}
              x2={head.x}
              y2={head.y}
              stroke={red}
              strokeWidth={7}
              strokeLinecap="round"
              opacity={0.85}
            />
          )}
          {fly > 0 && fly < 1 && (
            <g>
              <circle cx={head.x} cy={head.y} r={30} fill={red} opacity={0.25} />
              <circle cx={head.x} cy={head.y} r={14} fill="#fff" />
            </g>
          )}
          <Source glyph={txt(props, "glyph")} x={300} y={250} s={44} color={red} angle={-10} frame={frame} />
          <Chip x={300} y={410} text={txt(props, "sendLabel")} size={36} color={red} opacity={show} />
          <MapPhone id="ds" {...PHONE} p={0.5} dot={12} frame={frame} />
          <Chip
            x={PHONE.x}
            y={PHONE.y + PHONE.h / 2 + 52}
            text={received}
            size={36}
            color={red}
            opacity={sm((t - s1 - 2.8) / 0.3)}
          />
          <Stopwatch x={760} y={520} fly={fly} seconds={seconds} label={txt(props, "watchLabel")} opacity={show} />
          <OnPath dy={70} opacity={eq2}>
            <Chip
              x={150}
              y={0}
              text={txt(props, "distShort")}
              size={44}
              background="rgba(255,122,89,.25)"
              border={red}
            />
          </OnPath>
        </g>
      </Svg>
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 836,
          width: 1400,
          display: "flex",
          justifyContent: "center",
          alignItems: "baseline",
          gap: 26,
          whiteSpace: "pre",
          fontFamily: MONO,
          fontSize: 56,
          fontWeight: 800,
          color: TEXT,
        }}
      >
        <span style={{ opacity: eq0 }}>{`${seconds.toFixed(3)} s`}</span>
        <span style={{ opacity: eq1, color: MUTED }}>×</span>
        <span style={{ opacity: eq1, color: red }}>{`${group(speed)} km/s`}</span>
        <span style={{ opacity: eq2, color: MUTED }}>≈</span>
        <span style={{ opacity: eq2, color: SIGNAL, transform: `scale(${1 + 0.15 * (1 - eq2)})` }}>
          {`${group(seconds * speed)} ${txt(props, "distUnit")}`}
        </span>
      </div>
    </Stage>
  )
}

type StopwatchProps = { x: number; y: number; fly: number; seconds: number; label: string; opacity: number }

/** The hand shows how much of the way is done, whatever its real time. */
function Stopwatch({ x, y, fly, seconds, label, opacity }: StopwatchProps) {
  // A point on the dial: 0° is at the top and the angle runs clockwise, so 90° at radius 100 lies
  // at the right.
  const at = (degrees: number, r: number) => `${r * Math.sin(degrees * DEG)},${-r * Math.cos(degrees * DEG)}`
  // The whole way is 240°, so the hand stops at the same place for every value of `seconds`. The
  // figures below show the real time: halfway the hand is at 120° and reads 0.035 s for 0.07.
  const turn = 240 * fly
  const color = SAT_COLORS[0]
  // The coloured sector needs the large-arc flag once the hand is past 180°; without it the arc
  // would take the short way round.
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity} strokeLinecap="round">
      <rect x={-13} y={-146} width={26} height={26} rx={6} fill={MUTED} />
      <circle r={118} fill={PANEL} stroke={TEXT} strokeOpacity={0.7} strokeWidth={5} />
      {Array.from({ length: 60 }, (_, i) => {
        // Every fifth mark is longer and stronger.
        const [r, strokeWidth, strokeOpacity] = i % 5 ? [96, 2, 0.35] : [86, 4, 0.8]
        return (
          <path key={i} d={`M${at(6 * i, 104)}L${at(6 * i, r)}`} stroke={TEXT} {...{ strokeWidth, strokeOpacity }} />
        )
      })}
      {fly > 0 && (
        <path d={`M0,0V-100A100,100 0 ${turn > 180 ? 1 : 0} 1 ${at(turn, 100)}Z`} fill={color} opacity={0.28} />
      )}
      <path d={`M0,0L${at(turn, 92)}`} stroke={color} strokeWidth={6} />
      <circle r={10} fill={color} />
      <Mono
        x={0}
        y={210}
        text={`${(seconds * fly).toFixed(3)} s`}
        size={84}
        color={TEXT}
        weight={800}
        anchor="middle"
      />
      <Label x={0} y={266} text={label} size={36} color={MUTED} weight={600} anchor="middle" />
    </g>
  )
}

// How exact the clock must be

/** How far light travels in the given time, in metres. */
const metresOf = (ns: number) => ns * 1e-9 * C_KMS * 1000

/**
 * The middle of the map's window, 120 + 350 and 170 + 350. The streets are enlarged about this
 * point, so the dot stays where it is and keeps to the main road beneath it.
 */
const MAP = { x: 470, y: 520 }

function Precision(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 2.4)
  const s2 = start(2, s1 + 6)
  // 1000, 100, 10 and 1 ns give about 300, 30, 3 and 0.3 m. The values have to be above 0, because
  // their logarithms are taken below.
  const metres = list(props, "ladderNs").map(ns => metresOf(Number(ns)))
  // Keeps the row within the list when the ladder has fewer rows than the number asks for.
  const rowOf = (key: string) => Math.min(metres.length - 1, num(props, key))
  const [first, target] = [rowOf("firstRow"), rowOf("targetRow")]
  const k1 = sm((t - s1 + 0.05) / 0.6)
  const second = at(txt(props, "targetCue"), s1 + 3.2)
  const k2 = sm((t - second + 0.05) / 1.1)
  // The circle starts at 1.8 times the first error and tightens onto it with the second sentence,
  // so it settles on the value.
  const before = mix(Math.log10(1.8 * metres[first]), Math.log10(metres[first]), k1)
  // The blend is made between logarithms, so each factor of ten takes a like share of the move.
  // Halfway from 300 m to 3 m the error is 30 m; a plain blend would stand at about 151 m and rush
  // through the small values at the end.
  const error = 10 ** mix(before, Math.log10(metres[target]), k2)
  const mapIn = out3((t + 0.4) / 0.6)
  const rel = out3((t - s2 + 0.05) / 0.5)
  // Writes whole metres from 10 up, one decimal from 1 up, and centimetres below that: 300 米, 3.0
  // 米, 30 厘米.
  const length = (m: number) => {
    if (m >= 10) return `${Math.round(m)} ${txt(props, "meterUnit")}`
    return m >= 1 ? `${m.toFixed(1)} ${txt(props, "meterUnit")}` : `${Math.round(100 * m)} ${txt(props, "cmUnit")}`
  }
  const [relTitle, relNote] = [txt(props, "relTitle"), txt(props, "relNote")]
  // The highlight changes rows halfway through the shrinking, on the same clock as the circle.
  const active = k2 > 0.5 ? target : first
  const headline = txt(props, "headline")
  // The map is enlarged tenfold, starting 0.9 seconds after the second beat, when the circle is
  // almost small. The bars show the logarithm between the smallest and the largest error, so the
  // default rows get 1, 0.67, 0.33 and 0. The floor of 0.01 avoids a division by 0 when all errors
  // are equal.
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <g opacity={mapIn}>
          <ErrorMap
            props={props}
            error={error}
            shown={k1}
            settled={k2}
            zoom={10 ** sm((t - second - 0.9) / 1.8)}
            text={`± ${length(error)}`}
          />
        </g>
        <Label x={980} y={300} text={txt(props, "ladderTitle")} size={38} color={MUTED} opacity={mapIn} />
        {metres.map((m, i) => (
          <Step
            key={i}
            y={380 + 108 * i}
            k={out3((t - s0 - 0.3 - 0.22 * i) / 0.45)}
            name={list(props, "ladderNames")[i] ?? `${list(props, "ladderNs")[i]} ns`}
            text={length(m)}
            share={
              Math.log10(m / Math.min(...metres)) /
              Math.max(0.01, Math.log10(Math.max(...metres) / Math.min(...metres)))
            }
            isOn={k1 > 0.3 && i === active}
          />
        ))}
        <g opacity={rel} transform={`translate(0 ${30 * (1 - rel)})`}>
          <rect
            x={970}
            y={790}
            width={870}
            height={124}
            rx={20}
            fill={PANEL}
            stroke={SAT_COLORS[3]}
            strokeOpacity={0.7}
            strokeWidth={2}
          />
          <Label x={1000} y={840} text={relTitle} size={fit(relTitle, 40, 800)} color={SAT_COLORS[3]} />
          <Label x={1000} y={888} text={relNote} size={fit(relNote, 34, 800)} weight={600} />
        </g>
      </Svg>
      <div
        style={{
          position: "absolute",
          left: 960,
          top: 120,
          width: 900,
          fontSize: fit(headline, 72, 820),
          fontWeight: 900,
          letterSpacing: 4,
          whiteSpace: "nowrap",
          color: TEXT,
        }}
      >
        <Reveal text={headline} p={sm((t - s0 + 0.1) / 0.9)} />
      </div>
    </Stage>
  )
}

type ErrorMapProps = { props: SceneInput; error: number; shown: number; settled: number; zoom: number; text: string }

/** Where the phone could be, to the scale of the map. A small error is seen from near. */
function ErrorMap({ props, error, shown, settled, zoom, text }: ErrorMapProps) {
  // Pixels for a metre on the screen, with the zoom already in it. The circle and the scale bar
  // both count with this, so they agree with the enlarged streets.
  const scale = num(props, "pxPerMeter") * zoom
  const metres = Math.round(num(props, "mapScaleM") / zoom)
  // Made from the rounded number of metres, so the bar is true to its label. It hardly changes its
  // length during the zoom: 100 m at 1.1 is 110 px, and so is 10 m at 11.
  const bar = metres * scale
  // 300 m gives a circle of 330 px, which still fits the window of 700; 3 m at ten times the zoom
  // gives 33 px. It never gets smaller than 2 px, so it stays visible.
  const r = Math.max(2, error * scale)
  // The line to the circle runs at 45°, so both its sides are the radius times √½. The limit of
  // 330 keeps it inside the window when the error is larger than that.
  const reach = Math.min(r, 330) * Math.SQRT1_2
  const visible = shown > 0 ? 1 : 0
  const unit = `${metres} ${txt(props, "meterUnit")}`
  // The circle lies outside the enlarged group: its radius contains the zoom already, and its
  // stroke is not to grow. Lane marks come in between a zoom of 3 and 9. The clip path has a fixed
  // id, so one picture can hold one such map.
  return (
    <>
      <clipPath id="error-map">
        <rect x={120} y={170} width={700} height={700} rx={28} />
      </clipPath>
      <g clipPath="url(#error-map)">
        <g transform={`translate(${MAP.x} ${MAP.y}) scale(${zoom}) translate(${-MAP.x} ${-MAP.y})`}>
          <MapStreets x={54} y={104} w={860} h={820} route={false} lanes={sm((zoom - 3) / 6)} />
        </g>
        <circle cx={MAP.x} cy={MAP.y} r={r} fill={ERR} fillOpacity={0.16 * visible} />
        <circle
          cx={MAP.x}
          cy={MAP.y}
          r={r}
          fill="none"
          stroke={ERR}
          strokeWidth={5}
          strokeDasharray={settled > 0.99 ? undefined : "14 10"}
          opacity={0.95 * visible}
        />
      </g>
      <rect x={120} y={170} width={700} height={700} rx={28} fill="none" stroke={LINE} strokeWidth={3} />
      <BlueDot {...MAP} r={14} frame={props.frame} heading={-60} />
      <g opacity={shown}>
        {settled < 0.9 && (
          <line x1={MAP.x} y1={MAP.y} x2={MAP.x + reach} y2={MAP.y - reach} stroke={ERR} strokeWidth={3} />
        )}
        <Chip x={MAP.x} y={830} text={text} size={40} color={ERR} mono />
      </g>
      <g transform="translate(160 226)">
        <rect
          x={-14}
          y={-38}
          width={bar + textWidth(unit, 28, true) + 42}
          height={60}
          rx={14}
          fill="rgba(6,26,31,.82)"
        />
        <path d={`M0,-10V0H${bar}V-10`} fill="none" stroke={TEXT} strokeWidth={5} />
        <Mono x={bar + 14} y={4} text={unit} color={TEXT} />
      </g>
    </>
  )
}

type StepProps = { y: number; k: number; name: string; text: string; share: number; isOn: boolean }

/** One clock error, and how far the position is off. */
function Step({ y, k, name, text, share, isOn }: StepProps) {
  // Both looks draw the same box, so a row does not move when the highlight reaches it.
  const frame = isOn
    ? { fill: "rgba(255,77,109,.16)", stroke: ERR, strokeWidth: 3 }
    : { fill: PANEL, stroke: LINE, strokeWidth: 2 }
  // The row slides in from 40 px to the right. Its bar is 60 px wide at a share of 0, so that the
  // smallest error still shows, and 420 at a share of 1; it then ends at 1630, which leaves room
  // for the distance set back from 1820.
  return (
    <g opacity={isOn ? k : 0.75 * k} transform={`translate(${40 * (1 - k)} 0)`}>
      <rect x={970} y={y - 48} width={870} height={88} rx={18} {...frame} />
      <Mono x={1000} y={y + 12} text={name} size={fit(name, 40, 200, true)} color={isOn ? TEXT : MUTED} weight={800} />
      <rect
        x={1210}
        y={y - 12}
        width={60 + 360 * share}
        height={22}
        rx={11}
        fill={isOn ? ERR : "rgba(143,179,176,.45)"}
      />
      <Mono x={1820} y={y + 12} text={text} size={40} color={isOn ? ERR : TEXT} weight={800} anchor="end" />
    </g>
  )
}

/**
 * Broadcast is not listed, because it is what the scene below shows when the part is missing or
 * not found here.
 */
const PARTS: Record<string, SceneComponent> = { distance: Distance, precision: Precision }

export default function GpsSignal(props: SceneInput) {
  const Part = PARTS[String(props.params.part)] ?? Broadcast
  return <Part {...props} />
}
