// Joins the dialog for outside projects, and the line about the open work's source, to the workbench.
import { byId } from "../common/elements.ts"
import { jsonPost as post } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { onChange } from "../page.ts"
import { canLeave } from "../session/leave-question.ts"
import { openedWork } from "../session/session.ts"
import { installExternalImport } from "./external-import.ts"
import { externalSourceControls } from "./external-source.ts"

/** `play` opens a work that has just been made. */
export function installExternalProjects(play: (id: string) => Promise<void>): void {
  installExternalImport({ post, canLeave, onOpen: play })
  const { panel, update } = externalSourceControls({ post, toast, onOpen: ({ id }) => play(id) })
  byId("workVoiceInfo").before(panel)
  onChange("work", () => update(openedWork()?.job))
}
