import { turn } from "../film/idle.ts"
import { mediaError } from "./medium-length.ts"

/**
 * Times are fractions and a picture begins where the last one ends: a little later is surely inside it. No usual rate
 * has a picture that begins exactly so long after one of another rate.
 */
export const INSIDE = 0.00055

/** How long a picture may take from the decoder to the element, in milliseconds. */
const UNDER_WAY = 500
/** The same when the element shows another one already, which says that it lasts less long than it does. */
const SURELY_THERE = 100

/** Resolves when the video has the picture of this second; beyond its end, the last one. */
export async function showAt(video: HTMLVideoElement, seconds: number, signal: AbortSignal): Promise<void> {
  await ready(video, "loadedmetadata", () => video.readyState >= 1, signal)
  const target = Math.min(seconds + INSIDE, video.duration || Infinity)
  const before = pictureOf(video)
  // Seeking is slow, and a film often has more frames than its video has pictures.
  if (isAt(before, target)) return
  if (Math.abs(video.currentTime - target) > 1e-6) {
    video.currentTime = target
    await ready(video, "seeked", () => !video.seeking, signal)
  }
  await ready(video, "loadeddata", () => video.readyState >= 2, signal)

  // The events come a moment before the picture.
  const start = performance.now()
  for (;;) {
    const picture = pictureOf(video)
    const patience = picture?.from === before?.from ? UNDER_WAY : SURELY_THERE
    if (isAt(picture, target) || signal.aborted || performance.now() - start > patience) return
    await turn()
  }
}

type Picture = { from: number; to: number }

/** When the picture that the element has now begins and ends, in microseconds. */
function pictureOf(video: HTMLVideoElement): Picture | undefined {
  try {
    const frame = new VideoFrame(video)
    const { timestamp, duration } = frame
    frame.close()
    return { from: timestamp, to: timestamp + (duration ?? 0) }
  } catch {
    return undefined
  }
}

function isAt(picture: Picture | undefined, seconds: number): boolean {
  const microseconds = Math.round(seconds * 1e6)
  return !!picture && picture.from <= microseconds && microseconds < picture.to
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
