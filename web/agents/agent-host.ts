// The agent run panel as the work page has it.

import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { openAdvancedPanel } from "../settings/settings-dialog.ts"
import { t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { createAgentRunPanel } from "./agent-run.ts"
import type { AgentRun } from "./agent-run-text.ts"
import { agentConnected } from "./mcp-panel.ts"

/** Also into the page's state: it is drawn again and again before the next one is read. */
export function showAgentRun(run: AgentRun): void {
  if (page.state) page.state.agentRuns = [...page.state.agentRuns.filter(({ jobId }) => jobId !== run.jobId), run]
  page.agentPanel?.update(run)
  page.taskDock?.updateRun(run)
}

export function installAgentPanel(): void {
  const root = byId("selectionInspector")
  const canRun = () => channelAllows("agentCli")
  page.agentPanel = createAgentRunPanel({
    root,
    api,
    toast,
    canRun,
    jobId: () => page.currentJob?.id,
    title: () => page.currentJob?.title,
    notes: () => page.selectionEditor?.notes,
    busy() {
      const { status } = page.state?.jobs.find(({ id }) => id === page.currentJob?.id) ?? {}
      return status === "queued" || status === "running"
    },
    copy() {
      const button = root.querySelector<HTMLButtonElement>('[data-zr="copy-open-notes"]')
      if (button?.disabled) toast(t("agent.fail.NO_NOTES"))
      else button?.click()
    },
    connect: () => openAdvancedPanel(canRun() ? "agentCliPanel" : "mcpHelpPanel"),
    connectionStatus: agentConnected,
    account: () => page.state?.settings?.llm?.provider,
    onRun: showAgentRun,
  })
}
