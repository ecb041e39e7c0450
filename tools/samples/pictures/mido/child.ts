// Mido, who asks the questions: about six years old, in red dungarees and yellow boots. The four poses stand on one
// sheet, where the scenes find them by the rectangles of their atlas.
import { blob, dry, fill, form, ink, oval, place, stroke, times, wash } from "../../paint/brush.ts"
import { type Arm, type Cloth, type Face, figure, GOUACHE, type Person } from "../../paint/figure.ts"

const HAIR = "#4b2f29"
const SHINE = "#7b5040"
const RED: Cloth = ["#e2664f", "#b2443c", "#f28d6c"]
const SHIRT: Cloth = ["#fff3dc", "#dcc4a6", "#fffdf6"]
const BOOT = "#f2bc51"

/** A bob with a fringe and one lock that never lies flat. */
const hair = () => ({
  back: [
    ink("-30 -104 20, -44 -142 14, -16 -160 3", HAIR),
    fill(blob("-30 -118, 52 -108, 92 -46, 96 20, 84 66!, 40 50, -40 76, -92 84!, -118 40, -116 -40, -88 -94"), HAIR),
  ].join(""),
  front: form(
    blob(
      "-46 74!, -74 66, -98 78!, -120 20, -112 -56, -72 -108, -6 -124, 58 -108, 96 -62, 102 -6, 92 36!, 80 -4, 78 -30!, 52 -24, 30 -38!, 2 -26, -22 -36!, -42 -18, -52 22",
    ),
    HAIR,
    ink("-92 -30 1, -62 -82 11, 6 -100 9, 52 -86 1", SHINE, 0.8),
    ink("-30 -46 1, -16 -70 6, 10 -84 1", SHINE, 0.6),
    ink("46 -34 1, 44 -62 6, 30 -82 1", SHINE, 0.6),
    ink("-92 62 1, -98 20 7, -92 -14 1", SHINE, 0.5),
  ),
})

function clothes(): string {
  const shirt = form(
    blob("-34 -6!, 34 -6!, 84 26, 88 110, 74 190!, -78 190!, -94 110, -88 26"),
    SHIRT[0],
    dry(10, ink("90 30 40, 84 190 50", SHIRT[1], 0.8)),
  )
  const strap = (x: number) => ink(`${x} -2 24, ${x * 0.86} 84 24`, RED[0]) + fill(oval(x * 0.86, 84, 9), "#fbe2a0")
  const bib = form(
    blob("-52 70!, 60 70!, 68 138, 96 190, 102 262!, 8 284, -102 262!, -98 190, -64 138"),
    RED[0],
    dry(12, ink("-80 100 30, -92 262 40", RED[2], 0.8), ink("96 130 40, 92 270 70", RED[1], 0.8)),
    ink("-26 112 4!, -24 160 4, 30 160 4, 34 112 4!, -26 112 4", RED[1], 0.8),
  )
  return shirt + strap(-46) + strap(52) + bib
}

const MIDO: Person = {
  skin: "#f9d0ab",
  tan: "#e5a981",
  lips: "#c2574c",
  blush: 0.55,
  brows: HAIR,
  hair,
  clothes,
  sleeves: SHIRT,
  arm: 74,
}

/** Hip, knee and ankle; the boot turns with the foot. */
type Leg = { through: string; foot?: number }

function leg({ through, foot = 0 }: Leg): string {
  const points = through.split(",")
  const [x, y] = points[points.length - 1].trim().split(/\s+/).map(Number)
  const cloth = form(
    stroke(points.map((point, i) => `${point} ${[104, 92, 82][i]}`).join()),
    RED[0],
    dry(9, ink(points.map((point, i) => `${point} ${[30, 26, 24][i]}`).join(), RED[2], 0.5)),
  )
  const boot = place(
    { x, y, turn: foot },
    form(
      blob("-44 -26!, 42 -26!, 46 18, 84 30, 96 66!, -46 66!, -50 20"),
      BOOT,
      dry(8, ink("-50 62 30, 100 64 26", "#c98a2c", 0.7)),
      fill(oval(-10, -22, 60, 10), "#fbe2a0"),
    ),
  )
  return wash(GOUACHE, cloth) + wash(GOUACHE, boot)
}

type Pose = { face: Face; near: Arm; far: Arm; legs: Leg[]; lean?: number; seat?: string }

const stool = () =>
  wash(
    GOUACHE,
    ...["-84 300 20, -104 406 18", "30 300 20, 46 406 18"].map(post => ink(post, "#9a6b46")),
    form(blob("-116 276!, 70 276!, 72 310!, -118 310!"), "#c8935f", ink("-116 306 14, 72 306 14", "#9a6b46", 0.8)),
  )

function child({ face, near, far, legs, lean = 0, seat = "" }: Pose): string {
  const { far: behind, body, head: face_, near: before } = figure(MIDO, { at: {}, face, near, far })
  return [
    seat,
    ...legs.map(leg),
    place({ y: 250, turn: lean }, place({ y: -250 }, behind, body, place({ y: -14, size: 1.5 }, face_), before)),
  ].join("")
}

const arm = (text: string, more: Partial<Arm> = {}): Arm => {
  const [a, b, c] = text.split(",").map(point => point.trim().split(/\s+/).map(Number) as [number, number])
  return { through: [a, b, c], handSize: 1.05, ...more }
}

const POSES: Pose[] = [
  // Stands upright and is measured.
  {
    face: { eyes: "open", mouth: "smile" },
    far: arm("66 44, 100 124, 108 200", { hand: "closed" }),
    near: arm("-70 44, -100 124, -100 200", { hand: "closed" }),
    legs: [{ through: "46 240, 50 340, 50 452" }, { through: "-48 240, -54 340, -56 452" }],
  },
  // Wonders, a finger at the chin.
  {
    face: { eyes: "wide", mouth: "open", brows: 8, nod: -6 },
    far: arm("66 44, 112 124, 118 200", { hand: "closed" }),
    near: arm("-70 44, -96 150, 10 92", { hand: "closed", bend: -18 }),
    legs: [{ through: "46 240, 52 340, 52 452" }, { through: "-48 240, -54 340, -58 452" }],
  },
  // Walks on and points ahead.
  {
    face: { eyes: "open", mouth: "laugh", nod: -3 },
    far: arm("66 50, 142 64, 190 -2", { hand: "open" }),
    near: arm("-70 44, -140 110, -170 186", { hand: "closed" }),
    legs: [
      { through: "40 240, 96 330, 118 448", foot: -6 },
      { through: "-44 240, -62 340, -130 432", foot: 20 },
    ],
    lean: 3,
  },
  // Sits beside the things and holds a hand out to them.
  {
    face: { eyes: "open", mouth: "smile", nod: 4 },
    far: arm("66 50, 152 66, 206 -40", { hand: "open" }),
    near: arm("-70 44, -96 140, 20 190", { hand: "closed" }),
    legs: [{ through: "44 236, 172 232, 126 346" }, { through: "-40 240, 96 250, 40 346" }],
    seat: stool(),
  },
]

/** Where the atlas of the scenes has each pose: the middle of its feet, and the size that fills its rectangle. */
const PLACES = [
  { x: 336, y: 266, size: 0.65 },
  { x: 957, y: 271, size: 0.658 },
  { x: 327, y: 876, size: 0.646 },
  { x: 956, y: 950, size: 0.622 },
]

export const poses = () => times(POSES.length, i => place(PLACES[i], child(POSES[i])))
