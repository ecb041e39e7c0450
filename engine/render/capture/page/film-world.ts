// Runs inside the film page, in an isolated world that scene code cannot see.
import { examineFilm } from "./examine-film.ts"
import { type FilmCanvas, openFilmCanvas } from "./film-canvas.ts"
import { fitCanvases } from "./fit-canvases.ts"

type FilmWorld = {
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

declare const given: { width: number; height: number }

declare global {
  var sorvaneCapture: FilmWorld
  var sorvanePictureDone: (message: string) => void
}

const PATIENCE = 10_000

const film = openFilmCanvas(given.width, given.height)
if (film) globalThis.sorvaneCapture = worldOf(film)

function worldOf({ canvas, root, mends, lift, lower }: FilmCanvas): FilmWorld {
  let painted: (() => void) | undefined
  let changed = true
  canvas.addEventListener("paint", (event: any) => {
    if (event.changedElements.length) changed = true
    painted?.()
  })

  let helper: Window | null
  let port: MessagePort
  return {
    openHelper(url) {
      helper = open(url, "", "popup,width=200,height=200")
      if (!helper) throw new Error("The helper window was blocked")
    },
    async connect(origin, key) {
      const channel = new MessageChannel()
      port = channel.port1
      const answer = () => new Promise<any>(resolve => (port.onmessage = event => resolve(event.data)))
      const ready = answer()
      const drawing = canvas.transferControlToOffscreen()
      helper!.postMessage(key, origin, [channel.port2])
      port.postMessage({ canvas: drawing }, [drawing])
      const { order, error } = await within(ready, "The helper window does not answer")
      if (error) throw new Error(error)
      port.onmessage = event => sorvanePictureDone(JSON.stringify(event.data))
      return order
    },
    async shoot(slot, isFirst) {
      const { unfit, backs, hasFilter } = examineFilm(canvas, root(), mends)
      if (unfit) return unfit
      const undo = fitCanvases(root())
      const showBacks = hide(backs)
      const paint = new Promise<void>(resolve => {
        painted = resolve
      })
      canvas.requestPaint()
      await within(paint, "The page does not paint")
      painted = undefined
      const isTaken = changed || isFirst
      changed = false
      const image = isTaken && canvas.captureElementImage(root())
      showBacks()
      undo()
      if (!image) return 0
      // Filters look beyond what is drawn at a time: in strips they take longer than they save.
      port.postMessage({ image, slot, inStrips: !hasFilter }, [image])
      return 1
    },
    lift,
    lower,
    keepPixels: () => port.postMessage({}),
  }
}

function within<T>(work: Promise<T>, what: string): Promise<T> {
  let timer = 0
  const late = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject(new Error(what)), PATIENCE)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** Answers how to show them again. */
function hide(backs: HTMLElement[]) {
  const before = backs.map(({ style }) => {
    const opacity = [style.getPropertyValue("opacity"), style.getPropertyPriority("opacity")] as const
    style.setProperty("opacity", "0", "important")
    return () => style.setProperty("opacity", ...opacity)
  })
  return () => {
    for (const restore of before) restore()
  }
}
