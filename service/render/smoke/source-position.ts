// Reads source maps of version 3 as far as it takes to find one place.

export type SourceMap = { version?: unknown; sources?: unknown; mappings?: unknown } | null
export type SourcePosition = { file: string; line: number; column: number }

const DIGITS = new Map([..."ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"].map((c, i) => [c, i]))
const MAX_DIGITS = 7

/** Where a place of a compiled bundle stands in its source. Lines and columns count from 1. */
export function sceneCodeOriginalPosition(map: SourceMap, line: number, column: number): SourcePosition | null {
  const isPlace = [line, column].every(value => Number.isInteger(value) && value >= 1)
  if (map?.version !== 3 || typeof map.mappings !== "string" || !isPlace) return null
  const lines = map.mappings.split(";")
  if (line > lines.length) return null
  const sources = Array.isArray(map.sources) ? map.sources : []

  let [source, sourceLine, sourceColumn] = [0, 0, 0]
  let found: SourcePosition | null = null
  for (const [index, text] of lines.slice(0, line).entries()) {
    let generated = 0
    for (const segment of text.split(",").filter(Boolean)) {
      const fields = decodeSegment(segment)
      if (!fields || ![1, 4, 5].includes(fields.length)) return null
      generated += fields[0]
      if (fields.length > 1) {
        source += fields[1]
        sourceLine += fields[2]
        sourceColumn += fields[3]
      }
      if (index !== line - 1 || generated > column - 1) continue
      const file = fields.length > 1 ? sources[source] : undefined
      found = typeof file === "string" ? { file, line: sourceLine + 1, column: sourceColumn + 1 } : null
    }
  }
  return found
}

/** Base64 VLQ: five bits in each digit, the lowest first; the lowest bit of the whole is the sign. */
function decodeSegment(segment: string): number[] | null {
  const values: number[] = []
  let value = 0
  let count = 0
  for (const character of segment) {
    const digit = DIGITS.get(character)
    if (digit === undefined || count === MAX_DIGITS) return null
    value += (digit & 31) * 32 ** count++
    if (digit & 32) continue
    values.push(value % 2 ? -Math.floor(value / 2) : value / 2)
    value = 0
    count = 0
  }
  return count ? null : values
}
