// A window of the application. A browser's window cannot be hidden: a closed one counts as hidden, and showing it makes
// it again at the address where it was. So does a crash of its page or of the whole browser.
import { setTimeout as delay } from "node:timers/promises"
import { createEvents } from "./events.ts"
import type { Sender, Window, WindowEvents, WindowOptions } from "./types.ts"
import type { WindowBrowser } from "./window-browser.ts"
import { openWindowPage, type PageOwner, type WindowPage } from "./window-page.ts"

interface WindowHost {
  /** Started anew when it is gone. */
  browser(): Promise<WindowBrowser>
  takeBytes: PageOwner["takeBytes"]
  answer(sender: Sender, channel: string, input: unknown): Promise<unknown>
  /** The window could not be made. */
  failed(error: unknown): void
}

export interface ShellWindow extends Window {
  page(): WindowPage | undefined
  /** Of the system's window: "normal", "minimized", "maximized" or "fullscreen". A second call returns to normal. */
  toggle(state: string): Promise<void>
  zoom(change: (factor: number) => number): void
}

type Bounds = { left: number; top: number; width: number; height: number }

const BOUNDS_MS = 1000
/** A page that keeps crashing is left alone until it is asked for. */
const MAX_REVIVALS = 3
const REVIVAL_SPAN_MS = 30_000

export function createWindow(options: WindowOptions, host: WindowHost): ShellWindow {
  const { on, emit } = createEvents<WindowEvents>()
  let page: WindowPage | undefined
  let opening: Promise<void> | undefined
  let url = ""
  let isReady = false
  let isDestroyed = false
  let isMinimized = false
  let isHiding = false
  let bounds: Bounds | undefined
  let zoom = 1
  let revivals: number[] = []

  function mayRevive(): boolean {
    revivals = [...revivals.filter(at => at > Date.now() - REVIVAL_SPAN_MS), Date.now()]
    return revivals.length <= MAX_REVIVALS
  }

  function closed(): void {
    page = undefined
    if (isHiding || !emit("close-request")) return
    isDestroyed = true
    emit("closed")
  }

  const owner: PageOwner = {
    takeBytes: host.takeBytes,
    answer: (url, channel, input) => host.answer({ window, url }, channel, input),
    mayNavigate: (from, to) => emit("navigate", { from, to }),
    moved(to) {
      url = to
    },
    loaded() {
      emit("page-loaded")
      if (!isReady) emit("first-ready")
      isReady = true
    },
    said: text => emit("console", { text }),
    crashed() {
      emit("page-gone")
      if (mayRevive()) page?.load(url).catch(() => {})
    },
    closed,
  }

  async function open(): Promise<void> {
    const browser = await host.browser()
    const opened = await openWindowPage(browser, options, owner)
    page = opened
    isHiding = false
    isMinimized = false
    void browser.ended.then(isOrderly => {
      if (page !== opened) return
      if (isOrderly || !mayRevive()) return closed()
      page = undefined
      emit("page-gone")
      void stand()
    })
    bounds ??= await firstBounds(opened, options)
    browser.tell("Browser.setWindowBounds", { windowId: opened.windowId, bounds })
    if (zoom !== 1) window.zoom(now => now)
    void followBounds(opened)
    // It fails when the window is closed at once, which is told by an event.
    if (url) opened.load(url).catch(() => {})
  }

  /** A window that is gone cannot be asked where it stood, and none tells when it is moved. */
  async function followBounds(followed: WindowPage): Promise<void> {
    const { browser, windowId } = followed
    while (await delay(BOUNDS_MS, true, { ref: false })) {
      const answer =
        page === followed && (await browser.send("Browser.getWindowBounds", { windowId }).catch(() => null))
      if (!answer) return
      const { windowState, ...place } = answer.bounds
      isMinimized = windowState === "minimized"
      if (windowState === "normal") bounds = place
    }
  }

  function stand(): Promise<void> {
    opening ??= open()
      .catch(host.failed)
      .finally(() => {
        opening = undefined
      })
    return opening
  }

  async function setState(change: (now: string) => string): Promise<void> {
    if (!page) return
    const { browser, windowId } = page
    const now = (await browser.send("Browser.getWindowBounds", { windowId })).bounds.windowState
    const wanted = change(now)
    isMinimized = wanted === "minimized"
    if (wanted === now) return
    // The browser changes only from and to the normal state.
    for (const windowState of new Set(["normal", wanted])) {
      await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState } })
    }
  }

  const window: ShellWindow = {
    on,
    page: () => page,
    toggle: state => setState(now => (now === state ? "normal" : state)),
    zoom(change) {
      zoom = change(zoom)
      // The browser's own zoom cannot be reached from here. Without a size, the scaled page follows the window's.
      const metrics = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false, scale: zoom }
      page?.tell(`Emulation.${zoom === 1 ? "clear" : "set"}DeviceMetricsOverride`, zoom === 1 ? {} : metrics)
    },
    async load(address) {
      url = address
      if (page) await page.load(address)
      else if (!isDestroyed) await stand()
    },
    show() {
      if (page) setState(now => (now === "minimized" ? "normal" : now)).catch(() => {})
      else if (!isDestroyed) void stand()
    },
    hide() {
      isHiding = true
      page?.close()
    },
    focus: () => page?.tell("Page.bringToFront"),
    send: (channel, value) => void page?.post(channel, value),
    state: () => ({ minimized: isMinimized, destroyed: isDestroyed, url }),
  }
  return window
}

/** In the middle of the screen, and no larger than it. */
async function firstBounds({ send }: WindowPage, size: WindowOptions): Promise<Bounds> {
  const expression = `[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight,
    outerWidth - innerWidth, outerHeight - innerHeight]`
  const { result } = await send("Runtime.evaluate", { expression, returnByValue: true })
  const [x, y, across, down, frameWidth, frameHeight]: number[] = result.value
  const width = Math.min(size.width + Math.max(0, frameWidth), across)
  const height = Math.min(size.height + Math.max(0, frameHeight), down)
  return { left: x + ((across - width) >> 1), top: y + ((down - height) >> 1), width, height }
}
