// The night outside: moon, stars, hills, a lit house, and the line drawings of the three readings of one character.
import { noise2d, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { f1, f3, mix, path, pen, range } from "../film-kit/drawing.tsx"
import { Backdrop, type Colors, LIGHT, MOON, SILHOUETTE, WARM } from "./kit.tsx"

/** `k` has to be another for each moon of a frame. */
export function MoonDisc({ k, x, y, r, glow = 0.5 }: { k: string; x: number; y: number; r: number; glow?: number }) {
  // The stops are fractions of the halo's radius, which is 2.6 to 4.8 moon radii for a `glow` from
  // 0 to 1. At the default 0.5 it is 3.7 radii, so the brightest stop, at 0.25, lies at 0.925 of
  // the disc's radius, and what shows outside the disc is already fading.
  const halo = [0.25, 0.55, 1]
  const face = ["#fffbea", MOON, "#f3dfae"]
  // Offsets and radii count in moon radii, so the dark spots keep their place at any size: with
  // `r` 46 the larger one gets a radius of 9.2.
  const disc = (dx: number, dy: number, radius: number) => ({
    cx: f1(x + dx * r),
    cy: f1(y + dy * r),
    r: f1(radius * r),
  })
  return (
    <g>
      <radialGradient id={`${k}halo`}>
        {[0.5, 0.12, 0].map((opacity, i) => (
          <stop key={i} offset={halo[i]} stopColor={MOON} stopOpacity={opacity} />
        ))}
      </radialGradient>
      <radialGradient id={`${k}face`} cx={0.42} cy={0.4}>
        {face.map((color, i) => (
          <stop key={color} offset={[0, 0.8, 1][i]} stopColor={color} />
        ))}
      </radialGradient>
      <circle {...disc(0, 0, 2.6 + 2.2 * glow)} fill={`url(#${k}halo)`} opacity={f3(0.55 + 0.45 * glow)} />
      <circle {...disc(0, 0, 1)} fill={`url(#${k}face)`} />
      <g fill="#e9d5a2">
        <circle {...disc(-0.28, 0.12, 0.2)} opacity={0.35} />
        <circle {...disc(0.22, -0.25, 0.13)} opacity={0.3} />
      </g>
    </g>
  )
}

type StarsProps = { n: number; box: number[]; seed: string; frame: number; opacity?: number }

export function Stars({ n, box: [x0, y0, x1, y1], seed, frame, opacity = 1 }: StarsProps) {
  // The generator starts again at every render, so a star stays put because its five draws come in
  // a fixed order: x, y, radius, phase, speed. One more draw would move the stars after it, while
  // a larger `n` just adds stars at the end.
  const random = seeded(seed)
  const star = (i: number) => {
    const place = { cx: f1(mix(x0, x1, random())), cy: f1(mix(y0, y1, random())), r: f1(1.2 + 2.4 * random()) }
    const [phase, speed] = [6.28 * random(), 1.3 + random()]
    // The frame enters through this sine alone. `light` swings between 0 and 1 and the opacity
    // between 0.45 and 1, so a star dims without going out.
    const light = 0.5 + 0.5 * Math.sin((frame / 30) * speed + phase)
    return <circle key={i} {...place} opacity={f1(0.45 + 0.55 * light)} />
  }
  return (
    <g fill={LIGHT} opacity={f3(opacity)}>
      {range(n).map(star)}
    </g>
  )
}

type RidgeProps = {
  /** Each is [x, height, half of the width]. */
  peaks: number[][]
  base: number
  color: string
  opacity?: number
  seed: string
  x0?: number
  x1?: number
  filter?: string
}

export function Ridge({ peaks, base, color, opacity = 1, seed, x0 = -40, x1 = 1960, filter }: RidgeProps) {
  const noise = noise2d(seed)
  const heightAt = (x: number) => {
    // `u` is the distance from the summit as a share of the half width. A peak of 120 with a half
    // width of 300 is about 76 high at 150 from its middle. Past `u` = 1 the cosine turns
    // negative, and a negative number to the power 1.3 is NaN, hence the test.
    const summits = peaks.map(([at, height, reach]) => {
      const u = Math.abs(x - at) / reach
      return u < 1 ? height * Math.cos((u * Math.PI) / 2) ** 1.3 : 0
    })
    // The highest peak counts, not the sum, so overlapping hills don't pile up. The 0 gives flat
    // ground where no peak reaches, and the noise comes on top so that this ground is uneven too.
    return Math.max(0, ...summits) + 10 * noise(0.01 * x, 1) + 4 * noise(0.04 * x, 3)
  }
  // One point every 10 units with both ends included: -40 to 1960 gives 201 points. Heights below
  // 0 are cut, so the outline doesn't sink under `base`.
  const outline = range(Math.floor((x1 - x0) / 10) + 1).map(i => {
    const x = x0 + 10 * i
    return path`L${x} ${base - Math.max(0, heightAt(x))}`
  })
  // `slice(1)` drops the first L so that M takes its place. The shape is closed 400 below `base`,
  // which has to be out of sight or hidden by something else.
  const d = `M${outline.join(" ").slice(1)} ${path`L${x1} ${base + 400} L${x0} ${base + 400}`} Z`
  return <path d={d} fill={color} opacity={f3(opacity)} filter={filter} />
}

type HouseProps = { x: number; y: number; s?: number; lit?: number; k: string; frame?: number; smoke?: number }

/** `s` is its width; (x, y) is the middle of its ground line. */
export function House({ x, y, s = 120, lit = 1, k, frame = 0, smoke = 1 }: HouseProps) {
  const t = frame / 30
  // The ground is y = 0 and up is negative: with `s` 120 the wall's top is at -66 and the roof's
  // ridge at -106.8.
  const h = 0.55 * s
  const flicker = 0.9 + 0.1 * Math.sin(7.3 * t)
  // The eaves reach 0.66 of the width to each side while the wall ends at 0.5. They begin 2 units
  // below the wall's top, so no gap shows between the two.
  const roof = [
    path`M${-0.66 * s} ${2 - h} Q${-0.4 * s} ${-h - 0.068 * s} ${-0.3 * s} ${-h - 0.34 * s}`,
    path`H${0.3 * s} Q${0.4 * s} ${-h - 0.068 * s} ${0.66 * s} ${2 - h} Z`,
  ].join(" ")
  // Left and width are shares of the house's width, top and height shares of the wall's height.
  // The door's -0.62 plus 0.62 ends on the ground; the bar at 0.0975, 0.025 wide, has its middle
  // at 0.11, as the window has.
  const wall = (left: number, top: number, width: number, height: number) => ({
    x: f1(left * s),
    y: f1(top * h),
    width: f1(width * s),
    height: f1(height * h),
  })
  return (
    <g transform={path`translate(${x} ${y})`}>
      {lit > 0 && (
        <circle
          cx={f1(0.12 * s)}
          cy={f1(-0.45 * h)}
          r={f1(0.55 * s)}
          fill={WARM}
          opacity={f3(0.22 * lit * flicker)}
          filter={`url(#${k}glow)`}
        />
      )}
      <rect {...wall(-0.5, -1, 1, 1)} fill={SILHOUETTE} />
      <path d={roof} fill={SILHOUETTE} />
      <rect {...wall(-0.02, -0.72, 0.26, 0.38)} fill={WARM} opacity={f3(lit * flicker)} />
      <rect {...wall(0.0975, -0.72, 0.025, 0.38)} fill={SILHOUETTE} />
      <rect {...wall(-0.36, -0.62, 0.16, 0.62)} fill="#0b0f19" />
      {smoke > 0 && <Smoke k={k} t={t} s={s} chimney={-h - 0.34 * s} strength={smoke} />}
    </g>
  )
}

type SmokeProps = { k: string; t: number; s: number; chimney: number; strength: number }

function Smoke({ k, t, s, chimney, strength }: SmokeProps) {
  return (
    <g fill={LIGHT} filter={`url(#${k}soft)`}>
      {range(3).map(i => {
        // Each puff takes 4 seconds to rise, and the three are a third of a cycle apart: at `t` =
        // 2 they stand at 0.5, 0.83 and 0.17. Opacity falls to 0 at `q` = 1, so the jump back to
        // the chimney isn't seen.
        const q = (0.25 * t + i / 3) % 1
        const place = { cx: f1(s * (0.06 * Math.sin(5 * q + i) - 0.25)), cy: f1(chimney - 0.7 * s * q) }
        return <circle key={i} {...place} r={f1(s * (0.04 + 0.08 * q))} opacity={f1(0.22 * (1 - q) * strength)} />
      })}
    </g>
  )
}

export function Tree({ x, y, s = 90, seed = "tree" }: { x: number; y: number; s?: number; seed?: string }) {
  const random = seeded(seed)
  // Four draws for each ellipse, in this order, so another order gives another tree for the same
  // seed. The centres lie 0.55 to 0.95 of `s` above the ground, from the trunk's top upwards.
  const foliage = () => ({
    cx: f1((random() - 0.5) * 0.7 * s),
    cy: f1(-s * (0.55 + 0.4 * random())),
    rx: f1(s * (0.18 + 0.12 * random())),
    ry: f1(s * (0.13 + 0.08 * random())),
  })
  return (
    <g transform={path`translate(${x} ${y})`} fill={SILHOUETTE}>
      <path d={path`M-4 0 L-2 ${-0.55 * s} H3 L5 0 Z`} />
      {range(7).map(i => (
        <ellipse key={i} {...foliage()} />
      ))}
    </g>
  )
}

// ---- Line drawings ----

type SketchProps = { x: number; y: number; s?: number; color?: string }

function Sketch({ x, y, s = 1, color = LIGHT, width, children }: SketchProps & { width: number; children: ReactNode }) {
  // The pen sits on the group and is inherited, so a drawing states only what differs, such as a
  // fill or a thinner line. The scale thickens or thins the lines too.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(s)})`} {...pen(color, width)}>
      {children}
    </g>
  )
}

const STONE = "#0b1222"

export const Well = (place: SketchProps) => (
  <Sketch {...place} width={5}>
    <path d="M-110 40 V100 Q0 140 110 100 V40" fill={STONE} />
    <ellipse cy={40} rx={110} ry={34} fill={STONE} />
    <ellipse cy={40} rx={74} ry={20} fill="#03060c" strokeWidth={3} />
    <path d="M-130 -10 H130 L150 30 H-150 Z M-130 -10 V70 M130 -10 V70 M-150 30 V92 M150 30 V92" />
    <path d="M-56 -10 L-62 30 M56 -10 L62 30" />
    <path d="M-150 60 H150" opacity={0.7} />
  </Sketch>
)

/**
 * The faint pair of legs comes first so that the front pair is painted over it. The seat's front
 * edge is 200 wide and its back edge 140; the strings run from `v` to 0.78 of `v`, 70 to 54.6, to
 * follow that narrowing.
 */
export const Stool = (place: SketchProps) => (
  <Sketch {...place} width={6}>
    <path d="M-60 -76 L60 106 M60 -76 L-60 106" opacity={0.55} />
    <path d="M-90 -60 L90 90 M90 -60 L-90 90" />
    <path d="M-100 -62 H100 M-70 -78 H70" />
    <path d="M-100 -62 L-70 -78 M100 -62 L70 -78" strokeWidth={4} />
    <path d="M-76 92 H-104 M76 92 H104 M-46 108 H-74 M46 108 H74" />
    <g strokeWidth={2.5} opacity={0.7}>
      {[-70, -35, 0, 35, 70].map(v => (
        <path key={v} d={path`M${v} -62 L${0.78 * v} -78`} />
      ))}
    </g>
  </Sketch>
)

export const Bed = (place: SketchProps) => (
  <Sketch {...place} width={5}>
    <path d="M-140 10 V-70 H-110 V10" />
    <path d="M-104 10 C-108 -30 -96 -36 -62 -36 C-28 -36 -16 -30 -20 10" />
    <path d="M-20 10 C-18 -16 4 -26 40 -26 C80 -26 110 -24 130 -20 Q136 -14 136 10" />
    <path d="M-140 10 H140 V40 H-140 Z M-140 40 V90 M140 40 V90" />
  </Sketch>
)

type SkyProps = { k: string; c: Colors; frame: number; moon?: number[]; ridge?: boolean }

export function Sky({ k, c, frame, moon: [x, y, r] = [1640, 170, 46], ridge = true }: SkyProps) {
  const peaks = [
    [200, 120, 300],
    [900, 70, 300],
    [1600, 140, 320],
  ]
  // The `rough` filter is found by its id, so a `Defs` with the same `k` must be in the picture.
  // With `base` 1060 the closing edge falls at 1460, far below the frame.
  const far = { peaks, base: 1060, color: "#141d34", opacity: 0.9, seed: `${k}r`, filter: `url(#${k}rough)` }
  return (
    <>
      <Backdrop k={k} c={c} />
      <Stars n={60} box={[0, 0, 1920, 620]} seed={`${k}st`} frame={frame} opacity={0.6} />
      <MoonDisc k={`${k}mo`} x={x} y={y} r={r} />
      {ridge && <Ridge {...far} />}
    </>
  )
}
