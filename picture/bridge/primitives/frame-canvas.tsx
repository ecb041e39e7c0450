import { useLayoutEffect, useRef } from "react"
import { useVideoConfig } from "../../../engine/timeline/index.ts"

type Props = { opacity: number; draw: (context: CanvasRenderingContext2D) => void }

/** A canvas over the whole frame, drawn anew at every render and before the frame is taken. */
export function FrameCanvas({ opacity, draw }: Props) {
  const { width, height } = useVideoConfig()
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const context = canvas.current?.getContext("2d")
    if (!context) return
    context.clearRect(0, 0, width, height)
    draw(context)
  })
  return (
    <canvas
      ref={canvas}
      width={width}
      height={height}
      style={{ position: "absolute", left: 0, top: 0, width, height, opacity, pointerEvents: "none" }}
    />
  )
}
