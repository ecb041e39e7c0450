import type { CompositionRecord, DrawnFrame, FilmPage, FilmPageSetup } from "../../timeline/film-page.ts"
import { watchConsole } from "../browser/console-log.ts"
import { errorFromPage, type PageFailure } from "../browser/errors.ts"
import { loadPage } from "../browser/load-page.ts"
import { type Cancellation, watchCancel } from "../cancel.ts"
import { openSite } from "../serve.ts"
import type { BrowserLog, CancelSignal, RenderBrowser, RenderPage, Viewport } from "../types.ts"
import { type PageWork, watchWork } from "./page-work.ts"

const DEFAULT_TIMEOUT = 30_000

type FilmPageOptions = {
  browser: RenderBrowser
  /** An address, or a folder that `bundle` wrote. */
  serveUrl: string
  viewport: Viewport
  inputProps?: Record<string, unknown>
  timeoutInMilliseconds?: number
  cancelSignal?: CancelSignal
  onBrowserLog?: (log: BrowserLog) => void
  /** The port of the call's frame proxy, for the page to know. */
  port?: number | null
  /** A page to use and to leave open afterwards; otherwise one is opened. */
  page?: RenderPage
  /** Runs before the page loads anything. */
  beforeLoad?: (page: RenderPage) => Promise<void> | void
}

export type OpenFilmPage = {
  page: RenderPage
  film: FilmPage
  /** For further work in the page that must end with the render. */
  hold: PageWork["hold"]
  close(): Promise<void>
}

/** A page that has loaded the film's bundle and is ready to draw. */
export async function openFilmPage(options: FilmPageOptions): Promise<OpenFilmPage> {
  const { timeoutInMilliseconds = DEFAULT_TIMEOUT, viewport, onBrowserLog, port } = options
  const frameProxy = port ? `http://localhost:${port}/frame` : undefined
  const cancellation = watchCancel(options.cancelSignal)
  const undo: (() => unknown)[] = []
  const close = async () => {
    for (const step of undo.splice(0).reverse()) await step()
  }

  try {
    cancellation.check()
    const site = await openSite(options.serveUrl)
    undo.push(site.close)
    const page = options.page ?? (await openOwnPage(options.browser, cancellation))
    if (!options.page) undo.push(() => page.close().catch(() => {}))
    const work = watchWork(page, timeoutInMilliseconds)
    undo.push(work.stop)
    cancellation.cancelled.catch(work.fail)

    const prepare = async () => {
      if (onBrowserLog) undo.push(await watchConsole(page, onBrowserLog))
      await page.setViewport(viewport)
      const source = setupScript({ inputProps: options.inputProps ?? {}, timeoutInMilliseconds, frameProxy })
      const script = await page.cdp.send("Page.addScriptToEvaluateOnNewDocument", { source })
      // Not awaited: a page that is stuck would never answer.
      undo.push(() => void page.cdp.send("Page.removeScriptToEvaluateOnNewDocument", script).catch(() => {}))
      await options.beforeLoad?.(page)
      await loadPage(page, site.url, timeoutInMilliseconds)
    }
    await work.hold(prepare())
    return { page, film: filmOf(page, work.hold), hold: work.hold, close }
  } catch (error) {
    await close()
    throw error
  }
}

async function openOwnPage(browser: RenderBrowser, cancellation: Cancellation): Promise<RenderPage> {
  const opening = browser.newPage()
  try {
    return await cancellation.race(opening)
  } catch (error) {
    // A page that arrives after the cancel has nobody else to close it.
    opening.then(late => late.close()).catch(() => {})
    throw error
  }
}

/** Parsed from text, because in an object literal a key `__proto__` would mean something else. */
function setupScript(setup: FilmPageSetup): string {
  return `if (window === top) window.sorvane_setup = JSON.parse(${JSON.stringify(JSON.stringify(setup))})`
}

function filmOf(page: RenderPage, hold: PageWork["hold"]): FilmPage {
  const call = async (expression: string) => {
    const answer = await hold(page.evaluate<{ value?: any; error?: PageFailure }>(reporting(expression)))
    if (answer.error) throw errorFromPage(answer.error)
    return answer.value
  }
  const json = (value: unknown) => `JSON.parse(${JSON.stringify(JSON.stringify(value))})`
  return {
    compositions: (): Promise<CompositionRecord[]> => call("sorvane_film.compositions()"),
    select: (id): Promise<CompositionRecord> => call(`sorvane_film.select(${json(id)})`),
    open: composition => call(`sorvane_film.open(${json(composition)})`),
    draw: (frame): Promise<DrawnFrame> => call(`sorvane_film.draw(${json(frame)})`),
  }
}

/** DevTools has an error's message only as part of its stack, so the page tells what it threw. */
function reporting(expression: string): string {
  return `(async () => {
    try { return { value: await ${expression} } }
    catch (error) {
      if (error === null || typeof error !== "object" || !("message" in error)) return { error: { message: String(error) } }
      const { name, message, stack, code } = error
      return { error: { name: String(name), message: String(message), stack: stack && String(stack), code } }
    }
  })()`
}
