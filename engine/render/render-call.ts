/*
 * Surrounds one drawing task with what it needs, and afterwards gives back only what was opened
 * here, last opened first, whether the task succeeds or throws.
 */
import { openForCall } from "./browser/browser-opener.ts"
import { type Cancellation, watchCancel } from "./cancel.ts"
import { openFrameProxy } from "./frame-proxy.ts"
import { openSite } from "./serve.ts"
import type { RenderBrowser, RenderCallOptions } from "./types.ts"

/** What every call that draws has around it: its address, browser, frame proxy and cancel signal. */
export async function renderCall<T>(
  options: RenderCallOptions,
  task: (browser: RenderBrowser, cancellation: Cancellation, serveUrl: string) => Promise<T>,
): Promise<T> {
  const cancellation = watchCancel(options.cancelSignal)
  // Checked before anything is open, so a throw here leaves nothing to undo.
  cancellation.check()
  const site = await openSite(options.serveUrl)
  const { url: serveUrl } = site
  const undo = [site.close]
  try {
    if (options.port) {
      const proxy = await openFrameProxy(options.port, { ...options, serveUrl })
      undo.push(proxy.close)
    }
    const browser = options.browser ?? (await openForCall(options, cancellation))
    // A browser handed in by the caller stays open for the caller's next call.
    if (!options.browser) undo.push(() => browser.close({ silent: true }))
    return await task(browser, cancellation, serveUrl)
  } finally {
    for (const step of undo.reverse()) await step()
  }
}
