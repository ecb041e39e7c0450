// Runs inside the film page, in an isolated world that scene code cannot see. Sent to the page as text: it refers to
// nothing outside itself.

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

export function filmWorld(width: number, height: number, fitCanvases: FitCanvases): void {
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
    if (root || !(root = document.getElementById("root"))) return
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

  /** A canvas must not learn what other origins show, so it leaves out what they did not release. */
  const isWithheld = (element: any, background: string) => {
    const address: string = element.currentSrc ?? (element.localName === "iframe" ? element.src : "")
    const addresses = element.crossOrigin ? [] : [address]
    if (background !== "none") for (const [, url] of background.matchAll(/url\("([^"]+)/g)) addresses.push(url!)
    return addresses.some(url => /^https?:/.test(url) && new URL(url).origin !== location.origin)
  }

  /** Those that hide their backs, which the mends show. */
  const hidingBacks = (elements: HTMLElement[]) => {
    if (!elements.length) return []
    mends.disabled = true
    const found = elements.filter(element => getComputedStyle(element).backfaceVisibility === "hidden")
    mends.disabled = false
    return found
  }

  const turnsByItself = (element: HTMLElement) => {
    const space = getComputedStyle(element.parentElement!)
    return (
      space.transformStyle === "flat" && space.perspective === "none" && getComputedStyle(element).rotate === "none"
    )
  }

  /** Backs that must not be seen in this picture. */
  let backs: HTMLElement[] = []

  const hideBacks = () => {
    const before = backs.map(({ style }) => {
      const opacity = [style.getPropertyValue("opacity"), style.getPropertyPriority("opacity")] as const
      style.setProperty("opacity", "0", "important")
      return () => style.setProperty("opacity", ...opacity)
    })
    return () => {
      for (const restore of before) restore()
    }
  }

  /** Filters look beyond what is drawn at a time: in strips they take longer than they save. */
  let hasFilter = false

  /** What HTML-in-canvas draws wrongly. */
  const unfit = (): string => {
    if (document.querySelector(":modal,:popover-open")) return "a dialog or popover"
    for (const element of document.body.children) {
      if (element === film || !element.getClientRects().length) continue
      const box = element.getBoundingClientRect()
      if (box.width * box.height || element.childElementCount) return "content outside the film's root"
    }
    hasFilter = false
    const turned: HTMLElement[] = []
    for (const element of root.querySelectorAll("*")) {
      const style = getComputedStyle(element)
      if (style.transform.startsWith("matrix3d") || style.rotate.includes(" ")) turned.push(element)
      if (style.filter !== "none" || style.backdropFilter !== "none") hasFilter = true
      if (isWithheld(element, style.backgroundImage)) return "a picture or page from another origin"
      if (style.transformStyle === "preserve-3d") {
        const shown = [...element.children].filter(child => child.checkVisibility({ visibilityProperty: true }))
        if (shown.length > 1) return "several elements in one three-dimensional space (preserve-3d)"
        turned.push(...shown)
      }
      if (style.backdropFilter !== "none" && style.borderRadius !== "0px" && style.clipPath === "none") {
        element.style.clipPath = `inset(0 round ${style.borderRadius})`
      }
    }
    const hiding = hidingBacks(turned)
    if (!hiding.every(turnsByItself)) return "an element that hides its back, turned in the space of others"
    backs = hiding.filter(element => new DOMMatrix(getComputedStyle(element).transform).inverse().m33 < 0)
    return ""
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
      const why = unfit()
      if (why) return why
      const undo = fitCanvases(root)
      const showBacks = hideBacks()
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
