import { type RefObject, useEffect, useState } from "react"

export function useFullscreen(container: RefObject<HTMLElement | null>) {
  const [isFullscreen, setFullscreen] = useState(false)
  useEffect(() => {
    const read = () => setFullscreen(!!container.current && document.fullscreenElement === container.current)
    document.addEventListener("fullscreenchange", read)
    return () => document.removeEventListener("fullscreenchange", read)
  }, [container])

  const toggle = () => {
    const change = isFullscreen ? document.exitFullscreen() : container.current?.requestFullscreen()
    change?.catch(() => {}) // The browser or the page around may refuse; the film then stays where it is.
  }
  return { isFullscreen, toggle }
}
