// A browser that is started ahead for a session that is about to come. It has loaded nothing, and it goes to that one
// session for good: sessions share no browser, profile or page.
import { type BrowserOptions, openBrowser, type RenderBrowser } from "../../../engine/render/index.ts"

const KEPT_MS = 20_000

type Spare = { launch: string; opening: Promise<RenderBrowser | null>; expiry: NodeJS.Timeout }
let spare: Spare | undefined

/** All that a browser's command line depends on. */
const launchOf = ({ browserExecutable, chromiumOptions, beginFrameControl }: BrowserOptions) =>
  JSON.stringify([browserExecutable || null, chromiumOptions?.gl ?? null, Boolean(beginFrameControl)])

/** There is one at most. It opens as many pages as the session will need at once. */
export function startSpareBrowser(options: BrowserOptions, pages = 1): void {
  if (spare) return void spare.expiry.refresh()
  // The session then starts its own, and says why that fails.
  const opening = openWithPages(options, pages).catch(() => null)
  spare = { launch: launchOf(options), opening, expiry: setTimeout(closeSpareBrowser, KEPT_MS).unref() }
}

/** Null when none of this kind is there and alive. */
export async function takeSpareBrowser(options: BrowserOptions): Promise<RenderBrowser | null> {
  const browser = spare?.launch === launchOf(options) ? await release() : null
  if (!browser || (await browser.send("Browser.getVersion").catch(() => null))) return browser
  await browser.close({ silent: true })
  return null
}

export async function closeSpareBrowser(): Promise<void> {
  await (await release())?.close({ silent: true })
}

async function release(): Promise<RenderBrowser | null> {
  const { opening = null, expiry } = spare ?? {}
  clearTimeout(expiry)
  spare = undefined
  return opening
}

/** A browser's first page takes as long as the browser itself. */
async function openWithPages(options: BrowserOptions, pages: number): Promise<RenderBrowser> {
  const browser = await openBrowser("chrome", options)
  const opening = Promise.all(Array.from({ length: pages }, browser.newPage))
  const blank = await opening.catch(async error => {
    await browser.close({ silent: true })
    throw error
  })
  return {
    ...browser,
    async newPage() {
      const page = blank.pop()
      return page && !page.isClosed() ? page : browser.newPage()
    },
  }
}
