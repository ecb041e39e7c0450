// The page as the browser made it, kept before the clock takes it over.
export const page: typeof window & { __zrHtmlClockInstalled?: true; __zrUsed?(): string[]; gsap?: any } = window

// A page's own `var parent` or `const history` would hide these from code that runs later.
export const { parent: workbench, history: pageHistory, CSSTransition, URL: PageUrl } = page

export const real = {
  timeout: page.setTimeout.bind(page) as (action: () => void, ms: number) => number,
  clear: page.clearTimeout.bind(page),
  now: performance.now.bind(performance),
  frame: page.requestAnimationFrame.bind(page),
  animate: Element.prototype.animate,
  pauseAnimation: Animation.prototype.pause,
  playAnimation: Animation.prototype.play,
  animationTime: Object.getOwnPropertyDescriptor(Animation.prototype, "currentTime"),
  pauseMedium: HTMLMediaElement.prototype.pause,
}

export const realPause = (ms = 0) => new Promise<void>(done => real.timeout(done, ms))
