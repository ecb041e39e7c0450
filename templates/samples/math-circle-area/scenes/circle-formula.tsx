// From the rectangle's area to the circle's, an exercise, and the way there once more.

export const meta = {
  title: "公式、练习和小结",
  description: "公式跟着旁白一行一行写出来；练习先留时间思考，再出答案；小结用三张卡片回顾每一步。",
  params: {
    part: "这一幕讲什么：formula（推出公式）、practice（练习）、recap（小结）",
    lowerColor: { label: "下半圆颜色", type: "color", default: "#1f9bc0", help: "和切开圆的那几幕用同一个颜色" },
    lengthTag: { label: "长", type: "text", default: "长 = πr", maxLength: 14, group: "公式" },
    widthTag: { label: "宽", type: "text", default: "宽 = r", maxLength: 14, group: "公式" },
    lines: {
      label: "公式",
      type: "list",
      default: ["S = 长 × 宽", "S = πr × r", "S = πr²"],
      min: 2,
      max: 4,
      maxLength: 24,
      help: "一句旁白出一行，最后一行是结果",
      group: "公式",
    },
    lengthCue: { label: "长卡点词", type: "text", default: "圆周率乘半径", maxLength: 10, group: "公式" },
    widthCue: { label: "宽卡点词", type: "text", default: "再乘", maxLength: 10, group: "公式" },
    resultNote: { label: "用话说", type: "text", default: "圆周率 × 半径的平方", maxLength: 28, group: "公式" },
    practiceTitle: { label: "小标签", type: "text", default: "试一试", maxLength: 8, group: "练习" },
    question: {
      label: "题目",
      type: "longtext",
      default: "半径 3 厘米的圆，\n面积大约是多少？",
      maxLength: 40,
      group: "练习",
    },
    radiusTag: { label: "半径", type: "text", default: "r = 3 cm", maxLength: 12, group: "练习" },
    piNote: { label: "圆周率", type: "text", default: "π 取 3.14", maxLength: 16, group: "练习" },
    thinkLabel: { label: "思考提示", type: "text", default: "停一停，自己算算看", maxLength: 16, group: "练习" },
    steps: {
      label: "解答",
      type: "list",
      default: ["S = πr²", "   ≈ 3.14 × 3²", "   = 3.14 × 9", "   = 28.26 cm²"],
      min: 2,
      max: 4,
      maxLength: 26,
      help: "最后一行是答案",
      group: "练习",
    },
    answerTag: { label: "答案", type: "text", default: "约 28.26 cm²", maxLength: 14, group: "练习" },
    answerCue: { label: "答案卡点词", type: "text", default: "等于", maxLength: 8, group: "练习" },
    recapSteps: {
      label: "三步",
      type: "list",
      default: ["切开", "拼出长方形", "长 × 宽"],
      min: 3,
      max: 3,
      maxLength: 10,
      group: "小结",
    },
    recapCues: {
      label: "三步卡点词",
      type: "list",
      default: ["切开", "长方形", "长乘宽"],
      min: 3,
      max: 3,
      maxLength: 10,
      group: "小结",
    },
    finalFormula: { label: "公式", type: "text", default: "S = πr²", maxLength: 16, group: "小结" },
    finalNote: {
      label: "用话说",
      type: "text",
      default: "圆的面积 = 圆周率 × 半径的平方",
      maxLength: 28,
      group: "小结",
    },
  },
}

// kit
import { clamp, type SceneComponent, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The coordinates below are in this space of 1920 × 1080, whatever the real frame measures;
 * `intoFrame` does the scaling.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then slowing down: half of the time gives 0.875 of the way. The clamp lets
 * callers pass times from before the start or after the end.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Does not clamp, so a p outside 0 to 1 runs past the ends. Callers ease or limit p first.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Two cubic halves that meet at 0.5, slow at both ends: 0.25 gives 0.0625 and 0.75 gives 0.9375.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * The smaller of the two fades wins, so a very short scene never gets brighter than its nearer
 * edge allows. A length of 0 switches that edge off and also avoids dividing by it.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with timed words is enough to drop the lag for the whole scene, since word times
  // already point at the sound. Without them the cue is an estimate and is shifted by 0.08 s.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // Seconds at which the phrase is spoken. An empty phrase is not looked up, and the fallback
    // comes back as given, without the lag.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      // Compared with undefined and not by truth, so that a word at second 0 still counts as
      // found.
      return spoken === undefined ? fallback : spoken + lag
    },
    // An index without a sentence, -1 included, gives the fallback unshifted. A real start gets
    // the lag whether or not words are timed.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    // The end of the recording, without any lag.
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string counts as given and is kept, so a text can be blanked on purpose. A value of
  // another type gives way to the default in `meta`.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // The given value comes before the default, and what is not an array drops out.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  // An empty list also yields to the default, and with neither the result is empty. Callers that
  // index into the list must therefore expect gaps.
  return (lists.find(one => one.length) ?? []).map(String)
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing `part` becomes the string "undefined", which is no key of `parts` and so leads to
  // the first one.
  const asked = String(input.params.part)
  // The check for own keys keeps inherited names such as toString from being taken for a part. The
  // order of the keys in `parts` matters, because the first is the fallback.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Reads the `meta` at the top of this module. An unknown key, or an entry that is a plain string
 * like `part`, gives undefined instead of an error.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default

// Colours

function rgba(color: string, alpha: number): string {
  // Only hex colours can take the alpha. In any other notation the colour is returned as it came,
  // at its own opacity.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/**
 * Red, green and blue from 0 to 255, or undefined when the text is not hex with three or six
 * digits: "#1f9bc0" gives 31, 155, 192.
 */
function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // The short form has each digit doubled first, so that #abc reads as #aabbcc.
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The tighter side decides, so the whole picture stays visible. A frame of 1080 × 1920 gives
  // 0.5625, and the picture stands 656.25 px from the top, with equal bands above and below.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The offsets are measured from the top left corner, so the scaling must start there too; the
  // default origin in the centre would shift the picture.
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
  // The outer box colours the real frame, bands included, while the inner one holds the scaled
  // picture and cuts off what leaves it. The opacity sits on the children alone, which is what
  // keeps the ground still during a fade.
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
 * Fills the stage with one unit per pixel of the picture. Marks may cross its edge, and it is the
 * stage that clips them. A given `style` comes last and overrides the defaults.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  // Every fourth line is heavier. With a step of 48 the 41 upright lines end exactly at 1920, and
  // the 23 level ones end at 1056, just short of the lower edge.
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
  // An estimate in em, not a measurement. The spread counts code points, so a character made of a
  // surrogate pair counts once. Letter spacing is not included.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  // Type is never enlarged. "约 28.26 cm²" comes to 6.6 em, so in a room of 430 a size of 66
  // shrinks to about 65.2. An empty text divides by 0, which gives infinity and leaves the size
  // alone.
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
 * `y` is the baseline. The children must be one string, because `fitted` measures them. With a
 * halo, paintOrder puts the stroke beneath the fill, so the rim grows outwards without eating into
 * the letters.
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

type MathLineProps = Omit<LabelProps, "spacing" | "halo"> & {
  /** Parts of the text that have a colour of their own. */
  colors?: readonly (readonly [part: RegExp, color: string])[]
}

/** A line of words and mathematics: Chinese in the scene's font, the rest with serifs, a single letter slanted. */
function MathLine({ children, size = 34, anchor = "start", weight = 500, room, colors, ...rest }: MathLineProps) {
  const { x, y, color, opacity } = rest
  // The three alternatives together cover every character, so the joined runs give back the whole
  // text. "S = πr²" splits into "S", " = π", "r" and "²", which leaves π upright between two
  // slanted letters. An empty text matches nothing, hence the empty list.
  const runs =
    children.match(/[A-Za-z]+|[\p{Script=Han}，。：；？！、]+|[^A-Za-z\p{Script=Han}，。：；？！、]+/gu) ?? []
  // A Chinese run names no font and so inherits that of the stage, and its weight is 700 whatever
  // `weight` says. Words of several Latin letters, such as cm, stay upright.
  const typeOf = (run: string) => {
    if (/^[\p{Script=Han}，。：；？！、]/u.test(run)) return { fontWeight: 700 }
    return { fontFamily: SERIF, fontStyle: /^[A-Za-z]$/.test(run) ? "italic" : "normal", fontWeight: weight }
  }
  // Without `pre`, leading spaces would collapse, and the solution steps use them to bring their
  // signs under the first one.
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

/** The label in a scene's corner. */
function Chip({
  text,
  color,
  p = 1,
  x = 100,
  y = 64,
}: {
  text: string
  color: string
  p?: number
  x?: number
  y?: number
}) {
  // Each character takes 38, its size of 36 plus the spacing of 2, and 64 is left for the margins:
  // three characters give 178. The chip slides in from 30 px further left as p grows.
  const width = 38 * [...text].length + 64
  return (
    <g opacity={clamp(p)} transform={`translate(${x - (1 - clamp(p)) * 30} ${y})`}>
      <rect width={width} height={66} rx={14} fill={rgba(color, 0.1)} stroke={color} strokeWidth={3} />
      <Label x={width / 2} y={45} size={36} anchor="middle" weight={800} spacing={2} color={color}>
        {text}
      </Label>
    </g>
  )
}

// Marks

type SpanProps = { x1: number; y1: number; x2: number; y2: number; color: string; p?: number; width?: number }

/** A curly brace along a line. Drawn from left to right with side 1, it bulges downwards. */
function Brace({ x1, y1, x2, y2, color, p = 1, width = 5, side = 1 }: SpanProps & { side?: 1 | -1 }) {
  if (p <= 0.005) return null
  // The two ends must differ, since the direction is found by dividing by this length.
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // The four bends take up 4 × d along the line. A fifth of the length at most keeps them from
  // overlapping on a short brace: 50 px gives 10 instead of 18.
  const d = Math.min(18, length / 5)
  // Turns a distance along the line and one away from it into coordinates. As y grows downwards, a
  // line to the right with side 1 has its positive offsets below it, and side -1 mirrors them.
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  // Three strokes joined end to end: the first bend and arm, the tip with its two bends, then the
  // other arm and bend. The tip reaches 2 × d from the line, up to 36 px, so labels need to stand
  // further off.
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  // The path counts as 1 long, so a dash of p covers that share of it. Near 0 it is hidden
  // altogether, because round caps would still leave a dot.
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

type ArrowProps = SpanProps & { head?: number; dash?: string }

function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  if (p <= 0.005) return null
  // The tip travels while the tail stays: at p 0.5 the head is already 87.5 % of the way.
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  // Taken from the two ends and not from the moving tip, so the head keeps its direction from the
  // first moment on.
  const backwards = Math.atan2(y1 - y2, x1 - x2)
  // The barbs open by half a radian, about 29°, to each side of the way back. They are a path
  // apart from the shaft, so a `dash` leaves the head solid.
  const barb = (turn: number) => `${x + head * Math.cos(backwards + turn)} ${y + head * Math.sin(backwards + turn)}`
  return (
    <g {...stroked(color, width)}>
      <line x1={x1} y1={y1} x2={x} y2={y} strokeDasharray={dash} />
      <path d={`M${barb(0.5)}L${x} ${y}L${barb(-0.5)}`} />
    </g>
  )
}

/**
 * Common attributes of line marks. Since these are spread into an element, an attribute that is
 * meant to override one of them must come after the spread.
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
  // Same value as the default of `lowerColor` in `meta`, repeated here because this lookup does
  // not go through `defaultOf`. Change both together.
  const lower = typeof params.lowerColor === "string" ? params.lowerColor : "#1f9bc0"
  return { bg: background, text, upper: accent, lower, muted, grid: rgba(muted, 0.12) }
}

type FrameProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; children: ReactNode }

/** The squared paper stays through the whole film. */
function Frame({ input, fadeIn = 0, fadeOut = 0, children }: FrameProps) {
  // The fades are measured on the scene's own seconds, without cues, and a length of 0 means a
  // hard cut. The paper goes in as the ground, so no fade touches it.
  const c = pal(input)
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
 * The half step puts the middle line between a piece's two cuts. With 8 pieces, piece 0 points to
 * -157.5°, piece 3 to -22.5° and piece 4 to 22.5°. Negative angles lie above the centre, so the
 * first half of the numbers is the upper half of the circle.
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
  // The numbers go clockwise, so the lower half runs from right to left and is counted backwards:
  // of 16 pieces, number 8 has place 7 and number 15 has place 0. `n` must be even for the two
  // rows to match.
  const at = placeInRow(i, n)
  // Tips down: the tip stands a full radius below `top`, so the crest of the arc just touches it.
  if (i < n / 2) return { x: left + (at + 0.5) * chord, y: top + R, rot: -Math.PI / 2 }
  // Tips up, and half a chord further right, so each tip falls where the corners of the upper
  // pieces lie. The level is that of the upper chords, which is why `height` is taken off and not
  // R.
  return { x: left + (at + 1) * chord, y: top + R - height + gap, rot: Math.PI / 2 }
}

/** Measures of the figure: a sector's chord, its height up to the chord, and the figure's left end. */
function rowBox(n: number, R: number, xc: number) {
  const chord = 2 * R * Math.sin(Math.PI / n)
  // Each row is n/2 chords wide and the lower one is shifted by half a chord, so the figure
  // measures n/2 + 0.5 chords, and half of that lies left of `xc`. With 16 pieces of radius 96 a
  // chord is about 37.5 and the figure about 318 wide.
  return { chord, height: R * Math.cos(Math.PI / n), left: xc - (n / 2 + 0.5) * (chord / 2) }
}

/** On the way from one pose to the other, picked up by as much as `lift`. */
function lerpPose(a: Pose, b: Pose, p: number, lift = 0): Pose {
  const q = inOut(p)
  // The lift follows half a sine wave, so it is 0 at both ends and a piece starts and lands
  // exactly on its poses. The turn is a plain mix of the angles: from the circle to the row it
  // stays under a quarter turn, and no wrapping round is needed.
  return { x: mix(a.x, b.x, q), y: mix(a.y, b.y, q) - lift * Math.sin(Math.PI * q), rot: mix(a.rot, b.rot, q) }
}

/**
 * SVG applies the last transform first: the piece turns about its tip at 0 and then moves into
 * place. Swapped, the move itself would be turned.
 */
const poseT = ({ x, y, rot }: Pose) =>
  `translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${((rot * 360) / TAU).toFixed(3)})`

// Drawn with the tip at 0 and the middle line to the right

function arcD(R: number, n: number): string {
  // The arc reaches half a piece's angle to each side of the middle line: R 100 and n 8 give
  // 92.388 and 38.268. The flags ask for the short arc, clockwise, so a piece must be smaller than
  // half a circle.
  const [x, y] = [R * Math.cos(Math.PI / n), R * Math.sin(Math.PI / n)].map(v => v.toFixed(3))
  return `M${x} -${y}A${R} ${R} 0 0 1 ${x} ${y}`
}

/**
 * The same arc closed through the tip. Sharing `arcD` keeps the rim exactly on the edge of the
 * filled piece.
 */
const sectorD = (R: number, n: number) => `${arcD(R, n)}L0 0Z`

type PiecesProps = {
  n: number
  R: number
  poses: readonly Pose[]
  c: Pal
  /** How visible the cuts between the pieces are. */
  seam?: number
  /**
   * Opacity of the coloured rim.
   */
  arc?: number
  opacity?: number
  strokeScale?: number
  fillAlpha?: number
}

function Pieces({ n, R, poses, c, seam = 1, arc = 1, opacity = 1, strokeScale = 1, fillAlpha = 1 }: PiecesProps) {
  const [sector, rim] = [sectorD(R, n), arcD(R, n)]
  // Finer cuts for more pieces: 16 pieces give 1 and 8 give 2, while 4 stop at the limit of 2.2.
  // The scale comes after the clamp and may pass that limit.
  const seamWidth = clamp(16 / n, 0.6, 2.2) * strokeScale
  return (
    <g opacity={opacity}>
      {poses.map((pose, i) => {
        // The index in `poses` is the piece's number, from which colour and shade follow, so the
        // poses must keep the order of the circle even when they show the row.
        const color = i < n / 2 ? c.upper : c.lower
        // Shades alternate by place in the row, so that neighbours there differ. Pieces 0 and 7 of
        // 8 share a shade but lie in halves of different colours.
        const shade = placeInRow(i, n) % 2 ? 0.62 : 0.82
        // The seam is a stroke in the background's colour, so it reads as a gap. The rim is
        // painted after it and stays unbroken by the seam of its own piece.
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
  p: number
  color: string
  width?: number
}

function CutLines({ cx, cy, R, n, which, p, color, width = 3 }: CutLinesProps) {
  return (
    <g {...stroked(color, width)} opacity={0.95}>
      {which.map((k, place) => {
        // Each cut takes one unit of time and starts 0.35 after the one before. With 8 cuts p
        // covers 3.8 units: halfway, at 1.9, the first three are complete, the next three are
        // growing and two have not begun. At p 1 the last has had 1.35, so it is complete too.
        // Lines end 10 px outside the circle.
        const length = (R + 10) * out3(p * (which.length * 0.35 + 1) - place * 0.35)
        if (length <= 0) return null
        // Cut k is the leading edge of piece k, half a step before its middle line, so cut 0
        // points straight to the left.
        const a = -Math.PI + (k * TAU) / n
        return <line key={k} x1={cx} y1={cy} x2={cx + Math.cos(a) * length} y2={cy + Math.sin(a) * length} />
      })}
    </g>
  )
}

/** Stands once in each drawing that has a pizza. */
function PizzaDefs() {
  // `Pizza` refers to this gradient by its id. Its numbers are shares of the circle it fills, so
  // one definition serves any radius.
  return (
    <defs>
      <radialGradient id="cheese" cx={0.45} cy={0.4} r={0.7}>
        <stop offset={0} stopColor="#fff2b0" />
        <stop offset={0.6} stopColor="#f6d064" />
        <stop offset={1} stopColor="#e8a83e" />
      </radialGradient>
    </defs>
  )
}

function Pizza({ R, seed = 7 }: { R: number; seed?: number }) {
  // The pizza is built anew for each slice and each frame, and the slices fit together only if
  // each build comes out the same. Hence a seed and not Math.random.
  const r = seeded(seed)
  const spot = (reach: number) => {
    const a = r() * TAU
    // The square root spreads the spots evenly over the area; without it they would crowd round
    // the centre.
    const d = Math.sqrt(r()) * reach * R
    return { x: Math.cos(a) * d, y: Math.sin(a) * d }
  }
  const slices: { x: number; y: number; s: number }[] = []
  // The limit on tries makes the loop end even when there is no room left, so there may be fewer
  // than 11.
  for (let tries = 0; tries < 40 && slices.length < 11; tries++) {
    const at = spot(0.7)
    // Radii go up to 0.11 R, so centres more than 0.24 R apart cannot overlap.
    const isFree = slices.every(({ x, y }) => Math.hypot(x - at.x, y - at.y) > 0.24 * R)
    if (isFree) slices.push({ ...at, s: R * (0.085 + r() * 0.025) })
  }
  // Drawn from the same sequence as the slices above, so an extra call of `r` before this line
  // would move the leaves as well.
  const leaves = Array.from({ length: 18 }, () => ({ ...spot(0.78), tilt: r() * 180 }))
  return (
    <g>
      <circle r={R} fill="#c9853f" />
      <circle r={0.985 * R} fill="#e3a55a" />
      <circle r={0.86 * R} fill="#f2c24e" />
      <circle r={0.86 * R} fill="url(#cheese)" opacity={0.55} />
      {slices.map(({ x, y, s }, i) => (
        <g key={i}>
          <circle cx={x} cy={y} r={s} fill="#b8432f" />
          <circle cx={x - 0.25 * s} cy={y - 0.25 * s} r={0.35 * s} fill="#cf5a42" opacity={0.7} />
        </g>
      ))}
      {leaves.map(({ x, y, tilt }, i) => (
        <ellipse
          key={i}
          rx={0.03 * R}
          ry={0.014 * R}
          fill="#3f8f4a"
          transform={`translate(${x} ${y}) rotate(${tilt})`}
        />
      ))}
    </g>
  )
}

/**
 * `id` names a clip path in the page, so two sets of slices in one drawing need different ids.
 */
type SlicesProps = { n: number; R: number; poses: readonly Pose[]; id: string; edge?: number }

/** Real pieces of one pizza: each carries what lay on it in the whole. */
function Slices({ n, R, poses, id, edge = 1 }: SlicesProps) {
  const sector = sectorD(R, n)
  // The clip belongs to the piece and the pizza turns inside it. Turning the pizza back by the
  // piece's angle in the circle brings that piece's toppings under the clip, and the pose then
  // turns both. In the circle the two turns cancel out and the slices join into the whole picture;
  // elsewhere each keeps its own toppings.
  return (
    <g>
      <clipPath id={id}>
        <path d={sector} />
      </clipPath>
      {poses.map((pose, i) => (
        <g key={i} transform={poseT(pose)}>
          <g clipPath={`url(#${id})`}>
            <g transform={`rotate(${(-circlePose(i, n, 0, 0).rot * 360) / TAU})`}>
              <Pizza R={R} />
            </g>
          </g>
          <path d={sector} {...stroked("#7a4a1e", 1.5)} strokeOpacity={0.35 * edge} />
        </g>
      ))}
    </g>
  )
}
// end of kit

export default function CircleFormula(props: SceneInput) {
  // `formula` stands first and is thus also what an unknown or missing `part` shows.
  return <Part input={props} parts={{ formula: FormulaPart, practice: Practice, recap: Recap }} />
}

type MiniRectProps = { x: number; y: number; R: number; c: Pal; fill?: number }

/** As long as half the circumference: its long sides keep the colours of the two halves. */
function MiniRect({ x, y, R, c, fill = 0.3 }: MiniRectProps) {
  // π × R is half the circumference, so the rectangle has the area of the circle: R 210 gives a
  // length of about 659.7.
  const length = Math.PI * R
  // The coloured sides come after the rectangle so that they cover its thin outline at the top and
  // bottom.
  return (
    <g>
      <rect
        x={x}
        y={y}
        width={length}
        height={R}
        fill={rgba(c.upper, fill)}
        stroke={c.text}
        strokeOpacity={0.8}
        strokeWidth={3}
      />
      <path d={`M${x} ${y}h${length}`} {...stroked(c.upper, 7)} />
      <path d={`M${x} ${y + R}h${length}`} {...stroked(c.lower, 7)} />
    </g>
  )
}

// The formula

const SMALL = { R: 210, x: 130, y: 400 }

function FormulaPart(props: SceneInput) {
  const { t, at, start } = cues(props)
  const c = pal(props)
  const lines = list(props, "lines")
  const last = lines.length - 1
  // Line i waits for sentence i, and lines beyond the last sentence share that one's start. With
  // no sentences the index is -1, so the fallbacks hold: 0.5, 5.3 and 8.3 s for three lines.
  const lineAt = (i: number) => (i ? start(Math.min(i, props.sentences.length - 1), 2 + 3 * i) : start(0, 0.2)) + 0.3
  const lengthAt = at(txt(props, "lengthCue"), start(1, 3) + 1.2)
  // The width lights up at least 0.4 s after the length, even if its word is heard earlier or both
  // cues find the same moment. Without narration the two come at 4.2 and 5.4 s.
  const widthAt = Math.max(lengthAt + 0.4, at(txt(props, "widthCue"), start(1, 3) + 2.4))
  // The frame round the result starts half a second after its line does, when most of the text is
  // there.
  const boxed = sm((t - lineAt(last) - 0.5) / 0.6)
  const appear = sm((t - 0.1) / 0.6)

  const { R, x, y } = SMALL
  // About 789.7. The width tag begins 60 further on and has a room of 200, which keeps it left of
  // the dividing line at 1085.
  const right = x + Math.PI * R
  // A label at its brace that swells by up to 12 % when its word is spoken. The text sits at 0
  // inside the moved group, so it grows about its own anchor and does not drift.
  const tag = (
    key: string,
    tagX: number,
    tagY: number,
    from: number,
    color: string,
    anchor: "start" | "middle",
    room: number,
  ) => {
    // Lit for 1.6 s and then let go over 0.25 s. The colour switches at 0.1 without a blend, and
    // the label is back in the text colour afterwards.
    const lit = win(t, from, from + 1.6, 0.25)
    return (
      <g transform={`translate(${tagX} ${tagY}) scale(${1 + 0.12 * lit})`}>
        <MathLine x={0} y={0} size={62} anchor={anchor} color={lit > 0.1 ? color : c.text} room={room}>
          {txt(props, key)}
        </MathLine>
      </g>
    )
  }
  return (
    <Frame input={props} fadeIn={0.25} fadeOut={0.35}>
      <Svg>
        <g opacity={appear}>
          <MiniRect x={x} y={y} R={R} c={c} />
          <Brace x1={x} y1={y - 20} x2={right} y2={y - 20} side={-1} color={c.upper} width={4} />
          {tag("lengthTag", (x + right) / 2, y - 86, lengthAt, c.upper, "middle", right - x)}
          <Brace x1={right + 20} y1={y} x2={right + 20} y2={y + R} side={-1} color={c.lower} width={4} />
          {tag("widthTag", right + 60, y + 121, widthAt, c.lower, "start", 200)}
          <path d="M1085 200V800" stroke={c.muted} strokeWidth={2} opacity={0.3} />
        </g>
        {lines.map((line, i) => {
          const isResult = i === last
          // Three lines stand at 300, 480 and 690, the result set off by an extra 30. With four
          // lines that is dropped, and the result stands at 840.
          const baseline = 300 + 180 * i + (isResult && lines.length < 4 ? 30 : 0)
          // Not limited here: it is negative before the line's time and passes 1 later, and `sm`
          // and `out3` do the clamping.
          const arrival = (t - lineAt(i)) / 0.7
          return (
            <g key={i}>
              {isResult && (
                <rect
                  x={1110}
                  y={baseline - 125}
                  width={690}
                  height={170}
                  rx={18}
                  fill={rgba(c.upper, 0.12 * boxed)}
                  stroke={c.upper}
                  strokeWidth={4}
                  {...drawn(boxed)}
                />
              )}
              <g opacity={sm(arrival)} transform={`translate(${(1 - out3(arrival)) * 40} 0)`}>
                <MathLine
                  x={1150}
                  y={baseline}
                  size={isResult ? 120 : 92}
                  weight={isResult ? 700 : 500}
                  color={isResult ? c.upper : c.text}
                  room={620}
                >
                  {line}
                </MathLine>
              </g>
            </g>
          )
        })}
        <Label
          x={1455}
          y={300 + 180 * last + 140}
          size={42}
          anchor="middle"
          color={c.muted}
          opacity={sm((t - lineAt(last) - 1) / 0.6)}
          room={690}
        >
          {txt(props, "resultNote")}
        </Label>
      </Svg>
    </Frame>
  )
}

// The exercise

function Practice(props: SceneInput) {
  const { t, at, start, end } = cues(props)
  const c = pal(props)
  const steps = list(props, "steps")
  const last = steps.length - 1
  const second = start(1, 5)
  // The time for thinking runs from the end of the second sentence to the start of the third.
  // Without narration that is 7.5 to 10 s.
  const asked = end(1, 7.5)
  const solveAt = start(2, asked + 2.5)
  // At least 0.9 s after the solution begins, which leaves room for the earlier steps before the
  // answer.
  const lastAt = Math.max(solveAt + 0.9, at(txt(props, "answerCue"), solveAt + 3))
  // The last step waits for its cue and the others are spread evenly before it. With the fallbacks
  // and four steps that gives 10.15, 11.375, 12.6 and 13 s. With two steps `last - 1` is 0, so the
  // guard avoids 0/0 and the first step comes at once.
  const stepAt = (i: number) => (i === last ? lastAt : mix(solveAt + 0.15, lastAt - 0.4, last > 1 ? i / (last - 1) : 0))
  // Share of the thinking time that has passed; the ring shows what remains. The divisor is held
  // at 0.5 or more, so a pause that is very short or missing cannot make it zero or negative.
  const thought = clamp((t - asked - 0.1) / Math.max(0.5, solveAt - asked - 0.2))
  const answer = sm((t - lastAt - 0.2) / 0.6)
  const question = sm((t - 0.4) / 0.8)
  const radius = sm((t - 0.9) / 0.6)
  const [x, y, R] = [480, 470, 280]
  // A single arc cannot return to its own start, so the circle is made of two halves. It begins at
  // the top, which lets `drawn` run like the hand of a clock.
  const clockwise = (r: number) => `M0 ${-r}A${r} ${r} 0 0 1 0 ${r}A${r} ${r} 0 0 1 0 ${-r}`
  // The ring and its label are gone 0.1 s after `solveAt`, and the first step appears in the same
  // place from 0.15 s on, so the two do not overlap. The question is HTML laid over the drawing:
  // it wraps within its 880 px, and `pre-line` keeps the line breaks of the param.
  return (
    <Frame input={props} fadeIn={0.25} fadeOut={0.35}>
      <Svg>
        <Chip text={txt(props, "practiceTitle")} color={c.upper} p={sm(t / 0.4)} />
        <g transform={`translate(${x} ${y})`}>
          <circle r={R} fill={rgba(c.upper, 0.12 + 0.3 * answer)} />
          <path d={clockwise(R)} {...stroked(c.text, 5)} {...drawn(out3(t))} />
          <circle r={7} fill={c.text} />
          {radius > 0 && <path d={`M0 0H${R * radius}`} {...stroked(c.lower, 6)} />}
          <MathLine x={R / 2} y={-28} size={54} anchor="middle" color={c.lower} opacity={radius} room={R - 30}>
            {txt(props, "radiusTag")}
          </MathLine>
          <MathLine x={0} y={140} size={66} weight={700} anchor="middle" color={c.text} opacity={answer} room={430}>
            {txt(props, "answerTag")}
          </MathLine>
        </g>
        <g opacity={win(t, asked, solveAt - 0.15, 0.25)}>
          <g transform="translate(1010 560)">
            <circle r={44} fill="none" stroke={c.muted} strokeOpacity={0.35} strokeWidth={8} />
            {thought < 1 && <path d={clockwise(44)} {...stroked(c.upper, 8)} {...drawn(1 - thought)} />}
          </g>
          <Label x={1080} y={574} size={42} color={c.text} room={760}>
            {txt(props, "thinkLabel")}
          </Label>
        </g>
        {steps.map((line, i) => {
          // Four steps stand at 575, 671, 767 and 873; the extra 10 makes room for the box round
          // the answer.
          const baseline = 575 + 96 * i + (i === last ? 10 : 0)
          return (
            <g key={i} opacity={sm((t - stepAt(i)) / 0.5)}>
              {i === last && (
                <rect
                  x={945}
                  y={baseline - 70}
                  width={660}
                  height={96}
                  rx={14}
                  fill={rgba(c.upper, 0.14)}
                  stroke={c.upper}
                  strokeWidth={3}
                  opacity={answer}
                />
              )}
              <MathLine
                x={965}
                y={baseline}
                size={66}
                weight={i === last ? 700 : 500}
                color={i === last ? c.upper : c.text}
                room={620}
              >
                {line}
              </MathLine>
            </g>
          )
        })}
      </Svg>
      <div style={{ position: "absolute", left: 960, width: 880, top: 160, opacity: question }}>
        <div
          style={{
            fontSize: 62,
            fontWeight: 700,
            lineHeight: 1.45,
            whiteSpace: "pre-line",
            transform: `translateY(${(1 - question) * 20}px)`,
          }}
        >
          {txt(props, "question")}
        </div>
        <div style={{ marginTop: 24, fontSize: 50, color: c.muted, opacity: sm((t - second - 0.1) / 0.5) }}>
          {txt(props, "piNote")}
        </div>
      </div>
    </Frame>
  )
}

// The way there, and the pizza of the beginning

function Recap(props: SceneInput) {
  const { t, at, start } = cues(props)
  const c = pal(props)
  const titles = list(props, "recapSteps")
  const words = list(props, "recapCues")
  const closing = start(1, 4.2)
  // A card whose word is missing or not spoken falls back to its turn, 1.1 s after the one before:
  // 0.5, 1.6 and 2.7 s without narration. The times are not sorted, so the cue words should come
  // in the order of the cards.
  const litAt = [0, 1, 2].map(i => at(words[i] ?? "", start(0, 0.2) + 0.3 + 1.1 * i))
  const lit = litAt.map(from => sm((t - from) / 0.5))
  const pizza = around(16, 350, 670)
  // Each piece leaves 0.05 s after its left neighbour in the row, and the upper and lower piece of
  // one place go together. The last pair starts 0.35 s late and lands 1.55 s after the second
  // card's cue.
  const laid = pizza.map((whole, i) =>
    lerpPose(whole, rowPose(i, 16, 125, 1610, 608), (t - litAt[1] - 0.05 * placeInRow(i, 16)) / 1.2, 60),
  )
  // From the closing sentence on, the cards fade to 65 % and rise by 20 px, which makes the final
  // formula stand out.
  const shrink = sm((t - closing) / 0.8)
  const final = sm((t - closing - 0.1) / 0.8)
  // Each figure is drawn about x = 0, because the card moves it to the middle of its 480 px. The
  // third starts at -35π, half the length of a rectangle with R 70. The keys are reused for the
  // cards.
  const figures = [
    <g key="cut">
      <Pieces n={8} R={100} poses={around(8, 0, 138)} c={c} strokeScale={1.2} />
      <CutLines cx={0} cy={138} R={100} n={8} which={[0, 1, 2, 3, 4, 5, 6, 7]} p={lit[0]} color={c.text} width={2} />
    </g>,
    <Pieces
      key="laid"
      n={16}
      R={96}
      poses={Array.from({ length: 16 }, (_, i) => rowPose(i, 16, 96, 0, 95))}
      c={c}
      strokeScale={1.2}
    />,
    <g key="sides">
      <MiniRect x={-35 * Math.PI} y={110} R={70} c={c} />
      <MathLine x={0} y={94} size={38} anchor="middle" color={c.upper}>
        πr
      </MathLine>
      <MathLine x={-35 * Math.PI - 16} y={158} size={38} anchor="end" color={c.lower}>
        r
      </MathLine>
    </g>,
  ]
  // The moving slices start exactly on the whole pizza, which stays where it is, so they seem to
  // lift off a copy of it. Its cut edges show up together with the first card. Each arrow belongs
  // to the card on its left but is drawn with the light of the next one.
  return (
    <Frame input={props} fadeIn={0.25} fadeOut={0.5}>
      <Svg>
        <PizzaDefs />
        {figures.map((figure, i) => (
          <g
            key={figure.key}
            opacity={lit[i] * (1 - 0.35 * shrink)}
            transform={`translate(${150 + 570 * i} ${150 - 20 * shrink + (1 - out3(lit[i])) * 30})`}
          >
            <rect
              width={480}
              height={340}
              rx={22}
              fill={rgba(c.text, 0.05)}
              stroke={rgba(c.upper, 0.55)}
              strokeWidth={2}
            />
            <circle cx={46} cy={46} r={24} fill={c.upper} />
            <text x={46} y={56} textAnchor="middle" fontSize={28} fontWeight={700} fontFamily={SERIF} fill={c.bg}>
              {i + 1}
            </text>
            <g transform="translate(240 0)">{figure}</g>
            <MathLine x={240} y={304} size={50} anchor="middle" color={c.text} room={440}>
              {titles[i] ?? ""}
            </MathLine>
            {i < 2 && <Arrow x1={505} y1={170} x2={550} y2={170} color={c.muted} p={lit[i + 1]} />}
          </g>
        ))}
        <g opacity={final} transform={`translate(960 ${710 - 10 * (1 - final)})`}>
          <rect
            x={-400}
            y={-128}
            width={800}
            height={176}
            rx={22}
            fill={rgba(c.upper, 0.12)}
            stroke={c.upper}
            strokeWidth={4}
          />
          <MathLine x={0} y={14} size={136} weight={700} anchor="middle" color={c.upper} room={740}>
            {txt(props, "finalFormula")}
          </MathLine>
          <Label x={0} y={110} size={42} anchor="middle" color={c.muted} room={900}>
            {txt(props, "finalNote")}
          </Label>
        </g>
        <Slices n={16} R={125} poses={pizza} id="recap-whole" edge={lit[0]} />
        {t > litAt[1] && <Slices n={16} R={125} poses={laid} id="recap-laid" />}
      </Svg>
    </Frame>
  )
}

/**
 * The poses of an uncut circle, in the order of the piece numbers, as `Pieces` and `Slices` need
 * them.
 */
const around = (n: number, x: number, y: number) => Array.from({ length: n }, (_, i) => circlePose(i, n, x, y))
