// The virtual clock inside a page. It takes over time, chance, timers, animations and media, so that the picture at a
// second depends on that second alone. It runs before any script of the page.
import type { ZrHtmlControl } from "../../../../contracts/workbench/live-protocol.ts"
import { closeWaysOut } from "../../../../contracts/workbench/ways-out.ts"
import { syncAnimations, takeOverAnimations } from "./animations.ts"
import { arrivals } from "./arrivals.ts"
import { takeOverCallbacks } from "./callbacks.ts"
import { config, film } from "./film.ts"
import { advanceFrame, discoverVisuals, registered } from "./frames.ts"
import { takeOverAddresses, takeOverLoading } from "./loading.ts"
import { takeOverMedia } from "./media.ts"
import { beginAfter, readTarget, schedule, seekTo, setAnchor, setPlaying } from "./playback.ts"
import { pulse } from "./pulse.ts"
import { page, real, realPause, workbench } from "./real-page.ts"
import { hint, report, used } from "./report.ts"
import { takeOverChance, takeOverTime } from "./time-and-chance.ts"

const LOAD_WAIT_MS = 3000

if (!page.__zrHtmlClockInstalled) {
  page.__zrHtmlClockInstalled = true
  installHtmlClock()
}

function installHtmlClock() {
  closeWaysOut((_way, address) => hint("WAY_OUT", `隔离页不能打开其他页面或连接：${address.slice(0, 200)}`))
  pulse()
  readTarget()
  takeOverTime()
  takeOverChance()
  takeOverCallbacks()
  takeOverAnimations()
  takeOverMedia(discoverVisuals)
  takeOverLoading()
  takeOverAddresses()
  page.__zrUsed = () => [...used]
  page.addEventListener("message", onControl)
  page.addEventListener("keydown", onKey)
  real.frame(holdWhileLoading)
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", boot, { once: true })
  else real.timeout(boot, 0)
}

function onControl({ source, origin, data }: MessageEvent<Partial<ZrHtmlControl> | null>) {
  if (source !== workbench || origin !== config.parentOrigin || data?.type !== "zr-html-control") return
  const { command, seconds } = data
  if (command === "seek" && Number.isFinite(seconds)) seekTo(seconds as number)
  else if (command === "play" || command === "pause") setPlaying(command === "play")
}

function onKey(event: KeyboardEvent) {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event
  if ((key !== " " && key !== "ArrowLeft" && key !== "ArrowRight") || altKey || ctrlKey || metaKey || shiftKey) return
  const fields = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'
  if ((event.target as Element | null)?.closest?.(fields)) return
  event.preventDefault()
  report({ key })
}

/** A short animation would be over, and forgotten, while a slow script is still loading. */
function holdWhileLoading() {
  if (film.ready) return
  syncAnimations()
  real.frame(holdWhileLoading)
}

/** Many pages begin once they and their fonts have loaded. That must be at second 0, however long it takes. */
async function loaded() {
  if (document.readyState !== "complete") await new Promise(done => page.addEventListener("load", done))
  await document.fonts?.ready
  await realPause()
}

async function boot() {
  const { timeout, clear, now } = real
  const { compositionNonce, runtime } = config
  await registered.prepare?.({ timeout, clear, now, compositionNonce, runtime }).catch(page.reportError)
  await advanceFrame(0)
  beginAfter(
    Promise.race([loaded(), realPause(LOAD_WAIT_MS)])
      .then(arrivals)
      .then(() => {
        discoverVisuals()
        setAnchor()
      }),
  )
  film.ready = true
  setAnchor()
  report()
  schedule()
}
