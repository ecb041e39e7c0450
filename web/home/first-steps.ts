// The start view: the newest work, and the ways to a new one.
import { byId } from "../common/elements.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { t } from "../text/i18n.ts"
import { showView } from "../views.ts"
import { canLeave, resetSelection, selectJob } from "../work/open-work.ts"
import { displayTitle } from "../work/work-header.ts"
import { renderJobs } from "./recent-works.ts"

export function installFirstSteps(): void {
  byId("newButton").addEventListener("click", async () => {
    if (!(await canLeave())) return
    resetSelection()
    showView("create")
    renderJobs()
    history.replaceState(null, "", "/")
  })
  byId("homeOpenLatest").addEventListener("click", () => {
    const latest = page.state?.jobs[0]
    if (latest) selectJob(latest.id).catch(error => toast(error.message))
  })
}

export function renderFirstSteps(): void {
  if (!page.state) return
  const { jobs, appRoot } = page.state
  const latest = jobs.at(0)
  const command = `node "${appRoot}/cli/sorvane.mjs"`
  const open = byId("homeOpenLatest")
  open.hidden = !latest
  write(open.children[0], t("app.homeOpenLatest", { title: displayTitle(latest?.title || latest?.originalName) }))
  write(byId("homeTitle"), t(latest ? "app.homeTitle" : "app.homeEmptyTitle"))
  write(byId("homeLead"), t(latest ? "app.homeLead" : "app.homeEmptyLead"))
  write(byId("homeAgentCommand"), `${command} mcp`)
  write(byId("homeImportCommand"), `${command} import storyboard.json --with-code scenes`)
}

/** The same text is left alone: a poll must not take away what the user has selected to copy. */
function write(target: Element, text: string): void {
  if (target.textContent !== text) target.textContent = text
}
