// The particles' places in the ten drawn symbols and in the formless cloud.
import type { VisualKind } from "../../contracts/board/visuals.ts"
import { halton, hash, lerp, type Point3, TAU } from "./particle-math.ts"

/**
 * A shape may cut the particles into bands by index / count, as wallet does, or go by index alone,
 * as coins and book do.
 */
type Shape = (index: number, count: number) => Point3

export function symbolPoint(symbol: VisualKind | "scatter", index: number, count: number): Point3 {
  return shapes[symbol](index, count)
}

/**
 * The Record type demands an entry for each VisualKind, so a new kind fails to compile until it
 * has a shape here.
 */
const shapes: Record<VisualKind | "scatter", Shape> = {
  wallet,
  key,
  network,
  coins,
  lock,
  compare,
  shield,
  globe,
  book,
  rocket,
  scatter: index => ({
    x: (hash(index * 2.1) - 0.5) * 2.9,
    y: (hash(index * 5.8) - 0.5) * 2.1,
    z: (hash(index * 9.7) - 0.5) * 2.2,
  }),
}

// Areas and outlines

function ellipseFill(index: number, rx = 1, ry = 1, ox = 0, oy = 0): Point3 {
  const angle = hash(index * 3.1 + 1) * TAU
  // The square root spreads points evenly over the area: a hash of 0.25 gives radius 0.5, whose
  // circle holds a quarter of the disc.
  const radius = Math.sqrt(hash(index * 5.7 + 2))
  return {
    x: ox + Math.cos(angle) * radius * rx,
    y: oy + Math.sin(angle) * radius * ry,
    z: (hash(index * 7.3 + 3) - 0.5) * 0.28,
  }
}

function rectangleFill(index: number, w: number, h: number, x = 0, y = 0): Point3 {
  return {
    x: x + (hash(index * 2.3 + 4) - 0.5) * w,
    y: y + (hash(index * 4.9 + 5) - 0.5) * h,
    z: (hash(index * 6.7 + 6) - 0.5) * 0.22,
  }
}

/**
 * The rectangle is centred on the origin. cx and cy measure how far a point lies past the start of
 * the corner zone. With w 1.64, h 0.94 and r 0.13, the point (0.8, 0) has cx 0.11 and is inside,
 * while (0.8, 0.45) has 0.11 twice, and 0.0242 exceeds 0.0169.
 */
function isInRoundedRect(x: number, y: number, w: number, h: number, r: number): boolean {
  const cx = Math.max(0, Math.abs(x) - w / 2 + r)
  const cy = Math.max(0, Math.abs(y) - h / 2 + r)
  return cx * cx + cy * cy <= r * r
}

function roundedRectFillPoint(index: number, count: number, w: number, h: number, r: number, ox = 0, oy = 0): Point3 {
  const weight = 0.68
  let sample = index + 1
  for (let attempt = 0; attempt < 12; attempt++) {
    const x = (halton(sample, 2) - 0.5) * w
    const y = (halton(sample, 3) - 0.5) * h
    if (isInRoundedRect(x, y, w, h, r)) {
      return { x: ox + x, y: oy + y, z: (halton(sample, 5) - 0.5) * 0.13, weight }
    }
    // Retries jump by count, so no two indices below count share a sample number: with count 100,
    // index 4 tries 5, 105, 205 and so on.
    sample += count
  }
  // Twelve misses in a row leave the particle at the centre.
  return { x: ox, y: oy, z: 0, weight }
}

/** Clockwise from the left end of the top edge; `position` is a part of the whole way round. */
function roundedRectPerimeterPoint(
  position: number,
  w: number,
  h: number,
  r: number,
  ox = 0,
  oy = 0,
  weight = 1.35,
): Point3 {
  const straightX = w - 2 * r
  const straightY = h - 2 * r
  const arc = (Math.PI * r) / 2
  const left = ox - w / 2
  const right = ox + w / 2
  const top = oy - h / 2
  const bottom = oy + h / 2
  const at = (x: number, y: number): Point3 => ({ x, y, z: 0.15, weight })
  const turn = (cx: number, cy: number, start: number, walked: number) => {
    const angle = start + ((walked / arc) * Math.PI) / 2
    return at(cx + r * Math.cos(angle), cy + r * Math.sin(angle))
  }

  // d is the distance still to walk, cut by each passed side or corner. For the wallet's 1.78 by
  // 1.08 outline with r 0.14, position 0.3 gives about 1.64; the top edge takes 1.5, and the 0.14
  // left ends about 59 degrees into the top right corner.
  let d = Math.min(0.999999, Math.max(0, position)) * (2 * straightX + 2 * straightY + 4 * arc)
  if (d < straightX) return at(left + r + d, top)
  d -= straightX
  if (d < arc) return turn(right - r, top + r, -Math.PI / 2, d)
  d -= arc
  if (d < straightY) return at(right, top + r + d)
  d -= straightY
  if (d < arc) return turn(right - r, bottom - r, 0, d)
  d -= arc
  if (d < straightX) return at(right - r - d, bottom)
  d -= straightX
  if (d < arc) return turn(left + r, bottom - r, Math.PI / 2, d)
  d -= arc
  if (d < straightY) return at(left, bottom - r - d)
  return turn(left + r, top + r, Math.PI, d - straightY)
}

/** How far `band` has come between two borders. */
const within = (band: number, from: number, to: number) => (band - from) / (to - from)

function onCircle(cx: number, cy: number, radius: number, angle: number, z: number, weight?: number): Point3 {
  return { x: cx + Math.cos(angle) * radius, y: cy + Math.sin(angle) * radius, z, weight }
}

// Symbols

function wallet(index: number, count: number): Point3 {
  const band = index / count
  if (band < 0.52) return roundedRectFillPoint(index, Math.floor(0.52 * count), 1.64, 0.94, 0.13, 0, 0.1)
  if (band < 0.78) return roundedRectPerimeterPoint(within(band, 0.52, 0.78), 1.78, 1.08, 0.14, 0, 0.1, 1.45)
  if (band < 0.86) return { x: lerp(-0.75, 0.75, within(band, 0.78, 0.86)), y: -0.2, z: 0.18, weight: 1.15 }
  if (band < 0.96) return roundedRectPerimeterPoint(within(band, 0.86, 0.96), 0.61, 0.31, 0.08, 0.585, 0.065, 1.65)
  const radius = index % 3 === 0 ? 0.047 : 0.028
  return onCircle(0.55, 0.065, radius, within(band, 0.96, 1) * TAU, 0.28, 1.7)
}

function key(index: number, count: number): Point3 {
  const band = index / count
  if (band < 0.34) {
    // Particles wind 53 times round, and each whole turn moves on to the next of five radii. A
    // band of 0.1 gives 15.59 turns, so radius 0.255 and 0.59 of a circle.
    const turns = 53 * (band / 0.34)
    const angle = (turns - Math.floor(turns)) * TAU
    const radius = lerp(0.255, 0.445, (Math.floor(turns) % 5) / 4)
    return onCircle(-0.48, -0.18, radius, angle, Math.sin(angle) * 0.1, 0.92)
  }
  if (band < 0.46) return onCircle(-0.48, -0.18, 0.45, within(band, 0.34, 0.46) * TAU, 0.18, 1.5)
  if (band < 0.56) return onCircle(-0.48, -0.18, 0.24, within(band, 0.46, 0.56) * TAU, 0.21, 1.45)
  if (band < 0.82) {
    const { line: rail, t } = twoLines(within(band, 0.56, 0.82))
    const y = lerp(0.02, 0.11, t) + (rail === 0 ? -0.035 : 0.035)
    return { x: lerp(-0.07, 0.94, t), y, z: 0.2, weight: 1.28 }
  }
  if (band < 0.96) {
    const { line: tooth, t } = twoLines(within(band, 0.82, 0.96))
    const y = tooth === 0 ? lerp(0.07, 0.3, t) : lerp(0.09, 0.25, t)
    return { x: tooth === 0 ? 0.64 : 0.81, y, z: 0.2, weight: 1.4 }
  }
  return { x: 0.94, y: lerp(0.08, 0.34, within(band, 0.96, 1)), z: 0.2, weight: 1.5 }
}

function twoLines(p: number): { line: number; t: number } {
  const line = Math.min(1, Math.floor(2 * p))
  return { line, t: 2 * p - line }
}

type Hub = readonly [x: number, y: number, z: number]

/**
 * NETWORK_EDGES names hubs by their place in this list, and network deals points out with index %
 * 7, so order and length matter to both.
 */
export const NETWORK_HUBS: readonly Hub[] = [
  [-0.82, -0.35, 0.08],
  [-0.2, -0.7, -0.12],
  [0.58, -0.48, 0.18],
  [0.84, 0.28, -0.08],
  [0.18, 0.68, 0.2],
  [-0.65, 0.5, -0.16],
  [0, 0, 0.32],
]

export const NETWORK_EDGES: readonly (readonly [from: number, to: number])[] = [
  [0, 6],
  [1, 6],
  [2, 6],
  [3, 6],
  [4, 6],
  [5, 6],
  [0, 1],
  [2, 3],
  [4, 5],
  [1, 4],
]

/** Edges bend a little, in turn to one side and the other. */
export function networkControl(edge: number): Hub {
  const [from, to] = NETWORK_EDGES[edge]
  const [ax, ay, az] = NETWORK_HUBS[from]
  const [bx, by, bz] = NETWORK_HUBS[to]
  const bend = edge % 2 === 0 ? 0.09 : -0.07
  // The middle of the edge is pushed sideways by a share of the edge's length. Edge 0 has its
  // middle at (-0.41, -0.175) and its control at about (-0.44, -0.10); the curve itself goes half
  // as far.
  return [(ax + bx) / 2 - (by - ay) * bend, (ay + by) / 2 + (bx - ax) * bend, (az + bz) / 2 + 0.08]
}

function network(index: number, count: number): Point3 {
  const hubPoints = Math.floor(0.24 * count)
  if (index < hubPoints) {
    const hub = index % 7
    const ring = Math.floor(index / 7)
    const [x, y, z] = NETWORK_HUBS[hub]
    const angle = (ring / Math.ceil(hubPoints / 7)) * TAU + hub * 0.31
    return onCircle(x, y, 0.025 + (ring % 4) * 0.012, angle, z + 0.12, 1.45)
  }
  const local = index - hubPoints
  // Edges get about equal shares of the remaining points, however long they are. With count 300,
  // 228 points remain, and local 100 gives 4.41, so edge 4 at t 0.41.
  const way = ((local + 0.5) / (count - hubPoints)) * NETWORK_EDGES.length
  const edge = Math.min(NETWORK_EDGES.length - 1, Math.floor(way))
  const t = way - edge
  const [from, to] = NETWORK_EDGES[edge]
  const a = NETWORK_HUBS[from]
  const b = NETWORK_HUBS[to]
  const control = networkControl(edge)
  const curve = (axis: 0 | 1 | 2) => (1 - t) * (1 - t) * a[axis] + 2 * (1 - t) * t * control[axis] + t * t * b[axis]
  const dx = b[0] - a[0]
  const dy = b[1] - a[1]
  // Dividing by the edge's length keeps the sideways scatter within 0.009 on long and short edges
  // alike; the floor avoids dividing by zero.
  const aside = ((halton(local + 1, 5) - 0.5) * 0.018) / Math.max(0.001, Math.hypot(dx, dy))
  return { x: curve(0) - dy * aside, y: curve(1) + dx * aside, z: curve(2), weight: 0.92 }
}

export const COINS: readonly (readonly [x: number, y: number])[] = [
  [-0.48, 0.24],
  [0.05, -0.06],
  [0.5, 0.32],
]

function coins(index: number): Point3 {
  const [x, y] = COINS[index % 3]
  const point = ellipseFill(index, 0.43, 0.22, x, y)
  // One of five layers, each 0.09 higher on the canvas and 0.05 nearer than the last.
  const layer = Math.floor(hash(index * 9.1) * 5)
  return { x: point.x, y: point.y - 0.09 * layer, z: point.z + 0.05 * layer }
}

function lock(index: number, count: number): Point3 {
  if (index / count < 0.67) return rectangleFill(index, 1.2, 0.95, 0, 0.32)
  // Angles from pi to twice pi have a negative sine, so the arc rises. It ends at y -0.12, just
  // inside the body, whose top is at -0.155.
  const angle = Math.PI + hash(index * 6.2) * Math.PI
  const radius = lerp(0.43, 0.59, hash(index * 8.7))
  return onCircle(0, -0.12, radius, angle, Math.sin(2 * angle) * 0.12)
}

function compare(index: number, count: number): Point3 {
  const band = index / count
  if (band < 0.42) return rectangleFill(index, 0.72, 1.25, -0.56, 0)
  if (band < 0.84) return rectangleFill(index, 0.72, 1.25, 0.56, 0)
  return { x: lerp(-0.28, 0.28, hash(index * 4.3)), y: index % 2 === 0 ? -0.2 : 0.22, z: 0.3 }
}

export const SHIELD: readonly (readonly [x: number, y: number])[] = [
  [-0.72, -0.62],
  [0, -0.9],
  [0.72, -0.62],
  [0.59, 0.32],
  [0, 0.94],
  [-0.59, 0.32],
]

function shield(index: number, count: number): Point3 {
  if (index / count < 0.22) {
    const way = hash(index * 3.8) * 6
    const side = Math.floor(way) % 6
    const t = way - Math.floor(way)
    const [ax, ay] = SHIELD[side]
    const [bx, by] = SHIELD[(side + 1) % 6]
    return { x: lerp(ax, bx, t), y: lerp(ay, by, t), z: 0.24 }
  }
  // These limits match the range that shieldHalfWidth covers. Rows are equally likely whatever
  // their width, so points lie denser near the tips.
  const y = lerp(-0.86, 0.9, hash(index * 5.3))
  const halfWidth = shieldHalfWidth(y)
  return { x: (hash(index * 8.1) - 0.5) * 2 * halfWidth, y, z: (hash(index * 9.7) - 0.5) * 0.24 }
}

/**
 * Three straight pieces that meet without a jump, at 0.7 for y -0.6 and 0.59 for y 0.3. Nothing is
 * clamped here, so y must stay within -0.86 to 0.9.
 */
function shieldHalfWidth(y: number): number {
  if (y < -0.6) return lerp(0.12, 0.7, (y + 0.86) / 0.26)
  if (y < 0.3) return lerp(0.7, 0.59, (y + 0.6) / 0.9)
  return lerp(0.59, 0.04, (y - 0.3) / 0.6)
}

function globe(index: number, count: number): Point3 {
  // Equal steps in y with the golden angle between neighbours cover a sphere evenly. The maximum
  // keeps a single particle from dividing by zero.
  const y = 1 - (2 * index) / Math.max(1, count - 1)
  const radius = Math.sqrt(Math.max(0, 1 - y * y))
  const angle = Math.PI * (3 - Math.sqrt(5)) * index
  return { x: Math.cos(angle) * radius, y, z: Math.sin(angle) * radius }
}

function book(index: number): Point3 {
  const side = index % 2 === 0 ? -1 : 1
  const u = hash(index * 3.4)
  const v = hash(index * 5.9)
  return {
    x: side * (0.05 + 0.85 * u),
    y: (v - 0.5) * 1.15 + u ** 1.7 * 0.13,
    z: 0.18 + (1 - u) * 0.22 + Math.sin(v * Math.PI) * 0.08,
  }
}

function rocket(index: number, count: number): Point3 {
  if (index / count < 0.7) {
    const { x, y, z } = ellipseFill(index, 0.43, 0.9, 0, -0.05)
    return { x, y: y - 0.15, z: z + (1 - Math.abs(x)) * 0.25 }
  }
  // f runs down the trail, which narrows from 0.5 wide at y 0.65 to 0.22 at y 1.35.
  const f = hash(index * 3.1)
  return {
    x: (hash(index * 5.2) - 0.5) * (0.5 - 0.28 * f),
    y: 0.65 + 0.7 * f,
    z: (hash(index * 9.3) - 0.5) * 0.3,
  }
}
