// Brings the page from one frame to the next: its callbacks, and all that is seen and heard.
import { createHyperframesClock } from "../hyperframes-clock.ts"
import { syncAnimations } from "./animations.ts"
import { arrivals } from "./arrivals.ts"
import { type Callback, frameCallbacks, nextTimer, timers } from "./callbacks.ts"
import { film } from "./film.ts"
import { discoverMedia, syncMedia } from "./media.ts"
import { page, realPause } from "./real-page.ts"
import { hint, inferDuration } from "./report.ts"
import { attempt } from "./take-over.ts"

const PROMISE_TURNS = 32

/** The timelines that the page has registered. */
export const registered = createHyperframesClock(page, hint)

export function discoverVisuals() {
  try {
    inferDuration(page.gsap?.globalTimeline?.totalDuration())
  } catch {
    // Something else goes by that name.
  }
  syncAnimations()
  for (const svg of document.querySelectorAll("svg")) {
    attempt("SMIL_SYNC", "某个 SVG 动画暂未同步；页面仍可预览。", () => {
      svg.pauseAnimations()
      svg.setCurrentTime(film.now / 1000)
    })
  }
  discoverMedia()
}

async function invoke(callback: Callback, args: unknown[]) {
  film.hasCalledBack = true
  try {
    callback.apply(page, args)
  } catch (error) {
    hint("AUTHOR_CALLBACK", String((error as Error | null)?.message ?? error).slice(0, 500))
  }
  await undefined
  discoverVisuals()
}

export async function advanceFrame(next: number) {
  for (let fired = 1, timer = nextTimer(next); timer; fired++, timer = nextTimer(next)) {
    film.now = timer.due
    if (timer.repeat) timer.due += timer.repeat
    else timers.delete(timer.id)
    await invoke(timer.callback, timer.args)
    if (fired % 100 === 0) await realPause()
  }
  film.now = next
  for (const [id, callback] of [...frameCallbacks]) if (frameCallbacks.delete(id)) await invoke(callback, [film.now])
  // Playback rests between frames and a replay doesn't: in both, a chain of awaits must end in the frame it began in.
  for (let turn = 0; turn < PROMISE_TURNS; turn++) await undefined
  if (film.ready) await arrivals()
  discoverVisuals()
  if (!film.seeking) registered.seek(film.now / 1000)
  await syncMedia()
}
