/*
 * Renders a turning torus knot with three.js inside the content box. The canvas sets only the
 * field of view, and a child component that draws nothing places the camera. Rotation and scale
 * are computed from the current frame, so a frame looks the same whichever was rendered before it.
 */
import { type SceneInput, useScene } from "@quenlomir/scene"
import { useThree } from "@react-three/fiber"
import { ThreeCanvas } from "@remotion/three"
import { useLayoutEffect } from "react"
import { Color } from "three"

function Camera() {
  const camera = useThree(state => state.camera)
  useLayoutEffect(() => {
    // The position comes first, because lookAt derives the rotation from where the camera stands.
    camera.position.set(0, 0.6, 5.2)
    camera.lookAt(0, 0, 0)
  }, [camera])
  return null
}

/** A lit knot that grows in with the first sentence. Everything that moves is a prop computed from the frame. */
export default function ThreeCanvasScene(input: SceneInput) {
  const { frame, fps, theme } = input
  const { color = theme.accent } = input.params as { color?: string }
  const { box, reveal, fadeOut } = useScene(input)
  // Radians, at 0.9 a second: frame 30 at 30 fps turns the knot by 0.9 about y and 0.54 about x.
  const turn = (0.9 * frame) / fps
  return (
    <div style={{ position: "absolute", inset: 0, background: theme.background }}>
      <ThreeCanvas
        width={box.width}
        height={box.height}
        camera={{ fov: 40 }}
        style={{ position: "absolute", left: box.left, top: box.top }}
      >
        <Camera />
        <ambientLight intensity={0.6} />
        <directionalLight position={[4, 6, 5]} intensity={2.6} />
        <directionalLight position={[-5, -2, 2]} intensity={0.8} color="#9db7ff" />
        <mesh rotation={[0.6 * turn, turn, 0]} scale={(0.3 + 0.4 * reveal(0)) * fadeOut()}>
          <torusKnotGeometry args={[1.1, 0.34, 160, 24]} />
          <meshStandardMaterial color={new Color(color)} roughness={0.35} metalness={0.1} />
        </mesh>
      </ThreeCanvas>
    </div>
  )
}
