import { type RefObject, useContext, useLayoutEffect } from "react"
import { MediaContext } from "../contexts/media-context.ts"
import { cancelRender, continueRender, delayRender } from "../delay/delays.ts"

/** While frames are drawn one by one: holds them until the element has loaded `src`, and fails them when it can't. */
export function useLoaded(
  what: string,
  own: RefObject<HTMLElement | null>,
  src: string,
  patience: number | undefined,
  isHandled: boolean,
): void {
  const isDrawn = useContext(MediaContext)?.mode === "draw"
  useLayoutEffect(() => {
    const element = own.current
    if (!isDrawn || !element) return
    if (element instanceof HTMLImageElement && element.complete && element.naturalWidth) return
    const name = `the ${what} ${src.slice(0, 300)}`
    const handle = delayRender(name, { timeoutInMilliseconds: patience })
    const stop = new AbortController()
    const release = () => {
      stop.abort()
      continueRender(handle)
    }
    element.addEventListener("load", release, stop)
    element.addEventListener(
      "error",
      () => {
        // Whoever listens for the error shows something else instead.
        if (!isHandled) cancelRender(Error(`${name[0].toUpperCase()}${name.slice(1)} cannot be loaded`))
        release()
      },
      stop,
    )
    return release
  }, [isDrawn, src, patience, isHandled, own, what])
}
