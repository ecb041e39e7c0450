// How distances become a position: on paper, in space, and with a clock that is a little wrong; `part` chooses.

import type { SceneComponent } from "@quenlomir/scene"

/**
 * The defaults are also the runtime fallback: txt, num and list reach them through defaultOf when
 * a scene passes no usable value. The min, max and maxLength figures are not enforced by those
 * helpers, so drawing code must cope with longer texts and shorter lists.
 */
export const meta = {
  params: {
    part: "plane、sphere 或 clock",
    glyph: {
      label: "信号源",
      type: "select",
      default: "satellite",
      options: [
        { value: "satellite", label: "卫星" },
        { value: "station", label: "地面站" },
      ],
      help: "只用于平面那一幕",
    },
    planeTag: { label: "平面角标", type: "text", default: "平面示意", maxLength: 10 },
    sphereTag: { label: "立体角标", type: "text", default: "立体示意", maxLength: 10 },
    satNames: {
      label: "卫星的名字",
      type: "list",
      default: ["一号", "二号", "三号", "四号"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    radiusLabel: { label: "半径", type: "text", default: "2.1 万公里", maxLength: 10 },
    circleNote: { label: "圆的含义", type: "text", default: "圆上每一点都一样远", maxLength: 24 },
    twoCue: { label: "两个点卡点词", type: "text", default: "两个点", maxLength: 10 },
    youCue: { label: "位置卡点词", type: "text", default: "就是你", maxLength: 12 },
    youLabel: { label: "你的位置", type: "text", default: "你在这儿", maxLength: 12 },
    thirdCue: { label: "第三个球面卡点词", type: "text", default: "第三个", maxLength: 6 },
    pointsCue: { label: "两点卡点词", type: "text", default: "两个点", maxLength: 10 },
    groundCue: { label: "地面卡点词", type: "text", default: "地面", maxLength: 6 },
    spaceCue: { label: "太空卡点词", type: "text", default: "太空", maxLength: 6 },
    groundLabel: { label: "地面的点", type: "text", default: "地面 ✓", maxLength: 8 },
    spaceLabel: { label: "太空的点", type: "text", default: "太空 ✕", maxLength: 8 },
    ringLabel: { label: "相交的圈", type: "text", default: "相交成一圈", maxLength: 20 },
    clockNames: {
      label: "两只钟",
      type: "list",
      default: ["卫星的原子钟", "手机的石英钟"],
      min: 2,
      max: 2,
      maxLength: 24,
    },
    quartzCue: { label: "手机钟卡点词", type: "text", default: "手机", maxLength: 6 },
    plusCue: { label: "变远卡点词", type: "text", default: "多算", maxLength: 6 },
    missCue: { label: "错开卡点词", type: "text", default: "碰不到", maxLength: 10 },
    solveCue: { label: "解出卡点词", type: "text", default: "算出来", maxLength: 6 },
    offsetUs: { label: "手机钟快几微秒", type: "number", default: 1, min: 0.01, max: 100, step: 0.01 },
    offsetLabel: { label: "快多少", type: "text", default: "快 1 微秒", maxLength: 10 },
    errEquation: { label: "换算", type: "text", default: "1 微秒 × 光速 ≈ 300 米", maxLength: 28 },
    plusLabel: { label: "多出的距离", type: "text", default: "+300 米", maxLength: 10 },
    missLabel: { label: "错开", type: "text", default: "碰不到一起", maxLength: 10 },
    unknownTitle: { label: "表的标题", type: "text", default: "四颗卫星，解四个未知数", maxLength: 36 },
    unknowns: { label: "四个未知数", type: "list", default: ["X", "Y", "Z", "T"], min: 4, max: 4, maxLength: 4 },
    unknownNotes: {
      label: "未知数的含义",
      type: "list",
      default: ["东西", "南北", "高低", "时间差"],
      min: 4,
      max: 4,
      maxLength: 6,
    },
    solvedLabel: { label: "解出以后", type: "text", default: "时间差解出，位置归位", maxLength: 22 },
    exaggerate: { label: "圆放大几像素", type: "number", default: 30, min: 4, max: 80, step: 1 },
  },
}

// kit
import { clamp, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
const H = 1080

/**
 * Repeated as a literal in the lower stop of Ground's gradient, so a change here has to be made
 * there too.
 */
const BG = "#061a1f"
const PANEL = "rgba(10,40,46,.86)"
const TEXT = "#eafaf6"
const MUTED = "#8fb3b0"
/** A satellite keeps its colour through all scenes. */
const SAT_COLORS = ["#ff7a59", "#ffcc4d", "#3ee6b0", "#b18cff"] as const
/**
 * The translucent fills in Maybe and in Plane's position chip spell out the same colour as
 * rgba(74,168,255); keep them in step with this value.
 */
const DOT = "#4aa8ff"
/**
 * Clock's equation chip repeats this colour as rgba(255,77,109) to get a translucent background.
 */
const ERR = "#ff4d6d"
/**
 * The same green as the third satellite, and written once more as rgba(62,230,176) behind Clock's
 * closing chip.
 */
const OK = "#3ee6b0"
const SIGNAL = "#7ff5dc"

const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
const DEG = Math.PI / 180

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Quick at first, then slowing down. From v = 1 on the result is exactly 1, which GrowCircle
 * relies on to drop its dash pattern.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp p, so a p outside 0 to 1 runs past a or b; callers pass eased values.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes 10 % too far, and comes back. */
function outBack(v: number): number {
  // Runs from -1 to 0. The result is 0 at the start (1 - 2.7 + 1.7) and 1 at the end, with a peak
  // of about 1.1 near v = 0.58. Callers clamp the result where an overshoot would be wrong, as for
  // an opacity.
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
  // One sentence with word timings is enough to switch the lead off for the whole scene. Without
  // them a time found by cue is moved 0.08 s later, to allow for the quiet start of the recording.
  const lead = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LEAD
  return {
    t,
    dur: seconds,
    start(i: number, fallback: number): number {
      // The first word's own time wins; without word timings the sentence start plus the lead
      // stands in for it. A sentence that does not exist gives the fallback unchanged, so scenes
      // can chain their starts even with no narration.
      const sentence = props.sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    at(phrase: string, fallback: number): number {
      // An empty phrase skips the lookup and takes the fallback. The fallback is already a scene
      // time, so no lead is added to it.
      const spoken = phrase ? cue(phrase) : undefined
      return spoken === undefined ? fallback : spoken + lead
    },
  }
}

// Params

type Specs = Record<string, { default?: unknown } | undefined>

/**
 * An entry such as `part`, which is a plain string and not an object, has no default and yields
 * undefined, as does an unknown key.
 */
const defaultOf = (key: string) => (meta.params as Record<string, unknown> as Specs)[key]?.default

function txt({ params }: SceneInput, key: string): string {
  // Any string is kept, even an empty one, so a text can be blanked on purpose; other types give
  // way to the default.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Number turns both an empty string and null into 0, so these are made NaN first. Otherwise a
  // cleared field would count as a real zero and not fall back to the default.
  const given = params[key] === "" || params[key] == null ? Number.NaN : Number(params[key])
  // The final `|| 0` covers a key whose default is missing or not a number, so the result is
  // finite unless the default itself is infinite.
  return Number.isFinite(given) ? given : Number(defaultOf(key)) || 0
}

function list({ params }: SceneInput, key: string): string[] {
  const given = params[key]
  // An empty array counts as not given. The length is not checked beyond that, which is why
  // callers that index into the result allow for a missing item.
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
  // Walks code points, not UTF-16 units, so a character outside the basic plane counts once. Code
  // points above 0xff, such as Chinese characters, take 1.02 of the size and the others about 0.6.
  // "+300 米" in mono at 28 is (5 × 0.61 + 1.02) × 28, about 114 pixels.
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
 * The rest holds x, y and opacity, which go straight to the text element; y is therefore the
 * baseline and not the middle of the letters.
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

// The picture

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio makes the whole picture fit, and the spare room is split evenly. A frame of
  // 1080 × 1920 gives 0.5625, so the picture is 607.5 high and starts 656.25 from the top.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The origin has to be the top left corner, because the translation was worked out for scaling
  // from there. A frame of exactly the stage's size needs no transform.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every scene. */
function Stage({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) {
  const light = `radial-gradient(ellipse at 50% 45%, #0b2a31, ${BG} 62%, #03100f)`
  const dots = "radial-gradient(circle, rgba(140,230,215,.13) 1.6px, transparent 2.2px) 0 0 / 48px 48px"
  // The outer box fills the real frame with the background colour, so margins left by intoFrame do
  // not stand out. The inner box clips to the stage, which matters because Svg lets its drawing
  // overflow and the camera moves large shapes past the edge.
  return (
    <div style={{ position: "absolute", inset: 0, background: BG, fontFamily: input.fonts.text, opacity }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        <div style={{ ...FILL, background: `${dots}, ${light}` }} />
        {children}
      </div>
    </div>
  )
}

function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** This point of a drawing stands in the middle of the frame, `k` times as large. */
type Shot = { x: number; y: number; k: number }

const WHOLE: Shot = { x: W / 2, y: H / 2, k: 1 }

/** The camera goes from shot to shot. It sets out for each, after the first, at the second `from`. */
function shotAt(t: number, first: Shot, ...others: (Shot & { from: number })[]): string {
  // Each shot is blended onto the result of the ones before it, so a move that begins before the
  // last has ended starts from the current position without a jump. Shots must be listed in order
  // of `from`: a later one, once finished, hides those before it.
  const { x, y, k } = others.reduce<Shot>((now, next) => {
    // Zero until `from`, then a smooth ride of 1.3 s. Callers therefore set `from` up to a second
    // ahead of the word on which the picture should stand.
    const p = sm((t - next.from) / 1.3)
    return { x: mix(now.x, next.x, p), y: mix(now.y, next.y, p), k: mix(now.k, next.k, p) }
  }, first)
  // Maps the shot's point onto the middle of the stage. For x 1450, y 300 and k 1.7 this is
  // translate(-1505 30), and 1.7 × 1450 - 1505 is 960.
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
  // The width rests on the estimate of textWidth plus 0.6 of the size on either side. Vertically
  // the box runs from y - 1.08 to y + 0.54 sizes, with the baseline at y + 0.07, so y lies close
  // to the baseline.
  const w = textWidth(text, size, mono) + 1.2 * size
  // The anchor places the box, while the text is centred inside it for any anchor. An error in the
  // estimated width is thus shared by both sides instead of pushing the text over one edge.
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

/** Two strokes over something that is wrong. */
function Cross({ x, y, r, width = 7, opacity }: { x: number; y: number; r: number; width?: number; opacity?: number }) {
  const strokes = `M${x - r},${y - r}L${x + r},${y + r}M${x + r},${y - r}L${x - r},${y + r}`
  return <path d={strokes} stroke={ERR} strokeWidth={width} strokeLinecap="round" opacity={opacity} />
}

type CircleProps = { cx: number; cy: number; r: number; p?: number; color: string; fill: string }

/** Draws itself clockwise from the top. */
function GrowCircle({ cx, cy, r, p = 1, color, fill }: CircleProps) {
  // Nothing is drawn before the start; a zero-length dash with round caps could otherwise leave a
  // dot at the top.
  if (p <= 0) return null
  const length = 2 * Math.PI * r
  // Two half arcs, because an SVG arc whose end equals its start is not drawn. The path begins at
  // the top, and that is where the growing stroke sets out.
  const path = `M${cx},${cy - r}A${r},${r} 0 0 1 ${cx},${cy + r}A${r},${r} 0 0 1 ${cx},${cy - r}`
  // The gap is longer than the circumference, so a second dash cannot appear. At p = 1 the pattern
  // goes away and the outline closes.
  const dash = p < 1 ? `${length * p} ${length + 10}` : undefined
  return (
    <g>
      <circle cx={cx} cy={cy} r={r} fill={fill} opacity={sm(p)} />
      <path d={path} fill="none" stroke={color} strokeWidth={5} strokeLinecap="round" strokeDasharray={dash} />
    </g>
  )
}

type SourceProps = {
  x: number
  y: number
  s?: number
  color?: string
  /** Degrees by which a satellite is turned. */
  angle?: number
  frame?: number
  label?: string
  labelSize?: number
  /** From the centre to the label's line; negative is above. */
  labelY?: number
  opacity?: number
}

function Satellite(props: SourceProps) {
  // The drawing is made in units of half the body's width and scaled by s, so its stroke widths
  // are in those units too. The label stands outside the rotated and scaled group and keeps its
  // own size and direction. The lamp is bright for 12 of 36 frames.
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
 * The default for labelY uses s, so s has to come earlier in this pattern. With s at 30 the
 * label's line is 40.5 above the centre.
 */
function SourceLabel({ s = 30, color = SAT_COLORS[0], label, labelSize = 28, labelY = -1.35 * s }: SourceProps) {
  return label ? <Label x={0} y={labelY} text={label} size={labelSize} color={color} anchor="middle" /> : null
}

/** The same role on the ground, for films about radio masts or earthquakes. */
function Station(props: SourceProps) {
  const { x, y, s = 30, color = SAT_COLORS[0], frame = 0, opacity } = props
  // Two rings run half a cycle apart: at frame 30 they stand at 0.75 and 0.25. A ring's opacity
  // reaches 0 as it gets to full size, so its return to the small radius after 40 frames is not
  // seen.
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
 * Any glyph other than "station" draws a satellite, so an unknown value still shows something. A
 * station does not use `angle`.
 */
const Source = ({ glyph, ...rest }: SourceProps & { glyph: string }) =>
  glyph === "station" ? <Station {...rest} /> : <Satellite {...rest} />

type DotProps = { x: number; y: number; r?: number; frame?: number; heading?: number; halo?: boolean; opacity?: number }

/** The map's own position dot. A heading of -90 points up. */
function BlueDot({ x, y, r = 16, frame = 0, heading = -90, halo = true, opacity }: DotProps) {
  // The halo grows from 1.4 to 3.6 radii in 45 frames and fades out on the way, so the restart of
  // the cycle does not show.
  const q = (frame % 45) / 45
  // A corner of the view cone, relative to the dot's centre. Angles grow clockwise because y
  // points down on the screen. With a heading of -90 the corners lie at -118 and -62 degrees, a
  // cone 56 degrees wide.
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

function AtomIcon({ x, y, s = 30, color = SIGNAL, frame = 0 }: SourceProps) {
  return (
    <g transform={`translate(${x} ${y})`}>
      {[0, 60, 120].map((turn, i) => {
        // Each electron moves 0.12 radians a frame, one round in about 52 frames. The 2.1 between
        // them is close to a third of a turn, so they do not move in step. The factor 0.36 has to
        // match the ellipse's ry, or they would leave their orbits.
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
const sub = (a: V3, b: V3): V3 => add(a, mul(b, -1))
const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const len3 = (a: V3) => Math.hypot(...a)
/**
 * A zero vector is divided by 1 and stays zero, so no NaN gets into the drawing.
 */
const norm = (a: V3): V3 => mul(a, 1 / (len3(a) || 1))
/**
 * The order of the arguments decides the direction; camera relies on it to keep the picture
 * upright and not mirrored.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]

/** Right and up on the screen, and towards the viewer. */
type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `yaw` about the earth's axis, and seen from the height `elev`, in degrees. */
function camera(yaw: number, elev: number): Cam {
  const [a, e] = [yaw * DEG, elev * DEG]
  // With both angles at 0 the viewer stands on the negative z side, so R is (-1, 0, 0), U is (0,
  // 1, 0), and positive x appears on the left.
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), -Math.cos(e) * Math.cos(a)]
  // Keep elev away from 90 and -90: there D lines up with the earth's axis, the cross product
  // shrinks to nothing and the screen has no defined right side. R has no y part, so points on the
  // axis share one screen x.
  const R = norm(cross([0, 1, 0], D))
  return { R, U: cross(D, R), D }
}

type Projected = { x: number; y: number; z: number }

/** Without perspective, `k` pixels for a unit; in front of the centre `z` is positive. */
const project = (p: V3, cam: Cam, cx: number, cy: number, k: number): Projected => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

// Circles that meet

type P2 = { x: number; y: number }

const between = (a: P2, b: P2) => Math.hypot(b.x - a.x, b.y - a.y)

/** The receiver and three satellites, whose circles pass exactly through it. */
function planeGeo(cx: number, cy: number, scale: number) {
  const P: P2 = { x: cx, y: cy }
  // Offsets from the receiver in pixels before scaling; y points down, so the third satellite is
  // the low one and its label goes below it. The radius is the length of the offset. At scale 0.84
  // the first is 168 left of and 180.6 above the receiver, with a radius of about 246.7.
  const satellites = [
    [-200, -215],
    [250, -125],
    [-125, 150],
  ].map(([dx, dy]) => ({ x: cx + dx * scale, y: cy + dy * scale, r: Math.hypot(dx, dy) * scale }))
  return { P, satellites }
}

/** The points where two circles meet. */
function circleX(a: P2, ra: number, b: P2, rb: number): P2[] {
  const d = between(a, b)
  // No points for circles with one centre, too far apart, or one inside the other. The check on d
  // also prevents a division by zero below.
  if (!d || d > ra + rb || d < Math.abs(ra - rb)) return []
  // Distance from a's centre to the chord that joins the two points. With radii 5 and 5 and
  // centres 6 apart along x it is 3; h is then 4, and the points are (3, 4) and (3, -4).
  const along = (ra ** 2 - rb ** 2 + d ** 2) / (2 * d)
  // For circles that just touch, rounding can push the difference slightly below zero; the max
  // keeps the root real. Both returned points then coincide.
  const h = Math.sqrt(Math.max(0, ra ** 2 - along ** 2))
  const u = { x: (b.x - a.x) / d, y: (b.y - a.y) / d }
  const m = { x: a.x + along * u.x, y: a.y + along * u.y }
  return [
    { x: m.x - u.y * h, y: m.y + u.x * h },
    { x: m.x + u.y * h, y: m.y - u.x * h },
  ]
}

/**
 * Sorts a copy, so the caller's list keeps its order. An empty list gives undefined, which Gap
 * replaces with the receiver.
 */
const nearest = (points: P2[], to: P2) => [...points].sort((a, b) => between(a, to) - between(b, to))[0]
const far = (points: P2[], to: P2) => [...points].sort((a, b) => between(b, to) - between(a, to))[0]

// Spheres that meet. The receiver is the origin.

const SPACE: readonly V3[] = [
  [-2.4, 2.5, 0.6],
  [2.5, 2.3, -0.4],
  [0.2, 2.6, -2.2],
]
const ORIGIN: V3 = [0, 0, 0]

/** The other point that lies on all three spheres: the receiver, mirrored in the plane of the satellites. */
function mirrored(): V3 {
  const [A, B, C] = SPACE
  // The normal of the plane through the three satellites. Its sign does not matter, because n
  // enters the result twice.
  const n = norm(cross(sub(B, A), sub(C, A)))
  // dot(A, n) is how far the origin lies from that plane, and twice that along the normal is the
  // mirror image. Here it is about 2.4, which puts the image near (0.28, 4.77, 0.43). Points of
  // the plane are equally far from the origin and its image, so the image keeps the three
  // distances.
  return mul(n, 2 * dot(A, n))
}

/** The circle in which the first two spheres meet; at 0 it passes through the receiver. */
function ringOf([A, B]: readonly V3[]) {
  const d = len3(sub(B, A))
  const u = norm(sub(B, A))
  // How far the ring's plane lies from A on the way to B. The radii are the lengths of A and B,
  // because both spheres pass through the origin. With these satellites d is about 5.0, a about
  // 2.57 and the ring's radius about 2.40.
  const a = (d ** 2 + len3(A) ** 2 - len3(B) ** 2) / (2 * d)
  const center = add(A, mul(u, a))
  const r = Math.sqrt(Math.max(0, len3(A) ** 2 - a ** 2))
  // Points from the ring's centre to the origin, which makes at(0) the receiver. With g, at right
  // angles to it in the ring's plane, it spans the circle.
  const f = norm(mul(center, -1))
  const g = cross(u, f)
  const at = (angle: number) => add(center, mul(add(mul(f, Math.cos(angle)), mul(g, Math.sin(angle))), r))
  return { center, r, at }
}
// end of kit

/** A place where the phone could be. */
function Maybe({ x, y, opacity }: P2 & { opacity: number }) {
  return (
    <g transform={`translate(${x} ${y})`} opacity={opacity}>
      <circle r={20} fill="rgba(74,168,255,.18)" stroke={DOT} strokeWidth={3} strokeDasharray="5 5" />
      <Label x={0} y={11} text="?" color={DOT} weight={800} anchor="middle" />
    </g>
  )
}

// On paper

function Plane(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  // The starts are chained, each fallback resting on the start before. With no sentences they are
  // 0.3, 4.9 and 7.7 s, and the two cues below land on 6.5 and 10.1 s.
  const s1 = start(1, s0 + 4.6)
  const s2 = start(2, s1 + 2.8)
  const [two, you] = [at(txt(props, "twoCue"), s1 + 1.6), at(txt(props, "youCue"), s2 + 2.4)]
  const { P, satellites } = planeGeo(980, 575, 0.96)
  const [A, B] = satellites
  // The circles of A and B both pass through the receiver, so one of their two meeting points is P
  // up to rounding. The one farther from P is the false place that the third circle rules out.
  const other = far(circleX(A, A.r, B, B.r), P)
  // Progress of the three outlines. The first waits 0.4 s so that its satellite is seen before the
  // circle; the others start 0.05 s ahead of their sentences.
  const grown = [(t - s0 - 0.4) / 1.6, (t - s1 + 0.05) / 1.1, (t - s2 + 0.05) / 1.1].map(out3)
  const onA = (degrees: number): P2 => ({
    x: A.x + A.r * Math.cos(degrees * DEG),
    y: A.y + A.r * Math.sin(degrees * DEG),
  })
  const edge = onA(205)
  // The question marks on the first circle and the note beside it come in 1.6 s after the first
  // sentence starts, and leave when the second begins to draw its circle. The marks also have a
  // stagger of 0.25 s between them.
  const ghost = sm((t - s0 - 1.6) / 0.5) * (1 - sm((t - s1) / 0.4))
  const twoK = out3((t - two + 0.05) / 0.4)
  // One value drives both the cross over the wrong point and the dimming of its question mark to
  // 0.35, so they stay together.
  const third = sm((t - s2 - 0.6) / 0.5)
  // May exceed 1 for a moment. The dot's radius and opacity use the clamped value, and the
  // question mark at the receiver fades out by the same amount as the dot comes in.
  const youK = outBack((t - you + 0.05) / 0.5)
  const { frame } = props
  // Close on the first satellite, back to take in its circle, the whole stage for the second one,
  // and finally near the receiver. The last two moves leave before their cue, since a move takes
  // 1.3 s.
  const shot = shotAt(
    t,
    { x: A.x, y: A.y + 20, k: 2.4 },
    { x: A.x, y: A.y + 54, k: 1.3, from: 0.2 },
    { ...WHOLE, from: s1 - 0.7 },
    { x: P.x, y: P.y + 58, k: 1.2, from: you - 0.4 },
  )
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <Chip x={110} y={110} text={txt(props, "planeTag")} anchor="start" color={MUTED} />
        <g transform={shot}>
          {satellites.map(({ x, y, r }, i) => (
            <GrowCircle key={i} cx={x} cy={y} r={r} p={grown[i]} color={SAT_COLORS[i]} fill={`${SAT_COLORS[i]}14`} />
          ))}
          <g opacity={sm((t - s0 - 1) / 0.5) * (1 - 0.7 * sm((t - s1) / 0.5))}>
            <line
              x1={A.x}
              y1={A.y}
              x2={edge.x}
              y2={edge.y}
              stroke={SAT_COLORS[0]}
              strokeWidth={3}
              strokeDasharray="8 8"
            />
            <Chip
              x={(A.x + edge.x) / 2 - 10}
              y={(A.y + edge.y) / 2 - 18}
              text={txt(props, "radiusLabel")}
              color={SAT_COLORS[0]}
            />
          </g>
          {[200, 290, 20].map((degrees, i) => (
            <Maybe key={degrees} {...onA(degrees)} opacity={ghost * sm((t - s0 - 1.6 - 0.25 * i) / 0.3)} />
          ))}
          <Label
            x={A.x - A.r - 20}
            y={A.y + A.r + 30}
            text={txt(props, "circleNote")}
            color={MUTED}
            weight={600}
            opacity={ghost}
          />
          {youK < 1 && <Maybe {...P} opacity={twoK * (1 - clamp(youK))} />}
          <Maybe {...other} opacity={twoK * (1 - 0.65 * third)} />
          <Cross {...other} r={22} opacity={twoK * third} />
          {youK > 0 && (
            <g opacity={clamp(youK)}>
              <BlueDot {...P} r={18 * clamp(youK)} frame={frame} heading={-40} />
              <Chip
                x={P.x + 40}
                y={P.y + 64}
                text={txt(props, "youLabel")}
                size={36}
                anchor="start"
                background="rgba(74,168,255,.3)"
                border={DOT}
              />
            </g>
          )}
          {satellites.map(({ x, y }, i) => {
            // The first stands there from the cut on.
            const k = outBack((t - [0, s1, s2][i] + 0.1) / 0.5)
            // The first one's k is already outBack(0.2), about 0.71, at t = 0. The size uses k
            // itself and swells from 24 to about 26.4 before it settles, while the opacity is
            // clamped to stop at 1.
            return (
              <Source
                key={i}
                glyph={txt(props, "glyph")}
                {...{ x, y }}
                s={24 * k}
                color={SAT_COLORS[i]}
                frame={frame + 9 * i}
                label={list(props, "satNames")[i]}
                labelY={i === 2 ? 76 : -48}
                opacity={clamp(k)}
              />
            )
          })}
        </g>
      </Svg>
    </Stage>
  )
}

// In space

function Sphere(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 3.2)
  const s2 = start(2, s1 + 4.6)
  // Both cues belong to the second sentence. The third ball has to start before the points appear,
  // so keep the fallbacks in this order when changing one.
  const [third, points] = [at(txt(props, "thirdCue"), s1 + 1.8), at(txt(props, "pointsCue"), s1 + 3.4)]
  const [ground, space] = [at(txt(props, "groundCue"), s2 + 0.3), at(txt(props, "spaceCue"), s2 + 1.6)]
  // Begins 22 degrees below the horizontal and rises 1.6 degrees a second, which gives depth to a
  // projection without perspective. What is placed through this camera has to be worked out anew
  // for the current t.
  const cam = camera(14, -22 + 1.6 * t)
  // The shift puts a point 2.45 above the receiver at (960, 500), about midway between the
  // receiver and its mirror image, so both fit on the stage. The 102 pixels for a unit are
  // repeated in Ball.
  const place = (p: V3) => project(sub(p, [0, 2.45, 0]), cam, 960, 500, 102)
  const [pp, pm] = [place(ORIGIN), place(mirrored())]
  const grown = [(t - s0 + 0.1) / 0.9, (t - s1 + 0.05) / 0.7, (t - third + 0.05) / 0.7].map(out3)
  // The balls drop to 0.45 of their opacity when the two points light up, so the points stand out.
  const dim = 1 - 0.55 * sm((t - points) / 0.6)
  // The ring waits until 0.7 s after the second sentence begins; the second ball has reached full
  // size by 0.65 s.
  const ringK = out3((t - s1 - 0.7) / 1.2)
  const ptK = clamp(outBack((t - points + 0.05) / 0.45))
  // Once this is above 0 the white point at the receiver gives way to the blue dot, so the two are
  // not drawn on top of each other.
  const gK = out3((t - ground + 0.05) / 0.4)
  const spK = out3((t - space + 0.05) / 0.4)
  const { frame } = props
  const first = place(SPACE[0])
  // The first shot follows the satellite's projected place, which drifts as the camera rises, so
  // the satellite keeps its position in the frame until the move to the whole stage.
  const shot = shotAt(t, { x: first.x, y: first.y + 40, k: 1.2 }, { ...WHOLE, from: s1 - 0.9 })
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <g transform={shot}>
          {SPACE.map((center, i) => {
            // Only the first ball starts as a flat disc, 0.5 s into the first sentence's time; the
            // other two grow as full balls.
            const puff = i ? 1 : sm((t - s0 - 0.5) / 0.9)
            return (
              <Ball key={i} {...{ i, center, place, puff }} k={grown[i]} turn={0.25 * t + i} opacity={grown[i] * dim} />
            )
          })}
          <Ground y={pp.y} />
          <Ring place={place} k={ringK} />
          <RingLabel
            from={place(ringOf(SPACE).at(1.5 * Math.PI))}
            text={txt(props, "ringLabel")}
            opacity={ringK * (1 - sm((t - points) / 0.5))}
          />
          {SPACE.map(place).map(({ x, y }, i) => (
            <Satellite
              key={i}
              {...{ x, y }}
              s={22}
              color={SAT_COLORS[i]}
              frame={frame + 9 * i}
              label={list(props, "satNames")[i]}
              labelY={-40}
              opacity={grown[i] * (1 - 0.6 * spK)}
            />
          ))}
          <circle cx={pm.x} cy={pm.y} r={16 * ptK} fill="#fff" />
          <circle cx={pm.x} cy={pm.y} r={30 * ptK} fill="none" stroke="#fff" strokeWidth={3} opacity={0.6} />
          {gK > 0 ? (
            <BlueDot x={pp.x} y={pp.y} r={17} frame={frame} />
          ) : (
            <circle cx={pp.x} cy={pp.y} r={16 * ptK} fill="#fff" />
          )}
          <Chip
            x={pp.x + 46}
            y={pp.y + 14}
            text={txt(props, "groundLabel")}
            size={36}
            anchor="start"
            color={OK}
            opacity={gK}
          />
          <Cross x={pm.x} y={pm.y} r={26} width={8} opacity={spK} />
          <Chip
            x={pm.x - 50}
            y={pm.y + 14}
            text={txt(props, "spaceLabel")}
            size={36}
            anchor="end"
            color={ERR}
            opacity={spK}
          />
        </g>
        <Chip x={110} y={110} text={txt(props, "sphereTag")} anchor="start" color={MUTED} />
      </Svg>
    </Stage>
  )
}

type Place = (p: V3) => Projected
type BallProps = { i: number; center: V3; place: Place; k: number; puff: number; turn: number; opacity: number }

/** All places at one distance from a satellite. The first swells from a flat circle into a ball. */
function Ball({ i, center, place, k, puff, turn, opacity }: BallProps) {
  if (k <= 0) return null
  const color = SAT_COLORS[i]
  const { x, y } = place(center)
  // The true radius is the satellite's distance from the origin, so the finished ball passes
  // through the receiver. While k is below 1 the surface has not got there yet.
  const reach = len3(center) * k
  // Without perspective a sphere's outline is a circle of its own radius at any camera angle, so
  // an ellipse with equal radii will do. The 102 must equal the scale in Sphere's `place`, or the
  // outline would part from the lines drawn on the ball.
  const r = reach * 102
  // Projects a circle on the ball from 73 points, 5 degrees apart; the last repeats the first and
  // closes it. It serves for the fixed equator and for a meridian that `turn` moves around the
  // axis.
  const line = (at: (angle: number) => V3) =>
    `M${Array.from({ length: 73 }, (_, step) => {
      const point = place(add(center, mul(at(step * 5 * DEG), reach)))
      return `${point.x.toFixed(1)},${point.y.toFixed(1)}`
    }).join("L")}`
  return (
    <g opacity={opacity} fill="none" stroke={color}>
      <radialGradient id={`ball-${i}`} cx=".36" cy=".32" r=".8">
        <stop offset="0" stopColor={color} stopOpacity={0.28} />
        <stop offset=".7" stopColor={color} stopOpacity={0.08} />
        <stop offset="1" stopColor={color} stopOpacity={0.16} />
      </radialGradient>
      <ellipse
        cx={x}
        cy={y}
        rx={r}
        ry={r * mix(0.24, 1, puff)}
        fill={`url(#ball-${i})`}
        strokeWidth={3}
        strokeOpacity={0.85}
      />
      <path d={line(a => [Math.cos(a), 0, Math.sin(a)])} strokeWidth={2} strokeDasharray="6 8" opacity={0.45} />
      <path
        d={line(a => [Math.cos(a) * Math.cos(turn), Math.sin(a), Math.cos(a) * Math.sin(turn)])}
        strokeWidth={2}
        opacity={0.3 * puff}
      />
    </g>
  )
}

function Ground({ y }: { y: number }) {
  // The control point lies as far above y as the ends lie below it, so the crown of the curve, at
  // x 960, passes exactly through y. That is where the receiver is projected, so it stands on the
  // horizon.
  const horizon = `M-440,${y + 118}Q960,${y - 118} 2360,${y + 118}`
  return (
    <g>
      <linearGradient id="ground" x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor="#1b5a4f" stopOpacity={0.95} />
        <stop offset="1" stopColor="#061a1f" />
      </linearGradient>
      <path d={`${horizon}V${H}H-440Z`} fill="url(#ground)" opacity={0.62} />
      <path d={horizon} fill="none" stroke="#7fe0c6" strokeWidth={3} opacity={0.6} />
    </g>
  )
}

/** Draws itself from the receiver on: dashed where it runs behind. */
function Ring({ place, k }: { place: Place; k: number }) {
  const { center, at } = ringOf(SPACE)
  // Depth of the ring's centre; nearer points count as front and the rest as behind.
  const middle = place(center).z
  // 121 points, 3 degrees apart, the last one back at the receiver. A share k of them is kept: 0.5
  // leaves the first 61. The test for k > 0 is needed because point 0 would otherwise pass at k =
  // 0.
  const points = Array.from({ length: 121 }, (_, i) => place(at((i / 60) * Math.PI))).filter(
    (_, i) => i / 120 <= k && k > 0,
  )
  // Builds one path from the points of one half. Points of the other half add nothing but reset
  // the pen to "M", so the next run starts afresh and no straight line cuts across the ring.
  const half = (isFront: boolean) => {
    let pen = "M"
    return points.reduce((path, { x, y, z }) => {
      // The depth comparison comes first and its result is then compared with isFront. The small
      // tolerance counts points level with the centre as front in spite of rounding.
      const isIn = z >= middle - 0.0001 === isFront
      const step = isIn ? `${pen}${x.toFixed(1)},${y.toFixed(1)}` : ""
      pen = isIn ? "L" : "M"
      return path + step
    }, "")
  }
  return (
    <g fill="none" stroke="#fff">
      <path d={half(false)} strokeWidth={4} strokeDasharray="8 8" opacity={0.45} />
      <path d={half(true)} strokeWidth={6} strokeLinecap="round" />
    </g>
  )
}

/**
 * The far end of the pointer is fixed, while `from` moves with the camera. Fitting the text to 280
 * pixels keeps the box, with its padding, inside the stage's right edge.
 */
function RingLabel({ from, text, opacity }: { from: P2; text: string; opacity: number }) {
  return (
    <g opacity={opacity}>
      <line
        x1={from.x}
        y1={from.y}
        x2={1560}
        y2={250}
        stroke={TEXT}
        strokeWidth={2}
        strokeDasharray="5 7"
        opacity={0.7}
      />
      <Chip x={1560} y={250} text={text} size={fit(text, 34, 280)} anchor="start" />
    </g>
  )
}

// With a clock that is a little fast

function Clock(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  // Later beats rest on earlier ones here too. Without narration the sentences start at 0.3, 2.3,
  // 5.7 and 11.1 s, the circles grow at 7.7 s and the solution comes at 14.5 s.
  const s1 = start(1, s0 + 2)
  const s2 = start(2, s1 + 3.4)
  const s3 = start(3, s2 + 5.4)
  const [quartz, plus] = [at(txt(props, "quartzCue"), s1 + 1.6), at(txt(props, "plusCue"), s2 + 2)]
  const [missed, solve] = [at(txt(props, "missCue"), s2 + 3.4), at(txt(props, "solveCue"), s3 + 3.4)]
  // A smooth rise from 0 to 1 over the given seconds, starting 0.05 s early. Multiplied by 1 minus
  // a later rise, it makes a value that comes and goes again.
  const after = (from: number, seconds: number) => sm((t - from + 0.05) / seconds)
  // Pixels added to the radii: up to 30 by default within 0.7 s of the cue, and back to 0 in the
  // 1.1 s after the solution. This is a drawing setting and is not computed from offsetUs.
  const grow = num(props, "exaggerate") * after(plus, 0.7) * (1 - after(solve, 1.1))
  const { P, satellites } = planeGeo(560, 575, 0.84)
  // The same amount goes onto each radius, since one wrong clock spoils the three distances alike.
  // The centres stay where they are, so the circles stop meeting at P.
  const circles = satellites.map(one => ({ ...one, r: one.r + grow }))
  const miss = after(missed, 0.4) * (1 - after(solve, 0.5))
  // Moves the phone's reading ahead and shows the offset chip. Above 0.5 it also turns the second
  // card red.
  const jump = after(s2, 0.3) * (1 - after(solve, 0.6))
  const solved = out3((t - solve + 0.05) / 0.5)
  // Seconds shown after 12:00, from 3 at the first sentence onwards. At 4.5, with the default
  // offset fully applied, the cards read 12:00:04.500 000 000 and 12:00:04.500 001 000.
  const sinceNoon = 3 + Math.max(0, t - s0)
  const errorText = txt(props, "errEquation")
  const { frame } = props
  // First the two clocks, then what the error does to the circles, and both for the solution.
  const shot = shotAt(
    t,
    WHOLE,
    { x: 1450, y: 300, k: 1.7, from: s0 + 0.6 },
    { x: 575, y: 615, k: 1.3, from: plus - 1 },
    { ...WHOLE, from: s3 - 1 },
  )
  // Hides the cards and the equation while the camera is on the circles, and brings them back just
  // before the fourth sentence, when the whole stage is shown again.
  const beside = 1 - after(plus - 1, 0.5) * (1 - after(s3 - 0.4, 0.5))
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        <g transform={shot}>
          {circles.map(({ x, y, r }, i) => (
            <GrowCircle key={i} cx={x} cy={y} r={r} color={SAT_COLORS[i]} fill={`${SAT_COLORS[i]}12`} />
          ))}
          {circles.map(({ x, y, r }, i) => {
            // The third satellite's name stands where its chip would be.
            const away = ((i === 2 ? 0.85 : 0.5) * r) / between({ x, y }, P)
            // The chip lies beyond the satellite on the side turned away from the receiver. The
            // divisor is the unenlarged radius, so the distance comes out at 0.5 or 0.85 of the
            // current radius, and the chip moves outwards as the circle grows.
            return (
              <Chip
                key={i}
                x={x + (x - P.x) * away}
                y={y + (y - P.y) * away + 10}
                text={txt(props, "plusLabel")}
                size={28}
                color={SAT_COLORS[i]}
                mono
                opacity={after(plus, 0.4) * (1 - after(solve, 0.5))}
              />
            )
          })}
          <Gap circles={circles} P={P} text={txt(props, "missLabel")} opacity={miss} />
          {miss < 0.5 && (
            <BlueDot {...P} frame={frame} heading={-40} halo={solved > 0.5 || t < plus} opacity={1 - 2 * miss} />
          )}
          {satellites.map(({ x, y }, i) => (
            <Satellite
              key={i}
              {...{ x, y }}
              s={20}
              color={SAT_COLORS[i]}
              frame={frame + 9 * i}
              label={list(props, "satNames")[i]}
              labelY={i === 2 ? 66 : -40}
            />
          ))}
          <g opacity={beside}>
            {[0, 1].map(i => (
              <ClockCard
                key={i}
                i={i}
                k={out3((t - s0 + 0.1 - 0.2 * i) / 0.5)}
                hi={after(i ? quartz : s1, 0.4)}
                isWrong={i === 1 && jump > 0.5}
                name={list(props, "clockNames")[i] ?? ""}
                reading={`12:00:${String(Math.floor(sinceNoon) % 60).padStart(2, "0")}.${nanos(sinceNoon + (i ? num(props, "offsetUs") * jump * 1e-6 : 0))}`}
                frame={frame}
              />
            ))}
            <Chip x={1818} y={284} text={txt(props, "offsetLabel")} size={28} anchor="end" color={ERR} opacity={jump} />
            <Chip
              x={1450}
              y={490}
              text={errorText}
              size={fit(errorText, 36, 720, true)}
              color={ERR}
              background="rgba(255,77,109,.14)"
              mono
              opacity={out3((t - s2 - 0.2) / 0.5)}
            />
          </g>
          <Unknowns props={props} k={out3((t - s3 + 0.05) / 0.5)} solved={solved} />
          <Chip
            x={1450}
            y={850}
            text={txt(props, "solvedLabel")}
            size={fit(txt(props, "solvedLabel"), 34, 720)}
            color={OK}
            background="rgba(62,230,176,.16)"
            opacity={solved}
          />
        </g>
      </Svg>
    </Stage>
  )
}

type Circle = P2 & { r: number }

/** The triangle between circles that no longer meet in one point. */
function Gap({ circles: [A, B, C], P, text, opacity }: { circles: Circle[]; P: P2; text: string; opacity: number }) {
  // For each pair, the meeting point closer to the receiver becomes a corner. With no growth the
  // three fall together on P and the triangle vanishes; enlarged circles pull them apart. A pair
  // that does not meet uses P.
  const corners = [
    [A, B],
    [B, C],
    [A, C],
  ].map(([a, b]) => nearest(circleX(a, a.r, b, b.r), P) ?? P)
  return (
    <g opacity={opacity} stroke={ERR}>
      <polygon
        points={corners.map(({ x, y }) => `${x},${y}`).join(" ")}
        fill={ERR}
        fillOpacity={0.35}
        strokeWidth={4}
      />
      <line x1={P.x + 12} y1={P.y + 10} x2={P.x + 250} y2={P.y + 250} strokeWidth={3} />
      <Chip x={P.x + 250} y={P.y + 280} text={text} size={36} anchor="start" color={ERR} />
    </g>
  )
}

type ClockCardProps = {
  i: number
  k: number
  /** How strongly the voice speaks of it. */
  hi: number
  isWrong: boolean
  name: string
  reading: string
  frame: number
}

function ClockCard({ i, k, hi, isWrong, name, reading, frame }: ClockCardProps) {
  // Card 0 is centred near y 150 and card 1 near 300. The equation chip and the camera's shot in
  // Clock use fixed numbers that fit this layout, so they have to move along with it.
  const y = 150 + 150 * i
  const color = i ? SIGNAL : SAT_COLORS[1]
  return (
    <g opacity={k} transform={`translate(${50 * (1 - k)} 0)`}>
      <rect
        x={1060}
        y={y - 60}
        width={780}
        height={128}
        rx={22}
        fill={PANEL}
        stroke={isWrong ? ERR : color}
        strokeOpacity={0.4 + 0.5 * hi}
        strokeWidth={2 + 2 * hi}
      />
      {i ? (
        <g fill="none" stroke={SIGNAL} strokeWidth={4}>
          <rect x={1102} y={y - 26} width={36} height={60} rx={8} />
          <path d={`M1114,${y + 24}H1126`} strokeLinecap="round" />
        </g>
      ) : (
        <AtomIcon x={1120} y={y + 4} frame={frame} />
      )}
      <Label x={1180} y={y - 12} text={name} size={fit(name, 30, 400)} color={color} />
      <Mono x={1180} y={y + 40} text={reading} size={38} color={isWrong ? ERR : TEXT} weight={700} />
    </g>
  )
}

function Unknowns({ props, k, solved }: { props: SceneInput; k: number; solved: number }) {
  const title = txt(props, "unknownTitle")
  const notes = list(props, "unknownNotes")
  return (
    <g opacity={k} transform={`translate(0 ${30 * (1 - k)})`}>
      <Label x={1060} y={600} text={title} size={fit(title, 34, 760)} />
      {list(props, "unknowns")
        .slice(0, 4)
        .map((name, i) => {
          // Cards 180 wide with gaps of 18, so the fourth ends at 1834. The slice to four also
          // keeps the index within SAT_COLORS.
          const [x, color] = [1060 + 198 * i, SAT_COLORS[i]]
          // The fourth card is the one that waits for the solution: its border grows from 3 to 5
          // and its satellite goes from 0.4 to full opacity with `solved`. The others look the
          // same throughout.
          const isLast = i === 3
          return (
            <g key={i}>
              <rect
                x={x}
                y={630}
                width={180}
                height={150}
                rx={20}
                fill={PANEL}
                stroke={color}
                strokeWidth={isLast ? 3 + 2 * solved : 2.5}
              />
              <Mono
                x={x + 60}
                y={712}
                text={name}
                size={fit(name, 70, 100, true)}
                color={color}
                weight={800}
                anchor="middle"
              />
              <Label
                x={x + 90}
                y={760}
                text={notes[i] ?? ""}
                size={fit(notes[i] ?? "", 28, 160)}
                color={MUTED}
                weight={600}
                anchor="middle"
              />
              <Satellite
                x={x + 140}
                y={656}
                s={9}
                color={color}
                frame={props.frame + 5 * i}
                opacity={isLast ? 0.4 + 0.6 * solved : 1}
              />
            </g>
          )
        })}
    </g>
  )
}

const PARTS: Record<string, SceneComponent> = { sphere: Sphere, clock: Clock }

export default function GpsSolve(props: SceneInput) {
  // "plane" has no entry and reaches Plane through the fallback, as does a missing or unknown
  // value.
  const Part = PARTS[String(props.params.part)] ?? Plane
  return <Part {...props} />
}
