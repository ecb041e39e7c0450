// A newer picture, an earlier one or newly made narration, taken without loading the player's page again.
import type { LiveSessionAnswer } from "../../contracts/workbench/live-protocol.ts"
import { t } from "../text/i18n.ts"
import { drawControls } from "./live-controls.ts"
import { rebuildScrubber, showStatus } from "./live-frame.ts"
import { takeNarrationOf } from "./live-narration.ts"
import { send, soundWish } from "./live-send.ts"
import { heldSeconds, isLive, narrationMuted } from "./live-state.ts"
import type { AudioRefreshResult, LiveHost, LiveOptions, RefreshOptions, RefreshResult, Reload } from "./live-types.ts"

export function askForSession(post: LiveOptions["post"], jobId: string, body: object) {
  return post(`/api/jobs/${encodeURIComponent(jobId)}/live`, body) as Promise<LiveSessionAnswer>
}

/**
 * Only a hot answer with the address already loaded can be taken in place. Otherwise refresh
 * answers "reopen" and refreshAudio gives up with false.
 */
const sameSession = ({ info }: LiveHost, answer: LiveSessionAnswer) => answer.hot && answer.url === info.url
const samePicture = ({ info }: LiveHost, answer: LiveSessionAnswer) =>
  answer.unchanged && answer.revision === info.revision

type Plan = Pick<Reload, "seconds" | "play" | "playFocus">

/**
 * Asks the service for the current session and takes the answer in place. False means aborted or
 * overtaken, "reopen" that the caller has to open the player anew, "hot" that a reload was sent
 * but has not finished, and "unchanged" that the picture stays.
 */
export async function refresh(host: LiveHost, options: RefreshOptions = {}): Promise<RefreshResult> {
  if (host.signal.aborted) return false
  if (host.watchdogStopped) return "reopen"
  const { version, seconds, play, playFocus = false, pauseOnChange = false } = options
  // The counter is shared with refreshAudio, so the newest request of either kind makes the
  // answers to earlier ones void.
  const request = ++host.refreshRequest
  // Noted before waiting, to tell afterwards whether the controls were used in the meantime.
  const { controlRevision } = host
  host.refreshPending = true
  const body = { session: host.info.session, ...(version && { version }) }
  const answer = await askForSession(host.options.post, host.job.id, body).finally(() => {
    // An older request that ends late must not clear the flag while a newer one is still waiting.
    // A failed request clears it too.
    if (request === host.refreshRequest) host.refreshPending = false
  })
  if (!isLive(host) || request !== host.refreshRequest) return false
  if (!sameSession(host, answer)) return "reopen"

  // If second 4 was asked for and the viewer moved to 9 during the wait, the plan keeps 9 and the
  // present play state, and drops the focus.
  const viewerWins = controlRevision !== host.controlRevision
  const asksSecond = Number.isFinite(seconds)
  const plan: Plan = viewerWins
    ? { seconds: host.position, play: host.playing, playFocus: false }
    : {
        seconds: asksSecond ? (seconds as number) : host.position,
        play: playFocus || (!pauseOnChange && (play ?? host.playing)),
        playFocus,
      }
  const viewingBefore = host.viewing
  host.viewing = version ? "before" : "after"

  if (!samePicture(host, answer)) {
    // A reload that is overtaken hands on the changed stretch that it was to play.
    const waiting = host.reloading
    // The waiting reload is taken over whole, with its second, and only while the controls are
    // untouched since it began and the new call names neither a second nor a version.
    const inherits = waiting?.playFocus && waiting.controlRevision === host.controlRevision && !asksSecond && !version
    startReload(host, answer, inherits ? waiting : plan)
    return "hot"
  }
  if (viewingBefore !== host.viewing) send(host, { muted: narrationMuted(host) })
  // Without a second, a focus or an explicit play wish, an unchanged picture is left alone;
  // pauseOnChange by itself does not pause it.
  if (plan.playFocus || asksSecond || typeof play === "boolean") moveInPlace(host, plan)
  runWantedAudioRefresh(host)
  return "unchanged"
}

function moveInPlace(host: LiveHost, plan: Plan): void {
  const seconds = heldSeconds(host, plan.seconds)
  if (host.reloading) {
    // The reload would stop whatever began now.
    host.reloading = { ...host.reloading, ...plan, seconds, controlRevision: host.controlRevision }
    // finishReload seeks to host.position and starts by host.playing, so these have to follow the
    // new plan as well as the reload record.
    host.position = seconds
    host.playing = plan.play
  } else if (plan.playFocus) {
    send(host, { playFocus: seconds, ...soundWish(host) })
  } else {
    const start = plan.play ? { action: "play" as const, ...soundWish(host) } : { action: "pause" as const }
    send(host, { seekSeconds: seconds, muted: narrationMuted(host), ...start })
  }
}

function startReload(host: LiveHost, answer: LiveSessionAnswer, { seconds, play, playFocus }: Plan): void {
  host.audioUpdating = null
  // From here on host.info describes the new picture, and takePosition accepts a "reloaded" report
  // only with this revision. It comes before heldSeconds and the redrawing, which are given the
  // host.
  host.info = { ...host.info, ...answer, theming: answer.theming ?? host.info.theming }
  takeNarrationOf(host, answer)
  host.position = heldSeconds(host, seconds)
  host.playing = play
  host.reloading = {
    revision: answer.revision,
    seconds: host.position,
    play,
    playFocus,
    muted: narrationMuted(host),
    controlRevision: host.controlRevision,
  }
  rebuildScrubber(host)
  drawControls(host)
  if (host.playbackError) {
    showStatus(t("live.preparing"), "preparing")
    host.options.onStateChange?.({ stopped: false })
  } else if (host.audioWarning) showStatus("")
  host.audioWarning = host.playbackError = false
  sendReload(host, host.reloading)
}

/** The picture is swapped paused: a changed stretch starts afterwards, never by playing on. */
export function sendReload(host: LiveHost, { revision, seconds, play, playFocus, muted }: Reload): void {
  send(host, {
    reloadProject: revision,
    restoreSeconds: seconds,
    restorePlaying: play && !playFocus,
    deferPlayback: true,
    muted,
  })
}

export async function refreshAudio(host: LiveHost): Promise<AudioRefreshResult> {
  if (host.signal.aborted || host.viewing === "before" || host.watchdogStopped) return false
  // The wish is kept in a flag instead of being lost. runWantedAudioRefresh takes it up when the
  // player becomes ready, when a reload finishes, or when a refresh finds nothing changed.
  if (!host.ready || host.reloading || host.refreshPending) {
    host.pendingAudioRefresh = true
    return "pending"
  }
  host.pendingAudioRefresh = false
  const request = ++host.refreshRequest
  const answer = await askForSession(host.options.post, host.job.id, { session: host.info.session })
  // Checked after the wait, since a newer request, a change of view or a reload may have begun
  // meanwhile; the answer would then belong to a state that is gone.
  const overtaken = request !== host.refreshRequest || host.viewing !== "after" || host.reloading
  if (!isLive(host) || overtaken || !sameSession(host, answer)) return false
  if (samePicture(host, answer)) return "unchanged"
  if (!answer.audioOnly) return "picture"
  // The expected revision moves on at once, while shownRevision waits until finishAudioUpdate gets
  // a report that matches audioUpdating.
  host.audioUpdating = host.info.revision = answer.revision
  send(host, { updateAudioProject: answer.revision })
  return "audio"
}

/**
 * If the answer turns out to hold a new picture and not just new audio, the work goes on as a full
 * refresh with default options.
 */
export function runWantedAudioRefresh(host: LiveHost): void {
  if (!host.pendingAudioRefresh) return
  refreshAudio(host)
    .then(result => result === "picture" && refresh(host))
    .catch(error => host.options.toast?.(error.message))
}
