// Solid things seen from one corner. Along u they run from the near corner to the right, along v to the left; z is up.
import { blob, fill, place, soft, times } from "../../paint/brush.ts"

export type Corner = { x: number; y: number }
export type Point = readonly [u: number, v: number, z: number]
type Range = readonly [from: number, to: number]
/** Of the top, of the side that faces left and of the one that faces right. */
export type Faces = readonly [top: string, left: string, right: string]

const RIGHT = { x: 575, y: -207 }
const LEFT = { x: -782, y: -170 }

export const at = (near: Corner, [u, v, z]: Point) =>
  `${(near.x + u * RIGHT.x + v * LEFT.x).toFixed(1)} ${(near.y + u * RIGHT.y + v * LEFT.y - z).toFixed(1)}`

export const face = (near: Corner, ...points: Point[]) => `M${points.map(point => at(near, point)).join("L")}Z`

/** A flat face whose corners are rounded by a border of its own colour. */
export const rounded = (d: string, colour: string, r = 6, opacity = 1) =>
  `<path d="${d}" fill="${colour}" stroke="${colour}" stroke-width="${2 * r}" stroke-linejoin="round" opacity="${opacity}"/>`

export const line = (d: string, colour: string, width: number, opacity = 1) =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round" opacity="${opacity}"/>`

export const topOf = (near: Corner, [u0, u1]: Range, [v0, v1]: Range, z: number) =>
  face(near, [u0, v0, z], [u1, v0, z], [u1, v1, z], [u0, v1, z])

export function block(near: Corner, u: Range, v: Range, z: Range, [top, left, right]: Faces, r = 6): string {
  const [[u0, u1], [v0, v1], [z0, z1]] = [u, v, z]
  return [
    rounded(face(near, [u0, v0, z0], [u0, v1, z0], [u0, v1, z1], [u0, v0, z1]), left, r),
    rounded(face(near, [u0, v0, z0], [u1, v0, z0], [u1, v0, z1], [u0, v0, z1]), right, r),
    rounded(topOf(near, u, v, z1), top, r),
  ].join("")
}

/** The stitched lozenges of the cover: each seam is shaded, with a light edge below. */
export function quilting(near: Corner, z: number, light: string, dark: string, count = 7): string {
  const seams = times(2 * count - 1, i => {
    const k = (i + 1) / count
    const [low, high] = [Math.max(0, k - 1), Math.min(1, k)]
    const falling = `M${at(near, [low, high, z])}L${at(near, [high, low, z])}`
    return `${falling}M${at(near, [low, 1 - high, z])}L${at(near, [high, 1 - low, z])}`
  })
  return line(seams, dark, 5, 0.55) + place({ y: 4 }, line(seams, light, 2, 0.35))
}

/** A cushion that lies on the cover. */
export function pillow(near: Corner, point: Point, colour: string, shade: string): string {
  const [x, y] = at(near, point).split(" ").map(Number)
  const shape = "-128 14, -112 -36, -50 -44, 60 -72, 122 -66, 134 -18, 108 12, 60 24, -56 54, -116 56"
  return place(
    { x, y, size: 1.3 },
    soft(10, place({ y: 20 }, fill(blob(shape), "#05070f", 0.5))),
    place({ y: 8 }, fill(blob(shape), shade)),
    fill(blob(shape), colour),
    soft(12, place({ y: -8, size: 0.6 }, fill(blob(shape), "#ffffff", 0.4))),
  )
}
