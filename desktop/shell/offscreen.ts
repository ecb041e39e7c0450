// Windows that only draw: targets of one headless browser, each in a browser context of its own.
import { EventEmitter } from "node:events"
import type { OffscreenWindow } from "../../service/render/renderer/electron-debugger-transport.ts"
import { drawingBrowser } from "../../service/render/renderer/installed-browser.ts"
import { type BrowserProcess, startBrowserProcess } from "./browser-process.ts"
import type { OffscreenOptions } from "./types.ts"

/**
 * Handed to `drawingBrowser` as the size for the whole browser, not for a single window.
 */
const SIZE = { width: 1280, height: 720 }
/** The proxy of every context. It has no address, so whatever is not let past it fails, sockets and workers included. */
const NOWHERE = "refused.invalid"

/** By the frames that they hold for. */
type Rules = Map<string, OffscreenOptions>

/**
 * The browser starts with the first window and is shared by the later ones. `rules` outlives it,
 * and ties each known frame to the options of its window.
 */
export function createOffscreenWindows(profile: () => string) {
  const rules: Rules = new Map()
  let running: Promise<BrowserProcess> | undefined

  function browser(): Promise<BrowserProcess> {
    // The promise itself is kept, so windows asked for at the same moment share one start.
    if (running) return running
    const forget = () => {
      running = undefined
    }
    running = startDrawingBrowser(profile(), rules)
    // A failed start is forgotten as well as an ended browser, so the next `create` tries anew.
    running.then(({ ended }) => ended.then(forget), forget)
    return running
  }

  return {
    create: async (options: OffscreenOptions) => createWindow(await browser(), rules, options),
    // A browser that is still starting is waited for and then closed; if none runs or the start
    // failed, there is nothing to do.
    close: async () => (await running?.catch(() => undefined))?.close(),
  }
}

async function startDrawingBrowser(profile: string, rules: Rules): Promise<BrowserProcess> {
  const { executable, flags } = drawingBrowser(profile, SIZE)
  const resolver = `--host-resolver-rules=MAP ${NOWHERE} ~NOTFOUND`
  const browser = await startBrowserProcess({ executable, flags: [resolver, "--block-new-web-contents", ...flags] })
  // The empty session hears of the targets and paused requests of all contexts. Each paused
  // request must be continued or failed, or it would hang.
  browser.listen("", (method, { requestId, request, frameId, resourceType, targetInfo }) => {
    // A page with an opener is a popup, which no window here has asked for.
    if (method === "Target.targetCreated" && targetInfo.type === "page" && targetInfo.openerId) {
      browser.tell("Target.closeTarget", { targetId: targetInfo.targetId })
    }
    if (method !== "Fetch.requestPaused") return
    if (isAllowed(request.url, resourceType, rules.get(frameId))) browser.tell("Fetch.continueRequest", { requestId })
    else browser.tell("Fetch.failRequest", { requestId, errorReason: "Aborted" })
  })
  // Without discovery `Target.targetCreated` would not be told, and popups would stay.
  await browser.send("Target.setDiscoverTargets", { discover: true })
  // Only these: a film's own files would pass ten times more slowly through here.
  await browser.send("Fetch.enable", { patterns: [{ resourceType: "Document" }, { urlPattern: "https://*" }] })
  return browser
}

function isAllowed(url: string, resourceType: string, rule: OffscreenOptions | undefined): boolean {
  // A frame without an entry in `rules` gets nothing.
  if (!rule || !URL.canParse(url)) return false
  // `allows` covers what a page loads, not where a frame goes: an https image may pass by it,
  // while an https document needs its origin in the list.
  return rule.origins.includes(new URL(url).origin) || (resourceType !== "Document" && Boolean(rule.allows?.(url)))
}

async function createWindow(browser: BrowserProcess, rules: Rules, options: OffscreenOptions) {
  const { origins, allows, signal } = options
  // `<-loopback>` takes back Chromium's habit of passing loopback by the proxy, so a local port is
  // reached only if listed. With `allows`, https gets past the proxy as a whole, and `isAllowed`
  // then judges each request.
  const proxyBypassList = ["<-loopback>", ...origins, ...(allows ? ["https://*"] : [])].join(";")
  const proxy = { proxyServer: `http://${NOWHERE}:1`, proxyBypassList }
  const { browserContextId } = await browser.send("Target.createBrowserContext", proxy)
  const events = new EventEmitter()
  const stops: (() => void)[] = []
  let isDestroyed = false
  let url = "about:blank"

  function destroy(): void {
    // Reached by the owner, an abort, a lost target, the browser's end or a failed creation; the
    // flag lets `closed` be told once.
    if (isDestroyed) return
    isDestroyed = true
    for (const stop of stops) stop()
    signal?.removeEventListener("abort", destroy)
    // Found by object identity, so each window needs an options object of its own, as
    // render-host.ts builds for every call.
    for (const [frameId, rule] of rules) if (rule === options) rules.delete(frameId)
    browser.tell("Target.disposeBrowserContext", { browserContextId })
    events.emit("closed")
  }

  // The page's own session comes without `child`; sessions attached below it are followed in turn
  // and named by their id, so that listeners can tell them apart.
  function follow(sessionId: string, child?: string): void {
    const stop = browser.listen(sessionId, (method, params) => {
      if (method === "Target.attachedToTarget") follow(params.sessionId, params.sessionId)
      // An embedded frame takes over the window's rules; without this its documents would be
      // refused.
      if (method === "Page.frameAttached") rules.set(params.frameId, options)
      // Only the top frame of the page's own session changes the window's address.
      if (method === "Page.frameNavigated" && !child && !params.frame.parentId) {
        url = params.frame.url
        events.emit("navigated")
      }
      events.emit("message", method, params, child)
    })
    stops.push(stop)
  }

  try {
    // Granting an empty list denies all permissions in this context.
    await browser.send("Browser.grantPermissions", { permissions: [], browserContextId })
    await browser.send("Browser.setDownloadBehavior", { behavior: "deny", browserContextId })
    // Opened blank, so that rules and listeners are in place before the first real address is
    // loaded.
    const { targetId } = await browser.send("Target.createTarget", { url, browserContextId })
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true })
    // An abort during the awaits above would not reach a listener added later. From here to
    // `addEventListener` nothing is awaited, so none can slip between.
    if (signal?.aborted) throw new Error("Render window creation cancelled")
    // In Chromium a page's target id is also the id of its top frame, which is what paused
    // requests are looked up by.
    rules.set(targetId, options)
    follow(sessionId)
    stops.push(
      browser.listen("", (method, params) => {
        if (method === "Target.detachedFromTarget" && params.sessionId === sessionId) destroy()
      }),
      browser.onEnd(() => {
        // Told before `closed`, while the listeners can still learn that the connection was lost.
        events.emit("detach")
        destroy()
      }),
    )
    signal?.addEventListener("abort", destroy)
    return {
      debugger: {
        // Nothing to do, as the session was attached above; `detach` likewise only tells its
        // listeners and leaves the session open.
        attach() {},
        detach: () => events.emit("detach"),
        send: (method, params, child) => browser.send(method, params, child ?? sessionId),
        on: (event: string, listener: (...args: any[]) => void) => events.on(event, listener),
        off: (event, listener) => events.off(event, listener),
      },
      url: () => url,
      visible: () => false,
      destroyed: () => isDestroyed,
      destroy,
      on: (event, listener) => events.on(event, listener),
    } satisfies OffscreenWindow
  } catch (error) {
    // Also disposes of the context, which exists by now even if the page does not.
    destroy()
    throw error
  }
}
