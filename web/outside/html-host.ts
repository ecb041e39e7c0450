// Gives the HTML viewer what it needs of the page.
import { copyText } from "../common/clipboard.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { scheduleEventRefresh } from "../refresh.ts"
import { askInPage } from "../work/leave-question.ts"
import { selectJob, showInAddress } from "../work/open-work.ts"
import { externalSourceControls } from "./external-source.ts"
import { createHtmlPreview } from "./html-preview.ts"

export function installHtmlPreview(): void {
  page.htmlPreview = createHtmlPreview({
    api,
    post: jsonPost,
    toast,
    copy: copyText,
    ask: askInPage,
    sourcePanel: post => externalSourceControls({ post, toast, onOpen: openCopy }),
    onImported({ id }) {
      showInAddress(id)
      scheduleEventRefresh()
    },
    onClosed: () => history.replaceState(null, "", "/"),
  })
}

async function openCopy({ id }: { id: string }): Promise<void> {
  scheduleEventRefresh()
  await selectJob(id)
}
