import type { ComponentType, CSSProperties, ReactNode, Ref } from "react"
import type { PlayerEvent, PlayerListener } from "./events.ts"

export type PlayerProps = {
  component: ComponentType<any>
  inputProps?: Record<string, unknown>
  durationInFrames: number
  fps: number
  compositionWidth: number
  compositionHeight: number

  /** First and last frame that playing shows. */
  inFrame?: number | null
  outFrame?: number | null
  loop?: boolean
  playbackRate?: number
  moveToBeginningWhenEnded?: boolean
  /** How many audio elements the film's sounds share; read once. */
  numberOfSharedAudioTags?: number

  controls?: boolean
  /** Else they hide while the film plays and the pointer rests. */
  alwaysShowControls?: boolean
  allowFullscreen?: boolean
  /** Both belong to the picture; unless set, they go with `controls`. */
  clickToPlay?: boolean
  doubleClickToFullscreen?: boolean
  /** Icons of the caller, placed directly in their buttons; null leaves the player's own. */
  renderPlayPauseButton?: (state: { playing: boolean; isBuffering: boolean }) => ReactNode
  renderFullscreenButton?: (state: { isFullscreen: boolean }) => ReactNode
  /** What the controls without an icon of the caller are called; English unless given. */
  labels?: Record<"mute" | "unmute" | "volume" | "seek", string>
  /** Further controls in the bar. */
  renderCustomControls?: () => ReactNode

  className?: string
  style?: CSSProperties
  ref?: Ref<PlayerRef>
}

export type PlayerRef = {
  /** A browser may refuse sound without a click; the picture then plays on in silence. */
  play(): void
  pause(): void
  toggle(): void
  /** Pauses. */
  seekTo(frame: number): void
  /** The next play begins there and not at the frame that is shown, unless the film is sought before. */
  playFrom(frame: number): void
  mute(): void
  unmute(): void
  isPlaying(): boolean
  isMuted(): boolean
  getCurrentFrame(): number
  addEventListener<Name extends PlayerEvent>(name: Name, listener: PlayerListener<Name>): void
  removeEventListener<Name extends PlayerEvent>(name: Name, listener: PlayerListener<Name>): void
}
