// The big wooden ferry. Its water line runs through y 668 of 887; the scene lays water over everything below.
import { blob, box, dry, fill, form, ink, oval, place, times, wash } from "../../paint/brush.ts"

/**
 * Heights in this file are those before boat moves everything down by 95, so the water line at 668
 * is y 573 here.
 */
const HULL =
  "110 392!, 420 452, 900 466, 1360 440, 1690 330!, 1640 470, 1540 640!, 1240 700, 620 704, 300 660!, 180 540"

/**
 * Each plank is 56 below the last and shorter at both ends, by 36 on the left and 30 on the right,
 * as the hull narrows downwards.
 */
const plank = (i: number) => {
  const y = 486 + i * 56
  return ink(
    `${130 + i * 36} ${y - 54} 3, 560 ${y + 4} 7, 1160 ${y + 4} 7, ${1660 - i * 30} ${y - 96 + i * 16} 3`,
    "#8d4f38",
    0.6,
  )
}

/**
 * Five windows end at 640 + 472 + 76 = 1188, just inside the cabin wall at 1200.
 */
const windowAt = (i: number) => {
  const x = 640 + i * 118
  return fill(box(x, 268, 76, 62), "#fffaf0") + fill(box(x + 8, 276, 60, 46), ["#8cc6d8", "#cfeaec"])
}

const cabin = () => [
  form(
    box(560, 226, 640, 236),
    "#fff3dc",
    dry(14, fill(box(1120, 226, 90, 240), "#d9c09c", 0.8)),
    times(5, windowAt),
    fill(box(560, 366, 640, 16), "#429fc1"),
  ),
  fill(blob("520 232!, 548 190!, 1224 190!, 1250 232!"), ["#5fb0cc", "#3a86a6"]),
  form(
    box(980, 66, 104, 128),
    "#e2664f",
    fill(box(980, 92, 104, 26), "#fff3dc"),
    dry(9, fill(box(1056, 60, 40, 140), "#b2443c", 0.8)),
  ),
]

const railing = () =>
  [
    ...[260, 340, 420, 500, 1270, 1360, 1450, 1540].map(x => {
      // Two straight lines stand in for the curve of the deck, one for each side of the cabin: 404
      // at x 110 falling to about 451 at x 500, and 404 again at x 1500. The posts go 16 below it,
      // so that the hull covers their feet.
      const deck = x < 900 ? 404 + (x - 110) * 0.12 : 452 - (x - 1260) * 0.2
      return ink(`${x} ${deck - 84} 7, ${x} ${deck + 16} 8`, "#c8935f")
    }),
    ink("228 338 9, 380 358 9, 540 372 9", "#d9a877"),
    ink("1240 370 9, 1400 346 9, 1580 306 9", "#d9a877"),
  ].join("")

const flag = () =>
  ink("1610 110 9, 1612 360 11", "#9a6b46") +
  fill(blob("1606 112!, 1520 128, 1450 116!, 1470 156, 1448 196!, 1530 200, 1606 186!"), "#f2bc51")

/**
 * The portholes follow a slight curve, the outer two 7.5 higher than y 540 and the middle two 1.5.
 */
const hull = () =>
  form(
    blob(HULL),
    ["#c97a4f", "#b5623f", "#96492f"],
    dry(22, ink("180 470 40, 700 520 50, 1300 500 40", "#e09a6a", 0.6)),
    fill(box(0, 560, 1774, 200), ["#3f7f9c", "#2c5f7e"]),
    ink("150 558 8, 900 562 8, 1660 558 8", "#fff3dc"),
    times(4, plank),
    ink("112 398 26, 420 458 28, 900 472 28, 1360 446 28, 1688 338 26", "#fff3dc"),
    times(
      6,
      i =>
        fill(oval(430 + i * 170, 540 - Math.abs(i - 2.5) * 3, 22), "#fbe2a0") +
        fill(oval(430 + i * 170, 540 - Math.abs(i - 2.5) * 3, 14), "#5b8ea3"),
    ),
  )

/**
 * The hull comes last because it has to cover the lower ends of cabin, railing and flagpole.
 */
export const boat = () =>
  wash({ waver: 3, thin: 0.3, pool: 0.6 }, place({ y: 95 }, flag(), ...cabin(), railing(), hull()))
