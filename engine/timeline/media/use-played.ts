/*
 * Ties a media element to the timeline while a playing host and a place exist. One layout effect
 * keeps the newest medium in a ref, a second finds or borrows the element, hangs listeners on it
 * and joins it to the host, and a third brings it in line after every render. The listeners and
 * the object given to `join` read that ref, so they see new values without being set up again. The
 * effects must keep their order.
 */
import { type RefCallback, type RefObject, useLayoutEffect, useRef } from "react"
import type { LiveMedia } from "../contexts/media-context.ts"
import { mediaError } from "./medium-length.ts"
import { behind, playAlong, refreshFirstPicture } from "./play-along.ts"
import type { Medium } from "./use-medium.ts"

/** In a player: keeps the element at the timeline's place, speed and loudness. */
export function usePlayed(
  medium: Medium,
  own: RefObject<HTMLMediaElement | null>,
  attach?: RefCallback<HTMLAudioElement>,
): void {
  const host = medium.host?.mode === "play" ? medium.host : undefined
  const { join, takeAudio } = host ?? {}
  const { kind, src } = medium
  const lends = kind === "audio" && !!takeAudio
  const isThere = !!host && !!medium.place
  const latest = useRef(medium)
  // False after a `follow` that did not bring the element into place; the next "seeked" then tries
  // again, even if no render comes.
  const isInPlace = useRef(true)

  // Comes first: what follows needs the element.
  useLayoutEffect(() => {
    latest.current = medium
  })

  useLayoutEffect(() => {
    const current = () => (latest.current.host?.mode === "play" ? latest.current.host : undefined)
    if (!isThere) return
    const lent = lends ? current()?.takeAudio?.() : undefined
    if (lent) attach?.(lent)
    const element = own.current
    if (!element) return
    if (lent) lent.src = src

    const wait = () => current()?.buffering?.(element, true)
    const go = () => current()?.buffering?.(element, false)
    const fail = () => current()?.failed?.(mediaError(kind, src, element), element)
    // A film that stands draws no further frame that would take the element along.
    const arrive = () => {
      if (!isInPlace.current) isInPlace.current = follow(element, latest.current)
    }
    const listeners = { waiting: wait, playing: go, canplay: go, pause: go, emptied: go, seeked: arrive, error: fail }
    for (const [type, listener] of Object.entries(listeners)) element.addEventListener(type, listener)
    const forget = element instanceof HTMLVideoElement ? refreshFirstPicture(element) : undefined
    const leave = join?.(liveMedia(element, latest))

    return () => {
      forget?.()
      leave?.()
      // Takes back a buffering report that may still stand, since no event can do so once the
      // listeners are gone.
      go()
      for (const [type, listener] of Object.entries(listeners)) element.removeEventListener(type, listener)
      element.pause()
      if (!lent) return
      // A borrowed element goes back without a source; `load()` makes it let go of the old one.
      lent.removeAttribute("src")
      lent.load()
      attach?.(null)
      current()?.returnAudio?.(lent)
    }
  }, [isThere, lends, src, kind, join, own, attach])

  useLayoutEffect(() => {
    if (own.current) isInPlace.current = follow(own.current, medium)
  })
}

function follow(element: HTMLMediaElement, medium: Medium): boolean {
  const { host, place, timeline, cut, loudness, fps } = medium
  // With nothing to follow the element counts as in place, so "seeked" does nothing.
  if (host?.mode !== "play" || !place) return true
  return playAlong(element, {
    seconds: place.seconds,
    playing: timeline.playing,
    playbackRate: cut.playbackRate * timeline.playbackRate,
    volume: (loudness ?? 0) * host.volume,
    muted: host.muted || !loudness,
    frame: 1 / fps,
    round: medium.round,
  })
}

function liveMedia(element: HTMLMediaElement, latest: RefObject<Medium>): LiveMedia {
  return {
    kind: latest.current.kind,
    element,
    filmFrame() {
      const { timeline, cut, fps, origin, place, round } = latest.current
      if (!place || timeline.frozen || element.paused || element.seeking || element.readyState < 3) return null
      // With origin 30, `since` 2, a cut at double speed and 30 fps this is 30 + 2 / 2 * 30 = 60;
      // if `behind` gives 0.1, the result is 60 - 1.5 = 58.5.
      const drawn = origin + (place.since / cut.playbackRate) * fps
      return drawn - (behind(element, { seconds: place.seconds, round }) / cut.playbackRate) * fps
    },
    // A loop pauses for a moment at its end; the film must not.
    audible: () => !latest.current.cut.loop && !element.paused && !element.muted && element.volume > 0,
  }
}
