// The start of the workbench page.

import type { JobEvent } from "../contracts/job-event-types.ts"
import type { Fields } from "../contracts/values.ts"
import { installAssets, refreshAssets } from "./assets/assets-host.ts"
import { desktopBridge } from "./common/desktop-bridge.ts"
import { byId } from "./common/elements.ts"
import { subscribeJobEvents, visiblePolling } from "./common/job-events.ts"
import { api, jsonPost } from "./common/page-api.ts"
import { toast } from "./common/toast.ts"
import { installFeedback } from "./feedback.ts"
import { followAddress, readPlayRequest } from "./frame/address.ts"
import { applyTemplate, installCreateView } from "./home/create-view.ts"
import { installNewVideo } from "./home/new-video-host.ts"
import { fillTemplateSelect } from "./home/production-template.ts"
import { installZeroAuthoring } from "./home/zero-dialog.ts"
import { installLibrary, startLibrary } from "./library/library-host.ts"
import { installExternalProjects } from "./outside/external-host.ts"
import { installHtmlPreview } from "./outside/html-host.ts"
import { page } from "./page.ts"
import { installStoryboardWait, updateStoryboardWait } from "./progress/storyboard-wait.ts"
import { openTaskCard, retryTaskCard } from "./progress/task-actions.ts"
import { createTaskDock } from "./progress/task-dock.ts"
import { onJobEvent, readState, refresh, showState } from "./refresh.ts"
import { groupVoices, installSettings, startSettings } from "./settings/install.ts"
import { currentLocale, t } from "./text/i18n.ts"
import { setupUiLanguage, showView, translatePage } from "./views.ts"
import { installWorkPage } from "./work/install.ts"

const address = new URLSearchParams(location.search)
/** Events wait here until the start is through. */
let early: JobEvent[] | null = []
const stopEvents = subscribeJobEvents(event => (early ? early.push(event) : onJobEvent(event)))

translatePage()
readPlayRequest(address)
installFrame()
installCreateView()
installNewVideo()
installZeroAuthoring()
installWorkPage()
installHtmlPreview()
installExternalProjects()
installLibrary()
installAssets()
installSettings()
start().catch(error => {
  stopEvents()
  early = []
  showHomeUnlessElsewhere()
  toast(t("app.workWorkspaceNotReady", { error: error.message }))
})

function installFrame(): void {
  setupUiLanguage()
  installFeedback({
    link: byId("feedbackLink"),
    lang: currentLocale(),
    desktop: desktopBridge(),
    onError: () => toast(t("app.feedbackFailed")),
  })
  installStoryboardWait({ works: () => page.state?.jobs ?? [], post: jsonPost, refresh, toast })
  page.taskDock = createTaskDock({
    projectJobId: () => (byId("projectView").hidden ? null : page.currentJob?.id),
    onOpen: card => openTaskCard(card).catch(error => toast(error.message)),
    onRetry: retryTaskCard,
    narrow: () => matchMedia("(width < 1100px)").matches,
  })
}

async function start(): Promise<void> {
  const [state, voices, music, templates] = await Promise.all([
    readState(),
    api("/api/voices"),
    api("/api/music"),
    api("/api/templates"),
  ])
  Object.assign(page, { voices, music, templates })
  groupVoices()
  showState(state)
  await Promise.all([readDescribeConfig(), readMusicLibrary()])
  fillTemplateSelect()
  applyTemplate()
  // Not waited for: a large library must not keep the first picture away.
  if (address.get("view") !== "assets") refreshAssets()
  startSettings().catch(error => toast(error.message))
  // What the address asks for may be gone; the workbench is there all the same.
  await followAddress(address).catch(error => toast(error.message))
  showHomeUnlessElsewhere()
  void startLibrary(address)

  window.addEventListener("pagehide", visiblePolling(refresh, updateStoryboardWait), { once: true })
  // A page that the browser brings back from its history has stopped listening.
  window.addEventListener("pageshow", ({ persisted }) => persisted && location.reload())
  const kept = early ?? []
  early = null
  for (const event of kept) onJobEvent(event)
}

/** No view is shown before the address has been followed, so that a link to a work doesn't flash another first. */
function showHomeUnlessElsewhere(): void {
  if (page.state && !document.querySelector("main > section:not([hidden])")) showView("create")
}

async function readDescribeConfig(): Promise<void> {
  try {
    page.describeConfig = await api("/api/describe")
  } catch (error) {
    toast(t("app.workDescribeUnavailable", { error: (error as Error).message }))
  }
}

async function readMusicLibrary(): Promise<void> {
  try {
    const { tracks } = await api("/music/library/index.json")
    if (!Array.isArray(tracks)) throw new Error(t("app.workMusicInvalid"))
    // Tracks of low quality stay for the works that use them.
    const isLow = ({ quality }: Fields) => Number(quality === "low")
    page.musicLibrary = tracks.toSorted((a, b) => isLow(a) - isLow(b))
  } catch (error) {
    toast(t("app.workMusicUnavailable", { error: (error as Error).message }))
  }
}
