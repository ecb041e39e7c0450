// The finish, in golden evening light. The scene ties its tape to the arch's left post at (1262, 560), draws the line
// from (1268, 650) to (1175, 1080), and stands the crowd between y 655 and 675.
import { between, blob, box, fill, form, glow, ink, paper, times, wash } from "../../paint/brush.ts"
import { border, bunting, cloud, type Greens, shadow, sky, speckle, tree, tuft } from "./land.ts"

/**
 * Paints the whole backdrop in one pass from far to near: sky and light, hills and trees, lawn,
 * arch, sand, then the border. Each layer runs on below the upper edge of the next, which hides
 * its end: the hills reach y 700 under a lawn that starts near 590, and the lawn goes on under the
 * sand. Raising or lowering one edge means checking its neighbour.
 */
const EVENING: Greens = ["#6f8f4c", "#9db058", "#d3c565"]
const DISTANT: Greens = ["#a9a07e", "#c4b788", "#e0cf92"]

const distance = () => [
  wash(
    { waver: 12, rim: 0.5 },
    fill(blob("-40 700!, -40 470!, 300 420, 700 480, 1100 430, 1500 470, 1960 410!, 1960 700!"), [
      "#c3a8c4",
      "#ecc9ac",
    ]),
  ),
  wash(
    { waver: 8 },
    times(17, i => tree(i * 122 + between(-24, 24), 610 + between(-8, 8), between(0.6, 0.88), DISTANT, "#a3806c")),
  ),
]

function lawn(): string[] {
  const grass = blob("-40 1120!, -40 588!, 500 600, 960 592, 1500 602, 1960 586!, 1960 1120!")
  return [
    wash({ waver: 8 }, form(grass, ["#dccf7c", "#b9c067", "#9bb058"], shadow(860, 672, 1000, 14, "#7a8a48"))),
    wash({ waver: 6, thin: 0.3 }, tree(70, 660, 1.6, EVENING)),
    wash(
      { waver: 3, thin: 0.3 },
      times(20, i => tuft(i * 100 + between(-20, 20), 702, between(16, 30), [...EVENING])),
    ),
  ]
}

function arch(): string {
  // The post is centred on x, from y 340 to 654. Its slanted bands are 60 wide against the post's
  // 38, so they cross it fully.
  const post = (x: number) =>
    form(
      box(x - 19, 340, 38, 314),
      "#e85a4f",
      times(8, i =>
        fill(
          blob(
            `${x - 30} ${280 + i * 56}!, ${x + 30} ${250 + i * 56}!, ${x + 30} ${276 + i * 56}!, ${x - 30} ${306 + i * 56}!`,
          ),
          "#fffaf0",
        ),
      ),
    )
  // Two rows of 24. Only squares with an odd sum are painted; the pale panel shows through as the
  // others. They span x 1262 to 1874, just inside that panel.
  const squares = times(48, i => {
    const [column, row] = [i % 24, Math.floor(i / 24)]
    return (column + row) % 2 ? fill(box(1262 + column * 25.5, 352 + row * 30, 25.5, 30), "#4a3a34") : ""
  })
  // The beam follows the posts to cover their tops, and the squares follow the panel.
  return wash(
    { waver: 3, thin: 0.2, rim: 0.5 },
    bunting([96, 392], [1250, 436], 36, 1.05),
    post(1268),
    post(1868),
    fill(box(1246, 340, 644, 84), "#c9483e"),
    fill(box(1256, 348, 624, 68), "#fffaf0"),
    squares,
    ink("1268 322 30, 1268 326 30", "#ffc93c"),
    ink("1868 322 30, 1868 326 30", "#ffc93c"),
  )
}

function track(): string[] {
  const sand = blob(
    "-40 1056!, -40 704!, 500 698, 960 702, 1440 698, 1960 704!, 1960 1056!, 1440 1062, 960 1056, 500 1062",
  )
  // A lane line that rises 3 in the middle.
  const lane = (y: number) => ink(`-40 ${y} 5, 960 ${y - 3} 6, 1960 ${y} 5`, "#fff3d6", 0.7)
  return [
    wash({ waver: 7, thin: 0.7 }, form(sand, ["#e9b57c", "#f3cd94", "#dfa468"], lane(790), lane(930))),
    wash({ waver: 10, thin: 0 }, speckle(34, 715, 1040, "#b97c48")),
  ]
}

export const finish = () =>
  paper(
    0.18,
    ...sky(["#f2a66e", "#f8c48a", "#fde0ae", "#fdeecb"]),
    glow(1560, 380, 900, "#ffd98a", 0.7),
    cloud(420, 240, 0.7, "#f0b79a"),
    cloud(1010, 170, 0.5, "#f0b79a"),
    ...distance(),
    ...lawn(),
    arch(),
    ...track(),
    ...border(EVENING, 40),
  )
