// The workbench's side of the live player: one session at a time, in the live dialog or on the work page.
import type { LiveSessionAnswer } from "../../contracts/workbench/live-protocol.ts"
import { resetLiveComparison } from "../agents/agent-compare.ts"
import { byId } from "../common/elements.ts"
import { formatDuration, t } from "../text/i18n.ts"
import { namedPalettes, setUpControls } from "./live-controls.ts"
import { rebuildScrubber, replaceFrame, showCover, showPreparing, showStatus } from "./live-frame.ts"
import { onKeyDown } from "./live-keys.ts"
import { recall, remember } from "./live-memory.ts"
import { takeWork, updateNarration, updateVoiceSettings } from "./live-narration.ts"
import { placeLivePlayer } from "./live-placement.ts"
import { askForSession, refresh, refreshAudio } from "./live-refresh.ts"
import { receive } from "./live-reports.ts"
import { showSampleSections } from "./live-sample-sections.ts"
import { pause, play, send } from "./live-send.ts"
import { coverSeconds, heldSeconds, lookChanged, lookOf, OWN_COLOURS, pressedTheme, savedMute } from "./live-state.ts"
import type { LiveHost, LiveOptions, LivePlayerHandle, LiveWork } from "./live-types.ts"
import { watchForStall } from "./live-watchdog.ts"

/**
 * The controller of the one open session. Its signal removes the listeners and undoes the layout,
 * so ending a session means aborting this.
 */
let session: AbortController | undefined

export function stopLivePlayer(): void {
  // The abort listeners run within this call, so the old session has cleaned up before the next
  // line. Without a session nothing happens.
  session?.abort()
  session = undefined
}

/** Resolves with nothing when another player was opened, or this one stopped, before the session was there. */
export async function openLivePlayer(job: LiveWork, options: LiveOptions): Promise<LivePlayerHandle | null> {
  // The earlier session has to end first: it stores its position and gives the player's elements
  // back, before they are placed anew below.
  stopLivePlayer()
  const own = new AbortController()
  session = own
  const { signal } = own
  // A newer player may have taken over in the meantime, and this late one must not stop it.
  const abandon = () => session === own && stopLivePlayer()
  placeLivePlayer(Boolean(options.embedded))
  resetLiveComparison(document)
  byId("liveFeedback").textContent = ""
  showCover(options.sample?.cover)
  showPreparing()
  // Registered before the session is requested, so that a stop during the wait also clears the
  // frame and the status.
  signal.addEventListener("abort", () => {
    replaceFrame()
    showStatus("")
    placeLivePlayer(false)
  })

  const info = await askForSession(options.post, job.id, {}).catch(error => {
    // A failure after the player was stopped concerns nobody any more and resolves to null. Any
    // other goes to the caller once the player is cleared.
    if (signal.aborted) return null
    abandon()
    throw error
  })
  // A missing isCurrent does not stand in the way; just the answer false ends the opening here.
  if (!info || signal.aborted || options.isCurrent?.() === false) {
    abandon()
    return null
  }

  const host = createHost(job, options, info, signal)
  // The frame got its address a moment ago in createHost. Nothing is awaited in between, so no
  // message can arrive before this listener is there.
  window.addEventListener("message", event => receive(host, event), { signal })
  document.addEventListener("keydown", event => onKeyDown(host, event), { signal })
  // A second listener, because there is no host to remember until the session has been answered.
  signal.addEventListener("abort", () => {
    remember(host)
    host.scrubber?.dispose()
  })
  rebuildScrubber(host)
  setUpControls(host)
  updateNarration(host)
  watchForStall(host)
  if (!options.embedded) showDialog(host)

  // Sound is wanted unless the option is expressly false.
  const preferSound = options.preferSound !== false
  // Focused playback takes precedence over autoplay when both are set.
  if (options.focusPlayback) send(host, { playFocus: host.position, preferSound })
  else if (options.autoplay) send(host, { action: "play", preferSound })
  return handleOf(host)
}

function createHost(job: LiveWork, options: LiveOptions, info: LiveSessionAnswer, signal: AbortSignal): LiveHost {
  const { startSeconds, standsForScene } = options
  const earlier = recall(job.id)
  // An explicit start wins, even 0, then the cover's place, then where the viewer left the work,
  // and at last 0. With startSeconds 0 and a remembered 12, the film begins at 0.
  const start = startSeconds ?? (standsForScene ? coverSeconds(info) : earlier?.position)
  const host: LiveHost = {
    job: { ...job },
    options,
    info: { ...info },
    frame: replaceFrame(info),
    signal,
    ready: false,
    position: heldSeconds({ info }, start ?? 0),
    playing: false,
    pendingPlay: false,
    playerMuted: false,
    sentenceStarts: [],
    pending: { props: new Map(), standsForScene },
    pendingSeek: null,
    standing: {},
    controlRevision: 0,
    refreshRequest: 0,
    refreshPending: false,
    reloading: null,
    audioUpdating: null,
    pendingAudioRefresh: false,
    viewing: "after",
    shownRevision: info.revision,
    tracked: null,
    silentTicks: 0,
    watchdogStopped: false,
    playbackError: false,
    audioWarning: false,
    state: { muted: false, playbackRate: earlier?.playbackRate ?? 1 },
    paletteId: earlier?.paletteId ?? OWN_COLOURS,
    lookSaved: false,
    configuredNarration: job.settings ? job.settings.narration !== false : info.narration,
    initialVoiceNote: "",
  }
  // Set afterwards because savedMute needs a finished host. A mute that the viewer chose earlier
  // goes before it.
  host.state.muted = earlier?.muted ?? savedMute(host)
  return host
}

function showDialog({ info, options, signal }: LiveHost): void {
  const dialog = byId<HTMLDialogElement>("liveDialog")
  const { width, height, durationSeconds } = info
  byId("liveTitle").textContent = options.sample?.title ?? info.title
  byId("liveMeta").textContent =
    options.reel?.meta ?? t("live.meta", { width, height, duration: formatDuration(durationSeconds) })
  showSampleSections(options.reel)
  dialog.classList.remove("waiting")
  // It outlives the session: the dialog stays open when the next sample fails to start.
  byId("liveClose").onclick = () => dialog.close()
  // The target is the dialog itself when the click lands on its backdrop; clicks on the content
  // have another target.
  dialog.addEventListener("click", event => event.target === dialog && dialog.close(), { signal })
  const closed = () => {
    // The event of an earlier closing may arrive after the dialog has opened again.
    if (dialog.open) return
    // The abort also removes this close listener, so onClose runs once for the session.
    stopLivePlayer()
    options.onClose?.()
  }
  dialog.addEventListener("close", closed, { signal })
  // The dialog may be open already, waiting for this sample. Then it is not opened again, and a
  // focus inside it is kept.
  const wasWaiting = dialog.open
  if (!wasWaiting) dialog.showModal()
  // Whoever is on a button meanwhile stays there.
  if (!wasWaiting || !dialog.contains(document.activeElement)) dialog.focus()
}

/**
 * What callers hold of the session. The getters read the host at each access, so they follow the
 * player without being told of changes.
 */
function handleOf(host: LiveHost): LivePlayerHandle {
  // The command is kept in host.standing as well as sent, and a later one replaces the entries
  // with the same key.
  const keepAndSend = (command: LiveHost["standing"]) => {
    Object.assign(host.standing, command)
    send(host, command)
  }
  return {
    seek: (seconds, options) => send(host, { seekSeconds: seconds, ...options }),
    play: () => play(host),
    pause: () => pause(host),
    loop: range => send(host, { loopSelection: range ? { start: range.start, end: range.end } : null }),
    setRect: rect => send(host, { rect: rect ?? null }),
    // Notes are cut down to id, time and text. The time is t, else start, else 0, so a note with
    // only a start of 4 goes out with t 4.
    setNotes: notes =>
      keepAndSend({ notes: notes.map(({ id, t, start, note }) => ({ id, t: t ?? start ?? 0, note })) }),
    propsPatch: (sceneId, props) => send(host, { propsPatch: { sceneId, props } }),
    clearPropsPatches() {
      // Patches still waiting are dropped too, not just those the player already has.
      host.pending.props.clear()
      send(host, { clearPropsPatches: true })
    },
    setRangeThemes: rangeThemes => keepAndSend({ rangeThemes }),
    updateVoiceSettings: settings => updateVoiceSettings(host, settings),
    updateJob(job) {
      // A job with another id, or one that arrives after the session ended, changes nothing.
      if (!host.signal.aborted && job.id === host.job.id) takeWork(host, job)
    },
    markLookSaved() {
      // The flag is set first, so remember keeps the position alone and the saved look is not
      // applied a second time.
      host.lookSaved = true
      remember(host)
    },
    refresh: options => refresh(host, options),
    refreshAudio: () => refreshAudio(host),
    get theme() {
      return pressedTheme(host)
    },
    get palettes() {
      return namedPalettes(host)
    },
    get choice() {
      // Gives the look while it is changed and unsaved, and null once it is saved.
      return lookChanged(host) && !host.lookSaved ? lookOf(host) : null
    },
    get viewing() {
      return host.viewing
    },
    get comparisonJobId() {
      // Just a live player on the work page, and not one that shows a reel, names a job to
      // compare.
      return host.options.embedded && !host.options.reel && !host.signal.aborted ? host.job.id : null
    },
    get currentTime() {
      return host.position
    },
    get paused() {
      return !host.playing
    },
    get muted() {
      return host.playerMuted
    },
    get scrubbing() {
      return host.scrubber?.dragging === true
    },
  }
}

export function waitForVisible(doc: Document = document): Promise<void> {
  return new Promise(resolve => {
    const check = () => {
      if (doc.hidden) return
      doc.removeEventListener("visibilitychange", check)
      resolve()
    }
    doc.addEventListener("visibilitychange", check)
    // Called at once for a page that is visible already; check then takes its own listener off
    // again and resolves. A hidden page waits for the event.
    check()
  })
}
