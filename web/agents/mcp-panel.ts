// Hands the user the text that connects their own agent. No agent's configuration file is ever written.

import { CLI_INSTALL_COMMAND } from "../../contracts/app-constants.ts"
import { joinBelow } from "../../contracts/workbench/agent-setup.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId, element, showText, whileDisabled } from "../common/elements.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { agentSetupPasteHint, copyText, createAgentSetupFragments, createBridgeSetup } from "./agent-setup.ts"
import { type AgentSetup, bridgeChecks, hasLegacyKey, showFragment } from "./setup-parts.ts"

const COPY_CONTROLS = ["mcpConfigHost", "copyMcpConfig", "resetMcpToken", "copyAgentInstruction"]

/**
 * A function rather than a constant, since `page.state` may not be there yet when the module
 * loads.
 */
const usesBridge = () => page.state?.capabilities?.mcp === "local-bridge"

/** Nothing in a browser and after a failure: each caller has its own way on. */
async function askShell(service: "firstRun" | "mcpHost", action: string) {
  const answer = await desktopBridge()
    ?.settings({ body: { [service]: { action } } })
    .catch(() => undefined)
  // A status of 399 still hands on its body; from 400 up the answer counts as a failure, like a
  // rejected call.
  return answer && answer.status < 400 ? answer.body : undefined
}

export async function loadAgentSetup(): Promise<AgentSetup | undefined> {
  const status = await askShell("firstRun", "status")
  // The shell's own setup wins. The fragments below are built from the page's paths only when it
  // gives none.
  if (status?.agentSetup) return { ...status.agentSetup, agentConfig: status.agentConfig }
  const { root, appRoot, dataRoot } = page.state ?? {}
  // With `appRoot` "/opt/app" and `root` "/work", the program is looked for below "/opt/app" while
  // the workspace stays "/work". Without `appRoot`, `root` serves for both.
  const installed = appRoot || root
  if (!installed) return undefined
  const appDir = joinBelow(installed, "dist")
  return createAgentSetupFragments({ appDir, cwd: installed, workspaceDir: root, dataDir: dataRoot })
}

export async function loadBridgeSetup(action: "status" | "reset-token" = "status"): Promise<AgentSetup | undefined> {
  const host = await askShell("mcpHost", action)
  // A reset is judged like a plain status: unless the answer carries both an address and a token,
  // the caller gets undefined and must treat it as failed.
  return host?.url && host.token ? createBridgeSetup(host) : undefined
}

export async function agentConnected(): Promise<boolean> {
  if (usesBridge()) return Boolean((await askShell("mcpHost", "status"))?.connectedAt)
  // Without the bridge, a host with at least one server name in its configuration counts as
  // connected; an empty list doesn't.
  return Object.values(page.state?.agentConfig?.hosts ?? {}).some(host => host.serverNames?.length)
}

export function renderBridgeChecks(connectedAt?: string | null): void {
  // The container is made once and placed after the notice. Later calls only replace its children,
  // so repeated renders don't pile up.
  if (!document.getElementById("mcpBridgeChecks")) {
    byId("mcpConfigNotice").after(Object.assign(element("div", "hint"), { id: "mcpBridgeChecks" }))
  }
  byId("mcpBridgeChecks").replaceChildren(...bridgeChecks(connectedAt, toast))
}

export async function setupMcpCopyPanel(): Promise<void> {
  showText(byId("cliInstallCommand"), channelAllows("cli") ? CLI_INSTALL_COMMAND : "")
  const setup = await (usesBridge() ? loadBridgeSetup() : loadAgentSetup())
  if (!setup) return showUnavailable()
  // The shell is asked only when neither the setup nor the page state holds a configuration, which
  // spares a second request in the usual case.
  const saved = setup.agentConfig ?? page.state?.agentConfig ?? (await askShell("firstRun", "status"))?.agentConfig
  bindPanel({ ...setup, agentConfig: saved })
}

function showUnavailable(): void {
  byId("mcpConfigText").textContent = t("app.mainAssistantUnavailable")
  byId("mcpConfigNotice").textContent = t("app.mainImportLocal")
  // Nothing is bound in this case, so the controls would do nothing if they stayed visible.
  for (const id of [...COPY_CONTROLS, "agentInstructionTitle", "agentInstructionText"]) byId(id).hidden = true
}

/**
 * Each call adds its own listeners. Run twice on the same elements, it would copy twice and toast
 * twice for one click.
 */
function bindPanel(setup: AgentSetup): void {
  const chooser = byId<HTMLSelectElement>("mcpConfigHost")
  const reset = byId<HTMLButtonElement>("resetMcpToken")
  let isRevealed = false

  function render(reveal: boolean): void {
    // The chooser's value must be a key of `setup.hosts`; the lines below read the host without a
    // check.
    const host = setup.hosts[chooser.value]
    isRevealed = reveal
    showFragment(byId("mcpConfigText"), byId("showMcpToken"), host, reveal)
    byId("mcpConfigPasteHint").textContent = agentSetupPasteHint(chooser.value, host.format)
    const legacy = hasLegacyKey(setup.agentConfig, chooser.value) ? ` ${t("status.agentLegacyConfigCompatible")}` : ""
    byId("mcpConfigNotice").textContent = setup.notice + legacy
    if (usesBridge()) renderBridgeChecks(setup.endpoint?.connectedAt)
  }

  async function resetToken(): Promise<void> {
    const fresh = await loadBridgeSetup("reset-token")
    if (!fresh) return toast(t("app.mainBridgeResetFailed"))
    // The listeners hold on to this `setup` object, so it is changed in place. A replaced object
    // would leave the copy button handing out the old token. Fields that `fresh` lacks, such as a
    // saved `agentConfig`, stay.
    Object.assign(setup, fresh)
    // Drawing unrevealed hides the new token even if the old one was on show.
    render(false)
    toast(t("app.mainBridgeTokenReset"))
  }

  for (const id of ["resetMcpToken", "showMcpToken", "mcpConnectionHint"]) byId(id).hidden = !usesBridge()
  for (const option of usesBridge() ? chooser.options : []) {
    option.text = `${setup.hosts[option.value].label} · ${setup.hosts[option.value].file}`
  }
  const { content: instruction } = setup.instruction
  byId("agentInstructionText").textContent = instruction
  chooser.addEventListener("change", () => render(false))
  byId("showMcpToken").addEventListener("click", () => render(!isRevealed))
  reset.addEventListener("click", () => whileDisabled(reset, resetToken))
  // Read at the click, so the copy follows the chosen host and a reset token. The instruction, in
  // contrast, is fixed when the panel is bound.
  const fragment = () => setup.hosts[chooser.value].content
  onCopy("copyMcpConfig", fragment, "app.mainMcpConfigCopied", "app.mainCopyConfigFailed")
  onCopy("copyAgentInstruction", () => instruction, "app.mainAgentInstructionCopied", "app.mainCopyInstructionFailed")
  render(false)
}

function onCopy(id: string, text: () => string, done: string, failed: string): void {
  byId(id).addEventListener("click", () =>
    copyText(text()).then(
      () => toast(t(done)),
      () => toast(t(failed)),
    ),
  )
}
