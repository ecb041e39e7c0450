import type { RenderPage } from "../types.ts"

export type PageWork = {
  /** Settles like the work in the page, or fails as soon as the page is given up. */
  hold<T>(work: Promise<T>): Promise<T>
  /** Gives the page up: everything held fails with this error, now and later. */
  fail(error: Error): void
  stop(): void
}

/** Work in a page that also ends when nobody wants it any more or when the page's script never comes back. */
export function watchWork(page: RenderPage, patience: number): PageWork {
  const waiting = new Set<(error: Error) => void>()
  let failure: Error | undefined
  const fail = (error: Error) => {
    failure ??= error
    for (const reject of waiting) reject(failure)
  }

  let asked = 0
  const look = () => {
    if (!waiting.size) return
    if (asked) {
      if (performance.now() - asked <= patience) return
      fail(new Error(`The page has not answered for ${Math.round(patience / 1000)} seconds: its script is stuck`))
      return
    }
    asked = performance.now()
    const answered = () => {
      asked = 0
    }
    page.cdp.send("Runtime.evaluate", { expression: "0", allowUnsafeEvalBlockedByCSP: false }).then(answered, answered)
  }
  const timer = setInterval(look, Math.min(1000, patience))
  const stop = () => clearInterval(timer)
  page.closed.then(stop)

  const hold = <T>(work: Promise<T>) =>
    new Promise<T>((resolve, reject) => {
      const settle = () => waiting.delete(reject)
      work.finally(settle).then(resolve, reject)
      if (failure) reject(failure)
      else waiting.add(reject)
    })
  return { hold, fail, stop }
}
