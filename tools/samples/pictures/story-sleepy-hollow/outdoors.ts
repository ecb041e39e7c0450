// In the open. The moon, lamps, faces and hands stand where the scenes light them.
import {
  between,
  blob,
  box,
  fill,
  form,
  glow,
  ink,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { type Arm, type Face, figure, limb, type Person, type Pose, whole } from "../../paint/figure.ts"
import {
  church,
  DUSK,
  fence,
  gouache,
  graves,
  hill,
  house,
  lantern,
  lit,
  mist,
  moon,
  moonlit,
  NIGHT,
  pumpkin,
  scattered,
  shade,
  sheet,
  sky,
  stars,
  tree,
} from "./night.ts"
import { BROM, hat, ICHABOD_OUT, KATRINA } from "./people.ts"
import { type Coat, DAREDEVIL, GHOSTLY, GUNPOWDER, headless, horse, reins, type Stance, shadowUnder } from "./riders.ts"

/**
 * The palette grass falls back on: three cold blue greys for the moonlit scenes. The warmer
 * pictures, hollow and morning, hand in brown and olive sets of their own.
 */
const TUFTS = ["#2c3c48", "#162028", "#4a5a60"]
/**
 * Scatters single tapering strokes from top down to the foot of the picture at 1080. Top acts as
 * the horizon of the patch: tufts near it are small, and they grow with their distance below it,
 * which gives the ground its depth. It has to stay under 1080, and callers use values from 660 to
 * 900.
 */
const grass = (count: number, top: number, colours = TUFTS) =>
  times(count, () => {
    // Drawn ahead of x and s because the size is worked out from it.
    const y = between(top, 1080)
    // Size runs from 4 at the top edge upwards by one for every 14 units down. With top 660, a
    // tuft at y 660 gets 4 and one at 1080 gets 4 + 420 / 14 = 34.
    const [x, s] = [between(0, 1920), 4 + (y - top) / 14]
    // One blade, thick at the root and 1 wide at the tip. A size of 34 gives a root about 7.5
    // wide, a height of about 54 and a sideways bend of at most 17, so the proportions hold while
    // the size changes.
    return ink(`${x} ${y} ${s * 0.22}, ${x + between(-s, s) * 0.5} ${y - s * 1.6} 1`, oneOf(colours), 0.7)
  })

/** The moon at (672, 184); the road ends at (1152, 626). */
export const road = () =>
  sheet(
    sky(NIGHT, 640),
    stars(120, 420),
    moon(672, 184),
    hill("0 560, 260 500, 560 560, 860 520, 1200 566, 1540 500, 1920 540", ["#51688a", "#3c506e"]),
    glow(1130, 560, 420, "#c4d6f0", 0.55),
    church({ x: 1420, y: 606, size: 0.5 }, "#9aa8c0", "#2c3850", false),
    graves(
      [
        [1330, 606, 0.5],
        [1356, 612, 0.55],
        [1490, 610, 0.5],
        [1520, 616, 0.6],
      ],
      "#8494b0",
    ),
    times(13, i => tree(between(40, 1880), between(600, 640), between(180, 300), i % 2 ? "#3a4c68" : "#324360")),
    hill("0 640, 400 612, 900 626, 1152 622, 1500 612, 1920 640", ["#2c3e50", "#16202c", "#0c1219"]),
    gouache(
      form(
        blob("1128 622!, 1060 672, 880 730, 760 840, 520 1110!, 1470 1110!, 1250 900, 1196 780, 1262 690, 1180 622!"),
        ["#94a6bc", "#5c6c82", "#39465a"],
        ink("1146 626 4, 1090 680 8, 960 740 14, 880 850 20, 760 1100 34", "#2a3546", 0.6),
        ink("1164 626 4, 1200 690 8, 1120 770 14, 1140 880 20, 1200 1100 34", "#2a3546", 0.6),
      ),
    ),
    mist(1130, 616, 420, 34, "#c6d6ea", 0.5),
    grass(260, 660),
    tree(420, 740, 560, "#182232", { lean: 0.12, light: "#8ea4c8", leaves: 20 }),
    tree(1640, 770, 560, "#162030", { lean: 0.06, light: "#8ea4c8", leaves: 24 }),
    scattered(90, 680),
    tree(60, 1010, 1020, "#0a1018", { lean: 0.06, light: "#5c7096", leaves: 30, thick: 1.3 }),
    tree(1890, 1030, 1080, "#090e16", { lean: -0.04, light: "#5c7096", leaves: 30, thick: 1.3 }),
    moonlit(900, 460, 0.85),
  )

/** The church around (1258, 562). The sky is left to the cards. */
export const hollow = () =>
  sheet(
    sky(DUSK, 470),
    times(7, () =>
      soft(14, fill(oval(between(0, 1920), between(180, 380), between(160, 420), between(8, 18)), "#ffd6a0", 0.3)),
    ),
    stars(40, 200),
    glow(500, 440, 620, "#ffc27c", 0.6),
    hill("0 420, 300 380, 640 412, 1000 370, 1400 404, 1920 360", ["#8a6a80", "#a07c84"]),
    gouache(fill(blob("-20 452!, 700 440, 1940 452!, 1940 486!, -20 490!"), ["#f2c490", "#b88a90"])),
    hill("0 474, 420 492, 800 474, 1200 494, 1920 452", ["#5c5a68", "#4a5058"]),
    times(90, () =>
      fill(
        oval(between(0, 1920), between(486, 530), between(14, 34), between(12, 24)),
        oneOf(["#8a4c34", "#a8683a", "#5c5048", "#6e3e34"]),
        0.9,
      ),
    ),
    hill("0 560, 300 540, 700 580, 1000 590, 1258 558, 1500 580, 1920 520", ["#5e6048", "#44483c", "#2e332e"]),
    church({ x: 1258, y: 604, size: 0.62 }, "#efe0cc", "#3c3448"),
    graves(
      [
        [1130, 612, 0.8],
        [1164, 624, 0.9],
        [1360, 612, 0.8],
        [1396, 624, 0.95],
        [1340, 634, 0.9],
      ],
      "#b0a8a8",
    ),
    house({ x: 560, y: 640, size: 0.62 }, "#c08a68", "#5a3a3a"),
    house({ x: 800, y: 660, size: 0.7 }, "#d8c8a8", "#47404c"),
    house({ x: 330, y: 690, size: 0.78 }, "#a86a50", "#4a3a40"),
    house({ x: 1000, y: 712, size: 0.72 }, "#c89c74", "#5a3a3a"),
    soft(
      9,
      ink("580 500 8, 600 440 16, 570 380 26", "#e8d8d0", 0.5),
      ink("826 500 8, 850 440 16, 820 370 28", "#e8d8d0", 0.45),
    ),
    hill("0 760, 360 742, 760 760, 1100 790, 1500 740, 1920 700", ["#585034", "#3a3828", "#1e2220"]),
    gouache(
      fill(
        blob("1230 606!, 1180 680, 900 740, 820 860, 600 1110!, 860 1110!, 960 880, 1030 770, 1260 690, 1280 606!"),
        ["#c8a888", "#8a745c", "#5c4e44"],
      ),
    ),
    [
      [1380, 846, 26],
      [1470, 872, 32],
      [1590, 850, 28],
      [1660, 900, 38],
      [1520, 930, 42],
      [1760, 872, 34],
      [1400, 920, 30],
    ]
      .map(([x, y, r]) => pumpkin(x, y, r))
      .join(""),
    grass(200, 770, ["#6a6440", "#3c3c28", "#8a7c4c"]),
    scattered(90, 760),
    tree(150, 1010, 900, "#211a20", { lean: 0.1, light: "#e8a878", leaves: 190, thick: 1.1 }),
    tree(1900, 980, 740, "#1e181e", { lean: 0.04, light: "#e8a878", leaves: 150 }),
    fence(-10, 950, 560, 110, "#3a3032"),
    lit(800, 420, "#fff4e4", "#e0bcae", "#7a6c8c", 0.85),
  )

/** Katrina's collar at (326, 440), his eye at (941, 502), lamps at (77, 367) and (1152, 389), food in the larder. */
export function katrina(): string {
  // She is wanted in one piece, since nothing has to pass between her arms and her body. Her far
  // hand ends near (439, 453), which keeps it inside the lit window opening that runs from x 180
  // to 472.
  const her = whole(KATRINA, {
    at: { x: 316, y: 424, size: 0.98 },
    face: { eyes: "open", mouth: "smile", nod: -4 },
    near: { through: limb("-36 62, -64 210, 34 268"), hand: "closed" },
    far: { through: limb("50 60, 140 130, 126 30"), hand: "open", bend: -20 },
  })
  // Taken apart by figure so that the sheet can lay far arm, body, head and near arm down one
  // after another. The fence and the ground are painted after the four parts and hide him from
  // about the waist down, so no legs are given.
  const him = figure(ICHABOD_OUT, {
    at: { x: 968, y: 586, size: 0.9, flip: true, turn: -4 },
    face: { eyes: "open", mouth: "smile", brows: 14, nod: -6 },
    near: { through: limb("-44 66, -40 200, 70 150"), hand: "closed", bend: 10 },
    far: { through: limb("54 60, 120 170, 130 126"), hand: "closed", bend: -10 },
  })
  // The origin is in the meat, and the string starts 110 times the size above it. The three hams
  // start their strings at about y 149, 131 and 126, and the roof, painted later, covers down to
  // 160, so the loose upper ends vanish under it. Lowering a ham by much would bring its string
  // end into view.
  const ham = (x: number, y: number, size: number) =>
    place(
      { x, y, size },
      ink("0 -110 5, 0 -52 5", "#d8c8a0"),
      gouache(
        form(
          blob("-10 -60!, 12 -60!, 22 -24, 50 16, 40 62, 0 78, -40 62, -50 16, -20 -24"),
          "#b0523a",
          soft(6, fill(oval(-16, 10, 14, 34), "#f0a880", 0.7)),
          times(3, i => ink(`-50 ${-20 + i * 34} 4, 0 ${6 + i * 34} 4, 50 ${-20 + i * 34} 4`, "#f0dcb8", 0.8)),
          times(3, i => ink(`${-34 + i * 34} -50 3, ${-40 + i * 40} 80 3`, "#f0dcb8", 0.6)),
        ),
      ),
    )
  // The tin reaches 40 below the origin, so a pie set at y 447 ends at 487 and stands on the upper
  // shelf, whose top is at 486. The crust comes after the tin because it has to lap over the rim.
  const pie = (x: number, y: number) =>
    place(
      { x, y },
      gouache(
        fill(blob("-62 6!, 62 6!, 46 40!, -46 40!"), "#8c96a0"),
        form(
          blob("-68 8!, -50 -22, 0 -36, 50 -22, 68 8!"),
          "#e0a552",
          times(4, i => ink(`${-40 + i * 26} -30 6, ${-50 + i * 28} 8 6`, "#a86428", 0.8)),
        ),
      ),
    )
  // The underside bulges to 46 times the size below the origin, so y and size have to be chosen
  // together. At size 0.9 and y 606 it ends at 647, and at size 1 and y 612 at 658, which both
  // meet the lower shelf with its top at 650.
  const cheese = (x: number, y: number, size: number) =>
    place(
      { x, y, size },
      gouache(
        form(
          blob("-56 -24!, 0 -36, 56 -24!, 56 36!, 0 46, -56 36!"),
          "#e8b83c",
          fill(oval(0, -24, 56, 12), "#f8dc84"),
          fill(oval(-20, 16, 8), "#b88420"),
          fill(oval(24, 6, 6), "#b88420"),
        ),
      ),
    )
  // A plaited string: even onions sit 17 left of x 1805 and odd ones 17 right, while y steps down
  // by 27 from 330 to 492. The same parity picks the colour, so the left side is light and the
  // right side dark. The lowest one overlaps the shelf at 486, which is why the string is painted
  // after the stall.
  const onions = times(7, i =>
    fill(oval(1805 + (i % 2 ? 17 : -17), 330 + i * 27, 20, 18), ["#c8763a", "#a85a2c"][i % 2]),
  )
  // Layers in painting order: back wall, the nine dark seams between its boards, two shelves, top
  // beam, counter. The seams must precede the shelves or they would run across them. The food is
  // placed by hand against the shelf tops at 486 and 650, so moving a shelf means moving what
  // stands on it.
  const stall = [
    fill(box(1204, 130, 760, 800), ["#4a2e20", "#6a4228", "#4a2e20"]),
    times(9, i => ink(`${1220 + i * 86} 140 3, ${1220 + i * 86} 920 3`, "#2a1a14", 0.6)),
    fill(box(1190, 486, 760, 20), "#a8784a"),
    fill(box(1190, 650, 760, 20), "#a8784a"),
    fill(box(1190, 146, 760, 18), "#8a5c38"),
    fill(box(1190, 858, 760, 74), ["#a8784a", "#6a4630"]),
  ]
  // Painted from back to front, so a later entry covers an earlier one. The suitor goes behind the
  // fence, the goods go between the stall's back and its roof, and the brick wall with its window
  // has to be down before she is set in it. The two lanterns follow lit, so that their flames lie
  // over the tint of the whole picture.
  return sheet(
    sky(["#1e2750", "#4a4470", "#a06070", "#e0986c"], 640),
    stars(60, 260),
    hill("0 560, 600 520, 1000 560, 1500 500, 1920 540", ["#574a64", "#40384c"]),
    tree(720, 690, 420, "#33283a", { leaves: 120 }),
    hill("0 700, 500 690, 1000 700, 1920 690", ["#5c5240", "#3e3a30", "#24241f"]),
    him.far,
    him.body,
    him.head,
    him.near,
    fence(640, 722, 560, 190, "#cfc2ac", 52),
    hill("0 904, 600 900, 1200 906, 1920 900", ["#4c4438", "#2c2a28", "#1c1b1c"]),
    gouache(...stall),
    [
      [1382, 259, 1],
      [1517, 248, 1.06],
      [1651, 227, 0.92],
    ]
      .map(([x, y, size]) => ham(x, y, size))
      .join(""),
    pie(1459, 447) + pie(1610, 447) + cheese(1300, 606, 0.9) + cheese(1536, 612, 1) + cheese(1670, 612, 0.9),
    gouache(onions),
    gouache(
      form(blob("1240 440!, 1310 440!, 1322 486!, 1228 486!"), "#7a90a0", ink("1246 444 6, 1240 482 6", "#d0dce0")),
      fill(oval(1275, 440, 36, 9), "#f4ead2"),
    ),
    gouache(
      fill(blob("1150 116!, 1560 20!, 1960 116!, 1960 160!, 1150 160!"), "#3c2c34"),
      fill(box(1184, 130, 36, 800), "#7a5234"),
    ),
    gouache(
      form(
        blob("1094 856!, 1210 856!, 1226 920, 1210 990!, 1094 990!, 1078 920"),
        ["#8a5c38", "#5c3a24"],
        ink("1080 884 9, 1224 884 9", "#3a3438") + ink("1080 960 9, 1224 960 9", "#3a3438"),
      ),
    ),
    pumpkin(1613, 800, 76) +
      pumpkin(1470, 822, 54) +
      pumpkin(1740, 820, 58) +
      pumpkin(1152, 804, 62) +
      pumpkin(1856, 806, 70),
    gouache(
      fill(box(-20, -20, 620, 960), ["#a8664c", "#8a4e40"]),
      times(80, () => fill(box(between(-20, 580), between(0, 920), 38, 13), oneOf(["#c08068", "#6a3834"]), 0.45)),
      fill(blob("150 960!, 150 200, 326 96, 502 200, 502 960!"), "#efe0c4"),
      fill(blob("180 960!, 180 216, 326 128, 472 216, 472 960!"), ["#ffdc98", "#e8a458"]),
      fill(box(-20, 920, 660, 60), "#8a8078"),
    ),
    glow(326, 420, 380, "#ffd890", 0.5),
    her,
    scattered(70, 900),
    lit(760, 460, "#fff2dc", "#dcb8ac", "#71648c", 0.8),
    lantern(77, 367, 1),
    lantern(1152, 389, 0.9, 40),
  )
}

/**
 * What a scene may choose about a rider. Placing and legs are left out on purpose of the type:
 * mounted fixes the seat itself and strokes the legs over the saddle in the breeches colour. The
 * lean becomes the turn of the upper body.
 */
type Rider = Pick<Pose, "face" | "near" | "far"> & { who: Person; lean: number; breeches: string; tails: string }

/** Somebody on a horse, in whose measures the arms are given; the reins end in the near hand. */
function mounted(at: Placing, coat: Coat, stance: Stance, rider: Rider, isOld = false): string {
  // Once these four are taken out, pose holds just the face and the two arms, ready to be spread
  // into figure.
  const { who, lean, breeches, tails, ...pose } = rider
  // The seat in the horse's own measures: the origin is on the ground below the horse, and up is
  // negative. Scale comes later from place, so for a horse at (833, 901) with size 0.44 this point
  // lands at about (846, 461).
  const him = figure(who, { at: { x: 30, y: -1000, turn: lean }, ...pose })
  // The third point of the near arm is taken for the hand, so that limb needs at least three
  // points: with fewer, the unpacking fails.
  const [, , [handX, handY]] = pose.near.through
  // The order makes the rider sit astride. The far arm goes down before the horse, so the neck can
  // cover it; the reins follow the horse; tails, body, legs, boots and head come on top; the near
  // arm is last, and its hand hides the end of the reins. That end is the hand moved by the seat
  // (30, -1000) plus a further 20 and 16: a hand at (200, 232) gives (250, -752).
  return (
    shadowUnder(at) +
    place(at, him.far) +
    horse(at, coat, stance, isOld) +
    reins(at, `${handX + 50} ${handY - 984}`, stance) +
    place(
      at,
      gouache(fill(blob("-30 -800!, -110 -730, -190 -600!, -110 -620, -60 -580!, 20 -680!"), tails)),
      him.body,
      gouache(
        ink("10 -720 110, 168 -610 84, 176 -560 74!, 140 -450 58, 120 -390 52", breeches),
        ink("136 -470 60, 116 -380 52, 112 -356 54, 178 -336 36", "#2a1c18"),
      ),
      him.head,
      him.near,
    )
  )
}

/** The schoolmaster on his borrowed nag, with a lantern or in flight. */
function ichabodRiding(at: Placing, face: Face, isFleeing = false): string {
  // The parts that stay the same in both poses. Arms and lean are added by the branch that is
  // taken, and both branches ask for the old horse.
  const rider = { who: ICHABOD_OUT, face, breeches: "#b8a074", tails: "#55553a" }
  // Flight returns early with its own arms, gait and lean. No lantern hand is raised here, and
  // chase, which uses this pose, paints no lantern.
  if (isFleeing) {
    // The hand at (226, 190) puts the end of the reins at (276, -794), further forward and higher
    // than in the walking pose.
    const near: Arm = { through: limb("-44 66, 70 180, 226 190"), hand: "closed" }
    // Ends 14 across and 10 down from the near hand, so both fists are together at the horse's
    // neck.
    const far: Arm = { through: limb("54 60, 140 150, 240 200"), hand: "closed" }
    return mounted(at, GUNPOWDER, { gait: "gallop", nod: 14 }, { ...rider, near, far, lean: 14 }, true)
  }
  // The near hand keeps low and holds the reins, since the far one is busy with the light.
  const near: Arm = { through: limb("-44 66, 60 200, 200 232"), hand: "closed" }
  // The raised hand that carries the lantern, which is not painted here: ride and shadow add it
  // themselves, later in their sheets. In ride the hand comes to about (940, 503) before the lean
  // is counted, and the lantern hangs below it at (947, 553). Change this arm, the lean or the
  // rider's placing, and the lantern and its glow have to be moved too.
  const far: Arm = { through: limb("54 60, 130 150, 214 96"), hand: "closed", bend: 6 }
  return mounted(at, GUNPOWDER, { gait: "walk", nod: 26 }, { ...rider, near, far, lean: 6 }, true)
}

/** The schoolmaster at (394, 594), an inn's lamp at (653, 562); the upper left is left to the card. */
export const brom = () =>
  sheet(
    sky(["#101a38", "#26386a", "#56608c", "#9a8090"], 640),
    stars(120, 420),
    moon(1010, 190, 52),
    hill("0 540, 300 480, 700 540, 1100 470, 1500 530, 1920 470", ["#4c5880", "#3a4668"]),
    times(9, i => tree(760 + i * 140 + between(-30, 30), between(600, 640), between(200, 320), "#2c3856")),
    hill("0 640, 500 620, 1000 636, 1920 610", ["#3c4a58", "#232e3a", "#12181f"]),
    house({ x: 640, y: 648, size: 0.9 }, "#a87a60", "#36304a"),
    lantern(653, 562, 0.5),
    gouache(
      fill(
        blob(
          "500 650!, 600 720, 560 800, 300 900, -20 950!, -20 1110!, 1940 1110!, 1940 900!, 1300 880, 900 800, 720 700, 620 640!",
        ),
        ["#98a0b4", "#6a7488", "#444e62"],
      ),
    ),
    shade(394, 742, 60, 8),
    whole(ICHABOD_OUT, {
      at: { x: 394, y: 520, size: 0.25 },
      face: { eyes: "wide", mouth: "open", brows: 16 },
      near: { through: limb("-44 66, 20 190, 90 90"), hand: "open", bend: -20 },
      far: { through: limb("54 60, 140 120, 180 10"), hand: "open", bend: -20 },
      legs: [limb("30 300, 20 560, 30 840"), limb("-40 300, -50 560, -60 840")],
    }),
    grass(160, 700),
    mounted(
      { x: 1310, y: 1036, size: 0.78 },
      DAREDEVIL,
      { gait: "gallop", nod: 8 },
      {
        who: BROM,
        face: { eyes: "laughing", mouth: "laugh", brows: -6, nod: 2 },
        near: { through: limb("-44 66, 60 200, 210 214"), hand: "closed" },
        far: { through: limb("54 60, 190 10, 232 -130"), hand: "closed", bend: -10 },
        lean: 10,
        breeches: "#8a7a60",
        tails: "#561a18",
      },
    ),
    soft(
      16,
      times(14, () =>
        fill(oval(between(760, 1700), between(1010, 1070), between(50, 130), between(12, 28)), "#8a90a4", 0.45),
      ),
    ),
    scattered(80, 760, 1.1),
    lit(1120, 420, "#fff6ea", "#b4bcdc", "#5c668c", 0.8),
    glow(653, 562, 200, "#ffb050", 0.4),
  )

/** The moon at (653, 184), his lantern at (947, 553), an owl at (1594, 313). */
export function ride(): string {
  // The point on the ground under the horse. At y 901 it falls within the pale road, which runs
  // from about 840 to 990. The lantern and glow at the end of the sheet are set by hand to suit
  // this place and size.
  const at = { x: 833, y: 901, size: 0.44 }
  // The middle wood and the road come before the rider, the two great trunks after him, so he
  // rides between two depths of forest. The owl's branch is laid down before the owl, and the beak
  // after its eyes. The moonlight washes over the whole, and then the lantern and its glow are
  // added so that the warm light stays on top.
  return sheet(
    sky(NIGHT, 700),
    stars(120, 420),
    moon(653, 184),
    hill("0 600, 300 560, 700 610, 1200 560, 1920 600", ["#4c6484", "#384c6a"]),
    times(16, i =>
      tree(i * 128 + between(-40, 40), between(660, 700), between(260, 420), i % 2 ? "#33486a" : "#2b3d5c"),
    ),
    mist(960, 700, 900, 40, "#b4c6de", 0.35),
    hill("0 740, 500 720, 1000 736, 1920 716", ["#2f4152", "#1c2835", "#0e151d"]),
    times(7, i =>
      tree(60 + i * 300 + between(-50, 50), between(760, 800), between(480, 640), "#1a2638", {
        light: "#7c92b8",
        leaves: 22,
      }),
    ),
    gouache(
      fill(blob("-20 850!, 500 838, 1100 846, 1940 830!, 1940 980!, 1000 1000, -20 990!"), ["#7c8ca4", "#4c5a70"]),
    ),
    grass(220, 780),
    ichabodRiding(at, { eyes: "wide", mouth: "still", brows: 14, nod: 4 }),
    tree(1830, 1060, 1060, "#0a1019", { lean: 0.02, light: "#5a6e94", leaves: 26, thick: 1.5 }),
    // The owl, on a branch of its own.
    gouache(
      ink("1860 470 54, 1730 410 34, 1600 398 20, 1470 372 5", "#0a1019"),
      form(
        blob(
          "1554 286!, 1560 274!, 1578 284, 1610 284, 1628 274!, 1634 286!, 1644 330, 1630 376, 1606 396!, 1594 412!, 1582 396!, 1558 376, 1544 330",
        ),
        "#121926",
        fill(oval(1594, 356, 24, 32), "#56657f"),
        times(9, i =>
          ink(
            `${1580 + (i % 3) * 14} ${338 + Math.floor(i / 3) * 14} 3, ${1583 + (i % 3) * 14} ${344 + Math.floor(i / 3) * 14} 4`,
            "#121926",
          ),
        ),
        fill(oval(1578, 313, 15), "#4a5a76") + fill(oval(1610, 313, 15), "#4a5a76"),
      ),
    ),
    fill(blob("1589 320!, 1599 320!, 1594 333!"), "#c0a860"),
    tree(10, 1070, 1000, "#0a1019", { lean: -0.02, light: "#5a6e94", leaves: 26, thick: 1.3 }),
    scattered(90, 800),
    moonlit(820, 480, 0.8),
    lantern(947, 553, 0.62, 26),
    glow(900, 600, 360, "#ffb458", 0.35),
  )
}

/** The moon at (672, 184); the empty collar at (1085, 313). */
export function shadow(): string {
  // Shared by the shadow, the horse, the headless rider and the reins, which line up only while
  // they are given the same placing. The collar lies about (151, -1000) from it in the horse's
  // measures: 990 + 151 * 0.63 is 1085 and 943 - 630 is 313. His size of 0.63 against the
  // schoolmaster's 0.5 makes him loom.
  const tall = { x: 990, y: 943, size: 0.63 }
  // The headless rider does not go through mounted, so his layers are spelled out here: shadow,
  // horse, rider, reins. The end of the reins at (346, -764) is written by hand, and the nod of 12
  // is given to horse and reins alike, because the reins have to meet the head where the nod has
  // put it. The schoolmaster is painted after them, with his lantern over the moonlight.
  return sheet(
    sky(NIGHT, 700),
    stars(90, 380),
    moon(672, 184),
    hill("0 600, 400 560, 900 600, 1400 550, 1920 590", ["#4c6484", "#384c6a"]),
    times(15, i =>
      tree(i * 136 + between(-40, 40), between(660, 700), between(280, 440), i % 2 ? "#3a4f72" : "#2f4262"),
    ),
    glow(1120, 470, 560, "#b8cae8", 0.5),
    mist(1100, 690, 900, 50, "#b4c6de", 0.4),
    hill("0 750, 500 730, 1000 746, 1920 726", ["#2f4152", "#1c2835", "#0e151d"]),
    gouache(
      fill(blob("-20 880!, 500 866, 1100 872, 1940 856!, 1940 1030!, 1000 1044, -20 1030!"), ["#7c8ca4", "#46546a"]),
    ),
    grass(200, 780),
    shadowUnder(tall),
    horse(tall, GHOSTLY, { gait: "walk", nod: 12 }, false, "#ff6a3c"),
    headless(tall),
    reins(tall, "346 -764", { nod: 12 }),
    ichabodRiding({ x: 430, y: 990, size: 0.5 }, { eyes: "wide", mouth: "open", brows: 18, nod: -8 }),
    scattered(70, 820),
    tree(1900, 1060, 960, "#0a1019", { lean: 0.08, light: "#5a6e94", leaves: 26, thick: 1.3 }),
    moonlit(980, 420, 0.8),
    lantern(559, 594, 0.68, 30),
    glow(540, 560, 320, "#ffb458", 0.35),
  )
}

/** His face at (1246, 351), where the close shot frames it; the horseman behind him. */
export function chase(): string {
  // Nearer to the viewer than the man he hunts: lower in the picture at y 1000 against 950, and
  // larger at 0.68 against 0.56. The reins end at about (705, 480) from here.
  const hunter = { x: 470, y: 1000, size: 0.68 }
  // The same layers for the horseman as in shadow, now at a gallop. The blurred dust is painted
  // after both horses, between y 980 and 1050, so that it drifts over the hooves. The fleeing
  // rider's placing decides where his face falls, so moving him means moving the close shot too.
  return sheet(
    sky(NIGHT, 700),
    stars(90, 380),
    moon(300, 170, 66),
    hill("0 600, 400 560, 900 600, 1400 550, 1920 590", ["#4c6484", "#384c6a"]),
    times(15, i =>
      tree(i * 136 + between(-40, 40), between(660, 700), between(280, 460), i % 2 ? "#3a4f72" : "#2f4262", {
        lean: -0.1,
      }),
    ),
    glow(760, 430, 700, "#b8cae8", 0.45),
    hill("0 760, 500 740, 1000 752, 1920 730", ["#2f4152", "#1c2835", "#0e151d"]),
    gouache(
      fill(blob("-20 890!, 500 880, 1100 880, 1940 866!, 1940 1040!, 1000 1056, -20 1050!"), ["#7c8ca4", "#46546a"]),
    ),
    grass(200, 790),
    shadowUnder(hunter),
    horse(hunter, GHOSTLY, { gait: "gallop", nod: 12 }, false, "#ff6a3c"),
    headless(hunter),
    reins(hunter, "346 -764", { nod: 12 }),
    ichabodRiding({ x: 1200, y: 950, size: 0.56 }, { eyes: "wide", mouth: "open", brows: 20, nod: 6 }, true),
    soft(
      18,
      times(16, () =>
        fill(oval(between(100, 1500), between(980, 1050), between(50, 130), between(10, 26)), "#94a4bc", 0.4),
      ),
    ),
    scattered(90, 800, 1.2),
    moonlit(960, 420, 0.85),
  )
}

/** The deck leads from (422, 794) to (1344, 648); the moon is at (691, 184); the horseman stops at (211, 972). */
export function bridge(): string {
  // The point at share u of the straight way between two others: 0 gives the first, 1 the second,
  // and nothing holds u within those bounds. Halfway along the back edge, from (330, 772) to
  // (1390, 622), is (860, 697). The result is a fixed pair, so it can be unpacked into x and y by
  // posts, planks and piers.
  const along = (u: number, from: readonly [number, number], to: readonly [number, number]) =>
    [from[0] + (to[0] - from[0]) * u, from[1] + (to[1] - from[1]) * u] as const
  // The corners of the deck, back and front edge, near and far end. The near end is 112 deep and
  // the far one 66, which makes the bridge recede. The deck's own outline in the sheet repeats
  // these numbers as text, so a change here has to be made there as well.
  const [backNear, backFar, frontNear, frontFar] = [
    [330, 772],
    [1390, 622],
    [300, 884],
    [1410, 688],
  ] as const
  // A railing along one edge, from the near end to the far one. High is its height at the near
  // end; posts and bars shrink towards the far end at the same rate, so that they stay joined.
  const rail = (from: readonly [number, number], to: readonly [number, number], high: number, colour: string) => {
    // Called with 0 to 11, and dividing by 11 sets the first and the last of the twelve posts
    // exactly on the two ends.
    const post = (i: number) => {
      const [x, y] = along(i / 11, from, to)
      // Falls evenly to 1 - 0.572 = 0.428 of the full height at the last post: 84 becomes about
      // 36. The bars use 0.43 for their far end, so the two numbers belong together.
      const h = high * (1 - 0.052 * i)
      // The foot starts 4 below the edge to leave no gap above the deck. The width thins from 15
      // to 6.2 along the railing.
      return ink(`${x} ${y + 4} ${15 - i * 0.8}, ${x} ${y - h} ${15 - i * 0.8}`, colour)
    }
    // Here k is the share of the post's height at which the bar runs. On the front railing, 0.5
    // starts at 884 - 42 = 842 and ends at about 670.
    const bar = (k: number) => ink(`${from[0]} ${from[1] - high * k} 12, ${to[0]} ${to[1] - high * 0.43 * k} 6`, colour)
    // The bars go over the posts, one just under their tops and one halfway up.
    return gouache(times(12, post), bar(0.95), bar(0.5))
  }
  // The seams between the boards. Thirty-five of them, divided by 34, include both ends of the
  // deck.
  const plank = (i: number) => {
    // Taking the same share of both edges lets the seams follow the narrowing of the deck. Seam 17
    // joins (860, 697) at the back to (855, 786) at the front.
    const [[x1, y1], [x2, y2]] = [along(i / 34, backNear, backFar), along(i / 34, frontNear, frontFar)]
    return ink(`${x1} ${y1} 3, ${x2} ${y2} 4`, "#2a2430", 0.75)
  }
  // A pair of legs with a brace, hung from the front edge at share u. The piers are painted before
  // the deck, whose front beam then covers their upper ends.
  const pier = (u: number) => {
    const [x, y] = along(u, frontNear, frontFar)
    // The foot rises with distance, as the water's surface does: about 976 for the pier at 0.16,
    // 922 at 0.42 and 867 at 0.68.
    const low = 1010 - 210 * u
    // Front leg, then a thinner and darker one set 70 to the right and a little higher, which
    // reads as standing further back. The slanting brace comes last because it crosses both.
    return (
      ink(`${x} ${y} 26, ${x - 16} ${low} 30`, "#2c2834") +
      ink(`${x + 70} ${y - 14} 22, ${x + 84} ${low - 20} 24`, "#221f2b") +
      ink(`${x - 8} ${y + 40} 12, ${x + 78} ${low - 60} 12`, "#2c2834")
    )
  }
  // The bridge is built up in order: back railing, piers, deck with its seams, front beam, front
  // railing. A figure placed over the finished picture therefore stands before both railings. The
  // river comes before its banks, which cut its sides to shape.
  return sheet(
    sky(NIGHT, 640),
    stars(120, 420),
    moon(691, 184),
    hill("0 540, 400 490, 800 540, 1200 500, 1600 470, 1920 490", ["#51688a", "#3c506e"]),
    times(13, i =>
      tree(i * 150 + between(-40, 40), between(590, 620), between(180, 320), i % 2 ? "#33486a" : "#2b3d5c"),
    ),
    church({ x: 1640, y: 612, size: 0.95 }, "#e6ecf6", "#3a4766"),
    glow(1640, 540, 300, "#fff0d0", 0.35),
    hill("0 640, 300 650, 700 660, 1300 640, 1920 600", ["#2f4152", "#22303f", "#18222d"]),
    gouache(
      form(
        blob("420 700!, 1360 640!, 1480 760, 1640 1110!, 330 1110!, 300 880"),
        ["#5c7a9e", "#2f4768", "#16233a"],
        times(60, () => {
          // A height anywhere on the water, shared by both ends of the glint so that it lies
          // level.
          const y = between(680, 1080)
          const x = between(360, 1580)
          // Thin at both ends and 4 thick in the middle. The middle is at most 150 along and the
          // end at least 160, so the stroke does not double back on itself.
          return ink(`${x} ${y} 1, ${x + between(50, 150)} ${y + 2} 4, ${x + between(160, 260)} ${y} 1`, "#a8c0e0", 0.4)
        }),
        times(16, i =>
          ink(
            `${690 - i * 2} ${760 + i * 22} 2, ${740 + between(-14, 14)} ${760 + i * 22} 8, ${800 + i * 3} ${760 + i * 22} 2`,
            "#f0f4ff",
            0.6,
          ),
        ),
      ),
    ),
    gouache(
      fill(blob("1370 630!, 1440 700, 1560 860, 1700 1110!, 1960 1110!, 1960 600!"), ["#33465a", "#1c2835", "#0e151d"]),
    ),
    gouache(fill(blob("1400 640!, 1530 622, 1640 616!, 1660 632!, 1560 650, 1424 690!"), "#8c9cb4")),
    gouache(fill(blob("-40 700!, 300 720, 400 800, 380 930, 470 1110!, -40 1110!"), ["#2f4152", "#1c2835", "#0e151d"])),
    gouache(fill(blob("340 780!, 200 830, -40 880!, -40 1060!, 200 1010, 320 880!"), ["#8494ac", "#5a6a82"])),
    rail(backNear, backFar, 76, "#3a3644"),
    gouache([0.16, 0.42, 0.68].map(pier).join("")),
    gouache(
      form(blob("330 772!, 1390 622!, 1410 688!, 300 884!"), ["#a89c94", "#857a7c"], times(35, plank)),
      fill(blob("300 884!, 1410 688!, 1410 706!, 300 916!"), "#2c2834"),
    ),
    rail(frontNear, frontFar, 84, "#211d28"),
    grass(120, 900),
    scattered(70, 780),
    tree(1910, 1050, 900, "#0a1019", { lean: 0.1, light: "#5a6e94", leaves: 26, thick: 1.2 }),
    tree(60, 760, 700, "#131c2a", { lean: 0.05, light: "#7088b4", leaves: 24 }),
    moonlit(860, 480, 0.85),
  )
}

/** His hat at (355, 837), the pumpkin at (595, 815), bare branches around (1536, 270). */
export function morning(): string {
  // The cut inside of the pumpkin, painted before the rind so that it shows past the rind's edge.
  // The bowl passes a darker colour for the hollow seen over its torn rim, while the pieces take
  // the pale one.
  const flesh = (d: string, colour = "#f2c064") => fill(d, colour)
  // What is left standing: the lower half, with the torn edge of the face.
  const bowl = place(
    { x: 596, y: 812, turn: 7 },
    shade(0, 62, 130, 15, 0.5),
    gouache(
      flesh(blob("-104 -22!, -60 -44, 0 -50, 60 -44, 104 -20!, 60 8, 0 16, -60 8"), "#a8601c"),
      form(
        blob(
          "-106 -24!, -82 4!, -62 -16!, -38 14!, -14 -8!, 12 18!, 34 -12!, 56 12!, 80 -12!, 106 -22!, 100 34, 62 64, 0 72, -62 64, -100 34",
        ),
        "#e07a24",
        [-58, -6, 50].map(x => ink(`${x} -20 5, ${x * 1.1} 30 8, ${x * 0.7} 74 4`, "#96440f", 0.7)).join(""),
        soft(8, fill(oval(-30, 20, 26, 24), "#ffbe66", 0.6)),
      ),
      ink(
        "-106 -24 6, -82 4 7!, -62 -16 7!, -38 14 7!, -14 -8 7!, 12 18 7!, 34 -12 7!, 56 12 7!, 80 -12 7!, 106 -22 6",
        "#f8d890",
      ),
    ),
  )
  // A broken bit of shell. The flesh reaches from -56 to 58 and the rind only from -50 to 50,
  // which leaves a pale broken edge around it. The face is an outline in the piece's own measures,
  // so a cut eye turns and shrinks with its piece; two of the three pieces get one.
  const piece = (at: Placing, face = "") =>
    place(
      at,
      shade(2, 30, 52, 8, 0.4),
      gouache(
        flesh(blob("-56 12!, -30 -38!, 16 -46!, 58 -16!, 40 28!, -14 32!")),
        form(
          blob("-50 8!, -26 -34!, 14 -40!, 50 -14!, 34 20!, -12 24!"),
          "#dc701e",
          soft(6, fill(oval(-10, -16, 20, 12), "#ffbe66", 0.7)),
        ),
        face ? fill(blob(face), "#3a160a") : "",
      ),
    )
  // The brook goes first, then the bridge, then the road, whose end laps over the near end of the
  // deck. Shade is laid before the hat, and bowl, pieces, stem and seeds follow on the bare road.
  // The daylight comes last and tints everything alike, since no lamp has to stand out here.
  return sheet(
    sky(["#9cb0c0", "#c8d0cc", "#f0dcb8"], 640),
    glow(420, 330, 760, "#fff0c8", 0.75),
    hill("0 520, 400 470, 800 520, 1200 480, 1600 460, 1920 480", ["#a8b4b8", "#98a4a4"]),
    times(12, i =>
      tree(i * 165 + between(-40, 40), between(590, 620), between(180, 320), i % 2 ? "#98a29e" : "#8a9690"),
    ),
    church({ x: 250, y: 668, size: 0.8 }, "#f2efe6", "#7c8490", false),
    mist(900, 600, 900, 40, "#f6f2e6", 0.7),
    hill("0 660, 500 640, 1000 650, 1920 620", ["#a8a078", "#8a8460", "#5c5a42"]),
    // The bridge, over the same brook.
    gouache(
      form(
        blob("800 668!, 1180 650!, 1230 740, 1440 860, 1620 1110!, 1020 1110!, 960 900, 830 780"),
        ["#dce6e8", "#a8bcc4", "#7c929c"],
        times(40, () => {
          // Neither value depends on the other, so both can be drawn at once.
          const [x, y] = [between(800, 1500), between(680, 1080)]
          // Short glints of a fixed length, 120 across with the thickest point at 50, where the
          // night river varies its own.
          return ink(`${x} ${y} 1, ${x + 50} ${y + 2} 4, ${x + 120} ${y} 1`, "#fff", 0.55)
        }),
      ),
      ink("900 740 14, 896 806 16", "#665a50") + ink("1060 716 12, 1058 776 14", "#665a50"),
      fill(blob("740 712!, 1230 640!, 1238 668!, 734 760!"), ["#c8bcac", "#94887c"]),
      times(10, i => ink(`${742 + i * 55} ${756 - i * 9.8} 9, ${742 + i * 55} ${676 - i * 7} 8`, "#665a50")),
      ink("738 682 10, 1238 612 7", "#665a50") + ink("738 716 7, 1238 638 5", "#665a50"),
    ),
    gouache(
      fill(blob("752 732!, 640 760, 240 770, -20 820!, -20 1110!, 860 1110!, 960 960, 880 820, 770 764!"), [
        "#b8a688",
        "#948066",
        "#6e5c48",
      ]),
    ),
    grass(260, 780, ["#8a8458", "#5c5a3c", "#b0a670"]),
    tree(1540, 830, 700, "#4a443e", { light: "#e8d8b4", leaves: 30, thick: 1.1 }),
    tree(1860, 960, 860, "#38332f", { lean: 0.04, light: "#d8c8a4", leaves: 40, thick: 1.1 }),
    scattered(130, 760),
    shade(360, 862, 110, 14, 0.5),
    hat({ x: 355, y: 850, size: 0.8, turn: -12 }),
    bowl,
    piece({ x: 762, y: 836, turn: 18, size: 0.9 }, "-20 10!, -2 -22!, 18 6!"),
    piece({ x: 486, y: 908, turn: -24, size: 0.8 }, "-20 10!, -2 -22!, 18 6!"),
    piece({ x: 690, y: 916, turn: 150, size: 0.66 }),
    ink("826 900 16, 852 890 13, 868 868 10", "#4f5a28"),
    times(30, () => fill(oval(between(440, 800), between(870, 930), 5, 3), "#f6e6ba")),
    lit(620, 520, "#ffffff", "#f4ece0", "#a8aeb8", 0.95),
  )
}
