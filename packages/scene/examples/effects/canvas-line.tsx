/*
 * Strokes one sine curve three times over, each pass wider and lower than the one before, up to a
 * point count set by the frame.
 */
import { clamp, type SceneInput, useCanvas } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const POINTS = 620
const PASSES = ["#1d2733", "#1d2733cc", "#c8442f"]

/** One line of ink, drawn in three passes that never quite meet. */
export default function Ink({ frame, width, height }: SceneInput) {
  const canvas = useCanvas(frame, context => {
    // Frame 39 gives floor(0.5 * 620) = 310 points, half of the curve.
    const drawn = Math.floor(clamp(frame / 78) * POINTS)
    context.lineJoin = context.lineCap = "round"
    PASSES.forEach((color, pass) => {
      context.strokeStyle = color
      context.lineWidth = pass + 1
      context.beginPath()
      for (let i = 0; i < drawn; i++) {
        const along = i / POINTS
        // Passes lie 5 pixels apart and wobble by up to 2 pixels, each with its own phase, so
        // their edges differ.
        const wobble = 2 * Math.sin(0.9 * i + pass) + 5 * pass
        // The first lineTo after beginPath acts as a moveTo, so no separate start point is needed.
        context.lineTo(width * (0.12 + 0.76 * along), height * (0.45 + 0.17 * Math.sin(16 * along)) + wobble)
      }
      context.stroke()
    })
  })
  return (
    <AbsoluteFill style={{ background: "#f3eee3" }}>
      <canvas ref={canvas} width={width} height={height} />
    </AbsoluteFill>
  )
}
