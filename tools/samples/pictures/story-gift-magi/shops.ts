// Where the hair is sold and the chain is found.
import { blob, box, dry, fill, form, glow, ink, oval, type Placing, place, soft, times } from "../../paint/brush.ts"
import { type Face, figure, limb, whole } from "../../paint/figure.ts"
import { curls, pinned } from "../../paint/wardrobe.ts"
import { AFTERNOON, DUSK, flakes, house, skyline, snowfield, streetLamp } from "./city.ts"
import { BRASS, DARK, darkEdges, dusk, gouache, indoors, outdoors, SNOW, shadow, WOOD } from "./light.ts"
import { DELLA_CROPPED, DELLA_LEAVING, DELLA_LOOSE, DELLA_OUT, MADAME, tresses } from "./people.ts"
import { chain, garland, holly, lamplight, oilLamp, pearls, ring } from "./props.ts"
import { chair, curtain, walls, window } from "./room.ts"
import { shop } from "./streets.ts"

/** A wig on a wooden head that stands on the origin. */
const wig = (at: Placing, { back, front }: { back: string; front: string }) =>
  place(
    at,
    gouache(
      ink("0 -100 34, 0 -16 26", WOOD),
      ink("-52 -8 18, 52 -8 18", WOOD),
      place({ y: -180 }, back, fill(oval(0, 0, 80, 98), ["#e8cca4", "#b8946c"]), front),
    ),
  )

/**
 * `y` is the upper surface, so anything that stands on its own origin can be given the same y, as
 * the two wigs at y 300 are. The brackets sit 30 in from either end, under the board.
 */
const shelf = (x: number, y: number, w: number) =>
  gouache(
    fill(box(x, y, w, 18), WOOD),
    ...[x + 30, x + w - 30].map(at => ink(`${at} ${y + 20} 16, ${at} ${y + 60} 6`, DARK)),
  )

/** She runs towards the shop, whose lamp is at (1745, 505), with her hair still flying behind her. */
export function toTheShop(): string {
  // The hair, the shadow and the glow are placed in scene coordinates and do not follow this
  // position. If she moves, their numbers have to move as well.
  const at = { x: 1010, y: 440, size: 0.98, turn: 8 }
  // Passed to `shop` as a function, which calls it while building the window and places the result
  // at the lower left corner of the pane. The coordinates are therefore those of the pane, before
  // the shop is enlarged by 1.45.
  const heads = () =>
    wig({ x: 70, y: 4, size: 0.5 }, curls("#d8b060", "#f8e4a8")) +
    wig({ x: 162, y: 4, size: 0.56 }, pinned("#2e2630", "#6a5a6a")) +
    wig({ x: 256, y: 4, size: 0.5 }, pinned("#a8482a", "#e08a50"))
  // The hair is painted before her, so that it streams behind her body. The flakes come after the
  // figure to fall in front of her, and the darkened edges close the picture over everything.
  return outdoors(
    gouache(fill(box(-20, -20, 1960, 840), AFTERNOON)),
    gouache(skyline(-20, 1240, 420, 800, "#9299c0", 1.1)),
    gouache(
      house({ x: -110, y: 800, size: 1.5 }, 3, "#6e5878"),
      house({ x: 260, y: 800, size: 1.4 }, 3, "#625a86"),
      house({ x: 606, y: 800, size: 1.5 }, 2, "#6e5878"),
    ),
    gouache(fill(box(1180, -20, 780, 860), "#6c4250")),
    snowfield(800),
    shop({ x: 1216, y: 830, size: 1.45 }, "#4d4a86", heads),
    streetLamp(1745, 505, 980, 1.25),
    ...[0, 1, 2, 3, 4].map(i => fill(oval(90 + i * 150, 1010 + (i % 2) * 34, 34, 11), "#6c7cb0", 0.7)),
    shadow(1010, 1050, 230, 22),
    gouache(tresses("960 366 90, 886 396 130, 800 462 150, 736 556 152, 696 670 138, 676 780 110", 150)),
    whole(DELLA_LEAVING, {
      at,
      face: { eyes: "open", mouth: "still", nod: -8, brows: 8 },
      near: { through: limb("-40 62, -130 176, -60 270"), hand: "closed" },
      far: { through: limb("50 60, 140 160, 220 90"), hand: "closed" },
    }),
    flakes(0, 0, 1920, 1080, 200),
    glow(1010, 400, 520, "#ffe6c0", 0.25),
    glow(1480, 620, 620, "#ffd080", 0.6),
    darkEdges("left", "right"),
  )
}

/** The hair is held up through (1250, 470), the lamp is at (1745, 505), and the tag hangs clear of all at (1560, 300). */
function atMadames(isCut: boolean): string {
  // Shared by the figure and the chair, which has its origin at the sitter's neck. Both must be
  // placed, scaled and flipped alike or she would no longer sit against its back.
  const seat = { x: 850, y: 670, size: 1.02, flip: true }
  // `figure` hands back separate parts where `whole` is used elsewhere, because here the other
  // woman, the chair and the hair have to be layered between the parts. The far arm is the same in
  // both states; the model, the face and the near arm depend on `isCut`.
  const della = figure(isCut ? DELLA_CROPPED : DELLA_LOOSE, {
    at: seat,
    seated: true,
    face: isCut
      ? { eyes: "open", mouth: "smile", brows: 12, nod: -4 }
      : { eyes: "closed", mouth: "sad", brows: 16, nod: 3 },
    near: isCut
      ? { through: limb("-36 62, -60 190, -96 30"), bend: 10 }
      : { through: limb("-36 62, -10 210, 76 130"), hand: "closed" },
    far: { through: limb("50 60, 120 200, 116 130"), hand: "closed" },
  })
  // Nothing here depends on `isCut`, so she holds still between the two plates. Flipped and
  // enlarged, the last point of her near arm comes to about x 1190 + 240 × 1.05 = 1442, y 350 +
  // 150 × 1.05 = 508, right below the box that repeats her hand over the hair. Move that box along
  // with the arm.
  const madame = figure(MADAME, {
    at: { x: 1190, y: 350, size: 1.05, flip: true },
    face: { eyes: "lowered", mouth: "still", brows: -12, nod: 4 },
    near: { through: limb("-84 66, -170 240, -240 150"), hand: "closed", bend: 20, handSize: 1.15 },
    far: { through: limb("80 66, 140 230, 110 220"), hand: "hidden" },
  })
  // `dusk` dims what is painted before it, so the room goes first, and the lamplight and the
  // people after it keep their brightness. Her near arm is painted twice: whole under the hair,
  // then only the hand over it. Both courses of hair end in the same four points from 1510 440 on,
  // so the hanging part stays put when one plate follows the other; only the stretch towards the
  // head differs.
  return indoors(
    walls(1920, 740, 990, "#7a5c66"),
    window(110, 70, 480, 620, 3, "afternoon"),
    curtain({ x: 10, y: 30, size: 1.15 }),
    shelf(680, 300, 340),
    wig({ x: 770, y: 300, size: 0.52 }, curls("#d8b060", "#f8e4a8")),
    wig({ x: 920, y: 300, size: 0.52 }, pinned("#2e2630", "#6a5a6a")),
    wig({ x: 350, y: 692, size: 0.5 }, pinned("#a8482a", "#e08a50")),
    gouache(
      form(box(1590, 660, 360, 440), "#6b4430", fill(box(1630, 720, 260, 260), DARK, 0.4)),
      fill(box(1566, 640, 390, 30), "#9a6840"),
    ),
    wig({ x: 1850, y: 642, size: 0.5, flip: true }, curls("#d4ccd0", "#fff")),
    oilLamp({ x: 1745, y: 505, size: 1.05 }),
    dusk(0.6, 0.45),
    lamplight(1745, 505, 480),
    glow(1000, 440, 520, "#ffc878", 0.4),
    madame.far,
    madame.body,
    madame.head,
    chair(seat),
    madame.near,
    gouache(
      tresses(
        isCut
          ? "1372 560 70, 1380 480 84, 1436 408 88, 1510 440 96, 1540 580 124, 1524 720 136, 1540 830 104"
          : "890 540 150, 1040 530 130, 1170 490 116, 1300 450 104, 1420 408 88, 1510 440 96, 1540 580 124, 1524 720 136, 1540 830 104",
        170,
      ),
    ),
    // Only her hand lies over the hair.
    form(box(1400, 380, 160, 110), "none", madame.near),
    della.far,
    della.body,
    della.head,
    della.near,
    fill(blob("856 598!, 863 616, 856 624, 849 616"), "#dff0ff", 0.9),
  )
}

/**
 * The two exports share one scene, so a change to the room or the lamp reaches both plates.
 */
export const sofronie = () => atMadames(false)
export const sofronieCut = () => atMadames(true)

/**
 * The back of the box is painted before its lower half. The ring, 22 in radius around y -22, ends
 * at y 0, within the dark slot from -8 to 8, and so seems to stand in it. The stone overlaps the
 * top of the ring to look set in it.
 */
const ringBox = (at: Placing, stone: string) =>
  place(
    at,
    shadow(0, 50, 90, 18),
    gouache(
      fill(box(-62, -96, 124, 92), "#7c2f3c"),
      fill(box(-50, -84, 100, 74), "#eadcc2"),
      fill(box(-68, -6, 136, 58), "#9c3a44"),
      fill(box(-56, -8, 112, 16), "#3c1a24"),
    ),
    ring(oval(0, -22, 22), BRASS, 7),
    fill(blob("0 -68!, 15 -52!, 0 -38!, -15 -52!"), stone),
  )

/** From inside the shop. The chain follows the scene's `CHAIN`, the card is at (1320, 676), the lamp at (392, 300). */
function atTheJewellers(face: Face): string {
  // Built here but painted late in the list below. Only `face` changes between the plates, while
  // the pose stays as it is.
  const della = whole(DELLA_OUT, {
    at: { x: 1010, y: 400, size: 1.02 },
    face,
    near: { through: limb("-60 62, -170 170, -176 50"), bend: -6 },
    far: { through: limb("56 60, 170 170, 186 50"), bend: 10 },
  })
  // The folds fan out towards the viewer: their tops are 180 apart, their lower ends 230, and each
  // widens from 4 to 70. Dark and light strokes alternate.
  const folds = times(12, i =>
    ink(`${i * 180 - 30} 470 4, ${i * 210 - 200} 800 50, ${i * 230 - 300} 1090 70`, i % 2 ? "#3c1624" : "#9c3a44", 0.5),
  )
  // The brass piping below repeats the three points of the lower edge, 600 790, 1060 812 and 1530
  // 790. Reshape both together.
  const cushion = blob("690 484!, 1040 470, 1400 484!, 1470 630, 1530 790!, 1060 812, 600 790!, 640 630")
  // The street and the shop window come first, then the counter, whose cloth starts at y 470,
  // under the sill. She is painted after `dusk`, so she stays bright, and is cut to the glass
  // between the posts: x 624 is the right side of one post, 624 + 826 = 1450 the left side of the
  // other, and 446 the top of the sill. If the posts or the sill move, that box must follow. The
  // chain and the card come last, undimmed.
  return indoors(
    gouache(fill(box(-20, -20, 1960, 520), DUSK)),
    soft(
      5,
      times(7, i => house({ x: i * 290 - 40, y: 520, size: 1.15 }, [3, 2, 3, 2, 3, 1, 1][i], "#3c4068")),
    ),
    flakes(0, 0, 1920, 460, 130),
    dry(16, ...[330, 1700].map(x => fill(oval(x, 470, 380, 50), SNOW, 0.8))),
    gouache(
      ...[600, 1450].map(x => fill(box(x, -20, 24, 490), DARK)),
      fill(box(-20, 446, 1960, 30), WOOD),
      garland("-10 20, 300 70, 610 20"),
      garland("1460 20, 1700 40, 1930 10"),
    ),
    gouache(form(box(-20, 470, 1960, 630), "#6c2634", dry(18, folds))),
    shadow(1060, 810, 500, 40),
    gouache(
      form(cushion, "#222c54", dry(26, fill(oval(1010, 590, 330, 90), "#3c4c84"))),
      ink("600 790 10, 1060 812 10, 1530 790 10", BRASS),
    ),
    pearls("250 800, 220 850, 260 900, 350 920, 450 900, 500 850, 470 800, 400 780, 320 780, 262 792"),
    ringBox({ x: 1670, y: 650 }, "#7fd0c4"),
    ringBox({ x: 1650, y: 900, size: 1.1 }, "#fff6e4"),
    gouache(holly({ x: 560, y: 660, size: 0.7 })),
    shadow(392, 570, 110, 18),
    oilLamp({ x: 392, y: 300, size: 2 }),
    dusk(0.52, 0.48, "#7a6890"),
    lamplight(392, 300, 440),
    glow(1010, 300, 380, "#ffc878", 0.5),
    form(box(624, 0, 826, 446), "none", della),
    chain(
      "742 520, 790 528, 810 570, 770 610, 742 650, 770 690, 850 705, 930 690, 1000 660, 1040 610, 1000 560, 960 530, 1010 515, 1100 530, 1180 540, 1260 530, 1320 520",
      30,
    ),
    place(
      { x: 1320, y: 676, turn: -2 },
      soft(8, fill(box(-122, -50, 260, 124), "#0c0a18", 0.7)),
      gouache(fill(box(-130, -62, 260, 124), "#f6ead0")),
      ring(box(-120, -52, 240, 104), "#b9863c", 2),
    ),
  )
}

/**
 * Both plates come from one scene with another face, so the chain and the card lie in the same
 * place in each.
 */
export const jeweler = () => atTheJewellers({ eyes: "open", mouth: "laugh", nod: 6 })
export const jewelerPrice = () => atTheJewellers({ eyes: "lowered", mouth: "still", brows: 12, nod: 14 })
