import type { FilmPage } from "../../timeline/film-page.ts"
import type { Capture, Way } from "../capture/capture.ts"
import type { BrowserLog, RenderBrowser } from "../types.ts"
import type { FilmJob } from "./draw-film.ts"
import { openFilmPage } from "./film-page.ts"

/** A page that stands ready to draw the frames of a film, and to have their pictures taken. */
export type DrawingPage = {
  film: FilmPage
  capture?: Capture
  /** Leaves the page open for the session's next film where that is possible. */
  release(): Promise<void>
  close(): Promise<void>
}

/** Whom a page works for at the moment. */
type Call = { signal: AbortSignal; onBrowserLog?: (log: BrowserLog) => void }

type KeptPage = DrawingPage & { key: string; isClosed(): boolean; workFor(call: Call | undefined): void }

/** Opening a page and its film takes longer than drawing a short one. What is kept ends with its browser. */
const kept = new WeakMap<RenderBrowser, Set<KeptPage>>()

export async function openDrawingPage(job: FilmJob, way: Way | undefined, signal: AbortSignal): Promise<DrawingPage> {
  const { browser, composition } = job
  const { onBrowserLog } = job.page
  const film = { ...composition, props: composition.props ?? composition.defaultProps ?? {} }
  const key = keyOf(job, way)
  const known = takeKept(browser, key)
  if (known) {
    known.workFor({ signal, onBrowserLog })
    try {
      await known.film.open(film)
      return known
    } catch {
      // It may have died while nobody looked.
      await known.close()
      signal.throwIfAborted()
    }
  }

  const page = await openPage(job, way, { signal, onBrowserLog }, key)
  try {
    await Promise.all([page.film.open(film), page.connect()])
    return page
  } catch (error) {
    await page.close()
    throw error
  }
}

async function openPage({ page: options, viewport, browser }: FilmJob, way: Way | undefined, first: Call, key: string) {
  let call: Call | undefined
  let cancel = () => {}
  const workFor = (next: Call | undefined) => {
    call?.signal.removeEventListener("abort", cancel)
    call = next
    call?.signal.addEventListener("abort", cancel, { once: true })
  }
  const pageWay = await way?.forPage()
  const opened = await openFilmPage({
    ...options,
    browser: pageWay?.browser ?? browser,
    viewport,
    cancelSignal(onCancel) {
      cancel = onCancel
      workFor(first)
      if (first.signal.aborted) cancel()
    },
    onBrowserLog: options.onBrowserLog && (log => call?.onBrowserLog?.(log)),
    beforeLoad: pageWay?.prepare,
  })
  let connecting: Promise<Capture | undefined> | undefined
  const close = async () => {
    workFor(undefined)
    if (page.capture) await page.capture.close()
    // It may still come after the film has failed.
    else connecting?.then(late => late?.close()).catch(() => {})
    await opened.close()
  }
  const page: KeptPage & { connect(): Promise<void> } = {
    key,
    film: opened.film,
    isClosed: opened.page.isClosed,
    workFor,
    async connect() {
      connecting = pageWay?.connect(opened)
      page.capture = await connecting
    },
    async release() {
      if (way && !way.keptAs) return close()
      workFor(undefined)
      const pages = kept.get(browser) ?? new Set()
      kept.set(browser, pages.add(page))
      opened.page.closed.then(() => (pages.delete(page) ? close() : undefined)).catch(() => {})
    },
    close,
  }
  return page
}

/** Everything that a page was told when it was opened. */
function keyOf({ page, composition, viewport }: FilmJob, way: Way | undefined): string {
  const { serveUrl, inputProps, port, timeoutInMilliseconds, onBrowserLog } = page
  const isHeard = Boolean(onBrowserLog)
  return JSON.stringify([
    serveUrl,
    inputProps,
    port,
    timeoutInMilliseconds,
    isHeard,
    composition.id,
    viewport,
    way?.keptAs,
  ])
}

/** Pages of another film are not wanted any more. */
function takeKept(browser: RenderBrowser, key: string): KeptPage | undefined {
  const pages = kept.get(browser) ?? new Set()
  const known = [...pages].find(page => page.key === key && !page.isClosed())
  for (const page of pages) {
    if (page !== known && page.key === key) continue
    pages.delete(page)
    if (page !== known) page.close().catch(() => {})
  }
  return known
}
