// The long road. The sun of the scene crosses the sky from (190, 420) over (630, 230) to (1070, 420). The hare's bed is
// at (1560, 770), and the tortoise walks from (150, 1000) over (1000, 930) to (1900, 950).
import {
  between,
  blob,
  dry,
  fill,
  form,
  ink,
  leaf,
  oneOf,
  oval,
  paper,
  puff,
  stroke,
  times,
  wash,
} from "../../paint/brush.ts"
import { border, cloud, HAZY, SUMMER, shadow, sky, speckle, tree, tuft } from "./land.ts"

/**
 * Painted from far to near. The straight lower edges at 820 and 860 are not meant to be seen: the
 * nearer ridge covers the first, and the meadow, whose top edge runs between 712 and 790, covers
 * both.
 */
const hills = () => [
  wash(
    { waver: 12, rim: 0.5 },
    fill(blob("-40 820!, -40 610!, 240 580, 560 620, 860 584, 1200 616, 1560 560, 1960 600!, 1960 820!"), [
      "#b4bedf",
      "#dfe6e2",
    ]),
  ),
  wash(
    { waver: 9 },
    fill(blob("-40 860!, -40 690!, 300 650, 700 700, 1100 668, 1500 690, 1960 640!, 1960 860!"), [
      "#cfe0a0",
      "#b7d184",
    ]),
  ),
  wash(
    { waver: 5, thin: 0.3 },
    ...[
      [70, 700, 0.5],
      [150, 688, 0.42],
      [420, 688, 0.4],
      [800, 706, 0.46],
      [880, 700, 0.36],
      [1180, 694, 0.5],
    ].map(([x, y, size]) => tree(x, y, size, HAZY)),
  ),
]

function meadow(): string[] {
  const grass = blob("-40 1120!, -40 790!, 420 760, 900 742, 1250 730, 1560 712, 1960 720!, 1960 1120!")
  // The shadow at (1590, 776) belongs under the hare's bed, so it has to move if the bed does.
  return [
    wash({ waver: 9 }, form(grass, ["#bcd67c", "#a2c766", "#8ab456"], shadow(1590, 776, 320, 46))),
    wash({ waver: 12, thin: 0 }, speckle(22, 780, 880, "#7fa956")),
    wash(
      { waver: 3, thin: 0.3 },
      times(15, i => tuft(i * 92 + between(-30, 30), between(800, 860), between(26, 44), [...SUMMER])),
    ),
  ]
}

function road(): string[] {
  // The upper edge climbs from 950 at the left to 872 at x 1000 and then sinks a little to 892.
  // The tortoise's walk keeps near the middle of this band: at x 1000 the sand lies between 872
  // and 980, and the walk passes at 930. Reshaping the road means checking the walk too.
  const sand = blob(
    "-40 1060!, -40 950!, 300 936, 700 900, 1000 872, 1500 880, 1960 892!, 1960 996!, 1500 990, 1000 980, 700 1012, 300 1050",
  )
  // The ruts follow the edges of the sand, the far one 26 below the upper edge at each point and
  // the near one 22 to 28 above the lower. The near one is also thicker, which brings it forward.
  const ruts = [
    "-40 976 3, 300 962 5, 700 926 5, 1000 898 5, 1500 906 5, 1960 918 3",
    "-40 1034 4, 300 1022 7, 700 986 7, 1000 956 7, 1500 966 7, 1960 974 4",
  ]
  return [
    wash(
      { waver: 9, thin: 0.7 },
      form(
        blob(
          "-40 1060!, -40 950!, 300 936, 700 900, 1000 872, 1500 880, 1960 892!, 1960 996!, 1500 990, 1000 980, 700 1012, 300 1050",
        ),
        ["#eecb90", "#f6dba6", "#e6ba7a"],
        ruts.map(rut => ink(rut, "#cf9a5c", 0.4)).join(""),
        dry(18, fill(sand, "#fff0cc", 0.12)),
      ),
    ),
    wash(
      { waver: 3, thin: 0.3 },
      times(12, i => fill(oval(i * 170 + between(0, 90), between(930, 990), between(7, 14), between(4, 8)), "#b99a80")),
    ),
  ]
}

/** The great tree at the hare's head, its crown clear of the sun's way. */
function shade(): string[] {
  // The trunk ends at y 330, inside the crown that is painted over it.
  const trunk =
    "1700 786!, 1752 748, 1772 640, 1764 500, 1790 330!, 1858 330!, 1850 500, 1862 640, 1890 740, 1950 790!, 1880 778, 1830 796!, 1770 780"
  const bark = times(12, () => {
    const [x, y] = [between(1776, 1846), between(430, 690)]
    return ink(`${x} ${y} 1, ${x + between(-5, 5)} ${y + 35} 4, ${x} ${y + 76} 1`, "#6b4a3a", 0.55)
  })
  // Middle and radii of each mass. The leftmost reaches to 1540 - 170 = 1370, which is 300 right
  // of the sun's last place at x 1070. Widening or moving it to the left uses up that room.
  const masses = [
    [1540, 330, 170, 104],
    [1800, 360, 190, 100],
    [1640, 190, 210, 130],
    [1860, 150, 200, 150],
  ]
  // Runs once for each of the summer greens, with i as 0, 1 and 2 from dark to light. Only the
  // last and lightest pass scatters the 40 loose leaves over the whole crown.
  const layer = (colour: string, i: number) =>
    wash(
      { waver: 10 },
      ...masses.map(([x, y, rx, ry]) => {
        // Each lighter pass is smaller and sits further up and to the left, leaving the darker one
        // visible below and to the right. On the first mass the last pass has k 0.5, so its radii
        // are 85 and 52 and its middle moves from (1540, 330) to about (1506, 293).
        const k = 1 - i * 0.25
        const [cx, cy] = [x - i * rx * 0.1, y - i * ry * 0.18]
        // The leaves sit at 94 per cent of the radius and break up the smooth edge of the mass.
        // The angle is in radians for the cosine and sine; times 57.3 it becomes degrees, so a
        // leaf points roughly outwards, give or take 40.
        const leaves = times(16, () => {
          const a = between(0, 6.28)
          return fill(
            leaf(
              cx + Math.cos(a) * rx * k * 0.94,
              cy + Math.sin(a) * ry * k * 0.94,
              between(28, 44),
              a * 57.3 + between(-40, 40),
            ),
            colour,
          )
        })
        return fill(puff(cx, cy, rx * k, ry * k, 11), colour) + leaves
      }),
      i === 2
        ? times(40, () =>
            fill(leaf(between(1420, 1900), between(90, 420), 34, between(0, 360)), oneOf(["#c9dc7e", "#86b25a"]), 0.8),
          )
        : "",
    )
  // Branch and trunk first, then the crown over their upper ends, and the grass last, over the
  // foot of the trunk.
  return [
    wash(
      { waver: 7, thin: 0.4 },
      fill(stroke("1800 520 46, 1700 420 30, 1600 370 16"), "#94694a"),
      form(blob(trunk), "#a87b55", dry(12, ink("1880 760 70, 1850 560 44, 1850 360 40", "#6b4a3a", 0.7)), bark),
    ),
    ...SUMMER.map(layer),
    wash(
      { waver: 3, thin: 0.3 },
      ...[1390, 1450, 1700, 1760, 1880].map(x => tuft(x, 800, between(30, 46), [...SUMMER])),
    ),
  ]
}

/**
 * The order is the depth of the scene, from the sky to the grass at the lower edge. The road has
 * to follow the meadow it crosses, and the tree follows both because it stands in front of them.
 */
export const path = () =>
  paper(
    0.18,
    ...sky(["#8dcbea", "#bde2ef", "#e6f0e4", "#fdf1d0"]),
    cloud(900, 120, 0.6),
    cloud(240, 170, 0.5),
    ...hills(),
    ...meadow(),
    ...road(),
    ...shade(),
    ...border(SUMMER, 52),
  )
