// How the Chinese cut measures its text, and where on the handout its words stand.
import { type SceneInput, useScene } from "@quenlomir/scene"

declare const LINES: readonly { t: string; y: number }[]
declare const CUES: { sideways: string; down: string }

// On Linux the generic serif has no Chinese, and without the last name a sans face would stand in.
export const KAI = '"Kaiti SC", "STKaiti", "KaiTi", "BiauKai", "LXGW WenKai", "Songti SC", serif, "Noto Serif CJK SC"'
export const CHALK_FACE = KAI

/** A Chinese character is as wide as it is high; the letters and digits among them are counted as 0.68 of that. */
export function textW(text: string, size: number, _weight?: number): number {
  const widths = [...text].map(glyph => (/[ -~·]/.test(glyph) ? 0.68 : 1))
  return widths.reduce((sum, width) => sum + width, 0) * size
}

/** Chinese titles are written for their room. */
export const fitSize = (_text: string, size: number, _maxWidth?: number, _weight?: number) => size

/** The left and right end of a part of a written line. */
export function partSpan(
  line: string,
  part: string,
  x: number,
  size: number,
  anchor: "start" | "middle" = "start",
): [number, number] {
  const x0 = anchor === "middle" ? x - textW(line, size) / 2 : x
  const left = x0 + textW(line.slice(0, Math.max(0, line.indexOf(part))), size)
  return [left, left + textW(part, size)]
}

// The handout

export const PG = { w: 600, h: 800, left: 48, size: 28, weight: 500 }
export const FORMULA_Y = 425
export const FORMULA_BOX = { x: 104, y: 386, w: 400, h: 56 }

/** `n` characters of a line, counted from `from`. */
export type Span = { line: number; from: number; n: number }

export const spanBox = ({ line, from, n }: Span) => ({
  x: PG.left + from * PG.size,
  y: LINES[line].y - 26,
  w: n * PG.size,
  h: 35,
})

export const inkAfter = (_span: Span) => 8

/** The first sentence describes the motion, the second puts it together. */
export function timingOf(input: SceneInput, offset: number) {
  const [first, second] = input.sentences
  const { cue } = useScene(input)
  const frameOf = (seconds: number) => seconds * 30 + offset
  const cardEnd = (5 * 1800) / 76
  const a1 = first ? frameOf(first.start) : cardEnd + 12
  const e1 = first ? frameOf(first.end) : cardEnd + 220
  const a2 = second ? frameOf(second.start) : e1 + 20
  const e2 = second ? frameOf(second.end) : e1 + 150
  const cueOr = (phrase: string, share: number) => {
    const seconds = cue(phrase)
    return seconds === undefined ? a1 + share * (e1 - a1) : frameOf(seconds)
  }
  return { a1, e1, a2, e2, cH: cueOr(CUES.sideways, 0.32), cV: cueOr(CUES.down, 0.66) }
}
