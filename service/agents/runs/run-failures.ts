// Why a run ended without its change. Pages translate by the code, and show what follows a colon as the detail.

import { errorSaying } from "../../../contracts/failure.ts"
import { fillText } from "../../../contracts/fill-text.ts"
import { AGENT_NAMES, type RunFailure, type RunProvider } from "../../../contracts/work/agent-run.ts"
import { messageOf } from "../../base/common.ts"
import { agentCommands } from "../../providers/llm/cli/cli-inspect.ts"

const FAILURES = {
  CLI_NOT_INSTALLED: "这台电脑上没有安装 {agent}",
  CLI_NOT_LOGGED_IN: "{agent} 还没有登录，请运行 {login}",
  AGENT_TIMEOUT: "{agent} 处理超时，已停止",
  AGENT_FAILED: "{agent} 处理失败：{detail}",
  AGENT_OUTPUT_INVALID: "{agent} 没有按约定回复批注",
  NO_CHANGES: "{agent} 说已改好，但分镜和幕代码都没有变化",
  COMPILE_FAILED: "改后的作品没有通过检查：{detail}",
  CHANGED_DURING_RUN: "Agent 处理期间作品被改过，这次修改没有采用",
  INTERRUPTED: "应用退出时 Agent 还没有处理完，可以重试",
  CANCELLED: "已取消",
  RESTORE_FAILED: "没能恢复到改前的版本：{detail}",
}

type FailureCode = keyof typeof FAILURES

export const isFailureCode = (code = ""): code is FailureCode => Object.hasOwn(FAILURES, code)

export function runFailure(code: FailureCode, provider: RunProvider, cause: unknown = ""): RunFailure {
  // A stored record may name a tool that this version does not know.
  const loginCommand = agentCommands[provider]?.loginCommand ?? ""
  const detail = messageOf(cause).split(/\r?\n/)[0].slice(0, 200)
  const message = fillText(FAILURES[code], { agent: AGENT_NAMES[provider] ?? provider, login: loginCommand, detail })
  const { reason } = Object(cause) as { reason?: string }
  return { code, message, ...(code.startsWith("CLI_") && { provider, loginCommand }), ...(reason && { reason }) }
}

/** Thrown inside a run, which turns it into its failure record. */
export const runError = (code: FailureCode | "APPLY_INVALID", message: string = code) => errorSaying(message, { code })

export function assertNotCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw runError("CANCELLED")
}
