// The player without its page: where the film stands, whether it plays, and what it tells.
import { createClock, type Heard } from "./clock.ts"
import type { Events } from "./events.ts"

export type PlaybackOptions = {
  durationInFrames: number
  fps: number
  /** First and last frame that playing shows. */
  inFrame?: number | null
  outFrame?: number | null
  loop?: boolean
  playbackRate?: number
  moveToBeginningWhenEnded?: boolean
}

export type PlaybackState = {
  frame: number
  playing: boolean
  /** Whether sounds and videos run. They stand for a moment at a start or a jump, so that each goes to its exact place. */
  running: boolean
  muted: boolean
  volume: number
}

export type Playback = ReturnType<typeof createPlayback>

/** A picture is seen about so long after it was asked for, in milliseconds. */
const UNTIL_SEEN = 16

export function createPlayback(initial: PlaybackOptions, events: Events) {
  const clock = createClock()
  const watchers = new Set<() => void>()
  let options = initial
  let state: PlaybackState = { frame: 0, playing: false, running: false, muted: false, volume: 1 }
  let toldFrame = 0
  /** Where the next play begins, when that is not the frame that is shown. */
  let entry: number | null = null

  const last = () => options.durationInFrames - 1
  const start = () => hold(options.inFrame ?? 0)
  const end = () => Math.max(start(), hold(options.outFrame ?? last()))
  const hold = (frame: number) => Math.min(last(), Math.max(0, Math.round(frame) || 0))
  const isMuted = () => state.muted || state.volume === 0

  function change(next: Partial<PlaybackState>) {
    const wasMuted = isMuted()
    state = { ...state, ...next }
    for (const watcher of [...watchers]) watcher()
    if (isMuted() !== wasMuted) events.emit("mutechange", { isMuted: isMuted() })
    if (next.frame !== undefined) later(tellFrame)
  }

  function tellFrame() {
    if (toldFrame === state.frame) return
    toldFrame = state.frame
    events.emit("frameupdate", { frame: state.frame })
  }

  function play() {
    if (state.playing) return
    const from = entry ?? state.frame
    entry = null
    const isOutside = from < start() || from >= end()
    change({ playing: true, running: false, frame: isOutside ? start() : from })
    later(() => state.playing && events.emit("play", undefined))
  }

  function pause() {
    if (!state.playing) return
    change({ playing: false, running: false })
    events.emit("pause", undefined)
  }

  function jump(frame: number) {
    entry = null
    change({ frame: hold(frame), running: false })
  }

  /** Goes to a frame and plays on from there if it played. */
  function seek(frame: number) {
    jump(frame)
    later(() => events.emit("seeked", { frame: state.frame }))
  }

  function finish() {
    if (options.loop) return jump(start())
    const frame = (options.moveToBeginningWhenEnded ?? true) ? start() : end()
    change({ frame, playing: false, running: false })
    events.emit("pause", undefined)
    events.emit("ended", undefined)
  }

  return {
    state: () => state,
    watch(watcher: () => void) {
      watchers.add(watcher)
      return () => void watchers.delete(watcher)
    },
    /** Takes changed properties; the film goes on from where it is. */
    configure(next: PlaybackOptions) {
      options = next
      if (state.frame > last()) jump(last())
    },

    play,
    pause,
    seek,
    /** Until then the film stands where it is, and a jump forgets it. */
    playFrom(frame: number) {
      entry = hold(frame)
    },
    /** Goes to a frame and stands there. */
    seekTo(frame: number) {
      if (hold(frame) === last() && !options.loop) events.emit("ended", undefined)
      pause()
      seek(frame)
    },

    isMuted,
    mute: () => change({ muted: true }),
    unmute: () => change({ muted: false, volume: state.volume || 1 }),
    setVolume: (volume: number) => change({ volume: Math.min(1, Math.max(0, volume)), muted: false }),

    /** One step of playing, taken at every picture of the screen. */
    step(now: number, heard: () => Heard) {
      if (!state.playing) return
      if (!state.running) {
        clock.start(state.frame, now)
        return change({ running: true })
      }
      const speed = (options.fps * (options.playbackRate ?? 1)) / 1000
      const position = clock.step(now, speed, heard())
      if (position >= end() + 1) return finish()
      if (position < start()) return jump(start())
      const frame = Math.min(end(), Math.floor(position + UNTIL_SEEN * speed))
      // A sound that runs a little slower than the page must not make a picture flicker.
      if (frame !== state.frame && frame !== state.frame - 1) change({ frame })
    },
  }
}

/** After the page has drawn what was changed: React does so in a microtask that it has queued by then. */
function later(task: () => void) {
  queueMicrotask(task)
}
