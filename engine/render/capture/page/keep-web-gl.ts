// Runs inside the film page, beside scene code. WebGL pictures must outlive the moves out of the canvas and back.
// Harmless if a scene undoes it.
if (window === top) {
  const { getContext } = HTMLCanvasElement.prototype as any
  HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, type: string, options?: object) {
    return getContext.call(this, type, /^webgl/.test(type) ? { ...options, preserveDrawingBuffer: true } : options)
  }
}
