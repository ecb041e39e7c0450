// A storyboard's warnings: advice for the user, and diagnostics of scene parameters for whoever writes the scenes.
import type { Fields } from "../../contracts/values.ts"
import { localizedError } from "./error-text.ts"
import { currentLocale, SOURCE_LOCALE, t } from "./i18n.ts"

type WorkWarning = {
  code?: unknown
  sceneId?: unknown
  path?: unknown
  message?: string
  messageEn?: string
  hint?: string
  params?: Fields
}

interface Work {
  importWarnings?: readonly WorkWarning[]
  settingsNotices?: readonly string[]
  report?: { paramWarnings?: readonly WorkWarning[] } | null
}

const SENTENCES = new Map<unknown, { key: string; limit?: number; needs?: string[] }>([
  ["BOARD_TITLE_SOFT_LIMIT", { key: "status.warnBoardTitleLong", limit: 22 }],
  ["TITLE_SOFT_LIMIT", { key: "status.warnSceneTitleLong", limit: 18 }],
  ["KICKER_SOFT_LIMIT", { key: "status.warnKickerLong", limit: 20 }],
  ["BULLET_SOFT_LIMIT", { key: "status.warnBulletLong", limit: 20 }],
  [
    "NARRATION_BUDGET_EXCEEDED",
    { key: "status.warnNarrationBudget", needs: ["characters", "targetSeconds", "budget"] },
  ],
  ["QUOTE_NOT_FOUND", { key: "status.warnQuoteNotFound", needs: ["sceneId"] }],
  ["ASSET_SLOT_UNUSED", { key: "status.warnAssetSlotUnused", needs: ["module", "slot"] }],
  ["VOICE_REPLACED", { key: "errors.VOICE_REPLACED", needs: ["sentences"] }],
])

export const isAuthorParamWarning = (warning?: WorkWarning | null) =>
  typeof warning?.code === "string" && warning.code.startsWith("PARAM_")

export function splitWorkWarnings({ importWarnings, report }: Work) {
  // The empty list of a newer compile hides what an older report says.
  const all = importWarnings ?? report?.paramWarnings?.filter(isAuthorParamWarning) ?? []
  return {
    userWarnings: all.filter(one => !isAuthorParamWarning(one)),
    authorWarnings: all.filter(isAuthorParamWarning),
  }
}

export function workWarningMessage(warning: WorkWarning): string {
  const sentence = SENTENCES.get(warning.code)
  if (!sentence) return inReadersWords(warning).message ?? ""
  const params: Fields = { limit: sentence.limit, ...warning.params }
  const lacking = sentence.needs?.some(name => params[name] === undefined || params[name] === null)
  return lacking ? localizedError({ code: "INVALID_REQUEST" }) : t(sentence.key, params)
}

/** The service words in Chinese what stands in no catalogue, and some of it in English too. */
export function inReadersWords<Words extends Fields>(words: Words): Words {
  const { messageEn, hintEn } = words
  return messageEn && !currentLocale().startsWith("zh") ? { ...words, message: messageEn, hint: hintEn } : words
}

export function workWarningMessages(work: Work): string[] {
  const all = [...splitWorkWarnings(work).userWarnings.map(workWarningMessage), ...(work.settingsNotices ?? [])]
  return [...new Set(all.filter(Boolean))]
}

export const workWarningText = (work: Work) => workWarningMessages(work).join(t("status.warningSeparator"))

export function authorWarningText(warnings: readonly WorkWarning[]): string {
  return warnings
    .map(warning => (currentLocale() === SOURCE_LOCALE ? reworded(warning) : translated(warning)))
    .map(({ code, path, message, hint }) => [code, path, message, hint].filter(Boolean).join("\n"))
    .join("\n\n")
}

/** The checker words its findings in Chinese; the sentence for the code lacks the scene, which that wording names. */
function translated(warning: WorkWarning): WorkWarning {
  const key = `errors.command_${warning.code}`
  const message = t(key, warning.params)
  // Findings of earlier versions lack the figures that the sentence names.
  if (message === key || /\{\w+\}/.test(message)) return reworded(warning)
  return { code: warning.code, path: [warning.sceneId, warning.path].filter(Boolean).join(" · "), message }
}

/** An older checker claimed that an undeclared parameter is not read, which it could not know. */
function reworded(warning: WorkWarning): WorkWarning {
  if (warning.code !== "PARAM_UNKNOWN") return warning
  const message = warning.message?.replace(
    /没有声明参数 ([^，\n]+)，模板不会读取它/g,
    "参数 $1 未在 meta.params 中声明",
  )
  if (message === warning.message) return warning
  const hint =
    warning.hint === "这个模板没有可调参数；要改画面请改这一幕的代码"
      ? "若需要在工作台编辑此参数，请在 meta.params 中声明；实际读取情况请检查这幕代码"
      : warning.hint
  return { ...warning, message, hint }
}
