// The firefly. She is drawn with her head to the left and her lantern to the right.
import { clamp } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { type LT, toScreen } from "./landscape.tsx"
import { f1, mix, type Pal, type Point } from "./tools.tsx"

export type Hero = {
  /** In the bank layer. */
  p: Point
  /** Degrees by which her head is raised. */
  ang: number
  /** 0 sits, 1 flies. */
  fly: number
  /**
   * Multiplies the opacity of both halo discs: at 0 the halo is gone, while the bright core of the
   * lantern keeps an opacity of 0.6.
   */
  glow: number
  /**
   * Multiplied by the scale of the layer: 0.5 in a layer scaled by 2 draws her at 1.
   */
  scale: number
  /** Turned round, so that she looks to the right. */
  right?: boolean
}

/**
 * "line" leaves head and body unfilled with an edge in the paper colour, "paper" draws her a tenth
 * larger, and "ink" takes neither branch.
 */
export type Manner = "ink" | "line" | "paper"

/**
 * Render this with the same `id` in the same document as the `Bug` that uses it, since her halo is
 * filled from `<id>-ffhalo`. Pictures that differ in palette need different ids, or both would
 * take the first gradient found.
 */
export function HaloDefs({ id, pal }: { id: string; pal: Pal }) {
  // Pairs of offset and opacity, from the centre outwards. The offset is also the React key, so no
  // two may be equal.
  const stops = [
    [0, 0.95],
    [0.25, 0.5],
    [0.6, 0.14],
    [1, 0],
  ]
  return (
    <defs>
      <radialGradient id={`${id}-ffhalo`}>
        {stops.map(([offset, opacity]) => (
          <stop key={offset} offset={offset} stopColor={pal.glow} stopOpacity={opacity} />
        ))}
      </radialGradient>
    </defs>
  )
}

type BugProps = { h: Hero; L: LT; pal: Pal; id: string; style: Manner }

/**
 * Moves to her point on the screen, then draws the two halo discs first, so that they lie beneath
 * the body. They stay outside the mirrored and scaled group because their radius follows `halo`,
 * not `size`.
 */
export function Bug({ h, L, pal, id, style }: BugProps) {
  const { ink, paper, glow, mist } = pal
  const [sx, sy] = toScreen(L, h.p)
  const s = L.s * h.scale
  // The beat follows the way she makes, so she beats her wings as fast in a slow replay.
  const flap = h.fly > 0 ? Math.sin(0.05 * h.p[0] + 0.03 * h.p[1]) : 0
  // Degrees for the two wings. At rest they are -22 and -8. In full flight the first swings
  // between -66 (flap 1) and -14 (flap -1), the second between -42 and 2.
  const wings = [-22 - h.fly * (18 + 26 * flap), -8 - h.fly * (12 + 22 * flap)]
  const isLine = style === "line"
  const lit = mix(glow, paper, 0.3)
  const body = isLine ? "none" : mix(ink, mist, 0.34)
  const edge = isLine ? paper : mix(paper, mist, 0.4)

  // A close-up enlarges the light by only a part, or it would flood the frame.
  const halo = s <= 1 ? s : 1 + 0.3 * (s - 1)
  // Degrees to radians, 57.3 being about 180 / π, as `Math.cos` and `Math.sin` need them.
  const turn = h.ang / 57.3
  const [gx, gy] = [1.5 * s * Math.cos(turn), 1.5 * s * Math.sin(turn)]
  // At a scale of 2, `halo` is 1.3, so the disc of 150 gets a radius of 195 and not 300.
  const disc = (radius: number, opacity: number) => (
    <circle cx={f1(gx)} cy={f1(gy)} r={f1(radius * halo)} fill={`url(#${id}-ffhalo)`} opacity={opacity * h.glow} />
  )
  const size = s * (style === "paper" ? 1.1 : 1)
  const stroke = (d: string, colour: string, width: number, opacity = 1): ReactNode => (
    <path d={d} fill="none" stroke={colour} strokeWidth={width} strokeLinecap="round" opacity={opacity} />
  )
  // Both wings turn about (-12, -6), where they join the back, so a new angle beats the wing
  // without loosening it from the body.
  const hindWing = (
    cx: number,
    cy: number,
    rx: number,
    ry: number,
    angle: number,
    fill: number,
    line: [number, number],
  ) => (
    <ellipse
      {...{ cx, cy, rx, ry }}
      transform={`rotate(${f1(angle)} -12 -6)`}
      fill={paper}
      fillOpacity={fill}
      stroke={edge}
      strokeWidth={line[0]}
      strokeOpacity={line[1]}
    />
  )
  // The rotation is applied inside the mirroring, so a positive `ang` raises her head whichever
  // way she looks.
  return (
    <g transform={`translate(${f1(sx)} ${f1(sy)})`}>
      {disc(150, 0.3)}
      {disc(46, 0.85)}
      <g transform={`scale(${((h.right ? -1 : 1) * size).toFixed(3)} ${size.toFixed(3)}) rotate(${f1(h.ang)})`}>
        {h.fly > 0 && (
          <g opacity={clamp(1.5 * h.fly)}>
            {hindWing(-4, -11, 13, 4.4, wings[0], 0.2, [0.6, 0.65])}
            {hindWing(-5, -10, 11, 3.8, wings[1], 0.14, [0.5, 0.55])}
          </g>
        )}
        <ellipse cx={2} cy={0} rx={8.6} ry={6} fill={lit} />
        <ellipse cx={3} cy={-0.6} rx={5} ry={3.3} fill={mix(glow, "#ffffff", 0.55)} opacity={0.6 + 0.4 * h.glow} />
        {stroke("M-2.5 -5.2Q-0.9 0 -2.5 5.2M2.2 -5.8Q4 0 2.2 5.8", mix(glow, ink, 0.4), 0.7, 0.45)}
        {stroke("M-15 2.4Q-9 5.4 -2.5 3.8", glow, 0.9, 0.28 * h.glow)}
        {h.fly < 0.5 && stroke("M-15 3L-18 8.6M-11 3.6L-11.8 9.6M-7 3.4L-4.8 9", edge, 0.75)}
        <path
          d="M-16.5 -3.5C-13 -10.5 -2.5 -11 2.5 -5.5C-2.5 -1.6 -11 -0.8 -16.5 -3.5Z"
          transform={`rotate(${f1(-22 * h.fly)} -15 -4)`}
          fill={body}
          stroke={edge}
          strokeWidth={0.8}
        />
        <ellipse
          cx={-17.5}
          cy={-2.6}
          rx={5.2}
          ry={4}
          fill={isLine ? "none" : mix(ink, mist, 0.22)}
          stroke={edge}
          strokeWidth={0.8}
        />
        <circle cx={-22.2} cy={-0.6} r={3.1} fill={body} stroke={edge} strokeWidth={0.8} />
        <circle cx={-23.3} cy={-1.3} r={1.15} fill={paper} />
        <circle cx={-23.6} cy={-1.4} r={0.5} fill={ink} />
        {stroke("M-22.8 -3.2Q-27.3 -11.7 -33.8 -13.2M-21.6 -3.6Q-23.1 -12.6 -27.6 -16.4", edge, 0.8)}
      </g>
    </g>
  )
}
