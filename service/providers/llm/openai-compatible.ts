// Storyboards from a chat-completions service. Its key is read for the request and goes nowhere but into its header.
import { writeFile as writeToDisk } from "node:fs/promises"
import { join } from "node:path"
import type { VideoSettings } from "../../../contracts/settings.ts"
import type { StoryboardDiagnostic } from "../../../contracts/storyboard-validation.ts"
import { messageOf } from "../../base/common.ts"
import { failure } from "../../base/messages/failure.ts"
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

const MIN_SECRET = 12

type Parts = { fetchImpl?: Post; writeFile?: (file: string, text: string) => Promise<void> }
type Message = { role: "system" | "user" | "assistant"; content: string }

export function createOpenAiCompatibleProvider(
  settings: Partial<VideoSettings> = {},
  { fetchImpl = patientPost, writeFile = writeToDisk }: Parts = {},
): LlmProvider {
  const { baseUrl, model, structuredOutput, keyEnv } = resolveLlmSettings(settings)
  const isFreeForm = structuredOutput === "json_object"

  async function generateStoryboard(request: StoryboardRequest) {
    const { instruction, schema, jobDir, source, signal, singleAttempt, onProgress } = request
    const service = chatService(chatAddress(baseUrl), keyEnv, fetchImpl)
    const { to } = service
    const messages: Message[] = [
      ...(isFreeForm ? [systemMessage(request)] : []),
      { role: "user", content: instruction },
    ]
    const format = isFreeForm
      ? { type: "json_object" }
      : { type: "json_schema", json_schema: { name: "storyboard", strict: true, schema: strictSchema(schema) } }
    // Where the service enforces the schema, the caller's check is the only one.
    const isChecked = isFreeForm && !singleAttempt

    for (let attempt = 1; ; attempt++) {
      const { text, board } = await service.ask({ model, messages, response_format: format }, signal)
      let errors = board === undefined ? invalidJsonErrors() : []
      if (isChecked && !errors.length) errors = await storyboardErrors(board, source, settings)
      if (!errors.length) {
        const log = `${to} 的 openai-compatible 编稿请求完成；输出 ${structuredOutput}；尝试 ${attempt} 次`
        await writeFile(join(jobDir, ANSWER_FILE), parsedJson(text) === undefined ? JSON.stringify(board) : text)
        await writeFile(join(jobDir, LOG_FILE), log)
        return { board, log }
      }
      if (!isChecked || attempt === jsonRepairAttempts) {
        const summary = service.redact(errors.map(errorLine).join("；"))
        throw failure(`${to} 的编稿解析/校验失败（${attempt} 次尝试）：${summary}`, {
          errors,
          candidate: board ?? null,
        })
      }
      onProgress?.(`${to} 的分镜校验未通过，正在修正（重试 ${attempt}/2）`)
      messages.push({ role: "assistant", content: text || "{}" }, { role: "user", content: repairInstruction(errors) })
    }
  }

  return { name: "openai-compatible", generateStoryboard }
}

export default createOpenAiCompatibleProvider

export function chatAddress(baseUrl = ""): URL {
  if (!URL.canParse(baseUrl)) throw new Error("openai-compatible 需要有效的 settings.llm.baseUrl")
  const url = new URL(baseUrl)
  if (!/^https?:$/.test(url.protocol) || url.username || url.password || url.search || url.hash) {
    throw new Error("编稿服务地址只支持不含凭证的 http 或 https 网址")
  }
  return url
}

/** No failure shows what the service answered: a gateway may echo the headers that it was sent. */
function chatService(url: URL, keyEnv: string, post: Post) {
  const to = `发往 ${url.host}`
  const key = process.env[keyEnv]
  if (!key) throw new Error(`${to} 前未设置环境变量 ${keyEnv}`)
  // Services that need no key are given a word such as "ollama", which any answer may hold.
  const secrets = key.length < MIN_SECRET ? [] : [key, encodeURIComponent(key)]
  const redact = (text: string) => secrets.reduce((left, secret) => left.replaceAll(secret, "[redacted]"), text)
  const holdsKey = (text = "") => redact(text) !== text
  const failedAt = (step: string) => (error: unknown) => {
    throw new Error(`${to} 的${step}失败：${redact(messageOf(error))}`)
  }

  async function ask(body: object, signal?: AbortSignal) {
    const headers = { authorization: `Bearer ${key}`, "content-type": "application/json" }
    const send = async () => post(url.href, { method: "POST", headers, body: JSON.stringify(body), signal })
    const response = await send().catch(failedAt("编稿请求"))
    const received = await response.text().catch(failedAt("响应读取"))
    const { status } = response
    if (status < 200 || status > 299) throw new Error(`${to} 的编稿请求失败 (${status})；请检查服务配置与账户权限`)
    if (holdsKey(received)) throw new Error(`${to} 的响应检查失败：服务返回了凭证内容，已拒绝保存`)
    const text = answerText(parsedJson(received))
    const board = extractJson(text)
    // Escapes or a cut between parts may have hidden it until now.
    if (holdsKey(JSON.stringify(board))) throw new Error(`${to} 的响应检查失败：分镜包含凭证内容，已拒绝保存`)
    return { text, board }
  }

  return { to, redact, ask }
}

function systemMessage({ schema, singleAttempt }: StoryboardRequest): Message {
  const quotes = singleAttempt ? "sourceQuote 必须遵循用户消息中的引用规则" : "sourceQuote 必须逐字摘自原文"
  const rules = `只输出一个 JSON 分镜对象，不要 Markdown。必须符合以下精简 JSON Schema（required 字段不可省略，enum 只能选列出的值）；${quotes}，连线引用已有节点 id。`
  return { role: "system", content: `${rules}\n${JSON.stringify(compactSchema(schema))}` }
}

type Completion = { choices?: { message?: { content?: unknown } }[]; output_text?: unknown } | null | undefined

function answerText(received: unknown): string {
  const completion = received as Completion
  const textOf = (value: unknown) => (typeof value === "string" ? value : "")
  const content = completion?.choices?.[0]?.message?.content
  const text = Array.isArray(content) ? content.map(part => textOf(part?.text)).join("") : textOf(content)
  return text || textOf(completion?.output_text)
}

const errorLine = ({ sceneId, path, code, message }: StoryboardDiagnostic) =>
  `${sceneId ? `幕 ${sceneId}` : "整份分镜"} ${path || "/"} [${code}] ${message}`
