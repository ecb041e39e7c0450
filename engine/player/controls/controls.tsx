/*
 * Draws the player's bar: the seek bar above a row with the play button, volume, time, the
 * caller's own controls and the full-screen button. What is playing is read from the playback
 * through selectors, and clicks go to the callbacks handed in, so the bar keeps no state of its
 * own here. Icons, labels and hiding are derived anew on each render.
 */
import type { RefObject } from "react"
import type { createLiveMedia } from "../live-media.ts"
import type { Playback } from "../playback.ts"
import type { PlayerProps } from "../props.ts"
import { usePlayback } from "../use-playback.ts"
import { clockText } from "./clock-text.ts"
import { BufferingIcon, FullscreenIcon, PauseIcon, PlayIcon } from "./icons.tsx"
import { SeekBar } from "./seek-bar.tsx"
import { useBuffering } from "./use-buffering.ts"
import { useResting } from "./use-resting.ts"
import { Volume } from "./volume.tsx"

/**
 * `container` serves only to tell whether the viewer rests, and `onControl` is only passed on to
 * the seek bar.
 */
type ControlsProps = {
  props: PlayerProps
  playback: Playback
  live: ReturnType<typeof createLiveMedia>
  fullscreen: { isFullscreen: boolean; toggle: () => void }
  toggle: () => void
  onControl: () => void
  container: RefObject<HTMLElement | null>
}

export function Controls({ props, playback, live, fullscreen, toggle, onControl, container }: ControlsProps) {
  const playing = usePlayback(playback, state => state.playing)
  const isBuffering = useBuffering(playing, live.isWaiting)
  const isResting = useResting(container)
  const { isFullscreen } = fullscreen
  // A paused player keeps its bar however long the viewer rests. The attribute below gets
  // undefined instead of false because React would write false out as text, and a selector for the
  // bare attribute would still match.
  const hides = playing && isResting && !props.alwaysShowControls

  // Takes effect only while playing; a paused player shows the play icon even if `isBuffering` is
  // set.
  const pauseIcon = isBuffering ? <BufferingIcon /> : <PauseIcon />
  const ownPlayIcon = playing ? pauseIcon : <PlayIcon />
  // A caller's renderer replaces only the icon, so the button keeps its label and its click. When
  // it is absent or returns null, the player's own icon is used.
  const playIcon = props.renderPlayPauseButton?.({ playing, isBuffering }) ?? ownPlayIcon
  const screenIcon = props.renderFullscreenButton?.({ isFullscreen }) ?? <FullscreenIcon isFullscreen={isFullscreen} />
  const playLabel = playing ? "Pause" : "Play"
  const screenLabel = isFullscreen ? "Exit full screen" : "Full screen"
  const button = "sorvane-player-button"
  return (
    <div className="sorvane-player-bar" data-hidden={hides || undefined}>
      <SeekBar props={props} playback={playback} onControl={onControl} />
      <div className="sorvane-player-row">
        <button type="button" className={button} aria-label={playLabel} title={playLabel} onClick={toggle}>
          {playIcon}
        </button>
        <Volume props={props} playback={playback} />
        <Time props={props} playback={playback} />
        <div className="sorvane-player-further">{props.renderCustomControls?.()}</div>
        {(props.allowFullscreen ?? true) && (
          <button
            type="button"
            className={button}
            aria-label={screenLabel}
            title={screenLabel}
            onClick={fullscreen.toggle}
          >
            {screenIcon}
          </button>
        )}
      </div>
    </div>
  )
}

/**
 * With 300 frames at 30 a second, the last frame, 299, would read 0:09; counted as 300 it reads
 * 0:10 and matches the total.
 */
function Time({ props: { durationInFrames, fps }, playback }: { props: PlayerProps; playback: Playback }) {
  // The last picture stands for the film's end.
  const frame = usePlayback(playback, state => (state.frame === durationInFrames - 1 ? durationInFrames : state.frame))
  return (
    <div className="sorvane-player-time">
      {clockText(frame / fps)} <span>/ {clockText(durationInFrames / fps)}</span>
    </div>
  )
}
