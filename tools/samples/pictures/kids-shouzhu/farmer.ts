// The farmer of Song, in six poses. He faces right; his neck is the origin and his soles lie near y 520.
import { blob, dry, fill, form, ink, oval, type Placing, place, stroke } from "../../paint/brush.ts"
import { type Arm, type Cloth, type Face, figure, type Limb, type Person } from "../../paint/figure.ts"
import { arm, collar, SKIN } from "../kids-elefon/people.ts"
import { painted, stump } from "./paper.ts"
import { held } from "./rabbit.ts"

const HAIR = "#3a2a2c"
/**
 * A cloth is base, shadow and light, in that order: the coat below lays [2] down its left side and
 * [1] down its right.
 */
const INDIGO: Cloth = ["#4a80b4", "#305c88", "#7fb0da"]
const HEMP: Cloth = ["#efd9a8", "#cfae74", "#fff0cc"]
/**
 * The spread comes first, so these three values replace those of `SKIN`.
 */
const TAN = { ...SKIN, skin: "#f3c096", tan: "#d29668", blush: 0.7 }

/**
 * Returns bare marks. The worn hat goes in with the hair, while a hat lying apart from him has to
 * be wrapped in `painted` by the pose.
 */
export const hat = (at: Placing) =>
  place(
    at,
    fill(blob("-186 -40!, -84 -88, 0 -144!, 90 -90, 194 -44!, 90 -14, 0 -6, -90 -12"), "#c9953e"),
    form(
      blob("-180 -46!, -84 -92, 2 -140!, 88 -94, 188 -50!, 88 -24, 0 -16, -88 -22"),
      "#f0c668",
      ...[-120, -70, -24, 24, 72, 124].map(x => ink(`2 -138 2, ${x} -20 6`, "#c9953e", 0.7)),
      dry(9, ink("188 -60 40, 60 -20 40", "#b47e30", 0.6)),
    ),
    ink("-112 -54 7, 0 -70 8, 116 -58 7", "#c9953e"),
  )

const knot = () => fill(oval(-6, -142, 40, 36), HAIR) + ink("-44 -112 14, -4 -104 16, 34 -112 14", "#f2665c")

/**
 * The order in `front` matters: the knot goes under the fringe, which covers its root, and the hat
 * goes on last, over the fringe. Knot and hat exclude each other.
 */
const hair = (hasHat: boolean) => () => ({
  back: fill(oval(-28, -8, 86, 84), HAIR),
  front: [
    hasHat ? "" : knot(),
    form(
      blob(
        "-56 22!, -76 4!, -98 16!, -106 -42, -76 -100, -10 -120, 56 -114, 96 -74, 98 -34!, 66 -54, 20 -62, -26 -56!, -48 -26",
      ),
      HAIR,
      ink("-74 -50 1, -34 -92 8, 30 -98 7, 66 -84 1", "#6a5058", 0.8),
    ),
    ink("18 50 3, 28 55 5!, 40 50 3", HAIR, 0.7),
    hasHat ? hat({ x: 2, y: -26, turn: -3 }) : "",
  ].join(""),
})

/**
 * `mirrored` reaches only the collar; all else is drawn the same whichever way he faces.
 */
const farmer = (hasHat: boolean, mirrored: boolean): Person => ({
  ...TAN,
  brows: HAIR,
  hair: hair(hasHat),
  // The hem hangs to y 300 and beyond, while the legs start near y 270. As `posed` paints the legs
  // first, the coat hides where they begin.
  clothes: () =>
    [
      form(
        blob("-36 -8!, 36 -8!, 92 26, 100 110, 90 190, 112 300!, 0 316, -114 300!, -90 190, -100 110, -94 26"),
        INDIGO[0],
        dry(
          12,
          ink("-92 40 26, -98 190 26, -110 300 30", INDIGO[2], 0.9),
          ink("98 110 40, 90 200 40, 108 300 50", INDIGO[1], 0.8),
        ),
        collar("#f6ead0", mirrored, 200),
      ),
      ink("-90 204 24, 0 216 26, 90 204 24", "#e0b45c"),
      ink("-10 212 12, -22 262 9, -30 290 5", "#e0b45c"),
      ink("2 212 12, 16 256 9, 14 284 5", "#c9953e"),
    ].join(""),
  sleeves: INDIGO,
  arm: 76,
})

/**
 * `through` holds hip, knee and ankle as "x y" pairs with commas between; `turn` tilts the foot
 * about the ankle.
 */
type Leg = { through: string; turn?: number }

/** Trousers rolled up to the calf, and straw sandals. */
function leg({ through, turn = 0 }: Leg): string {
  // "46 270, 52 360, 56 462" becomes [[46, 270], [52, 360], [56, 462]]. The cast checks nothing:
  // with only two points, taking the ankle apart on the next line would throw.
  const points = through.split(",").map(point => point.trim().split(/\s+/).map(Number)) as unknown as Limb
  const [hip, knee, [x, y]] = points
  // Halfway from knee to ankle, where the trousers end: (52, 360) and (56, 462) give (54, 411).
  const calf = [knee[0] + (x - knee[0]) * 0.5, knee[1] + (y - knee[1]) * 0.5]
  // Adds a width to each point, giving "46 270 100,52 360 88,54 411 84" for the same leg.
  const cloth = [hip, knee, calf].map(([px, py], i) => `${px} ${py} ${[100, 88, 84][i]}`).join()
  // Skin and sandal go first, then the trouser leg over the top of the shin, then the rolled edge
  // across its end. The light streak reuses the course of the cloth: the pattern swaps the last
  // number of each point, its width, for 24. That works only while the widths are whole numbers.
  return painted(
    ink(`${knee.join(" ")} 46, ${x} ${y} 40`, TAN.skin),
    place(
      { x, y, turn },
      fill(blob("-26 -14!, 22 -16!, 34 12, 74 24, 86 46!, -32 46!"), TAN.skin),
      ink("-34 50 15, 88 50 15", "#c9953e"),
      ink("-6 10 8, 30 30 8, 60 44 7", "#c9953e"),
    ),
    form(stroke(cloth), HEMP[0], dry(9, ink(cloth.replace(/ \d+(?=,|$)/g, " 24"), HEMP[2], 0.6))),
    ink(`${calf[0] - 40} ${calf[1]} 16, ${calf[0] + 40} ${calf[1] + 2} 16`, HEMP[1]),
  )
}

type Pose = {
  at?: Placing
  face: Face
  near: Arm
  far: Arm
  legs: readonly Leg[]
  /** Under the near arm, and behind everything. */
  before?: string
  /**
   * Moves with `at` but not with `lean`, so a stump or a dropped hat stays level when he bends.
   */
  behind?: string
  /**
   * Degrees for the upper body alone, about the hips; above zero he bends forward, to the right.
   * The legs keep their place.
   */
  lean?: number
  hasHat?: boolean
}

function posed({ at = {}, face, near, far, legs, before = "", behind = "", lean = 0, hasHat = true }: Pose): string {
  // The figure is left at its own origin with no legs, because the layers are still to be
  // reordered and leant, and `leg` draws the legs.
  const layers = figure(farmer(hasHat, at.flip ?? false), { at: {}, face, near, far })
  // Later layers cover earlier ones. `before` lies over body and head but under the near arm,
  // which is how a hand can close round the hoe or the rabbit.
  const upper = [layers.far, layers.body, place({ y: -10, size: 1.42 }, layers.head), before, layers.near]
  // Shifting up by 250, turning, and shifting back makes (0, 250) the pivot. With a lean of 18 the
  // neck goes from (0, 0) to about (77, 12), while the waist stays on the legs.
  return place(at, behind, ...legs.map(leg), place({ y: 250, turn: lean }, place({ y: -250 }, ...upper)))
}

/** A long handle, and a blade that bends back towards him: a straight one would be an axe. */
const hoe = (at: Placing) =>
  place(
    at,
    painted(
      fill(blob("-270 -26!, -216 -24!, -196 40, -168 142!, -214 148!, -250 60"), "#8f9aa3"),
      ink("-252 -12 8, -232 56 10, -204 138 12", "#c3ccd3"),
      ink("-246 0 24, 340 0 22", "#b07b4a"),
      ink("-236 -4 6, 330 -4 6", "#d9a877"),
    ),
  )

/**
 * The ankles stop near y 462 because foot and sandal add about 50 below them, which brings the
 * soles to the common ground line.
 */
const STANDING: Leg[] = [{ through: "46 270, 52 360, 56 462" }, { through: "-46 270, -54 360, -60 462" }]

/**
 * The hoe and the near hand are placed separately and must agree: turned by 34 from (-70, 30), the
 * handle passes x 44 at about y 107, close to the hand at (44, 132).
 */
export const walking = () =>
  posed({
    face: { eyes: "open", mouth: "smile", nod: -4 },
    near: arm("-74 44, -84 172, 44 132", { hand: "closed", bend: -10 }),
    far: arm("66 50, 138 130, 204 96", { hand: "closed" }),
    before: hoe({ x: -70, y: 30, turn: 34 }),
    legs: [
      { through: "40 270, 112 340, 146 456", turn: -8 },
      { through: "-44 270, -70 360, -152 438", turn: 24 },
    ],
  })

export const throwing = () =>
  posed({
    face: { eyes: "laughing", mouth: "laugh", nod: -8, brows: 5 },
    near: arm("-74 40, -186 -20, -250 -140"),
    far: arm("66 50, 176 90, 236 10"),
    lean: -6,
    legs: [{ through: "46 270, 116 350, 146 452" }, { through: "-46 270, -116 350, -160 450", turn: 6 }],
  })

/**
 * Without `hasHat` the knot shows, and the hat is drawn once more as a loose thing beside him.
 */
export const puzzled = () =>
  posed({
    face: { eyes: "wide", mouth: "open", nod: 6, brows: 12 },
    near: arm("-74 40, -240 10, -170 -150", { hand: "closed", bend: 30 }),
    far: arm("66 50, 190 150, 300 80", { hand: "closed" }),
    hasHat: false,
    behind: painted(hat({ x: 380, y: 110, turn: 64 })),
    legs: STANDING,
  })

/**
 * The rabbit lies between the arms: over the far one, whose hand is hidden, and under the near
 * one. Neither foot comes down to the ground line, the front ankle ending at y 396, so he is off
 * the ground.
 */
export const laughing = () =>
  posed({
    face: { eyes: "laughing", mouth: "laugh", nod: -8, brows: 6 },
    near: arm("-74 44, -20 210, 156 180", { hand: "closed" }),
    far: arm("66 50, 180 180, 270 150", { hand: "hidden" }),
    before: held({ x: 262, y: 96, size: 0.95, turn: 10 }),
    legs: [{ through: "44 270, 146 310, 128 396" }, { through: "-44 270, -190 316, -356 286", turn: 76 }],
  })

/** The stump's foot lies at (-130, 590). */
export const seated = () =>
  posed({
    face: { eyes: "open", mouth: "smile", nod: -18 },
    near: arm("-74 44, 20 190, 60 60", { hand: "closed", bend: 10 }),
    far: arm("66 50, 150 170, 196 210", { hand: "closed" }),
    lean: 18,
    behind: place({ x: -130, y: 590 }, stump()),
    legs: [{ through: "50 270, 226 286, 296 516", turn: -6 }, { through: "-10 276, 170 306, 196 530" }],
  })

/** Asleep on the stump, whose foot lies at (-110, 600), with the hat on his back. */
export const sleeping = () =>
  posed({
    hasHat: false,
    face: { eyes: "closed", mouth: "open", nod: 0 },
    near: arm("-74 44, -10 200, 110 220", { hand: "closed" }),
    far: arm("66 50, 110 190, 190 226", { hand: "closed" }),
    lean: 33,
    behind: place({ x: -110, y: 600, size: 1.1 }, stump()) + painted(hat({ x: -80, y: 176, turn: -52, size: 1.3 })),
    legs: [
      { through: "50 270, 256 280, 460 440", turn: -36 },
      { through: "-10 276, 220 306, 410 490", turn: -28 },
    ],
  })

/** He wonders, a hand at his chin. */
export const puzzledAt = (at: Placing) =>
  posed({
    at,
    face: { eyes: "open", mouth: "still", nod: 6, brows: 8 },
    near: arm("-74 44, -60 190, 56 82", { hand: "closed", bend: 10 }),
    far: arm("66 50, 110 170, 30 206", { hand: "closed" }),
    legs: STANDING,
  })
