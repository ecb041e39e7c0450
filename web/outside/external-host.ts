// Joins the dialog for outside projects, and the line about the open work's source, to the workbench.
import { byId } from "../common/elements.ts"
import { jsonPost as post } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { refresh } from "../refresh.ts"
import { canLeave } from "../work/leave-question.ts"
import { selectJob } from "../work/open-work.ts"
import { installExternalImport } from "./external-import.ts"
import { externalSourceControls } from "./external-source.ts"

export function installExternalProjects(): void {
  installExternalImport({ post, canLeave, onOpen: playNewWork })
  const { panel, update } = externalSourceControls({ post, toast, onOpen: ({ id }) => playNewWork(id) })
  byId("workVoiceInfo").before(panel)
  page.showSource = update
}

async function playNewWork(id: string): Promise<void> {
  await refresh()
  await selectJob(id, { autoplay: true })
}
