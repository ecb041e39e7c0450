// Those whom the tadpoles ask, all facing left, and their mother, who looks at us.
import { blob, dry, fill, form, ink, leaf, oval, place, soft, times } from "../../paint/brush.ts"
import type { Picture } from "../../paint/source.ts"
import { eye, paint, smile, sticker } from "./sticker.ts"

const blush = (x: number, y: number, r: number) => soft(8, fill(oval(x, y, r, r * 0.7), "#f2806c", 0.75))

/** Folded against the body, its tips towards the tail. */
function wing(x: number, y: number, size: number, [dark, light]: readonly string[]): string {
  // The root is at (0, 0) and the tips reach 470 to the right, which is towards the tail because
  // the birds face left. At size 0.6 the wing is 282 long. The palette must hold two colours, the
  // dark one first.
  const shape = blob("0 0, 90 -64, 230 -62, 350 -30, 470 0!, 400 30, 420 62!, 330 70, 336 104!, 210 112, 70 90")
  const quills = [
    ink("190 44 2, 280 46 7, 400 32 2", dark),
    ink("130 76 2, 220 88 7, 330 72 2", dark),
    ink("210 2 2, 310 4 7, 430 2 2", dark),
  ]
  const shade = dry(10, ink("40 110 50, 210 120 50, 420 60 30", dark, 0.7))
  return place({ x, y, size }, paint(form(shape, light, shade, ...quills)))
}

function duck(): string {
  const [coat, dark, light] = ["#c98f57", "#93602f", "#ecc38c"]
  const body = form(
    blob("-300 -20, -180 -40, 20 -70, 220 -70, 380 -170!, 470 -120, 440 40, 320 190, 80 250, -180 230, -330 130"),
    coat,
    dry(16, ink("-320 170 90, 0 260 100, 360 150 60", dark, 0.65)),
    dry(14, ink("-250 20 40, -60 -20 50, 200 -40 30", light, 0.8)),
  )
  const skull = form(
    blob("-270 -306, -170 -270, -130 -180, -160 -90, -190 20, -330 30, -356 -70, -392 -140, -380 -240"),
    coat,
    dry(12, ink("-150 -120 50, -200 20 60", dark, 0.5)),
    dry(11, ink("-340 -250 24, -260 -290 34, -200 -260 20", light, 0.85)),
  )
  // The wing goes over the body and under the head, so the head's outline hides its root. The bill
  // follows the head because its base overlaps it, and the white ring is laid over the foot of the
  // neck.
  return [
    paint(body),
    wing(-90, 70, 0.92, [dark, "#dda669"]),
    paint(skull),
    paint(
      fill(blob("-370 -190!, -450 -176, -500 -134, -450 -122, -372 -128!"), "#f6a63a"),
      fill(blob("-372 -138!, -450 -130, -478 -112, -430 -96, -366 -104!"), "#e08a2a"),
    ),
    ink("-160 -20 10, -240 14 15, -336 10 8", "#fff4dd", 0.95),
    eye({ x: -290, y: -204, r: 36, look: [-0.12, 0.05] }),
    ink("-318 -250 3, -292 -260 7, -264 -252 3", dark),
    blush(-306, -132, 28),
  ].join("")
}

function duckling(): string {
  const [coat, dark, light] = ["#ffd24d", "#e2a325", "#fff0a8"]
  const body = form(
    blob("-120 20, 60 -10, 220 -10, 330 -90!, 366 20, 320 190, 160 300, -80 306, -220 220, -230 90"),
    coat,
    dry(16, ink("-220 240 90, 60 310 90, 300 190 60", dark, 0.6)),
  )
  const skull = form(
    blob("-110 -330, 20 -300, 90 -190, 60 -60, -60 10, -200 10, -300 -80, -306 -200, -230 -300"),
    coat,
    dry(13, ink("60 -140 60, -40 0 60, -200 10 30", dark, 0.45)),
    dry(12, ink("-250 -250 26, -130 -316 40, -20 -280 20", light, 0.95)),
  )
  // The two tufts of down start at y -316, inside the head, and are painted before it, so just
  // their tips show. The first, 70 long at -110 degrees, ends near (-134, -382), above the crown
  // at -330.
  return [
    paint(body),
    wing(0, 120, 0.6, [dark, "#ffe08a"]),
    paint(fill(leaf(-110, -316, 70, -110, 22, 0.2), coat), fill(leaf(-90, -316, 64, -70, 22, 0.2), coat), skull),
    paint(fill(blob("-290 -150!, -370 -136, -404 -104, -350 -84, -286 -90!"), "#f08a34")),
    eye({ x: -190, y: -170, r: 42, look: [-0.12, 0.05] }),
    blush(-176, -92, 34),
  ].join("")
}

function fish(): string {
  const [coat, dark, light] = ["#f58b45", "#cf5a2a", "#ffd08a"]
  const scales = times(24, i => {
    const [column, row] = [i % 6, Math.floor(i / 6)]
    // Four rows of six scales, with the odd rows pushed by 32, half a step, so that they
    // interlock. For i = 7, column 1 of row 1, the scale stands at (26, -48).
    const [x, y] = [-70 + column * 64 + (row % 2) * 32, -110 + row * 62]
    return ink(`${x} ${y - 24} 2, ${x + 24} ${y} 7, ${x} ${y + 24} 2`, dark, 0.5)
  })
  const body = form(
    blob("-440 10, -380 -110, -230 -206, -20 -226, 180 -150, 310 -40, 320 50, 180 160, -20 226, -240 206, -390 110"),
    coat,
    dry(16, ink("-380 150 90, -40 240 100, 260 120 40", dark, 0.6)),
    dry(14, ink("-330 -130 30, -120 -200 50, 120 -150 26", light, 0.9)),
    scales,
  )
  // Each feather is x, y, length, turn and width, and all five are needed. A lighter leaf from the
  // same root lies on the dark one, with 0.86 of the length and 0.6 of the width: 220 by 110 gets
  // an inner leaf of about 189 by 66, and the rest stays as a dark rim.
  const fin = (...feathers: number[][]) =>
    feathers
      .map(
        ([x, y, length, turn, width]) =>
          fill(leaf(x, y, length, turn, width, 0.06), dark) +
          fill(leaf(x, y, length * 0.86, turn, width * 0.6, 0.06), "#ffab5e"),
      )
      .join("")
  // Tail, back and belly fins come before the body, which hides their roots: the tail starts at
  // 280 while the body reaches 320. The side fin comes after, since it lies on the flank.
  return [
    paint(fin([280, 0, 220, -48, 110], [280, 10, 230, 46, 110], [280, 4, 170, 0, 80])),
    paint(
      fin([-110, -190, 190, -22, 90], [-20, -186, 170, -16, 90], [60, -160, 150, -10, 80], [-60, 190, 130, 32, 70]),
    ),
    paint(body),
    paint(fin([-130, 60, 190, 32, 90])),
    ink("-196 -150 3, -150 -40 10, -176 120 3", dark, 0.7),
    eye({ x: -292, y: -40, r: 62, look: [-0.12, 0.1] }),
    blush(-276, 66, 40),
    ink("-428 44 4, -390 70 11, -346 66 4", "#8a3318"),
  ].join("")
}

function turtle(): string {
  const [coat, dark, light] = ["#8fb878", "#5b8450", "#cfe3a8"]
  // The shadow stroke has fixed coordinates at y 230, between x -400 and 300, and does not move
  // with the outline that is passed in.
  const flipper = (text: string) => form(blob(text), coat, dry(11, ink("-400 230 60, 300 230 70", dark, 0.6)))
  // The plates are hexagons from a middle and a radius, a little taller above than below. For
  // [110, -60, 90] the corners run from x 20 to 200 and from y -132 to 3.
  const shell = form(
    blob("-210 110, -180 -40, -60 -160, 110 -206, 280 -150, 380 -20, 420 100!, 250 146, 60 156, -110 146"),
    "#a8773f",
    dry(16, ink("-200 140 80, 100 170 80, 400 110 60", "#6d4a25", 0.7)),
    dry(14, ink("-110 -90 30, 60 -180 46, 230 -140 26", "#e0b877", 0.9)),
    ...[
      [-70, -10, 74],
      [110, -60, 90],
      [280, 0, 70],
      [10, 110, 60],
      [200, 112, 66],
    ].map(([x, y, r]) =>
      fill(
        blob(
          `${x - r} ${y}!, ${x - r / 2} ${y - r * 0.8}!, ${x + r / 2} ${y - r * 0.8}!, ${x + r} ${y}!, ${x + r / 2} ${y + r * 0.7}!, ${x - r / 2} ${y + r * 0.7}!`,
        ),
        "#7f9a4a",
        0.85,
      ),
    ),
  )
  // Two flippers and the pale belly lie under the shell, whose lower edge leaves a strip of belly
  // free. The other two flippers and then the head go on top, so the neck covers the front rim of
  // the shell.
  return [
    paint(
      flipper("300 90, 420 90, 520 150, 500 206, 400 190, 300 150"),
      flipper("-60 110, 20 130, 0 220, -70 260, -130 226, -120 150"),
    ),
    paint(fill(blob("-200 96, 60 140, 410 92!, 330 176, 100 200, -120 180"), "#f4e6b4")),
    paint(shell),
    paint(
      flipper("-150 100, -60 130, -110 200, -230 262, -310 250, -250 170"),
      flipper("190 120, 290 120, 330 200, 290 254, 210 236"),
    ),
    paint(
      form(
        blob("-190 50, -190 -60, -270 -130, -390 -150, -500 -100, -526 0, -470 76, -340 96, -220 110"),
        coat,
        dry(13, ink("-480 80 60, -300 110 60", dark, 0.55)),
        dry(11, ink("-470 -90 22, -390 -130 36, -290 -110 18", light, 0.9)),
      ),
    ),
    eye({ x: -404, y: -50, r: 44, look: [-0.12, 0.05] }),
    ink("-436 -108 3, -400 -116 8, -366 -104 3", dark),
    smile(-452, 36, 92, 9, "#3d5c34"),
    blush(-376, 30, 30),
  ].join("")
}

function goose(): string {
  const [coat, dark] = ["#fffdf6", "#b9c3d8"]
  const body = form(
    blob("-180 60, 20 -20, 240 -30, 420 -130!, 460 -40, 420 120, 300 240, 60 290, -170 260, -270 160"),
    coat,
    dry(18, ink("-260 220 90, 60 310 100, 400 160 70", dark, 0.8)),
  )
  const neck = form(
    blob(
      "-300 -400, -210 -380, -160 -300, -170 -200, -160 -60, -90 80, -160 200, -280 170, -290 20, -290 -180, -360 -270, -364 -350",
    ),
    coat,
    dry(14, ink("-176 -260 30, -190 -60 40, -120 120 60", dark, 0.75)),
  )
  // The leg starts at y 240, above the lower edge of the body. Both feet must therefore be painted
  // before the body, so that it hides their upper ends.
  const foot = (x: number) =>
    paint(
      ink(`${x} 240 30, ${x + 4} 310 22`, "#f08a34"),
      fill(
        blob(`${x + 10} 290!, ${x - 70} 350!, ${x - 30} 344!, ${x + 4} 360!, ${x + 30} 342!, ${x + 60} 350!`),
        "#f08a34",
      ),
    )
  // The coat is nearly white, so the eye gets a bluish white of its own to stand apart from it.
  return [
    foot(0),
    foot(170),
    paint(body),
    wing(-60, 90, 0.95, ["#b9c3d8", "#f6f7f8"]),
    paint(neck),
    paint(
      fill(blob("-350 -330!, -430 -318, -490 -276, -430 -262, -352 -268!"), "#f6a03a"),
      fill(blob("-352 -276!, -420 -268, -450 -240, -400 -232, -344 -246!"), "#dd7f28"),
      fill(oval(-346, -352, 30, 26), "#f6a03a"),
    ),
    eye({ x: -278, y: -322, r: 32, look: [-0.12, 0.05], white: "#f2f6ff" }),
    blush(-270, -260, 28),
  ].join("")
}

/** Eyes at 12 % of her height, mouth at 34 %, belly at 64 %, legs at 80 %. */
function frogmom(): string {
  const [coat, dark, light] = ["#8cc043", "#568524", "#d5ec8a"]
  // Drawn once for the right side and mirrored for a negative side. Her middle therefore has to
  // stay at x = 0, or the two halves no longer meet the torso evenly.
  const thigh = (side: number) =>
    place(
      { flip: side < 0 },
      form(
        blob("120 90, 260 40, 420 110, 482 250, 440 390, 290 420, 150 380"),
        coat,
        dry(15, ink("440 220 60, 380 400 80, 200 420 60", dark, 0.6)),
        dry(12, ink("230 90 24, 340 110 34", light, 0.8)),
      ),
      ...[424, 452, 416].map((x, i) => ink(`290 ${400 + i * 8} 40, ${x} ${372 + i * 34} 28`, "#79ad38")),
    )
  // A dark stroke lies under a narrower one in the coat colour, 74 against 56 at the shoulder, and
  // what sticks out serves as the outline. The four fingers end at y 428, 436, 436 and 428, so the
  // middle ones reach lowest.
  const arm = (side: number) =>
    place(
      { flip: side < 0 },
      ink("130 120 74, 150 260 58, 110 390 46", dark),
      ink("130 120 56, 148 260 42, 110 390 32", coat),
      times(4, i => ink(`110 396 30, ${56 + i * 38} ${440 - Math.abs(i - 1.5) * 8} 26`, coat)),
    )
  const torso = form(
    blob("0 -60, 200 -20, 270 150, 240 330, 110 420, -110 420, -240 330, -270 150, -200 -20"),
    coat,
    dry(15, ink("-250 260 70, 0 430 60, 250 260 70", dark, 0.45)),
    fill(oval(0, 190, 176, 210), "#fffbe8"),
    soft(16, fill(oval(0, 370, 150, 50), "#d9dcb0", 0.8)),
  )
  const skull = form(
    blob("0 -330, 180 -340, 320 -240, 350 -120, 260 0, 90 44, -90 44, -260 0, -350 -120, -320 -240, -180 -340"),
    coat,
    dry(14, ink("-330 -60 60, 0 60 60, 330 -60 60", dark, 0.45)),
    dry(12, ink("-90 -300 24, 0 -306 34, 90 -300 24", light, 0.8)),
    soft(10, fill(oval(-262, -110, 50, 34), "#f2806c", 0.8), fill(oval(262, -110, 50, 34), "#f2806c", 0.8)),
  )
  // These are the bulges around the eyes. They are 116 by 108 in half size against an eye radius
  // of 82, so a rim of skin remains around each eye.
  const lids = [-190, 190].map(
    x => fill(oval(x, -340, 116, 108), coat) + ink(`${x - 80} -392 3, ${x} -440 12, ${x + 80} -392 3`, light, 0.7),
  )
  // The bulges precede the skull, which covers their lower halves and joins them to the head. The
  // eyes follow the skull, as it would otherwise cut into them. The lip line comes after the mouth
  // to cover its upper edge.
  return [
    paint(thigh(-1), thigh(1)),
    paint(torso),
    paint(arm(-1), arm(1)),
    paint(...lids, skull),
    eye({ x: -190, y: -342, r: 82, look: [-0.05, 0.12] }),
    eye({ x: 190, y: -342, r: 82, look: [-0.05, 0.12] }),
    form(
      blob("-210 -150!, -90 -104, 90 -104, 210 -150!, 130 -40, 0 -8, -130 -40"),
      "#a8443c",
      fill(oval(0, -20, 90, 44), "#f48c7c"),
    ),
    ink("-236 -166 4, -208 -148 14, -90 -104 14, 90 -104 14, 208 -148 14, 236 -166 4", "#4b7020"),
    fill(oval(-26, -206, 7), dark),
    fill(oval(26, -206, 7), dark),
  ].join("")
}

/**
 * Each function is passed without being called. The keys become picture names in the file that
 * spreads this record, where a key equal to an earlier one would replace that picture. For frogmom
 * the width has to stand after the spread, so that it wins over one that sticker may set.
 */
export const animals: Record<string, Picture> = {
  duck: sticker(1.7331, duck),
  duckling: sticker(1.1097, duckling),
  fish: sticker(1.6384, fish),
  turtle: sticker(2.197, turtle),
  goose: sticker(1.234, goose),
  frogmom: { ...sticker(1.0495, frogmom), width: 560 },
}
