// 《认识分数》离开蛋糕之后：圆、纸和苹果的二分之一，二分之一和四分之一哪个大，最后是一条彩带的小练习。
// part 选画面；数量由 appleCount、barParts、segments 等决定，写着数字的文字、旁白和卡点词要跟着改。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Ease-out: quick at first, slow at the end. Halfway through, 1 - 0.5 ** 3 = 0.875 of the way is
 * already done.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The two halves meet at p = 0.5, where each gives 0.5; p = 0.25 gives 0.0625
 * and its mirror 0.75 gives 0.9375.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from -1 to 0, so the cubic starts at 1 - 2.5 + 1.5 = 0 and ends at 1. Its peak
  // lies at left = -0.4, that is 60 % of the time: 1 - 0.16 + 0.24 = 1.08.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * A fade of 0 seconds is skipped and not computed, since t / 0 would be NaN on the first frame.
 * The lower of the two fades wins, so a scene shorter than both together still fades smoothly.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // Word timings in one sentence are enough to switch the lag off for every cue. Without them,
  // each cue that is found moves 0.08 s later.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // The fallback is returned as it stands, without the lag. An empty phrase skips the lookup, so
    // clearing a cue parameter puts that beat on its fallback.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Unlike `at`, this adds the lag whether or not there are word timings, because a sentence's
    // start is the start of its recording. A missing sentence gives the bare fallback.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // An empty string counts as a value, so a text can be blanked on purpose. Other types, undefined
  // among them, give way to the default in `meta`, and a key without a default gives "".
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Candidates in order of preference. An empty array is passed over like a missing one, so
  // callers get at least one item as long as the default has one.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

function num({ params }: SceneInput, key: string): number {
  // The first finite number wins: the parameter, then the default, then 0. A text such as "abc"
  // turns into NaN and so falls through to the default.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  const asked = String(input.params.part)
  // `hasOwn` keeps inherited names such as "toString" from being taken for a part. An unknown or
  // missing name falls back to the first key, so the order of the record matters.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * `meta` is a const declared further down. That works because this runs at render time, after the
 * module has been evaluated. An entry that is a bare string, like `part`, has no `default` and
 * yields undefined.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Arrays and other objects are turned into NaN by hand, because Number([]) would be 0 and would
 * hide the default.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // Only hex colours can take the alpha: "#7fe3a1" with 0.1 becomes rgba(127,227,161,0.1). Any
  // other notation comes back unchanged and therefore opaque if it was so before.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  // Both colours have to be hex, otherwise `from` comes back unmixed. Black with 13 % white gives
  // 255 * 0.13 = 33.15, rounded to rgb(33,33,33).
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

/**
 * Reads #rgb and #rrggbb; names, rgb() and hex with alpha give undefined, which the callers take
 * as "leave the colour alone". "#fa0" is doubled to ffaa00 and read in pairs as 255, 170, 0.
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
  // The smaller ratio wins, so the whole picture stays visible and the spare room is split evenly.
  // A frame of 1080 × 1920 gives fit = 0.5625, no shift in x and (1920 - 607.5) / 2 = 656.25 px in
  // y.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The shift is worked out for a picture scaled from its top left corner, hence the origin "0 0";
  // the default origin in the middle would push it out of place.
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
  // The outer box paints the background over the whole frame, including bands beside the scaled
  // picture. The inner box cuts off what is drawn outside 1920 × 1080, as the Svg inside lets its
  // content overflow.
  return (
    <div style={{ position: "absolute", inset: 0, background: bg, color, fontFamily: input.fonts.text }}>
      <div style={{ ...intoFrame(input), overflow: "hidden" }}>
        {ground}
        <div style={{ ...FILL, opacity }}>{children}</div>
      </div>
    </div>
  )
}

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
 * Its y is 460 and not 540, the true middle. As the camera's view it gives translate(0 0)
 * scale(1), so the picture stands as drawn.
 */
const WHOLE: View = { x: W / 2, y: 460, zoom: 1 }

/** The transform of all that the camera sees: it stands at the first view, and takes a way to each further one. */
function camera(t: number, first: View, ...ways: readonly (readonly [at: number, view: View, seconds?: number])[]) {
  // Each way blends from wherever the ways before it have brought the view, so they must be listed
  // in order of time. Before its `at` a way changes nothing, and once over it holds its view.
  let { x, y, zoom } = first
  for (const [at, view, seconds = 1.2] of ways) {
    const p = inOut((t - at) / seconds)
    x = mix(x, view.x, p)
    y = mix(y, view.y, p)
    zoom = mix(zoom, view.zoom, p)
  }
  // Puts the viewed point at (960, 460). For the view 480, 325 at zoom 1.75 this is translate(120
  // -108.75), and 120 + 480 * 1.75 = 960.
  return `translate(${WHOLE.x - x * zoom} ${WHOLE.y - y * zoom}) scale(${zoom})`
}

// Texts

type Anchor = "start" | "middle" | "end"

/** The size at which a text fits into its room. Chinese characters are square, all others about half as wide. */
function fitted(size: number, text: string, room = Number.POSITIVE_INFINITY): number {
  // An estimate in units of the type size, counted by code point and without letter spacing. "所以
  // 1/4 更大？" has five wide and five narrow characters: 5 + 2.8 = 7.8, so a room of 350 brings size
  // 46 down to about 44.9.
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
 * `y` is the baseline and not the middle of the letters, so callers that centre a label add about
 * a third of its size. The child has to be a plain string, because `fitted` measures it; numbers
 * must be converted first.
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
  // The box follows the number of characters and its type does not shrink: four characters give 38
  // * 4 + 64 = 216. Each counts as a full square, so Latin text gets a roomier box.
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
  const length = Math.hypot(x2 - x1, y2 - y1)
  // Unit vector along the line. `point` turns it by a quarter for the way out, so one path serves
  // any direction. The two ends must differ, as a length of 0 would divide by zero.
  const [ux, uy] = [(x2 - x1) / length, (y2 - y1) / length]
  // Depth of the bend; the tip reaches twice as far. Short braces get a flatter one, for instance
  // 12 at a length of 60, so that the curves still fit between the ends and the middle.
  const d = Math.min(18, length / 5)
  const point = (along: number, off: number) => {
    const out = off * side
    return `${(x1 + along * ux - out * uy).toFixed(1)} ${(y1 + along * uy + out * ux).toFixed(1)}`
  }
  const middle = length / 2
  const path = [
    `M${point(0, 0)}Q${point(0, d)} ${point(d, d)}L${point(middle - d, d)}`,
    `Q${point(middle, d)} ${point(middle, 2 * d)}Q${point(middle, d)} ${point(middle + d, d)}`,
    `L${point(length - d, d)}Q${point(length, d)} ${point(length, 0)}`,
  ]
  // `drawn` uses the dash pattern for its progress, so a path that is itself dashed can't use it.
  // That is why the dashed lines in the scenes fade or grow by their length.
  return <path d={path.join("")} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * `as const` keeps "round" a literal type, which the SVG props require when this is spread. It
 * sets fill to none, so shapes that want an outline and a fill must put their `fill` after the
 * spread.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })
// end of kit

// kit
/** `take` is the colour of what is taken and of the numerator, `part` that of the equal parts and the denominator. */
type Pal = Record<"bg" | "text" | "muted" | "take" | "part" | "ok" | "no", string>

const pal = (props: SceneInput): Pal => ({
  bg: props.theme.background,
  text: props.theme.text,
  muted: props.theme.muted,
  take: props.theme.accent,
  part: txt(props, "partColor"),
  ok: "#7fe3a1",
  no: "#ff6b78",
})

/** A count that a picture can show. */
const n2 = (props: SceneInput, key: string, lo = 1, hi = 12) => int(props, key, lo, hi)

/** Runs from 0 at second `a` to 1, a little too far on the way. */
const pop = (t: number, a: number, d = 0.4) => (t <= a ? 0 : back((t - a) / d))

// The ground

type FrameProps = { input: SceneInput; t: number; dur: number; fade?: [into: number, out: number]; children: ReactNode }

/** The root of every scene. Scenes meet in cross-fades, so few fade by themselves. */
function Frame({ input, t, dur, fade = [0, 0], children }: FrameProps) {
  // With the default fade of [0, 0] the opacity stays at 1 for the whole scene, and the cross-fade
  // is left to whatever joins the scenes.
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Ground P={P} />} opacity={fadeEdges(t, dur, ...fade)}>
      {children}
    </Stage>
  )
}

/** A tablecloth with sugar sprinkles. */
function Ground({ P }: { P: Pal }) {
  // The fixed seed gives the same sprinkles on every render. Each frame is rendered anew, so
  // changing random numbers would make the cloth flicker.
  const r = seeded(7)
  // Four numbers are drawn per sprinkle, in this order; one more or one less would shift all that
  // follow. The last one picks among three colours by Math.floor(3 * hue), which needs it to stay
  // below 1.
  const sprinkles = Array.from({ length: 70 }, () => [W * r(), H * r(), 360 * r(), r()])
  return (
    <Svg>
      <radialGradient id="fr-light" cx="50%" cy="42%" r="75%">
        <stop offset="0%" stopColor={blend(P.bg, "#ffffff", 0.13)} />
        <stop offset="100%" stopColor={blend(P.bg, "#000000", 0.18)} />
      </radialGradient>
      <rect width={W} height={H} fill="url(#fr-light)" />
      {sprinkles.map(([x, y, turn, hue], i) => (
        <rect
          key={i}
          width={20}
          height={7}
          rx={3.5}
          transform={`translate(${x} ${y}) rotate(${turn})`}
          fill={[P.take, P.part, P.text][Math.floor(3 * hue)]}
          opacity={0.1}
        />
      ))}
    </Svg>
  )
}

// The written fraction

type FracProps = {
  /** The middle of the bar. */
  x: number
  y: number
  size: number
  num: string | number
  den: string | number
  P: Pal
  numP?: number
  denP?: number
  barP?: number
  glowNum?: number
  glowDen?: number
  numColor?: string
  denColor?: string
}

/** It is written as one says it: bar, denominator, numerator, each with its own progress. */
function Frac({ x, y, size, num, den, P, barP = 1, ...rest }: FracProps) {
  const { numP = 1, denP = 1, glowNum = 0, glowDen = 0, numColor = P.take, denColor = P.part } = rest
  const texts = [String(num), String(den)]
  // "?" counts as a digit, so a fraction waiting for its numbers has the same spacing as the
  // finished one. One character of any other kind switches both terms to the wider layout meant
  // for words.
  const digits = /^[\d?？]+$/.test(texts.join(""))
  const length = Math.max(...texts.map(text => [...text].length))
  // The bar follows the longer term. A 1/2 at size 150 gets 1 * 150 * 0.6 + 82.5 = 172.5, and a
  // two-digit denominator widens it to 262.5.
  const w = length * size * (digits ? 0.6 : 1) + 0.55 * size
  // Baselines as shares of the size, measured from the bar. At size 150 and y = 308 the numerator
  // stands on 282.5 and the denominator on 438.5.
  const [above, below] = digits ? [0.17, 0.87] : [0.3, 1.04]
  return (
    <>
      <path d={`M${x - w / 2} ${y} h${w}`} {...stroked(P.text, Math.max(5, 0.07 * size))} {...drawn(barP)} />
      <Term x={x} y={y - above * size} size={size} text={texts[0]} p={numP} glow={glowNum} color={numColor} />
      <Term x={x} y={y + below * size} size={size} text={texts[1]} p={denP} glow={glowDen} color={denColor} />
    </>
  )
}

type TermProps = { x: number; y: number; size: number; text: string; p: number; glow: number; color: string }

function Term({ x, y, size, text, p, glow, color }: TermProps) {
  // Nothing is drawn before the term's turn, since the scale would start at 0.7 and not at 0. From
  // there `back` carries it to 0.7 + 0.3 * 1.08 = 1.024 and then to 1; a full glow adds 14 %.
  if (p <= 0) return null
  const type = { textAnchor: "middle", fontSize: size, fontWeight: 800 } as const
  return (
    <g
      opacity={clamp(p)}
      transform={`translate(${x} ${y}) scale(${(0.7 + 0.3 * back(p)) * (1 + 0.14 * glow)})`}
      {...type}
    >
      {glow > 0.02 && (
        <text {...stroked(color, 0.14 * size)} opacity={0.3 * clamp(glow)}>
          {text}
        </text>
      )}
      <text fill={color}>{text}</text>
    </g>
  )
}

// Marks

type MarkProps = { x: number; y: number; s: number; p: number; color: string }

function Check({ x, y, s, p, color }: MarkProps) {
  // The steps add up to 0.84 * s across, from -0.42 to +0.42, so `x` is the middle of the tick
  // between its two ends.
  const path = `M${x - 0.42 * s} ${y + 0.04 * s}l${0.3 * s} ${0.3 * s}l${0.54 * s} ${-0.66 * s}`
  return <path d={path} {...stroked(color, Math.max(6, 0.14 * s))} {...drawn(p)} />
}

function Cross({ x, y, s, p, color }: MarkProps) {
  // The strokes come one after the other: the first uses 2 * p and is done at p = 0.5, the second
  // uses 2 * p - 1 and starts there.
  const [a, width] = [0.38 * s, Math.max(6, 0.14 * s)]
  return (
    <>
      <path d={`M${x - a} ${y - a}l${2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p)} />
      <path d={`M${x + a} ${y - a}l${-2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p - 1)} />
    </>
  )
}

type BadgeProps = { x: number; y: number; n: number; p: number; color: string; P: Pal; r?: number }

function Badge({ x, y, n, p, color, P, r = 36 }: BadgeProps) {
  // The badge grows from nothing with `back` and is fully opaque at p = 0.5, so its overshoot is
  // seen in full colour. The disc sits around the origin, and 0.36 * r lowers the baseline to
  // centre the number.
  if (p <= 0) return null
  return (
    <g transform={`translate(${x} ${y}) scale(${back(p)})`} opacity={sm(2 * p)}>
      <circle r={r} fill={color} stroke={P.bg} strokeWidth={4} />
      <Label x={0} y={0.36 * r} size={1.05 * r} weight={800} anchor="middle" spacing={0} color={P.bg}>
        {String(n)}
      </Label>
    </g>
  )
}
// end of kit

export const meta = {
  title: "认识分数 · 形状、比较和练习",
  description: "同一个二分之一在圆、纸和苹果上；分得越多每份越小；一道留时间想的彩带练习。",
  params: {
    part: "由分镜指定：shapes 各种形状、compare 比大小、practice 练习",
    partColor: { label: "份数的颜色", type: "color", default: "#ffd25e" },
    shapesChip: { label: "形状一幕的角标", type: "text", default: "都是一半", maxLength: 8 },
    circleNote: { label: "圆的名字", type: "text", default: "一个圆", maxLength: 8 },
    paperNote: { label: "纸的名字", type: "text", default: "一张纸", maxLength: 8 },
    appleNote: { label: "苹果的名字", type: "text", default: "六个苹果", maxLength: 10 },
    appleCount: { label: "苹果个数", type: "number", default: 6, min: 2, max: 12, step: 1, help: "要能平均分成几组" },
    appleGroups: { label: "分成几组", type: "number", default: 2, min: 2, max: 6, step: 1 },
    appleTake: { label: "取几组", type: "number", default: 1, min: 1, max: 6, step: 1 },
    groupLabel: { label: "每组的说明", type: "text", default: "每组 3 个", maxLength: 10 },
    halfCue: { label: "半个圆的卡点词", type: "text", default: "半个圆", maxLength: 8 },
    foldCue: { label: "对折的卡点词", type: "text", default: "对折", maxLength: 8 },
    paintCue: { label: "涂纸的卡点词", type: "text", default: "涂上", maxLength: 8 },
    paperFracCue: { label: "纸的分数的卡点词", type: "text", default: "也是", maxLength: 8 },
    splitCue: { label: "苹果分组的卡点词", type: "text", default: "平均分成", maxLength: 8 },
    groupCue: { label: "每组说明的卡点词", type: "text", default: "每组", maxLength: 8 },
    lassoCue: { label: "圈起苹果的卡点词", type: "text", default: "其中一组", maxLength: 8 },
    appleFracCue: { label: "苹果的分数的卡点词", type: "text", default: "全部的", maxLength: 10 },
    compareChip: { label: "比大小的角标", type: "text", default: "哪个更大", maxLength: 8 },
    barParts: { label: "每条巧克力切几块", type: "list", default: ["2", "4", "8"], min: 2, max: 3, maxLength: 3 },
    trapLine: { label: "容易上当的理由", type: "text", default: "4 比 2 大", maxLength: 10 },
    trapAsk: { label: "容易上当的结论", type: "text", default: "所以 1/4 更大？", maxLength: 10 },
    ruleA: { label: "规律上半句", type: "text", default: "份数越多", maxLength: 6 },
    ruleB: { label: "规律下半句", type: "text", default: "每份越小", maxLength: 6 },
    trapCue: { label: "上当的卡点词", type: "text", default: "四比二大", maxLength: 8 },
    cutACue: { label: "切第一条的卡点词", type: "text", default: "切成两块", maxLength: 8 },
    cutBCue: { label: "切第二条的卡点词", type: "text", default: "切成四块", maxLength: 8 },
    takeCue: { label: "各取一块的卡点词", type: "text", default: "各取一块", maxLength: 8 },
    winCue: { label: "比出大小的卡点词", type: "text", default: "二分之一更大", maxLength: 10 },
    ruleCue: { label: "规律的卡点词", type: "text", default: "份数越多", maxLength: 8 },
    practiceChip: { label: "练习的角标", type: "text", default: "练一练", maxLength: 6 },
    segments: { label: "彩带分成几段", type: "number", default: 5, min: 2, max: 10, step: 1 },
    painted: { label: "涂几段", type: "number", default: 3, min: 1, max: 10, step: 1 },
    totalPrefix: { label: "总段数前的词", type: "text", default: "平均分成", maxLength: 6 },
    paintPrefix: { label: "涂色段数前的词", type: "text", default: "涂了", maxLength: 6 },
    unit: { label: "量词", type: "text", default: "段", maxLength: 2 },
    question: { label: "问题（后面接分数）", type: "text", default: "涂色部分是彩带的", maxLength: 12 },
    thinkLabel: { label: "请人先想一想", type: "text", default: "先想一想", maxLength: 8 },
    answerRead: { label: "答案的读法", type: "text", default: "五分之三", maxLength: 8 },
    segCue: { label: "分段的卡点词", type: "text", default: "五段", maxLength: 8 },
    paintCueP: { label: "涂色的卡点词", type: "text", default: "其中三段", maxLength: 8 },
    denCue: { label: "写分母的卡点词", type: "text", default: "分母是五", maxLength: 8 },
    numCue: { label: "写分子的卡点词", type: "text", default: "分子是三", maxLength: 8 },
    answerCue: { label: "答案的卡点词", type: "text", default: "五分之三", maxLength: 8 },
  },
}

/**
 * The keys are the values that the `part` parameter may take, and the first one is the fallback.
 * The functions stand further down, which works because function declarations are hoisted.
 */
const PARTS = { shapes: Shapes, compare: Compare, practice: Practice }

export default function FracShapes(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

/** Times in the order in which they have to come. */
function beats(props: SceneInput) {
  // Each picture calls this again with the same props and so gets the same clock; no times need to
  // be handed down except those that belong to another sentence.
  const scene = cues(props)
  // `from` is a lower limit for the spoken word and the fallback alike. It keeps the steps in
  // order when a phrase is already heard in an earlier sentence. In Practice without narration,
  // segAt is 1.5 and paintAt is max(2.3, 3) = 3.
  const cue = (key: string, from: number, fallback: number) => Math.max(from, scene.at(txt(props, key), fallback))
  return { ...scene, cue, P: pal(props) }
}

/**
 * `from` is the second at which the picture's sentence begins. Its beats are counted from there,
 * so a picture moves as a whole when the narration changes.
 */
type PictureProps = { props: SceneInput; from: number }

/** Four sentences: half a circle; half a sheet; apples in groups; one of the groups. */
function Shapes(props: SceneInput) {
  const { t, dur, start, P } = beats(props)
  const [s1, s2] = [start(1, 3), start(2, 8)]
  // The three pictures share one large drawing: circle at the left, sheet at the right, apples
  // below. Each way sets off 0.7 s before its sentence and takes 0.9 s, so the camera arrives 0.2
  // s into it. The last way shows everything side by side.
  const near = camera(
    t,
    { x: 480, y: 325, zoom: 1.75 },
    [s1 - 0.7, { x: 1360, y: 340, zoom: 1.55 }, 0.9],
    [s2 - 0.7, WHOLE, 0.9],
  )
  // The chip is drawn outside the camera's group, so it keeps its place and size while the picture
  // behind it zooms.
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <g transform={near}>
          <Circle props={props} from={start(0, 0.3)} />
          <Sheet props={props} from={s1} />
          <path
            d="M140 562H1780"
            {...stroked(rgba(P.text, 0.16), 3)}
            strokeDasharray="10 14"
            opacity={sm((t - s2 + 0.7) / 0.9)}
          />
          <Apples props={props} from={s2} taken={start(3, 11.5)} />
        </g>
        <Chip text={txt(props, "shapesChip")} color={P.part} p={sm(t / 0.4)} x={96} y={40} />
      </Svg>
    </Frame>
  )
}

function Circle({ props, from }: PictureProps) {
  const { t, P, cue } = beats(props)
  // The half is painted at least 0.6 s after `from`. The dividing line starts at 0.4 s and eases
  // out fast, so it is mostly there before the colour comes.
  const halfAt = cue("halfCue", from + 0.6, from + 1.4)
  const ring = out3((t - from + 0.2) / 0.8)
  // One progress serves bar, numerator and denominator, so they come together. The fraction stands
  // at from + 0.6, before the half is filled at the fallback of from + 1.4.
  const written = clamp((t - from - 0.1) / 0.5)
  return (
    <>
      <g transform="translate(300 308)">
        <path d="M0 -180A180 180 0 0 0 0 180Z" fill={P.take} opacity={0.75 * sm((t - halfAt) / 0.5)} />
        <circle r={180} fill={rgba(P.text, 0.05)} />
        <circle r={180} {...stroked(P.text, 6)} {...drawn(ring)} transform="rotate(-90)" />
        <path
          d={`M0 -180v${360 * out3((t - from - 0.4) / 0.4)}`}
          {...stroked(P.part, 6)}
          opacity={t > from + 0.4 ? 1 : 0}
        />
      </g>
      <Label x={300} y={538} size={40} anchor="middle" opacity={ring} color={P.muted}>
        {txt(props, "circleNote")}
      </Label>
      <Frac x={640} y={308} size={150} num={1} den={2} P={P} barP={written} numP={written} denP={written} />
    </>
  )
}

/** Its right half folds over the left one and back. */
function Sheet({ props, from }: PictureProps) {
  const { t, P, cue } = beats(props)
  const foldAt = cue("foldCue", from + 0.5, from + 1.6)
  // The fold takes 1.3 s. Painting must wait for its end, because the flap is drawn above the
  // paint and would cover the left half while it is over there.
  const paintAt = cue("paintCue", foldAt + 1.3, foldAt + 1.5)
  const written = clamp((t - cue("paperFracCue", paintAt + 0.4, paintAt + 1)) / 0.5)
  const come = sm((t - from + 0.25) / 0.5)
  // Goes from 0 to 1 and back in one swing. The flap's width is 1 - 2 * fold: 1 when flat, 0 when
  // upright at fold = 0.5, -1 when it lies mirrored on the left half. Past 0.5 the darker back of
  // the paper shows.
  const fold = Math.sin(Math.PI * clamp((t - foldAt) / 1.3))
  return (
    <>
      <g opacity={come} transform={`translate(${940 + 40 * (1 - come)} 130)`}>
        <rect x={8} y={14} width={280 + 280 * Math.max(0, 1 - 2 * fold)} height={320} rx={6} opacity={0.22} />
        <rect width={280} height={320} fill="#f7f0e1" />
        <rect width={280 * inOut((t - paintAt) / 0.6)} height={320} fill={P.take} opacity={0.92} />
        <g transform={`translate(280 0) scale(${1 - 2 * fold} 1)`}>
          <rect width={280} height={320} fill={fold <= 0.5 ? "#f7f0e1" : "#e6dcc6"} />
        </g>
        <g opacity={sm((t - foldAt - 1.1) / 0.3)}>
          <path d="M280 0V320" {...stroked("#c98a1e", 5)} strokeDasharray="14 10" />
        </g>
        <Label x={280} y={386} size={40} anchor="middle" color={P.muted}>
          {txt(props, "paperNote")}
        </Label>
      </g>
      <Frac x={1720} y={290} size={150} num={1} den={2} P={P} barP={written} numP={written} denP={written} />
    </>
  )
}

/**
 * Middle line of the apple row. The frames, borders and braces in `Apples` are placed from it too,
 * so the row moves as one.
 */
const APPLES_Y = 700
/**
 * The extra distance between groups once they are parted. The step between apples sets this room
 * aside from the start, so parting doesn't push the row into the fraction at its right.
 */
const GROUP_GAP = 150

function Apples({ props, from, taken }: PictureProps & { taken: number }) {
  const { t, P, cue } = beats(props)
  // A chain of beats: part the groups, name them, circle the taken ones, write the fraction. Each
  // waits for the one before, except the circling, which waits for the fourth sentence through
  // `taken`.
  const splitAt = cue("splitCue", from + 0.9, from + 1.6)
  const groupAt = cue("groupCue", splitAt + 0.6, splitAt + 1.2)
  const lassoAt = cue("lassoCue", taken, taken + 0.2)
  const written = clamp((t - cue("appleFracCue", lassoAt + 0.6, lassoAt + 1.4)) / 0.5)

  const count = n2(props, "appleCount", 2)
  // No more groups than apples, so that `each` is at least 1 and `groupOf` doesn't divide by 0.
  const groups = Math.min(count, n2(props, "appleGroups", 2))
  // The count has to divide evenly for the groups to be equal, as the parameter's help text asks:
  // 6 apples in 2 groups make 3 each.
  const each = Math.floor(count / groups)
  // Limited to the groups that exist, so the written fraction is at most 1.
  const taking = Math.min(groups, n2(props, "appleTake"))
  // Six apples keep the full radius of 74; twelve get 560 / 12, about 46.7.
  const r = Math.min(74, 560 / count)
  // Shares out 1250 px after the gaps are taken off. Six apples in two groups: (1250 - 150) / 6,
  // about 183.3, just under the limit of 185.
  const step = Math.min(185, (1250 - GROUP_GAP * (groups - 1)) / count)
  const split = inOut((t - splitAt) / 0.7)
  const lasso = clamp((t - lassoAt) / 0.6)
  const groupOf = (i: number) => Math.floor(i / each)
  // Apples, frames, borders and braces all take their x from here, so they travel together while
  // `split` opens the gaps. The last of six apples ends at about 204 + 916.7 + 150 = 1270.7.
  const xOf = (i: number) => 130 + r + i * step + groupOf(i) * GROUP_GAP * split
  return (
    <>
      <Label x={1640} y={890} size={40} anchor="middle" opacity={sm((t - from) / 0.4)} color={P.muted}>
        {txt(props, "appleNote")}
      </Label>
      {Array.from({ length: groups }, (_, i) => {
        // Left and right edge of the group's frame, 22 px outside its outer apples. With the
        // defaults and the groups parted, the first frame runs from 108 to about 666.7.
        const [a, b] = [xOf(i * each) - r - 22, xOf(i * each + each - 1) + r + 22]
        const middle = (a + b) / 2
        const since = t - groupAt - 0.15 * i
        // This works out to the middle between this frame's right edge and the next one's left:
        // (666.7 + 808) / 2, about 737.3. For the last group it means nothing, and no border is
        // drawn there.
        const border = (b + 22 + xOf((i + 1) * each) - r - 22) / 2 - 11
        const foot = APPLES_Y + r + 24
        // Growing from 0.92 has to happen around the group's own middle, which is why the
        // rectangle inside is placed relative to it.
        const lassoSize = `translate(${middle} ${APPLES_Y}) scale(${0.92 + 0.08 * out3(lasso)})`
        return (
          <g key={i}>
            <g opacity={sm(since / 0.4)}>
              <Brace x1={a + 14} y1={foot} x2={b - 14} y2={foot} color={P.part} width={4} p={clamp(since / 0.5)} />
              <Label x={middle} y={foot + 80} size={40} anchor="middle" color={P.part}>
                {txt(props, "groupLabel")}
              </Label>
            </g>
            {i < taking && (
              <g opacity={lasso} transform={lassoSize}>
                <rect
                  x={a - middle}
                  y={-r - 30}
                  width={b - a}
                  height={2 * r + 52}
                  rx={40}
                  {...stroked(P.take, 6)}
                  fill={rgba(P.take, 0.14)}
                  strokeDasharray="16 10"
                />
              </g>
            )}
            {i < groups - 1 && (
              <g opacity={sm((t - splitAt - 0.5) / 0.3)}>
                <path
                  d={`M${border} ${APPLES_Y - r - 30}V${APPLES_Y + r + 20}`}
                  {...stroked(P.part, 5)}
                  strokeDasharray="12 10"
                />
              </g>
            )}
          </g>
        )
      })}
      {Array.from({ length: count }, (_, i) => {
        // The apples pop up 0.1 s apart, and none is rendered while its size is 0. They come after
        // the frames so that they lie on top, and those of a taken group rise by 10 px with the
        // lasso.
        const size = pop(t, from - 0.1 + 0.1 * i)
        return size > 0 && <Apple key={i} x={xOf(i)} r={r * size} lift={groupOf(i) < taking ? 10 * lasso : 0} />
      })}
      <Frac x={1640} y={690} size={150} num={taking} den={groups} P={P} barP={written} numP={written} denP={written} />
    </>
  )
}

/**
 * The outline is drawn for a radius of about 60, hence r / 60. The lift moves the shadow along
 * with the apple.
 */
function Apple({ x, r, lift }: { x: number; r: number; lift: number }) {
  return (
    <g transform={`translate(${x} ${APPLES_Y - lift}) scale(${r / 60})`}>
      <ellipse cx={4} cy={58} rx={46} ry={9} opacity={0.22} />
      <path
        d="M0 -38C-14 -50 -44 -50 -56 -26C-68 4 -48 58 -18 58C-8 58 -6 54 0 54C6 54 8 58 18 58C48 58 68 4 56 -26C44 -50 14 -50 0 -38Z"
        fill="#e04848"
      />
      <path d="M30 -46C54 -40 66 4 40 42C32 54 24 58 18 58C44 34 50 -10 30 -46Z" fill="#c23838" opacity={0.7} />
      <path d="M-42 -12Q-40 -30 -24 -34" {...stroked("#ff9a8f", 7)} />
      <path d="M0 -38Q2 -56 10 -66" {...stroked("#6b4226", 6)} />
      <path d="M6 -52C14 -74 38 -76 48 -66C40 -50 20 -44 6 -52Z" fill="#4fae5a" />
    </g>
  )
}

/**
 * All bars share one x and one width. The comparison rests on that: pieces of different bars can
 * be measured against each other only if the wholes are equal.
 */
const BAR = { x: 200, w: 1100, h: 130 }
const ROWS = [300, 500, 700]

/** Five sentences: which is larger? A trap; two bars; a piece of each; still more pieces. */
function Compare(props: SceneInput) {
  const { t, dur, at, start, cue, P } = beats(props)
  // The list holds the fallback starts for the five sentences, by index. A missing sentence takes
  // its own number while the others keep their recorded start.
  const [s0, s1, s2, s3, s4] = [0.3, 2.8, 5.6, 11, 14].map((fallback, i) => start(i, fallback))
  const trapAt = cue("trapCue", s1, s1 + 0.1)
  // The cut starts 0.2 s ahead of its word. The limit is applied after that shift, which `cue`
  // couldn't do. Without narration, s2 = 5.6 gives max(6, 8) = 8.
  const cutA = Math.max(s2 + 0.4, at(txt(props, "cutACue"), s2 + 2.6) - 0.2)
  // At least 0.6 s after the first cut, which is how long one takes, so the two bars are cut one
  // after the other.
  const cutB = Math.max(cutA + 0.6, at(txt(props, "cutBCue"), s2 + 4.8) - 0.2)
  const takeAt = cue("takeCue", s3, s3 + 0.1)
  // The pieces need 0.5 s to rise, so the verdict waits at least 0.8 s. Without narration the
  // pieces go up at 11.1 and the sign comes at 13.
  const winAt = cue("winCue", takeAt + 0.8, s3 + 2)
  const ruleAt = cue("ruleCue", s4, s4 + 1.2)

  // Text that is no number, or 0, counts as 2, and the rest is kept from 2 to 12. The sign in the
  // heading is a fixed ">", so the list has to go from fewer parts to more.
  const counts = list(props, "barParts").map(text => clamp(Math.round(Number(text) || 2), 2, 12))
  // The first two bars follow spoken cues but rise together, to be compared. The third belongs to
  // the last sentence and runs on fixed offsets from it. The slice drops bars that have no count.
  const bars = [
    { from: s2 + 0.1, cutAt: cutA, writeAt: cutA + 0.5, takeAt, braceAt: takeAt + 0.5 },
    { from: s2 + 0.35, cutAt: cutB, writeAt: cutB + 0.5, takeAt, braceAt: takeAt + 0.5 },
    { from: s4, cutAt: s4 + 0.2, writeAt: s4 + 0.4, takeAt: s4 + 0.6, braceAt: s4 + 0.9 },
  ].slice(0, counts.length)
  // Moves the question from the middle to the top at half its scale. It is done 0.05 s before s2,
  // so the place is free when the first bar slides in at s2 + 0.1.
  const dock = inOut((t - s2 + 0.75) / 0.7)
  const sign = sm((t - winAt) / 0.3)
  // Right edge of a piece of the first bar, where the dashed line stands: 200 + 1100 / 2 = 750.
  // The pieces of the default bars with 4 and 8 parts end at 475 and 337.5, visibly short of it.
  const measureX = BAR.x + BAR.w / counts[0]
  const rule = sm((t - ruleAt) / 0.5)
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <Chip text={txt(props, "compareChip")} color={P.part} p={sm(t / 0.4)} x={96} y={74} />
        <g
          opacity={sm((t - s0 + 0.8) / 0.5)}
          transform={`translate(960 ${mix(400, 160, dock)}) scale(${mix(2, 1, dock)})`}
        >
          <Frac x={-170} y={0} size={104} num={1} den={counts[0]} P={P} />
          <Frac x={170} y={0} size={104} num={1} den={counts[1] ?? counts[0]} P={P} />
          <Label x={0} y={36} size={110} weight={800} anchor="middle" opacity={1 - sign} color={P.part}>
            ?
          </Label>
          <g opacity={sign} transform={`scale(${0.6 + 0.4 * back((t - winAt) / 0.45)})`}>
            <Label x={0} y={36} size={120} weight={800} anchor="middle" color={P.ok}>
              {">"}
            </Label>
          </g>
        </g>
        <Trap props={props} shown={sm((t - trapAt) / 0.4)} strike={clamp((t - winAt - 0.2) / 0.5)} dock={dock} />
        {bars.map(({ from, cutAt, writeAt, takeAt }, i) => {
          const p = sm((t - from) / 0.5)
          const written = clamp((t - writeAt) / 0.45)
          // `counts`, `ROWS` and `bars` are matched by index, so a further row would need an entry
          // in each.
          const [n, y] = [counts[i], ROWS[i]]
          return (
            <g key={i} opacity={p} transform={`translate(${-40 * (1 - out3(p))} 0)`}>
              <Choco y={y} n={n} cut={clamp((t - cutAt) / 0.6)} take={sm((t - takeAt) / 0.5)} P={P} />
              <Frac x={1470} y={y + 69} size={92} num={1} den={n} P={P} barP={written} numP={written} denP={written} />
            </g>
          )
        })}
        <g opacity={sm((t - takeAt - 0.5) / 0.5)}>
          <path
            d={`M${measureX} 270V${bars.length > 2 && t > s4 ? 850 : 650}`}
            {...stroked(P.ok, 5)}
            strokeDasharray="14 10"
          />
          {bars.map(({ braceAt }, i) => (
            <Brace
              key={i}
              x1={BAR.x}
              x2={BAR.x + BAR.w / counts[i]}
              y1={ROWS[i] - 28}
              y2={ROWS[i] - 28}
              side={-1}
              width={4}
              color={P.take}
              p={sm((t - braceAt) / 0.5)}
            />
          ))}
        </g>
        <g opacity={rule}>
          <path d="M1610 340V790" {...stroked(P.part, 6)} {...drawn(clamp((t - ruleAt) / 0.7))} />
          <path d="M1592 766L1610 792L1628 766" {...stroked(P.part, 6)} opacity={sm((t - ruleAt - 0.6) / 0.2)} />
          <Label x={1650} y={530} size={52} weight={800} room={240} color={P.part}>
            {txt(props, "ruleA")}
          </Label>
          <Label x={1650} y={600} size={52} weight={800} room={240} color={P.take}>
            {txt(props, "ruleB")}
          </Label>
        </g>
      </Svg>
    </Frame>
  )
}

/** The wrong argument: under the question first, then beside it, where it is struck out. */
function Trap({ props, shown, strike, dock }: { props: SceneInput; shown: number; strike: number; dock: number }) {
  // The labels are placed for dock = 1. At dock = 0 the transform takes (1380, 140) to 1380 * 1.25
  // - 965 = 760 and 140 * 1.25 + 560 = 735, under the question. Halfway the text is dimmed to 15
  // %, so that it doesn't distract while it crosses the picture.
  const P = pal(props)
  return (
    <g
      opacity={shown * (1 - 0.5 * strike) * (1 - 0.85 * Math.sin(Math.PI * dock))}
      transform={`translate(${mix(-965, 0, dock)} ${mix(560, 0, dock)}) scale(${mix(1.25, 1, dock)})`}
    >
      <Label x={1380} y={140} size={52} color={P.muted}>
        {txt(props, "trapLine")}
      </Label>
      <Label x={1380} y={210} size={46} room={350} color={P.text}>
        {txt(props, "trapAsk")}
      </Label>
      {strike > 0.005 && <path d={`M1370 196L${1370 + 350 * strike} 190`} {...stroked(P.no, 7)} />}
      <Cross x={1770} y={180} s={44} p={strike} color={P.no} />
    </g>
  )
}

type ChocoProps = { y: number; n: number; cut: number; take: number; P: Pal }

/** A bar of n cells, of which the first is taken. */
function Choco({ y, n, cut, take, P }: ChocoProps) {
  const { x, w, h } = BAR
  const cell = w / n
  return (
    <g transform={`translate(${x} ${y})`}>
      <rect x={8} y={14} width={w} height={h} rx={14} opacity={0.25} />
      {Array.from({ length: n }, (_, i) => {
        // Only the first cell follows `take`: it rises by 18 px and gets an outline and a tint.
        // The shadow under the bar stays whole.
        const k = i ? 0 : take
        return (
          <g key={i} transform={`translate(${i * cell} ${-18 * k})`}>
            <rect width={cell} height={h} rx={i === 0 || i === n - 1 ? 14 : 3} fill="#6a3b25" />
            <rect x={10} y={10} width={cell - 20} height={h - 20} rx={8} fill="#83502f" />
            <path d={`M14 ${h - 14}V14H${cell - 14}`} {...stroked("#a26b45", 4)} />
            {k > 0.01 && (
              <rect
                x={2}
                y={2}
                width={cell - 4}
                height={h - 4}
                rx={12}
                {...stroked(P.take, 7 * k)}
                fill={rgba(P.take, 0.32 * k)}
              />
            )}
          </g>
        )
      })}
      {Array.from({ length: n - 1 }, (_, i) => {
        // Staggers the cuts inside one run of `cut`, each starting 0.4 after the one before. With
        // n = 4 the factor is 2.2, so the third starts at 0.8 / 2.2 and is through at 1.8 / 2.2,
        // about 0.82. More parts are cut faster, not longer.
        const q = clamp(cut * (0.4 * n + 0.6) - 0.4 * i)
        return q > 0 && <path key={i} d={`M${(i + 1) * cell} -14v${(h + 28) * out3(q)}`} {...stroked(P.part, 6)} />
      })}
    </g>
  )
}

/**
 * The scene also uses these measures as plain numbers, such as 230, 300 and 1690 = 230 + 1460 for
 * tails and braces. They have to change together.
 */
const RIBBON = { x: 230, y: 300, width: 1460, height: 150 }
/**
 * One notched end, drawn leftwards from x = 0. The right end is the same path mirrored, and it
 * appears once the ribbon is almost unrolled.
 */
const TAIL = "M0 14L-110 4L-70 81L-110 158L0 146Z"

/** Three sentences: a ribbon in segments; which share is painted? The answer, after time to think. */
function Practice(props: SceneInput) {
  const { t, dur, start, end, cue, P } = beats(props)
  const n = n2(props, "segments", 2, 10)
  // No more painted segments than there are, which keeps the fraction at 1 or less and the lower
  // brace on the ribbon.
  const k = Math.min(n, n2(props, "painted", 1, 10))
  const e1 = end(1, 7)
  // The time between the end of the question and this moment belongs to the viewer, and the ring
  // empties in it. Without narration that is from 7 to 9.4.
  const s2 = start(2, e1 + 2.4)
  const segAt = cue("segCue", 0.6, 1.5)
  const paintAt = cue("paintCueP", segAt + 0.8, 3)
  // The segments are painted 0.28 s apart, 0.4 s each. Three of them from second 3 on are done at
  // 3 + 0.56 + 0.4 = 3.96; the lower brace and its caption wait for that.
  const paintDone = paintAt + 0.28 * (k - 1) + 0.4
  // Not before s2, even if the phrase is heard earlier, so the answer can't show up in the
  // thinking time. The numerator and the reading follow at least 0.6 s after the step before them.
  const denAt = cue("denCue", s2, s2 + 0.2)
  const numAt = cue("numCue", denAt + 0.6, s2 + 1.4)
  const ansAt = cue("answerCue", numAt + 0.6, s2 + 2.8)
  // The same glow drives the caption over the ribbon and the denominator in the fraction, so the
  // eye links the two. `glowN` does it for the painted part.
  const glowD = win(t, denAt - 0.1, denAt + 1.2, 0.2)
  const glowN = win(t, numAt - 0.1, numAt + 1.2, 0.2)

  const sw = RIBBON.width / n
  const ribbon = out3((t - 0.15) / 0.7)
  // While the answer is given, both captions are dimmed to 70 %, except while their own glow is
  // on.
  const answering = sm((t - s2) / 0.3)
  const label = (prefix: string, count: number) => `${txt(props, prefix)} ${count} ${txt(props, "unit")}`
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <PracticeTag text={txt(props, "practiceChip")} P={P} p={sm(t / 0.4)} />
        <g fill="#c9b6e8">
          <path d={TAIL} transform="translate(230 300)" opacity={0.75 * sm((t - 0.1) / 0.3)} />
          <path d={TAIL} transform="translate(1690 300) scale(-1 1)" opacity={0.75 * sm((ribbon - 0.9) / 0.1)} />
        </g>
        <Ribbon P={P} unrolled={ribbon} paints={i => (i < k ? inOut((t - paintAt - 0.28 * i) / 0.4) : 0)} n={n} />
        {Array.from({ length: n }, (_, i) => {
          // Lines and numbers run along the ribbon 0.12 s apart, each number 0.1 s behind its
          // line.
          const q = clamp((t - segAt - 0.12 * i) / 0.35)
          // At 0.3 s of its 0.4 s the paint covers about 94 % of the segment and has passed the
          // badge in its middle. Changing the colour there keeps the badge readable on the new
          // ground.
          const isPainted = i < k && t > paintAt + 0.28 * i + 0.3
          // Runs from 290 to 460, 10 px beyond the ribbon at both edges. The last segment gets
          // none, as the ribbon ends there.
          const line = `M${RIBBON.x + (i + 1) * sw} 290v${170 * out3(q)}`
          return (
            <g key={i}>
              {i < n - 1 && q > 0 && <path d={line} {...stroked("#d98a00", 6)} strokeDasharray="14 10" />}
              <Badge
                x={RIBBON.x + (i + 0.5) * sw}
                y={375}
                r={30}
                n={i + 1}
                P={P}
                color={isPainted ? P.text : P.part}
                p={clamp((t - segAt - 0.1 - 0.12 * i) / 0.35)}
              />
            </g>
          )
        })}
        <g opacity={sm((t - segAt - 0.3) / 0.4) * (1 - 0.3 * (1 - glowD) * answering)}>
          <Brace x1={230} y1={274} x2={1690} y2={274} side={-1} color={P.part} p={clamp((t - segAt - 0.3) / 0.6)} />
          <Label x={960} y={214} size={54 + 6 * glowD} weight={800} anchor="middle" color={P.part}>
            {label("totalPrefix", n)}
          </Label>
        </g>
        <g opacity={sm((t - paintDone) / 0.4) * (1 - 0.3 * (1 - glowN) * answering)}>
          <Brace x1={230} y1={474} x2={230 + k * sw} y2={474} color={P.take} p={clamp((t - paintDone) / 0.5)} />
          <Label x={230 + (k * sw) / 2} y={562} size={54 + 6 * glowN} weight={800} anchor="middle" color={P.take}>
            {label("paintPrefix", k)}
          </Label>
        </g>
        <Question props={props} asked={start(1, 1.2)} written={{ n, k, denAt, numAt, ansAt, glowD, glowN }} />
        <Thinking
          P={P}
          left={1 - clamp((t - e1 - 0.1) / Math.max(0.5, s2 - e1 - 0.25))}
          on={win(t, e1 + 0.05, s2 - 0.1, 0.25)}
          label={txt(props, "thinkLabel")}
        />
      </Svg>
    </Frame>
  )
}

function PracticeTag({ text, P, p }: { text: string; P: Pal; p: number }) {
  // Allows 40 px for each character plus 70 for the round ends, so three characters make a tag of
  // 190. Long texts widen the tag and don't shrink.
  const width = 40 * [...text].length + 70
  return (
    <g transform="translate(96 74)" opacity={p}>
      <rect width={width} height={70} rx={35} fill={P.take} />
      <Label x={width / 2} y={48} size={38} weight={800} anchor="middle" color={P.bg}>
        {text}
      </Label>
    </g>
  )
}

function Ribbon({ P, unrolled, paints, n }: { P: Pal; unrolled: number; paints: (i: number) => number; n: number }) {
  const { x, y, width } = RIBBON
  // Only the clip and the outline grow. What lies beneath has its full width from the start, so
  // stripes and segments are uncovered and not stretched.
  const visible = { ...RIBBON, width: width * unrolled }
  // `paints` gives each segment's progress from 0 to 1, filled from its own left edge. The outline
  // stands outside the clipped group, which would otherwise cut off the outer half of its stroke.
  // The ids count for the whole page and must stay unique.
  return (
    <>
      <clipPath id="pr-rib">
        <rect {...visible} />
      </clipPath>
      <pattern id="pr-stripe" width={26} height={26} patternUnits="userSpaceOnUse" patternTransform="rotate(35)">
        <rect width={10} height={26} fill="#8a6fc0" opacity={0.16} />
      </pattern>
      <g clipPath="url(#pr-rib)">
        <rect {...RIBBON} fill="#efe6fb" opacity={0.9} />
        <rect {...RIBBON} fill="url(#pr-stripe)" />
        {Array.from({ length: n }, (_, i) => (
          <rect key={i} {...RIBBON} x={x + (i * width) / n} width={(width / n) * paints(i)} fill={P.take} />
        ))}
        <rect x={x} y={y + 16} width={width} height={10} fill="#ffffff" opacity={0.35} />
      </g>
      <rect {...visible} {...stroked(rgba(P.text, 0.6), 3)} />
    </>
  )
}

/**
 * Worked out once in `Practice` and handed down, so that the numbers in the fraction change in
 * step with the captions on the ribbon.
 */
type Written = Record<"n" | "k" | "denAt" | "numAt" | "ansAt" | "glowD" | "glowN", number>

/** The question ends in a fraction whose numbers come with the answer. */
function Question({ props, asked, written }: { props: SceneInput; asked: number; written: Written }) {
  const { t, P } = beats(props)
  const { n, k, denAt, numAt, ansAt, glowD, glowN } = written
  const read = txt(props, "answerRead")
  const p = sm((t - asked) / 0.6)
  const ans = sm((t - ansAt) / 0.5)
  const pale = rgba(P.text, 0.5)
  // Until its time a term is a pale "?" at full progress. At the switch the number takes over with
  // its own progress from 0, so it pops in where the mark stood.
  const [hasDen, hasNum] = [t >= denAt, t >= numAt]
  return (
    <g opacity={p} transform={`translate(${30 * (1 - out3(p))} 0)`}>
      <Label x={995} y={750} size={60} weight={800} anchor="end" room={800} color={P.text}>
        {txt(props, "question")}
      </Label>
      <rect
        x={1025}
        y={578}
        width={210}
        height={300}
        rx={22}
        {...stroked(P.ok, 5)}
        fill={rgba(P.ok, 0.1)}
        opacity={ans}
      />
      <Frac
        x={1130}
        y={728}
        size={130}
        num={hasNum ? k : "?"}
        den={hasDen ? n : "?"}
        P={P}
        numP={hasNum ? clamp((t - numAt) / 0.4) : 1}
        denP={hasDen ? clamp((t - denAt) / 0.4) : 1}
        numColor={hasNum ? P.take : pale}
        denColor={hasDen ? P.part : pale}
        glowNum={glowN}
        glowDen={glowD}
      />
      <g opacity={ans} transform={`translate(${30 * (1 - out3(ans))} 0)`}>
        <Label x={1280} y={754} size={72} weight={800} color={P.text}>
          {read}
        </Label>
        <Check x={1340 + 72 * [...read].length} y={728} s={60} color={P.ok} p={clamp((t - ansAt - 0.3) / 0.4)} />
      </g>
    </g>
  )
}

/** A ring that empties while there is time to think. */
function Thinking({ P, left, on, label }: { P: Pal; left: number; on: number; label: string }) {
  // The ring stands where the answer's reading will appear. It is gone by s2 + 0.15, and the
  // reading comes at s2 + 1.2 at the earliest, so the two don't overlap. The turn by -90 degrees
  // lets the arc start at the top.
  return (
    <g opacity={on} transform="translate(1420 728)">
      <circle r={74} {...stroked(rgba(P.text, 0.16), 14)} />
      <circle r={74} {...stroked(P.part, 14)} {...drawn(left)} transform="rotate(-90)" />
      <Label x={0} y={26} size={76} weight={800} anchor="middle" color={P.part}>
        ?
      </Label>
      <Label x={110} y={16} size={48} weight={700} room={330} color={P.text}>
        {label}
      </Label>
    </g>
  )
}
