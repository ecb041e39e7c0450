// The boy, the chancellor and his officials, each written once.
import { blob, dry, fill, form, ink, oval, type Placing, place, stroke } from "../../paint/brush.ts"
import { type Arm, type Cloth, type Face, figure, type Limb, type Person } from "../../paint/figure.ts"
import { GOLD, gouache, LINE, outlined, RED } from "./manner.ts"

const HAIR = "#3b2b30"
const SHINE = "#6a5058"
export const SKIN = { skin: "#f9d2ae", tan: "#e2a680", lips: "#c2574c", blush: 0.6, brows: HAIR }

/** The collar's upper layer runs to the wearer's right, also in a mirrored figure. */
export const collar = (trim: string, mirrored: boolean, waist: number) =>
  place(
    { flip: mirrored },
    fill(blob("-30 -22!, 34 -22!, 8 66!"), "#fffaf0"),
    ink(`-40 -16 26, 6 ${waist * 0.42} 26`, trim),
    ink(`44 -18 28, -8 ${waist * 0.44} 28, -66 ${waist} 28`, trim),
  )

/**
 * Coordinates start at the neck, and the shoes reach about y 900. The shoes come first so that the
 * robe covers their tops, and the sash comes last so that it hides the collar's end at the waist,
 * y 262. Only the collar depends on mirrored.
 */
function gown([colour, shadow, light]: Cloth, trim: string, mirrored: boolean): string {
  const shoes = [-74, 74].map(x =>
    fill(blob(`${x - 56} 900!, ${x - 50} 850, ${x + 20} 846, ${x + 78} 862, ${x + 70} 902!`), HAIR),
  )
  const robe = form(
    blob(
      "-40 -14!, 42 -10!, 106 30, 126 150, 108 262, 160 480, 200 700, 212 868!, 0 884, -216 868!, -200 700, -160 470, -108 262, -126 150, -114 30",
    ),
    colour,
    dry(
      15,
      ink("-106 60 34, -110 262 34, -180 860 60", light, 0.8),
      ink("120 130 50, 104 262 50, 196 860 110", shadow, 0.8),
    ),
    ink("-30 300 3, -46 560 10, -76 868 5", shadow, 0.6),
    ink("48 300 3, 66 560 10, 92 868 5", shadow, 0.6),
    ink("-216 858 34, 0 874 34, 212 858 34", trim),
    collar(trim, mirrored, 262),
  )
  const sash = [
    ink("-106 266 38, 0 280 40, 106 266 38", trim),
    fill(blob("-18 270!, 22 270!, 34 480!, -26 486!"), trim),
    ink("-20 452 8, 32 448 8", GOLD),
    fill(oval(2, 278, 21), GOLD),
  ]
  return [...shoes, robe, ...sash].join("")
}

const beards = {
  none: "",
  short: [
    ink("28 53 4, 8 60 10, -10 76 2", HAIR),
    ink("32 53 4, 50 58 9, 64 72 2", HAIR),
    fill(blob("8 84!, 30 78, 52 84!, 46 118, 30 152!, 14 118"), HAIR),
  ].join(""),
  white: [
    ink("28 53 4, 6 62 12, -14 92 2", "#f2efe8"),
    ink("32 53 4, 52 60 11, 68 86 2", "#f2efe8"),
    fill(blob("-16 74!, 30 80, 66 70!, 62 140, 34 216!, 4 150"), "#f2efe8"),
  ].join(""),
}

/** A gauze cap over hair that is tied up. */
const capped = (cap: string, badge: string, beard: keyof typeof beards) => () => {
  // Hair turns grey only with the white beard. dressed makes the same test for the brows, so a
  // further beard colour has to be handled in both places.
  const grey = beard === "white" ? "#d9d4cc" : HAIR
  return {
    back: fill(oval(-32, -6, 76, 74), grey),
    front: [
      fill(blob("-60 -60!, -92 -40, -88 26!, -72 30!, -64 -8, -40 -46!"), grey),
      fill(blob("-96 -48!, -90 -112, -60 -150!, -14 -176, 46 -166, 74 -132!, 92 -92, 90 -56!, 0 -74"), cap),
      ink("-96 -52 20, 0 -78 20, 92 -58 20", badge),
      fill(oval(42, -72, 15), GOLD),
      ink("-44 -140 2, 0 -158 8, 40 -150 2", "#8a7484", 0.8),
      beards[beard],
    ].join(""),
  }
}

type Dress = { cloth: Cloth; trim: string; cap?: string; badge?: string; beard?: keyof typeof beards }

/**
 * Takes the outfit first and the mirroring later, because only grown knows whether the figure is
 * flipped and the collar must be turned back. badge falls back to trim, so trim has to stay before
 * it in the parameter list. brows comes after the spread of SKIN to override its value.
 */
const dressed =
  ({ cloth, trim, cap = "#33283a", badge = trim, beard = "none" }: Dress) =>
  (mirrored: boolean): Person => ({
    ...SKIN,
    brows: beard === "white" ? "#cfcac0" : HAIR,
    hair: capped(cap, badge, beard),
    clothes: () => gown(cloth, trim, mirrored),
    sleeves: cloth,
    arm: 84,
  })

export const CHANCELLOR = dressed({
  cloth: ["#b23a3c", "#7c2530", "#d8685a"],
  trim: "#3a2a38",
  badge: GOLD,
  beard: "short",
})
export const OFFICIALS = [
  dressed({ cloth: ["#5f9a8c", "#3f7068", "#8cc0ae"], trim: "#f2d9a0", beard: "white" }),
  dressed({ cloth: ["#8a76b4", "#62528c", "#b3a2d6"], trim: "#f2d9a0" }),
  dressed({ cloth: ["#c98a4a", "#96602c", "#e6b478"], trim: "#5b3a54", beard: "short" }),
  dressed({ cloth: ["#5b88b8", "#3f6390", "#8bb2d8"], trim: "#f2d9a0", beard: "short" }),
  dressed({ cloth: ["#a8707c", "#7a4a58", "#cf9ca4"], trim: "#f6e6c0" }),
]

export type Pose = { at: Placing; face?: Face; near: Arm; far: Arm; headSize?: number }

/** The wide end of a sleeve, on the side that hangs down. */
function drape({ through }: Arm, [colour, shadow]: Cloth, trim: string): string {
  // The cloth hangs from the forearm, between the second and third points of the arm. If those
  // coincide, the fallback length of 1 gives a zero direction and the sleeve shrinks to a point
  // instead of filling the path with NaN.
  const [, [ex, ey], [wx, wy]] = through
  const length = Math.hypot(wx - ex, wy - ey) || 1
  const [dx, dy] = [(wx - ex) / length, (wy - ey) / length]
  // Picks the perpendicular that points down the page; for a nearly upright forearm it picks the
  // one to the right. A forearm from 0 0 to 60 80 has direction 0.6, 0.8 and gets side 1, so the
  // cloth drops along -0.8, 0.6.
  const side = dx > 0.25 || (dx > -0.25 && dy < 0) ? 1 : -1
  const [nx, ny] = [-dy * side, dx * side]
  const at = (x: number, y: number, k: number) => `${x + nx * k} ${y + ny * k}`
  const hem = `${at(wx, wy, -24)} 14, ${at(wx, wy, 118)} 16`
  return gouache(
    form(
      blob(
        `${at(ex, ey, -20)}!, ${at(wx, wy, -26)}!, ${at(wx, wy, 126)}!, ${at(ex + dx * 30, ey + dy * 30, 76)}, ${at(ex, ey, 24)}!`,
      ),
      colour,
      dry(10, ink(`${at(ex, ey, 60)} 40, ${at(wx, wy, 100)} 50`, shadow, 0.7)),
    ),
    ink(hem, trim),
  )
}

/**
 * The figure is built at the origin and placed only once at the end, so that one outline runs
 * around sleeves, arms, body and head. Each sleeve is drawn just before its arm and lies under it.
 * trim colours the sleeve hems only and does not follow the outfit's own trim.
 */
export function grown(who: (mirrored: boolean) => Person, { at, headSize = 1.34, ...pose }: Pose, trim = GOLD): string {
  const person = who(at.flip ?? false)
  const { far, body, head, near } = figure(person, { at: {}, ...pose })
  const marks = [
    drape(pose.far, person.sleeves, trim),
    far,
    body,
    place({ y: -4, size: headSize }, head),
    drape(pose.near, person.sleeves, trim),
    near,
  ]
  return place(at, outlined(6, ...marks))
}

const YELLOW: Cloth = ["#f6c445", "#d1922a", "#ffe08a"]
const BLUE: Cloth = ["#4f8fc0", "#356a98", "#7fb6dc"]

/** Two buns with red ribbons, and a fringe. */
const buns = () => ({
  back: [
    fill(oval(-6, -20, 100, 92), HAIR),
    ink("-70 -126 16, -118 -96 14, -132 -52 4", RED),
    ink("66 -128 14, 106 -104 12, 116 -66 4", RED),
  ].join(""),
  front: [
    ...[-64, 60].map(x =>
      form(oval(x, -128, 40, 37), HAIR, ink(`${x - 22} -134 2, ${x - 4} -152 8, ${x + 18} -144 2`, SHINE)),
    ),
    ...[-62, 58].map(x => ink(`${x - 30} -100 13, ${x} -93 15, ${x + 30} -100 13`, RED)),
    form(
      blob(
        "-58 40!, -86 30!, -108 0, -98 -66, -48 -112, 10 -118, 66 -104, 98 -58, 94 12!, 82 4!, 80 -34!, 52 -44, 20 -40, -14 -42, -42 -34!, -54 0",
      ),
      HAIR,
      ink("-78 -40 1, -44 -86 10, 16 -96 9, 60 -78 1", SHINE, 0.8),
      ink("20 -40 1, 22 -62 5, 12 -84 1", SHINE, 0.5),
    ),
  ].join(""),
})

/**
 * The jacket reaches down to y 342 while the standing legs begin at 290, so it covers the hips.
 * The collar's waist of 188 matches the sash drawn over its end.
 */
const boy = (mirrored: boolean): Person => ({
  ...SKIN,
  blush: 0.75,
  hair: buns,
  clothes: () =>
    [
      form(
        blob("-36 -8!, 36 -8!, 88 26, 96 110, 84 188, 132 322!, 0 342, -134 322!, -86 188, -96 110, -90 26"),
        YELLOW[0],
        dry(
          12,
          ink("-90 40 26, -96 180 26, -130 320 40", YELLOW[2], 0.9),
          ink("96 120 40, 86 190 40, 126 320 60", YELLOW[1], 0.8),
        ),
        ink("-134 312 22, 0 332 22, 132 312 22", RED),
        collar(RED, mirrored, 188),
      ),
      ink("-84 190 28, 0 202 30, 84 190 28", RED),
      fill(blob("4 196!, 30 200!, 46 288!, 18 292!"), RED),
      fill(blob("-4 198!, 12 200!, -6 276!, -30 268!"), "#b23a3c"),
    ].join(""),
  sleeves: YELLOW,
  arm: 72,
})

export type Leg = { through: Limb; turn?: number }

/**
 * through is hip, knee and ankle. The shoe is drawn first at the ankle, and turn rotates it alone,
 * under the trouser end. The points become "44 290 96,48 370 84,50 446 72"; the replace swaps just
 * the number before each comma or the end, the width, for 26, which gives a narrow light along the
 * same path.
 */
const leg = ({ through, turn = 0 }: Leg) => {
  const [x, y] = through[2]
  const points = through.map(([px, py], i) => `${px} ${py} ${[96, 84, 72][i]}`).join()
  return [
    place(
      { x, y, turn },
      form(blob("-42 -6!, 40 -8!, 52 22, 88 34, 98 64!, -44 64!, -46 24"), LINE, ink("-44 58 12, 98 58 12", "#fffaf0")),
    ),
    gouache(form(stroke(points), BLUE[0], dry(9, ink(points.replace(/ (\d+)(?=,|$)/g, " 26"), BLUE[2], 0.5)))),
  ].join("")
}

export type ChildPose = { at: Placing; face?: Face; near: Arm; far: Arm; legs?: Leg[]; held?: string; lean?: number }

/**
 * The ankles lie at y 446 and a shoe adds 64 below that, which gives the 510 that child promises.
 */
const STANDING: Leg[] = [
  {
    through: [
      [44, 290],
      [48, 370],
      [50, 446],
    ],
  },
  {
    through: [
      [-44, 290],
      [-50, 370],
      [-54, 446],
    ],
  },
]

/** Stands 510 below the base of the neck, and reaches 350 above it. `held` lies under the near hand. */
export function child({ at, face, near, far, legs = STANDING, held = "", lean = 0 }: ChildPose): string {
  const layers = figure(boy(at.flip ?? false), { at: {}, face, near, far })
  const upper = [layers.far, layers.body, place({ y: -10, size: 1.5 }, layers.head), held, layers.near]
  // Shifting up by 250, turning and shifting back makes the upper body lean about the hips, so it
  // stays joined to the legs, which do not lean. The legs come first and end up under the jacket.
  const marks = [...legs.map(leg), place({ y: 250, turn: lean }, place({ y: -250 }, ...upper))]
  return place(at, outlined(6, ...marks))
}

/**
 * Reads "x y, x y, x y" as shoulder, elbow and wrist. A fourth pair is dropped silently, and a
 * missing one leaves undefined in through, despite the type. more is spread last, so it can
 * override through.
 */
export const arm = (text: string, more: Partial<Arm> = {}): Arm => {
  const [a, b, c] = text.split(",").map(point => point.trim().split(/\s+/).map(Number) as [number, number])
  return { through: [a, b, c], ...more }
}
