/*
 * Draws a chart of five bars that grow from a shared baseline, with a running number above and a
 * letter below.
 */
import { ease, type SceneInput, timeline } from "@quenlomir/scene"

const DATA = [38, 62, 47, 86, 72]
const BASE = 560

/** Bars that rise one after the other and count along. */
export default function Bars({ frame, fonts }: SceneInput) {
  // One track per bar, keyed by index: bar 4 starts at frame 20 and ends at 62. A unit of data is
  // 4 units high, so 86 ends at 344.
  const heights = timeline(
    frame,
    Object.fromEntries(
      DATA.map((value, i) => [
        i,
        [
          { frame: 5 * i, value: 0 },
          { frame: 5 * i + 42, value: 4 * value, ease },
        ],
      ]),
    ),
  )
  return (
    <svg
      viewBox="0 0 1280 720"
      style={{ position: "absolute", width: "100%", height: "100%", background: "#f7f5ef", fontFamily: fonts.text }}
    >
      {[0, 100, 200, 300].map(height => (
        <line key={height} x1="210" x2="1070" y1={BASE - height} y2={BASE - height} stroke="#dcd7ca" strokeWidth="2" />
      ))}
      {DATA.map((_, i) => {
        // Bar and number both derive from this height, so they agree on the way up. SVG's y grows
        // downwards, hence BASE - height.
        const height = heights[i]
        const x = 252 + 170 * i
        return (
          <g key={i} textAnchor="middle" fill="#2b3440">
            <rect x={x} y={BASE - height} width="95" height={height} rx="6" fill={i === 3 ? "#e4572e" : "#8fa6b8"} />
            <text x={x + 47.5} y={BASE - height - 18} fontSize="32" fontWeight="700">
              {Math.round(height / 4)}
            </text>
            <text x={x + 47.5} y={BASE + 46} fontSize="26" fontWeight="600" fill="#7c8490">
              {"ABCDE"[i]}
            </text>
          </g>
        )
      })}
    </svg>
  )
}
