// One sentence in the reader's language for a failure, chosen by its code. The service's own text is never shown.
import { findingKeys, foreignWords } from "../../contracts/foreign-words.ts"
import { type Fields, fieldsOf } from "../../contracts/values.ts"
import { isSpeechEngine, type SpeechEngineId } from "../../contracts/workbench/speech-engines.ts"
import { catalogChannelError, catalogText } from "./catalog-text.ts"
import { currentLocale, sourceTexts, t } from "./i18n.ts"

const source = sourceTexts.errors
const ENGINE_NAMES: Record<SpeechEngineId, string> = {
  "mlx-qwen": "voiceQwen",
  "sherpa-kokoro": "voiceKokoro",
  system: "voiceSystem",
  "custom-command": "voiceCustom",
  "openai-speech": "voiceService",
}
const COMPONENTS = ["componentProbe", "componentMedia", "componentPdf", "componentPython", "voiceSystem"]
const GENERIC_CODES = [
  "INVALID_REQUEST",
  "FORBIDDEN",
  "NOT_FOUND",
  "CONFLICT",
  "SERVICE_CLOSED",
  "LIMIT_FILE_SIZE",
  "INTERNAL_ERROR",
]
const ALIASES = new Map([
  ["INPUT_INVALID", "INVALID_REQUEST"],
  ["SERVICE_UNAVAILABLE", "INTERNAL_ERROR"],
])
const OLDER_INVALID_REQUEST = "请求未能完成，请检查输入后重试"
const KNOWN_MESSAGES = new Map(
  Object.entries(source)
    .filter(([code, text]) => /^[A-Z_]+$/.test(code) && typeof text === "string" && !text.includes("{"))
    .map(([code, text]) => [text, code]),
)

/** A line of the service's in the reader's language, when it is one of the catalogue. */
export function knownSentence(line: string | null | undefined): string | undefined {
  const code = KNOWN_MESSAGES.get(line ?? "")
  return code && t(`errors.${code}`)
}

export const knownLine = (line: string) => knownSentence(line) ?? line

/** What the service says of a failure in its own words: all of it to readers of Chinese. */
export const ownWords = (line: unknown): string =>
  currentLocale().startsWith("zh") ? String(line ?? "") : foreignWords(String(line ?? ""))

/** A finding in scene code: its sentence, and what the compiler or the code itself said. */
export function findingLines(finding: Fields): string[] {
  const { message, hint, api, path = "", params } = finding
  if (currentLocale().startsWith("zh")) return [message, hint].map(line => String(line ?? ""))
  const values = { field: path, ...fieldsOf(params) }
  const sentence = findingKeys(finding)
    .filter(key => Object.hasOwn(source, key))
    .map(key => t(`errors.${key}`, values))
    .find(text => !/\{\w+\}/.test(text))
  return [sentence ?? "", typeof api === "string" ? api : ownWords(message)]
}

export const rawText = ({ userMessage, error, message }: Fields) => String(userMessage || error || message || "")

export function localizedError(given?: unknown): string {
  const body = fieldsOf(given)
  const refusal = editionRefusal(body)
  if (refusal) return refusal
  const code = sentenceCode(body)
  const params = Object.entries(fieldsOf(body.params)).map(([name, value]) => [name, inOwnLanguage(value)])
  const sentence = t(`errors.${code}`, { ...Object.fromEntries(params), ...namesIn(code, body) })
  // Judged by the entry, not by the result: a value may hold braces of its own.
  const needed = [...t(`errors.${code}`).matchAll(/\{(\w+)\}/g)].map(([placeholder]) => placeholder)
  if (!needed.some(placeholder => sentence.includes(placeholder))) return sentence
  return t(Number(body.status) >= 500 ? "errors.INTERNAL_ERROR" : "errors.INVALID_REQUEST")
}

/** A failure may name another as its reason. */
const inOwnLanguage = (value: unknown) => (typeof value === "string" ? knownLine(value) : value)

function editionRefusal(body: Fields): string {
  const translated = catalogChannelError(body)
  if (translated !== body) return String(translated.message)
  if (body.code !== "CHANNEL_UNSUPPORTED" || !body.capability) return ""
  const parts = ["reason", "hint"].map(field => catalogText("channel", String(body.capability), field))
  return parts.every(Boolean) ? parts.join(" ") : ""
}

function sentenceCode(body: Fields): string {
  const raw = rawText(body)
  // Two failures that older records saved without a code.
  const older = body.errorKey ? "" : raw
  if (/^提取到的正文太少[。.]/.test(older)) return "DOCUMENT_TEXT_TOO_SHORT"
  if (/^当前版本每次处理最多\s*6\s*万字符/.test(older)) return "DOCUMENT_TEXT_TOO_LONG"

  const sent = String(body.errorKey || body.code || body.errorCode || "")
  const named = ALIASES.get(sent) ?? sent
  const status = Number(body.status)
  const byStatus = status >= 400 && status < 500 ? "INVALID_REQUEST" : "INTERNAL_ERROR"
  const code = Object.hasOwn(source, named) ? named : (KNOWN_MESSAGES.get(raw) ?? byStatus)
  if (!raw || body.errorKey || !GENERIC_CODES.includes(code)) return code
  if (code === "INVALID_REQUEST" && raw === OLDER_INVALID_REQUEST) return code
  return KNOWN_MESSAGES.get(code === "FORBIDDEN" ? raw.replaceAll("本地", "本机") : raw) ?? code
}

function namesIn(code: string, { engine, component }: Fields): Fields {
  if (code === "VOICE_ENGINE_UNAVAILABLE") {
    return { name: t(`errors.${isSpeechEngine(engine) ? ENGINE_NAMES[engine] : "voiceSelected"}`) }
  }
  if (code !== "LOCAL_COMPONENT_UNAVAILABLE") return {}
  // The page's own `environmentFailure` names the component in the reader's language already.
  const key = COMPONENTS.find(key => [source[key], t(`status.${key}`)].includes(component as string))
  return { component: t(`errors.${key ?? "componentRuntime"}`) }
}
