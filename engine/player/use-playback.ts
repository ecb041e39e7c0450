import { useSyncExternalStore } from "react"
import type { Playback, PlaybackState } from "./playback.ts"

/** One value of the player's state; the component is drawn again only when it changes. */
export function usePlayback<Value>(playback: Playback, read: (state: PlaybackState) => Value): Value {
  return useSyncExternalStore(playback.watch, () => read(playback.state()))
}
