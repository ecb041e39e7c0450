// Particles that fly from one text through another into a final word and its flame. Every text has the same particles:
// number r of group g is the same one everywhere, and groups never mix.
import { FLAME_PATH } from "./glyph-assets.ts"
import { type CandidatePoint, evenly, sampleSvgPath } from "./particle-sampling.ts"
import { sampleTextGroups } from "./particle-text-groups.ts"

export type ParticleGlyphPoint = CandidatePoint & {
  /** The glyph of the final word that the particle ends in. */
  glyphIndex: number
  /**
   * Rank within the glyph's group, counted from 0. The flame is one group, so there it is simply
   * the index in the list.
   */
  localRank: number
}

export type TypographyCopy = {
  source: string
  expressionLandscapeLines: readonly string[]
  expressionPortraitLines: readonly string[]
}

type Options = { finalWord?: string; flameCount?: number; copy?: Partial<TypographyCopy> }

const DEFAULT_WORD = "Sorvane"
const DEFAULT_COPY: TypographyCopy = {
  source: "一段文字",
  expressionLandscapeLines: ["文字成为画面", "画面开口说话"],
  expressionPortraitLines: ["文字", "成为画面", "画面", "开口说话"],
}
/**
 * In the units of the wordmark: 31 + 10 / 2 = 36 is the middle of the 72-unit word, and the height
 * of 14 is one more than the 13 units that wordmarkLayout adds above the word.
 */
const FLAME_BOUNDS = { x: 31, y: 0, width: 10, height: 14 }

export type TypographyTargets = ReturnType<typeof buildTypographyTargets>

/**
 * One groupCounts array goes to all three text samplers, and stableTarget then checks each result
 * against it, so index i means the same group and rank in source, expression and logo. The flame
 * is a separate list with its own count. A target of the wrong length throws instead of being
 * returned.
 */
export function buildTypographyTargets(width: number, height: number, count: number, options: Options = {}) {
  if (typeof document === "undefined" || typeof Path2D === "undefined") {
    throw Error("buildTypographyTargets requires a browser document with Canvas 2D and Path2D support")
  }
  // The canvas is never shown; it only supplies the context that sampleSvgPath takes.
  const probe = document.createElement("canvas")
  probe.width = probe.height = 1
  const context = probe.getContext("2d", { willReadFrequently: true })
  if (!context) throw Error("buildTypographyTargets could not create a CanvasRenderingContext2D")

  const finalWord = (options.finalWord ?? DEFAULT_WORD).trim()
  // Spreading splits by code point, so a surrogate pair is one glyph. Spaces inside the word form
  // no group, though finalWord keeps them: "A B" has two groups.
  const groupOrder = [...finalWord].filter(character => character.trim())
  if (groupOrder.length < 2 || groupOrder.length > 24) throw Error("finalWord must contain 2–24 visible glyphs")
  const { flameCount = 900 } = options
  // Each glyph needs at least one particle, so the smallest count depends on the word.
  checkCount("count", count, groupOrder.length)
  checkCount("flameCount", flameCount, 1)
  const copy = copyOf(options.copy)

  const layout = wordmarkLayout(width, height)
  const { portrait, unit, wordBox, logoBox } = layout
  // Equal weights: 1000 particles over 7 glyphs give six groups of 143 and a last one of 142.
  const groupCounts = allocateCounts(
    count,
    groupOrder.map(() => 1),
  )
  const frame = { width, height, groupCounts, logoHeight: wordBox.height }
  const logo = stableTarget("logo", sampleTextGroups({ ...frame, lines: [finalWord], state: "logo" }), groupCounts)
  const source = stableTarget(
    "source",
    sampleTextGroups({ ...frame, lines: [copy.source], state: "source" }),
    groupCounts,
  )
  const lines = portrait ? copy.expressionPortraitLines : copy.expressionLandscapeLines
  const expression = stableTarget("expression", sampleTextGroups({ ...frame, lines, state: "expression" }), groupCounts)

  // The middle glyph, index 3 of seven; with an even number it is the one right of the middle,
  // index 3 of six.
  const torchGlyphIndex = Math.floor(groupOrder.length / 2)
  const place = { left: logoBox.left, top: logoBox.top, unit }
  // Four candidates are asked for per flame particle, 3600 for the default 900, and evenly then
  // brings them down to flameCount.
  const shape = { path: FLAME_PATH, bounds: FLAME_BOUNDS, wanted: 4 * flameCount, seed: 12853 }
  const flame = evenly(
    sampleSvgPath(context, { ...shape, ...place, sourceGlyphIndex: torchGlyphIndex }),
    flameCount,
  ).map((point, localRank): ParticleGlyphPoint => ({ ...point, glyphIndex: torchGlyphIndex, localRank }))
  if (flame.length !== flameCount) {
    throw Error(`Flame target count mismatch: expected ${flameCount}, received ${flame.length}`)
  }
  return { ...layout, source, expression, logo, flame, groupCounts, groupOrder, finalWord, torchGlyphIndex, copy }
}

function checkCount(name: string, value: number, least: number) {
  if (!Number.isInteger(value) || value < least) throw Error(`${name} must be a whole number of at least ${least}`)
}

function copyOf(given: Partial<TypographyCopy> = {}): TypographyCopy {
  const copy: TypographyCopy = {
    source: given.source ?? DEFAULT_COPY.source,
    expressionLandscapeLines: given.expressionLandscapeLines ?? DEFAULT_COPY.expressionLandscapeLines,
    expressionPortraitLines: given.expressionPortraitLines ?? DEFAULT_COPY.expressionPortraitLines,
  }
  // Runs after the defaults are filled in. An empty string is not nullish, so it is not replaced
  // and fails here. A list may hold blank lines as long as one line is visible.
  for (const [field, text] of Object.entries(copy)) {
    if ([text].flat().some(line => line.trim())) continue
    throw Error(`Typography copy "${field}" must contain at least one visible glyph`)
  }
  return copy
}

/** The word stands in the middle of the frame, the flame on the middle of the 72 units above it. */
function wordmarkLayout(width: number, height: number) {
  const portrait = height > width
  // Pixels per unit: a landscape frame 1920 wide gives 0.36 * 1920 / 72 = 9.6, a portrait one 1080
  // wide gives 10.8. A square frame counts as landscape.
  const unit = ((portrait ? 0.72 : 0.36) * width) / 72
  const word = { width: 72 * unit, height: 24 * unit }
  const wordBox = { left: (width - word.width) / 2, top: (height - word.height) / 2, ...word }
  const above = 13 * unit
  const logoBox = { left: wordBox.left, top: wordBox.top - above, width: word.width, height: word.height + above }
  return { width, height, portrait, unit, wordBox, logoBox }
}

/** Shares by weight, in whole particles and at least one for each group. */
function allocateCounts(total: number, weights: readonly number[]): number[] {
  // Written as a negation so that NaN is refused along with zero and negative weights.
  if (weights.length > total || weights.some(weight => !(weight > 0))) {
    throw Error("Cannot allocate particle groups from empty logo glyphs")
  }
  const sum = weights.reduce((all, weight) => all + weight, 0)
  // One particle per group is set aside first, and only the rest is shared by weight.
  const shares = weights.map(weight => ((total - weights.length) * weight) / sum)
  const counts = shares.map(share => 1 + Math.floor(share))
  // Rounding down loses less than one particle per group, so what is left is handed out below at
  // one each at most.
  const left = total - counts.reduce((all, count) => all + count, 0)
  const byFraction = shares.map((share, index) => ({ index, fraction: share - Math.floor(share) }))
  // The largest fractions are served first; equal ones go by index, which keeps the result the
  // same for the same input.
  byFraction.sort((a, b) => b.fraction - a.fraction || a.index - b.index)
  for (const { index } of byFraction.slice(0, left)) counts[index]++
  return counts
}

/**
 * Flattens the groups and checks that they come in order with ranks from 0. With counts [3, 2],
 * index 3 must be rank 0 of group 1.
 */
function stableTarget(name: string, groups: ParticleGlyphPoint[][], counts: readonly number[]): ParticleGlyphPoint[] {
  const points = groups.flat()
  const expected = counts.reduce((all, count) => all + count, 0)
  // Must come before the loop, which reads points up to the expected total without checking that
  // they exist.
  if (points.length !== expected) {
    throw Error(`${name} target count mismatch: expected ${expected}, received ${points.length}`)
  }
  let offset = 0
  for (const [group, count] of counts.entries()) {
    for (let rank = 0; rank < count; rank++) {
      const { glyphIndex, localRank } = points[offset + rank]
      if (glyphIndex !== group || localRank !== rank) {
        throw Error(`${name} target lost stable identity in glyph group ${group}`)
      }
    }
    offset += count
  }
  return points
}
