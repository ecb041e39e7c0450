/*
 * Draws a closed polygon whose radius swells and shrinks around the circle, with a disc in its
 * middle that grows by the same progress m.
 */
import { easeInOut, type SceneInput, timeline } from "@quenlomir/scene"

/** A circle that opens into a flower. Both are the same 120 points. */
export default function Morph({ frame, width, height }: SceneInput) {
  const { m } = timeline(frame, {
    m: [
      { frame: 0, value: 0 },
      { frame: 45, value: 1, ease: easeInOut },
      { frame: 89, value: 0, ease: easeInOut },
    ],
  })
  const points = Array.from({ length: 120 }, (_, i) => {
    const a = (i / 120) * 2 * Math.PI
    // At m = 0 the radius is 145 throughout; at m = 1 it swings between 85 and 205 five times, one
    // petal each.
    const radius = 145 + 60 * m * Math.cos(5 * a)
    return `${width / 2 + radius * Math.sin(a)},${0.43 * height - radius * Math.cos(a)}`
  })
  return (
    <svg viewBox={`0 0 ${width} ${height}`} style={{ position: "absolute", width, height, background: "#fde8e1" }}>
      <polygon points={points.join(" ")} fill="#e85d75" stroke="#e85d75" strokeWidth="8" strokeLinejoin="round" />
      <circle cx={width / 2} cy={0.43 * height} r={18 + 22 * m} fill="#ffd6a5" />
    </svg>
  )
}
