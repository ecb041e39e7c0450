import { useEffect } from "react"

/** Calls `tick` with every picture of the screen, and a few times a second while the page is hidden. */
export function useTicks(active: boolean, tick: (now: number) => void) {
  useEffect(() => {
    if (!active) return
    let frame = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const next = () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
      if (document.hidden) timer = setTimeout(run, 100)
      else frame = requestAnimationFrame(run)
    }
    const run = () => {
      next()
      tick(performance.now())
    }
    next()
    document.addEventListener("visibilitychange", next)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
      document.removeEventListener("visibilitychange", next)
    }
  }, [active, tick])
}
