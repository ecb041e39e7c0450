// Without a graphics card the shaders need a third of a second for a frame. While the film plays there, the same city
// is sketched by the processor at half the size: near buildings first, so that every pixel is painted once.
// This part is the sketch's camera and its sheet of pixels.
import { type Cam, FOG_DENSITY, hexRGB, type Vec3 } from "./city-model.tsx"
import { TONE } from "./city-shaders.tsx"

export const SKETCH_W = 960
export const SKETCH_H = 540

/** The ray of pixel (x, y) is `corner + x * right + y * down`; its multiples are depths. */
export type Lens = { pos: Vec3; ahead: Vec3; corner: Vec3; right: Vec3; down: Vec3; focal: number }

export function lensOf({ pos, look, fov }: Cam): Lens {
  const way = look.map((value, axis) => value - pos[axis])
  const ahead = way.map(value => value / Math.hypot(...way)) as Vec3
  const level = Math.hypot(ahead[0], ahead[2])
  const focal = SKETCH_H / 2 / Math.tan((fov * Math.PI) / 360)
  const right = [-ahead[2], 0, ahead[0]].map(value => value / level / focal) as Vec3
  const down = [ahead[0] * ahead[1], -level * level, ahead[2] * ahead[1]].map(value => value / level / focal) as Vec3
  const corner = ahead.map((value, i) => value - (right[i] * (SKETCH_W - 1) + down[i] * (SKETCH_H - 1)) / 2) as Vec3
  return { pos, ahead, corner, right, down, focal }
}

export type Seen = { x: number; y: number; depth: number }

/** A point of the world, measured from the camera; divided by its depth, it is pixels from the sketch's middle. */
export function seen({ pos, ahead, right, down, focal }: Lens, x: number, y: number, z: number): Seen {
  const dx = x - pos[0]
  const dy = y - pos[1]
  const dz = z - pos[2]
  return {
    x: (dx * right[0] + dz * right[2]) * focal * focal,
    y: (dx * down[0] + dy * down[1] + dz * down[2]) * focal * focal,
    depth: dx * ahead[0] + dy * ahead[1] + dz * ahead[2],
  }
}

export const screenX = ({ x, depth }: Seen) => SKETCH_W / 2 + x / depth
export const screenY = ({ y, depth }: Seen) => SKETCH_H / 2 + y / depth

/** A colour as the shaders get it, from 0 to 255. */
export const linear = (hex: string) =>
  hexRGB(hex).map(value => 255 * (value < 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)) as Vec3

/** What the shaders make of a light from 0 to 255. */
export const toned = (light: number) => 255 * (light / 255) ** TONE

/** The same in sixteenths of a step, because the dark ones lie far apart on the screen. */
const TONED = Uint8Array.from({ length: 16 * 255 + 1 }, (_, light) => Math.round(toned(light / 16)))
const onScreen = (light: number) => TONED[light > 255 ? 16 * 255 : (16 * light) | 0]

export const pixel = (r: number, g: number, b: number) =>
  0xff000000 | (onScreen(b) << 16) | (onScreen(g) << 8) | onScreen(r)

export const unit = (value: number) => (value < 0 ? 0 : Math.min(value, 1))
export const fract = (value: number) => value - Math.floor(value)

const FOG = Float32Array.from({ length: 2048 }, (_, depth) => 1 - Math.exp(-((depth * FOG_DENSITY) ** 1.3)))
export const fogAt = (depth: number) => (depth >= 0 && depth < FOG.length ? FOG[depth | 0] : 1)

/** `painted` tells of each pixel how many can be skipped from there on; 0 is a pixel that is still open. */
export type Sheet = { pixels: Int32Array; painted: Uint16Array }

/** Paints the pixels of row y from `from` up to `to`. `middle` is that of the whole face in this row. */
export type Brush = (y: number, from: number, to: number, middle: number) => void

/** Hands the open stretches of a row to the brush, and closes them. */
export function paintRow({ painted }: Sheet, y: number, from: number, to: number, brush: Brush) {
  const row = y * SKETCH_W
  let x = from
  while (x < to) {
    const start = x
    if (painted[row + x]) {
      x += painted[row + x]
      continue
    }
    for (; x < to && !painted[row + x]; x++) painted[row + x] = to - x
    brush(y, start, x, (from + to) / 2)
  }
  painted[row + from] = x - from
}

const rowLeft = new Float32Array(SKETCH_H)
const rowRight = new Float32Array(SKETCH_H)

/** Paints what is still open of a face whose corners run counter-clockwise. */
export function paintFace(sheet: Sheet, corners: Seen[], brush: Brush) {
  const outline = corners.every(({ depth }) => depth >= 1) ? corners : cutAtCamera(corners)
  let top = SKETCH_H
  let bottom = 0
  for (let i = 0; i < outline.length; i++) {
    const a = outline[i]
    const b = outline[(i + 1) % outline.length]
    const ax = screenX(a)
    const ay = screenY(a)
    const by = screenY(b)
    const slope = (screenX(b) - ax) / (by - ay)
    const first = Math.max(0, Math.round(Math.min(ay, by)))
    const end = Math.min(SKETCH_H, Math.round(Math.max(ay, by)))
    const side = by > ay ? rowLeft : rowRight
    for (let y = first; y < end; y++) side[y] = ax + (y + 0.5 - ay) * slope
    top = Math.min(top, first)
    bottom = Math.max(bottom, end)
  }
  for (let y = top; y < bottom; y++) {
    const from = rowLeft[y] < 0 ? 0 : (rowLeft[y] + 0.5) | 0
    const to = rowRight[y] > SKETCH_W ? SKETCH_W : (rowRight[y] + 0.5) | 0
    if (from < to && sheet.painted[y * SKETCH_W + from] < to - from) paintRow(sheet, y, from, to, brush)
  }
}

function cutAtCamera(corners: Seen[]): Seen[] {
  return corners.flatMap((a, i) => {
    const b = corners[(i + 1) % corners.length]
    const t = (1 - a.depth) / (b.depth - a.depth)
    const crossing = t > 0 && t < 1 ? [{ x: a.x + (b.x - a.x) * t, y: a.y + (b.y - a.y) * t, depth: 1 }] : []
    return a.depth >= 1 ? [a, ...crossing] : crossing
  })
}
