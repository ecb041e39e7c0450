import { type SceneInput, seeded, useCanvas } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

/** Streaks that drift to the right. The generator starts anew in every draw, so every frame has the same streaks. */
export default function Flow({ frame, width, height, seed }: SceneInput) {
  const canvas = useCanvas(frame, context => {
    const random = seeded(seed)
    context.lineWidth = 1.5
    context.lineCap = "round"
    for (let streak = 0; streak < 440; streak++) {
      const x = random() * width
      const y = 75 + random() * (height - 220)
      const phase = random() * 6.28
      context.strokeStyle = streak % 3 === 0 ? "#ffb347" : "#4fd1c58c"
      context.beginPath()
      let before = Number.POSITIVE_INFINITY
      for (let point = 0; point < 22; point++) {
        const u = frame / 30 - 0.018 * point
        const px = (((x + 70 * u) % width) + width) % width
        const py = y + 26 * Math.sin(px / 145 + u + phase)
        // Where the streak wraps around, the stroke breaks.
        if (Math.abs(px - before) > width / 2) context.moveTo(px, py)
        else context.lineTo(px, py)
        before = px
      }
      context.stroke()
    }
  })
  return (
    <AbsoluteFill style={{ background: "linear-gradient(#0b1e2d, #07131d)" }}>
      <canvas ref={canvas} width={width} height={height} />
    </AbsoluteFill>
  )
}
