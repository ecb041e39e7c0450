// Gives the brief workspace what it needs of the page.
import { providerList } from "../agents/connect/accounts.ts"
import { connectForNewVideo, saveDraftProvider } from "../agents/draft-account.ts"
import { agentConnected } from "../agents/mcp-panel.ts"
import { copyText } from "../common/clipboard.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { usableAccounts } from "./brief/account-choice.ts"
import { channelCanDraft, localGenerate } from "./create-view.ts"
import { createNewVideo } from "./new-video.ts"
import { isOnScreen, openZeroAuthoring } from "./zero-dialog.ts"

const getProviders = () => ({ ...page.llmProviderReport, providers: providerList(page.llmProviderReport) })

export function installNewVideo(): void {
  const newVideo = createNewVideo({
    api,
    copy: copyText,
    toast,
    getState: () => page.state,
    getProviders,
    localGenerate,
    connectAi: connectForNewVideo,
    saveProvider: saveDraftProvider,
    noAI: openZeroAuthoring,
    isDesktop: Boolean(desktopBridge()),
    connectionStatus: agentConnected,
  })
  page.newVideo = newVideo
  page.canDescribe = () => (channelCanDraft() && usableAccounts(getProviders()).length > 0) || agentConnected()
  window.addEventListener("beforeunload", event => {
    const idea = byId<HTMLTextAreaElement>("newVideoText").value
    if (newVideo.hasUnsubmittedChanges() && !isOnScreen(idea)) event.preventDefault()
  })
}
