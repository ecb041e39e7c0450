// The fourteen stickers. Their aspects are those that the scenes stand them up with.
import type { Picture } from "../../paint/source.ts"
import { SHEET } from "./body.ts"
import { bear, deer, hedgehog, owl, squirrel } from "./crowd.ts"
import { hare, hay } from "./hare.ts"
import { upright, walking } from "./tortoise.ts"

/**
 * The torso reaches 30 below its own origin, so at y -110 it ends at -80 and the legs bridge the
 * rest down to the ground. The upright hares spread this in first, so a pose can still override
 * either part.
 */
const standing = { body: { y: -110 }, tail: { x: -120, y: -130 } }
/**
 * A paw reaches from 44 left of its point to 96 right of it, so these two cover -108 to 32 and 12
 * to 152. They overlap by 20, and the second is painted over the first.
 */
const onBothFeet = [
  { x: -64, y: 0 },
  { x: 56, y: 0 },
]

/**
 * The aspect is width over height, 2.2685 for the lying hare and 0.5217 for the boasting one. It
 * is written by hand and not measured from the drawing, so a pose that grows wider or taller needs
 * a new one. Ground is y 0 and up is negative. Head, ears, body and feet are placed independently:
 * moving or turning a head leaves its ears behind unless they are changed as well. The two walking
 * poses are opposite steps: the near feet are spread at -230 and 220 in the first and drawn
 * together at -110 and 100 in the second, while the far feet do the reverse.
 */
const POSES: Record<string, [aspect: number, paint: () => string]> = {
  "hare-brag": [
    0.5217,
    () =>
      hare({
        ...standing,
        mood: "proud",
        head: { x: 8, y: -510, turn: -5 },
        ears: [
          { x: -84, y: -596, turn: -27 },
          { x: -4, y: -620, turn: -11 },
        ],
        behind: [
          "-80 -366 54, -216 -296 48, -112 -196 48",
          "80 -366 54, 216 -296 48, 112 -196 48",
          "-56 -120 66, -58 -40 56",
          "60 -120 66, 60 -40 56",
        ],
        before: [],
        feet: onBothFeet,
      }),
  ],
  "hare-run": [
    1.0352,
    () =>
      hare({
        mood: "racing",
        head: { x: 180, y: -440, turn: 8 },
        ears: [
          { x: 80, y: -470, turn: -88 },
          { x: 110, y: -530, turn: -66 },
        ],
        body: { x: -70, y: -160, turn: 42 },
        behind: ["60 -330 50, 180 -250 46, 310 -310 50", "-60 -170 74, 100 -120 62, 270 -76 54"],
        before: ["20 -320 52, -50 -220 46, 50 -170 48", "-100 -150 78, -220 -160 62, -316 -80 54"],
        feet: [
          { x: 270, y: -50, turn: -16 },
          { x: -330, y: -66, turn: 62 },
        ],
        tail: { x: -190, y: -210 },
      }),
  ],
  // It breathes its bubble from 0.31 of the width right of the middle, and 0.7 of the height above the ground.
  "hare-sleep": [
    2.2685,
    () =>
      hare({
        under: hay(),
        mood: "asleep",
        head: { x: 226, y: -212, turn: -6, size: 1.25 },
        ears: [
          { x: 344, y: -276, turn: 92, size: 0.86 },
          { x: 350, y: -160, turn: 102, size: 0.86 },
        ],
        body: { x: -130, y: -140, turn: 82, size: 1.3 },
        behind: ["-210 -130 96, -330 -340 74, -400 -60 62"],
        before: ["-190 -120 96, -300 -360 76, -446 -394 60", "120 -270 60, 10 -190 54, -60 -240 56"],
        feet: [
          { x: -420, y: 0 },
          { x: -458, y: -374, turn: -74 },
        ],
        tail: { x: -170, y: -50 },
      }),
  ],
  "hare-shock": [
    0.6863,
    () =>
      hare({
        ...standing,
        mood: "shocked",
        head: { x: -10, y: -510 },
        ears: [
          { x: -66, y: -610, turn: -22 },
          { x: 66, y: -612, turn: 22 },
        ],
        behind: [
          "-80 -370 52, -210 -390 46, -290 -530 48",
          "80 -370 52, 210 -390 46, 290 -530 48",
          "-56 -120 66, -90 -40 56",
          "60 -120 66, 90 -40 56",
        ],
        before: [],
        feet: [
          { x: -100, y: 0 },
          { x: 86, y: 0 },
        ],
      }),
  ],
  "hare-shy": [
    0.5152,
    () =>
      hare({
        ...standing,
        mood: "shy",
        head: { x: 6, y: -506, turn: 7 },
        ears: [
          { x: -74, y: -600, turn: -24 },
          { x: 66, y: -606, turn: 18, fold: 116 },
        ],
        behind: ["-56 -120 66, -50 -40 56", "60 -120 66, 50 -40 56"],
        before: ["-90 -366 54, -150 -262 48, -18 -196 48", "92 -366 54, 152 -262 48, 26 -192 48"],
        feet: onBothFeet,
      }),
  ],
  "tort-walk1": [
    1.1833,
    () =>
      walking({
        far: ["-150 -120 84, -90 -30 86", "170 -120 84, 110 -30 86"],
        near: ["-190 -120 92, -230 -36 94", "130 -120 92, 220 -36 94"],
        neck: "170 -200 96, 260 -300 90, 284 -430 86",
        head: { x: 284, y: -500, turn: -4 },
        lean: -3,
      }),
  ],
  "tort-walk2": [
    1.2413,
    () =>
      walking({
        far: ["-170 -120 84, -240 -30 86", "150 -120 84, 240 -30 86"],
        near: ["-170 -120 92, -110 -36 94", "160 -120 92, 100 -36 94"],
        neck: "170 -190 96, 266 -280 90, 296 -400 86",
        head: { x: 300, y: -474, turn: 3 },
        lean: 1,
      }),
  ],
  "tort-wave": [
    0.8358,
    () =>
      upright({
        arms: ["-140 -360 70, -240 -410 66, -286 -550 70", "140 -350 70, 216 -270 66, 196 -180 66"],
        head: { y: -556, flip: true },
      }),
  ],
  "tort-medal": [
    0.932,
    () =>
      upright({
        medal: true,
        arms: ["-140 -360 70, -236 -420 66, -286 -560 70", "140 -360 70, 236 -420 66, 286 -560 70"],
        head: { y: -566, flip: true },
      }),
  ],
  owl: [0.7215, owl],
  squirrel: [0.9484, squirrel],
  deer: [0.8097, deer],
  bear: [0.6573, bear],
  hedgehog: [0.8148, hedgehog],
}

/**
 * Hardly wider than they are shown. A browser keeps reduced copies of large pictures and draws from whichever it has, so
 * that a frame would depend a little on those drawn before it.
 */
const WIDTHS: Record<string, number> = {
  "hare-brag": 312,
  "hare-shy": 336,
  "hare-sleep": 520,
  "tort-wave": 375,
  squirrel: 224,
  deer: 224,
  bear: 200,
  hedgehog: 160,
}

/**
 * Turns each entry of POSES into a picture under the same name. The paint functions are only
 * passed on here, so building the table draws nothing. A name that WIDTHS lacks gets 412, as the
 * running hare and the owl do; since its keys are plain strings, a misspelt one there is not
 * reported and simply leaves that sticker at 412. Height follows from the aspect: hare-brag at 312
 * wide is about 598 high, and tort-walk1 at 412 is about 348. A new sticker therefore needs an
 * entry in POSES, and one in WIDTHS only if 412 does not suit it.
 */
export const stickers: Record<string, Picture> = Object.fromEntries(
  Object.entries(POSES).map(([name, [aspect, paint]]) => [
    name,
    { size: SHEET, aspect, width: WIDTHS[name] ?? 412, paint },
  ]),
)
