import type { HyperframesClip } from "../../../contracts/film/timeline-index.ts"

type HyperframesHint = { type: "hyperframes.clip" } & HyperframesClip

/** The clips on screen at a second, by the second itself and never by its frame. */
export function hyperframesClipsAt(clips: readonly HyperframesClip[], seconds: number): HyperframesClip[] {
  return clips.filter(
    ({ start, duration }) =>
      start !== null &&
      duration !== null &&
      Number.isFinite(start + duration) &&
      start <= seconds &&
      seconds < start + duration,
  )
}

export function hyperframesHintsAt(clips: readonly HyperframesClip[], seconds: number): HyperframesHint[] {
  return hyperframesClipsAt(clips, seconds).map(clip => ({ type: "hyperframes.clip", ...clip }))
}
