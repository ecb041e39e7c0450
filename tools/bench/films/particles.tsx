/*
 * Draws 4000 drifting dots on one canvas. Their traits are fixed once, when the module loads, and
 * each frame computes positions from those traits and the time, so no state passes from frame to
 * frame.
 */
import { useLayoutEffect, useRef } from "react"
import { random, useCurrentFrame, useVideoConfig } from "remotion"

const COUNT = 4000
/**
 * Seeded by text, `random` gives the same value on each load, so separately loaded pages agree on
 * every dot.
 */
const PARTICLES = Array.from({ length: COUNT }, (_, index) => ({
  angle: random(`angle ${index}`) * Math.PI * 2,
  speed: 0.1 + random(`speed ${index}`) * 0.5,
  reach: 80 + random(`reach ${index}`) * 860,
  size: 2 + random(`size ${index}`) * 5,
  colour: `hsl(${180 + random(`colour ${index}`) * 160} 85% 65%)`,
}))

/** A 2D canvas with thousands of particles. */
export function Particles() {
  const canvas = useRef<HTMLCanvasElement>(null)
  const { width, height, fps } = useVideoConfig()
  const seconds = useCurrentFrame() / fps
  useLayoutEffect(() => {
    const context = canvas.current!.getContext("2d")!
    context.fillStyle = "#060913"
    // Covers the previous frame's dots, which would otherwise remain on the canvas.
    context.fillRect(0, 0, width, height)
    for (const { angle, speed, reach, size, colour } of PARTICLES) {
      const turn = angle + seconds * speed
      // Swings between half and the whole of `reach`.
      const distance = reach * (0.75 + 0.25 * Math.sin(seconds * speed * 4 + angle))
      context.fillStyle = colour
      context.beginPath()
      // An end angle of 7 exceeds a full turn (about 6.28), so the circle closes.
      context.arc(width / 2 + Math.cos(turn) * distance, height / 2 + Math.sin(turn) * distance * 0.6, size, 0, 7)
      context.fill()
    }
  }, [width, height, seconds])
  return <canvas ref={canvas} width={width} height={height} style={{ display: "block" }} />
}
