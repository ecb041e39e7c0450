let hasTicked = false
let answer: boolean | undefined

/** Begins to find out whether the browser draws this page by itself or only when each picture is asked for. */
export function watchDrawing(): void {
  requestAnimationFrame(() => {
    hasTicked = true
  })
}

/** Settled by the first call: later a picture that was asked for looks like one that came by itself. */
export function isSelfDrawn(): boolean {
  return (answer ??= hasTicked)
}
