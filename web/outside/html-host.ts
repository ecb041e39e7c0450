// Gives the HTML viewer what it needs of the page.
import { copyText } from "../common/clipboard.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { scheduleEventRefresh } from "../refresh.ts"
import { askInPage } from "../session/leave-question.ts"
import { showInAddress } from "../views.ts"
import { externalSourceControls } from "./external-source.ts"
import { createHtmlPreview, type HtmlPreview } from "./html/html-preview.ts"

/**
 * Undefined until installHtmlPreview has run. Importers see the later value, since an exported let
 * is a live binding.
 */
export let htmlPreview: HtmlPreview | undefined

export function installHtmlPreview(openWork: (id: string) => Promise<unknown>): void {
  // The refresh is only scheduled, so opening the copy does not wait for it.
  async function openCopy({ id }: { id: string }): Promise<void> {
    scheduleEventRefresh()
    await openWork(id)
  }
  htmlPreview = createHtmlPreview({
    api,
    post: jsonPost,
    toast,
    copy: copyText,
    ask: askInPage,
    // The post comes from the viewer, which counts the panel's requests among its own.
    sourcePanel: post => externalSourceControls({ post, toast, onOpen: openCopy }),
    onImported({ id }) {
      showInAddress(id)
      scheduleEventRefresh()
    },
    // Replaces the address without adding an entry to the history.
    onClosed: () => history.replaceState(null, "", "/"),
  })
}
