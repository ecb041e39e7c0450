// The landscape in paper-white lines on ink, traced one after another while `draw` runs from 0 to 1.
import { clamp, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { HaloDefs } from "./bug.tsx"
import {
  BANK_EDGE,
  CLOUDS,
  cloudAt,
  cloudPath,
  FAR,
  K,
  layer,
  layerTransform,
  MOON,
  MOON_R,
  NEAR,
  ridgeLine,
  stars,
} from "./landscape.tsx"
import { reedGeo } from "./reeds.tsx"
import type { WorldProps } from "./state.tsx"
import { cached, f1, H, line, nz, W } from "./tools.tsx"

/**
 * Heights in the river layer. The gaps widen from 28 to 52 towards the viewer, which makes the
 * water look flat and receding.
 */
export const WATER_LINES = [700, 728, 762, 806, 858]

/**
 * Seventy strokes in one path string, so they fade in together instead of being traced singly.
 */
const hatching = () =>
  cached("hatch", () => {
    const r = seeded("hatch")
    return Array.from({ length: 70 }, () => {
      const x = -900 + 3900 * r()
      const l = 16 + 30 * r()
      // Starts on a gentle wave between 658 and 678 and slants down to the left, 0.6 across for
      // each 1 down.
      return `M${f1(x)} ${f1(668 + 10 * Math.sin(0.01 * x))}l${f1(-0.6 * l)} ${f1(l)}`
    }).join("")
  })

/**
 * Uses the same layers, clouds and reeds as InkWorld, so for one `S` both pictures have their
 * shapes in the same places. `draw` only decides how much of each line is there.
 */
export function LineWorld({ S, pal, id, draw }: WorldProps & { draw: number }) {
  const { ink, paper } = pal
  // Gives each line its own window within `draw`. The far ridge has delay 0.25 and span 0.5:
  // nothing until 0.25, half at 0.5, whole at 0.75.
  const p = (delay: number, span = 0.45) => clamp((draw - delay) / span)
  // Called as a plain function, not used as a tag: a component defined during a render would be a
  // new type each time, and React would rebuild all below it. It hands on the scale so that widths
  // can be divided by it; at scale 2 a line of 2.4 / 2 still shows 2.4 wide.
  const Layer = (depth: number, paint: (s: number) => ReactNode) => {
    const L = layer(S.cam, depth)
    return <g transform={layerTransform(L)}>{paint(L.s)}</g>
  }
  // The whole line counts as 1, so that its dash can grow from its start.
  const traced = (key: string | number, d: string, width: number, progress: number, opacity = 0.9, more = {}) => (
    <path
      key={key}
      d={d}
      pathLength={1}
      strokeWidth={width.toFixed(2)}
      strokeDasharray="1 1"
      strokeDashoffset={(1 - progress).toFixed(4)}
      opacity={opacity}
      {...more}
    />
  )
  const times = (count: number, paint: (i: number) => ReactNode) => Array.from({ length: count }, (_, i) => paint(i))
  const geo = reedGeo(S.T)

  // The moon's ring and the water lines replace the dash that tracing relies on, so they pass a
  // progress of 1 and fade in by opacity. A water line is 4000 long and counts as 1, so its offset
  // moves the dashes right by 16 a second on the first line and 80 on the fifth.
  return (
    <g fill="none" stroke={paper} strokeLinecap="round" strokeLinejoin="round">
      <rect width={W} height={H} fill={ink} stroke="none" />
      <HaloDefs id={id} pal={pal} />
      {stars().map(({ x, y }, i) => (
        <path
          key={i}
          d={`M${f1(x - 4)} ${f1(y)}h8M${f1(x)} ${f1(y - 4)}v8`}
          strokeWidth={1.2}
          opacity={0.5 * p(0.1 + 0.04 * (i % 7), 0.2)}
        />
      ))}
      {Layer(K.moon, s => (
        <>
          {traced("moon", circle(MOON.x, MOON.y, MOON_R), 2.6 / s, p(0.05))}
          {traced("ring", circle(MOON.x, MOON.y, MOON_R + 26), 1.2 / s, 1, 0.35 * p(0.15), {
            strokeDasharray: "0.02 0.03",
          })}
          {times(3, i => {
            // Three short arcs stepping up to the right, from (1320, 342) to (1364, 282), all
            // within the moon's disc.
            const [x, y] = [MOON.x - 70 + 22 * i, MOON.y + 50 - 30 * i]
            return traced(i, `M${x} ${y}Q${x + 30} ${y - 12} ${x + 60} ${y}`, 1.4 / s, p(0.2 + 0.05 * i), 0.45)
          })}
        </>
      ))}
      {Layer(K.cloud, s =>
        CLOUDS.map((cloud, i) => {
          const { w, h, bumps, salt } = cloud
          const [x, y] = cloudAt(cloud, S.cover, S.T)
          const curl = `M${f1(-0.3 * w)} ${f1(0.1 * h)}Q${f1(-0.15 * w)} ${f1(-0.2 * h)} 0 ${f1(0.1 * h)}`
          // A traced cloud hides what lies behind it.
          const solid = { fill: ink, fillOpacity: p(0.3 + 0.05 * i) }
          // The outline leads and the fill follows: for the first cloud the line runs from 0.18 to
          // 0.63 of `draw`, the fill from 0.3 to 0.75. Until the fill is whole, the moon and stars
          // still show through.
          return (
            <g key={salt} transform={`translate(${f1(x)} ${f1(y)})`}>
              {traced("cloud", cloudPath(w, h, bumps, salt), 2.4 / s, p(0.18 + 0.05 * i), 0.9, solid)}
              {traced("curl", curl, 1.4 / s, p(0.35 + 0.05 * i), 0.5)}
            </g>
          )
        }),
      )}
      {Layer(K.far, s => traced("far", ridgeLine(...FAR), 2.2 / s, p(0.25, 0.5), 0.75))}
      {Layer(K.near, s => (
        <>
          {traced("near", ridgeLine(...NEAR), 2.4 / s, p(0.32, 0.5), 0.85)}
          <path d={hatching()} strokeWidth={1.3 / s} strokeLinecap="butt" opacity={0.32 * p(0.5, 0.3)} />
        </>
      ))}
      {Layer(K.river, s => (
        <>
          {WATER_LINES.map((y, i) =>
            traced(y, `M-1000 ${y}H3000`, 1.5 / s, 1, (0.5 - 0.06 * i) * p(0.4 + 0.04 * i, 0.3), {
              strokeDasharray: `${0.05 + 0.01 * i} ${0.03 + 0.01 * i}`,
              strokeDashoffset: (-0.004 * S.T * (i + 1)).toFixed(5),
            }),
          )}
          {times(12, i => (
            <path
              key={i}
              d={`M${f1(MOON.x - (60 - 4 * i) + 10 * nz(S.T, i))} ${712 + 14 * i}h${120 - 8 * i}`}
              strokeWidth={2 / s}
              opacity={(0.6 - 0.03 * i) * p(0.5, 0.3)}
            />
          ))}
        </>
      ))}
      {Layer(K.bank, s => (
        <>
          {traced("bank", BANK_EDGE, 2.4 / s, p(0.45))}
          {geo.map(({ stalk, leaves, plume }, i) => (
            <g key={i}>
              {traced("stalk", line(stalk), 2.1 / s, p(0.5 + 0.03 * (i % 9), 0.35))}
              {leaves.map((leaf, j) => traced(j, line(leaf), 1.6 / s, p(0.62 + 0.03 * (i % 7), 0.3), 0.8))}
              {plume.map((strand, j) => traced(`p${j}`, line(strand), 1.2 / s, p(0.7, 0.25), 0.55))}
            </g>
          ))}
        </>
      ))}
    </g>
  )
}

/**
 * An arc that ends exactly where it starts isn't drawn at all, so this one stops 0.01 short and
 * `Z` closes it. It begins at the top and runs clockwise, which is also the way it is traced.
 */
const circle = (x: number, y: number, r: number) => `M${x} ${y - r}a${r} ${r} 0 1 1 -0.01 0Z`
