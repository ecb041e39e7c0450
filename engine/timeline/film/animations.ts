/** Puts animations of style sheets at the film's time; left alone, they would run by the clock on the wall. */
export function alignAnimations(milliseconds: number): void {
  for (const animation of document.getAnimations()) {
    if (animation instanceof CSSTransition) {
      animation.finish()
      continue
    }
    animation.pause()
    animation.currentTime = milliseconds
  }
}
