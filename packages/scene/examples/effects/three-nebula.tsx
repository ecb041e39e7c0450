/*
 * Shows a slowly turning spiral of glowing points around a bright core. arms computes the
 * positions, Cloud keeps them for as long as its seed stays the same, and the default component
 * combines two clouds with nested halos. The frame changes the rotation of the whole group and
 * leaves the points alone.
 */
import { type SceneInput, seeded } from "@quenlomir/scene"
import { ThreeCanvas } from "@remotion/three"
import { useMemo } from "react"
import { AdditiveBlending } from "three"

const POINTS = 850

/** Points along three arms. They follow from the seed, so they can be kept. */
function arms(seed: number): Float32Array {
  // A point takes four draws in a row, for radius, angle, lift and depth; adding or reordering one
  // moves the points after it.
  const random = seeded(seed)
  const positions = new Float32Array(3 * POINTS)
  for (let i = 0; i < POINTS; i++) {
    // The square root offsets the crowding near the centre that an even draw of the radius would
    // cause.
    const radius = 0.35 + 2.8 * Math.sqrt(random())
    // i % 3 picks an arm, a third of a turn from the next; 1.55 * radius winds it, and the last
    // term scatters points by up to 0.4 radians.
    const angle = ((i % 3) * 2 * Math.PI) / 3 + 1.55 * radius + (random() - 0.5) * 0.8
    const lift = (random() - 0.5) * 1.45
    const depth = 0.55 * radius * Math.sin(angle) + (random() - 0.5) * 0.35
    positions.set([radius * Math.cos(angle), lift, depth], 3 * i)
  }
  return positions
}

function Cloud({ seed, size, color }: { seed: number; size: number; color: string }) {
  // Without the memo, each frame would fill a new array of 2550 numbers.
  const positions = useMemo(() => arms(seed), [seed])
  return (
    <points>
      <bufferGeometry>
        <bufferAttribute attach="attributes-position" args={[positions, 3]} />
      </bufferGeometry>
      <pointsMaterial
        size={size}
        color={color}
        transparent
        opacity={0.85}
        blending={AdditiveBlending}
        depthWrite={false}
      />
    </points>
  )
}

export default function ThreeNebula({ frame, fps, width, height, seed }: SceneInput) {
  // Five halos overlap near the core and one remains at the rim, so the glow fades in steps.
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 43, position: [0, 0, 8] }}
      style={{ position: "absolute", background: "radial-gradient(#1d1440, #060510 65%)" }}
    >
      <group rotation={[0.9, (0.11 * frame) / fps, 0]}>
        <Cloud seed={seed + 11} size={0.058} color="#8fb8ff" />
        <Cloud seed={seed + 29} size={0.041} color="#ff9ed2" />
        <mesh>
          <sphereGeometry args={[0.16, 32, 24]} />
          <meshBasicMaterial color="#fff4dc" />
        </mesh>
        {[0.24, 0.34, 0.48, 0.66, 0.9].map(radius => (
          <mesh key={radius}>
            <sphereGeometry args={[radius, 32, 24]} />
            <meshBasicMaterial
              color="#ffcf9e"
              transparent
              opacity={0.09}
              blending={AdditiveBlending}
              depthWrite={false}
            />
          </mesh>
        ))}
      </group>
    </ThreeCanvas>
  )
}
