// The two canvases of chapter 1: lamps that come on with the typing, and the ground on which the city will stand.
import { clamp, seeded } from "@quenlomir/scene"
import { H, inCubic, LIME, outExpo, rgba, W, WARM } from "./clock.tsx"

/** The bar on which word or character i lands: one on each eighth note. */
export const keyAt = (i: number) => 3.5 + i * 0.125

/** `at` is the word or character that lights it. */
export type Bokeh = { x: number; y: number; r: number; a: number; warm: boolean; at: number; drift: number }

/**
 * `n` is the number of words or characters, and each of them lights `per` lamps. With 5, lamps 0
 * to 4 belong to the first and 5 to 9 to the second.
 */
export function bokehs(n: number, per = 5): Bokeh[] {
  // A fixed seed gives the same lamps on every call. The values depend on the order of the draws,
  // so an added or moved `r()` rearranges the lamps.
  const r = seeded("ov-bokeh")
  return Array.from({ length: n * per }, (_, i) => {
    // About six in ten are far lamps: small, brighter and slow. The near ones are large, faint and
    // drift more than three times as fast, which gives depth.
    const far = r() < 0.6
    return {
      x: 60 + 1800 * r(),
      y: 120 + 820 * r(),
      r: far ? 10 + 22 * r() : 34 + 60 * r(),
      a: far ? 0.35 + 0.4 * r() : 0.12 + 0.18 * r(),
      warm: r() > 0.14,
      at: Math.floor(i / per),
      drift: far ? 0.3 : 1,
    }
  })
}

type Context = CanvasRenderingContext2D

/**
 * Clears before the callers decide whether to draw, so a canvas whose time is over is left empty
 * instead of keeping its last picture.
 */
function cleared(canvas: HTMLCanvasElement | null): Context | null {
  const context = canvas?.getContext("2d") ?? null
  context?.clearRect(0, 0, W, H)
  return context
}

/**
 * Stops of one colour that differ in alpha. It returns the gradient so that the call can stand
 * where a fill is expected.
 */
function fading(gradient: CanvasGradient, hex: string, ...stops: [at: number, alpha: number][]) {
  for (const [at, alpha] of stops) gradient.addColorStop(at, rgba(hex, alpha))
  return gradient
}

function disc(context: Context, x: number, y: number, radius: number, fill: string | CanvasGradient) {
  context.fillStyle = fill
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

export function drawBokeh(canvas: HTMLCanvasElement | null, b: number, lamps: Bokeh[]) {
  const context = cleared(canvas)
  // The lamps go out between bars 8.2 and 8.8, while the grid comes up from 8.4.
  const fade = 1 - clamp((b - 8.2) / 0.6)
  if (!context || fade <= 0) return
  for (const lamp of lamps.filter(({ at }) => b >= keyAt(at))) {
    const alpha = lamp.a * outExpo((b - keyAt(lamp.at)) / 0.25) * fade
    // A sway of 10 pixels either way plus a steady 6 to the left per bar, both scaled by the
    // lamp's drift.
    const x = lamp.x + (Math.sin(0.9 * b + lamp.at) * 10 - (b - 3) * 6) * lamp.drift
    const y = lamp.y - (b - 3) * 4 * lamp.drift
    const light = context.createRadialGradient(x, y, 0, x, y, lamp.r)
    // The gradient ends at alpha 0 on the rim of the disc, so no edge shows.
    disc(context, x, y, lamp.r, fading(light, lamp.warm ? WARM : LIME, [0, alpha], [0.62, 0.55 * alpha], [1, 0]))
  }
}

export const HORIZON = 430

/** A point Y above the ground and z ahead of the camera. */
const onStage = (X: number, Y: number, z: number) => [960 + (900 * X) / z, HORIZON + (900 * (60 - Y)) / z] as const

/**
 * On an empty path the first lineTo acts as a moveTo, so the points need no special start.
 */
function strokeThrough(context: Context, points: (readonly [number, number])[], style: string | CanvasGradient) {
  context.strokeStyle = style
  context.beginPath()
  for (const point of points) context.lineTo(...point)
  context.stroke()
}

export function drawGrid(canvas: HTMLCanvasElement | null, b: number) {
  const context = cleared(canvas)
  const gridA = clamp((b - 8.4) / 0.4)
  if (!context || gridA <= 0) return
  // How far the camera has travelled: a steady 380 per bar, plus a rush of 2600 that builds from
  // bar 9.15 to bar 10.
  const camZ = 380 * (b - 8.4) + 2600 * inCubic((b - 9.15) / 0.85)

  context.lineWidth = 1.4
  // Lines running away from the viewer. They lie along the camera's path and look the same
  // wherever it stands, so camZ plays no part.
  for (let i = -14; i <= 14; i++) {
    const [far, near] = [6000, 45].map(z => onStage(100 * i + 50, 0, z))
    const nearing = context.createLinearGradient(0, far[1], 0, near[1])
    strokeThrough(context, [far, near], fading(nearing, LIME, [0, 0], [1, 0.38 * gridA]))
  }
  // Lines across the ground stand at fixed multiples of 100 and come closer as camZ grows. The
  // loop starts at the first one not yet passed and takes about 60.
  for (let j = Math.ceil(camZ / 100); j < camZ / 100 + 60; j++) {
    // onStage divides by the distance, so a line at or behind the camera would give useless
    // positions.
    if (100 * j - camZ < 40) continue
    const [, y] = onStage(0, 0, 100 * j - camZ)
    const across = [0, W].map(x => [x, y] as const)
    strokeThrough(context, across, rgba(LIME, 0.3 * gridA * clamp((y - HORIZON) / 120)))
  }
  drawImpact(context, (b - 9.02) / 0.7, gridA)
  drawPillars(context, b, camZ, gridA)
  // A band of haze, strongest at 290 + 0.6 × 230 = 428, right at the horizon.
  context.fillStyle = fading(context.createLinearGradient(0, 290, 0, 520), LIME, [0, 0], [0.6, 0.14 * gridA], [1, 0])
  context.fillRect(0, 290, W, 230)
}

function drawImpact(context: Context, ring: number, gridA: number) {
  if (ring <= 0 || ring >= 1) return
  // The ring lies on the ground around a point 3000 ahead of the camera, and widens from 120 to
  // 3320.
  const radius = 120 + 3200 * outExpo(ring)
  // 97 points for 96 steps: the last repeats the first and closes the ring.
  const points = Array.from({ length: 97 }, (_, k) => (k / 96) * 2 * Math.PI)
    .map(angle => [radius * Math.cos(angle), 3000 + radius * Math.sin(angle)])
    .filter(([, z]) => z >= 40)
    .map(([X, z]) => onStage(X, 0, z))
  context.lineWidth = 3
  strokeThrough(context, points, rgba(LIME, 0.85 * (1 - ring) * gridA))
}

function drawPillars(context: Context, b: number, camZ: number, gridA: number) {
  // Seeded anew on each call, so the pillars keep their places from frame to frame.
  const r = seeded("ov-grid-pillars")
  for (let i = 0; i < 420; i++) {
    // All five values are drawn before any pillar is skipped. Otherwise a skipped one would shift
    // the numbers of those after it, and the city would jump.
    const [ix, iz, hh, warm, jitter] = [Math.floor(26 * r()) - 13, Math.floor(60 * r()), r(), r() > 0.14, r()]
    // The two columns around the middle, near X = -50 and 50, stay free as the camera's way.
    const isAvenue = ix === 0 || ix === -1
    const X = 100 * ix + 50 + (jitter - 0.5) * 30
    const Z = 300 + 100 * iz
    const z = Z - camZ
    // Pillars rise in a wave from the point at X = 0, Z = 3000. One 1600 away starts 0.35 bar
    // after bar 9.05, at 9.4.
    const grow = outExpo((b - 9.05 - (Math.hypot(X, Z - 3000) / 3200) * 0.7) / 0.3)
    if (isAvenue || grow <= 0 || z < 40) continue
    const [x, foot] = onStage(X, 0, z)
    // Squaring makes tall pillars rare, and the exponent lowers them towards the sides. With hh =
    // 0.5 and X = 450 the full height is 30 + 130 × 0.61, about 109.
    const [, top] = onStage(X, (30 + 520 * hh ** 2 * Math.exp(-Math.abs(X) / 900)) * grow, z)
    if (x < -80 || x > W + 80) continue

    const width = clamp((900 * 26) / z, 1.5, 14)
    // Fades a pillar out between 320 and 60 ahead of the camera, so it is gone before the cut at
    // 40.
    const alpha = clamp(1.5 * grow) * gridA * clamp((z - 60) / 260)
    const color = warm ? WARM : LIME
    const rising = context.createLinearGradient(0, foot, 0, top)
    context.fillStyle = fading(rising, color, [0, 0.8 * alpha], [0.7, 0.35 * alpha], [1, 0])
    context.fillRect(x - width / 2, top, width, foot - top)
    disc(context, x, foot, clamp(0.6 * width, 1.4, 7), rgba(color, alpha))
  }
}
