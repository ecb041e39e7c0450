// What both modules of the film share: the problem and its answer, the cage, its animals, and the counters beside it.
// Time, params, texts and marks come from the kit of all films of mathematics.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  back,
  blend,
  drawn,
  FILL,
  fadeEdges,
  fitted,
  H,
  inOut,
  Label,
  mix,
  out3,
  rgba,
  SERIF,
  Stage,
  Svg,
  sm,
  stroked,
  txt,
  W,
} from "../math-circle-area/kit.tsx"

export type Point = { x: number; y: number }
export type Box = Point & { w: number; h: number }

/** Where the animals stand, and the column of figures beside them. */
export const CAGE: Box = { x: 136, y: 214, w: 920, h: 640 }
/**
 * The column begins 98 to the right of the cage's frame, which ends at 136 + 920 + 26 = 1082, and
 * runs to 1180 + 610 = 1790.
 */
export const RX = 1180
export const RW = 610

/** A theme's colours and those of what is drawn. */
export type Pal = Record<"bg" | "text" | "muted" | "chick" | "rabbit" | "foot" | "wood" | "ok", string>

/**
 * Only the chicken follows the theme's accent; rabbit and feet have params of their own. Wood and
 * the colour for success are fixed, whatever the theme.
 */
export const pal = (props: SceneInput): Pal => ({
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

export type Problem = Record<"h" | "a" | "b" | "base" | "gap" | "step" | "na" | "nb" | "feet", number>

/** How many animals have `b` legs: one for each `step` that is missing when all have `a`. */
export function solve(heads: number, feet: number, legA: number, legB: number): Problem {
  // At least one head: `swapCells` takes remainders by this number, and `Animals` draws one animal
  // for each.
  const h = Math.max(1, Math.round(heads))
  const a = Math.max(1, Math.round(legA))
  // The second kind has at least one leg more than the first, so `step` is never 0 and the
  // division below holds: legs of 4 and 4 become 4 and 5.
  const b = Math.max(a + 1, Math.round(legB))
  const [base, step] = [a * h, b - a]
  // The gap is not limited. It is negative when there are fewer feet than the first kind alone
  // would need: 12 feet for 10 heads give 12 - 20 = -8.
  const gap = feet - base
  // 35 heads and 94 feet: 94 - 70 = 24 feet missing, 24 / 2 = 12 rabbits. An odd 95 gives 12.5,
  // rounded to 13. The limits 0 and `h` keep both counts possible when the feet don't fit the
  // heads.
  const nb = clamp(Math.round(gap / step), 0, h)
  // `na` is what remains of `h`, so the two kinds add up to the heads even after rounding or
  // limiting. `feet` goes out as it came in, and the legs of the answer can differ from it: 22 and
  // 13 animals have 96 feet where 95 were given.
  return { h, a, b, base, gap, step, na: h - nb, nb, feet }
}

export type Cell = Point & { r: number; c: number }
/**
 * `s` is the scale for an animal, `cw` and `ch` are the sides of a cell. `cell` remembers the
 * count and the box the grid was made with, so another number of animals needs a new grid.
 */
export type Grid = { cols: number; rows: number; s: number; cw: number; ch: number; cell: (i: number) => Cell }

/** The columns that leave `n` animals the most room. An animal of scale 1 fills a cell of 140 by 136. */
export function gridOf(n: number, box: Box = CAGE, maxS = 1.5): Grid {
  // The scale of 0 loses to the first real candidate, two columns. Even a single animal therefore
  // gets a grid of two columns, and `cell` moves it to the middle.
  let [cols, rows, s] = [1, n, 0]
  for (let columns = 2; columns <= 12; columns++) {
    const lines = Math.ceil(n / columns)
    // The tighter of width and height decides, up to `maxS`. For 35 animals in the cage, 7 columns
    // and 5 rows give 920 / 7 / 140 = 0.939 across and 640 / 5 / 136 = 0.941 down, so the scale is
    // 0.939.
    const scale = Math.min(box.w / columns / 140, box.h / lines / 136, maxS)
    // The small margin lets a tie, or a rounding error, keep the earlier candidate with fewer
    // columns. Once `maxS` is reached, further columns change nothing.
    if (scale > s + 0.000001) [cols, rows, s] = [columns, lines, scale]
  }
  const [cw, ch] = [box.w / cols, box.h / rows]
  const cell = (i: number) => {
    const [r, c] = [Math.floor(i / cols), i % cols]
    // Free places in this row; 0 for a full one. With 11 animals in 4 columns the last row starts
    // at 8 and holds 3, so 1 is missing.
    const missing = cols - Math.min(cols, n - r * cols)
    // Half the free places go before the row, which centres it. The point lies at 0.86 of the
    // row's height, where the feet stand; `Cage` puts its floors by the same 0.86, so both have to
    // change together.
    return { x: box.x + (missing / 2 + c + 0.5) * cw, y: box.y + (r + 0.86) * ch, r, c }
  }
  return { cols, rows, s, cw, ch, cell }
}

/** The cells that become rabbits, in their order. A step without a common divisor reaches every cell, far apart. */
export function swapCells(h: number, nb: number): number[] {
  // Euclid's greatest common divisor.
  const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a)
  // Starts at a bit more than a third of the cells, so that neighbours in the order stand apart.
  let step = Math.ceil(0.37 * h)
  // Ends at `h + 1` at the latest, which shares no divisor with `h`. For 10 heads it goes from 4
  // past 5 and 6 to 7; for 35 heads 13 fits at once.
  while (divisor(h, step) > 1) step++
  // Begins in the middle and wraps round: 35 heads give 17, 30, 8, 21 and so on. The cells differ
  // as long as `nb` is at most `h`, which `solve` sees to; beyond that they repeat.
  return Array.from({ length: nb }, (_, k) => (Math.floor(h / 2) + k * step) % h)
}

// Time

/** How far cell `i` has come from crate to chicken. */
export const toChick = (t: number, at: number, i: number, n: number) => clamp((t - at - (0.9 * i) / n) / 0.6)

/** Up and down again, once. */
export function pulseAt(t: number, at: number, d: number): number {
  const p = (t - at) / d
  // Strictly between the ends, so it is exactly 0 before, after and at both edges. A duration of 0
  // gives 0 too, since neither Infinity nor NaN passes the test.
  return p > 0 && p < 1 ? Math.sin(Math.PI * p) : 0
}

/**
 * Whole numbers on the way, and no run past either end: from 70 to 94 at half the way shows 82.
 */
export const rollNum = (from: number, to: number, p: number) => Math.round(mix(from, to, clamp(p)))

/** Eyes close for a moment every three seconds or so, each pair at its own time. */
export const blinkOf = (t: number, i: number) => pulseAt((t + 1.37 * i) % (2.9 + 0.23 * (i % 5)), 0.2, 0.18)

// The board

/** The root of every scene. The board stays through the cuts, and so does what is drawn on `ground`. */
export function BoardScene(props: {
  input: SceneInput
  t: number
  dur: number
  ground?: ReactNode
  /** Seconds in which what stands on the board comes and goes. */
  fade?: [into: number, out: number]
  children: ReactNode
}) {
  const { input, t, dur, ground, fade = [0.2, 0.3], children } = props
  const P = pal(input)
  // Built apart from `children` and handed over as `ground`, while the fade goes to the stage as
  // its opacity. What has to outlast a cut belongs here.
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
export function Board({ P, seed = 11 }: { P: Pal; seed?: number }) {
  // A fresh generator from the same seed on each render, so the smudges stay where they are from
  // frame to frame.
  const r = seeded(seed)
  // The draws are taken in a fixed order, six to a smudge. One more or one fewer would shift all
  // that follow and change the whole board.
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
export function SumLine({ x, y, size, color, children, anchor, room, opacity, colors }: SumLineProps) {
  // Splits into single Latin letters, runs of Han characters and runs of all else: "2x + 4y = 94"
  // becomes "2", "x", " + 4", "y", " = 94". A whole Latin word would come apart and be slanted
  // letter by letter. Empty text matches nothing, hence the empty list.
  const runs = children.match(/[a-z]|\p{Script=Han}+|[^a-z\p{Script=Han}]+/giu) ?? []
  const letter = { fontFamily: SERIF, fontStyle: "italic", fontWeight: 600 }
  // `pre` keeps the spaces at the ends of runs. Each pattern in `colors` is tested on one run, not
  // on the whole line, and the first match wins; a run without a match inherits the line's colour.
  // Patterns should not carry the `g` flag, because `test` would then remember its position
  // between runs.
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
 * Without `ry` it is a circle. The result is spread into an `ellipse`.
 */
const oval = (cx: number, cy: number, rx: number, ry = rx) => ({ cx, cy, rx, ry })

/**
 * Sits inside the animal's group, which has already been raised. Callers pass `hop / s + 2` to
 * bring it down again: the division undoes the group's scale, so a hop of 30 at scale 1.5 becomes
 * 20 units, or 30 on the board. The scale must not be 0.
 */
function Shadow({ r, y = 2, opacity = 0.18 }: { r: number; y?: number; opacity?: number }) {
  return <ellipse {...oval(0, y, r, 7)} fill="#000" opacity={opacity} />
}

/**
 * A closed eye keeps 15% of its height and remains as a slit, while the glint fades out entirely.
 */
function Eye({ x, y, blink }: Point & { blink: number }) {
  return (
    <>
      <ellipse {...oval(x, y, 4.2, 4.2 * (1 - 0.85 * blink))} fill={DARK} />
      <circle cx={x + 1.5} cy={y - 1.5} r={1.4} fill="#fff" opacity={1 - blink} />
    </>
  )
}

function ChickFoot({ x, color, glow }: { x: number; color: string; glow: number }) {
  // One path serves twice: wide and pale below for the glow, thin on top for the foot itself.
  const toes = `M${x} -22 V-2 M${x - 9} 0 L${x} -6 L${x + 11} 0 M${x} -6 L${x + 2} 1`
  return (
    <>
      {glow > 0 && <path d={toes} {...stroked("#fff3c4", 15)} opacity={0.75 * clamp(glow)} />}
      <path d={toes} {...stroked(color, 5)} />
    </>
  )
}

export function Chick(props: AnimalProps & { squash?: number }) {
  const { x, y, P, s = 1, opacity = 1, glow = 0, blink = 0, hop = 0, squash = 0 } = props
  const wing = blend(P.chick, "#7a4a00", 0.22)
  // Flattens towards the ground, because the feet are at y = 0 and scaling leaves that line in
  // place. At a squash of 1 the chicken is 1.25 times as wide and a quarter as high.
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
  // Limited once for both the halo and the tint, so a glow above 1 doesn't overshoot the blend.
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

export function Rabbit(props: RabbitProps) {
  const { x, y, P, s = 1, opacity = 1, glow = 0, glowFront = 0, lift = 0, blink = 0, hop = 0 } = props
  // Eased for the legs only; the body turns by the plain `lift`.
  const e = inOut(lift)
  // The front paws take the stronger of the two lights, so `glowFront` adds to a rabbit that is
  // otherwise dark and never dims one that glows.
  const front = Math.max(glow, glowFront)
  const line = { stroke: OUTLINE, strokeOpacity: 0.55, strokeWidth: 1.8 }
  // The far leg comes first and in darker fur, so that the near one covers it.
  const legs = [
    { hip: 16, fur: DARK_FUR },
    { hip: 30, fur: FUR },
  ]
  // The hind paws are drawn outside the turning group and stay on the ground. Body, head and front
  // legs turn up to 24 degrees around (-24, -14), close to the hips; on top of that the front paws
  // move 16 forward and 34 up. The head comes after the ears and covers their roots.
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
export function Crate(props: AnimalProps & { lift?: number }) {
  // The height comes from `lift`. A `hop` among the shared props has no effect here, which is why
  // `Animals` passes the same value as `lift`.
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
  // Nothing outside the span, so callers can pass a progress that runs below 0 or above 1.
  if (p <= 0 || p >= 1) return null
  const reach = 22 + 44 * out3(p)
  return (
    <g transform={`translate(${x} ${y}) scale(${s})`} fill={color} opacity={0.8 * (1 - p)}>
      {Array.from({ length: 8 }, (_, i) => {
        // Eight puffs, 45 degrees apart, turned a little so that none lies exactly on an axis.
        const angle = (i * Math.PI) / 4 + 0.3
        return <circle key={i} cx={reach * Math.cos(angle)} cy={reach * Math.sin(angle)} r={13 * (1 - 0.6 * p)} />
      })}
    </g>
  )
}

type OfCell = (i: number) => number

type AnimalsProps = {
  /**
   * Both run from 0 to 1 for each cell. `a` should be past 0.55 before `b` reaches 0.45; otherwise
   * the crate is still there when the rabbit appears, as the rabbit depends on `b` alone.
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
   * Replaces the place in the grid, for animals that move. The default is `g.cell`, so the grid
   * has to be made for `q.h` animals.
   */
  pos?: (i: number) => Point
}

const none = () => 0

/** Everybody in the cage, in whatever shape they have just now. */
export function Animals({ C: { P, t, q, g }, a, b, crateIn = () => 1, pos = g.cell, ...more }: AnimalsProps) {
  const { glowA = none, glowB = none, glowFront = none, lift = none, hop = none } = more
  return Array.from({ length: q.h }, (_, i) => {
    const { x, y } = pos(i)
    const [pa, pb, ci] = [a(i), b(i), crateIn(i)]
    // Swells by 12% before it opens, while `crateIn` brings it from 0.4 of its size to the full
    // one.
    const crate = g.s * (1 + 0.12 * sm(pa / 0.3)) * (0.4 + 0.6 * back(ci))
    // Once `a` is done the size is exactly the grid's, without the easing. Before that it grows
    // from 0.3, beginning at `pa` 0.3, when the chicken is first drawn.
    const chick = g.s * (pa < 1 ? 0.3 + 0.7 * back((pa - 0.3) / 0.7) : 1)
    const rabbit = g.s * (0.35 + 0.65 * back((pb - 0.45) / 0.55))
    const common = { x, y, P, hop: hop(i) }
    // The shapes overlap in time, and the puffs hide the exchange. The crate fades from 0.25 to
    // 0.55 of `pa` while the chicken comes in from 0.3 to 0.5, under a puff from 0.2 to 0.8. In
    // `pb` the chicken is flattened and gone by 0.5, and the rabbit comes in from 0.45 to 0.57,
    // under a puff from 0.3 to 0.9. Moving one of these limits means moving its partners. The
    // offsets 7 and 3 keep the shapes of a cell from blinking in step.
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
export type Look = Point & { zoom: number }

type CageProps = {
  P: Pal
  /**
   * Has to be the `rows` of the grid in the same `box`, or the floors miss the feet.
   */
  rows: number
  box?: Box
  draw?: number
  flash?: number
  flashColor?: string
  look?: Look
  children?: ReactNode
}

export function Cage({ P, rows, box = CAGE, draw = 1, flash = 0, flashColor = P.ok, look, children }: CageProps) {
  // Margins of 26 at the sides and below, and 40 above, where heads and ears reach out of the top
  // row.
  const frame = { x: box.x - 26, y: box.y - 40, width: box.w + 52, height: box.h + 66 }
  // About one bar for every 64, without those at the edges: a frame of 972 gives 15 gaps and 14
  // bars.
  const bars = Math.round(frame.width / 64) - 1
  // The parts follow each other as `draw` goes to 1: the frame from the start, the floors from
  // about 0.23, the bars from about 0.29, the beam from 0.5. Bars, frame and beam stay outside
  // `Close` and keep their size when the view is enlarged; floors and animals grow with it.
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
  // Without enlargement there is no clip, and animals may reach over the frame. The limits below
  // also need a zoom above 1, so that the lower one stays under the upper.
  if (!look || look.zoom <= 1) return children
  const { x, y, width, height } = frame
  const [halfX, halfY] = [width / 2 / look.zoom, height / 2 / look.zoom]
  // Keeps the view within the frame. At zoom 2 a frame of 972 from x = 110 shows 486, so the focus
  // stays between 353 and 839. Near zoom 1 the limits close in on the middle, and the enlargement
  // starts without a jump.
  const focus = {
    x: clamp(look.x, x + halfX, x + width - halfX),
    y: clamp(look.y, y + halfY, y + height - halfY),
  }
  const middle = `translate(${x + width / 2} ${y + height / 2})`
  // The transforms apply from right to left: the focus goes to the origin, is enlarged there, and
  // then moves to the middle of the frame.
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
export function FeetBar({ x, y, w, h = 44, cur, target, P, gapP = 1, show = 1, ...labels }: FeetBarProps) {
  // With 70 of 94 feet and a width of 610, 454 are filled and 156 stay hatched. The minimum of 1
  // avoids a division by 0, and too many feet fill the bar without running over it.
  const filled = w * clamp(cur / Math.max(1, target))
  // At or above the target both the hatching and its label go, even if `gapP` is 1.
  const missing = target > cur
  const { gapLabel = "", targetLabel = "" } = labels
  // The filled part is at least as wide as it is high, so its ends stay round; even 0 feet show a
  // disc. It comes after the hatching and covers its beginning. The gap's label stands under the
  // middle of the gap, but at least 110 from the right end: for 70 of 94 that is 500 instead of
  // 532.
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
export function Stat({ x, y, name, value, unit, color, P, size = 112, opacity = 1, pop = 0 }: StatProps) {
  // The number is moved first and scaled then, so a pop makes it grow from its left end on the
  // baseline, up to 1.18 times. Digits of equal width keep the unit from trembling while the value
  // counts.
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
