// The one window of the workbench.
import { EVENT_CHANNEL } from "./pages/bridge.ts"
import { desktopOrigin, isAllowedDesktopNavigation, isDesktopDocument } from "./pages/local-content.ts"
import pageScript from "./pages/page-script.ts?page"
import type { Sender, Shell, Window } from "./shell/types.ts"
import { MAIN_WINDOW } from "./window-frame.ts"

export type MainWindow = ReturnType<typeof createMainWindow>

/**
 * Without a query no question mark is added: {} gives /index.html, { job: "a" } gives
 * /index.html?job=a.
 */
export const workbenchAddress = (query: Record<string, string> = {}) =>
  `${desktopOrigin}/index.html${Object.keys(query).length ? `?${new URLSearchParams(query)}` : ""}`

/** Until `mayClose`, closing the window only hides it: agents and links are still served. */
export function createMainWindow(shell: Shell, { mayClose, onLoad }: { mayClose(): boolean; onLoad(): void }) {
  let window: Window | undefined
  // A destroyed window counts as none, so the next showWindow makes a new one.
  const getWindow = () => (window?.state().destroyed ? undefined : window)

  function create(): Window {
    const made = shell.createWindow({ ...MAIN_WINDOW, bridge: pageScript() })
    // The handler refuses each navigation that is not allowed from the present page to the target.
    made.on("navigate", ({ from, to, refuse }) => isAllowedDesktopNavigation(from, to) || refuse())
    made.on("page-loaded", onLoad)
    made.on("close-request", ({ refuse }) => mayClose() || refuse())
    made.on("first-ready", () => {
      console.log(JSON.stringify({ event: "desktop-ready", startupMs: Math.round(performance.now()) }))
    })
    return made
  }

  /** With an address, the window goes there. */
  function showWindow(address?: string): Window {
    const standing = getWindow()
    window = standing ?? create()
    // A standing window without an address keeps its page, a new one gets the start page, and a
    // given address is loaded in both cases.
    const target = address ?? (standing ? undefined : workbenchAddress())
    if (target) window.load(target).catch(error => console.error("[window] the page could not be loaded:", error))
    window.show()
    return window
  }

  return {
    getWindow,
    showWindow,
    // Without a window the event is dropped, not kept for later.
    emit: (event: unknown) => getWindow()?.send(EVENT_CHANNEL, event),
    // Both must hold: the message comes from this very window, and the document in it is one of
    // the desktop's own.
    trusted: (sender: Sender) => sender.window === window && isDesktopDocument(sender.url),
  }
}
