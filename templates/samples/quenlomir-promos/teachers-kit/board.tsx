// The chalkboard: its clock in beats, its colours, strokes and writing that draw themselves, and the eraser.
import { clamp, ease, easeInOut, lerp, noise2d, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"

/** The width of one line of written text. */
declare function textW(text: string, size: number, weight?: number): number
/** The face of chalk writing; none stands for the film's own font. */
declare const CHALK_FACE: string | undefined
/** Between the two formulas of a citation, and how far its closing mark stands off, in parts of the size. */
declare const QUOTE: { separator: string; gap: number }

export type P = readonly [x: number, y: number]

/** `paper`, `ink` and what is named after it belong to the handout; `card` to the dark cards; `screen` to the player. */
export type Pal = Record<
  "board" | "chalk" | "lime" | "muted" | "paper" | "ink" | "card" | "inkMuted" | "inkFaint" | "screen",
  string
>

/** `f` counts the chapter's frames, `total` is their number, and `id` gives a new element id at each call. */
export type Ctx = { f: number; c: Pal; sans: string; pre: string; total: number; id: () => string }

/** From back to front: paper and cards, what is written in chalk, crisp signs. */
export type Layers = { under?: ReactNode; chalk?: ReactNode; ui?: ReactNode }

export const W = 1920
export const H = 1080
export const FPS = 30
/** The frames of one beat: the music has 76 a minute. */
export const BEAT = (60 * FPS) / 76
export const MATH = '"Times New Roman", Times, "Noto Serif", serif'

/** The frame of a beat. */
export const B = (beat: number) => beat * BEAT

/** How far frame f is between two frames. */
export const KF = (f: number, a: number, b: number) => clamp((f - a) / Math.max(1, b - a))
/** How far frame f is between two beats. */
export const K = (f: number, a: number, b: number) => clamp((f - B(a)) / (B(b) - B(a)))
export const EK = (f: number, a: number, b: number) => ease(K(f, a, b))
export const IK = (f: number, a: number, b: number) => easeInOut(K(f, a, b))

/** Shoots a little past its end. */
export function backOut(t: number): number {
  const x = clamp(t) - 1
  return 1 + 2.35 * x ** 3 + 1.35 * x ** 2
}

export const shift = (x: number, y: number, digits = 2) => `translate(${x.toFixed(digits)} ${y.toFixed(digits)})`

// Strokes

/** The first part of a line, measured along it. */
export function partial(pts: readonly P[], p: number): P[] {
  if (p >= 1 || pts.length < 2) return [...pts]
  const lengths = pts.slice(1).map(([x, y], i) => Math.hypot(x - pts[i][0], y - pts[i][1]))
  let left = clamp(p) * lengths.reduce((sum, length) => sum + length, 0)
  if (left <= 0) return []
  const drawn = [pts[0]]
  for (const [i, length] of lengths.entries()) {
    const t = length ? Math.min(1, left / length) : 1
    drawn.push([lerp(pts[i][0], pts[i + 1][0], t), lerp(pts[i][1], pts[i + 1][1], t)])
    left -= length
    if (left <= 0) break
  }
  return drawn
}

export const pathOf = (pts: readonly P[]) => `M${pts.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}`

export const sample = (fn: (u: number) => P, n: number): P[] => Array.from({ length: n + 1 }, (_, i) => fn(i / n))

/** A line as a hand draws it. */
export function wob(x0: number, y0: number, x1: number, y1: number, seed: number, amp: number, n = 18): P[] {
  const noise = noise2d(`stroke-${seed}`)
  const length = Math.hypot(x1 - x0, y1 - y0) || 1
  const across = [(y0 - y1) / length, (x1 - x0) / length]
  return sample(u => {
    const off = amp * noise(u * 2.6, 0)
    return [lerp(x0, x1, u) + off * across[0], lerp(y0, y1, u) + off * across[1]]
  }, n)
}

type Stroke = { pts: readonly P[]; p?: number; stroke: string; w: number; op?: number }

const lineOf = (pts: readonly P[], { stroke, w, op = 1 }: Stroke) => ({
  d: pathOf(pts),
  fill: "none",
  stroke,
  strokeWidth: w,
  strokeLinecap: "round" as const,
  strokeLinejoin: "round" as const,
  opacity: op,
})

export function Ln({ dash, ...line }: Stroke & { dash?: string }) {
  const drawn = partial(line.pts, line.p ?? 1)
  return drawn.length > 1 && <path {...lineOf(drawn, line)} strokeDasharray={dash} />
}

/** The arrowhead at the drawn end of a stroke. */
export function Head({ size, ...line }: Stroke & { size: number }) {
  const drawn = partial(line.pts, line.p ?? 1)
  if (drawn.length < 2 || (line.p ?? 1) < 0.92) return null
  const [x, y] = drawn.at(-1)!
  const from = drawn.at(-3) ?? drawn[0]
  const angle = Math.atan2(y - from[1], x - from[0])
  const barb = (turn: number): P => [x - size * Math.cos(angle + turn), y - size * Math.sin(angle + turn)]
  return <path {...lineOf([barb(-0.55), [x, y], barb(0.55)], line)} />
}

export function Arrow({ size, ...line }: Stroke & { size: number }) {
  return (
    <>
      <Ln {...line} />
      <Head {...line} size={size} />
    </>
  )
}

// Writing

type RevealProps = {
  ctx: Ctx
  x0: number
  y: number
  w: number
  size: number
  p: number
  tip?: string
  children: ReactNode
}

/** Uncovers a line from its left end, behind a dot of chalk. */
export function Reveal({ ctx, x0, y, w, size, p, tip, children }: RevealProps) {
  if (p <= 0) return null
  // A finished line is whole, however its width was measured.
  if (p >= 1) return children
  const id = ctx.id()
  return (
    <>
      <clipPath id={id}>
        <rect x={x0 - size} y={y - 1.15 * size} width={size + w * p} height={1.6 * size} />
      </clipPath>
      <g clipPath={`url(#${id})`}>{children}</g>
      {tip && <circle cx={x0 + w * p} cy={y - 0.3 * size} r={Math.max(1.6, 0.045 * size)} fill={tip} opacity={0.75} />}
    </>
  )
}

export type WriteProps = {
  ctx: Ctx
  x: number
  y: number
  text: string
  size: number
  p?: number
  fill: string
  family?: string
  weight?: number
  anchor?: "start" | "middle" | "end"
  op?: number
  ls?: number
}

export function Write({
  ctx,
  x,
  y,
  text,
  size,
  p = 1,
  fill,
  family,
  weight = 700,
  anchor,
  op = 1,
  ls = 0,
}: WriteProps) {
  if (p <= 0 || op <= 0) return null
  const w = textW(text, size, weight) + ls * [...text].length
  const x0 = x - w * (anchor === "middle" ? 0.5 : anchor === "end" ? 1 : 0)
  const font = { fontFamily: family ?? CHALK_FACE ?? ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
  return (
    <g opacity={op}>
      <Reveal ctx={ctx} x0={x0} y={y} w={w} size={size} p={p} tip={fill}>
        <text x={x0} y={y} fill={fill} {...font}>
          {text}
        </text>
      </Reveal>
    </g>
  )
}

type NoteProps = {
  ctx: Ctx
  x: number
  y: number
  size: number
  fill: string
  op: number
  anchor?: "middle" | "end"
  weight?: number
  ls?: number
  children: string
}

/** One plain line in the film's own font. */
export function Note({ ctx, x, y, size, fill, op, anchor, weight = 500, ls, children }: NoteProps) {
  if (op <= 0) return null
  const look = { fontFamily: ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
  return (
    <text x={x} y={y} fill={fill} opacity={op} textAnchor={anchor} {...look}>
      {children}
    </text>
  )
}

/** The spans of a formula. What is small is moved by `dy`, and the next span moves back. */
function XSpans({ size }: { size: number }) {
  const up = { fontStyle: "normal" }
  return (
    <>
      x<tspan {...up}> = </tspan>v
      <tspan {...up} fontSize={0.62 * size} dy={0.2 * size}>
        0
      </tspan>
      <tspan dy={-0.2 * size}>t</tspan>
    </>
  )
}

function YSpans({ size }: { size: number }) {
  const up = { fontStyle: "normal" }
  return (
    <>
      y<tspan {...up}> = ½</tspan>gt
      <tspan {...up} fontSize={0.62 * size} dy={-0.42 * size}>
        2
      </tspan>
    </>
  )
}

type FXProps = { x: number; y: number; size: number; fill: string; which: "x" | "y"; family?: string; op?: number }

/** How far a ball thrown sideways has flown, or how deep it has fallen. */
export function FX({ x, y, size, fill, which, family = MATH, op = 1 }: FXProps) {
  return (
    <text
      x={x}
      y={y}
      fontSize={size}
      fontFamily={family}
      fontStyle="italic"
      fill={fill}
      opacity={op}
      xmlSpace="preserve"
    >
      {which === "x" ? <XSpans size={size} /> : <YSpans size={size} />}
    </text>
  )
}

export function QuoteFX({
  x,
  y,
  size,
  fill,
  sans,
}: {
  x: number
  y: number
  size: number
  fill: string
  sans: string
}) {
  const math = { fontFamily: MATH, fontStyle: "italic" }
  return (
    <text x={x} y={y} fontSize={size} fontFamily={sans} fontWeight={600} fill={fill} xmlSpace="preserve">
      “
      <tspan {...math}>
        <XSpans size={size} />
      </tspan>
      {QUOTE.separator}
      <tspan {...math}>
        <YSpans size={size} />
      </tspan>
      <tspan dx={QUOTE.gap * size} dy={0.42 * size}>
        ”
      </tspan>
    </text>
  )
}

// The board

const table = <T,>(seed: string, length: number, entry: (r: () => number, i: number) => T): T[] => {
  const r = seeded(seed)
  return Array.from({ length }, (_, i) => entry(r, i))
}

export const SMUDGES = /* @__PURE__ */ table("smudges", 11, r => ({
  x: W * r(),
  y: H * r(),
  rx: 220 + 300 * r(),
  ry: 60 + 110 * r(),
  o: 0.018 + 0.026 * r(),
  r: -24 + 30 * r(),
}))

export const SPECKS = /* @__PURE__ */ table("specks", 90, r => ({
  x: W * r(),
  y: H * r(),
  r: 0.7 + 1.5 * r() ** 2,
  o: 0.05 + 0.13 * r(),
}))

/** Up and down across the board, as the eraser went. */
export const SMEARS = /* @__PURE__ */ table("smears", 44, (r, i) => ({
  cx: 45 * i,
  cy: 540 + 300 * Math.sin((i / 43) * Math.PI * 4.2),
  rx: 210 + 70 * r(),
  ry: 230 + 70 * r(),
  o: 0.016 + 0.014 * r(),
}))

const ALL = { x: 0, y: 0, width: W, height: H }

/** The wavy edge behind the eraser: everything left of it is gone. */
export function wipedPath(wipeX: number): string {
  const edge = Array.from({ length: 29 }, (_, i) => {
    const y = 40 * i - 20
    return `${(wipeX - 36 + 26 * Math.sin(y / 83 + wipeX / 140)).toFixed(1)} ${y}`
  })
  return `M-20 -20L${edge.join("L")}L-20 1100Z`
}

export function Defs({ ctx: { c, pre }, wipeX }: { ctx: Ctx; wipeX?: number }) {
  return (
    <defs>
      <radialGradient id={`${pre}-glow`} cx="50%" cy="44%" r="62%">
        <stop offset="0" stopColor={c.chalk} stopOpacity={0.075} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${pre}-vig`} cx="50%" cy="50%" r="75%">
        <stop offset="0.55" stopColor="#000" stopOpacity={0} />
        <stop offset="1" stopColor="#000" stopOpacity={0.42} />
      </radialGradient>
      <radialGradient id={`${pre}-smudge`}>
        <stop offset="0" stopColor={c.chalk} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </radialGradient>
      <linearGradient id={`${pre}-smear`}>
        <stop offset="0" stopColor={c.chalk} stopOpacity={0} />
        <stop offset="0.15" stopColor={c.chalk} />
        <stop offset="0.85" stopColor={c.chalk} />
        <stop offset="1" stopColor={c.chalk} stopOpacity={0} />
      </linearGradient>
      <filter id={`${pre}-chalk`} filterUnits="userSpaceOnUse" {...ALL} colorInterpolationFilters="sRGB">
        <feTurbulence type="fractalNoise" baseFrequency={1.05} numOctaves={1} seed={11} result="noise" />
        <feColorMatrix in="noise" values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 -2.6 2.15" result="grain" />
        <feComposite in="SourceGraphic" in2="grain" operator="in" result="worn" />
        <feDisplacementMap in="worn" in2="noise" scale={2.4} xChannelSelector="R" yChannelSelector="G" />
      </filter>
      {wipeX !== undefined && (
        <>
          <linearGradient id={`${pre}-erasedG`} gradientUnits="userSpaceOnUse" x1={wipeX - 220} x2={wipeX - 30}>
            <stop offset="0" stopColor="#fff" />
            <stop offset="1" stopColor="#000" />
          </linearGradient>
          <mask id={`${pre}-erased`} maskUnits="userSpaceOnUse" {...ALL}>
            <rect {...ALL} fill={`url(#${pre}-erasedG)`} />
          </mask>
          <mask id={`${pre}-wipe`} maskUnits="userSpaceOnUse" {...ALL}>
            <rect {...ALL} fill="#fff" />
            <path d={wipedPath(wipeX)} fill="#000" />
          </mask>
        </>
      )}
    </defs>
  )
}

/** `push` brings the board's dust slowly nearer; `smearIn` is what is left of the last wipe. */
export function Board({ ctx, push, smearIn, wipeX }: { ctx: Ctx; push: number; smearIn: number; wipeX?: number }) {
  const { c, pre } = ctx
  const isWiping = wipeX !== undefined
  const smear = isWiping ? 1 : smearIn
  return (
    <>
      <rect {...ALL} fill={c.board} />
      <g transform={`translate(960 540) scale(${(1 + push).toFixed(5)}) translate(-960 -540)`}>
        <rect {...ALL} fill={`url(#${pre}-glow)`} />
        {SMUDGES.map(({ x, y, rx, ry, o, r }, i) => {
          const turned = `rotate(${r} ${x} ${y})`
          return (
            <ellipse
              key={i}
              cx={x}
              cy={y}
              rx={rx}
              ry={ry}
              opacity={o}
              fill={`url(#${pre}-smudge)`}
              transform={turned}
            />
          )
        })}
        {SPECKS.map(({ x, y, r, o }, i) => (
          <circle key={i} cx={x} cy={y} r={r} opacity={o} fill={c.chalk} />
        ))}
      </g>
      {smear > 0 && (
        <g opacity={smear} mask={isWiping ? `url(#${pre}-erased)` : undefined}>
          {SMEARS.map(({ cx, cy, rx, ry, o }, i) => (
            <ellipse key={i} cx={cx} cy={cy} rx={rx} ry={ry} opacity={o} fill={`url(#${pre}-smudge)`} />
          ))}
        </g>
      )}
      <rect {...ALL} fill={`url(#${pre}-vig)`} />
    </>
  )
}

export function Eraser({ x, q }: { x: number; q: number }) {
  const body = { x: -74, y: -160, width: 148, height: 320, rx: 18 }
  return (
    <g transform={`${shift(x, 540 + 300 * Math.sin(q * Math.PI * 4.2), 1)} rotate(-10)`}>
      <rect {...body} opacity={0.28} transform="translate(10 14)" />
      <rect {...body} fill="#2B3A33" />
      <rect {...body} width={44} rx={14} fill="#D9DBD3" />
      <rect x={-40} y={-160} width={10} height={320} fill="#B9BCB3" />
      <rect x={-6} y={-132} width={56} height={264} rx={12} fill="#22302A" />
    </g>
  )
}
