// By candle and fire: the school, the harvest party and the wedding.
import { between, blob, box, fill, form, glow, ink, oneOf, oval, place, soft, times } from "../../paint/brush.ts"
import { figure, limb, type Pose, whole } from "../../paint/figure.ts"
import { boards, candle, fire, firelit, gouache, lantern, lit, moon, pumpkin, shade, sheet, tree } from "./night.ts"
import { BRIDE, BROM, FARMER, hat, ICHABOD, KATRINA, MAID, mug, NEIGHBOUR } from "./people.ts"

/** A window with a night outside. */
const pane = (x: number, y: number, w: number, h: number) =>
  gouache(fill(box(x - 16, y - 16, w + 32, h + 32), "#4a3020")) +
  form(
    box(x, y, w, h),
    ["#121c38", "#2c4068"],
    moon(x + w * 0.7, y + h * 0.26, 26),
    tree(x + w * 0.3, y + h + 20, h * 0.95, "#0e1524"),
  ) +
  ink(`${x + w / 2} ${y} 9, ${x + w / 2} ${y + h} 9`, "#4a3020") +
  ink(`${x} ${y + h / 2} 9, ${x + w} ${y + h / 2} 9`, "#4a3020")

/** His head at (1325, 216), his belly at (1190, 540), the book at (1440, 475), the candle at (1801, 648). */
export function ichabod(): string {
  // Kept in parts instead of joined by whole, because the book has to go between his head and his
  // near arm in the sheet below.
  const him = figure(ICHABOD, {
    at: { x: 1290, y: 322, size: 1.08, turn: 17 },
    face: { eyes: "wide", mouth: "open", brows: 14, nod: 8 },
    near: { through: limb("-44 66, 20 226, 148 140"), hand: "open", bend: 10 },
    far: { through: limb("54 60, 150 150, 208 60"), hand: "closed", bend: 10 },
  })
  // Drawn around its own origin with the spine at x 0, then moved and turned as one piece. Both
  // pages share the edge from (0, -12) to (0, 86), so no gap opens between them when an outer
  // corner is changed. On the right page an oval and a box fill the upper part, which is why it
  // has two lines of writing against five on the left.
  const book = place(
    { x: 1440, y: 492, turn: 6 },
    gouache(
      fill(blob("-118 -16!, 0 10!, 118 -16!, 122 74!, 0 104!, -122 74!"), "#6a2a24"),
      form(
        blob("-108 -30!, -56 -46, 0 -12!, 0 86!, -54 52, -110 64!"),
        "#f6e8c4",
        times(5, i => ink(`-94 ${-12 + i * 15} 3, -56 ${-24 + i * 15} 4, -14 ${2 + i * 15} 3`, "#8a7456", 0.7)),
      ),
      form(
        blob("108 -30!, 56 -46, 0 -12!, 0 86!, 54 52, 110 64!"),
        "#fff4d6",
        fill(oval(52, -2, 20, 24), "#8a7456", 0.75),
        fill(box(30, 0, 44, 34), "#8a7456", 0.75),
        times(2, i => ink(`16 ${52 + i * 14} 3, 56 ${34 + i * 14} 4, 98 ${42 + i * 14} 3`, "#8a7456", 0.7)),
      ),
    ),
  )
  // The origin is the middle of the top's back edge. The legs begin at y 100, inside the front
  // board that ends at 106, so they join without a gap. They run down to y 300: the smallest desk,
  // at y 830 and size 0.9, ends at 830 + 270 = 1100, past the picture's lower edge at 1080, so no
  // feet need to be drawn.
  const desk = (x: number, y: number, size: number) =>
    place(
      { x, y, size },
      gouache(
        fill(blob("-190 0!, 190 0!, 220 46!, -220 46!"), "#8a5c38"),
        fill(box(-200, 46, 400, 60), "#5c3a24"),
        ink("-180 100 24, -184 300 24", "#4a2e1e") + ink("180 100 24, 184 300 24", "#4a2e1e"),
      ),
    )
  // Marks cover those before them, so the order is the depth: wall, blackboard, desks, shelf,
  // figure, book, near arm, and then the table that hides his lower body. The floor starts at 850,
  // ten above the end of the boards, which keeps their uneven lower edge out of sight. The light
  // comes after all the objects because it darkens what is already there; the last glow follows it
  // so that the candle stays bright. That glow repeats the candle's (1801, 648), and the two must
  // move together.
  return sheet(
    boards(-20, 860, ["#6a4a34", "#80583a", "#5c3e2a"]),
    gouache(fill(box(-20, 850, 1960, 250), ["#5c3e2a", "#3a271c"])),
    pane(110, 300, 230, 330),
    gouache(fill(box(430, 236, 600, 420), "#8a5c38"), fill(box(452, 258, 556, 376), ["#27332f", "#1d2725"])),
    // A ghost that a pupil has drawn.
    place(
      { x: -390, y: 46 },
      ink(
        "890 560 4, 884 500 5, 912 470 5, 940 500 5, 938 560 4!, 922 546 4, 914 562 4!, 902 546 4, 890 560 4",
        "#b8c4b8",
        0.6,
      ),
      fill(oval(904, 502, 4, 6), "#b8c4b8", 0.6) + fill(oval(922, 502, 4, 6), "#b8c4b8", 0.6),
    ),
    desk(260, 830, 0.9) + desk(700, 850, 0.95) + desk(480, 960, 1.2) + desk(960, 980, 1.25),
    gouache(
      fill(box(1570, 322, 300, 20), "#9a6c40"),
      ink("1610 342 10, 1610 380 8", "#5c3a24"),
      ink("1830 342 10, 1830 380 8", "#5c3a24"),
    ),
    hat({ x: 1720, y: 314, size: 0.92 }),
    him.far,
    him.body,
    him.head,
    book,
    him.near,
    gouache(
      fill(blob("1130 742!, 1960 700!, 1960 790!, 1110 812!"), ["#b07c4c", "#8a5c38"]),
      fill(blob("1118 806!, 1960 784!, 1960 1110!, 1140 1110!"), ["#6a4630", "#44291c"]),
      ink("1120 812 7, 1960 790 7", "#d8a468", 0.8),
    ),
    gouache(
      fill(blob("1560 690!, 1700 684!, 1706 716!, 1562 722!"), "#7a3428") +
        fill(blob("1572 662!, 1690 656!, 1694 686!, 1574 692!"), "#3c5a54"),
      ink("1572 684 4, 1692 678 4", "#f0dcb0"),
    ),
    ink("1480 690 3, 1500 640 9, 1524 596 3", "#f4ead2") + fill(box(1464, 684, 38, 40), "#2c2430"),
    candle(1801, 648, 66, 1.15),
    lit(1640, 560, "#fff2d2", "#e8b484", "#4c3c4c", 0.72),
    glow(1801, 648, 420, "#ffb858", 0.5),
  )
}

/**
 * Arms for guests at a table, spread into a whole pose or taken one by one, as the wedding's
 * farmer takes just the near arm. Both arms end at x 60 and only 20 apart in height, so the hands
 * meet in the lap, and the far one is left undrawn.
 */
const SITTING: Pick<Pose, "near" | "far"> = {
  near: { through: limb("-44 66, -50 220, 60 270"), hand: "closed" },
  far: { through: limb("54 60, 110 210, 60 290"), hand: "hidden" },
}

/**
 * The ends stand at x 40, 340 and so on to 1840. They start at y 30, inside the long beam that
 * reaches down to 42, so the two overlap. Paint this after the boards and before a chimney, whose
 * hood has to cover it.
 */
const beams = () =>
  gouache(
    fill(box(-20, -20, 1960, 62), "#4a3020"),
    times(7, i => fill(box(i * 300 + 40, 30, 44, 40), "#3a2418")),
  )

/**
 * One oval every 26, rounded down, so the row stops short of the right end: from 760 to 1930 gives
 * 1170 / 26 = 45 ovals, the last at x 1904. With both ends equal nothing is drawn.
 */
const garland = (from: number, to: number, y: number) =>
  times(Math.floor((to - from) / 26), i => {
    const x = from + i * 26
    // Half a sine wave: no drop at the start and 46 at the middle, since y grows downward. With y
    // 84 between 760 and 1930, the oval at x 1046 hangs at about 116 and those near x 1345 at
    // about 130.
    const sag = y + 46 * Math.sin((Math.PI * (x - from)) / (to - from))
    // Each oval is 34 wide on a spacing of 26, so neighbours overlap and the garland has no holes.
    return fill(oval(x, sag, 17, 12), oneOf(["#c9741f", "#a8471c", "#d79a2c", "#7a5a24"]))
  })

/** The fire at (442, 670); the chimney hood ends at y 335 from x 77 to 653; lanterns at four places on the right. */
export function party(): string {
  // The far hand ends at y -100, above the figure's own origin, which makes it a raised arm; the
  // near hand stays lower, at y 90.
  const brom = figure(BROM, {
    at: { x: 860, y: 520, size: 0.92 },
    face: { eyes: "wide", mouth: "open", brows: -10, nod: 4 },
    near: { through: limb("-44 66, 60 190, 190 90"), hand: "open", bend: -20 },
    far: { through: limb("54 60, 190 20, 220 -100"), hand: "open", bend: -10 },
  })
  // The guests come before the table, which hides them from y 800 down. Brom stands left of it, in
  // full view, and so has a shadow on the floor, painted before him. The stones start at x 660 at
  // most and are 54 wide, so they end at 714, the edge of the chimney breast; the dark opening and
  // the hearth slab then cover those that stray. The lanterns follow the firelight to escape its
  // darkening. Their cords are the height less about 50 (238 and 190, 400 and 350), so a lowered
  // lantern needs a longer cord.
  return sheet(
    boards(-20, 900, ["#8a5c3c", "#a06c44", "#7a4e34"]),
    gouache(fill(box(-20, 880, 1960, 220), ["#6a4630", "#44291c"])),
    beams(),
    // The chimney: a pale hood, the mantel, and the hearth below it.
    gouache(
      form(
        blob("20 356!, 130 -20!, 610 -20!, 710 356!"),
        ["#d8b488", "#e8c698"],
        soft(12, ink("680 340 60, 600 0 50", "#8a6448", 0.6)),
      ),
      fill(box(0, 340, 732, 38), "#5c3a24") + ink("0 346 7, 732 346 7", "#a87448"),
      fill(box(24, 378, 690, 500), ["#8c7464", "#6e5a4e"]),
      times(46, () => fill(box(between(24, 660), between(380, 860), 54, 24), oneOf(["#a88e7c", "#5c4a40"]), 0.5)),
      fill(blob("160 880!, 160 520, 250 440, 620 440, 680 520, 680 880!"), "#1c100c"),
      fill(box(-20, 868, 780, 40), "#7c6c60"),
    ),
    fire(442, 700, 1.1),
    garland(760, 1930, 84),
    whole(MAID, {
      at: { x: 1850, y: 566, size: 0.82, flip: true },
      face: { eyes: "open", mouth: "open", brows: 12 },
      ...SITTING,
    }),
    whole(KATRINA, {
      at: { x: 1488, y: 576, size: 0.86, flip: true },
      face: { eyes: "open", mouth: "smile" },
      ...SITTING,
    }),
    whole(FARMER, {
      at: { x: 1662, y: 576, size: 0.86, flip: true },
      face: { eyes: "laughing", mouth: "smile" },
      ...SITTING,
    }),
    whole(ICHABOD, {
      at: { x: 1314, y: 586, size: 0.9, flip: true, turn: 5 },
      face: { eyes: "wide", mouth: "open", brows: 22, nod: -4 },
      near: { through: limb("-44 66, -10 214, 60 110"), hand: "open", bend: -20 },
      far: { through: limb("54 60, 120 190, 100 80"), hand: "open", bend: -20 },
    }),
    shade(860, 1000, 180, 20),
    brom.far,
    brom.body,
    brom.head,
    brom.near,
    gouache(
      fill(blob("1040 800!, 1960 800!, 1960 872!, 1010 872!"), ["#b07c4c", "#8a5c38"]),
      fill(box(1020, 868, 940, 230), ["#6a4630", "#44291c"]),
      ink("1012 872 7, 1960 872 7", "#d8a468", 0.8),
    ),
    pumpkin(1390, 796, 58) +
      pumpkin(1800, 790, 66) +
      mug({ x: 1140, y: 790, size: 0.8 }) +
      mug({ x: 1560, y: 796, size: 0.8 }) +
      mug({ x: 1680, y: 800, size: 0.8, flip: true }),
    gouache(
      form(
        blob("1210 826!, 1226 790, 1268 778, 1310 790, 1326 826!"),
        "#e0a552",
        times(4, i => ink(`${1230 + i * 24} 784 5, ${1226 + i * 26} 826 5`, "#a86428", 0.8)),
      ),
    ),
    firelit(560, 620, 0.78),
    lantern(1459, 238, 0.8, 190) +
      lantern(1613, 238, 0.8, 190) +
      lantern(1190, 400, 0.72, 350) +
      lantern(1747, 400, 0.72, 350),
  )
}

/** Brom's eye at (1194, 275), the pumpkin at (691, 724), candles and lamps where the scene lights them. */
export function wedding(): string {
  // In parts again, this time so that a mug can be painted over the far arm and still lie behind
  // the body.
  const brom = figure(BROM, {
    at: { x: 1218, y: 408, size: 1.42, flip: true },
    face: { eyes: "laughing", mouth: "laugh", brows: 6, nod: -4 },
    near: { through: limb("-44 66, -96 210, 10 262"), hand: "closed" },
    far: { through: limb("54 60, 170 160, 246 70"), hand: "closed", bend: 20 },
  })
  // The garlands leave x 400 to 760 free for the chimney hood. The cloth hides the guests' laps,
  // and everything standing on it must come later. The two left candles differ in height, but
  // their dishes land at about 669 and 674, just in front of the cloth's back edge. Of the eight
  // fruits, five lie at x 300 to 460, and the other three, at 330, 370 and 410, rest higher up
  // over the gaps. The pumpkin's second glow comes after the firelight, to bring back what that
  // took away.
  return sheet(
    boards(-20, 900, ["#8a5c3c", "#a06c44", "#7a4e34"]),
    beams(),
    // The hearth at the back of the room.
    gouache(
      fill(blob("400 300!, 440 40!, 712 40!, 752 300!"), ["#d8b488", "#e8c698"]),
      fill(box(386, 292, 380, 26), "#5c3a24"),
      fill(box(400, 318, 352, 300), "#8c7464"),
      fill(blob("450 620!, 450 380, 500 342, 650 342, 700 380, 700 620!"), "#1c100c"),
    ),
    fire(576, 470, 0.62),
    garland(760, 1930, 76),
    garland(-10, 400, 76),
    whole(FARMER, {
      at: { x: 250, y: 440, size: 0.86 },
      face: { eyes: "laughing", mouth: "laugh", nod: -6 },
      near: SITTING.near,
      far: { through: limb("54 60, 160 110, 190 10"), hand: "closed", bend: -80 },
    }),
    mug({ x: 420, y: 440, size: 0.8 }),
    whole(NEIGHBOUR, {
      at: { x: 1806, y: 452, size: 0.86, flip: true },
      face: { eyes: "open", mouth: "smile" },
      ...SITTING,
    }),
    whole(BRIDE, {
      at: { x: 1556, y: 474, size: 1.14, flip: true },
      face: { eyes: "open", mouth: "smile", nod: -2 },
      ...SITTING,
    }),
    brom.far,
    mug({ x: 776, y: 470, size: 1.15, flip: true }),
    brom.body,
    brom.head,
    brom.near,
    gouache(
      form(
        blob("120 640!, 1960 742!, 1960 1110!, -40 1110!, -40 700!"),
        ["#f4ead6", "#d8c6a8", "#a89274"],
        times(12, i => ink(`${i * 180} 820 3, ${i * 180 - 30} 960 12, ${i * 180 - 40} 1100 4`, "#a08a6c", 0.35)),
      ),
    ),
    candle(509, 529, 128, 0.85),
    candle(576, 502, 160, 0.85),
    candle(1642, 648, 110, 1),
    candle(1805, 842, 90, 1.2),
    pumpkin(691, 724, 112, true),
    mug({ x: 900, y: 780, size: 1 }),
    mug({ x: 1380, y: 836, size: 1.1, flip: true }),
    gouache(
      fill(oval(1100, 838, 130, 30), "#8c96a0"),
      form(
        blob("1000 832!, 1020 764, 1100 744, 1180 764, 1200 832!"),
        "#e0a552",
        times(6, i => ink(`${1030 + i * 28} 756 6, ${1020 + i * 32} 832 6`, "#a86428", 0.8)),
      ),
    ),
    gouache(
      fill(oval(380, 800, 120, 28), "#8c96a0"),
      times(8, i =>
        fill(
          oval(300 + (i % 5) * 40 + (i > 4 ? 30 : 0), i > 4 ? 752 : 786, 26),
          oneOf(["#b8402c", "#c85a30", "#8a9a3c"]),
        ),
      ),
    ),
    times(26, () =>
      fill(oval(between(260, 1700), between(860, 980), 9, 6), oneOf(["#c9741f", "#a8471c", "#d79a2c"]), 0.9),
    ),
    firelit(900, 500, 0.8),
    lantern(1766, 97, 0.9, 60),
    lantern(422, 76, 0.62, 50) + lantern(787, 119, 0.56, 80),
    glow(691, 724, 280, "#ff9a34", 0.3),
  )
}
