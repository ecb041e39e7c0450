// Along the river by bicycle. The lane's middle is the way that the scene lays its arrows on.
import { between, blob, box, fill, form, glow, ink, leaf, oval, place, puff, soft, times } from "../../paint/brush.ts"
import { ownArm, WEARER } from "./people.ts"

/** x, y, and the lane's width there. */
const LANE = [
  [560, 1960, 1260],
  [608, 1600, 760],
  [634, 1400, 500],
  [640, 1262, 372],
  [638, 1180, 308],
  [668, 1062, 232],
  [740, 975, 190],
  [850, 915, 160],
  [970, 880, 140],
  [1110, 852, 124],
  [1260, 826, 110],
]

/** The lane's edge, or a line between its edges: from -1, left, to 1. */
function edge(k: number): [number, number][] {
  // Shifts each point of the lane sideways, at a right angle to its course there. The points run
  // from near to far, up the picture, so a positive k goes right. At the first point k = -1 gives
  // about (-64, 1914) and k = 1 about (1184, 2006). Values beyond 1 lie outside the lane, as its
  // pale border at 1.16 does.
  return LANE.map(([x, y, width], i) => {
    // The course at a point is taken from its two neighbours, which keeps the edge smooth in the
    // bend. At either end the index is held inside the list, and the point itself stands in for
    // the neighbour it lacks.
    const [before, after] = [LANE[Math.max(0, i - 1)], LANE[Math.min(LANE.length - 1, i + 1)]]
    const heading = Math.atan2(after[1] - before[1], after[0] - before[0])
    const off = (k * width) / 2
    // The factor 0.55 flattens the vertical part of the shift, since the ground is seen at a
    // slant.
    return [x - Math.sin(heading) * off, y + Math.cos(heading) * off * 0.55]
  })
}
const joined = (points: [number, number][]) => points.map(([x, y]) => `${x.toFixed(0)} ${y.toFixed(0)}`).join()
/**
 * Goes out along one edge and back along the other. Without the reversal the outline would cross
 * itself.
 */
const band = (from: number, to: number) => blob(`${joined(edge(from))}!,${joined(edge(to).reverse())}!`)

/**
 * The foot is at (x, y), and each measure is multiplied by size here instead of by place(). The
 * crown is painted over the top of the trunk.
 */
const tree = (x: number, y: number, size: number) =>
  soft(8, fill(oval(x + 30 * size, y + 4, 90 * size, 12 * size), "#2c5a48", 0.45)) +
  ink(`${x} ${y} ${22 * size}, ${x + 4} ${y - 150 * size} ${14 * size}`, "#7a5444") +
  form(
    puff(x, y - 210 * size, 104 * size, 116 * size, 9),
    ["#b4d878", "#559a68"],
    soft(12, fill(oval(x - 40 * size, y - 260 * size, 50 * size, 46 * size), "#e4f4a0", 0.7)),
    soft(12, fill(oval(x + 50 * size, y - 150 * size, 70 * size, 46 * size), "#34785c", 0.55)),
  )

const lamp = (x: number, y: number, size: number) =>
  ink(`${x} ${y} ${9 * size}, ${x} ${y - 250 * size} ${7 * size}`, "#3f5560") +
  ink(`${x} ${y - 250 * size} ${7 * size}, ${x + 44 * size} ${y - 262 * size} ${8 * size}`, "#3f5560") +
  fill(oval(x + 50 * size, y - 256 * size, 20 * size, 8 * size), "#fff4d0")

/**
 * Painted from far to near: sky, town, water, banks, lane, then the bicycle, with the arms last so
 * that the hands lie on the grips. The right arm is the left one mirrored across the 1080 width.
 */
export const bike = () =>
  [
    fill(box(0, 0, 1080, 1920), ["#2268b0", "#3f8ccc", "#8cc8e8", "#fff0d0", "#fff0d0"]),
    glow(300, 690, 400, "#fff2c4", 0.7),
    ...[
      [240, 130, 170, 38],
      [810, 170, 190, 40],
      [520, 590, 130, 26],
    ].map(([x, y, rx, ry]) => fill(puff(x, y, rx, ry, 8), "#fffaf0", 0.88)),
    // The town beyond the water.
    times(15, i => {
      // Houses start 56 apart and are at most 54 wide, so they do not touch. Their tops vary, but
      // each ends at y 830, below the water's upper edge at 822.
      const [x, top] = [i * 56 - 20, 640 + between(0, 110)]
      return fill(box(x, top, between(36, 54), 830 - top), ["#a4c6d8", "#cfdcd8"])
    }),
    fill(blob("-20 800!, 200 770, 460 792, 700 764, 900 780, 1100 740!, 1100 880!, -20 880!"), ["#8ec08c", "#6aa884"]),
    fill(box(0, 822, 1080, 460), ["#8fd0e4", "#5aa8c8", "#3f88b0"]),
    times(34, () => {
      const [x, y] = [between(-20, 560), between(836, 1200)]
      // Ripples grow towards the viewer: half a ripple is about 21 long at y 836 and 79 at y 1200.
      const w = 20 + (y - 830) * 0.16
      return ink(`${x - w} ${y} 1, ${x} ${y - 2} ${3 + (y - 830) * 0.01}, ${x + w} ${y} 1`, "#e8fbff", 0.7)
    }),
    place(
      { x: 210, y: 900, size: 0.8 },
      fill(blob("-70 0!, 70 0!, 46 24!, -50 24!"), "#fff6e4"),
      fill(blob("-4 -8!, -4 -120!, 60 -12!"), "#ff8a6a"),
    ),
    // The bank, and the green on the far side of the bend.
    fill(blob("420 838!, 700 812, 1100 770!, 1100 1100!, 700 1060!, 560 960"), ["#a8d47c", "#7cb868"]),
    fill(blob("-20 1330!, 180 1210, 380 1090, 500 960, 640 880, 820 846, 1100 820!, 1100 1960!, -20 1960!"), [
      "#a4d274",
      "#74b060",
      "#4f9054",
    ]),
    tree(792, 842, 0.42),
    tree(930, 826, 0.5),
    tree(1046, 812, 0.6),
    fill(band(-1.16, 1.16), "#fff6e0"),
    fill(band(-1, 1), ["#d88a70", "#c87864", "#a85e54"]),
    times(9, i => {
      const middle = edge(0)
      // A dash starts on one point of the lane and ends halfway to the next, which leaves a gap of
      // the same length. The first goes from (560, 1960) to (584, 1780).
      const [[x, y], [u, v]] = [middle[Math.min(9, i)], middle[Math.min(9, i) + 1]]
      // The dash narrows with the lane, from about 28 at the first point to 3 at the ninth.
      const w = LANE[i][2] * 0.022
      return ink(`${x} ${y} ${w}, ${(x + u) / 2} ${(y + v) / 2} ${w * 0.85}`, "#fff6e0", 0.75)
    }),
    lamp(470, 1084, 0.8),
    lamp(250, 1240, 1.25),
    tree(1010, 1210, 0.7),
    tree(1100, 1440, 1.3),
    times(44, () => {
      const [x, y] = [between(-10, 210), between(1340, 1600)]
      return fill(leaf(x, y, between(22, 44), between(-110, -70), 9), between(0, 1) > 0.5 ? "#3f8450" : "#8cc468")
    }),
    times(14, i => fill(oval(between(10, 220), 1330 + i * 19, 8), i % 2 ? "#fff" : "#ffd05a")),
    // Her own bicycle.
    ink("560 1500 34, 556 1700 44", "#20282e"),
    ink("552 1504 8, 548 1690 10", "#8aa0aa", 0.8),
    soft(10, ink("170 1640 34, 540 1650 34, 910 1640 34", "#20282e", 0.35)),
    ink("124 1650 30, 300 1604 28, 540 1618 30, 780 1604 28, 956 1650 30", ["#dfe8ea", "#7d9098"]),
    ink("110 1656 46, 262 1612 44", "#5a3428"),
    ink("818 1612 44, 970 1656 46", "#5a3428"),
    fill(oval(540, 1628, 48, 40), ["#2c3840", "#161e24"]),
    fill(oval(404, 1586, 36, 30), ["#ffe49a", "#d89a34"]),
    fill(oval(394, 1576, 10, 7), "#fff"),
    ownArm(WEARER, "-40 1120, 0 1010, 72 880", 1.9, "closed", 12),
    place({ x: 1080, flip: true }, ownArm(WEARER, "-40 1120, 0 1010, 72 880", 1.9, "closed", 12)),
  ].join("")
