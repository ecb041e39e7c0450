// The upright plates of the two split screens, 960 by 1720. A panel shows 1080 of that height at a time.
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
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { type Face, figure, limb } from "../../paint/figure.ts"
import { dusk, gouache, indoors, shadow } from "./light.ts"
import { BODICE, CHESTNUT, DELLA, JIM_AT_HOME, OVERCOAT, SHINE, SKIRT, tresses } from "./people.ts"
import { chain, goldWatch, lamplight } from "./props.ts"
import { couch, curtain, frieze, landscape, nightWindow, rug, sconce, walls } from "./room.ts"

/** Seen between y 360 and y 1600. */
function withHisWatch(face: Face): string {
  // Kept in parts because the watch chain must pass over his body and under his near hand.
  const jim = figure(JIM_AT_HOME, {
    at: { x: 350, y: 960, size: 1.5 },
    face,
    near: { through: limb("-74 66, -96 250, 10 292"), hand: "closed" },
    far: { through: limb("70 66, 150 260, 214 206"), bend: -8 },
    legs: [limb("50 340, 56 600, 56 860"), limb("-48 340, -50 600, -50 860")],
  })
  // The wall is painted 768 wide and enlarged 1.3 times, to about 998, which covers the 960 of the
  // plate with some to spare. The watch comes after the dusk and its own glow, so neither dulls
  // it.
  return indoors(
    place({ size: 1.3 }, walls(768, 1060, 1330)),
    frieze(960, 650),
    sconce({ x: 800, y: 790, size: 1.1 }),
    dusk(0.55, 0.55),
    lamplight(800, 790, 480),
    jim.far,
    jim.body,
    jim.head,
    ink("706 1060 11, 620 1090 12, 530 1230 12, 440 1260 12, 340 1226 11", "#5b3624"),
    jim.near,
    glow(730, 1150, 230, "#ffd27a", 0.6),
    goldWatch({ x: 728, y: 1150, size: 0.74, turn: -12 }),
  )
}

/**
 * The same pose twice; only the face differs, so one can replace the other without the watch or
 * hand shifting.
 */
export const watch = () => withHisWatch({ eyes: "lowered", nod: 7 })
export const watchAdmiring = () => withHisWatch({ eyes: "open", mouth: "laugh", brows: 8, nod: -3 })

/**
 * Drawn by hand in plate coordinates, not through the figure helper, so nothing here follows a
 * change to the arms or clothes of the person record except the colours.
 */
function dellaFromBehind(): string {
  // Coordinates are measured from the middle of her back at x 510, so one drawing serves both
  // arms. The flipped arm is streaked with the light tone and the other with the dark one, as if
  // lit from one side.
  const sleeve = (flip: boolean) =>
    place(
      { x: 510, flip },
      ink("206 900 40, 214 950 46, 208 984 26", DELLA.skin),
      ink("202 884 50, 204 896 50", "#fff3de"),
      form(
        blob("70 450, 150 474, 196 560, 226 720, 230 880!, 176 886!, 150 730, 100 620"),
        BODICE[0],
        dry(10, ink("170 490 30, 226 720 24, 230 880 16", flip ? BODICE[2] : BODICE[1])),
      ),
    )
  // Nine folds fan out from the waist: their tops are 20 apart and their hems 65. The fifth falls
  // straight down at x 510, the first runs from 430 to 250.
  const folds = times(9, i =>
    ink(`${430 + i * 20} 820 1, ${330 + i * 45} 1150 10, ${250 + i * 65} 1580 5`, SKIRT[1], 0.7),
  )
  // Thirteen hairs spread from the crown around x 508. Their roots are 3 apart and their ends 19,
  // and the ends stop at 380, 410 or 440 in turn so that they form no hard line.
  const crown = times(13, i =>
    ink(
      `${508 + (i - 6) * 3} 206 1, ${508 + (i - 6) * 15} 270 6, ${508 + (i - 6) * 19} ${380 + (i % 3) * 30} 1`,
      i % 2 ? SHINE : "#522818",
      0.7,
    ),
  )
  // Painted from back to front: skirt, bodice, arms, the turned face, then the hair over them and
  // the bow on top. In the bow, the turns 195 and -15 get the wide leaves; the second needs its
  // own test, because -15 % 180 stays -15 in JavaScript.
  return [
    shadow(510, 1590, 340, 34),
    gouache(
      form(
        blob("410 780!, 610 780!, 700 980, 770 1280, 800 1570!, 510 1604, 220 1570!, 250 1280, 320 980"),
        SKIRT[0],
        dry(16, ink("380 840 40, 280 1200 70, 250 1570 70", SKIRT[2])),
        folds,
      ),
      fill(blob("400 456, 620 456, 650 600, 612 800!, 408 800!, 370 600"), BODICE[0]),
      ink("410 792 30, 610 792 30", "#fbeed8"),
      sleeve(true),
      sleeve(false),
      fill(oval(510, 456, 130, 34), "#fbeed8"),
    ),
    form(
      blob("440 260, 392 310, 384 346, 372 368!, 386 378, 392 412, 420 442, 480 430"),
      DELLA.skin,
      soft(8, fill(oval(408, 388, 20, 15), "#ec7f72", 0.7)),
    ),
    ink("402 340 4, 388 344 4, 374 338 1", "#4a2a24"),
    gouache(
      tresses(
        "512 320 200, 520 470 190, 506 620 240, 526 780 262, 498 940 280, 524 1100 270, 502 1220 236, 508 1310 184",
        230,
      ),
      form(blob("510 200, 596 232, 622 320, 612 420!, 516 380, 424 420!, 408 340, 392 300, 430 226"), CHESTNUT),
      crown,
      place(
        { x: 516, y: 400 },
        ...[195, -15, 110, 75].map(turn =>
          fill(leaf(0, 0, 84, turn, turn % 180 === 15 || turn < 0 ? 46 : 20), "#4f8a90"),
        ),
        fill(oval(0, 0, 15), "#376a74"),
      ),
    ),
  ].join("")
}

/** Her hair runs down the strip from x 300 to x 720, where the scene lets light flow. */
export function hair(): string {
  // The frame painted below it is 18 larger on all four sides, from (42, 312) to (208, 1108), so
  // the glass must be resized with it.
  const glass = form(
    box(60, 330, 130, 760),
    ["#9fb0b0", "#5d7078"],
    ink("40 620 30, 210 440 30", "#fff", 0.25),
    ink("40 700 10, 210 520 10", "#fff", 0.25),
  )
  // She comes after the dusk and the glow, so the room is darkened behind her while her hair keeps
  // its full colour. The rug's centre lies near the shadow at her feet, which is part of her own
  // drawing.
  return indoors(
    walls(960, 1130, 1420),
    frieze(960, 170),
    rug(510, 1600, 560),
    nightWindow(800, -20, 220, 970),
    curtain({ x: 716, y: -20, size: 1.5 }),
    gouache(fill(box(42, 312, 166, 796), "#b9863c"), glass),
    dusk(0.5, 0.45),
    glow(480, 560, 620, "#ffc878", 0.6),
    dellaFromBehind(),
  )
}

/** Her palm at (460, 1120); seen between y 170 and y 1330. */
function holdingOut(face: Face): string {
  // The near hand is enlarged well beyond the figure's scale, as it is held out towards the viewer
  // and has to carry the chain.
  const della = figure(DELLA, {
    at: { x: 744, y: 780, size: 1.55, flip: true },
    face,
    near: { through: limb("-44 62, -20 220, 116 222"), bend: -6, handSize: 1.45 },
    far: { through: limb("50 60, 70 190, 40 230"), hand: "hidden" },
  })
  // Here the chain is painted last, over the open palm, whereas in the watch picture the hand
  // covers it. Its points are plate pixels around (460, 1120), so moving or resizing her means
  // moving them as well.
  return indoors(
    place({ size: 1.3 }, walls(768, 900, 1330)),
    frieze(960, 370),
    sconce({ x: 170, y: 520, size: 1.15 }),
    dusk(0.5, 0.45),
    lamplight(170, 520, 560),
    glow(560, 660, 460, "#ffc878", 0.35),
    della.far,
    della.body,
    della.head,
    della.near,
    chain("492 1106, 460 1096, 434 1114, 462 1130, 494 1132, 502 1170, 488 1216, 458 1236, 430 1210, 424 1160", 19),
  )
}

/**
 * Three expressions over one pose, so hand and chain keep their place as her face changes.
 */
export const short = () => holdingOut({ eyes: "open", mouth: "laugh", brows: 6, nod: -4 })
export const shortPuzzled = () => holdingOut({ eyes: "open", mouth: "still", brows: 14, nod: 2 })
export const shortSurprised = () => holdingOut({ eyes: "wide", mouth: "open", brows: 12, nod: -2 })

/** His overcoat, thrown over the end of the couch; its collar is at the origin. */
const thrownCoat = (at: Placing) =>
  place(
    at,
    gouache(
      ink("-60 0 70, -128 96 74, -150 230 62", OVERCOAT[1]),
      ink("-152 236 66, -154 252 64", OVERCOAT[2]),
      form(
        blob("-110 -20, -50 -76, 40 -84, 130 -40!, 190 120, 210 330!, 120 300, 60 344, -10 300!, -30 170, -96 70"),
        OVERCOAT[0],
        dry(12, ink("-80 -30 30, 30 -66 30, 110 -30 24", OVERCOAT[2], 0.8), ink("170 60 50, 190 330 60", OVERCOAT[1])),
        ink("10 -40 4, 30 140 9, 20 320 4", OVERCOAT[1]),
        ink("70 -50 4, 104 140 9, 110 310 4", OVERCOAT[1]),
      ),
      ink("-70 -44 30, 0 -58 34, 74 -50 24", OVERCOAT[1]),
    ),
  )

/** His empty watch pocket at (480, 900); seen between y 330 and y 1500. */
function resting(face: Face): string {
  // Shared with the pocket lining, so that it tilts and moves with his body.
  const at = { x: 408, y: 742, turn: -26 }
  const jim = figure(JIM_AT_HOME, {
    at,
    face,
    near: { through: limb("-78 66, -190 190, -104 216"), hand: "closed", bend: -30 },
    far: { through: limb("70 50, 200 -50, 70 -110"), hand: "hidden" },
    legs: [limb("50 330, 210 470, 90 730"), limb("-44 340, 60 520, -80 710")],
  })
  // In the figure's units, not plate pixels: the upper edge near (-13, 176), turned by -26 about
  // his placing, lands at roughly (473, 906), close to the pocket position given above.
  const lining = form(
    blob("-42 174!, 16 178!, 18 214, -8 236, -38 216"),
    "#f6ead0",
    ink("-14 180 1, -10 226 4", "#b09c88"),
  )
  // Couch and coat come before the dusk and are toned by it; he is not. The lining lies over his
  // body but under the near arm, so it must stay between those two.
  return indoors(
    walls(960, 980, 1290),
    frieze(960, 520),
    rug(520, 1480, 620),
    landscape({ x: 790, y: 690 }),
    couch({ x: 500, y: 1090, size: 1.35 }),
    thrownCoat({ x: 856, y: 970 }),
    dusk(0.48, 0.45),
    glow(380, 640, 480, "#ffc878", 0.5),
    shadow(760, 1470, 190, 22),
    jim.far,
    jim.body,
    jim.head,
    place(at, gouache(lining)),
    jim.near,
  )
}

/**
 * Only the face changes, so the empty pocket stays put from one picture to the other.
 */
export const couchLaughing = () => resting({ eyes: "laughing", mouth: "laugh", nod: 8, brows: 5 })
export const couchTender = () => resting({ eyes: "open", mouth: "smile", nod: 20, brows: 12 })
