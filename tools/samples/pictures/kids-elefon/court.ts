// The palace yard, where the elephant arrives. The boy is small beside all that stands there.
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
import { elephant, elephantFacing } from "./elephant.ts"
import { cloud, GOLD, gouache, grass, RED, shadow } from "./manner.ts"
import { arm, CHANCELLOR, child, grown, OFFICIALS } from "./people.ts"

/**
 * Dark to light. shrub() takes the first three by index, so the list must not get shorter; the
 * grass in hook() is given the whole list.
 */
const LEAVES = ["#7fae6a", "#9cc47c", "#b9d68c"]

/**
 * The wash reaches y 730 and needs something painted over its lower edge: the yard in the court
 * scenes, the hills in hook(). Behind the hall little more than a strip above y 40 stays visible.
 */
const sky = () => [
  fill(box(0, 0, 1920, 1080), "#fff7e6"),
  wash({ pool: 0.7, thin: 0.9 }, fill(box(-30, -30, 1980, 760), ["#9fd6ec", "#cbe9ee", "#fdf0cf"])),
]

/**
 * Here x is the middle of the pillar. Shade on the right and light on the left make it round, and
 * the cap and base come last, each 3 wider on both sides, to cover the ends of those strokes.
 */
const pillar = (x: number) =>
  form(
    box(x - 27, 236, 54, 420),
    "#c9594a",
    dry(
      9,
      ink(`${x + 22} 230 24, ${x + 22} 660 24`, "#8f3434", 0.7),
      ink(`${x - 18} 230 10, ${x - 18} 660 10`, "#e98a72", 0.7),
    ),
    fill(box(x - 30, 236, 60, 26), GOLD),
    fill(box(x - 30, 630, 60, 26), "#e8d9bc"),
  )

/**
 * Here x is the left edge. Two leaves of 98 fit into the width of 236 with 14 at each side and 12
 * between them. The pale paper must come before the lattice, which would otherwise disappear
 * beneath it.
 */
const doors = (x: number) =>
  [
    fill(box(x, 288, 236, 368), "#a9663c"),
    ...[x + 14, x + 124].map(left => fill(box(left, 304, 98, 212), ["#fff0cc", "#fbdca0"])),
    ...[x + 14, x + 124].map(left =>
      [
        times(4, i => fill(box(left + 18 + i * 20, 304, 4, 212), "#a9663c", 0.75)),
        times(6, i => fill(box(left, 334 + i * 32, 98, 4), "#a9663c", 0.75)),
        fill(box(left, 534, 98, 98), "#c58148"),
        fill(oval(left + 49, 583, 22), "#e3ae62"),
      ].join(""),
    ),
  ].join("")

/**
 * Doors and pillars share the step of 290, and their offsets fit together: door 0 spans x 32 to
 * 268, and the next pillar, centred on 296, begins at 269. Change the step in both places. The
 * eighth pillar closes the row beyond the right edge of the frame.
 */
function hall(): string {
  const tiles = times(44, i => ink(`${(i - 2) * 48} 60 5, ${(i - 2) * 48 - (i - 21) * -3} 186 7`, "#3e6f6c", 0.55))
  // The order goes from the back wall to the front. The pillars stand before the beam and its
  // discs, and the roof with its pale eaves comes after the wall to hide the upper edge at y 210.
  return gouache(
    fill(box(-60, 210, 2040, 450), "#8c4f35"),
    times(7, i => doors(32 + i * 290)),
    fill(box(-60, 232, 2040, 52), "#4f9088"),
    times(28, i => fill(oval(10 + i * 72, 258, 14), i % 2 ? GOLD : "#f6e6c0")),
    times(8, i => pillar(6 + i * 290)),
    form(blob("-80 40!, 2000 40!, 2000 190!, 960 214, -80 190!"), ["#6ba79c", "#4c8580"], tiles),
    ink("-80 196 24, 960 218 24, 2000 196 24", "#f0d9a4"),
    ink("-80 40 30, 2000 40 30", "#3e6f6c"),
  )
}

/**
 * The cord begins 70 above y, so a lantern at 300 to 306 hangs from the painted beam, which spans
 * y 232 to 284 or starts just above it. The two gold caps are joined into one shape and filled
 * together.
 */
const lantern = (x: number, y: number) =>
  place(
    { x, y },
    ink("0 -70 4, 0 -30 4", "#7a4a34"),
    form(
      oval(0, 10, 40, 44),
      RED,
      times(3, i => ink(`${-20 + i * 20} -34 3, ${-26 + i * 26} 10 3, ${-20 + i * 20} 54 3`, "#a8302f", 0.7)),
    ),
    fill(box(-20, -40, 40, 12) + box(-20, 48, 40, 12), GOLD),
    ink("0 60 7, 0 104 3", GOLD),
  )

function yard(): string {
  // The joints lie 150 apart at the far edge and 330 apart at the near one. Carried upward they
  // would meet near (960, 375), which gives the floor its depth; the middle one, at i 7, is
  // upright.
  const seams = times(15, i => ink(`${960 + (i - 7) * 150} 700 3, ${960 + (i - 7) * 330} 1090 6`, "#b79a72", 0.4))
  // The gaps between the cross joints grow towards the viewer, 58, 84 and then 116. A further row
  // has to keep this growth, or the floor will seem to tilt.
  const rows = [742, 800, 884, 1000].map(y => ink(`-20 ${y} 4, 1940 ${y} 4`, "#b79a72", 0.4)).join("")
  // The step at the top overlaps the foot of the hall, and the floor starts 4 above the step's
  // lower edge, so no gap opens between them. The warm light goes over the joints and softens them
  // in the middle.
  return [
    gouache(
      fill(box(-20, 648, 1960, 62), ["#f3e6cb", "#cdb892"]),
      ink("-20 652 12, 1940 652 12", "#fff8e8"),
      form(box(-20, 706, 1960, 400), ["#ead6ae", "#f3e2bc", "#e6cd9e"], seams, rows),
    ),
    dry(26, fill(oval(1000, 900, 760, 90), "#fff3d0", 0.6)),
  ].join("")
}

/**
 * The point (x, y) is the foot of the pot. The three balls of leaves get smaller and lighter as
 * they climb: radii 88 and 78 at the bottom, 44 and 42 at the top. The stem goes over the leaves,
 * and the pot then hides its lower end.
 */
const shrub = (x: number, y: number, size: number) =>
  place(
    { x, y, size },
    shadow(0, 4, 90, 14),
    gouache(
      ...[0, 1, 2].map(i => fill(puff(i * 12 - 10, -150 - i * 26, 88 - i * 22, 78 - i * 18, 9), LEAVES[i])),
      ink("0 -90 16, 0 -50 18", "#8a6244"),
      form(
        blob("-62 -64!, 62 -64!, 46 0!, -46 0!"),
        "#5f94b0",
        ink("-62 -56 12, 62 -56 12", "#f6e6c0"),
        dry(8, ink("56 -50 24, 40 0 24", "#3f6b88", 0.7)),
      ),
    ),
  )

/** Pale with distance, so that words and whoever acts stand out. */
const behind = (haze = 0.34) => [
  ...sky(),
  hall(),
  yard(),
  fill(box(0, 0, 1920, 706), "#fff3da", haze),
  fill(box(0, 706, 1920, 380), "#fff3da", haze * 0.4),
]

/** The elephant's head at (1270, 400), its ear at (1470, 380), its leg at (1440, 820); the chancellor's head at (560, 400). */
export const gift = () =>
  paper(
    0.14,
    ...behind(),
    lantern(230, 300),
    lantern(900, 300),
    shrub(1850, 780, 1.1),
    shadow(1270, 926, 330, 34),
    elephantFacing({ x: 1270, y: 928, size: 0.94 }, { look: [-6, 6] }),
    shadow(388, 862, 70, 12),
    child({
      at: { x: 386, y: 690, size: 0.34 },
      face: { eyes: "wide", mouth: "laugh", nod: -8 },
      near: arm("-70 44, -100 130, -40 190", { hand: "closed" }),
      far: arm("66 44, 110 120, 40 190", { hand: "closed" }),
    }),
    shadow(230, 966, 150, 20),
    grown(OFFICIALS[0], {
      at: { x: 215, y: 474, size: 0.54 },
      face: { eyes: "wide", mouth: "open", brows: 10 },
      near: arm("-100 60, -130 210, -20 150"),
      far: arm("90 60, 150 190, 120 60"),
    }),
    shadow(560, 1010, 190, 24),
    grown(CHANCELLOR, {
      at: { x: 545, y: 520, size: 0.55 },
      face: { eyes: "wide", mouth: "smile", brows: 8 },
      near: arm("-100 60, -140 220, -10 240", { hand: "closed" }),
      far: arm("90 60, 170 170, 290 110"),
    }),
  )

/** Five caps, whose tops are at (330, 400), (545, 400), (880, 450), (1420, 420) and (1700, 440), around the elephant. */
export const officials = () => {
  // The position in this list also picks the figure from OFFICIALS, so reordering the rows changes
  // who stands where. A cap's top lies about 230 to 236 above the row's y; when a row moves, the
  // points named above must follow. The arm paths count from the figure, not from the page.
  const place5 = [
    { x: 326, y: 636, flip: false, brows: 14, near: "-100 60, -130 220, 20 170", far: "90 60, 140 200, 80 90" },
    { x: 552, y: 630, flip: true, brows: 12, near: "-100 60, -150 210, -40 90", far: "90 60, 150 220, 60 210" },
    { x: 874, y: 686, flip: false, brows: 15, near: "-100 60, -140 220, -10 230", far: "90 60, 150 170, 74 46" },
    { x: 1428, y: 652, flip: true, brows: 12, near: "-100 60, -140 190, -30 60", far: "90 60, 140 220, 40 230" },
    { x: 1708, y: 672, flip: true, brows: 15, near: "-100 60, -140 220, -10 240", far: "90 60, 150 190, 120 60" },
  ]
  // Every second man looks down with his head bowed, while the others look up, so the row does not
  // seem copied. Each figure comes wrapped in a list, which flat() undoes below.
  const people = place5.map(({ x, y, flip, brows, near, far }, i) => [
    grown(OFFICIALS[i], {
      at: { x, y, size: 0.6, flip },
      face: { eyes: i % 2 ? "lowered" : "open", mouth: "sad", brows, nod: i % 2 ? 8 : -4 },
      near: arm(near, { hand: "closed" }),
      far: arm(far, { hand: "closed" }),
    }),
  ])
  // The elephant is painted before the people, so all five stand in front of it. A haze of 0.4
  // veils the hall more than the usual 0.34 does, but the floor gets 0.4 of that, here 0.16.
  return paper(
    0.14,
    ...behind(0.4),
    shrub(90, 770, 0.9),
    shadow(1150, 1000, 330, 34),
    elephantFacing({ x: 1152, y: 1002, size: 0.8 }, { look: [0, -6] }),
    ...people.flat(),
  )
}

/** The boy's head at (980, 400), his mouth near (1040, 440), his raised hand at (800, 330). */
export const steppingForward = () =>
  paper(
    0.14,
    ...behind(0.42),
    glow(980, 520, 620, "#ffe9a8", 0.7),
    shadow(420, 930, 260, 30),
    elephant({ x: 400, y: 930, size: 0.62 }, { look: [9, 3] }),
    shadow(1350, 930, 220, 20),
    grown(CHANCELLOR, {
      at: { x: 1440, y: 566, size: 0.41, flip: true },
      face: { eyes: "wide", mouth: "smile", brows: 9 },
      near: arm("-100 60, -140 220, -10 240", { hand: "closed" }),
      far: arm("90 60, 150 200, 60 120"),
    }),
    grown(OFFICIALS[0], {
      at: { x: 1262, y: 560, size: 0.4, flip: true },
      face: { eyes: "wide", mouth: "open", brows: 12 },
      near: arm("-100 60, -140 200, -60 70"),
      far: arm("90 60, 150 200, 60 180"),
    }),
    shadow(985, 1022, 190, 24),
    child({
      at: { x: 975, y: 590, size: 0.82 },
      face: { eyes: "open", mouth: "laugh", nod: -4, brows: 3 },
      near: arm("-70 40, -168 0, -196 -150", { handSize: 1.1 }),
      far: arm("66 44, 130 130, 60 200", { hand: "closed" }),
    }),
  )

/** The boy, lifted up, at (1010, 260). */
export const praise = () => {
  // The number i picks the man from OFFICIALS and is not his place in the row. Two throw both arms
  // up to y -190; the one nearest the middle keeps his hands lower.
  const cheering = [
    { i: 1, x: 190, y: 640, flip: false, near: "-100 50, -170 -10, -150 -190", far: "90 50, 170 -20, 190 -190" },
    { i: 0, x: 500, y: 610, flip: false, near: "-100 60, -110 200, 60 110", far: "90 60, 140 170, 110 80" },
    { i: 3, x: 1800, y: 620, flip: true, near: "-100 50, -170 -10, -150 -190", far: "90 50, 170 -20, 190 -190" },
  ]
  // The boy comes before the chancellor, whose hands must close over him. They end at about (948,
  // 473) and (1068, 473), from 1000 - 84 * 0.62 and 640 - 270 * 0.62, and the boy's legs start
  // near y 475, from 330 + 290 * 0.5. Move or resize one figure and the other must follow. The
  // legs have paths of their own here so that they dangle in the air.
  return paper(
    0.14,
    ...behind(0.36),
    ...[
      [185, 306],
      [640, 306],
      [1330, 300],
      [1800, 306],
    ].map(([x, y]) => lantern(x, y)),
    glow(1010, 300, 640, "#ffe9a8", 0.65),
    shadow(1460, 900, 330, 34),
    elephantFacing({ x: 1450, y: 904, size: 0.7 }, { eyes: "happy", trunk: "up" }),
    ...cheering.flatMap(({ i, x, y, flip, near, far }) => [
      shadow(x, y + 430, 140, 18),
      grown(OFFICIALS[i], {
        at: { x, y, size: 0.47, flip },
        face: { eyes: "laughing", mouth: "laugh", brows: 6 },
        near: arm(near),
        far: arm(far),
      }),
    ]),
    shadow(1000, 1050, 210, 22),
    child({
      at: { x: 1010, y: 330, size: 0.5 },
      face: { eyes: "laughing", mouth: "laugh", brows: 5 },
      near: arm("-70 40, -170 -10, -230 -120"),
      far: arm("66 40, 160 -10, 220 -120"),
      legs: [
        {
          through: [
            [44, 290],
            [86, 350],
            [70, 420],
          ],
          turn: 12,
        },
        {
          through: [
            [-44, 290],
            [-70, 350],
            [-110, 410],
          ],
          turn: 24,
        },
      ],
    }),
    grown(CHANCELLOR, {
      at: { x: 1000, y: 640, size: 0.62 },
      face: { eyes: "laughing", mouth: "laugh", nod: -12, brows: 6 },
      near: arm("-100 40, -190 -90, -84 -270", { bend: 14 }),
      far: arm("90 40, 190 -90, 110 -270", { bend: -14 }),
    }),
  )
}

/** The ground at y 905 on the left; nothing else stands there. */
export const hook = () =>
  paper(
    0.14,
    ...sky(),
    cloud(330, 480, 0.9),
    cloud(1750, 150, 0.7),
    wash(
      { waver: 12, rim: 0.5 },
      fill(blob("-40 900!, -40 700, 260 650, 620 700, 1000 660, 1500 690, 1960 650!, 1960 900!"), [
        "#b9d6a0",
        "#d8e4ac",
      ]),
    ),
    wash(
      { waver: 10 },
      form(
        blob("-40 1120!, -40 800!, 500 780, 1100 800, 1960 770!, 1960 1120!"),
        ["#e9dca0", "#f0d28c", "#e0b870"],
        dry(24, fill(oval(420, 910, 420, 50), "#fff0c0", 0.8)),
      ),
    ),
    gouache(...[60, 240, 640, 760].map((x, i) => grass(x, 838 + (i % 2) * 14, 62, LEAVES))),
    gouache(
      ...[90, 330, 690].map((x, i) =>
        [
          times(5, k => fill(leaf(x, 1030 - i * 12, 22, k * 72, 15, 0), i % 2 ? "#f2806c" : "#fffaf0")),
          fill(oval(x, 1030 - i * 12, 7), GOLD),
        ].join(""),
      ),
    ),
    soft(20, fill(oval(1385, 1090, 480, 60), "#4a2f24", 0.4)),
    elephantFacing({ x: 1385, y: 1290, size: 1.17 }, { look: [-10, 10] }),
  )
