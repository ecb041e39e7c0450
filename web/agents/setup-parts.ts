// What the settings and the first run both show of an agent's configuration.
import { element } from "../common/elements.ts"
import type { AgentConfig } from "../common/workbench-state.ts"
import { formatDate, t } from "../text/i18n.ts"
import { openNodeDownload } from "./agent-setup.ts"

/**
 * `display` is what the box shows until the user asks to reveal the rest; `content` is the full
 * text, and the one that the copy button takes.
 */
type HostSetup = { label?: string; file: string; format: string; content: string; display?: string }
export interface AgentSetup {
  hosts: Record<string, HostSetup>
  instruction: { content: string }
  notice: string
  endpoint?: { connectedAt?: string | null }
  agentConfig?: AgentConfig
}

/**
 * The comparison with true turns a missing configuration, host or list into a plain false.
 */
export const hasLegacyKey = (config: AgentConfig | undefined, host: string) =>
  config?.hosts?.[host]?.serverNames?.includes("quenlomir") === true

export function showFragment(box: HTMLElement, reveal: HTMLElement, host: HostSetup, isRevealed: boolean): void {
  // A host without `display` shows its content in both positions of the button.
  box.textContent = isRevealed ? host.content : (host.display ?? host.content)
  reveal.textContent = t(isRevealed ? "status.hideToken" : "status.showToken")
  reveal.ariaPressed = String(isRevealed)
}

/**
 * Only builds the elements; the caller puts them into the page. Each call makes a new button with
 * its own listener. A null, undefined or empty `connectedAt` reads as not connected.
 */
export function bridgeChecks(connectedAt: string | null | undefined, onFailure: (message: string) => void) {
  const download = element("button", "text-button", t("first-run.openNode"))
  download.addEventListener("click", () => openNodeDownload().catch(() => onFailure(t("first-run.openNodeFailed"))))
  const connection = connectedAt
    ? t("first-run.mcpConnected", { time: formatDate(connectedAt) })
    : t("first-run.mcpNotConnected")
  return [element("p", "hint", t("first-run.nodeRequirement")), download, element("p", "hint", connection)]
}
