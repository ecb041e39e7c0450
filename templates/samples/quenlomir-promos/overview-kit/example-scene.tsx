// The second scene of the work that comes with the product, as its template draws it: a plant grows from a few lines.
import type { CSSProperties } from "react"
import { place } from "./clock.tsx"

const EXAMPLE = { ground: "#F3EFE4", accent: "#C05B3F", ink: "#263039", muted: "#71807E" }

/**
 * Drawn from the ground at y 795 up to 270, since y grows downwards; the dashes below make it grow
 * in that direction.
 */
const STEM = "M500 795C495 640 516 485 505 270"
const BRANCHES = [
  "M504 618C378 607 322 557 245 470",
  "M509 535C612 515 680 445 733 360",
  "M506 415C423 387 384 316 373 223",
]
/**
 * x, y and turn in degrees. The points are the ends of the three branches and of the stem, so a
 * path and its leaf have to move together. x is also the React key and must differ.
 */
const LEAVES = [
  [245, 470, -29],
  [733, 360, 26],
  [373, 223, -30],
  [505, 270, 0],
]

type ExampleProps = { title: string; draw: number; bloom: number; style: CSSProperties }

/**
 * `draw` grows the lines and `bloom` opens the leaves. With `pathLength` 1 a dash is a share of
 * its path: 0.4 shows the first 40 percent, and the gap of 2 outlasts the rest, so no second dash
 * appears. A leaf scales from 0.25 to 1, so a bloom of 0.5 gives 0.625. The caller's `style` sets
 * place and size.
 */
export function ExampleScene({ title, draw, bloom, style }: ExampleProps) {
  const { ground, accent, ink, muted } = EXAMPLE
  const words = { ...place(36, 100), width: 230, fontSize: 42, fontWeight: 800, lineHeight: 1.16, color: ink }
  return (
    <div style={{ ...style, overflow: "hidden", background: ground, whiteSpace: "normal" }}>
      <div style={{ ...words, opacity: bloom }}>{title}</div>
      <svg
        viewBox="0 0 1000 900"
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
        style={{ position: "absolute", right: 10, top: 0, height: "100%" }}
      >
        <g stroke={muted} strokeWidth={2}>
          <circle cx={500} cy={440} r={367} strokeDasharray="4 13" opacity={0.55} />
          <circle cx={500} cy={440} r={315} opacity={0.35} />
        </g>
        <path d="M350 807Q500 824 650 807" stroke={accent} strokeWidth={5} opacity={bloom} />
        {[STEM, ...BRANCHES].map((path, i) => (
          <path
            key={path}
            d={path}
            pathLength={1}
            strokeDasharray={`${draw} 2`}
            stroke={ink}
            strokeWidth={i ? 10 : 15}
          />
        ))}
        {LEAVES.map(([x, y, turn]) => (
          <g
            key={x}
            transform={`translate(${x} ${y}) rotate(${turn}) scale(${0.25 + 0.75 * bloom})`}
            stroke={ink}
            opacity={bloom}
          >
            <path
              d="M0 0C-62 -42 -72 -124 -11 -178C46 -128 48 -46 0 0Z"
              fill={accent}
              fillOpacity={0.25}
              stroke="none"
            />
            <path d="M0 0C38 -58 112 -62 161 -11C112 34 42 38 0 0Z" strokeWidth={8} />
            <path d="M0 0Q-14 -92 -11 -178M0 0Q84 -22 161 -11" strokeWidth={4} opacity={0.6} />
          </g>
        ))}
      </svg>
    </div>
  )
}
