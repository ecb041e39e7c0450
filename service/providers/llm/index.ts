// Who writes storyboards: one of the user's agent tools, or a chat service.
import { refusal } from "../../../contracts/failure.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { assertCan, can } from "../../base/channel.ts"
import { resolveLlmSettings } from "../../workspace/settings/llm-settings.ts"
import { createClaudeCliProvider } from "./cli/claude-cli.ts"
import { type AgentCli, agentCommands, type CliProbes, inspectAgentCli } from "./cli/cli-inspect.ts"
import { createCodexCliProvider } from "./cli/codex-cli.ts"
import { createGeminiCliProvider } from "./cli/gemini-cli.ts"
import { chatAddress, createOpenAiCompatibleProvider } from "./openai-compatible.ts"
import type { LlmProvider } from "./types.ts"

type Settings = Partial<VideoSettings>

/**
 * Codex's factory takes an object that holds the settings, so it is wrapped; the other two take
 * the settings themselves. A Map answers undefined for a name like "constructor", where a plain
 * object would find an inherited member.
 */
const AGENT_TOOLS = new Map<string, (settings: Settings) => LlmProvider>([
  ["codex-cli", settings => createCodexCliProvider({ settings })],
  ["claude-cli", createClaudeCliProvider],
  ["gemini-cli", createGeminiCliProvider],
])

/**
 * Each branch asserts its own capability before it creates a provider, and an unknown name is
 * refused before "agentCli" is asked about.
 */
export function getLlmProvider(settings: Settings = {}): LlmProvider {
  const { provider } = resolveLlmSettings(settings)
  if (provider === "openai-compatible") {
    assertCan("apiKeyLlm")
    return createOpenAiCompatibleProvider(settings)
  }
  const create = AGENT_TOOLS.get(provider)
  if (!create) throw refusal("WRITING_PROVIDER_UNKNOWN", { params: { provider } })
  assertCan("agentCli")
  return create(settings)
}

/** Sends no request and shows no key. */
export async function inspectLlmProviders(settings: Settings = {}, probes: CliProbes = {}) {
  const resolved = resolveLlmSettings(settings)
  // The results keep the order of agentCommands, however long each inspection takes, and one that
  // rejects fails the whole report.
  const tools = await Promise.all((Object.keys(agentCommands) as AgentCli[]).map(name => inspectAgentCli(name, probes)))
  const configured = isConfigured(resolved)
  const chat = {
    name: "openai-compatible",
    available: configured && can("apiKeyLlm"),
    ...(!configured && { reason: "请配置编稿服务的模型、服务地址与密钥" }),
  }
  return { current: resolved.provider, providers: [...tools, chat] }
}

/**
 * chatAddress throws for an address that is absent or unusable, which here just means not
 * configured. A model of blanks and an empty key count as unset too.
 */
function isConfigured({ baseUrl, model, keyEnv }: ReturnType<typeof resolveLlmSettings>): boolean {
  try {
    chatAddress(baseUrl)
    return Boolean(model?.trim() && process.env[keyEnv])
  } catch {
    return false
  }
}
