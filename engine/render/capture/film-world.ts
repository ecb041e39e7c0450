// Runs inside the film page, in an isolated world that scene code cannot see. Sent to the page as text: it refers to
// nothing outside itself.

import type { examineFilm } from "./examine-film.ts"
import type { FitCanvases } from "./fit-canvases.ts"

export type FilmWorld = {
  openHelper(url: string): void
  /** Answers the order of the colours in a pixel. */
  connect(origin: string, key: string): Promise<"BGR" | "RGB">
  /**
   * 1: a picture is on its way. 0: the same as the last one, which a first one never is. A text: why it cannot be taken
   * this way.
   */
  shoot(slot: number, isFirst: boolean): Promise<0 | 1 | string>
  /** Has the raw pixels of the last picture kept as well. */
  keepPixels(): void
  /** Shows the film outside the canvas, for an ordinary screenshot, and puts it back. */
  lift(): void
  lower(): void
}

declare global {
  var sorvaneCapture: FilmWorld
  var sorvanePictureDone: (message: string) => void
}

export function filmWorld(width: number, height: number, fitCanvases: FitCanvases, examine: typeof examineFilm): void {
  const film = document.createElement("canvas") as any
  if (window !== top || !film.captureElementImage || !film.moveBefore) return
  const PATIENCE = 10_000
  film.width = width
  film.height = height
  film.setAttribute("layoutsubtree", "")
  // Hidden itself, it costs nothing to show; what stands in it is drawn all the same.
  film.style.cssText = "display:block;position:absolute;left:0;top:0;visibility:hidden"
  let root: any

  // moveBefore keeps frames, scroll positions and running animations.
  const lower = () => {
    film.style.display = "block"
    film.moveBefore(root, null)
  }
  const lift = () => {
    film.parentNode.moveBefore(root, film)
    film.style.display = "none"
  }

  // While the page is being parsed, before scene code: a WebGL canvas that moves later loses a picture it does not redraw.
  const wrap = () => {
    if (root) return
    root = document.getElementById("root")
    if (!root) return
    parsing.disconnect()
    root.parentNode.insertBefore(film, root)
    root.style.visibility = "visible"
    lower()
  }
  const parsing = new MutationObserver(wrap)
  parsing.observe(document, { childList: true, subtree: true })

  // Chromium 150 and 156: one element with a hidden backface spoils the whole picture. 156: a canvas inside loses its offset.
  const mends = new CSSStyleSheet()
  mends.replaceSync("*,*::before,*::after{backface-visibility:visible!important}canvas canvas{contain:paint!important}")
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, mends]

  let painted: (() => void) | undefined
  let changed = true
  film.addEventListener("paint", (event: any) => {
    if (event.changedElements.length) changed = true
    painted?.()
  })

  const within = <T>(work: Promise<T>, what: string): Promise<T> => {
    let timer = 0
    const late = new Promise<never>((_, reject) => {
      timer = window.setTimeout(() => reject(new Error(what)), PATIENCE)
    })
    return Promise.race([work, late]).finally(() => clearTimeout(timer))
  }

  const hide = (backs: HTMLElement[]) => {
    const before = backs.map(({ style }) => {
      const opacity = [style.getPropertyValue("opacity"), style.getPropertyPriority("opacity")] as const
      style.setProperty("opacity", "0", "important")
      return () => style.setProperty("opacity", ...opacity)
    })
    return () => {
      for (const restore of before) restore()
    }
  }

  let helper: Window | null
  let port: MessagePort
  globalThis.sorvaneCapture = {
    openHelper(url) {
      helper = open(url, "", "popup,width=200,height=200")
      if (!helper) throw new Error("The helper window was blocked")
    },
    async connect(origin, key) {
      const channel = new MessageChannel()
      port = channel.port1
      const answer = () => new Promise<any>(resolve => (port.onmessage = event => resolve(event.data)))
      const ready = answer()
      const canvas = film.transferControlToOffscreen()
      helper!.postMessage(key, origin, [channel.port2])
      port.postMessage({ canvas }, [canvas])
      const { order, error } = await within(ready, "The helper window does not answer")
      if (error) throw new Error(error)
      port.onmessage = event => sorvanePictureDone(JSON.stringify(event.data))
      return order
    },
    async shoot(slot, isFirst) {
      const { unfit, backs, hasFilter } = examine(film, root, mends)
      if (unfit) return unfit
      const undo = fitCanvases(root)
      const showBacks = hide(backs)
      const paint = new Promise<void>(resolve => {
        painted = resolve
      })
      film.requestPaint()
      await within(paint, "The page does not paint")
      painted = undefined
      const isTaken = changed || isFirst
      changed = false
      const image = isTaken && film.captureElementImage(root)
      showBacks()
      undo()
      if (!image) return 0
      // Filters look beyond what is drawn at a time: in strips they take longer than they save.
      port.postMessage({ image, slot, inStrips: !hasFilter }, [image])
      return 1
    },
    lift() {
      mends.disabled = true
      lift()
    },
    lower() {
      mends.disabled = false
      lower()
    },
    keepPixels: () => port.postMessage({}),
  }
}
