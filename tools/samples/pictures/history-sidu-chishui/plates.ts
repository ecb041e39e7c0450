// The painted plates. Each is laid out for the texts and lights that its scene puts over it.
import { between, blob, box, dry, fill, form, glow, ink, oval, place, puff, soft, times } from "../../paint/brush.ts"
import {
  file,
  fire,
  gouache,
  haze,
  house,
  inRelief,
  type Layer,
  limewash,
  range,
  sky,
  soldier,
  woods,
} from "./country.ts"

/**
 * The flag on the pass takes this colour. The reds of the map routes and of the cap badge are
 * written out where they are used and don't follow a change here.
 */
const RED = "#d93a2e"

/**
 * Takes path data, so a path written by hand and the result of `oval` both fit. It is painted
 * before the thing that casts the shadow, since later marks cover earlier ones.
 */
const shade = (d: string, opacity = 0.6) => soft(16, fill(d, "#06080c", opacity))

/** A map on a table under a lamp; the magnifying glass of the scene moves over its right half. */
export const table = inRelief(() => {
  // The shadow in the first layer follows these corners by hand, 20 to 40 further right and 30 to
  // 40 lower. If the sheet moves, that path must move too.
  const sheet = blob("250 170!, 1620 110!, 1690 900!, 300 960!")
  const contour = (i: number) => {
    // Fifteen hills in five columns and three rows, each nudged a little: number 7 is in column 2
    // and row 1, so it lies around (960, 540).
    const [x, y] = [420 + (i % 5) * 270 + between(-30, 30), 300 + Math.floor(i / 5) * 240 + between(-20, 20)]
    return times(3, ring => {
      // The radii are 34, 64 and 94. With the factors below, the first ring reaches at most 51
      // sideways and the second at least 70, so the knots of one hill's rings stay inside each
      // other. A smaller step or wider factors could make the rings cross.
      const r = 34 + ring * 30
      const knots = Array.from({ length: 7 }, (_, k) => {
        // Seven knots at even angles. `k` stops at 6, because 7 would be a full turn and repeat
        // the first knot.
        const angle = (k * 2 * Math.PI) / 7
        // The factor for x is above 1 and the one for y below it, so the hills lie flat and wide.
        // Each knot draws its own two factors, which makes the outline uneven.
        return `${x + Math.cos(angle) * r * between(1.1, 1.5)} ${y + Math.sin(angle) * r * between(0.7, 0.95)}`
      })
      // Written as a bare path because a contour has a stroke and no filling; `blob` gives just
      // the path data.
      return `<path d="${blob(knots.join())}" fill="none" stroke="#8a6a44" stroke-width="2.5" opacity="0.5"/>`
    })
  }
  // From back to front: the wooden table with the sheet's shadow, the sheet, the things lying on
  // it, the light. The table's boards are 136 high at steps of 142, so 6 of the darker ground
  // shows between them. The lamp's glow and the dark borders come last with null: they tint
  // everything below and leave no trace in the depth picture.
  return [
    [
      0.2,
      gouache(
        fill(box(-20, -20, 1960, 1120), "#4a2f20"),
        times(8, i => fill(box(-20, -20 + i * 142, 1960, 136), i % 2 ? "#573726" : "#4e3122")),
        times(40, () => {
          // The start is kept in names because both ends of a streak are built from it. The far
          // end is 90 to 300 to the right and at most 5 higher or lower, so the grain follows the
          // boards.
          const [x, y] = [between(0, 1900), between(0, 1080)]
          return ink(`${x} ${y} 2, ${x + between(90, 300)} ${y + between(-5, 5)} 2`, "#2e1b12", 0.5)
        }),
      ),
      shade("M270 200L1650 140L1730 940L330 1000Z"),
    ],
    [
      0.45,
      gouache(
        form(
          sheet,
          ["#e8d3a4", "#cfae78"],
          times(15, contour),
          ink(
            "1500 330 10, 1330 420 9, 1180 400 8, 1020 520 9, 860 500 8, 700 640 10, 520 660 10, 380 800 12",
            "#5f8f9c",
            0.85,
          ),
          ink("1150 760 7, 1080 640 6, 1110 520 6, 1240 300 5", "#5f8f9c", 0.7),
          times(13, i =>
            ink(
              `${1480 - i * 58} ${610 - Math.sin(i / 2.2) * 36} 9, ${1448 - i * 58} ${612 - Math.sin(i / 2.2 + 0.3) * 36} 9`,
              "#b8372c",
            ),
          ),
          ink("720 580 3, 690 622 14, 742 640 3", "#b8372c"),
          fill(box(960, 60, 5, 960), "#a88454", 0.5),
          fill(box(200, 530, 1600, 5), "#a88454", 0.5),
        ),
      ),
    ],
    [
      0.75,
      shade(oval(390, 800, 120, 34), 0.5),
      gouache(
        place(
          { x: 1420, y: 850, turn: -24 },
          fill(box(0, 0, 330, 16), "#c4873a"),
          fill(blob("0 0!, -38 8!, 0 16!"), "#e6cfa6"),
          fill(box(312, 0, 24, 16), "#8f2f28"),
        ),
        place(
          { x: 330, y: 780 },
          fill(oval(0, 0, 92, 88), "#4d6b70"),
          fill(oval(-2, -4, 76, 72), "#e4ddcb"),
          fill(oval(-2, 0, 64, 58), "#7a4a24"),
        ),
        ink("420 790 16, 458 800 14, 452 832 14, 408 838 14", "#4d6b70"),
      ),
    ],
    [
      null,
      glow(760, 420, 900, "#ffb55c", 0.42),
      dry(60, fill(box(-60, -60, 2040, 120), "#080808", 0.8), fill(box(-60, 1010, 2040, 140), "#080808", 0.8)),
    ],
  ]
})

/** The crossing of the Xiang under fire; titles stand at the left, figures at the upper right. */
export const battle = inRelief(() => [
  [0, gouache(sky("#1a1620", "#4a2426", "#a8482e", "#d98a4a"))],
  [0.1, range(560, 150, ["#4a2c30", "#5c3632"])],
  [0.2, range(640, 120, ["#2c2026", "#382a2c"], 18)],
  [
    null,
    glow(1180, 600, 340, "#ff8a3a", 0.6),
    glow(520, 610, 260, "#ff7030", 0.45),
    glow(1690, 580, 240, "#ff7030", 0.4),
  ],
  [
    0.25,
    times(7, i =>
      soft(20, fill(puff(1180 + between(-70, 90) + i * 8, 560 - i * 64, 60 + i * 20, 50 + i * 15), "#1d1a20", 0.55)),
    ),
    times(6, i => soft(18, fill(puff(510 + i * 14, 570 - i * 52, 46 + i * 16, 38 + i * 12), "#201b20", 0.5))),
  ],
  [
    0.4,
    gouache(
      form(
        blob("-40 690!, 500 668, 1100 676, 1960 660!, 1960 1100!, -40 1100!"),
        ["#6e3a30", "#33303c", "#1a2430", "#10161e"],
        times(70, () => {
          // `y` is drawn before the stroke because position, width and colour all depend on it. It
          // starts at 690, where the water begins at the left edge, and that also keeps the width
          // below positive.
          const y = between(690, 1060)
          const x = between(0, 1900)
          // Glints grow towards the viewer: (690 - 640) / 60 is about 0.8 wide at the far side,
          // (1060 - 640) / 60 is 7 at the near one. Above 800 they have the colour of the fires,
          // below it that of cold water.
          return ink(
            `${x} ${y} 2, ${x + between(40, 190)} ${y} ${(y - 640) / 60}`,
            y < 800 ? "#e08a52" : "#5c7484",
            0.4,
          )
        }),
      ),
    ),
  ],
  [
    0.62,
    gouache(
      ink("420 900 20, 900 850 16, 1400 800 13, 1960 770 12", "#1a1614"),
      times(11, i =>
        fill(
          blob(
            `${470 + i * 140} ${902 - i * 13}!, ${560 + i * 140} ${894 - i * 13}!, ${540 + i * 140} ${926 - i * 13}!, ${492 + i * 140} ${930 - i * 13}!`,
          ),
          "#14110f",
        ),
      ),
      file(15, [1900, 768], [470, 892], [0.56, 1], { colour: "#0d0e12", rim: "#c4643a" }),
    ),
  ],
  [
    0.6,
    ...[760, 1560].map((x, i) =>
      soft(
        4,
        times(16, () => {
          // One lean serves the whole strand, taken 0.4, 1 and 1.5 times on the way up. At a lean
          // of 50 the strand passes 20, 50 and 75 to the right of the centre, so it curves
          // outwards.
          const lean = between(-50, 50)
          // The second splash stands 60 higher than the first, and its foot and oval are moved by
          // the same `i * 60`. The two ranges overlap between 860 and 900, so in some strands the
          // tip ends lower than the middle, like water falling back.
          const [half, top] = [between(860, 930) - i * 60, between(820, 900) - i * 60]
          // The width goes from 9 at the foot to 1 at the tip. This layer comes after the marching
          // file, so the water covers the men wherever they meet, in the depth picture too,
          // although its 0.6 is slightly less than their 0.62.
          return ink(
            `${x + lean * 0.4} ${1004 - i * 60} 9, ${x + lean} ${half} 5, ${x + lean * 1.5} ${top} 1`,
            "#d8c4b8",
            0.5,
          )
        }),
        fill(oval(x, 1006 - i * 60, 64, 11), "#d8c4b8", 0.5),
      ),
    ),
  ],
  [
    0.95,
    gouache(
      fill(blob("-40 1000!, 300 970, 640 1010, 980 1040, 1300 1100!, -40 1100!"), "#0a0b0e"),
      soldier({ x: 210, y: 992, size: 1.5, flip: true }, { rim: "#a8502e", stride: 20 }),
    ),
  ],
])

/** Heads round a table in a room at night. The scene's star stands on the lit wall, and titles at the left. */
export const meeting = inRelief(() => {
  // A figure seen from behind, with the origin at the top of the shoulders. The body ends 190
  // below that: at y 900 and size 1.2 this is 1128, under the edge of the picture. A smaller or
  // higher figure would show its cut-off lower end. The light strokes follow just the left
  // shoulder and the left and upper side of the head.
  const chair = (x: number, y: number, size: number, rim: string, turn = 0) =>
    place(
      { x, y, size, turn },
      fill(blob("-92 190!, -86 60, -52 18, 0 8, 52 18, 86 60, 92 190!"), "#15161c"),
      ink("-84 70 3, -50 20 6, 0 8 5", rim, 0.8),
      fill(oval(0, -38, 38, 45), "#191a20"),
      ink("-36 -50 2, -22 -78 6, 4 -84 4", rim, 0.8),
    )
  // A figure seen from the front, with the origin at the neck. Its body ends 170 below, at about
  // 812 for y 656 and size 0.92. The table top starts at 790 and is painted later, so it hides
  // that end; someone placed much higher would float above the table. The cap goes over the hair,
  // and without a cap an empty string takes its place among the marks.
  const facing = (x: number, y: number, size: number, cap: boolean) =>
    place(
      { x, y, size },
      fill(blob("-88 170!, -80 60, -46 22, 0 14, 46 22, 80 60, 88 170!"), "#4a5560"),
      ink("0 20 10, 0 150 6", "#37404a"),
      fill(box(-13, -12, 26, 34), "#a56f48"),
      fill(oval(0, -38, 35, 43), "#c98e5c"),
      fill(blob("-37 -44!, -30 -80, 0 -92, 30 -80, 37 -44!, 20 -62, -20 -62"), "#1d1a1c"),
      cap
        ? fill(blob("-42 -54!, -34 -92, 0 -102, 34 -92, 42 -54!, 0 -62"), "#5d6b74") + fill(oval(0, -78, 7), "#c8372d")
        : "",
      ink("-22 -48 2, -8 -46 4", "#2a1a16"),
      ink("8 -46 4, 22 -48 2", "#2a1a16"),
      fill(oval(-13, -37, 3.6, 4.6), "#2a1a16"),
      fill(oval(13, -37, 3.6, 4.6), "#2a1a16"),
      ink("0 -34 2, 2 -26 3.5", "#a0683f"),
      ink("-8 -14 2, 0 -14.5 3, 8 -14 2", "#7a4634"),
    )
  // The order makes the room: wall and windows, glow, lamp, the faces, the table over their lower
  // ends, then the dark backs in front of the table. The glow comes before lamp and people, so it
  // brightens the wall and doesn't veil the faces. The dark strip at the left covers x from -80 to
  // 240 and, being null, has no depth.
  return [
    [
      0.05,
      limewash(
        fill(box(-20, -20, 1960, 1120), ["#2a211c", "#6b4a30", "#4a3222"]),
        times(
          3,
          i =>
            fill(box(470 + i * 500, 170, 190, 330), "#1c1612") +
            fill(box(484 + i * 500, 184, 162, 302), ["#101c34", "#2a3c58"]) +
            fill(box(560 + i * 500, 184, 10, 302), "#1c1612") +
            fill(box(484 + i * 500, 325, 162, 10), "#1c1612"),
        ),
        fill(box(-20, 640, 1960, 14), "#33231a"),
      ),
    ],
    [null, glow(1020, 430, 760, "#ffbe66", 0.62)],
    [
      0.35,
      ink("1020 -20 5, 1020 330 5", "#120f0e"),
      gouache(
        fill(blob("930 392!, 978 340, 1062 340, 1110 392!"), "#2c3a3c"),
        fill(oval(1020, 398, 36, 18), "#fff0c0"),
      ),
    ],
    [
      0.4,
      gouache(
        facing(860, 656, 0.92, true),
        facing(1180, 644, 0.92, false),
        facing(1345, 650, 0.92, true),
        facing(1510, 664, 0.92, false),
        facing(1680, 690, 0.95, true),
      ),
    ],
    [
      0.55,
      gouache(
        form(
          blob("720 790!, 1800 790!, 1960 950!, 580 950!"),
          ["#a06a3a", "#6e4426"],
          times(7, i => ink(`500 ${806 + i * 22} 2, 1800 ${806 + i * 22} 3`, "#5a3620", 0.5)),
        ),
        fill(blob("1080 812!, 1340 806!, 1380 872!, 1060 880!"), "#e6d3a8"),
        ink("1110 850 4, 1180 834 5, 1240 846 4, 1330 828 4", "#b8372c"),
        ...[900, 1500, 1650].map(
          x => fill(oval(x, 838, 24, 10), "#d8d4c4") + fill(box(x - 20, 838, 40, 28), "#b9b6a8"),
        ),
      ),
    ],
    [
      0.85,
      gouache(
        chair(760, 900, 1.2, "#c98a4c"),
        chair(1040, 930, 1.25, "#c98a4c"),
        chair(1380, 930, 1.25, "#c98a4c"),
        chair(1720, 900, 1.2, "#c98a4c"),
      ),
    ],
    [null, dry(70, fill(box(-80, -80, 320, 1240), "#07080b", 0.8))],
  ]
})

/** A listener at the wireless; the left is dark for the telegrams. */
export const wireless = inRelief(() => [
  [
    0.05,
    limewash(
      fill(box(-20, -20, 1960, 1120), ["#171c24", "#2c2a2c", "#3a2e28"]),
      times(13, i => fill(box(-20 + i * 150, -20, 5, 1000), "#0f1218", 0.6)),
      fill(box(1130, 110, 420, 350), "#0d0f14"),
      form(
        box(1146, 126, 388, 318),
        ["#0c1830", "#2c4664"],
        fill(oval(1440, 190, 26), "#e4e8e0"),
        fill(blob("1130 450!, 1130 360!, 1220 300, 1310 360, 1400 290, 1480 340, 1560 300!, 1560 450!"), "#0a1220"),
      ),
      fill(box(1334, 126, 12, 318), "#0d0f14"),
      fill(box(1146, 280, 388, 10), "#0d0f14"),
    ),
  ],
  [null, glow(1640, 560, 620, "#ffb050", 0.62)],
  [
    0.4,
    gouache(
      form(
        box(960, 560, 400, 250),
        ["#5a6258", "#343a36"],
        fill(box(980, 580, 360, 210), "#23282a"),
        fill(oval(1060, 660, 46), "#d8c690"),
        fill(oval(1180, 660, 46), "#d8c690"),
        ink("1060 660 4, 1086 630 3", "#9c2c24"),
        ink("1180 660 4, 1160 626 3", "#9c2c24"),
        times(
          4,
          i =>
            fill(oval(1030 + i * 62, 750, 17), "#8a8d82") +
            ink(`${1030 + i * 62} 750 3, ${1036 + i * 62} 738 3`, "#1c1f20"),
        ),
        fill(oval(1290, 640, 12), "#ff9a40"),
        fill(oval(1290, 690, 12), "#7ac08a"),
      ),
      ink("1000 560 4, 960 420 3, 980 60 2", "#0f1214"),
    ),
  ],
  [
    0.6,
    gouache(
      // The listener, bent over the sheet.
      fill(blob("1370 860!, 1390 700, 1440 620, 1530 590, 1620 620, 1690 720, 1720 900!"), "#3e4c56"),
      ink("1400 720 6, 1450 632 12, 1540 600 8", "#8a7a5c", 0.7),
      fill(box(1482, 560, 48, 54), "#a06a44"),
      fill(oval(1494, 508, 58, 68), "#c68a58"),
      fill(blob("1438 500!, 1446 440, 1500 420, 1556 446, 1562 530, 1540 560!, 1530 500, 1490 470"), "#17171b"),
      fill(blob("1430 470!, 1446 420, 1504 402, 1562 428, 1570 468!, 1500 446"), "#56646c"),
      ink("1510 412 12, 1566 470 12, 1546 516 12", "#101216"),
      fill(oval(1540, 520, 22, 30), "#15171b"),
      ink("1452 510 3, 1470 512 4", "#241612"),
      ink("1446 546 2, 1460 549 4", "#7a4430"),
    ),
  ],
  [
    0.8,
    gouache(
      fill(blob("820 820!, 1960 800!, 1960 1100!, 760 1100!"), ["#7a5232", "#38261c"]),
      fill(blob("1180 850!, 1420 838!, 1460 902!, 1170 916!"), "#e8dbb8"),

      times(4, i => ink(`1210 ${862 + i * 12} 3, ${1360 + i * 8} ${855 + i * 12} 3`, "#4a4238", 0.8)),
      ink("1640 690 70, 1620 800 62, 1560 862 52, 1470 876 42", "#4a5963"),
      ink("1600 720 4, 1586 800 7, 1530 846 5", "#8a7a5c", 0.6),
      ink("1466 876 30, 1424 872 27", "#c68a58"),
      ink("1404 886 6, 1440 800 6", "#c48a3a"),
      fill(box(1748, 800, 70, 18), "#3a4446"),
      fill(blob("1758 800!, 1752 730, 1784 690, 1816 730, 1810 800!"), "#ffdf9a"),
      fill(blob("1774 790, 1784 724!, 1794 790"), "#fffbe6"),
      ink("1784 690 12, 1784 660 20", "#3a4446"),
    ),
  ],
  [null, glow(1784, 750, 320, "#ffc870", 0.75)],
])

/** Fires before the houses of Zhaxi, and the heavy things that stay there; the panel stands at the right. */
export const camp = inRelief(() => [
  [0, gouache(sky("#243448", "#5c6c7c", "#b49c8a", "#d8b48e"))],
  [0.08, range(470, 220, ["#66768a", "#8a8c90"], 9)],
  [0.16, range(560, 170, ["#46566a", "#66707a"], 12)],
  [null, haze(520, 70, "#d8c8b4", 0.4)],
  [0.3, range(690, 130, ["#38443f", "#4c5448"], 11), woods(26, [0, 1900], [620, 680], [0.3, 0.5], "#26332e")],
  [
    0.45,
    gouache(
      fill(blob("-40 720!, 500 690, 1100 706, 1960 680!, 1960 1100!, -40 1100!"), ["#6a6450", "#45402f", "#26241e"]),
      times(24, () =>
        fill(oval(between(0, 1900), between(730, 1000), between(60, 200), between(4, 12)), "#d8d6cc", 0.16),
      ),
      house({ x: 250, y: 726, size: 0.95 }, { lit: "#ffc25e", wall: "#5a4838" }),
      house({ x: 520, y: 716, size: 0.82 }, { lit: "#ffc25e", wall: "#54463a" }),
      house({ x: 1010, y: 722, size: 0.9 }, { lit: "#ffc25e", wall: "#5a4838" }),
      house({ x: 1290, y: 712, size: 0.75 }, { wall: "#4c4036" }),
    ),
  ],
  [
    0.65,
    gouache(
      file(7, [760, 776], [1230, 762], [0.52, 0.46], { colour: "#28313a", rim: "#c89a6a" }),
      ...[610, 750, 930, 1080].map((x, i) =>
        place(
          { x, y: 900 - (i % 2) * 16, size: 0.95, flip: i > 1 },
          fill(blob("-46 0!, -40 -60, -12 -98, 16 -92, 30 -50, 62 -34, 72 0!"), ["#34404a", "#2c3640"][i % 2]),
          ink("18 -88 4, 32 -50 5, 62 -34 4", "#e09a54"),
          fill(oval(8, -116, 19, 22), "#a8714a"),
          fill(blob("-14 -120!, -10 -142, 10 -148, 28 -138, 34 -122!"), "#4c5a64"),
        ),
      ),
    ),
    fire(840, 912, 1.15),
  ],
  [
    0.85,
    gouache(
      ...[0, 1, 2].map(i =>
        place(
          { x: 190 + i * 124, y: 925 - (i % 2) * 10, turn: [-4, 3, -9][i] },
          fill(box(-54, -74, 108, 76), ["#6e4e32", "#5c422c", "#7a5636"][i]),
          ink("-54 -50 5, 54 -50 5", "#33241a"),
          ink("-54 -20 5, 54 -20 5", "#33241a"),
          ink("-40 -74 6, 40 0 6", "#3e2c1e", 0.7),
        ),
      ),
      place(
        { x: 490, y: 872 },
        fill(oval(0, 0, 52), "#3a4246"),
        fill(oval(0, 0, 34), "#5c5648"),
        fill(oval(0, 0, 10), "#2a2e30"),
        ink("-34 0 6, 34 0 6", "#2a2e30"),
        ink("0 -34 6, 0 34 6", "#2a2e30"),
      ),
    ),
  ],
  [null, glow(840, 880, 460, "#ff9a40", 0.4)],
])

/** The pass in the evening. The lines stand in the right half. */
export const pass = inRelief(() => [
  [0, gouache(sky("#2a2436", "#6a3a40", "#c4603c", "#f0a860"))],
  [null, glow(700, 520, 520, "#ffca80", 0.8)],
  [0.02, soft(2, fill(oval(700, 520, 66), "#ffdf9c"))],
  [0.08, range(600, 190, ["#8a4c48", "#a8664e"], 12)],
  [null, haze(560, 80, "#f0b078", 0.35)],
  [0.2, range(720, 200, ["#553440", "#6e4444"], 9)],
  [
    0.4,
    gouache(
      fill(blob("-40 250!, 90 190, 210 330, 330 400, 420 560, 560 680, 640 740!, 640 1100!, -40 1100!"), [
        "#33222c",
        "#241a24",
      ]),
      fill(
        blob("1960 120!, 1780 90, 1600 210, 1440 250, 1300 400, 1140 470, 1000 640, 860 740!, 860 1100!, 1960 1100!"),
        ["#3a2630", "#221922"],
      ),
      times(12, () => {
        // One `x` for all three points keeps a streak together. It leans to the left on its way
        // down, by 70 at the middle and 90 at the foot, along the slope at the right of the pass.
        const x = between(1120, 1860)
        // The streak swells from 8 to 26 and narrows to 8 again. Its start and middle are random,
        // but the ranges 420 to 560 and 640 to 720 don't meet, so it always runs downwards to 860.
        return dry(
          9,
          ink(`${x} ${between(420, 560)} 8, ${x - 70} ${between(640, 720)} 26, ${x - 90} 860 8`, "#5a3c3e", 0.45),
        )
      }),
    ),
  ],
  [
    0.6,
    gouache(
      fill(
        blob(
          "-40 900!, 260 850, 520 790, 700 736, 780 734, 860 790, 1000 860, 1400 930, 1960 960!, 1960 1100!, -40 1100!",
        ),
        ["#2e2228", "#14121a"],
      ),
      file(15, [150, 868], [742, 738], [0.86, 0.34], { colour: "#120f16", rim: "#e88a4c" }),
      ink("742 690 3, 742 610 3", "#120f16"),
      fill(blob("742 612!, 790 620, 806 610!, 804 640, 744 644!"), RED),
    ),
  ],
  [
    0.8,
    gouache(
      woods(9, [0, 330], [930, 1040], [0.8, 1.3], "#0f0d13"),
      woods(9, [1350, 1900], [980, 1080], [0.9, 1.5], "#0f0d13"),
    ),
  ],
])

/** The ferry of Maotai by day. The scene lays its bridges from gravel bank to gravel bank. */
export const ferry = inRelief(() => [
  [0, limewash(sky("#7c98a4", "#a8bcbc", "#dcd8c0"))],
  [0.06, range(330, 170, ["#8ca4a8", "#a8b6ac"], 9)],
  [null, haze(300, 60, "#eeeadc", 0.5)],
  [0.14, range(420, 150, ["#68826e", "#8a9a78"], 10)],
  [0.22, range(470, 70, ["#4e6a52", "#6c8060"], 15)],
  [
    0.4,
    gouache(
      form(
        blob("-40 450!, 400 430, 1000 400, 1960 380!, 1960 1100!, -40 1100!"),
        ["#8cb0ac", "#5c8c90", "#3e6c78", "#2c5260"],
        times(110, () => {
          // Both ends of a ripple, its width and its colour come from this pair. `y` begins at
          // 430, near the upper edge of the water, and goes almost to the bottom of the picture.
          const [x, y] = [between(0, 1900), between(430, 1060)]
          // Width grows with nearness, from about 1.2 at y 430 to about 6.1 at 1060. The colour
          // uses `y` as a coin without drawing another number: 500.3 leaves 0.3 and is light,
          // 501.3 leaves 1.3 and is dark. This mixes well only while `y` can take any value; whole
          // even numbers would all be light.
          return ink(
            `${x} ${y} 1, ${x + between(40, 170)} ${y + between(4, 14)} ${1 + (y - 400) / 130}`,
            y % 2 < 1 ? "#c4dcd4" : "#2a5664",
            0.4,
          )
        }),
      ),
    ),
  ],
  [
    0.5,
    gouache(
      // The far bank with the town.
      fill(blob("1200 470!, 1236 424, 1330 400, 1600 350, 1960 330!, 1960 640!, 1700 590, 1420 520"), [
        "#8c8a5c",
        "#6c6c48",
      ]),
      ...[
        [1390, 424, 0.5],
        [1500, 404, 0.55],
        [1630, 400, 0.62],
        [1770, 410, 0.7],
        [1560, 470, 0.66],
        [1720, 500, 0.78],
        [1880, 510, 0.84],
      ].map(([x, y, size]) => house({ x, y, size }, { wall: "#b89c74", roof: "#4c5458" })),
      file(9, [1246, 432], [1440, 486], [0.3, 0.36], { colour: "#33424a" }),
      // Gravel banks in the stream.
      ...[
        [776, 514],
        [1026, 482],
      ].flatMap(([x, y]) => [
        fill(
          blob(
            `${x - 62} ${y + 2}, ${x - 20} ${y - 20}, ${x + 30} ${y - 16}, ${x + 74} ${y + 12}, ${x + 50} ${y + 32}, ${x - 26} ${y + 26}`,
          ),
          "#6f9490",
          0.8,
        ),
        fill(
          blob(
            `${x - 50} ${y}, ${x - 16} ${y - 15}, ${x + 26} ${y - 12}, ${x + 60} ${y + 10}, ${x + 34} ${y + 20}, ${x - 20} ${y + 16}`,
          ),
          "#a39a70",
        ),
        times(9, () => fill(oval(x + between(-32, 40), y + between(-8, 12), between(2, 6), 2.5), "#d4c89c", 0.8)),
      ]),
    ),
  ],
  [
    0.7,
    gouache(
      fill(blob("-40 600!, 200 560, 430 548, 566 552, 590 590, 520 680, 420 800, 300 960, 240 1100!, -40 1100!"), [
        "#a89a68",
        "#6e6a46",
        "#4c4a34",
      ]),
      file(13, [60, 760], [536, 580], [0.78, 0.36], { colour: "#2c3840", rim: "#c8c0a0" }),
      ...[
        [960, 700, 1],
        [1260, 640, 0.8],
      ].map(([x, y, size]) =>
        place(
          { x, y, size },
          fill(blob("-110 -20!, 110 -26!, 76 22, -80 24"), "#4c3626"),
          fill(blob("-96 -18!, 96 -23!, 72 -6, -74 -2"), "#8a6844"),
          soldier({ x: 20, y: -4, size: 0.5 }, { load: "none", stride: 8, colour: "#28343c" }),
          ink("44 -70 4, 92 60 4", "#6c5236"),
        ),
      ),
    ),
  ],
  [
    0.95,
    gouache(
      woods(7, [-20, 200], [960, 1090], [1, 1.5], "#2c3a2c"),
      woods(8, [1500, 1940], [1000, 1110], [1, 1.6], "#2c3a2c"),
    ),
  ],
])

/** Telephones at night in Guiyang, and a man at the window with his back to us. */
export const headquarters = inRelief(() => {
  // The origin is the middle of the foot, so `y` is where the telephone stands on the table. The
  // arcs at both sides are mirror images: each starts 20 further out and 10 higher than the one
  // before, bulges outwards and ends 68 below its start. Their opacity falls from 0.75 over 0.55
  // to 0.35, so the ringing fades with distance.
  const telephone = (x: number, y: number, size: number) =>
    place(
      { x, y, size },
      fill(blob("-74 0!, -56 -70!, 56 -70!, 74 0!"), "#15171c"),
      fill(oval(0, -32, 27), "#c9c4b4"),
      fill(oval(0, -32, 12), "#15171c"),
      ink("-76 -92 30, -50 -104 18, 50 -104 18, 76 -92 30", "#1c1f26"),
      ink("-64 -108 3, 0 -114 4, 60 -108 3", "#d89a54"),
      times(
        3,
        i =>
          `<path d="M${-104 - i * 20} ${-130 - i * 10}q-16 34 0 68" fill="none" stroke="#ffcf80" stroke-width="5" opacity="${0.75 - i * 0.2}"/>`,
      ),
      times(
        3,
        i =>
          `<path d="M${104 + i * 20} ${-130 - i * 10}q16 34 0 68" fill="none" stroke="#ffcf80" stroke-width="5" opacity="${0.75 - i * 0.2}"/>`,
      ),
    )
  // The man is painted after window and first glow and before the table. His coat ends at 860 and
  // the table begins at 830, so the table hides the lower edge. The light stroke is on his left
  // side, towards the glow round x 420. In the window, houses with an odd index are lit; the
  // others pass undefined, for which `house` paints dark panes. The second glow comes last and
  // warms the two telephones at the left.
  return [
    [
      0.05,
      limewash(
        fill(box(-20, -20, 1960, 1120), ["#1c2028", "#3c3430", "#4a3a2e"]),
        fill(box(560, 130, 620, 560), "#17120f"),
        form(
          box(584, 154, 572, 512),
          ["#0c1830", "#243a58", "#4c5468"],
          fill(blob("560 600!, 660 500, 780 560, 900 470, 1040 550, 1180 490!, 1180 700!, 560 700!"), "#13233a"),
          fill(oval(700, 240, 24), "#dfe4dc"),
          ...[610, 700, 795, 890, 980, 1070, 1150].map((x, i) =>
            house(
              { x, y: 664 - (i % 3) * 22, size: 0.46 },
              { wall: "#1b2230", roof: "#0c1420", lit: i % 2 ? "#ffcf80" : undefined },
            ),
          ),
        ),
        fill(box(862, 154, 16, 512), "#17120f"),
        fill(box(584, 390, 572, 12), "#17120f"),
        form(
          box(1330, 170, 470, 380),
          ["#cbb488", "#a88e62"],
          ink("1340 300 8, 1460 330 7, 1560 270 7, 1700 340 8, 1810 300 8", "#5f8f9c"),
          ink("1400 480 7, 1470 400 7, 1540 410 7, 1600 330 7", "#b8372c"),
          ...[1430, 1520, 1640, 1720].map((x, i) => fill(box(x, 220 + i * 66, 44, 20), "#3b5f94")),
        ),
      ),
    ],
    [null, glow(420, 560, 560, "#ffb050", 0.5)],
    [
      0.4,
      gouache(
        fill(blob("916 860!, 924 620, 948 520, 1000 484, 1054 484, 1104 520, 1130 620, 1136 860!"), "#242a30"),
        ink("930 640 4, 950 528 8, 1000 490 5", "#7c8ca4", 0.7),
        fill(box(1006, 446, 44, 50), "#8a5c3e"),
        fill(oval(1028, 404, 42, 52), "#94644a"),
        fill(blob("984 420!, 984 366, 1028 346, 1072 366, 1072 420!, 1028 436"), "#1b1a1e"),
        ink("970 600 40, 960 700 36, 1010 770 30", "#2c333a"),
        ink("1088 600 40, 1098 700 36, 1048 770 30", "#2c333a"),
        fill(oval(1028, 776, 28, 20), "#a8744e"),
      ),
    ],
    [
      0.75,
      gouache(
        fill(blob("-40 830!, 1960 830!, 1960 1100!, -40 1100!"), ["#7c4e2e", "#3a2418"]),
        times(5, i => ink(`-20 ${850 + i * 34} 2, 1940 ${852 + i * 34} 2`, "#4a2c1a", 0.6)),
        fill(blob("760 860!, 1060 850!, 1100 920!, 750 934!"), "#e4d8b8"),
        telephone(300, 900, 1.1),
        telephone(620, 880, 0.95),
        telephone(1420, 890, 1.05),
      ),
    ],
    [null, glow(420, 780, 420, "#ffc070", 0.35)],
  ]
})

/** The farmhouse of the meeting, and a man on the dark path. His lantern hangs at (826, 648), where the scene's light is. */
const path = (isLit: boolean) => (): Layer[] => [
  [0, limewash(sky("#060a16", "#0e1a30", "#22344c", "#34465a"))],
  [
    0.01,
    times(80, () => fill(oval(between(0, 1920), between(20, 420), between(1, 2.6)), "#dfe8f0", between(0.3, 0.9))),
  ],
  [0.08, range(520, 210, ["#1c2c42", "#28384c"], 10)],
  [null, haze(500, 80, "#5c7084", 0.25)],
  [
    0.2,
    range(680, 190, ["#122030", "#1a2836"], 9),
    gouache(
      fill(blob("1180 660!, 1320 586, 1500 566, 1720 580, 1900 650!"), "#131f2c"),
      house({ x: 1400, y: 588, size: 0.8 }, { wall: "#2a2a2c", roof: "#0c1018" }),
      house({ x: 1580, y: 596, size: 1.25 }, { lit: "#ffc860", wall: "#332c28", roof: "#0c1018" }),
    ),
  ],
  [null, glow(1580, 520, 260, "#ffb850", 0.55)],
  [
    0.45,
    gouache(
      fill(
        blob("-40 960!, 300 930, 620 880, 900 850, 1200 800, 1440 700, 1640 640, 1960 620!, 1960 1100!, -40 1100!"),
        ["#1a2630", "#0c131c"],
      ),
      ink(
        "-60 1084 90, 260 1004 66, 620 930 46, 860 880 34, 1140 826 22, 1360 740 14, 1500 664 8, 1566 606 5",
        "#5a5344",
        0.75,
      ),
      woods(16, [1080, 1900], [780, 900], [0.5, 0.9], "#0b1219"),
    ),
  ],
  [null, glow(826, 648, 420, "#ffb04a", isLit ? 0.85 : 0)],
  [
    0.7,
    gouache(
      soldier(
        { x: 742, y: 896, size: 1.72 },
        { colour: "#1d2630", rim: isLit ? "#e8a050" : "#4c6074", load: "none", stride: 24, lantern: true },
      ),
      ink("812 700 3, 826 612 3", "#0f1116"),
      fill(box(806, 622, 40, 9), "#2a2e30"),
      fill(blob("808 630!, 844 630!, 850 672!, 802 672!"), isLit ? "#ffe6a0" : "#3c4650"),
      fill(blob("818 668, 826 636!, 834 668"), isLit ? "#fffdf0" : "#4c5660"),
      fill(box(800, 672, 52, 11), "#2a2e30"),
    ),
  ],
  [null, soft(12, fill(oval(850, 898, 150, 14), "#ffc870", isLit ? 0.5 : 0))],
  [
    0.95,
    gouache(
      woods(7, [-30, 330], [1010, 1110], [1.1, 1.8], "#05080d"),
      times(60, () => {
        // Each blade stands on its own `x`, and the tip is set from it, so that no blade leans
        // more than 12 to either side.
        const x = between(0, 1900)
        // The foot is at 1090, below the picture's edge at 1080, so the grass seems to grow from
        // outside it. A blade narrows from 5 to 1 and ends between 1000 and 1050.
        return ink(`${x} 1090 5, ${x + between(-12, 12)} ${between(1000, 1050)} 1`, "#070b11")
      }),
    ),
  ],
]
/**
 * Unlit and lit plate make the same marks in the same order. `isLit` changes colours and opacities
 * alone; the lights stay in the list at opacity 0, so both draw equally many random numbers and
 * match if chance starts them alike. The lantern has fixed coordinates: the soldier's hand, 40 and
 * -112 at size 1.72 from (742, 896), comes to about (811, 703), where the stick begins at (812,
 * 700). Moving him means moving stick, lantern and glow as well.
 */
export const lantern = inRelief(path(false))
/**
 * A rim colour is given in both states, so the figure has the same outline, edge included, in both
 * depth pictures.
 */
export const burning = inRelief(path(true))

/** The river at dawn. The upper half is left to the texts; the army walks out along the bank. */
export const dawn = inRelief(() => [
  [0, limewash(sky("#3c5068", "#7c8c9c", "#d4b09c", "#f6d0a0"))],
  [null, glow(1380, 560, 620, "#ffe0a8", 0.7)],
  [0.08, range(580, 170, ["#7c8498", "#a0988e"], 10)],
  [null, haze(550, 70, "#f4dcc0", 0.5)],
  [0.18, range(670, 150, ["#566478", "#7a7c78"], 9)],
  [0.28, range(740, 100, ["#3c4a56", "#56604e"], 12)],
  [
    0.45,
    gouache(
      form(
        blob(
          "1400 730!, 1330 762, 1180 790, 1240 822, 1420 850, 1300 900, 1000 960, 700 1100!, 1960 1100!, 1960 900, 1700 830, 1500 790, 1520 750, 1480 730!",
        ),
        ["#f0cc9c", "#b8a89a", "#6c8490", "#46606e"],
        times(50, () => {
          // The range begins at x 900, so some of the glints fall left of the water's edge; the
          // bank in the next layer is painted over that side.
          const [x, y] = [between(900, 1900), between(780, 1070)]
          // Both ends share `y`, which keeps the glints level on calm water. The width grows from
          // about 1.2 at y 780 to about 4.4 at 1070, and the subtracted 760 has to stay below the
          // start of the range for the far ones to remain thin strokes.
          return ink(`${x} ${y} 1, ${x + between(50, 170)} ${y} ${1 + (y - 760) / 90}`, "#fbe8c8", 0.45)
        }),
      ),
    ),
  ],
  [
    0.6,
    gouache(
      fill(
        blob(
          "-40 800!, 400 780, 900 770, 1180 776, 1150 800, 1230 824, 1380 848, 1260 892, 980 950, 660 1100!, -40 1100!",
        ),
        ["#4a4c40", "#2a2e2a", "#181b1c"],
      ),
      file(20, [120, 944], [1130, 800], [0.86, 0.26], { colour: "#1c2228", rim: "#f0b880" }),
    ),
  ],
  [
    0.95,
    gouache(
      woods(8, [-30, 260], [990, 1110], [1, 1.6], "#12161a"),
      woods(7, [1620, 1940], [1000, 1110], [1, 1.5], "#1c262c"),
    ),
  ],
])
