// In the open: the title, the cabin, the line to the west, the mountain, the machine and the train.
import { between, blob, box, dry, fill, form, glow, ink, oneOf, oval, place, soft, times } from "../../paint/brush.ts"
import { figure, limb, whole } from "../../paint/figure.ts"
import { dark, gouache, hill, lampOver, shadow, sheet, sky, smoke } from "../../paint/landscape.ts"
import { lamp, rock, worker } from "./ground.ts"
import { FATHER, FIRST, JOHN, MOTHER, SALESMAN, sledge, THIRD } from "./people.ts"

/** A portal of timber in the hillside, whose opening stands on (x, y). */
function portal(x: number, y: number, size: number): string {
  // The parts are drawn around the middle of the opening's foot as (0, 0), and the posts and
  // opening reach 6 units below it. In the pictures that use the portal, the ground hill is
  // painted right after it, so the foot sinks behind the ground line instead of standing on it
  // with a hard edge. The opening is 172 units wide, so at size 0.62 it measures about 107 on the
  // sheet, which a track has to fit into.
  const frame = [
    fill(blob("-118 6!, -112 -150, -60 -214, 0 -226, 60 -214, 112 -150, 118 6!"), "#2f2118"),
    fill(blob("-86 6!, -82 -140, -40 -184, 0 -192, 40 -184, 82 -140, 86 6!"), "#080504"),
    ink("-100 6 26, -98 -170 26", "#7a5634"),
    ink("100 6 26, 98 -170 26", "#684828"),
    ink("-128 -176 30, 128 -176 30", "#8a6440"),
    ink("-126 -186 6, 126 -186 6", "#c49a64", 0.8),
  ]
  return place({ x, y, size }, gouache(...frame))
}

/** A track through "x y gauge" points, from far to near. */
function track(points: readonly (readonly [number, number, number])[], ties: number): string {
  // Gives the [x, y, gauge] at the share u of the way along the points, where each stretch between
  // two neighbours counts as an equal share however long it is. With the four points in `hero`, u
  // = 0.5 gives 1.5 stretches, so k = 1 and v = 0.5, and the result lies halfway between (960,
  // 880, 80) and (860, 980, 170): (910, 930, 125).
  const at = (u: number) => {
    // The limit keeps points[k + 1] inside the list. With four points, u = 1 would otherwise give
    // k = 3 and read a fifth point; with the limit, k is 2 and v is 1, which yields the last
    // point. The list needs at least two points.
    const k = Math.min(points.length - 2, Math.floor(u * (points.length - 1)))
    const v = u * (points.length - 1) - k
    return points[k].map((value, i) => value + (points[k + 1][i] - value) * v)
  }
  const tie = (i: number) => {
    // The half step puts each tie in the middle of its share, so none lies exactly on either end:
    // with 12 ties, u runs from 1/24 to 23/24. Ties are spaced by share and not by distance, so a
    // long near stretch gets no more of them than a short far one.
    const [x, y, gauge] = at((i + 0.5) / ties)
    // A tie reaches 0.72 of the gauge to either side of the middle while the rails run at 0.5, so
    // it sticks out by 0.22 of the gauge. For a gauge of 100 the rails are at 50, the tie ends at
    // 72, and it is 13 thick.
    return ink(
      `${x - gauge * 0.72} ${y} ${gauge * 0.13}, ${x + gauge * 0.72} ${y} ${gauge * 0.13}`,
      oneOf(["#5a4028", "#6d4e32", "#4a3420"]),
    )
  }
  // `side` is -1 or 1 and moves the rail half a gauge off the middle line. The dark stroke has 1
  // added to its width so that it stays visible far away: a gauge of 10 gives 1.7, one of 420
  // gives 30.4. The light stroke is thinner and shifted slightly left, and must follow the dark
  // one to lie on top of it. Calling join() without an argument sets the commas that separate the
  // points of a stroke.
  const rail = (side: number) =>
    ink(points.map(([x, y, gauge]) => `${x + (side * gauge) / 2} ${y} ${gauge * 0.07 + 1}`).join(), "#565f66") +
    ink(
      points.map(([x, y, gauge]) => `${x + (side * gauge) / 2 - gauge * 0.01} ${y} ${gauge * 0.024}`).join(),
      "#d0d8dc",
    )
  // The rails are added after the ties so that they cross over them.
  return gouache(times(ties, tie)) + rail(-1) + rail(1)
}

/**
 * The portal and the first point of the track share (1010, 812), so that the rails come out of the
 * opening; move them together. The last point, at y 1100, lies below the sheet's lower edge, so
 * the track leaves the picture at the viewer's feet.
 */
export function hero(): string {
  // Shared by the figure and by the hammer in his hands. The hammer is placed inside this same
  // frame, so its own numbers are in John's units, and a change of position, size or flip carries
  // both along.
  const at = { x: 1500, y: 470, size: 1.12, flip: true }
  const john = figure(JOHN, {
    at,
    face: { eyes: "steady", mouth: "smile", brows: -4, nod: -4 },
    near: { through: limb("-44 66, -30 230, 112 132"), hand: "closed", bend: -30 },
    far: { through: limb("54 60, 140 200, 110 320"), hand: "closed" },
    legs: [limb("50 300, 80 560, 90 860"), limb("-44 300, -70 560, -90 860")],
  })
  // The sheet is painted from back to front. John comes in parts because the hammer has to go
  // between them: over his far arm, body and head, but under the near arm, whose hand then closes
  // over the handle.
  return sheet(
    sky(["#3a2a48", "#a4503c", "#eaa254", "#f6d08a"], 700, "#f0b070"),
    glow(1240, 620, 640, "#ffc870", 0.8),
    hill("0 560, 300 470, 620 560, 980 480, 1300 560, 1640 430, 1920 500", ["#8a5048", "#a8684c"]),
    hill("0 690, 260 640, 620 700, 1000 640, 1380 700, 1760 620, 1920 650", ["#5c3a34", "#6e4632"], 120, 680, 120),
    portal(1010, 812, 0.62),
    hill("0 800, 400 830, 900 810, 1400 826, 1920 790", ["#4a3626", "#2c2018"]),
    track(
      [
        [1010, 812, 34],
        [960, 880, 80],
        [860, 980, 170],
        [720, 1100, 290],
      ],
      12,
    ),
    shadow(1500, 1076, 240, 20),
    john.far,
    john.body,
    john.head,
    place(at, sledge({ x: 128, y: 116, turn: -152 }, 420, 1)),
    john.near,
    lampOver(1300, 560, "#6a5060", 0.8),
  )
}

/** The newborn's hammer is at (1040, 430), the lamp at (170, 470). */
export function born(): string {
  // She gets no legs, because the quilt painted later covers her from about y 732 down. Her near
  // arm is painted after the baby so that the hand rests on the bundle: its end (150, 246) comes
  // to about (997, 681) on the sheet, and the bundle spans 900 to 1120 across and 528 to 730 down.
  // Moving her means checking that point again.
  const mother = figure(MOTHER, {
    at: { x: 850, y: 440, size: 0.98 },
    face: { eyes: "lowered", mouth: "smile", brows: 8, nod: 10 },
    near: { through: limb("-36 66, -20 236, 150 246"), hand: "open", bend: -10 },
    far: { through: limb("50 60, 130 170, 210 150"), hand: "hidden" },
  })
  // He is flipped, so his arms reach to the left, towards the bed. His body goes in before the
  // pillow and the mother, but his near arm comes after the quilt, so that the hand lies on top of
  // it at about (1192, 627).
  const father = figure(FATHER, {
    at: { x: 1372, y: 372, size: 1.02, flip: true },
    face: { eyes: "wide", mouth: "laugh", brows: 10, nod: 8 },
    near: { through: limb("-44 66, 20 230, 176 250"), hand: "open", bend: -14 },
    far: { through: limb("54 60, 140 180, 190 120"), hand: "open", bend: -20 },
    legs: [limb("46 300, 50 560, 50 860"), limb("-44 300, -50 560, -50 860")],
  })
  // One log of the wall. Logs are 88 high but stand 92 apart, so 4 units of the dark ground show
  // between them as a joint: log 0 covers y -10 to 78 and log 1 starts at 82. Twelve of them reach
  // y 1090, just past the bottom of the sheet. The grain strokes get random ends, kept between 8
  // and 70 below the log's base line.
  const log = (i: number) =>
    form(
      box(-20, i * 92 - 10, 1960, 88),
      ["#8a6038", "#6a4626"],
      times(9, () =>
        ink(
          `${between(0, 1900)} ${i * 92 + between(8, 70)} 1, ${between(0, 1900)} ${i * 92 + between(8, 70)} 3`,
          "#3e2816",
          0.35,
        ),
      ),
      ink(`0 ${i * 92 + 4} 6, 1920 ${i * 92 + 4} 6`, "#b98a56", 0.6),
    )
  const patch = (i: number) => {
    // Ten patches to a row, so the 30 patches make three rows. Patch 23 is in column 3 of row 2,
    // at (818, 976). The steps of 122 and 112 are each 10 more than a patch's width and height,
    // which leaves seams in the colour of the quilt.
    const [x, y] = [452 + (i % 10) * 122, 752 + Math.floor(i / 10) * 112]
    // The first colour is also that of the quilt itself, so a patch that draws it shows only by
    // its stitching.
    return (
      fill(box(x, y, 112, 102), oneOf(["#a8402e", "#d8a84c", "#4f6a74", "#e6d2a8", "#7a5a7c"])) +
      ink(`${x + 8} ${y + 50} 3, ${x + 104} ${y + 50} 3`, "#f6e9d2", 0.5)
    )
  }
  // The order matters from the arm on: the arm ends at (1042, 502), the handle is drawn across it,
  // the head of the hammer covers the handle's upper end, and the fist at (1041, 498) comes last
  // so that it grips the handle. Shifting the hammer means shifting arm and fist too.
  const baby = [
    form(
      blob("960 560, 1020 528, 1090 556, 1120 640, 1070 720, 960 730, 900 670"),
      "#f0e2c4",
      dry(8, ink("930 700 30, 1080 700 40", "#b89c74")),
      ink("930 600 5, 1010 660 9, 1090 620 5", "#cbb48c"),
    ),
    fill(oval(1000, 540, 45, 43), "#8d5a3e"),
    fill(oval(996, 514, 40, 22), "#2b1d18", 0.85),
    ink("984 546 1.5, 990 551 4, 998 546 1.5", "#2b1612") + ink("1016 546 1.5, 1022 551 4, 1030 546 1.5", "#2b1612"),
    ink("996 562 2, 1008 568 4, 1020 562 2", "#5c2a22"),
    fill(oval(978, 560, 9, 7), "#c46a54", 0.5) + fill(oval(1034, 558, 7, 6), "#c46a54", 0.5),
    ink("1044 600 28, 1058 546 24, 1042 502 20", "#8d5a3e"),
    ink("1040 520 9, 1040 438 9", "#b98a52"),
    form(
      blob("1000 410!, 1080 410!, 1084 430, 1080 450!, 1000 450!, 996 430"),
      "#59636a",
      ink("1002 418 7, 1078 418 7", "#e0e6e8"),
    ),
    fill(oval(1041, 498, 14, 12), "#8d5a3e"),
  ]
  // Wall, window and table come first, then father, pillow, mother, baby, her near arm, the quilt
  // and his near arm, each covering part of what came before. The stars keep 6 units or more from
  // the left and right edges of the pane, so they don't stray onto the frame. The lamp is last, so
  // that neither the shading nor the glow is laid over it.
  return sheet(
    gouache(fill(box(-20, -20, 1960, 1120), "#3e2816"), times(12, log)),
    gouache(
      fill(box(1580, 150, 240, 250), "#4a3018"),
      fill(box(1600, 170, 200, 210), ["#141c3c", "#2c3c68"]),
      fill(oval(1740, 220, 24), "#f4ecd0"),
      ink("1700 170 9, 1700 380 9", "#4a3018"),
      ink("1600 275 9, 1800 275 9", "#4a3018"),
    ),
    times(12, () => fill(oval(between(1606, 1794), between(180, 370), 2), "#fff", 0.8)),
    gouache(
      fill(box(60, 520, 240, 26), "#7a5230"),
      ink("90 546 18, 90 1100 18", "#5a3a20"),
      ink("270 546 18, 270 1100 18", "#5a3a20"),
    ),
    father.far,
    father.body,
    father.head,
    gouache(
      fill(blob("540 840!, 540 720, 600 660, 800 660, 840 840!"), "#e6d6b4"),
      ink("560 700 4, 620 690 9, 700 700 4", "#c4ac80"),
    ),
    mother.far,
    mother.body,
    mother.head,
    gouache(...baby),
    mother.near,
    gouache(form(blob("500 800!, 780 732, 1200 736, 1640 800!, 1700 1100!, 420 1100!"), "#a8402e", times(30, patch))),
    father.near,
    lampOver(560, 480, "#6a4a54", 0.72),
    glow(1010, 480, 420, "#ffc878", 0.4),
    lamp(170, 470, 1.1),
  )
}

/** The upper left is left to the map. */
export function west(): string {
  // Picked by a man's place after sorting, as is the flip, so changing one man's y can change the
  // colours and the direction of others. The list must keep five entries to match the `i % 5`
  // below.
  const cloths = ["#b4482c", "#5f6f6a", "#8f8a6c", "#74506a", "#c89a3c"]
  // Each entry is x, y, size and pose. The order here is free: a copy is sorted by y before
  // painting, so that the nearer men, lower on the sheet, cover those farther off. The copy is
  // needed because `as const` makes the list read-only; it also keeps the poses as exact words
  // instead of plain strings. Size has to grow with y by hand, as nothing derives it.
  const men = [
    [1010, 640, 0.5, "hammer"],
    [1110, 662, 0.56, "stand"],
    [1190, 690, 0.66, "shovel"],
    [930, 690, 0.6, "hammer"],
    [1330, 730, 0.8, "hammer"],
    [1060, 780, 0.86, "shovel"],
    [1500, 790, 1, "hammer"],
    [1180, 900, 1.22, "hammer"],
    [1790, 880, 1.3, "stand"],
    [800, 640, 0.46, "stand"],
    [720, 860, 1.1, "shovel"],
  ] as const
  // Five entries, like the cloths, and read with the same index, so each shirt colour goes with
  // one fixed skin tone.
  const skins = ["#5f3b2a", "#6b4230", "#9a6848", "#5f3b2a", "#c4906c"]
  return sheet(
    sky(["#6a7c94", "#c4a484", "#f0cc8c"], 560, "#f6e4c0"),
    glow(420, 470, 520, "#ffd890", 0.8),
    hill("0 450, 220 380, 480 440, 760 350, 1080 430, 1400 330, 1700 420, 1920 360", ["#8c90a0", "#b0a494"]),
    hill("0 520, 300 470, 700 520, 1100 460, 1500 520, 1920 450", ["#8a7450", "#a08458"], 160, 500, 60),
    hill("0 580, 500 560, 1000 570, 1920 560", ["#b08c54", "#7a5c34", "#4e3a24"]),
    times(90, () => {
      const [x, y] = [between(0, 1920), between(600, 1080)]
      // The scale of a tuft grows with its distance below y 560, near the horizon: at y 600 it is
      // 1.3 and the blades stand about 1.7 high, at 1080 it is 16 more and they stand about 22.
      // Since y starts at 600, the scale can't reach zero or turn negative.
      const k = (y - 560) / 30
      // Three blades rise from one root; `i - 1` runs through -1, 0 and 1, so they lean left,
      // stand straight and lean right.
      return times(3, i => ink(`${x} ${y} ${k * 0.25}, ${x + (i - 1) * k * 0.6} ${y - k * 1.3} 1`, "#5c4a28", 0.6))
    }),

    track(
      [
        [430, 566, 10],
        [620, 610, 40],
        [940, 720, 120],
        [1400, 900, 260],
        [1900, 1120, 420],
      ],
      34,
    ),
    [...men]
      .sort((a, b) => a[1] - b[1])
      .map(([x, y, size, kind], i) => worker({ x, y, size, flip: i % 3 === 1 }, kind, cloths[i % 5], skins[i % 5]))
      .join(""),
    lampOver(700, 520, "#8a7078", 0.95),
  )
}

/** The portal's foot is at (640, 700); the mountain reaches beyond (1790, 700). */
export const mountain = () =>
  sheet(
    sky(["#7e94a8", "#c8c4b0", "#ecd8ac"], 620, "#f4ecd8"),
    hill("0 470, 260 400, 520 450, 900 380, 1300 440, 1920 380", ["#8e9aa4", "#b0ac9c"]),
    hill(
      "0 640, 240 610, 400 560, 560 440, 760 330, 960 296, 1160 270, 1380 290, 1580 340, 1760 420, 1920 470",
      ["#7a5a3c", "#5c4430", "#463424"],
      520,
      340,
      460,
    ),
    rock(
      blob("470 720!, 500 560!, 570 470, 700 450, 800 520!, 850 640!, 860 720!"),
      ["#9a8468", "#6e5a44"],
      [470, 440, 400, 280],
      40,
    ),
    portal(640, 706, 0.72),
    hill("0 716, 400 704, 900 710, 1400 716, 1920 700", ["#a0805a", "#6e5438", "#4a3826"], 0),
    track(
      [
        [640, 706, 40],
        [600, 780, 90],
        [500, 900, 190],
        [340, 1110, 340],
      ],
      14,
    ),
    gouache(
      fill(blob("780 780!, 860 700, 960 690, 1060 740, 1120 800!"), "#8a745a"),
      times(30, () =>
        fill(
          oval(between(800, 1100), between(730, 796), between(8, 20), between(6, 14)),
          oneOf(["#a8927a", "#5c4a38"]),
        ),
      ),
    ),
    worker({ x: 470, y: 800, size: 0.62 }, "shovel", "#b4482c"),
    worker({ x: 760, y: 800, size: 0.66, flip: true }, "hammer", "#8f8a6c"),
    worker({ x: 880, y: 830, size: 0.7 }, "stand", "#5f6f6a", "#c4906c"),
    lampOver(900, 420, "#9a868a", 1.1),
  )

/** The same machine as the drawn one: its cylinder is at (1070, 665), its stack ends at (662, 70), its valve is at (860, 600). */
function machine(): string {
  const [STEEL, DARK, BRASS] = ["#9aa7ad", "#2a2622", "#c99a4a"]
  // The axle height 128 and the radius 60 put the bottom of the wheel at 188, where the shadow
  // lies, so these numbers belong together. The spokes are about a quarter turn apart, turned by
  // 0.4 to keep the cross from standing upright. They end at 42, within the ring that covers 39.5
  // to 48.5, and the hub hides where they meet.
  const wheel = (x: number) =>
    fill(oval(x, 128, 60), DARK) +
    `<circle cx="${x}" cy="128" r="44" fill="none" stroke="${STEEL}" stroke-width="9"/>` +
    times(4, i =>
      ink(`${x} 128 6, ${x + 42 * Math.cos(i * 1.57 + 0.4)} ${128 + 42 * Math.sin(i * 1.57 + 0.4)} 6`, STEEL),
    ) +
    fill(oval(x, 128, 11), BRASS)
  // Everything inside is in the machine's own units, and the sheet positions named above follow
  // from this placing: the top of the stack is at (-255, -374), which gives 1070 - 255 * 1.6 = 662
  // across and 665 - 374 * 1.6 = about 67 down. Changing position or size makes those numbers
  // wrong. The rod comes last so that it crosses the flywheel and ends on the block at its right.
  return place(
    { x: 1070, y: 665, size: 1.6 },
    shadow(-60, 188, 330, 16),
    gouache(
      fill(box(-330, 70, 520, 34), DARK),
      wheel(-250),
      wheel(110),
      form(
        box(-330, -250, 150, 320),
        ["#6e7a82", "#4c565c"],
        ink("-322 -250 18, -322 70 18", "#23282c", 0.7),
        ink("-190 -240 8, -190 60 8", "#f0c070"),
        times(4, i => ink(`-330 ${-200 + i * 70} 5, -180 ${-200 + i * 70} 5`, "#23282c")),
      ),
      fill(box(-290, -360, 70, 115), ["#3a3632", "#221e1b"]),
      fill(box(-302, -374, 94, 22), "#3a3632"),
      ink("-280 -350 8, -280 -250 8", "#8a8078", 0.7),
      fill(oval(-255, -160, 36), DARK) +
        fill(oval(-255, -160, 30), "#f1e4c8") +
        ink("-255 -160 5, -270 -182 4", "#c2502e"),
      ink("-180 -120 15, -120 -120 15!, -120 -40 15", BRASS),
      form(box(-150, -40, 200, 84), ["#a6b2b8", "#6a757b"], ink("-140 -32 6, 40 -32 6", "#f4d090")),
      fill(box(-152, -54, 26, 112), DARK) + fill(box(30, -54, 26, 112), DARK),
      fill(box(54, -9, 130, 18), STEEL) + fill(box(176, -30, 42, 60), DARK),
      fill(box(216, -7, 74, 14), ["#c4ced2", "#7a858b"]) + fill(blob("288 -12!, 330 0!, 288 12!"), STEEL),
      `<circle cx="-60" cy="-110" r="62" fill="none" stroke="${DARK}" stroke-width="17"/><circle cx="-60" cy="-110" r="62" fill="none" stroke="${BRASS}" stroke-width="8"/>`,
      times(6, i => ink(`-60 -110 6, ${-60 + 58 * Math.cos(i * 1.047)} ${-110 + 58 * Math.sin(i * 1.047)} 6`, DARK)),
      fill(oval(-60, -110, 13), BRASS),
      ink("-26 -90 9, 186 0 9", DARK),
    ),
  )
}

export function salesman(): string {
  // One stance for the seller, both watchers and John.
  const standing = [limb("46 300, 50 560, 50 860"), limb("-44 300, -50 560, -50 860")]
  // All of him, the near arm included, is painted before the machine, so he stands behind it. His
  // open far hand comes to about (1182, 430), above the machine's low right part, where it stays
  // in view.
  const seller = figure(SALESMAN, {
    at: { x: 1440, y: 396, size: 0.86, flip: true },
    face: { eyes: "laughing", mouth: "laugh", brows: 10, nod: -6 },
    near: { through: limb("-44 66, -90 220, -10 300"), hand: "hidden" },
    far: { through: limb("54 60, 160 110, 300 40"), hand: "open", bend: -20 },
    legs: standing,
  })
  // Nothing has to pass between a watcher's arms and body, so he is painted as one piece with
  // `whole` and not in the parts that `figure` gives. THIRD stands at x 1916, on the right edge of
  // the sheet, so only part of him shows.
  const watcher = (who: typeof FIRST, x: number, y: number, size: number, mouth: "still" | "open") =>
    whole(who, {
      at: { x, y, size, flip: true },
      face: { eyes: "wide", mouth, brows: 10 },
      near: { through: limb("-44 66, -50 220, 60 270"), hand: "closed" },
      far: { through: limb("54 60, 110 210, 60 290"), hand: "hidden" },
      legs: standing,
    })
  // Here the hammer is placed on the sheet itself and not inside his frame as in `hero`, so moving
  // him means moving it as well. His hands come to about (339, 705) and (397, 722), close to the
  // handle's start at (400, 700).
  const john = figure(JOHN, {
    at: { x: 268, y: 430, size: 1.02 },
    face: { eyes: "steady", mouth: "still", brows: -10 },
    near: { through: limb("-44 66, -70 230, 70 270"), hand: "closed", bend: 10 },
    far: { through: limb("54 60, 130 190, 126 286"), hand: "closed" },
    legs: standing,
  })
  return sheet(
    sky(["#7e8ca0", "#cdbb9c", "#f0d49c"], 620, "#f6e8cc"),
    hill("0 430, 300 300, 700 220, 1100 260, 1500 340, 1920 300", ["#7a5f44", "#5a4632"], 260, 330, 280),
    portal(1240, 700, 1.1),
    hill("0 690, 500 676, 1200 690, 1920 680", ["#b0905e", "#7a5e3c", "#4e3a26"]),
    watcher(THIRD, 1916, 430, 0.78, "open"),
    watcher(FIRST, 1786, 420, 0.8, "still"),
    shadow(1440, 1066, 150, 14),
    seller.far,
    seller.body,
    seller.head,
    seller.near,
    machine(),
    shadow(270, 1076, 170, 14),
    john.far,
    john.body,
    john.head,
    sledge({ x: 400, y: 700, turn: 88 }, 300, 0.9),
    john.near,
    lampOver(900, 480, "#94808a", 1),
    dark("#2a1810", 0.06),
  )
}

/**
 * The third number is the thickness of the rail's stroke, not the distance between the rails as in
 * `track`. Each rail is listed on its own, and both lists need the same number of points, because
 * a tie joins the spots that lie at the same share of each.
 */
type RailPoint = readonly [x: number, y: number, width: number]
/** The two rails of the curve, from the train to the viewer. */
// biome-ignore format: x, y and width of each point
const OUTER: RailPoint[] = [[1940, 528, 6], [900, 530, 7], [610, 584, 9], [450, 700, 13], [404, 870, 17], [424, 1110, 24]]
// biome-ignore format: x, y and width of each point
const INNER: RailPoint[] = [[1940, 546, 8], [960, 550, 9], [730, 616, 11], [584, 740, 15], [548, 890, 19], [590, 1110, 26]]

/**
 * Gives x, y and width at the share u of a rail, each stretch counting equally. On OUTER, u = 0.3
 * gives 1.5 stretches, so the result is halfway between its second and third points: (755, 557,
 * 8).
 */
function along(points: readonly RailPoint[], u: number): number[] {
  const at = u * (points.length - 1)
  // The limit makes u = 1 end on the last point instead of reading beyond the list.
  const k = Math.min(points.length - 2, Math.floor(at))
  return points[k].map((value, i) => value + (points[k + 1][i] - value) * (at - k))
}

/**
 * The light stroke's shift to the left and its thickness are shares of the rail's width, so it
 * narrows with the rail towards the train: at width 24 it is 4.8 to the left and 6.7 thick.
 */
const rail = (points: readonly RailPoint[]) =>
  ink(points.map(([x, y, width]) => `${x} ${y} ${width}`).join(), "#39414a") +
  ink(points.map(([x, y, width]) => `${x - width * 0.2} ${y - 2} ${width * 0.28}`).join(), "#c4d0dc")

/** The headlamp at (1022, 300), the stack at (1180, 180), the hammer's head at (660, 965). */
export function legacy(): string {
  // All measures but the 4-unit spokes follow from the radius. The spokes end at 0.76 of it,
  // inside the ring that covers 0.72 to 0.88. Centre height and radius have to be changed together
  // to keep the wheels on the rail: 496 + 32 and 470 + 58 both give 528.
  const wheel = (x: number, y: number, r: number) =>
    fill(oval(x, y, r), "#14100f") +
    `<circle cx="${x}" cy="${y}" r="${r * 0.8}" fill="none" stroke="#a33a2c" stroke-width="${r * 0.16}"/>` +
    times(6, i =>
      ink(
        `${x} ${y} 4, ${x + r * 0.76 * Math.cos(i * 1.047 + 0.3)} ${y + r * 0.76 * Math.sin(i * 1.047 + 0.3)} 4`,
        "#a33a2c",
      ),
    ) +
    fill(oval(x, y, r * 0.18), "#c99a4a")
  // The engine faces left, and its last box runs to x 1970, past the edge of the sheet, so the
  // train has no visible end. The rod is painted after the three large wheels it joins, and the
  // headlamp goes on last, over the boiler's front; the glow and the beam in the sheet start near
  // its centre and have to follow it.
  const train = gouache(
    fill(blob("1096 430!, 1640 430!, 1640 470!, 1080 470!"), "#221c1e"),
    form(
      box(1060, 244, 440, 164),
      ["#6c7c8c", "#36424e", "#1c2228"],
      times(4, i => ink(`${1150 + i * 96} 244 7, ${1150 + i * 96} 408 7`, "#c99a4a", 0.8)),
    ),
    fill(oval(1060, 326, 40, 84), "#20262c"),
    `<ellipse cx="1060" cy="326" rx="31" ry="68" fill="none" stroke="#5c6a76" stroke-width="5"/>`,
    fill(blob("1166 250!, 1196 250!, 1200 214!, 1222 180!, 1140 180!, 1162 214!"), "#241e20") +
      ink("1136 180 9, 1226 180 9", "#c99a4a"),
    fill(blob("1290 246!, 1296 206, 1320 194, 1344 206, 1350 246!"), "#c99a4a") +
      fill(blob("1400 246!, 1406 214, 1426 204, 1446 214, 1452 246!"), "#c99a4a"),
    form(
      box(1496, 168, 170, 270),
      ["#8a3a2a", "#54221a"],
      fill(box(1522, 204, 54, 74), ["#ffe2a0", "#f0a850"]),
      fill(box(1594, 204, 54, 74), ["#ffe2a0", "#f0a850"]),
    ),
    fill(blob("1476 172!, 1496 148, 1680 148, 1700 172!"), "#20181a"),
    form(box(1690, 270, 280, 170), ["#6a2e24", "#40201a"], ink("1690 290 8, 1960 290 8", "#c99a4a")),
    fill(blob("1076 440!, 1100 440!, 1100 528!, 936 528!"), "#3a2420") +
      times(6, i => ink(`${1080} 446 5, ${950 + i * 26} 526 6`, "#a33a2c")),
    wheel(1120, 496, 32),
    wheel(1200, 496, 32),
    wheel(1310, 470, 58),
    wheel(1436, 470, 58),
    wheel(1562, 470, 58),
    ink("1310 486 10, 1562 486 10", "#aab4ba"),
    wheel(1740, 496, 34) + wheel(1860, 496, 34),
    fill(box(996, 266, 56, 68), "#2a2224") + fill(oval(1022, 300, 30), "#fff0c0"),
  )
  const grass = () => {
    // The height is drawn first because the size of the blade depends on it: `s` is 3.75 at y 600
    // and 33.75 at 1080, so blades stand from about 6 to about 51 high.
    const y = between(600, 1080)
    const [x, s] = [between(0, 1920), (y - 540) / 16]
    return ink(
      `${x} ${y} ${s * 0.22}, ${x + between(-s, s) * 0.5} ${y - s * 1.5} 1`,
      oneOf(["#3c5250", "#24322f", "#6a7a68"]),
      0.7,
    )
  }
  // The grass goes in before the bed of the track, which covers the blades that fall there; ties,
  // rails and train follow in that order. The hammer's position comes from its turn: 274 along a
  // handle turned 93 degrees from (676, 692) ends at about (662, 966), where the head stands.
  return sheet(
    sky(["#141c38", "#2c3c66", "#6a6a88"], 560, "#5a6a94"),
    times(110, () => fill(oval(between(0, 1920), between(0, 330), between(1, 2.6)), "#fff", between(0.3, 0.9))),
    fill(oval(330, 150, 44), "#f4ecd0") + glow(330, 150, 260, "#c8d0f0", 0.5),
    hill("0 420, 300 360, 640 430, 1000 380, 1300 300, 1600 120, 1920 20", ["#2c3450", "#20263c"]),
    rock(
      blob("1460 560!, 1480 330!, 1530 150!, 1640 60, 1780 20, 1960 10!, 1960 560!"),
      ["#3c3e50", "#2a2a38"],
      [1460, 20, 500, 540],
      60,
    ),
    gouache(
      fill(blob("1580 540!, 1584 240, 1660 110, 1780 84, 1900 110, 1960 200!, 1960 540!"), "#07060a"),
      ink("1568 540 34, 1574 232 34, 1654 96 34, 1780 66 34, 1910 90 34", "#6a5a54"),
    ),
    smoke(1180, 170, 240, -130, 190, "#b8b4c0"),
    hill("0 540, 500 530, 1000 536, 1920 530", ["#32403e", "#26302e", "#141a1a"]),
    times(420, grass),
    gouache(
      fill(
        blob(
          "1940 508!, 880 510, 560 556, 370 690, 330 860, 356 1110!, 690 1110!, 600 900, 620 740, 770 610, 1000 560, 1940 558!",
        ),
        "#4c4644",
      ),
      // Per stretch of rail, from the train to the viewer.
      [14, 8, 6, 5, 5]
        .flatMap((count, k) => Array.from({ length: count }, (_, i) => (k + (i + 0.5) / count) / 5))
        .map(u => {
          // Each count in the list above belongs to one stretch between two rail points, so there
          // must be five for six points, and the division by 5 brings u into 0 to 1. The first tie
          // of the second stretch has u = (1 + 0.5 / 8) / 5 = 0.2125. Both rails are read at the
          // same u, so a tie joins matching spots.
          const [near, far] = [along(INNER, u), along(OUTER, u)]
          // The tie sticks out beyond each rail by 0.16 of the gap between them. At u = 0.6 the
          // rails are at (584, 740) and (450, 700), so dx is -21.4 and dy is -6.4, and the tie
          // runs from (605, 746) to (429, 694).
          const [dx, dy] = [(far[0] - near[0]) * 0.16, (far[1] - near[1]) * 0.16]
          return ink(
            `${near[0] - dx} ${near[1] - dy} ${near[2] * 1.25}, ${far[0] + dx} ${far[1] + dy} ${far[2] * 1.25}`,
            "#2a2628",
          )
        })
        .join(""),
    ),
    rail(OUTER),
    rail(INNER),
    train,
    soft(40, fill(blob("1010 300!, 560 470!, 420 700!, 760 640!"), "#ffe0a0", 0.22)),
    shadow(700, 1010, 130, 14),
    sledge({ x: 676, y: 692, turn: 93 }, 274, 1),
    glow(1022, 300, 360, "#ffd890", 0.8),
    dark("#101830", 0.08),
  )
}
