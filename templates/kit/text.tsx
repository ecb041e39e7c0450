// What a scene says: cut to the room that a template has for it, and in which language.
import type { SceneInput } from "@quenlomir/scene"

/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

export function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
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
