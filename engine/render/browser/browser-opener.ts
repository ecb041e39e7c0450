import type { Cancellation } from "../cancel.ts"
import type { BrowserOpener, BrowserOptions, RenderBrowser } from "../types.ts"
import { openBrowser } from "./browser.ts"

let open: BrowserOpener = openBrowser

/** Where the browsers come from that render calls open by themselves; null brings back `openBrowser`. */
export function setBrowserOpener(opener: BrowserOpener | null): void {
  open = opener ?? openBrowser
}

/** A browser that a render call needs beside the one it was given. None is opened after a cancel. */
export async function openForCall(options: BrowserOptions, cancellation: Cancellation): Promise<RenderBrowser> {
  cancellation.check()
  const { browserExecutable, chromiumOptions, logLevel, beginFrameControl } = options
  const asked = Object.entries({ browserExecutable, chromiumOptions, logLevel, beginFrameControl })
  // An opener may lay these over options of its own, so what was not asked for is left out.
  const opening = open("chrome", Object.fromEntries(asked.filter(([, value]) => value !== undefined)))
  try {
    return await cancellation.race(opening)
  } catch (error) {
    opening.then(late => late.close({ silent: true })).catch(() => {})
    throw error
  }
}
