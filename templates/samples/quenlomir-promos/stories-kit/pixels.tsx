// The landscape on a small canvas, shown in square blocks.
import { lerp } from "@quenlomir/scene"
import {
  BANK,
  BANK_EDGE,
  CLOUDS,
  cloudAt,
  cloudPath,
  FAR,
  K,
  type LT,
  layer,
  MOON,
  MOON_R,
  NEAR,
  RIVER,
  ridge,
  ridgeLine,
  stars,
} from "./landscape.tsx"
import { WATER_LINES } from "./line-world.tsx"
import { leafWidth } from "./paper-world.tsx"
import { reedGeo } from "./reeds.tsx"
import type { State } from "./state.tsx"
import { cached, H, line, mix, nz, type Pal, taper, W } from "./tools.tsx"

export type Ctx = CanvasRenderingContext2D
type Rgb = readonly [r: number, g: number, b: number]
/**
 * The canvas is shared: the next call for the same kind paints over it, so it has to be used
 * before then.
 */
export type Base = { c: HTMLCanvasElement; w: number; h: number }

/**
 * Keyed by the whole path text, which suits outlines that stay the same. The swaying reeds are
 * built afresh instead, or the cache would gain new entries with every frame.
 */
export const path2d = (d: string) => cached(`path ${d}`, () => new Path2D(d))

/**
 * One canvas for each key, resized on demand. Setting a width or height wipes a canvas and resets
 * its context even when the value is the same, hence the comparisons.
 */
export function canvasFor(key: string, w: number, h: number): HTMLCanvasElement {
  const canvas = cached(`canvas ${key}`, () => document.createElement("canvas"))
  if (canvas.width !== w) canvas.width = w
  if (canvas.height !== h) canvas.height = h
  return canvas
}

/**
 * quantize reads the whole picture back, which this option is meant for. It counts only on the
 * first request for a canvas's context, so the canvases here should get theirs through this
 * function.
 */
const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext("2d", { willReadFrequently: true })!

/**
 * Paints back to front, either as flat areas or as outlines. The scale is canvas pixels per film
 * unit, so the same coordinates serve both base canvases.
 */
export function paintWorld(o: Ctx, S: State, pal: Pal, scale: number, mode: "fill" | "line"): void {
  const { ink, paper, mist } = pal
  const isLine = mode === "line"
  // Replaces the whole matrix, so no layer inherits the one before and no save or restore is
  // needed. At scale 1/8 with s = 2 and ox = 100, the point x = 50 lands at (100 + 2 * 50) / 8 =
  // 25.
  const set = ({ s, ox, oy }: LT, dx = 0, dy = 0) =>
    o.setTransform(scale * s, 0, 0, scale * s, scale * (ox + s * dx), scale * (oy + s * dy))
  const fill = (path: Path2D, colour: string) => {
    o.fillStyle = colour
    o.fill(path)
  }
  const stroke = (path: Path2D, width: number, colour = paper) => {
    o.strokeStyle = colour
    o.lineWidth = width
    o.stroke(path)
  }
  const [moon, cloud, far, near, river, bank] = [K.moon, K.cloud, K.far, K.near, K.river, K.bank].map(depth =>
    layer(S.cam, depth),
  )

  o.resetTransform()
  o.lineCap = o.lineJoin = "round"
  o.fillStyle = isLine ? ink : skyOf(o, pal, scale)
  o.fillRect(0, 0, W * scale, H * scale)
  o.fillStyle = paper
  for (const { x, y, ph } of stars()) {
    // The phase picks the stars, so the same ones are left out in every frame: 0.3 gives 0.1 and
    // is drawn, 0.1 gives 0.7 and is not. Rounding down keeps a star on one whole pixel.
    if ((7 * ph) % 1 < 0.55) o.fillRect(Math.floor(x * scale), Math.floor(y * scale), 1, 1)
  }

  set(moon)
  o.beginPath()
  o.arc(MOON.x, MOON.y, MOON_R, 0, 2 * Math.PI)
  if (isLine) {
    o.strokeStyle = paper
    o.lineWidth = 2.6
    o.stroke()
  } else o.fill()

  for (const [i, one] of CLOUDS.entries()) {
    set(cloud, ...cloudAt(one, S.cover, S.T))
    const outline = path2d(cloudPath(one.w, one.h, one.bumps, one.salt))
    // In line mode the ink filling hides the moon's outline behind the cloud.
    fill(outline, isLine ? ink : mix(ink, mist, 0.45 + 0.04 * i))
    if (isLine) stroke(outline, 2.4 / cloud.s)
  }

  set(far)
  if (isLine) stroke(path2d(ridgeLine(...FAR)), 2.2 / far.s)
  else fill(path2d(ridge(...FAR)), mix(ink, mist, 0.38))
  set(near)
  if (isLine) stroke(path2d(ridgeLine(...NEAR)), 2.4 / near.s)
  else fill(path2d(ridge(...NEAR)), mix(ink, mist, 0.18))

  set(river)
  if (isLine) {
    o.globalAlpha = 0.5
    stroke(path2d(WATER_LINES.map(y => `M-1000 ${y}H3000`).join("")), 1.5 / river.s)
    // Without this the bank and the reeds would be drawn half transparent too.
    o.globalAlpha = 1
  } else {
    o.fillStyle = mix(ink, mist, 0.3)
    o.fillRect(RIVER.x, RIVER.y, RIVER.width, RIVER.height)
    o.fillStyle = paper
    // Clouds take the moon off the water too.
    o.globalAlpha = 1 - 0.6 * S.cover
    for (let i = 0; i < 9; i++) {
      const width = 110 - 10 * i
      // The sideways shift goes in steps of 8 units, which is one pixel of the pixel canvas at
      // layer scale 1, so the glints hop instead of sliding.
      o.fillRect(MOON.x - width / 2 + 8 * Math.round(2 * nz(1.2 * S.T, i)), 704 + 20 * i, width, 8)
    }
    o.globalAlpha = 1
  }

  set(bank)
  if (isLine) stroke(path2d(BANK_EDGE), 2.4 / bank.s)
  else fill(path2d(BANK), mix(ink, "#000000", 0.3))
  for (const { stalk, leaves, plume, w } of reedGeo(S.T)) {
    if (isLine) {
      stroke(new Path2D([stalk, ...leaves].map(line).join("")), 2.1 / bank.s)
      continue
    }
    const dark = mix(ink, "#000000", 0.5)
    fill(new Path2D(taper(stalk, s => (w + 3) * (1 - 0.7 * s))), dark)
    for (const leaf of leaves) fill(new Path2D(taper(leaf, leafWidth(w + 2))), dark)
    // Of the four strands only the first is drawn, as one thick stroke. A reed that is still
    // growing has an empty list.
    if (plume.length) stroke(new Path2D(line(plume[0])), 5, mix(ink, mist, 0.6))
  }
  o.resetTransform()
}

/**
 * Measured in canvas pixels, because the sky is filled while the transform is reset.
 */
function skyOf(o: Ctx, { ink, mist }: Pal, scale: number): CanvasGradient {
  const sky = o.createLinearGradient(0, 0, 0, H * scale)
  sky.addColorStop(0, mix(ink, "#000000", 0.3))
  sky.addColorStop(0.6, mix(ink, mist, 0.32))
  sky.addColorStop(1, mix(ink, mist, 0.2))
  return sky
}

/** The nearest colour of the palette for every pixel; of two that are equally near, the earlier. */
export function quantize(o: Ctx, w: number, h: number, palette: readonly Rgb[]): void {
  const image = o.getImageData(0, 0, w, h)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    // The palette must not be empty, or there would be no colour to write back.
    let [least, nearest] = [Number.POSITIVE_INFINITY, palette[0]]
    for (const colour of palette) {
      const [r, g, b] = [data[i] - colour[0], data[i + 1] - colour[1], data[i + 2] - colour[2]]
      // The weights make a difference in green count most: an error of 10 costs 59 in green, 30 in
      // red and 11 in blue. Squares are enough for comparing, so no root is taken.
      const distance = 0.3 * r * r + 0.59 * g * g + 0.11 * b * b
      if (distance < least) [least, nearest] = [distance, colour]
    }
    data.set([nearest[0], nearest[1], nearest[2], 255], i)
  }
  o.putImageData(image, 0, 0)
}

/**
 * Mostly dark to light, which lets the darker colour win most ties in quantize. The parsing
 * expects six-digit hex, so "#102030" becomes 16, 32, 48.
 */
const pixelPalette = ({ ink, paper, glow, mist }: Pal): Rgb[] =>
  [
    mix(ink, "#000000", 0.55),
    mix(ink, "#000000", 0.3),
    ink,
    ...[0.14, 0.26, 0.4, 0.55, 0.75].map(t => mix(ink, mist, t)),
    mist,
    mix(mist, paper, 0.5),
    paper,
    glow,
  ].map(hex => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Rgb)

/**
 * Film units per canvas pixel. These must divide W and H evenly: a canvas cuts fractions off its
 * size, so canvasFor would find a mismatch and reset it on each call.
 */
const NATIVE = { line: 2, pixel: 8 }
export type BaseKind = keyof typeof NATIVE

export function baseCanvas(kind: BaseKind, S: State, pal: Pal): Base {
  const [w, h] = [W / NATIVE[kind], H / NATIVE[kind]]
  const c = canvasFor(kind, w, h)
  const o = contextOf(c)
  paintWorld(o, S, pal, 1 / NATIVE[kind], kind === "pixel" ? "fill" : "line")
  if (kind === "pixel") quantize(o, w, h, pixelPalette(pal))
  return { c, w, h }
}

export function drawPixelFrame(ctx: Ctx, S: State, pal: Pal, block: number, kind: BaseKind): void {
  const { c, w, h } = baseCanvas(kind, S, pal)
  const native = NATIVE[kind]
  ctx.imageSmoothingEnabled = false
  // The base is already as coarse as the blocks asked for, so it is only enlarged, unsmoothed and
  // with sharp edges.
  if (block <= native) {
    ctx.drawImage(c, 0, 0, w * native, h * native)
    return
  }
  // Rounded up so that a last, partly covered block is kept: a width of 100 in blocks of 30 needs
  // 4 columns, and the enlarged picture then runs to 120, past the edge of the frame.
  const [mw, mh] = [Math.ceil(W / block), Math.ceil(H / block)]
  const mosaic = canvasFor("mosaic", mw, mh)
  const o = contextOf(mosaic)
  // Smoothing is wanted on the way down, to blend the pixels under a block into one colour; the
  // way up goes without it.
  o.imageSmoothingEnabled = true
  o.imageSmoothingQuality = "high"
  // The canvas is reused and its last row or column may be only partly covered, so remains of the
  // previous frame would show through there.
  o.clearRect(0, 0, mw, mh)
  o.drawImage(c, 0, 0, W / block, H / block)
  ctx.drawImage(mosaic, 0, 0, mw, mh, 0, 0, mw * block, mh * block)
}

/** Blocks that grow on the line drawing, and shrink again as pixel art. */
export function mosaicAt(q: number, ease: (t: number) => number): { block: number; kind: BaseKind } {
  // With an ease that runs from 0 to 1, both halves meet at 40, so the change from drawing to
  // pixel art happens where the blocks are largest. The ends are 2 and 8, the native sizes of the
  // two kinds.
  return q < 0.5
    ? { block: Math.round(lerp(2, 40, ease(2 * q))), kind: "line" }
    : { block: Math.round(lerp(40, 8, ease(2 * q - 1))), kind: "pixel" }
}
