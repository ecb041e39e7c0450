// What the law is good for: two products joined to an easy one, a number split, an exercise, and both ways once more.

export const meta = {
  title: "乘法分配律怎么用",
  description: "同一个长方形，倒着用是拼起来凑整十，顺着用是拆开来口算；右边一行一行写出算式，最后一张图总结两个方向。",
  params: {
    part: "这一幕讲什么：reverse（拼起来）、split（拆开来）、practice（练习）、recap（小结）",
    aColor: { label: "第一个加数的颜色", type: "color", default: "#ec7a1c", help: "每一幕都用同一个颜色" },
    bColor: { label: "第二个加数的颜色", type: "color", default: "#2f7bd6", help: "每一幕都用同一个颜色" },

    reverseChip: { label: "小标签", type: "text", default: "倒过来用", maxLength: 8, group: "拼起来" },
    rc: { label: "相同的因数", type: "number", default: 27, min: 2, max: 999, step: 1, group: "拼起来" },
    ra: { label: "第一个乘几", type: "number", default: 6, min: 1, max: 99, step: 1, group: "拼起来" },
    rb: {
      label: "第二个乘几",
      type: "number",
      default: 4,
      min: 1,
      max: 99,
      step: 1,
      help: "和上一个合成整十最好算",
      group: "拼起来",
    },
    commonCue: { label: "相同卡点词", type: "text", default: "都有", maxLength: 8, group: "拼起来" },
    joinCue: { label: "拼合卡点词", type: "text", default: "拼在一起", maxLength: 8, group: "拼起来" },
    tenCue: { label: "整十卡点词", type: "text", default: "正好是十", maxLength: 8, group: "拼起来" },
    reverseAnsCue: { label: "答案卡点词", type: "text", default: "等于", maxLength: 8, group: "拼起来" },

    splitChip: { label: "小标签", type: "text", default: "拆开来算", maxLength: 8, group: "拆开来" },
    sc: { label: "不拆的因数", type: "number", default: 38, min: 2, max: 999, step: 1, group: "拆开来" },
    sa: { label: "整百的部分", type: "number", default: 100, min: 1, max: 9999, step: 1, group: "拆开来" },
    sb: { label: "剩下的部分", type: "number", default: 1, min: 1, max: 999, step: 1, group: "拆开来" },
    splitCue: { label: "拆开卡点词", type: "text", default: "拆成", maxLength: 8, group: "拆开来" },
    bigCue: { label: "大块卡点词", type: "text", default: "三千八百", maxLength: 8, group: "拆开来" },
    smallCue: { label: "小块卡点词", type: "text", default: "再加", maxLength: 8, group: "拆开来" },
    splitAnsCue: { label: "答案卡点词", type: "text", default: "等于", maxLength: 8, group: "拆开来" },
    splitBadge: { label: "用了几秒", type: "text", default: "三秒", maxLength: 6, group: "拆开来" },

    practiceChip: { label: "小标签", type: "text", default: "试一试", maxLength: 8, group: "练习" },
    pc: { label: "括号外的数", type: "number", default: 25, min: 2, max: 999, step: 1, group: "练习" },
    pa: { label: "括号里第一个数", type: "number", default: 40, min: 1, max: 999, step: 1, group: "练习" },
    pb: { label: "括号里第二个数", type: "number", default: 4, min: 1, max: 999, step: 1, group: "练习" },
    thinkLabel: { label: "思考提示", type: "text", default: "想一想，怎样算最快", maxLength: 14, group: "练习" },
    pMulCue: { label: "第一个积卡点词", type: "text", default: "二十五乘四十", maxLength: 8, group: "练习" },
    pSmallCue: { label: "第二个积卡点词", type: "text", default: "再算", maxLength: 8, group: "练习" },
    pSumCue: { label: "相加卡点词", type: "text", default: "合起来", maxLength: 10, group: "练习" },
    pAnsCue: { label: "答案卡点词", type: "text", default: "一千一百", maxLength: 8, group: "练习" },

    recapChip: { label: "小标签", type: "text", default: "两个方向", maxLength: 8, group: "小结" },
    letters: {
      label: "三个字母",
      type: "list",
      default: ["a", "b", "c"],
      min: 3,
      max: 3,
      maxLength: 1,
      help: "小写字母，和换成字母那一幕相同",
      group: "小结",
    },
    forward: { label: "从左往右", type: "text", default: "分别乘，再相加", maxLength: 10, group: "小结" },
    backward: { label: "从右往左", type: "text", default: "提出相同的数", maxLength: 10, group: "小结" },
    examples: {
      label: "例子",
      type: "list",
      default: ["^c27×^a6+^c27×^b4=270", "^c38×101=3838", "^c25×(^a40+^b4)=1100", "(^a4+^b3)×^c5^x≠^a4+^b3×^c5"],
      min: 0,
      max: 4,
      maxLength: 32,
      help: "^a ^b ^c 给后面的数上色，^x 标红",
      group: "小结",
    },
    forwardCue: { label: "向右卡点词", type: "text", default: "从左往右", maxLength: 8, group: "小结" },
    backwardCue: { label: "向左卡点词", type: "text", default: "从右往左", maxLength: 8, group: "小结" },
    closing: {
      label: "收尾的算式",
      type: "text",
      default: "^c38×101=3838",
      maxLength: 24,
      help: "回答开头的问题：先出问号，说完再出答案；留空就一直显示例子",
      group: "小结",
    },
    closingCue: { label: "收尾卡点词", type: "text", default: "三十八", maxLength: 8, group: "小结" },
  },
}

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The coordinate space of the whole picture. Positions and sizes in the scenes are written in
 * these units, and intoFrame turns them into real pixels.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

/** The colours of a frame: `bg` and `text`, and one for each role letter of a formula. */
type Colors = { bg: string; text: string } & Record<string, string>

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling. The input is clamped, so callers can pass raw elapsed time,
 * negative or beyond the end.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * Not clamped: a p outside 0 to 1 runs past the ends, so callers pass values that are already
 * eased.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The halves meet at 0.5, where both give 0.5. The result is exactly 0 up to v
 * = 0, and Practice relies on that when it tests `move === 0`.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from -1 to 0. At -1 the terms give 1 - 2.5 + 1.5 = 0, at 0 they give 1, and the
  // peak lies at -0.4, that is v = 0.6: 1 - 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // Times handed out here are in seconds, to be compared with `t`; the frame number is divided by
  // the frame rate just once, here.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word timings is enough to switch the correction off for all cues. Without
  // any word timings the lag is added to each cue that was found.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // An empty phrase skips the lookup and takes the fallback, so clearing a cue param hands the
    // beat to the fixed timing. The test is for undefined rather than falsy because a cue at
    // second 0 is valid. The fallback is returned without the lag.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // When a sentence is first heard, counted from 0. With fewer sentences than expected the
    // fallback is used as it stands, without the voice lag.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    // Unlike `start`, this adds no lag: it is the plain end of the recording.
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // A string is kept even when empty, which is how `closing` can be left out on purpose. Anything
  // else, a number included, is replaced by the default from `meta` and not converted.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * The param comes before the default, and the first array with something in it wins. With neither
 * the result is an empty list. Items become strings, so the formula code can take them directly.
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * Tries the param, then the default, and takes the first finite number; 0 is the last resort. A
 * text such as "12" counts as 12.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // `Object.hasOwn` keeps inherited names such as "constructor" from being taken for a scene. An
  // unknown or absent part falls to the first key, so the order in which the caller writes the
  // record matters.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Makes `meta` the one source of defaults at run time as well. `part` is described by a plain
 * string there, so it has no default and the lookup gives undefined, as it does for an unknown
 * key.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Objects and arrays are turned away first because `Number([5])` would be 5. null and an empty
 * string still become 0, which is finite, so they do not reach the default; `int` then lifts them
 * to its lower limit.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // "#ec7a1c" at 0.1 becomes "rgba(236,122,28,0.1)". A colour in another notation comes back
  // unchanged, which means at its own full strength: pale fills would then be as strong as their
  // outlines.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/**
 * Reads three or six hex digits. Three are doubled first, so "#fa0" is read as "ffaa00" and gives
 * 255, 170, 0. Names, rgb() and eight digits give undefined.
 */
function channelsOf(color: string): number[] | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio wins, so the whole picture fits and is centred. In a frame of 1080 × 1920
  // the scale is 0.5625, the picture is 607.5 high, and it is moved down by 656.25.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

/**
 * `ground` and `children` are separate so that `opacity` can act on the second alone.
 */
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
  // The background colour covers the entire frame, including the margins left when the proportions
  // differ. The ground and the scene are cut off at the edge of the scaled picture.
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
 * The viewBox matches the stage, so one unit here is one unit of the picture. Drawing may run over
 * the edge of the svg, but the stage's own box still clips it.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} style={{ ...FILL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

function Paper({ grid, opacity = 1 }: { grid: string; opacity?: number }) {
  // Every fourth line is heavier. At a step of 48 the 41 verticals run from 0 to 1920, and the 23
  // horizontals from 0 to 1056, the last one that fits into 1080.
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
  // An estimate by character class, without measuring. Spreading the text counts a surrogate pair
  // as one character. Letter spacing is left out of the sum, so a tight `room` needs a little
  // reserve. With no room given, the division yields infinity and the size stays as asked.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

/**
 * `y` is the baseline of the text, as in SVG, not its middle. `children` has to be a string
 * because `fitted` walks through its characters; that is why the scenes wrap their numbers in
 * `String()`.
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
  // The halo is painted before the fill through `paintOrder`, so the wide stroke grows outwards
  // without eating into the letters.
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
  // Each character takes its size of 36 plus 2 of spacing, and 64 is shared by the two sides: four
  // characters give 216. This suits Chinese labels; narrow letters leave more air.
  const width = 38 * [...text].length + 64
  // Slides in from 30 units to the left while it fades. The width is computed from the text, so
  // the label stays centred in the frame whatever its length.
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
  // Callers pass raw elapsed time over a duration, so p may be negative here. Leaving early also
  // avoids the dot that a round line cap would show on a path of almost no length.
  if (p <= 0.005) return null
  // The two ends must differ, or the direction is divided by zero. The depth d is at most a fifth
  // of the length, so half the brace is at least 2.5 d and its straight pieces, from d to the
  // middle minus d, keep a positive length.
  const length = Math.hypot(x2 - x1, y2 - y1)
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  const d = Math.min(18, length / 5)
  // Turns a distance along the line and one away from it into picture coordinates. The scenes draw
  // their left brace from bottom to top with side -1: the perpendicular then points right, and the
  // sign turns it to the left, away from the block.
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  // The tip lies twice as deep as the arms. The pieces are one continuous path, which `drawn`
  // needs to reveal the brace from its first end to its second.
  const middle = length / 2
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

type ArrowProps = SpanProps & { head?: number; dash?: string }

function Arrow({ x1, y1, x2, y2, color, p = 1, width = 5, head = 18, dash }: ArrowProps) {
  if (p <= 0.005) return null
  // The tip travels from the start to the end, and the head travels with it, so the arrow has a
  // head from its first visible moment. `out3` clamps p, so raw time is accepted.
  const [x, y] = [mix(x1, x2, out3(p)), mix(y1, y2, out3(p))]
  // The direction comes from the full end points, not from the moving tip, which would be a poor
  // guide while the line is still very short. The barbs lean 0.5 radians to either side of the way
  // back.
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
 * Spread this before `drawn` on a path: the two set different attributes and together give a round
 * stroke that is revealed gradually.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })

// Formulas. "^a" before a token gives it the colour of the role a.

type Kind = "num" | "let" | "han" | "par" | "q" | "sp" | "op"
/**
 * `s` is the text as shown, `role` the colour letter without its caret or an empty string, `w` the
 * width and `cx` the centre, both in the unit of the size passed to `layoutF`.
 */
type Token = { s: string; role: string; kind: Kind; w: number; cx: number }

/** Widths in em; of a `num`, `han` and `sp` for each character. */
const ADVANCE: Record<Kind, number> = { num: 0.61, let: 0.6, han: 1, par: 0.42, q: 0.56, sp: 0.28, op: 0.86 }

/**
 * One optional role, then one token; the role colours that token alone, so in "^c27×" the sign
 * stays plain. Characters outside the groups are passed over without an error: an ASCII "-" or "*"
 * vanishes from the formula. The role group has no name, so it does not turn up among the kinds.
 */
const TOKEN =
  /(?:\^([a-z]))?(?:(?<num>\d+(?:\.\d+)?)|(?<let>[a-z])|(?<han>[\u4e00-\u9fff：，、。；！]+)|(?<par>[()（）])|(?<q>[?？])|(?<sp>\s+)|(?<op>[+×=≠÷−]))/g

/**
 * Full-width signs are shown in their narrow form, since `ADVANCE` reserves a narrow place for
 * them. Searches by text, as in `tokIndex`, must therefore use the narrow form too.
 */
const PLAIN: Record<string, string> = { "？": "?", "（": "(", "）": ")" }

/**
 * The one place where formula geometry is decided; drawing, rings, frames and arrows all ask it.
 * Example at size 72 from x = 1020: in "27×6" the widths are 87.84, 61.92 and 43.92, so the
 * centres lie at 1063.92, 1138.8 and 1191.72.
 */
function layoutF(expr: string, size: number, x = 0, anchor: Anchor = "start") {
  const toks = [...expr.matchAll(TOKEN)].map(({ 1: role = "", groups = {} }): Token => {
    // Exactly one named group is defined for each match, and its name is the kind. A new
    // alternative in `TOKEN` therefore needs an entry in `Kind` and in `ADVANCE`.
    const [kind, s] = Object.entries(groups).find(([, text]) => text !== undefined) as [Kind, string]
    const count = kind === "num" || kind === "han" || kind === "sp" ? s.length : 1
    return { s: PLAIN[s] ?? s, role, kind, w: ADVANCE[kind] * size * count, cx: 0 }
  })
  // The total has to be known before any centre can be set, since the middle and end anchors shift
  // the start by it. An empty formula has width 0, with left and right both at x.
  const width = toks.reduce((sum, { w }) => sum + w, 0)
  const left = x - { start: 0, middle: width / 2, end: width }[anchor]
  let from = left
  // Places the tokens side by side with no gaps, so widths add up: a formula cut between tokens
  // takes the same room as the whole. `Chain` and Practice depend on this.
  for (const tok of toks) {
    tok.cx = from + tok.w / 2
    from += tok.w
  }
  return { toks, width, left, right: left + width }
}

/**
 * `y` is the baseline. `color` overrides the role colours, but not that of signs without a role.
 */
type FormulaProps = {
  expr: string
  x: number
  y: number
  size: number
  P: Colors
  /** How much of it is written. */
  p?: number
  anchor?: Anchor
  dim?: number
  /** How strongly a token is lit, by its place among all tokens. */
  glow?: Readonly<Record<number, number>>
  color?: string
  opacity?: number
}

function Formula({ expr, x, y, size, P, p = 1, anchor, dim = 0, glow = {}, color, opacity = 1 }: FormulaProps) {
  if (p <= 0 || opacity <= 0) return null
  // The glow is attached before the spaces are filtered out, because its keys count all tokens,
  // spaces included.
  const toks = layoutF(expr, size, x, anchor).toks.map((tok, i) => ({ ...tok, g: glow[i] ?? 0 }))
  // Spaces have already done their work in the layout. Dropping them here keeps the writing from
  // pausing at an invisible token.
  const written = toks.filter(({ kind }) => kind !== "sp")
  return (
    <g opacity={opacity * (1 - 0.55 * dim)} textAnchor="middle">
      {written.map(({ s, role, kind, cx, g }, i) => {
        // Each token needs 2 steps and starts one step after its neighbour, so two are in motion
        // at a time. With 7 tokens at p = 0.5 the value is (4.5 - i) / 2: the first three are
        // finished, the fourth is at 0.75, the fifth at 0.25 and the sixth is not there yet. The
        // extra 2 lets the last one finish by p = 1.
        const q = clamp((p * (written.length + 2) - i) / 2)
        if (q <= 0) return null
        const isPlainSign = kind === "op" && !role
        // Signs without a role step back a little behind the numbers; "^x≠" has a role and takes
        // its full colour. An unknown or empty role finds nothing in P and falls to the text
        // colour.
        const fill = isPlainSign ? rgba(P.text, 0.78) : (color ?? P[role] ?? P.text)
        const letter =
          kind === "let" ? { fontFamily: SERIF, fontStyle: "italic", fontWeight: 700 } : { fontWeight: 800 }
        const type = kind === "op" ? { fontWeight: 600, fontSize: 0.92 * size } : { ...letter, fontSize: size }
        const place = { x: cx, y: y + (kind === "par" ? 0.02 * size : 0) }
        // Grows from 0.6, overshoots to 0.6 + 0.4 × 1.08 = 1.032 and settles at 1; a lit token is
        // up to 12 % larger on top.
        const grow = (0.6 + 0.4 * back(q)) * (1 + 0.12 * g)
        // The middle of the figures, 0.35 of the size above the baseline, so that tokens grow from
        // their centre instead of rising from the line. `tokAt` uses the same ratio; change both
        // together.
        const middle = y - 0.35 * size
        return (
          <g
            key={i}
            opacity={sm(1.6 * q)}
            transform={`translate(${cx} ${middle}) scale(${grow}) translate(${-cx} ${-middle})`}
          >
            {g > 0.02 && (
              <text
                {...place}
                {...stroked(fill, 0.16 * size)}
                opacity={0.28 * clamp(g)}
                style={{ ...letter, fontSize: size }}
              >
                {s}
              </text>
            )}
            <text {...place} fill={fill} style={type}>
              {s}
            </text>
          </g>
        )
      })}
    </g>
  )
}

/**
 * The moments in `segs` are on the same clock as `t`, in seconds of the scene.
 */
type ChainProps = Omit<FormulaProps, "expr" | "p"> & {
  /** Parts of the formula, each with the second at which it is written. */
  segs: readonly (readonly [expr: string, at: number])[]
  t: number
}

function Chain({ segs, t, x, size, anchor, ...rest }: ChainProps) {
  // The start comes from the joined formula, as if all of it were already there, so earlier parts
  // do not shift when later ones appear. From here on each part is placed by its left end, which
  // is why the anchor is not handed on.
  let from = layoutF(segs.map(([expr]) => expr).join(""), size, x, anchor).left
  // Each part takes 0.7 seconds from its own moment, and before that it still holds its place. Cut
  // the parts between tokens: a "^a" separated from its number would lose its role and show up as
  // a letter.
  return segs.map(([expr, at], i) => {
    const left = from
    from += layoutF(expr, size).width
    return <Formula key={i} expr={expr} x={left} size={size} p={clamp((t - at) / 0.7)} {...rest} />
  })
}
// end of kit

// kit
/** Also the role letters of the formulas: `a` and `b` are added, `c` multiplies both, `x` is wrong. */
type Pal = Colors & Record<"bg" | "text" | "muted" | "a" | "b" | "c" | "x" | "ok", string>

function pal({ theme, params }: SceneInput): Pal {
  // The fallbacks repeat the defaults in `meta`; change them together. The common factor takes its
  // colour from the theme's accent, while the red and the green are fixed.
  const own = (key: string, fallback: string) => (typeof params[key] === "string" ? params[key] : fallback)
  const { background: bg, text, muted, accent: c } = theme
  return { bg, text, muted, a: own("aColor", "#ec7a1c"), b: own("bColor", "#2f7bd6"), c, x: "#d23b3b", ok: "#2c8f55" }
}

/** The squared paper stays through the whole film. */
function Frame({ input, children }: { input: SceneInput; children: ReactNode }) {
  // The grid takes the muted colour at 14 %, so it follows the theme. It is passed as the ground,
  // apart from the scene's own drawing.
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Paper grid={rgba(P.muted, 0.14)} />}>
      {children}
    </Stage>
  )
}

/** The scene's clock with its cue params: a beat keeps its distance from the one before it. */
function beats(props: SceneInput) {
  // `cue` takes the name of a param, where `at` takes the phrase itself. The scenes pass the
  // previous beat plus a gap as `earliest`, so a word that is spoken too early, or found at an
  // earlier place, cannot put the steps out of order.
  const clock = cues(props)
  const cue = (key: string, fallback: number, earliest = 0) => Math.max(earliest, clock.at(txt(props, key), fallback))
  return { ...clock, cue }
}

// Formulas

/** Spaces take no room: the signs have enough around them. */
const tight = (expr: string) => expr.replace(/\s/g, "")

/** The three letters of the law, each a small one. */
function lettersOf({ params }: SceneInput): string[] {
  // Checked letter by letter, so one bad entry does not spoil the rest: ["x", "Q"] gives x, b, c.
  // A capital is refused because `TOKEN` knows small letters only and would drop it from the
  // formula.
  const given = Array.isArray(params.letters) ? params.letters.map(String) : []
  return ["a", "b", "c"].map((letter, i) => (/^[a-z]$/.test(given[i]) ? given[i] : letter))
}

/** Which token of a formula shows this text for the k-th time, counted from 0. */
const tokIndex = (expr: string, text: string, k = 0) =>
  layoutF(expr, 1).toks.flatMap(({ s }, i) => (s === text ? [i] : []))[k] ?? 0

/**
 * The same fields that `Formula` takes, so one object can serve both to draw a formula and to find
 * a token in it.
 */
type Placed = { expr: string; size: number; x: number; y: number; anchor?: "start" | "middle" }

/** The middle and the width of one token of a formula that is drawn there. */
function tokAt({ expr, size, x, y, anchor }: Placed, i: number) {
  // Takes a baseline and returns a middle, ready for a ring around the token. An index beyond the
  // end gives the formula's own x and a width of 0 instead of an error.
  const tok = layoutF(expr, size, x, anchor).toks[i]
  return { x: tok?.cx ?? x, y: y - 0.35 * size, w: tok?.w ?? 0 }
}

type TagProps = { expr: string; x: number; y: number; size: number; P: Pal; p: number; color: string }

/** A framed formula around a point. */
function Tag({ expr, x, y, size, P, p, color }: TagProps) {
  if (p <= 0) return null
  // The frame is measured from the formula: 0.9 of the size is shared by the two sides. All is
  // drawn around the origin and then moved, so the tag grows from its centre; the baseline at 0.36
  // of the size puts the figures in the middle. The background fill hides what lies beneath.
  const [w, h] = [layoutF(expr, size).width + 0.9 * size, 1.45 * size]
  return (
    <g opacity={clamp(2 * p)} transform={`translate(${x} ${y}) scale(${0.7 + 0.3 * back(p)})`}>
      <rect x={-w / 2} y={-h / 2} width={w} height={h} rx={0.3 * h} fill={P.bg} stroke={color} strokeWidth={4} />
      <Formula expr={expr} x={0} y={0.36 * size} size={size} P={P} anchor="middle" />
    </g>
  )
}

// Areas

type BlockProps = {
  /**
   * `x` and `y` are the top left corner. `build` goes from 0 to 1 as the block appears, `fill`
   * multiplies the paleness of the inside and `grid` that of the cell outlines.
   */
  x: number
  y: number
  w: number
  h: number
  color: string
  /** Unit squares; without them the block is plain. */
  cols?: number
  rows?: number
  build?: number
  fill?: number
  grid?: number
  /** Raised above the shadow that it leaves. */
  lift?: number
}

function Block({ x, y, w, h, color, cols = 0, rows = 0, build = 1, fill = 1, grid = 1, lift = 0 }: BlockProps) {
  const n = cols * rows
  // The `|| 1` keeps a plain block, with no columns or rows, from dividing by zero.
  const [cw, ch] = [w / (cols || 1), h / (rows || 1)]
  const solid = clamp(n ? 1.2 * build - 0.2 : build)
  // A plain block grows from left to right and reaches its full width at a build of about 0.87.
  // One with cells has its full frame from the start.
  const box = { x, y, width: n ? w : w * clamp(1.15 * build), height: h, rx: 6 }
  return (
    <g>
      {lift > 0 && <rect {...box} x={x + 8} y={y + 12} opacity={0.1 * clamp(lift / 10)} />}
      <g transform={`translate(0 ${-lift})`}>
        <rect {...box} fill={rgba(color, 0.2 * fill * solid)} />
        {Array.from({ length: n }, (_, k) => {
          const q = clamp(build * (n + 6) - k)
          if (q <= 0) return null
          const scale = 0.4 + 0.6 * back(q / 3)
          const [width, height] = [cw * scale - 6, ch * scale - 6]
          // Cells are counted down each column and then to the right: with 3 rows, k = 4 is the
          // second cell of the second column.
          const [cx, cy] = [x + (Math.floor(k / rows) + 0.5) * cw, y + ((k % rows) + 0.5) * ch]
          return (
            <rect
              key={k}
              x={cx - width / 2}
              y={cy - height / 2}
              width={Math.max(0, width)}
              height={Math.max(0, height)}
              rx={5}
              fill={rgba(color, 0.3 * fill)}
              stroke={color}
              strokeOpacity={0.5 * grid}
              strokeWidth={2}
              opacity={q / 2}
            />
          )
        })}
        <rect {...box} fill="none" stroke={color} strokeWidth={5} opacity={solid} />
      </g>
    </g>
  )
}

// Marks

type MarkProps = { x: number; y: number; s: number; p: number; color: string }

/**
 * Spans the width s around x: down to the right first, then up. One path in that order, so `drawn`
 * reveals it the way a hand would tick.
 */
function Check({ x, y, s, p, color }: MarkProps) {
  return (
    <path
      d={`M${x - 0.5 * s} ${y}l${0.36 * s} ${0.36 * s}l${0.64 * s} ${-0.78 * s}`}
      {...stroked(color, 0.2 * s)}
      {...drawn(p)}
    />
  )
}

function Ring({ x, y, rx, ry, p, color }: { x: number; y: number; rx: number; ry: number; p: number; color: string }) {
  // Two half arcs, because SVG draws nothing for a single arc that ends where it starts. It begins
  // at the top and runs clockwise.
  const path = `M${x} ${y - ry}A${rx} ${ry} 0 0 1 ${x} ${y + ry}A${rx} ${ry} 0 0 1 ${x} ${y - ry}`
  return <path d={path} {...stroked(color, 5)} {...drawn(p)} />
}

/**
 * The timer does not count by itself. The caller supplies both the remaining share `p` and the
 * figure `secs`, and `on` is its opacity.
 */
type TimerProps = {
  x: number
  y: number
  r: number
  p: number
  on: number
  secs: number
  label?: string
  color: string
}

/** A countdown: p is what is left of it. */
function Timer({ x, y, r, p, on, secs, label, color }: TimerProps) {
  if (on <= 0) return null
  // The pale full circle stays as a track. The strong arc starts at the top and runs clockwise for
  // the share p, so as time runs out its far end draws back towards the top.
  return (
    <g opacity={on} transform={`translate(${x} ${y})`}>
      <circle r={r} fill={rgba(color, 0.08)} stroke={rgba(color, 0.25)} strokeWidth={0.14 * r} />
      <path d={`M0 ${-r}A${r} ${r} 0 0 1 0 ${r}A${r} ${r} 0 0 1 0 ${-r}`} {...stroked(color, 0.14 * r)} {...drawn(p)} />
      <Label x={0} y={0.36 * r} size={r} weight={800} spacing={0} anchor="middle" color={color}>
        {String(secs)}
      </Label>
      {label && (
        <Label x={0} y={r + 52} size={40} weight={800} anchor="middle" color={color}>
          {label}
        </Label>
      )}
    </g>
  )
}

/**
 * `fillA` is the opacity of the inside; the outline keeps the full colour.
 */
type CardProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  p: number
  fillA?: number
  stroke?: number
}

/**
 * Rises 20 units into place as p goes from 0 to 1, and is fully opaque from p = 0.5.
 */
function Card({ x, y, w, h, color, p, fillA = 0.07, stroke = 4 }: CardProps) {
  if (p <= 0) return null
  return (
    <rect
      x={x}
      y={y + (1 - out3(p)) * 20}
      width={w}
      height={h}
      rx={22}
      fill={rgba(color, fillA)}
      stroke={color}
      strokeWidth={stroke}
      opacity={clamp(2 * p)}
    />
  )
}
// end of kit

/** Where the steps are written. */
const RX = 1020
/**
 * Size and weight of the numbers written beside the areas, spread into their labels so that the
 * scenes match.
 */
const NUMBER = { size: 56, weight: 800 } as const

/**
 * The keys are the values that `part` may have. `reverse` stands first and is therefore what an
 * unknown value shows.
 */
export default function DistApply(props: SceneInput) {
  return <Part input={props} parts={{ reverse: Reverse, split: Split, practice: Practice, recap: Recap }} />
}

/**
 * `since` is the time in seconds since the answer is due. It is negative before that, which leaves
 * the box and the tick hidden.
 */
type ResultProps = { value: number; y: number; P: Pal; since: number }

/** The last step, boxed and ticked. */
function Result({ value, y, P, since }: ResultProps) {
  // The box and the tick follow the width of the number. "=270" at size 80 is 215.2 wide, so the
  // box is 365.2 wide and the tick is centred 64 behind the last digit. The tick starts 0.4
  // seconds after the box.
  const expr = `=${value}`
  const { width } = layoutF(expr, 80)
  const p = clamp(since / 0.5)
  return (
    <g>
      <Card x={RX - 24} y={y - 92} w={width + 150} h={130} color={P.c} p={p} fillA={0.08} />
      <Formula expr={expr} x={RX} y={y} size={80} P={P} p={p} />
      <Check x={RX + width + 64} y={y - 30} s={48} p={clamp((since - 0.4) / 0.5)} color={P.ok} />
    </g>
  )
}

// Two products with a common factor

function Reverse(props: SceneInput) {
  // The beats go: common factor, joining, sum, answer. When neither words nor a second sentence
  // are found, they fall at 4.2, 6, 7.6 and 10 seconds.
  const { t, start, cue } = beats(props)
  const P = pal(props)
  // At least 1 each, so the sum cannot be 0 where the picture's scale is divided by it below. The
  // upper limits are wider than those in `meta`.
  const [c, a, b] = [int(props, "rc", 1, 9999), int(props, "ra", 1, 999), int(props, "rb", 1, 999)]
  const second = start(1, 6)
  const commonAt = cue("commonCue", 4.2)
  const joinAt = cue("joinCue", second, commonAt + 0.8)
  const tenAt = cue("tenCue", second + 1.6, joinAt + 1)
  const answerAt = cue("reverseAnsCue", second + 4, tenAt + 0.8)

  // One scale for both blocks, so their widths compare truly. Six and four take 60 units each and
  // fill 600 exactly; larger sums shrink to the same 600.
  const unit = Math.min(60, 600 / (a + b))
  const [wa, wb, y, h] = [a * unit, b * unit, 310, 380]
  const join = inOut((t - joinAt) / 0.8)
  // Centres the pair, with its gap of 120, on x = 560. By default the left block stands at 200 and
  // the right one at 680.
  const x1 = 560 - (wa + wb + 120) / 2
  // The left block keeps its place and the right one closes the gap: by default it moves from 680
  // to 560, where the left one ends.
  const x2 = x1 + wa + 120 * (1 - join)
  // The shared number swells in the half second after its cue and returns to its size from 0.4 to
  // 0.8 seconds after the joining starts.
  const pulse = clamp((t - commonAt) / 0.5) * (1 - sm((t - joinAt - 0.4) / 0.4))
  // The tags of the two products fade out while the tag of the whole comes in at the same answer
  // beat, so three results do not compete inside one block.
  const inside = 1 - sm((t - answerAt) / 0.4)
  const whole = { x: x1 + (wa + wb) / 2, y: y + h / 2 }

  // Kept as one object because the rings are found from it: moving or resizing this line moves
  // them along.
  const line = { expr: `^c${c}×^a${a}+^c${c}×^b${b}`, x: RX, y: 330, size: 72 }
  // The number beside a block's left edge, drawn once for each. The second copy disappears within
  // the first fifth of the joining, before the right block reaches the left one.
  const common = (x: number, opacity: number) => (
    <g transform={`translate(${x} ${y + 210}) scale(${1 + 0.15 * pulse})`} opacity={opacity}>
      <Label x={0} y={0} {...NUMBER} anchor="end" color={P.c}>
        {String(c)}
      </Label>
    </g>
  )
  // Two groups trade places during the joining: the separate numbers above the blocks fade by 1 -
  // join, and the brace with the sum fades in by join.
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "reverseChip")} color={P.c} p={sm(t / 0.4)} />
        <Block x={x1} y={y} w={wa} h={h} color={P.a} build={clamp((t + 0.7) / 0.8)} />
        <Block x={x2} y={y} w={wb} h={h} color={P.b} build={clamp((t + 0.3) / 0.8)} />
        <Brace x1={x1 - 16} y1={y + h - 4} x2={x1 - 16} y2={y + 4} side={-1} color={P.c} p={(t - 0.5) / 0.5} />
        {common(x1 - 56, sm((t - 0.6) / 0.4))}
        {common(x2 - 20, clamp(1 - 5 * join) * sm((t - 1) / 0.4))}
        <g opacity={1 - join}>
          <Label x={x1 + wa / 2} y={y - 30} {...NUMBER} anchor="middle" color={P.a} opacity={sm((t - 0.6) / 0.4)}>
            {String(a)}
          </Label>
          <Label x={x2 + wb / 2} y={y - 30} {...NUMBER} anchor="middle" color={P.b} opacity={sm((t - 1) / 0.4)}>
            {String(b)}
          </Label>
        </g>
        <g opacity={join}>
          <Brace
            x1={x1 + 4}
            y1={y - 18}
            x2={x1 + wa + wb - 4}
            y2={y - 18}
            side={-1}
            color={P.text}
            p={(t - joinAt - 0.5) / 0.5}
          />
          <Chain
            x={whole.x}
            y={y - 64}
            size={58}
            P={P}
            t={t}
            anchor="middle"
            segs={[
              [`^a${a}+^b${b}`, joinAt + 0.5],
              [`=${a + b}`, tenAt],
            ]}
          />
        </g>
        <Tag
          expr={`^c${c}×^a${a}`}
          x={x1 + wa / 2}
          y={whole.y}
          size={46}
          P={P}
          color={P.a}
          p={clamp((t - 0.9) / 0.4) * inside}
        />
        <Tag
          expr={`^c${c}×^b${b}`}
          x={x2 + wb / 2}
          y={whole.y}
          size={46}
          P={P}
          color={P.b}
          p={clamp((t - 1.2) / 0.4) * inside}
        />
        <Tag
          expr={`^c${c}×${a + b}=${c * (a + b)}`}
          {...whole}
          size={56}
          P={P}
          color={P.c}
          p={clamp((t - answerAt) / 0.5)}
        />

        <Formula {...line} P={P} p={clamp((t - start(0, 0.4) - 0.6) / 1.2)} />
        {[0, 1].map(k => {
          // Asks the layout for the place, so the ring adapts to the digits. With the defaults the
          // two finds are tokens 0 and 4 of "27×6+27×4", and each ring is 0.5 × 87.84 + 11 = 54.92
          // wide to either side.
          const { x, y: middle, w } = tokAt(line, tokIndex(line.expr, String(c), k))
          return (
            <Ring
              key={k}
              x={x}
              y={middle}
              rx={0.5 * w + 11}
              ry={45}
              p={clamp((t - commonAt - 0.25 * k) / 0.5)}
              color={P.c}
            />
          )
        })}
        <Formula expr={`=^c${c}×(^a${a}+^b${b})`} x={RX} y={470} size={72} P={P} p={clamp((t - joinAt) / 0.8)} />
        <Formula expr={`=^c${c}×${a + b}`} x={RX} y={610} size={72} P={P} p={clamp((t - tenAt) / 0.6)} />
        <Result value={c * (a + b)} y={772} P={P} since={t - answerAt} />
      </Svg>
    </Frame>
  )
}

// A number that is nearly a round one

function Split(props: SceneInput) {
  // One area stands for the product and a narrow strip is cut off it. When neither words nor a
  // second sentence are found, the beats fall at 2, 5.8, 7 and 8.2 seconds.
  const { t, start, cue } = beats(props)
  const P = pal(props)
  const [c, a, b] = [int(props, "sc", 1, 9999), int(props, "sa", 1, 99999), int(props, "sb", 1, 9999)]
  // The number to be split is derived from its parts, so the picture and the equation cannot
  // disagree. Both parts are at least 1, hence n is at least 2.
  const n = a + b
  const second = start(1, 4.4)
  const splitAt = cue("splitCue", 2)
  // Held back by the second sentence rather than by the splitting; the two beats after it are
  // chained to this one.
  const bigAt = cue("bigCue", second + 1.4, second + 0.4)
  const smallAt = cue("smallCue", second + 2.6, bigAt + 0.8)
  const answerAt = cue("splitAnsCue", second + 3.8, smallAt + 0.8)

  const [x, y, h] = [210, 310, 250]
  // The large part takes its true share of 1240: for 100 and 1 that is about 1227.7.
  const wa = (1240 * a) / n
  // The true share of 1 out of 101 would be about 12.3, too thin to show well, so it is widened to
  // 14. For very small shares the strip is thus not to scale, and the total slightly exceeds 1240.
  const wb = Math.max(14, (1240 * b) / n)
  // Drives several changes at once: the unsplit formula is gone at 0.5, where the split one begins
  // to be written, and the block shrinks from wa + wb to wa.
  const split = inOut((t - splitAt) / 0.7)
  const grow = clamp(t + 0.1)
  // Once the block has narrowed, which takes 0.7 seconds, the strip is built at its edge and
  // drifts 10 units away, so that a gap shows between the two.
  const strip = x + wa + 10 * clamp((t - splitAt - 0.6) / 0.4)
  const stripMiddle = strip + wb / 2

  // Used for the chain and for the box around its last number. By default these are "=3800", "+38"
  // and "=3838".
  const steps = [`=${c * a}`, `+${c * b}`, `=${c * n}`]
  // Repeats the chain's centre 960 and size 84; change them together with it. By default the line
  // is 729.12 wide and ends at 1324.56.
  const right = 960 + layoutF(steps.join(""), 84).width / 2
  // Goes back by the digits alone, without the sign, so the box surrounds 3838 and not "=":
  // 1324.56 - 204.96 = 1119.6.
  const left = right - layoutF(String(c * n), 84).width
  // Governs the box and everything to its right. The clock there is a fixed full ring showing 3,
  // not a running countdown.
  const answer = clamp((t - answerAt) / 0.5)
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "splitChip")} color={P.c} p={sm(t / 0.4)} />
        <Formula
          expr={`^c${c}×${n}`}
          x={960}
          y={225 - 40 * split}
          size={104}
          P={P}
          anchor="middle"
          p={clamp((t + 0.6) / 0.8)}
          opacity={clamp(1 - 2 * split)}
        />
        <Formula
          expr={`^c${c}×(^a${a}+^b${b})`}
          x={960}
          y={225 + 40 * (1 - split)}
          size={104}
          P={P}
          anchor="middle"
          p={clamp(2 * split - 1)}
        />
        <Block
          x={x}
          y={y}
          w={mix(wa + wb, wa, split)}
          h={h}
          color={split > 0.02 ? P.a : P.text}
          fill={split > 0.02 ? 1 : 0.5}
          build={grow}
        />
        <Brace x1={x - 16} y1={y + h - 4} x2={x - 16} y2={y + 4} side={-1} color={P.c} p={grow} />
        <Label x={x - 54} y={y + 145} {...NUMBER} anchor="end" color={P.c} opacity={sm((t - 0.8) / 0.4)}>
          {String(c)}
        </Label>
        <g opacity={1 - split}>
          <Brace x1={x + 4} y1={y + 268} x2={x + wa + wb - 4} y2={y + 268} color={P.text} p={(t - 1) / 0.5} />
          <Label
            x={x + (wa + wb) / 2}
            y={y + 354}
            {...NUMBER}
            anchor="middle"
            color={P.text}
            opacity={sm((t - 1.2) / 0.4)}
          >
            {String(n)}
          </Label>
        </g>
        {split > 0.9 && (
          <Block x={strip} y={y} w={wb} h={h} color={P.b} build={clamp((t - splitAt - 0.7) / 0.3)} fill={2} />
        )}
        <Brace x1={x + 4} y1={y + 268} x2={x + wa - 4} y2={y + 268} color={P.a} p={(t - splitAt - 0.8) / 0.5} />
        <Label x={x + wa / 2} y={y + 354} {...NUMBER} anchor="middle" color={P.a} opacity={sm((t - splitAt - 1) / 0.4)}>
          {String(a)}
        </Label>
        <Arrow
          x1={stripMiddle + 70}
          y1={y + 326}
          x2={stripMiddle + 4}
          y2={y + 260}
          head={16}
          color={P.b}
          p={(t - splitAt - 1.1) / 0.4}
        />
        <Label x={stripMiddle + 84} y={y + 342} {...NUMBER} color={P.b} opacity={sm((t - splitAt - 1.2) / 0.4)}>
          {String(b)}
        </Label>

        <Tag
          expr={`^c${c}×^a${a}=${c * a}`}
          x={x + wa / 2}
          y={y + h / 2}
          size={60}
          P={P}
          color={P.a}
          p={clamp((t - bigAt) / 0.45)}
        />
        {t > smallAt && (
          <path
            d={`M${strip + wb + 4} ${y + h / 2}H1560`}
            {...stroked(P.b, 4)}
            strokeDasharray="10 8"
            opacity={clamp((t - smallAt) / 0.3)}
          />
        )}
        <Tag
          expr={`^c${c}×^b${b}=${c * b}`}
          x={1700}
          y={y + h / 2}
          size={48}
          P={P}
          color={P.b}
          p={clamp((t - smallAt) / 0.45)}
        />
        <Chain
          x={960}
          y={790}
          size={84}
          P={P}
          t={t}
          anchor="middle"
          segs={[
            [steps[0], bigAt + 0.3],
            [steps[1], smallAt + 0.3],
            [steps[2], answerAt],
          ]}
        />
        {answer > 0 && (
          <g>
            <rect
              x={left - 8}
              y={706}
              width={right - left + 16}
              height={110}
              rx={18}
              {...stroked(P.c, 5)}
              {...drawn(answer)}
            />
            <Timer x={right + 120} y={752} r={48} p={1} secs={3} on={answer} color={P.ok} />
            <Check x={right + 210} y={752} s={44} p={clamp((t - answerAt - 0.4) / 0.5)} color={P.ok} />
            <Label x={right + 120} y={852} size={36} weight={800} anchor="middle" color={P.ok} opacity={answer}>
              {txt(props, "splitBadge")}
            </Label>
          </g>
        )}
      </Svg>
    </Frame>
  )
}

// The exercise

function Practice(props: SceneInput) {
  // The question stands in the middle, a pause is counted down, and then the line moves right to
  // make room for the area and the steps. The pause lies between the end of the first sentence and
  // the start of the second.
  const { t, start, end, cue } = beats(props)
  const P = pal(props)
  const [c, a, b] = [int(props, "pc", 1, 9999), int(props, "pa", 1, 9999), int(props, "pb", 1, 9999)]
  const asked = end(0, 4.6)
  const second = start(1, 7)
  // The first product waits for the second sentence even if its word is found earlier. When
  // nothing is found, the beats fall at 7.1, 8.4, 10 and 11.4 seconds.
  const firstAt = cue("pMulCue", second + 0.1, second)
  const smallAt = cue("pSmallCue", second + 1.4, firstAt + 1)
  const sumAt = cue("pSumCue", second + 3, smallAt + 0.8)
  const answerAt = cue("pAnsCue", second + 4.4, sumAt + 0.8)

  // Without "=?", because that ending is written with the stem at first and later fades by itself.
  const stem = `^c${c}×(^a${a}+^b${b})`
  // Starts half a second before the second sentence and ends 0.3 seconds into it.
  const move = inOut((t - second + 0.5) / 0.8)
  const size = mix(118, 72, move)
  // Starts from the left end of the centred question, not from its centre, since the stem is
  // placed by its left end throughout and must not jump when the move begins.
  const left = mix(layoutF(`${stem}=?`, 118, 960, "middle").left, RX, move)
  const written = clamp(t + 0.6)
  // Shared by the stem and the "=?", so both shrink and rise together on one baseline.
  const line = { y: mix(400, 300, move), size, P }

  // From the end of the question to the start of the move. With the fallback times it is 7 - 0.5 -
  // 4.6 = 1.9 seconds.
  const pause = second - 0.5 - asked
  // Fades in around the end of the question and out as the line begins to move, so the timer is
  // gone before the area has grown over its place.
  const thinking = sm((t - asked + 0.2) / 0.4) * (1 - sm((t - second + 0.5) / 0.4))
  // Runs from 1 to 0 over the pause, and over at least half a second, which also rules out a
  // division by zero. The figure shown is this share of the rounded pause, rounded up: a pause of
  // 1.9 counts 2, then 1 from the halfway point. The tiny subtraction there keeps rounding noise
  // from holding a figure too long.
  const rest = clamp(1 - (t - asked) / Math.max(0.5, pause))

  const area = clamp((t - second) / 0.9)
  // At most 16 units for each one, and at most 720 for both. For 40 and 4 the widths are 640 and
  // 64; a very small second number is still 18 wide.
  const unit = Math.min(16, 720 / (a + b))
  const [wa, wb, x, y, h] = [a * unit, Math.max(18, b * unit), 220, 320, 380]
  // The middle of the second block behind its gap of 8, by default 900. Its number, the arrow and
  // the product's tag all line up on it.
  const small = x + wa + 8 + wb / 2
  // Until the move begins the question is one formula, so the writing runs through to the question
  // mark. Then it becomes two, letting "=?" fade alone; since widths add up, the change does not
  // show. The stem is drawn complete from then on, so the writing has to be over before.
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "practiceChip")} color={P.c} p={sm(t / 0.4)} />
        {move === 0 ? (
          <Formula expr={`${stem}=?`} x={left} {...line} p={written} />
        ) : (
          <>
            <Formula expr={stem} x={left} {...line} />
            <Formula expr="=?" x={left + layoutF(stem, size).width} {...line} opacity={1 - move} />
          </>
        )}
        <Timer
          x={760}
          y={640}
          r={64}
          p={rest}
          secs={Math.ceil(rest * Math.max(1, Math.round(pause)) - 1e-6)}
          on={thinking}
          color={P.c}
        />
        <Label x={860} y={656} size={50} weight={800} color={P.text} opacity={thinking}>
          {txt(props, "thinkLabel")}
        </Label>
        {area > 0 && (
          <g>
            <Block x={x} y={y} w={wa} h={h} color={P.a} build={area} />
            <Block x={x + 8 + wa} y={y} w={wb} h={h} color={P.b} build={clamp(2 * area - 1)} fill={2} />
            <Brace x1={x - 16} y1={y + h - 4} x2={x - 16} y2={y + 4} side={-1} color={P.c} p={area} />
            <Label x={x - 52} y={y + 210} {...NUMBER} anchor="end" color={P.c} opacity={area}>
              {String(c)}
            </Label>
            <Brace x1={x + 4} y1={y - 18} x2={x + wa - 4} y2={y - 18} side={-1} color={P.a} p={1.5 * area - 0.5} />
            <Label x={x + wa / 2} y={y - 60} {...NUMBER} anchor="middle" color={P.a} opacity={clamp(2 * area - 1)}>
              {String(a)}
            </Label>
            <Label x={small} y={y - 34} {...NUMBER} anchor="middle" color={P.b} opacity={clamp(2 * area - 1)}>
              {String(b)}
            </Label>
          </g>
        )}
        <Tag
          expr={String(c * a)}
          x={x + wa / 2}
          y={y + h / 2}
          size={70}
          P={P}
          color={P.a}
          p={clamp((t - firstAt - 0.3) / 0.45)}
        />
        <Arrow x1={small} y1={y + 470} x2={small} y2={y + 392} head={16} color={P.b} p={(t - smallAt) / 0.4} />
        <Tag expr={String(c * b)} x={small} y={y + 510} size={56} P={P} color={P.b} p={clamp((t - smallAt) / 0.45)} />
        <Formula expr={`=^c${c}×^a${a}+^c${c}×^b${b}`} x={RX} y={440} size={72} P={P} p={clamp((t - firstAt) / 1.2)} />
        <Chain
          x={RX}
          y={580}
          size={72}
          P={P}
          t={t}
          segs={[
            [`=${c * a}`, sumAt],
            [`+${c * b}`, sumAt + 0.5],
          ]}
        />
        <Result value={c * (a + b)} y={742} P={P} since={t - answerAt} />
      </Svg>
    </Frame>
  )
}

// Both ways, and the question of the beginning

function Recap(props: SceneInput) {
  // Both `at` and `cue` are needed: the closing beat has its own rule for an empty text.
  const { t, at, cue, start, end } = beats(props)
  const P = pal(props)
  // Only the letters shown can be changed. The roles in front of them stay a, b and c, so the
  // colours keep their meaning.
  const [la, lb, lc] = lettersOf(props)
  const forwardAt = cue("forwardCue", 1.6)
  const backwardAt = cue("backwardCue", 3.6, forwardAt + 1)
  // Spaces are removed first, so a text of nothing but spaces counts as empty too.
  const closing = tight(txt(props, "closing"))
  // Without a closing formula the time is infinite, so the examples do not fade and the tag stays
  // at p = 0. Otherwise it waits for the second sentence, even when the word also occurs in the
  // first.
  const closingAt = closing
    ? Math.max(start(1, 6), at(txt(props, "closingCue"), start(1, 6) + 0.6))
    : Number.POSITIVE_INFINITY
  // The viewer is asked first.
  const answerAt = Math.max(closingAt + 1, end(1, 8) + 0.7)
  const isAnswered = t >= answerAt
  // Replaces what follows the last equals sign: "^c38×101=3838" becomes "^c38×101=?". A text
  // without that sign is shown unchanged both times.
  const question = closing.replace(/=[^=]*$/, "=?")

  // Both sides are kept apart so that each can be measured; joined by "=" they are the formula on
  // screen.
  const [L, R] = [`(^a${la}+^b${lb})×^c${lc}`, `^a${la}×^c${lc}+^b${lb}×^c${lc}`]
  const { left, right } = layoutF(`${L}=${R}`, 110, 960, "middle")
  // The middle of each side, where the arrows begin and end. Size 110 and centre 960 must match
  // the formula drawn below.
  const from = left + layoutF(L, 110).width / 2
  const to = right - layoutF(R, 110).width / 2
  // Here p is elapsed seconds and not a share: the arrow takes 0.7 of them and the word follows
  // 0.2 later. The order of `ends` sets the direction, while the word stays in the middle either
  // way.
  const way = (y: number, textY: number, p: number, word: string, ends: readonly [number, number]) => (
    <g>
      <Arrow x1={ends[0]} y1={y} x2={ends[1]} y2={y} width={6} head={22} color={P.c} p={p / 0.7} />
      <Label
        x={(from + to) / 2}
        y={textY}
        size={50}
        weight={800}
        anchor="middle"
        color={P.c}
        opacity={sm((p - 0.2) / 0.4)}
      >
        {word}
      </Label>
    </g>
  )
  // Cut to four, since that is what the row holds: four cards of 410 and three gaps of 26 are 1718
  // wide.
  const examples = list(props, "examples").slice(0, 4).map(tight)
  // Centres the row whatever its length; four cards start at 101. The maximum avoids a negative
  // gap for an empty list.
  const first = 960 - (410 * examples.length + 26 * Math.max(0, examples.length - 1)) / 2
  // When the answer arrives, the tag's text changes at once and its p restarts at 0.5 rather than
  // 0. At that value it is already opaque, so the frame makes a small bounce instead of vanishing
  // and returning.
  return (
    <Frame input={props}>
      <Svg>
        <Chip text={txt(props, "recapChip")} color={P.c} p={sm(t / 0.4)} />
        <Formula expr={`${L}=${R}`} x={960} y={470} size={110} P={P} anchor="middle" p={clamp((t + 0.7) / 1.4)} />
        {way(300, 268, t - forwardAt, txt(props, "forward"), [from, to])}
        {way(540, 610, t - backwardAt, txt(props, "backward"), [to, from])}
        <g opacity={1 - sm((t - closingAt) / 0.3)}>
          {examples.map((expr, i) => {
            // The cards start a second after the first arrow, each 0.35 seconds behind its
            // neighbour.
            const p = clamp((t - forwardAt - 1 - 0.35 * i) / 0.5)
            // Either mark is enough to turn the card red: the role x or the unequal sign.
            const isWrong = /\^x|≠/.test(expr)
            // The step is a card of 410 plus its gap of 26, the same figures as in `first`.
            const x = first + 436 * i
            // Measured at size 1, the width is in em, so 374 divided by it is the largest size
            // that leaves 18 free on each side. The default with "≠" is 8.8 em wide and gets 42.5
            // instead of 44.
            return (
              <g key={i}>
                <Card
                  x={x}
                  y={680}
                  w={410}
                  h={120}
                  color={isWrong ? P.x : P.muted}
                  fillA={isWrong ? 0.06 : 0.05}
                  p={p}
                  stroke={3}
                />
                <Formula
                  expr={expr}
                  x={x + 205}
                  y={756}
                  size={Math.min(44, 374 / Math.max(1, layoutF(expr, 1).width))}
                  P={P}
                  anchor="middle"
                  p={p}
                />
              </g>
            )
          })}
        </g>
        <Tag
          expr={isAnswered ? closing : question}
          x={960}
          y={750}
          size={100}
          P={P}
          color={P.c}
          p={isAnswered ? clamp(0.5 + (t - answerAt) / 0.6) : clamp((t - closingAt - 0.3) / 0.5)}
        />
      </Svg>
    </Frame>
  )
}
