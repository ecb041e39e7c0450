// The wide views of the flat. Lamps, panes, faces and hands stand where the scenes expect them.
import { blob, box, fill, form, glow, ink, oval, place, soft, times } from "../../paint/brush.ts"
import { type Arm, type Face, figure, limb, whole } from "../../paint/figure.ts"
import { flakes } from "./city.ts"
import { DARK, darkEdges, dusk, gouache, indoors, shadow } from "./light.ts"
import { DELLA, DELLA_PINNED, JIM, JIM_AT_HOME } from "./people.ts"
import { chain, lamplight, oilLamp, sideComb } from "./props.ts"
import {
  chair,
  couch,
  curtain,
  doorLeaf,
  fireplace,
  landscape,
  nightWindow,
  roundTable,
  rug,
  sconce,
  vase,
  walls,
} from "./room.ts"

/**
 * Paints the wide views of the flat: the evening with the newspaper, the wait by the door, the
 * homecoming and the embrace. Each room is built by one function that takes the faces, and
 * sometimes a pose, so the exported variants keep the same furniture and lamps and differ only in
 * what is passed. Marks are painted in the order they are listed: first the room, then the dusk
 * that darkens what is already there, then lamplight, and the people last. A figure comes apart
 * into far arm, body, head and near arm, so that props can be slipped between them.
 */
function newspaper(): string {
  const line = (i: number) => fill(box(-96 + (i % 4) * 50, -26 + Math.floor(i / 4) * 12, 42, 4), "#7a7066", 0.7)
  const sheet = blob("-108 -72!, 0 -58!, 108 -76!, 108 66!, 0 80!, -108 68!")
  return gouache(
    form(
      sheet,
      "#e6dcc6",
      fill(box(0, -80, 110, 170), "#a89c88", 0.3),
      times(32, line),
      ink("-92 -48 12, -14 -42 12", "#4a4440"),
    ),
  )
}

/** Panes at [130, 0, 370, 720] and [900, 95, 210, 545]; lamps at (1600, 262) and (835, 600). */
function evening(inLove: boolean): string {
  // Taken apart rather than painted whole, because the newspaper has to go over his body and under
  // his near hand.
  const jim = figure(JIM_AT_HOME, {
    at: { x: 1440, y: 580, size: 0.72, flip: true, turn: 4 },
    face: inLove ? { eyes: "laughing", mouth: "laugh", nod: -8, brows: 6 } : { eyes: "lowered", nod: 6 },
    near: { through: limb("-70 66, -70 236, 40 250"), hand: "closed", bend: -20 },
    far: { through: limb("70 66, 170 200, 270 190"), hand: "hidden" },
    legs: [limb("40 320, 250 330, 260 530"), limb("-40 330, 150 366, 140 560")],
  })
  // Dusk multiplies over what precedes it, so the furniture must come before it and the lamplight
  // and people after, or they would be dimmed too. Each lamplight repeats the position of its
  // lamp, (1600, 262) and (835, 600); move one and the other must follow.
  return indoors(
    walls(1920, 720, 920),
    rug(1050, 1040, 640),
    nightWindow(130, -20, 370, 740, 2),
    curtain({ x: 40, y: -20, size: 1.25 }),
    nightWindow(900, 95, 210, 545),
    sconce({ x: 1600, y: 262, size: 0.85 }),
    landscape({ x: 700, y: 150, size: 0.8 }),
    roundTable({ x: 870, y: 735, size: 0.68 }),
    oilLamp({ x: 835, y: 600 }),
    vase({ x: 960, y: 745, size: 0.7 }),
    couch({ x: 1480, y: 800 }),
    dusk(0.52, 0.48),
    lamplight(1600, 262, 520),
    lamplight(835, 600, 380),
    shadow(570, 1010, 190, 22),
    whole(DELLA_PINNED, {
      at: { x: 545, y: 390, size: 0.72 },
      face: inLove ? { eyes: "laughing", nod: 9, brows: 6 } : { eyes: "open", nod: 5 },
      near: inLove
        ? { through: limb("-40 62, -60 214, 26 132"), bend: -10 }
        : { through: limb("-40 62, -44 214, 44 262"), hand: "closed" },
      far: { through: limb("50 60, 104 200, 100 240"), hand: "closed", bend: 30 },
    }),
    jim.far,
    jim.body,
    jim.head,
    place(inLove ? { x: 1276, y: 790, turn: -16 } : { x: 1290, y: 710, turn: -6 }, newspaper()),
    jim.near,
  )
}

/**
 * The two evenings differ in both faces, in her near arm and in where the newspaper lies. The flag
 * touches nothing in the room.
 */
export const flat = () => evening(false)
export const flatInLove = () => evening(true)

/** The lamp at (330, 140), the chain around (530, 640), a bare wall for the clock, a pane from x 1745. */
function byTheDoor(face: Face, far: Arm, isCurling = false): string {
  // Shared by the figure, the chair and the curling iron, so the three move, scale and flip
  // together.
  const at = { x: 700, y: 470, size: 1.08, flip: true }
  // While curling, the closed hand is raised beside her head to y 40; otherwise it is held out in
  // front of her, where the chain hangs. Both are in the figure's own units, before the placing is
  // applied.
  const near: Arm = isCurling
    ? { through: limb("-36 62, -120 186, -112 40"), hand: "closed", bend: 8 }
    : { through: limb("-36 62, -6 216, 100 158"), hand: "closed", bend: -8, handSize: 1.1 }
  const della = figure(DELLA, { at, seated: true, face, near, far })
  // The iron goes in after the head and before the near arm, so her fingers close over it. The
  // chain comes after the hand: on the table while she curls, otherwise around the hand. Its
  // points are in sheet pixels, so moving the figure leaves the chain behind.
  return indoors(
    walls(1920, 770, 990),
    gouache(fill(box(-20, 110, 256, 890), "#a58a62")),
    doorLeaf(-130, 140, 336, 856),
    nightWindow(1745, -20, 220, 780),
    curtain({ x: 1672, y: -20, size: 1.05 }),
    sconce({ x: 330, y: 140 }),
    roundTable({ x: 1090, y: 840, size: 1.1 }),
    vase({ x: 1000, y: 850 }),
    chair(at),
    dusk(0.36, 0.42),
    lamplight(330, 140, 560),
    glow(640, 420, 480, "#ffc878", 0.45),
    della.far,
    della.body,
    della.head,
    isCurling ? place(at, ink("-104 40 15, -100 -24 13", DARK), ink("-100 -24 9, -88 -140 7", "#c3c8d0")) : "",
    della.near,
    isCurling
      ? chain("1030 868, 1080 880, 1130 866, 1180 878", 13)
      : chain("540 618, 505 600, 494 640, 506 690, 534 716, 560 690, 548 650, 530 640", 15),
    darkEdges("left"),
  )
}

/**
 * The far arm for the three views in which one hand rests; the praying view brings its own, raised
 * and closed.
 */
const inLap: Arm = { through: limb("50 60, 110 200, 190 290"), bend: -20 }
export const curlsCurling = () => byTheDoor({ eyes: "open", mouth: "still", brows: 6, nod: 4 }, inLap, true)
export const curls = () => byTheDoor({ eyes: "lowered", nod: 10 }, inLap)
export const curlsListening = () => byTheDoor({ eyes: "wide", mouth: "open", brows: 10, nod: -9 }, inLap)
export const curlsPraying = () =>
  byTheDoor(
    { eyes: "closed", mouth: "sad", brows: 16, nod: 8 },
    { through: limb("50 60, 128 214, 128 140"), hand: "closed", bend: -10 },
  )

function stairwell(): string {
  // Each step starts at x 330 and is 56 higher and 62 shorter than the one below, so the flight
  // climbs to the left. Step 0 ends at x 850 and step 7 at 416. The lighter tread is 8 wider and
  // so overhangs the edge.
  const step = (i: number) =>
    fill(box(330, 900 - i * 56, 520 - i * 62, 58), "#7a5a44") +
    fill(box(330, 900 - i * 56, 528 - i * 62, 12), "#c09a68")
  // Stands 20 in from the end of its own step and rises 200 from the tread. The last one is at x
  // 396 and reaches y 308, where the handrail passes at about 307, so a change to the step sizes
  // needs a new rail too.
  const baluster = (i: number) => ink(`${830 - i * 62} ${900 - i * 56} 11, ${830 - i * 62} ${700 - i * 56} 9`, DARK)
  return form(
    box(340, 40, 930, 1000),
    ["#8a6a44", "#c9a064", "#8a6a48"],
    nightWindow(1090, 250, 220, 380),
    gouache(
      fill(box(330, 950, 960, 100), "#6b4a34"),
      times(8, step),
      times(8, baluster),
      ink("850 716 22, 340 256 22", "#5b3624"),
      ink("858 960 34, 858 700 28", DARK),
      fill(oval(858, 676, 26), DARK),
    ),
    sconce({ x: 470, y: 185, size: 0.9 }),
  )
}

/** His face at (998, 238), the hall lamp at (470, 185), a second lamp at (1775, 470). */
function comingHome(face: Face): string {
  // Used for the man and again for the snow, which therefore stays on him if he is moved.
  const at = { x: 992, y: 350, size: 1.12 }
  // Measured in his units, not in sheet pixels: a flake at y 24 lands at 350 + 24 × 1.12, about
  // 377. It is painted after the dusk, so it stays bright.
  const snow = flakes(-116, 24, 60, 30, 26) + flakes(66, 16, 40, 26, 14) + flakes(-120, 40, 110, 300, 24)
  // The opening, the stairwell and the open door leaf are stacked from back to front. This dusk
  // names its own edge colour, a bluer one than the default.
  return indoors(
    walls(1920, 770, 1020),
    gouache(fill(box(300, 0, 1010, 1040), "#a58a62")),
    stairwell(),
    doorLeaf(60, 20, 290, 1060),
    landscape({ x: 1530, y: 300 }),
    roundTable({ x: 1740, y: 640, size: 1.3 }),
    oilLamp({ x: 1775, y: 470, size: 1.2 }),
    dusk(0.45, 0.3, "#54446a"),
    lamplight(470, 185, 560),
    lamplight(1775, 470, 340),
    glow(1000, 260, 420, "#ffc878", 0.4),
    whole(JIM, {
      at,
      face,
      near: { through: limb("-88 70, -128 270, -110 440"), handSize: 0.88 },
      far: { through: limb("80 70, 132 260, 140 430"), handSize: 0.88 },
      legs: [limb("-70 500, -74 700, -78 870"), limb("60 500, 62 700, 60 870")],
    }),
    place(at, snow, place({ x: 0, y: -198 }, soft(1, flakes(-60, -10, 130, 30, 12)))),
    darkEdges("top"),
  )
}

/**
 * Only the face changes between these two, so the snow, lamps and pose are set up alike.
 */
export const door = () => comingHome({ eyes: "laughing", mouth: "laugh", brows: 5 })
export const doorStill = () => comingHome({ eyes: "wide", mouth: "still", brows: 9 })

/** The lamp at (330, 150), the fire at (1560, 850), the combs around (560, 720), the faces at (1075, 410). */
function together(hers: Face, his: Face): string {
  // Her far hand is hidden, as is his, since both arms pass behind the other body.
  const della = figure(DELLA, {
    at: { x: 1012, y: 572, turn: 7 },
    face: hers,
    near: { through: limb("-34 62, 22 190, 118 112"), bend: -14 },
    far: { through: limb("40 60, 100 170, 150 190"), hand: "hidden" },
  })
  const jim = figure(JIM_AT_HOME, {
    at: { x: 1222, y: 446, turn: -3, flip: true, size: 1.06 },
    face: his,
    near: { through: limb("-72 76, -40 272, 122 322"), bend: -14 },
    far: { through: limb("80 70, 160 150, 190 190"), hand: "hidden" },
    legs: [limb("-46 340, -54 600, -60 870"), limb("52 340, 58 600, 62 870")],
  })
  // The two figures are interleaved: both far arms, his body, hers, her head, his, then the near
  // arms. Painting either one whole would put a far arm in front of the other's body. Her near arm
  // comes last and lies over him, and a weak glow from the fire then falls across them both.
  return indoors(
    walls(1920, 690, 925),
    rug(1000, 1075, 620),
    nightWindow(1755, -20, 200, 800),
    curtain({ x: 1672, y: -20 }),
    fireplace({ x: 1560, y: 850 }),
    sconce({ x: 330, y: 150 }),
    landscape({ x: 630, y: 321 }),
    roundTable({ x: 515, y: 730 }),
    gouache(fill(blob("440 700!, 520 676!, 600 686!, 680 700!, 668 744!, 690 770!, 560 778!, 470 768!"), "#c9d8cf")),
    vase({ x: 342, y: 722 }),
    sideComb({ x: 492, y: 706, turn: -30, size: 0.17 }),
    sideComb({ x: 560, y: 698, size: 0.2 }),
    sideComb({ x: 628, y: 716, turn: 30, size: 0.17 }),
    chain("372 752, 392 764, 420 766, 440 756, 462 762, 470 774, 452 782", 8),
    dusk(0.52, 0.42),
    lamplight(330, 150, 560),
    glow(1560, 850, 460, "#ff8f3c", 0.8),
    glow(1470, 480, 90, "#ffc86a", 0.8),
    glow(1620, 502, 90, "#ffc86a", 0.8),
    glow(1060, 400, 620, "#ffc878", 0.45),
    jim.far,
    della.far,
    jim.body,
    della.body,
    della.head,
    jim.head,
    jim.near,
    della.near,
    glow(1480, 860, 420, "#ff8f3c", 0.3),
  )
}

/**
 * The first face is hers, the second his.
 */
export const embrace = () => together({ nod: 9, eyes: "closed", brows: 6 }, { nod: 11, eyes: "closed", brows: 6 })
export const embraceLooking = () =>
  together({ nod: -14, eyes: "open", brows: 12 }, { nod: 14, eyes: "lowered", brows: 8 })
