/*
 * Writes glowing letters as line segments built from stretched boxes. The letter shapes are plain
 * data, Stroke turns one segment into a core with glow, and the default component places the
 * letters and moves them as one group.
 */
import type { SceneInput } from "@quenlomir/scene"
import { ThreeCanvas } from "@remotion/three"
import { AdditiveBlending } from "three"

type Segment = [x1: number, y1: number, x2: number, y2: number]

/**
 * Segments use the letter's own coordinates, from 0 at its foot to 1.3 at its top, and x places
 * the letter in the word. x is also the React key, so no two letters may share it.
 */
const LETTERS: { x: number; segments: Segment[] }[] = [
  {
    x: -2.35,
    segments: [
      [0.9, 1.3, 0, 1.3],
      [0, 1.3, 0, 0],
      [0, 0, 0.9, 0],
      [0.9, 0, 0.9, 0.62],
      [0.9, 0.62, 0.5, 0.62],
    ],
  },
  {
    x: -1.05,
    segments: [
      [0, 1.3, 0, 0],
      [0, 0, 0.8, 0],
    ],
  },
  {
    x: 0.25,
    segments: [
      [0, 0, 0, 1.3],
      [0, 1.3, 0.9, 1.3],
      [0.9, 1.3, 0.9, 0],
      [0.9, 0, 0, 0],
    ],
  },
  {
    x: 1.55,
    segments: [
      [0, 1.3, 0.25, 0],
      [0.25, 0, 0.55, 0.8],
      [0.55, 0.8, 0.85, 0],
      [0.85, 0, 1.1, 1.3],
    ],
  },
]

/**
 * Wider boxes are fainter. Their opacities add up to 0.445 where the three overlap, then 0.145,
 * then 0.035 at the rim, so the light fades outwards.
 */
const GLOW = [
  { width: 0.18, opacity: 0.3 },
  { width: 0.34, opacity: 0.11 },
  { width: 0.58, opacity: 0.035 },
]

/** Neon: an opaque core, and around it three boxes that only add light. */
function Stroke({ segment: [x1, y1, x2, y2], color }: { segment: Segment; color: string }) {
  // A box is centred and lies along x, so the group moves to the segment's midpoint and turns by
  // its angle. Boxes are longer than the segment by their own thickness, which closes the corners
  // where strokes meet.
  const length = Math.hypot(x2 - x1, y2 - y1)
  return (
    <group position={[(x1 + x2) / 2, (y1 + y2) / 2, 0]} rotation={[0, 0, Math.atan2(y2 - y1, x2 - x1)]}>
      <mesh>
        <boxGeometry args={[length + 0.055, 0.055, 0.09]} />
        <meshBasicMaterial color="#fff6e8" />
      </mesh>
      {GLOW.map(({ width, opacity }) => (
        <mesh key={width}>
          <boxGeometry args={[length + width, width, 0.09]} />
          <meshBasicMaterial
            color={color}
            transparent
            opacity={opacity}
            blending={AdditiveBlending}
            depthWrite={false}
          />
        </mesh>
      ))}
    </group>
  )
}

export default function ThreeGlowText({ frame, fps, width, height }: SceneInput) {
  // Seconds, not frames: the sway takes about 6.3 seconds and the pulse a quarter of that at any
  // frame rate.
  const t = frame / fps
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40, position: [0, 0, 8] }}
      style={{ position: "absolute", background: "#0c0714" }}
    >
      <group rotation={[0, 0.08 * Math.sin(t), 0]} scale={1 + 0.025 * Math.sin(4 * t)}>
        {LETTERS.map(({ x, segments }, i) => (
          <group key={x} position={[x, -0.4, 0]}>
            {segments.map((segment, j) => (
              <Stroke key={j} segment={segment} color={i % 2 ? "#ff3d81" : "#ff7a2f"} />
            ))}
          </group>
        ))}
      </group>
    </ThreeCanvas>
  )
}
