/*
 * Clips a full-size layer to a circle that grows from a given point, so that what lies beneath
 * stays visible around it. Without a point the layer covers everything at once.
 */
import type { ReactNode } from "react"
import { AbsoluteFill, Easing, interpolate, useCurrentFrame, useVideoConfig } from "remotion"
import { WIPE } from "./look.ts"

type SceneProps = { background: string; color: string; from?: [x: number, y: number]; children: ReactNode }

/** Covers the scene before it with a circle that grows out of a point. */
export function Scene({ background, color, from, children }: SceneProps) {
  const { width, height } = useVideoConfig()
  const frame = useCurrentFrame()
  const [x, y] = from ?? [0, 0]
  // The distance to the furthest corner: from (1360, 540) in 1920 × 1080 it is about 1463.
  const reach = Math.hypot(Math.max(x, width - x), Math.max(y, height - y))
  const easing = Easing.inOut(Easing.cubic)
  const radius = interpolate(frame, [0, WIPE], [15, reach], { easing, extrapolateRight: "clamp" })
  const clipPath = from && frame < WIPE ? `circle(${radius}px at ${x}px ${y}px)` : undefined
  return <AbsoluteFill style={{ background, color, clipPath }}>{children}</AbsoluteFill>
}
