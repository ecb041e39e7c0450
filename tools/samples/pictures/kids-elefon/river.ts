// The river, from its bank and from the side, and what moves on it.
import {
  blob,
  box,
  dry,
  fill,
  form,
  glow,
  ink,
  leaf,
  oval,
  paper,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { elephant } from "./elephant.ts"
import { basket, cloud, GOLD, gouache, grass, LINE, outlined, shadow, stones, willow } from "./manner.ts"
import { arm, child } from "./people.ts"

/**
 * Runs from dark to light, and the order matters: willow fills its crown with the first entry, and
 * the bushes in sideView take the second and third.
 */
const GREEN = ["#6f9f5c", "#8fb870", "#b0cf86", "#cfe09a"]

/** Narrow lights on water that lies flat. */
const ripples = (left: number, right: number, top: number, bottom: number, colour = "#fff", strength = 0.55) =>
  times(34, i => {
    // The power of 1.5 crowds the marks near the top, where the water is farthest away. Between
    // 490 and 1060 the mark with i 17 lands near 692 instead of 775.
    const y = top + (bottom - top) * (i / 34) ** 1.5
    // A fixed multiplier scatters the marks without chance, so the same arguments give the same
    // positions. With left -60 and right 1300, i 4 gives 1588 % 1360 = 228 and x 168. Math.max
    // prevents a remainder by zero, which would yield NaN.
    const x = left + ((i * 397) % Math.max(1, right - left))
    // Marks grow longer towards the viewer. x limits only their left ends, so a mark may run past
    // right.
    const w = 50 + (y - top) * 0.28
    return ink(`${x} ${y} 1, ${x + w / 2} ${y - 3} ${3 + (y - top) * 0.012}, ${x + w} ${y} 1`, colour, strength)
  })

/**
 * Returns the far ridge, then the near one, and needs a colour list for each. The far ridge rises
 * to y - 170 and the near one to y - 62, so both stay visible. They run down to y + 60; the scenes
 * paint their water afterwards, which hides the flat lower edges.
 */
const hills = (y: number, colours: readonly string[][]) => [
  wash(
    { waver: 12, rim: 0.5 },
    fill(
      blob(
        `-40 ${y + 60}!, -40 ${y - 90}, 220 ${y - 170}, 520 ${y - 90}, 820 ${y - 150}, 1180 ${y - 70}, 1520 ${y - 160}, 1960 ${y - 80}!, 1960 ${y + 60}!`,
      ),
      colours[0],
    ),
  ),
  wash(
    { waver: 10, rim: 0.5 },
    fill(
      blob(
        `-40 ${y + 60}!, -40 ${y - 30}, 330 ${y - 62}, 760 ${y - 24}, 1240 ${y - 50}, 1960 ${y - 26}!, 1960 ${y + 60}!`,
      ),
      colours[1],
    ),
  ),
]

/** Open from end to end, so that something heavy finds its place; it is 1040 long and floats on y 0. */
function ferry(x: number, y: number, size: number, aboard = ""): string {
  // The layers let a passenger stand inside: the dark inner side first, then aboard, then the
  // hull, which covers what reaches below its rim. aboard uses the boat's own coordinates and is
  // scaled with it, so a child of size 0.52 in a ferry of size 0.8 ends up at about 0.42. It lies
  // outside both outlined groups and has to bring its own line.
  const hull = blob("-500 -190!, -300 -140, 0 -118, 300 -140, 520 -196!, 480 -60, 400 20!, 0 34, -390 20!, -470 -60")
  return place(
    { x, y, size },
    soft(12, fill(oval(0, 40, 520, 34), "#2b6f93", 0.45)),
    outlined(
      6,
      gouache(fill(blob("-494 -186!, -300 -150, 0 -132, 300 -150, 514 -192!, 300 -96, -300 -96"), "#7a4a2c")),
    ),
    aboard,
    outlined(
      6,
      gouache(
        form(
          hull,
          ["#d9955a", "#b8703b", "#8f5329"],
          ...[-92, -56, -20].map(dy => ink(`-500 ${dy - 40} 4, 0 ${dy} 6, 510 ${dy - 44} 4`, "#7a4421", 0.55)),
          dry(16, ink("440 -150 60, 400 20 60", "#7a4421", 0.6)),
        ),
        ink("-500 -190 22, -300 -142 24, 0 -120 24, 300 -142 24, 520 -196 22", "#e8a96a"),
      ),
    ),
    ...[-420, -200, 60, 300].map(dx => ink(`${dx} 30 1, ${dx + 70} 26 7, ${dx + 150} 30 1`, "#e9fbff", 0.9)),
  )
}

/** The boat at (880, 610), open water at (330, 870), the stones at (1250, 930); the upper left is left to the title. */
export const riverbank = () =>
  paper(
    0.14,
    fill(box(0, 0, 1920, 1080), "#fff7e6"),
    wash({ pool: 0.7, thin: 0.9 }, fill(box(-30, -30, 1980, 560), ["#8fd0ec", "#c2e6ee", "#fdf0cf"])),
    glow(1650, 90, 560, "#fff0b8", 0.8),
    cloud(1560, 150, 0.8),
    cloud(130, 330, 0.5),
    ...hills(470, [
      ["#a9bfe0", "#cfdde6"],
      ["#8fb98a", "#bfd99a"],
    ]),
    wash({ waver: 8, rim: 0.4 }, fill(box(-30, 462, 1980, 640), ["#bfe9ee", "#7fcbe4", "#4ea6d4", "#3a8cc0"])),
    ...ripples(-60, 1300, 490, 1060),
    wash(
      { waver: 10 },
      form(
        blob("1990 560!, 1640 566, 1420 620, 1330 716, 1120 790, 860 850, 700 960, 640 1130!, 1990 1130!"),
        ["#c9dc8c", "#e6dc9a", "#edcf8e"],
        dry(22, ink("1420 640 50, 1330 726 50, 1120 800 50, 870 860 50, 700 970 50", "#b98a52", 0.6)),
        dry(30, fill(oval(1500, 880, 420, 70), "#fbeebc", 0.7)),
      ),
    ),
    willow(1850, 690, 0.95, GREEN),
    ferry(
      880,
      668,
      0.8,
      child({
        at: { x: 436, y: -205, size: 0.52, flip: true },
        face: { eyes: "open", mouth: "laugh", nod: -4 },
        near: arm("-70 44, -120 130, -30 190", { hand: "closed" }),
        far: arm("66 44, 110 120, 40 190", { hand: "closed" }),
        legs: [],
      }),
    ),
    gouache(
      fill(blob("1220 700!, 1440 668!, 1476 700!, 1262 742!"), "#c08a52"),
      ...[0, 1, 2, 3, 4].map(i =>
        ink(`${1268 + i * 42} ${696 - i * 6} 5, ${1306 + i * 42} ${732 - i * 7} 5`, LINE, 0.5),
      ),
    ),
    shadow(1640, 824, 230, 22),
    elephant({ x: 1650, y: 822, size: 0.44, flip: true }, { look: [8, 6] }),
    stones(1240, 968, 0.74),
    basket(1480, 968, 0.86),
    basket(1010, 1004, 0.8, false),
    gouache(...[1610, 1760, 1880, 900].map((x, i) => grass(x, 1040 - (i % 2) * 40, 70, GREEN))),
  )

/** The quay ends at x 660 and its top lies at y 690; the scene lays water over everything below y 790. */
export const sideView = () => {
  // Seven blocks make a row. Each is 102 by 46 on a step of 106 by 50, so 4 of the wall's colour
  // shows as the joint. Odd rows move 50 to the left, nearly half a step, to break up the upright
  // joints. Block 8 is row 1, column 1 and starts at x 6, y 764.
  const block = (i: number) => {
    const [row, column] = [Math.floor(i / 7), i % 7]
    // The colours repeat after three blocks; seven is no multiple of three, so a block differs
    // from the one a row below in its column.
    return form(
      box(-50 + column * 106 - (row % 2) * 50, 714 + row * 50, 102, 46),
      ["#d8c6a4", "#cdb892", "#e0d0b0"][(i * 5) % 3],
      dry(6, fill(box(-50 + column * 106 - (row % 2) * 50, 746 + row * 50, 102, 16), "#a68c66", 0.5)),
    )
  }
  // The water has to follow the hills, whose lower edges it hides, and precede the quay, because
  // it spans the full width. The ripples may start at x 640, and the quay covers them up to 660.
  return paper(
    0.14,
    fill(box(0, 0, 1920, 1080), "#fff7e6"),
    wash({ pool: 0.7, thin: 0.9 }, fill(box(-30, -30, 1980, 760), ["#8fd0ec", "#c2e6ee", "#fdf0cf"])),
    glow(1700, 110, 520, "#fff0b8", 0.8),
    cloud(900, 250, 0.7),
    cloud(1420, 380, 0.5),
    ...hills(690, [
      ["#a9bfe0", "#cfdde6"],
      ["#8fb98a", "#bfd99a"],
    ]),
    gouache(
      ...[1010, 1080, 1700, 1780, 1850].map((x, i) => fill(puff(x, 640 - (i % 2) * 12, 44, 40, 7), GREEN[1 + (i % 2)])),
    ),
    wash({ waver: 6, rim: 0.4 }, fill(box(-30, 690, 1980, 420), ["#c4ebf0", "#8ed2e8", "#4ea6d4"])),
    ...ripples(640, 1900, 704, 800),
    willow(90, 700, 0.98, GREEN),
    gouache(
      form(
        box(-40, 690, 700, 410),
        "#b59c76",
        times(49, block),
        dry(16, ink("650 700 40, 650 1090 40", "#7c6444", 0.6)),
      ),
      fill(box(-40, 682, 712, 30), ["#f6e8c8", "#dcc69c"]),
      ink("-40 712 5, 672 712 5", LINE, 0.55),
    ),
    gouache(
      form(
        blob("604 690!, 610 612, 632 604, 654 612, 660 690!"),
        "#a9703f",
        dry(6, ink("652 620 16, 654 690 16", "#6f4424", 0.7)),
      ),
      ink("608 640 9, 632 648 11, 658 640 9", "#f0e0bc"),
    ),
  )
}

/**
 * Returns bare marks without paper, unlike the scenes. The feet stand on y 960, and the gold ball
 * on the cap reaches up to about y 142.
 */
export const boarding = () => elephant({ x: 640, y: 960 }, { look: [8, 6] })

/** A brush as long as he is tall. Its tip is the rightmost point, a fifth of the way up. */
export const painter = () => {
  // The shaft runs from -150 40 to 440 268 and has to meet both hands: at x 60 it passes y 121,
  // close to the near wrist at 130, and at x 300 it passes y 214, right at the far wrist. Moving
  // it means moving both arms below.
  const brush = [
    ink("-150 40 26, 440 268 26", "#c98a4a"),
    ink("-140 38 7, 430 258 7", "#f0c088"),
    ink("424 264 38, 462 278 40", GOLD),
    form(
      blob("456 246!, 516 258, 562 300, 602 356!, 526 344, 446 310!"),
      "#fff7e6",
      fill(blob("530 240!, 640 250!, 640 380!, 516 366!"), "#e8475f"),
    ),
  ].join("")
  // child lays held between the two arms, so the far hand is behind the brush and the near hand
  // over it. The legs given here replace the standing pair; with ankles at x 170 and -262 they
  // make a wide stride.
  return child({
    at: { x: 560, y: 500 },
    face: { eyes: "open", mouth: "smile", nod: 6 },
    near: arm("-70 44, -50 170, 60 130", { hand: "closed", bend: 10 }),
    far: arm("66 44, 190 110, 300 214", { hand: "closed" }),
    held: brush,
    legs: [
      {
        through: [
          [44, 290],
          [130, 350],
          [170, 446],
        ],
      },
      {
        through: [
          [-44, 290],
          [-150, 350],
          [-262, 436],
        ],
      },
    ],
  })
}

/** Calm on the upper right, for the card; a place for a light at (770, 190). */
export const sunset = () =>
  paper(
    0.14,
    wash({ pool: 0.7, thin: 0.7 }, fill(box(-30, -30, 1980, 620), ["#f59a72", "#fbbf7c", "#fde0a0"])),
    glow(1180, 470, 760, "#ffe08a", 0.95),
    fill(oval(1180, 470, 84), "#fff3c0"),
    cloud(420, 120, 0.8, "#fbd0a8", "#e89a86"),
    cloud(1640, 470, 0.5, "#fbd0a8", "#e89a86"),
    ...hills(530, [
      ["#c98a9c", "#e8b09c"],
      ["#a8787c", "#c99a7c"],
    ]),
    wash({ waver: 6, rim: 0.4 }, fill(box(-30, 522, 1980, 580), ["#fbd08c", "#f0a47c", "#c9808c", "#8f6a94"])),
    ...ripples(300, 1900, 540, 860, "#fff3c0", 0.75),
    ...ripples(1040, 1320, 530, 900, "#fff8dc", 0.9),
    ferry(1560, 740, 0.42),
    wash(
      { waver: 10 },
      form(
        blob("-40 800!, 300 786, 720 820, 1020 892, 1260 980, 1400 1130!, -40 1130!"),
        ["#b9b070", "#a88f5c", "#8a6a4c"],
        dry(22, ink("0 806 30, 720 836 30, 1020 906 30, 1250 990 30", "#fde0a0", 0.8)),
      ),
    ),
    shadow(400, 960, 330, 30),
    elephant({ x: 390, y: 958, size: 0.62 }, { eyes: "happy", trunk: "smile" }),
    shadow(905, 1004, 110, 16),
    child({
      at: { x: 905, y: 806, size: 0.4, flip: true },
      face: { eyes: "laughing", mouth: "smile", brows: 4 },
      near: arm("-70 44, -110 120, -60 200", { hand: "closed" }),
      far: arm("66 44, 150 60, 230 10"),
    }),
    stones(1180, 1040, 0.5, [4, 3, 1]),
    gouache(...[60, 640, 1040].map((x, i) => grass(x, 1050 - i * 6, 80, ["#8a7a4c", "#a8925c", "#c9b070"]))),
    gouache(...[150, 720].map(x => times(5, k => fill(leaf(x, 1040, 22, k * 72, 15, 0), "#fff0d0")))),
  )
