// The rules of playing: ends, loops, the changed stretch, and sound that a browser may refuse.
import { filmLength } from "../contracts/film/film-length.ts"
import { isRecord } from "../contracts/values.ts"

/** Frames of the whole film; the end is exclusive. */
export type LoopRange = { startFrame: number; endFrame: number }

export const totalFrames = (project: Parameters<typeof filmLength>[0]) => Math.max(1, filmLength(project))

export const frameAt = (seconds: number, fps: number, durationInFrames: number) =>
  Math.min(durationInFrames - 1, Math.max(0, Math.round(seconds * fps)))

export function validLoopSelection(value: unknown, fps: number, durationInFrames: number): LoopRange | null {
  if (!isRecord(value) || !(fps > 0 && durationInFrames > 0)) return null
  const { start, end } = value
  if (typeof start !== "number" || typeof end !== "number") return null
  if (!(start >= 0 && start < end && end <= durationInFrames / fps)) return null
  const range = { startFrame: Math.round(start * fps), endFrame: Math.round(end * fps) }
  return range.startFrame < range.endFrame && range.endFrame <= durationInFrames ? range : null
}

export const singleFrameLoop = (range?: LoopRange | null) => !!range && range.endFrame - range.startFrame === 1

export function loopRestartFrame(range: LoopRange | null, frame: number, playing: boolean, ended = false) {
  if (!range) return undefined
  const hasLeft = playing && (frame < range.startFrame || frame >= range.endFrame)
  return ended || hasLeft ? range.startFrame : undefined
}

const SHORTEST_FOCUS_SECONDS = 3
const LONGEST_FOCUS_SECONDS = 5

/** From a changed second to the end of its scene, but long enough to see and short enough to wait for. */
export function focusPlaybackRange(
  seconds: number,
  fps: number,
  duration: number,
  segments: readonly { start: number; end: number }[] = [],
): LoopRange | null {
  if (!Number.isFinite(seconds) || !(fps > 0 && duration > 0)) return null
  const first = frameAt(seconds, fps, duration)
  const scene = segments.findLast(({ start, end }) => start <= first && first < end)
  const sceneEnd = Math.max(scene?.end ?? duration, first + Math.round(SHORTEST_FOCUS_SECONDS * fps))
  const end = Math.min(duration, sceneEnd, first + Math.round(LONGEST_FOCUS_SECONDS * fps))
  return { startFrame: first, endFrame: Math.max(first + 1, end) }
}

/** Where a scene begins, as it is found by one of its frames: in a transition that is the scene that comes in. */
export const sceneStart = (frame: number, segments: readonly { start: number; end: number }[]) =>
  segments.findLast(({ start, end }) => start <= frame && frame < end)?.start ?? 0

/** Knows whether one of its calls is under way: the player answers some with events at once. */
function ownCalls() {
  let depth = 0
  return {
    isInside: () => depth > 0,
    run(calls: () => void) {
      depth++
      try {
        calls()
      } finally {
        depth--
      }
    },
  }
}

/** The player also says "ended" when it is sought to its last frame; only the other case is the film's end. */
export function createPlayerEndGuard(lastFrame: number, seek: (frame: number) => void, completed: () => void) {
  const seeks = ownCalls()
  const seekTo = (frame: number) => seeks.run(() => seek(frame))
  return {
    get seeking() {
      return seeks.isInside()
    },
    seekTo,
    ended() {
      if (seeks.isInside()) return
      seekTo(lastFrame)
      completed()
    },
  }
}

type FocusPlayer = { pause(): void; play(): void; seek(frame: number): void }

/** Plays a stretch once and then stands on its first frame. */
export function createFocusPlayback(
  player: FocusPlayer,
  changed: (range: LoopRange | null) => void,
  finished: () => void,
) {
  const calls = ownCalls()
  let range: LoopRange | null = null
  let isActive = false

  function prepare(next: LoopRange | null) {
    range = next
    isActive = false
    changed(next)
  }

  function finish(): boolean {
    if (!range || !isActive || calls.isInside()) return false
    const { startFrame } = range
    calls.run(() => {
      prepare(null)
      player.pause()
      player.seek(startFrame)
    })
    finished()
    return true
  }

  return {
    prepare,
    /** Once the player has been drawn with the prepared range. */
    activate() {
      const stretch = range
      if (!stretch || isActive) return
      isActive = true
      calls.run(() => {
        player.pause()
        player.seek(stretch.startFrame)
        if (!singleFrameLoop(stretch)) player.play()
      })
      if (singleFrameLoop(stretch)) finish()
    },
    cancel() {
      if (range && !calls.isInside()) prepare(null)
    },
    /** Both answer whether that has finished the stretch. */
    frame: (frame: number) => !!range && frame >= range.endFrame - 1 && finish(),
    ended: finish,
  }
}

/** One sample of silence. */
const SILENCE = "data:audio/wav;base64,UklGRiYAAABXQVZFZm10IBAAAAABAAEAQB8AAIA+AAACABAAZGF0YQIAAAAAAA=="

type Probe = Pick<HTMLAudioElement, "play" | "pause" | "src">
type SoundOptions = { createProbe?: (src: string) => Probe; isCurrent?: () => boolean; onMuted?: () => void }

/** The player never tells that its sound was refused, so a silent clip asks first. */
export async function playWithSoundFallback(
  player: { mute(): void; unmute(): void; play(): void },
  { createProbe = src => new Audio(src), isCurrent = () => true, onMuted }: SoundOptions = {},
): Promise<void> {
  const isAllowed = await plays(createProbe(SILENCE))
  if (!isCurrent()) return
  if (isAllowed) player.unmute()
  else {
    player.mute()
    onMuted?.()
  }
  player.play()
}

async function plays(probe: Probe): Promise<boolean> {
  try {
    await probe.play()
    return true
  } catch {
    return false
  } finally {
    probe.pause()
    probe.src = ""
  }
}
