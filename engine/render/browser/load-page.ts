/*
 * Navigates a page and returns once `window.sorvane_film` is set. The navigation races against
 * `trouble`, a promise that `giveUp` rejects, either at the timeout or some time after a script
 * error. Timers and listeners go in the `finally`, whichever side wins.
 */
import type { RenderPage } from "../types.ts"
import { errorFromException } from "./errors.ts"

/** A page whose scripts failed gets this long after its load event; what failed may not have mattered. */
const GRACE_AFTER_ERROR = 1000

/** Loads a render page and waits until its film stands. */
export async function loadPage(page: RenderPage, url: string, timeout: number): Promise<void> {
  let failed: Error | undefined
  let loaded = false
  const timers: NodeJS.Timeout[] = []
  let giveUp: (error: Error) => void = () => {}
  const trouble = new Promise<never>((_, reject) => {
    giveUp = reject
  })
  trouble.catch(() => {})
  const giveUpSoon = () => {
    // Runs after an error and after the load event, so the later of the two starts the grace time.
    // An error at 200 ms and a load at 900 ms give up at 1900 ms, unless the film is there by
    // then.
    if (loaded && failed) timers.push(setTimeout(giveUp, GRACE_AFTER_ERROR, failed))
  }
  const onException = ({ exceptionDetails }: any) => {
    failed ??= errorFromException(exceptionDetails)
    giveUpSoon()
  }
  const onLoad = () => {
    loaded = true
    giveUpSoon()
  }
  page.cdp.on("Runtime.exceptionThrown", onException)
  page.cdp.on("Page.loadEventFired", onLoad)
  const late = new Error(`The page was not ready to draw within ${timeout / 1000} seconds`)
  // An error of the page explains more than the lapse of time, so it is preferred.
  timers.push(setTimeout(() => giveUp(failed ?? late), timeout))
  try {
    await Promise.race([navigate(page, url), trouble])
  } finally {
    timers.forEach(clearTimeout)
    page.cdp.off("Runtime.exceptionThrown", onException)
    page.cdp.off("Page.loadEventFired", onLoad)
  }
}

async function navigate(page: RenderPage, url: string): Promise<void> {
  const { errorText } = await page.cdp.send("Page.navigate", { url })
  if (errorText) throw new Error(`The render page cannot be loaded: ${errorText}`)
  // Looks again after 5 ms until there is a film, which gives 0, or a status such as 404, which is
  // thrown below.
  const status = await page.evaluate<number>(`new Promise(done => {
    const look = () => {
      const status = performance.getEntriesByType("navigation")[0]?.responseStatus ?? 0
      if (window.sorvane_film || status >= 400) done(window.sorvane_film ? 0 : status)
      else setTimeout(look, 5)
    }
    look()
  })`)
  if (status) throw new Error(`The render page cannot be loaded: the server answered ${status}`)
}
