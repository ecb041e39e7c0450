/*
 * Builds the Gemini provider by passing its tool name, the settings and the replaceable parts to
 * the shared factory.
 */
import type { VideoSettings } from "../../../../contracts/workbench/settings.ts"
import { type AgentCliParts, createAgentCliProvider } from "./agent-cli.ts"

export const createGeminiCliProvider = (settings?: Partial<VideoSettings>, parts?: AgentCliParts) =>
  createAgentCliProvider("gemini", settings, parts)

export default createGeminiCliProvider
