// The seven stickers. The scene stands each on the middle of its lower edge, so a pose reaches as far left as right;
// where the beak or the wings must meet the bottle, the note says where that is.
import { blob, fill, form, ink, oval, place, soft, wash } from "../../paint/brush.ts"
import type { Picture } from "../../paint/source.ts"
import { arm, crow, FAR, foldedWing, fringe, leg, type Pose, SHEET, spreadWing } from "./crow.ts"

/**
 * Both legs move with x while their feet stay at y -32, close above the lower edge at y 0. Choose
 * x to suit the body: the drinking crow leans forward, and -100 puts its feet at -138 and -43.
 */
const standing = (x = 0) =>
  leg(`${x - 40} -160 24, ${x - 50} -90 18`, { x: x - 38, y: -32 }) +
  leg(`${x + 55} -160 24, ${x + 45} -90 18`, { x: x + 57, y: -32 })

/**
 * At turn 0 the point is on top. The poses turn their drops between -140 and -185 degrees, which
 * brings the point to the lower side, as on water splashing up.
 */
const drop = (x: number, y: number, turn: number, size = 1) =>
  place(
    { x, y, turn, size },
    form(blob("0 -42!, 22 4, 16 26, 0 32, -16 26, -22 4"), "#6cc3f2", ink("-9 2 5, -8 16 7", "#fff", 0.8)),
  )

/**
 * The position counts from the head that holds the stone, not from the crow's feet; there, a y of
 * 92 would be below the ground. The dark oval shades the underside and the pale one is the shine.
 */
const pebble = (x: number, y: number) =>
  wash(
    { waver: 3, thin: 0.3 },
    form(
      oval(x, y, 72, 60),
      "#a8a4a2",
      soft(10, fill(oval(x - 6, y + 52, 80, 34), "#6e6b70"), fill(oval(x + 22, y - 18, 30, 16), "#eeeae4")),
    ),
  )

/**
 * Coordinates start at the middle of the lower edge, and y is negative going up. Each aspect is
 * width over height, written by hand and not worked out from the pose, so a wing or tail that
 * reaches further needs a new number. The poses are functions, so nothing is drawn when the module
 * loads. Within a string of joined parts the later ones lie on top: the pushing arm covers the
 * roots of its fringe.
 */
const POSES: Record<string, [aspect: number, pose: () => Pose]> = {
  "crow-stand": [
    0.8222,
    () => ({
      body: { x: 0, y: -320 },
      head: { x: 42, y: -625 },
      tail: { x: -100, y: -250, turn: 150, size: 0.88 },
      legs: standing(),
      before: foldedWing({ x: 0, y: -410 }),
    }),
  ],
  "crow-think": [
    0.8208,
    () => ({
      body: { x: 0, y: -320 },
      head: { x: 36, y: -630, turn: -16, eye: [8, -16], brow: -16, gape: 0 },
      tail: { x: -100, y: -250, turn: 150, size: 0.88 },
      legs: standing(),
      before: arm("-50 -390 130, 30 -290 116, 150 -340 84, 186 -430 62", { x: 184, y: -420, turn: -84, size: 0.95 }),
    }),
  ],
  "crow-fly": [
    1.0588,
    () => ({
      behind: spreadWing({ x: 30, y: -440, turn: -2, size: 0.98 }, FAR),
      body: { x: -10, y: -300, turn: 48 },
      head: { x: 195, y: -510, turn: -4, gape: 14, eye: [14, 0], brow: -6 },
      tail: { x: -150, y: -310, turn: 166, size: 1.14 },
      legs:
        leg("-60 -150 24, -96 -104 18", { x: -140, y: -84, turn: 84 }) +
        leg("30 -150 24, 0 -100 18", { x: -40, y: -76, turn: 78 }),
      before: spreadWing({ x: -20, y: -350, turn: -34, size: 1.12 }),
    }),
  ],
  // The mouth of the bottle is at (490, -320).
  "crow-reach": [
    1.5031,
    () => ({
      behind: spreadWing({ x: 130, y: -410, turn: -20, size: 0.8 }, FAR),
      body: { x: -40, y: -350, turn: 72 },
      neck: "90 -390 270, 240 -470 200, 390 -480 220",
      head: { x: 432, y: -440, turn: 63, size: 0.94, eye: [16, 6], brow: -20, gape: 9 },
      tail: { x: -170, y: -360, turn: 180, size: 1.38 },
      legs:
        leg("-90 -200 24, -130 -120 18", { x: -150, y: -34, turn: 6 }) +
        leg("10 -200 24, -24 -110 18", { x: -30, y: -32 }),
      before:
        foldedWing({ x: 40, y: -420, turn: 38, size: 1.15 }) + drop(300, -700, -160, 0.9) + drop(400, -745, -185, 0.75),
    }),
  ],
  // The neck of the bottle is at the right edge, from y -230 to -350.
  "crow-push": [
    1.3458,
    () => ({
      behind: arm("120 -370 120, 300 -330 84, 450 -330 62", { x: 450, y: -330, turn: -66, size: 0.9 }, FAR),
      body: { x: 10, y: -320, turn: 44 },
      head: { x: 190, y: -570, turn: -4, eye: "squeezed", brow: 24, gape: 0 },
      tail: { x: -130, y: -340, turn: 190, size: 1.32 },
      legs: leg("-40 -170 24, -60 -96 18", { x: -100, y: -28 }) + leg("70 -170 24, 106 -110 18", { x: 66, y: -40 }),
      before:
        fringe([
          [90, -310],
          [150, -272],
          [215, -246],
          [280, -232],
          [345, -226],
          [405, -226],
        ]) + arm("30 -370 140, 160 -280 112, 330 -236 80, 460 -236 64", { x: 458, y: -240, turn: -62, size: 0.95 }),
    }),
  ],
  "crow-carry": [
    1.2101,
    () => ({
      body: { x: -20, y: -310, turn: 26 },
      head: { x: 150, y: -590, turn: -8, gape: 30, eye: [16, 6], brow: 8, held: pebble(278, 92) },
      tail: { x: -150, y: -290, turn: 172, size: 1.14 },
      legs: standing(-20),
      before: spreadWing({ x: -20, y: -350, turn: -66, size: 0.84 }),
    }),
  ],
  // The water is at (465, -220).
  "crow-drink": [
    1.6667,
    () => ({
      body: { x: -70, y: -340, turn: 66 },
      neck: "60 -390 270, 190 -450 200, 340 -460 220",
      head: { x: 366, y: -455, turn: 57, size: 0.94, eye: "blissful", brow: -8, gape: 10 },
      tail: { x: -200, y: -380, turn: 194, size: 1.28 },
      legs: standing(-100),
      before:
        spreadWing({ x: -50, y: -375, turn: -42, size: 0.9 }) +
        drop(574, -330, -140, 0.7) +
        drop(580, -420, -160, 0.55),
    }),
  ],
}

/**
 * Turns each entry into a picture under the same name. Poses taller than wide get 480 pixels and
 * the others 720, so crow-stand at 0.8222 is about 584 high and crow-drink at 1.6667 is 432.
 */
export const stickers: Record<string, Picture> = Object.fromEntries(
  Object.entries(POSES).map(([name, [aspect, pose]]) => {
    // The camera comes close to the thinking face.
    const width = name === "crow-think" ? 800 : aspect < 1 ? 480 : 720
    // All poses share one sheet size, so the crow keeps its proportions from one sticker to the
    // next. The pose is built anew whenever paint is called.
    return [name, { size: SHEET, aspect, width, paint: () => crow(pose()) }]
  }),
)
