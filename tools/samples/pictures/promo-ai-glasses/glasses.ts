// The product, modelled once in space, so that it is the same on a face and in the studio. Units are millimetres; x goes
// to the right, y down, and z towards the viewer. The front stands in the plane z = 0.
import { soft, times } from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"

type Point3 = readonly [x: number, y: number, z: number]
/**
 * The scale is exact in the plane z = 0 when the face is straight; nearer parts come out larger
 * and farther ones smaller. Angles left out count as 0.
 */
export type View = {
  /** Where the bridge is, and pixels for a millimetre. */
  x: number
  y: number
  size: number
  /** Degrees: the wearer turns to the right, looks up, and leans the head. */
  yaw?: number
  pitch?: number
  roll?: number
  /** Studio light catches the edges, and the lenses are not seen through. */
  studio?: boolean
}

/**
 * Thickness of the front: it reaches from z = -6 to 0.
 */
const DEPTH = 6
/**
 * How far the eye is from the bridge. A smaller number makes the perspective stronger, and it must
 * stay well above the reach of the model, or the division in projection() breaks down.
 */
const DISTANCE = 620
/**
 * From the bridge to a lens's centre, half a lens's width, half its height, and the width of the
 * rim around it.
 */
const [LENS_X, LENS_W, LENS_H, RIM] = [33.5, 25, 21.5, 3.6]

const rad = (degrees: number) => (degrees * Math.PI) / 180

/**
 * Works out the sines and cosines once and returns a function that turns a point in space into an
 * "x y" string for a path. The point is turned by yaw, then pitch, then scaled for distance and
 * leaned by roll, all about the bridge.
 */
function projection({ x: cx, y: cy, size, yaw = 0, pitch = 0, roll = 0 }: View) {
  const [sy, cyaw, sp, cp] = [Math.sin(rad(yaw)), Math.cos(rad(yaw)), Math.sin(rad(pitch)), Math.cos(rad(pitch))]
  const [sr, cr] = [Math.sin(rad(roll)), Math.cos(rad(roll))]
  return ([x, y, z]: Point3) => {
    const [x1, z1] = [x * cyaw + z * sy, z * cyaw - x * sy]
    const [y2, z2] = [y * cp - z1 * sp, z1 * cp + y * sp]
    // At z2 = 0 this is just size; at the tip of a temple, z = -142 on a straight face, it is 620
    // / 762, or about 0.81 of it.
    const k = (size * DISTANCE) / (DISTANCE - z2)
    return `${(cx + (x1 * cr - y2 * sr) * k).toFixed(1)} ${(cy + (x1 * sr + y2 * cr) * k).toFixed(1)}`
  }
}

/** A rounded lens, a little wider above than below; the front wraps around the face. */
function contour(side: 1 | -1, grown: number, z: number): Point3[] {
  // The points go round from the right (0) by the bottom (12), the left (24) and the top (36),
  // since y points down. The brow line further on cuts its piece by these indices, so the count of
  // 48 and the start matter there.
  return Array.from({ length: 48 }, (_, i): Point3 => {
    const angle = (i / 48) * 2 * Math.PI
    const [c, s] = [Math.cos(angle), Math.sin(angle)]
    // A power below 1 pushes the ellipse out towards a rounded rectangle: at 45 degrees 0.71
    // becomes 0.76. The sign is taken apart because a negative number to a broken power is NaN.
    const round = (v: number) => Math.sign(v) * Math.abs(v) ** 0.78
    const [u, v] = [round(c), round(s)]
    // At the top v is -1 and the width is 1.07 of the plain one, at the bottom 0.93.
    const x = side * LENS_X + u * (LENS_W + grown) * (1 - 0.07 * v)
    // The outer end of each lens is raised by 1.5, whichever side it is on. The square of x bends
    // the front backwards: 4 mm at x = 60.
    return [x, v * (LENS_H + grown) - 1.5 * u * side, z - (x * x) / 900]
  })
}

export function glasses(view: View): string {
  const { size, yaw = 0, studio = false } = view
  const at = projection(view)
  const line = (points: readonly Point3[]) => `M${points.map(at).join("L")}`
  const shape = (points: readonly Point3[]) => `${line(points)}Z`
  // Gradients and clips are found by id in the whole document, so each pair of glasses needs ids
  // of its own.
  const id = `v${nextSerial()}`
  const [lit, dark, edge] = studio ? ["#8aa4ac", "#1c262c", "#f4fffc"] : ["#3c4a52", "#161d22", "#b9d8d6"]

  // The inner contour runs the other way round, so that the default fill rule leaves the lens
  // open. Without the reversal the ring would be filled solid.
  const ring = (side: 1 | -1, z: number) => shape(contour(side, RIM, z)) + shape(contour(side, 0, z).reverse())
  const bridge = (z: number) =>
    shape([
      [-12, -13, z],
      [-5, -13.4, z],
      [5, -13.4, z],
      [12, -13, z],
      [8, -3, z],
      [5, -6.6, z],
      [0, -8, z],
      [-5, -6.6, z],
      [-8, -3, z],
    ])
  const hinge = (side: 1 | -1, z: number) =>
    shape([
      [side * 54.5, -18.2, z - 3.3],
      [side * 61, -18.8, z - 4],
      [side * 68.5, -18.2, z - 5],
      [side * 70, -16.5, z - 5],
      [side * 70, -10.5, z - 5],
      [side * 68, -9, z - 5],
      [side * 60.4, -8.5, z - 4],
    ])
  const front = (z: number) => [ring(-1, z), ring(1, z), bridge(z), hinge(-1, z), hinge(1, z)].join("")

  /** Its outer or its inner side is seen, whichever is turned to us. */
  function temple(side: 1 | -1) {
    const x = side * 69.5
    // Level as far as z = -98, then dropping behind the ear.
    const course: [z: number, top: number, bottom: number][] = [
      [-5, -18.5, -9],
      [-40, -17.5, -10],
      [-80, -17, -11],
      [-98, -15.5, -9.5],
      [-110, -12, -5.5],
      [-121, -5.5, 1.5],
      [-132, 4, 10.5],
      [-140, 13, 18],
      [-142, 17, 19],
    ]
    // Since z is negative, the temple closes in towards the head: by about 4.3 mm at its tip.
    const top = course.map(([z, y]): Point3 => [x - side * z * -0.03, y, z])
    const below = course.map(([z, , y]): Point3 => [x - side * z * -0.03, y, z]).reverse()
    return [
      `<path d="${shape([...top, ...below])}" fill="url(#${id}t)" stroke="${dark}" stroke-width="${0.5 * size}" stroke-linejoin="round"/>`,
      `<path d="${line(top)}" fill="none" stroke="${edge}" stroke-width="${(studio ? 0.8 : 0.5) * size}" stroke-linecap="round" opacity="${studio ? 0.95 : 0.5}"/>`,
      studio
        ? `<path d="${line(below)}" fill="none" stroke="${edge}" stroke-width="${0.35 * size}" opacity=".45"/>`
        : "",
    ].join("")
  }

  function lens(side: 1 | -1) {
    // Slightly larger than the opening and 2 mm behind the front, so that the rim, painted later,
    // covers its edge.
    const d = shape(contour(side, 0.3, -2))
    // A slanting band, 10 to the right at the top and 10 to the left at the bottom. It reaches
    // beyond the lens, and the clip cuts it off.
    const streak = (x: number, w: number) =>
      `<path d="${shape([
        [side * LENS_X + x + 10, -30, -2],
        [side * LENS_X + x + 10 + w, -30, -2],
        [side * LENS_X + x - 10 + w, 30, -2],
        [side * LENS_X + x - 10, 30, -2],
      ])}" fill="#e9fffa" opacity="${studio ? 0.28 : 0.2}"/>`
    // Gives c0 and c2, different for the two lenses and without a minus sign.
    const clip = `${id}c${side + 1}`
    // The display: a faint window in the wearer's right lens.
    const display =
      studio && side < 0
        ? `<path d="${shape([
            [-42, -9, -2],
            [-23, -9, -2],
            [-23, 3, -2],
            [-42, 3, -2],
          ])}" fill="#5cf0c8" opacity=".3"/>${times(
            3,
            i =>
              `<path d="${line([
                [-39, -5.5 + i * 3.6, -2],
                [i === 2 ? -31 : -26, -5.5 + i * 3.6, -2],
              ])}" stroke="#b8ffec" stroke-width="${0.9 * size}" stroke-linecap="round" opacity=".9"/>`,
          )}`
        : ""
    return `<clipPath id="${clip}"><path d="${d}"/></clipPath><path d="${d}" fill="url(#${id}l)"/><g clip-path="url(#${clip})">${streak(-14, 9)}${streak(0, 3.5)}${display}</g>`
  }

  // The thickness is made of seven dark slices, 6/7 mm apart, from z = -6 to about -0.86. The face
  // at z = 0 is painted separately, after the lenses.
  const layers = 7
  const rim = (side: 1 | -1) => contour(side, RIM - 0.5, 0.2)
  /** The upper half, from the temple over the brow to the nose. */
  const brow = (side: 1 | -1) => rim(side).slice(22).concat(rim(side).slice(0, 2))
  // Depends on projection() putting one space between the two numbers. The radius is in
  // millimetres and takes no account of perspective.
  const dot = (x: number, y: number, r: number, colour: string) => {
    const [px, py] = at([x, y, -3.4]).split(" ")
    return `<circle cx="${px}" cy="${py}" r="${r * size}" fill="${colour}"/>`
  }
  // With a positive yaw the right temple swings away from the viewer. It is painted first, so that
  // the nearer one covers it where they cross.
  const far = yaw > 0 ? 1 : -1
  const defs = [
    `<linearGradient id="${id}f" x1="0" y1="0" x2=".35" y2="1"><stop offset="0" stop-color="${lit}"/><stop offset=".45" stop-color="#2b373e"/><stop offset="1" stop-color="${dark}"/></linearGradient>`,
    `<linearGradient id="${id}t" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${lit}"/><stop offset="1" stop-color="${dark}"/></linearGradient>`,
    `<linearGradient id="${id}l" x1="0" y1="0" x2="1" y2="1"><stop offset="0" stop-color="#7df2dc" stop-opacity="${studio ? 0.62 : 0.24}"/><stop offset=".5" stop-color="#2c6f7e" stop-opacity="${studio ? 0.5 : 0.1}"/><stop offset="1" stop-color="#5aa8ff" stop-opacity="${studio ? 0.55 : 0.18}"/></linearGradient>`,
  ]
  return [
    ...defs,
    temple(far),
    temple(far === 1 ? -1 : 1),
    times(layers, i => `<path d="${front(-DEPTH + (i * DEPTH) / layers)}" fill="${dark}"/>`),
    lens(-1),
    lens(1),
    `<path d="${front(0)}" fill="url(#${id}f)"/>`,
    soft(
      0.5 * size,
      `<path d="${line(brow(-1))}${line(brow(1))}" fill="none" stroke="${edge}" stroke-width="${(studio ? 1.3 : 0.8) * size}" stroke-linecap="round" opacity="${studio ? 0.95 : 0.6}"/>`,
    ),
    studio
      ? `<path d="${shape(contour(-1, RIM, 0))}${shape(contour(1, RIM, 0))}" fill="none" stroke="${edge}" stroke-width="${0.5 * size}" opacity=".85"/>`
      : "",
    dot(-63.5, -14, 2.6, "#07090b"),
    dot(-63.5, -14, 1.3, "#4a6a88"),
    dot(63.5, -14, 1.5, "#ff8a3d"),
  ].join("")
}
