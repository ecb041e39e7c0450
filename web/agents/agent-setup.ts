// What the screens share that connect an agent.

import { NODE_DOWNLOAD_URL } from "../../contracts/app-constants.ts"
import { createAgentSetup } from "../../contracts/workbench/agent-setup.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { t } from "../text/i18n.ts"

export { maskToken } from "../../contracts/workbench/agent-setup.ts"
export { copyText } from "../common/clipboard.ts"

export const { createAgentSetupFragments, createBridgeSetup, projectInstructionSnippet } = createAgentSetup(t)

/**
 * Only claude depends on the format: "shell" gives the command hint, and a missing or other format
 * gives the JSON one. Any host besides codex and claude falls to the Gemini hint, an unknown name
 * included.
 */
export function agentSetupPasteHint(host: string, format?: string): string {
  if (host === "codex") return t("status.agentPasteCodex")
  if (host !== "claude") return t("status.agentPasteGemini")
  return t(format === "shell" ? "status.agentPasteClaudeCommand" : "status.agentPasteClaudeJson")
}

/** The desktop's main process knows the address itself: it opens none that a page sends. */
export async function openNodeDownload(): Promise<void> {
  const bridge = desktopBridge()
  if (!bridge) return void window.open(NODE_DOWNLOAD_URL, "_blank", "noopener,noreferrer")
  const body = { mcpHost: { action: "open-node-download" } }
  const { status } = await bridge.settings({ route: "POST /api/settings", body })
  // The bridge reports a refusal as a status, so it is turned into a rejection here; the account
  // picker's open-node action replaces this code with a translated message.
  if (status >= 400) throw new Error("OPEN_FAILED")
}
