// Failures, warnings and stages as a terminal shows them. The service words them in Chinese; others read the catalogue's
// English sentence, and of the Chinese line what it quotes.
import { fillText } from "../contracts/fill-text.ts"
import { findingKeys, foreignWords } from "../contracts/foreign-words.ts"
import { errorCodeForMessage, stageKeyForText, stageParamsForText } from "../service/base/messages/ui-text-codes.ts"
import englishTexts from "../web/locales/en/errors.json"
import { say, speaksChinese } from "./language.ts"

export type Finding = {
  message: string
  code?: string
  hint?: string
  /** In its place for all who don't read Chinese. */
  englishHint?: string
  sceneId?: string | null
  path?: string
  file?: string | null
  line?: number | null
  /** Of the sentence that says all, in the pages' catalogue. */
  errorKey?: string
  params?: Record<string, string | number>
  runtimeCode?: string
  /** What a scene's code may not use. */
  api?: string
}

const ENGLISH = new Map<string, unknown>(Object.entries(englishTexts))

/** Nothing for a text that would keep a placeholder. A value may be a sentence of the catalogue too. */
function english(key: string | undefined, params?: Finding["params"] | null): string | undefined {
  const text = ENGLISH.get(key ?? "")
  if (typeof text !== "string") return undefined
  const values = Object.entries(params ?? {}).map(([name, value]) => [
    name,
    english(errorCodeForMessage(value)) ?? value,
  ])
  const filled = fillText(text, Object.fromEntries(values))
  return /\{\w+\}/.test(filled) ? undefined : filled
}

export function findingText(finding: Finding): string {
  const { message, code, sceneId, path, file, line, params, englishHint } = finding
  const hint = (speaksChinese() ? undefined : englishHint) ?? finding.hint ?? ""
  const values = { field: path ?? "", sceneId: sceneId ?? "", ...params }
  const keys = [finding.errorKey, errorCodeForMessage(message), ...findingKeys(finding)]
  const sentence = speaksChinese() ? undefined : keys.map(key => english(key, values)).find(Boolean)

  const spot = file ? [file, line].filter(Boolean).join(":") : path
  const isNamed = sentence?.startsWith(`${spot} `)
  const place = [sceneId && say(`幕 ${sceneId}`, `scene ${sceneId}`), !isNamed && spot].filter(Boolean).join(", ")
  // That of failures which have none of their own tells nobody anything.
  const ownCode = code !== "OPERATION_FAILED" && code
  const said = (sentence ?? message) + (ownCode ? say(`（${ownCode}）`, ` (${ownCode})`) : "")
  const detail = sentence && (finding.api ?? foreignWords(message))
  const isNew = detail && !sentence.includes(detail)
  const advice = speaksChinese() || foreignWords(hint) === hint
  return (place && place + say("：", ": ")) + [said, isNew && detail, advice && hint].filter(Boolean).join("\n  ")
}

/** A module that several scenes share is found wrong once for each of them. */
export function distinctFindings<Found extends Finding>(findings: readonly Found[]): Found[] {
  const keyOf = ({ file, line, sceneId, path, message }: Finding) =>
    JSON.stringify(file ? [file, line, message] : [sceneId, path, message])
  return findings.filter((finding, i) => findings.findIndex(other => keyOf(other) === keyOf(finding)) === i)
}

export const warningLines = (warnings: readonly Finding[]): string[] =>
  distinctFindings(warnings).map(warning => say("注意：", "Note: ") + findingText({ ...warning, hint: undefined }))

export function stageLine(stage: string): string {
  return speaksChinese() ? stage : (english(`stage_${stageKeyForText(stage)}`, stageParamsForText(stage)) ?? stage)
}
