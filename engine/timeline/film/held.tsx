import { useLayoutEffect } from "react"
import { continueRender, delayRender } from "../delay/delays.ts"

/** Holds the frame while a component below waits for its code or data. */
export function Held() {
  useLayoutEffect(() => {
    const handle = delayRender("a component that waits for its code or data (Suspense)")
    return () => continueRender(handle)
  }, [])
  return null
}
