// One headless browser for a whole smoke test, lent to one scene at a time, one new page each.

import { failure, refusal } from "../../../contracts/failure.ts"
import { openRendererBrowser, type RenderBrowser, type RenderSessionOptions } from "../renderer/electron-renderer.ts"

type Page = Awaited<ReturnType<RenderBrowser["newPage"]>>
type Launch = (kind: "chrome", options: RenderSessionOptions) => Promise<RenderBrowser>

export type SmokeLease = {
  /** Looks like the shared browser, but opens one page and closes no more than that. */
  browser: RenderBrowser
  /** With `interrupt`, a script that still runs in the page is stopped first. */
  close(interrupt?: boolean): Promise<void>
  healthy(): Promise<boolean>
}

export type SmokeBrowser = { lease(): Promise<SmokeLease>; close(): Promise<void> }

const ANSWER_MS = 1500
const CLOSE_MS = 1500
const INTERRUPT_MS = 500

/**
 * The browser starts with the first lease and is kept for later ones. Before each further lease it
 * must answer, or it is discarded and a new one launched.
 */
export function createSmokeBrowser(options: RenderSessionOptions, launch: Launch = openRendererBrowser): SmokeBrowser {
  let current: RenderBrowser | null = null
  let isClosed = false

  const healthy = async () => {
    if (!current) return false
    // A small question that any live browser can answer; an error and 1500 ms of silence both
    // count as dead.
    return within(ANSWER_MS, current.send("Browser.getVersion")).then(
      () => true,
      () => false,
    )
  }

  const discard = async () => {
    // Forgotten before the wait, so that a second call meanwhile finds null and does not close it
    // again.
    const browser = current
    current = null
    await browser?.close({ silent: true })
  }

  return {
    async lease() {
      if (isClosed) throw refusal("SCENE_CHECK_CLOSED")
      if (current && !(await healthy())) await discard()
      current ??= await launch("chrome", options)
      // Launching takes a while, and close() may run meanwhile and find nothing to discard. The
      // second look at isClosed keeps the new browser from outliving it.
      if (isClosed) {
        await discard()
        throw refusal("SCENE_CHECK_CLOSED")
      }
      return lend(current, healthy, discard)
    },
    async close() {
      isClosed = true
      await discard()
    },
  }
}

function lend(shared: RenderBrowser, healthy: () => Promise<boolean>, discard: () => Promise<void>): SmokeLease {
  let page: Page | undefined
  let isAsked = false
  let isClosed = false
  let closing: Promise<void> | undefined

  /** Closing a page can wait for ever for a script in a loop. */
  const end = async (page: Page, interrupt: boolean) => {
    if (page.isClosed()) return
    if (interrupt) await within(INTERRUPT_MS, page.cdp.send("Runtime.terminateExecution")).catch(() => {})
    try {
      await within(CLOSE_MS, Promise.all([page.close(), page.closed]))
    } catch (cause) {
      // If the browser still answers, only this page is stuck and the caller is told. If not, the
      // whole browser is discarded, and the next lease launches another.
      if (await healthy()) {
        throw failure("SCENE_SMOKE_PAGE_CLOSE_FAILED", { cause })
      }
      await discard()
    }
  }

  const close = (interrupt = false) => {
    isClosed = true
    // The page is ended once; later calls wait for that same end, and the first call decides about
    // the interrupt.
    if (page) closing ??= end(page, interrupt)
    return closing ?? Promise.resolve()
  }

  const newPage = async () => {
    if (isAsked || isClosed) throw refusal("SCENE_CHECK_PAGE_TAKEN")
    // Set before the wait, so that a second request is refused even while the first page is still
    // opening.
    isAsked = true
    const opened = await shared.newPage()
    const { close: closePage } = opened
    let pageClosing: Promise<void> | undefined
    // Repeated calls share one closing and never reject; whether the page really went is judged in
    // end, by its closed promise and the time limit.
    opened.close = () => {
      pageClosing ??= closePage().catch(() => {})
      return pageClosing
    }
    // If the lease was closed while the page was opening, close() had no page to end yet, so it is
    // ended here.
    if (isClosed) {
      await end(opened, true)
      throw refusal("SCENE_CHECK_CANCELLED")
    }
    page = opened
    return opened
  }

  // The renderer may close what it takes for its browser; that reaches only the page, and the
  // shared browser stays up for the next scene.
  return { browser: { ...shared, newPage, close: () => close(true) }, close, healthy }
}

/**
 * The work is not stopped when time runs out, only no longer waited for; its late result or error
 * is ignored.
 */
function within<T>(ms: number, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(refusal("BROWSER_TIMEOUT")), ms)
    work.finally(() => clearTimeout(timer)).then(resolve, reject)
  })
}
