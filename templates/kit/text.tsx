// What a scene says: cut to the room that a template has for it, and in which language.
import type { SceneInput } from "@quenlomir/scene"

/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/**
 * Whether a template's own words are Chinese ones, or else English: as `language` says, or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
export function isChinese({ params, sentences }: SceneInput): boolean {
  if (params.language === "zh" || params.language === "en") return params.language === "zh"
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const others = count(/[^\P{L}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  return count(/\p{sc=Han}/gu) >= others + 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
export function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    if (thirds <= 3 * length) kept += character
  }
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
