/*
 * Draws nine torus knots in a three-by-three grid, each turning by an angle worked out from the
 * current frame alone, so a frame looks the same whichever frames were rendered before it.
 */
import { ThreeCanvas } from "@remotion/three"
import { useCurrentFrame, useVideoConfig } from "remotion"

/** A three.js scene. */
export function Knots() {
  const { width, height, fps } = useVideoConfig()
  // Frame 150 at 30 fps gives 5 seconds, so knot 0 stands at 3.5 and 5 radians.
  const seconds = useCurrentFrame() / fps
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ position: [0, 0, 9], fov: 50 }}
      style={{ background: "#0d1322" }}
    >
      <ambientLight intensity={0.6} />
      <directionalLight position={[4, 6, 8]} intensity={2.5} />
      {Array.from({ length: 9 }, (_, index) => (
        <mesh
          key={index}
          position={[((index % 3) - 1) * 4, (Math.floor(index / 3) - 1) * 2.6, 0]}
          rotation={[seconds * 0.7 + index, seconds + index * 0.4, 0]}
        >
          <torusKnotGeometry args={[0.7, 0.24, 120, 16]} />
          <meshStandardMaterial color={`hsl(${index * 40}, 70%, 60%)`} roughness={0.35} metalness={0.2} />
        </mesh>
      ))}
    </ThreeCanvas>
  )
}
