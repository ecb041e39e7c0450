/*
 * Draws the wireframe of a turning cube as SVG lines and circles. The corners and edges are built
 * once for the module; each render places a camera for the frame, projects the corners to pixels
 * and joins them by index.
 */
import { type SceneInput, useScene } from "@quenlomir/scene"
import { PerspectiveCamera, Vector3 } from "three"

/**
 * z changes fastest: index 0 is (-1, -1, -1), 1 is (-1, -1, 1) and 7 is (1, 1, 1). The edges refer
 * to this order.
 */
const CORNERS = [-1, 1].flatMap(x => [-1, 1].flatMap(y => [-1, 1].map(z => new Vector3(x, y, z))))
/**
 * Corners 2 apart share an edge, face diagonals being longer, and i < j keeps each of the 12 edges
 * once.
 */
const EDGES = CORNERS.flatMap((a, i) => CORNERS.flatMap((b, j) => (i < j && a.distanceTo(b) === 2 ? [[i, j]] : [])))

/** three.js as mathematics only: it projects, SVG draws. No WebGL is needed. */
export default function ThreeProjection(input: SceneInput) {
  const { frame, fps, theme, fonts } = input
  const { label = "" } = input.params as { label?: string }
  const { box, reveal, fadeOut } = useScene(input)

  // 40 degrees a second, in radians: a full circle takes 9 seconds.
  const a = ((40 * frame) / fps) * (Math.PI / 180)
  const camera = new PerspectiveCamera(40, box.width / box.height, 0.1, 100)
  camera.position.set(7 * Math.sin(a), 3, 7 * Math.cos(a))
  camera.lookAt(0, 0, 0)
  // No renderer does this here, and project() needs the inverse matrix that it refreshes.
  camera.updateMatrixWorld()
  const points = CORNERS.map(corner => {
    // project() overwrites its vector, so the shared corner is cloned. The result runs from -1 to
    // 1 with y upwards, hence the flip of y below.
    const { x, y } = corner.clone().project(camera)
    return { x: ((x + 1) / 2) * box.width, y: ((1 - y) / 2) * box.height }
  })

  return (
    <div style={{ position: "absolute", inset: 0, background: theme.background }}>
      <svg
        width={box.width}
        height={box.height}
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          opacity: reveal(0) * fadeOut(),
          fontFamily: fonts.text,
        }}
      >
        <g stroke={theme.accent} strokeWidth="6" strokeLinecap="round">
          {EDGES.map(([i, j]) => (
            <line key={`${i}-${j}`} x1={points[i].x} y1={points[i].y} x2={points[j].x} y2={points[j].y} />
          ))}
        </g>
        {points.map(({ x, y }, i) => (
          <circle key={i} cx={x} cy={y} r="12" fill={theme.text} />
        ))}
        <text x={box.width / 2} y={box.height - 16} textAnchor="middle" fontSize="44" fill={theme.muted}>
          {label}
        </text>
      </svg>
    </div>
  )
}
