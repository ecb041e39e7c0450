import { type RefObject, useLayoutEffect, useState } from "react"
import { alignAnimations } from "../timeline/film/animations.ts"

/** After every render, the film's CSS and SVG animations stand at its time, as they do in a render. */
export function useAlignedAnimations(film: RefObject<Element | null>, milliseconds: number): void {
  // The page no longer lists one that is over, but a seek may go back into it.
  const [known] = useState(() => new Set<Animation>())
  useLayoutEffect(() => {
    const root = film.current!
    for (const animation of root.getAnimations({ subtree: true })) known.add(animation)
    for (const animation of known) if (animation.playState === "idle") known.delete(animation)
    alignAnimations(milliseconds, root, known)
    for (const animation of known) if (animation instanceof CSSTransition) known.delete(animation)
  })
}
