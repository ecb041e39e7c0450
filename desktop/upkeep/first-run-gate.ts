// The first run in the running application: in front of every writing route, on the settings channel, and as a page.
import { createAgentSetup } from "../../contracts/workbench/agent-setup.ts"
import { routes } from "../../contracts/workbench/routes.ts"
import { agentServerLaunch, detectAgentConfigKeys } from "../../service/agents/agent-setup.ts"
import type { McpHost } from "../../service/agents/mcp/mcp-host.ts"
import { readJson } from "../../service/base/common.ts"
import { configFile, dataDir } from "../../service/base/disk/paths.ts"
import { deleteModel, downloadModel, modelStatus } from "../../service/models/store.ts"
import { pickDefaultTtsEngine, thisHardware } from "../../service/providers/speech/selection.ts"
import { getJob } from "../../service/workspace/jobs/job-store.ts"
import { getSettings, updateSettings } from "../../service/workspace/settings/settings-store.ts"
import { ensureDesktopLocale, refreshDesktopLocale, translatorOf } from "../i18n.ts"
import { workbenchAddress } from "../main-window.ts"
import { EVENT_CHANNEL } from "../pages/bridge.ts"
import type { JobBridge } from "../pages/job-bridge.ts"
import { isDesktopDocument, localContentPath, pageAddress, pageFile, type Roots } from "../pages/local-content.ts"
import { answerWithFile } from "../pages/page-answer.ts"
import { assertTrusted, refusedWhileQuitting, type Trusted } from "../pages/request-checks.ts"
import { createSettingsUpdateHandler, SETTINGS_ROUTE } from "../pages/settings-channel.ts"
import type { Shell, Window } from "../shell/types.ts"
import { createFirstRunService, type FirstRunService, setupSystemVoices } from "./first-run.ts"

/**
 * Narrowed to the single methods that the guards call, which lets a test pass small objects in
 * their place.
 */
interface Guards {
  app: Pick<Shell, "handle">
  service: Pick<FirstRunService, "authorizeRequest">
  bridge: Pick<JobBridge, "dispatch">
  trusted: Trusted
  isDraining(): boolean
}

interface FirstRunWiring extends Omit<Guards, "service"> {
  app: Shell
  paths: Roots
  getWindow(): Window | undefined
  busy(): boolean
  mcpHost: McpHost | null
}

/**
 * Served whether or not the first run is showing; only the HTML document depends on that.
 */
const PAGE_FILES = ["/first-run.js", "/first-run.css", "/evidence.js", "/agent-setup.js"]

/**
 * Registers a handler for each POST route but settings, which checks sender, quitting and first
 * run in that order before the bridge sees the request.
 */
export function installFirstRunRequestGuards({ app, service, bridge, trusted, isDraining }: Guards): void {
  for (const { route, channel, method } of routes) {
    // The settings route is left out because it must stay open for the first run's own actions;
    // installFirstRun gives it a handler of its own.
    if (!route.startsWith("POST ") || route === SETTINGS_ROUTE) continue
    app.handle(channel, async (sender, input) => {
      await ensureDesktopLocale()
      assertTrusted(trusted, sender)
      // Goes by the method name, not the path: cancelling a job still works while quitting, but
      // the agent-run cancel route is refused.
      if (isDraining() && method !== "cancel") return refusedWhileQuitting()
      // authorizeRequest answers null to let a request through, and a finished refusal otherwise.
      return (await service.authorizeRequest(route, input)) ?? bridge.dispatch(route, input)
    })
  }
}

export function installFirstRun(wiring: FirstRunWiring): FirstRunService {
  const { app, paths, getWindow } = wiring
  const service = createService(wiring)
  // Shared by the settings handler, which sets it, and the page server, which reads it to decide
  // what document a workbench address gives.
  let isShowing = false
  // Does nothing without a window. A failed load is logged here, as neither caller waits for it.
  const load = (query?: Record<string, string>) =>
    getWindow()
      ?.load(workbenchAddress(query))
      .catch(error => console.warn("[first-run] the page could not be loaded:", error))

  installFirstRunRequestGuards({ ...wiring, service })
  const answerSettings = createSettingsUpdateHandler({
    ...wiring,
    firstRun: service,
    openExternal: app.openExternal,
    feedbackVersion: app.packaged ? app.version : undefined,
    onOpen() {
      // Must be set before loading, because the page server looks at it when the request for the
      // document arrives.
      isShowing = true
      void load()
    },
    onComplete(view) {
      // Cleared before the reload, so that the same address now gives the workbench again.
      isShowing = false
      // The page that asked gets its answer first.
      setImmediate(load, view ? { view } : {})
    },
  })
  app.handle(routes.find(({ route }) => route === SETTINGS_ROUTE)!.channel, answerSettings)
  app.servePages(
    answerWithFile(url => {
      // An address that pageAddress does not accept becomes an empty path, which matches none of
      // the page files and goes on to the last line.
      const path = pageAddress(url)?.pathname ?? ""
      if (PAGE_FILES.includes(path)) return pageFile(path.slice(1), paths)
      // While the first run shows, each workbench document is replaced by its page; scripts,
      // styles and other content still resolve as usual.
      return isShowing && isDesktopDocument(url) ? pageFile("first-run.html", paths) : localContentPath(url, paths)
    }),
  )
  // Aborts a model download that is still running when the application quits.
  app.on("will-quit", service.dispose)
  return service
}

/**
 * Joins the service to the real stores, model functions and window; first-run.ts itself receives
 * them all as arguments.
 */
function createService({ app, paths, getWindow, busy, mcpHost }: FirstRunWiring): FirstRunService {
  // The built folder is preferred as the application's folder, and the plain one is used when no
  // built folder is given.
  const folders = { appDir: paths.built ?? paths.app, workspaceDir: paths.workspace, dataDir: dataDir() }
  const launch = agentServerLaunch({ isPackaged: app.packaged, execPath: process.execPath, ...folders })
  return createFirstRunService({
    directory: dataDir(),
    getSettings,
    updateSettings,
    getJob,
    // Imported when the first status is asked for, not at startup; later calls get the module
    // already loaded.
    doctor: async () => (await import("../../service/production/environment-check.ts")).doctor(),
    modelStatus,
    downloadModel,
    deleteModel,
    pickDefaultTtsEngine,
    machine: thisHardware(),
    systemVoices: setupSystemVoices,
    // Takes the first entry of the list. An empty or unreadable list rejects, and the choice that
    // asked for the voice then fails.
    localVoice: async () => (await readJson(configFile("voices.json"))).voices[0].id,
    busy,
    // Gets the translator at each call rather than once, while the launch data is worked out a
    // single time above.
    agentSetup: async () => createAgentSetup(await translatorOf("status")).createAgentSetupFragments(launch),
    agentConfig: () => detectAgentConfigKeys({ workspaceDir: paths.workspace }),
    mcpHost,
    languageChanged: () => refreshDesktopLocale(app.languages()),
    // Looks up the window for each event; without one the event is dropped, and a page that opens
    // later learns the progress from a status request.
    emit: event => getWindow()?.send(EVENT_CHANNEL, event),
  })
}
