// How the film opens: the wash runs out from the firefly over the dark paper.
import { clamp } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { K, layer, toScreen } from "./landscape.tsx"
import type { State } from "./state.tsx"
import { f1, H, W } from "./tools.tsx"

/** Drops around her: where, how much later than the first, and how large. */
const DROPS = [
  [0, 0, 0, 1],
  [-150, 90, 0.01, 0.7],
  [170, 60, 0.02, 0.72],
  [60, -150, 0.03, 0.68],
  [-110, -120, 0.04, 0.6],
  [-300, 210, 0.1, 0.62],
  [350, 150, 0.13, 0.66],
  [240, -260, 0.16, 0.7],
  [-330, -190, 0.2, 0.6],
]
/** So many are there from the first frame. */
const FIRST = 5

export function Spread({ S, id, children }: { S: State; id: string; children: ReactNode }) {
  if (S.spread >= 1 || !S.hero) return <g>{children}</g>
  const [x, y] = toScreen(layer(S.cam, K.bank), S.hero.p)
  return (
    <g>
      <defs>
        <radialGradient id={`${id}-drop`}>
          <stop offset={0} stopColor="#fff" />
          <stop offset={0.45} stopColor="#fff" />
          <stop offset={0.75} stopColor="#fff" stopOpacity={0.4} />
          <stop offset={1} stopColor="#fff" stopOpacity={0} />
        </radialGradient>
        <mask id={`${id}-spread`} maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          {DROPS.map(([dx, dy, delay, size], i) => {
            const q = clamp((S.spread - delay) / (1 - delay))
            const reach = 1 + 1.6 * q
            return (
              <circle
                key={i}
                cx={f1(x + dx * reach)}
                cy={f1(y + dy * reach)}
                r={f1(size * ((i < FIRST ? 300 : 0) + 2700 * q ** 1.5))}
                fill={`url(#${id}-drop)`}
              />
            )
          })}
        </mask>
      </defs>
      <g mask={`url(#${id}-spread)`}>{children}</g>
    </g>
  )
}
