/*
 * Finds a browser, starts it once to see that it runs, and reports its path and version.
 */
import { openBrowser } from "./browser.ts"
import { findBrowser } from "./browser-executable.ts"
import type { BrowserOptions } from "./types.ts"

/** Tells whether the installed browser starts. Nothing is ever downloaded. */
export async function ensureBrowser(options: BrowserOptions = {}): Promise<{ path: string; version: string }> {
  // An empty path counts as none given.
  const path = options.browserExecutable || findBrowser()
  if (!path) throw new Error("No Chromium found. Install chromium-headless-shell or chromium.")
  const browser = await openBrowser("chrome", { ...options, browserExecutable: path })
  try {
    const { product } = await browser.send("Browser.getVersion")
    // "Name/1.2" gives "1.2"; without a slash, the whole string stays.
    return { path, version: product.slice(product.indexOf("/") + 1) }
  } finally {
    // Also runs when the version request fails, so no browser process is left behind.
    await browser.close({ silent: true })
  }
}
