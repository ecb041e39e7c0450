// The plates with people. Where the scene draws over them, the note says what must stand there.
import { blob, dry, fill, form, glow, ink, oval, type Placing, place, soft, times, wash } from "../../paint/brush.ts"
import { type Face, limb } from "../../paint/figure.ts"
import { BOY, bow, cast, drawing, ELDER, FARMER, GIRL, MOTHER, quiver, STANDING, YI } from "./people.ts"
import { cloud, cottage, DAY, FRESH, field, HOT, haze, ridge, rock, sea, sky, tree, tuft } from "./places.ts"

/**
 * If ry is left out it follows from rx, so a shadow 62 wide to each side is about 8.7 high and
 * looks flat on the ground.
 */
const shade = (x: number, y: number, rx: number, ry = rx * 0.14) => soft(9, fill(oval(x, y, rx, ry), "#4a2c1c", 0.45))

/** Marks in the picture's own coordinates, inside a figure placed at `at`. */
const unplaced = ({ x = 0, y = 0, size = 1 }: Placing, marks: string) =>
  place({ x: -x / size, y: -y / size, size: 1 / size }, marks)

/** Its muzzle points to the right, at (68, -84) from its feet. */
const dog = (at: Placing, isHot: boolean) =>
  place(
    at,
    shade(4, 2, 62),
    wash(
      { waver: 3, thin: 0.2 },
      ink("-46 -28 12, -76 -56 10, -70 -84 6", "#b9783e"),
      form(
        blob("-54 0!, -58 -44, -24 -78, 18 -86, 34 -50, 34 0!"),
        "#cf8f50",
        dry(7, ink("-50 -6 22, 24 -4 20", "#8f5a30", 0.7)),
        fill(oval(20, -34, 16, 30), "#fbe6c4"),
      ),
      ink("14 -40 14, 18 -4 13", "#cf8f50"),
      ink("32 -40 13, 36 -4 12", "#cf8f50"),
      fill(blob("-8 -110, 10 -140, 40 -140, 56 -116, 78 -104, 78 -84, 50 -72, 14 -72, -6 -88"), "#d99a5a"),
      fill(blob("36 -86, 60 -98, 80 -96, 76 -80, 50 -72"), "#fbe6c4"),
      fill(blob("-4 -128!, -20 -92, -8 -70, 10 -100"), "#8f5a30"),
    ),
    fill(oval(78, -100, 7, 6), "#3a2a2a"),
    fill(oval(38, -112, 5, 6), "#3a2a2a"),
    isHot
      ? fill(blob("52 -76!, 72 -80!, 70 -50, 60 -44, 52 -56"), "#f2716a")
      : ink("48 -80 3, 60 -74 5, 72 -82 3", "#6b3a2a"),
  )

/** Heads at (1238, 392), (1398, 398) and (1592, 392); the dog's muzzle at (1675, 616). */
function land(isGreen: boolean): string {
  const face: Face = isGreen
    ? { eyes: "laughing", mouth: "laugh", nod: -6 }
    : { eyes: "closed", mouth: "still", brows: 12, nod: 4 }
  // The near arm is the same in both states, while the far arm either hangs or is raised. With "as
  // const" the hand keeps the literal type "open" instead of widening to string.
  const fan = { through: limb("-70 62, -96 200, 30 150"), hand: "open" } as const
  const hanging = { through: limb("66 62, 104 190, 90 316"), hand: "open" } as const
  const raised = { through: limb("66 62, 190 60, 250 -60"), hand: "open" } as const
  const pose = { face, near: fan, far: isGreen ? raised : hanging, legs: STANDING, head: 1.45 }
  // The shadows share their x with the three figures and are painted before them, so move both
  // together. The dog brings its own shadow.
  return [
    ...sky(isGreen ? FRESH : HOT, 640),
    isGreen ? glow(1500, 120, 640, "#fff6cf", 0.7) : glow(960, 60, 900, "#fff0b8", 0.8),
    ...field(isGreen),
    ...[1232, 1392, 1586].map(x => shade(x, 730, 62)),
    cast(MOTHER, { ...pose, at: { x: 1232, y: 437, size: 0.32 } }),
    cast(ELDER, { ...pose, at: { x: 1392, y: 443, size: 0.31 } }),
    cast(FARMER, { ...pose, at: { x: 1586, y: 437, size: 0.32 } }),
    dog({ x: 1694, y: 742, size: 1.16 }, !isGreen),
  ].join("")
}
/**
 * This plate and the next come from one function with the same places for people, houses and
 * river. What changes is the colours, the faces, the far arm, the dog's mouth and the growth in
 * the field, so the land seems to revive when one follows the other.
 */
export const drought = () => land(false)
export const green = () => land(true)

/** His bow lies on the points that the scene names, and his white arrows stand behind his shoulder. */
export function hero(): string {
  // Quiver, figure and bow all depend on this one placing.
  const at = { x: 500, y: 470, size: 1.3 }
  // The bow is given in picture coordinates, and unplaced cancels the shift and scale of the
  // figure that holds it: 435 becomes (435 - 500) / 1.3 = -50 inside, and -50 * 1.3 + 500 is 435
  // again. Flip and turn are not undone, so the placing must have neither. The far hand ends at
  // (40, 196), which is (552, 725) in the picture and lies on the bow. If the figure moves, these
  // points must be changed by hand.
  const weapon = unplaced(at, bow("90 435, 210 600, 315 652, 435 697, 630 735, 765 765", 46))
  return [
    ...sky(HOT, 820),
    glow(1420, 220, 900, "#fff0b8", 0.8),
    ridge([760, 690, 750, 640, 720, 660, 760, 690, 740], ["#d9a07c", "#efc79a"], 900),
    haze(770, "#ffe6b8"),
    ...[
      [1180, 800, 0.42],
      [1330, 812, 0.5],
      [1560, 806, 0.44],
      [1740, 820, 0.56],
    ].map(([x, y, size]) => cottage({ x, y, size })),
    ridge([800, 820, 800, 816, 800, 812, 800, 820, 806], ["#dcaa6c", "#c78c50"], 1120),
    wash(
      { waver: 5, thin: 0 },
      times(9, i =>
        ink(
          `${900 + i * 110} ${890 + (i % 3) * 54} 2, ${950 + i * 112} ${902 + (i % 3) * 50} 6!, ${1010 + i * 110} ${884 + (i % 3) * 56} 1`,
          "#8f5a34",
          0.6,
        ),
      ),
    ),
    place(at, quiver({ x: -128, y: 20, turn: -14 })),
    cast(YI, {
      at,
      face: { nod: -8, brows: -10, mouth: "still" },
      near: { through: limb("-72 66, -150 200, -118 330"), hand: "closed" },
      far: { through: limb("72 66, 186 176, 40 196"), hand: "closed" },
      held: weapon,
      inFar: true,
    }),
  ].join("")
}

/** A face, near; his mouth is at (690, 700), and the sky on the right stays free. */
export function call(): string {
  // The quiver is painted before the figure, so it stays behind the shoulder. Both repeat the
  // placing (520, 800) at size 2, and a change to one must be made to the other.
  return [
    ...sky(HOT, 1000),
    glow(1500, 260, 1000, "#fff0b8", 0.85),
    cloud({ x: 1180, y: 760, size: 1.2 }, "#ffeac6"),
    cloud({ x: 1700, y: 880, size: 1.5 }, "#ffeac6"),
    ridge([940, 900, 960, 930, 980, 940, 970, 930, 950], ["#dfa878", "#c98a58"], 1120),
    place({ x: 520, y: 800, size: 2 }, quiver({ x: -138, y: 30, turn: -14 })),
    cast(YI, {
      at: { x: 520, y: 800, size: 2 },
      face: { nod: -18, mouth: "open", brows: -4 },
      near: { through: limb("-72 66, 20 190, 96 40"), hand: "open", bend: -10, handSize: 0.9 },
      far: { through: limb("70 66, 190 150, 150 10"), hand: "open", bend: -10, handSize: 0.9 },
    }),
  ].join("")
}

/** The full bow lies on a circle around (731, 588). */
export function drawBow(): string {
  // The rock has its base at 1120, out of sight, and ends at x 1180, which leaves open air on the
  // right. It must come before the figure, who stands on it.
  return [
    ...sky(DAY, 900),
    glow(1350, 300, 900, "#fff2c0", 0.85),
    cloud({ x: 1560, y: 640, size: 1.1 }),
    cloud({ x: 210, y: 300, size: 0.9 }),
    cloud({ x: 1280, y: 820, size: 1.5 }),
    ridge([900, 860, 900, 880, 920, 900, 880, 910, 890], ["#9fc4d0", "#c4dcd4"], 1120),
    rock(
      "-40 1120!, -40 960, 200 930, 480 950, 760 940, 1010 980, 1120 1040, 1180 1120!",
      "0 970 26, 500 960 20, 980 990 16",
    ),
    drawing({ x: 700, y: 560, size: 1.35 }, -16, { nod: -12, brows: -12, mouth: "still" }),
  ].join("")
}

/** The point of his arrow is at (495, 515); feathers come to rest on the sea at y 958. */
export function shooting(): string {
  // The sea starts at 812 and covers the end of the sky wash, so it has to follow the sky. Heights
  // of 1130 lie below the ridge's own bottom of 1120, which is how the slopes leave the picture:
  // the first at x 1210, the second at 960, with clear sea beyond. The legs are given as two paths
  // whose feet, at size 0.42, come to about y 946.
  return [
    ...sky(DAY, 820),
    glow(1300, 240, 1000, "#fff2c0", 0.8),
    cloud({ x: 300, y: 330, size: 0.8 }),
    cloud({ x: 1500, y: 660, size: 0.9 }),
    cloud({ x: 880, y: 700, size: 0.6 }),
    wash(
      { waver: 6 },
      fill(blob("1280 820!, 1400 770, 1500 790, 1620 740, 1760 790, 1960 770!, 1960 820!"), "#9fc0cc"),
    ),
    ...sea(812),
    ridge([640, 560, 690, 760, 850, 1130, 1130, 1130, 1130], ["#a9bfd0", "#c9d2cc"], 1120),
    ridge([800, 740, 850, 930, 1130, 1130, 1130, 1130, 1130], ["#9a9c9c", "#a98f86"], 1120),
    cloud({ x: 700, y: 900, size: 0.9 }),
    rock(
      "-40 1120!, -40 930, 120 952, 260 968, 400 974, 520 984, 590 1010, 640 1060, 680 1120!",
      "0 950 20, 300 976 16, 540 1000 12",
    ),
    wash(
      { waver: 4, thin: 0.3 },
      tuft(70, 958, 60, ["#7f9f56", "#a5bf6a"]),
      tuft(560, 1010, 50, ["#7f9f56", "#a5bf6a"]),
    ),
    shade(378, 980, 90),
    drawing({ x: 377, y: 595, size: 0.42 }, -38, { nod: -20, brows: -10, mouth: "still" }, [
      limb("46 340, 120 590, 150 836"),
      limb("-46 340, -100 590, -140 836"),
    ]),
  ].join("")
}

/** They plead for the last sun, to the upper right. */
export function villagers(): string {
  const face: Face = { nod: -14, mouth: "open", brows: 16 }
  const pleading = {
    near: { through: limb("-70 62, 10 190, 130 96"), hand: "open", bend: -24 },
    far: { through: limb("66 62, 170 90, 216 -50"), hand: "open", bend: -8 },
  } as const
  // The children plead with the same arms and face as the adults, but a larger head factor gives
  // them childlike proportions.
  const child = { ...pleading, face, head: 1.6 }
  // The adults come first, and the children last, because they stand nearer: the girl between the
  // elder and the mother, the boy between the mother and the farmer.
  return [
    ...sky(DAY, 760),
    glow(1640, 120, 800, "#fff2c0", 0.85),
    ridge([700, 650, 690, 640, 680, 640, 700, 660, 690], ["#a9c9b0", "#d5e0a8"], 900),
    ...[
      [180, 800, 0.8],
      [1660, 800, 0.9],
    ].map(([x, y, size]) => cottage({ x, y, size })),
    tree(1860, 840, 1.2, ["#6f9f58", "#93bc66", "#bcd67c"]),
    ridge([800, 810, 800, 806, 800, 812, 800, 808, 800], ["#e3c486", "#cfa364"], 1120),
    cast(FARMER, { ...pleading, face, at: { x: 1300, y: 440, size: 0.92 } }),
    cast(ELDER, { ...pleading, face, at: { x: 545, y: 580, size: 0.86 } }),
    cast(MOTHER, { ...pleading, face, at: { x: 920, y: 430, size: 0.92 } }),
    cast(BOY, { ...child, at: { x: 1110, y: 800, size: 0.66 } }),
    cast(GIRL, { ...child, at: { x: 730, y: 810, size: 0.66 } }),
  ].join("")
}

/** He looks to the left, where the scene shows the last sun. */
export function smile(): string {
  // Quiver and figure both add flip to this placing, and they must agree or the quiver lands on
  // the wrong shoulder. The bow is in the figure's own coordinates here, so it is mirrored along
  // with him and needs no unplaced. The open hand at 200 thus appears at 1240 - 250 = 990, on the
  // side he looks to.
  const at = { x: 1240, y: 470, size: 1.25 }
  return [
    ...sky(DAY, 900),
    glow(520, 240, 900, "#fff2c0", 0.9),
    cloud({ x: 300, y: 620, size: 1 }),
    cloud({ x: 1700, y: 330, size: 0.9 }),
    ridge([880, 830, 870, 840, 890, 860, 850, 880, 860], ["#9fc4d0", "#c4dcd4"], 1120),
    ridge([960, 950, 930, 940, 960, 950, 940, 950, 960], ["#a9c77c", "#86a85c"], 1120),
    place({ ...at, flip: true }, quiver({ x: -128, y: 20, turn: -14 })),
    cast(YI, {
      at: { ...at, flip: true },
      face: { nod: -4, eyes: "laughing", mouth: "laugh", brows: 6 },
      near: { through: limb("-72 66, -140 220, -40 330"), hand: "closed" },
      far: { through: limb("70 66, 150 180, 200 60"), hand: "open", bend: -20 },
      held: bow("-260 250, -190 330, -90 366, 30 366, 130 330, 200 250", 24),
    }),
  ].join("")
}

/** They stand on the left; the sun and the title take the right. */
export function ending(): string {
  const up: Face = { nod: -16, mouth: "laugh", eyes: "open" }
  const pointing = { through: limb("66 62, 160 -10, 250 -90"), hand: "open" } as const
  const cheering = { through: limb("-70 62, -190 20, -220 -120"), hand: "open" } as const
  const resting = { through: limb("-70 62, -110 200, -60 320"), hand: "open" } as const
  const flowers = times(30, i => {
    // The remainders scatter the flowers in a fixed pattern without chance: the first three stand
    // at (40, 950), (237, 1021) and (434, 982). 197 and 1860 share no factor, so the thirty x
    // values differ.
    const [x, y] = [40 + ((i * 197) % 1860), 950 + ((i * 71) % 110)]
    return fill(oval(x, y, 9), ["#f2806c", "#fff6e0", "#f7cf5c"][i % 3])
  })
  // The three shadows use the x values of the figures, 480, 236 and 716, and must move with them.
  // The near ridge sinks from about 900 on the left to 1016 on the right, so the group stands on
  // its high side. Tufts have their feet at 1088, just below the picture's edge.
  return [
    ...sky(FRESH, 900),
    glow(1500, 210, 900, "#fff6cf", 0.9),
    cloud({ x: 760, y: 190, size: 0.8 }),
    cloud({ x: 180, y: 260, size: 0.6 }),
    ridge([760, 700, 740, 690, 760, 720, 770, 700, 740], ["#a4d0c4", "#d0e8c0"], 960),
    ...[
      [1180, 830, 0.42],
      [1330, 840, 0.5],
      [1520, 834, 0.44],
    ].map(([x, y, size]) => cottage({ x, y, size })),
    ridge([820, 840, 830, 844, 840, 850, 836, 846, 840], ["#b5d982", "#93c25e"], 1120),
    ridge([900, 884, 890, 900, 930, 970, 1000, 1010, 1016], ["#8fc65a", "#5f9f40"], 1120),
    wash(
      { waver: 3, thin: 0.2 },
      flowers,
      times(12, i => tuft(40 + i * 164, 1088, 90, ["#4f9048", "#73b254", "#a5d26a"])),
    ),
    ...[
      [480, 944, 90],
      [236, 940, 60],
      [716, 950, 60],
    ].map(([x, y, r]) => shade(x, y, r)),
    place({ x: 480, y: 420, size: 0.56 }, quiver({ x: -118, y: 20, turn: -14 })),
    cast(YI, {
      at: { x: 480, y: 420, size: 0.56 },
      face: { nod: -10, eyes: "laughing", mouth: "smile" },
      near: resting,
      far: pointing,
      legs: STANDING,
      head: 1.3,
    }),
    cast(GIRL, {
      at: { x: 236, y: 600, size: 0.37 },
      face: up,
      near: cheering,
      far: pointing,
      legs: STANDING,
      head: 1.7,
    }),
    cast(BOY, {
      at: { x: 716, y: 608, size: 0.37 },
      face: up,
      near: cheering,
      far: pointing,
      legs: STANDING,
      head: 1.7,
    }),
  ].join("")
}
