/*
 * Starts the chosen browser once, asks its version and closes it again, also when the question
 * fails; a browser that cannot start makes the promise reject.
 */
import type { BrowserOptions } from "../types.ts"
import { openBrowser } from "./browser.ts"
import { chooseBrowser } from "./browser-executable.ts"

/** Tells whether the installed browser starts. Nothing is ever downloaded. */
export async function ensureBrowser(options: BrowserOptions = {}): Promise<{ path: string; version: string }> {
  const path = chooseBrowser(options.browserExecutable)
  const browser = await openBrowser("chrome", { ...options, browserExecutable: path })
  try {
    const { product } = await browser.send("Browser.getVersion")
    // "Name/1.2" gives "1.2"; without a slash `indexOf` is -1, and the whole text stays.
    return { path, version: product.slice(product.indexOf("/") + 1) }
  } finally {
    await browser.close({ silent: true })
  }
}
