/*
 * Circles a camera around a lit body with a ring, a moon and a tumbling cube. Camera, moon and
 * cube take their place from one angle computed from the frame, so nothing depends on the frames
 * before.
 */
import type { SceneInput } from "@quenlomir/scene"
import { useThree } from "@react-three/fiber"
import { ThreeCanvas } from "@remotion/three"
import { useLayoutEffect } from "react"

/** Places the camera again whenever the frame moves it. */
function Camera({ angle }: { angle: number }) {
  const camera = useThree(state => state.camera)
  useLayoutEffect(() => {
    // The camera stays 7 units from the vertical axis. lookAt has to come second, because it works
    // from the current position.
    camera.position.set(7 * Math.sin(angle), 2.8, 7 * Math.cos(angle))
    camera.lookAt(0, 0.35, 0)
  }, [camera, angle])
  return null
}

export default function ThreeOrbit({ frame, fps, width, height }: SceneInput) {
  // At 0.75 radians a second, a full circle takes about 8.4 seconds.
  const a = (0.75 * frame) / fps
  // The moon runs 1.7 times as fast as the camera. Its height and depth share one sine, which
  // tilts the orbit.
  const moon = 1.7 * a
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40 }}
      style={{ position: "absolute", background: "linear-gradient(#22304a, #10172a)" }}
    >
      <Camera angle={a} />
      <ambientLight intensity={0.45} />
      <pointLight position={[3, 5, 4]} intensity={80} />
      <mesh position={[0, 0.3, 0]}>
        <icosahedronGeometry args={[1.15, 1]} />
        <meshStandardMaterial color="#ff8552" roughness={0.55} flatShading />
      </mesh>
      <mesh position={[0, 0.3, 0]} rotation={[Math.PI / 2 - 0.25, 0, 0]}>
        <torusGeometry args={[1.85, 0.018, 12, 160]} />
        <meshStandardMaterial color="#e6e6e6" />
      </mesh>
      <mesh position={[2.05 * Math.cos(moon), 0.3 + 0.9 * Math.sin(moon), 1.78 * Math.sin(moon)]}>
        <sphereGeometry args={[0.2, 32, 24]} />
        <meshStandardMaterial color="#9ad1d4" roughness={0.4} />
      </mesh>
      <mesh position={[-2.3, -0.6, 0.6]} rotation={[a, 1.3 * a, 0]}>
        <boxGeometry args={[0.5, 0.5, 0.5]} />
        <meshStandardMaterial color="#ffd166" roughness={0.5} />
      </mesh>
    </ThreeCanvas>
  )
}
