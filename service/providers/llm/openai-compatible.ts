// Storyboards from a chat-completions service. Its key is read for the request and goes nowhere but into its header.
import { writeFile as writeToDisk } from "node:fs/promises"
import { join } from "node:path"
import type { StoryboardDiagnostic } from "../../../contracts/board/storyboard-validation.ts"
import { type ErrorKey, failure } from "../../../contracts/failure.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { messageOf } from "../../base/common.ts"
import { resolveLlmSettings } from "../../workspace/settings/llm-settings.ts"
import {
  compactSchema,
  extractJson,
  invalidJsonErrors,
  jsonRepairAttempts,
  parsedJson,
  repairInstruction,
  storyboardErrors,
} from "./json-repair.ts"
import { type Post, patientPost } from "./patient-post.ts"
import { strictSchema } from "./strict-schema.ts"
import { ANSWER_FILE, type LlmProvider, LOG_FILE, type StoryboardRequest } from "./types.ts"

/**
 * Counted in characters of the key: one of exactly 12 is looked for in answers, while "ollama",
 * with 6, is not.
 */
const MIN_SECRET = 12

type Parts = { fetchImpl?: Post; writeFile?: (file: string, text: string) => Promise<void> }
type Message = { role: "system" | "user" | "assistant"; content: string }

/**
 * The settings are resolved once, here. Address and key are looked at in generateStoryboard, so a
 * missing key shows up as a rejected request for a storyboard and not when the provider is
 * created.
 */
export function createOpenAiCompatibleProvider(
  settings: Partial<VideoSettings> = {},
  { fetchImpl = patientPost, writeFile = writeToDisk }: Parts = {},
): LlmProvider {
  const { baseUrl, model, structuredOutput, keyEnv } = resolveLlmSettings(settings)
  const isFreeForm = structuredOutput === "json_object"

  async function generateStoryboard(request: StoryboardRequest) {
    const { instruction, schema, jobDir, source, signal, singleAttempt, onProgress } = request
    const service = chatService(chatAddress(baseUrl), keyEnv, fetchImpl)
    const to = `发往 ${service.host}`
    // Without an enforced schema the model learns the shape from the system message alone. The
    // list grows with every repair, so each request carries all earlier answers and their errors.
    const messages: Message[] = [
      ...(isFreeForm ? [systemMessage(request)] : []),
      { role: "user", content: instruction },
    ]
    const format = isFreeForm
      ? { type: "json_object" }
      : { type: "json_schema", json_schema: { name: "storyboard", strict: true, schema: strictSchema(schema) } }
    // Where the service enforces the schema, the caller's check is the only one.
    const isChecked = isFreeForm && !singleAttempt

    // The loop needs no bound of its own: a round returns, throws or adds a repair. With checks
    // the third round is the last; without them the first bad answer throws. A failed request
    // leaves the loop at once and is not tried again.
    for (let attempt = 1; ; attempt++) {
      const { text, board } = await service.ask({ model, messages, response_format: format }, signal)
      let errors = board === undefined ? invalidJsonErrors() : []
      if (isChecked && !errors.length) errors = await storyboardErrors(board, source, settings)
      if (!errors.length) {
        const log = `${to} 的 openai-compatible 编稿请求完成；输出 ${structuredOutput}；尝试 ${attempt} 次`
        // Text that is JSON by itself is kept as the model wrote it. If the board had to be taken
        // out of a fence or a sentence, the board is written instead, so that the file can be
        // parsed either way.
        await writeFile(join(jobDir, ANSWER_FILE), parsedJson(text) === undefined ? JSON.stringify(board) : text)
        await writeFile(join(jobDir, LOG_FILE), log)
        return { board, log }
      }
      if (!isChecked || attempt === jsonRepairAttempts) {
        const summary = service.redact(errors.map(errorLine).join("；"))
        const params = { host: service.host, attempts: attempt, summary }
        throw failure("WRITING_ANSWER_INVALID", { params, errors, candidate: board ?? null })
      }
      onProgress?.(`${to} 的分镜校验未通过，正在修正（重试 ${attempt}/2）`)
      // Two messages a round: the third request holds system, user and two pairs of assistant and
      // user, six in all. An answer without text is shown as "{}".
      messages.push({ role: "assistant", content: text || "{}" }, { role: "user", content: repairInstruction(errors) })
    }
  }

  return { name: "openai-compatible", generateStoryboard }
}

export default createOpenAiCompatibleProvider

/**
 * An address that doesn't parse, the empty default included, fails as required; one that parses
 * but can't be used fails as invalid. Ending in "?key=1" is enough for that, since user, password,
 * query and fragment could each carry a credential.
 */
export function chatAddress(baseUrl = ""): URL {
  if (!URL.canParse(baseUrl)) throw failure("WRITING_ADDRESS_REQUIRED")
  const url = new URL(baseUrl)
  if (!/^https?:$/.test(url.protocol) || url.username || url.password || url.search || url.hash) {
    throw failure("WRITING_ADDRESS_INVALID")
  }
  return url
}

/** No failure shows what the service answered: a gateway may echo the headers that it was sent. */
function chatService(url: URL, keyEnv: string, post: Post) {
  const { host } = url
  const key = process.env[keyEnv]
  if (!key) throw failure("WRITING_KEY_UNSET", { params: { host, variable: keyEnv } })
  // Services that need no key are given a word such as "ollama", which any answer may hold.
  const secrets = key.length < MIN_SECRET ? [] : [key, encodeURIComponent(key)]
  // The key is looked for as it stands and percent-encoded: "sk-te/st+key" would also be found as
  // "sk-te%2Fst%2Bkey".
  const redact = (text: string) => secrets.reduce((left, secret) => left.replaceAll(secret, "[redacted]"), text)
  // The default serves a board that is undefined, for which JSON.stringify gives undefined and not
  // a string.
  const holdsKey = (text = "") => redact(text) !== text
  // The parameter hides the outer key: in here it is the name of a failure.
  const failedAs = (key: ErrorKey) => (error: unknown) => {
    throw failure(key, { params: { host, reason: redact(messageOf(error)) } })
  }

  async function ask(body: object, signal?: AbortSignal) {
    const headers = { authorization: `Bearer ${key}`, "content-type": "application/json" }
    // Being async, it turns an error that post throws at once into a rejection, which the catch
    // below can name.
    const send = async () => post(url.href, { method: "POST", headers, body: JSON.stringify(body), signal })
    const response = await send().catch(failedAs("WRITING_REQUEST_FAILED"))
    const received = await response.text().catch(failedAs("WRITING_RESPONSE_UNREADABLE"))
    const { status } = response
    // A redirect ends here as well, because patientPost hands back its status and doesn't follow
    // it. Only the status is told, not the body.
    if (status < 200 || status > 299) throw failure("WRITING_REQUEST_REFUSED", { params: { host, status } })
    if (holdsKey(received)) throw failure("WRITING_RESPONSE_HOLDS_KEY", { params: { host } })
    // A body that isn't JSON, or has no text where it is expected, becomes "" and then an
    // undefined board, which generateStoryboard treats as invalid JSON.
    const text = answerText(parsedJson(received))
    const board = extractJson(text)
    // Escapes or a cut between parts may have hidden it until now.
    if (holdsKey(JSON.stringify(board))) throw failure("WRITING_BOARD_HOLDS_KEY", { params: { host } })
    return { text, board }
  }

  return { host, redact, ask }
}

function systemMessage({ schema, singleAttempt }: StoryboardRequest): Message {
  const quotes = singleAttempt ? "sourceQuote 必须遵循用户消息中的引用规则" : "sourceQuote 必须逐字摘自原文"
  const rules = `只输出一个 JSON 分镜对象，不要 Markdown。必须符合以下精简 JSON Schema（required 字段不可省略，enum 只能选列出的值）；${quotes}，连线引用已有节点 id。`
  return { role: "system", content: `${rules}\n${JSON.stringify(compactSchema(schema))}` }
}

/**
 * Every step is optional because the cast in answerText checks nothing.
 */
type Completion = { choices?: { message?: { content?: unknown } }[]; output_text?: unknown } | null | undefined

/**
 * Content may be a string or a list of parts: "ab", an empty part and "cd" give "abcd".
 * output_text counts only when that leaves nothing.
 */
function answerText(received: unknown): string {
  const completion = received as Completion
  const textOf = (value: unknown) => (typeof value === "string" ? value : "")
  const content = completion?.choices?.[0]?.message?.content
  const text = Array.isArray(content) ? content.map(part => textOf(part?.text)).join("") : textOf(content)
  return text || textOf(completion?.output_text)
}

/**
 * A null scene means the whole board and an empty path is shown as "/", so unreadable JSON begins
 * "整份分镜 / [JSON_INVALID]".
 */
const errorLine = ({ sceneId, path, code, message }: StoryboardDiagnostic) =>
  `${sceneId ? `幕 ${sceneId}` : "整份分镜"} ${path || "/"} [${code}] ${message}`
