// The application proper: everything is made here, and joined in the order that it needs.
import { join } from "node:path"
import { routes } from "../contracts/workbench/routes.ts"
import { startMcpHost } from "../service/agents/mcp/mcp-host.ts"
import { requiresExternalBookmarks } from "../service/base/channel.ts"
import { appDir, dataDir, workspaceDir } from "../service/base/disk/paths.ts"
import { livePlayerServer } from "../service/live/live-player-server.ts"
import { fallbackExternalAccess } from "../service/opening/access-fallback.ts"
import { jobEvents } from "../service/opening/job-events.ts"
import { openPreviewPath, type PreviewOpenSteps } from "../service/opening/preview-open.ts"
import { jobService } from "../service/tasks/job-service.ts"
import { desktopTexts, ensureDesktopLocale, refreshDesktopLocale, TEXTS_CHANNEL } from "./i18n.ts"
import { installDesktopLifecycle } from "./lifecycle.ts"
import { createMainWindow, type MainWindow, workbenchAddress } from "./main-window.ts"
import type { PlayEndpoint } from "./opening/deep-links.ts"
import { createExternalBookmarkAccess, type ExternalAccess } from "./opening/external-bookmarks.ts"
import { createOpeners } from "./opening/openers.ts"
import { createPreviewPresenter } from "./opening/preview-presenter.ts"
import { createJobBridge, type JobBridge } from "./pages/job-bridge.ts"
import { allowsDesktopPermission, isDesktopDocument, localContentPath } from "./pages/local-content.ts"
import { answerWithFile } from "./pages/page-answer.ts"
import { createPickers, type Pickers } from "./pages/pickers.ts"
import { assertTrusted, refusedWhileQuitting } from "./pages/request-checks.ts"
import { installQuitQuestion } from "./quit.ts"
import type { Shell } from "./shell/types.ts"
import { installFirstRun } from "./upkeep/first-run-gate.ts"
import { createUpdateActivity, installUpdates, type Updates } from "./upkeep/updater.ts"

/**
 * The order counts here: handlers, pages and the first-run gate are in place before the window is
 * shown, and the endpoint gets its openers last. A rejection in one of the awaited steps, other
 * than the first locale refresh, rejects the whole start.
 */
export async function start(shell: Shell, endpoint: PlayEndpoint): Promise<void> {
  let updates: Updates | undefined
  // A failed refresh goes on to ensureDesktopLocale instead of ending the start.
  await refreshDesktopLocale(shell.languages()).catch(ensureDesktopLocale)
  const access = await restoreFolderGrants(shell)
  const quitting = installQuitQuestion(shell, jobService)
  // Read afresh at every call, since draining changes while the handlers that hold this function
  // live on.
  const isDraining = () => quitting.draining

  const main = createMainWindow(shell, {
    // Until installUpdates has returned, updates is undefined and only the quit question can let
    // the window close.
    mayClose: () => quitting.allowQuit || updates?.status.phase === "installing",
    // The arrow puts off reading previews, a const set further down; a load reported before that
    // line would throw.
    onLoad: () => previews.replay(),
  })
  const { getWindow, showWindow, emit, trusted } = main
  const previews = createPreviewPresenter({ getWindow, showWindow, send: emit })
  const stopPreviews = jobEvents().subscribe(previews.receive)

  const pickers = createPickers(shell, access)
  // The callback finds no updater until one is assigned below, and does nothing until then.
  const activity = createUpdateActivity(jobService.queued, () => updates?.activityChanged())
  const bridge = createJobBridge({ ...desktopServices(shell, access, pickers), emit, events: jobEvents() })
  // Swaps bridge.dispatch in place. The handlers below look it up on the bridge at each request,
  // so they get the counting version.
  watchRequests(shell, bridge, activity.run)
  for (const { route, channel } of routes) {
    // installFirstRun calls handle again for the channels of POST routes, with the first-run gate
    // in front.
    shell.handle(channel, async (sender, input) => {
      assertTrusted(trusted, sender)
      // A route begins with its HTTP method, so while draining a GET still reaches the bridge and
      // a POST gets the refusal. When not draining, the left side is false and the request goes
      // on.
      return (isDraining() && !route.startsWith("GET ") && refusedWhileQuitting()) || bridge.dispatch(route, input)
    })
  }
  // Checks the sender but not draining, so a page can still fetch its texts while the application
  // quits.
  shell.handle(TEXTS_CHANNEL, async sender => {
    assertTrusted(trusted, sender)
    return desktopTexts()
  })
  const paths = { app: appDir(), built: join(appDir(), "dist"), workspace: workspaceDir() }
  // installFirstRun calls servePages once more, with a resolver that falls back to this same
  // localContentPath.
  shell.servePages(answerWithFile(url => localContentPath(url, paths)))
  shell.permissions(allowsDesktopPermission)

  // The two start side by side, and if either fails so does the start. The host must exist before
  // installFirstRun, which hands it to the setup page's service.
  const [, mcpHost] = await Promise.all([livePlayerServer(), startMcpHost({ service: jobService })])
  const busy = () => activity.busy
  installFirstRun({ app: shell, paths, bridge, trusted, isDraining, getWindow, busy, mcpHost })
  // From this assignment on, the earlier closures that read updates see a real updater.
  updates = await installUpdates({ app: shell, jobService, busy, openSettings: () => openSettings(main) })
  await installDesktopLifecycle({ app: shell, bridge, service: jobService, readUpdateState: () => updates?.status })

  // Quitting doesn't wait for the host to close; a failure there is only logged.
  shell.on("will-quit", () => {
    stopPreviews()
    bridge.dispose()
    access.dispose()
    mcpHost.close().catch(error => console.warn("[mcp-host]", error))
  })
  shell.on("activate", () => showWindow())
  // A link that is no good must not bring the application forward.
  shell.on("second-instance", ({ args }) => args.some(text => text.includes("://")) || showWindow().focus())
  // Shown only now, so that the first page finds its channels, its files and the gate already
  // there.
  showWindow()
  const present = (event: object) => {
    // The manual and the privacy page do not listen.
    if (!isDesktopDocument(showWindow().state().url)) showWindow(workbenchAddress())
    // Goes both to the presenter, whose replay runs when a page has loaded, and to the page that
    // is there now.
    previews.receive(event)
    emit(event)
  }
  const openers = createOpeners({ showWindow, present, access, choose: pickers.choose, dialogs: shell.dialogs })
  // Links and paths can be opened from here on, when the window and the folder grants they need
  // exist.
  await endpoint.ready(openers.openJob, openers.openPath, openers.openSample)
}

async function restoreFolderGrants({ startAccessing }: Shell): Promise<ExternalAccess> {
  const access = createExternalBookmarkAccess({
    mas: requiresExternalBookmarks(),
    directory: dataDir(),
    startAccessing,
  })
  // Restoring comes first: the fallback below takes the grants that failed together with the roots
  // authorized by then.
  const failed = await access.restore()
  if (access.mas) await fallbackExternalAccess(failed, { allowedRoots: access.authorizedRoots() })
  return access
}

/**
 * Takes choose out of the pickers, so that it isn't among the services given to the bridge; only
 * openPreviewPath uses it, to ask for a path it may not read yet.
 */
function desktopServices(shell: Shell, access: ExternalAccess, { choose, ...pickers }: Pickers) {
  return {
    ...pickers,
    systemLanguages: () => ({ languages: shell.languages(), fallback: "en" }),
    showItemInFolder: shell.reveal,
    trashItem: shell.trash,
    openExternal: shell.openExternal,
    authorizeExternalSource: access.authorize,
    openPreviewPath: (request: unknown, { confirm }: PreviewOpenSteps) =>
      openPreviewPath(request, { confirm, authorize: path => access.requestPath(path, choose) }),
  }
}

/** Requests that may queue a task count as work from their arrival; a saved language is the menu's at once. */
function watchRequests(
  shell: Shell,
  bridge: JobBridge,
  count: <Result>(work: () => Promise<Result>) => Promise<Result>,
) {
  const submissions = routes.filter(({ method }) => method === "createJob" || method === "render")
  // Keeps the original function before the next line replaces it; calling bridge.dispatch inside
  // the wrapper would call the wrapper again without end.
  const { dispatch } = bridge
  bridge.dispatch = async (route, input) => {
    const isSubmission = submissions.some(row => row.route === route)
    // count gets a function, not a running promise, so it can register the work before the
    // dispatch begins.
    const answer = await (isSubmission ? count(() => dispatch(route, input)) : dispatch(route, input))
    // Only an accepted change counts: a body of { uiLanguage: "en" } answered with 200 refreshes
    // the texts, any other status leaves them. The answer is held back until the refresh is done.
    const isLanguage = route === "POST /api/settings" && answer.status === 200 && input?.body?.uiLanguage !== undefined
    if (isLanguage) await refreshDesktopLocale(shell.languages())
    return answer
  }
}

/**
 * With a workbench page in the window the event goes out at once. Otherwise that page is loaded
 * first, as an event sent earlier would find nobody listening.
 */
function openSettings({ getWindow, showWindow, emit }: MainWindow): void {
  const event = { type: "open-settings" }
  if (isDesktopDocument(getWindow()?.state().url ?? "")) return void emit(event)
  const stop = showWindow(workbenchAddress()).on("page-loaded", () => {
    // Ends the subscription at the first load; otherwise each later page load would open the
    // settings again.
    stop()
    emit(event)
  })
}
