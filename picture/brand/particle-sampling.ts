// Particles for filled shapes: one point in each cell of a grid, moved about in it by a hash so that no grid shows.
import { clamp } from "../clamp.ts"

export type CandidatePoint = {
  x: number
  y: number
  /** The visible glyph that it was taken from, in reading order. */
  sourceGlyphIndex: number
  /** Its place in that glyph's ink, 0 to 1. */
  glyphPosition: { x: number; y: number }
}

/** 0 to 1, the same for the same numbers. */
function seededUnit(seed: number, index: number, axis: number): number {
  let v = (seed ^ Math.imul(index + 1, 0x9e3779b1) ^ Math.imul(axis + 11, 0x85ebca6b)) >>> 0
  v ^= v >>> 16
  v = Math.imul(v, 0x7feb352d)
  v ^= v >>> 15
  v = Math.imul(v, 0x846ca68b)
  v ^= v >>> 16
  return (v >>> 0) / 2 ** 32
}

type Area = { x: number; y: number; width: number; height: number }

/** The moved points of a grid over the area, row by row. */
export function* gridPoints(area: Area, step: number, seed: number): Generator<{ x: number; y: number }> {
  let cell = 0
  for (let y = area.y; y < area.y + area.height; y += step) {
    for (let x = area.x; x < area.x + area.width; x += step) {
      yield {
        x: x + step * (0.2 + 0.6 * seededUnit(seed, cell, 0)),
        y: y + step * (0.2 + 0.6 * seededUnit(seed, cell, 1)),
      }
      cell++
    }
  }
}

/** Column by column, as a glyph is read. */
export function inSpatialOrder(points: CandidatePoint[]): CandidatePoint[] {
  return points.sort((a, b) => a.x - b.x || a.y - b.y)
}

/** `count` points spread over the whole list, or all when there are fewer. */
export function evenly<Point>(points: readonly Point[], count: number): Point[] {
  if (points.length <= count) return [...points]
  return Array.from({ length: count }, (_, i) => points[Math.floor(((i + 0.5) * points.length) / count)])
}

type PathSample = {
  path: string
  bounds: Area
  wanted: number
  seed: number
  sourceGlyphIndex: number
  left: number
  top: number
  /** Pixels per path unit. */
  unit: number
}

const FINEST_STEP = 0.035

export function sampleSvgPath(context: CanvasRenderingContext2D, sample: PathSample): CandidatePoint[] {
  const { bounds, wanted, seed, sourceGlyphIndex, left, top, unit } = sample
  const path = new Path2D(sample.path)
  const right = bounds.x + bounds.width - 1e-6
  const bottom = bounds.y + bounds.height - 1e-6
  let step = Math.max(FINEST_STEP, Math.sqrt((bounds.width * bounds.height) / Math.max(1, wanted)))
  let points: CandidatePoint[] = []
  for (let attempt = 0; attempt < 5; attempt++, step *= 0.68) {
    points = []
    for (const cell of gridPoints(bounds, step, seed)) {
      const x = Math.min(right, cell.x)
      const y = Math.min(bottom, cell.y)
      if (!context.isPointInPath(path, x, y)) continue
      const glyphPosition = {
        x: clamp((x - bounds.x) / bounds.width),
        y: clamp((y - bounds.y) / bounds.height),
      }
      points.push({ x: left + x * unit, y: top + y * unit, sourceGlyphIndex, glyphPosition })
    }
    if (points.length >= wanted || step <= FINEST_STEP) break
  }
  if (!points.length) throw Error(`SVG particle sampling produced no points for glyph ${sourceGlyphIndex}`)
  return inSpatialOrder(points)
}
