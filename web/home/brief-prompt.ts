// What a free text says about length and shape, and the prompt that hands a saved brief to the user's own agent.
import type { OWN_TEXT_RATIOS } from "../../contracts/workbench/samples.ts"
import type { Brief } from "../common/workbench-state.ts"
import { currentLocale, FALLBACK_LOCALE, LOCALES, loadDictionary, t } from "../text/i18n.ts"

type Shape = (typeof OWN_TEXT_RATIOS)[number]
export type VideoIntent = { targetSeconds: number; aspectRatio: Shape }

/**
 * The lengths that a caller's default may have. Another, such as 45, becomes 60.
 */
const LENGTHS = [30, 60, 90, 120]

/** In both tables the first rule that matches anywhere wins. */
const SHAPE_RULES: [Shape, RegExp][] = [
  ["1:1", /方形|square|(?<!\d)1\s*[:：/]\s*1(?!\d)/i],
  ["9:16", /竖屏|直屏|縱向|纵向|portrait|vertical|9\s*[:：/]\s*16/i],
  ["16:9", /横屏|橫屏|横向|橫向|landscape|horizontal|16\s*[:：/]\s*9/i],
]
/**
 * Order matters: "一分半" also contains "一分", and "one and a half minutes" contains "half minutes",
 * so the 90-second rule must precede those for 30 and 60. The lookbehinds keep 130s from reading
 * as 30s and 12 minutes as 2.
 */
const LENGTH_RULES: [number, RegExp][] = [
  [90, /[一1]\s*分[钟鐘]?半|one\s+and\s+a\s+half\s+minute|1\.5\s*(min|分[钟鐘])/i],
  [30, /半\s*分|half\s+(a\s+)?minute/i],
  [120, /[两二兩]\s*分|two\s+minute/i],
  [60, /一\s*分|one\s+minute/i],
  [30, /(?<!\d)30\s*(秒|sec|s\b)/i],
  [60, /(?<!\d)60\s*(秒|sec|s\b)|(?<![\d.])1\s*(分[钟鐘]|min)/i],
  [90, /(?<!\d)90\s*(秒|sec|s\b)/i],
  [120, /(?<!\d)(120\s*(秒|sec|s\b)|2\s*(分[钟鐘]|min))/i],
  [30, /三十\s*秒/],
  [60, /六十\s*秒/],
  [90, /九十\s*秒/],
  [120, /一百二十\s*秒/],
]

/**
 * Loaded once while the module is imported, so that briefPrompt can answer without waiting. A
 * dictionary that fails to load makes the import fail.
 */
const dictionaries = new Map(
  await Promise.all(LOCALES.map(async code => [code, { app: await loadDictionary(code, "app") }] as const)),
)

/**
 * What the text says beats the caller's values, and these are used only if they are among the
 * known ones; otherwise the result is 60 seconds and 16:9.
 */
export function inferVideoIntent(
  text: string,
  { targetSeconds = 60, aspectRatio }: { targetSeconds?: number; aspectRatio?: string } = {},
): VideoIntent {
  const first = <Value>(rules: [Value, RegExp][]) => rules.find(([, rule]) => rule.test(text))?.[0]
  return {
    targetSeconds: first(LENGTH_RULES) ?? (LENGTHS.includes(targetSeconds) ? targetSeconds : 60),
    aspectRatio: first(SHAPE_RULES) ?? (aspectRatio === "9:16" || aspectRatio === "1:1" ? aspectRatio : "16:9"),
  }
}

export function briefPrompt(brief: Brief, { locale = currentLocale() } = {}): string {
  // The prompt may be asked for in another language than the page's. A locale without a
  // dictionary, such as fr-CA, gets the fallback's.
  const only = dictionaries.get(locale) ?? dictionaries.get(FALLBACK_LOCALE)
  const reference = brief.reference ? JSON.stringify(brief.reference) : ""
  const facts = {
    id: brief.id,
    title: brief.title || brief.source?.name || "",
    text: brief.source?.text || brief.text || "",
    options: JSON.stringify(brief.options ?? {}),
    reference,
  }
  return [
    t("app.nvPrompt", facts, only),
    t("app.nvCreativeContext", { reference: reference || "—" }, only),
    t("app.nvConnectFallback", {}, only),
  ].join("\n")
}
