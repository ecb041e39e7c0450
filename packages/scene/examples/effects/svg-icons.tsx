/*
 * Moves eight tiles from a common centre to evenly spaced places on a dotted ellipse. One progress
 * value per tile scales its offset, undoes its rotation and brings it to full size.
 */
import { ease, lerp, type SceneInput, timeline } from "@quenlomir/scene"

const COLORS = ["#ffd166", "#06d6a0", "#4cc9f0", "#ef476f"]

/** Eight tiles that fly out of the centre onto an ellipse. */
export default function IconOrbit({ frame }: SceneInput) {
  // Starts are 4 frames apart and a flight takes 35, so the last tile, i = 7, lands at frame 63.
  const tracks = Array.from({ length: 8 }, (_, i) => [
    { frame: 4 * i, value: 0 },
    { frame: 4 * i + 35, value: 1, ease },
  ])
  // entries() pairs each track with its index, the key by which arrived is read below.
  const arrived = timeline(frame, Object.fromEntries(tracks.entries()))
  return (
    <svg viewBox="0 0 1280 720" style={{ position: "absolute", width: "100%", height: "100%", background: "#073b4c" }}>
      <ellipse
        cx="640"
        cy="310"
        rx="310"
        ry="200"
        fill="none"
        stroke="#ffffff26"
        strokeWidth="2"
        strokeDasharray="2 12"
        strokeLinecap="round"
      />
      {tracks.map((_, i) => {
        const q = arrived[i]
        // Tiles sit an eighth of a turn apart: i = 2 ends at (640, 510), the bottom of the
        // ellipse.
        const angle = (i * Math.PI) / 4
        const x = 640 + 310 * Math.cos(angle) * q
        const y = 310 + 200 * Math.sin(angle) * q
        return (
          <g key={i} transform={`translate(${x} ${y}) rotate(${lerp(120, 0, q)}) scale(${lerp(0.15, 1, q)})`}>
            <rect x="-46" y="-46" width="92" height="92" rx="24" fill={COLORS[i % 4]} />
            <path
              d="M-20 2 L-6 17 L22 -15"
              fill="none"
              stroke="#073b4c"
              strokeWidth="11"
              strokeLinecap="round"
              strokeLinejoin="round"
            />
          </g>
        )
      })}
    </svg>
  )
}
