// Plays and seeks. Forwards every frame is replayed; backwards the page is loaded anew, which then goes to its target.
import { frameCallbacks, timers } from "./callbacks.ts"
import { clamp, END, film, frameOf, STEP, TOLERANCE } from "./film.ts"
import { advanceFrame, discoverVisuals, registered } from "./frames.ts"
import { syncMedia } from "./media.ts"
import { page, pageHistory, real, realPause } from "./real-page.ts"
import { report } from "./report.ts"
import { attempt } from "./take-over.ts"

const MARKER = "&__zr_html_clock="

let reloading = false
/** Moves with every command; a run that began under another stops before its next frame. */
let version = 0
let pendingTick: number | undefined
/** Runs take turns, so that a frame that has begun is always finished. */
let running = Promise.resolve()

/** The first run waits for it. */
export function beginAfter(beginning: Promise<void>) {
  running = beginning
}

async function advanceTo(destination: number, token: number) {
  let frames = 0
  let since = real.now()
  while (film.now < destination - TOLERANCE && token === version) {
    await advanceFrame(Math.min(destination, (frameOf(film.now) + 1) * STEP))
    if (++frames < 120 && real.now() - since < 8) continue
    report()
    await realPause()
    frames = 0
    since = real.now()
  }
}

const canSeekDirectly = () => !film.hasCalledBack && !timers.size && !frameCallbacks.size && registered.canSeek()

export function setAnchor() {
  film.anchor = { real: real.now(), virtual: film.now }
}

async function seek(token: number) {
  const { target } = film
  const isDirect = canSeekDirectly()
  if (registered.seek(target / 1000) && isDirect) {
    film.now = target
    discoverVisuals()
    await syncMedia()
  } else if (target < film.now - TOLERANCE) reloadTo(target / 1000)
  else {
    await advanceTo(target, token)
    if (token === version) registered.seek(target / 1000)
  }
  if (token !== version) return
  film.seeking = false
  film.now = target
  setAnchor()
}

async function run(token: number) {
  if (token !== version) return
  if (film.seeking) await seek(token)
  else if (film.playing) {
    const { real: since, virtual } = film.anchor
    const reached = virtual + Math.max(0, real.now() - since)
    await advanceTo(reached >= END ? END : frameOf(reached) * STEP, token)
  }
  if (reloading) return
  if (token === version && film.now >= END - TOLERANCE) film.playing = false
  report()
  if (token === version) schedule()
}

export function schedule() {
  real.clear(pendingTick)
  if (!film.ready || !(film.playing || film.seeking)) return
  const token = version
  const tick = () => {
    running = running.then(() => run(token)).catch(page.reportError)
  }
  pendingTick = real.timeout(tick, film.seeking ? 0 : STEP)
}

const setFragment = (fragment: string) =>
  pageHistory.replaceState(pageHistory.state, "", location.href.split("#")[0] + fragment)

function reloadTo(seconds: number) {
  version++
  real.clear(pendingTick)
  film.seeking = reloading = true
  film.target = seconds * 1000
  report({ reloading, targetSeconds: seconds })
  const own = location.hash.split(MARKER)[0] || "#"
  setFragment(own + MARKER + encodeURIComponent(JSON.stringify({ seconds, playing: film.playing })))
  location.reload()
}

/** After a reload, the target that the last page has left. */
export function readTarget() {
  const { hash } = location
  const at = hash.lastIndexOf(MARKER)
  if (at < 0) return
  attempt("RELOAD_STATE", "回跳状态无法恢复；可以重新拖动时间轴。", () => {
    setFragment(at > 1 ? hash.slice(0, at) : "")
    const state = JSON.parse(decodeURIComponent(hash.slice(at + MARKER.length)))
    if (!Number.isFinite(state.seconds)) return
    film.target = clamp(state.seconds * 1000, END)
    film.seeking = true
    film.playing = state.playing === true
  })
}

export function seekTo(seconds: number) {
  film.target = clamp(seconds * 1000, END)
  film.seeking = true
  // A page that is about to go hands the command on to the next one.
  if (reloading || (film.target < film.now - TOLERANCE && !canSeekDirectly())) reloadTo(film.target / 1000)
  else restart()
}

export function setPlaying(playing: boolean) {
  film.playing = playing
  setAnchor()
  if (reloading) reloadTo(film.target / 1000)
  else restart()
}

function restart() {
  version++
  report()
  schedule()
}
