// The close: the brand's mark builds itself on the clean board, and the film's promise is written below.
import { clamp, ease, lerp } from "@quenlomir/scene"
import { backOut, type Ctx, EK, K, type Layers } from "./board.tsx"
import { MarkedLine } from "./stage.tsx"

/** The mark's size and place, and the names beside it. */
declare const LOCKUP: {
  /**
   * The left edge of the mark's bounds, their middle height, and the length of one mark unit on
   * the board: a `unit` of 2 makes the mark 138 wide.
   */
  left: number
  y: number
  unit: number
  names: readonly {
    text: string
    x: number
    y: number
    size: number
    weight: number
    ls: number
    op: number
    /** The beat on which it comes, and from how far left. */
    at: number
    slide: number
  }[]
}

// The mark stands on a square of 100 units.
export const MARK_STROKE = 13
/** Left, top and width. */
export const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]
/**
 * Mark is placed by this box, so `left` and `y` of LOCKUP refer to what is drawn and not to the
 * empty margin of the square.
 */
export const MARK_BOUNDS = { x: 16, y: 20, width: 69, height: 66 }
export const PLAY_ROUNDING = 2.73
/**
 * The middle height is that of the third bar: 67 + 13 / 2 = 73.5.
 */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
/**
 * The point about which the sign grows. Its width is 0.9 of its height, and 0.35 of that from the
 * back edge gives x = 71.67, close to the triangle's centre of gravity.
 */
export const MARK_PLAY_ORIGIN = { x: MARK_PLAY.x + 0.9 * 0.35 * MARK_PLAY.h, y: MARK_PLAY.cy }
/**
 * The corners are MARK_PLAY's values worked out and rounded, such as 73.5 - 22.75 / 2 = 62.13, so
 * a change there has to be made here too.
 */
export const playPath = () => "M64.5 62.13L84.97 73.5L64.5 84.88Z"

export function Coda(ctx: Ctx, total: number): Layers {
  const { f } = ctx
  // With a total of 300, this is 1 up to frame 286 and 0 at frame 299, where both layers are
  // empty.
  const op = 1 - clamp((f - (total - 14)) / 13)
  return {
    chalk: op > 0 && (
      <g opacity={op}>
        <MarkedLine ctx={ctx} which="close" p={K(f, 3.9, 5.6)} under={EK(f, 5.5, 6)} />
      </g>
    ),
    ui: op > 0 && (
      <g opacity={op}>
        <Mark ctx={ctx} />
        {LOCKUP.names.map(({ text, x, y, size, weight, ls, op, at, slide }) => {
          const q = EK(f, at, at + 0.6)
          const look = { fontFamily: ctx.sans, fontSize: size, fontWeight: weight, letterSpacing: ls }
          return (
            q > 0 && (
              <text key={text} x={x - slide * (1 - q)} y={y} fill={ctx.c.chalk} opacity={op * q} {...look}>
                {text}
              </text>
            )
          )
        })}
      </g>
    ),
  }
}

function Mark({ ctx: { f, c } }: { ctx: Ctx }) {
  const { left, y, unit } = LOCKUP
  const { x: ox, y: oy } = MARK_PLAY_ORIGIN
  const corner = [left - MARK_BOUNDS.x * unit, y - (MARK_BOUNDS.y + MARK_BOUNDS.height / 2) * unit]
  const key = K(f, 2.35, 2.6)
  const scale = lerp(0.35, 1, backOut(K(f, 2.35, 2.85)))
  return (
    <g transform={`translate(${corner.map(n => n.toFixed(2))}) scale(${unit.toFixed(4)})`}>
      {MARK_BARS.map(([x, top, full], i) => {
        // The bars take turns with 0.15 of a beat between them. The third ends at 2.1, before the
        // play sign starts at 2.35.
        const g = K(f, 0.15 + 0.7 * i, 0.7 + 0.7 * i)
        // A bar starts as wide as it is high, which with its rounding makes a dot, and then grows
        // to the right.
        const width = lerp(MARK_STROKE, full, ease(g))
        return (
          g > 0 && (
            <rect key={top} x={x} y={top} width={width} height={MARK_STROKE} rx={MARK_STROKE / 2} fill={c.chalk} />
          )
        )
      })}
      {key > 0 && (
        <path
          d={playPath()}
          transform={`translate(${ox} ${oy}) scale(${scale.toFixed(4)}) translate(${-ox} ${-oy})`}
          fill={c.lime}
          stroke={c.lime}
          strokeWidth={PLAY_ROUNDING}
          strokeLinejoin="round"
          opacity={clamp(2 * key)}
        />
      )}
    </g>
  )
}
