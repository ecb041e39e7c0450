/*
 * Shows a mute button and a level slider that share one number, the volume as it is heard. Both
 * act on the playback, whose state then redraws the icon, the label and the handle together.
 */
import type { Playback } from "../playback.ts"
import type { PlayerProps } from "../props.ts"
import { usePlayback } from "../use-playback.ts"
import { SoundIcon } from "./icons.tsx"
import { Slider } from "./slider.tsx"

export function Volume({ props: { labels }, playback }: { props: PlayerProps; playback: Playback }) {
  // Muted at 0.7 this is 0, while the state keeps 0.7 for unmuting. A volume dragged to 0 offers
  // unmuting too, which then goes to 1.
  const volume = usePlayback(playback, state => (state.muted ? 0 : state.volume))
  const label = volume ? (labels?.mute ?? "Mute") : (labels?.unmute ?? "Unmute")
  return (
    <div className="sorvane-player-volume">
      <button
        type="button"
        className="sorvane-player-button"
        aria-label={label}
        title={label}
        onClick={volume ? playback.mute : playback.unmute}
      >
        <SoundIcon level={volume} />
      </button>
      <Slider
        className="sorvane-player-level"
        label={labels?.volume ?? "Volume"}
        value={volume}
        max={1}
        step={0.05}
        page={0.25}
        valueText={`${Math.round(volume * 100)}%`}
        onChange={playback.setVolume}
      />
    </div>
  )
}
