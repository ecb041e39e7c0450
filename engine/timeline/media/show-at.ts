import { turn } from "../film/idle.ts"
import { isSelfDrawn } from "../film/self-drawn.ts"
import { mediaError } from "./medium-length.ts"

/**
 * Times are fractions and a picture begins where the last one ends: a little later is surely inside it. No usual rate
 * has a picture that begins exactly so long after one of another rate.
 */
const INSIDE = 0.00055

/** How long a picture may take from the decoder to the page, in milliseconds. */
const UNDER_WAY = 100

/** How long the screen may take to show a new element's picture; one that lies outside the frame is never shown. */
const ON_SCREEN = 150

const shown = new WeakSet<HTMLVideoElement>()

/** Resolves when the video shows the picture of this second; beyond its end, the last one. */
export async function showAt(video: HTMLVideoElement, seconds: number, signal: AbortSignal): Promise<void> {
  await ready(video, "loadedmetadata", () => video.readyState >= 1, signal)
  const isNew = !shown.has(video)
  const screen = isNew && isSelfDrawn() ? onScreen(video) : undefined
  const target = Math.min(seconds + INSIDE, video.duration || Infinity)
  // Seeking is slow, and a film often has more frames than its video has pictures.
  if (!isNew && holds(video, target)) return
  if (Math.abs(video.currentTime - target) > 1e-6) await seek(video, target, signal)
  await ready(video, "loadeddata", () => video.readyState >= 2, signal)
  if (!isNew) return
  // The first picture of a new element may get lost on its way to the screen. One that follows it never does.
  await screen
  await seek(video, target - INSIDE / 10, signal)
  shown.add(video)
}

async function seek(video: HTMLVideoElement, seconds: number, signal: AbortSignal): Promise<void> {
  video.currentTime = seconds
  await ready(video, "seeked", () => !video.seeking, signal)
  // The event comes a moment before the picture.
  const start = performance.now()
  while (!holds(video, seconds) && !signal.aborted && performance.now() - start < UNDER_WAY) await turn()
}

/** Whether the picture that the element has now is the one of this second. */
function holds(video: HTMLVideoElement, seconds: number): boolean {
  try {
    const picture = new VideoFrame(video)
    picture.close()
    const microseconds = Math.round(seconds * 1e6)
    return picture.timestamp <= microseconds && microseconds < picture.timestamp + (picture.duration ?? 0)
  } catch {
    return false
  }
}

function onScreen(video: HTMLVideoElement): Promise<void> {
  return new Promise(resolve => {
    video.requestVideoFrameCallback(() => resolve())
    setTimeout(resolve, ON_SCREEN)
  })
}

function ready(video: HTMLVideoElement, event: string, isReady: () => boolean, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = new AbortController()
    const options = { signal: stop.signal }
    const settle = () => {
      if (video.error) reject(mediaError("video", video.src, video))
      else if (isReady() || signal.aborted) resolve()
      else return
      stop.abort()
    }
    for (const type of [event, "error"]) video.addEventListener(type, settle, options)
    signal.addEventListener("abort", settle, options)
    settle()
  })
}
