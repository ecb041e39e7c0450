// The accounts that can be connected, and what a report says of them.
import type { ChannelCapabilities } from "../../../contracts/channel.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"

export interface ToolStatus {
  name?: string
  id?: string
  installed?: boolean
  /** Null: the tool doesn't say. */
  loggedIn?: boolean | null
  status?: string
  available?: boolean
  connectionState?: string
  code?: string
  lastError?: { code?: string }
  installRequiresNode?: boolean
  installReady?: boolean
  installCommand?: string
  version?: string | null
  loginEvidence?: string
}

/** The desktop's first-run status, the environment report, or the answer of the providers route. */
export interface ConnectReport {
  agents?: ToolStatus[]
  providers?: ToolStatus[] | { llm?: { providers?: ToolStatus[] } }
  current?: string
  capabilities?: Partial<ChannelCapabilities>
  settings?: Partial<VideoSettings>
}

export type FlowKind = "login" | "install"
export type ConnectionState =
  "installing" | "pending" | "missing" | "quota" | "expired" | "ready" | "signedOut" | "unknown"

export const aiAccounts = Object.freeze(
  [
    ["codex-cli", "ChatGPT", "Codex", "OpenAI", "GPT", "gpt", "connectChatgptPlan"],
    ["claude-cli", "Claude", "Claude Code", "Anthropic", "CL", "claude", "connectClaudePlan"],
    ["gemini-cli", "Google Gemini", "Gemini CLI", "Google", "GEM", "google", "connectGooglePlan"],
  ].map(([provider, name, product, vendor, mark, logo, plan]) =>
    Object.freeze({ provider, name, product, vendor, mark, logo, plan }),
  ),
)
export type Account = (typeof aiAccounts)[number]

/** Tools that can be found on this computer, but not connected yet. */
const PLANNED_TOOLS = new Map([
  ["qwen-cli", "Qwen Code"],
  ["kimi-cli", "Kimi Code"],
])

export const accountForProvider = (provider?: string) => aiAccounts.find(account => account.provider === provider)

/** An account that can write a new video. */
export const isDraftingProvider = (name = "") => name === "openai-compatible" || accountForProvider(name) !== undefined

export const toolName = (provider: string) =>
  accountForProvider(provider)?.name ?? PLANNED_TOOLS.get(provider) ?? provider

export const providerName = (entry?: ToolStatus | null) => entry?.name || entry?.id || ""

export function providerList(report?: ConnectReport | null): ToolStatus[] {
  const { agents, providers } = report ?? {}
  return agents ?? (Array.isArray(providers) ? providers : providers?.llm?.providers) ?? []
}

export const statusOf = (report: ConnectReport | null | undefined, provider: string) =>
  providerList(report).find(({ name }) => name === provider)

/** `activity` is the one that runs for this tool, or one that names its tool. */
export function connectionState(
  tool?: ToolStatus,
  activity?: { kind: FlowKind; provider?: string } | null,
): ConnectionState {
  const isOwn = activity && (!activity.provider || !tool?.name || activity.provider === tool.name)
  if (isOwn) return activity.kind === "install" ? "installing" : "pending"
  if (!tool) return "missing"
  const code = String(tool.connectionState || tool.code || tool.lastError?.code || "").toLowerCase()
  if (/quota|(rate|usage).limit/.test(code)) return "quota"
  if (/expired|unauthenticated|authentication/.test(code)) return "expired"
  if (!tool.installed) return "missing"
  if (tool.loggedIn === true && tool.status !== "planned" && tool.available !== false) return "ready"
  return tool.loggedIn === false ? "signedOut" : "unknown"
}

/** Only the tool's own answer proves an account usable: neither a credential file nor a sign-in that ended well. */
export function readyProviders(report?: ConnectReport | null): string[] {
  if (report?.capabilities?.agentCli === false) return []
  return providerList(report)
    .filter(tool => connectionState(tool) === "ready" && tool.name !== "gemini-cli")
    .flatMap(({ name }) => accountForProvider(name)?.provider ?? [])
}

export function allowedWays({ agentCli, mcp, apiKeyLlm, apiKeyLlmUi }: Partial<ChannelCapabilities> = {}) {
  return {
    agentCli: agentCli !== false,
    mcp: mcp === undefined || mcp === "bundled-stdio" || mcp === "local-bridge",
    api: apiKeyLlm !== false && apiKeyLlmUi !== false,
  }
}

/** The report in its own shape, with other status records. */
export function withProviders<Report extends ConnectReport>(report: Report, fresh: ToolStatus[]): Report {
  const { agents, providers } = report
  if (agents && !providers) return { ...report, agents: fresh }
  const isNested = providers && !Array.isArray(providers) && providers.llm
  return {
    ...report,
    ...(agents && { agents: fresh }),
    providers: isNested ? { ...providers, llm: { ...providers.llm, providers: fresh } } : fresh,
  }
}
