// Maps and terrains, computed from one made-up relief: ridges of noise on the true lie of the land, cut by the true
// rivers. It shows what the ground is like, and is no survey.
import { clamp, lerp, noise2d } from "../../../../packages/scene/index.ts"
import { encodePng } from "../../../../service/render/stills/png.ts"
import type { Picture } from "../../paint/source.ts"
import { type Bbox, KM, MAPS, type Point, RIVERS } from "./geography.ts"

type Colour = readonly [red: number, green: number, blue: number]
type Relief = { width: number; height: number; metres: Float32Array; toRiver: Float32Array; cell: Point }

/** How high the land lies here and there, in metres. */
// biome-ignore format: one landscape a line
const LIE_OF_THE_LAND: readonly (readonly [lon: number, lat: number, metres: number])[] = [
  [105.5, 30, 340], [104.5, 29.6, 390], [106.5, 29.6, 330], [107.6, 30.2, 480], [105.4, 28.9, 300], [104.6, 28.8, 330],
  [106.1, 28.6, 800], [107, 28.4, 1050], [105.8, 28.2, 900], [106.9, 27.8, 950], [106.7, 26.6, 1120], [105.3, 27.3, 1550],
  [104.3, 26.9, 2200], [105.2, 25.9, 1500], [102.7, 25, 1900], [101, 25.5, 2150], [103.7, 25.5, 1950], [102.8, 27.9, 2800],
  [101, 28.5, 3700], [100, 29.6, 4300], [100, 27, 3100], [102.2, 29.6, 3000], [102.5, 26.6, 2300], [104, 28, 1500],
  [109, 27.7, 620], [108.2, 27.2, 800], [110.3, 28.3, 420], [111, 27.5, 360], [112.6, 27, 110], [112.6, 28.6, 50],
  [108.6, 24, 330], [110.3, 25.1, 200], [109.4, 24.4, 140], [111.4, 25.1, 620], [113, 25.6, 420], [110.2, 26.2, 700],
  [104.5, 23.9, 1400], [102, 23.9, 1550], [108.5, 25.6, 650], [109.3, 29.5, 850], [112.6, 24, 250],
]

function levelAt(lon: number, lat: number): number {
  let [sum, weights] = [0, 0]
  for (const [x, y, metres] of LIE_OF_THE_LAND) {
    const weight = 1 / ((lon - x) ** 2 + (lat - y) ** 2 + 0.05) ** 2
    sum += metres * weight
    weights += weight
  }
  return sum / weights
}

/** The same for the shares of a box, computed at few points only. */
function levels([west, south, east, north]: Bbox): (u: number, v: number) => number {
  const steps = 48
  const at = (column: number, row: number) => levelAt(lerp(west, east, column / steps), lerp(north, south, row / steps))
  const table = Array.from({ length: (steps + 2) ** 2 }, (_, i) => at(i % (steps + 2), Math.floor(i / (steps + 2))))
  return (u, v) => {
    const [column, row] = [Math.floor(u * steps), Math.floor(v * steps)]
    const corner = row * (steps + 2) + column
    const across = (from: number) => lerp(table[from], table[from + 1], u * steps - column)
    return lerp(across(corner), across(corner + steps + 2), v * steps - row)
  }
}

/** Kilometres from every cell to the nearest river: two sweeps over the grid. */
function distances(bbox: Bbox, width: number, height: number, [across, down]: Point): Float32Array {
  const field = new Float32Array(width * height).fill(1e4)
  for (const line of Object.values(RIVERS)) {
    for (let i = 1; i < line.length; i++) {
      const [x0, y0, x1, y1] = [line[i - 1], line[i]].flatMap(([lon, lat]) => [
        ((lon - bbox[0]) / (bbox[2] - bbox[0])) * (width - 1),
        ((bbox[3] - lat) / (bbox[3] - bbox[1])) * (height - 1),
      ])
      const steps = Math.ceil(2 * Math.max(Math.abs(x1 - x0), Math.abs(y1 - y0))) || 1
      for (let step = 0; step <= steps; step++) {
        const [x, y] = [Math.round(lerp(x0, x1, step / steps)), Math.round(lerp(y0, y1, step / steps))]
        if (x >= 0 && x < width && y >= 0 && y < height) field[y * width + x] = 0
      }
    }
  }
  const slant = Math.hypot(across, down)
  const sweep = (x: number, y: number, back: number) => {
    const at = y * width + x
    const reach = (dx: number, dy: number, cost: number) => {
      const [nx, ny] = [x + dx, y + dy]
      if (nx < 0 || nx >= width || ny < 0 || ny >= height) return
      field[at] = Math.min(field[at], field[ny * width + nx] + cost)
    }
    reach(back, 0, across)
    reach(0, back, down)
    reach(back, back, slant)
    reach(-back, back, slant)
  }
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) sweep(x, y, -1)
  for (let y = height - 1; y >= 0; y--) for (let x = width - 1; x >= 0; x--) sweep(x, y, 1)
  return field
}

const noise = noise2d("chishui")

/** From 0 in the valleys to about 1 on the crests; `wave` is the width of the largest ridges in kilometres. */
function ridges(east: number, north: number, wave: number, octaves: number): number {
  const bend = (at: number) => 0.2 * wave * noise(east / (2.3 * wave) + at, north / (2.3 * wave) - at)
  let [x, y] = turned(east + bend(3), north + bend(11), 0.7)
  let [sum, most, strength, weight] = [0, 0, 1, 1]
  for (let octave = 0, size = wave; octave < octaves; octave++, size /= 2.1) {
    // The land is folded from the south-west to the north-east, so its great ridges are longer that way.
    const long = octave ? 1 : 1.6
    const crest = (1 - Math.abs(noise(x / (size * long) + 17.3 * octave, y / size + 5.1))) ** 2
    sum += crest * strength * weight
    most += strength
    weight = clamp(crest * 1.7)
    strength *= 0.5
    // Every size of ridge has a direction of its own, or the grid of the noise shows.
    ;[x, y] = turned(x, y, 1.1)
  }
  return sum / most
}

const turned = (x: number, y: number, angle: number): Point => [
  x * Math.cos(angle) + y * Math.sin(angle),
  y * Math.cos(angle) - x * Math.sin(angle),
]

function reliefOf(bbox: Bbox, width: number, height: number, wave: number, octaves: number): Relief {
  const cell: Point = [((bbox[2] - bbox[0]) * KM[0]) / (width - 1), ((bbox[3] - bbox[1]) * KM[1]) / (height - 1)]
  const toRiver = distances(bbox, width, height, cell)
  const metres = new Float32Array(width * height)
  const level = levels(bbox)
  for (let y = 0; y < height; y++) {
    const lat = lerp(bbox[3], bbox[1], y / (height - 1))
    for (let x = 0; x < width; x++) {
      const lon = lerp(bbox[0], bbox[2], x / (width - 1))
      const base = level(x / (width - 1), y / (height - 1))
      const crests = ridges(lon * KM[0], lat * KM[1], wave, octaves) * Math.min(1500, 1.1 * base + 60)
      // A great valley on a small map would be narrower than its river's line.
      const valley = Math.max(1.8, 2 * cell[0])
      const slope = 1 - Math.exp(-toRiver[y * width + x] / valley)
      metres[y * width + x] = 0.55 * base + (0.15 * base + crests) * slope
    }
  }
  return { width, height, metres, toRiver, cell }
}

/** The ground's direction in every cell, x to the east and y to the north; heights count `steeper` times. */
function normalsOf({ width, height, metres, cell }: Relief, steeper: number) {
  return (at: number) => {
    const [x, y] = [at % width, Math.floor(at / width)]
    const [left, right] = [Math.max(0, x - 1), Math.min(width - 1, x + 1)]
    const [up, down] = [Math.max(0, y - 1), Math.min(height - 1, y + 1)]
    const east = (metres[y * width + right] - metres[y * width + left]) / (1000 * cell[0] * (right - left))
    const north = (metres[up * width + x] - metres[down * width + x]) / (1000 * cell[1] * (down - up))
    const length = Math.hypot(east * steeper, north * steeper, 1)
    return [(-east * steeper) / length, (-north * steeper) / length, 1 / length] as const
  }
}

const LIGHT = [-0.5, 0.62, 0.605] as const

type Tints = readonly (readonly [height: number, ...colour: Colour])[]

/** A colour for every height; between two of them they mix. */
function ramp(tints: Tints): (height: number) => Colour {
  const [steps, top] = [500, tints[tints.length - 1][0]]
  const colours = Array.from({ length: steps + 1 }, (_, i): Colour => {
    const height = (i / steps) * top
    const above = Math.max(
      1,
      tints.findIndex(([from]) => from >= height),
    )
    const [[from, ...low], [to, ...high]] = [tints[above - 1], tints[above]]
    const k = (height - from) / (to - from)
    return [lerp(low[0], high[0], k), lerp(low[1], high[1], k), lerp(low[2], high[2], k)]
  })
  return height => colours[Math.round(clamp(height / top) * steps)]
}

const mapTint = ramp([
  [0, 38, 58, 56],
  [350, 46, 68, 60],
  [800, 70, 82, 62],
  [1400, 98, 92, 66],
  [2200, 122, 104, 78],
  [3200, 140, 126, 106],
  [4600, 178, 172, 162],
])

const groundTint = ramp([
  [0, 96, 112, 70],
  [0.16, 104, 116, 72],
  [0.4, 84, 100, 64],
  [0.62, 118, 110, 78],
  [0.85, 150, 134, 102],
  [1, 176, 164, 138],
])

/** An image of raw pixels, as the painter's marks are SVG. */
function raster(width: number, height: number, colourAt: (at: number) => Colour): string {
  const pixels = new Uint8ClampedArray(4 * width * height).fill(255)
  for (let at = 0; at < width * height; at++) {
    const colour = colourAt(at)
    for (let part = 0; part < 3; part++) pixels[4 * at + part] = colour[part]
  }
  const data = new Uint8Array(pixels.buffer)
  const png = Buffer.from(encodePng({ width, height, data })).toString("base64")
  return `<image width="${width}" height="${height}" href="data:image/png;base64,${png}"/>`
}

/** The basemap of a plate. */
export function map(name: string): Picture {
  const [width, height] = [1600, 900]
  const paint = () => {
    const bbox = MAPS[name]
    const span = (bbox[2] - bbox[0]) * KM[0]
    const relief = reliefOf(bbox, width, height, clamp(span / 14, 24, 70), 6)
    const normal = normalsOf(relief, 1.1 + span / 330)
    return raster(width, height, at => {
      const [x, y, z] = normal(at)
      const light = 0.3 + 0.98 * clamp(x * LIGHT[0] + y * LIGHT[1] + z * LIGHT[2])
      const [red, green, blue] = mapTint(relief.metres[at])
      return [red * light, green * light, blue * light]
    })
  }
  return { paint, size: [width, height], quality: 0.62 }
}

/** The sizes of the scenes' grids. */
const GRID = [769, 433] as const

/** The ground of a flight: its heights, its colours and how it catches the light. `dusk` darkens it for the night. */
export function terrain(bbox: Bbox, dusk = 0): Record<"height" | "ground" | "normal", Picture> {
  const reliefs = new Map<number, Relief>()
  const relief = (scale: number) => {
    const [width, height] = GRID.map(size => Math.round((size - 1) * scale) + 1)
    if (!reliefs.has(scale)) reliefs.set(scale, reliefOf(bbox, width, height, 8.5, 6))
    return reliefs.get(scale)!
  }
  const range = ({ metres }: Relief) => {
    const [low, high] = [metres.reduce((a, b) => Math.min(a, b)), metres.reduce((a, b) => Math.max(a, b))]
    return (at: number) => (metres[at] - low) / (high - low)
  }
  const heights = () => {
    const grid = relief(0.5)
    const share = range(grid)
    return raster(grid.width, grid.height, at => {
      const grey = 255 * share(at)
      return [grey, grey, grey]
    })
  }
  const ground = () => {
    const grid = relief(3)
    const [share, normal] = [range(grid), normalsOf(grid, 1.5)]
    return raster(grid.width, grid.height, at => {
      const [x, y, z] = normal(at)
      const light = (1 - dusk) * (0.5 + 0.78 * clamp(x * LIGHT[0] + y * LIGHT[1] + z * LIGHT[2]))
      const [column, row] = [at % grid.width, Math.floor(at / grid.width)]
      const woods = clamp(
        0.5 + noise(column / 55, row / 55) + 0.6 * noise(column / 13, row / 13) + 0.4 * noise(column / 4, row / 4),
      )
      const steep = clamp((0.86 - z) * 4)
      const colour = groundTint(share(at))
      const part = (i: number, wood: number, rock: number) =>
        light * lerp(lerp(colour[i], wood, 0.5 * woods * (1 - steep)), rock, 0.45 * steep)
      const shore = clamp(1.6 - grid.toRiver[at] / 0.11)
      const water = clamp(1.5 - grid.toRiver[at] / 0.055)
      const wet = (dry: number, sand: number, river: number) => lerp(lerp(dry, sand, 0.7 * shore), river, water)
      return [wet(part(0, 52, 128), 168, 92), wet(part(1, 74, 112), 156, 134), wet(part(2, 50, 88), 122, 150)]
    })
  }
  const normal = () => {
    const grid = relief(1)
    const directionAt = normalsOf(grid, 2)
    return raster(grid.width, grid.height, at => {
      const [x, y, z] = directionAt(at)
      return [127.5 + 127.5 * x, 127.5 + 127.5 * y, 127.5 + 127.5 * z]
    })
  }
  // Lossless: a step of grey is five metres and more.
  return {
    height: { paint: heights, size: [385, 217], width: 385, quality: 1 },
    ground: { paint: ground, size: [2305, 1297], width: 2304, quality: 0.55 },
    normal: { paint: normal, size: [769, 433], width: 384, quality: 0.7 },
  }
}
