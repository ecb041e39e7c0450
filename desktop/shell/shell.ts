// The window layer: windows, pages, channels and system services, on an installed Chromium.
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { appVersion } from "../../service/base/app-version.ts"
import { appUserDataDir, isPackagedApp } from "../../service/base/disk/paths.ts"
import { APP_ORIGIN } from "./addresses.ts"
import { createEvents } from "./events.ts"
import { chooseMenuItem, menuEntries } from "./menu.ts"
import { createOffscreenWindows } from "./offscreen.ts"
import { MENU_CHANNEL, MENU_CHOICE_CHANNEL, SAVE_CHANNEL } from "./page/protocol.ts"
import { type PageServer, startPageServer } from "./page-server.ts"
import { savePageFile } from "./save-page-file.ts"
import { createDialogs, hasDisplay } from "./system/dialogs.ts"
import { bookmarkOf, openExternal, openPath, reveal, startAccessing, trash } from "./system/files.ts"
import { lockInstance } from "./system/instance-lock.ts"
import { applicationFor, isSchemeHandler, registerScheme } from "./system/schemes.ts"
import { createUpdateClient } from "./system/update-client.ts"
import { documentsFolder, preferredLanguages } from "./system/user.ts"
import { forkUtility } from "./system/utility.ts"
import type { ChannelHandler, MenuItem, PageAnswer, Shell, ShellEvents } from "./types.ts"
import { createWindow, type ShellWindow } from "./window.ts"
import { startWindowBrowser, type WindowBrowser } from "./window-browser.ts"

/** The only switches of the user that reach the browser. */
const PASSED_ON = /^--(headless(=new)?|remote-debugging-port=\d+)$/
/** By the application's names for them. Full screen is no permission here: a frame has it by its `allow` attribute. */
const PERMISSIONS = { "clipboard-sanitized-write": "clipboardSanitizedWrite" }
/** The browser makes a socket below its temporary folder, and the path of a socket is short. */
const LONGEST_TEMP = 55

/**
 * The state is shared through this closure. `data`, `paths.temp` and `switches` are read when the
 * browser starts, so `configure` and `addBrowserSwitch` belong before `start`. `pages`, `mayUse`
 * and `menu` are read at each use and can be replaced at any time.
 */
export function createShell(args: string[]): Shell {
  const { on, emit } = createEvents<ShellEvents>()
  const version = appVersion()
  const paths = { documents: documentsFolder(), appData: dirname(appUserDataDir()), temp: tmpdir() }
  // Kept apart because `configure` overwrites `paths.temp`, and `startBrowser` may need the first
  // value again.
  const systemTemp = paths.temp
  const switches = args.filter(argument => PASSED_ON.test(argument))
  const dialogs = createDialogs(paths.documents)
  // Passed as a function because `data` is declared only below and `configure` may still change
  // it.
  const offscreen = createOffscreenWindows(() => join(data, "shell", "offscreen"))
  const windows = new Set<ShellWindow>()
  let data = appUserDataDir()
  let pages: PageAnswer = async () => ({ status: 404, headers: {}, body: null })
  let mayUse = (_permission: string, _url: string) => false
  let menu: MenuItem[] = []
  let server: PageServer | undefined
  let running: Promise<WindowBrowser> | undefined
  let isAsking = false
  let isEnding = false

  // The handlers read `menu`, `pages` and `shell` when they are called, so they see the present
  // values. `handle` with one of these channels would replace the entry.
  const handlers = new Map<string, ChannelHandler>([
    [MENU_CHOICE_CHANNEL, ({ window }, key) => chooseMenuItem(menu, String(key), window as ShellWindow, shell.quit)],
    [SAVE_CHANNEL, (_, link) => savePageFile(link, pages, dialogs)],
  ])

  async function startBrowser(): Promise<WindowBrowser> {
    // The server outlives a browser that ended and serves the next one too. It calls `pages`
    // through a function, so a later `servePages` takes effect without a restart.
    server ??= await startPageServer(request => pages(request))
    // Counted in bytes, not characters: a folder of 55 bytes is used, one of 56 gives way to the
    // system's own.
    const temp = Buffer.byteLength(paths.temp) <= LONGEST_TEMP ? paths.temp : systemTemp
    const started = await startWindowBrowser({ profile: join(data, "shell", "windows"), temp, switches, server })
    shell.versions.chromium = started.version
    // Forgetting the browser lets the next window start a new one. During the application's own
    // end its going is expected and not announced.
    void started.ended.then(() => {
      running = undefined
      if (!isEnding) emit("browser-gone")
    })
    return started
  }

  function browser(): Promise<WindowBrowser> {
    // The promise is stored, not its result, so callers that come during the start share one
    // browser. A failed start is forgotten, and the next call tries again, while the present
    // callers still get the error.
    running ??= startBrowser().catch(error => {
      running = undefined
      throw error
    })
    return running
  }

  async function browserForWindow(): Promise<WindowBrowser> {
    if (isEnding) throw new Error("The application is quitting")
    const started = await browser()
    // Decided anew for each window, with the application's own name for the permission; the
    // browser is given its own name. Until `permissions` is called nothing is granted.
    const allowed = Object.entries(PERMISSIONS).filter(([name]) => mayUse(name, APP_ORIGIN))
    await started.grant(allowed.map(([, name]) => name))
    return started
  }

  async function quit(): Promise<void> {
    // A second quit while the pages are being asked is dropped, so nobody is asked twice.
    if (isAsking) return
    isAsking = true
    // First, while the page can still save: a quit that waits for tasks takes no more changes.
    const answers = await Promise.all([...windows].map(window => window.page()?.mayLeave()))
    isAsking = false
    // Only an explicit false holds the quit back: a window without a page gives undefined and does
    // not count. `isEnding` is looked at again because `exit` may have been called during the
    // wait.
    if (answers.includes(false) || isEnding || !emit("before-quit")) return
    try {
      // From here there is no way back: a listener that throws is logged, and the application ends
      // all the same.
      emit("will-quit")
    } catch (error) {
      console.error(error)
    }
    await end(0)
  }

  async function end(code: number): Promise<void> {
    // Set before anything closes, because the closing itself would otherwise be announced as
    // "browser-gone", and new windows would still be let in.
    isEnding = true
    dialogs.closeAll()
    // A close that fails is settled as well, so it cannot keep the process from exiting.
    await Promise.allSettled([running?.then(started => started.close()), offscreen.close()])
    process.exit(code)
  }

  const shell: Shell = {
    packaged: isPackagedApp(),
    version,
    versions: { shell: version, chromium: "" },
    paths,
    userSwitches: args.filter(argument => argument.startsWith("--")),
    configure(folders) {
      data = folders.data
      paths.temp = folders.temp
    },
    // Goes past the `PASSED_ON` filter, which holds for the user's arguments alone. Without a
    // value the switch stands bare; an empty string still adds the "=".
    addBrowserSwitch: (name, value) => void switches.push(value === undefined ? `--${name}` : `--${name}=${value}`),
    // False during the end tells the other start that its arguments were not taken, so it keeps
    // trying for the lock.
    lockInstance: () => lockInstance(data, args, given => !isEnding && emit("second-instance", { args: given })),
    async start(firstWindow) {
      // Also matches `--headless=new`, and a switch added by the application counts like one of
      // the user's.
      const isHeadless = switches.some(name => name.startsWith("--headless"))
      if (!isHeadless && !hasDisplay()) throw new Error("There is no display to open a window on.")
      const started = await browser()
      if (firstWindow) started.prepareWindow(firstWindow)
    },
    languages: preferredLanguages,
    on,
    quit: () => void quit(),
    exit: code => void end(code),

    createWindow(options) {
      const window = createWindow(options, {
        browser: browserForWindow,
        takeBytes: id => server?.takeBytes(id),
        async answer(sender, channel, input) {
          const handler = handlers.get(channel)
          if (!handler) throw new Error(`No handler for ${channel}`)
          return handler(sender, input)
        },
        // Quiet during the end, when `browserForWindow` refuses new windows on purpose.
        failed: error => isEnding || console.error("[shell] the window could not be opened:", error),
      })
      windows.add(window)
      window.on("closed", () => windows.delete(window))
      // A page that loads again has lost its menu, and `setMenu` sends only changes, so each load
      // gets the present one.
      window.on("page-loaded", () => window.send(MENU_CHANNEL, menuEntries(menu)))
      emit("window-created", { window })
      return window
    },
    createOffscreenWindow: offscreen.create,
    servePages(answer) {
      pages = answer
    },
    handle: (channel, answer) => void handlers.set(channel, answer),
    permissions(decide) {
      mayUse = decide
    },
    setMenu(template) {
      // JSON leaves functions out. A template that differs only in these is stored, and choices
      // use it, but the pages are not sent the same entries again.
      const isSame = JSON.stringify(template) === JSON.stringify(menu)
      menu = template
      if (!isSame) for (const window of windows) window.send(MENU_CHANNEL, menuEntries(menu))
    },

    dialogs,
    reveal,
    trash,
    openPath,
    openExternal,
    registerScheme,
    isSchemeHandler,
    applicationFor,
    forkUtility,
    bookmarkOf,
    startAccessing,
    // Quitting for an update goes through `quit`, so the pages are asked here too.
    updateClient: options =>
      createUpdateClient({ ...options, folder: join(data, "updates"), version, quit: shell.quit }),
  }
  return shell
}
