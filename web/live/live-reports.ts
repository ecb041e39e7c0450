// What the player says. Scene code shares its page and can say the same, so every value is checked and only shown: it may
// lead to a place in the film, and never saves, sends or starts anything.

import type { PickRect } from "../../contracts/notes/note-time.ts"
import { plainLine } from "../../contracts/quotation.ts"
import { isRecord } from "../../contracts/values.ts"
import type { LiveCommand, LivePosition, LiveReport } from "../../contracts/workbench/live-protocol.ts"
import { PLAYER_KEYS } from "../../contracts/workbench/player-keys.ts"
import { byId } from "../common/elements.ts"
import { t } from "../text/i18n.ts"
import { dropSavedLook } from "./live-controls.ts"
import { showStatus } from "./live-frame.ts"
import { shortcut } from "./live-keys.ts"
import { reportIfPositioned, reportPresented, trackSeek } from "./live-presentation.ts"
import { runWantedAudioRefresh, sendReload } from "./live-refresh.ts"
import { deliver, soundWish } from "./live-send.ts"
import { heldSeconds, isLive, narrationMuted, sameFrame, triedTheme } from "./live-state.ts"
import type { LiveHost } from "./live-types.ts"
import { pickHintSeen } from "./pick-hint.ts"

/**
 * Reports of these kinds need a finite frame and go to takePosition; the others go to takeEvent,
 * which ignores kinds it does not know.
 */
const POSITIONS = "ready reloaded frame play pause seeked mutechange ended focus-ended audio-updated".split(" ")
const MAX_MESSAGE = 300
/** A loop may lead a seek elsewhere, so that it is never confirmed. */
const SEEK_PATIENCE_MS = 700

const isPosition = (report: LiveReport): report is LivePosition => POSITIONS.includes(report.kind)

/** What saves, sends or undoes counts only when the page hears the key itself, and not as a message. */
function takeKeyboard({ frame }: LiveHost): void {
  if (document.activeElement !== frame) return
  frame.blur()
  window.focus()
}

/** The browser closes a dialog only for an Escape that the page itself hears. */
function leaveDialog({ frame }: LiveHost): void {
  if (document.activeElement === frame) frame.closest("dialog")?.close()
}

/** Then nobody presses a key in the frame: a scene has made it up, and would take away what is being typed. */
const isTypingHere = () =>
  document.activeElement?.matches("textarea, input:not([type=range], [type=checkbox])") === true

/**
 * Four numbers from 0 to 1: [0, 0, 0.5, 1] passes, [0, 0, 120, 1] does not, and NaN fails both
 * comparisons.
 */
const isRect = (rect: unknown): rect is PickRect =>
  Array.isArray(rect) && rect.length === 4 && rect.every(side => typeof side === "number" && side >= 0 && side <= 1)

export function receive(host: LiveHost, { source, origin, data }: MessageEvent): void {
  // A page with an opaque origin posts its messages with the string "null" as origin, so that text
  // is expected in place of the address.
  if (source !== host.frame.contentWindow || origin !== (host.info.opaque ? "null" : host.info.origin)) return
  if (!isRecord(data) || data.type !== "zr-live-state" || !isLive(host)) return
  // Reset by each message that passes the checks above, even when its kind or values are then
  // ignored.
  host.silentTicks = 0
  const report = data as LiveReport
  if (!isPosition(report)) takeEvent(host, report)
  else if (Number.isFinite(report.frame)) takePosition(host, report)
}

function takeEvent(host: LiveHost, report: Exclude<LiveReport, LivePosition>): void {
  const { onPick, onRect, onSelectNote } = host.options
  switch (report.kind) {
    case "pick":
    case "rect":
      if (!isRect(report.rect) || !Number.isFinite(report.frame)) return
      // The rectangle and frame were checked above for both kinds; a pick must also bring a text,
      // which is reduced by plainLine before it is handed on.
      if (report.kind === "rect") onRect?.(report)
      else if (typeof report.text === "string") onPick?.({ ...report, text: plainLine(report.text) })
      return
    case "select-note":
      if (typeof report.id === "string" && !isTypingHere()) onSelectNote?.(report.id)
      return
    case "key":
      if (isTypingHere()) return
      // A key outside the player's own set is not carried out here. The focus goes back to the
      // page, so that the next press is heard there directly. Escape closes the dialog only when
      // shortcut had no use for it.
      if (!PLAYER_KEYS.has(report.key)) takeKeyboard(host)
      else if (!shortcut(host, report.key, report.shiftKey === true) && report.key === "escape") leaveDialog(host)
      return
    case "clicked":
      takeKeyboard(host)
      return
    case "pick-hint-dismissed":
      pickHintSeen(true)
      return
    case "autoplay-muted":
      showStatus(t("live.autoplayMuted"))
      return
    case "error":
      host.playbackError = true
      // With the reload dropped, later positions are no longer held back in takePosition.
      host.reloading = null
      byId("livePreparing").hidden = true
      showStatus(faultText("live.playbackError", report.message), "failed")
      host.options.onStateChange?.({ stopped: false, failed: true })
      return
    case "media-warning":
      host.audioWarning = true
      host.audioUpdating = null
      // The warning is noted, but the message of a playback error stays on screen.
      if (host.playbackError) return
      showStatus(faultText("live.audioWarning", report.message), "warning")
  }
}

/** Of a file that doesn't play the player tells in fields for engineers. To its owner it is most often a file that is gone. */
function faultText(key: string, given: unknown): string {
  const message = String(given)
  // "video MediaError 4" leads to the text for an unavailable video. Other messages are quoted,
  // cut to MAX_MESSAGE characters.
  const [, medium] = /^(video|audio) MediaError /.exec(message) ?? []
  return medium ? t(`live.${medium}Unavailable`) : t(key, { message: message.slice(0, MAX_MESSAGE) })
}

/**
 * Sorts a position by what the host waits for: first readiness, then a finished reload or audio
 * update of the expected revision, then ordinary following. What fits none of these returns early
 * and reaches neither the scrubber nor the callbacks.
 */
function takePosition(host: LiveHost, report: LivePosition): void {
  // Frame 75 at 25 frames per second is second 3, before heldSeconds is applied.
  const seconds = heldSeconds(host, report.frame / host.info.fps)
  const { kind } = report
  // Sound has come back, so the notice about muted autoplay can go; a fault being shown is left
  // standing.
  if (kind === "mutechange" && !report.playerMuted && !host.playbackError && !host.audioWarning) showStatus("")
  host.playerMuted = report.playerMuted === true
  if (kind === "ready" && !host.ready) becomeReady(host, report, seconds)
  else if (kind === "reloaded" && report.revision === host.info.revision) finishReload(host, report, seconds)
  else if (kind === "audio-updated" && report.revision === host.audioUpdating) finishAudioUpdate(host)
  // What the old picture says while the new one loads is neither the viewer's doing nor the new position.
  else if (host.ready && !host.reloading && !report.restoring) follow(host, report, seconds)
  else return

  host.scrubber?.report(host.position, host.playing, host.state.playbackRate, kind)
  host.options.onPosition?.(host.position, kind, host.playing)
  // An "ended" report without naturalEnd moves the position but does not count as the end, which
  // in the sample reel would start the next sample.
  if (kind === "ended" && report.naturalEnd === true) host.options.onEnded?.()
}

function follow(host: LiveHost, report: LivePosition, seconds: number): void {
  const { pendingSeek } = host
  const early = pendingSeek && performance.now() - pendingSeek.at < SEEK_PATIENCE_MS
  // After a seek to second 8, a report of second 3 that comes 200 ms later is dropped as outdated.
  // Once the target frame is reported or 700 ms have passed, reports count again.
  if (early && !sameFrame(host, seconds, pendingSeek.seconds)) return
  host.pendingSeek = null
  host.position = seconds
  host.playing = report.playing === true
  reportIfPositioned(host, seconds)
}

function showPicture(host: LiveHost, report: LivePosition): void {
  // The list comes from the player's message, so a missing one becomes empty and entries that are
  // not finite numbers are left out.
  const starts = Array.isArray(report.sentenceStarts) ? report.sentenceStarts : []
  host.sentenceStarts = starts.filter(Number.isFinite)
  byId("livePreparing").hidden = true
  host.frame.removeAttribute("tabindex")
  if (!host.playbackError && !host.audioWarning) showStatus("")
}

/**
 * Runs at the first "ready" and hands over what was gathered while the page loaded: standing
 * settings, then scene properties, then either the waiting reload or the place and start.
 */
function becomeReady(host: LiveHost, report: LivePosition, seconds: number): void {
  const { pending, options, reloading } = host
  const { props, rect, loopSelection, action, standsForScene, focus } = pending
  host.ready = true
  // The old wishes were taken out above and are replaced here, so that they are delivered once.
  host.pending = { props: new Map() }
  showPicture(host, report)
  // Rect and loopSelection are sent only if they were set while waiting. Testing with "in" also
  // passes on one that was set to null, which a test of its value would drop.
  deliver(host, {
    ...host.standing,
    theme: triedTheme(host) ?? null,
    playbackRate: host.state.playbackRate,
    muted: narrationMuted(host),
    pickEnabled: Boolean(options.onPick),
    pickHintSeen: pickHintSeen(),
    ...("rect" in pending && { rect }),
    ...("loopSelection" in pending && { loopSelection }),
  })
  for (const [sceneId, patch] of props) deliver(host, { propsPatch: { sceneId, props: patch } })

  if (reloading) {
    // The work changed while the page was loading.
    reloading.playFocus ||= focus === reloading.seconds
    sendReload(host, reloading)
  } else {
    reportPresented(host, seconds)
    const sound = { preferSound: host.pendingPlay }
    const start: LiveCommand = action === "play" ? { action, ...sound } : {}
    deliver(host, { seekSeconds: host.position, standsForScene })
    reportIfPositioned(host, seconds)
    // A focus wins over a plain play, and both come after the seek, so that playback begins from
    // the right place.
    if (focus !== undefined) deliver(host, { playFocus: focus, ...sound })
    else if (start.action) deliver(host, start)
  }
  options.onReady?.({ pictureReady: !reloading })
  runWantedAudioRefresh(host)
}

/**
 * The new picture is in place and paused. Its presentation is reported, the position is corrected
 * if needed, and only then does playback start.
 */
function finishReload(host: LiveHost, report: LivePosition, seconds: number): void {
  const reload = host.reloading
  // Read before the record is cleared below. Use of the controls since the reload began cancels
  // the focus, but not plain playing.
  const playFocus = reload?.playFocus && reload.controlRevision === host.controlRevision
  host.reloading = host.pendingSeek = null
  // Has to come before reportPresented, which sends this number as the counter of the picture on
  // screen.
  host.shownRevision = report.revision
  showPicture(host, report)
  deliver(host, { clearPropsPatches: true })
  dropSavedLook(host)
  reportPresented(host, seconds)
  if (!sameFrame(host, seconds, host.position)) deliver(host, { seekSeconds: host.position })
  // Ties a pending request to this second first; otherwise the next line would have nothing
  // tracked to confirm.
  if (playFocus) trackSeek(host, host.position)
  reportIfPositioned(host, seconds)
  if (playFocus) deliver(host, { playFocus: host.position, ...soundWish(host) })
  else if (host.playing) deliver(host, { action: "play", ...soundWish(host) })
  host.options.onReady?.({ pictureReady: host.viewing === "after" })
  runWantedAudioRefresh(host)
}

/**
 * Only the sound was replaced, so position and play state stay. The picture counts as shown under
 * the new revision, and this is reported anew.
 */
function finishAudioUpdate(host: LiveHost): void {
  host.shownRevision = host.info.revision
  host.audioUpdating = null
  if (host.audioWarning && !host.playbackError) showStatus("")
  host.audioWarning = false
  reportPresented(host, host.position)
}
