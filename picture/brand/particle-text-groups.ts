/*
 * Turns lines of text into particle positions, grouped for the glyphs of a final word. The text is
 * fitted to a box that depends on the state and the frame's shape, then laid out glyph by glyph
 * around the middle. Each glyph is rasterized on a canvas of its own and sampled on a grid, and an
 * even choice from all samples is cut into groups by their counts. Fitting and layout share one
 * context, so its font must be set to the final size before layout measures. Text without visible
 * ink ends in an error.
 */
import { clamp } from "../clamp.ts"
import { FONT_STACK } from "../fonts.ts"
import { type CandidatePoint, gridPoints, inSpatialOrder } from "./particle-sampling.ts"
import type { ParticleGlyphPoint } from "./particle-typography.ts"

type State = "source" | "expression" | "logo"

type TextGroups = {
  width: number
  height: number
  lines: readonly string[]
  /** Particles for each glyph of the final word. */
  groupCounts: readonly number[]
  state: State
  logoHeight: number
}

type Glyph = {
  character: string
  sourceGlyphIndex: number
  penX: number
  baseline: number
  ink: { left: number; ascent: number; width: number; height: number }
}

const LINE_HEIGHT = 1.08
/**
 * Part of the line height from a line's top down to its baseline.
 */
const BASELINE = 0.86
/** Clear pixels around a glyph, so that no ink is cut off. */
const MARGIN = 3
/**
 * Least alpha, out of 255, for a pixel to count as ink.
 */
const INK = 72

const fontOf = (size: number) => `700 ${size}px ${FONT_STACK}`

/** Fills a text with particles and deals them out, in reading order, to the groups. */
export function sampleTextGroups(options: TextGroups): ParticleGlyphPoint[][] {
  const { groupCounts, state } = options
  const lines = options.lines.map(line => line.trim()).filter(Boolean)
  if (!lines.length) throw Error(`${state} typography contains no visible glyphs`)
  const context = document.createElement("canvas").getContext("2d")
  if (!context) throw Error(`Could not create a Canvas 2D context for ${state} typography`)

  const box = boxOf(options)
  const size = fitFontSize(context, lines, box)
  // fitFontSize leaves the last size it tried on the context, which need not be the one that fits.
  context.font = fontOf(size)
  const glyphs = layOut(context, lines, size, size * box.spacing, options)
  const total = groupCounts.reduce((sum, count) => sum + count, 0)
  const points = sampleGlyphs(glyphs, fontOf(size), total, state)

  // Takes samples at even intervals: 10 samples for 4 particles give places 1, 3, 6 and 8. With
  // fewer samples than particles some repeat, so the groups still get their full counts.
  const chosen = Array.from({ length: total }, (_, i) => points[Math.floor(((i + 0.5) * points.length) / total)])
  let offset = 0
  return groupCounts.map((count, glyphIndex) => {
    const group = chosen.slice(offset, offset + count)
    offset += count
    // glyphIndex is the place in the final word, sourceGlyphIndex that in the sampled text.
    return group.map((point, localRank) => ({ ...point, glyphIndex, localRank }))
  })
}

type Box = { width: number; height: number; spacing: number }

function boxOf({ width, height, state, logoHeight }: TextGroups): Box {
  const portrait = height > width
  if (state === "logo") return { width: width * (portrait ? 0.72 : 0.36), height: logoHeight, spacing: 0.045 }
  if (state === "source") return { width: width * (portrait ? 0.9 : 0.84), height: height * 0.32, spacing: 0.055 }
  return { width: width * (portrait ? 0.84 : 0.8), height: height * 0.38, spacing: 0.045 }
}

/** The same advances as the pen that sets the glyphs. */
function lineWidth(context: CanvasRenderingContext2D, line: string, spacing: number): number {
  // The spread walks code points, so a surrogate pair is measured as one character.
  return [...line].reduce((width, character) => width + context.measureText(character).width + spacing, 0)
}

function fitFontSize(context: CanvasRenderingContext2D, lines: string[], box: Box): number {
  let low = 1
  let high = Math.max(1, Math.min(box.height, box.width))
  for (let i = 0; i < 20; i++) {
    const size = (low + high) / 2
    context.font = fontOf(size)
    const widest = Math.max(...lines.map(line => lineWidth(context, line, box.spacing * size)))
    // low only rises to sizes whose widest line and total height fit; if none does, it stays at 1
    // and the check below throws.
    if (widest <= box.width && lines.length * LINE_HEIGHT * size <= box.height) low = size
    else high = size
  }
  if (!(low >= 4 && low < Infinity)) throw Error("Typography bounds are too small to rasterize visible glyphs")
  return low
}

function layOut(
  context: CanvasRenderingContext2D,
  lines: string[],
  size: number,
  spacing: number,
  frame: Pick<TextGroups, "width" | "height">,
): Glyph[] {
  const lineHeight = LINE_HEIGHT * size
  const top = (frame.height - lineHeight * lines.length) / 2
  const glyphs: Glyph[] = []
  for (const [index, line] of lines.entries()) {
    const baseline = top + index * lineHeight + BASELINE * lineHeight
    let penX = (frame.width - lineWidth(context, line, spacing)) / 2
    for (const character of line) {
      const metrics = context.measureText(character)
      // Blanks move the pen but get no glyph, so they neither need ink nor take an index.
      if (character.trim()) {
        const { actualBoundingBoxLeft: left, actualBoundingBoxAscent: ascent } = metrics
        const width = left + metrics.actualBoundingBoxRight
        const height = ascent + metrics.actualBoundingBoxDescent
        glyphs.push({
          character,
          sourceGlyphIndex: glyphs.length,
          penX,
          baseline,
          ink: { left, ascent, width, height },
        })
      }
      penX += metrics.width + spacing
    }
  }
  return glyphs
}

/** Samples all glyphs on one grid, finer until there are enough points and every glyph has some. */
function sampleGlyphs(glyphs: Glyph[], font: string, total: number, state: State): CandidatePoint[] {
  const area = glyphs.reduce((sum, { ink }) => sum + ink.width * ink.height, 0)
  const rasters = glyphs.map(glyph => rasterOf(glyph, font))
  // Aims at 2.4 grid cells per particle over all ink boxes, which allows for cells without ink: an
  // area of 24000 for 100 particles gives a step of 10, then 7.2 and so on.
  let step = Math.max(1, Math.sqrt(area / Math.max(1, 2.4 * total)))
  let samples: CandidatePoint[][] = []
  for (let attempt = 0; attempt < 5; attempt++) {
    samples = glyphs.map((glyph, index) => sampleRasterGlyph(glyph, rasters[index], step, state))
    const found = samples.reduce((sum, points) => sum + points.length, 0)
    // A step of 1 is the floor, so another attempt would be no finer.
    if ((found >= total && samples.every(points => points.length)) || step === 1) break
    step = Math.max(1, 0.72 * step)
  }
  if (!samples.some(points => points.length)) {
    throw Error(`Canvas rasterization produced no particles for ${state} typography`)
  }
  const empty = samples.findIndex(points => !points.length)
  // One glyph without points is enough to fail, as the text would otherwise lose a letter.
  if (empty >= 0) {
    throw Error(`Canvas rasterization produced no particles for ${state} glyph "${glyphs[empty].character}"`)
  }
  return samples.flat()
}

function rasterOf({ character, ink }: Glyph, font: string): ImageData {
  const canvas = document.createElement("canvas")
  canvas.width = Math.ceil(ink.width) + 2 * MARGIN
  canvas.height = Math.ceil(ink.height) + 2 * MARGIN
  const context = canvas.getContext("2d", { willReadFrequently: true })
  if (!context) throw Error("Could not rasterize a typography glyph")
  context.font = font
  context.textBaseline = "alphabetic"
  context.fillStyle = "white"
  // With the pen here, the ink box begins MARGIN from the left and top.
  context.fillText(character, MARGIN + ink.left, MARGIN + ink.ascent)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}

function sampleRasterGlyph(glyph: Glyph, raster: ImageData, step: number, state: State): CandidatePoint[] {
  const { sourceGlyphIndex, penX, baseline, ink } = glyph
  const seed = (state === "source" ? 31013 : 52021) + 131 * sourceGlyphIndex
  const points: CandidatePoint[] = []
  for (const cell of gridPoints({ x: MARGIN, y: MARGIN, width: ink.width, height: ink.height }, step, seed)) {
    const x = Math.min(raster.width - 1, Math.floor(cell.x))
    const y = Math.min(raster.height - 1, Math.floor(cell.y))
    // Four bytes a pixel, with alpha last.
    if (raster.data[(y * raster.width + x) * 4 + 3] < INK) continue
    const glyphPosition = {
      x: clamp((x - MARGIN + 0.5) / ink.width),
      y: clamp((y - MARGIN + 0.5) / ink.height),
    }
    // Moves the place from the glyph's own raster to the frame, where the ink box begins at penX -
    // left and baseline - ascent.
    points.push({
      x: penX - ink.left + glyphPosition.x * ink.width,
      y: baseline - ink.ascent + glyphPosition.y * ink.height,
      sourceGlyphIndex,
      glyphPosition,
    })
  }
  return inSpatialOrder(points)
}
