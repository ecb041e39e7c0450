// The one way to fail. A failure names its sentence in the catalogue of errors: each reader gets it in their own language,
// and agents and the log read the Chinese one, which is the error's message.
import errorTexts from "../web/locales/zh-CN/errors.json"
import { fillText, type TextValues } from "./fill-text.ts"
import { fieldsOf, isRecord } from "./values.ts"

export type ErrorKey = keyof typeof errorTexts

/** Every detail becomes a field of the error; `cause` is the error's own. */
export type FailureDetails = {
  /** What the sentence's placeholders stand for. */
  params?: TextValues
  /** What agents tell failures apart by. */
  code?: string
  /** Of the answer, when a request fails by it. */
  status?: number
  cause?: unknown
  [detail: string]: unknown
}

/** Something has gone wrong. The key is its code too, unless it has another. */
export function failure<Details extends FailureDetails>(key: ErrorKey, details = {} as Details) {
  return errorSaying(sourceSentence(key, details.params), { code: key as string, errorKey: key as string, ...details })
}

/** What was asked for can't be done as it was asked. Unless it has a code, its answer gets one by the status. */
export function refusal<Details extends FailureDetails>(key: ErrorKey, details = {} as Details) {
  return errorSaying(sourceSentence(key, details.params), { status: 400, errorKey: key as string, ...details })
}

/** For words that aren't ours: a tool's, the system's, or those of a failure that is passed on. */
export function errorSaying<Details extends { cause?: unknown; [detail: string]: unknown }>(
  message: string,
  details: Details,
): Error & Details {
  const { cause, ...fields } = details
  return Object.assign(new Error(message, "cause" in details ? { cause } : undefined), fields as Details)
}

/** What a failure is said by in another language, wherever it is kept or passed on. */
export type Sentence = { errorKey?: string; params?: TextValues }

export function sentenceOf(error: unknown): Sentence {
  const { errorKey, params } = fieldsOf(error)
  if (typeof errorKey !== "string") return {}
  return { errorKey, ...(isRecord(params) && { params: params as TextValues }) }
}

export const sourceSentence = (key: ErrorKey, params: TextValues = {}): string => fillText(errorTexts[key], params)

/** The code of one of our failures or of the system's; anything at all may have been thrown. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === "string" ? code : undefined
}
