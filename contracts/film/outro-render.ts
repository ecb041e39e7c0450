// How the closing outro is drawn beyond what a work's project says. Render pages infer the language with the same rule.
import type { OutroRenderBase } from "./outro-choice.ts"
import type { MadeWithStyle } from "./outro-variants.ts"

export type OutroLocale = "zh" | "en"
export type OutroRenderOptions = { locale: OutroLocale; style?: MadeWithStyle }

/** The user's own brand as the outro draws it. */
export type CustomBrand = NonNullable<OutroRenderBase["custom"]>

/** Composed for each render and never stored in project.json. */
export type BrandOutroRender = {
  custom?: CustomBrand
  madeWith?: boolean
  shareUrl?: string
  locale?: OutroLocale
  style?: MadeWithStyle
}

export type OutroTextSource = {
  title?: unknown
  subtitle?: unknown
  scenes?: readonly ({ title?: unknown; narration?: unknown } | null | undefined)[] | null
}

/** The outro's language for a language tag; nothing for a tag that leaves it open. */
export function outroLocaleOf(value: unknown): OutroLocale | undefined {
  if (typeof value !== "string") return undefined
  const tag = value.trim().toLowerCase()
  if (["", "neutral", "system"].includes(tag)) return undefined
  return /^zh(?:$|[-_])/.test(tag) ? "zh" : "en"
}

/** Chinese from a quarter of Han letters on: terms and names are often Latin. Japanese and Korean count as English. */
export function inferOutroLocale({ title, subtitle, scenes }: OutroTextSource): OutroLocale {
  const texts = [title, subtitle, ...(scenes ?? []).flatMap(scene => [scene?.title, scene?.narration])]
  const text = texts.filter(value => typeof value === "string").join("\n")
  const count = (characters: RegExp) => text.match(characters)?.length ?? 0
  const letters = count(/\p{L}/gu)
  const other = count(/[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu)
  const eastAsian = other + count(/\p{Script=Han}/gu)
  if (!letters) return "zh"
  return eastAsian * 4 >= letters && other * 5 < eastAsian ? "zh" : "en"
}
