// The plates of the day, and the parent's evening.
import { blob, box, dry, fill, form, glow, ink, oval, paper, place, puff, soft, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import * as eyes from "./eyes.ts"
import { books, curtain, gouache, lamp, pot, tint, wall } from "./home.ts"
import { girl, headOf, MOTHER, YELLOW } from "./people.ts"
import { foldedCoat, star, toy } from "./toy.ts"

/**
 * Shared by english() and birthday(), so that she is the same child in both.
 */
const GIRL = girl(YELLOW)

/** Texts stand at the left and at the upper right; the spare coat lies at the lower right. */
export const hero = () =>
  paper(
    0.1,
    fill(box(0, 0, 1920, 1080), ["#f5dcb0", "#f1d09c", "#ebc48a"]),
    soft(30, fill(oval(1052, 480, 470), "#fff0d0", 0.85)),
    gouache(fill(blob("-60 880!, 500 862, 1400 862, 1980 880!, 1980 1140!, -60 1140!"), ["#dfae76", "#cf9a60"])),
    soft(22, fill(oval(1052, 962, 260, 26), "#8a5c34", 0.6)),
    toy(eyes.HERO),
    foldedCoat(1490, 880),
    glow(300, 60, 900, "#fff3d0", 0.35),
  )

const dayWall = () => wall(["#f9eed6", "#fbf1dc", "#f8e6c6"], "#f3e2c0")

/**
 * The front starts 4 above the lower edge of the top, and the light line covers the seam.
 * Everything runs past both sides of the picture, so no end of the table shows.
 */
const table = (y: number) =>
  soft(18, fill(box(-60, y + 60, 2040, 40), "#8a5c34", 0.4)) +
  gouache(
    fill(box(-60, y, 2040, 150), ["#efcf9c", "#e3ba80"]),
    fill(box(-60, y + 146, 2040, 300), ["#d3a268", "#b98252"]),
    ink(`-60 ${y + 148} 6, 1980 ${y + 148} 6`, "#f9e2ba"),
  )

/**
 * The point (x, y) is the middle of the fruit. The stalk starts in the dent at (0, -34).
 */
const apple = (x: number, y: number, size: number) =>
  place(
    { x, y, size },
    gouache(
      form(
        blob("0 -34!, 34 -48, 62 -20, 52 34, 18 58!, 0 52!, -18 58, -52 34, -62 -20, -34 -48"),
        "#e2483d",
        dry(8, ink("50 -20 26, 40 40 34", "#a8302a", 0.8)),
        fill(oval(-28, -16, 12, 18), "#ff9c88", 0.8),
      ),
      ink("0 -34 6, 4 -58 7, 12 -70 5", "#5a3b2e"),
      fill(blob("10 -60!, 34 -82, 60 -74!, 40 -54"), "#8fb87a"),
    ),
  )

/** She speaks from about (740, 470); letters fly over the upper part. */
export const english = () => {
  // The closed hand comes to about (954, 802), at the lower left of the apple at (980, 752). The
  // far hand needs no shape, as it stays hidden.
  const child = figure(GIRL, {
    at: { x: 760, y: 736, size: 1.1 },
    near: { through: limb("-78 50, 60 190, 176 60"), hand: "closed", bend: -30, handSize: 1.1 },
    far: { through: limb("74 44, 120 170, 100 230"), hand: "hidden" },
  })
  // The head comes from headOf() with a size of its own, 1.6 against 1.1 for the body, and the
  // figure's own head is left out. The apple lies between body and near arm, so that the hand
  // holds it from the front. The table then covers her lower half, and the toy sits on top of
  // that.
  return paper(
    0.12,
    dayWall(),
    gouache(
      form(
        box(150, 400, 330, 330),
        ["#b9e0ec", "#def0ea", "#f5f3d8"],
        fill(puff(220, 710, 110, 70, 8), "#8fbd74"),
        fill(puff(420, 720, 100, 60, 8), "#a5cdaa"),
      ),
      ...[150, 315, 480].map(x => fill(box(x - 8, 392, 16, 346), "#fffaf0")),
      ...[400, 730].map(y => fill(box(142, y - 8, 346, 16), "#fffaf0")),
    ),
    child.far,
    child.body,
    headOf(GIRL, { x: 770, y: 570, size: 1.6, turn: -3 }, { eyes: "open", mouth: "laugh", brows: 6, gap: true }),
    apple(980, 752, 0.95),
    child.near,
    gouache(books(1480, 846, ["#8db4d6", "#ef8a6d", "#f2c27b", "#8fb87a"])),
    pot(1790, 846, 1.6),
    table(836),
    soft(12, fill(oval(1232, 876, 170, 18), "#8a5c34", 0.5)),
    toy(eyes.ENGLISH, { seated: true }),
    glow(120, 300, 900, "#fff3d0", 0.4),
  )
}

/** Where the six candles burn. */
export const FLAMES = [
  [1321, 642],
  [1355, 655],
  [1385, 637],
  [1414, 645],
  [1439, 642],
  [1465, 647],
]

const cake = () => {
  // Each candle is hung from its flame, so moving an entry of FLAMES moves wick and wax with it.
  // The flame goes from y - 18 to y + 8, and the wax from y + 12 to y + 90. For the first entry,
  // 642, the wax ends at 732.
  const candle = ([x, y]: number[], i: number) =>
    fill(box(x - 6, y + 12, 12, 78), ["#8db4d6", "#ef8a6d", "#f2c27b"][i % 3]) +
    ink(`${x} ${y + 14} 2, ${x} ${y + 2} 3`, "#5a3b2e") +
    fill(blob(`${x} ${y - 18}!, ${x + 8} ${y}, ${x} ${y + 8}, ${x - 8} ${y}`), "#ffe08a")
  // The green cap is painted second and overlaps the fruit's top.
  const berry = (x: number, y: number) =>
    fill(
      blob(`${x - 17} ${y - 10}, ${x + 17} ${y - 10}, ${x + 10} ${y + 14}, ${x} ${y + 22}, ${x - 10} ${y + 14}`),
      "#e8505b",
    ) + fill(blob(`${x - 12} ${y - 14}!, ${x} ${y - 22}!, ${x + 12} ${y - 14}!, ${x} ${y - 6}!`), "#8fb87a")
  // The candles stand between the cake and its icing, and the icing then covers their feet. The
  // berries come last and stand alternately at 742 and 736, so that their row looks less even.
  return [
    soft(14, fill(oval(1394, 884, 190, 20), "#8a5c34", 0.5)),
    gouache(
      fill(oval(1394, 874, 184, 22), "#fffaf0"),
      form(
        blob("1250 740!, 1538 740!, 1538 866!, 1394 880, 1250 866!"),
        "#fff0dc",
        dry(12, ink("1520 750 44, 1520 870 50", "#dcbf9c", 0.8)),
        ink("1250 812 16, 1394 824 16, 1538 812 16", "#ef8a6d"),
      ),
    ),
    FLAMES.map(candle).join(""),
    gouache(
      fill(
        blob(
          "1244 744!, 1394 722, 1544 744!, 1540 780, 1514 790, 1490 764, 1462 786, 1436 766, 1404 796, 1372 766, 1344 788, 1316 764, 1288 794, 1256 782",
        ),
        "#fffaf0",
      ),
    ),
    [1280, 1336, 1394, 1452, 1508].map((x, i) => berry(x, 742 - (i % 2) * 6)).join(""),
  ].join("")
}

/**
 * The string begins at y + 70, just inside the balloon's lower edge at y + 72, and is painted
 * first, so the two join without a gap.
 */
const balloon = (x: number, y: number, colour: string) =>
  ink(`${x} ${y + 70} 3, ${x + 14} ${y + 170} 3, ${x - 6} ${y + 280} 3`, "#a98a70", 0.8) +
  gouache(form(oval(x, y, 58, 72), colour, fill(oval(x - 22, y - 26, 12, 20), "#fff", 0.5)))

const bunting = () =>
  ink("-40 30 5, 480 120 5, 960 60 5, 1440 120 5, 1960 30 5", "#a98a70") +
  times(14, i => {
    const x = 50 + i * 140
    // Keeps the flags on the string, whose low points are at x 480 and 1440 and whose middle is
    // raised at 960. The sine has the same period of 960: it gives 114 at 480 and 1440, and 38 at
    // 960. A new course for the string needs a new formula.
    const y = 76 + 38 * Math.sin(((x - 240) / 960) * 2 * Math.PI)
    return fill(
      blob(`${x - 36} ${y}!, ${x + 36} ${y}!, ${x} ${y + 66}!`),
      ["#ef8a6d", "#8db4d6", "#f2c27b", "#8fb87a"][i % 4],
    )
  })

/** Cards fly to the left. The gap in her teeth is just below (1548, 462). */
export const birthday = () => {
  // The points of the arms are given as for a figure that isn't flipped. The near arm ends at
  // about 590 + 240 * 1.1 = 854, just behind the table at 846, so its hand can be hidden.
  const child = figure(GIRL, {
    at: { x: 1600, y: 590, size: 1.1, flip: true },
    near: { through: limb("-74 44, -70 190, 20 240"), hand: "hidden" },
    far: { through: limb("74 44, 90 170, 80 230"), hand: "hidden" },
  })
  // Head and paper crown share this place, so the crown keeps its seat when the head is moved,
  // turned or resized. Its points are in the head's own units.
  const at = { x: 1580, y: 410, size: 1.7, flip: true, turn: 5 }
  // The tint multiplies all that is painted before it, so it has to follow the cake. The glow
  // comes after it, since candlelight would otherwise be darkened too.
  return paper(
    0.12,
    wall(["#e9cfa8", "#f0d6ae", "#e9c494"], "#f6e0bc"),
    bunting(),
    balloon(130, 330, "#ef8a6d"),
    balloon(230, 430, "#8db4d6"),
    balloon(1850, 330, "#f2c27b"),
    child.far,
    child.body,
    headOf(GIRL, at, { eyes: "laughing", mouth: "laugh", brows: 6, gap: true }),
    place(
      at,
      gouache(
        form(
          blob("-66 -92!, -54 -170!, -26 -128!, 4 -186!, 34 -128!, 64 -166!, 70 -86!, 0 -104"),
          "#ffd27a",
          fill(star(2, -122, 14), "#ef8a6d"),
        ),
      ),
    ),
    table(846),
    toy(eyes.BIRTHDAY, { seated: true }),
    cake(),
    tint("#f4dcc4"),
    glow(1390, 640, 620, "#ffd08a", 0.6),
  )
}

/** The telephone in her hand is at (634, 575); the right half lies behind the app. */
export const parent = () => {
  // The near hand ends at about (592, 625), by the lower left of the telephone. If she is moved,
  // the telephone and its glow in the list below have to move as well.
  const mother = figure(MOTHER, {
    at: { x: 430, y: 420, size: 1.08 },
    near: { through: limb("-66 66, -40 236, 150 190"), hand: "closed", bend: -20 },
    far: { through: limb("66 60, 130 200, 190 230"), hand: "hidden" },
    legs: [limb("50 390, 300 420, 310 640"), limb("-40 400, 220 450, 220 660")],
    face: { eyes: "open", mouth: "smile", nod: 10, brows: 6 },
  })
  // The bedding is laid before the mother, who rests on it. The telephone goes between her head
  // and her near arm, so her fingers are in front of it. Both glows follow the tint and keep their
  // brightness: the wide one is centred on the lampshade, the small one on the telephone.
  return paper(
    0.12,
    wall(["#b98f74", "#c49a7c", "#b98a68"], "#d0a88a"),
    gouache(fill(blob("-60 520!, 60 440, 500 420, 900 450, 980 540!, 980 900!, -60 900!"), ["#8a6148", "#6e4a38"])),
    pillow(120, 700),
    curtain(1880, -20, 1000, true, ["#8f93b8", "#6c7098"]),
    lamp(1080, 780, 1.35),
    gouache(fill(box(990, 776, 240, 320), ["#a87452", "#7e543c"])),
    gouache(
      form(
        blob("-60 800!, 400 780, 940 800!, 990 860, 990 1140!, -60 1140!"),
        "#f0dcc4",
        dry(20, ink("-60 860 50, 960 860 60", "#c9a98c", 0.6)),
      ),
    ),
    mother.far,
    mother.body,
    mother.head,
    place(
      { x: 634, y: 575, turn: 12 },
      gouache(fill(blob("-34 -62!, 34 -62!, 34 62!, -34 62!"), "#2c2834")),
      fill(box(-27, -54, 54, 108), "#fff3dc"),
      fill(box(-20, -44, 40, 26), "#f2c27b") +
        fill(box(-20, -8, 40, 10), "#8db4d6") +
        fill(box(-20, 10, 40, 10), "#8db4d6"),
    ),
    mother.near,
    tint("#e2c4b4"),
    glow(1080, 520, 820, "#ffcf8c", 0.6),
    glow(634, 560, 260, "#fff0d0", 0.45),
  )
}

/**
 * A simpler pillow than the one in home.ts, which isn't imported here: its size is fixed, and it
 * has neither turn nor shadow. It may stand below parent(), which uses it, because parent() runs
 * only when called, after the module has loaded.
 */
const pillow = (x: number, y: number) =>
  gouache(
    form(
      blob(`${x - 190} ${y - 120}, ${x + 170} ${y - 130}, ${x + 190} ${y + 110}, ${x - 190} ${y + 110}`),
      "#fbf0de",
      dry(16, ink(`${x - 170} ${y + 90} 50, ${x + 170} ${y + 90} 50`, "#cdb49c", 0.7)),
    ),
  )
