// What both modules of the film share: the park, the road with its gaps and ruler, what is planted, and the rule card.
// Time, params, texts and formulas come from the kit of all films of mathematics.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  back,
  blend,
  cues,
  drawn,
  Formula,
  H,
  Label,
  layoutF,
  mix,
  out3,
  rgba,
  Stage,
  Svg,
  sm,
  stroked,
  txt,
  W,
} from "../math-circle-area/kit.tsx"

/** `t` is the colour of trees and of their number, `g` that of gaps; a formula names them by these letters. */
export type Pal = Record<"bg" | "text" | "muted" | "c" | "t" | "g" | "no" | "ok", string>

/**
 * Theme colours and the two params give most of the palette. The red of `no` and the green of `ok`
 * are fixed, so they stay the same under each theme.
 */
export const pal = (props: SceneInput): Pal => ({
  bg: props.theme.background,
  text: props.theme.text,
  muted: props.theme.muted,
  c: props.theme.accent,
  t: txt(props, "treeColor"),
  g: txt(props, "gapColor"),
  no: "#d8433a",
  ok: "#23854f",
})

export const GRASS = "#b5d894"
export const MEADOW = "#86bd6c"
export const PATH = "#f0e0bd"
export const EDGE = "#b3935c"

/** The road's first and last point, and its middle line. */
export const RX1 = 300
/**
 * The span is 1320 units, so at 12 gaps, the most that `gapsOf` allows, neighbouring points stand
 * 110 apart.
 */
export const RX2 = 1620
export const RY = 712

/** The rim of letters that stand before trees and hills. */
export const haloOf = (P: Pal) => blend(P.bg, "#ffffff", 0.6)

// The problem

export type ItemKind = "tree" | "lamp" | "flag"
/**
 * Tells which ends of the road are planted. `planted` turns it into a yes or no for each point.
 */
export type Mode = "both" | "one" | "none"

/**
 * Takes a param only if it equals one of the allowed words exactly. Otherwise the first entry
 * wins, so the order of `allowed` sets the default, and the list must not be empty.
 */
export const pick = <T extends string>(props: SceneInput, key: string, allowed: readonly T[]): T =>
  allowed.find(one => one === txt(props, key)) ?? allowed[0]

export const kindOf = (props: SceneInput) => pick<ItemKind>(props, "item", ["tree", "lamp", "flag"])

/** So many gaps fit into the length. */
export const gapsOf = (length: number, step: number, least: number) => clamp(Math.round(length / step), least, 12)

/** The n + 1 points that lie evenly from a to b. */
export const spots = (a: number, b: number, n: number) => Array.from({ length: n + 1 }, (_, i) => mix(a, b, i / n))

/**
 * Decides for point i of the n + 1 points from `spots`. With n = 4, "both" plants 0 to 4 (five),
 * "one" drops the last point (four), and "none" drops point 0 as well (three). It does no range
 * check: under "both" it says yes to any i.
 */
export const planted = (i: number, n: number, mode: Mode) => mode === "both" || (i < n && (mode === "one" || i > 0))

/** The scene's clock with its beats: each comes with its cue, but not before `from`. */
export function beats(props: SceneInput, fill: (text: string) => string = text => text) {
  const scene = cues(props)
  // `fill` runs on the param's text before the lookup, so a cue with placeholders is searched for
  // in its final wording. `from` is only a lower bound: a cue found at 2 with `from` 3.5 gives
  // 3.5, while one at 5 stays at 5.
  const beat = (key: string, fallback: number, from = 0) => Math.max(from, scene.at(fill(txt(props, key)), fallback))
  // `beat` and `P` come after the spread, so they would win over fields of the same name in the
  // scene's clock.
  return { ...scene, beat, P: pal(props) }
}

// The park

type ParkSceneProps = {
  input: SceneInput
  /**
   * Drives the drift of the clouds and the entry of the chip, whose easing gets the value 1 at t =
   * 0.4.
   */
  t: number
  chip?: string
  chipColor?: string
  /**
   * When left out, undefined is passed on and Park's own default of 560 applies.
   */
  horizon?: number
  /** The camera's transform. Chip and `front` stay where they are. */
  view?: string
  front?: ReactNode
  children: ReactNode
}

/** The root of every scene. */
export function ParkScene({ input, t, chip, chipColor, horizon, view, front, children }: ParkSceneProps) {
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg}>
      <Svg>
        <g transform={view}>
          <Park P={P} t={t} horizon={horizon} />
          {children}
        </g>
        {front}
        {chip && <Tag text={chip} color={chipColor ?? P.c} P={P} p={sm(t / 0.4)} />}
      </Svg>
    </Stage>
  )
}

/** The label in the corner, on a ground that hides the clouds. */
function Tag({ text, color, P, p }: { text: string; color: string; P: Pal; p: number }) {
  // An estimate, not a measurement: 38 units for each character plus 64 of padding, so five
  // characters give 254. Spreading the string counts code points, so a character stored as a
  // surrogate pair counts once.
  const width = 38 * [...text].length + 64
  return (
    <g opacity={p} transform={`translate(${100 - 30 * (1 - p)} 44)`}>
      <rect x={4} y={6} width={width} height={66} rx={33} fill={P.text} opacity={0.08} />
      <rect width={width} height={66} rx={33} fill={haloOf(P)} stroke={color} strokeWidth={3} />
      <Label x={width / 2} y={45} size={36} weight={800} spacing={2} anchor="middle" color={color}>
        {text}
      </Label>
    </g>
  )
}

/**
 * The place in this list also sets the speed: the clouds move 6, 9, 12 and 15 units per unit of t,
 * so reordering changes the motion. Positions wrap at 2320 and are shifted by -200, so a cloud
 * jumps from 2120 back to -200. It reaches at most 110 to either side, so the jump happens outside
 * the 1920 units that the hills span.
 */
const CLOUDS = [
  { x: 260, y: 130, s: 0.8 },
  { x: 980, y: 84, s: 0.6 },
  { x: 1500, y: 210, s: 1 },
  { x: 2050, y: 120, s: 0.7 },
]

/**
 * Built once when the module loads, so the meadow does not change from frame to frame. The pure
 * mark lets a bundler drop it when unused.
 */
const TUFTS = /* @__PURE__ */ (() => {
  // The four values of a tuft are drawn in the order x, y, s, k from one generator. An added or
  // moved call would shift every tuft after it.
  const r = seeded(31)
  return Array.from({ length: 90 }, () => ({ x: W * r(), y: mix(570, H, r()), s: 14 + 12 * r(), k: r() }))
})()

/**
 * Paints from back to front: sky, clouds, far hills, near hills, grass, tufts. Tufts less than
 * about 8 units below the horizon are left out, so a lower horizon thins them. A higher one adds
 * none, as they start at 570.
 */
function Park({ P, t, horizon = 560 }: { P: Pal; t: number; horizon?: number }) {
  // Both hill shapes reach 10 units below the horizon. The grass is painted later and covers that
  // strip, so no seam shows between them.
  const far = `M0 ${horizon - 70}C260 ${horizon - 170} 520 ${horizon - 40} 820 ${horizon - 110}S1380 ${horizon - 180} 1600 ${horizon - 90}S1860 ${horizon - 60} 1920 ${horizon - 100}V${horizon + 10}H0Z`
  const near = `M0 ${horizon - 20}C300 ${horizon - 80} 640 ${horizon - 10} 980 ${horizon - 60}S1500 ${horizon - 30} 1920 ${horizon - 50}V${horizon + 10}H0Z`
  return (
    <>
      <linearGradient id="tp-sky" x2="0" y2="1">
        <stop stopColor={blend(P.bg, P.c, 0.34)} />
        <stop offset={0.55} stopColor={P.bg} />
      </linearGradient>
      <linearGradient id="tp-grass" x2="0" y2="1">
        <stop stopColor={GRASS} />
        <stop offset={1} stopColor={MEADOW} />
      </linearGradient>
      <rect width={W} height={H} fill="url(#tp-sky)" />
      {CLOUDS.map(({ x, y, s }, i) => (
        <g
          key={i}
          transform={`translate(${((x + t * (6 + 3 * i)) % 2320) - 200} ${y}) scale(${s})`}
          fill="#ffffff"
          opacity={0.85}
        >
          <ellipse rx={110} ry={34} />
          <circle cx={-38} cy={-18} r={40} />
          <circle cx={28} cy={-30} r={52} />
          <circle cx={78} cy={-6} r={32} />
        </g>
      ))}
      <path d={far} fill={blend(GRASS, P.bg, 0.45)} />
      <path d={near} fill={blend(MEADOW, P.bg, 0.3)} />
      <rect y={horizon} width={W} height={Math.max(0, H - horizon)} fill="url(#tp-grass)" />
      {TUFTS.filter(({ y }) => y > horizon + 8).map(({ x, y, s, k }, i) =>
        k > 0.9 ? (
          <g key={i} transform={`translate(${x} ${y})`}>
            <circle r={0.45 * s} fill={k > 0.95 ? "#ffffff" : "#ffd84a"} />
            <circle r={0.18 * s} fill={k > 0.95 ? "#ffd84a" : "#f08a24"} />
          </g>
        ) : (
          <path
            key={i}
            d="M-.5 0Q-.3 -1 -.1 -1.3M0 0Q.1 -1.1 .4 -1.4M.4 0Q.6 -.7 .9 -1"
            transform={`translate(${x} ${y}) scale(${s})`}
            {...stroked("#3d6b3c", 2 / s)}
            opacity={0.4}
          />
        ),
      )}
    </>
  )
}

// What is planted

type ItemProps = {
  /** The middle of its foot. */
  x: number
  y: number
  /**
   * Full height in scene units. Body is drawn one unit high and scaled by this, and the shadow,
   * glow and empty place are sized from it too.
   */
  h: number
  P: Pal
  kind?: ItemKind
  /**
   * From 0, where nothing is planted yet, to 1, fully grown.
   */
  grow?: number
  /** How clearly the empty place shows. */
  ghost?: number
  /**
   * An angle in radians that goes into a sine. The item tilts by at most 1.6 degrees, and a flag's
   * cloth waves at twice the rate.
   */
  sway?: number
  /** How strongly it is lit. */
  hi?: number
}

export function Item({ x, y, h, P, kind = "tree", grow = 1, ghost = 0, sway = 0, hi = 0 }: ItemProps) {
  const g = clamp(grow)
  // Zero growth skips the easing, so an unplanted item has a size of exactly 0.
  const s = g > 0 ? back(g) : 0
  // True as soon as there is something to see, not only at full size. It keeps shadow, glow and
  // body from being drawn at a scale of almost nothing.
  const isGrown = s > 0.001
  // The outline fades as the item grows: at g = 0.3 it shows at 0.7. The stronger of this and
  // `ghost` counts. Before growth begins only `ghost` matters, so an item with both at 0 draws
  // nothing.
  const empty = Math.max(ghost, isGrown && g < 1 ? 1 - g : 0)
  return (
    <>
      {empty > 0 && <EmptyPlace x={x} y={y} h={h} P={P} kind={kind} opacity={empty} />}
      {isGrown && <ellipse cx={x} cy={y + 4} rx={0.2 * h * s} ry={0.05 * h * s} fill={P.text} opacity={0.16} />}
      {isGrown && hi > 0 && (
        <ellipse
          cx={x}
          cy={y - 0.5 * h}
          rx={0.42 * h}
          ry={0.62 * h}
          fill={rgba(P.c, 0.16)}
          stroke={P.c}
          strokeWidth={4}
          opacity={hi}
        />
      )}
      {isGrown && (
        <g transform={`translate(${x} ${y}) rotate(${1.6 * Math.sin(sway)}) scale(${h * s})`}>
          <Body kind={kind} P={P} sway={sway} />
        </g>
      )}
    </>
  )
}

type EmptyPlaceProps = { x: number; y: number; h: number; P: Pal; kind: ItemKind; opacity: number }

/**
 * Drawn in scene units rather than inside Body's scaling, so the dashes keep their width at any
 * height. For a tree with h = 200 the circle sits 120 above the foot with radius 54. Lamp and flag
 * share the outline of a post.
 */
function EmptyPlace({ x, y, h, P, kind, opacity }: EmptyPlaceProps) {
  const line = { ...stroked(rgba(P.text, 0.55), 4), strokeDasharray: "12 10" }
  return (
    <g opacity={opacity}>
      <ellipse cx={x} cy={y + 4} rx={0.16 * h} ry={0.045 * h} fill={rgba(P.text, 0.12)} />
      {kind === "tree" ? (
        <circle cx={x} cy={y - 0.6 * h} r={0.27 * h} {...line} />
      ) : (
        <rect x={x - 0.03 * h} y={y - 0.9 * h} width={0.06 * h} height={0.9 * h} {...line} />
      )}
    </g>
  )
}

/** One unit high, its foot at the origin. */
function Body({ kind, P, sway }: { kind: ItemKind; P: Pal; sway: number }) {
  if (kind === "lamp") {
    const grey = (share: number) => blend(P.text, "#556070", share)
    return (
      <>
        <rect x={-0.025} y={-0.86} width={0.05} height={0.86} rx={0.02} fill={grey(0.3)} />
        <path d="M-.02 -.86Q0 -1 .16 -.95" {...stroked(grey(0.3), 0.04)} />
        <path d="M.08 -.95H.24L.21 -.88H.11Z" fill={grey(0.2)} />
        <ellipse cx={0.16} cy={-0.86} rx={0.05} ry={0.028} fill="#ffe27a" />
        <rect x={-0.07} y={-0.04} width={0.14} height={0.05} rx={0.02} fill={grey(0.4)} />
      </>
    )
  }
  if (kind === "flag") {
    // Heights of the control points of the cloth's upper and lower edge. They move by 0.02 and out
    // of step, so the cloth ripples while its corners stay put. The upper stays at least 0.81 and
    // the lower at most 0.73, so they never cross.
    const [upper, lower] = [0.83 + 0.02 * Math.sin(2 * sway), 0.71 + 0.02 * Math.sin(2 * sway + 1)]
    return (
      <>
        <rect x={-0.018} y={-0.9} width={0.036} height={0.9} rx={0.015} fill={blend(P.text, "#7a5a3a", 0.4)} />
        <path d={`M.018 -.88Q.2 ${-upper} .34 -.78Q.2 ${-lower} .018 -.62Z`} fill={P.t} />
        <circle cy={-0.91} r={0.03} fill="#ffd84a" />
      </>
    )
  }
  // Any other kind ends here as a tree. The crown's shade and highlight are both mixed from `P.t`,
  // so one colour param changes the whole crown.
  return (
    <>
      <path d="M-.05 0L-.035 -.5H.035L.05 0Z" fill="#8a5a33" />
      <path d="M0 -.38L.1 -.5" {...stroked("#8a5a33", 0.03)} />
      <g fill={blend(P.t, "#123018", 0.35)}>
        <circle cx={-0.13} cy={-0.56} r={0.19} />
        <circle cx={0.14} cy={-0.58} r={0.18} />
      </g>
      <g fill={P.t}>
        <circle cy={-0.74} r={0.24} />
        <circle cx={-0.12} cy={-0.6} r={0.16} />
        <circle cx={0.13} cy={-0.62} r={0.15} />
      </g>
      <circle cx={-0.07} cy={-0.82} r={0.09} fill={blend(P.t, "#ffffff", 0.35)} opacity={0.75} />
    </>
  )
}

// The road

type StretchProps = { x1: number; x2: number; y: number; P: Pal; p?: number; thick?: number }

export function Road({ x1, x2, y, P, p = 1, thick = 56 }: StretchProps) {
  if (p <= 0) return null
  const end = mix(x1, x2, out3(p))
  // The road runs 30 units past its end points, so the first and last item stand on it and not at
  // its rim. Shadow and road share this shape and differ only in y.
  const shape = { x: x1 - 30, width: end - x1 + 60, height: thick, rx: thick / 2 }
  return (
    <>
      <rect {...shape} y={y - thick / 2 + 6} fill={P.text} opacity={0.08} />
      <rect {...shape} y={y - thick / 2} fill={PATH} stroke={EDGE} strokeWidth={4} />
      <path d={`M${x1 - 10} ${y + 2}H${end + 10}`} {...stroked(EDGE, 3)} strokeDasharray="4 22" opacity={0.8} />
    </>
  )
}

/** A gap between two points of the road, with its number. */
export function GapBand({
  x1,
  x2,
  y,
  P,
  p = 1,
  thick = 56,
  n,
  badgeP = p,
}: StretchProps & { n: number; badgeP?: number }) {
  // This hides the number too, even if `badgeP` is already above 0.
  if (p <= 0) return null
  const height = thick - 16
  // The band keeps 14 units clear of both points. For a gap from 300 to 630 it grows from 314 to
  // 616, with the number at 465. In a gap under 28 wide the end would lie left of the start, hence
  // the floor of 0 on the width.
  const end = mix(x1 + 14, x2 - 14, out3(p))
  return (
    <>
      <rect
        x={x1 + 14}
        y={y - height / 2}
        width={Math.max(0, end - x1 - 14)}
        height={height}
        rx={height / 2}
        fill={rgba(P.g, 0.45)}
        stroke={P.g}
        strokeWidth={3}
      />
      <Badge x={(x1 + x2) / 2} y={y} n={n} color={P.g} p={badgeP} r={26} />
    </>
  )
}

type RulerProps = { x1: number; x2: number; y: number; n: number; step: number; unit: string; P: Pal; p: number }

/**
 * Draws n + 1 marks, labelled with multiples of `step`: n = 4 and step 5 give 0, 5, 10, 15, 20. It
 * needs n of at least 1 because `spots` divides by n, and different ends because x serves as the
 * key.
 */
export function Ruler({ x1, x2, y, n, step, unit, P, p }: RulerProps) {
  const size = n > 8 ? 28 : 34
  // The marks appear from left to right: mark i starts once p passes i / (n + 2). With n = 4 the
  // last one starts at p = 2/3 and its easing gets the value 1 at 5/6, so the ruler is complete
  // before p ends.
  return spots(x1, x2, n).map((x, i) => (
    <g key={x} opacity={sm(p * (n + 2) - i)}>
      <path d={`M${x} ${y - 14}V${y + 12}`} {...stroked(rgba(P.text, 0.55), 4)} />
      <Label x={x} y={y + 12 + 1.15 * size} size={size} weight={700} anchor="middle" color={P.text}>
        {`${i * step}${unit}`}
      </Label>
    </g>
  ))
}

// Marks and cards

type MarkProps = { x: number; y: number; p: number; color: string }

/** Grows quickly from nothing. */
export const pop = (t: number, at: number) => (t <= at ? 0 : back((t - at) / 0.45))

/**
 * The opacity runs at twice the pace of p, so the badge is solid while it is still growing.
 */
export function Badge({ x, y, p, color, n, r }: MarkProps & { n: number; r: number }) {
  if (p <= 0) return null
  return (
    <g transform={`translate(${x} ${y}) scale(${back(p)})`} opacity={sm(2 * p)}>
      <circle r={r} fill={color} stroke="#ffffff" strokeWidth={4} />
      <Label x={0} y={0.37 * r} size={1.1 * r} weight={800} anchor="middle" spacing={0} color="#ffffff">
        {String(n)}
      </Label>
    </g>
  )
}

export function Ring({ x, y, p, color, rx, ry, width = 6 }: MarkProps & { rx: number; ry: number; width?: number }) {
  // Two half arcs that start at the top and run clockwise. A single arc cannot make the ring,
  // since SVG draws nothing when an arc's start and end coincide.
  const path = `M${x} ${y - ry}A${rx} ${ry} 0 0 1 ${x} ${y + ry}A${rx} ${ry} 0 0 1 ${x} ${y - ry}`
  return <path d={path} {...stroked(color, width)} {...drawn(p)} />
}

/**
 * Both strokes share p: the first takes the half up to 0.5, the second the rest. At p = 0.75 the
 * second is half drawn. `s` is half the width.
 */
export function Cross({ x, y, p, color, s }: MarkProps & { s: number }) {
  return (
    <>
      <path d={`M${x - s} ${y - s}l${2 * s} ${2 * s}`} {...stroked(color, 10)} {...drawn(2 * p)} />
      <path d={`M${x + s} ${y - s}l${-2 * s} ${2 * s}`} {...stroked(color, 10)} {...drawn(2 * p - 1)} />
    </>
  )
}

/**
 * Spans from x - s to x + s, as 0.7 and 1.3 add up to 2. With s = 20 it goes from (x - 20, y) down
 * to (x - 6, y + 16) and up to (x + 20, y - 18).
 */
export function Check({ x, y, p, color, s }: MarkProps & { s: number }) {
  return (
    <path d={`M${x - s} ${y}l${0.7 * s} ${0.8 * s}l${1.3 * s} ${-1.7 * s}`} {...stroked(color, 11)} {...drawn(p)} />
  )
}

type CardProps = {
  x: number
  y: number
  w: number
  h: number
  P: Pal
  p: number
  color: string
  fillA?: number
  stroke?: number
}

/**
 * x and y are the upper left corner, unlike in RuleCard, where x is the middle. The nearly opaque
 * ground comes first so that the park does not show through the thin tint above it.
 */
export function Card({ x, y, w, h, P, p, color, fillA = 0.1, stroke = 4 }: CardProps) {
  if (p <= 0) return null
  const shape = { x, y, width: w, height: h, rx: 26 }
  return (
    <g opacity={sm(p)} transform={`translate(0 ${16 * (1 - out3(p))})`}>
      <rect {...shape} fill={haloOf(P)} opacity={0.92} />
      <rect {...shape} fill={rgba(color, fillA)} stroke={color} strokeWidth={stroke} />
    </g>
  )
}

type RuleCardProps = {
  expr: string
  sub?: string
  /** The middle, and the upper edge. */
  x: number
  y: number
  size: number
  P: Pal
  p: number
  color?: string
}

/**
 * Adds 0.7 of the size as padding on each side, so at size 50 the card is 70 wider than the
 * formula.
 */
export const cardWidth = (expr: string, size: number) => layoutF(expr, size).width + 1.4 * size

/** A rule in words, and under it the same in numbers. */
export function RuleCard({ expr, sub, x, y, size, P, p, color = P.c }: RuleCardProps) {
  if (p <= 0) return null
  const small = Math.round(0.72 * size)
  // The wider of the two lines sets the width, and both get padding from the main size. At size 50
  // the small line is 36 and the card 123.6 high, or 85 without it.
  const w = Math.max(cardWidth(expr, size), sub ? layoutF(sub, small).width + 1.4 * size : 0)
  const h = sub ? 1.5 * size + 1.35 * small : 1.7 * size
  // `as const` keeps the type of `anchor` at the literal "middle" instead of widening it to
  // string. The two lines follow the card in turn: the first starts at p = 1/7, the second at 2/7,
  // and the second is done just as p reaches 1.
  const line = { x, P, anchor: "middle" } as const
  return (
    <>
      <Card x={x - w / 2} y={y} w={w} h={h} P={P} p={p} color={color} />
      <Formula {...line} expr={expr} y={y + 1.17 * size} size={size} p={clamp(1.4 * p - 0.2)} />
      {sub && <Formula {...line} expr={sub} y={y + 1.3 * size + 1.12 * small} size={small} p={clamp(1.4 * p - 0.4)} />}
    </>
  )
}
