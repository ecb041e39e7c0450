import { INSIDE } from "./show-at.ts"

/** What an element in a player should do at this moment. */
export type Wanted = {
  seconds: number
  playing: boolean
  playbackRate: number
  volume: number
  muted: boolean
  /** The length of one frame in seconds. */
  frame: number
  /** The length in seconds of a medium that starts again at its end. */
  round?: number
}

/** A playing element may be this far from the timeline, in seconds, before it jumps: a jump is heard, a small lag isn't. */
const DRIFT = 0.2
/** Less than that it makes up for by running faster or slower; what is heard does so gently. */
const HASTE = 0.1
const GENTLE_HASTE = 0.04

/**
 * Brings an element in line with the timeline and leaves it alone where it already is. Answers false when the element
 * is still on its way to an earlier place: it must be asked again when it has arrived.
 */
export function playAlong(element: HTMLMediaElement, wanted: Wanted): boolean {
  const { seconds, playing, muted } = wanted
  const volume = Math.min(1, wanted.volume)
  // Beyond these rates browsers refuse.
  const rate = Math.min(16, Math.max(0.0625, wanted.playbackRate * haste(element, wanted)))
  if (element.playbackRate !== rate) element.playbackRate = rate
  if (element.volume !== volume) element.volume = volume
  if (element.muted !== muted) element.muted = muted
  element.loop = !!wanted.round

  const isOver = element.ended && seconds >= element.duration - (playing ? DRIFT : 0)
  // An element that still fetches its new place isn't late, and another jump would only delay it.
  const isBusy = element.seeking || (playing && element.readyState > 0 && element.readyState < 3)
  // A film that stands shows the very picture that a render has at this frame.
  const exact = element instanceof HTMLVideoElement ? seconds + INSIDE : seconds
  const allowedPlaying = element.paused ? wanted.frame / 2 : DRIFT
  const allowed = playing ? allowedPlaying : INSIDE * 0.9
  const distance = behind(element, { ...wanted, seconds: exact })
  if (!isOver && !isBusy && Math.abs(distance) > allowed) element.currentTime = exact

  if (!playing) element.pause()
  // A browser that refuses sound is asked again at the next frame; the player may have muted it by then.
  else if (element.paused && !isOver) element.play().catch(() => {})
  return !element.seeking || !isBusy
}

/** How many seconds the element is behind the timeline. */
export function behind(element: HTMLMediaElement, { seconds, round }: Pick<Wanted, "seconds" | "round">): number {
  const distance = seconds - element.currentTime
  // Near its end one of them may have begun the next round already. Before it has loaded, the element has no rounds.
  return round && element.readyState ? distance - round * Math.round(distance / round) : distance
}

/** A clip needs a moment to start; it would stay that much behind the film. */
function haste(element: HTMLMediaElement, wanted: Wanted): number {
  const { playing, playbackRate, muted, volume, frame } = wanted
  if (!playing || element.paused) return 1
  const distance = behind(element, wanted)
  const isHeard = !muted && volume > 0
  // The sound that leads the film is always within a frame or so of it, and must run evenly.
  const isHasty = element.playbackRate !== playbackRate
  const near = frame * playbackRate * (isHeard && !isHasty ? 2 : 0.5)
  return Math.abs(distance) < near ? 1 : 1 + Math.sign(distance) * (isHeard ? GENTLE_HASTE : HASTE)
}

/**
 * The first picture of a new element may get lost on its way to the screen, and a film that stands would go on without
 * it. One that follows a little later never does.
 */
export function refreshFirstPicture(video: HTMLVideoElement): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const refresh = () => {
    if (video.paused) video.currentTime += 0.00005
  }
  const handle = video.requestVideoFrameCallback(() => {
    timer = setTimeout(refresh, 100)
  })
  return () => {
    video.cancelVideoFrameCallback(handle)
    clearTimeout(timer)
  }
}
