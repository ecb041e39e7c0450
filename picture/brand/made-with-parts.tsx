// What the styles of the product's own outro are put together from: ground, light, mark, name and address.
import type { CSSProperties, ReactNode } from "react"
import config from "../../config/brand-outro.json" with { type: "json" }
import { AbsoluteFill, Img } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"
import { MARK_BARS, MARK_BOUNDS, MARK_PLAY_ORIGIN, MARK_STROKE, PLAY_ROUNDING, playPath } from "./mark.ts"
import { backdropImage, glowImage } from "./soft-images.ts"

type GroundProps = {
  width: number
  height: number
  color: string
  light: readonly [string, string, string]
  children: ReactNode
}

/**
 * The flat colour lies under the stretched backdrop image, and the children are painted over both.
 * Clipping is needed because a Glow can exceed the frame: the one in Lamp is 2376 pixels wide at
 * 1920 by 1080.
 */
export function Ground({ width, height, color, light, children }: GroundProps) {
  return (
    <AbsoluteFill style={{ overflow: "hidden", backgroundColor: color, fontFamily: FONT_STACK }}>
      <Img
        src={backdropImage(width, height, light)}
        style={{ position: "absolute", top: 0, left: 0, width: "100%", height: "100%" }}
      />
      {children}
    </AbsoluteFill>
  )
}

/** Round light around a point. */
export function Glow({
  color,
  x,
  y,
  side,
  opacity,
}: {
  color: string
  x: number
  y: number
  side: number
  opacity: number
}) {
  // `x` and `y` are the centre, so half the side is taken off to find the corner. For Still at
  // 1920 by 1080, the centre 960, 324 and side 1188 give a shift of 366, -270.
  return (
    <Img
      src={glowImage(color)}
      style={{
        position: "absolute",
        top: 0,
        left: 0,
        width: side,
        height: side,
        transform: `translate(${x - side / 2}px, ${y - side / 2}px)`,
        opacity,
      }}
    />
  )
}

/**
 * A bar by its top left corner and size. The unit is the caller's: mark units inside Mark, frame
 * pixels in Line.
 */
export type Box = { x: number; y: number; w: number; h: number }

const SETTLED_BARS = MARK_BARS.map(([x, y, w]): Box => ({ x, y, w, h: MARK_STROKE }))

type MarkProps = {
  /** Height in pixels. */
  size: number
  bars?: readonly Box[]
  play?: number
  color: string
  playColor: string
  style?: CSSProperties
}

/**
 * The width follows from the bounds, so a size of 66 gives 69 pixels. Overflow has to stay
 * visible: the key's tip is at 84.98 and its rounding stroke adds 1.37, which passes the right
 * bound of 85. `style` is spread last and can override these defaults.
 */
export function Mark({ size, bars = SETTLED_BARS, play = 1, color, playColor, style }: MarkProps) {
  const { x, y, width, height } = MARK_BOUNDS
  return (
    <svg
      viewBox={`${x} ${y} ${width} ${height}`}
      width={(size * width) / height}
      height={size}
      style={{ display: "block", flexShrink: 0, overflow: "visible", ...style }}
      aria-hidden="true"
    >
      <Bars boxes={bars} color={color} />
      <PlayKey amount={play} color={playColor} />
    </svg>
  )
}

/** Round bars; one that is shorter than its height is a dot fading in. */
export function Bars({ boxes, color }: { boxes: readonly Box[]; color: string }) {
  // A bar of width 6.5 and height 13 is drawn as a full dot at opacity 0.5. Above width 13 the
  // opacity stays 1 and the bar grows to the right.
  return boxes.map(
    ({ x, y, w, h }, i) =>
      w > 0.5 && (
        <rect
          key={i}
          x={x}
          y={y}
          width={Math.max(w, h)}
          height={h}
          rx={h / 2}
          fill={color}
          opacity={Math.min(1, w / h)}
        />
      ),
  )
}

/**
 * The transform reads from right to left: the origin is moved to zero, scaled, and moved back, so
 * the key grows about that point. `press` changes the size but not the opacity, so a pressed key
 * shrinks without fading.
 */
export function PlayKey({ amount, press = 1, color }: { amount: number; press?: number; color: string }) {
  if (amount <= 0) return null
  const { x, y } = MARK_PLAY_ORIGIN
  return (
    <path
      d={playPath()}
      fill={color}
      stroke={color}
      strokeWidth={PLAY_ROUNDING}
      strokeLinejoin="round"
      transform={`translate(${x} ${y}) scale(${amount * press}) translate(${-x} ${-y})`}
      opacity={amount}
    />
  )
}

export type WordmarkSwitches = { showEnglish: boolean; showChinese: boolean }
type TextProps = { size: number; color: string }

/**
 * With both names off nothing is rendered, so no empty line box is left. The gap shows only
 * between two names, and baseline alignment sets both scripts on one line.
 */
export function Wordmark({ showEnglish, showChinese, size, color }: WordmarkSwitches & TextProps) {
  if (!showEnglish && !showChinese) return null
  return (
    <div
      style={{
        display: "flex",
        alignItems: "baseline",
        gap: 0.32 * size,
        fontSize: size,
        lineHeight: 1,
        whiteSpace: "nowrap",
        color,
      }}
    >
      {showEnglish && <span style={{ fontWeight: 700, letterSpacing: "-0.015em" }}>Sorvane</span>}
      {showChinese && <span style={{ fontWeight: 600, letterSpacing: "0.08em" }}>澄幕</span>}
    </div>
  )
}

export function Address({ size, color }: TextProps) {
  return (
    <div
      style={{
        fontSize: size,
        fontWeight: 500,
        letterSpacing: "0.1em",
        lineHeight: 1.3,
        whiteSpace: "nowrap",
        color,
      }}
    >
      {config.website}
    </div>
  )
}
