// 《鸡兔同笼》的黑板：写成方程是什么样，一道小练习，最后三张卡片回顾方法。
// part 选画面；练习的题目由 pHeads、pFeet 决定，题面 question、步骤 steps、答案 answer 和旁白要跟着改。
import type { SceneInput } from "@quenlomir/scene"

// kit ../math-circle-area/kit.tsx
import { clamp, type SceneComponent, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Coordinates below are written in this 1920 by 1080 space; intoFrame is the place where it is
 * matched to the real size of the frame.
 */
const W = 1920
const H = 1080

/** For figures and letters that stand for numbers. The last name is there for Linux. */
const SERIF = '"Times New Roman", Times, "Noto Serif", Georgia, "DejaVu Serif", serif'

// Time

const sm = (v: number) => clamp(v) ** 2 * (3 - 2 * clamp(v))
/**
 * Fast at first and slow at the end: at v = 0.5 it has already covered 1 − 0.5³ = 0.875 of the
 * way. Input outside 0 to 1 is clamped, so callers may pass raw time fractions.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
const mix = (a: number, b: number, p: number) => a + (b - a) * p

function inOut(v: number): number {
  const p = clamp(v)
  // Two cubic halves that meet at p = 0.5, where both give 0.5, so the motion has no jump in the
  // middle.
  return p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2
}

/** Goes 8 % too far, and comes back. */
function back(v: number): number {
  // `left` runs from −1 to 0. At −1 the sum is 1 − 2.5 + 1.5 = 0, at 0 it is 1, and at −0.4 it
  // peaks at 1 − 0.16 + 0.24 = 1.08, which is reached when v is 0.6.
  const left = clamp(v) - 1
  return 1 + 2.5 * left ** 3 + 1.5 * left ** 2
}

/** 1 from second a to b, with `f` seconds to come and to go. */
const win = (t: number, a: number, b: number, f = 0.3) => sm((t - a) / f) * (1 - sm((t - b) / f))

/**
 * Whichever edge is nearer in its fade decides, hence the minimum. A length of 0 turns that fade
 * off and also avoids dividing by zero.
 */
const fadeEdges = (t: number, dur: number, a = 0.3, b = 0.3) => Math.min(a ? sm(t / a) : 1, b ? sm((dur - t) / b) : 1)

/** From the start of a sentence's recording to its first sound. */
const VOICE_LAG = 0.08

/** The scene's clock. A beat lands on its word, and on the fallback when the narration does not say that word. */
function cues(props: SceneInput) {
  const s = useScene(props)
  const dur = props.durationInFrames / props.fps
  // Cue times are taken as they are as soon as one sentence carries word timings; without any,
  // VOICE_LAG is added to them. start() adds the lag in either case.
  const lag = props.sentences.some(({ words }) => words?.length) ? 0 : VOICE_LAG
  return {
    s,
    t: props.frame / props.fps,
    dur,
    // Gives a scene second. The lag goes only on a cue that was found; the fallback is returned
    // unchanged, so callers must pass it as a finished scene time. An empty phrase skips the
    // lookup.
    at(phrase: string, fallback: number, occurrence = 0): number {
      const spoken = phrase ? s.cue(phrase, occurrence) : undefined
      return spoken === undefined ? fallback : spoken + lag
    },
    // When the sentence is missing the fallback comes back without the lag. Scenes chain these
    // calls, so a scene without narration still gets a complete timetable.
    start(i: number, fallback: number): number {
      const sentence = props.sentences[i]
      return sentence ? sentence.start + VOICE_LAG : fallback
    },
    end: (i: number, fallback: number) => props.sentences[i]?.end ?? fallback,
  }
}

// Params

function txt({ params }: SceneInput, key: string): string {
  // Any string counts, also an empty one, so a text can be blanked on purpose. A number or a
  // missing value gives way to the default from meta.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  // Non-arrays are dropped first and then the first list with entries wins, the param before the
  // default. Entries become strings, so callers can split and measure them without checks.
  const lists = [params[key], defaultOf(key)].filter(Array.isArray)
  return (lists.find(one => one.length) ?? []).map(String)
}

function num({ params }: SceneInput, key: string): number {
  // Tries the param, then the default, and ends at 0, so the sums in solve never start from NaN. A
  // numeric string such as "32" is accepted as 32.
  return [params[key], defaultOf(key)].map(toNumber).find(Number.isFinite) ?? 0
}

/** What `part` asks for, or the first. */
function Part({ input, parts }: { input: SceneInput; parts: Record<string, SceneComponent> }) {
  // The own-property check keeps a value such as "toString" from finding something inherited by
  // the object. An unknown or missing part shows the first key of `parts`, so the order of that
  // object matters.
  const asked = String(input.params.part)
  const Asked = parts[Object.hasOwn(parts, asked) ? asked : Object.keys(parts)[0]]
  return <Asked {...input} />
}

/**
 * `meta` is declared further down. That works because this reads it when called, during rendering,
 * and not while the module loads. An entry that is a plain string, such as `part`, simply has no
 * default.
 */
const defaultOf = (key: string) => (meta.params as Record<string, { default?: unknown } | undefined>)[key]?.default
/**
 * Undefined and objects, arrays included, become NaN so that num passes over them. Without the
 * object check, Number([5]) would slip through as 5.
 */
const toNumber = (value: unknown) =>
  value === undefined || (typeof value === "object" && value) ? Number.NaN : Number(value)

// Colours

function rgba(color: string, alpha: number): string {
  // Only hex colours can be given an alpha. Any other notation, such as a colour name, is returned
  // unchanged and therefore without the transparency asked for.
  const channels = channelsOf(color)
  return channels ? `rgba(${channels.join()},${alpha})` : color
}

/** The colour p of the way from one to the other. */
function blend(from: string, to: string, p: number): string {
  // Mixes channel by channel and rounds, because fractions come out of mix. If either colour is
  // not hex, `from` is returned whatever p is.
  const [a, b] = [channelsOf(from), channelsOf(to)]
  return a && b ? `rgb(${a.map((v, i) => Math.round(mix(v, b[i], p))).join()})` : from
}

function channelsOf(color: string): number[] | undefined {
  // Accepts # with three or six hex digits and yields undefined for anything else, which rgba and
  // blend rely on to fall back.
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1]
  // Short notation is doubled digit by digit: "#fa0" becomes "ffaa00", then the pairs ff, aa, 00,
  // and so 255, 170, 0.
  const pairs = (digits?.length === 3 ? digits.replace(/./g, "$&$&") : digits)?.match(/../g)
  return pairs?.map(pair => Number.parseInt(pair, 16))
}

// The stage

const FILL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A picture of 1920 × 1080, scaled into a frame of any size. */
function intoFrame({ width, height }: SceneInput): CSSProperties {
  // The smaller ratio keeps the whole picture visible and leaves margins on the other axis. A
  // frame of 1080 × 1920 gives 0.5625, a picture 607.5 high, and a shift of 656.25 down to centre
  // it.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  // The origin must be the top left corner, because the shift was worked out for a picture that
  // shrinks or grows from there. At the native size no transform is set at all.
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
  // The ground is laid outside the element that carries the opacity. Moving it inside would make
  // the board fade together with the contents at a cut.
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
 * The viewBox has the same size as the element, so one SVG unit is one stage pixel. That is what
 * lets SVG drawings line up with HTML blocks placed by pixel, such as the question and the note.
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
  // An estimate in units of the font size, made without measuring. Spreading the string counts
  // code points, so a character stored as a surrogate pair is counted once.
  const width = [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 1 : 0.56), 0)
  // "2x + 4y = 94" has 12 narrow characters, so 6.72 units; with a room of 720 the size drops from
  // 118 to about 107. An empty text gives a width of 0, the quotient is infinite, and the size
  // stays as asked.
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
 * The size passes through fitted, so `size` is an upper limit once `room` is given. With a halo
 * the stroke is painted before the fill; otherwise its 8 units would eat into the letters.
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

type ChalkLineProps = { x1: number; y1: number; x2: number; color: string; p?: number; width?: number; seed?: number }

/** A level stroke by hand. */
function ChalkLine({ x1, y1, x2, color, p = 1, width = 5, seed = 3 }: ChalkLineProps) {
  // The generator is created anew from the same seed on each render, so the wobble repeats. A
  // fresh random shape in each frame would make the line tremble.
  const r = seeded(seed)
  // Nine points, an eighth of the way apart, each moved a little up or down from y1; only x runs
  // evenly from x1 to x2.
  const points = Array.from({ length: 9 }, (_, i) => `${mix(x1, x2, i / 8)} ${(y1 + (r() - 0.5) * 5).toFixed(1)}`)
  return <path d={`M${points.join("L")}`} strokeOpacity={0.85} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * Round caps paint a dot even where a dash has no length. That is why `drawn` also sets the
 * opacity to 0 until p passes 0.005: a path that has not begun would otherwise show a speck.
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
 * Left edge and width of the column on the right; it ends at 1180 + 610 = 1790. The practice
 * steps, the thinking ring and the answer box are all placed from these two.
 */
const RX = 1180
const RW = 610

/** A theme's colours and those of what is drawn. */
type Pal = Record<"bg" | "text" | "muted" | "chick" | "rabbit" | "foot" | "wood" | "ok", string>

/**
 * The chicken takes the theme's accent, while rabbit and feet come from params. Wherever these
 * colours reach rgba or blend they need to be hex to be tinted.
 */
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
  // Brings the input into a range in which the sums below hold: whole numbers and at least one
  // animal.
  const h = Math.max(1, Math.round(heads))
  const a = Math.max(1, Math.round(legA))
  // Keeps b above a, so `step` is at least 1 and the division by it is never by zero.
  const b = Math.max(a + 1, Math.round(legB))
  const [base, step] = [a * h, b - a]
  // The unrounded shortfall. It is negative when there are fewer feet than h · a; nb is clamped
  // below, but this value is passed on as it is.
  const gap = feet - base
  // With 10 heads, 32 feet and legs 2 and 4: base 20, gap 12, step 2, so nb = 6 and na = 4. The
  // clamp to 0…h keeps both counts from going negative, and together they always make h.
  const nb = clamp(Math.round(gap / step), 0, h)
  return { h, a, b, base, gap, step, na: h - nb, nb, feet }
}

/**
 * x and y are the point on the ground where the animal stands, not the middle of the cell; r and c
 * count from 0.
 */
type Cell = Point & { r: number; c: number }
type Grid = { cols: number; rows: number; s: number; cw: number; ch: number; cell: (i: number) => Cell }

/** The columns that leave `n` animals the most room. An animal of scale 1 fills a cell of 140 by 136. */
function gridOf(n: number, box: Box = CAGE, maxS = 1.5): Grid {
  // A scale of 0 is beaten by any layout that fits a box with some size, so the first try, two
  // columns, replaces this start. A single animal also ends up in a grid of two columns and is
  // centred by `cell`.
  let [cols, rows, s] = [1, n, 0]
  for (let columns = 2; columns <= 12; columns++) {
    const lines = Math.ceil(n / columns)
    // Width, height and the upper limit each cap the scale. Ten animals in 860 × 470: four columns
    // give 1.15, five give 1.23, six give 1.02, so five columns in two rows win.
    const scale = Math.min(box.w / columns / 140, box.h / lines / 136, maxS)
    // The small margin makes ties, and differences from floating point, keep the layout with fewer
    // columns.
    if (scale > s + 0.000001) [cols, rows, s] = [columns, lines, scale]
  }
  // Cells share out the whole box, so they can be larger than the animals in them. That is where
  // the free space between the animals comes from.
  const [cw, ch] = [box.w / cols, box.h / rows]
  const cell = (i: number) => {
    const [r, c] = [Math.floor(i / cols), i % cols]
    // Empty places in the row of cell i; it is above 0 only in an unfilled last row, which is then
    // shifted by half of that. Seven animals in five columns: the second row holds 2, so 3 are
    // missing and it starts 1.5 cells further in.
    const missing = cols - Math.min(cols, n - r * cols)
    // The ground lies 86 % down the cell. Cage draws its floor strips at the same fraction, so
    // both must change together or the animals will float.
    return { x: box.x + (missing / 2 + c + 0.5) * cw, y: box.y + (r + 0.86) * ch, r, c }
  }
  return { cols, rows, s, cw, ch, cell }
}

/** The cells that become rabbits, in their order. A step without a common divisor reaches every cell, far apart. */
function swapCells(h: number, nb: number): number[] {
  // Euclid's greatest common divisor.
  const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a)
  let step = Math.ceil(0.37 * h)
  // For h = 10 the search starts at 4 and passes 5 and 6, which share a divisor with 10, to stop
  // at 7. It always ends, since h + 1 at the latest shares no divisor with h.
  while (divisor(h, step) > 1) step++
  // With h = 10 and nb = 6 this gives 5, 2, 9, 6, 3, 0. No cell comes twice as long as nb is at
  // most h, which solve guarantees.
  return Array.from({ length: nb }, (_, k) => (Math.floor(h / 2) + k * step) % h)
}

// Time

/** How far cell `i` has come from crate to chicken. */
const toChick = (t: number, at: number, i: number, n: number) => clamp((t - at - (0.9 * i) / n) / 0.6)

/** Up and down again, once. */
function pulseAt(t: number, at: number, d: number): number {
  const p = (t - at) / d
  // Half a sine wave: 0 at both ends and 1 at `at + d / 2`. A start of Infinity makes p negative,
  // so something that never happens gives a steady 0.
  return p > 0 && p < 1 ? Math.sin(Math.PI * p) : 0
}

/** Eyes close for a moment every three seconds or so, each pair at its own time. */
const blinkOf = (t: number, i: number) => pulseAt((t + 1.37 * i) % (2.9 + 0.23 * (i % 5)), 0.2, 0.18)

// The board

/** The root of every scene. The board stays through the cuts, and so does what is drawn on `ground`. */
function BoardScene(props: {
  input: SceneInput
  t: number
  dur: number
  ground?: ReactNode
  /** Seconds in which what stands on the board comes and goes. */
  fade?: [into: number, out: number]
  children: ReactNode
}) {
  // The three scenes pass [0, 0] as fade, so their contents stand at full opacity from the first
  // frame to the last and each element brings its own entrance.
  const { input, t, dur, ground, fade = [0.2, 0.3], children } = props
  const P = pal(input)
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
  // A fixed seed gives the same smudges in each frame and in each scene, so the board looks
  // unmoved across a cut.
  const r = seeded(seed)
  // Six numbers per smudge: place, radii, turn and opacity. They are drawn in sequence, so one
  // more or one fewer call here rearranges the smudges that follow.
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
  // Splits into single Latin letters, runs of Chinese characters and runs of everything else; no
  // character falls outside these three. "2x + 4y = 94" becomes "2", "x", " + 4", "y", " = 94", so
  // only x and y are slanted. An empty text has no match, hence the fallback.
  const runs = children.match(/[a-z]|\p{Script=Han}+|[^a-z\p{Script=Han}]+/giu) ?? []
  const letter = { fontFamily: SERIF, fontStyle: "italic", fontWeight: 600 }
  // The size is fitted to the whole text, not run by run. A run that matches nothing in `colors`
  // gets no fill of its own and inherits the one set here.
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

const oval = (cx: number, cy: number, rx: number, ry = rx) => ({ cx, cy, rx, ry })

/**
 * Drawn inside the animal's own group, which is shifted up and scaled. Callers therefore pass the
 * hop divided by the scale, and the shadow stays on the ground while the body leaves it.
 */
function Shadow({ r, y = 2, opacity = 0.18 }: { r: number; y?: number; opacity?: number }) {
  return <ellipse {...oval(0, y, r, 7)} fill="#000" opacity={opacity} />
}

function Eye({ x, y, blink }: Point & { blink: number }) {
  // A closed eye keeps 15 % of its height and so remains as a line; the highlight fades out with
  // it.
  return (
    <>
      <ellipse {...oval(x, y, 4.2, 4.2 * (1 - 0.85 * blink))} fill={DARK} />
      <circle cx={x + 1.5} cy={y - 1.5} r={1.4} fill="#fff" opacity={1 - blink} />
    </>
  )
}

function ChickFoot({ x, color, glow }: { x: number; color: string; glow: number }) {
  // One path for leg and toes, ending around y = 0, the ground. The glow is the same path, stroked
  // three times as wide and drawn first, so it shows as a rim.
  const toes = `M${x} -22 V-2 M${x - 9} 0 L${x} -6 L${x + 11} 0 M${x} -6 L${x + 2} 1`
  return (
    <>
      {glow > 0 && <path d={toes} {...stroked("#fff3c4", 15)} opacity={0.75 * clamp(glow)} />}
      <path d={toes} {...stroked(color, 5)} />
    </>
  )
}

function Chick(props: AnimalProps & { squash?: number }) {
  const { x, y, P, s = 1, opacity = 1, glow = 0, blink = 0, hop = 0, squash = 0 } = props
  // Derived from the body colour, so the wing stays a shade darker under any hex accent.
  const wing = blend(P.chick, "#7a4a00", 0.22)
  // At full squash the chicken is 1.25 times as wide and a quarter as high. Scaling is about the
  // point where it stands, so it is pressed onto the ground and not towards its middle.
  const size = `scale(${s * (1 + 0.25 * squash)} ${s * (1 - 0.75 * squash)})`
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
  // Clamped once here, so the halo and the tint of the paw cannot run past their full strength.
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
  const { x, y, P, s = 1, opacity = 1, glow = 0, glowFront = 0, lift = 0, blink = 0, hop = 0 } = props
  // Eases how far the front legs stretch. The turn of the body uses `lift` itself.
  const e = inOut(lift)
  // The front paws follow whichever light is stronger, so both lights can run at once without
  // adding up.
  const front = Math.max(glow, glowFront)
  const line = { stroke: OUTLINE, strokeOpacity: 0.55, strokeWidth: 1.8 }
  // Darker leg first, so the nearer, lighter one is painted over it. The hind paws are drawn
  // outside the rotating group and stay on the ground, while the body turns about a point near
  // them by up to 24 degrees.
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
  // Takes `lift` for its height and does not read `hop`. Animals therefore passes the hop value a
  // second time under this name; without that a crate would never leave the ground.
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
  // Callers may pass p from any moment: before the change and after it nothing is drawn.
  if (p <= 0 || p >= 1) return null
  // Eight dots move from 22 to 66 units away from the centre, fast at first, while they shrink
  // from 13 to 5.2 and fade.
  const reach = 22 + 44 * out3(p)
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} fill={color} opacity={0.8 * (1 - p)}>
      {Array.from({ length: 8 }, (_, i) => {
        const angle = (i * Math.PI) / 4 + 0.3
        return <circle key={i} cx={reach * Math.cos(angle)} cy={reach * Math.sin(angle)} r={13 * (1 - 0.6 * p)} />
      })}
    </g>
  )
}

type OfCell = (i: number) => number

type AnimalsProps = {
  /**
   * What stays the same for the whole cage. The functions below are asked once per animal, by its
   * cell number.
   */
  C: { P: Pal; t: number; q: Problem; g: Grid }
  /** From crate to chicken, and from chicken to rabbit. */
  a: OfCell
  /**
   * 0 is a chicken and 1 a finished rabbit. Values above 1 are fine, since the easing functions
   * clamp, so callers can hand over plain elapsed time.
   */
  b: OfCell
  glowA?: OfCell
  glowB?: OfCell
  glowFront?: OfCell
  lift?: OfCell
  hop?: OfCell
  crateIn?: OfCell
  /**
   * Replaces the places from the grid; the scale still comes from g.s.
   */
  pos?: (i: number) => Point
}

const none = () => 0

/** Everybody in the cage, in whatever shape they have just now. */
function Animals({ C: { P, t, q, g }, a, b, crateIn = () => 1, pos = g.cell, ...more }: AnimalsProps) {
  // Light, lift and hop fall back to a constant 0, and crateIn to 1, which means that the crates
  // are there from the beginning.
  const { glowA = none, glowB = none, glowFront = none, lift = none, hop = none } = more
  return Array.from({ length: q.h }, (_, i) => {
    const { x, y } = pos(i)
    // The crate shows while pa < 0.55, the chicken from pa > 0.3 until pb reaches 0.5, the rabbit
    // from pb > 0.45. These overlaps hide the change behind the puff. The rabbit does not look at
    // pa, so b must not run far ahead of a.
    const [pa, pb, ci] = [a(i), b(i), crateIn(i)]
    // Springs in from 40 % of its size and swells by 12 % just before it opens. It never gets to
    // 0, which matters because Crate divides its lift by the scale.
    const crate = g.s * (1 + 0.12 * sm(pa / 0.3)) * (0.4 + 0.6 * back(ci))
    const chick = g.s * (pa < 1 ? 0.3 + 0.7 * back((pa - 0.3) / 0.7) : 1)
    // Starts at 35 % of its size when pb passes 0.45 and overshoots a little before it settles at
    // pb = 1.
    const rabbit = g.s * (0.35 + 0.65 * back((pb - 0.45) / 0.55))
    const common = { x, y, P, hop: hop(i) }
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
  draw?: number
  flash?: number
  flashColor?: string
  look?: Look
  children?: ReactNode
}

function Cage({ P, rows, box = CAGE, draw = 1, flash = 0, flashColor = P.ok, look, children }: CageProps) {
  // Leaves 26 units at the sides and at the bottom and 40 at the top, where the animals' heads
  // are.
  const frame = { x: box.x - 26, y: box.y - 40, width: box.w + 52, height: box.h + 66 }
  // Aims at a bar about every 64 units and leaves out the two edges, which the frame draws. The
  // practice box has a frame 912 wide: 14 gaps, 13 bars.
  const bars = Math.round(frame.width / 64) - 1
  // One `draw` value staggers the build: the outline runs from the start, the floor strips follow
  // at about 0.23, the bars at about 0.29 and the wooden top at 0.5, and they finish together at
  // 1.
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
  // Without an enlargement the children are returned as they are, with no clipping. It also means
  // that zoom is above 1 from here on, so the ranges for the focus below are never reversed.
  if (!look || look.zoom <= 1) return children
  const { x, y, width, height } = frame
  // Half of what remains visible. With zoom 2 and a frame 972 wide that is 243, so the focus must
  // keep 243 units from either side, or the view would show what lies outside the cage.
  const [halfX, halfY] = [width / 2 / look.zoom, height / 2 / look.zoom]
  const focus = {
    x: clamp(look.x, x + halfX, x + width - halfX),
    y: clamp(look.y, y + halfY, y + height - halfY),
  }
  // Read from right to left: the focus moves to the origin, the picture is enlarged there, and the
  // result is brought to the middle of the frame.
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
  // The target counts as at least 1 to avoid dividing by zero. For 70 of 94 feet on 420 units this
  // is about 313. The bar is drawn no shorter than it is high, so its round ends survive even at
  // 0.
  const filled = w * clamp(cur / Math.max(1, target))
  // Once the target is reached or passed, neither the hatching nor its label is drawn.
  const missing = target > cur
  // The gap's label sits under the middle of the gap, but at least 110 units from the right end,
  // so that it does not stick out when the gap is small.
  const { gapLabel = "", targetLabel = "" } = labels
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
// end of kit

export const meta = {
  title: "鸡兔同笼 · 黑板",
  description: "鸡兔同笼的三段板书：写成方程、留时间自己算的小练习、方法回顾。",
  params: {
    part: "由分镜指定：equation 方程、practice 练习、recap 回顾",
    rabbitColor: { label: "兔的颜色", type: "color", default: "#ff8fb8" },
    footColor: { label: "脚的颜色", type: "color", default: "#ff9a3c" },
    courseTag: { label: "左上角的课名", type: "text", default: "数学 · 鸡兔同笼", maxLength: 16 },
    nameA: { label: "鸡的名字", type: "text", default: "鸡", maxLength: 3 },
    nameB: { label: "兔的名字", type: "text", default: "兔", maxLength: 3 },
    unit: { label: "量词", type: "text", default: "只", maxLength: 2 },
    eqLabel: { label: "方程的标题", type: "text", default: "写成方程", maxLength: 10 },
    varA: { label: "鸡的只数", type: "text", default: "x 只", maxLength: 6 },
    varB: { label: "兔的只数", type: "text", default: "y 只", maxLength: 6 },
    eqHeads: { label: "头的方程", type: "text", default: "x + y = 35", maxLength: 18 },
    eqFeet: { label: "脚的方程", type: "text", default: "2x + 4y = 94", maxLength: 18 },
    eqCue: { label: "脚的方程的卡点词", type: "text", default: "鸡数乘二", maxLength: 8 },
    eqNote: { label: "方程下的话", type: "longtext", default: "假设法不用方程，\n一步一步也能想明白。", maxLength: 30 },
    pHeads: { label: "练习的头数", type: "number", default: 10, min: 2, max: 16, step: 1 },
    pFeet: { label: "练习的脚数", type: "number", default: 32, min: 4, max: 64, step: 2 },
    legsA: { label: "鸡有几只脚", type: "number", default: 2, min: 1, max: 8, step: 1 },
    legsB: { label: "兔有几只脚", type: "number", default: 4, min: 2, max: 10, step: 1, help: "要比鸡的多" },
    practiceTitle: { label: "练习的标签", type: "text", default: "练一练", maxLength: 8 },
    question: { label: "题面", type: "longtext", default: "10 个头，32 只脚，\n鸡和兔各有几只？", maxLength: 40 },
    thinkLabel: { label: "请人先想一想", type: "text", default: "停一停，算一算", maxLength: 16 },
    steps: {
      label: "步骤（名称：算式）",
      type: "list",
      default: ["全是鸡：10 × 2 = 20", "还少：32 − 20 = 12", "兔：12 ÷ 2 = 6", "鸡：10 − 6 = 4"],
      min: 2,
      max: 4,
      maxLength: 22,
    },
    stepCues: {
      label: "步骤的卡点词",
      type: "list",
      default: ["全当成鸡", "还少", "兔有", "剩下"],
      min: 2,
      max: 4,
      maxLength: 10,
    },
    answer: { label: "答案", type: "text", default: "鸡 4 只，兔 6 只", maxLength: 16 },
    recapSteps: {
      label: "方法的三步",
      type: "list",
      default: ["先假设全是鸡", "看脚差多少", "一只一只换"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    recapCues: {
      label: "三步的卡点词",
      type: "list",
      default: ["先假设", "差多少", "最后"],
      min: 3,
      max: 3,
      maxLength: 10,
    },
    recapNumbers: {
      label: "三步的算式",
      type: "list",
      default: ["35 × 2 = 70", "94 − 70 = 24", "24 ÷ 2 = 12"],
      min: 3,
      max: 3,
      maxLength: 14,
    },
    finalFormula: {
      label: "通用的算法",
      type: "text",
      default: "兔 =（脚数 − 头数 × 2）÷ 2",
      maxLength: 30,
    },
    alsoLabel: { label: "同类的题", type: "list", default: ["龟鹤同游", "停车场数车轮"], min: 0, max: 3, maxLength: 8 },
    alsoCue: { label: "同类的题的卡点词", type: "text", default: "龟鹤", maxLength: 8 },
  },
}

/**
 * The keys are the values that `part` may take, and the first one is what an unknown value shows.
 */
const PARTS = { equation: Equation, practice: Practice, recap: Recap }

export default function ChickenRabbitBoard(props: SceneInput) {
  return <Part input={props} parts={PARTS} />
}

const heavy = (fontSize: number) => ({ fontSize, fontWeight: 900 })

/** Two sentences: the feet as an equation; we did without. */
function Equation(props: SceneInput) {
  const { t, dur, at, start } = cues(props)
  const P = pal(props)
  const a = sm((t - 0.15) / 0.6)
  // The feet equation lands on its cue word, or two seconds after the first sentence begins.
  const eqAt = at(txt(props, "eqCue"), start(0, 0.3) + 2)
  // Half a second into the second sentence. Without one, eqAt + 2.4 stands in for its beginning,
  // so the note still comes after the equation.
  const noteAt = start(1, eqAt + 2.4) + 0.5
  const big = sm((t - eqAt) / 0.6)
  // Patterns for SumLine, which tests them run by run. They must stay without the g flag, because
  // test() would then remember a position from one run to the next.
  const colors = [
    [/x/, P.chick],
    [/y/, P.rabbit],
  ] as const
  // The chicken's feet light up as the equation appears and the rabbit's 1.3 seconds later, in the
  // order in which the two terms stand in the default equation.
  return (
    <BoardScene input={props} t={t} dur={dur} fade={[0, 0]}>
      <Svg>
        <Label x={110} y={200} size={56} weight={800} spacing={3} opacity={a} color={P.text}>
          {txt(props, "eqLabel")}
        </Label>
        <ChalkLine x1={110} y1={222} x2={360} p={a} color={P.text} />
        <g opacity={a}>
          <Chick x={330} y={640} s={2.6} P={P} glow={pulseAt(t, eqAt, 1.4)} blink={blinkOf(t, 1)} />
          <Rabbit x={760} y={640} s={2.6} P={P} glow={pulseAt(t, eqAt + 1.3, 1.4)} blink={blinkOf(t, 2)} />
          <SumLine x={330} y={760} size={76} anchor="middle" color={P.chick}>
            {txt(props, "varA")}
          </SumLine>
          <SumLine x={760} y={760} size={76} anchor="middle" color={P.rabbit}>
            {txt(props, "varB")}
          </SumLine>
        </g>
        <SumLine x={1080} y={360} size={72} room={740} color={P.muted} colors={colors} opacity={sm((t - 0.6) / 0.6)}>
          {txt(props, "eqHeads")}
        </SumLine>
        <g opacity={big} transform={`translate(${40 * (1 - out3(big))} 0)`}>
          <rect x={1050} y={430} width={780} height={190} rx={26} fill={rgba(P.text, 0.05)} />
          <rect
            x={1050}
            y={430}
            width={780}
            height={190}
            rx={26}
            {...stroked(rgba(P.text, 0.7), 4)}
            {...drawn(sm((t - eqAt - 0.3) / 0.7))}
          />
          <SumLine x={1440} y={565} size={118} room={720} anchor="middle" color={P.text} colors={colors}>
            {txt(props, "eqFeet")}
          </SumLine>
        </g>
      </Svg>
      <div style={{ ...NOTE, opacity: sm((t - noteAt) / 0.6) }}>{txt(props, "eqNote")}</div>
    </BoardScene>
  )
}

/**
 * An HTML block because SVG text does not wrap. `pre-line` also keeps the line breaks that are
 * typed into the param.
 */
const NOTE: CSSProperties = {
  position: "absolute",
  left: 1060,
  top: 660,
  width: 770,
  fontSize: 42,
  fontWeight: 700,
  lineHeight: 1.45,
  whiteSpace: "pre-line",
}

/**
 * Starts lower than CAGE and is smaller, which leaves the strip above it to the badge and the
 * question.
 */
const PBOX: Box = { x: 150, y: 330, w: 860, h: 470 }

/** Three sentences: the question; time to think; the answer, step by step. */
function Practice(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const P = pal(props)
  const q = solve(num(props, "pHeads"), num(props, "pFeet"), num(props, "legsA"), num(props, "legsB"))
  const g = gridOf(q.h, PBOX, 1.7)
  const order = swapCells(q.h, q.nb)
  const [steps, stepCues] = [list(props, "steps"), list(props, "stepCues")]
  // Each time is the fallback for the next, so the order holds without narration: the question at
  // 0.3, thinking at 5.5, the answer from 8 to 15.
  const qAt = start(0, 0.3)
  const thinkAt = start(1, 5.5)
  const s2 = start(2, thinkAt + 2.5)
  const e2 = end(2, s2 + 7)
  // Step i comes 0.1 seconds before its cue, but never earlier than s2 + 0.8 · i, so a cue word
  // already spoken in the question cannot give the answer away. With the fallbacks and four steps:
  // 8.1, 9.85, 11.6 and 13.35.
  const stepAt = steps.map((_, i) =>
    Math.max(s2 + 0.8 * i, at(stepCues[i] ?? "", s2 + 0.2 + (i * (e2 - s2)) / steps.length) - 0.1),
  )
  const answerAt = stepAt[steps.length - 1]
  // The chickens change between the second and the third step, 10.05 to 11.8 with the times above.
  // If there are just two steps both indexes point to the last one and the rabbits appear
  // together.
  const [swapA, swapB] = [1, 2].map(i => stepAt[Math.min(i, steps.length - 1)] + 0.2)
  const swapAt = (i: number) => {
    const k = order.indexOf(i)
    // A cell that is not in `order` never changes: Infinity turns its progress into 0 and its glow
    // as well. The others start evenly spread, here 1.75 / 6 ≈ 0.29 seconds apart, the last one
    // before swapB.
    return k < 0 ? Number.POSITIVE_INFINITY : swapA + ((swapB - swapA) * k) / Math.max(1, q.nb)
  }
  // The extra half second means that the frame is about 95 % drawn at t = 0, and the first crates
  // are already arriving. The flash waits 0.4 seconds after the last step, just ahead of the
  // answer box.
  const cage = (
    <Cage P={P} rows={g.rows} box={PBOX} draw={out3((t + 0.5) / 0.8)} flash={pulseAt(t, answerAt + 0.4, 1)}>
      <Animals
        C={{ P, t, q, g }}
        a={i => toChick(t, stepAt[0] - 0.3, i, q.h)}
        b={i => Math.max(0, (t - swapAt(i)) / 0.5)}
        crateIn={i => (t + 0.3 - 0.05 * i) / 0.4}
        glowB={i => pulseAt(t, swapAt(i) + 0.2, 0.6)}
      />
    </Cage>
  )
  return (
    <BoardScene input={props} t={t} dur={dur} fade={[0, 0]}>
      <Svg>
        {cage}
        <g opacity={sm((t - qAt) / 0.5)}>
          <rect x={110} y={120} width={150} height={64} rx={32} fill={P.chick} />
          <Label x={185} y={166} size={38} weight={900} anchor="middle" room={130} color={P.bg}>
            {txt(props, "practiceTitle")}
          </Label>
        </g>
        <Thinking P={P} t={t} from={thinkAt} to={s2} label={txt(props, "thinkLabel")} />
        {steps.map((step, i) => {
          // The name is what stands before the full-width colon, so the colour depends on how a
          // step is written. "全是鸡" contains the chicken but does not begin with it and stays
          // neutral; "鸡：10 − 6 = 4" gets the chicken's colour.
          const [name, isPlain] = [step.split("：")[0], !step.startsWith("鸡")]
          // The rabbit is looked for first, so a name with both animals takes the rabbit's colour.
          const color = name.includes("兔") ? P.rabbit : isPlain ? P.text : P.chick
          const p = sm((t - stepAt[i]) / 0.5)
          return (
            <g key={i} opacity={p} transform={`translate(${30 * (1 - out3(p))} 0)`}>
              <SumLine x={RX} y={260 + 118 * i} size={i === steps.length - 1 ? 66 : 62} room={RW} color={color}>
                {step}
              </SumLine>
            </g>
          )
        })}
        <Answer P={P} top={200 + 118 * steps.length} p={sm((t - answerAt - 0.5) / 0.5)} text={txt(props, "answer")} />
      </Svg>
      <div style={{ ...QUESTION, opacity: sm((t - qAt - 0.2) / 0.5) }}>{txt(props, "question")}</div>
    </BoardScene>
  )
}

const QUESTION: CSSProperties = {
  position: "absolute",
  left: 300,
  top: 100,
  width: 760,
  fontSize: 54,
  fontWeight: 800,
  lineHeight: 1.3,
  whiteSpace: "pre-line",
}

/** A ring that empties until the answer begins. */
function Thinking({ P, t, from, to, label }: { P: Pal; t: number; from: number; to: number; label: string }) {
  // The ring is empty 0.1 seconds before the answer starts. From 5.5 to 8 that is 2.4 seconds,
  // with half left at 6.7. The minimum of 0.6 prevents a division by zero when both times are
  // close together.
  const left = 1 - clamp((t - from) / Math.max(0.6, to - from - 0.1))
  // The ring is turned by −90 degrees so that it begins at the top, not at the right. The group
  // fades out just as the steps come into the same column.
  return (
    <g opacity={win(t, from - 0.1, to - 0.1, 0.25)} transform={`translate(${RX + 120} 470)`}>
      <circle r={100} {...stroked(rgba(P.text, 0.15), 16)} />
      <circle r={100} {...stroked(P.chick, 16)} {...drawn(left)} transform="rotate(-90)" />
      <text y={30} textAnchor="middle" fontFamily={SERIF} fontWeight={700} fontSize={96} fill={P.chick}>
        ?
      </text>
      <Label x={150} y={16} size={44} room={330} color={P.text}>
        {label}
      </Label>
    </g>
  )
}

function Answer({ P, top, p, text }: { P: Pal; top: number; p: number; text: string }) {
  // Starts 20 units left of the column so that the text inside keeps a margin, and ends with the
  // column at 1790. The caller sets `top` from the number of steps, so the box follows below the
  // last one.
  const box = { x: RX - 20, y: top, width: RW + 20, height: 100, rx: 20 }
  return (
    <g opacity={p}>
      <rect {...box} fill={rgba(P.ok, 0.14)} />
      <rect {...box} {...stroked(P.ok, 4)} {...drawn(p)} />
      <Label x={RX + RW / 2 - 10} y={top + 70} size={60} weight={900} anchor="middle" room={RW - 20} color={P.ok}>
        {text}
      </Label>
    </g>
  )
}

const CARD = { w: 520, h: 470, gap: 40, top: 170 }

/** Two sentences: the three steps; where else they help. */
function Recap(props: SceneInput) {
  const { t, dur, at, start, end } = cues(props)
  const P = pal(props)
  // The names are matched to the keys by position, so both lists must keep the same order.
  const [steps, stepCues, numbers, also] = ["recapSteps", "recapCues", "recapNumbers", "alsoLabel"].map(key =>
    list(props, key),
  )
  // The minimum of 0.3 + 0.9 · i keeps a cue that is heard too early from lighting a card at once.
  // Without narration the cards light at 1.1, 2.7 and 4.3.
  const cardAt = [0, 1, 2].map(i => Math.max(0.3 + 0.9 * i, at(stepCues[i] ?? "", start(0, 0.3) + 0.8 + 1.6 * i)))
  const alsoAt = at(txt(props, "alsoCue"), start(1, cardAt[2] + 2.5)) + 0.3
  // The general formula waits 0.9 seconds after the third card, so that its sum can be read first.
  const fin = sm((t - cardAt[2] - 0.9) / 0.6)
  // Centres the row: three cards and two gaps take 1640 of the 1920 units, which leaves 140 on
  // each side.
  const left = (W - 3 * CARD.w - 2 * CARD.gap) / 2
  return (
    <BoardScene input={props} t={t} dur={dur} fade={[0, 0]}>
      <Svg>
        {[P.chick, P.foot, P.rabbit].map((color, i) => {
          // Drives the whole card. Before its turn it stands there at a quarter of its opacity, 30
          // units lower, so the viewer can see from the start that there are three steps.
          const on = sm((t - cardAt[i]) / 0.45)
          return (
            <g
              key={i}
              opacity={0.25 + 0.75 * on}
              transform={`translate(${left + i * (CARD.w + CARD.gap)} ${CARD.top + 30 * (1 - out3(on))})`}
            >
              <rect
                width={CARD.w}
                height={CARD.h}
                rx={30}
                fill={rgba(P.text, 0.05 + 0.04 * on)}
                stroke={rgba(color, 0.3 + 0.7 * on)}
                strokeWidth={4}
              />
              <circle cx={58} cy={58} r={34} fill={color} />
              <text x={58} y={72} textAnchor="middle" fill={P.bg} style={heavy(40)}>
                {i + 1}
              </text>
              <Label x={110} y={74} size={50} weight={900} room={380} color={P.text}>
                {steps[i] ?? ""}
              </Label>
              <g transform="translate(0 40)">
                <StepPicture i={i} P={P} t={t} at={cardAt[i]} on={on} />
              </g>
              <SumLine x={260} y={430} size={52} anchor="middle" room={480} color={P.text}>
                {numbers[i] ?? ""}
              </SumLine>
            </g>
          )
        })}
        <g opacity={fin} transform={`translate(0 ${20 * (1 - fin)})`}>
          <SumLine x={960} y={760} size={72} anchor="middle" room={1640} color={P.text} colors={[[/^兔/, P.rabbit]]}>
            {txt(props, "finalFormula")}
          </SumLine>
        </g>
        {also.map((name, i) => {
          const p = (t - alsoAt - 0.35 * i) / 0.4
          // Sized by the number of characters: four make a pill of 232, six one of 316. The spread
          // counts code points, as in fitted.
          const w = 64 + 42 * [...name].length
          // The centres are 300 apart and balanced around the middle of the picture. Two names
          // stand at 810 and 1110, and half of its own width then takes each pill to its left
          // edge.
          const x = 960 + 300 * (i - (also.length - 1) / 2) - w / 2
          return (
            <g key={i} opacity={sm(p)} transform={`translate(${x} ${820 + 20 * (1 - back(p))})`}>
              <rect width={w} height={70} rx={35} {...stroked(P.chick, 3)} />
              <Label x={w / 2} y={48} size={40} anchor="middle" color={P.chick}>
                {name}
              </Label>
            </g>
          )
        })}
        <Opened P={P} t={t} from={start(1, cardAt[2] + 2.5)} at={end(1, alsoAt + 3) - 0.7} />
      </Svg>
    </BoardScene>
  )
}

/** Two crates of the beginning. We know now who is inside. */
function Opened({ P, t, from, at }: { P: Pal; t: number; from: number; at: number }) {
  // Animals needs just the count, 2, and the scale from these. The height of 160 would allow 1.18,
  // so the limit of 1.15 decides; the places come from `pos`.
  const C = { P, t, q: solve(2, 6, 2, 4), g: gridOf(2, { x: 0, y: 0, w: 400, h: 160 }, 1.15) }
  // The second crate opens 0.3 seconds after the first.
  const isOpen = (i: number) => clamp((t - at - 0.3 * i) / 0.6)
  // The right crate's change to a rabbit runs a little faster than its opening, 0.5 against 0.6
  // seconds, so the chicken in between hardly shows. The two hops per animal are 0.8 seconds apart
  // and last 0.5, so they never add up.
  return (
    <Animals
      C={C}
      a={isOpen}
      b={i => (i ? (t - at - 0.3) / 0.5 : 0)}
      pos={i => ({ x: i ? 1490 : 430, y: 900 })}
      crateIn={i => (t - from - 0.2 * i) / 0.4}
      hop={i => 30 * pulseAt(t, at + 1.3 + 0.25 * i, 0.5) + 30 * pulseAt(t, at + 2.1 + 0.25 * i, 0.5)}
    />
  )
}

type StepPictureProps = { i: number; P: Pal; t: number; at: number; on: number }

/** All are chickens; feet are missing; a rabbit for a chicken. */
function StepPicture({ i, P, t, at, on }: StepPictureProps) {
  if (i === 0) {
    // Six chickens in two rows of three, each hopping 0.1 seconds after the one before, which
    // sends a wave through the group when the card lights up.
    return [0, 1, 2, 3, 4, 5].map(k => (
      <Chick
        key={k}
        x={110 + 150 * (k % 3)}
        y={k < 3 ? 165 : 295}
        s={0.95}
        P={P}
        hop={14 * pulseAt(t, at + 0.1 * k, 0.5)}
        blink={blinkOf(t, k)}
      />
    ))
  }
  // 70 and 94 are written in here and match the default sums of the recap. They do not follow
  // `recapNumbers`, so a change to those sums has to be made here too. The hatching grows as the
  // card lights up.
  if (i === 1) return <FeetBar x={50} y={170} w={420} h={50} cur={70} target={94} P={P} gapP={on} />
  // Only the front paws light up, because they are the two feet a rabbit has more than a chicken;
  // the "+2" says the same and is likewise fixed text.
  return (
    <>
      <Chick x={110} y={250} s={1.1} P={P} blink={blinkOf(t, 7)} />
      <text x={220} y={200} fill={P.text} style={heavy(60)}>
        →
      </text>
      <Rabbit x={380} y={250} s={1.1} P={P} glowFront={on * pulseAt(t, at + 0.2, 1.4)} blink={blinkOf(t, 8)} />
      <text x={430} y={110} fill={P.foot} style={heavy(52)}>
        +2
      </text>
    </>
  )
}
