// Why an agent tool failed. Of its output only the reason that it gives at the end counts: before that stands a transcript
// with our own prompt, which may say anything.
import { codeOf, errorSaying, failure } from "../../../../contracts/failure.ts"
import { fillText, type TextValues } from "../../../../contracts/fill-text.ts"
import { isRecord } from "../../../../contracts/values.ts"
import { messageOf } from "../../../base/common.ts"
import { parsedJson } from "../json-repair.ts"
import { loginOutput } from "./cli-relay.ts"

const MAX_REASON = 300

const LOGIN_PHRASE =
  /not (?:logged|signed) in|unauthenticated|authentication[ _](?:required|failed)|invalid (?:x-)?(?:api[ -]key|authentication)|please (?:log|sign) in|run \/login|login[ _]required|credentials? (?:not found|missing|expired)|unauthorized|api_key_invalid|api key not valid|set an auth method|(?<![\w-])401(?![\w-])/
const WORDS_ON_ONE_LINE = [
  ["no ", "credentials"],
  ["select", "auth"],
]

export function isLoginError(value: unknown): boolean {
  const text = String(value).toLowerCase()
  return LOGIN_PHRASE.test(text) || WORDS_ON_ONE_LINE.some(words => hasLineWith(text, words))
}

/** The words in this order on one line. A pattern with gaps would take minutes over a tool's flood of output. */
export function hasLineWith(text: string, words: string[]): boolean {
  return text.split(/[\r\n]/).some(line => {
    let end = 0
    return words.every(word => {
      const found = line.indexOf(word, end)
      end = found + word.length
      return found >= 0
    })
  })
}

/** The reason that a tool gives in a form of its own; empty when there is none. Anything else may hold private paths. */
function statedReason(error: unknown): string {
  const [said, complained] = outputOf(error)
  const reason =
    reasonIn(parsedJson(lastLine(said))) || // Claude Code, and Codex with --json
    reasonIn(parsedJson(complained.slice(`\n${complained}`.lastIndexOf("\n{")))) || // Gemini CLI
    reasonIn(/.*^ERROR: ([^\n]+)/ms.exec(complained.slice(-20_000))?.[1]) // Codex
  return shown(reason)
}

function lastWords(error: unknown): string {
  const [said, complained] = outputOf(error)
  return shown(lastLine(complained || said))
}

function outputOf(error: unknown): string[] {
  const { stdout, stderr } = (error ?? {}) as Record<string, unknown>
  return [stdout, stderr].map(text => (typeof text === "string" ? text.trim() : ""))
}

const lastLine = (text: string) => text.slice(text.lastIndexOf("\n") + 1)

const shown = (text: string) =>
  loginOutput(text.trim().slice(0, 10 * MAX_REASON))
    .split(/\r?\n/)[0]
    .slice(0, MAX_REASON)

function reasonIn(value: unknown): string {
  if (Array.isArray(value)) return value.map(reasonIn).filter(Boolean).join("; ")
  const inner = typeof value === "string" ? (parsedJson(value) ?? value) : value
  if (!isRecord(inner)) return typeof inner === "string" ? inner : ""
  const { errors, error, result, message } = inner
  return reasonIn(errors) || reasonIn(error) || reasonIn(result) || reasonIn(message)
}

/** Whether the answer shows that the tool is signed out. */
export const tellsOfLogin = (output: object) => isLoginError(statedReason(output) || lastWords(output))

/** As the process runner names them; a tool that was stopped has given no reason. */
const hasExited = (error: unknown) => /^\w+ 执行失败 \(/.test(messageOf(error))

/** These name the tool to agents and the log. People read the sentence of the code, which offers them a way on. */
const TOOL_FAILURES = {
  CLI_FAILED: "{name} 编稿调用失败或已停止，请检查 CLI 服务状态后重试",
  CLI_NOT_INSTALLED: "{name} 未安装，请先安装对应 CLI",
  CLI_NOT_LOGGED_IN: "{name} 未登录；请运行 {loginCommand} 登录后重试",
  CLI_SCHEMA_INVALID: "{name} 输出不符合 schema（{attempts} 次尝试）",
}

export const toolError = (code: keyof typeof TOOL_FAILURES, values: TextValues, details: object = {}) =>
  errorSaying(fillText(TOOL_FAILURES[code], values), { ...details, code })

export type CliFailure = Error & { code: string; reason?: string }

export function cliError(name: string, loginCommand: string, error: unknown): CliFailure {
  if (codeOf(error) === "ENOENT") return toolError("CLI_NOT_INSTALLED", { name })
  if (tellsOfLogin(Object(error))) return toolError("CLI_NOT_LOGGED_IN", { name, loginCommand })
  const reason = hasExited(error) && statedReason(error)
  if (reason) return failed(name, reason)
  return toolError("CLI_FAILED", { name })
}

const failed = (name: string, reason: string) =>
  failure("CLI_FAILED_REASON", { code: "CLI_FAILED", params: { name, reason }, reason })

/** For those who pass a failure on as it is: but its message ends with the tool's output, mostly our own prompt. */
export function exitError(name: string, loginCommand: string, error: unknown): unknown {
  if (!hasExited(error)) return error
  const mapped = cliError(name, loginCommand, error)
  const words = lastWords(error)
  return mapped.code === "CLI_FAILED" && !mapped.reason && words ? failed(name, words) : mapped
}
