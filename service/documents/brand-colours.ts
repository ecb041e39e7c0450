// The colours of a document's brand: those of its logo, or else of its first figure.
import { readFile, rm } from "node:fs/promises"
import { run } from "../base/common.ts"
import type { DocumentFigure } from "./figures.ts"

export interface DocumentPalette {
  primary: string
  /** The most frequent first. */
  colors: string[]
  source: "logo" | "first-figure"
  figureId: string
}

/**
 * Takes hex colours of six or three digits from attributes and style rules alike: fill="#00f" and
 * stroke: #F00 both match. The closing \b rejects an eight-digit form such as #112233ff instead of
 * reading its first digits as a colour.
 */
const SVG_COLOUR = /(?:fill|stroke|stop-color)\s*[:=]\s*(?:["']\s*)?#([\da-f]{6}|[\da-f]{3})\b/gi

export async function extractPalette(figures: DocumentFigure[]): Promise<DocumentPalette | null> {
  // Without a logo the first figure stands in, and an empty list leaves the figure undefined,
  // which ends in null below.
  const figure = figures.find(({ role }) => role === "logo") ?? figures[0]
  // A figure that cannot be read or decoded counts as one without colours, so the caller gets null
  // and not a rejection.
  const colors = figure ? await figureColors(figure).catch(() => []) : []
  if (!colors.length) return null
  return { primary: colors[0], colors, source: figure.role === "logo" ? "logo" : "first-figure", figureId: figure.id }
}

export async function figureColors({ file, format }: Pick<DocumentFigure, "file" | "format">): Promise<string[]> {
  if (format === "svg") return svgColors(await readFile(file, "utf8"))
  // The raw pixels lie beside the figure for a moment. The finally block removes them even when
  // ffmpeg fails or runs into its timeout.
  const sample = `${file}.rgb`
  // The neighbor flag picks pixels that exist instead of blending them, so edges between two
  // colours add no mixed ones. The sample has 96 × 96 pixels of three bytes, 27,648 in all.
  const output = ["-vf", "scale=96:96:flags=neighbor,format=rgb24", "-frames:v", "1", "-f", "rawvideo", sample]
  try {
    await run("ffmpeg", ["-v", "error", "-y", "-i", file, ...output], { timeout: 30_000 })
    return dominantColors(await readFile(sample))
  } finally {
    await rm(sample, { force: true })
  }
}

/** Of packed RGB pixels. Like colours count as one, and a few stray pixels are no colour. */
export function dominantColors(bytes: Uint8Array, count = 3): string[] {
  const buckets = new Map<number, { pixels: number; sums: number[] }>()
  let saturated = 0
  for (let at = 0; at + 3 <= bytes.length; at += 3) {
    const pixel = [...bytes.subarray(at, at + 3)]
    if (!isSaturated(pixel)) continue
    saturated++
    // The upper four bits of each channel form a 12-bit key: #0C7985 gives 0x078, and so does
    // #0A7480, so both fall into one bucket.
    const key = pixel.reduce((bits, channel) => (bits << 4) | (channel >> 4), 0)
    const { pixels, sums } = buckets.get(key) ?? { pixels: 0, sums: [0, 0, 0] }
    buckets.set(key, { pixels: pixels + 1, sums: sums.map((sum, channel) => sum + pixel[channel]) })
  }
  // A bucket needs 4% of the saturated pixels and no fewer than three: with 500 of them that is
  // 20, with 50 it is still 3. The colour answered is the mean of the bucket's pixels, not its
  // key.
  return [...buckets.values()]
    .filter(({ pixels }) => pixels >= Math.max(3, saturated * 0.04))
    .sort((a, b) => b.pixels - a.pixels)
    .slice(0, count)
    .map(({ pixels, sums }) => hex(sums.map(sum => Math.round(sum / pixels))))
}

export function svgColors(svg: string, count = 3): string[] {
  const counts = new Map<string, number>()
  for (const [, digits] of svg.matchAll(SVG_COLOUR)) {
    // Short forms are doubled digit by digit, 00f to 0000ff, so that #F00 and #ff0000 are counted
    // together.
    const channels = [...Buffer.from(digits.length === 3 ? digits.replace(/./g, "$&$&") : digits, "hex")]
    if (isSaturated(channels)) counts.set(hex(channels), (counts.get(hex(channels)) ?? 0) + 1)
  }
  return [...counts]
    .sort(([, a], [, b]) => b - a)
    .slice(0, count)
    .map(([colour]) => colour)
}

const hex = (channels: number[]) => `#${Buffer.from(channels).toString("hex").toUpperCase()}`

/** Paper, ink and the greys between them say nothing of a brand. */
function isSaturated(channels: number[]): boolean {
  const [most, least] = [Math.max(...channels) / 255, Math.min(...channels) / 255]
  const lightness = (most + least) / 2
  // The lightness bounds come first, because the divisor is zero for pure black and pure white. A
  // grey such as #888 has equal channels, hence a saturation of 0, while #00F has a lightness of
  // 0.5 and a saturation of 1.
  return lightness >= 0.1 && lightness <= 0.92 && (most - least) / (1 - Math.abs(2 * lightness - 1)) >= 0.25
}
