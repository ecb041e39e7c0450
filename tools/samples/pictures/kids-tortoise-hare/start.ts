// The starting place, in the morning. Runners stand on y 930 and the owl on 890; words and bubbles fill the sky.
import { between, blob, fill, form, glow, ink, paper, times, wash } from "../../paint/brush.ts"
import { border, bunting, cloud, HAZY, SUMMER, shadow, sky, speckle, tree, tuft } from "./land.ts"

/**
 * The trees stand on y 682 to 702, and the meadow, painted later with its top edge between 664 and
 * 692, hides most of their feet along with the straight bottom of the hills.
 */
const forest = () => [
  wash(
    { waver: 12, rim: 0.5 },
    fill(blob("-40 760!, -40 560!, 260 500, 620 560, 980 506, 1340 556, 1660 490, 1960 540!, 1960 760!"), [
      "#b9c6e0",
      "#dbe6dc",
    ]),
  ),
  wash(
    { waver: 8 },
    times(17, i => tree(i * 122 + between(-20, 20), 690 + between(-8, 12), between(0.62, 0.92), HAZY, "#a08a78")),
  ),
]

function meadow(): string[] {
  const grass = blob("-40 1120!, -40 668!, 400 690, 960 676, 1500 692, 1960 664!, 1960 1120!")
  return [
    wash(
      { waver: 9 },
      form(grass, ["#c4da86", "#a9cb6c", "#8fb85a"], shadow(180, 800, 330, 34), shadow(1780, 800, 300, 34)),
    ),
    wash({ waver: 12, thin: 0 }, speckle(24, 720, 860, "#7fa956")),
    wash(
      { waver: 7, thin: 0.3 },
      tree(96, 806, 1.9, SUMMER),
      tree(1846, 800, 2, SUMMER),
      tree(1650, 742, 1.05, SUMMER),
      tree(292, 744, 1, SUMMER),
    ),
  ]
}

const poles = [330, 760, 1190, 1600]
/**
 * Leaving out the first pole shifts the index, so poles[i] is the one before x: i 0 joins 330 to
 * 760, and four poles carry three lines. Each is tied at y 650, just below the pole tops at 640,
 * and sags to 684.
 */
const flags = () =>
  wash(
    { waver: 3, thin: 0.2 },
    ...poles.map(x => ink(`${x} 800 13, ${x} 640 11`, "#a9774e")),
    ...poles.slice(1).map((x, i) => bunting([poles[i], 650], [x, 650], 34, 0.9)),
  )

function track(): string[] {
  const sand = blob(
    "-40 1012!, -40 884!, 480 876, 960 880, 1440 876, 1960 884!, 1960 1012!, 1440 1020, 960 1014, 480 1020",
  )
  // Dashes 64 long with gaps of 60, along the middle of a track that runs from 884 to 1012 at its
  // ends.
  const lane = times(16, i => ink(`${i * 124 - 20} 948 4, ${i * 124 + 44} 947 5`, "#fff6e0", 0.75))
  // Both ends overshoot the sand, at 872 and 1024, so the line crosses its full width.
  const line = ink("906 872 20, 872 946 24, 838 1024 28", "#fffdf6")
  return [
    wash({ waver: 8, thin: 0.7 }, form(sand, ["#f0cd92", "#f6dba6", "#e9be7e"], lane, line)),
    wash({ waver: 10, thin: 0 }, speckle(18, 890, 1005, "#cf9a5c")),
    wash(
      { waver: 3, thin: 0.3 },
      times(20, i => tuft(i * 103 + between(-20, 20), 884, between(18, 34), [...SUMMER])),
    ),
  ]
}

/**
 * The flags follow the meadow so that their poles stand in front of its trees.
 */
export const start = () =>
  paper(
    0.18,
    ...sky(["#86c8ea", "#bfe4f0", "#fdf3d2", "#fdf3d2"]),
    glow(260, 80, 760, "#fff0bb", 0.8),
    cloud(420, 330, 0.6),
    cloud(1560, 250, 0.85),
    ...forest(),
    ...meadow(),
    flags(),
    ...track(),
    ...border(SUMMER, 70),
  )
