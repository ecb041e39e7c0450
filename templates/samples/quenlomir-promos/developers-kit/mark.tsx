// The brand mark on its square of 100 units: two whole bars, a short one, and the play key beside it.
import { clamp } from "@quenlomir/scene"
import { css, n2, type Pal, place } from "./clock.tsx"

/**
 * Height of a bar. Its ends are half circles, so their radius is half of this, 6.5.
 */
export const MARK_STROKE = 13
/** Left, top and width of each bar. */
export const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * Left edge, middle height and height of the triangle, before its rounding stroke is added.
 */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * The play key's stroke reaches a little past the right and bottom of this box, to about 86.3 and
 * 86.2, so Mark leaves its overflow visible.
 */
export const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
const PLAY_ROUNDING = 2.73
const PLAY_LENGTH = 0.9 * MARK_PLAY.h
/**
 * The point that stays put while the key grows, 35% of the way from its flat side to its tip.
 */
const PLAY_ORIGIN = { x: MARK_PLAY.x + 0.35 * PLAY_LENGTH, y: MARK_PLAY.cy }

const playPath = () => {
  const { x, cy, h } = MARK_PLAY
  return `M${x} ${n2(cy - h / 2)}L${n2(x + PLAY_LENGTH)} ${cy}L${x} ${n2(cy + h / 2)}Z`
}

export function roundedRect(x: number, y: number, w: number, h: number, r: number): string {
  // The radius never exceeds half a side, so a bar only as wide as its stroke comes out as a
  // circle.
  const q = Math.min(r, w / 2, h / 2)
  const arc = (toX: number, toY: number) => `A${n2(q)} ${n2(q)} 0 0 1 ${n2(toX)} ${n2(toY)}`
  const top = `M${n2(x + q)} ${n2(y)}H${n2(x + w - q)}${arc(x + w, y + q)}V${n2(y + h - q)}`
  return `${top}${arc(x + w - q, y + h)}H${n2(x + q)}${arc(x, y + h - q)}V${n2(y + q)}${arc(x + q, y)}Z`
}

/** 1 in a bar, 2 in the play key, else 0. */
export function markHit(mx: number, my: number): 0 | 1 | 2 {
  const r = MARK_STROKE / 2
  for (const [x, y, width] of MARK_BARS) {
    // Measures from the nearest point on the bar's centre line, which stops one radius short of
    // both ends. In the first bar, (17, 21) is 5.5 off both ways, and 60.5 is more than 42.25, so
    // that corner is outside.
    if ((mx - clamp(mx, x + r, x + width - r)) ** 2 + (my - y - r) ** 2 <= r * r) return 1
  }
  const { x, cy, h } = MARK_PLAY
  const pad = PLAY_ROUNDING / 2
  // Half the triangle's height at mx: 11.375 at the flat side, 0 at the tip. The pad stands for
  // the stroke around it.
  const half = (h / 2) * (1 - (mx - x) / PLAY_LENGTH)
  return mx >= x - pad && mx <= x + PLAY_LENGTH + pad && Math.abs(my - cy) <= half + pad ? 2 : 0
}

type MarkProps = {
  left: number
  top: number
  height: number
  pal: Pal
  /** How far each bar has grown. */
  bars?: number[]
  /** The size of the play key. */
  play?: number
  barColor?: string
  glow?: number
  opacity?: number
}

export function Mark({ left, top, height, pal, bars = [], play = 1, barColor, glow = 0, opacity = 1 }: MarkProps) {
  const { x, y, width, height: tall } = MARK_BOUNDS
  const scale = height / tall
  const grownBy = (factor: number) =>
    `translate(${PLAY_ORIGIN.x} ${PLAY_ORIGIN.y}) scale(${factor}) translate(${-PLAY_ORIGIN.x} ${-PLAY_ORIGIN.y})`
  return (
    <svg
      width={width * scale}
      height={height}
      viewBox={`${x} ${y} ${width} ${tall}`}
      style={{ ...place(left, top), overflow: "visible", opacity }}
    >
      {MARK_BARS.map(([barX, barY, barWidth], i) => {
        // A missing entry counts as a whole bar.
        const grown = clamp(bars[i] ?? 1)
        if (!grown) return null
        // A bar starts as a circle at its left end and stays 13 wide until its grown width exceeds
        // that.
        const d = roundedRect(barX, barY, Math.max(MARK_STROKE, barWidth * grown), MARK_STROKE, MARK_STROKE / 2)
        return <path key={i} d={d} fill={barColor ?? css(pal.text)} opacity={Math.min(1, 3 * grown)} />
      })}
      {play > 0 && (
        <g transform={grownBy(play)} fill={css(pal.accent)}>
          {glow > 0 && (
            <path
              d={playPath()}
              transform={grownBy(1.5)}
              opacity={0.35 * glow}
              style={{ filter: `blur(${3 * glow}px)` }}
            />
          )}
          <path d={playPath()} stroke={css(pal.accent)} strokeWidth={PLAY_ROUNDING} strokeLinejoin="round" />
        </g>
      )}
    </svg>
  )
}
