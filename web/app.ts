// The start of the workbench page.

import type { Fields } from "../contracts/values.ts"
import type { JobEvent } from "../contracts/work/job-event-types.ts"
import { installAssets, refreshAssets } from "./assets/assets-host.ts"
import { desktopBridge } from "./common/desktop-bridge.ts"
import { byId } from "./common/elements.ts"
import { subscribeJobEvents, visiblePolling } from "./common/job-events.ts"
import { keepFocusInPlace } from "./common/next-focus.ts"
import { api, jsonPost } from "./common/page-api.ts"
import { toast } from "./common/toast.ts"
import { installFeedback } from "./feedback.ts"
import { followAddress, readPlayRequest } from "./frame/address.ts"
import { onJobEvent, showState, takeState } from "./frame/news.ts"
import { installPageTitle } from "./frame/page-title.ts"
import { openTaskCard, retryTaskCard } from "./frame/task-actions.ts"
import { installCreateView, showSampleCovers } from "./home/create-view.ts"
import { readDescribeConfig } from "./home/description.ts"
import { describeFrom, installNewVideo } from "./home/new-video-host.ts"
import { openNewWork } from "./home/new-work.ts"
import { installRecentWorks } from "./home/recent-works.ts"
import { installZeroAuthoring } from "./home/zero-dialog.ts"
import { installLibrary, startLibrary } from "./library/library-host.ts"
import { installExternalProjects } from "./outside/external-host.ts"
import { installHtmlPreview } from "./outside/html-host.ts"
import { onChange, page } from "./page.ts"
import { installStoryboardWait, updateStoryboardWait } from "./progress/storyboard-wait.ts"
import { createTaskDock } from "./progress/task-dock.ts"
import { followState, readState, refresh } from "./refresh.ts"
import { openedWork } from "./session/session.ts"
import { groupVoices, installSettings, startSettings } from "./settings/install.ts"
import { offers } from "./settings/offers.ts"
import { applyTemplate, fillTemplateSelect } from "./settings/production-template.ts"
import { reopenSettings } from "./settings/settings-dialog.ts"
import { currentLocale, t } from "./text/i18n.ts"
import { setupUiLanguage, showView, translatePage } from "./views.ts"
import { installWorkPage } from "./work/install.ts"
import { selectJob } from "./work/open-work.ts"

/**
 * Read once at the start, so later steps use the parameters the page was opened with, even if the
 * address changes meanwhile.
 */
const address = new URLSearchParams(location.search)
/** Events wait here until the start is through. */
let early: JobEvent[] | null = []
/**
 * Subscribed before any state is read, so an event that falls between reading the state and
 * showing it is kept for later and not lost.
 */
const stopEvents = subscribeJobEvents(event => (early ? early.push(event) : onJobEvent(event)))

translatePage()
readPlayRequest(address)
keepFocusInPlace()
installFrame()
installCreateView()
installNewVideo()
installZeroAuthoring()
installRecentWorks()
installWorkPage()
installHtmlPreview(selectJob)
installExternalProjects(id => openNewWork(id, { plays: false, autoplay: true }))
installLibrary(describeFrom)
installAssets(selectJob)
installSettings()
followState(takeState)
// A failure ends the live events but still leaves a usable page if the state had been read.
// Without a state no view is shown, only the message.
start().catch(error => {
  stopEvents()
  // An array and not null: an event that still comes in is then put aside and doesn't reach
  // onJobEvent.
  early = []
  showHomeUnlessElsewhere()
  toast(t("app.workWorkspaceNotReady", { error: error.message }))
})

function installFrame(): void {
  installPageTitle()
  setupUiLanguage()
  installFeedback({
    link: byId("feedbackLink"),
    lang: currentLocale(),
    desktop: desktopBridge(),
    onError: () => toast(t("app.feedbackFailed")),
  })
  // `works` is a function because the state is replaced over time; a list handed over now would go
  // stale.
  installStoryboardWait({ works: () => page.state?.jobs ?? [], post: jsonPost, refresh, toast })
  const dock = createTaskDock({
    // An open work counts only while its view is visible, so the dock gets null on other views.
    projectJobId: () => (byId("projectView").hidden ? null : openedWork()?.id),
    onOpen: card => openTaskCard(card).catch(error => toast(error.message)),
    onRetry: retryTaskCard,
    // Asked anew on each call, so a resized window is taken into account.
    narrow: () => matchMedia("(width < 1100px)").matches,
  })
  onChange("works", () => dock.update(page.state))
  onChange("view", dock.render)
}

async function start(): Promise<void> {
  // These four are needed: if one request fails, the whole start is rejected. The music library
  // below reports its own failure and lets the start go on.
  const [state, voices, music, templates] = await Promise.all([
    readState(),
    api("/api/voices"),
    api("/api/music"),
    api("/api/templates"),
  ])
  // Filled before the voices are grouped and the state is shown, so that code reading `offers`
  // finds them there.
  Object.assign(offers, { voices, music, templates })
  groupVoices()
  page.state = state
  showState()
  await Promise.all([readDescribeConfig(), readMusicLibrary()])
  // The select needs its options before a template is applied.
  fillTemplateSelect()
  applyTemplate()
  // Not waited for: a large library must not keep the first picture away.
  if (address.get("view") !== "assets") refreshAssets()
  // Runs alongside the rest; a failure here only shows a message.
  startSettings().catch(error => toast(error.message))
  // What the address asks for may be gone; the workbench is there all the same.
  await followAddress(address).catch(error => toast(error.message))
  // Does nothing if following the address has already opened a view.
  showHomeUnlessElsewhere()
  reopenSettings()
  void startLibrary(address, showSampleCovers)

  // The polling starts right here, since the call runs at once. What it returns is the listener
  // that runs when the page is left.
  window.addEventListener("pagehide", visiblePolling(refresh, updateStoryboardWait), { once: true })
  // A page that the browser brings back from its history has stopped listening.
  window.addEventListener("pageshow", ({ persisted }) => persisted && location.reload())
  // The list is taken and `early` cleared before the replay, so later events go straight to
  // onJobEvent. The loop doesn't wait for anything, so no new event can slip between the kept
  // ones: A and B are handled in their order before C.
  const kept = early ?? []
  early = null
  for (const event of kept) onJobEvent(event)
}

/** No view is shown before the address has been followed, so that a link to a work doesn't flash another first. */
function showHomeUnlessElsewhere(): void {
  // Looks only at sections directly below `main`; one without `hidden` means that a view is
  // already open.
  if (page.state && !document.querySelector("main > section:not([hidden])")) showView("create")
}

async function readMusicLibrary(): Promise<void> {
  try {
    const { tracks } = await api("/music/library/index.json")
    // Caught just below, so a malformed list ends in the same message as a failed request.
    if (!Array.isArray(tracks)) throw new Error(t("app.workMusicInvalid"))
    // Tracks of low quality stay for the works that use them.
    const isLow = ({ quality }: Fields) => Number(quality === "low")
    // Sorts a copy by 0 or 1, and equal tracks keep their order: A (low), B, C (low), D becomes B,
    // D, A, C.
    offers.musicLibrary = tracks.toSorted((a, b) => isLow(a) - isLow(b))
  } catch (error) {
    toast(t("app.workMusicUnavailable", { error: (error as Error).message }))
  }
}
