import { errorSaying } from "../../contracts/failure.ts"
import { t } from "../i18n.ts"

const CODES: Record<string, string> = {
  fileNameInvalid: "FILENAME_INVALID",
  documentUnsupported: "DOCUMENT_UNSUPPORTED",
  jobBusy: "TASK_BUSY",
  fileRequired: "DOCUMENT_REQUIRED",
  audioRequired: "AUDIO_REQUIRED",
  storyboardJsonInvalid: "JSON_INVALID",
}

/** What the bridge itself finds wrong with a request, in the user's language. */
export function desktopInputError(key: string, params: Record<string, unknown> = {}, status = 400) {
  const code = CODES[key]
  return errorSaying(t(code ? `errors.${code}` : `desktop.${key}`, params), {
    code: code ?? "INVALID_REQUEST",
    status,
    params,
  })
}
