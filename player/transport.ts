// Drives the in-page player: applies the playback commands, follows its events and reports where it stands.
import { getTimelineSegments } from "../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../contracts/film/project.ts"
import type { LivePosition, LivePositionKind, LiveReport } from "../contracts/workbench/live-protocol.ts"
import type { PlayerEvent, PlayerListener, PlayerRef } from "../engine/player/index.ts"
import { sentenceStartSeconds } from "./pick.ts"
import {
  createFocusPlayback,
  createPlayerEndGuard,
  focusPlaybackRange,
  frameAt,
  type LoopRange,
  loopRestartFrame,
  playWithSoundFallback,
  sceneStart,
  singleFrameLoop,
  totalFrames,
} from "./playback.ts"
import { playerText } from "./text.ts"

/** Where and how to go on after a new picture has come. */
export type ReloadPosition = { seconds: number; playing: boolean; deferPlayback?: boolean }

export type Stretches = { loop: LoopRange | null; focus: LoopRange | null }

type Surroundings = {
  player: PlayerRef
  /** What is shown now, without the viewer's overrides. */
  shown(): { project: VideoProject; revision: number }
  /** The player has been drawn with them when this returns. */
  setStretches(stretches: Stretches): void
  onPosition(position: LivePosition): void
  send(report: LiveReport): void
}

type Sound = { preferSound?: unknown; muted?: unknown }

export type Transport = ReturnType<typeof createTransport>

const HEARTBEAT_MS = 250
const QUIET_BEATS = 4
const LONGEST_MESSAGE = 200

export function createTransport({ player, shown, setStretches, onPosition, send }: Surroundings) {
  let stretches: Stretches = { loop: null, focus: null }
  /** A play request that has to wait acts only if nothing was asked since. */
  let playAttempt = 0
  let reloadInProgress = false
  /** It stands for its scene, until another frame is shown. */
  let still: number | null = null

  const film = () => ({ fps: shown().project.fps, duration: totalFrames(shown().project) })
  const heldFrame = () => (singleFrameLoop(stretches.loop) ? stretches.loop?.startFrame : undefined)

  function report(kind: LivePositionKind, playerMuted = player.isMuted(), naturalEnd = false) {
    const { project, revision } = shown()
    const position: LivePosition = {
      kind,
      revision,
      restoring: reloadInProgress,
      ...(naturalEnd && { naturalEnd }),
      frame: player.getCurrentFrame(),
      playing: player.isPlaying(),
      playerMuted,
      durationInFrames: totalFrames(project),
      fps: project.fps,
      ...((kind === "ready" || kind === "reloaded") && { sentenceStarts: sentenceStartSeconds(project) }),
    }
    onPosition(position)
    send(position)
  }

  const guardEnd = () =>
    createPlayerEndGuard(film().duration - 1, player.seekTo, () => report("ended", undefined, true))
  let guard = guardEnd()

  function change(next: Partial<Stretches>) {
    stretches = { ...stretches, ...next }
    setStretches(stretches)
  }

  const focus = createFocusPlayback(
    { pause: player.pause, play: player.play, seek: frame => guard.seekTo(frame) },
    range => change({ focus: range }),
    () => report("focus-ended"),
  )

  function seek(seconds: number, standsForScene = false) {
    const { fps, duration } = film()
    const frame = frameAt(seconds, fps, duration)
    guard.seekTo(frame)
    // A new picture is sought to the old one's place, which still stands for its scene.
    still = standsForScene || frame === still ? frame : null
    if (still !== null) player.playFrom(sceneStart(frame, getTimelineSegments(shown().project)))
  }

  /** A loop of one frame answers every wish to play by standing on that frame. */
  function holdsFrame(): boolean {
    const frame = heldFrame()
    if (frame === undefined) return false
    player.pause()
    guard.seekTo(frame)
    return true
  }

  function start({ preferSound, muted }: Sound, play: () => void) {
    const attempt = ++playAttempt
    if (preferSound === true) {
      const probing = { isCurrent: () => attempt === playAttempt, onMuted: () => send({ kind: "autoplay-muted" }) }
      return void playWithSoundFallback({ mute: player.mute, unmute: player.unmute, play }, probing)
    }
    if (muted === true) player.mute()
    play()
  }

  function interrupt() {
    playAttempt++
    focus.cancel()
  }

  function whileRestoring(steps: () => void) {
    reloadInProgress = true
    try {
      steps()
    } finally {
      reloadInProgress = false
    }
  }

  function restartLoop(frame: number, ended: boolean): boolean {
    const first = loopRestartFrame(stretches.loop, frame, player.isPlaying(), ended)
    if (first === undefined) return false
    guard.seekTo(first)
    if (heldFrame() === undefined) player.play()
    return true
  }

  const listeners: { [Name in PlayerEvent]: PlayerListener<Name> } = {
    play() {
      if (!holdsFrame()) report("play")
    },
    pause: () => report("pause"),
    seeked: () => report("seeked"),
    mutechange: ({ detail }) => report("mutechange", detail.isMuted),
    ended() {
      if (!guard.seeking && !focus.ended() && !restartLoop(player.getCurrentFrame(), true)) guard.ended()
    },
    // The player's own controls are as good as a command: what the viewer leaves must not pull the film back.
    control: interrupt,
    frameupdate({ detail }) {
      if (detail.frame !== still) still = null
      if (!guard.seeking && !focus.frame(detail.frame)) restartLoop(detail.frame, false)
    },
    error({ detail }) {
      const message = detail.error?.message || playerText("playbackError", "播放出错")
      send({ kind: "error", message: message.slice(0, LONGEST_MESSAGE) })
    },
  }

  /** The workbench takes silence for a scene that hangs. */
  function startHeartbeat() {
    let told = player.getCurrentFrame()
    let quiet = 0
    return setInterval(() => {
      if (player.getCurrentFrame() === told && ++quiet < QUIET_BEATS) return
      told = player.getCurrentFrame()
      quiet = 0
      report("frame")
    }, HEARTBEAT_MS)
  }

  return {
    report,
    seek,
    interrupt,
    loop: () => stretches.loop,
    setLoop: (loop: LoopRange | null) => change({ loop }),

    /** Follows the player for the picture that is shown now; answers how to stop. */
    wire(): () => void {
      guard = guardEnd()
      const entries = Object.entries(listeners) as [PlayerEvent, PlayerListener<PlayerEvent>][]
      for (const [name, listener] of entries) player.addEventListener(name, listener)
      const heartbeat = startHeartbeat()
      return () => {
        playAttempt++
        clearInterval(heartbeat)
        for (const [name, listener] of entries) player.removeEventListener(name, listener)
      }
    },

    play(sound: Sound) {
      if (!holdsFrame()) start(sound, player.play)
    },
    pause: player.pause,
    toggle() {
      if (!holdsFrame()) player.toggle()
    },

    playFocus(seconds: number, sound: Sound) {
      const { fps, duration } = film()
      const range = focusPlaybackRange(seconds, fps, duration, getTimelineSegments(shown().project))
      change({ loop: null })
      start(range ? sound : {}, () => {
        focus.prepare(range)
        focus.activate()
      })
    },

    pauseForReload() {
      whileRestoring(() => {
        interrupt()
        player.pause()
      })
    },

    restore({ seconds, playing, deferPlayback }: ReloadPosition) {
      whileRestoring(() => {
        focus.cancel()
        player.pause()
        seek(seconds)
        if (playing && !deferPlayback) player.play()
      })
      report("reloaded")
    },
  }
}
