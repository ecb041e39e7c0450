/*
 * Wires up the work page once, at start, before any work need be open. Handlers therefore ask
 * openedWork() each time they run instead of holding a work, and do nothing when there is none.
 * Edits to the title go into the open draft and mark it edited, and leaving the page depends on
 * that same unsaved state.
 */
import { installAgentPanel } from "../agents/agent-host.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { configurePresentationReporter } from "../common/presentation.ts"
import { installExportPanel } from "../progress/export-panel.ts"
import { openedWork } from "../session/session.ts"
import { workRoute } from "../session/work-record.ts"
import { openAdvancedPanel } from "../settings/settings-dialog.ts"
import { installRepairActions } from "./findings/repair-actions.ts"
import { installEvidence } from "./findings/work-evidence.ts"
import { installCompare } from "./versions/compare.ts"
import { installVersions } from "./versions/work-versions.ts"
import { installWorkKeys } from "./work-review.ts"

export function installWorkPage(): void {
  configurePresentationReporter((jobId, query) => api(workRoute(jobId, `/presentation?${query}`)))
  installAgentPanel({
    jobId: () => openedWork()?.id,
    title: () => openedWork()?.job.title,
    notes: () => openedWork()?.selectionEditor?.notes,
    connect: openAdvancedPanel,
  })
  installWorkKeys()
  installCompare()
  installExportPanel()
  installRepairActions()
  installEvidence()
  installVersions()
  installTitleField()
  // Preventing the default here makes the browser ask before leaving; a work without unsaved
  // changes lets the page go silently.
  window.addEventListener("beforeunload", event => openedWork()?.dirty && event.preventDefault())
}

function installTitleField(): void {
  const field = byId<HTMLInputElement>("workTitleInput")
  field.addEventListener("input", () => {
    const work = openedWork()
    if (!work?.draft) return
    work.draft.title = field.value
    work.markEdited()
  })
}
