// 《鸡兔同笼》的主线：左边一笼动物，右边一列数字和算式；从数头数脚，到假设全是鸡、一只一只换、分开站、验算。
// part 选画面；改题目先改 heads、feet（每一幕都要改成一样），旁白和以 Cue 结尾的卡点词也要跟着换。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The drawing size that the scenes' fixed positions are measured in. intoFrame scales it to the
 * real frame, so positions stay in these units whatever size is rendered.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * p is not clamped here, so callers pass an eased or clamped share; a p above 1 would run past b.
 */
const mix = (a: number, b: number, p: number) => a + (b - a) * p

/**
 * Slow at both ends and quick in the middle: a quarter of the way in time gives 0.0625 of the
 * change, three quarters give 0.9375. The two halves meet at 0.5.
 */
function inOut(v: number): number {
  const p = clamp(v)
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // left runs from -1 to 0. At -1 the terms give 1 - 2.5 + 1.5 = 0, at 0 they give 1, and the peak
  // of 1.08 lies at left = -0.4, which is v = 0.6.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * A length of 0 switches that fade off; the test also avoids 0 / 0 at the very first or last
 * moment. Taking the smaller of the two shares keeps a scene that is shorter than both fades from
 * jumping.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // One sentence with word times is enough to drop the lag for all cues. Without word times, the
  // cue found is moved by the lag instead.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // Returns seconds on the scene's clock. An empty phrase skips the search and yields the
    // fallback, and the fallback is returned as it is, without the lag.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // Unlike at, this adds the lag whether or not word times exist, because a sentence's start is
    // the start of its recording. A missing sentence gives the bare fallback.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // Any string counts, even an empty one, so a text that was cleared stays cleared. The default
  // steps in for values that are missing or of another type.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function num({ params }: SceneInput, key: string): number {
  // Tries the given value, then the default, then 0. The ?? matters: a valid 0 is kept and not
  // taken for a missing number. Null and an empty string convert to 0, so they too count as given.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // A missing part becomes the string "undefined", which is no key of parts, so it ends up at the
  // first part like an unknown name does.
  const asked = String(input.params.part)
  // hasOwn looks at the record's own keys alone; a plain lookup would also find inherited names
  // such as "constructor" and render something that is no scene.
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * meta is a const declared much further down. This works because the function runs while a scene
 * renders, when the module has finished loading; calling it at the top level above meta would
 * throw.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Objects and arrays are turned into NaN by hand, since Number([]) is 0 and Number([5]) is 5, and
 * both would pass as real numbers in num.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  const channels = channelsOf(color)
  // A colour that is not 3 or 6 digit hex comes back unchanged, which means without the wanted
  // transparency.
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  const [a, b] = [channelsOf(from), channelsOf(to)]
  // The result is written as rgb(), which channelsOf does not read. A blended colour therefore
  // passes through a second blend or rgba unchanged; Hook's silhouettes get wings of the same
  // colour as the body this way.
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

function channelsOf(color: string): number[] | undefined {
  // Accepts three or six hex digits after the #, with space around them. Forms with an alpha
  // digit, names and rgb() give undefined, and the callers then fall back to the colour they were
  // given.
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // Short colours are doubled digit by digit before they are cut into pairs: #abc becomes aabbcc
  // and then 170, 187, 204.
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio makes the whole picture fit, and the rest of the frame becomes equal
  // margins. A frame of 1080 by 1920 gives 0.5625, a picture 607.5 high and 656.25 of board colour
  // above and below it.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The shift is reckoned from the top left corner, so the transform origin has to be there too;
  // with the CSS default, the centre, the scaled picture would land in the wrong place.
  return width === W && height === H ? FILL : { ...FILL, transform: place, transformOrigin: "0 0" }
}

type StageProps = {
  input: SceneInput
  color: string
  bg: string
  /**
   * Drawn beneath the children and left out of the opacity, so it shows no dip when one scene
   * follows another.
   */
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
  // Spreading the text counts a character outside the basic plane once instead of twice. Four
  // Chinese characters in a room of 100 come out at size 25 at most. An empty text has width 0,
  // the division gives Infinity, and the asked size stays. Letter spacing is not part of the
  // estimate.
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

function Label({ children, size = 34, anchor = "start", weight = 600, spacing = 1, room, ...rest }: LabelProps) {
  // These stay inside rest because they need no default. An undefined opacity or halo leaves the
  // attribute off the element.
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
  // Spaces are swapped for non-breaking ones further down, because an ordinary space alone in an
  // inline-block collapses to no width and the words would run together.
  const chars = [...text]
  return chars.map((char, i) => {
    // Each character takes 1 / (n + 3) of p, one after the other. With 4 characters the first
    // moves while p goes from 0 to 1/7 and the last is in place at 4/7, so the text stands
    // complete before p reaches 1.
    const q = clamp(p * (chars.length + 3) - i)
    const arrival = { opacity: sm(q), transform: `translateY(${(1 - out3(q)) * 16}px)` }
    return (
      <span key={i} style={{ display: "inline-block", ...arrival }}>
        {char === " " ? "\u00a0" : char}
      </span>
    )
  })
}

type ChalkLineProps = { x1: number; y1: number; x2: number; color: string; p?: number; width?: number; seed?: number }

/** A level stroke by hand. */
function ChalkLine({ x1, y1, x2, color, p = 1, width = 5, seed = 3 }: ChalkLineProps) {
  // The generator is made again from the same seed on every render, so the stroke keeps its shape
  // from frame to frame. Unseeded random numbers would make it tremble.
  const r = seeded(seed)
  // Nine points evenly spread from x1 to x2, each moved up or down by at most 2.5, for numbers
  // between 0 and 1.
  const points = Array.from({ length: 9 }, (_, i) => `${mix(x1, x2, i / 8)} ${(y1 + (r() - 0.5) * 5).toFixed(1)}`)
  // The chalk's paleness is set as strokeOpacity because drawn brings its own opacity, which comes
  // later in the spread and would overwrite a plain one.
  return <path d={`M${points.join("L")}`} strokeOpacity={0.85} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * Spread onto a path or rect it sets fill to none, so a shape that is also filled has to name its
 * fill after this spread, as the chicken's tail and beak side do where needed. The as const keeps
 * the cap and join words as literal types that SVG props accept.
 */
const stroked = (stroke: string, strokeWidth: number) =>
  ({ fill: "none", stroke, strokeWidth, strokeLinecap: "round", strokeLinejoin: "round" }) as const

/** Draws a path only up to p. */
const drawn = (p: number) => ({ pathLength: 1, strokeDasharray: `${clamp(p)} 1`, opacity: p > 0.005 ? 1 : 0 })
// end of kit

// kit
type Point = { x: number; y: number }
type Box = Point & { w: number; h: number }

/** Where the animals stand, and the column of figures beside them. */
const CAGE: Box = { x: 136, y: 214, w: 920, h: 640 }
/**
 * Left edge and width of the column: 1180 to 1790. The cage's frame ends at 1082, which leaves
 * about 98 between the two.
 */
const RX = 1180
const RW = 610

/** A theme's colours and those of what is drawn. */
type Pal = Record<"bg" | "text" | "muted" | "chick" | "rabbit" | "foot" | "wood" | "ok", string>

const pal = (props: SceneInput): Pal => ({
  bg: props.theme.background,
  text: props.theme.text,
  muted: props.theme.muted,
  chick: props.theme.accent,
  rabbit: txt(props, "rabbitColor"),
  foot: txt(props, "footColor"),
  wood: "#b07a45",
  ok: "#7be08a",
})

// The problem

type Problem = Record<"h" | "a" | "b" | "base" | "gap" | "step" | "na" | "nb" | "feet", number>

/** How many animals have `b` legs: one for each `step` that is missing when all have `a`. */
function solve(heads: number, feet: number, legA: number, legB: number): Problem {
  // Rounded and at least 1, because the rest divides by the number of animals and picks cells from
  // it.
  const h = Math.max(1, Math.round(heads))
  const a = Math.max(1, Math.round(legA))
  // Kept at least one above a, so step is never 0 and the division for nb is defined.
  const b = Math.max(a + 1, Math.round(legB))
  const [base, step] = [a * h, b - a]
  const gap = feet - base
  // With 35 heads, 94 feet and legs 2 and 4: base is 70, gap 24, step 2, so nb is 12 and na 23.
  // The clamp keeps both counts between 0 and h. Feet is handed on as given, so the sums on screen
  // agree with it when step divides gap without a rest and the result lies between 0 and h.
  const nb = clamp(Math.round(gap / step), 0, h)
  return { h, a, b, base, gap, step, na: h - nb, nb, feet }
}

type Cell = Point & { r: number; c: number }
/**
 * s is the animals' scale, cw and ch are the size of a cell, and cell gives the point where the
 * feet of number i stand, together with its row and column.
 */
type Grid = { cols: number; rows: number; s: number; cw: number; ch: number; cell: (i: number) => Cell }

/** The columns that leave `n` animals the most room. An animal of scale 1 fills a cell of 140 by 136. */
function gridOf(n: number, box: Box = CAGE, maxS = 1.5): Grid {
  // One column with scale 0 is a mere starting value: for a box with a real size the first
  // candidate, two columns, already beats it.
  let [cols, rows, s] = [1, n, 0]
  for (let columns = 2; columns <= 12; columns++) {
    const lines = Math.ceil(n / columns)
    // The tighter of width and height decides, up to maxS. For 35 animals in the cage, 7 columns
    // and 5 rows give min(0.939, 0.941), better than 6 columns (0.784) or 8 (0.821).
    const scale = Math.min(box.w / columns / 140, box.h / lines / 136, maxS)
    // The tiny margin makes ties, and differences from rounding, go to the smaller number of
    // columns.
    if (scale > s + 0.000001) [cols, rows, s] = [columns, lines, scale]
  }
  const [cw, ch] = [box.w / cols, box.h / rows]
  const cell = (i: number) => {
    const [r, c] = [Math.floor(i / cols), i % cols]
    // How many places the row is short of. It is 0 for full rows; with 10 animals in 4 columns the
    // last row lacks 2, so it is moved right by one cell and stands centred.
    const missing = cols - Math.min(cols, n - r * cols)
    // The feet stand at 0.86 of the row's height. Cage draws its shelves with the same 0.86, so
    // the two numbers have to change together.
    return { x: box.x + (missing / 2 + c + 0.5) * cw, y: box.y + (r + 0.86) * ch, r, c }
  }
  return { cols, rows, s, cw, ch, cell }
}

/** The cells that become rabbits, in their order. A step without a common divisor reaches every cell, far apart. */
function swapCells(h: number, nb: number): number[] {
  // The greatest common divisor by Euclid's method.
  const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a)
  let step = Math.ceil(0.37 * h)
  // Ends at a step that shares no divisor with h; then h steps visit h different cells, and since
  // nb is at most h no cell is named twice.
  while (divisor(h, step) > 1) step++
  // For 35 heads the step is 13 and the start is cell 17, so the order begins 17, 30, 8, 21, 34,
  // 12. Swap numbers its changes by this order, while the other parts need just the set of cells.
  return Array.from({ length: nb }, (_, k) => (Math.floor(h / 2) + k * step) % h)
}

// Time

/** How far cell `i` has come from crate to chicken. */
const toChick = (t: number, at: number, i: number, n: number) => clamp((t - at - (0.9 * i) / n) / 0.6)

/** Up and down again, once. */
function pulseAt(t: number, at: number, d: number): number {
  // Half a sine wave over d seconds, exactly 0 before and after. It can therefore stay in place
  // for the whole scene and several beats can use it without being switched off.
  const p = (t - at) / d
  return p > 0 && p < 1 ? Math.sin(Math.PI * p) : 0
}

const rollNum = (from: number, to: number, p: number) => Math.round(mix(from, to, clamp(p)))

/** Eyes close for a moment every three seconds or so, each pair at its own time. */
const blinkOf = (t: number, i: number) => pulseAt((t + 1.37 * i) % (2.9 + 0.23 * (i % 5)), 0.2, 0.18)

// The board

/** The root of every scene. The board stays through the cuts, and so does what is drawn on `ground`. */
function BoardScene(props: {
  input: SceneInput
  t: number
  dur: number
  /**
   * SVG content, since it is placed inside the board's own Svg. The parts pass their cage here,
   * which is why the cage does not dim at a cut while the figures beside it do.
   */
  ground?: ReactNode
  /** Seconds in which what stands on the board comes and goes. */
  fade?: [into: number, out: number]
  children: ReactNode
}) {
  // The two fade lengths go to fadeEdges in this order, and a 0 there turns one of them off.
  const { input, t, dur, ground, fade = [0.2, 0.3], children } = props
  const P = pal(input)
  // Handed to Stage as its ground, outside the group that carries the fading.
  const board = (
    <div style={FILL}>
      <Board P={P} />
      <Svg>
        <CourseTag input={input} />
        {ground}
      </Svg>
    </div>
  )
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={board} opacity={fadeEdges(t, dur, ...fade)}>
      {children}
    </Stage>
  )
}

/** A blackboard that has been wiped many times. */
function Board({ P, seed = 11 }: { P: Pal; seed?: number }) {
  // Seeded for the same reason as the chalk stroke: the smudges have to lie in the same spots in
  // every frame and in every part, or the board would jump at a cut.
  const r = seeded(seed)
  // Six numbers for each of 14 smudges: position, two radii, turn and strength. The strength ends
  // up between 0.018 and 0.043, faint enough to leave the figures readable.
  const smudges = Array.from({ length: 14 }, () => [r(), r(), r(), r(), r(), r()])
  return (
    <Svg>
      <rect width={W} height={H} fill={P.bg} />
      {smudges.map(([x, y, rx, ry, turn, opacity], i) => (
        <ellipse
          key={i}
          rx={160 + 320 * rx}
          ry={40 + 90 * ry}
          transform={`translate(${x * W} ${y * H}) rotate(${180 * turn})`}
          fill={P.text}
          opacity={0.018 + 0.025 * opacity}
        />
      ))}
      <radialGradient id="cr-dusk" cx="50%" cy="45%" r="75%">
        <stop offset="55%" stopOpacity={0} />
        <stop offset="100%" stopOpacity={0.32} />
      </radialGradient>
      <rect width={W} height={H} fill="url(#cr-dusk)" />
    </Svg>
  )
}

function CourseTag({ input }: { input: SceneInput }) {
  return (
    <Label x={CAGE.x - 10} y={42} size={28} spacing={3} color={pal(input).muted}>
      {txt(input, "courseTag")}
    </Label>
  )
}

type SumLineProps = Point & {
  size: number
  color: string
  children: string
  anchor?: "start" | "middle"
  room?: number
  opacity?: number
  /** Runs of text that have a colour of their own. */
  colors?: readonly (readonly [run: RegExp, color: string])[]
}

/** Names, figures and signs; a letter that stands for a number is slanted. */
function SumLine({ x, y, size, color, children, anchor, room, opacity, colors }: SumLineProps) {
  // Cuts the text into single Latin letters, runs of Chinese characters and runs of whatever else
  // there is, with nothing lost between them. "鸡 23 × 2 = 46" becomes "鸡" and " 23 × 2 = 46", and
  // colours are then chosen run by run. An empty text matches nothing and gives no runs.
  const runs = children.match(/[a-z]|\p{Script=Han}+|[^a-z\p{Script=Han}]+/giu) ?? []
  // Laid on runs that hold a Latin letter. The first pattern in colors that fits a run decides its
  // fill; without a match the tspan has no fill of its own and takes the line's colour. Patterns
  // with the g flag would remember their position between tests, so they do not belong in colors.
  const letter = { fontFamily: SERIF, fontStyle: "italic", fontWeight: 600 }
  return (
    <text
      x={x}
      y={y}
      fill={color}
      opacity={opacity}
      textAnchor={anchor}
      style={{ whiteSpace: "pre", fontSize: fitted(size, children, room), fontWeight: 800 }}
    >
      {runs.map((run, i) => (
        <tspan key={i} fill={colors?.find(([part]) => part.test(run))?.[1]} style={/[a-z]/i.test(run) ? letter : {}}>
          {run}
        </tspan>
      ))}
    </text>
  )
}

// The animals. They stand on the point (x, y) and look to the right.

const DARK = "#2a2320"

type AnimalProps = Point & {
  P: Pal
  s?: number
  opacity?: number
  /** Lights the feet. */
  glow?: number
  /** How far the eyes are closed. */
  blink?: number
  /** How high above its shadow. */
  hop?: number
}

/**
 * With one radius it is a circle. The result is spread straight onto an ellipse.
 */
const oval = (cx: number, cy: number, rx: number, ry = rx) => ({ cx, cy, rx, ry })

function Shadow({ r, y = 2, opacity = 0.18 }: { r: number; y?: number; opacity?: number }) {
  return <ellipse {...oval(0, y, r, 7)} fill="#000" opacity={opacity} />
}

function Eye({ x, y, blink }: Point & { blink: number }) {
  return (
    <>
      <ellipse {...oval(x, y, 4.2, 4.2 * (1 - 0.85 * blink))} fill={DARK} />
      <circle cx={x + 1.5} cy={y - 1.5} r={1.4} fill="#fff" opacity={1 - blink} />
    </>
  )
}

function ChickFoot({ x, color, glow }: { x: number; color: string; glow: number }) {
  // The leg and three toes, with x as the middle of the leg. The same path is drawn twice when
  // lit: a wide pale stroke below, then the foot itself, so the light follows the outline.
  const toes = `M${x} -22 V-2 M${x - 9} 0 L${x} -6 L${x + 11} 0 M${x} -6 L${x + 2} 1`
  return (
    <>
      {glow > 0 && <path d={toes} {...stroked("#fff3c4", 15)} opacity={0.75 * clamp(glow)} />}
      <path d={toes} {...stroked(color, 5)} />
    </>
  )
}

function Chick(props: AnimalProps & { squash?: number }) {
  // squash presses the animal flat before it changes; 0 leaves it as it is.
  const { x, y, P, s = 1, opacity = 1, glow = 0, blink = 0, hop = 0, squash = 0 } = props
  const wing = blend(P.chick, "#7a4a00", 0.22)
  // At full squash the chicken is 1.25 times as wide and a quarter as high. The scale works from
  // the point between the feet, so it sinks towards the ground instead of towards its middle.
  const size = `scale(${s * (1 + 0.25 * squash)} ${s * (1 - 0.75 * squash)})`
  // A hop raises the whole group. The shadow inside is pushed down by hop / s, which the group's
  // scale turns back into hop, so it stays on the ground.
  return (
    <g transform={`translate(${x} ${y - hop}) ${size}`} opacity={opacity}>
      <Shadow r={40} y={hop / s + 2} />
      <ChickFoot x={-10} color={P.foot} glow={glow} />
      <ChickFoot x={12} color={P.foot} glow={glow} />
      <path d="M-44 -66 L-58 -78 L-52 -58 Z" {...stroked(wing, 8)} fill={wing} />
      <g fill={P.chick}>
        <ellipse {...oval(-4, -50, 42, 33)} />
        <circle cx={20} cy={-82} r={24} />
      </g>
      <ellipse {...oval(-12, -50, 21, 13)} transform="rotate(-14 -12 -50)" fill={wing} />
      <g fill="#ff5d4f">
        <circle cx={13} cy={-106} r={6.5} />
        <circle cx={21} cy={-109} r={7} />
        <circle cx={29} cy={-105} r={6} />
      </g>
      <path d="M41 -86 L56 -80 L41 -73 Z" fill={P.foot} />
      <Eye x={29} y={-86} blink={blink} />
      <circle cx={22} cy={-74} r={5} fill="#ff7a8a" opacity={0.45} />
    </g>
  )
}

const FUR = "#f4f0f7"
const DARK_FUR = "#d9d2e3"
const OUTLINE = "#3b2f45"

function Paw({ x, y = 0, fill, glow }: { x: number; y?: number; fill: string; glow: number }) {
  // Clamped once for both uses: the strength of the halo and the share of orange blended into the
  // paw.
  const lit = clamp(glow)
  return (
    <>
      {lit > 0 && <ellipse {...oval(x + 3, y - 5, 20, 14)} fill="#ffb04d" opacity={0.35 * lit} />}
      <ellipse
        {...oval(x + 3, y - 5, 12, 7)}
        fill={blend(fill, "#ff9a3c", 0.85 * lit)}
        stroke={OUTLINE}
        strokeOpacity={0.55}
        strokeWidth={1.5}
      />
    </>
  )
}

type RabbitProps = AnimalProps & {
  /** Lights only the front paws. */
  glowFront?: number
  /** How far the front paws are off the ground. */
  lift?: number
}

function Rabbit(props: RabbitProps) {
  // glow lights all four paws, glowFront just the two that lift. Both may be above 0 at once.
  const { x, y, P, s = 1, opacity = 1, glow = 0, glowFront = 0, lift = 0, blink = 0, hop = 0 } = props
  // The paws follow this eased value while the body turns by the plain lift, by up to 24 degrees
  // around a point near the hind legs.
  const e = inOut(lift)
  // The stronger light wins, so a general glow is not dimmed when glowFront is 0.
  const front = Math.max(glow, glowFront)
  const line = { stroke: OUTLINE, strokeOpacity: 0.55, strokeWidth: 1.8 }
  // The far leg comes first and is darker, and the near one is painted over it. At full lift each
  // front paw has moved 16 forward and 34 up, inside a group that is turned as well. The hind paws
  // are drawn outside that group and stay on the ground.
  const legs = [
    { hip: 16, fur: DARK_FUR },
    { hip: 30, fur: FUR },
  ]
  return (
    <g transform={`translate(${x} ${y - hop}) scale(${s})`} opacity={opacity}>
      <Shadow r={46} y={hop / s + 2} />
      <ellipse {...oval(-26, -18, 17, 14)} fill={DARK_FUR} />
      <Paw x={-34} fill={DARK_FUR} glow={glow} />
      <Paw x={-14} fill={FUR} glow={glow} />
      <g transform={`rotate(${-24 * lift} -24 -14)`}>
        {legs.map(({ hip, fur }) => (
          <g key={hip}>
            <path d={`M${hip} -30 L${hip + 16 * e} ${-34 * e - 5}`} {...stroked(fur, 9)} />
            <Paw x={hip + 16 * e} y={-34 * e} fill={fur} glow={front} />
          </g>
        ))}
        <g fill={FUR} {...line}>
          <ellipse {...oval(-6, -44, 44, 30)} />
          <circle cx={-50} cy={-50} r={11} fill="#fff" />
          <ellipse {...oval(22, -110, 9.5, 29)} transform="rotate(-14 22 -96)" />
          <ellipse {...oval(36, -110, 9.5, 29)} transform="rotate(12 36 -96)" />
        </g>
        <g fill={P.rabbit} opacity={0.85}>
          <ellipse {...oval(22, -108, 4.5, 21)} transform="rotate(-14 22 -96)" />
          <ellipse {...oval(36, -108, 4.5, 21)} transform="rotate(12 36 -96)" />
        </g>
        <circle cx={28} cy={-70} r={25} fill={FUR} {...line} />
        <Eye x={37} y={-74} blink={blink} />
        <circle cx={51} cy={-66} r={3.6} fill={P.rabbit} />
        <circle cx={33} cy={-60} r={5} fill={P.rabbit} opacity={0.4} />
      </g>
    </g>
  )
}

/** A crate that shows only eyes: they don't tell who is inside. */
function Crate(props: AnimalProps & { lift?: number }) {
  // The crate rises by lift, not by hop. Animals hands over both, with the same value, and hop
  // goes unread here.
  const { x, y, P, s = 1, opacity = 1, blink = 0, lift = 0, glow = 0 } = props
  const plank = blend(P.wood, "#000000", 0.35)
  return (
    <g transform={`translate(${x} ${y - lift}) scale(${s})`} opacity={opacity}>
      <Shadow r={50} y={lift / s + 2} opacity={0.2} />
      {glow > 0 && (
        <rect x={-58} y={-108} width={116} height={112} rx={14} {...stroked(P.text, 5)} opacity={clamp(glow)} />
      )}
      <rect x={-50} y={-100} width={100} height={98} rx={7} fill={P.wood} />
      {[-72, -44, -16].map(top => (
        <rect key={top} x={-50} y={top} width={100} height={3} fill={plank} opacity={0.55} />
      ))}
      <rect x={-50} y={-100} width={100} height={12} rx={5} fill={blend(P.wood, "#ffffff", 0.18)} />
      <rect x={-31} y={-78} width={62} height={30} rx={14} fill="#1b1512" />
      {[-11, 13].map(eye => (
        <g key={eye}>
          <ellipse {...oval(eye, -63, 6.5, 6.5 * (1 - 0.9 * blink))} fill="#fff" />
          <circle cx={eye + 2} cy={-62} r={3} fill={DARK} opacity={1 - blink} />
        </g>
      ))}
      <text y={-14} textAnchor="middle" fontFamily={SERIF} fontWeight={700} fontSize={30} fill="#fff" opacity={0.55}>
        ?
      </text>
    </g>
  )
}

/** The puff that covers a change. */
function Poof({ x, y, s, color, p }: Point & { s: number; color: string; p: number }) {
  // Outside the open range from 0 to 1 nothing is drawn, so callers may pass a plain share of time
  // that is negative before the change and above 1 after it.
  if (p <= 0 || p >= 1) return null
  // The ring opens from 22 to 66, fast at first, while its eight puffs shrink and fade.
  const reach = 22 + 44 * out3(p)
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} fill={color} opacity={0.8 * (1 - p)}>
      {Array.from({ length: 8 }, (_, i) => {
        // Eight puffs, 45 degrees apart, turned a little so that none lies exactly level.
        const angle = (i * Math.PI) / 4 + 0.3
        return <circle key={i} cx={reach * Math.cos(angle)} cy={reach * Math.sin(angle)} r={13 * (1 - 0.6 * p)} />
      })}
    </g>
  )
}

/**
 * Takes the animal's number, counted through the rows. It stays with the animal even when pos puts
 * it in another place.
 */
type OfCell = (i: number) => number

type AnimalsProps = {
  /**
   * Just the four things that are needed; what setup returns contains them, so a part can pass its
   * whole C.
   */
  C: { P: Pal; t: number; q: Problem; g: Grid }
  /** From crate to chicken, and from chicken to rabbit. */
  a: OfCell
  b: OfCell
  glowA?: OfCell
  glowB?: OfCell
  glowFront?: OfCell
  lift?: OfCell
  hop?: OfCell
  crateIn?: OfCell
  /**
   * Where animal i stands at the moment. Left out, it is the cell with the same number.
   */
  pos?: (i: number) => Point
}

const none = () => 0

/** Everybody in the cage, in whatever shape they have just now. */
function Animals({ C: { P, t, q, g }, a, b, crateIn = () => 1, pos = g.cell, ...more }: AnimalsProps) {
  // A light, lift or hop that was not passed counts as 0 for everybody.
  const { glowA = none, glowB = none, glowFront = none, lift = none, hop = none } = more
  return Array.from({ length: q.h }, (_, i) => {
    const { x, y } = pos(i)
    // pa is the way from crate to chicken and pb from chicken to rabbit. They need not be clamped,
    // since the steps below clamp what they use: pa = pb = 0 is a crate, pa = 1 with pb = 0 a
    // chicken, and both at 1 a rabbit.
    const [pa, pb, ci] = [a(i), b(i), crateIn(i)]
    // Swells by up to 12 % just before it opens. The second factor is the arrival, from 0.4 of the
    // size, a little too large, and back to full.
    const crate = g.s * (1 + 0.12 * sm(pa / 0.3)) * (0.4 + 0.6 * back(ci))
    // Starts at 0.3, when the crate is already fading, so the two shapes overlap under the puff.
    // The crate is gone at 0.55 and the chicken is fully opaque from 0.5.
    const chick = g.s * (pa < 1 ? 0.3 + 0.7 * back((pa - 0.3) / 0.7) : 1)
    // The same overlap for the second change: the chicken fades between 0.35 and 0.5, and the
    // rabbit begins at 0.45. Half-way through the change the rabbit is the one left, which is the
    // moment Swap counts it.
    const rabbit = g.s * (0.35 + 0.65 * back((pb - 0.45) / 0.55))
    const common = { x, y, P, hop: hop(i) }
    // The puffs sit at the middle of the body, 55 above the feet in the animal's own scale. With
    // pa = 1 the puff's share is already beyond 1, so parts that start with chickens show no stray
    // puff.
    return (
      <g key={i}>
        {pa < 0.55 && ci > 0 && (
          <Crate
            {...common}
            s={crate}
            opacity={(1 - sm((pa - 0.25) / 0.3)) * sm(3 * ci)}
            lift={hop(i)}
            blink={blinkOf(t, i)}
          />
        )}
        {pa > 0.3 && pb < 0.5 && (
          <Chick
            {...common}
            s={chick}
            squash={sm(pb / 0.5)}
            opacity={sm((pa - 0.3) / 0.2) * (1 - sm((pb - 0.35) / 0.15))}
            glow={glowA(i)}
            blink={blinkOf(t, i + 7)}
          />
        )}
        {pb > 0.45 && (
          <Rabbit
            {...common}
            s={rabbit}
            opacity={sm((pb - 0.45) / 0.12)}
            glow={glowB(i)}
            glowFront={glowFront(i)}
            lift={lift(i)}
            blink={blinkOf(t, i + 3)}
          />
        )}
        <Poof x={x} y={y - 55 * g.s} s={g.s} color={P.chick} p={(pa - 0.2) / 0.6} />
        <Poof x={x} y={y - 55 * g.s} s={g.s} color={P.rabbit} p={(pb - 0.3) / 0.6} />
      </g>
    )
  })
}

// The cage and the counters

/** What the cage shows: the point in the middle, and how many times larger than life. */
type Look = Point & { zoom: number }

type CageProps = {
  P: Pal
  rows: number
  box?: Box
  /**
   * How far the cage has been drawn, 0 to 1. The outline starts at once, the shelves follow after
   * about a quarter of the way, the bars a little later and the wooden beam in the second half.
   */
  draw?: number
  flash?: number
  flashColor?: string
  /**
   * Enlarges the shelves and the animals. The bars, the outline and the beam keep their size, so
   * the cage acts as a window.
   */
  look?: Look
  children?: ReactNode
}

function Cage({ P, rows, box = CAGE, draw = 1, flash = 0, flashColor = P.ok, look, children }: CageProps) {
  // The outline lies outside the box that the cells are reckoned from: 26 to the left and right,
  // 40 above and 26 below. For the default box it is 972 by 706 with its corner at (110, 174).
  const frame = { x: box.x - 26, y: box.y - 40, width: box.w + 52, height: box.h + 66 }
  // A bar about every 64. For a width of 972 that is round(15.19) - 1 = 14 bars, which cut the
  // frame into 15 gaps of 64.8.
  const bars = Math.round(frame.width / 64) - 1
  return (
    <>
      {Array.from({ length: bars }, (_, i) => (
        <rect
          key={i}
          x={frame.x + (frame.width * (i + 1)) / (bars + 1) - 1.5}
          y={frame.y}
          width={3}
          height={frame.height * sm(1.4 * draw - 0.4)}
          fill={P.text}
          opacity={0.07}
        />
      ))}
      <Close frame={frame} look={look}>
        {Array.from({ length: rows }, (_, r) => (
          <rect
            key={r}
            x={box.x - 6}
            y={box.y + ((r + 0.86) * box.h) / rows - 3}
            width={(box.w + 12) * sm(1.3 * draw - 0.3)}
            height={8}
            rx={4}
            fill="#d9b25a"
            opacity={0.28}
          />
        ))}
        {children}
      </Close>
      <g opacity={0.55 + 0.45 * flash}>
        <rect {...frame} rx={22} {...stroked(flash > 0 ? flashColor : P.text, 5 + 3 * flash)} {...drawn(draw)} />
      </g>
      <rect
        x={frame.x + 10}
        y={frame.y - 18}
        width={frame.width - 20}
        height={14}
        rx={7}
        fill={P.wood}
        opacity={0.8 * sm(2 * draw - 1)}
      />
    </>
  )
}

type Frame = Point & { width: number; height: number }

/** Shows a part of the cage larger, through its frame. */
function Close({ frame, look, children }: { frame: Frame; look?: Look; children: ReactNode }) {
  // At life size the children are returned bare, with no clip. Nothing moves at the switch,
  // because at zoom 1 the focus can only be the middle of the frame, and the transform then has no
  // effect.
  if (!look || look.zoom <= 1) return children
  const { x, y, width, height } = frame
  // Half the size of the part that stays visible. At zoom 2 in a frame 972 wide that is 243.
  const [halfX, halfY] = [width / 2 / look.zoom, height / 2 / look.zoom]
  // Keeps the visible part inside the frame. In that example x is held between 353 and 839, so a
  // look at the edge of the cage shows no empty space beyond it, and a caller may name a point on
  // the border.
  const focus = {
    x: clamp(look.x, x + halfX, x + width - halfX),
    y: clamp(look.y, y + halfY, y + height - halfY),
  }
  // Read from the right, the group's transform first brings the focus to the origin, then
  // enlarges, then moves it to the middle of the frame.
  const middle = `translate(${x + width / 2} ${y + height / 2})`
  return (
    <>
      <clipPath id="cr-frame">
        <rect {...frame} rx={22} />
      </clipPath>
      <g clipPath="url(#cr-frame)">
        <g transform={`${middle} scale(${look.zoom}) translate(${-focus.x} ${-focus.y})`}>{children}</g>
      </g>
    </>
  )
}

type FeetBarProps = Point & {
  w: number
  h?: number
  cur: number
  target: number
  P: Pal
  /** How far the missing feet are marked, and how far the whole is there. */
  gapP?: number
  show?: number
  gapLabel?: string
  targetLabel?: string
}

/** The feet so far, and what is missing up to the target. */
function FeetBar({ x, y, w, h = 44, cur, target, P, gapP = 1, show = 1, ...labels }: FeetBarProps) {
  // 70 of 94 feet fill 454 of 610. The max guards against dividing by a target of 0, and the clamp
  // stops the bar at its end when there are more feet than the target.
  const filled = w * clamp(cur / Math.max(1, target))
  // Without missing feet, neither the hatching nor its label is drawn.
  const missing = target > cur
  const { gapLabel = "", targetLabel = "" } = labels
  // The label stands under the middle of the gap but stays at least 110 from the right end, so
  // that a narrow gap does not push it out: for 454 of 610 the middle would be 532 and it lands at
  // 500. The filled part is at least as wide as it is high, to keep its ends round.
  return (
    <g opacity={show}>
      <pattern id="cr-hatch" width={14} height={14} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
        <rect width={6} height={14} fill={P.foot} opacity={0.55} />
      </pattern>
      <rect
        x={x}
        y={y}
        width={w}
        height={h}
        rx={h / 2}
        fill={rgba(P.text, 0.08)}
        stroke={rgba(P.text, 0.35)}
        strokeWidth={2}
      />
      {missing && (
        <rect x={x + filled} y={y} width={(w - filled) * gapP} height={h} fill="url(#cr-hatch)" opacity={gapP} />
      )}
      <rect x={x} y={y} width={Math.max(h, filled)} height={h} rx={h / 2} fill={P.foot} />
      <path d={`M${x + w} ${y - 18} V${y + h + 18}`} {...stroked(P.text, 4)} strokeDasharray="8 7" />
      <Label x={x + w} y={y - 30} size={34} anchor="end" color={P.text}>
        {targetLabel}
      </Label>
      {missing && (
        <Label
          x={x + Math.min((filled + w) / 2, w - 110)}
          y={y + h + 58}
          size={44}
          weight={800}
          anchor="middle"
          color={P.foot}
          opacity={gapP}
        >
          {gapLabel}
        </Label>
      )}
    </g>
  )
}

type StatProps = Point & {
  name: string
  value: number
  unit: string
  color: string
  P: Pal
  size?: number
  opacity?: number
  /** A short swelling of the figure. */
  pop?: number
}

/** A name and its number. */
function Stat({ x, y, name, value, unit, color, P, size = 112, opacity = 1, pop = 0 }: StatProps) {
  // The figure grows from its left end on the baseline, so a pop does not shift where the number
  // begins. The name beside it has a room of 96.
  return (
    <g opacity={opacity}>
      <Label x={x} y={y} size={52} color={P.muted}>
        {name}
      </Label>
      <g transform={`translate(${x + 96} ${y}) scale(${1 + 0.18 * pop})`}>
        <text fill={color} style={{ fontSize: size, fontWeight: 800, fontVariantNumeric: "tabular-nums" }}>
          {value}
          <tspan dx={10} fill={P.muted} style={{ fontSize: 0.4 * size, fontWeight: 700 }}>
            {unit}
          </tspan>
        </text>
      </g>
    </g>
  )
}
// end of kit

export const meta = {
  title: "鸡兔同笼 · 一笼动物",
  description: "鸡兔同笼的假设法：笼子里的动物按头数排好，每换一只，脚数和算式跟着变。",
  params: {
    part: "由分镜指定：hook 开场、problem 题目、assume 假设全是鸡、swap 一只一只换、compute 列式、check 验算",
    heads: { label: "头数", type: "number", default: 35, min: 4, max: 48, step: 1, help: "动物会自动排好队" },
    feet: {
      label: "脚数",
      type: "number",
      default: 94,
      min: 8,
      max: 192,
      step: 2,
      help: "（脚数 − 头数 × 鸡的脚数）要能被（兔的脚数 − 鸡的脚数）除尽",
    },
    legsA: { label: "鸡有几只脚", type: "number", default: 2, min: 1, max: 8, step: 1 },
    legsB: { label: "兔有几只脚", type: "number", default: 4, min: 2, max: 10, step: 1, help: "要比鸡的多" },
    nameA: { label: "鸡的名字", type: "text", default: "鸡", maxLength: 3 },
    nameB: { label: "兔的名字", type: "text", default: "兔", maxLength: 3 },
    rabbitColor: { label: "兔的颜色", type: "color", default: "#ff8fb8" },
    footColor: { label: "脚的颜色", type: "color", default: "#ff9a3c" },
    courseTag: { label: "左上角的课名", type: "text", default: "数学 · 鸡兔同笼", maxLength: 16 },
    headWord: { label: "“头”字", type: "text", default: "头", maxLength: 2 },
    footWord: { label: "“脚”字", type: "text", default: "脚", maxLength: 2 },
    unit: { label: "量词", type: "text", default: "只", maxLength: 2 },
    title: { label: "片名", type: "text", default: "鸡兔同笼", maxLength: 8 },
    subtitle: { label: "片名下第一行", type: "text", default: "出自《孙子算经》", maxLength: 16 },
    subtitle2: { label: "片名下第二行", type: "text", default: "约一千五百年前 · 假设法", maxLength: 18 },
    askCue: { label: "问号跳起的卡点词", type: "text", default: "兔", maxLength: 8 },
    titleCue: { label: "片名出现的卡点词", type: "text", default: "鸡兔同笼", maxLength: 8 },
    headCue: { label: "数头的卡点词", type: "text", default: "三十五个头", maxLength: 10 },
    footCue: { label: "数脚的卡点词", type: "text", default: "九十四只", maxLength: 10 },
    legACue: { label: "鸡脚卡片的卡点词", type: "text", default: "一只鸡", maxLength: 8 },
    legBCue: { label: "兔脚卡片的卡点词", type: "text", default: "一只兔", maxLength: 8 },
    askLabel: { label: "问题", type: "text", default: "各有几只？", maxLength: 10 },
    assumeLabel: { label: "假设的标题", type: "text", default: "假设全是鸡", maxLength: 10 },
    assumeCue: { label: "全变成鸡的卡点词", type: "text", default: "全都是鸡", maxLength: 8 },
    timesCue: { label: "乘法的卡点词", type: "text", default: "三十五乘二", maxLength: 10 },
    gapCue: { label: "还少几只脚的卡点词", type: "text", default: "还少", maxLength: 8 },
    gapWord: { label: "“还少”", type: "text", default: "还少", maxLength: 4 },
    swapLabel: { label: "换的标题", type: "text", default: "一只一只换", maxLength: 10 },
    hideCue: { label: "少算的脚的卡点词", type: "text", default: "把兔当成鸡", maxLength: 8 },
    swapNote: {
      label: "换的规则（用逗号分成两行）",
      type: "text",
      default: "把兔当成鸡，少算两只脚",
      maxLength: 14,
    },
    totalCue: { label: "换完的卡点词", type: "text", default: "第十二次", maxLength: 8 },
    sortLabel: { label: "列式的标题", type: "text", default: "分开站，算一算", maxLength: 10 },
    divCue: { label: "除法的卡点词", type: "text", default: "二十四除以二", maxLength: 8 },
    subCue: { label: "减法的卡点词", type: "text", default: "三十五减十二", maxLength: 10 },
    divNote: { label: "除法的说明", type: "text", default: "少的脚 ÷ 每只少算的脚", maxLength: 16 },
    subNote: { label: "减法的说明", type: "text", default: "总头数 − 兔的只数", maxLength: 16 },
    checkLabel: { label: "验算的标题", type: "text", default: "验算", maxLength: 8 },
    checkACue: { label: "鸡脚的卡点词", type: "text", default: "鸡脚", maxLength: 8 },
    checkBCue: { label: "兔脚的卡点词", type: "text", default: "兔脚", maxLength: 8 },
    sumCue: { label: "合计的卡点词", type: "text", default: "合起来", maxLength: 8 },
    liftCue: { label: "兔抬前脚的卡点词", type: "text", default: "抬起前脚", maxLength: 8 },
    liftNote: { label: "还在地上的脚", type: "text", default: "地上的脚", maxLength: 10 },
  },
}

/**
 * The functions below are hoisted, so they can be listed before their definitions. The first entry
 * is what Part falls back on, so the order matters.
 */
const PARTS = { hook: Hook, problem: ProblemPart, assume: Assume, swap: Swap, compute: Compute, check: Check }

export default function ChickenRabbitCage(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

type Ctx = ReturnType<typeof setup>

/**
 * Runs useScene by way of cues, so a part calls this at its top, once per render and not inside a
 * condition.
 */
function setup(props: SceneInput) {
  const q = solve(num(props, "heads"), num(props, "feet"), num(props, "legsA"), num(props, "legsB"))
  // The same heads and feet give the same order, so the parts agree on which cells hold rabbits
  // without passing anything between them.
  const order = swapCells(q.h, q.nb)
  // Kept apart because heads are counted with a different word from feet. That word is added while
  // the unit is still the default; with a unit of one's own, the heads are shown without any.
  const unit = txt(props, "unit")
  const scene = cues(props)
  return {
    ...scene,
    P: pal(props),
    q,
    g: gridOf(q.h),
    order,
    isB: new Set(order),
    nA: txt(props, "nameA"),
    nB: txt(props, "nameB"),
    u: unit,
    headUnit: unit === meta.params.unit.default ? "个" : "",
    foot: txt(props, "footWord"),
    // Takes the name of a param, not the spoken word: the param's text is looked up first, then
    // its moment in the narration. An emptied param leads to the fallback.
    cue: (key: string, fallback: number) => scene.at(txt(props, key), fallback),
  }
}

// Pieces of several parts

/** What a part writes over the cage. */
function Heading({ text, p, color }: { text: string; p: number; color: string }) {
  const x = CAGE.x - 10
  // The underline measures 55 for each character and at least 160, so five characters get 275. It
  // is an estimate for square characters at this size, not a measured width.
  return (
    <g opacity={sm(2 * p)} transform={`translate(${-24 * (1 - out3(p))} 0)`}>
      <Label x={x} y={106} size={52} weight={800} spacing={3} color={color}>
        {text}
      </Label>
      <ChalkLine x1={x} x2={x + Math.max(160, 55 * [...text].length)} y1={126} p={p} color={color} />
    </g>
  )
}

function Panel({ w = RW, h = 150, stroke, width = 3 }: { w?: number; h?: number; stroke: string; width?: number }) {
  return <rect width={w} height={h} rx={24} fill="rgba(255,255,255,.07)" stroke={stroke} strokeWidth={width} />
}

/** Comes in from the right. */
const slide = (p: number, x: number, y: number) => ({
  opacity: p,
  transform: `translate(${x + 30 * (1 - out3(p))} ${y})`,
})

const figures = (fontSize: number) => ({ fontSize, fontWeight: 900, fontVariantNumeric: "tabular-nums" }) as const

/**
 * Enlarges around the point (x, y), which stays where it is. Used where the text already has its
 * own coordinates.
 */
const grown = (x: number, y: number, by: number) => `translate(${x} ${y}) scale(${1 + by}) translate(${-x} ${-y})`

/**
 * Passed for a and b of Animals: always with never shows chickens, never twice shows crates.
 */
const always = () => 1
const never = () => 0

// The parts

/** Two sentences: who hides in the crates? The problem's name. */
function Hook(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, end, start, cue } = C
  const e0 = end(0, 3.6)
  // Without the spoken word, the question lands one second before the first sentence ends.
  const askAt = cue("askCue", e0 - 1)
  // At least one second after the question, even if the narration's words come closer together or
  // the other way round. The other parts chain their beats with max in the same manner, so later
  // steps can rely on the order.
  const titleAt = Math.max(askAt + 1, cue("titleCue", start(1, e0 + 0.3) + 2))
  const jump = pulseAt(t, askAt, 0.55)
  // Moves the silhouettes down and makes them smaller to clear the space for the title. It sets
  // out 0.1 s early, so the room is opening as the first characters rise.
  const down = inOut((t - titleAt + 0.1) / 0.8)
  const ground = mix(640, 830, down)
  const size = mix(2.2, 1.35, down)
  // The given share of the board's colour is mixed into the text colour, which leaves pale shapes
  // that can be told apart by outline but not by colour.
  const shadow = (share: number) => blend(P.text, P.bg, share)
  const mark = { textAnchor: "middle", fontFamily: SERIF, fontWeight: 700 } as const
  // For 35 animals this is cell 17, the fourth of seven in the third of five rows.
  const middle = g.cell(Math.floor(q.h / 2))
  // Between two rows: the first crates are seen whole.
  const look = { x: middle.x, y: middle.y - 0.89 * g.ch, zoom: mix(2.6, 1, inOut((t - 1.8) / 1.6)) }
  // Both ways of change stay at 0, so nothing but crates is shown. They arrive 0.03 s apart in the
  // order of their cells, and now and then one hops, each shifted in time by its number.
  const cage = (
    <Cage P={P} rows={g.rows} draw={out3((t - 0.05) / 0.9)} look={look}>
      <Animals
        C={C}
        a={never}
        b={never}
        crateIn={i => (t - 0.35 - 0.03 * i) / 0.45}
        hop={i => 16 * pulseAt((t + 1.7 * i) % 5.3, 0, 0.4)}
      />
    </Cage>
  )
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <g opacity={sm((t - 0.9) / 0.6)}>
          <Chick x={RX + 150} y={ground} s={size} P={{ ...P, chick: shadow(0.55), foot: shadow(0.55) }} opacity={0.9} />
          <Rabbit x={RX + 450} y={ground} hop={50 * jump} s={size} P={{ ...P, rabbit: shadow(0.45) }} opacity={0.55} />
          <text {...mark} x={RX + 160} y={mix(330, 640, down)} fontSize={mix(150, 90, down)} fill={P.chick}>
            ?
          </text>
          <text
            {...mark}
            x={RX + 470}
            y={mix(300 - 40 * jump, 620, down)}
            fontSize={mix(170, 100, down) * (1 + 0.15 * jump)}
            fill={P.rabbit}
            transform={`rotate(${8 * jump} ${RX + 470} 260)`}
          >
            ?
          </text>
        </g>
      </Svg>
      <Title props={props} P={P} since={t - titleAt} />
    </BoardScene>
  )
}

function Title({ props, P, since }: { props: SceneInput; P: Pal; since: number }) {
  const [title, first, second] = ["title", "subtitle", "subtitle2"].map(key => txt(props, key))
  const room = RW + 80
  // The 10 taken off is the letter spacing set below. A title of 4 characters would get 162.5 and
  // is held at 140; one of 8 gets 76.25. The characters are taken as square, so Latin titles come
  // out smaller than they need to be.
  const size = Math.min(140, room / [...title].length - 10)
  const line = { whiteSpace: "nowrap", letterSpacing: 4 } as const
  return (
    <div style={{ position: "absolute", left: RX - 40, top: 130, width: room, textAlign: "center" }}>
      <div style={{ fontSize: size, fontWeight: 900, letterSpacing: 10, lineHeight: 1.1, whiteSpace: "nowrap" }}>
        <Reveal text={title} p={since < 0 ? 0 : sm(since / 1.1)} />
      </div>
      <div
        style={{
          ...line,
          marginTop: 22,
          fontSize: fitted(44, first, room - 80),
          fontWeight: 700,
          color: P.chick,
          opacity: sm((since - 0.8) / 0.6),
        }}
      >
        {first}
      </div>
      <div
        style={{
          ...line,
          marginTop: 12,
          fontSize: fitted(38, second, room - 80),
          fontWeight: 600,
          color: P.muted,
          opacity: sm((since - 1.2) / 0.6),
        }}
      >
        {second}
      </div>
    </div>
  )
}

/** Three sentences: heads and feet; the legs of each; how many of each? */
function ProblemPart(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, start, cue } = C
  // The head count runs for 1.1 s from here, while the crates light up one after another during
  // the first second, so the light and the figure go along together.
  const headAt = cue("headCue", start(0, 0.3) + 0.6)
  // Waits 0.9 s at least, so the feet begin when the head count is nearly through.
  const footAt = Math.max(headAt + 0.9, cue("footCue", start(0, 0.3) + 2.2))
  const aAt = cue("legACue", start(1, 4))
  const bAt = Math.max(aAt + 0.9, cue("legBCue", start(1, 4) + 1.8))
  const askAt = start(2, bAt + 2)
  const ask = sm((t - askAt) / 0.5)
  // Cutting off the negative half of the sine lets the crates rest on the shelf between jumps of
  // at most 6. The number i shifts the phase, so they don't jump in step, and win ends it after
  // about 1.2 s.
  const wobble = (i: number) => Math.max(0, Math.sin(9 * (t - askAt) + i)) * 6 * win(t, askAt, askAt + 1.2, 0.2)
  const cage = (
    <Cage P={P} rows={g.rows}>
      {Array.from({ length: q.h }, (_, i) => (
        <Crate
          key={i}
          {...g.cell(i)}
          s={g.s}
          P={P}
          blink={blinkOf(t, i)}
          lift={wobble(i)}
          glow={pulseAt(t, headAt + i / q.h, 0.5)}
        />
      ))}
    </Cage>
  )
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <Stat
          x={RX}
          y={300}
          name={txt(props, "headWord")}
          value={rollNum(0, q.h, (t - headAt) / 1.1)}
          unit={C.headUnit}
          color={P.text}
          P={P}
          opacity={sm((3 * (t - headAt)) / 1.1)}
          pop={pulseAt(t, headAt + 1.1, 0.4)}
        />
        <Stat
          x={RX}
          y={470}
          name={C.foot}
          value={rollNum(0, q.feet, (t - footAt) / 1.3)}
          unit={C.u}
          color={P.foot}
          P={P}
          opacity={sm((3 * (t - footAt)) / 1.3)}
          pop={pulseAt(t, footAt + 1.3, 0.4)}
        />
        <LegCard C={C} x={RX} at={aAt} ask={ask} color={P.chick} label={`${C.nA} · ${q.a} ${C.u}${C.foot}`}>
          <Chick x={142} y={190} s={1.45} P={P} glow={pulseAt(t, aAt + 0.2, 1.2)} blink={blinkOf(t, 2)} />
        </LegCard>
        <LegCard C={C} x={RX + 320} at={bAt} ask={ask} color={P.rabbit} label={`${C.nB} · ${q.b} ${C.u}${C.foot}`}>
          <Rabbit x={135} y={190} s={1.25} P={P} glow={pulseAt(t, bAt + 0.2, 1.2)} blink={blinkOf(t, 4)} />
        </LegCard>
        <g opacity={ask}>
          <Label x={RX + RW} y={300} size={56} weight={800} anchor="end" room={280} color={P.rabbit}>
            {`${C.nA}？${C.nB}？`}
          </Label>
          <Label x={RX + RW} y={470} size={44} anchor="end" room={280} color={P.text}>
            {txt(props, "askLabel")}
          </Label>
        </g>
      </Svg>
    </BoardScene>
  )
}

type LegCardProps = {
  C: Ctx
  x: number
  at: number
  ask: number
  color: string
  label: string
  children: ReactNode
}

function LegCard({ C: { t, P }, x, at, ask, color, label, children }: LegCardProps) {
  // Used for both the opacity and the rise of 40 from below. The question mark in the corner has
  // its own opacity, ask, which both cards share.
  const show = sm((t - at) / 0.45)
  return (
    <g opacity={show} transform={`translate(${x} ${560 + 40 * (1 - out3(show))})`}>
      <Panel w={285} h={300} stroke={rgba(color, 0.8)} />
      {children}
      <Label x={142} y={258} size={46} anchor="middle" room={250} color={P.text}>
        {label}
      </Label>
      <g opacity={ask}>
        <circle cx={252} cy={30} r={30} fill={color} />
        <text x={252} y={44} textAnchor="middle" fontFamily={SERIF} fontWeight={700} fontSize={40} fill={P.bg}>
          ?
        </text>
      </g>
    </g>
  )
}

/** Three sentences: all are chickens; so many feet; so many are missing. */
function Assume(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, start, cue } = C
  const labAt = start(0, 0.3)
  const chickAt = cue("assumeCue", labAt + 1.2)
  // The last crates may still be opening: the wave from crate to chicken needs up to 1.5 s, of
  // which 1 s is granted here.
  const timesAt = Math.max(chickAt + 1, cue("timesCue", start(1, 4)))
  // The product has almost reached its final value by now, so the gap is not named before the
  // number it comes from.
  const gapAt = Math.max(timesAt + 1.2, cue("gapCue", start(2, 7) + 0.6))
  // The bar fills up from the start of the third sentence, and the hatching and the label with the
  // missing feet wait for gapAt.
  const barAt = start(2, gapAt - 0.8)
  const line = sm((t - timesAt) / 0.5)
  // The chickens' feet light up in a wave of 1.2 s that starts 0.3 s after timesAt, the same span
  // in which the product counts up from 0 to base.
  const cage = (
    <Cage P={P} rows={g.rows}>
      <Animals
        C={C}
        a={i => toChick(t, chickAt, i, q.h)}
        b={never}
        glowA={i => pulseAt(t, timesAt + 0.3 + (1.2 * i) / q.h, 0.5)}
      />
    </Cage>
  )
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <Heading text={txt(props, "assumeLabel")} p={sm((t - labAt) / 0.8)} color={P.chick} />
        <Stat
          x={RX}
          y={270}
          name={txt(props, "headWord")}
          value={q.h}
          unit={C.headUnit}
          color={P.text}
          P={P}
          size={84}
          opacity={sm((t - 0.2) / 0.5)}
        />
        <g {...slide(line, RX, 0)}>
          <SumLine x={0} y={450} size={104} color={P.text}>{`${q.h} × ${q.a} = `}</SumLine>
          <text x={RW} y={450} textAnchor="end" fill={P.foot} style={figures(124)}>
            {rollNum(0, q.base, (t - timesAt - 0.3) / 1.2)}
          </text>
          <Label x={0} y={515} size={38} room={RW} color={P.muted}>
            {`${q.h} ${C.u}${C.nA} × 每${C.u} ${q.a} ${C.u}${C.foot}`}
          </Label>
        </g>
        <FeetBar
          x={RX}
          y={640}
          w={RW}
          cur={q.base * sm((t - barAt) / 0.6)}
          target={q.feet}
          P={P}
          show={sm((t - barAt) / 0.4)}
          gapP={sm((t - gapAt) / 0.5)}
          gapLabel={`${txt(props, "gapWord")} ${q.gap} ${C.u}`}
          targetLabel={`${q.feet} ${C.u}`}
        />
      </Svg>
    </BoardScene>
  )
}

/** When each swap begins: the first two with their own sentences, the others faster and faster in the next. */
function swapTimes({ q, start, end, cue }: Ctx): number[] {
  const s2 = start(2, 4)
  const s3 = start(3, s2 + 3.2)
  const s4 = start(4, s3 + 2.6)
  const e4 = end(4, s4 + 4)
  // The time left for the swaps after the second. They should be through by the word for the last
  // one, or by the sentence's end if that is sooner; 1.2 s is the least. With the fallbacks,
  // min(s4 + 4, s4 + 2.4) - s4 - 0.4 gives 2 s.
  const span = Math.max(1.2, Math.min(e4, cue("totalCue", e4 - 1.6)) - s4 - 0.4)
  return Array.from({ length: q.nb }, (_, k) => {
    if (k < 2) return [s2 + 0.35, s3 + 0.3][k]
    // Runs from just above 0 to just below 1. With 12 swaps, the third has 1/11 and the last
    // 10/11.
    const u = (k - 1) / Math.max(1, q.nb - 1)
    // The curve flattens towards its end, so the pauses shrink. With 12 swaps the third starts at
    // 0.15 of the span and the fourth at 0.29, while the last two lie only about 0.04 apart.
    return s4 + 0.1 + span * (1 - (1 - u) ** 1.7)
  })
}

/** Five sentences: where are the missing feet? Two on each rabbit; the first swap; the second; all the others. */
function Swap(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, order, start, end, cue } = C
  const times = swapTimes(C)
  // The first two are shown slowly, since they carry a sentence each. Their length and their start
  // in swapTimes both depend on k < 2.
  const lengthOf = (k: number) => (k < 2 ? 0.9 : 0.55)
  // The middle of a change, when the chicken has vanished and the rabbit is coming up. Counter,
  // bar, light and the rising number all hang on this moment, so they agree with what the cage
  // shows.
  const doneAt = times.map((at, k) => at + lengthOf(k) / 2)
  // Counted afresh from the time in every frame, with no stored state, so frames can be rendered
  // in any order. The times have to rise, because done - 1 is used below as the index of the
  // latest swap.
  const done = doneAt.filter(at => at <= t).length
  // With no rabbits there are no times; then both fall on the end of the scene and the effects
  // tied to them stay out of sight or barely begin.
  const [first, last] = [times[0] ?? dur, doneAt.at(-1) ?? dur]
  const hideAt = cue("hideCue", start(1, 1.6))
  const totalAt = cue("totalCue", end(4, 12) - 1.4)
  // After 5 of 12 swaps this is 70 + 2 × 5 = 80, and 14 are left. When left reaches 0 the figure
  // changes to the colour for a right result.
  const feet = q.base + q.step * done
  const left = q.feet - feet
  // Which swap changes cell i, or -1 for an animal that remains a chicken. The negative case has
  // to be tested before it is used as an index into times.
  const swapOf = (i: number) => order.indexOf(i)
  // The share passed as b is negative before a swap and grows beyond 1 after it; Animals copes
  // with both, so a swapped rabbit stays one.
  const cage = (
    <Cage P={P} rows={g.rows} flash={pulseAt(t, last, 0.9)} look={swapLook(C, times)}>
      <Animals
        C={C}
        a={always}
        b={i => (swapOf(i) < 0 ? 0 : (t - times[swapOf(i)]) / lengthOf(swapOf(i)))}
        glowB={i => (swapOf(i) < 0 ? 0 : pulseAt(t, doneAt[swapOf(i)] - 0.05, swapOf(i) < 2 ? 1.2 : 0.7))}
      />
      {order.map((i, k) => {
        // The number rises from above the new rabbit for 0.9 s. It is drawn inside the cage, so it
        // grows and moves with the close view.
        const p = (t - doneAt[k]) / 0.9
        if (p <= 0 || p >= 1) return null
        const { x, y } = g.cell(i)
        return (
          <text
            key={k}
            x={x}
            y={y - 140 * g.s - 40 * out3(p)}
            textAnchor="middle"
            fill={P.foot}
            {...{ stroke: P.bg, strokeWidth: 10, paintOrder: "stroke" }}
            opacity={Math.min(1, 1.4 * Math.sin(Math.PI * p))}
            style={figures(k < 2 ? 54 : 44)}
          >
            +{q.step}
          </text>
        )
      })}
    </Cage>
  )
  // Without a finished swap there is no latest moment to look up, hence the test.
  const pop = done ? 0.12 * pulseAt(t, doneAt[done - 1], 0.35) : 0
  // Splits at the full-width Chinese comma; an ordinary comma does not count. Without one the
  // second line stays empty, and text after a second one is not shown.
  const [rule, rest = ""] = txt(props, "swapNote").split("，")
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <Heading text={txt(props, "swapLabel")} p={sm((t - 0.2) / 0.8)} color={P.rabbit} />
        <Label x={RX} y={250} size={52} color={P.muted}>
          {C.foot}
        </Label>
        <g transform={grown(RX + 96, 250, pop)}>
          <text x={RX + 96} y={250} fill={left ? P.foot : P.ok} style={figures(128)}>
            {feet}
            <tspan dx={12} fill={P.muted} style={{ fontSize: 56, fontWeight: 700 }}>
              / {q.feet}
            </tspan>
          </text>
        </g>
        <FeetBar
          x={RX}
          y={330}
          w={RW}
          cur={feet}
          target={q.feet}
          P={P}
          gapLabel={left > 0 ? `${txt(props, "gapWord")} ${left} ${C.u}` : ""}
        />
        <g opacity={sm((t - hideAt) / 0.5)} transform={`translate(${RX} 500)`}>
          <Panel stroke={rgba(P.text, 0.25)} width={2} />
          <Chick x={80} y={128} s={0.9} P={P} />
          <text x={170} y={92} style={figures(56)} fill={P.text}>
            →
          </text>
          <Rabbit x={300} y={128} s={0.9} P={P} glowFront={pulseAt(t, hideAt + 0.3, 2.4)} />
          <Label x={372} y={70} size={40} room={225} color={P.text}>
            {rule}
          </Label>
          <Label x={372} y={122} size={40} room={225} color={P.foot}>
            {rest}
          </Label>
        </g>
        <g opacity={sm((t - first + 0.2) / 0.4)} transform={`translate(${RX} 820)`}>
          <Rabbit x={60} y={0} P={P} blink={blinkOf(t, 1)} />
          <Label x={140} y={-12} size={52} room={110} color={P.muted}>
            {`${C.nB} ×`}
          </Label>
          <g transform={grown(260, -12, 0.3 * pulseAt(t, totalAt, 0.7) + 0.15 * pulseAt(t, last, 0.5))}>
            <text x={260} y={-12} fill={P.rabbit} style={figures(112)}>
              {done}
            </text>
          </g>
          <Label x={RW} y={-12} size={44} anchor="end" color={P.chick}>
            {`${C.nA} × ${q.h - done}`}
          </Label>
        </g>
      </Svg>
    </BoardScene>
  )
}

/** Goes near for the first two swaps, from the one to the other, and steps back for the rest. */
function swapLook({ t, g, order }: Ctx, times: number[]) {
  // A single rabbit serves as both points, so the view does not wander.
  const [first, second = first] = order.slice(0, 2).map(g.cell)
  // No rabbits, nothing to go near: an undefined look leaves the cage at life size.
  if (!first) return
  // The start times of the first three swaps. With fewer swaps, the view leaves two seconds after
  // the last one that exists.
  const [from, next = from, rest = next + 2] = times
  // The move to the second cell takes the 0.8 s before its swap and ends just as that begins.
  const over = inOut((t - next + 0.8) / 0.8)
  // Comes near in the second before the first swap and steps back from 0.5 s before the third
  // until 0.4 s after it.
  const near = inOut((t - from + 1) / 1) * (1 - inOut((t - rest + 0.5) / 0.9))
  // Aims 60 above the feet, at the body, scaled like the animals. The largest zoom is 2.1; Close
  // keeps the view inside the frame when a cell lies at the edge.
  return { x: mix(first.x, second.x, over), y: mix(first.y, second.y, over) - 60 * g.s, zoom: 1 + 1.1 * near }
}

/** Where each animal stands when the chickens come first. Each kind keeps its order. */
function sortedPos({ q, isB }: Ctx): number[] {
  const cells = Array.from({ length: q.h }, (_, i) => i)
  // Lists old numbers in their new order, chickens before rabbits.
  const sorted = [...cells.filter(i => !isB.has(i)), ...cells.filter(i => isB.has(i))]
  // Turns that list round, so the answer is the new place for an old number. With four animals and
  // a rabbit at 1, sorted is 0, 2, 3, 1 and the result 0, 3, 1, 2: the rabbit goes to the last
  // cell.
  return cells.map(i => sorted.indexOf(i))
}

/** Two sentences: how many rabbits; how many chickens. */
function Compute(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, isB, start, cue } = C
  const divAt = cue("divCue", start(0, 0.3) + 1.2)
  const subAt = Math.max(divAt + 1.5, cue("subCue", start(1, 4)))
  const to = sortedPos(C)
  const pos = (i: number) => {
    // The rabbits set out at 0.5 s and the chickens 0.25 s later, so the two streams don't cross
    // all at once. Both walk for 1.2 s, and everybody has arrived at 1.95 s.
    const p = inOut((t - 0.5 - (isB.has(i) ? 0 : 0.25)) / 1.2)
    const [a, b] = [g.cell(i), g.cell(to[i])]
    // The sine lifts the path by up to 60 half-way and is 0 at both ends, so the animals start and
    // land exactly on the shelves.
    return { x: mix(a.x, b.x, p), y: mix(a.y, b.y, p) - 60 * Math.sin(Math.PI * p) }
  }
  // Lit between the division and the subtraction. As subAt is at least 1.5 s after divAt, there
  // are 0.8 s or more for it.
  const rabbits = 0.9 * win(t, divAt + 0.4, subAt - 0.3, 0.3)
  const chickens = 0.9 * win(t, subAt + 0.4, dur - 0.4, 0.3)
  // The lights are the same for every cell because Animals gives glowA to chickens and glowB to
  // rabbits.
  const cage = (
    <Cage P={P} rows={g.rows}>
      <Animals C={C} a={always} b={i => (isB.has(i) ? 1 : 0)} pos={pos} glowA={() => chickens} glowB={() => rabbits} />
    </Cage>
  )
  // Sets in 0.3 s before the word, so the line can be read when it is spoken.
  const line = (at: number) => sm((t - at + 0.3) / 0.5)
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <Heading text={txt(props, "sortLabel")} p={sm((t - 0.2) / 0.8)} color={P.text} />
        <Divider C={C} opacity={sm((t - 1.8) / 0.5)} />
        <g {...slide(line(divAt), RX, 0)}>
          <Label x={0} y={300} size={60} weight={900} room={80} color={P.rabbit}>
            {C.nB}
          </Label>
          <SumLine x={90} y={300} size={92} color={P.text}>{`${q.gap} ÷ ${q.step} = ${q.nb}`}</SumLine>
          <Label x={90} y={362} size={36} room={RW - 90} color={P.muted}>
            {txt(props, "divNote")}
          </Label>
        </g>
        <g {...slide(line(subAt), RX, 0)}>
          <Label x={0} y={530} size={60} weight={900} room={80} color={P.chick}>
            {C.nA}
          </Label>
          <SumLine x={90} y={530} size={92} color={P.text}>{`${q.h} − ${q.nb} = ${q.na}`}</SumLine>
          <Label x={90} y={592} size={36} room={RW - 90} color={P.muted}>
            {txt(props, "subNote")}
          </Label>
        </g>
        <g opacity={sm((t - subAt - 1) / 0.5)} transform={`translate(${RX} 690)`}>
          <Panel stroke={rgba(P.text, 0.6)} />
          <Chick x={80} y={124} s={0.85} P={P} blink={blinkOf(t, 3)} />
          <Label x={140} y={96} size={56} weight={900} color={P.chick}>{`${q.na} ${C.u}`}</Label>
          <Rabbit x={360} y={124} s={0.85} P={P} blink={blinkOf(t, 5)} />
          <Label x={425} y={96} size={56} weight={900} color={P.rabbit}>{`${q.nb} ${C.u}`}</Label>
        </g>
      </Svg>
    </BoardScene>
  )
}

/** A step between the last chicken and the first rabbit. */
function Divider({ C: { q, g, P }, opacity }: { C: Ctx; opacity: number }) {
  // After sorting, the rabbits begin at place na. Without rabbits that place does not exist, so
  // the last cell is used instead.
  const first = g.cell(Math.min(q.h - 1, q.na))
  const bottom = first.y + 14
  const x = first.x - g.cw / 2
  // Runs under the last chickens, up by one row at the left edge of the first rabbit, and on above
  // the rabbits. With 23 chickens in 7 columns the step stands in the fourth row, after its second
  // cell.
  const path = `M${CAGE.x - 10} ${bottom} H${x} V${bottom - g.ch} H${CAGE.x + CAGE.w + 10}`
  return <path d={path} {...stroked(rgba(P.text, 0.5), 4)} strokeDasharray="14 12" opacity={opacity} />
}

/** Two sentences: the feet add up; the rabbits lift their front paws. */
function Check(props: SceneInput) {
  const C = setup(props)
  const { t, dur, P, q, g, isB, start, end, cue } = C
  const s0 = start(0, 0.3)
  const aAt = cue("checkACue", s0 + 1)
  const bAt = Math.max(aAt + 1.2, cue("checkBCue", s0 + 2.6))
  const sumAt = Math.max(bAt + 1, cue("sumCue", end(0, 6) - 1.2))
  // Follows the total by at least a second, so the sums are complete before they are dimmed for
  // the second proof.
  const liftAt = Math.max(sumAt + 1, cue("liftCue", start(1, 7) + 0.8))
  const to = sortedPos(C)
  // Close to the rabbits by the time the paws lift, and back again between 2.2 and 3.2 s after
  // that.
  const near = inOut((t - liftAt + 0.9) / 0.9) * (1 - inOut((t - liftAt - 2.2) / 1))
  // The look points at the bottom of the cage, since sorting has put the rabbits in the last
  // places; Close moves the point up as far as the frame demands. The paws lift 0.05 s apart,
  // counted from the first rabbit, so 12 rabbits start within 0.55 s.
  const cage = (
    <Cage
      P={P}
      rows={g.rows}
      flash={pulseAt(t, sumAt + 0.2, 1)}
      look={{ x: CAGE.x + 0.6 * CAGE.w, y: CAGE.y + CAGE.h, zoom: 1 + 0.8 * near }}
    >
      <Animals
        C={C}
        a={always}
        b={i => (isB.has(i) ? 1 : 0)}
        pos={i => g.cell(to[i])}
        glowA={() => win(t, aAt, bAt - 0.1, 0.25)}
        glowB={() => win(t, bAt, sumAt + 0.6, 0.25)}
        glowFront={() => win(t, liftAt + 0.3, dur - 0.3, 0.3)}
        lift={i => clamp((t - liftAt - 0.05 * (to[i] - q.na)) / 0.7)}
      />
    </Cage>
  )
  // 23 × 2 = 46 and 12 × 4 = 48, which add up to the 94 that were asked for.
  const [a, b] = [q.na * q.a, q.nb * q.b]
  // Fits a run without digits, spaces, × or =. In these lines that is the animal's name, so it
  // alone takes the animal's colour and the figures keep the text colour.
  const name = /^[^\d ×=]+$/
  const sum = sm((t - sumAt) / 0.5)
  // Brings in the panel with the feet still on the ground and dims the sums to 45 %. The figure
  // there falls from 94 by 2 × 12 to 70 in 0.9 s, which equals 35 × 2, the count from the
  // assumption.
  const lifted = sm((t - liftAt - 0.5) / 0.5)
  return (
    <BoardScene input={props} t={t} dur={dur} ground={cage}>
      <Svg>
        <Heading text={txt(props, "checkLabel")} p={sm((t - 0.2) / 0.8)} color={P.ok} />
        <g opacity={1 - 0.55 * lifted}>
          <g {...slide(sm((t - aAt) / 0.5), RX, 0)}>
            <SumLine x={0} y={270} size={88} color={P.text} colors={[[name, P.chick]]}>
              {`${C.nA} ${q.na} × ${q.a} = ${a}`}
            </SumLine>
          </g>
          <g {...slide(sm((t - bAt) / 0.5), RX, 0)}>
            <SumLine x={0} y={400} size={88} color={P.text} colors={[[name, P.rabbit]]}>
              {`${C.nB} ${q.nb} × ${q.b} = ${b}`}
            </SumLine>
          </g>
          <g {...slide(sum, RX, 0)}>
            <path d={`M0 445 H${RW}`} {...stroked(rgba(P.text, 0.5), 3)} />
            <SumLine x={0} y={545} size={96} color={P.text}>{`${a} + ${b} = ${a + b}`}</SumLine>
            <path d="M578 505 l22 24 l40 -52" {...stroked(P.ok, 10)} {...drawn(sm((t - sumAt - 0.3) / 0.4))} />
          </g>
        </g>
        <g opacity={lifted} transform={`translate(${RX} 700)`}>
          <Panel stroke={rgba(P.rabbit, 0.8)} />
          <Label x={30} y={92} size={44} room={210} color={P.muted}>
            {txt(props, "liftNote")}
          </Label>
          <text x={RW - 30} y={102} textAnchor="end" fill={P.foot} style={figures(84)}>
            {Math.round(q.feet - q.step * q.nb * clamp((t - liftAt) / 0.9))}
            <tspan dx={10} fill={P.muted} style={{ fontSize: 36 }}>
              = {q.h} × {q.a}
            </tspan>
          </text>
        </g>
      </Svg>
    </BoardScene>
  )
}
