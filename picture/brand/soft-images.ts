// Soft light as ready-made pictures. Browsers dither gradients and blur tile by tile, so that one frame drawn twice
// differs by a few levels; a stretched picture comes out the same every time.
import { clamp } from "../clamp.ts"
import { lerp } from "./particle-math.ts"

type Colors = readonly [center: string, middle: string, edge: string]
type Rgb = [red: number, green: number, blue: number]
type Pixel = (x: number, y: number) => readonly [red: number, green: number, blue: number, alpha: number]

const BACKDROP_WIDTH = 320

const GLOW_PIXELS = 128
/** Side of the square that a glow covers, in units of the outro's design. */
const GLOW_EXTENT = 1080
const GLOW_UNIT = GLOW_EXTENT / GLOW_PIXELS
/** Where the light ends: at 62 % of half the diagonal of a square of 840 units. */
const GLOW_RADIUS = Math.SQRT2 * 420 * 0.62
const GLOW_BLUR = 40 / GLOW_UNIT

const images = new Map<string, string>()

function remembered(key: string, draw: () => string): string {
  const image = images.get(key) ?? draw()
  images.set(key, image)
  return image
}

/** An opaque ground with the light above its middle and darker corners, to be stretched over the frame. */
export function backdropImage(width: number, height: number, colors: Colors): string {
  const rows = Math.max(1, Math.round((BACKDROP_WIDTH * height) / width))
  return remembered(`backdrop ${BACKDROP_WIDTH}x${rows} ${colors.join(" ")}`, () => {
    const [center, middle, edge] = colors.map(rgb)
    return pngAddress(BACKDROP_WIDTH, rows, (x, y) => {
      const u = (x + 0.5) / BACKDROP_WIDTH
      const v = (y + 0.5) / rows
      const far = Math.hypot((u - 0.5) / 1.2, (v - 0.36) / 0.95)
      const base = far <= 0.52 ? mix(center, middle, far / 0.52) : mix(middle, edge, clamp((far - 0.52) / 0.48))
      const corner = Math.hypot((u - 0.5) / (0.5 * Math.SQRT2), (v - 0.45) / (0.55 * Math.SQRT2))
      const shade = 0.42 * clamp((corner - 0.55) / 0.45)
      const [red, green, blue] = base.map(value => toByte(value * (1 - shade)))
      return [red, green, blue, 255]
    })
  })
}

/** A round glow on a transparent square. */
export function glowImage(color: string): string {
  return remembered(`glow ${color}`, () => {
    const light = glowLight()
    const [red, green, blue] = rgb(color)
    return pngAddress(GLOW_PIXELS, GLOW_PIXELS, (x, y) => [red, green, blue, toByte(255 * light[y * GLOW_PIXELS + x])])
  })
}

/** A cone of light, blurred along the rows and then along the columns. */
function glowLight(): Float64Array {
  const cone = new Float64Array(GLOW_PIXELS ** 2)
  const fromCenter = (at: number) => (at + 0.5 - GLOW_PIXELS / 2) * GLOW_UNIT
  for (let y = 0; y < GLOW_PIXELS; y++) {
    for (let x = 0; x < GLOW_PIXELS; x++) {
      cone[y * GLOW_PIXELS + x] = Math.max(0, 1 - Math.hypot(fromCenter(x), fromCenter(y)) / GLOW_RADIUS)
    }
  }
  return blurred(blurred(cone, 1, GLOW_PIXELS), GLOW_PIXELS, 1)
}

/** `step` leads to the next value along the blur, `line` to the next line of values. */
function blurred(values: Float64Array, step: number, line: number): Float64Array {
  const reach = Math.ceil(3 * GLOW_BLUR)
  const kernel = Array.from({ length: 2 * reach + 1 }, (_, tap) =>
    Math.exp(-((tap - reach) ** 2) / (2 * GLOW_BLUR ** 2)),
  )
  const sum = kernel.reduce((total, weight) => total + weight, 0)
  const inside = (at: number) => Math.min(GLOW_PIXELS - 1, Math.max(0, at))
  const result = new Float64Array(values.length)
  for (let row = 0; row < GLOW_PIXELS; row++) {
    for (let at = 0; at < GLOW_PIXELS; at++) {
      let total = 0
      for (let tap = 0; tap < kernel.length; tap++) {
        total += kernel[tap] * values[row * line + inside(at + tap - reach) * step]
      }
      result[row * line + at * step] = total / sum
    }
  }
  return result
}

const rgb = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16)) as Rgb
const mix = (from: Rgb, to: Rgb, share: number) => from.map((value, index) => lerp(value, to[index], share)) as Rgb
const toByte = (value: number) => Math.round(Math.min(255, Math.max(0, value)))

// The writer stores its data uncompressed: the pictures are small, and every browser gives the same bytes.

function pngAddress(width: number, height: number, pixel: Pixel): string {
  const row = 1 + 4 * width
  const raw = new Uint8Array(row * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) raw.set(pixel(x, y), y * row + 1 + 4 * x)
  }
  const header = [...bytesOf(width), ...bytesOf(height), 8, 6, 0, 0, 0]
  const file = [
    new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10]),
    ...chunk("IHDR", new Uint8Array(header)),
    ...chunk("IDAT", storedZlib(raw)),
    ...chunk("IEND", new Uint8Array()),
  ]
  return `data:image/png;base64,${btoa(file.map(binaryText).join(""))}`
}

const bytesOf = (value: number) => [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255]

function binaryText(bytes: Uint8Array): string {
  let text = ""
  for (const byte of bytes) text += String.fromCharCode(byte)
  return text
}

function chunk(type: string, data: Uint8Array): Uint8Array[] {
  const content = new Uint8Array(4 + data.length)
  content.set([...type].map(letter => letter.charCodeAt(0)))
  content.set(data, 4)
  return [new Uint8Array(bytesOf(data.length)), content, new Uint8Array(bytesOf(crc32(content)))]
}

const LARGEST_BLOCK = 65535

function storedZlib(data: Uint8Array): Uint8Array {
  const blocks = Math.max(1, Math.ceil(data.length / LARGEST_BLOCK))
  const stream = new Uint8Array(2 + 5 * blocks + data.length + 4)
  stream.set([0x78, 0x01])
  let at = 2
  for (let block = 0; block < blocks; block++) {
    const part = data.subarray(block * LARGEST_BLOCK, (block + 1) * LARGEST_BLOCK)
    const { length } = part
    const isLast = block === blocks - 1
    stream.set([isLast ? 1 : 0, length & 255, length >>> 8, ~length & 255, (~length >>> 8) & 255], at)
    stream.set(part, at + 5)
    at += 5 + length
  }
  stream.set(bytesOf(adler32(data)), at)
  return stream
}

function adler32(data: Uint8Array): number {
  let a = 1
  let b = 0
  for (const byte of data) {
    a = (a + byte) % 65521
    b = (b + a) % 65521
  }
  return ((b << 16) | a) >>> 0
}

function crc32(data: Uint8Array): number {
  let crc = 0xffffffff
  for (const byte of data) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
  }
  return (crc ^ 0xffffffff) >>> 0
}
