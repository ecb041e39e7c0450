/** Puts animations of style sheets and of SVG at the film's time; left alone, they would run by the clock on the wall. */
export function alignAnimations(milliseconds: number): void {
  for (const animation of document.getAnimations()) {
    if (animation instanceof CSSTransition) {
      animation.finish()
      continue
    }
    animation.pause()
    animation.currentTime = milliseconds
  }
  for (const svg of document.querySelectorAll<SVGSVGElement>(
    "svg:has(animate, animateTransform, animateMotion, set)",
  )) {
    svg.pauseAnimations()
    svg.setCurrentTime(milliseconds / 1000)
  }
}
