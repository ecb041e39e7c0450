// Scene code that is caught in a loop falls silent, and its page is taken down.
import { byId, element } from "../common/elements.ts"
import { t } from "../text/i18n.ts"
import { replaceFrame, showPreparing, showStatus } from "./live-frame.ts"
import type { LiveHost } from "./live-types.ts"
import { SILENT_TICKS, SILENT_TICKS_AT_START, watchSilence } from "./silence.ts"

/**
 * Adds a hidden offer to reopen the player, which appears once the page has been silent for too
 * long. Stopping and reopening both go through `setStopped`.
 */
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
    // Whatever was under way belonged to the page that is being replaced, so its flags and waiting
    // requests are dropped in both directions.
    host.ready = host.playbackError = host.audioWarning = host.refreshPending = false
    host.reloading = host.audioUpdating = host.pendingSeek = null
    host.silentTicks = 0
    host.refreshRequest++
    host.playing = !stopped
    // Stopping puts in a frame without a session, which ends the caught page; reopening loads the
    // session anew.
    host.frame = replaceFrame(stopped ? undefined : host.info)
    host.options.onStateChange?.({ stopped })
  }

  function mayLast(): number {
    // No count reaches infinity, so a player that is already stopped is not stopped again at each
    // tick.
    if (host.watchdogStopped) return Number.POSITIVE_INFINITY
    return host.ready ? SILENT_TICKS : SILENT_TICKS_AT_START
  }

  function onSilent(): void {
    setStopped(true)
    byId("livePreparing").hidden = true
    showStatus(t("live.stalled"), "stalled")
  }

  button.addEventListener("click", () => {
    if (!host.watchdogStopped || signal.aborted) return
    host.shownRevision = host.info.revision
    // Kept props, rectangle and loop survive the restart. The film is to play on, but no longer as
    // a changed stretch.
    host.pending = { ...host.pending, action: "play", focus: undefined }
    showPreparing()
    setStopped(false)
  })

  watchSilence(host, { signal, mayLast, onSilent })
  signal.addEventListener("abort", () => offer.remove())
}
