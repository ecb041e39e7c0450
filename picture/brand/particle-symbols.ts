// Clouds of small dots that form a symbol, morph into another and drift. Every picture follows from its arguments alone.
import { type VisualKind, visualKinds } from "../../contracts/board/visuals.ts"
import { clamp } from "../clamp.ts"
import { drawContour } from "./particle-contours.ts"
import { DOT_MATRIX_FILLED_PATHS } from "./particle-glyphs.ts"
import { halton, hash, lerp, type Point3, TAU } from "./particle-math.ts"
import { symbolPoint } from "./particle-shapes.ts"

export { hash }

/**
 * Silhouettes sampled from filled paths rather than computed. All but audio are looked up by name
 * in DOT_MATRIX_FILLED_PATHS; audio borrows the path of note.
 */
export const DOT_MATRIX_GLYPHS = ["film", "record", "note", "audio", "play", "question", "code"] as const
type DotMatrixGlyph = (typeof DOT_MATRIX_GLYPHS)[number]

export type VisualSymbol = VisualKind | DotMatrixGlyph
export type GlyphSource = VisualSymbol | "scatter"

export type GlyphDrawOptions = {
  from: GlyphSource
  to: GlyphSource
  /** 0 to 1 */
  morph: number
  frame: number
  centerX: number
  centerY: number
  /** Pixels per glyph unit. */
  scale: number
  accent: string
  secondary: string
  /** Drawn on a light ground. */
  lightPhase: boolean
  portrait: boolean
  seed?: number
  /**
   * Rounded and raised to at least 1; particleCount when left out.
   */
  count?: number
  /** False hides the outline. */
  contour?: boolean
  /**
   * Replaces the turn that glyphYaw would give.
   */
  yaw?: number
}

export type HaloDrawOptions = Pick<
  GlyphDrawOptions,
  "frame" | "centerX" | "centerY" | "scale" | "accent" | "secondary" | "portrait" | "seed"
> & { rings?: number; dots?: number }

/**
 * Object.freeze is shallow, so the nested objects are frozen one by one.
 */
export const PARTICLE_TOKENS = Object.freeze({
  particleCount: 1800,
  particleRadiusLandscape: Object.freeze({ base: 0.9, depth: 1.18 }),
  particleRadiusPortrait: Object.freeze({ base: 0.78, depth: 1.02 }),
  particleAlpha: Object.freeze({ darkBase: 0.36, lightBase: 0.32, depth: 0.4, feature: 0.12 }),
  particleDelayFraction: 0.16,
  driftAmplitude: 1.5,
})

// Shapes

const isVisualKind = (source: GlyphSource): source is VisualKind => (visualKinds as readonly string[]).includes(source)

/** The place of one of `count` particles. Outside a page the silhouettes can't be sampled and stay clouds. */
export function shapePoint(source: GlyphSource, index: number, count: number): Point3 {
  if (source === "scatter" || isVisualKind(source)) return symbolPoint(source, index, count)
  return dotMatrixPoints(source, count)[index] ?? symbolPoint("scatter", index, count)
}

/**
 * One list for each name and count, as drawGlyph comes back for the same list with every particle.
 */
const dotMatrices = new Map<string, Point3[]>()
let probe: CanvasRenderingContext2D | null | undefined

function dotMatrixPoints(name: DotMatrixGlyph, count: number): Point3[] {
  if (typeof document === "undefined") return []
  const key = `${name}:${count}`
  const known = dotMatrices.get(key)
  if (known) return known
  probe ??= document.createElement("canvas").getContext("2d")
  const points = probe
    ? fillPoints(probe, new Path2D(DOT_MATRIX_FILLED_PATHS[name === "audio" ? "note" : name]), count)
    : []
  dotMatrices.set(key, points)
  return points
}

const EDGE = 1.8

/** Spreads points evenly over a filled path in the box x -34..34, y -34..40. */
function fillPoints(context: CanvasRenderingContext2D, path: Path2D, count: number): Point3[] {
  const isInside = (x: number, y: number) => context.isPointInPath(path, x, y)
  const points: Point3[] = []
  // The limit of 16 tries a point ends the loop for a path that fills little of the box.
  for (let sample = 1; points.length < count && sample < 16 * count; sample++) {
    const x = -34 + 68 * halton(sample, 2)
    const y = -34 + 74 * halton(sample, 3)
    if (!isInside(x, y)) continue
    // A point counts as edge when a step of EDGE left, right, up or down leaves the path. Edges
    // come forward and weigh about twice as much as the inside, which brings out the border.
    const isEdge = !isInside(x - EDGE, y) || !isInside(x + EDGE, y) || !isInside(x, y - EDGE) || !isInside(x, y + EDGE)
    const z = (halton(sample, 5) - 0.5) * 0.16 + (isEdge ? 0.15 : 0)
    points.push({ x: x / 34, y: y / 34, z, weight: isEdge ? 1.45 : 0.72 })
  }
  const found = points.length
  // If the tries ran out, the found points repeat in order, as the same objects: 3 found and 5
  // wanted gives 0, 1, 2, 0, 1. With none found the list stays empty and shapePoint falls back to
  // the cloud.
  for (let i = 0; found && points.length < count; i++) points.push(points[i % found])
  return points
}

// Motion

/** Seed 0 moves by the frame alone. */
const seedPhase = (seed = 0) => ((seed >>> 0) % 997) * 0.731

/** A particle with a longer delay starts later, swings a little ahead and arrives with all others. */
function smoothPhysical(progress: number, delay: number): number {
  const wait = delay * PARTICLE_TOKENS.particleDelayFraction
  // With delay 0.5 the wait is 0.08, so progress 0.54 gives s = 0.5. The eased half plus a swing
  // of 0.0375 makes 0.5375. The swing is zero at both ends, so both shapes are met exactly.
  const s = clamp((progress - wait) / (1 - wait))
  return clamp(s * s * (3 - 2 * s) + Math.sin(s * Math.PI) * (1 - s) * 0.075)
}

/**
 * The sway is at most 0.15 radians either way and repeats about every 465 frames; a full morph
 * adds a lasting 0.12.
 */
export function glyphYaw(frame: number, morph: number, seed?: number): number {
  return Math.sin((frame + seedPhase(seed)) / 74) * 0.15 + 0.12 * morph
}

// Drawing

const lineWidth = (portrait: boolean) => (portrait ? 1.1 : 1.25)

/**
 * Places each particle between its points in both shapes, turns it about the vertical axis,
 * projects it and draws it with size and strength by depth. Outlines come last, over the dots, and
 * get the same yaw. save and restore give the caller its context settings back.
 */
export function drawGlyph(context: CanvasRenderingContext2D, options: GlyphDrawOptions): void {
  const { from, to, morph, frame, centerX, centerY, scale, accent, secondary, lightPhase, portrait, seed } = options
  const { particleCount, particleRadiusLandscape, particleRadiusPortrait, particleAlpha, driftAmplitude } =
    PARTICLE_TOKENS
  const time = frame + seedPhase(seed)
  const count = Math.max(1, Math.round(options.count ?? particleCount))
  const yaw = options.yaw ?? glyphYaw(frame, morph, seed)
  const cos = Math.cos(yaw)
  const sin = Math.sin(yaw)
  const size = portrait ? particleRadiusPortrait : particleRadiusLandscape
  const baseAlpha = lightPhase ? particleAlpha.lightBase : particleAlpha.darkBase

  context.save()
  context.lineWidth = lineWidth(portrait)
  for (let index = 0; index < count; index++) {
    const a = shapePoint(from, index, count)
    const b = shapePoint(to, index, count)
    const amount = smoothPhysical(morph, hash(4.8 * index))
    const x = lerp(a.x, b.x, amount)
    const y = lerp(a.y, b.y, amount)
    const z = lerp(a.z, b.z, amount)
    const weight = lerp(a.weight ?? 1, b.weight ?? 1, amount)

    const turnedZ = x * sin + z * cos
    // Nearer points land further from the centre: a turned z of 1 gives 0.82, 0 gives 0.70 and -1
    // gives 0.62.
    const perspective = 1 / (1.42 - 0.2 * turnedZ)
    const depth = clamp((turnedZ + 1.5) / 3)
    const drift = Math.sin(0.035 * time + 1.71 * index) * driftAmplitude * (0.46 + 0.54 * depth)
    const screenX = centerX + (x * cos - z * sin) * scale * perspective + drift
    const screenY = centerY + y * scale * perspective + 0.8 * Math.cos(0.028 * time + 0.83 * index)

    const isFront = depth > 0.62
    const cloud = index % 7 < 2 ? secondary : accent
    // On a light ground every front particle takes the dark highlight; on a dark one only every
    // fifth index can.
    const isHighlight = isFront && (lightPhase || index % 5 === 0)
    const highlight = lightPhase ? "#102A35" : "#F5F4EC"
    const color = isHighlight ? highlight : cloud
    // Only weight above 1 adds strength: on a dark ground, depth 0.5 and weight 1.45 make 0.36 +
    // 0.2 + 0.054 = 0.614.
    context.globalAlpha = Math.min(
      1,
      baseAlpha + particleAlpha.depth * depth + particleAlpha.feature * Math.max(0, weight - 1),
    )
    // Every ninth particle trails a line on the side opposite to its drift, at most 3.6 pixels
    // long, so the tail swaps sides as the drift swings.
    if (index % 9 === 0) {
      context.strokeStyle = color
      context.beginPath()
      context.moveTo(screenX - 2.4 * drift, screenY)
      context.lineTo(screenX, screenY)
      context.stroke()
    }
    context.fillStyle = color
    context.beginPath()
    context.arc(screenX, screenY, (size.base + depth * size.depth) * weight, 0, TAU)
    context.fill()
  }
  if (options.contour !== false) {
    const contour = { centerX, centerY, scale, yaw, lightPhase, secondary }
    // The two strengths add up to 1, so one outline fades as the other comes.
    drawContour(context, from, { ...contour, alpha: 1 - morph })
    drawContour(context, to, { ...contour, alpha: morph })
  }
  context.restore()
}

export function drawOrbitRings(context: CanvasRenderingContext2D, options: HaloDrawOptions): void {
  const { frame, centerX, centerY, scale, accent, secondary, portrait, seed, rings = 3 } = options
  const time = frame + seedPhase(seed)
  context.save()
  context.lineWidth = lineWidth(portrait)
  for (let ring = 0; ring < rings; ring++) {
    // Base tilts are -0.24, -0.02 and 0.2 for three rings; each rocks by 0.05, the outer ones more
    // slowly.
    const tilt = -0.24 + 0.22 * ring + 0.05 * Math.sin(time / (90 + 13 * ring))
    context.globalAlpha = ring === 1 ? 0.26 : 0.19
    context.strokeStyle = ring === 1 ? secondary : accent
    context.beginPath()
    context.ellipse(centerX, centerY, scale * (0.74 + 0.17 * ring), scale * (0.21 + 0.055 * ring), tilt, 0, TAU)
    context.stroke()
  }
  context.restore()
}

export function drawOrbitDots(context: CanvasRenderingContext2D, options: HaloDrawOptions): void {
  const { frame, centerX, centerY, scale, accent, secondary, portrait, seed, dots = 4 } = options
  const time = frame + seedPhase(seed)
  context.save()
  context.globalAlpha = 0.75
  for (let dot = 0; dot < dots; dot++) {
    // Dots start evenly apart, and each is a little faster than the one before, so the gaps change
    // over time. Dot 0 takes about 222 frames for a round.
    const angle = ((time * (0.0045 + 0.00016 * dot) + dot / dots) % 1) * TAU
    const x = centerX + Math.cos(angle) * scale * (0.78 + 0.08 * (dot % 3))
    const y = centerY + Math.sin(angle) * scale * (0.22 + 0.05 * (dot % 2))
    context.fillStyle = dot % 3 === 0 ? secondary : accent
    context.beginPath()
    context.arc(x, y, portrait ? 3 : 4.5, 0, TAU)
    context.fill()
  }
  context.restore()
}
