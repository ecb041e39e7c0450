/*
 * Fills the canvas with a grid of circles whose radius depends on the frame and their place,
 * gathered into one path and filled once.
 */
import { clamp, type SceneInput, useCanvas } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const STEP = 18

/** Printed dots that grow behind a wavy front. */
export default function Halftone({ frame, width, height }: SceneInput) {
  const canvas = useCanvas(frame, context => {
    context.fillStyle = "#e4472b"
    context.beginPath()
    for (let y = STEP / 2; y < height + STEP; y += STEP) {
      for (let x = STEP / 2; x < width + STEP; x += STEP) {
        // The value falls as x grows, so dots on the left swell first; the sine bends the front by
        // up to 0.18 of the width.
        const radius = 14 * clamp((1.8 * frame) / 65 - x / width - 0.18 * Math.sin(y / 100))
        if (!radius) continue
        // Without this move, arc would join the previous dot to this one with a straight line.
        context.moveTo(x + radius, y)
        context.arc(x, y, radius, 0, 2 * Math.PI)
      }
    }
    context.fill()
  })
  return (
    <AbsoluteFill style={{ background: "#f6efe2" }}>
      <canvas ref={canvas} width={width} height={height} />
    </AbsoluteFill>
  )
}
