// The bed from above. Its surface lies where the scene lays the pressure map: x 660 to 1264, y 156 to 872.
import { box, fill, form, oval, paper, soft, times } from "../../paint/brush.ts"
import { line, rounded } from "./block.ts"

/**
 * The far edges follow from this: 660 + 604 = 1264 and 156 + 716 = 872. A change here also moves
 * the bed away from the scene's pressure map.
 */
const M = { x: 660, y: 156, w: 604, h: 716 }
/**
 * A box drawn in by r on all four sides. Each call gives the same r to rounded, so the two values
 * have to change together.
 */
const round = (x: number, y: number, w: number, h: number, r: number) => box(x + r, y + r, w - 2 * r, h - 2 * r)

const slipper = (x: number, y: number) =>
  fill(oval(x, y, 19, 44), "#c9a77a") +
  fill(oval(x, y - 16, 19, 26), "#8f7250") +
  fill(oval(x, y + 18, 11, 15), "#e8d2ac")

export function topdown(): string {
  const planks = times(14, i => fill(box(i * 140 - 20, -20, 137, 1120), i % 3 ? "#171d3a" : "#1b2242"))
  // Both sets run at 45 degrees, as each line goes as far sideways as the bed is high. They mirror
  // each other about x 962, the middle of the bed.
  const seams = [
    times(17, i => line(`M${M.x - 500 + i * 86} ${M.y}l${M.h} ${M.h}`, "#101a40", 4, 0.7)),
    times(17, i => line(`M${M.x + 1104 - i * 86} ${M.y}l${-M.h} ${M.h}`, "#101a40", 4, 0.7)),
  ].join("")
  // Larger shapes come first. The gold one stays visible only as a 4 pixel edge, because the navy
  // one on top is 4 smaller on each side.
  return paper(
    0.08,
    fill(box(-20, -20, 1960, 1120), "#0e1430"),
    planks,
    soft(3, fill(box(430, 380, 1064, 640), "#2b2f58"), fill(box(450, 400, 1024, 600), "#343a68")),
    slipper(560, 640),
    slipper(606, 648),
    soft(26, fill(box(M.x - 40, M.y - 60, M.w + 80, M.h + 120), "#02040c", 0.75)),
    rounded(round(M.x - 30, 134, M.w + 60, 40, 10), "#4a3f55", 10),
    rounded(round(M.x - 18, 140, M.w + 36, M.h + 40, 22), "#3a3350", 22),
    rounded(round(M.x, M.y, M.w, M.h, 26), "#f2c27b", 26),
    rounded(round(M.x + 4, M.y + 4, M.w - 8, M.h - 8, 24), "#1b2854", 24),
    form(box(M.x + 8, M.y + 8, M.w - 16, M.h - 16), "transparent", seams),
    // One for the whole width: the scenes have a sleeper in the middle, or two.
    soft(10, fill(box(700, 190, 526, 96), "#060a1c", 0.6)),
    rounded(round(692, 172, 540, 104, 36), "#47547f", 36),
    soft(14, fill(oval(962, 214, 220, 26), "#6878a8", 0.7)),
    soft(60, fill(oval(962, 520, 220, 300), "#5470c0", 0.16)),
  )
}
