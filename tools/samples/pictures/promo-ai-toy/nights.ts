// The plates of the evening and the night.
import { blob, box, dry, fill, form, glow, ink, oval, paper, place, soft, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import * as eyes from "./eyes.ts"
import { books, curtain, gouache, lamp, nightWindow, pillow, quilt, tint, wall } from "./home.ts"
import { girl, headOf, MOTHER, PYJAMAS } from "./people.ts"
import { toy, toyLayers } from "./toy.ts"

/**
 * The scenes take just her head from this record, through headOf, and paint her trunk and arms by
 * hand from PYJAMAS. The bare hands read GIRL.skin, so a change of skin in girl() reaches face and
 * hands together.
 */
const GIRL = girl(PYJAMAS)
const BLUE = ["#7f93cc", "#5a6ba8", "#a9b8e2"] as const
const nightWall = () => wall(["#4c5898", "#5e6aa6", "#7078ae"], "#7f89c0")
/**
 * The hand goes down first and the sleeve over it, so the end of the course becomes the cuff. The
 * hand's centre therefore has to lie a little past the last point: in end() the course stops at
 * (1110, 918) and the hand sits at (1152, 912), about 42 units on.
 */
const sleeve = (course: string, hand: readonly [number, number]) =>
  gouache(fill(oval(...hand, 34, 30), GIRL.skin)) +
  soft(8, ink(course, "#3a2f58", 0.25)) +
  gouache(ink(course, PYJAMAS[0]))

/** Thought bubbles rise at the upper left; the toy speaks to the right. */
export const hello = () => {
  // Arm points are in the toy's own units, measured from between its eyes. The second arm repeats
  // the default pose; the first reaches out, its paw at (-236, 352) instead of (-178, 372), so 58
  // further left and 20 higher.
  const { body, head } = toyLayers(eyes.HELLO, { arms: ["-112 236, -190 300, -236 352", "112 236, 164 300, 178 372"] })
  // The order of the arguments is the order of the layers. The toy's body lies under the girl, her
  // sleeve and the quilt, while its head comes after the quilt and the first tint, so that it
  // takes the pale second tint alone. The sleeve is scaled here: its hand at (1072, 838) lands at
  // 1072 * 1.25 - 250 = 1090 and 838 * 1.25 - 190 = 857.5.
  return paper(
    0.14,
    nightWall(),
    nightWindow(690, 40, 330, 350, [900, 130, 38]),
    curtain(650, 10, 470, false, ["#8a8fc6", "#6a70aa"]),
    curtain(1060, 10, 470, true, ["#8a8fc6", "#6a70aa"]),
    gouache(fill(blob("-60 560!, 300 500, 960 480, 1600 500, 1980 560!, 1980 800!, -60 800!"), ["#b98a66", "#9a6e50"])),
    pillow(640, 780, 560, 210, -3),
    pillow(1500, 820, 420, 190, 4),
    body,
    // Her mouth stays above the captions.
    gouache(fill(blob("750 800, 860 760, 970 800, 1040 980, 690 980"), PYJAMAS[0])),
    headOf(GIRL, { x: 850, y: 632, size: 2.2, turn: -16 }, { eyes: "open", mouth: "open", brows: 8 }),
    place({ x: -250, y: -190, size: 1.25 }, sleeve("900 1040 100, 980 940 92, 1040 872 82", [1072, 838])),
    quilt("-60 900, 320 880, 700 910, 1060 930, 1500 890, 1980 880", BLUE),
    tint("#cdc5ea"),
    head,
    tint("#f2ecf8"),
    glow(880, 160, 420, "#cfd8ff", 0.35),
  )
}

/** The book stands before the lower middle of it. */
export const story = () =>
  paper(
    0.14,
    nightWall(),
    nightWindow(1560, 40, 300, 330, [1760, 130, 34]),
    gouache(
      fill(blob("60 440!, 300 330, 960 270, 1560 330, 1840 440!, 1840 800!, 60 800!"), ["#c39872", "#9a6e50"]),
      ink("110 462 10, 320 374 12, 960 316 12, 1540 374 12, 1790 462 10", "#e0bc94", 0.8),
    ),
    gouache(fill(box(30, 640, 260, 300), ["#a87452", "#7e543c"])),
    lamp(160, 650, 1.1),
    pillow(720, 480, 380, 210, -4),
    pillow(1300, 520, 370, 210, 4),
    toy(eyes.STORY),
    gouache(fill(blob("770 540, 836 500, 910 540, 970 720, 710 720"), PYJAMAS[0])),
    headOf(GIRL, { x: 858, y: 354, size: 1.72, turn: 6 }, { eyes: "open", mouth: "smile", brows: 4 }),
    quilt("-60 720, 320 650, 700 640, 1040 650, 1400 650, 1980 720", BLUE),
    tint("#dcd5ec"),
    glow(160, 450, 620, "#ffd08a", 0.6),
    glow(1740, 130, 300, "#cfd8ff", 0.3),
  )

/** The upper left is for the brand; the star on the coat shines at (1127, 831). */
export const end = () => {
  // The eyes set the place, size and tilt of the whole toy. They are about 110 apart, which gives
  // a size of 110 / 176 = 0.63, and their middle is at height 623. The star, 333 units below, thus
  // comes to about 623 + 208 = 831. Both radii are equal, so the face looks straight ahead.
  const { body, head } = toyLayers(
    [
      { x: 1074, y: 620, rx: 22, ry: 22 },
      { x: 1184, y: 626, rx: 22, ry: 22 },
    ],
    { asleep: true },
  )
  // Both glows are given in page coordinates and follow nothing by themselves: the first repeats
  // the (1271, 91) handed to nightWindow, the second belongs to the star. Move the window or the
  // toy's eyes and these numbers must move too.
  return paper(
    0.14,
    nightWall(),
    nightWindow(1160, 20, 590, 340, [1271, 91, 46]),
    curtain(1050, -10, 470, false, ["#8a8fc6", "#6a70aa"]),
    curtain(1860, -10, 470, true, ["#8a8fc6", "#6a70aa"]),
    gouache(
      fill(blob("-60 520!, 400 440, 1000 430, 1600 450, 1980 520!, 1980 900!, -60 900!"), ["#b98a66", "#8a6148"]),
    ),
    pillow(1010, 760, 530, 230, -2),
    body,
    head,
    headOf(GIRL, { x: 820, y: 670, size: 1.85, turn: 14 }, { eyes: "closed", mouth: "smile", brows: 4 }),
    sleeve("840 1010 108, 960 930 100, 1110 918 84", [1152, 912]),
    quilt("-60 880, 320 860, 700 900, 1000 950, 1500 900, 1980 860", BLUE),
    tint("#c2bfe6"),
    glow(1271, 91, 700, "#cfd8ff", 0.4),
    glow(1127, 831, 320, "#ffd27a", 0.4),
  )
}

/** The panes of the rainy evening, as x, y, width and height. */
export const PANES = [
  [90, 0, 350, 740],
  [480, 0, 350, 740],
]

/**
 * The bars are 40 wide and start at 50, 440 and 830, which leaves openings from 90 to 440 and from
 * 480 to 830, the same as PANES; hug() shifts the window by 240, so there PANES no longer fits.
 * The remainders scatter the lights without chance: for i = 4, 844 % 770 = 74 puts one at x = 144.
 */
const rainyWindow = () =>
  gouache(
    form(
      box(50, -20, 820, 780),
      ["#5a6c92", "#7b8cab", "#98a3b6"],
      times(9, i => soft(8, fill(box(30 + i * 100, 420 + ((i * 83) % 170), 84, 400), "#52617f", 0.75))),
      times(14, i => soft(5, fill(oval(70 + ((i * 211) % 770), 500 + ((i * 67) % 220), 9), "#ffd590", 0.85))),
    ),
    ...[70, 460, 850].map(x => fill(box(x - 20, -20, 40, 790), "#e9dfd0")),
    fill(box(30, 742, 860, 36), ["#f4e9d8", "#c9b9a4"]),
  )

/**
 * The cushion is laid over the wood and hides its top 20 units, from 980 to 1000. Both run past
 * the sides of the page, so no end of the bench is seen.
 */
const bench = () =>
  gouache(
    fill(box(-60, 980, 2040, 160), ["#d9a982", "#b98260"]),
    form(
      blob("-60 800!, 1980 800!, 1980 1000!, -60 1000!"),
      "#8fb0a6",
      dry(20, ink("-60 990 60, 1980 990 60", "#5f8078", 0.7), ink("-60 806 26, 1980 806 26", "#b4cfc6", 0.8)),
      times(11, i => fill(box(i * 190, 790, 8, 220), "#7a9c92", 0.5)),
    ),
  )

const eveningWall = () => wall(["#cfc0c4", "#d8c8c4", "#dccab8"], "#e2d3cc")

/**
 * Her limbs are all of one cloth, so each is laid over a slightly wider, blurred dark stroke that
 * parts it from what lies behind. Back, legs, head and arm must keep this order for the arm to
 * close around the knees. The head's radius is about 90 * 1.5 = 135, so it reaches down to 605 and
 * covers the top of the back at 580.
 */
export const sad = () =>
  paper(
    0.14,
    eveningWall(),
    rainyWindow(),
    curtain(905, -20, 800, false, ["#b98a92", "#96697a"]),
    gouache(books(1560, 806, ["#7f93cc", "#ef8a6d", "#f2c27b", "#8fb87a"])),
    bench(),
    soft(16, fill(oval(1060, 884, 340, 28), "#3a2f48", 0.5)),
    // Her back, her drawn-up legs and the arm around them.
    gouache(
      form(
        blob("980 580!, 1090 580!, 1180 660, 1210 790, 1190 886!, 960 886!, 940 720"),
        PYJAMAS[0],
        dry(14, ink("1150 620 50, 1180 820 70", PYJAMAS[1], 0.8)),
      ),
    ),
    gouache(fill(blob("820 852!, 862 842, 884 890!, 760 890!, 764 866"), GIRL.skin)),
    soft(9, ink("1090 820 130, 960 740 126, 868 668 118!, 842 760 96, 838 842 84", "#6a3a48", 0.3)),
    gouache(ink("1090 820 122, 960 740 118, 866 664 110!, 842 760 90, 838 836 78", PYJAMAS[0])),
    ink("1010 806 2, 930 742 7, 888 720 8, 876 836 3", PYJAMAS[1], 0.9),
    headOf(
      GIRL,
      { x: 1010, y: 470, size: 1.5, flip: true, turn: -8 },
      { eyes: "open", mouth: "sad", brows: 24, tear: true },
    ),
    soft(8, ink("1080 640 84, 1000 764 80, 850 752 70", "#6a3a48", 0.4)),
    gouache(ink("1080 636 80, 1000 756 78, 846 744 66", PYJAMAS[0]), fill(oval(806, 742, 32, 28), GIRL.skin)),
    toy(eyes.SAD, { seated: true }),
    tint("#b9bcd8"),
    glow(1720, 300, 800, "#ffd9a0", 0.3),
  )

export const hug = () => {
  // Limb points are in the mother's own units. Her near arm ends at 640 + 150 * 1.12 = 808 and 440
  // + 232 * 1.12 = 700, on the girl's back; move either of them and this has to be worked out
  // again. The legs run to 1336, below the page.
  const mother = figure(MOTHER, {
    at: { x: 640, y: 440, size: 1.12 },
    face: { eyes: "closed", mouth: "smile", nod: 12, brows: 4 },
    near: { through: limb("-66 70, -20 230, 150 232"), hand: "open", bend: -14, handSize: 1.1 },
    far: { through: limb("66 60, 170 130, 230 150"), hand: "hidden" },
    legs: [limb("48 390, 52 600, 54 800"), limb("-48 390, -50 600, -50 800")],
  })
  // The mother is taken apart so that the girl fits between her arms: far arm and body beneath,
  // near arm on top. The toy's left eye is the smaller one, 19 against 23, which turns its face
  // slightly to the left, towards the pair.
  return paper(
    0.14,
    eveningWall(),
    place({ x: -240 }, rainyWindow()),
    curtain(660, -20, 800, false, ["#d09a8c", "#a9705f"]),
    lamp(1560, 806, 1.5),
    bench(),
    mother.far,
    mother.body,
    gouache(
      form(
        blob("800 600!, 900 590!, 990 680, 1010 820, 1040 1100!, 720 1100!, 730 800, 740 680"),
        PYJAMAS[0],
        dry(14, ink("980 660 50, 1010 1000 80", PYJAMAS[1], 0.7)),
      ),
    ),
    ink("720 920 4, 880 936 6, 1030 916 4", PYJAMAS[1], 0.8),
    ink("880 936 3, 884 1100 7", PYJAMAS[1], 0.8),
    mother.head,
    headOf(GIRL, { x: 850, y: 490, size: 1.5, flip: true, turn: 12 }, { eyes: "closed", mouth: "smile", brows: 4 }),
    gouache(ink("900 680 86, 790 720 80, 690 690 70", PYJAMAS[0])) + gouache(fill(oval(652, 680, 32, 28), GIRL.skin)),
    mother.near,
    toy(
      [
        { x: 1250, y: 590, rx: 19, ry: 21 },
        { x: 1362, y: 594, rx: 23, ry: 23 },
      ],
      { seated: true },
    ),
    tint("#f4dcc8"),
    glow(1560, 560, 760, "#ffd590", 0.55),
    glow(700, 360, 620, "#ffe0a8", 0.3),
  )
}
