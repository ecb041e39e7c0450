// A running player reports every second. Scene code that is caught in a loop falls silent, and its page is taken down.
import { byId, element } from "../common/elements.ts"
import { t } from "../text/i18n.ts"
import { replaceFrame, showPreparing, showStatus } from "./live-frame.ts"
import type { LiveHost } from "./live-types.ts"

// Ticks are counted, not time: a computer that slept, or a busy workbench, has not missed any report.
const TICK_MS = 1000
const SILENT_TICKS = 10
const SILENT_TICKS_AT_START = 60

export function watchForStall(host: LiveHost): void {
  const { signal } = host
  const offer = element("div", "live-preparing")
  const button = element("button", "secondary", t("live.reopen"))
  button.id = "liveReopen"
  offer.hidden = button.hidden = true
  offer.append(element("p", "soft", t("live.stalled")), button)
  byId("liveStage").append(offer)

  function setStopped(stopped: boolean): void {
    host.watchdogStopped = stopped
    offer.hidden = button.hidden = !stopped
    host.ready = host.playbackError = host.audioWarning = host.refreshPending = false
    host.reloading = host.audioUpdating = host.pendingSeek = null
    host.silentTicks = 0
    host.refreshRequest++
    host.playing = !stopped
    host.frame = replaceFrame(stopped ? undefined : host.info)
    host.options.onStateChange?.({ stopped })
  }

  function tick(): void {
    if (host.watchdogStopped || document.hidden) return
    if (++host.silentTicks < (host.ready ? SILENT_TICKS : SILENT_TICKS_AT_START)) return
    setStopped(true)
    byId("livePreparing").hidden = true
    showStatus(t("live.stalled"), "stalled")
  }

  button.addEventListener("click", () => {
    if (!host.watchdogStopped || signal.aborted) return
    host.shownRevision = host.info.revision
    host.pending = { ...host.pending, action: "play", focus: undefined }
    showPreparing()
    setStopped(false)
  })

  const forgive = () => {
    host.silentTicks = 0
  }
  window.addEventListener("focus", forgive, { signal })
  window.addEventListener("blur", forgive, { signal })
  document.addEventListener("visibilitychange", forgive, { signal })
  const timer = setInterval(tick, TICK_MS)
  signal.addEventListener("abort", () => {
    clearInterval(timer)
    offer.remove()
  })
}
