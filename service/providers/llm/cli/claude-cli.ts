/*
 * Binds the shared agent provider to the claude command, so callers give only settings and
 * replaceable parts.
 */
import type { VideoSettings } from "../../../../contracts/workbench/settings.ts"
import { type AgentCliParts, createAgentCliProvider } from "./agent-cli.ts"

export const createClaudeCliProvider = (settings?: Partial<VideoSettings>, parts?: AgentCliParts) =>
  createAgentCliProvider("claude", settings, parts)

export default createClaudeCliProvider
