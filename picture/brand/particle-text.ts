// A short text as particles that gather from a cloud and later burst apart.
import { clamp } from "../clamp.ts"
import { hash, TAU } from "./particle-math.ts"

/** Places of ink around the text's centre, in reading order. */
export type TextSample = {
  /**
   * id is the point's rank, row by row, and feeds its motion in drawParticleText.
   */
  points: readonly { x: number; y: number; id: number }[]
  width: number
  height: number
  /** Pixels between two points. */
  step: number
}

export type TextDrawOptions = {
  sample: TextSample
  /** The text's centre on the canvas. */
  x: number
  y: number
  frame: number
  /** 0 scattered, 1 in place. */
  progress: number
  /** 0 in place, 1 gone. */
  dissolve: number
  seed: number
  color: string
  highlight: string
  /** Width of the cloud that the points come from. */
  spread: number
}

const MAX_CHARACTERS = 200
const MAX_PIXELS = 4096 * 4096
const INK = 110

const samples = new Map<string, TextSample>()

export function sampleText(text: string, size: number, weight: number, family: string, density = 34): TextSample {
  // JSON keeps the parts apart, which plain joining wouldn't when a text contains the separator.
  const key = JSON.stringify([text, size, weight, family, density])
  const known = samples.get(key)
  if (known) return known
  if (text === "" || !(size > 0)) return { points: [], width: 0, height: 0, step: 1 }
  const sample = readInk(text, size, `${weight} ${size}px ${family}`, density)
  // The whole cache goes at once, before the new entry, so at most 33 samples are held.
  if (samples.size > 32) samples.clear()
  samples.set(key, sample)
  // A player may draw while a face is still on its way; what was sampled in its stand-in doesn't last.
  if (document.fonts?.status === "loading") void document.fonts.ready.then(() => samples.clear())
  return sample
}

function readInk(text: string, size: number, font: string, density: number): TextSample {
  if (text.length > MAX_CHARACTERS) throw Error("PARTICLE_TEXT_TOO_LONG: 粒子文字最多 200 个字符")
  const canvas = document.createElement("canvas")
  const context = canvas.getContext("2d", { willReadFrequently: true })
  if (!context) throw Error("PARTICLE_TEXT_CANVAS: 无法创建栅格画布")
  context.font = font
  // The room beyond the measured advance is for ink that reaches past it.
  const width = Math.ceil(context.measureText(text).width + 0.4 * size)
  const height = Math.ceil(1.45 * size)
  // Checked before the canvas takes this size, so no oversized raster is allocated.
  if (width * height > MAX_PIXELS) throw Error("PARTICLE_TEXT_TOO_LARGE: 粒子文字栅格超过 16M 像素")

  canvas.width = width
  canvas.height = height
  // The new size reset everything.
  context.font = font
  context.textAlign = "center"
  context.textBaseline = "middle"
  context.fillStyle = "white"
  context.fillText(text, width / 2, height / 2)

  const { data } = context.getImageData(0, 0, width, height)
  // Size 68 at density 34 gives a step of 2 pixels; size 34 would give 1 and is raised to 1.5.
  const step = Math.max(1.5, size / Math.max(4, density))
  const points: { x: number; y: number; id: number }[] = []
  for (let y = step / 2; y < height; y += step) {
    for (let x = step / 2; x < width; x += step) {
      const alpha = data[(Math.floor(y) * width + Math.floor(x)) * 4 + 3]
      if (alpha > INK) points.push({ x: x - width / 2, y: y - height / 2, id: points.length })
    }
  }
  return { points, width, height, step }
}

export function drawParticleText(context: CanvasRenderingContext2D, options: TextDrawOptions): void {
  const { sample, x, y, frame, progress, dissolve, seed, color, highlight, spread } = options
  const radius = Math.max(0.75, 0.43 * sample.step)
  context.save()
  for (const point of sample.points) {
    // Different offsets on s draw separate hashes for one point, so delay, direction and place
    // don't move together.
    const s = 1.37 * point.id + 0.013 * seed
    // Each point waits for up to 0.45 of the progress and then takes 0.55, so all have arrived at
    // 1. A hash of 0.5 moves from 0.225 to 0.775.
    const t = clamp((progress - 0.45 * hash(s + 3)) / 0.55)
    const amount = t * t * (3 - 2 * t)
    if (amount === 0) continue
    const angle = hash(s + 81) * TAU
    // At full dissolve a point has flown 0.4 to 1.4 sample heights in its own direction, and its
    // alpha has reached 0.
    const burst = dissolve * sample.height * (0.4 + hash(s + 47))
    // The cloud's share shrinks as the point's own place grows, so without dissolve an amount of 1
    // leaves just the small drift.
    const scatterX = (hash(s + 13) - 0.5) * spread * (1 - amount)
    const scatterY = (hash(s + 29) - 0.5) * 0.6 * spread * (1 - amount)
    const drift = 0.6 * Math.sin(0.035 * frame + 1.71 * point.id)
    context.globalAlpha = amount * (1 - clamp(dissolve)) * (0.78 + 0.22 * hash(s + 71))
    context.fillStyle = point.id % 7 === 0 ? highlight : color
    context.beginPath()
    context.arc(
      x + scatterX + point.x * amount + Math.cos(angle) * burst + drift,
      y + scatterY + point.y * amount + Math.sin(angle) * burst,
      radius,
      0,
      TAU,
    )
    context.fill()
  }
  context.restore()
}
