// Why an agent tool failed, without a word of its output: that may hold private paths, prompts or credentials.
import { codeOf, failure } from "../../../base/messages/failure.ts"

const LOGIN_PHRASE =
  /not (?:logged|signed) in|unauthenticated|authentication (?:required|failed)|invalid (?:api key|authentication)|please (?:log|sign) in|login[ _]required|credentials? (?:not found|missing|expired)|unauthorized|api_key_invalid|set an auth method|401/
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

export function cliError(name: string, loginCommand: string, error: unknown): Error & { code: string } {
  if (codeOf(error) === "ENOENT") return failure(`${name} 未安装，请先安装对应 CLI`, { code: "CLI_NOT_INSTALLED" })
  const { stdout, stderr, message } = (error ?? {}) as Record<string, unknown>
  if (isLoginError([stdout, stderr, message].join("\n"))) {
    return failure(`${name} 未登录；请运行 ${loginCommand} 登录后重试`, { code: "CLI_NOT_LOGGED_IN" })
  }
  return failure(`${name} 编稿调用失败或已停止，请检查 CLI 服务状态后重试`, { code: "CLI_FAILED" })
}
