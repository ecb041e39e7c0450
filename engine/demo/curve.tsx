/*
 * Plots a swelling sine wave from left to right, one point for each frame, with a dot at its head
 * and the frame number above it. `pointAt` alone decides the geometry: the path so far, the dot
 * and the exported end point all come from it, so a change there also moves the place from which
 * the next scene opens.
 */
import { interpolate, spring, useCurrentFrame, useVideoConfig } from "remotion"
import { INK, PAPER, RED } from "./look.ts"
import { Scene } from "./scene.tsx"
import { Words } from "./words.tsx"

const LEFT = 150
const RIGHT = 1690
const BASE = 720
const FIRST = 8
const LAST = 96

/**
 * Expects a frame from FIRST to LAST, since anything else runs past the ends of the axis. The wave
 * ends in a trough: at frame 96 `part` is 1, the sine of 3.5π is -1 and `swell` is 290, which
 * gives x 1690 and y 720 + 290 × 0.75 = 937.5.
 */
function pointAt(frame: number): [x: number, y: number] {
  const part = (frame - FIRST) / (LAST - FIRST)
  const swell = 90 + 200 * part
  return [LEFT + (RIGHT - LEFT) * part, BASE - Math.sin(part * Math.PI * 3.5) * swell * (1 - 0.25 * part)]
}

/** Where the curve ends, and the next scene begins. */
export const CURVE_END = pointAt(LAST)

/** A value for each frame. */
export function Curve() {
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  // Before frame 8 the curve is a single point, and after frame 96 it stands still. The number
  // shown uses the unclamped frame and keeps counting.
  const now = Math.min(Math.max(frame, FIRST), LAST)
  // The path is rebuilt from its beginning each time: at frame 10 it holds the points of frames 8,
  // 9 and 10.
  const passed = Array.from({ length: now - FIRST + 1 }, (_, index) => pointAt(FIRST + index))
  const [x, y] = pointAt(now)
  // With so little damping the spring passes 1 before it settles, so the dot is briefly larger
  // than its radius of 15.
  const size = spring({ frame, fps, config: { damping: 11, stiffness: 130 } })
  const axis = interpolate(frame, [2, 40], [0, RIGHT - LEFT], { extrapolateLeft: "clamp", extrapolateRight: "clamp" })
  return (
    <Scene background={PAPER} color={INK}>
      <Words english="A film is a function of time." chinese="影片，是时间的函数。" style={{ left: LEFT, top: 150 }} />
      <svg width={1920} height={1080} style={{ position: "absolute" }}>
        <line x1={LEFT} x2={LEFT + axis} y1={BASE} y2={BASE} stroke={INK} strokeWidth={2} opacity={0.35} />
        {passed.map(([x, y], index) => (
          <line key={index} x1={x} x2={x} y1={BASE} y2={y} stroke={INK} strokeWidth={2} opacity={0.22} />
        ))}
        <polyline points={passed.join(" ")} fill="none" stroke={INK} strokeWidth={5} strokeLinejoin="round" />
        <circle cx={x} cy={y} r={15 * size} fill={RED} />
      </svg>
      <div
        style={{
          position: "absolute",
          left: x - 100,
          top: y - 82,
          width: 200,
          textAlign: "center",
          fontSize: 34,
          fontWeight: 560,
          fontVariantNumeric: "tabular-nums",
          opacity: size,
        }}
      >
        {String(frame).padStart(3, "0")}
      </div>
    </Scene>
  )
}
