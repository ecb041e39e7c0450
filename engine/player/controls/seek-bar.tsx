/*
 * Ties a slider to the playback's frame. A change goes to playback.seek, and the new frame comes
 * back through usePlayback as the slider's value. A drag is framed by a pause at its start and, if
 * the film was playing, a play at its end.
 */
import { useRef } from "react"
import type { Playback } from "../playback.ts"
import type { PlayerProps } from "../props.ts"
import { usePlayback } from "../use-playback.ts"
import { clockText } from "./clock-text.ts"
import { Slider } from "./slider.tsx"

type SeekBarProps = { props: PlayerProps; playback: Playback; onControl: () => void }

/** The film as a line; dragging shows the picture under the pointer and plays on where it is let go. */
export function SeekBar({ props, playback, onControl }: SeekBarProps) {
  const { durationInFrames, fps, inFrame, outFrame } = props
  const frame = usePlayback(playback, state => state.frame)
  const wasPlaying = useRef(false)
  // A drag let go on this frame doesn't play on, since play would jump back to the start.
  const last = Math.max(0, durationInFrames - 1)
  const start = (inFrame ?? 0) / durationInFrames
  // outFrame is itself shown, hence the + 1: of 100 frames, 20 to 59 cover 0.2 to 0.6.
  const end = ((outFrame ?? last) + 1) / durationInFrames

  return (
    <Slider
      className="sorvane-player-seek"
      label={props.labels?.seek ?? "Seek"}
      value={frame}
      max={last}
      step={1}
      page={Math.round(fps * 5)}
      valueText={clockText(frame / fps)}
      onChange={frame => {
        onControl()
        playback.seek(frame)
      }}
      onGrab={() => {
        onControl()
        // Must be read before pause() makes it false.
        wasPlaying.current = playback.state().playing
        playback.pause()
      }}
      onRelease={() => wasPlaying.current && playback.state().frame < last && playback.play()}
    >
      {(start > 0 || end < 1) && (
        <div className="sorvane-player-stretch" style={{ left: `${start * 100}%`, width: `${(end - start) * 100}%` }} />
      )}
    </Slider>
  )
}
