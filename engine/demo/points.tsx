/*
 * Paints a sunflower spiral of dots on a 2D canvas, unfolding from the middle while a wave changes
 * their sizes. The canvas is cleared and repainted from the frame number, so no picture depends on
 * an earlier one. The scene opens where the curve ended.
 */
import { useLayoutEffect, useRef } from "react"
import { useCurrentFrame, useVideoConfig } from "remotion"
import { CURVE_END } from "./curve.tsx"
import { ease, PAPER, RED } from "./look.ts"
import { Scene } from "./scene.tsx"
import { Words } from "./words.tsx"

const COUNT = 1800
const SIZE = 1000
/**
 * The golden angle, about 2.4 radians. Turning by it from point to point keeps the dots from
 * lining up in spokes.
 */
const GOLDEN = Math.PI * (3 - Math.sqrt(5))

export const POINTS_CENTRE: [x: number, y: number] = [1360, 540]

/** A sunflower's order, drawn on a 2D canvas, with a wave running through it. */
export function Points() {
  const canvas = useRef<HTMLCanvasElement>(null)
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  useLayoutEffect(() => {
    const context = canvas.current!.getContext("2d")!
    context.clearRect(0, 0, SIZE, SIZE)
    context.fillStyle = PAPER
    for (let index = 0; index < COUNT; index++) {
      // The square root spreads the dots evenly over the area: point 450 of 1800 already lies at
      // half the radius.
      const place = Math.sqrt(index / COUNT)
      // The middle unfolds from frame 6 to 42, the rim from about 32 to 72.
      const share = ease(frame, 6 + place * 26, 42 + place * 30)
      const distance = place * 470 * share
      const angle = index * GOLDEN + (1 - share) * 1.6 + (frame / fps) * 0.12
      const wave = 0.5 + 0.5 * Math.sin(place * 15 - (frame / fps) * 4.2)
      context.beginPath()
      const x = SIZE / 2 + Math.cos(angle) * distance
      // An end angle of 7 is more than a full turn, so the circle closes. The largest dot reaches
      // 470 + 8 pixels from the middle, within the canvas's 500.
      context.arc(x, SIZE / 2 + Math.sin(angle) * distance, share * (1.6 + 6.4 * wave * (0.35 + place * 0.65)), 0, 7)
      context.fill()
    }
  }, [frame, fps])
  const [x, y] = POINTS_CENTRE
  return (
    <Scene background={RED} color={PAPER} from={CURVE_END}>
      <canvas
        ref={canvas}
        width={SIZE}
        height={SIZE}
        style={{ position: "absolute", left: x - SIZE / 2, top: y - SIZE / 2 }}
      />
      <Words
        english="Every point in its place."
        chinese="每一点，各在其位。"
        style={{ left: 150, top: 396, width: 660 }}
      />
    </Scene>
  )
}
