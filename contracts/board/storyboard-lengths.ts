// Advice on texts that are too long to be read on screen, or to be spoken in the time asked for.

import { type Fields, listOf } from "../values.ts"
import { durationBudget, type MeasuredSpeech, measuredBudget } from "./duration-budget.ts"
import type { StoryboardDiagnostic } from "./storyboard-validation.ts"

const LIMITS = { boardTitle: 22, title: 18, kicker: 20, bullet: 20 }
const DEFAULT_TARGET_SECONDS = 60

export function lengthWarnings(board: Fields, scenes: Fields[]) {
  const warnings: StoryboardDiagnostic[] = []
  const measure = (value: unknown, limit: number, warning: Omit<StoryboardDiagnostic, "params">) => {
    if (typeof value === "string" && readingLength(value) > limit) warnings.push({ ...warning, params: { limit } })
  }
  measure(board.title, LIMITS.boardTitle, {
    sceneId: null,
    path: "title",
    code: "BOARD_TITLE_SOFT_LIMIT",
    message: "视频主标题超过编导建议的 22 字",
    hint: "缩短视频主标题",
  })
  for (const scene of scenes) {
    const sceneId = typeof scene.id === "string" ? scene.id : null
    measure(scene.title, LIMITS.title, {
      sceneId,
      path: "title",
      code: "TITLE_SOFT_LIMIT",
      message: "标题超过编导建议的 18 字",
      hint: "缩短屏显标题以便扫读",
    })
    measure(scene.kicker, LIMITS.kicker, {
      sceneId,
      path: "kicker",
      code: "KICKER_SOFT_LIMIT",
      message: "眉题超过编导建议的 20 字",
      hint: "缩短眉题以便扫读",
    })
    for (const [index, bullet] of listOf(scene.bullets).entries()) {
      measure(bullet, LIMITS.bullet, {
        sceneId,
        path: `bullets.${index}`,
        code: "BULLET_SOFT_LIMIT",
        message: "要点超过编导建议的 20 字",
        hint: "缩短屏显要点，细节放入旁白",
      })
    }
  }
  return warnings
}

const OVER_BUDGET = "NARRATION_BUDGET_EXCEEDED"

/** For a board that is voiced next: what speech takes in general says little about its own. */
export const withoutBudgetWarnings = <Warning extends { code?: string }>(warnings: readonly Warning[]): Warning[] =>
  warnings.filter(({ code }) => code !== OVER_BUDGET)

export function budgetWarnings(
  scenes: Fields[],
  target: unknown,
  speech?: Omit<MeasuredSpeech, "characters">,
): StoryboardDiagnostic[] {
  const targetSeconds = target ?? DEFAULT_TARGET_SECONDS
  if (typeof targetSeconds !== "number" || !(targetSeconds > 0 && targetSeconds <= 1800)) return []
  const characters = scenes
    .map(({ narration }) => (typeof narration === "string" ? readingLength(narration) : 0))
    .reduce((sum, length) => sum + length, 0)
  const budget = speech
    ? measuredBudget(targetSeconds, { characters, ...speech })
    : durationBudget(targetSeconds).characters
  if (characters <= budget) return []
  return [
    {
      sceneId: null,
      path: "scenes.narration",
      code: OVER_BUDGET,
      message: `总旁白 ${characters} 字，超过 ${targetSeconds} 秒建议预算 ${budget} 字`,
      hint: "精简旁白或提高目标时长；实际时长仍以本地语音为准",
      params: { characters, targetSeconds, budget },
    },
  ]
}

const LATIN_WORD = /\p{Script=Latin}+(?:['’-]\p{Script=Latin}+)*/gu

/**
 * How much there is to read: code points; once a text holds a Latin letter, two for each Latin word and none for white
 * space.
 */
export function readingLength(text: string) {
  const words = text.match(LATIN_WORD)?.length ?? 0
  if (!words) return [...text].length
  return words * 2 + [...text.replace(LATIN_WORD, "").replace(/\s/gu, "")].length
}
