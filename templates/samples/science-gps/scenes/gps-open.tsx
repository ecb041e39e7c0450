// The opening question, the title card and the recap; `part` chooses.

import type { SceneComponent } from "@quenlomir/scene"

/**
 * The defaults are not only for an editor: txt and list fall back to them through defaultOf, so a
 * key used in a scene must be spelled as it is here. The entry `part` is a bare string without a
 * default; GpsOpen settles that choice itself.
 */
export const meta = {
  params: {
    part: "hook、title 或 recap",
    glyph: {
      label: "信号源",
      type: "select",
      default: "satellite",
      options: [
        { value: "satellite", label: "卫星" },
        { value: "station", label: "地面站" },
      ],
    },
    questionLines: {
      label: "开场问题",
      type: "list",
      default: ["没有网络的手机，", "怎么知道你在哪儿？"],
      min: 1,
      max: 3,
      maxLength: 20,
    },
    offline: { label: "状态栏", type: "text", default: "无网络", maxLength: 10 },
    rows: { label: "三行的名称", type: "list", default: ["网络", "卫星", "手机"], min: 3, max: 3, maxLength: 10 },
    rowNotes: {
      label: "三行的说明",
      type: "list",
      default: ["没有也能定位", "一直在发信号", "只收，不发"],
      min: 3,
      max: 3,
      maxLength: 14,
    },
    satCue: { label: "卫星卡点词", type: "text", default: "卫星", maxLength: 10, help: "说到它时出第二行" },
    title1: { label: "片名一", type: "text", default: "手机怎么知道", maxLength: 10 },
    title2: { label: "片名二", type: "text", default: "你在哪儿", maxLength: 16 },
    subtitle: { label: "副标题", type: "text", default: "卫星定位，靠的是时间", maxLength: 20 },
    footnote: { label: "小字", type: "text", default: "画面由代码算出 · 轨道大小为示意", maxLength: 60 },
    formula: { label: "公式", type: "text", default: "距离 = 光速 × 时间", maxLength: 30 },
    unknowns: { label: "四个未知数", type: "list", default: ["X", "Y", "Z", "T"], min: 4, max: 4, maxLength: 4 },
    unknownNote: { label: "未知数说明", type: "text", default: "在哪儿，几点钟，一起算出来", maxLength: 36 },
    closing: { label: "结束语", type: "text", default: "时间，就是位置", maxLength: 16 },
    closingSub: { label: "结束语小字", type: "text", default: "没有网络，手机也知道你在哪儿", maxLength: 60 },
  },
}

// kit
import { clamp, noise3d, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// The stage and its colours

const W = 1920
/**
 * Positions in the scenes are written as literals in this 1920 × 1080 space, and intoFrame scales
 * the finished picture. Changing W or H alone would therefore move the stage but not what stands
 * on it.
 */
const H = 1080

/**
 * Also the colour of the margins when the frame is not 16:9, because Stage paints its outer box
 * with it.
 */
const BG = "#061a1f"
const PANEL = "rgba(10,40,46,.86)"
const TEXT = "#eafaf6"
const MUTED = "#8fb3b0"
/** A satellite keeps its colour through all scenes. */
const SAT_COLORS = ["#ff7a59", "#ffcc4d", "#3ee6b0", "#b18cff"] as const
/**
 * The route on the map and the position dot share this blue, so the line reads as the way the dot
 * has come.
 */
const DOT = "#4aa8ff"
/**
 * Marks what is absent or does not happen: the offline label, the stroke through the wifi sign,
 * the upward arrow with its cross.
 */
const ERR = "#ff4d6d"
const OK = "#3ee6b0"
const SIGNAL = "#7ff5dc"

const MONO = '"SF Mono", Menlo, Consolas, "DejaVu Sans Mono", monospace'
/**
 * Multiply by it to get radians, divide by it to get degrees, as routeAt does.
 */
const DEG = Math.PI / 180

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Starts fast and settles gently: halfway through it already gives 1 - 0.5³ = 0.875. The clamp
 * keeps it at 0 before its moment and at 1 afterwards, so callers can pass any time difference.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp: a `p` outside 0 to 1 goes past the ends, so callers pass a value that has
 * already been limited.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/** Goes 10 % too far, and comes back. */
function outBack(v: number): number {
  // `left` runs from -1 to 0. At the start the sum is 1 - 2.7 + 1.7 = 0, at the end it is 1, and
  // it peaks near 1.1 when `v` is about 0.58. A caller that uses the result as an opacity has to
  // clamp it.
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
  // Cue times get the lead only when no sentence carries word timings. One sentence with a
  // non-empty `words` is enough to drop the lead for all cues.
  const lead = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LEAD
  return {
    t,
    dur: seconds,
    // Prefers the first word's own time, then the sentence's start plus the lead. The fallback
    // serves only when there is no sentence `i`, so callers can chain: without narration Hook gets
    // 0.3, then 0.3 + 3.6 = 3.9, then 7.1.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? (sentence.words?.[0]?.start ?? sentence.start + VOICE_LEAD) : fallback
    },
    // An empty phrase goes straight to the fallback without a lookup. The test is against
    // undefined, not for truth, so a cue at second 0 still counts.
    at(phrase: string, fallback: number): number {
      const spoken = phrase ? cue(phrase) : undefined
      return spoken === undefined ? fallback : spoken + lead
    },
  }
}

// Params

type Specs = Record<string, { default?: unknown } | undefined>

/**
 * The double cast is needed because `part` is a string among the spec objects. The optional chain
 * gives undefined for an unknown key, and txt and list turn that into an empty text or list.
 */
const defaultOf = (key: string) => (meta.params as Record<string, unknown> as Specs)[key]?.default

/**
 * An empty string is a string and stays, so a text can be blanked on purpose. A missing value, or
 * one of another type such as a number, gives the default.
 */
function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Unlike txt, an empty list counts as not given and yields the default. The `min` and `max` of the
 * specs are not applied here; scenes that rely on a fixed number of entries slice the result.
 */
function list({ params }: SceneInput, key: string): string[] {
  const given = params[key]
  const value = Array.isArray(given) && given.length ? given : defaultOf(key)
  return Array.isArray(value) ? value.map(String) : []
}

/** An estimate: what the text takes on the screen. */
function textWidth(text: string, size: number, mono = false): number {
  // Counts code points, not UTF-16 units, so a surrogate pair is one character. Above 0xff a
  // character is taken as full width: two Chinese characters at size 44 need 2 × 1.02 × 44 ≈ 90
  // pixels. Letter spacing is not included, so a caller with wide spacing must leave room for it.
  return [...text].reduce((sum, one) => sum + (one.codePointAt(0)! > 0xff ? 1.02 : mono ? 0.61 : 0.58), 0) * size
}

/** The size at which a text keeps within its room. */
const fit = (text: string, size: number, room: number, mono = false) =>
  Math.min(size, (size * room) / Math.max(1, textWidth(text, size, mono)))

/**
 * Shared by Label and Mono. `x`, `y` and `opacity` pass unchanged to the text element, where `y`
 * is the baseline and not the top.
 */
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

function Label({ text, size = 30, color = TEXT, weight = 700, anchor = "start", ...rest }: LabelProps) {
  return (
    <text {...rest} fontSize={size} fill={color} fontWeight={weight} letterSpacing={1} textAnchor={anchor}>
      {text}
    </text>
  )
}

/** Figures in a type whose digits all have one width. */
function Mono({ text, size = 28, color = MUTED, weight = 600, anchor = "start", ...rest }: LabelProps) {
  // `xmlSpace` keeps runs of spaces, which SVG would otherwise collapse, so padded figures stay in
  // their columns.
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
  // Spreading splits by code point; indexing the string could cut a surrogate pair in two.
  const characters = [...text]
  return characters.map((character, i) => {
    // Each character takes one step of `p * (n + 3)`, one after the other, and the three spare
    // steps let the last one finish early. With four characters the last begins at p = 3/7 and is
    // complete at 4/7.
    const q = clamp(p * (characters.length + 3) - i)
    // Starts 18 pixels low. The span has to be an inline-block, as a transform has no effect on a
    // plain inline element, and `pre` keeps a lone space from collapsing inside its own box.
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
  // The smaller ratio wins, so nothing is cropped and the spare room is split evenly. A frame of
  // 1080 × 1920 gives 0.5625: the picture is 607.5 high and starts 656.25 from the top. This local
  // `fit` hides the text helper of the same name.
  const fit = Math.min(width / W, height / H)
  // The translation stands before the scale so that its offsets are in frame pixels. This holds
  // only with the origin at the top left corner, which is set together with it.
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/** The root of every scene. */
function Stage({ input, opacity, children }: { input: SceneInput; opacity: number; children: ReactNode }) {
  // The dots are listed before this gradient in the background, and CSS paints the first layer on
  // top.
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
 * The viewBox equals the size in pixels, so SVG units and the coordinates of the positioned divs
 * agree. `style` comes last and can override FILL; the scenes use it to dim the whole picture.
 */
function Svg({ children, style }: { children: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

type ArrowProps = {
  x1: number
  y1: number
  x2: number
  y2: number
  color?: string
  width?: number
  head?: number
  opacity?: number
}

function Arrow({ x1, y1, x2, y2, color = TEXT, width = 4, head = 18, opacity }: ArrowProps) {
  // The `|| 1` avoids a division by zero when both ends coincide; the direction is then zero
  // instead of NaN.
  const length = Math.hypot(x2 - x1, y2 - y1) || 1
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // The line stops at the base of the head, so its round cap does not stick out beyond the tip.
  // For an arrow from (810, 470) to (810, 590) with head 24, the base is at y = 566 and its
  // corners lie 13.2 to either side.
  const [bx, by, half] = [x2 - ux * head, y2 - uy * head, 0.55 * head]
  return (
    <g opacity={opacity} stroke={color} fill={color}>
      <line x1={x1} y1={y1} x2={bx} y2={by} strokeWidth={width} strokeLinecap="round" />
      <path d={`M${x2},${y2}L${bx - uy * half},${by + ux * half}L${bx + uy * half},${by - ux * half}Z`} stroke="none" />
    </g>
  )
}

/** Two strokes over something that is wrong. */
function Cross({ x, y, r, width = 7, opacity }: { x: number; y: number; r: number; width?: number; opacity?: number }) {
  // `r` is half the side of the square that the strokes span, so each tip lies about 1.41 × r from
  // the centre.
  const strokes = `M${x - r},${y - r}L${x + r},${y + r}M${x + r},${y - r}L${x - r},${y + r}`
  return <path d={strokes} stroke={ERR} strokeWidth={width} strokeLinecap="round" opacity={opacity} />
}

/**
 * `s` is the number of pixels for one drawing unit, not the overall size. A satellite's panels
 * reach 3.55 units to each side, so at s = 30 it is about 213 pixels wide.
 */
type SourceProps = {
  x: number
  y: number
  s?: number
  color?: string
  /** Degrees by which a satellite is turned. */
  angle?: number
  /**
   * Drives the blinking lamp or the ripples by its remainder. Callers add a different offset for
   * each source so that they do not run in step.
   */
  frame?: number
  label?: string
  labelSize?: number
  /** From the centre to the label's line; negative is above. */
  labelY?: number
  opacity?: number
}

/**
 * The outer group only moves, the inner one turns and scales. The label stands outside the inner
 * group and so stays upright, with its size in pixels. One panel is drawn twice, mirrored by a
 * scale of -1, and the lamp is bright for 12 of every 36 frames.
 */
function Satellite(props: SourceProps) {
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
 * The default of `labelY` reads `s`, so `s` has to come earlier in the destructuring. A missing or
 * empty label draws nothing.
 */
function SourceLabel({ s = 30, color = SAT_COLORS[0], label, labelSize = 28, labelY = -1.35 * s }: SourceProps) {
  return label ? <Label x={0} y={labelY} text={label} size={labelSize} color={color} anchor="middle" /> : null
}

/** The same role on the ground, for films about radio masts or earthquakes. */
function Station(props: SourceProps) {
  // Takes the same props as Satellite so that Source can swap the two, but it does not read
  // `angle`: a mast stays upright.
  const { x, y, s = 30, color = SAT_COLORS[0], frame = 0, opacity } = props
  // Two rings run half a cycle apart: at frame 30 they stand at 0.75 and 0.25. A ring's opacity
  // falls to zero as it reaches full size, which hides its jump back to the start.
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
 * Only the exact value "station" picks the mast; an unknown glyph becomes a satellite.
 */
const Source = ({ glyph, ...rest }: SourceProps & { glyph: string }) =>
  glyph === "station" ? <Station {...rest} /> : <Satellite {...rest} />

/**
 * `r` is the radius of the blue disc alone. The white rim, the cone and the halo are multiples of
 * it, up to 3.6 × r, so the dot needs more room than `r` suggests.
 */
type DotProps = { x: number; y: number; r?: number; frame?: number; heading?: number; halo?: boolean; opacity?: number }

/** The map's own position dot. A heading of -90 points up. */
function BlueDot({ x, y, r = 16, frame = 0, heading = -90, halo = true, opacity }: DotProps) {
  // One halo lasts 45 frames. It grows from 1.4 to 3.6 times `r` while it fades to nothing, so the
  // restart is not seen.
  const q = (frame % 45) / 45
  // Gives a corner of the view cone, relative to the dot's centre. With heading -90 the corners
  // lie at -118 and -62 degrees. The cone spans 56 degrees, less than half a turn, which is why
  // the arc's first flag is 0; a half-angle of 90 or more would need 1.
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
  // After `slice(1)` the index `i` points at the previous corner, so each part knows where it
  // starts. Lengths are measured in the map's own 0 to 1 units, not in pixels.
  const parts = ROUTE.slice(1).map(([x, y], i) => ({ from: ROUTE[i], dx: x - ROUTE[i][0], dy: y - ROUTE[i][1] }))
  const lengths = parts.map(({ dx, dy }) => Math.hypot(dx, dy))
  // The distance still to go, used up part by part. For p = 0.83 it is about 1.207; the first
  // three parts take 0.440, 0.321 and 0.351, and the remaining 0.095 is 28 % of the last part, so
  // the place is about (0.594, 0.189).
  let left = clamp(p) * lengths.reduce((sum, length) => sum + length, 0)
  let i = 0
  // Stops at the last part even if rounding leaves a little too much, so `parts[i]` exists; the
  // clamp on `k` then absorbs that excess.
  while (i < parts.length - 1 && left > lengths[i]) left -= lengths[i++]
  const { from, dx, dy } = parts[i]
  const k = clamp(left / lengths[i])
  // The map's y grows downwards, so a road going up gives about -90, the same convention as
  // BlueDot's heading.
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

/**
 * Painted from the ground up: blocks, roads, lane marks, then the route. Widths follow `w`, so the
 * map looks alike at each size. The route appears by one dash of `p` times its pixel length; the
 * gap after it is longer than the whole route, which keeps a second dash from showing.
 */
function MapStreets({ x, y, w, h, p = 1, route = true, lanes = 0 }: MapProps) {
  // Turns points from 0 to 1 into pixels of this map, stretching x and y separately.
  const path = (points: readonly Point[]) => `M${points.map(([px, py]) => `${px * w},${py * h}`).join("L")}`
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

/**
 * `id` names the clip path and has to be unique among everything drawn at once, or a phone may be
 * clipped by another's screen.
 */
type PhoneProps = { id: string; x: number; y: number; h: number; children: ReactNode }

function Phone({ id, x, y, h, children }: PhoneProps) {
  // With h = 720 at (560, 515) the body is 360 wide and the screen is 324 × 633.6, starting at
  // (398, 198.2). Children are clipped to that screen but still drawn in stage coordinates.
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

/**
 * `dot` is the radius of the position dot. `bar` is drawn in stage coordinates, so whoever passes
 * it has to work out the screen's corner with phoneBox, as Hook does.
 */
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
  // Without a bar this is 0 and the map fills the screen; with one, a phone of height 720 gives up
  // 50.4 pixels.
  const barHeight = (bar ? 0.07 : 0) * h
  // The map and the dot both use this reduced area. If one of them used the full screen, the dot
  // would leave the road.
  const [top, height] = [sy + barHeight, sh - barHeight]
  const at = routeAt(p)
  // The bar and its background come after the dot, so a halo that reaches the top of the map
  // disappears beneath them.
  return (
    <Phone {...{ id, x, y, h }}>
      <MapStreets x={sx} y={top} w={sw} h={height} p={p} />
      <BlueDot x={sx + at.x * sw} y={top + at.y * height} r={dot} frame={frame} heading={at.heading} />
      {bar && <rect x={sx} y={sy} width={sw} height={barHeight} fill="#0a1a1d" />}
      {bar}
    </Phone>
  )
}

function NoWifi({ x, y, s = 24, color = ERR }: { x: number; y: number; s?: number; color?: string }) {
  // One arc, scaled by `k` about the sign's origin; the factors 1, 0.68 and 0.36 give the three
  // nested waves.
  const arc = (k: number) => `M${-0.8 * k},${-0.35 * k}A${1.1 * k},${1.1 * k} 0 0 1 ${0.8 * k},${-0.35 * k}`
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} fill="none" strokeLinecap="round">
      <path d={[1, 0.68, 0.36].map(arc).join("")} transform="translate(0 .4)" stroke={MUTED} strokeWidth={0.16} />
      <circle cy={0.55} r={0.14} fill={MUTED} />
      <path d="M-.9,-.5L.9,.8" stroke={color} strokeWidth={0.18} />
    </g>
  )
}

/**
 * `phase` counts trips, not pixels or seconds: adding 1 brings each pulse back to the same place.
 * The caller sets the speed by the factor on its time.
 */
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
  const on = (k: number) => ({ x: mix(x1, x2, k), y: mix(y1, y2, k) })
  return (
    <g opacity={opacity} fill={color} stroke={color}>
      {Array.from({ length: n }, (_, i) => {
        // The second modulo makes a negative phase usable, since `%` keeps the sign: -0.2 becomes
        // 0.8. With three pulses and phase 0.5 they stand at 0.5, 0.83 and 0.17.
        const k = (((phase + i / n) % 1) + 1) % 1
        // The tail is 8 % of the way behind the head, and is held at the start so that it does not
        // stick out behind the source.
        const [head, tail] = [on(k), on(Math.max(0, k - 0.08))]
        // Fades over the first and last tenth of the way, so a pulse is invisible when it jumps
        // from the end to the start.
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

// Space: Y points to the north pole, and the earth's radius is 1

type V3 = readonly [x: number, y: number, z: number]

const add = (a: V3, b: V3): V3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
const mul = (a: V3, k: number): V3 => [a[0] * k, a[1] * k, a[2] * k]
const dot = (a: V3, b: V3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const len3 = (a: V3) => Math.hypot(...a)
/**
 * A zero vector stays zero instead of becoming NaN.
 */
const norm = (a: V3): V3 => mul(a, 1 / (len3(a) || 1))
/**
 * The order of the arguments matters: swapping them flips the sign, and camera relies on it for
 * which way is right and which is up.
 */
const cross = (a: V3, b: V3): V3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]

/** Right and up on the screen, and towards the viewer. */
type Cam = { R: V3; U: V3; D: V3 }

/** Turned by `yaw` about the earth's axis, and seen from the height `elev`, in degrees. */
function camera(yaw: number, elev: number): Cam {
  const [a, e] = [yaw * DEG, elev * DEG]
  // At yaw 0 and height 0 this is (0, 0, -1): the viewer stands on the negative z side, and
  // positive x lies to the left on the screen.
  const D: V3 = [Math.cos(e) * Math.sin(a), Math.sin(e), -Math.cos(e) * Math.cos(a)]
  // Right is taken level with the equator, so north stays up. At a height of 90 or -90 degrees the
  // axis and D are parallel and this cross product has no usable direction, so stay short of that.
  const R = norm(cross([0, 1, 0], D))
  return { R, U: cross(D, R), D }
}

/**
 * `x` and `y` are pixels, but `z` is not multiplied by the scale: it stays in earth radii. Globe
 * depends on this when it sorts its dots by depth.
 */
type Projected = { x: number; y: number; z: number }

/** Without perspective, `k` pixels for a unit; in front of the centre `z` is positive. */
const project = (p: V3, cam: Cam, cx: number, cy: number, k: number): Projected => ({
  x: cx + k * dot(p, cam.R),
  y: cy - k * dot(p, cam.U),
  z: dot(p, cam.D),
})

/**
 * The PURE mark lets a bundler drop the call when its result is not used.
 */
const LANDN = /* @__PURE__ */ noise3d(2026)
const LANDN2 = /* @__PURE__ */ noise3d(129)
/**
 * Computed once when the module loads, not per frame. It has to stay below DEG and both noise
 * functions: landPoints reads them at once, and a const cannot be read before its declaration has
 * run.
 */
const LAND_POINTS = /* @__PURE__ */ landPoints()

/** Dots at about equal distances, where the noise says that there is land. */
function landPoints(): V3[] {
  const points: V3[] = []
  // Rows are 3.2 degrees apart. Within a row the step is divided by the circle's radius, so at 60
  // degrees it is 6.4; the floor of 0.25 limits it to 12.8 near the poles, where it would
  // otherwise grow without bound.
  for (let latitude = -78; latitude <= 80; latitude += 3.2) {
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    for (let longitude = -180; longitude < 180; longitude += 3.2 / Math.max(0.25, circle)) {
      const [x, z] = [circle * Math.cos(longitude * DEG), circle * Math.sin(longitude * DEG)]
      // The second noise has finer detail and half the weight, which roughens the coasts that the
      // first one lays out. A higher threshold leaves less land.
      if (LANDN(1.6 * x, 1.6 * y, 1.6 * z) + 0.5 * LANDN2(3.6 * x, 3.6 * y, 3.6 * z) > 0.12) points.push([x, y, z])
    }
  }
  return points
}

/**
 * Returns one point more than `steps`, so the last falls on the first and the line closes.
 */
const circleOf = (steps: number, at: (turn: number) => V3) =>
  Array.from({ length: steps + 1 }, (_, i) => at((i / steps) * 2 * Math.PI))

/** The part of a line that lies on the viewer's side. */
function frontPath(points: readonly Projected[]): string {
  // After a point on the far side the pen is lifted, so the next visible point starts a new piece
  // with "M". Without this, a straight line would cut across the globe where a circle disappears
  // and returns.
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
 * `r` is both the drawn radius in pixels and the projection scale, which fits because the earth's
 * radius is 1. `id` prefixes the gradients' names and must differ between globes shown together.
 */
type GlobeProps = { id: string; cx: number; cy: number; r: number; cam: Cam; spin?: number; opacity?: number }

function Globe({ id, cx, cy, r, cam, spin = 0, opacity }: GlobeProps) {
  // The spin turns the globe itself, before the camera is applied. The camera can thus stay fixed
  // for the orbits while land and grid turn beneath them; seen from near yaw 0, a positive spin
  // carries the near side from left to right.
  const [cos, sin] = [Math.cos(spin * DEG), Math.sin(spin * DEG)]
  // Land and grid both go through this one function, which keeps them locked together as the globe
  // turns.
  const place = ([x, y, z]: V3) => project([x * cos + z * sin, y, z * cos - x * sin], cam, cx, cy, r)
  const land = LAND_POINTS.map(place)
  const parallels = [-60, -30, 0, 30, 60].map(latitude => {
    const [y, circle] = [Math.sin(latitude * DEG), Math.cos(latitude * DEG)]
    return circleOf(72, a => [circle * Math.cos(a), y, circle * Math.sin(a)])
  })
  // Each entry is a full circle through both poles, so six of them give twelve meridians; going on
  // to 330 would draw each one twice.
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
        // Sorts the visible dots by depth into eight groups: z = 0.3 gives ceil(2.4) = 3. Dots
        // within 0.02 of the edge are left out.
        const dots = land.filter(({ z }) => z > 0.02 && Math.ceil(z * SHADES.length) === shade)
        // The middle of the group stands for all its dots: group 3 gives 0.3125 and an opacity of
        // about 0.45. Each dot is a line of no length, `h0`, and shows only because of the round
        // line cap.
        const z = (shade - 0.5) / SHADES.length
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
  const node: V3 = [Math.cos(o), 0, Math.sin(o)]
  // The direction a quarter turn after `node`. Both have length 1 and are at right angles, so the
  // point keeps the distance `radius` for any `u`. At u = 90 it is farthest north, at the latitude
  // `inc`.
  const side: V3 = [-Math.sin(o) * Math.cos(i), Math.sin(i), Math.cos(o) * Math.cos(i)]
  return add(mul(node, radius * Math.cos(a)), mul(side, radius * Math.sin(a)))
}

/** Behind the globe, and not only behind the middle of the scene. */
const hidden = ({ x, y, z }: Projected, cx: number, cy: number, r: number) => z < 0 && Math.hypot(x - cx, y - cy) < r

/**
 * The satellites come already projected, so the caller must have used the same camera, centre,
 * scale and radius as `globe` and `radius` here; otherwise the dots leave their lines.
 */
type ConstellationProps = {
  globe: GlobeProps
  /** In earth radii. */
  radius: number
  /**
   * The sign of `z` decides the layer: negative is drawn before the globe, the rest after it.
   */
  satellites: readonly (Projected & { color: string })[]
  lines: { opacity: number; width: number; dash?: string }
  /**
   * `behind` and `front` are opacities for the satellites on the far and the near side.
   */
  behind: number
  front: number
}

/** Six orbits with their satellites. The globe covers what crosses its disc. */
function Constellation({ globe, radius, satellites, lines, behind, front }: ConstellationProps) {
  const { cx, cy, r, cam } = globe
  // 121 points at steps of 3 degrees run from 0 to 360, so the line closes on itself.
  const orbit = (raan: number) =>
    Array.from({ length: 121 }, (_, i) => {
      const { x, y } = project(orbitPoint(raan, 3 * i, radius), cam, cx, cy, r)
      return `${x.toFixed(1)},${y.toFixed(1)}`
    }).join("L")
  // The order of painting makes the depth: orbits, far satellites, globe, near satellites. Far
  // ones inside the disc are skipped altogether. PLANES is declared further down, which works
  // because it is read only when this renders.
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

const BEAM = { strokeLinecap: "round", strokeDasharray: "10 12" } as const

/**
 * `from` is the source's centre and `to` the exact end of the line. `line` and `flow`, which
 * Signal adds, are opacities of the dashes and the pulses.
 */
type SignalProps = { from: { x: number; y: number }; to: { x: number; y: number }; color: string; width: number }

/** From below a source to the phone's antenna. */
function Signal({
  from,
  to,
  color,
  width,
  line,
  flow,
  phase,
}: SignalProps & Record<"line" | "flow" | "phase", number>) {
  // Starts 30 pixels below the centre so that the line does not cross the source's body. The
  // dashes and the pulses share these ends, which keeps the pulses on the line.
  const ends = { x1: from.x, y1: from.y + 30, x2: to.x, y2: to.y }
  return (
    <>
      <line {...ends} {...BEAM} stroke={color} strokeWidth={width} opacity={line} />
      <Pulses {...ends} phase={phase} opacity={flow} />
    </>
  )
}

// The question

const PHONE = { x: 560, y: 515, h: 720 }
/**
 * On the right edge of the phone in PHONE: 560 + 360 / 2 = 740. It is not derived, so moving or
 * resizing the phone means adjusting this point, and the arrows in Hook too.
 */
const ANTENNA = { x: 740, y: 299 }
const SOURCES = [
  { x: 1100, y: 380, angle: -8 },
  { x: 1390, y: 340, angle: 0 },
  { x: 1680, y: 380, angle: 8 },
]

/**
 * Runs on three sentence beats: the question is written at s0, the sources and the first row come
 * at s1, and the last row and the arrows at s2.
 */
function Hook(props: SceneInput) {
  const { t, dur, start, at } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 3.6)
  const s2 = start(2, s1 + 3.2)
  // Each row starts 0.05 s before its beat and is in place 0.4 s after it. The middle one waits
  // for the word in `satCue`; if that is not spoken it comes at s1 + 1.4. With s1 = 3.9 the first
  // row moves from 3.85 to 4.3.
  const rowIn = [s1, at(txt(props, "satCue"), s1 + 1.4), s2].map(from => out3((t - from + 0.05) / 0.45))
  // The beams wait 0.3 s after s1, so the sources are mostly in place before anything flows from
  // them.
  const beams = sm((t - s1 - 0.3) / 0.5)
  const { frame, fonts } = props
  // Needed because the status bar's contents are placed in stage coordinates, not relative to the
  // phone.
  const { sx, sy } = phoneBox(PHONE.x, PHONE.y, PHONE.h)
  const offline = txt(props, "offline")
  // No more than three, because Row looks up MARKS by index and a fourth name would find no entry.
  const names = list(props, "rows").slice(0, 3)
  // One size for all names, set by the longest, so that the rows match. The room of 210 ends
  // before the notes, which start 230 to the right.
  const size = Math.min(...names.map(name => fit(name, 44, 210)))
  const bar = (
    <>
      <NoWifi x={sx + 46} y={sy + 0.036 * PHONE.h} s={20} />
      <Label x={sx + 80} y={sy + 0.05 * PHONE.h} text={offline} size={fit(offline, 28, 225)} color={ERR} />
    </>
  )
  // The dot travels from 0.08 to 0.08 + 0.75 = 0.83 of the route over the scene, the same place at
  // which Recap holds it. The divisor is at least 1, so a duration of zero does no harm.
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.1, 0.25)}>
      <Svg>
        {SOURCES.map(({ x, y, angle }, i) => {
          // The sources pop in 0.12 s apart, the first 0.1 s before s1. The size uses the
          // overshoot up to about 1.1, while the group's opacity is clamped.
          const k = outBack((t - s1 + 0.1 - 0.12 * i) / 0.5)
          const color = SAT_COLORS[i]
          return (
            <g key={color} opacity={clamp(k)}>
              <Signal
                {...{ from: { x, y }, to: ANTENNA, color }}
                width={2.5}
                line={0.55 * beams}
                flow={beams}
                phase={0.55 * t + 0.21 * i}
              />
              <Source glyph={txt(props, "glyph")} {...{ x, y, angle, color }} s={26 * k} frame={frame + 7 * i} />
            </g>
          )
        })}
        <MapPhone id="hk" {...PHONE} p={0.08 + 0.75 * clamp(t / Math.max(1, dur))} dot={15} frame={frame} bar={bar} />
        <g opacity={sm((t - s2 + 0.05) / 0.4)}>
          <Arrow x1={810} y1={470} x2={810} y2={590} color={SIGNAL} width={6} head={24} />
          <Arrow x1={860} y1={590} x2={860} y2={470} color={ERR} width={6} head={24} opacity={0.8} />
          <Cross x={860} y={530} r={21} />
        </g>
        {names.map((name, i) => (
          <Row key={i} {...{ i, name, size }} k={rowIn[i]} note={list(props, "rowNotes")[i] ?? ""} />
        ))}
      </Svg>
      <Question
        lines={list(props, "questionLines").slice(0, 3)}
        p={i => sm((t - s0 + 0.1 - 0.45 * i) / 0.9)}
        aside={sm((t - s1 + 0.7) / 0.8)}
      />
    </Stage>
  )
}

/**
 * In the order of the rows, which pick their entry by index. The last mark has the colour of the
 * downward arrow beside the phone, so the two read as one statement.
 */
const MARKS = [
  { mark: "✕", color: ERR },
  { mark: "✓", color: OK },
  { mark: "↓", color: SIGNAL },
]

/**
 * `k` is both opacity and position: the row slides in from 60 pixels to the right. The note may
 * take 490 from x = 1230, so it ends at 1720 and stays clear of the mark centred at 1772.
 */
function Row({ i, k, name, size, note }: { i: number; k: number; name: string; size: number; note: string }) {
  const { mark, color } = MARKS[i]
  // Rows at 540, 658 and 776; the boxes are 96 high, which leaves gaps of 22.
  const y = 540 + 118 * i
  return (
    <g opacity={k} transform={`translate(${60 * (1 - k)} 0)`}>
      <rect
        x={960}
        y={y - 50}
        width={860}
        height={96}
        rx={20}
        fill={PANEL}
        stroke={color}
        strokeOpacity={0.55}
        strokeWidth={2}
      />
      <Label x={1000} y={y + 13} text={name} size={size} />
      <Label x={1230} y={y + 12} text={note} size={fit(note, 40, 490)} color={MUTED} weight={600} />
      <Label x={1772} y={y + 16} text={mark} size={46} color={color} weight={800} anchor="middle" />
    </g>
  )
}

/**
 * `p` is a function of the line's index so that the caller can stagger the lines. `aside` goes
 * from 0, large, to 1, small and at the top.
 */
type QuestionProps = { lines: string[]; p: (i: number) => number; aside: number }

/** Stands large beside the phone, until it goes aside for the answer. */
function Question({ lines, p, aside }: QuestionProps) {
  const type: CSSProperties = { fontSize: 64, fontWeight: 800, lineHeight: 1.22, letterSpacing: 3, color: TEXT }
  // Here `fit` works on a scale, not a font size: at most 1.6, with the room given in ems of 64 +
  // 3 = 67 pixels. Nine full-width characters need 9 × 1.02 × 1.6 = 14.7 of the 14.8 available and
  // stay at 1.6; ten bring it down to about 1.45.
  const large = Math.min(...lines.map(line => fit(line, 1.6, 990 / 67)))
  // Shrinks by a transform, so the line layout stays as it is on the way. Scaling from the top
  // left corner makes `left` and `top` hold at each size, and at the end the text lines up with
  // the rows at x = 960.
  const place: CSSProperties = {
    position: "absolute",
    left: mix(850, 960, aside),
    top: mix(400, 74, aside),
    width: 900,
    transform: `scale(${mix(large, 1, aside)})`,
    transformOrigin: "0 0",
  }
  return (
    <div style={{ ...place, ...type }}>
      {lines.map((line, i) => (
        <div key={i} style={{ whiteSpace: "nowrap", color: i === lines.length - 1 ? "#9fd0ff" : undefined }}>
          <Reveal text={line} p={p(i)} />
        </div>
      ))}
    </div>
  )
}

// The title

function Title(props: SceneInput) {
  // Only the time and the duration are used: the title is timed from the start of the scene, not
  // by the narration.
  const { t, dur } = cues(props)
  // Writes the first title line and brings the picture from 0.6 to full opacity, so it is never
  // dark at the cut.
  const a = sm((t - 0.1) / 0.8)
  const cam = camera(16, 0)
  // The orbits reach 2.25 × 150 = 337.5 pixels from the centre, so they begin at about x = 1042,
  // to the right of the text, which is fitted to end near 930.
  const globe = { id: "tt", cx: 1380, cy: 540, r: 150, cam, spin: 14 * t }
  // Two satellites per plane, half a turn apart, moving 22 degrees a second. The offset of 37 per
  // plane keeps neighbouring orbits from running in step. The radius 2.25 must match the one given
  // to Constellation.
  const satellites = PLANES.flatMap((raan, i) =>
    [0, 1].map(j => ({
      ...project(orbitPoint(raan, 37 * i + 180 * j + 22 * t, 2.25), cam, globe.cx, globe.cy, globe.r),
      color: SAT_COLORS[i % 4],
    })),
  )
  const [title1, title2] = [txt(props, "title1"), txt(props, "title2")]
  // Both lines share the smaller size. Six full-width characters need 6 × 1.02 × 124 = 759 of the
  // 780 and keep 124; seven bring it down to about 109.
  const size = Math.min(...[title1, title2].map(line => fit(line, 124, 780)))
  const head: CSSProperties = {
    fontSize: size,
    fontWeight: 900,
    letterSpacing: 6,
    lineHeight: 1.12,
    whiteSpace: "nowrap",
  }
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.2, 0.3)}>
      <Svg style={{ opacity: mix(0.6, 1, a) }}>
        <Constellation
          {...{ globe, satellites }}
          radius={2.25}
          lines={{ opacity: 0.35, width: 2 }}
          behind={0.7}
          front={1}
        />
      </Svg>
      <div style={{ position: "absolute", left: 150, top: 270, width: 900, color: TEXT }}>
        <div style={{ ...head, textShadow: "0 0 40px rgba(62,230,176,.25)" }}>
          <Reveal text={title1} p={a} />
          <div style={{ color: "#9fd0ff" }}>
            <Reveal text={title2} p={sm((t - 0.35) / 0.8)} />
          </div>
        </div>
        <div
          style={{
            marginTop: 30,
            fontSize: fit(txt(props, "subtitle"), 46, 780),
            fontWeight: 700,
            letterSpacing: 4,
            color: SIGNAL,
            opacity: sm((t - 0.6) / 0.6),
          }}
        >
          {txt(props, "subtitle")}
        </div>
        <div style={{ marginTop: 22, fontSize: 28, letterSpacing: 2, color: MUTED, opacity: sm((t - 1.1) / 0.6) }}>
          {txt(props, "footnote")}
        </div>
      </div>
    </Stage>
  )
}

// The recap

const FOUR = [
  { x: 380, y: 360 },
  { x: 720, y: 270 },
  { x: 1200, y: 270 },
  { x: 1540, y: 360 },
]

/**
 * Has two beats: from s0 the tiles appear around the phone, and at s1 the picture dims behind the
 * closing words.
 */
function Recap(props: SceneInput) {
  const { t, dur, start } = cues(props)
  const s0 = start(0, 0.3)
  const s1 = start(1, s0 + 4)
  // Not tied to the narration. It counts as begun 0.15 s before the scene, so the first frame
  // already shows the picture at about 0.58 instead of an empty stage.
  const f = out3((t + 0.15) / 0.6)
  const close = sm((t - s1 + 0.05) / 0.5)
  // Falls to 0.18, not to 0: the picture stays as a faint ground beneath the closing words.
  const dim = 1 - 0.82 * close
  // The tiles follow 0.28 s apart, from 0.9 s after s0. The last one starts at s0 + 1.74, and the
  // note below uses the same value to arrive with it.
  const tileIn = (i: number) => out3((t - s0 - 0.9 - 0.28 * i) / 0.4)
  // Spans the full stage width so that the text centres itself; an explicit width is needed
  // because an absolute box would otherwise shrink to its content.
  const centred: CSSProperties = { position: "absolute", left: 0, width: W, textAlign: "center", whiteSpace: "nowrap" }
  const [closing, closingSub] = [txt(props, "closing"), txt(props, "closingSub")]
  // The signals end at y = 456, just inside the phone's top edge at 450. They are drawn before the
  // phone, which covers those last pixels.
  return (
    <Stage input={props} opacity={fadeEdges(t, dur, 0.2, 0.6)}>
      <Svg style={{ opacity: dim }}>
        {FOUR.map((from, i) => (
          <g key={i} opacity={f}>
            <Signal
              {...{ from, to: { x: 960, y: 456 }, color: SAT_COLORS[i] }}
              width={3}
              line={0.6}
              flow={1}
              phase={0.6 * t + 0.27 * i}
            />
            <Source glyph={txt(props, "glyph")} {...from} s={28} color={SAT_COLORS[i]} frame={props.frame + 5 * i} />
          </g>
        ))}
        <MapPhone id="rc" x={960} y={650} h={400} p={0.83} dot={11} frame={props.frame} />
        {list(props, "unknowns")
          .slice(0, 4)
          .map((name, i) => (
            <Tile key={i} i={i} k={tileIn(i)} name={name} />
          ))}
        <Label
          x={960}
          y={895}
          text={txt(props, "unknownNote")}
          size={34}
          color={MUTED}
          weight={600}
          anchor="middle"
          opacity={tileIn(3)}
        />
      </Svg>
      <div
        style={{ ...centred, top: 70, fontSize: 84, fontWeight: 900, letterSpacing: 4, color: TEXT, opacity: f * dim }}
      >
        {txt(props, "formula")}
      </div>
      <div style={{ ...centred, top: 360, color: TEXT, opacity: close }}>
        <div
          style={{
            fontSize: fit(closing, 140, 1500),
            fontWeight: 900,
            letterSpacing: 16,
            textShadow: "0 0 60px rgba(74,168,255,.45)",
          }}
        >
          <Reveal text={closing} p={sm((t - s1) / 0.9)} />
        </div>
        <div
          style={{ marginTop: 26, fontSize: 38, letterSpacing: 3, color: SIGNAL, opacity: sm((t - s1 - 0.9) / 0.6) }}
        >
          {closingSub}
        </div>
      </div>
    </Stage>
  )
}

/**
 * `i` picks both the place and the colour, so a tile matches the source with the same index. There
 * are four places, two on each side of the phone, hence the slice in Recap. Moving before scaling
 * lets the tile grow about its own centre.
 */
function Tile({ i, k, name }: { i: number; k: number; name: string }) {
  const color = SAT_COLORS[i]
  return (
    <g opacity={k} transform={`translate(${[490, 640, 1280, 1430][i]} 700) scale(${0.8 + 0.2 * k})`}>
      <rect x={-58} y={-58} width={116} height={116} rx={22} fill={PANEL} stroke={color} strokeWidth={3} />
      <Mono x={0} y={22} text={name} size={fit(name, 64, 96, true)} color={color} weight={800} anchor="middle" />
      <circle cx={46} cy={-46} r={18} fill={OK} />
      <path d="M38,-46L44,-40L55,-53" fill="none" stroke={BG} strokeWidth={5} strokeLinecap="round" />
    </g>
  )
}

/**
 * Hook is not listed because it is the fallback.
 */
const PARTS: Record<string, SceneComponent> = { title: Title, recap: Recap }

export default function GpsOpen(props: SceneInput) {
  // A missing or unknown `part` ends at Hook, so the scene draws something for any setting.
  const Part = PARTS[String(props.params.part)] ?? Hook
  return <Part {...props} />
}
