// The film stands inside a canvas, where the browser can draw it as one picture.

export type FilmCanvas = {
  canvas: any
  /** Stands in the canvas. Found when the page has been parsed as far as that. */
  root(): any
  /** What the drawn film needs of styles that its page lacks. */
  mends: CSSStyleSheet
  lift(): void
  lower(): void
}

/** Call it before scene code. Nothing comes back from a browser that cannot do this, or for a frame inside the film. */
export function openFilmCanvas(width: number, height: number): FilmCanvas | undefined {
  const canvas = document.createElement("canvas") as any
  if (window !== top || !canvas.captureElementImage || !canvas.moveBefore) return
  canvas.width = width
  canvas.height = height
  canvas.setAttribute("layoutsubtree", "")
  // Hidden itself, it costs nothing to show; what stands in it is drawn all the same.
  canvas.style.cssText = "display:block;position:absolute;left:0;top:0;visibility:hidden"
  let root: any

  // moveBefore keeps frames, scroll positions and running animations.
  const putIn = () => {
    canvas.style.display = "block"
    canvas.moveBefore(root, null)
  }

  // While the page is being parsed, before scene code: a WebGL canvas that moves later loses a picture it does not redraw.
  const wrap = () => {
    if (root) return
    root = document.getElementById("root")
    if (!root) return
    parsing.disconnect()
    root.parentNode.insertBefore(canvas, root)
    root.style.visibility = "visible"
    putIn()
  }
  const parsing = new MutationObserver(wrap)
  parsing.observe(document, { childList: true, subtree: true })

  // Chromium 150 and 156: one element with a hidden backface spoils the whole picture. 156: a canvas inside loses its offset.
  const mends = new CSSStyleSheet()
  mends.replaceSync("*,*::before,*::after{backface-visibility:visible!important}canvas canvas{contain:paint!important}")
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, mends]

  return {
    canvas,
    root: () => root,
    mends,
    lift() {
      mends.disabled = true
      canvas.parentNode.moveBefore(root, canvas)
      canvas.style.display = "none"
    },
    lower() {
      mends.disabled = false
      putIn()
    },
  }
}
