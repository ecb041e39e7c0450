// Shapes, each as path data. Points are written "x y, x y, …": the curve runs smoothly through them, and "!" makes a
// corner.
import { between } from "./chance.ts"

/** x, y and, on a stroke, its width there. */
type Point = number[]
type Knot = { point: Point; corner: boolean }

/**
 * Points per stretch between two knots. A closed curve of 5 knots has 50 points, an open one 41,
 * since its last knot is added at the end.
 */
const STEPS = 10

/**
 * "30 40!" becomes the point [30, 40] with a corner. A stray comma leaves an empty knot, which
 * throws.
 */
function read(text: string): Knot[] {
  return text.split(",").map(knot => {
    const point = knot.replace("!", "").trim().split(/\s+/).map(Number)
    if (point.length < 2 || point.some(Number.isNaN)) throw new Error(`"${knot.trim()}" is no point, in "${text}"`)
    return { point, corner: knot.includes("!") }
  })
}

/**
 * A Catmull-Rom curve from b (t = 0) to c (t = 1), where a and d, the neighbours on either side,
 * set the slopes. With 0, 0, 10, 10 and t = 0.5 it gives 5.
 */
const spline = (a: number, b: number, c: number, d: number, t: number) =>
  b + 0.5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)))

function along(knots: Knot[], closed: boolean): Point[] {
  const count = knots.length
  // A closed curve wraps round, so that -1 is the last knot; an open one repeats its end knots.
  const at = (i: number) => knots[closed ? (i + count) % count : Math.max(0, Math.min(count - 1, i))]
  const points: Point[] = []
  for (let i = 0; i < (closed ? count : count - 1); i++) {
    const [from, to] = [at(i), at(i + 1)]
    // A corner stands in for its own neighbour, so the curve ignores what lies beyond it. Between
    // two corners this gives a straight line.
    const [a, b, c, d] = [from.corner ? from : at(i - 1), from, to, to.corner ? to : at(i + 2)].map(knot => knot.point)
    for (let step = 0; step < STEPS; step++) points.push(b.map((_, k) => spline(a[k], b[k], c[k], d[k], step / STEPS)))
  }
  return closed ? points : [...points, knots[count - 1].point]
}

const outline = (points: Point[]) => `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join("L")}Z`

export const blob = (text: string) => outline(along(read(text), true))

export const box = (x: number, y: number, w: number, h: number) => `M${x} ${y}h${w}v${h}h${-w}Z`

/**
 * Two half arcs, because an SVG arc that ends where it starts is not drawn.
 */
export const oval = (x: number, y: number, rx: number, ry = rx) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`

/** A brush stroke "x y width, …" with round ends: limbs, branches, feathers, grass, ink lines. */
export function stroke(text: string): string {
  const knots = read(text)
  if (knots.some(({ point }) => point.length < 3)) throw new Error(`A point lacks its width, in "${text}"`)
  const line = along(knots, false)
  const last = line.length - 1
  // The point half a width away from the line, at `turn` from the direction of travel, which is
  // taken from the points before and after.
  const edge = (i: number, turn: number): Point => {
    const [before, [x, y, width], after] = [line[Math.max(0, i - 1)], line[i], line[Math.min(last, i + 1)]]
    const angle = Math.atan2(after[1] - before[1], after[0] - before[0]) + turn
    return [x + (Math.cos(angle) * width) / 2, y + (Math.sin(angle) * width) / 2]
  }
  // Seven steps of 22.5 degrees round the end. From +90 degrees the fourth points straight ahead;
  // the two ends of the half circle already belong to the sides.
  const cap = (i: number, from: number) => [1, 2, 3, 4, 5, 6, 7].map(k => edge(i, from - (k * Math.PI) / 8))
  const side = (turn: number) => line.map((_, i) => edge(i, turn))
  const right = Math.PI / 2
  // One loop: down the right side, round the far end, back up the left side and round the start.
  return outline([...side(right), ...cap(last, right), ...side(-right).reverse(), ...cap(0, -right)])
}

/** A pointed leaf or feather from (x, y) towards `degrees`. */
export function leaf(x: number, y: number, length: number, degrees: number, width = length * 0.42, bend = 0.08) {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  // `u` runs along the leaf and `v` across it, both as shares of the length. At 0 degrees, from
  // (0, 0) with length 100, the second knot is "35 -8 42": the leaf bows upward.
  const knot = (u: number, v: number, share: number) =>
    `${x + length * (u * cos - v * sin)} ${y + length * (u * sin + v * cos)} ${width * share}`
  return stroke([knot(0, 0, 0.15), knot(0.35, -bend, 1), knot(0.72, -bend * 0.8, 0.75), knot(1, 0, 0.08)].join())
}

/** A scalloped mass: tree crowns, bushes, clouds, curls. */
export function puff(x: number, y: number, rx: number, ry: number, lobes = 9): string {
  const ring = (angle: number, k: number) => `${x + Math.cos(angle) * rx * k} ${y + Math.sin(angle) * ry * k}`
  const step = (2 * Math.PI) / lobes
  const lobe = (i: number) => {
    // The jitter is at most 0.15 of a step. A lobe's last point thus lies at most 0.85 of a step
    // on, which is the earliest place for the next notch, so neighbours do not cross.
    const [angle, k] = [(i + between(-0.15, 0.15)) * step, between(0.95, 1.12)]
    return `${ring(angle, 0.86)}!, ${ring(angle + step * 0.25, k)}, ${ring(angle + step * 0.7, k)}`
  }
  return blob(Array.from({ length: lobes }, (_, i) => lobe(i)).join())
}
