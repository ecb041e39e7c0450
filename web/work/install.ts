import { installAgentPanel } from "../agents/agent-host.ts"
import { byId } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { configurePresentationReporter } from "../common/presentation.ts"
import { toast } from "../common/toast.ts"
import { installRecentWorks } from "../home/recent-works.ts"
import { page } from "../page.ts"
import { installExportPanel } from "../progress/export-panel.ts"
import { refresh } from "../refresh.ts"
import { installRepairActions } from "./findings/repair-actions.ts"
import { installEvidence } from "./findings/work-evidence.ts"
import { installCompare } from "./versions/compare.ts"
import { createVersions } from "./versions/versions.ts"
import { workRoute } from "./work-record.ts"
import { installWorkKeys } from "./work-review.ts"
import { markEditorDirty, save } from "./work-save.ts"

export function installWorkPage(): void {
  configurePresentationReporter((jobId, query) => api(workRoute(jobId, `/presentation?${query}`)))
  installRecentWorks()
  installAgentPanel()
  installWorkKeys()
  installCompare()
  installExportPanel()
  installRepairActions()
  installEvidence()
  installVersions()
  installTitleField()
  window.addEventListener("beforeunload", event => page.dirty && event.preventDefault())
}

function installVersions(): void {
  page.versions = createVersions({
    root: byId("workVersions"),
    feedback: byId("workLiveFeedback"),
    api,
    post: jsonPost,
    toast,
    canRestore: () =>
      save().then(
        () => true,
        error => {
          toast(error.message)
          return false
        },
      ),
    onRestore() {
      if (page.currentJob) page.liveResumeRequest = { jobId: page.currentJob.id, at: page.reviewPosition }
      return refresh().catch(error => toast(error.message))
    },
  })
}

function installTitleField(): void {
  const field = byId<HTMLInputElement>("workTitleInput")
  field.addEventListener("input", () => {
    if (!page.draft) return
    page.draft.title = field.value
    markEditorDirty()
  })
}
