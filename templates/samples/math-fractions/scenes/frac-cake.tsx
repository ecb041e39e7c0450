// 《认识分数》的主线：一个从上面看的蛋糕。切成两半、比一比公平不公平、写出二分之一，再切三份、四份，最后回到开头。
// part 选画面；份数由 parts、take 等数字决定，读法 read、旁白和以 Cue 结尾的卡点词要跟着改。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The scenes below place things in this 1920 by 1080 space, with y pointing down. intoFrame turns
 * it into the real frame size, so a coordinate here equals a screen pixel only at scale 1.
 */
const W = 1920
const H = 1080

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first, then settling: half of the time already covers 0.875 of the way. The clamp lets
 * callers pass times before the start or after the end, which hold at 0 and 1.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends. The two halves meet at 0.5, where both formulas give 0.5; a quarter of the
 * time has covered just 0.0625 of the way.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from -1 to 0. The cubic gives 0 at the start and 1 at the end, and peaks at v =
  // 0.6, where left is -0.4 and the sum is 1 - 0.16 + 0.24 = 1.08. Callers that must not overshoot
  // clamp the result.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * Takes the lower of the fade in and the fade out, so a scene shorter than both stays partly
 * transparent. A length of 0 switches that fade off; without the test, t = 0 would divide 0 by 0
 * and yield NaN.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  // `s` supplies the spoken time of a phrase; the other values come straight from the props. The
  // scenes work in seconds from here on.
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word timings is enough to use the cue times unchanged for the whole scene.
  // With no word timings at all, `at` adds 0.08 s to what cue returns.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // Gives the second at which a phrase is spoken. An empty phrase skips the lookup and takes the
    // fallback, as does a phrase without a cue. The test is against undefined, so a cue at second
    // 0 still counts. The fallback is returned without the lag, since callers derive it from times
    // that are already adjusted.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Adds the lag whenever the sentence exists, with or without word timings. `end` below leaves
    // the recorded end as it is, and neither of them changes the fallback.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // An empty string is a string and therefore stays empty instead of bringing back the default: a
  // label can be cleared this way, and a cleared cue word sends `at` to its fallback. Other types
  // give way to the default, and a key without one gives an empty string.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Takes the first array that has entries, so an empty list from the params is replaced by the
 * default. Recap checks for an array itself, because there an empty list has to stay empty.
 */
function list({ params }: SceneInput, key: string): string[] {
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

/**
 * Tries the param, then the default, then 0, and skips whatever is not finite. A numeric string
 * such as "4" is accepted.
 */
function num({ params }: SceneInput, key: string): number {
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** A whole number from `lo` to `hi`. */
const int = (props: SceneInput, key: string, lo: number, hi: number) => clamp(Math.round(num(props, key)), lo, hi)

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing `part` becomes the string "undefined", which is no key, and so leads to the first
  // entry. Object.hasOwn keeps inherited names such as "toString" from being taken for a scene.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * Reads `meta`, a const declared further down, which works because the call happens during
 * rendering, after the module has loaded. Calling this, or txt, num or list, at the top level
 * above `meta` would throw.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Objects and arrays become NaN so that num moves on to the default; plain Number would turn an
 * empty array into 0. null does pass and becomes 0, which the range in int or clamp then raises to
 * its lower end.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // A colour that is not hex comes back unchanged and so without the transparency asked for. blend
  // treats it likewise and returns `from`, which leaves the ground gradient flat if the background
  // is written as a name or as rgb().
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

/**
 * Accepts #rgb and #rrggbb in either case. Three digits are doubled first: #fc0 becomes ffcc00 and
 * then 255, 204, 0. Everything else, eight digits with alpha included, gives undefined, which the
 * callers must handle.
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
  // The smaller ratio keeps the whole picture visible, and the rest is split into two equal
  // margins. A frame of 1080 by 1920 gives fit = 0.5625, a picture 607.5 high and a shift of
  // 656.25 downwards. The shift stands before the scale in the transform, so it is in frame pixels
  // and is not scaled itself.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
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
  // The background belongs to the outer box and so also fills the margins beside a scaled picture.
  // The inner box cuts off what leaves the picture, which matters because Svg lets its content
  // overflow.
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
 * The viewBox equals the size of the element, so SVG units and the pixels of HTML siblings such as
 * Title share one coordinate system.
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
  // Width is counted in units of the font size, by code point, and letter spacing is left out.
  // Four Chinese characters in a room of 220 could be 55 high, so a size of 50 stays; six would
  // shrink it to about 36.7. An empty text divides by 0, gets Infinity and keeps its size.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  return Math.min(size, room / width)
}

/**
 * `children` has to be a plain string because its characters are counted for the fit; Badge
 * converts its number for that reason. `y` is the baseline, so a text centred on a point is placed
 * about a third of its size lower, such as 22 for size 64.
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
  // With a halo, paintOrder puts the 8-unit stroke beneath the fill, so the rim grows outwards and
  // does not eat into the letters.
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
    // Character i starts when p times (length + 3) reaches i and takes one such unit. With four
    // characters the first runs from p = 0 to 1/7 and the last from 3/7 to 4/7. The spans need
    // inline-block for the transform to work, and a plain space alone in such a box would
    // collapse, hence the non-breaking one.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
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
  // Estimated, not measured: 38 is the font size 36 plus the spacing 2 set on the Label below, and
  // 64 is the padding of both sides. Four characters give 216. Changing either of those type
  // values means changing this number too.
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

/**
 * Sets fill to none, so a shape that wants an outline and a filling must give its fill after
 * spreading this, as the mouth in Kid does.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })
// end of kit

// kit
const TAU = 2 * Math.PI

/** `take` is the colour of what is taken and of the numerator, `part` that of the equal parts and the denominator. */
type Pal = Record<"bg" | "text" | "muted" | "take" | "part" | "ok" | "no", string>

/**
 * Built anew from the props by each scene and by Frame. `take` follows the theme's accent while
 * `part` is a param of its own; pictures, digits and names share these two colours, which is what
 * links a piece to its number.
 */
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
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Ground P={P} />} opacity={fadeEdges(t, dur, ...fade)}>
      {children}
    </Stage>
  )
}

/** A tablecloth with sugar sprinkles. */
function Ground({ P }: { P: Pal }) {
  // The generator starts from the same seed in each render, so the sprinkles stay where they are
  // from frame to frame. A generator shared between renders would scatter them anew. The order of
  // the four calls is part of the pattern.
  const r = seeded(7)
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
  /**
   * A glow of 1 enlarges the term by 14 % and puts a wide stroke of its colour behind it. Values
   * above 1 are allowed: Half adds a pulse to its window, and then the size goes on growing while
   * the stroke's opacity stops at 0.3.
   */
  glowNum?: number
  glowDen?: number
  numColor?: string
  denColor?: string
}

/** It is written as one says it: bar, denominator, numerator, each with its own progress. */
function Frac({ x, y, size, num, den, P, barP = 1, ...rest }: FracProps) {
  const { numP = 1, denP = 1, glowNum = 0, glowDen = 0, numColor = P.take, denColor = P.part } = rest
  const texts = [String(num), String(den)]
  // Both terms are tested together, so one word among them switches the whole fraction to the
  // measures for words. The question mark counts as a digit, which keeps the bar from jumping when
  // More replaces "?" with a one-digit number.
  const digits = /^[\d?？]+$/.test(texts.join(""))
  const length = Math.max(...texts.map(text => [...text].length))
  // The longer term decides the bar. 1/2 at size 210 gets 126 + 115.5 = 241.5; a word of six
  // characters at size 84 gets 504 + 46.2 = 550.2.
  const w = length * size * (digits ? 0.6 : 1) + 0.55 * size
  // Distances from the bar to the two baselines, as shares of the size. At 210 the numerator
  // stands 35.7 above the bar and the denominator 182.7 below it. Words need more distance on both
  // sides, since Chinese characters reach below the baseline.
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

/**
 * Moves to the place first and scales afterwards, so the term grows around its own middle on the
 * baseline. It arrives from 0.7 of its size with a slight overshoot, and its opacity follows p
 * directly: a p held at 0.75 stays faint, which More uses for its question mark.
 */
function Term({ x, y, size, text, p, glow, color }: TermProps) {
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

// The cake from above. Angles grow clockwise from 3 o'clock; piece i reaches from cut i to the next.

/** Equal cuts, the first at 12 o'clock. */
const evenCuts = (n: number, start = -TAU / 4) => Array.from({ length: n }, (_, i) => start + (i * TAU) / n)

/**
 * The last piece ends one full turn after the first cut. With four cuts at -90, 0, 90 and 180
 * degrees it ends at 270, not at -90, so end minus start stays positive. This needs cuts in
 * ascending order within a single turn, and it makes a single cut span the whole cake.
 */
const endOf = (cuts: number[], i: number) => cuts[i + 1] ?? cuts[0] + TAU
const middleOf = (cuts: number[], i: number) => (cuts[i] + endOf(cuts, i)) / 2

/** A point on the middle line of piece i, which has moved out by d. */
function pieceAt(cuts: number[], i: number, cx: number, cy: number, r: number, d: number) {
  // `r` chooses the spot on the piece and `d` is how far the piece has moved; both act along the
  // same line. CakePieces passes r = 0 to get the shifted centre of a piece, and labels pass about
  // half the radius to land on it.
  const middle = middleOf(cuts, i)
  return { x: cx + Math.cos(middle) * (r + d), y: cy + Math.sin(middle) * (r + d) }
}

function sectorD(R: number, a0: number, a1: number): string {
  // An arc whose two ends coincide draws nothing, so a full turn is made of two half circles. The
  // small tolerance catches sums that rounding has left just below a full turn.
  if (a1 - a0 >= TAU - 0.000001) return `M${R} 0A${R} ${R} 0 1 1 ${-R} 0A${R} ${R} 0 1 1 ${R} 0Z`
  const at = (a: number) => `${(R * Math.cos(a)).toFixed(3)} ${(R * Math.sin(a)).toFixed(3)}`
  // The large-arc flag must be 1 beyond half a turn. For a piece of 240 degrees a 0 would draw the
  // wrong arc between the same two points.
  return `M0 0L${at(a0)}A${R} ${R} 0 ${a1 - a0 > Math.PI ? 1 : 0} 1 ${at(a1)}Z`
}

/**
 * Has to be rendered in a scene that shows a Cake, since the cream is filled by this id. The
 * gradient is measured on the shape it fills, so one definition serves cakes of different radii.
 */
function CakeDefs() {
  return (
    <radialGradient id="ck-cream" cx="42%" cy="36%" r="70%">
      <stop offset="0%" stopColor="#ffffff" stopOpacity={0.9} />
      <stop offset="60%" stopColor="#fff3df" stopOpacity={0.5} />
      <stop offset="100%" stopColor="#eccb9d" stopOpacity={0.75} />
    </radialGradient>
  )
}

const SEEDS = ["-10 -6", "8 -10", "-14 12", "12 8", "0 22", "0 2"]

/**
 * Drawn upright with its tip at y = 40 and its leaves at the top. Cake turns it by the angle of
 * its place plus 90 degrees, which points the tip at the centre: on the right-hand side, at angle
 * 0, the tip looks left.
 */
function Strawberry({ x, y, s, rot }: { x: number; y: number; s: number; rot: number }) {
  return (
    <g transform={`translate(${x} ${y}) rotate(${rot}) scale(${s})`}>
      <path d="M0 40C-16 30 -31 6 -30 -14C-29 -30 -14 -35 0 -34C14 -35 29 -30 30 -14C31 6 16 30 0 40Z" fill="#e5394a" />
      <path d="M-20 -14Q-16 -26 -4 -27" {...stroked("#ff9aa0", 5)} />
      {SEEDS.map(at => (
        <ellipse key={at} rx={2.2} ry={3.2} transform={`translate(${at})`} fill="#ffe08a" />
      ))}
      <path d="M0 -50L7 -37L24 -40L14 -27L20 -18L0 -25L-20 -18L-14 -27L-24 -40L-7 -37Z" fill="#4f9a4a" />
    </g>
  )
}

/**
 * Draws a whole cake around 0, 0, with its measures tied to R. CakePieces cuts it up by clipping,
 * so nothing in here knows about pieces.
 */
function Cake({ R }: { R: number }) {
  // `shift` turns a ring by a share of one step. Half a step puts the eight strawberries at 22.5,
  // 67.5 degrees and so on, so cuts into 2, 4 or 8 parts run between them.
  const ring = (n: number, r: number, shift = 0) =>
    evenCuts(n, (shift * TAU) / n).map(a => ({ a, x: r * R * Math.cos(a), y: r * R * Math.sin(a) }))
  return (
    <>
      <circle r={R} fill="#d99a5b" />
      <circle r={0.955 * R} fill="#fff6e6" />
      <circle r={0.955 * R} fill="url(#ck-cream)" />
      {ring(22, 0.845).map(({ a, x, y }) => (
        <g key={a} transform={`translate(${x} ${y})`} stroke="#e9cfa8">
          <circle r={0.068 * R} fill="#fffaf0" strokeWidth={0.01 * R} />
          <path d={`M${-0.03 * R} 0Q0 ${-0.045 * R} ${0.03 * R} 0`} fill="none" strokeWidth={0.008 * R} />
        </g>
      ))}
      {ring(8, 0.56, 0.5).map(({ a, x, y }) => (
        <Strawberry key={a} x={x} y={y} s={R / 260} rot={(a * 360) / TAU + 90} />
      ))}
      <circle r={0.2 * R} fill="#5b3321" />
      <circle r={0.17 * R} fill="#74462f" />
      <path
        d={`M${-0.09 * R} ${-0.04 * R}Q0 ${-0.1 * R} ${0.09 * R} ${-0.04 * R}`}
        {...stroked("#a87a5c", 0.016 * R)}
      />
    </>
  )
}

type CakePiecesProps = {
  /** Begins the ids of the clip paths: another one for every cake, and for every way to cut it. */
  id: string
  cx: number
  cy: number
  R: number
  cuts: number[]
  P: Pal
  /** How far each piece has moved out, and how far it is taken. */
  pull?: (i: number) => number
  take?: (i: number) => number
  /**
   * An extra move in picture directions, added to `pull`, which goes outwards along the middle of
   * the piece. The two halves of Hook and Recap slide straight sideways with it.
   */
  shift?: (i: number) => [x: number, y: number]
  /** How dark the pieces become that nobody takes. */
  dim?: number
  /**
   * 0 draws one uncut cake. Any other value draws separate pieces and is at the same time the
   * strength of the thin lines along their edges.
   */
  seam?: number
}

/**
 * Each piece is a complete Cake behind its own clip path, so the pattern runs on across the cuts
 * and travels with the piece. Twelve parts therefore draw twelve cakes. The callbacks get the
 * index of the piece, counted clockwise from the first cut.
 */
function CakePieces({ id, cx, cy, R, cuts, P, dim = 0, seam = 1, ...of }: CakePiecesProps) {
  const { pull = () => 0, take = () => 0, shift = () => [0, 0] } = of
  // The veil over the other pieces waits until one piece has begun to be taken. After that its
  // strength is 0.5 * dim * (1 - k), so a piece taken completely has none.
  const isTaken = cuts.some((_, i) => take(i) > 0.01)
  // Two clipped edges that meet would show as a line before the knife has been there.
  const pieces = seam ? cuts : [cuts[0]]
  // While seam is 0, `pieces` holds one cut and endOf closes it to a full turn. The callbacks are
  // then asked for piece 0 alone, so a pull or shift that begins before the seam opens would carry
  // the whole cake along.
  return pieces.map((from, i) => {
    const k = take(i)
    const path = sectorD(R, from, endOf(pieces, i))
    // A taken piece goes 16 further out than its pull and rises by 10 in the group's transform.
    // Badges and arrows that must stay on it repeat that 16.
    const { x, y } = pieceAt(pieces, i, cx, cy, 0, pull(i) + 16 * k)
    const [sx, sy] = shift(i)
    return (
      <g key={i} transform={`translate(${x + sx} ${y + sy - 10 * k})`}>
        <clipPath id={`${id}-${i}`}>
          <path d={path} />
        </clipPath>
        <path d={path} transform="translate(8 14)" opacity={0.22 + 0.12 * k} />
        <g clipPath={`url(#${id}-${i})`}>
          <Cake R={R} />
        </g>
        {isTaken && <path d={path} fill={P.bg} opacity={0.5 * dim * (1 - k)} />}
        <path d={path} fill={P.take} opacity={0.38 * k} />
        {k > 0.01 && <path d={path} {...stroked(P.take, 7 * k)} />}
        {k <= 0.01 && pieces.length > 1 && <path d={path} {...stroked("#8a5a35", 2)} opacity={0.45 * seam} />}
      </g>
    )
  })
}

type KnifeProps = { cx: number; cy: number; R: number; cuts: number[]; p: number; color: string; width?: number }

/** Its lines grow from the middle one after another, to just beyond the rim. */
function Knife({ cx, cy, R, cuts, p, color, width = 5 }: KnifeProps) {
  return cuts.map((angle, i) => {
    // Lines start 0.45 of a line's duration apart, and the factor is chosen so that the last one
    // ends exactly at p = 1 for any number of cuts. With two cuts p is stretched to 1.45: the
    // first line is finished at p = 0.69 and the second starts at 0.31.
    const q = clamp(p * (0.45 * cuts.length + 0.55) - 0.45 * i)
    const reach = (R + 16) * out3(q)
    const line = `M${cx} ${cy}l${reach * Math.cos(angle)} ${reach * Math.sin(angle)}`
    return q > 0 && <path key={i} d={line} {...stroked(color, width)} />
  })
}

// The children

type KidProps = {
  x: number
  y: number
  s?: number
  hair: string
  shirt: string
  smile?: number
  girl?: boolean
  bob?: number
}

const GIRL_HAIR =
  "M-78 4C-82 -50 -46 -84 0 -84C46 -84 82 -50 78 4C66 -8 58 -26 50 -40C30 -26 -30 -26 -50 -40C-58 -26 -66 -8 -78 4Z"
const BOY_HAIR =
  "M-77 0C-84 -52 -44 -88 4 -86C52 -84 82 -48 77 0C70 -10 66 -22 62 -34C36 -22 -6 -28 -30 -50C-40 -34 -64 -20 -77 0Z"

/**
 * The origin is the middle of the head, so x and y place the face, and the body reaches 210 * s
 * below it.
 */
function Kid({ x, y, s = 1, hair, shirt, smile = 0, girl = false, bob = 0 }: KidProps) {
  // A smile lifts the corners by 2 and pulls the middle of the curve down by up to 18. The mouth
  // starts to fill above 0.5 and reaches an opacity of 0.7 at 1.
  const corner = 36 - 2 * smile
  return (
    <g transform={`translate(${x} ${y + bob}) scale(${s})`}>
      <path d="M-92 196C-92 128 -56 92 0 92C56 92 92 128 92 196Q92 210 78 210H-78Q-92 210 -92 196Z" fill={shirt} />
      <path d="M-30 96Q0 124 30 96" {...stroked("#ffffff", 6)} opacity={0.5} />
      {girl && [-74, 74].map(bun => <circle key={bun} cx={bun} cy={-6} r={26} fill={hair} />)}
      <circle r={74} fill="#ffdcbc" />
      <path d={girl ? GIRL_HAIR : BOY_HAIR} fill={hair} />
      {[-1, 1].map(side => (
        <g key={side}>
          <ellipse cx={26 * side} cy={4} rx={8} ry={11} fill="#2b2320" />
          <circle cx={26 * side + 3} cy={0} r={3} fill="#ffffff" />
          <ellipse cx={46 * side} cy={28} rx={13} ry={8} fill="#ff9d94" opacity={0.55} />
        </g>
      ))}
      <path
        d={`M-20 ${corner}Q0 ${36 + 18 * smile} 20 ${corner}`}
        {...stroked("#8a3b35", 6)}
        fill="#d8554f"
        fillOpacity={clamp((smile - 0.5) * 1.4)}
      />
    </g>
  )
}

// Marks

type MarkProps = { x: number; y: number; s: number; p: number; color: string }

/**
 * x and y are the middle of the mark, which is 0.84 * s wide. `drawn` treats the path as having
 * length 1, so p is directly the visible share; it also hides the path near 0, where the round
 * caps would leave a dot.
 */
function Check({ x, y, s, p, color }: MarkProps) {
  const path = `M${x - 0.42 * s} ${y + 0.04 * s}l${0.3 * s} ${0.3 * s}l${0.54 * s} ${-0.66 * s}`
  return <path d={path} {...stroked(color, Math.max(6, 0.14 * s))} {...drawn(p)} />
}

/**
 * The first stroke uses the first half of p and the second stroke the other half. `drawn` clamps,
 * so 2 * p may exceed 1 and 2 * p - 1 may be negative.
 */
function Cross({ x, y, s, p, color }: MarkProps) {
  const [a, width] = [0.38 * s, Math.max(6, 0.14 * s)]
  return (
    <>
      <path d={`M${x - a} ${y - a}l${2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p)} />
      <path d={`M${x + a} ${y - a}l${-2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p - 1)} />
    </>
  )
}

type BadgeProps = { x: number; y: number; n: number; p: number; color: string; P: Pal; r?: number }

/**
 * Pops up around its own middle and is fully opaque by p = 0.5, so the overshoot is seen at full
 * strength. Callers make it leave by multiplying p down to 0, which plays the same movement
 * backwards.
 */
function Badge({ x, y, n, p, color, P, r = 36 }: BadgeProps) {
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
  title: "认识分数 · 一个蛋糕",
  description: "一个蛋糕按真实角度平均分：黄色的是分成几份，珊瑚色的是取了几份，分数跟着旁白一笔一笔写出来。",
  params: {
    part: "由分镜指定：hook 开场、fair 公平不公平、half 写出二分之一、more 三份和四份、recap 回顾",
    partColor: { label: "份数的颜色", type: "color", default: "#ffd25e" },
    title: { label: "片名", type: "text", default: "认识分数", maxLength: 12 },
    subtitle: { label: "片名下的一行", type: "text", default: "一个蛋糕，平均分一分", maxLength: 28 },
    askBubble: { label: "孩子的问题", type: "text", default: "怎么分？", maxLength: 6 },
    halfLabel: { label: "每一半的名字", type: "text", default: "一半", maxLength: 6 },
    askCue: { label: "提问的卡点词", type: "text", default: "怎么分", maxLength: 8 },
    cutCue: { label: "切开的卡点词", type: "text", default: "切一刀", maxLength: 8 },
    numberCue: { label: "问号框的卡点词", type: "text", default: "哪个数", maxLength: 8 },
    titleCue: { label: "片名出现的卡点词", type: "text", default: "认识分数", maxLength: 8 },
    fairChip: { label: "公平一幕的角标", type: "text", default: "怎样才公平", maxLength: 8 },
    smallAngle: { label: "小块的角度", type: "number", default: 120, min: 40, max: 170, step: 10 },
    bigLabel: { label: "“大”", type: "text", default: "大", maxLength: 3 },
    smallLabel: { label: "“小”", type: "text", default: "小", maxLength: 3 },
    unfairLabel: { label: "不公平", type: "text", default: "不公平", maxLength: 6 },
    fairLabel: { label: "平均分", type: "text", default: "平均分", maxLength: 6 },
    bigCue: { label: "大块的卡点词", type: "text", default: "一块大", maxLength: 8 },
    smallCue: { label: "小块的卡点词", type: "text", default: "一块小", maxLength: 8 },
    unfairCue: { label: "打叉的卡点词", type: "text", default: "不公平", maxLength: 8 },
    sameCue: { label: "两半叠在一起的卡点词", type: "text", default: "叠在一起", maxLength: 8 },
    fairCue: { label: "打勾的卡点词", type: "text", default: "平均分", maxLength: 8 },
    halfChip: { label: "写分数的角标", type: "text", default: "写成分数", maxLength: 8 },
    parts: { label: "平均分成几份", type: "number", default: 2, min: 2, max: 12, step: 1 },
    take: { label: "取几份", type: "number", default: 1, min: 1, max: 12, step: 1 },
    numLabel: { label: "分子（也是卡点词）", type: "text", default: "分子", maxLength: 4 },
    numNote: { label: "分子数的是什么", type: "text", default: "取了几份", maxLength: 8 },
    denLabel: { label: "分母（也是卡点词）", type: "text", default: "分母", maxLength: 4 },
    denNote: { label: "分母数的是什么", type: "text", default: "平均分成几份", maxLength: 8 },
    barLabel: { label: "横线的名字", type: "text", default: "分数线", maxLength: 4 },
    readPrefix: { label: "读法前的词", type: "text", default: "读作", maxLength: 4 },
    read: { label: "第一个分数的读法", type: "text", default: "二分之一", maxLength: 8 },
    partsCue: { label: "数份数的卡点词", type: "text", default: "两份", maxLength: 8 },
    barCue: { label: "画横线的卡点词", type: "text", default: "分数线", maxLength: 8 },
    denCue: { label: "写分母的卡点词", type: "text", default: "下面写二", maxLength: 8 },
    takeCue: { label: "取走的卡点词", type: "text", default: "取走", maxLength: 8 },
    numCue: { label: "写分子的卡点词", type: "text", default: "上面写一", maxLength: 8 },
    readCue: { label: "读法的卡点词", type: "text", default: "二分之一", maxLength: 8 },
    parts1: { label: "第二次分成几份", type: "number", default: 3, min: 2, max: 12, step: 1 },
    take1: { label: "第二次取几份", type: "number", default: 1, min: 1, max: 12, step: 1 },
    read1: { label: "第二个分数的读法", type: "text", default: "三分之一", maxLength: 8 },
    parts2: { label: "第三次分成几份", type: "number", default: 4, min: 2, max: 12, step: 1 },
    take2: { label: "第三次取几份", type: "number", default: 3, min: 1, max: 12, step: 1 },
    read2: { label: "第三个分数的读法", type: "text", default: "四分之三", maxLength: 8 },
    cut1Cue: { label: "第二次切的卡点词", type: "text", default: "三份", maxLength: 8 },
    take1Cue: { label: "第二次取的卡点词", type: "text", default: "取一份", maxLength: 8 },
    read1Cue: { label: "第二个读法的卡点词", type: "text", default: "三分之一", maxLength: 8 },
    cut2Cue: { label: "第三次切的卡点词", type: "text", default: "四份", maxLength: 8 },
    take2Cue: { label: "第三次取的卡点词", type: "text", default: "取三份", maxLength: 8 },
    den2Cue: { label: "分母亮起的卡点词", type: "text", default: "分母", maxLength: 8 },
    num2Cue: { label: "分子写出的卡点词", type: "text", default: "分子", maxLength: 8 },
    read2Cue: { label: "第三个读法的卡点词", type: "text", default: "四分之三", maxLength: 8 },
    recapChip: { label: "回顾的角标", type: "text", default: "记一记", maxLength: 8 },
    recapTag: { label: "第一条", type: "text", default: "先平均分", maxLength: 8 },
    wordNum: { label: "分子用话说", type: "text", default: "取了几份", maxLength: 6 },
    wordDen: { label: "分母用话说", type: "text", default: "平均分成几份", maxLength: 7 },
    examples: {
      label: "例子（分子/分母）",
      type: "list",
      default: ["1/2", "1/3", "3/4", "3/5"],
      min: 0,
      max: 5,
      maxLength: 5,
    },
    recapHalfCue: { label: "每人一半的卡点词", type: "text", default: "二分之一", maxLength: 8 },
    recapTagCue: { label: "第一条的卡点词", type: "text", default: "先平均分", maxLength: 8 },
    recapDenCue: { label: "写在下面的卡点词", type: "text", default: "分成几份", maxLength: 8 },
    recapNumCue: { label: "写在上面的卡点词", type: "text", default: "取了几份", maxLength: 8 },
  },
}

/**
 * The keys are the values that the param `part` may have, and the first is the fallback in Part,
 * so the order counts. The scenes can be named before their definitions because function
 * declarations are hoisted.
 */
const PARTS = { hook: Hook, fair: Fair, half: Half, more: More, recap: Recap }

export default function FracCake(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

/**
 * Spread straight into Kid. Hook also takes x from here for the thought bubble, and Recap shows
 * the same two children, so a change moves both scenes.
 */
const GIRL = { x: 330, y: 560, s: 1.15, hair: "#3b2a20", shirt: "#e7a0c4", girl: true }
const BOY = { x: 1590, y: 560, s: 1.15, hair: "#2a2422", shirt: "#7cc4f5" }

/** The cake that the two children share, and how far its halves stand apart. */
const SHARED = { cx: 960, cy: 610, R: 285, cuts: evenCuts(2) }
/**
 * Each half travels this far, which leaves a gap of 300. The outer edges then stand at 525 and
 * 1395, while the children's shoulders reach about 436 and 1484; a larger cake or distance uses up
 * that margin of 89.
 */
const APART = 150
/** Above the middle of the left and of the right half. */
const HALF_XS = [-1, 1].map(side => SHARED.cx + side * (APART + 0.42 * SHARED.R))

/**
 * Meant for two pieces: index 0 goes right and any other goes left. That fits evenCuts(2), whose
 * first piece runs clockwise from 12 o'clock and is the right half.
 */
const apart = (by: number) => (i: number) => [(i ? -1 : 1) * by, 0] as [number, number]

/** A knife that cuts from second `at` on: its lines, whether seams show, and how far the pieces have moved out. */
function cutting(t: number, at: number, distance: number, duration = 0.5) {
  // p drives the lines over `duration`; the other offsets are fixed seconds. The knife fades from
  // 0.5 to 0.8 s and the pieces part from 0.45 to 0.85 s. At the default duration the seams open
  // at 0.45 s, just when the pull begins, so the cake splits instead of moving as a whole.
  const p = clamp((t - at) / duration)
  return {
    knife: { p, opacity: 1 - sm((t - at - 0.5) / 0.3) },
    seam: p > 0.9 ? 1 : 0,
    pull: distance * sm((t - at - 0.45) / 0.4),
  }
}

/** Three sentences: how to share a cake? One cut. Which number is a half? */
function Hook(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const P = pal(props)
  const e0 = end(0, 4)
  const s1 = start(1, e0 + 0.3)
  const s2 = start(2, s1 + 2.4)
  const askAt = at(txt(props, "askCue"), e0 - 1.2)
  // Each beat is held behind the one before it, however early its word is found, so the cake
  // cannot be cut before the question. Without sentences or cues the times come out as ask 2.8,
  // cut 4.3, number 7.9 and title 8.7, where the minimum gap of 0.8 s has moved the title back
  // from 8.3.
  const cutAt = Math.max(askAt + 0.6, at(txt(props, "cutCue"), s1))
  const numAt = Math.max(cutAt + 1.6, at(txt(props, "numberCue"), s2 + 1.2))
  const titleAt = Math.max(numAt + 0.8, at(txt(props, "titleCue"), s2 + 1.6))

  const cake = out3((t - 0.05) / 0.7)
  // Timed by hand instead of through `cutting`, because the halves slide apart by 150 with
  // `shift`. The seam opens 0.495 s after the cut and the slide starts at 0.5 s, in that order,
  // since an uncut cake would slide as one.
  const cut = clamp((t - cutAt) / 0.55)
  const smile = sm((t - cutAt - 1.1) / 0.5)
  // `from` is the second at which a child rises into view, and `phase` keeps the two from bobbing
  // in step. The bobbing dies away as the smile grows.
  const kids = [
    { ...GIRL, from: 0.35, phase: 0 },
    { ...BOY, from: 0.55, phase: 2 },
  ]
  return (
    <Frame input={props} t={t} dur={dur} fade={[0.2, 0]}>
      <Svg>
        <CakeDefs />
        <g opacity={cake} transform={`translate(960 610) scale(${0.85 + 0.15 * cake}) translate(-960 -610)`}>
          <CakePieces
            id="hk"
            {...SHARED}
            P={P}
            seam={cut > 0.9 ? 1 : 0}
            shift={apart(APART * inOut((t - cutAt - 0.5) / 0.9))}
          />
        </g>
        <g opacity={1 - sm((t - cutAt - 0.7) / 0.3)}>
          <Knife {...SHARED} p={cut} color={P.bg} width={8} />
        </g>
        {kids.map(({ from, phase, ...kid }, i) => {
          // Clamping removes the 8 % overshoot of pop; otherwise a child would rise 4.8 above its
          // place and sink back.
          const risen = clamp(pop(t, from))
          return (
            <g key={i} opacity={sm(4 * risen)} transform={`translate(0 ${60 * (1 - risen)})`}>
              <Kid {...kid} smile={smile} bob={4 * Math.sin(3.2 * t + phase) * (1 - smile)} />
              <Bubble
                x={kid.x}
                P={P}
                p={clamp((t - askAt - 0.15 * i) / 0.45) * (1 - sm((t - cutAt - 0.9) / 0.35))}
                text={txt(props, "askBubble")}
              />
            </g>
          )
        })}
        <g opacity={sm((t - cutAt - 1.2) / 0.5) * (1 - sm((t - titleAt + 0.2) / 0.4))}>
          {HALF_XS.map(x => (
            <HalfWord key={x} x={x} P={P} text={txt(props, "halfLabel")} q={pop(t, numAt)} />
          ))}
        </g>
      </Svg>
      <Title props={props} P={P} since={t - titleAt} />
    </Frame>
  )
}

/** A thought over a child's head. */
function Bubble({ x, P, p, text }: { x: number; P: Pal; p: number; text: string }) {
  // The bubble grows around the point (x, 300), and its two small circles lead down towards the
  // head. Hook multiplies p by a falling ramp after the cut, so it shrinks again and then leaves
  // the tree here.
  if (p <= 0) return null
  return (
    <g opacity={sm(2 * p)} transform={`translate(${x} 300) scale(${back(p)})`} fill={P.text}>
      <circle cx={0} cy={120} r={9} />
      <circle cx={0} cy={88} r={15} />
      <rect x={-130} y={-55} width={260} height={110} rx={55} />
      <Label x={0} y={19} size={50} weight={800} anchor="middle" room={220} color={P.bg}>
        {text}
      </Label>
    </g>
  )
}

/** The word, then "= ?" behind it. */
function HalfWord({ x, P, text, q }: { x: number; P: Pal; text: string; q: number }) {
  // q is 0 until the number is asked for, and the word stands centred on x. From then on it stands
  // 70 further left, so that the word and the "= ?" group share the room around x.
  return (
    <>
      <Label x={q > 0 ? x - 70 : x} y={282} size={62} weight={800} anchor="middle" color={P.text}>
        {text}
      </Label>
      {q > 0 && (
        <g transform={`translate(${x + 72} 262) scale(${q})`}>
          <Label x={-38} y={20} size={52} anchor="middle" color={P.muted}>
            =
          </Label>
          <rect x={-4} y={-38} width={76} height={80} rx={12} {...stroked(P.part, 4)} strokeDasharray="12 8" />
          <Label x={34} y={22} size={58} weight={800} anchor="middle" color={P.part}>
            ?
          </Label>
        </g>
      )}
    </>
  )
}

/**
 * `since` counts the seconds from the title's beat and is negative before it. The title is HTML
 * because Reveal returns spans, so Hook places it next to the Svg and not inside. Twelve
 * characters shrink the type from 128 to 125 to stay within 1500.
 */
function Title({ props, P, since }: { props: SceneInput; P: Pal; since: number }) {
  if (since <= 0) return null
  const [title, subtitle] = [txt(props, "title"), txt(props, "subtitle")]
  const type = { fontSize: fitted(128, title, 1500), fontWeight: 800, letterSpacing: 10, lineHeight: 1.1 }
  const line = { marginTop: 4, fontSize: fitted(42, subtitle, 1500), fontWeight: 600, letterSpacing: 4 }
  return (
    <div style={{ position: "absolute", left: 0, top: 46, width: W, textAlign: "center" }}>
      <div style={type}>
        <Reveal text={title} p={sm(since / 1.1)} />
      </div>
      <div style={{ ...line, color: P.muted, opacity: sm((since - 0.8) / 0.6) }}>{subtitle}</div>
    </div>
  )
}

/**
 * Fair writes this radius again as 250 where it places the words on the pieces, so the two numbers
 * belong together.
 */
const LEFT = { cx: 500, cy: 470, R: 250 }
const RIGHT = { cx: 1420, cy: 470, R: 250 }

/** Two sentences: a big and a small piece are not fair; two that cover each other are. */
function Fair(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const P = pal(props)
  const e0 = end(0, 3.6)
  const s1 = start(1, e0 + 0.3)
  const cutL = start(0, 0.5) + 0.15
  // The beats are chained by minimum distances. With no sentences or cues they fall at 1.85 for
  // the big piece, 2.55 for the small one, 2.95 for the cross, 5.1 for the overlay and 6.3 for the
  // tick. The tick waits at least 1 s after the overlay begins, because the turn takes 0.8 s.
  const bigAt = at(txt(props, "bigCue"), cutL + 1.2)
  const smallAt = Math.max(bigAt + 0.4, at(txt(props, "smallCue"), cutL + 1.9))
  const noAt = Math.max(smallAt + 0.4, at(txt(props, "unfairCue"), e0 - 0.9))
  const cutR = s1 + 0.05
  const sameAt = Math.max(cutR + 0.8, at(txt(props, "sameCue"), s1 + 1.2))
  const okAt = Math.max(sameAt + 1, at(txt(props, "fairCue"), s1 + 2.4))

  // Degrees become radians after clamping to 40 to 170, which keeps this piece below half a cake
  // and the labels true. The default of 120 leaves 240 for the other piece.
  const small = (clamp(num(props, "smallAngle"), 40, 170) * TAU) / 360
  const uneven = [-TAU / 4, -TAU / 4 + small]
  const left = cutting(t, cutL, 22)
  const right = cutting(t, cutR, 22)
  // Piece 0 is the small one and piece 1 the rest of the turn. The positions include the current
  // pull, so the words travel with their pieces.
  const words = [
    { text: txt(props, "smallLabel"), from: smallAt, ...pieceAt(uneven, 0, LEFT.cx, LEFT.cy, 0.55 * 250, left.pull) },
    { text: txt(props, "bigLabel"), from: bigAt, ...pieceAt(uneven, 1, LEFT.cx, LEFT.cy, 0.5 * 250, left.pull) },
  ]
  // From 90 to 270 degrees clockwise, which is the left half.
  const half = sectorD(RIGHT.R, TAU / 4, (3 * TAU) / 4)
  // The steps apply from right to left: the half moves outwards by the pull and then turns around
  // the cake's centre. So turn 0 covers the left piece and turn 180 the right one, at the same
  // distance, and the values between carry one over to the other.
  const halfAt = (turn: number) => `translate(${RIGHT.cx} ${RIGHT.cy}) rotate(${turn}) translate(${-right.pull} 0)`
  // Both sides fade in with this, the right one at 0.4 strength until shortly before its sentence.
  // Once the tick is drawn the left side sinks to 0.4, so the brighter side is the one being
  // spoken about.
  const appear = sm((t - 0.05) / 0.5)
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <CakeDefs />
        <Chip text={txt(props, "fairChip")} color={P.part} p={sm(t / 0.4)} />
        <g opacity={appear * (1 - 0.6 * sm((t - okAt - 0.6) / 0.6))}>
          <CakePieces id="fl" {...LEFT} cuts={uneven} P={P} seam={left.seam} pull={() => left.pull} />
          <g opacity={left.knife.opacity}>
            <Knife {...LEFT} cuts={uneven} p={left.knife.p} color={P.bg} width={8} />
          </g>
          {words.map(({ text, from, x, y }) => {
            const q = pop(t, from)
            return (
              <g key={text} transform={`translate(${x} ${y}) scale(${q})`} opacity={q > 0 ? 1 : 0}>
                <Label x={0} y={22} size={64} weight={800} anchor="middle" halo={P.bg} color={P.text}>
                  {text}
                </Label>
              </g>
            )
          })}
          <Cross x={LEFT.cx} y={LEFT.cy} s={150} p={clamp((t - noAt) / 0.5)} color={P.no} />
          <g opacity={sm((t - noAt - 0.2) / 0.4)}>
            <Label x={LEFT.cx} y={840} size={60} weight={800} anchor="middle" color={P.no}>
              {txt(props, "unfairLabel")}
            </Label>
          </g>
        </g>
        <g opacity={appear * (0.4 + 0.6 * sm((t - s1 + 0.3) / 0.5))}>
          <CakePieces id="fr" {...RIGHT} cuts={evenCuts(2)} P={P} seam={right.seam} pull={() => right.pull} />
          <g opacity={right.knife.opacity}>
            <Knife {...RIGHT} cuts={evenCuts(2)} p={right.knife.p} color={P.bg} width={8} />
          </g>
          <g opacity={win(t, sameAt - 0.1, okAt + 0.5, 0.25)}>
            <path d={half} transform={halfAt(180 * inOut((t - sameAt) / 0.8))} fill={P.ok} opacity={0.35} />
            <path
              d={half}
              transform={halfAt(180 * inOut((t - sameAt) / 0.8))}
              {...stroked(P.ok, 7)}
              strokeDasharray="16 12"
            />
          </g>
          <g opacity={win(t, sameAt + 0.75, okAt + 0.6, 0.3)}>
            {[0, 180].map(turn => (
              <path key={turn} d={half} transform={halfAt(turn)} {...stroked(P.ok, 7)} />
            ))}
            <Label x={RIGHT.cx} y={184} size={60} weight={800} anchor="middle" color={P.ok}>
              ＝
            </Label>
          </g>
          <Check x={RIGHT.cx} y={RIGHT.cy} s={140} p={clamp((t - okAt) / 0.55)} color="#2f9a5b" />
          <g
            opacity={sm((t - okAt - 0.2) / 0.4)}
            transform={`translate(${RIGHT.cx} 840) scale(${1 + 0.12 * Math.sin(Math.PI * clamp((t - okAt - 0.5) / 0.8))})`}
          >
            <Label x={0} y={0} size={66} weight={800} anchor="middle" color={P.ok}>
              {txt(props, "fairLabel")}
            </Label>
          </g>
        </g>
      </Svg>
    </Frame>
  )
}

/** The cake on the left and the fraction on the right, in the two parts that write fractions. */
const HC = { cx: 560, cy: 490, R: 300 }
/**
 * Names and ReadLine use fixed coordinates chosen around this place, so moving it means moving
 * them. The bar of a two-digit term is 367.5 wide and ends near 1484, just before the names at
 * 1505.
 */
const FRACTION = { x: 1300, y: 500, size: 210 }

/**
 * `p` lists numerator, bar and denominator; `dim` has no entry for the bar and lists numerator and
 * denominator. A dim of 1 leaves a name at 0.55 of its opacity.
 */
type NamesProps = { props: SceneInput; P: Pal; p?: [num: number, bar: number, den: number]; dim?: [number, number] }

/** What the three strokes of a fraction are called. */
function Names({ props, P, p = [1, 1, 1], dim = [0, 0] }: NamesProps) {
  const text = (key: string, y: number, size: number, color: string, weight = 600) => (
    <Label x={1505} y={y} size={size} weight={weight} room={400} color={color}>
      {txt(props, key)}
    </Label>
  )
  return (
    <>
      <g opacity={p[0] * (1 - 0.45 * dim[0])}>
        {text("numLabel", 372, 60, P.take, 800)}
        {text("numNote", 430, 40, P.muted)}
      </g>
      <g opacity={p[1]}>{text("barLabel", 514, 38, P.muted)}</g>
      <g opacity={p[2] * (1 - 0.45 * dim[1])}>
        {text("denLabel", 640, 60, P.part, 800)}
        {text("denNote", 698, 40, P.muted)}
      </g>
    </>
  )
}

function ReadLine({ props, P, text, p }: { props: SceneInput; P: Pal; text: string; p: number }) {
  return (
    <g opacity={p} transform={`translate(${30 * (1 - out3(p))} 0)`}>
      <Label x={1150} y={840} size={46} color={P.muted}>
        {txt(props, "readPrefix")}
      </Label>
      <Label x={1260} y={842} size={64} weight={800} color={P.text}>
        {text}
      </Label>
    </g>
  )
}

/** Two sentences: the equal parts, the bar and the denominator; the part that is taken and the numerator. */
function Half(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const P = pal(props)
  // The later of the earliest allowed second and the spoken or fallback time. It keeps the beats
  // in order even if a word is found too early.
  const cue = (key: string, from: number, fallback: number) => Math.max(from, at(txt(props, key), fallback))
  const s0 = start(0, 0.4)
  const s1 = start(1, 4.5)
  const cutAt = s0 + 0.1
  const countAt = cue("partsCue", cutAt + 0.7, cutAt + 1.2)
  const barAt = cue("barCue", countAt + 0.5, s0 + 2.2)
  const denAt = cue("denCue", barAt + 0.3, barAt + 0.8)
  // The displayed name is also the word listened for, here and for numName, so renaming the label
  // changes the cue with it.
  const denName = cue("denLabel", denAt + 0.3, denAt + 0.9)
  const takeAt = cue("takeCue", s1, s1 + 0.1)
  const numAt = cue("numCue", takeAt + 0.4, s1 + 1.8)
  const numName = cue("numLabel", numAt + 0.3, numAt + 0.9)
  const readAt = cue("readCue", numAt + 0.8, s1 + 2.8)

  const n = n2(props, "parts", 2)
  // Taking more than there is gives the whole cake: 5 of 4 becomes 4/4, in the picture and in the
  // written fraction alike.
  const k = Math.min(n, n2(props, "take"))
  // Two parts start at 6 o'clock, which makes piece 0, the one that is taken, the left half.
  // Passing undefined lets evenCuts use its own default of 12 o'clock.
  const cuts = evenCuts(n, n === 2 ? TAU / 4 : undefined)
  const cut = cutting(t, cutAt, 18, 0.55)
  // Half a sine wave: it rises to 0.6 within 0.45 s of the reading and is back at 0 after 0.9 s.
  // It is added to both glows, so the two digits swell together.
  const pulse = 0.6 * Math.sin(Math.PI * clamp((t - readAt) / 0.9))
  // The middle of the first piece with the 16 that taking adds. For two parts this is 376, 490,
  // and the arrow to the numerator starts at 416, 450.
  const first = pieceAt(cuts, 0, HC.cx, HC.cy, 0.5 * HC.R, cut.pull + 16)
  const arrowX = first.x + 40
  // The arrows fade in because `drawn` needs strokeDasharray for itself and would clash with these
  // dashes.
  const arrow = { strokeDasharray: "14 10", opacity: sm((t - readAt + 0.1) / 0.7) }
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <CakeDefs />
        <Chip text={txt(props, "halfChip")} color={P.part} p={sm(t / 0.4)} />
        <CakePieces
          id="hf"
          {...HC}
          cuts={cuts}
          P={P}
          dim={1}
          seam={cut.seam}
          pull={() => cut.pull}
          take={i => (i < k ? sm((t - takeAt - 0.25 * i) / 0.45) : 0)}
        />
        <g opacity={cut.knife.opacity}>
          <Knife {...HC} cuts={cuts} p={cut.knife.p} color={P.bg} width={8} />
        </g>
        {cuts.map((_, i) => (
          <Badge
            key={i}
            {...pieceAt(cuts, i, HC.cx, HC.cy, 0.5 * HC.R, cut.pull)}
            n={i + 1}
            P={P}
            color={P.part}
            p={clamp((t - countAt - 0.22 * i) / 0.4) * (1 - sm((t - takeAt) / 0.3))}
          />
        ))}
        <path d={`M${arrowX} ${first.y - 40}Q${(arrowX + 1300) / 2} 170 1210 350`} {...stroked(P.take, 5)} {...arrow} />
        <path d="M890 610Q990 760 1200 620" {...stroked(P.part, 5)} {...arrow} />
        <Frac
          {...FRACTION}
          num={k}
          den={n}
          P={P}
          barP={clamp((t - barAt) / 0.5)}
          denP={clamp((t - denAt) / 0.45)}
          numP={clamp((t - numAt) / 0.45)}
          glowNum={win(t, numName - 0.1, numName + 1, 0.2) + pulse}
          glowDen={win(t, denName - 0.1, denName + 1, 0.2) + pulse}
        />
        <Names
          props={props}
          P={P}
          p={[sm((t - numName) / 0.4), sm((t - barAt - 0.2) / 0.4), sm((t - denName) / 0.4)]}
        />
        <ReadLine props={props} P={P} text={txt(props, "read")} p={sm((t - readAt) / 0.5)} />
      </Svg>
    </Frame>
  )
}

/** Three sentences: another fraction; the cake anew in more parts; what its fraction is called. */
function More(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const P = pal(props)
  // `ahead` is subtracted from the spoken and from the fallback time, but not from the lower
  // limit. The cuts start up to 0.5 s early, so their lines are nearly complete when the word is
  // heard.
  const cue = (key: string, from: number, fallback: number, ahead = 0) =>
    Math.max(from, at(txt(props, key), fallback) - ahead)
  const [s0, s1, s2] = [start(0, 0.4), start(1, 4.5), start(2, 7.5)]
  const cutA = cue("cut1Cue", s0 + 0.1, s0 + 0.8, 0.5)
  const takeA = cue("take1Cue", cutA + 1, s0 + 1.8)
  const readA = cue("read1Cue", takeA + 0.5, s0 + 3)
  // The first cake closes again from here over 0.35 s. The second cut keeps at least 0.6 s of
  // distance, so the pieces are back together before the parts change.
  const gather = s1 - 0.05
  const cutB = cue("cut2Cue", gather + 0.6, s1 + 0.8, 0.45)
  const takeB = cue("take2Cue", cutB + 1, s1 + 1.8)
  const denB = cue("den2Cue", s2, s2 + 0.2)
  const numB = cue("num2Cue", denB + 0.5, s2 + 1.3)
  const readB = cue("read2Cue", numB + 0.5, s2 + 2.4)

  // The same elements serve both fractions, and this test swaps their numbers. At that moment
  // `stays` has reached 0 and the new cut has not begun, so an uncut cake replaces an uncut cake
  // and the swap does not show.
  const isSecond = t >= cutB - 0.05
  const [cutAt, takeAt, step] = isSecond ? [cutB, takeB, 0.38] : [cutA, takeA, 0.25]
  // Multiplied into pull, take, seam and the first fraction, it undoes them together. The second
  // fraction stays until the end of the scene and needs no such ramp.
  const stays = isSecond ? 1 : 1 - sm((t - gather) / 0.35)
  const n = n2(props, isSecond ? "parts2" : "parts1", 2)
  const k = Math.min(n, n2(props, isSecond ? "take2" : "take1"))
  const cuts = evenCuts(n)
  const cut = cutting(t, cutAt, 18, 0.6)
  const pull = cut.pull * stays
  // The first k pieces leave one after another, `step` seconds apart. Badge positions call this as
  // well, so that the numbers ride on the moving pieces.
  const take = (i: number) => (i < k ? sm((t - takeAt - step * i) / 0.4) * stays : 0)
  const glowDen = win(t, denB - 0.1, denB + 1, 0.2)
  const glowNum = win(t, numB - 0.1, numB + 1.1, 0.2)
  // The numerator shows a faint "?" until 0.125 s after its beat. The digit takes over with its
  // own progress, already at 0.3125, and grows from there.
  const isNamed = t >= numB + 0.125
  return (
    <Frame input={props} t={t} dur={dur}>
      <Svg>
        <CakeDefs />
        <Chip text={txt(props, "halfChip")} color={P.part} />
        <CakePieces
          id={isSecond ? "mb" : "ma"}
          {...HC}
          cuts={cuts}
          P={P}
          dim={1}
          seam={cut.seam * stays}
          pull={() => pull}
          take={take}
        />
        <g opacity={cut.knife.opacity}>
          <Knife {...HC} cuts={cuts} p={cut.knife.p} color={P.bg} width={8} />
        </g>
        {cuts.map((_, i) => {
          // In the first round the badges leave once the taking has begun. In the second they stay
          // and serve for counting the pieces taken.
          const leaves = isSecond ? 0 : sm((t - takeA - 0.3) / 0.3)
          // 0.38 repeats the second round's `step`, so a badge changes colour 0.15 s after its
          // piece starts to move: the third one 0.91 s after takeB.
          const isTaken = isSecond && i < k && t > takeB + 0.38 * i + 0.15
          return (
            <Badge
              key={i}
              {...pieceAt(cuts, i, HC.cx, HC.cy, 0.55 * HC.R, pull + 16 * take(i))}
              n={i + 1}
              P={P}
              color={isTaken ? P.take : P.part}
              p={clamp((t - cutAt - 0.7 - 0.17 * i) / 0.35) * (1 - leaves)}
            />
          )
        })}
        {isSecond ? (
          <g opacity={sm((t - cutB - 0.6) / 0.4)}>
            <Frac
              {...FRACTION}
              num={isNamed ? k : "?"}
              den={n}
              P={P}
              numP={isNamed ? clamp((t - numB) / 0.4) : 0.75 * clamp((t - takeB - 0.3) / 0.4)}
              glowDen={glowDen}
              glowNum={glowNum}
            />
          </g>
        ) : (
          <g opacity={stays}>
            <Frac
              {...FRACTION}
              num={k}
              den={n}
              P={P}
              denP={clamp((t - cutA - 0.6) / 0.45)}
              numP={clamp((t - takeA - 0.2) / 0.45)}
            />
          </g>
        )}
        <Names props={props} P={P} dim={[1 - glowNum, 1 - glowDen]} />
        <g opacity={isSecond ? 1 : stays}>
          <ReadLine
            props={props}
            P={P}
            text={txt(props, isSecond ? "read2" : "read1")}
            p={sm((t - (isSecond ? readB : readA)) / 0.5)}
          />
        </g>
      </Svg>
    </Frame>
  )
}

/** Two sentences: a half for each child, now as a fraction; what to remember. */
function Recap(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const P = pal(props)
  const s1 = start(1, 4)
  const halfAt = at(txt(props, "recapHalfCue"), start(0, 0.3) + 2.2)
  // The rule comes first, then the denominator, then the numerator, at least 0.5 s apart, which is
  // the order in which Half writes them. The fallbacks put them at 4.3, 5.8 and 7.4.
  const tagAt = Math.max(s1, at(txt(props, "recapTagCue"), s1 + 0.3))
  const denAt = Math.max(tagAt + 0.5, at(txt(props, "recapDenCue"), s1 + 1.8))
  const numAt = Math.max(denAt + 0.5, at(txt(props, "recapNumCue"), s1 + 3.4))

  // Both halves are taken here, one for each child, so the callback ignores the index. The clamp
  // drops the overshoot, and 0.9 keeps the tint a little below full.
  const taken = 0.9 * clamp(pop(t, halfAt))
  // Shrinks the whole first picture to 0.66 and moves it left, starting 0.4 s before the second
  // sentence. The cake's centre goes from 960, 610 to about 530, 520, and the boy's shoulder ends
  // near 1015, left of the divider at 1070.
  const k = inOut((t - s1 + 0.4) / 0.9)
  // An array from the params counts even when it is empty, so the examples can be switched off.
  // `list` on its own would bring the defaults back.
  const examples = Array.isArray(props.params.examples) ? props.params.examples.map(String) : list(props, "examples")
  return (
    <Frame input={props} t={t} dur={dur} fade={[0, 0.6]}>
      <Svg>
        <CakeDefs />
        <g transform={`translate(${-104 * k} ${117 * k}) scale(${1 - 0.34 * k})`}>
          <CakePieces id="rc" {...SHARED} P={P} shift={apart(APART)} take={() => taken} />
          <Kid {...GIRL} smile={1} />
          <Kid {...BOY} smile={1} />
          {HALF_XS.map((x, i) => {
            const p = clamp(pop(t, halfAt + 0.15 * i))
            return (
              <g key={x} opacity={clamp(2 * p)} transform={`translate(0 ${30 * (1 - out3(p))})`}>
                <Frac x={x} y={196} size={120} num={1} den={2} P={P} numP={p} denP={p} barP={p} />
              </g>
            )
          })}
        </g>
        <g opacity={k}>
          <path d="M1070 180V860" {...stroked(rgba(P.text, 0.18), 3)} strokeDasharray="10 12" />
          <Chip text={txt(props, "recapChip")} color={P.part} x={1090} y={74} p={k} />
        </g>
        <g opacity={sm((t - tagAt) / 0.4)} transform={`translate(${30 * (1 - out3((t - tagAt) / 0.5))} 0)`}>
          <Check x={1135} y={250} s={50} p={clamp((t - tagAt - 0.2) / 0.4)} color={P.ok} />
          <Label x={1190} y={272} size={64} weight={800} color={P.text}>
            {txt(props, "recapTag")}
          </Label>
        </g>
        <Frac
          x={1510}
          y={520}
          size={84}
          num={txt(props, "wordNum")}
          den={txt(props, "wordDen")}
          P={P}
          barP={clamp((t - denAt + 0.3) / 0.5)}
          denP={clamp((t - denAt) / 0.45)}
          numP={clamp((t - numAt) / 0.45)}
          glowDen={win(t, denAt, denAt + 1, 0.2)}
          glowNum={win(t, numAt, numAt + 1, 0.2)}
        />
        <Label x={1110} y={486} size={48} opacity={sm((t - numAt) / 0.4)} color={P.take}>
          {txt(props, "numLabel")}
        </Label>
        <Label x={1110} y={624} size={48} opacity={sm((t - denAt) / 0.4)} color={P.part}>
          {txt(props, "denLabel")}
        </Label>
        {examples.map((example, i) => {
          // "3/4" gives 3 above and 4 below. Without a slash the lower term is empty and the text
          // stands alone above the bar; anything after a second slash is dropped.
          const [above, below = ""] = example.split("/")
          // The examples begin 0.9 s after the numerator and follow each other every 0.3 s, so the
          // fourth is complete 2.2 s after numAt. The scene has to last that long, plus its
          // closing fade of 0.6 s.
          const p = clamp((t - numAt - 0.9 - 0.3 * i) / 0.4)
          return (
            <g key={i} opacity={p} transform={`translate(0 ${20 * (1 - out3(p))})`}>
              <Frac x={1200 + 175 * i} y={770} size={70} num={above} den={below} P={P} />
            </g>
          )
        })}
      </Svg>
    </Frame>
  )
}
