// The landscape as cut paper: flat sheets, each with its shadow and a lit upper edge.
import type { ReactNode } from "react"
import { HaloDefs } from "./bug.tsx"
import {
  BANK,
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
  RIVER,
  ridge,
  ridgeLine,
  stars,
} from "./landscape.tsx"
import { reedGeo } from "./reeds.tsx"
import type { WorldProps } from "./state.tsx"
import { f1, H, mix, taper, W } from "./tools.tsx"

/** A leaf is widest in its first half, and ends in a point. */
export const leafWidth = (width: number) => (s: number) =>
  width * Math.max(0, Math.sin(Math.PI * Math.min(1, 1.15 * s))) ** 0.6 + 0.3

/**
 * One strip of water as a closed shape. The joints of the arcs stay at y and only the control
 * points move, so the crests swell without the strip drifting. For i = 0 the control point lies 6
 * to 14 above y, and a quadratic arc reaches half of that, 3 to 7.
 */
function wave(i: number, y: number, T: number): string {
  let top = `M-1100 ${y}`
  for (let x = -1100; x <= 3100; x += 90) {
    top += `Q${x + 45} ${f1(y - 10 - 2 * i + 4 * Math.sin(0.9 * T + 0.012 * x + i))} ${x + 90} ${y}`
  }
  // The strip must reach below the top of the next one, or the river's flat colour would show
  // between them. The first runs from 704 down to 744 and the second starts at 738; the third runs
  // from 782 to 846 and the fourth starts at 834.
  return `${top}L3100 ${y + 40 + 12 * i}L-1100 ${y + 40 + 12 * i}Z`
}

/**
 * The sheets are painted from the moon forwards to the reeds, so the order in the markup is the
 * order in depth. A sheet moved up or down in it would cast its shadow on the wrong neighbours.
 */
export function PaperWorld({ S, pal, id }: WorldProps) {
  const { ink, paper, mist } = pal
  // This scale and the next meet at mist and together run from dark to light. Distance is told by
  // them: the far ridge takes 0.3 of the pale one, the near ridge 0.62 of this one, the river 0.4
  // and the bank 0.16.
  const tone = (t: number) => mix(ink, mist, t)
  const pale = (t: number) => mix(mist, paper, t)
  // The prefix keeps the filters and gradients of several worlds in one document apart; with equal
  // names one world would paint with another's colours.
  const url = (name: string) => `url(#${id}-${name})`
  // The filter sits on the outer group and the layer's transform on the inner one, so the shadow
  // keeps its offset and blur on screen however far the camera pushes in. Shapes of one sheet
  // share one shadow and cast none on each other.
  const sheet = (depth: number, paint: (s: number) => ReactNode) => {
    const L = layer(S.cam, depth)
    return (
      <g filter={url("sh")}>
        <g transform={layerTransform(L)}>{paint(L.s)}</g>
      </g>
    )
  }
  // Dividing by the layer's scale cancels the enlargement, so the lit edge stays 2.4 wide on
  // screen: at scale 2 it is drawn 1.2 wide and doubled.
  const lip = (d: string, s: number) => (
    <path d={d} fill="none" stroke={paper} strokeWidth={(2.4 / s).toFixed(2)} opacity={0.35} />
  )
  // The cut filter roughens all the sheets at once, after sky and stars, which stay smooth. Its
  // noise is centred on one half, so a scale of 3 shifts a point by 1.5 at most along an axis, and
  // the margin of 50 keeps the filter's own border out of the picture. The seeds are fixed, so the
  // paper does not flicker from frame to frame.
  return (
    <g>
      <defs>
        <filter id={`${id}-sh`} x="-10%" y="-10%" width="120%" height="140%">
          <feDropShadow dx={0} dy={9} stdDeviation={9} floodColor="#000000" floodOpacity={0.62} />
        </filter>
        <filter id={`${id}-cut`} filterUnits="userSpaceOnUse" x={-50} y={-50} width={W + 100} height={H + 100}>
          <feTurbulence type="fractalNoise" baseFrequency={0.06} numOctaves={2} seed={21} result="noise" />
          <feDisplacementMap in="SourceGraphic" in2="noise" scale={3} xChannelSelector="R" yChannelSelector="G" />
        </filter>
        <filter id={`${id}-fiber`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          <feTurbulence type="fractalNoise" baseFrequency="0.7 0.18" numOctaves={3} seed={5} />
          <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  1.1 0 0 0 -0.5" />
        </filter>
        <linearGradient id={`${id}-psky`} x1={0} y1={0} x2={0} y2={1}>
          <stop offset={0} stopColor={mix(ink, "#000000", 0.25)} />
          <stop offset={1} stopColor={tone(0.2)} />
        </linearGradient>
        <radialGradient id={`${id}-pmoon`} cx={0.42} cy={0.38} r={0.7}>
          <stop offset={0} stopColor={paper} />
          <stop offset={1} stopColor={pale(0.6)} />
        </radialGradient>
      </defs>
      <HaloDefs id={id} pal={pal} />
      <rect width={W} height={H} fill={url("psky")} />
      {stars().map(
        ({ x, y, r }, i) =>
          i % 2 === 0 && <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(1.5 * r)} fill={paper} opacity={0.6} />,
      )}
      <g filter={url("cut")}>
        {sheet(K.moon, () => (
          <circle cx={MOON.x} cy={MOON.y} r={MOON_R} fill={url("pmoon")} />
        ))}
        {sheet(K.cloud, () =>
          CLOUDS.map((cloud, i) => {
            const { w, h, bumps, salt } = cloud
            // The place comes from cover and time alone, through the same call as in paintWorld,
            // so the clouds stand alike in both styles.
            const [x, y] = cloudAt(cloud, S.cover, S.T)
            return (
              <g key={salt} transform={`translate(${f1(x)} ${f1(y)})`}>
                <path d={cloudPath(w, h, bumps, salt)} fill={pale(0.62 - 0.08 * i)} />
                <path
                  d={cloudPath(0.7 * w, 0.62 * h, bumps - 1, salt + 10)}
                  transform={`translate(${f1(0.08 * w)} ${f1(0.2 * h)})`}
                  fill={pale(0.42 - 0.06 * i)}
                />
              </g>
            )
          }),
        )}
        {sheet(K.far, s => (
          <>
            <path d={ridge(...FAR)} fill={pale(0.3)} />
            {lip(ridgeLine(...FAR), s)}
          </>
        ))}
        {sheet(K.near, s => (
          <>
            <path d={ridge(...NEAR)} fill={tone(0.62)} />
            {lip(ridgeLine(...NEAR), s)}
          </>
        ))}
        {sheet(K.river, () => (
          <>
            <rect {...RIVER} fill={tone(0.4)} />
            {[704, 738, 782, 834].map((y, i) => (
              <path
                key={y}
                d={wave(i, y, S.T)}
                fill={tone(0.36 - 0.08 * i)}
                stroke={paper}
                strokeWidth={1.6}
                strokeOpacity={0.22}
              />
            ))}
            {Array.from({ length: 7 }, (_, i) => (
              <rect
                key={i}
                x={MOON.x - (90 - 10 * i)}
                y={712 + 22 * i}
                width={180 - 20 * i}
                height={7}
                rx={3.5}
                fill={paper}
                opacity={(0.7 - 0.07 * i) * (1 - 0.6 * S.cover)}
              />
            ))}
          </>
        ))}
        {sheet(K.bank, s => (
          <>
            <path d={BANK} fill={tone(0.16)} />
            {lip(BANK_EDGE, s)}
          </>
        ))}
        {sheet(K.bank, () =>
          reedGeo(S.T).map(({ stalk, leaves, w }, i) => (
            <g key={i}>
              <path d={taper(stalk, s => (w + 3) * (1 - 0.72 * s))} fill={mix(ink, "#000000", 0.3)} />
              <path d={leaves.map(leaf => taper(leaf, leafWidth(w + 4))).join("")} fill={tone(0.08 + 0.06 * (i % 3))} />
            </g>
          )),
        )}
      </g>
      <rect width={W} height={H} filter={url("fiber")} opacity={0.12} />
    </g>
  )
}
