// Gives the brief workspace what it needs of the page.
import { providerList } from "../agents/connect/accounts.ts"
import { agentConnected } from "../agents/mcp-panel.ts"
import { copyText } from "../common/clipboard.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import type { LibraryHost } from "../library/library-context.ts"
import { onChange, page } from "../page.ts"
import { connectForNewVideo, saveDraftProvider } from "../settings/draft-account.ts"
import { offers } from "../settings/offers.ts"
import { showView } from "../views.ts"
import { usableAccounts } from "./brief/account-choice.ts"
import { channelCanDraft, localGenerate } from "./create-view.ts"
import { createNewVideo, type NewVideo } from "./new-video.ts"
import { isOnScreen, openZeroAuthoring } from "./zero-dialog.ts"

/**
 * Built on each call, so the form sees the latest report. The list from providerList takes the
 * place of the report's own.
 */
const getProviders = () => ({ ...offers.llmProviderReport, providers: providerList(offers.llmProviderReport) })

/**
 * Undefined until installNewVideo has run; describeFrom uses its fallback until then.
 */
let newVideo: NewVideo | undefined

export function installNewVideo(): void {
  const form = createNewVideo({
    api,
    copy: copyText,
    toast,
    // Passed as a function, because page.state may be replaced or still be missing when the form
    // is created.
    getState: () => page.state,
    getProviders,
    localGenerate,
    connectAi: connectForNewVideo,
    saveProvider: saveDraftProvider,
    noAI: openZeroAuthoring,
    isDesktop: Boolean(desktopBridge()),
    connectionStatus: agentConnected,
  })
  newVideo = form
  onChange("accounts", () => form.update())
  window.addEventListener("beforeunload", event => {
    const idea = byId<HTMLTextAreaElement>("newVideoText").value
    // Cancelling the event makes the browser ask before the page is left.
    if (form.hasUnsubmittedChanges() && !isOnScreen(idea)) event.preventDefault()
  })
}

/** Somebody can write a new video: a drafting account or a connected agent. */
const canDescribe = () => (channelCanDraft() && usableAccounts(getProviders()).length > 0) || agentConnected()

export const describeFrom: LibraryHost["describeFrom"] = async (sample, _choice, fallback) => {
  // The check may give a plain boolean or a promise, so it is awaited; an unawaited promise would
  // always count as true.
  if (!newVideo || !(await canDescribe())) return fallback()
  const dialog = byId<HTMLDialogElement>("liveDialog")
  // Closing gives the focus back to the card; only then may the home view take it.
  const closed = dialog.open && new Promise(resolve => dialog.addEventListener("close", resolve, { once: true }))
  // The listener above is attached before this call, so the close event is caught. With a dialog
  // that isn't open there is no event to wait for: closed is then false and the await passes at
  // once.
  dialog.close()
  await closed
  showView("create")
  // Comes after showView, because it focuses the text field, and a hidden field can't take the
  // focus.
  newVideo.fromReference(sample)
}
