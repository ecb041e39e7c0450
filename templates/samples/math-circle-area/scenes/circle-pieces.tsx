// The derivation: a circle is cut into sectors, these close up to a figure, and more of them make it a rectangle.

export const meta = {
  title: "切开圆，拼成长方形",
  description:
    "把圆切成若干等份，两半错开拼在一起；份数从 8 翻倍到 64，边上的鼓包按 1 − cos(π/n) 算出来，越来越平，最后成了长方形。",
  params: {
    part: "这一幕讲哪一步：recall（半径和周长）、cut（切成 8 份再拼）、double（翻倍到 64 份）、rect（长和宽）",
    lowerColor: { label: "下半圆颜色", type: "color", default: "#1f9bc0", help: "每一幕都用同一个颜色" },
    centerLabel: { label: "圆心", type: "text", default: "圆心 O", maxLength: 8, group: "半径和周长" },
    radiusLabel: { label: "半径", type: "text", default: "半径 r", maxLength: 10, group: "半径和周长" },
    radiusCue: { label: "半径卡点词", type: "text", default: "画到边上", maxLength: 8, group: "半径和周长" },
    rollCue: { label: "滚动卡点词", type: "text", default: "滚一圈", maxLength: 8, group: "半径和周长" },
    circumference: {
      label: "周长公式",
      type: "text",
      default: "周长 C = 2πr",
      maxLength: 20,
      group: "半径和周长",
    },
    areaCue: { label: "面积卡点词", type: "text", default: "面积", maxLength: 8, group: "半径和周长" },
    areaLabel: { label: "面积问题", type: "text", default: "面积 S = ？", maxLength: 16, group: "半径和周长" },
    countUnit: { label: "量词", type: "text", default: "块", maxLength: 4, help: "跟在块数后面", group: "切开再拼" },
    shapeLabel: { label: "图形名", type: "text", default: "近似平行四边形", maxLength: 12, group: "切开再拼" },
    shapeCue: { label: "图形卡点词", type: "text", default: "平行四边形", maxLength: 10, group: "切开再拼" },
    bumpCue: { label: "鼓包卡点词", type: "text", default: "上下两条边", maxLength: 10, group: "切开再拼" },
    lensLabel: { label: "放大镜说明", type: "text", default: "上边放大 5 倍", maxLength: 16, group: "翻倍" },
    barsTitle: { label: "柱图标题", type: "text", default: "鼓包有多高", maxLength: 16, group: "翻倍" },
    quarter: { label: "比例", type: "text", default: "×¼", maxLength: 6, group: "翻倍" },
    quarterCue: { label: "比例卡点词", type: "text", default: "四分之一", maxLength: 8, group: "翻倍" },
    limitLabel: { label: "结论", type: "text", default: "切得越多，越像长方形", maxLength: 20, group: "长和宽" },
    widthLabel: { label: "宽", type: "text", default: "宽 = r", maxLength: 12, group: "长和宽" },
    halfLabel: { label: "周长的一半", type: "text", default: "周长的一半", maxLength: 10, group: "长和宽" },
    lengthLabel: { label: "长", type: "text", default: "长 = 2πr ÷ 2 = πr", maxLength: 24, group: "长和宽" },
    widthCue: { label: "宽卡点词", type: "text", default: "宽", maxLength: 6, group: "长和宽" },
    halfCue: { label: "两条边卡点词", type: "text", default: "上下两条边", maxLength: 10, group: "长和宽" },
    lengthCue: { label: "长卡点词", type: "text", default: "圆周率", maxLength: 8, group: "长和宽" },
  },
}

// kit
import { clamp, type SceneComponent, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Every coordinate below is in units of this picture, not in pixels of the frame; intoFrame does
 * the scaling once, at the root.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: halfway in time it has already come to 1 − 0.5³ = 0.875.
 * Values outside 0 to 1 are clamped, so callers can pass a raw quotient of seconds that has not
 * begun or is long over.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The two branches meet at a half, where 4 × 0.5³ and 1 − 1³ / 2 both give 0.5,
 * so there is no jump in the middle.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // Runs from −1 to 0. The cubic gives 1 − 2.5 + 1.5 = 0 at the start and 1 at the end, and peaks
  // at left = −0.4, with 1 − 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * A fade of 0 seconds is skipped instead of computed, since t / 0 would be NaN in the first frame.
 * Where both fades overlap in a short scene, the lower value counts.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // The lag is added to cues when no sentence carries word times. As soon as one sentence has
  // them, all cues are taken as they come.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // The fallback is returned without a lag of its own, because the scenes build it from start(),
    // which has already added one where a sentence exists. An empty phrase goes straight to the
    // fallback.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      // Compared with undefined and not tested for truth, so that a word spoken at second 0 still
      // counts as found.
      return spoken === undefined ? fallback : spoken + lag
    },
    start(i: number, fallback: number): number {
      // A narration with fewer sentences than the scene expects is no error: the missing ones take
      // their fallback second, and the scene runs on its built-in timing.
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // A text that was emptied on purpose stays empty; the default from meta steps in only for a
  // value that is no string. Cue words come through here too, and an empty one makes at() use its
  // fallback.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  const asked = String(input.params.part)
  // Object.hasOwn keeps inherited names such as "toString" from being taken for a part. A missing
  // param becomes the string "undefined", which is no key either, and so leads to the first part.
  // The capital letter is needed, as JSX takes a lower-case name for an HTML tag.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Some entries of meta.params, such as part, are plain strings; reading .default from a string
 * gives undefined, so they simply have no default.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default

// Colours

function rgba(color: string, alpha: number): string {
  // Only hex colours can take the alpha. A colour in another notation comes back unchanged, at the
  // opacity it already has.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

function channelsOf(color: string): number[] | undefined {
  // Takes three or six digits. Three are doubled first, so "#1f9" becomes "11ff99" and then 17,
  // 255, 153, while "#1f9bc0" gives 31, 155, 192. With anything else digits is undefined, and the
  // optional chaining carries that through to the result.
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio shows the whole picture and leaves bars on the other axis. A frame of 1080 ×
  // 1920 gives 0.5625: the picture is 607.5 high and starts 656.25 from the top.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The offsets in place are measured from the upper left corner, so the origin has to be there;
  // around the default centre the scaling would shift the picture a second time.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = {
  input: SceneInput
  color: string
  bg: string
  ground?: ReactNode
  opacity?: number
  children: ReactNode
}

/** The root of every scene. Its ground stays through the cuts; only what stands on it fades. */
function Stage({ input, color, bg, ground, opacity = 1, children }: StageProps) {
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

/**
 * One unit of the viewBox is one pixel of the unscaled picture, so that layers laid over each
 * other, like the paper and the figures, share their coordinates.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/** What the camera has in the middle of the picture, above the captions, and how near it is. */
type View = { x: number; y: number; zoom: number }

/**
 * Also the point of the picture onto which camera() brings the centre of every view. For this view
 * itself the transform comes out as no move and scale 1, so it shows the coordinates as they are
 * written.
 */
const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
function camera(t: number, first: View, ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]) {
  let { x, y, zoom } = first
  // Each way starts from wherever the ways before it have brought the camera, so one that begins
  // early bends the movement and does not make it jump. The ways must be listed in order of time,
  // because a finished one replaces all that came before it.
  for (const [at, view, seconds = 1.2] of ways) {
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  // For FIGURE, which is x 1180, y 510, zoom 1.3, this gives translate(960 − 1534, 460 − 663) =
  // translate(−574, −203): the view's centre lands on WHOLE's centre.
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  // Every fourth line is thicker. At a distance of 48, the 41 upright lines reach from 0 to
  // exactly 1920, and the 23 level ones to 1056.
  const width = (i: number) => (i % 4 ? 1 : 1.6)
  return (
    <Svg style={{ opacity }}>
      <g stroke={grid}>
        {Array.from({ length: 41 }, (_, i) => (
          <line key={i} x1={48 * i} x2={48 * i} y1={0} y2={H} strokeWidth={width(i)} />
        ))}
        {Array.from({ length: 23 }, (_, i) => (
          <line key={i} x1={0} x2={W} y1={48 * i} y2={48 * i} strokeWidth={width(i)} />
        ))}
      </g>
    </Svg>
  )
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // An estimate in units of the type size, made without measuring. "圆心 O" counts 1 + 1 + 0.56 +
  // 0.56 = 3.12, so a room of 160 allows a size up to 51 and leaves a 44 as it is. With no room
  // given the limit is infinite and the size stays.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

/**
 * The children have to be one plain string, since fitted() counts its characters to find the size.
 */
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

type MathLineProps = Omit<LabelProps, "spacing" | "halo"> & {
  /** Parts of the text that have a colour of their own. */
  colors?: readonly (readonly [part: RegExp, color: string])[]
}

/** A line of words and mathematics: Chinese in the scene's font, the rest with serifs, a single letter slanted. */
function MathLine({ children, size = 34, anchor = "start", weight = 500, room, colors, ...rest }: MathLineProps) {
  const { x, y, color, opacity } = rest
  // The three alternatives cover every character between them, so the runs put together give the
  // text again. "周长 C = 2πr" splits into "周长", " ", "C", " = 2π" and "r". An empty text has no
  // match, and the null turns into no runs.
  const runs =
    children.match(/[A-Za-z]+|[\p{Script=Han}，。：；？！、]+|[^A-Za-z\p{Script=Han}，。：；？！、]+/gu) ?? []
  const typeOf = (run: string) => {
    if (/^[\p{Script=Han}，。：；？！、]/u.test(run)) return { fontWeight: 700 }
    // The Greek π is not in A–Z, so it falls into the same run as digits and signs and stays
    // upright. A word of several letters stays upright too; a lone letter such as r is slanted as
    // a variable.
    return { fontFamily: SERIF, fontStyle: /^[A-Za-z]$/.test(run) ? "italic" : "normal", fontWeight: weight }
  }
  // The spaces are preserved because many runs begin or end with one, as " = 2π" does.
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      fontSize={fitted(size, children, room)}
      style={{ whiteSpace: "pre" }}
    >
      {runs.map((run, i) => (
        <tspan key={i} fill={colors?.find(([part]) => part.test(run))?.[1]} style={typeOf(run)}>
          {run}
        </tspan>
      ))}
    </text>
  )
}

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

/** A curly brace along a line. Drawn from left to right with side 1, it bulges downwards. */
function Brace({ x1, y1, x2, y2, color, p = 1, width = 5, side = 1 }: SpanProps & { side?: 1 | -1 }) {
  if (p <= 0.005) return null
  // The two ends must not coincide, as this length divides the direction.
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // The tip reaches 2d out, at most 36. A fifth of the length is the limit for short braces: the
  // four curves then take 4d out of 5d, so the straight parts between them never turn negative.
  const d = Math.min(18, length / 5)
  const point = (along: number, off: number) => {
    // The offset is at right angles to the line, which means that the order of the ends decides
    // the side as well. Rect draws one brace from bottom to top with side −1, and it bulges to the
    // left, away from the rectangle.
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * The const assertion keeps "round" a literal type; widened to string, it would not fit the SVG
 * attributes that these props are spread into.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })
// end of kit

// kit sectors.tsx
type Pal = Record<"bg" | "text" | "upper" | "lower" | "muted" | "grid", string>

/** The upper half of the circle and its edge have the work's accent, the lower half a colour of its own. */
function pal({ theme, params }: SceneInput): Pal {
  const { background, text, accent, muted } = theme
  // The same colour is the default of lowerColor in meta, so the two have to be changed together.
  const lower = typeof params.lowerColor === "string" ? params.lowerColor : "#1f9bc0"
  return { bg: background, text, upper: accent, lower, muted, grid: rgba(muted, 0.12) }
}

type FrameProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; children: ReactNode }

/** The squared paper stays through the whole film. */
function Frame({ input, fadeIn = 0, fadeOut = 0, children }: FrameProps) {
  const c = pal(input)
  // The fades are 0 unless a scene asks for them. Double asks for none and Cut only for one at its
  // start, so the figure goes from Cut to Double and on to Rect at full opacity.
  const [t, dur] = [input.frame / input.fps, input.durationInFrames / input.fps]
  return (
    <Stage
      input={input}
      color={c.text}
      bg={c.bg}
      ground={<Paper grid={c.grid} opacity={0.9} />}
      opacity={fadeEdges(t, dur, fadeIn, fadeOut)}
    >
      {children}
    </Stage>
  )
}

// Where a sector stands. Piece 0 lies above the leftward direction, and the numbers run clockwise over the top.

/** The place of its tip, and the direction of its middle line in radians: 0 is right, π/2 is down. */
type Pose = { x: number; y: number; rot: number }

const TAU = 2 * Math.PI

/**
 * The added half puts the direction in the middle of the sector. Of 8 pieces, piece 0 points to
 * −157.5° and piece 7 to 157.5°. The first half of the numbers has negative angles, which lie
 * above the centre because y grows downwards.
 */
const circlePose = (i: number, n: number, cx: number, cy: number): Pose => ({
  x: cx,
  y: cy,
  rot: -Math.PI + ((i + 0.5) * TAU) / n,
})

/** A piece's place in its row of the figure, counted from the left. */
const placeInRow = (i: number, n: number) => (i < n / 2 ? i : n - 1 - i)

/** In the figure around `xc` whose upper arcs reach up to `top`. With a `gap`, the lower row has not yet closed up. */
function rowPose(i: number, n: number, R: number, xc: number, top: number, gap = 0): Pose {
  const { chord, height, left } = rowBox(n, R, xc)
  // Clockwise numbers run from right to left along the bottom of the circle, so the lower half is
  // counted backwards: of 8 pieces, 4 to 7 get the places 3 to 0. This needs an even n.
  const at = placeInRow(i, n)
  // Upper pieces point upwards with their tips on the line top + R, so their arcs touch top. The
  // gap is not applied to them.
  if (i < n / 2) return { x: left + (at + 0.5) * chord, y: top + R, rot: -Math.PI / 2 }
  // Lower pieces hang with their tips at the height of the upper chords, half a chord further
  // right, exactly in the notches between the upper ones. With gap 0 their chords then lie on the
  // line of the upper tips.
  return { x: left + (at + 1) * chord, y: top + R - height + gap, rot: Math.PI / 2 }
}

/** Measures of the figure: a sector's chord, its height up to the chord, and the figure's left end. */
function rowBox(n: number, R: number, xc: number) {
  // With n = 8 and R = 300 the chord is 229.6 and the height 277.2. The figure is 4.5 chords wide,
  // four for a row and a half for the shift of the lower row, so around 1290 it begins at 773.4.
  const chord = 2 * R * Math.sin(Math.PI / n)
  return { chord, height: R * Math.cos(Math.PI / n), left: xc - (n / 2 + 0.5) * (chord / 2) }
}

/** On the way from one pose to the other, picked up by as much as `lift`. */
function lerpPose(a: Pose, b: Pose, p: number, lift = 0): Pose {
  // Clamped by inOut, so p can be a raw time before or after the move. The lift follows a sine
  // that is 0 at both ends, so a piece lands exactly on its pose. Angles are mixed directly: from
  // circle to row each piece turns by less than 90°, and none takes the long way round.
  const q = inOut(p)
  return { x: mix(a.x, b.x, q), y: mix(a.y, b.y, q) - lift * Math.sin(Math.PI * q), rot: mix(a.rot, b.rot, q) }
}

/** Moved outwards along its middle line. */
const pulled = ({ x, y, rot }: Pose, by: number): Pose => ({
  x: x + Math.cos(rot) * by,
  y: y + Math.sin(rot) * by,
  rot,
})

/** How far an arc rises above its chord, as a share of the radius. */
const bump = (n: number) => 1 - Math.cos(Math.PI / n)

/**
 * The rotation is applied first, about the tip at 0 0, and then the move. In the other order a
 * piece would swing around the corner of the picture.
 */
const poseT = ({ x, y, rot }: Pose) =>
  `translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${((rot * 360) / TAU).toFixed(3)})`

// Drawn with the tip at 0 and the middle line to the right

function arcD(R: number, n: number): string {
  const [x, y] = [R * Math.cos(Math.PI / n), R * Math.sin(Math.PI / n)].map(v => v.toFixed(3))
  // Runs clockwise from the upper corner to the lower one, through the point (R, 0). For R = 300
  // and n = 8 it goes from 277.164 −114.805 to 277.164 114.805. The minus sign stands in the
  // template because toFixed has already made y a string.
  return `M${x} -${y}A${R} ${R} 0 0 1 ${x} ${y}`
}

const sectorD = (R: number, n: number) => `${arcD(R, n)}L0 0Z`

type PiecesProps = {
  /**
   * Must be even and match the number of poses, since the halves, the colours and the shape of a
   * sector are all derived from it.
   */
  n: number
  R: number
  /**
   * In the order of the piece numbers, because the index alone decides the colour and the shade.
   */
  poses: readonly Pose[]
  c: Pal
  /** How visible the cuts between the pieces are. */
  seam?: number
  arc?: number
  opacity?: number
  /**
   * The lens enlarges its content five times and passes 1/5 here, so that its lines look as thick
   * as those outside.
   */
  strokeScale?: number
  fillAlpha?: number
}

function Pieces({ n, R, poses, c, seam = 1, arc = 1, opacity = 1, strokeScale = 1, fillAlpha = 1 }: PiecesProps) {
  // The arc is drawn once more as a path of its own: the sector's outline has the background's
  // colour all the way round, and would otherwise cover the rim.
  const [sector, rim] = [sectorD(R, n), arcD(R, n)]
  // Narrower pieces get thinner seams, or the seams would eat up the colour: 2 for 8 pieces, 1 for
  // 16, and the lower limit of 0.6 for 32 and 64.
  const seamWidth = clamp(16 / n, 0.6, 2.2) * strokeScale
  return (
    <g opacity={opacity}>
      {poses.map((pose, i) => {
        const color = i < n / 2 ? c.upper : c.lower
        // Neighbours in a row get different shades, so they can be told apart even where the seams
        // are thin. In the circle the pieces next to each other at the far left and right share a
        // shade, but there the colour changes.
        const shade = placeInRow(i, n) % 2 ? 0.62 : 0.82
        return (
          <g key={i} transform={poseT(pose)}>
            <path
              d={sector}
              fill={rgba(color, shade * fillAlpha)}
              stroke={c.bg}
              strokeWidth={seamWidth}
              strokeOpacity={seam}
              strokeLinejoin="round"
            />
            <path d={rim} {...stroked(color, 3.2 * strokeScale)} strokeOpacity={arc} />
          </g>
        )
      })}
    </g>
  )
}

type CutLinesProps = {
  cx: number
  cy: number
  R: number
  n: number
  /** The cuts to draw, one after another: cut k lies before piece k. */
  which: readonly number[]
  /**
   * Progress of the whole series. It may be below 0 or above 1, as each line clamps its own share.
   */
  p: number
  color: string
  width?: number
}

function CutLines({ cx, cy, R, n, which, p, color, width = 3 }: CutLinesProps) {
  return (
    <g {...stroked(color, width)} opacity={0.95}>
      {which.map((k, place) => {
        // Each line starts 0.35 of a line's time after the one before. With 8 cuts the factor is
        // 3.8: the first is complete at p = 0.26, and the last runs from about 0.64 to 0.91, so
        // all are done before p reaches 1. They end 10 beyond the rim.
        const length = (R + 10) * out3(p * (which.length * 0.35 + 1) - place * 0.35)
        // A line of no length would still show its round caps, as a dot in the centre.
        if (length <= 0) return null
        // The angle of circlePose without the half sector, which is the edge where piece k begins.
        // Cut 0 points to the left, and cut n / 2 to the right.
        const a = -Math.PI + (k * TAU) / n
        return <line key={k} x1={cx} y1={cy} x2={cx + Math.cos(a) * length} y2={cy + Math.sin(a) * length} />
      })}
    </g>
  )
}
// end of kit

/** The circle on the left, and the figure around `xc` whose upper arcs reach up to `top`. */
const G = { cx: 410, cy: 480, R: 300, xc: 1290, top: 330 }
/**
 * Each count has to be twice the one before it, as Double draws only the cuts that halve the old
 * pieces. The index is shared with Double's times and with the bars.
 */
const STEPS = [8, 16, 32, 64]

/** The figure alone, as the doubling leaves it to the rectangle. */
const FIGURE: View = { x: G.xc - 110, y: G.top + G.R / 2 + 30, zoom: 1.3 }

export default function CirclePieces(props: SceneInput) {
  // The order counts: recall is first and is therefore what Part shows for an unknown part.
  return <Part input={props} parts={{ recall: Recall, cut: Cut, double: Double, rect: Rect }} />
}

const circlePoses = (n: number) => Array.from({ length: n }, (_, i) => circlePose(i, n, G.cx, G.cy))
const rowPoses = (n: number) => Array.from({ length: n }, (_, i) => rowPose(i, n, G.R, G.xc, G.top))

// The radius, and the circumference that the rolling circle leaves behind

function Recall(props: SceneInput) {
  const { t, at, start } = cues(props)
  const c = pal(props)
  // Smaller than G.R, because the circumference has to fit into the picture when laid out: 2π ×
  // 210 is 1319.5 and ends at x = 1619.5, while 300 would need 1885.
  const R = 210
  const cy = 400
  const base = cy + R
  const x0 = 300
  const x1 = x0 + TAU * R

  const draw = out3((t - 0.1) / 1.1)
  const radiusAt = at(txt(props, "radiusCue"), start(0, 0.2) + 1.6)
  const radius = sm((t - radiusAt + 0.1) / 0.6)
  // The max keeps the order of the steps even if the words come closer together or in another
  // order. The radius is complete 0.5 s after radiusAt, which is the earliest moment at which the
  // circle can set off for its starting place.
  const rollAt = Math.max(radiusAt + 1.4, at(txt(props, "rollCue"), start(1, 4.5) + 0.5))
  // The slide from the middle to x0 takes 0.8 s and ends 0.1 s before the rolling starts, so the
  // two movements do not mix.
  const home = mix(W / 2, x0, inOut((t - rollAt + 0.9) / 0.8))
  const ground = sm((t - rollAt + 0.9) / 0.6)
  const roll = inOut((t - rollAt) / 2.6)
  // Starts 0.2 s before the rolling ends. By then the easing has covered more than 99 % of the
  // way, so the end mark and the brace meet a circle that is practically at rest.
  const measured = sm((t - rollAt - 2.4) / 0.6)
  const areaAt = Math.max(rollAt + 2.8, at(txt(props, "areaCue"), start(2, 9) + 1))
  const filled = sm((t - areaAt) / 0.9)

  // The place and the angle come from the same roll value, so the circle does not slip: the line
  // on the ground grows by exactly the arc that has touched it. Easing only one of them would
  // break this.
  const x = home + (x1 - x0) * roll
  // The marked point starts at the bottom, on x0. After a quarter turn it is at the left, at (x −
  // R, cy), and after a full one it is back on the ground at x1, where the measured line ends.
  const turned = TAU * roll
  return (
    <Frame input={props} fadeIn={0.25} fadeOut={0.35}>
      <Svg>
        <g
          transform={camera(
            t,
            { x: home, y: 420, zoom: 1.4 },
            [rollAt - 1, WHOLE],
            [areaAt - 0.8, { x: 1045, y: 445, zoom: 1.15 }],
          )}
        >
          <line
            x1={x0 - 60}
            x2={x1 + 60}
            y1={base}
            y2={base}
            stroke={c.muted}
            strokeWidth={2}
            opacity={0.45 * ground}
          />
          {roll > 0.002 && <path d={`M${x0} ${base}H${x}`} {...stroked(c.upper, 9)} />}
          <g opacity={measured}>
            <path d={`M${x0} ${base - 16}v32M${x1} ${base - 16}v32`} {...stroked(c.upper, 4)} />
            <Brace x1={x0} y1={base + 30} x2={x1} y2={base + 30} p={measured} color={c.upper} width={4} />
            <MathLine x={(x0 + x1) / 2} y={base + 150} size={72} anchor="middle" color={c.text}>
              {txt(props, "circumference")}
            </MathLine>
          </g>
          <g transform={`translate(${x} ${cy}) rotate(${360 * roll})`}>
            <circle r={R} fill={rgba(c.upper, 0.3 * filled)} />
            <path
              d={`M0 ${R}A${R} ${R} 0 0 1 0 ${-R}A${R} ${R} 0 0 1 0 ${R}`}
              {...stroked(c.text, 6)}
              {...drawn(draw)}
            />
            <circle r={8} fill={c.text} opacity={draw} />
            {radius > 0 && <path d={`M0 0H${R * radius}`} {...stroked(c.lower, 8)} />}
          </g>
          <circle cx={x - R * Math.sin(turned)} cy={cy + R * Math.cos(turned)} r={12} fill={c.upper} opacity={draw} />
          <g opacity={1 - sm((t - rollAt + 0.9) / 0.4)}>
            <Label x={home - 24} y={cy - 26} size={44} anchor="end" color={c.muted} opacity={draw} room={R - 50}>
              {txt(props, "centerLabel")}
            </Label>
            <MathLine x={home + R + 40} y={cy + 20} size={60} color={c.lower} opacity={radius}>
              {txt(props, "radiusLabel")}
            </MathLine>
          </g>
          <MathLine x={x1} y={cy - R - 44} size={68} anchor="middle" color={c.text} opacity={filled} room={560}>
            {txt(props, "areaLabel")}
          </MathLine>
        </g>
      </Svg>
    </Frame>
  )
}

// Eight pieces

function Cut(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const c = pal(props)
  const n = 8
  const { cx, cy, R, xc, top } = G
  const [cutAt, rowsAt, closeAt, seenAt, edgesAt] = [0.2, 3.2, 7.5, 10, 12].map((fallback, i) => start(i, fallback))
  // Drives three things at once: the cut lines, the visibility of the seams, and the 8 units by
  // which the pieces move outwards.
  const cut = clamp((t - cutAt - 0.7) / 1.4)
  const shapeAt = at(txt(props, "shapeCue"), seenAt + 0.4)
  // The arcs light up at least 0.8 s after the parallelogram, which is the time that its outline
  // takes to appear, however early the word is spoken.
  const bumpAt = Math.max(shapeAt + 0.8, at(txt(props, "bumpCue"), edgesAt + 1.2))

  const poses = circlePoses(n).map((whole, i) => {
    const place = placeInRow(i, n)
    const isLower = i >= n / 2
    // The pieces leave from left to right, 0.14 s apart, and each lower one 0.25 s after the upper
    // one of its place. The last lower piece, place 3, starts 0.5 + 0.42 + 0.25 = 1.17 s after
    // rowsAt and lands at 2.47.
    const first = (t - rowsAt - 0.5 - 0.14 * place - (isLower ? 0.25 : 0)) / 1.3
    // The gap of 130 only changes the lower row, so the upper pieces are already at their final
    // place after this move.
    const apart = lerpPose(pulled(whole, 8 * cut), rowPose(i, n, R, xc, top, 130), first, 60)
    // The closing move starts from the pose of this very moment, not from a fixed one. Should the
    // sentence come before a piece has landed, the two moves blend and nothing jumps.
    return isLower ? lerpPose(apart, rowPose(i, n, R, xc, top), (t - closeAt - 0.25 - 0.1 * place) / 0.9) : apart
  })

  const away = sm((t - rowsAt - 0.3) / 0.6)
  const shape = sm((t - shapeAt) / 0.8)
  // The camera is back at WHOLE 0.1 s before the end, and by the last moment the flash and the
  // dashed shape are gone. What remains is the closed figure, the count and the circle's outline,
  // which is the picture that Double opens with.
  const leaving = sm((dur - t) / 0.4)
  const { chord, height, left } = rowBox(n, R, xc)
  // The corners lie on the chords and not on the arcs, so the bumps stick out by 300 × (1 − cos
  // 22.5°) = 22.8 above and below. The factors 4 and 4.5 are n / 2 and n / 2 + 0.5 for eight
  // pieces and have to follow a change of n.
  const corners = [
    [left, top + R - height],
    [left + 4 * chord, top + R - height],
    [left + 4.5 * chord, top + R],
    [left + 0.5 * chord, top + R],
  ]
  // The first entry is the view to begin with, the others are ways in order of time. The const
  // assertion makes this a tuple, which is what lets it be spread into camera's parameters.
  const shots = [
    { x: cx, y: cy - 40, zoom: 1.12 },
    [rowsAt - 0.2, WHOLE],
    [seenAt - 0.6, { x: xc, y: top + R / 2 + 30, zoom: 1.35 }],
    [bumpAt + 0.9, { x: xc, y: top + R / 2, zoom: 1.7 }],
    [dur - 1.3, WHOLE],
  ] as const
  // Pulses between 0.55 and 1, about once a second, after a soft start. Before bumpAt the first
  // factor is 0, so the sine does not show.
  const flash = sm((t - bumpAt) / 0.3) * (0.775 + 0.225 * Math.sin(6 * (t - bumpAt)))
  return (
    <Frame input={props} fadeIn={0.25}>
      <Svg>
        <g transform={camera(t, ...shots)}>
          <Pieces n={n} R={R} poses={poses} c={c} seam={cut} />
          <g opacity={1 - sm((t - rowsAt - 0.3) / 0.5)}>
            <CutLines {...{ cx, cy, R, n }} which={[0, 4, 2, 6, 1, 5, 3, 7]} p={cut} color={c.text} />
          </g>
          <Outline c={c} opacity={away * (1 - win(t, seenAt - 0.6, dur - 1.3, 0.6))} />
          <g opacity={flash * leaving}>
            {poses.map((pose, i) => (
              <path key={i} d={arcD(R, n)} transform={poseT(pose)} {...stroked(c.text, 7)} />
            ))}
          </g>
          <g opacity={shape * leaving}>
            <path
              d={`M${corners.join("L")}Z`}
              fill="none"
              stroke={c.text}
              strokeWidth={3}
              pathLength={1000}
              strokeDasharray="14 12"
              strokeDashoffset={300 * (1 - shape)}
            />
            <Label
              x={xc}
              y={top + R + 110}
              size={46}
              anchor="middle"
              color={c.text}
              opacity={1 - sm((t - bumpAt - 0.5) / 0.4)}
            >
              {txt(props, "shapeLabel")}
            </Label>
          </g>
          <Count n={n} unit={txt(props, "countUnit")} c={c} opacity={sm((t - cutAt - 0.6) / 0.4)} />
        </g>
      </Svg>
    </Frame>
  )
}

/** The place that the circle has left. */
function Outline({ c, opacity = 1 }: { c: Pal; opacity?: number }) {
  const line = { fill: "none", stroke: c.text, strokeWidth: 2, strokeDasharray: "6 8" }
  return <circle cx={G.cx} cy={G.cy} r={G.R} {...line} opacity={0.35 * opacity} />
}

function Count({
  n,
  unit,
  c,
  opacity = 1,
  pop = 1,
}: {
  n: number
  unit: string
  c: Pal
  opacity?: number
  pop?: number
}) {
  // Moved first and scaled second, so the number grows around its own place. With back() as pop it
  // goes from 0.85 up to 1.012 and settles at 1.
  return (
    <g transform={`translate(${G.cx} 140) scale(${0.85 + 0.15 * pop})`} opacity={opacity}>
      <text textAnchor="middle" fill={c.text} fontSize={104} fontWeight={700} fontFamily={SERIF}>
        {n}
        <tspan dx={10} fill={c.muted} fontSize={44} fontFamily="inherit">
          {unit}
        </tspan>
      </text>
    </g>
  )
}

// 16, 32 and 64 pieces

const LENS = { x: 1660, y: 165, r: 120, zoom: 5 }
/**
 * The left end of the first bar and the line on which all of them stand. The length 652 of that
 * line in Bumps is 3 × 174 + 110 with 10 over at each end, and has to follow a change of width,
 * step or number of bars.
 */
const BARS = { x: 1010, y: 860, width: 110, step: 174 }
const LENS_VIEW: View = { x: 1296, y: 330, zoom: 1.4 }
const BARS_VIEW: View = { x: 1260, y: 600, zoom: 1.35 }

function Double(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const c = pal(props)
  // When each count of STEPS begins, by the same index. The first figure is there from the start;
  // the sentences 1 to 3 each bring a doubling.
  const times = [0, start(1, 3), start(2, 6.5), start(3, 10)]
  // The latest doubling that has begun. The test for index 0 makes sure that one is found, so the
  // index is never −1.
  const step = times.findLastIndex((from, i) => i === 0 || t >= from)
  const n = STEPS[step]
  const from = times[step]

  // The last piece lands less than 1.55 s after the doubling: at most 0.9 s of delay and 0.65 s of
  // flight. The rest is a pause in which the figure can be seen.
  const settled = step ? from + 1.85 : start(0, 0.2) + 0.3
  const next = times[step + 1]
  // The pieces fly back into the circle in the 0.8 s that end 0.1 s before the next doubling, so
  // the change of n happens while they form a full circle and is seen only as new cuts. This needs
  // doublings at least 1.85 + 0.9 = 2.75 s apart. After the last one the figure stays.
  const home = next === undefined ? 0 : clamp((t - Math.max(settled, next - 0.9)) / 0.8)
  const poses = circlePoses(n).map((whole, i) => {
    const place = placeInRow(i, n)
    // The first 0.35 s belong to the cut lines. The delay from left to right depends on the share
    // of the row and not on the number, so 64 pieces take no longer than 16: place 16 of 32 waits
    // 0.35 + 0.225 = 0.575 s, and a lower piece 0.1 s more.
    const late = 0.35 + (place / (n / 2)) * 0.45 + (i < n / 2 ? 0 : 0.1)
    const laid = lerpPose(whole, rowPose(i, n, G.R, G.xc, G.top), step ? (t - from - late) / 0.65 : 1, 50)
    return lerpPose(laid, whole, home, 30)
  })

  // The last figure stays to be compared with the next.
  const isCurrent = home > 0 || step === 0
  const shade = {
    n: isCurrent ? n : STEPS[step - 1],
    opacity: isCurrent ? sm(home / 0.4) : 1 - sm((t - from - 0.35) / 0.7),
  }
  // Built twice in each frame, for the picture and for the lens, so the lens shows the same moment
  // of the same movement.
  const pieces = (strokeScale: number) => (
    <>
      {shade.opacity > 0.01 && (
        <Pieces {...shade} R={G.R} poses={rowPoses(shade.n)} c={c} {...{ strokeScale, fillAlpha: 0.22, arc: 0.45 }} />
      )}
      <Pieces n={n} R={G.R} poses={poses} c={c} strokeScale={strokeScale} />
    </>
  )
  // The odd cuts are the new ones. Cut 2i of n pieces has the angle of cut i of n / 2 and was
  // there before; for 16 pieces, 1, 3 and so on up to 15 remain.
  const halving = Array.from({ length: n / 2 }, (_, i) => 2 * i + 1)
  // Takes away the lens, the bars and the count before the end, when the camera also arrives at
  // FIGURE. Rect begins with this view and the same 64 pieces.
  const leaving = sm((dur - t) / 0.3)
  // Late enough for the 64 pieces to have landed, since the last of them needs less than 1.55 s.
  const lensAt = times[3] + 1.8
  const barsAt = start(4, 13)
  return (
    <Frame input={props}>
      <Svg>
        <g transform={camera(t, WHOLE, [lensAt, LENS_VIEW], [barsAt, BARS_VIEW], [dur - 1.2, FIGURE])}>
          <Outline c={c} opacity={1 - sm((t - lensAt) / 0.6)} />
          {pieces(1)}
          {step > 0 && (
            <g opacity={Math.max(1 - clamp((t - from - 0.35) / 0.4), home)}>
              <CutLines
                cx={G.cx}
                cy={G.cy}
                R={G.R}
                n={n}
                which={halving}
                p={(t - from + 0.05) / 0.55}
                color={c.text}
                width={2.2}
              />
            </g>
          )}
          <g opacity={leaving}>
            <Lens c={c} label={txt(props, "lensLabel")} opacity={win(t, 0.3, barsAt, 0.6)}>
              {pieces(1 / LENS.zoom)}
            </Lens>
            {/* Not while the camera passes over it. */}
            <g opacity={1 - win(t, lensAt, barsAt + 0.7, 0.4)}>
              <Bumps input={props} n={n} c={c} times={times} quarterAt={at(txt(props, "quarterCue"), barsAt + 1.6)} />
            </g>
          </g>
          <Count
            n={n}
            unit={txt(props, "countUnit")}
            c={c}
            pop={step ? back((t - from) / 0.45) : 1}
            opacity={leaving}
          />
        </g>
      </Svg>
    </Frame>
  )
}

type LensProps = { c: Pal; label: string; opacity: number; children: ReactNode }

/** Looks at a stretch of the figure's upper edge. */
function Lens({ c, label, opacity, children }: LensProps) {
  const { x, y, r, zoom } = LENS
  // This point of the figure appears in the middle of the lens, and the small circle around it has
  // a radius of 120 / 5 = 24, the stretch that is really seen. It lies 8 below the top of the
  // arcs, so the dashed line in the lens, 8 × 5 = 40 above its middle, marks the height that they
  // touch.
  const focus = { x: G.xc - 40, y: G.top + 8 }
  const rim = { fill: "none", stroke: c.text }
  // The id of the clip path holds for the whole document, so a second Lens on the same page would
  // need another one.
  return (
    <g opacity={opacity}>
      <path
        d={`M${focus.x} ${focus.y}L${x - 0.72 * r} ${y + 0.7 * r}`}
        {...rim}
        strokeWidth={2}
        strokeDasharray="5 6"
        opacity={0.4}
      />
      <circle cx={focus.x} cy={focus.y} r={r / zoom} {...rim} strokeWidth={2} opacity={0.7} />
      <clipPath id="lens">
        <circle cx={x} cy={y} r={r} />
      </clipPath>
      <circle cx={x} cy={y} r={r} fill={c.bg} />
      <g clipPath="url(#lens)">
        <g transform={`translate(${x} ${y}) scale(${zoom}) translate(${-focus.x} ${-focus.y})`}>{children}</g>
        <path
          d={`M${x - r} ${y - 8 * zoom}h${2 * r}`}
          {...rim}
          strokeWidth={1.5}
          strokeDasharray="4 5"
          opacity={0.55}
        />
      </g>
      <circle cx={x} cy={y} r={r} {...rim} strokeWidth={4} />
      <Label x={x - r - 24} y={y + 12} size={34} anchor="end" color={c.muted}>
        {label}
      </Label>
    </g>
  )
}

type BumpsProps = { input: SceneInput; n: number; c: Pal; times: readonly number[]; quarterAt: number }

/** How high the arcs rise above their chords, as a share of the radius. */
function Bumps({ input, n, c, times, quarterAt }: BumpsProps) {
  const t = input.frame / input.fps
  // Each bar waits 1.1 s after its doubling, when the pieces are landing; the first has no
  // doubling and comes at 0.2 s.
  const appear = (i: number) => sm((t - (i ? times[i] + 1.1 : 0.2)) / 0.5)
  const { x, y, width, step } = BARS
  return (
    <g textAnchor="middle" fontFamily={SERIF}>
      <g opacity={appear(0)} fontFamily={input.fonts.text}>
        <Label x={x - 50} y={y - 40} size={36} anchor="end" color={c.muted} room={420}>
          {txt(input, "barsTitle")}
        </Label>
        <path d={`M${x - 10} ${y}h652`} stroke={c.muted} strokeWidth={2} opacity={0.5} />
      </g>
      {STEPS.map((count, i) => {
        // For the four counts this is about 0.076, 0.019, 0.0048 and 0.0012, nearly a quarter each
        // time. Values below 0.01 are printed with a fourth decimal, as three would round them to
        // 0.005 and 0.001 and hide the ratio.
        const value = bump(count)
        // Scaled so that 8 pieces give 120; the others come to about 30.3, 7.6 and 1.9. The lower
        // limit of 1.5 would keep a still smaller bar visible.
        const height = Math.max(1.5, (value / bump(STEPS[0])) * 120) * out3(appear(i))
        const middle = x + step * i + width / 2
        return (
          <g key={count} opacity={appear(i)}>
            <rect
              x={x + step * i}
              y={y - height}
              width={width}
              height={height}
              rx={3}
              fill={rgba(c.upper, count === n ? 1 : 0.45)}
            />
            <text x={middle} y={y - height - 12} fontSize={32} fill={c.text}>
              {value.toFixed(value < 0.01 ? 4 : 3)} <tspan fontStyle="italic">r</tspan>
            </text>
            <text x={middle} y={y + 34} fontSize={32} fontWeight={700} fill={count === n ? c.text : c.muted}>
              {count}
            </text>
            {i > 0 && (
              <text
                x={x + step * i - 26}
                y={y - 80}
                fontSize={34}
                fontWeight={700}
                fill={c.lower}
                opacity={sm((t - quarterAt - 0.35 * (i - 1)) / 0.4)}
              >
                {txt(input, "quarter")}
              </text>
            )}
          </g>
        )
      })}
    </g>
  )
}

// The rectangle and its sides

function Rect(props: SceneInput) {
  const { t, at, start } = cues(props)
  const c = pal(props)
  const { xc, top, R } = G
  // Half the circumference, 942.5 for R = 300. The 32 upper chords of the 64 pieces add up to
  // 942.1, which is why the rectangle can be laid over the figure without a visible change of
  // length.
  const length = Math.PI * R
  const [left, right, bottom] = [xc - length / 2, xc + length / 2, top + R]

  const [meltAt, second, third, fourth] = [0.2, 4, 7, 10].map((fallback, i) => start(i, fallback))
  const melted = inOut((t - meltAt - 0.8) / 1.8)
  // Each cue waits for the one before it, whatever the order of the words: the width for the
  // melting to be under way, the two long sides for the width, and the length for the sides.
  const widthAt = Math.max(meltAt + 1.5, at(txt(props, "widthCue"), second + 0.3))
  const halfAt = Math.max(widthAt + 0.8, at(txt(props, "halfCue"), third))
  const lengthAt = Math.max(halfAt + 1, at(txt(props, "lengthCue"), fourth + 1))
  const width = sm((t - widthAt) / 0.7)
  const half = sm((t - halfAt) / 0.7)
  const long = sm((t - lengthAt) / 0.8)
  // The line width swings between 8.6 and 11. Before halfAt the group around the lines has opacity
  // 0, so the swing is not seen.
  const edge = 8 + 3 * (0.6 + 0.4 * Math.sin(5 * (t - halfAt)))
  return (
    <Frame input={props} fadeOut={0.3}>
      <Svg>
        <g transform={camera(t, FIGURE, [halfAt - 1, { x: 830, y: 448, zoom: 0.95 }])}>
          <Pieces n={64} R={R} poses={rowPoses(64)} c={c} opacity={1 - 0.75 * melted} />
          <rect
            x={left}
            y={top}
            width={length}
            height={R}
            fill={rgba(c.upper, 0.3 * melted)}
            stroke={c.text}
            strokeOpacity={0.85 * melted}
            strokeWidth={3}
          />
          <g opacity={width}>
            <path d={`M${left} ${top}V${bottom}`} {...stroked(c.text, 7)} />
            <Brace x1={left - 22} y1={bottom} x2={left - 22} y2={top} side={-1} p={width} color={c.text} width={4} />
            <MathLine x={left - 80} y={top + 170} size={62} anchor="end" color={c.text} room={260}>
              {txt(props, "widthLabel")}
            </MathLine>
          </g>
          <g opacity={half}>
            <path d={`M${left} ${top}H${right}`} {...stroked(c.upper, edge)} />
            <path d={`M${left} ${bottom}H${right}`} {...stroked(c.lower, edge)} />
            <Label x={xc} y={top - 32} size={48} anchor="middle" color={c.upper} opacity={1 - sm((t - lengthAt) / 0.3)}>
              {txt(props, "halfLabel")}
            </Label>
            <Label x={xc} y={bottom + 68} size={48} anchor="middle" color={c.lower}>
              {txt(props, "halfLabel")}
            </Label>
            <HalfCircles c={c} />
          </g>
          <g opacity={long}>
            <Brace x1={left} y1={top - 24} x2={right} y2={top - 24} side={-1} p={long} color={c.upper} width={4} />
            <MathLine x={xc} y={top - 86} size={68} anchor="middle" color={c.text} room={length}>
              {txt(props, "lengthLabel")}
            </MathLine>
          </g>
          <Label
            x={xc}
            y={bottom + 140}
            size={48}
            anchor="middle"
            color={c.text}
            opacity={sm((t - meltAt - 0.6) / 0.6) * (1 - sm((t - halfAt) / 0.5))}
          >
            {txt(props, "limitLabel")}
          </Label>
        </g>
      </Svg>
    </Frame>
  )
}

/** Whence the rectangle's long sides come: to its scale, each half is as long as a side. */
function HalfCircles({ c }: { c: Pal }) {
  // With its left end at x = −100 the circle lies partly outside the picture as WHOLE shows it.
  // The camera's way to x 830 and zoom 0.95, which starts 1 s before halfAt, brings that end to
  // 76.5. The radius must stay G.R, so that each half arc, πR, equals a long side.
  const [x, y, r] = [200, G.top + G.R / 2, G.R]
  return (
    <g>
      <path d={`M${x - r} ${y}A${r} ${r} 0 0 1 ${x + r} ${y}`} {...stroked(c.upper, 8)} />
      <path d={`M${x - r} ${y}A${r} ${r} 0 0 0 ${x + r} ${y}`} {...stroked(c.lower, 8)} />
      <path d={`M${x} ${y}h${r}`} {...stroked(c.text, 7)} />
      <circle cx={x} cy={y} r={9} fill={c.text} />
    </g>
  )
}
