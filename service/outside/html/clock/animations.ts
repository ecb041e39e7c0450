// CSS and script animations stand still, and are set to where they would be.
import { type Course, timeOf } from "./course.ts"
import { film } from "./film.ts"
import { CSSTransition, real } from "./real-page.ts"
import { inferDuration } from "./report.ts"
import { attempt, replace } from "./take-over.ts"

const courses = new WeakMap<Animation, Course>()
/** The document forgets an animation that is over, and a direct seek may go back into it. */
const seen = new Set<Animation>()

const rateOf = ({ playbackRate }: Animation) => (Number.isFinite(playbackRate) ? playbackRate : 1)

function courseOf(animation: Animation): Course {
  const known = courses.get(animation)
  if (known) return known
  const course = { origin: film.now, offset: 0, rate: rateOf(animation), active: animation.playState !== "paused" }
  courses.set(animation, course)
  return course
}

function holdAt(animation: Animation, time: number) {
  real.pauseAnimation.call(animation)
  real.animationTime?.set?.call(animation, time)
}

export function takeOverAnimations() {
  replace(Element.prototype, "animate", function (this: Element, ...args: Parameters<Element["animate"]>) {
    const animation = real.animate.apply(this, args)
    courseOf(animation).active = true
    holdAt(animation, 0)
    return animation
  })
  attempt("ANIMATION_TIME", "WAAPI 手动定位暂未接管；页面仍可预览。", () => {
    const setTime = real.animationTime!.set!
    function set(this: Animation, time: unknown) {
      Object.assign(courseOf(this), { offset: Number(time) || 0, origin: film.now })
      setTime.call(this, time)
    }
    Object.defineProperty(Animation.prototype, "currentTime", { ...real.animationTime, set })
  })
  replace(Animation.prototype, "pause", function (this: Animation) {
    const course = courseOf(this)
    Object.assign(course, { offset: timeOf(course), origin: film.now, active: false })
    real.pauseAnimation.call(this)
  })
  replace(Animation.prototype, "play", function (this: Animation) {
    Object.assign(courseOf(this), { origin: film.now, active: true })
    real.playAnimation.call(this)
    real.pauseAnimation.call(this)
  })
}

export function syncAnimations() {
  if (film.hasCalledBack) seen.clear()
  for (const animation of document.getAnimations()) seen.add(animation)
  for (const animation of seen) {
    // Pausing one that was cancelled would bring it back.
    if (animation.playState === "idle") continue
    attempt("ANIMATION_SYNC", "某个 CSS/WAAPI 动画暂未同步；页面仍可预览。", () => {
      // What moves from one state to the next says nothing about the whole.
      if (!(animation instanceof CSSTransition)) {
        inferDuration(Number(animation.effect?.getComputedTiming().endTime) / 1000)
      }
      const course = courseOf(animation)
      const rate = rateOf(animation)
      if (rate !== course.rate) Object.assign(course, { offset: timeOf(course), origin: film.now, rate })
      holdAt(animation, timeOf(course))
    })
  }
}
