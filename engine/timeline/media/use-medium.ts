import { useCallback, useContext, useState } from "react"
import { MediaContext, type MediaHost } from "../contexts/media-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"
import { TimelineContext, type TimelineState } from "../contexts/timeline-context.ts"
import { cancelRender } from "../delay/delays.ts"
import { snapFrame } from "../frame/snap.ts"
import { useCurrentFrame } from "../frame/use-current-frame.ts"
import { useVideoConfig } from "../frame/use-video-config.ts"
import { useMediumLength } from "./medium-length.ts"
import { type MediaPlace, placeInMedium } from "./place.ts"
import { playableAddress } from "./playable-address.ts"
import { type MediaProps, type SplitProps, splitProps, volumeAt } from "./props.ts"

/** A medium at the current frame. */
export type Medium = SplitProps & {
  kind: "audio" | "video"
  /** As it was given; `src` is what an element plays. */
  address: string
  host: MediaHost | null
  timeline: TimelineState
  fps: number
  /** Null when its part is over, or when a loop's length is not known yet. */
  place: MediaPlace | null
  /** The length in seconds of a medium that is looped as a whole. */
  round?: number
  /** The own volume at this frame; undefined when muted or frozen. */
  loudness: number | undefined
  /** The film frame at which the present round began; it tells one use of a medium from another. */
  origin: number
}

export function useMedium(name: string, kind: Medium["kind"], props: MediaProps): Medium {
  const split = splitProps(name, props)
  const { cut, src: address, volume, muted } = split
  const src = playableAddress(address)
  const host = useContext(MediaContext)
  const timeline = useContext(TimelineContext)
  const sequence = useContext(SequenceContext)
  const frame = useCurrentFrame()
  const { fps } = useVideoConfig()
  // In a player the element itself must tell when its medium is missing.
  const isPlayed = host?.mode === "play"
  // A sound that can't be read costs the film no picture, looped or not: whoever mixes the sounds says that it is missing.
  const [unreadable, setUnreadable] = useState("")
  const goOn = useCallback(() => setUnreadable(src), [src])
  const onFailure = isPlayed ? leaveIt : kind === "audio" ? goOn : cancelRender
  const length = useMediumLength(kind, src, cut.loop, split.patience, onFailure)
  const isUnknown = cut.loop && length === undefined && !isPlayed && unreadable !== src
  const place = isUnknown ? null : placeInMedium(frame, fps, cut, length)
  const sinceRound = place ? snapFrame((place.since / cut.playbackRate) * fps) : 0
  const repeats = split.volumeRepeats && !!place?.round
  const volumeFrame = repeats ? sinceRound : snapFrame(frame + (sequence?.cumulatedNegativeFrom ?? 0))
  return {
    ...split,
    src,
    address,
    kind,
    host,
    timeline,
    fps,
    place,
    round: cut.loop && !cut.trimBefore && cut.trimAfter === Infinity ? length : undefined,
    loudness: muted || timeline.frozen || !place ? undefined : volumeAt(volume, volumeFrame),
    origin: snapFrame((sequence ? sequence.cumulatedFrom + sequence.relativeFrom : 0) + frame - sinceRound),
  }
}

function leaveIt() {}
