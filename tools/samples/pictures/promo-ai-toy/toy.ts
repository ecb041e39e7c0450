// Tuantuan, the toy: a small woolly cloud with blue ears, in a blue coat with a star. It is placed by its eyes, which
// the scenes light up.
import { between, blob, dry, fill, form, ink, oval, place, soft, times, wash } from "../../paint/brush.ts"
import { GOUACHE } from "../../paint/figure.ts"

export type Eye = { x: number; y: number; rx: number; ry: number }
/** Left and right, as they are seen. */
export type Eyes = readonly [Eye, Eye]

const [WOOL, WOOL_SHADE, HONEY, MIST, MIST_SHADE, MIST_LIGHT] = [
  "#fbf3e4",
  "#dcc6a4",
  "#f2c27b",
  "#8db4d6",
  "#5f86ac",
  "#b4d2e8",
]
const LINE = "#5a3b2e"
/** Between the eyes of a toy that is 830 high. */
const SPACING = 176

export const star = (x: number, y: number, r: number) => {
  const corner = (i: number) => {
    const [angle, k] = [((i * 36 - 90) * Math.PI) / 180, i % 2 ? 0.55 : 1]
    return `${x + Math.cos(angle) * r * k} ${y + Math.sin(angle) * r * k}!`
  }
  return blob(Array.from({ length: 10 }, (_, i) => corner(i)).join())
}

const ear = (flip: boolean) =>
  place(
    { x: flip ? 138 : -138, y: -176, turn: flip ? 20 : -20, flip },
    form(oval(0, 0, 66, 88), MIST, dry(9, ink("44 -70 30, 56 60 40", MIST_SHADE, 0.6))),
    fill(oval(4, 12, 36, 54), "#f6cdb4"),
  )

/** A cloud: round tufts about an oval. */
const tufts = (x: number, y: number, rx: number, ry: number, count: number) =>
  oval(x, y, rx, ry) +
  Array.from({ length: count }, (_, i) => {
    const angle = ((i + between(-0.12, 0.12)) * 2 * Math.PI) / count
    return oval(x + Math.cos(angle) * (rx - 14), y + Math.sin(angle) * (ry - 14), between(46, 58))
  }).join("")

/** Short curls in the wool, which follow its outline. */
const curl = (x: number, y: number, colour: string) =>
  place({ x, y, turn: between(-50, 50) }, ink("-13 4 1, -6 -7 4, 8 -6 4, 12 4 1", colour, 0.75))

const woolly = (outline: string, rx: number, ry: number, y: number) =>
  form(
    outline,
    WOOL,
    dry(16, ink(`${-rx} ${y + ry * 0.75} 60, 0 ${y + ry} 74, ${rx} ${y + ry * 0.6} 70`, WOOL_SHADE, 0.75)),
    times(34, i => {
      const [angle, k] = [i * 2.4, between(0.78, 0.98)]
      return curl(Math.cos(angle) * rx * k, y + Math.sin(angle) * ry * k, WOOL_SHADE)
    }),
  )

export const foldedCoat = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    soft(12, fill(oval(0, 62, 176, 26), "#8a5c34", 0.5)),
    wash(
      GOUACHE,
      form(
        blob("-158 -4!, -120 -36, 120 -40, 160 -6!, 164 60!, -162 62!"),
        "#ef8a6d",
        dry(12, ink("-150 56 40, 160 54 44", "#c2604a", 0.8)),
        ink("-150 18 3, 0 26 6, 156 16 3", "#c2604a", 0.8),
      ),
      form(blob("-96 -34!, -60 -66, 56 -68, 96 -36!, 40 -22, -40 -22"), WOOL, ink("-70 -36 10, 70 -36 10", WOOL_SHADE)),
      fill(star(84, 12, 24), "#ffd27a"),
      fill(oval(-20, 4, 8), WOOL) + fill(oval(-20, 40, 8), WOOL),
    ),
  )

type Arm = string
type Pose = {
  asleep?: boolean
  /** Shoulder, elbow and paw as "x y, x y, x y"; the first is at the left. */
  arms?: readonly [Arm, Arm]
  seated?: boolean
  /** Only the head is drawn, for a toy under a blanket. */
  bust?: boolean
}

const ARMS: readonly [Arm, Arm] = ["-112 236, -164 300, -178 372", "112 236, 164 300, 178 372"]

function limb(through: string): string {
  const points = through.split(",").map(point => point.trim())
  const [x, y] = points[2].split(" ").map(Number)
  const [elbowX, elbowY] = points[1].split(" ").map(Number)
  const turn = (Math.atan2(y - elbowY, x - elbowX) * 180) / Math.PI
  const sleeve = points.map((point, i) => `${point} ${[82, 84, 86][i]}`).join()
  return (
    soft(7, ink(points.map((point, i) => `${point} ${[84, 88, 92][i]}`).join(), "#33456a", 0.3)) +
    wash(
      GOUACHE,
      ink(sleeve, MIST),
      place({ x, y, turn }, fill(oval(34, 0, 40, 42), WOOL), ink("6 -38 20, 10 0 22, 6 38 20", "#efe0c6")),
    )
  )
}

const foot = (x: number, seated: boolean) =>
  form(
    seated ? oval(x * 1.35, 506, 70, 66) : oval(x, 520, 74, 44),
    WOOL,
    dry(8, ink(`${x * 1.2 - 60} 556 30, ${x * 1.2 + 60} 552 34`, WOOL_SHADE, 0.8)),
    seated ? fill(oval(x * 1.38, 510, 36, 34), "#f3cfa0") : "",
  )

function body({ arms = ARMS, seated = false }: Pose): string {
  return [
    wash(GOUACHE, foot(-76, seated), foot(76, seated)),
    wash(
      GOUACHE,
      form(
        blob("-104 168!, 104 168!, 150 290, 166 420, 158 492!, 0 512, -158 492!, -166 420, -150 290"),
        MIST,
        dry(14, ink("-120 210 40, -150 470 50", MIST_LIGHT, 0.8), ink("130 240 50, 150 480 70", MIST_SHADE, 0.7)),
        ink("-160 488 22, 0 506 22, 160 488 22", WOOL),
      ),
    ),
    fill(star(0, 336, 50), "#e8a94a"),
    fill(star(0, 333, 44), "#ffd27a"),
    limb(arms[0]),
    limb(arms[1]),
    wash(GOUACHE, ink("-104 196 44, 0 220 50, 104 196 44", WOOL), ink("-96 214 4, 0 240 6, 96 214 4", WOOL_SHADE, 0.7)),
  ].join("")
}

function head([left, right]: Eyes, size: number, { asleep }: Pose): string {
  // The farther eye is the smaller one: the face looks that way.
  const look = (60 * (left.rx - right.rx)) / (left.rx + right.rx)
  const eye = ({ rx, ry }: Eye, x: number) =>
    asleep
      ? ink(`${x - 30} 0 2, ${x - 14} 13 8, ${x + 14} 13 8, ${x + 30} 0 2`, LINE)
      : // Larger than the light in it, which needs a dark rim on the honey-coloured face.
        fill(oval(x, 0, (rx * 1.22) / size, (ry * 1.22) / size), "#43291f") +
        fill(oval(x, (ry * 0.12) / size, rx / size, ry / size), "#6e4524") +
        fill(oval(x - (rx * 0.28) / size, (-ry * 0.34) / size, (rx * 0.22) / size), "#fffaf0")
  return [
    wash(GOUACHE, ear(false), ear(true)),
    soft(10, fill(oval(0, 30, 222, 180), "#33456a", 0.25)),
    wash({ ...GOUACHE, rim: 0.35 }, woolly(tufts(-look * 0.3, 6, 188, 150, 14), 226, 188, 6)),
    wash(
      GOUACHE,
      form(
        oval(look * 0.35, 26, 172, 130),
        HONEY,
        soft(14, fill(oval(look * 0.35, -40, 130, 60), "#ffdca0", 0.8)),
        dry(12, ink(`-150 110 30, 0 158 40, 150 110 30`, "#cf8f4a", 0.6)),
      ),
    ),
    soft(
      9,
      fill(oval(look * 0.2 - 118, 58, 34, 24), "#ef8a6d", 0.75),
      fill(oval(look * 0.2 + 118, 58, 34, 24), "#ef8a6d", 0.75),
    ),
    eye(left, -SPACING / 2),
    eye(right, SPACING / 2),
    fill(oval(look * 0.7, 46, 17, 12), LINE),
    ink(`${look * 0.7 - 36} 68 2, ${look * 0.7 - 16} 84 7, ${look * 0.7 + 16} 84 7, ${look * 0.7 + 36} 68 2`, LINE),
  ].join("")
}

/** Head and body apart, so that a blanket or an arm can be laid between them. */
export function toyLayers(eyes: Eyes, pose: Pose = {}) {
  const [a, b] = eyes
  const size = Math.hypot(b.x - a.x, b.y - a.y) / SPACING
  const turn = (Math.atan2(b.y - a.y, b.x - a.x) * 180) / Math.PI
  const at = { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, turn, size }
  return { body: place(at, body(pose)), head: place(at, head(eyes, size, pose)) }
}

export const toy = (eyes: Eyes, pose: Pose = {}) => Object.values(toyLayers(eyes, pose)).join("")
