// What the page says of failures and stages.

import { type Fields, fieldsOf } from "../../contracts/values.ts"
import type { ErrorDetail, JobRecord } from "../../contracts/work/job.ts"
import { environmentFailure } from "./environment-errors.ts"
import { localizedError, rawText } from "./error-sentence.ts"
import { formatNumber, t } from "./i18n.ts"

export { localizedError }
/**
 * Worded once, while this module loads. The edition in force at that moment decides the wording,
 * and a later `setChannelEdition` leaves it as it is.
 */
export const SERVICE_UNAVAILABLE_NOTE = t("app.serviceUnavailable")

/**
 * Stages whose text has a key of its own. Any other stage is looked up as `errors.stage_` plus its
 * name.
 */
const STAGE_KEYS = new Map([
  ["compiled", "status.compiledPlayable"],
  ["disconnected", "status.connectionInterrupted"],
])
/**
 * Anchored at both ends, so a code must match as a whole: `PDF_TOOL_MISSING` does, by way of
 * `.*_TOOL`.
 */
const ENVIRONMENT_CODE =
  /^(VOICE_ENGINE_UNAVAILABLE|LOCAL_COMPONENT_UNAVAILABLE|(FFMPEG|FFPROBE|DEPENDENCY|TOOL|.*_TOOL)_MISSING|(TOOL|EXECUTABLE)_NOT_FOUND|ENVIRONMENT_UNAVAILABLE|ENOENT|EACCES)$/
/**
 * Codes that leave the cause open. `environmentError` reads the message only when a failure
 * carries none but these, or no code.
 */
const VAGUE_CODES = ["OPERATION_FAILED", "UNKNOWN_ERROR", "INTERNAL_ERROR"]
/**
 * With the `s` flag a dot also crosses line breaks, so the tool's name and the complaint may stand
 * on different lines.
 */
const MISSING_TOOL =
  /(pdftotext|ffmpeg|ffprobe).*(ENOENT|未安装|找不到|需要)|(缺少|缺失|找不到).*(pdftotext|ffmpeg|ffprobe)|导入 PDF 需要 pdftotext/is
/**
 * The first match wins. `CODE_MODULE_MISSING` also contains `CODE_`, so its row has to stay ahead
 * of the broader one.
 */
const CONTENT_FAILURES: [RegExp, string][] = [
  [/CODE_MODULE_MISSING/, "app.workModuleMissing"],
  [/CODE_|SCENE_CODE/, "app.workCodeUnavailable"],
  [/JSON_INVALID|SCHEMA_INVALID|STORYBOARD_REQUIRED|JSON_TEXT_REQUIRED/, "app.workStoryboardInvalid"],
  [/COMPONENT_STYLE/, "app.workStyleIncompatible"],
]

/**
 * `t` gives back the key when it finds no entry, and that is how an unknown stage is noticed:
 * `unheardOf` becomes `errors.stage_unheardOf`, comes back unchanged, and the saved stage text is
 * shown instead.
 */
export function localizedStage(work?: Partial<JobRecord> | null): string {
  const saved = work?.stage ?? ""
  const stage = work?.stageKey || (work?.status === "compiled" ? "compiled" : "")
  if (!stage) return saved
  const key = STAGE_KEYS.get(stage) ?? `errors.stage_${stage}`
  const text = t(key, work?.stageParams ?? {})
  return text === key ? saved : text
}

/** Why a work has stopped. */
export function workErrorText({ error, errorCode, errorDetail }: Partial<JobRecord> & { errorCode?: string }): string {
  const detail = fieldsOf(errorDetail ?? {})
  // The work's own `error` comes last and so replaces one in the detail, while its code yields to
  // the detail's only when it is null or undefined.
  return localizedError({ ...detail, code: errorCode ?? detail.code, error })
}

/** Not when what was asked for has to change first. */
export const canTryAgain = (failure?: ErrorDetail | null) => ![400, 422].includes(failure?.status ?? 0)

export function localizedDiagnostic(given: unknown): { message: string; hint: string } {
  const diagnostic = fieldsOf(given)
  // A `field` among the diagnostic's own parameters is spread later and wins over the path.
  const params = { field: diagnostic.path || t("app.workContent"), ...fieldsOf(diagnostic.params) }
  return { message: localizedError({ ...diagnostic, params }), hint: t("app.workFieldAdvice") }
}

function codesOf({ code, errorCode, errors }: Fields): string[] {
  const nested = Array.isArray(errors) ? errors.map(entry => fieldsOf(entry).code) : []
  return [code, errorCode, ...nested].filter(Boolean).map(String)
}

/** Whether this computer is to blame, and not the content. */
export function environmentError(given: unknown): boolean {
  const error = fieldsOf(given)
  const codes = codesOf(error)
  // One such code among several is enough, even if the others speak of the content.
  if (codes.some(code => ENVIRONMENT_CODE.test(code))) return true
  // A specific code outranks the wording: `SCHEMA_INVALID` with a message about ffmpeg is still a
  // matter of content.
  if (codes.some(code => !VAGUE_CODES.includes(code))) return false
  return Boolean(environmentFailure(error)) || MISSING_TOOL.test(rawText(error))
}

/**
 * Goes from the narrowest explanation to the widest: a named missing component, this computer, the
 * service, a known kind of content failure, and at last the plain reason.
 */
export function storyboardHumanMessage(given: unknown): string {
  const error = fieldsOf(given)
  const missing = environmentFailure(error)
  if (missing) return localizedError(missing)
  const codes = codesOf(error).join(" ")
  const reason = localizedError(error.detail && typeof error.detail === "object" ? error.detail : error)
  const retained = t("app.workContentRetained")
  if (environmentError(error)) return [reason, toolAdvice(`${codes} ${reason}`), retained].filter(Boolean).join("\n")
  if (codes.includes("SERVICE_UNAVAILABLE")) return SERVICE_UNAVAILABLE_NOTE
  // The reason is matched against the patterns only when there are no codes at all.
  const known = CONTENT_FAILURES.find(([pattern]) => pattern.test(codes || reason))
  return known ? t(known[1]) : `${reason || t("app.workProductionFailed")}\n${retained}`
}

function toolAdvice(text: string): string {
  if (/pdftotext|PDF_TOOL_MISSING/i.test(text)) return t("app.workPdfAdvice")
  return t(/ffmpeg|ffprobe/i.test(text) ? "app.workMediaAdvice" : "app.workToolAdvice")
}

/**
 * The ids are read once for all diagnostics. Without a storyboard text the list is empty, and
 * places then rest on the index, the path or the bare id.
 */
export function storyboardErrorLines(diagnostics: readonly unknown[], storyboardText = ""): string[] {
  const ids = sceneIds(storyboardText)
  return diagnostics.map(fieldsOf).map(diagnostic =>
    t("app.workStoryboardError", {
      where: placeOf(diagnostic, ids),
      path: diagnostic.path || t("app.workContent"),
      ...localizedDiagnostic(diagnostic),
      code: diagnostic.code ? t("app.workErrorCode", { code: diagnostic.code }) : "",
    }),
  )
}

function sceneIds(storyboardText: string): unknown[] {
  try {
    return JSON.parse(storyboardText).scenes.map((scene: unknown) => fieldsOf(scene).id)
  } catch {
    // That it has no scenes to read may be the very thing that is reported.
    return []
  }
}

function placeOf({ sceneIndex, path, sceneId: id }: Fields, ids: unknown[]): string {
  // Takes both spellings, `scenes.2.title` and `scenes[2].title`; one of the two groups is always
  // undefined.
  const inPath = /^scenes(?:\.(\d+)|\[(\d+)\])(?:\.|$)/.exec(String(path ?? ""))
  const byId = id ? ids.indexOf(id) : -1
  // Indexes count from zero. An explicit `sceneIndex` goes first, then the path, then the id's
  // position in the storyboard; -1 means that none of them gave a scene. `scenes[2].title` gives 2
  // and is shown as scene 3.
  const index = Number.isInteger(sceneIndex) ? Number(sceneIndex) : inPath ? Number(inPath[1] ?? inPath[2]) : byId
  if (index < 0) return id ? t("app.workErrorScene", { id }) : t("app.workStoryboardWhole")
  const number = formatNumber(index + 1)
  return id ? t("app.workErrorSceneId", { number, id }) : t("app.workSceneNumber", { count: number })
}
