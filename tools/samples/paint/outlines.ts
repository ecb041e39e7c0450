// Lettering as outlines, so that a film looks the same on a machine that lacks the font.
import { readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { create, type Font } from "fontkit"
import type { Table } from "./source.ts"

const SERIF_FILES = {
  b: "@fontsource/stix-two-text/files/stix-two-text-latin-600-normal.woff",
  i: "@fontsource/stix-two-text/files/stix-two-text-latin-400-italic.woff",
}
type Face = keyof typeof SERIF_FILES

const EM = 1000

/** `file` is a font's path inside an installed package. */
const openFont = (file: string) => create(readFileSync(createRequire(import.meta.url).resolve(file))) as Font

/** Each character once and in order, less those that the font lacks: a scene sets such a line as ordinary text. */
const charactersOf = (font: Font, text: string) =>
  [...new Set(text)].filter(character => font.hasGlyphForCodePoint(character.codePointAt(0)!)).sort()

/** By character, its advance and its outline in whole thousandths of the em, y growing downward from `baseline`. */
export function outlines(font: Font, text: string, baseline = 0): Record<string, [advance: number, path: string]> {
  const scale = EM / font.unitsPerEm
  const entries = charactersOf(font, text).map(character => {
    const glyph = font.glyphForCodePoint(character.codePointAt(0)!)
    const path = glyph.path.transform(scale, 0, 0, -scale, 0, baseline).toSVG()
    const whole = path.replace(/-?\d+\.\d+/g, number => String(Math.round(Number(number))))
    return [character, [Math.round(glyph.advanceWidth * scale), whole]]
  })
  return Object.fromEntries(entries)
}

const BRUSH_FILE = "@fontsource/ma-shan-zheng/files/ma-shan-zheng-chinese-simplified-400-normal.woff"

/** `GLYPHS` of a module that writes with a brush: the outlines of the text's Han characters, y growing from `baseline`. */
export function brushTable(text: string, baseline = 0): { GLYPHS: Table } {
  const glyphs = Object.entries(outlines(openFont(BRUSH_FILE), text, baseline))
  const value = Object.fromEntries(glyphs.map(([character, [, path]]) => [character, path]))
  return { GLYPHS: { type: "Record<string, string>", value } }
}

/** For each pair of the text's characters that the font kerns, what is added after the first. */
export function kerning(font: Font, text: string): Record<string, number> {
  const characters = charactersOf(font, text)
  const pairs = characters.flatMap(first => characters.map(second => first + second))
  const entries = pairs.map(pair => {
    const { glyphs, positions } = font.layout(pair, { liga: false, clig: false, calt: false })
    return [pair, Math.round(((positions[0].xAdvance - glyphs[0].advanceWidth) * EM) / font.unitsPerEm)] as const
  })
  return Object.fromEntries(entries.filter(([, adjustment]) => adjustment !== 0))
}

/** `GLYPHS` and `KERN` of a module, from the texts that it sets upright (`b`) and in italics (`i`). */
export function serifTables(texts: Partial<Record<Face, string>>): { GLYPHS: Table; KERN: Table } {
  const faces = Object.entries(texts).map(([face, text]) => ({ face, text, font: openFont(SERIF_FILES[face as Face]) }))
  const byFace = (make: (font: Font, text: string) => unknown) =>
    Object.fromEntries(faces.map(({ face, font, text }) => [face, make(font, text)]))
  return {
    GLYPHS: { type: "Record<string, Record<string, [number, string]>>", value: byFace(outlines) },
    KERN: { type: "Record<string, Record<string, number>>", value: byFace(kerning) },
  }
}
