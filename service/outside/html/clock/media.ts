// Videos and sounds stand still, and are sought to where they would be.
import type { Course } from "./course.ts"
import { clamp, film, STEP } from "./film.ts"
import { real } from "./real-page.ts"
import { hint } from "./report.ts"
import { replace } from "./take-over.ts"

const MEDIA_WAIT_MS = 250

/**
 * The offset is in seconds and the origin in milliseconds of the film. Weak keys let a medium that
 * the page drops be collected.
 */
const courses = new WeakMap<HTMLMediaElement, Course>()
const mediaElements = () => [...document.querySelectorAll<HTMLMediaElement>("audio, video")]

export function takeOverMedia(discoverVisuals: () => void) {
  replace(HTMLMediaElement.prototype, "play", function (this: HTMLMediaElement) {
    // Gives a medium that was added since the last look its course first. One outside the document
    // gets none, and the change below then lands in a throwaway object.
    discoverVisuals()
    Object.assign(courses.get(this) ?? {}, { active: true, origin: film.now, offset: this.currentTime || 0 })
    return Promise.resolve()
  })
  replace(HTMLMediaElement.prototype, "pause", function (this: HTMLMediaElement) {
    Object.assign(courses.get(this) ?? {}, { active: false })
    real.pauseMedium.call(this)
  })
}

export function discoverMedia() {
  for (const medium of mediaElements()) {
    if (courses.has(medium)) continue
    const { currentTime, autoplay, paused, playbackRate } = medium
    // A medium set to start by itself counts as playing from the moment it is found.
    const course = { offset: currentTime || 0, active: autoplay || !paused, rate: playbackRate || 1 }
    courses.set(medium, { origin: film.now, ...course })
  }
}

export function syncMedia() {
  const failed = () => hint("MEDIA_SYNC", "某个视频或音频暂未同步；检查素材是否加载完成。")
  // Each medium catches its own failure, or one broken file would reject the wait for all of them.
  return Promise.all(mediaElements().map(medium => syncMedium(medium).catch(failed)))
}

async function syncMedium(medium: HTMLMediaElement) {
  const course = courses.get(medium)
  if (!course) return
  real.pauseMedium.call(medium)
  if (!course.active || medium.readyState < 1) return
  const { duration, loop } = medium
  // With origin 2000, offset 1.5 and rate 2, a film at 3000 gives 1.5 + 1 * 2 = 3.5 seconds.
  const elapsed = course.offset + ((film.now - course.origin) / 1000) * course.rate
  // At 12 seconds, a loop of 5 seconds stands at 2, while a medium without loop rests at its end,
  // 5. An unknown duration is NaN and would spoil the clamp, so it sets no upper bound.
  const time = loop && duration > 0 ? elapsed % duration : clamp(elapsed, Number.isNaN(duration) ? Infinity : duration)
  // A medium already in place is not sought again, which would cost a needless wait in every
  // frame.
  if (Math.abs(medium.currentTime - time) >= 0.0001) medium.currentTime = time
  // Decoding every frame of a replay would take longer than playing it. The last ones may be drawn into a canvas.
  if (!medium.seeking || (film.seeking && film.now < film.target - 3 * STEP)) return
  // Ends with the seek or after MEDIA_WAIT_MS, whichever comes first, so a slow medium delays the
  // frame but cannot stop the film. `finish` clears both the timer and the listener.
  await new Promise<void>(done => {
    const finish = () => {
      real.clear(patience)
      medium.removeEventListener("seeked", finish)
      done()
    }
    const patience = real.timeout(finish, MEDIA_WAIT_MS)
    medium.addEventListener("seeked", finish)
  })
}
