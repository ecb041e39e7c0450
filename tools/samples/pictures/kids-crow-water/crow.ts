// One crow for all stickers. It faces right; a pose places its parts around the point between its feet.
import {
  blob,
  cutOut,
  dry,
  fill,
  form,
  ink,
  leaf,
  oval,
  type Placing,
  paper,
  pivot,
  place,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"

export const FAR = "#383a5c"
const [COAT, DARK, WING] = ["#46496c", "#2b2b47", "#52587f"]
const [SHEEN, BEAK, HORN] = ["#7f93cc", "#f7b63e", "#e8943a"]

export const SHEET = [1500, 1200] as const

interface Face {
  /** Where the pupil is, from the middle of the eye; or how the eye is shut. */
  eye?: readonly [number, number] | "squeezed" | "blissful"
  /** Degrees: below 0 is worried, above is determined. */
  brow?: number
  gape?: number
  /** What the beak holds, placed from the middle of the head. */
  held?: string
}

export interface Pose {
  body: Placing
  head: Placing & Face
  tail: Placing
  /** A stroke from the body to the head, where they are apart. */
  neck?: string
  legs: string
  /** The far wing, and the near one with whatever else lies in front. */
  behind?: string
  before: string
}

const coat = (...marks: string[]) => wash({ waver: 4, thin: 0.3 }, ...marks)

function feather(x: number, y: number, length: number, turn: number, width: number, colour: string): string {
  const gloss = ink(
    `${length * 0.2} ${-width * 0.2} 1, ${length * 0.55} ${-width * 0.3} 7, ${length * 0.92} -5 1`,
    SHEEN,
    0.7,
  )
  return form(leaf(x, y, length, turn, width, 0.04), colour, place({ x, y, turn }, gloss))
}

/** `shank` is a stroke from the hip that ends at the foot. */
export function leg(shank: string, foot: Placing): string {
  const toes = ["40 -4 15, 78 6", "28 12 16, 54 24", "-24 6 14, -46 14"].map(toe => ink(`0 0 18, ${toe} 8`, HORN))
  return ink(`${shank}, ${foot.x} ${foot.y} 18`, HORN) + place(foot, ...toes)
}

/** Placed by its shoulder, as all wings are. */
export function foldedWing(at: Placing): string {
  const quills = times(5, i => feather(-50 + i * 17, i * 22, 290 - i * 30, 140 - i * 4, 74, i % 2 ? FAR : DARK))
  const coverts = blob(
    "-15 -38, 46 8, 48 90, 10 146!, -12 116!, -52 156!, -64 116!, -112 142!, -108 98!, -156 106!, -100 6",
  )
  return coat(place(at, quills, form(coverts, WING, dry(10, ink("-90 30 16, -25 -14 36, 25 20 14", SHEEN, 0.9)))))
}

/** Points straight up when it is not turned, its feathers trailing to the left. */
export function spreadWing(at: Placing, colour = WING): string {
  const quills = times(8, i =>
    feather(-20 + i * 4, -20 - i * 30, 190 + i * 13, -186 + i * 12.5, 72, i % 2 ? FAR : DARK),
  )
  const coverts = blob(
    "40 20, 62 -100, 56 -230, 12 -330!, -6 -284!, -52 -300!, -54 -246!, -104 -240!, -88 -188!, -134 -164!, -104 -120!, -140 -80!, -102 -50!, -118 0!, -40 36",
  )
  return coat(place(at, quills, form(coverts, colour, dry(10, ink("24 -20 14, 34 -140 34, 20 -270 12", SHEEN, 0.8)))))
}

/** A wing used as an arm: a stroke to the wrist, and feathers for fingers. */
export function arm(limb: string, hand: Placing, colour = WING): string {
  const fingers = times(4, i => feather(0, 0, 150 - Math.abs(i - 1.5) * 18, -30 + i * 20, 52, i % 2 ? FAR : DARK))
  return coat(place(hand, fingers), ink(limb, DARK), place({ y: -9 }, ink(limb, colour)))
}

/** The flight feathers that hang from an arm, shorter towards the wrist. */
export const fringe = (roots: number[][]) =>
  coat(...roots.map(([x, y], i) => feather(x, y, 170 - i * 14, 128 - i * 3, 62, i % 2 ? FAR : DARK)))

const tail = () =>
  feather(-10, -20, 290, 10, 78, DARK) + feather(0, 10, 275, -11, 76, DARK) + feather(0, 0, 305, 0, 82, COAT)

function body(): string {
  const shape = blob("30 -250, 145 -170, 196 -40, 160 100, 40 196, -100 196, -200 130, -210 30, -150 -90, -80 -200")
  const light = dry(
    16,
    fill(oval(120, 5, 92, 150), "#8f97c0", 0.85),
    ink("-210 100 90, -70 220 110, 120 190 50", DARK, 0.8),
  )
  const down = times(9, i => {
    const [column, row] = [i % 3, Math.floor(i / 3)]
    return place(
      { x: 78 + column * 36 - row * 9, y: -60 + row * 54 + (i % 2) * 14 },
      ink("-12 0 1, 0 11 5, 12 0 1", "#dfe3f5", 0.75),
    )
  })
  return form(shape, COAT, light, down)
}

function skull(): string {
  const crest = [
    leaf(-20, -135, 105, -112, 34, 0.14),
    leaf(-40, -129, 100, -146, 32, 0.14),
    leaf(0, -141, 72, -78, 26, 0.14),
  ]
  const shape = blob("0 -163, 116 -121, 170 -10, 146 90, 76 156, -20 172, -104 146, -150 75, -160 -25, -105 -123")
  const light = dry(
    14,
    ink("-100 -75 26, -20 -125 44, 80 -113 22", SHEEN, 0.85),
    ink("-160 25 40, -110 145 50", DARK, 0.4),
  )
  return crest.map(plume => fill(plume, COAT)).join("") + form(shape, COAT, light)
}

function eyeOf(eye: NonNullable<Face["eye"]>): string {
  if (eye === "squeezed") return ink("-4 -66 8, 78 -24 17!, -6 2 8", "#fffaf0")
  if (eye === "blissful") return ink("-8 -14 7, 14 -48 15, 58 -52 16, 88 -20 7", "#fffaf0")
  const pupil = [
    fill(oval(0, 2, 38, 44), "#6b4630"),
    fill(oval(2, 1, 29, 34), "#211a24"),
    fill(oval(14, -16, 12), "#fff"),
    fill(oval(-12, 20, 5.5), "#fff"),
  ]
  return form(oval(40, -29, 54, 61), "#fffaf0", place({ x: 40 + eye[0], y: -29 + eye[1] }, ...pupil))
}

function face({ eye = [12, 2], brow = 0, gape = 5, held = "" }: Face): string {
  const lower = pivot(130, 37, gape, fill(blob("120 27!, 210 33, 282 37!, 215 73, 140 79, 116 59"), HORN))
  const gloss = soft(4, ink("152 -27 6, 210 -22 13, 260 5 3", "#fff0b8"))
  const upper = form(
    blob("138 -45, 210 -39, 274 -3, 308 41!, 220 39, 145 43, 100 25!, 116 -11"),
    BEAK,
    gloss,
    fill(oval(172, -3, 7, 4), "#b9702c"),
  )
  return [
    held,
    wash({ waver: 3, thin: 0.4 }, lower, upper),
    dry(7, fill(oval(12, 67, 40, 25), "#f2806c", 0.85)),
    eyeOf(eye),
    pivot(34, -112, brow, ink("-4 -103 3, 30 -119 12, 72 -113 3", "#211f38")),
  ].join("")
}

export function crow(pose: Pose): string {
  const marks = [
    pose.behind ?? "",
    wash({ waver: 3, thin: 0.3 }, pose.legs),
    coat(place(pose.tail, tail())),
    wash(
      { waver: 5, thin: 0.35 },
      pose.neck ? ink(pose.neck, COAT) : "",
      place(pose.body, body()),
      place(pose.head, skull()),
    ),
    place(pose.head, face(pose.head)),
    pose.before,
  ]
  return cutOut(9, paper(0.3, place({ x: SHEET[0] / 2, y: SHEET[1] - 100 }, ...marks)))
}
