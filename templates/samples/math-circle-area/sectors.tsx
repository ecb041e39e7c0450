// The circle's sectors: where each stands in the circle and in the figure that they are laid out to, and the pizza.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { fadeEdges, inOut, mix, out3, Paper, rgba, Stage, stroked } from "./kit.tsx"

export type Pal = Record<"bg" | "text" | "upper" | "lower" | "muted" | "grid", string>

/** The upper half of the circle and its edge have the work's accent, the lower half a colour of its own. */
export function pal({ theme, params }: SceneInput): Pal {
  const { background, text, accent, muted } = theme
  const lower = typeof params.lowerColor === "string" ? params.lowerColor : "#1f9bc0"
  return { bg: background, text, upper: accent, lower, muted, grid: rgba(muted, 0.12) }
}

type FrameProps = { input: SceneInput; fadeIn?: number; fadeOut?: number; children: ReactNode }

/** The squared paper stays through the whole film. */
export function Frame({ input, fadeIn = 0, fadeOut = 0, children }: FrameProps) {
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
export type Pose = { x: number; y: number; rot: number }

export const TAU = 2 * Math.PI

export const circlePose = (i: number, n: number, cx: number, cy: number): Pose => ({
  x: cx,
  y: cy,
  rot: -Math.PI + ((i + 0.5) * TAU) / n,
})

/** A piece's place in its row of the figure, counted from the left. */
export const placeInRow = (i: number, n: number) => (i < n / 2 ? i : n - 1 - i)

/** In the figure around `xc` whose upper arcs reach up to `top`. With a `gap`, the lower row has not yet closed up. */
export function rowPose(i: number, n: number, R: number, xc: number, top: number, gap = 0): Pose {
  const { chord, height, left } = rowBox(n, R, xc)
  const at = placeInRow(i, n)
  if (i < n / 2) return { x: left + (at + 0.5) * chord, y: top + R, rot: -Math.PI / 2 }
  return { x: left + (at + 1) * chord, y: top + R - height + gap, rot: Math.PI / 2 }
}

/** Measures of the figure: a sector's chord, its height up to the chord, and the figure's left end. */
export function rowBox(n: number, R: number, xc: number) {
  const chord = 2 * R * Math.sin(Math.PI / n)
  return { chord, height: R * Math.cos(Math.PI / n), left: xc - (n / 2 + 0.5) * (chord / 2) }
}

/** On the way from one pose to the other, picked up by as much as `lift`. */
export function lerpPose(a: Pose, b: Pose, p: number, lift = 0): Pose {
  const q = inOut(p)
  return { x: mix(a.x, b.x, q), y: mix(a.y, b.y, q) - lift * Math.sin(Math.PI * q), rot: mix(a.rot, b.rot, q) }
}

/** Moved outwards along its middle line. */
export const pulled = ({ x, y, rot }: Pose, by: number): Pose => ({
  x: x + Math.cos(rot) * by,
  y: y + Math.sin(rot) * by,
  rot,
})

/** How far an arc rises above its chord, as a share of the radius. */
export const bump = (n: number) => 1 - Math.cos(Math.PI / n)

export const poseT = ({ x, y, rot }: Pose) =>
  `translate(${x.toFixed(2)} ${y.toFixed(2)}) rotate(${((rot * 360) / TAU).toFixed(3)})`

// Drawn with the tip at 0 and the middle line to the right

export function arcD(R: number, n: number): string {
  const [x, y] = [R * Math.cos(Math.PI / n), R * Math.sin(Math.PI / n)].map(v => v.toFixed(3))
  return `M${x} -${y}A${R} ${R} 0 0 1 ${x} ${y}`
}

export const sectorD = (R: number, n: number) => `${arcD(R, n)}L0 0Z`

type PiecesProps = {
  n: number
  R: number
  poses: readonly Pose[]
  c: Pal
  /** How visible the cuts between the pieces are. */
  seam?: number
  arc?: number
  opacity?: number
  strokeScale?: number
  fillAlpha?: number
}

export function Pieces({
  n,
  R,
  poses,
  c,
  seam = 1,
  arc = 1,
  opacity = 1,
  strokeScale = 1,
  fillAlpha = 1,
}: PiecesProps) {
  const [sector, rim] = [sectorD(R, n), arcD(R, n)]
  const seamWidth = clamp(16 / n, 0.6, 2.2) * strokeScale
  return (
    <g opacity={opacity}>
      {poses.map((pose, i) => {
        const color = i < n / 2 ? c.upper : c.lower
        const shade = placeInRow(i, n) % 2 ? 0.62 : 0.82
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

export function CutLines({ cx, cy, R, n, which, p, color, width = 3 }: CutLinesProps) {
  return (
    <g {...stroked(color, width)} opacity={0.95}>
      {which.map((k, place) => {
        const length = (R + 10) * out3(p * (which.length * 0.35 + 1) - place * 0.35)
        if (length <= 0) return null
        const a = -Math.PI + (k * TAU) / n
        return <line key={k} x1={cx} y1={cy} x2={cx + Math.cos(a) * length} y2={cy + Math.sin(a) * length} />
      })}
    </g>
  )
}

/** Stands once in each drawing that has a pizza. */
export function PizzaDefs() {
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

export function Pizza({ R, seed = 7 }: { R: number; seed?: number }) {
  const r = seeded(seed)
  const spot = (reach: number) => {
    const a = r() * TAU
    const d = Math.sqrt(r()) * reach * R
    return { x: Math.cos(a) * d, y: Math.sin(a) * d }
  }
  const slices: { x: number; y: number; s: number }[] = []
  for (let tries = 0; tries < 40 && slices.length < 11; tries++) {
    const at = spot(0.7)
    const isFree = slices.every(({ x, y }) => Math.hypot(x - at.x, y - at.y) > 0.24 * R)
    if (isFree) slices.push({ ...at, s: R * (0.085 + r() * 0.025) })
  }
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

type SlicesProps = { n: number; R: number; poses: readonly Pose[]; id: string; edge?: number }

/** Real pieces of one pizza: each carries what lay on it in the whole. */
export function Slices({ n, R, poses, id, edge = 1 }: SlicesProps) {
  const sector = sectorD(R, n)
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
