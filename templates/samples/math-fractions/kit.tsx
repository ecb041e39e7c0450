// What both modules of the film share: the written fraction, the cake and its pieces, the children and small marks.
// Time, params, texts and marks come from the kit of all films of mathematics.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import {
  back,
  blend,
  drawn,
  fadeEdges,
  H,
  int,
  Label,
  out3,
  Stage,
  Svg,
  sm,
  stroked,
  txt,
  W,
} from "../math-circle-area/kit.tsx"

export const TAU = 2 * Math.PI

/** `take` is the colour of what is taken and of the numerator, `part` that of the equal parts and the denominator. */
export type Pal = Record<"bg" | "text" | "muted" | "take" | "part" | "ok" | "no", string>

export const pal = (props: SceneInput): Pal => ({
  bg: props.theme.background,
  text: props.theme.text,
  muted: props.theme.muted,
  take: props.theme.accent,
  part: txt(props, "partColor"),
  ok: "#7fe3a1",
  no: "#ff6b78",
})

/** A count that a picture can show. */
export const n2 = (props: SceneInput, key: string, lo = 1, hi = 12) => int(props, key, lo, hi)

/** Runs from 0 at second `a` to 1, a little too far on the way. */
export const pop = (t: number, a: number, d = 0.4) => (t <= a ? 0 : back((t - a) / d))

// The ground

type FrameProps = { input: SceneInput; t: number; dur: number; fade?: [into: number, out: number]; children: ReactNode }

/** The root of every scene. Scenes meet in cross-fades, so few fade by themselves. */
export function Frame({ input, t, dur, fade = [0, 0], children }: FrameProps) {
  const P = pal(input)
  return (
    <Stage input={input} color={P.text} bg={P.bg} ground={<Ground P={P} />} opacity={fadeEdges(t, dur, ...fade)}>
      {children}
    </Stage>
  )
}

/** A tablecloth with sugar sprinkles. */
function Ground({ P }: { P: Pal }) {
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
  glowNum?: number
  glowDen?: number
  numColor?: string
  denColor?: string
}

/** It is written as one says it: bar, denominator, numerator, each with its own progress. */
export function Frac({ x, y, size, num, den, P, barP = 1, ...rest }: FracProps) {
  const { numP = 1, denP = 1, glowNum = 0, glowDen = 0, numColor = P.take, denColor = P.part } = rest
  const texts = [String(num), String(den)]
  const digits = /^[\d?？]+$/.test(texts.join(""))
  const length = Math.max(...texts.map(text => [...text].length))
  const w = length * size * (digits ? 0.6 : 1) + 0.55 * size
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
export const evenCuts = (n: number, start = -TAU / 4) => Array.from({ length: n }, (_, i) => start + (i * TAU) / n)

const endOf = (cuts: number[], i: number) => cuts[i + 1] ?? cuts[0] + TAU
const middleOf = (cuts: number[], i: number) => (cuts[i] + endOf(cuts, i)) / 2

/** A point on the middle line of piece i, which has moved out by d. */
export function pieceAt(cuts: number[], i: number, cx: number, cy: number, r: number, d: number) {
  const middle = middleOf(cuts, i)
  return { x: cx + Math.cos(middle) * (r + d), y: cy + Math.sin(middle) * (r + d) }
}

export function sectorD(R: number, a0: number, a1: number): string {
  if (a1 - a0 >= TAU - 0.000001) return `M${R} 0A${R} ${R} 0 1 1 ${-R} 0A${R} ${R} 0 1 1 ${R} 0Z`
  const at = (a: number) => `${(R * Math.cos(a)).toFixed(3)} ${(R * Math.sin(a)).toFixed(3)}`
  return `M0 0L${at(a0)}A${R} ${R} 0 ${a1 - a0 > Math.PI ? 1 : 0} 1 ${at(a1)}Z`
}

export function CakeDefs() {
  return (
    <radialGradient id="ck-cream" cx="42%" cy="36%" r="70%">
      <stop offset="0%" stopColor="#ffffff" stopOpacity={0.9} />
      <stop offset="60%" stopColor="#fff3df" stopOpacity={0.5} />
      <stop offset="100%" stopColor="#eccb9d" stopOpacity={0.75} />
    </radialGradient>
  )
}

const SEEDS = ["-10 -6", "8 -10", "-14 12", "12 8", "0 22", "0 2"]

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

export function Cake({ R }: { R: number }) {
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
  shift?: (i: number) => [x: number, y: number]
  /** How dark the pieces become that nobody takes. */
  dim?: number
  seam?: number
}

export function CakePieces({ id, cx, cy, R, cuts, P, dim = 0, seam = 1, ...of }: CakePiecesProps) {
  const { pull = () => 0, take = () => 0, shift = () => [0, 0] } = of
  const isTaken = cuts.some((_, i) => take(i) > 0.01)
  // Two clipped edges that meet would show as a line before the knife has been there.
  const pieces = seam ? cuts : [cuts[0]]
  return pieces.map((from, i) => {
    const k = take(i)
    const path = sectorD(R, from, endOf(pieces, i))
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
export function Knife({ cx, cy, R, cuts, p, color, width = 5 }: KnifeProps) {
  return cuts.map((angle, i) => {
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

export function Kid({ x, y, s = 1, hair, shirt, smile = 0, girl = false, bob = 0 }: KidProps) {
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

export function Check({ x, y, s, p, color }: MarkProps) {
  const path = `M${x - 0.42 * s} ${y + 0.04 * s}l${0.3 * s} ${0.3 * s}l${0.54 * s} ${-0.66 * s}`
  return <path d={path} {...stroked(color, Math.max(6, 0.14 * s))} {...drawn(p)} />
}

export function Cross({ x, y, s, p, color }: MarkProps) {
  const [a, width] = [0.38 * s, Math.max(6, 0.14 * s)]
  return (
    <>
      <path d={`M${x - a} ${y - a}l${2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p)} />
      <path d={`M${x + a} ${y - a}l${-2 * a} ${2 * a}`} {...stroked(color, width)} {...drawn(2 * p - 1)} />
    </>
  )
}

type BadgeProps = { x: number; y: number; n: number; p: number; color: string; P: Pal; r?: number }

export function Badge({ x, y, n, p, color, P, r = 36 }: BadgeProps) {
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
