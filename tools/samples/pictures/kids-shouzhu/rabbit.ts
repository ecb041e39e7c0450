// The rabbit: it runs, tumbles back, sits dazed, and hangs happily in somebody's arms.
import { blob, dry, fill, form, ink, leaf, oval, type Placing, place } from "../../paint/brush.ts"
import { INK, painted } from "./paper.ts"

const [FUR, SHADE, CREAM, ROSE] = ["#d9a06a", "#b47a46", "#fff1dc", "#f4a6a0"]

/**
 * The ear grows straight up from its root at the origin, so `turn` swings it about the root. The
 * pink starts 20 up and is 156 long, ending at 176 and leaving a rim of fur below the tip at 200.
 */
const ear = (at: Placing, bend = 0) =>
  place(at, fill(leaf(0, 0, 200, -90, 74, bend), FUR), fill(leaf(0, -20, 156, -90, 38, bend), ROSE))

/**
 * Made once, when the module loads, in the head's own coordinates. The keys are also the values
 * that `head` accepts.
 */
const EYES = {
  open: fill(oval(34, -14, 15, 21), INK) + fill(oval(39, -21, 6), "#fff"),
  wide: fill(oval(32, -14, 26, 29), "#fff") + fill(oval(38, -12, 14, 17), INK) + fill(oval(43, -19, 5), "#fff"),
  swirl: ink("30 -14 3, 38 -22 5, 48 -12 5, 38 0 5, 22 -6 5, 22 -26 5, 42 -36 5, 60 -20 3", INK),
  happy: ink("12 -8 3, 26 -26 7, 44 -26 7, 58 -8 3", INK),
}

/** Its middle is the origin; it looks to the right. */
export function head(at: Placing, eyes: keyof typeof EYES, ears: readonly [number, number] = [-18, 14]): string {
  // The ears go first so that the skull covers their roots. `ears` holds their two turns, the left
  // one first, on top of the turn of the head itself. The marks come back unwashed, so the caller
  // wraps them in `painted`.
  return place(
    at,
    ear({ x: -34, y: -70, turn: ears[0] }),
    ear({ x: 14, y: -78, turn: ears[1] }),
    form(
      blob("0 -98, 74 -78, 112 -10, 92 56, 20 88, -60 76, -102 10, -74 -72"),
      FUR,
      dry(9, ink("-96 20 40, -40 84 40", SHADE, 0.7)),
      fill(oval(84, 40, 50, 40), CREAM),
    ),
    EYES[eyes],
    fill(oval(2, 26, 24, 16), ROSE, 0.9),
    fill(blob("94 8!, 122 8!, 108 26!"), "#e0736c"),
    ink("108 26 3, 100 42 5, 82 40 3", INK),
  )
}

/**
 * Each pose paints it before the belly, which then covers its inner side.
 */
const tail = (x: number, y: number) => fill(oval(x, y, 38, 34), CREAM)
/**
 * Each point is x, y and width; the widths shrink towards the foot.
 */
const paw = (points: string, colour = FUR) => ink(points, colour)

/**
 * `light` is the course of strokes laid in SHADE, so it darkens the fur rather than lightening it.
 */
const belly = (d: string, light: string) => form(d, FUR, dry(12, ink(light, SHADE, 0.6)))

/**
 * The two legs in SHADE come before the body and read as the far side; the two in plain fur come
 * after it. The head is last and covers the neck.
 */
export const running = () =>
  painted(
    paw("-110 60 70, -200 120 54, -262 130 40", SHADE),
    paw("110 60 60, 190 110 44, 250 84 36", SHADE),
    tail(-226, -30),
    belly(blob("-210 0, -150 -100, -20 -116, 120 -96, 190 -20, 130 70, -20 96, -160 80"), "-180 80 60, 100 90 60"),
    fill(oval(10, 74, 110, 26), CREAM),
    paw("-120 40 96, -190 110 60, -240 168 44"),
    paw("120 40 60, 214 60 46, 284 30 38"),
    head({ x: 176, y: -130, turn: -6 }, "wide", [-16, 8]),
  )

/**
 * The head lies to the left and tips back by 24 while three paws reach out to the right, over the
 * belly: it is falling backwards.
 */
export const tumbling = () =>
  painted(
    paw("-60 60 60, -150 140 48, -210 190 38", SHADE),
    tail(-10, 176),
    belly(blob("-140 20, -90 -96, 30 -120, 140 -50, 150 70, 60 160, -70 150"), "-120 120 60, 100 130 60"),
    fill(blob("60 -70, 120 -10, 110 70, 40 110, 10 20"), CREAM),
    paw("90 60 90, 200 60 56, 280 -10 44"),
    paw("60 110 80, 170 160 50, 256 140 42"),
    paw("40 -60 54, 140 -130 42, 200 -190 36"),
    head({ x: -70, y: -130, turn: -24 }, "swirl", [-44, 8]),
  )

/**
 * The ears hang out to both sides: with the head's turn of 8, -88 and 84 become -80 and 92, nearly
 * level.
 */
export const sitting = () =>
  painted(
    tail(-182, 146),
    belly(blob("-20 -90, 80 -60, 130 60, 120 170, 0 196, -120 184, -166 90, -110 -30"), "-140 170 70, 90 190 70"),
    fill(blob("40 -50, 104 40, 90 130, 20 150, 0 40"), CREAM),
    paw("-70 130 96, 10 184 56, 90 188 44"),
    paw("70 150 60, 140 184 48, 212 186 40", SHADE),
    paw("60 -10 46, 110 60 38, 84 116 34"),
    head({ x: 30, y: -150, turn: 8 }, "swirl", [-88, 84]),
  )

/** Held under its arms: its middle is the origin. */
export const held = (at: Placing) =>
  place(
    at,
    painted(
      tail(-84, 96),
      belly(blob("-60 -70, 60 -70, 92 30, 70 130, -50 140, -96 40"), "-80 120 50, 70 130 50"),
      fill(oval(14, 50, 46, 66), CREAM),
      paw("-40 110 60, -60 180 46, -30 214 38"),
      paw("40 110 60, 60 176 46, 96 204 38"),
      head({ x: 6, y: -136, turn: 4 }, "happy", [-24, 18]),
    ),
  )

/** Only the head, over something that hides the rest. */
export const peeping = (at: Placing) => painted(head(at, "happy", [-14, 12]))
