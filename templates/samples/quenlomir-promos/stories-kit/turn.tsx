// A page that is lifted at its lower right corner and laid over to the left.
import { clamp, easeInOut, lerp } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { at, FULL, f1, H, mix, type Pal, type Point, VIEW, W } from "./tools.tsx"

/**
 * Clockwise on the screen from the top left; curl walks them as a closed ring.
 */
const CORNERS: Point[] = [
  [0, 0],
  [W, 0],
  [W, H],
  [0, H],
]

/** The corner has gone to `Cp`; the page folds on the line through `M` with the normal `n`. */
export function curl(p: number) {
  // Eased here, so callers pass plain linear progress; outside 0 to 1 it is held at the ends.
  const u = easeInOut(clamp(p))
  // The sine lifts the corner off its straight way, most at half: u = 0.5 gives (-192, 594)
  // instead of (-192, 864).
  const Cp: Point = [lerp(W, -1.2 * W, u), lerp(H, 0.6 * H, u) - Math.sin(Math.PI * u) * 0.25 * H]
  const M: Point = [(W + Cp[0]) / 2, (H + Cp[1]) / 2]
  const length = Math.hypot(W - Cp[0], H - Cp[1]) || 1
  const n: Point = [(W - Cp[0]) / length, (H - Cp[1]) / length]
  const side = ([x, y]: Point) => (x - M[0]) * n[0] + (y - M[1]) * n[1]
  // Cuts the page along the fold: kept corners stay, and an edge whose ends lie on different sides
  // adds its crossing. With distances -10 and 30 the crossing is a quarter of the way along.
  const part = (isKept: (distance: number) => boolean): Point[] =>
    CORNERS.flatMap((a, i) => {
      const b = CORNERS[(i + 1) % CORNERS.length]
      const [from, to] = [side(a), side(b)]
      // Equal distances divide by zero here, but then both ends are on one side and t goes unused.
      const t = from / (from - to)
      const crossing: Point[] = isKept(from) === isKept(to) ? [] : [[lerp(a[0], b[0], t), lerp(a[1], b[1], t)]]
      return isKept(from) ? [a, ...crossing] : crossing
    })
  const mirrored = (q: Point): Point => [q[0] - 2 * side(q) * n[0], q[1] - 2 * side(q) * n[1]]
  // The two tests are exact opposites, so the parts meet without gap or overlap before the flap is
  // mirrored.
  return { A: part(distance => distance <= 0), flap: part(distance => distance > 0).map(mirrored), M, n, Cp, u }
}

type PageTurnProps = { p: number; under: ReactNode; over: ReactNode; pal: Pal; id: string }

export function PageTurn({ p, under, over, pal, id }: PageTurnProps) {
  const { A, flap, M, n, Cp, u } = curl(p)
  // Near the start the page returns whole, without clip, shade or flap.
  if (u <= 0.001) return over
  const outline = (points: Point[]) => points.map(at).join(" ")
  const clip = `polygon(${A.map(([x, y]) => `${f1(x)}px ${f1(y)}px`).join(",")})`
  const along = (from: Point, to: Point) => ({ x1: f1(from[0]), y1: f1(from[1]), x2: f1(to[0]), y2: f1(to[1]) })
  return (
    <>
      {under}
      {A.length > 2 && <div style={{ ...FULL, clipPath: clip }}>{over}</div>}
      <svg {...VIEW}>
        <defs>
          <linearGradient
            id={`${id}-shade`}
            gradientUnits="userSpaceOnUse"
            {...along(M, [M[0] - 260 * n[0], M[1] - 260 * n[1]])}
          >
            <stop offset={0} stopOpacity={0.5} />
            <stop offset={1} stopOpacity={0} />
          </linearGradient>
          <linearGradient id={`${id}-back`} gradientUnits="userSpaceOnUse" {...along(M, Cp)}>
            <stop offset={0} stopColor={mix(pal.paper, pal.mist, 0.55)} />
            <stop offset={0.35} stopColor={pal.paper} />
            <stop offset={1} stopColor={mix(pal.paper, pal.mist, 0.2)} />
          </linearGradient>
          <filter id={`${id}-lift`} x="-20%" y="-20%" width="140%" height="140%">
            <feDropShadow dx={-10} dy={8} stdDeviation={14} floodColor="#000000" floodOpacity={0.5} />
          </filter>
        </defs>
        {A.length > 2 && (
          <polygon points={outline(A)} fill={`url(#${id}-shade)`} opacity={0.6 * Math.sin(Math.PI * u)} />
        )}
        {flap.length > 2 && <polygon points={outline(flap)} fill={`url(#${id}-back)`} filter={`url(#${id}-lift)`} />}
      </svg>
    </>
  )
}
