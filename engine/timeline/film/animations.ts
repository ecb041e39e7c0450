/** Puts animations of style sheets and of SVG at the film's time; left alone, they would run by the clock on the wall. */
export function alignAnimations(
  milliseconds: number,
  root: ParentNode = document,
  animations: Iterable<Animation> = document.getAnimations(),
): void {
  for (const animation of animations) {
    if (animation instanceof CSSTransition) {
      animation.finish()
      continue
    }
    animation.pause()
    animation.currentTime = milliseconds
  }
  for (const svg of root.querySelectorAll<SVGSVGElement>("svg:has(animate, animateTransform, animateMotion, set)")) {
    svg.pauseAnimations()
    svg.setCurrentTime(milliseconds / 1000)
  }
}
