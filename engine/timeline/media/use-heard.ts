import { useLayoutEffect } from "react"
import type { Medium } from "./use-medium.ts"

/** While frames are drawn one by one: tells the render what of this medium is heard now. */
export function useHeard({ host, kind, address, cut, place, loudness, origin }: Medium): void {
  const hear = host?.mode === "draw" ? host.hear : undefined
  useLayoutEffect(() => {
    if (!hear || !place || loudness === undefined) return
    const src = new URL(address, document.baseURI).href
    const { playbackRate, trimBefore } = cut
    return hear({
      key: [kind, src, origin, trimBefore, playbackRate].join(" "),
      src,
      kind,
      seconds: place.seconds,
      playbackRate,
      volume: loudness,
    })
  })
}
