/*
 * Draws a square field of instanced columns whose heights and colours follow a wave running
 * outwards, with a title laid over it. `Field` recomputes the instances and the camera from the
 * frame number in a layout effect and accumulates nothing, so frames can be drawn in any order.
 * `Columns` supplies the canvas, the lights and the fog, inside a scene that opens from the centre
 * of the points.
 */
import { useThree } from "@react-three/fiber"
import { ThreeCanvas } from "@remotion/three"
import { useLayoutEffect, useRef } from "react"
import { useCurrentFrame, useVideoConfig } from "remotion"
import { Color, type InstancedMesh, Object3D } from "three"
import { ease, INK, PAPER, RED } from "./look.ts"
import { POINTS_CENTRE } from "./points.tsx"
import { Scene } from "./scene.tsx"
import { Words } from "./words.tsx"

const SIDE = 34
const LOW = new Color("#2b4263")
const MIDDLE = new Color(PAPER)
const HIGH = new Color(RED)

/** A field of columns through which a wave runs. */
function Field() {
  const mesh = useRef<InstancedMesh>(null)
  const camera = useThree(state => state.camera)
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  useLayoutEffect(() => {
    const seconds = frame / fps
    const column = new Object3D()
    const colour = new Color()
    for (let index = 0; index < SIDE * SIDE; index++) {
      // Centres the grid on the origin: index 0 lies at -16.5 on both axes, index 1155 at 16.5.
      const x = (index % SIDE) - (SIDE - 1) / 2
      const z = Math.floor(index / SIDE) - (SIDE - 1) / 2
      const distance = Math.hypot(x, z)
      const wave = 0.5 + 0.5 * Math.sin(distance * 0.52 - seconds * 2.6)
      // Columns further out rise later: at distance 10 the rise runs from frame 16 to frame 52.
      const share = ease(frame, 4 + distance * 1.2, 40 + distance * 1.2)
      const height = 0.3 + wave ** 2 * 5.2 * share
      // A box is centred on its position, so raising it by half its height keeps its foot on the
      // ground at 0.
      column.position.set(x, height / 2, z)
      column.scale.set(0.8, height, 0.8)
      column.updateMatrix()
      mesh.current!.setMatrixAt(index, column.matrix)
      const warmth = wave ** 2 * share
      // Two blends follow each other: the middle colour is reached at a warmth of about 0.56, and
      // red begins only above 0.62. At warmth 1 it goes 0.38 × 2.4, about 0.91, of the way to red.
      colour.copy(LOW).lerp(MIDDLE, Math.min(1, warmth * 1.8))
      mesh.current!.setColorAt(index, colour.lerp(HIGH, Math.max(0, warmth - 0.62) * 2.4))
    }
    // three.js uploads changed instance data only when it is flagged. `instanceColor` does not
    // exist until the first `setColorAt`, so this has to follow the loop.
    mesh.current!.instanceMatrix.needsUpdate = true
    mesh.current!.instanceColor!.needsUpdate = true
    const turn = 0.62 + seconds * 0.09
    // The camera circles the field at a radius of 27, by 0.09 radians a second.
    camera.position.set(Math.sin(turn) * 27, 17, Math.cos(turn) * 27)
    camera.lookAt(0, 6.4, 0)
  }, [frame, fps, camera])
  return (
    <instancedMesh ref={mesh} args={[undefined, undefined, SIDE * SIDE]} frustumCulled={false}>
      <boxGeometry />
      <meshLambertMaterial />
    </instancedMesh>
  )
}

/** Three dimensions, drawn by the processor alone. */
export function Columns() {
  const { width, height } = useVideoConfig()
  return (
    <Scene background={INK} color={PAPER} from={POINTS_CENTRE}>
      <ThreeCanvas width={width} height={height} camera={{ fov: 34 }} flat style={{ position: "absolute" }}>
        <fog attach="fog" args={[INK, 26, 50]} />
        <hemisphereLight args={["#ffffff", "#31435f", 1.5]} />
        <directionalLight position={[8, 16, 3]} intensity={2.2} />
        <Field />
      </ThreeCanvas>
      <Words english="Depth without a graphics card." chinese="没有显卡，也有纵深。" style={{ left: 150, top: 120 }} />
    </Scene>
  )
}
