// People. A character (colours, hair, clothes) is written once for a film; a picture gives only the pose.
// A figure faces right, with the base of its neck at (0, 0), its waist at y 270 and its soles near y 900.
import { blob, dry, fill, form, ink, oval, type Placing, pivot, place, soft, stroke, times, wash } from "./brush.ts"

export type Point = readonly [x: number, y: number]
/** Shoulder, elbow and wrist; or hip, knee and ankle. */
export type Limb = readonly [Point, Point, Point]
/** Colour, its shadow side and its light side. */
export type Cloth = readonly [colour: string, shadow: string, light: string]

export interface Person {
  skin: string
  /** The skin in shadow. */
  tan: string
  lips: string
  blush: number
  brows: string
  lashes?: boolean
  /** Around a head whose centre is (0, 0) and whose radius is about 90. */
  hair(): { back: string; front: string }
  /** All that is worn but sleeves and trousers. */
  clothes(seated: boolean): string
  sleeves: Cloth
  trousers?: Cloth
  /** The width of the upper arm, which also sizes neck and hands. */
  arm: number
  /** Of the sleeves; null for rolled-up ones. */
  cuff?: string | null
}

export interface Face {
  nod?: number
  eyes?: keyof typeof EYES
  mouth?: keyof typeof MOUTHS
  /** Degrees: worried above 0, stern below. */
  brows?: number
}

/** The hand points on from the forearm, turned by `bend` degrees. */
export type Arm = { through: Limb; hand?: keyof typeof HANDS; bend?: number; handSize?: number }
export type Pose = { at: Placing; face?: Face; near: Arm; far: Arm; legs?: readonly Limb[]; seated?: boolean }

/** The wash of figures: it keeps small shapes crisp. */
export const GOUACHE = { waver: 3, rim: 0.6, pool: 0.55, thin: 0.12 }
const LINE = "#4a2a24"

const EYES = {
  open: () => fill(oval(0, 6, 9.5, 13), LINE) + fill(oval(3, 1, 3.2), "#fff"),
  lowered: () => fill(blob("-10 6!, 11 6!, 10 15, 2 20, -7 15"), LINE) + ink("-17 8 1.5, 0 4 4.5, 16 8 2", LINE),
  wide: () =>
    fill(oval(0, 5, 16, 14), "#fffaf0") +
    fill(oval(3, 5, 10), "#5a3a28") +
    fill(oval(3, 5, 5.5), "#24161a") +
    fill(oval(6, 1, 2.8), "#fff") +
    ink("-18 4 1.5, -9 -8 4, 8 -9 4, 17 2 1.5", LINE),
  steady: () =>
    fill(oval(1, 5, 15, 11), "#f6ead8") +
    fill(oval(4, 6, 9), "#2a1712") +
    fill(oval(7, 2, 2.8), "#fff") +
    ink("-18 6 2, -8 -5 6, 8 -5 6, 17 4 2", LINE),
  closed: () => ink("-19 8 1.5, -8 16 4.5, 8 16 4.5, 19 7 1.5", LINE),
  laughing: () => ink("-17 13 1.5, -7 2 5, 7 2 5, 17 13 1.5", LINE),
}

const MOUTHS = {
  smile: (lips: string) => ink("8 57 2, 22 66 6, 38 66 6, 50 56 2", lips),
  still: (lips: string) => ink("16 66 2, 30 65 5.5, 44 66 2", lips),
  sad: (lips: string) => ink("14 67 2, 28 61 5, 44 66 2", lips),
  open: (lips: string) => fill(oval(30, 66, 9, 11), lips),
  shout: (lips: string) => fill(oval(30, 64, 14, 19), "#6e2a26") + fill(oval(30, 76, 9, 6), lips),
  laugh: (lips: string) =>
    form(
      blob("4 53!, 30 56, 55 51!, 47 73, 30 82, 13 74"),
      "#6e2a2a",
      fill(oval(30, 52, 26, 11), "#fffaf0"),
      fill(oval(30, 84, 15, 11), lips),
    ),
}

const HANDS = {
  open: ({ skin, tan }: Person) => {
    const finger = (i: number) =>
      ink(`44 ${-15 + i * 10.5} 13, 70 ${-19 + i * 13} 12.5, ${[92, 98, 94, 82][i]} ${-18 + i * 14.5} 10.5`, skin) +
      (i ? ink(`62 ${-24 + i * 12.4} 0.5, 86 ${-25 + i * 14} 2`, tan) : "")
    return ink("8 0 34, 44 0 47", skin) + ink("28 -10 20, 46 -32 14, 64 -40 11", skin) + times(4, finger)
  },
  closed: ({ skin, tan }: Person) =>
    ink("8 0 34, 46 2 52", skin) +
    times(4, i => ink(`52 ${-16 + i * 12} 14, ${[72, 76, 74, 67][i]} ${-15 + i * 12} 13`, skin)) +
    times(3, i => ink(`56 ${-9 + i * 12} 0.5, 76 ${-9 + i * 12} 2.2`, tan)) +
    ink("26 -12 20, 46 -27 15, 64 -25 12", skin) +
    ink("42 -17 0.5, 66 -18 2.2", tan),
  hidden: () => "",
}

function head(who: Person, { nod = 0, eyes = "open", mouth = "smile", brows = 0 }: Face): string {
  const { back, front } = who.hair()
  const lash = who.lashes && eyes === "open" ? ink("-6 -3 4, -13 -3 3, -19 -8 1", LINE) : ""
  const cheeks = fill(oval(-20, 44, 22, 15), "#ec7f72", who.blush) + fill(oval(74, 42, 14, 14), "#ec7f72", who.blush)
  const marks = [
    wash(GOUACHE, back),
    form(
      blob("0 -96, 66 -70, 86 -10, 84 44, 60 86, 24 100, -26 88, -66 52, -82 -10, -62 -72"),
      who.skin,
      dry(7, ink("-74 -30 30, -62 56 26, -10 100 14", who.tan, 0.55)),
      soft(9, cheeks),
    ),
    fill(oval(-72, 22, 16, 21), who.skin),
    ink("-76 12 1, -68 18 4, -71 32 1", who.tan),
    place({ x: -6 }, EYES[eyes](), lash),
    place({ x: 58, size: 0.86 }, EYES[eyes](), place({ flip: true }, lash)),
    pivot(-6, -20, -brows, ink("-26 -16 1.5, -6 -24 5, 12 -22 2", who.brows)),
    pivot(58, -20, brows, ink("44 -22 2, 60 -24 4.5, 75 -16 1.5", who.brows)),
    ink("34 14 1, 43 32 3.5, 42 40 4, 30 43 1.5", who.tan),
    MOUTHS[mouth](who.lips),
    wash(GOUACHE, front),
  ]
  return place({ x: 6, y: -20, turn: nod }, place({ y: -78, size: 0.94 }, ...marks))
}

/** A sleeve or a trouser leg. Points near the middle joint keep the two bones straight. */
function clothed([root, joint, end]: Limb, width: number, [colour, shadow, light]: Cloth): string {
  const towards = ([x, y]: Point): Point => [(joint[0] * 2 + x) / 3, (joint[1] * 2 + y) / 3]
  const points = [root, towards(root), joint, towards(end), end]
  const path = (dx: number, dy: number, k: number) =>
    points.map(([x, y], i) => `${x + dx * width} ${y + dy * width} ${width * k * [1, 0.9, 0.8, 0.76, 0.62][i]}`).join()
  const shading = dry(8, ink(path(-0.3, -0.2, 0.3), light, 0.7), ink(path(0.22, 0.4, 0.45), shadow, 0.8))
  return soft(9, ink(path(0, 0.15, 1), "#1d1220", 0.35)) + wash(GOUACHE, form(stroke(path(0, 0, 1)), colour, shading))
}

function arm(who: Person, { through, hand = "open", bend = 0, handSize = 1 }: Arm): string {
  const [, [elbowX, elbowY], [x, y]] = through
  const turn = (Math.atan2(y - elbowY, x - elbowX) * 180) / Math.PI
  const held = place({ x: 14, turn: bend, size: (handSize * who.arm) / 78 }, HANDS[hand](who))
  const cuff = who.cuff === null ? "" : ink(`10 0 ${who.arm * 0.58}, 0 0 ${who.arm * 0.62}`, who.cuff ?? "#fff3de")
  return place({ x, y, turn }, held, cuff) + clothed(through, who.arm, who.sleeves)
}

function leg(who: Person, through: Limb): string {
  const [x, y] = through[2]
  const shoe = form(
    blob("-36 14!, 34 14!, 56 40, 100 56, 108 84!, -42 84!"),
    "#22161a",
    ink("30 44 3, 88 62 10", "#a88468", 0.8),
  )
  return clothed(through, 118, who.trousers ?? who.sleeves) + place({ x, y }, shoe)
}

/** The layers of one figure, back to front, so that things and other figures can be laid between them. */
export function figure(who: Person, { at, face = {}, near, far, legs = [], seated = false }: Pose) {
  const neck = ink(`10 -60 ${who.arm * 0.7}, 10 4 ${who.arm * 0.7}`, who.tan)
  return {
    far: place(at, arm(who, far)),
    body: place(at, ...legs.map(through => leg(who, through)), wash(GOUACHE, neck, who.clothes(seated))),
    head: place(at, head(who, face)),
    near: place(at, arm(who, near)),
  }
}

/** A figure with nothing between its layers. */
export const whole = (who: Person, pose: Pose) => Object.values(figure(who, pose)).join("")

/** A limb from "x y, x y, x y", as the brush's points are written. */
export function limb(text: string): Limb {
  const [root, joint, end] = text.split(",").map((point): Point => {
    const [x, y] = point.trim().split(/\s+/).map(Number)
    return [x, y]
  })
  return [root, joint, end]
}
