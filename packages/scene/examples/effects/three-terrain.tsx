/*
 * Renders a wavy landscape as a dark surface under a bright wireframe, turning slowly in front of
 * a flat disc. landscape builds the geometry once and both meshes share it, so lines and surface
 * match.
 */
import type { SceneInput } from "@quenlomir/scene"
import { useThree } from "@react-three/fiber"
import { ThreeCanvas } from "@remotion/three"
import { useLayoutEffect, useMemo } from "react"
import { PlaneGeometry } from "three"

function Camera() {
  const camera = useThree(state => state.camera)
  useLayoutEffect(() => {
    camera.position.set(0, 3.4, 7.7)
    camera.lookAt(0, -0.15, 0)
  }, [camera])
  return null
}

function landscape(): PlaneGeometry {
  // 65 by 36 segments make 66 * 37 = 2442 vertices.
  const plane = new PlaneGeometry(8, 5.2, 65, 36)
  const { position } = plane.attributes
  for (let i = 0; i < position.count; i++) {
    const x = position.getX(i)
    const y = position.getY(i)
    const hill = 0.8 * Math.exp(-((x - 1.2) ** 2 + (y + 0.3) ** 2) / 3)
    const waves = 0.45 * Math.sin(1.4 * x + 0.7 * y) * Math.cos(1.8 * y) + 0.18 * Math.sin(3 * x + 2 * y)
    // The plane is built in x and y, so height goes into z; the meshes' quarter turn about x makes
    // z point up.
    position.setZ(i, waves + hill)
  }
  return plane
}

export default function ThreeTerrain({ frame, fps, width, height }: SceneInput) {
  const geometry = useMemo(landscape, [])
  // polygonOffset pushes the dark surface back a little in depth. Without it the wireframe, lying
  // at the same depth, would break up in patches.
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 45 }}
      style={{ position: "absolute", background: "linear-gradient(#2b1b4d 20%, #e0607e 62%, #2a1a45 62.5%)" }}
    >
      <Camera />
      <mesh position={[-1.2, -0.9, -7]}>
        <circleGeometry args={[1.5, 64]} />
        <meshBasicMaterial color="#ffd08a" toneMapped={false} />
      </mesh>
      <group rotation={[0, (0.12 * frame) / fps, 0]}>
        <mesh geometry={geometry} rotation={[-Math.PI / 2, 0, 0]}>
          <meshBasicMaterial color="#2a1a45" polygonOffset polygonOffsetFactor={1} polygonOffsetUnits={1} />
        </mesh>
        <mesh geometry={geometry} rotation={[-Math.PI / 2, 0, 0]}>
          <meshBasicMaterial color="#7df0e4" wireframe />
        </mesh>
      </group>
    </ThreeCanvas>
  )
}
