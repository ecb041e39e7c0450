/*
 * Draws a full-screen picture with a moving title, a line chart and twelve bars, computed from the
 * frame number alone. The frame becomes a time in seconds, and that time drives the background,
 * the title, the line and the bars. Nothing is kept between frames, so they can be drawn in any
 * order and repeated with the same result. The export benchmark cuts this source in two by
 * replacing text in it, so "export function", "= useCurrentFrame()" and "Every picture" must stay
 * as they are.
 */
import { AbsoluteFill, interpolate, useCurrentFrame, useVideoConfig } from "remotion"

/**
 * The names also serve as React keys for the bars, so no two may be equal.
 */
const MONTHS = ["一月", "二月", "三月", "四月", "五月", "六月", "七月", "八月", "九月", "十月", "十一月", "十二月"]
/**
 * A product of a sine and a cosine, so it stays between -1 and 1. The sizes below rely on that.
 */
const wave = (x: number, seconds: number) => Math.sin(x * 0.55 + seconds * 1.3) * Math.cos(x * 0.21 - seconds * 0.7)

/** Text in motion, SVG charts, gradients and CSS transforms. Every fifth second stands still. */
export function Charts() {
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  // At 30 frames a second, frames 120 to 149 all show 120: frame 135 gives 135 - 15. Frame 150
  // moves again, jumping to its own time rather than going on from 120.
  const shown = Math.floor(frame / fps) % 5 === 4 ? frame - (frame % fps) : frame
  const seconds = shown / fps
  // Sixty points 28 apart end at x = 1652, the corner where the filled area below closes. The
  // heights stay between 40 and 340, inside the 400 of the drawing.
  const line = Array.from({ length: 60 }, (_, i) => `${i * 28},${190 - wave(i, seconds) * 150}`)
  return (
    <AbsoluteFill
      style={{
        background: `linear-gradient(${120 + seconds * 9}deg, #0b1b3a, #3b1d55 55%, #7a2b4e)`,
        color: "#fff",
        fontFamily: "'Noto Sans CJK SC', 'Noto Sans SC', sans-serif",
      }}
    >
      <h1 style={{ position: "absolute", left: 120, top: 70, margin: 0, fontSize: 92, transform: drift(seconds, 50) }}>
        每一帧都是函数
      </h1>
      <p style={{ position: "absolute", left: 124, top: 200, margin: 0, fontSize: 40, opacity: 0.8 }}>
        Every picture is a function of {shown.toString().padStart(3, "0")}
      </p>
      <svg width={1680} height={400} style={{ position: "absolute", left: 120, top: 290 }}>
        <defs>
          <linearGradient id="below" x1="0" y1="0" x2="0" y2="1">
            <stop offset="0" stopColor="#7ce0ff" stopOpacity="0.55" />
            <stop offset="1" stopColor="#7ce0ff" stopOpacity="0" />
          </linearGradient>
        </defs>
        <polygon points={`0,400 ${line.join(" ")} 1652,400`} fill="url(#below)" />
        <polyline points={line.join(" ")} fill="none" stroke="#9fe9ff" strokeWidth={6} strokeLinejoin="round" />
      </svg>
      {MONTHS.map((month, index) => {
        // The absolute value keeps the height between 60 and 250, so a bar never vanishes or turns
        // negative.
        const height = 60 + 190 * Math.abs(wave(index * 2, seconds + 2))
        return (
          <div
            key={month}
            style={{ position: "absolute", left: 124 + index * 140, bottom: 70, width: 92, fontSize: 26 }}
          >
            <div
              style={{
                height,
                borderRadius: 14,
                background: `linear-gradient(hsl(${index * 24 + 170} 80% 70%), hsl(${index * 24 + 200} 70% 45%))`,
                boxShadow: "0 12px 30px rgb(0 0 0 / 0.35)",
                transform: `rotate(${interpolate(Math.sin(seconds + index), [-1, 1], [-4, 4])}deg)`,
              }}
            />
            <div style={{ marginTop: 12, textAlign: "center" }}>{month}</div>
          </div>
        )
      })}
    </AbsoluteFill>
  )
}

/**
 * The shift is written before the scale, so the distance is in unscaled pixels. The size varies
 * between 0.96 and 1.04.
 */
function drift(seconds: number, distance: number): string {
  return `translateX(${Math.sin(seconds) * distance}px) scale(${1 + 0.04 * Math.sin(seconds * 3)})`
}
