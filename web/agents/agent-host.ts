// The agent run panel as the work page has it.

import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { onChange, page, tell } from "../page.ts"
import { t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { type AgentPanelOptions, type AgentRunPanel, createAgentRunPanel } from "./agent-run.ts"
import { agentConnected } from "./mcp-panel.ts"

/**
 * Undefined until installAgentPanel has run, so whoever imports it has to allow for that.
 */
export let agentPanel: AgentRunPanel | undefined

/** Into the page's state: everything that shows runs draws them from there. */
export function showAgentRun(run: AgentRun): void {
  // One run is kept for each job: the new one replaces the old and moves to the end. The array is
  // built anew, not changed in place.
  if (page.state) page.state.agentRuns = [...page.state.agentRuns.filter(({ jobId }) => jobId !== run.jobId), run]
  tell("works")
}

type OpenedWork = Required<Pick<AgentPanelOptions, "jobId" | "title" | "notes">>

export function installAgentPanel(work: OpenedWork & { connect(panel: string): unknown }): void {
  const root = byId("selectionInspector")
  const canRun = () => channelAllows("agentCli")
  const panel = createAgentRunPanel({
    ...work,
    root,
    api,
    toast,
    canRun,
    // A job that is not in the state has no status and so does not count as busy.
    busy() {
      const { status } = page.state?.jobs.find(({ id }) => id === work.jobId()) ?? {}
      return status === "queued" || status === "running"
    },
    // Copying is left to the inspector's own button. A disabled button ignores click(), so the
    // toast says why nothing happens.
    copy() {
      const button = root.querySelector<HTMLButtonElement>('[data-zr="copy-open-notes"]')
      if (button?.disabled) toast(t("agent.fail.NO_NOTES"))
      else button?.click()
    },
    // Where the agent's command line cannot be run, connecting leads to the MCP help instead.
    connect: () => work.connect(canRun() ? "agentCliPanel" : "mcpHelpPanel"),
    connectionStatus: agentConnected,
    account: () => page.state?.settings?.llm?.provider,
    onRun: showAgentRun,
  })
  agentPanel = panel
  // A run that the panel reports goes through showAgentRun into the page's state, and the panel is
  // updated from there like everything else that shows runs.
  onChange("works", () => panel.update(page.state?.agentRuns))
}
