import { type RefObject, useLayoutEffect } from "react"
import { cancelRender, continueRender, delayRender } from "../delay/delays.ts"
import { showAt } from "./show-at.ts"
import type { Medium } from "./use-medium.ts"

/**
 * While frames are drawn one by one: holds the frame until the video shows its picture of this frame. `onFailure` keeps
 * its identity.
 */
export function useSought(
  { host, place, src, patience }: Medium,
  own: RefObject<HTMLVideoElement | null>,
  onFailure: (error: Error) => void = cancelRender,
): void {
  const seconds = host?.mode === "draw" ? place?.seconds : undefined
  useLayoutEffect(() => {
    const video = own.current
    if (seconds === undefined || !video) return
    const gone = new AbortController()
    const label = `the video ${src.slice(0, 300)} at ${seconds.toFixed(3)} s`
    const handle = delayRender(label, { timeoutInMilliseconds: patience })
    showAt(video, seconds, gone.signal).then(
      () => continueRender(handle),
      error => gone.signal.aborted || onFailure(error),
    )
    return () => {
      gone.abort()
      continueRender(handle)
    }
  }, [seconds, src, patience, own, onFailure])
}
