/** What the render page offers to the program that draws it, as `window.sorvane_film`. */
export type FilmPage = {
  /** Every registered composition as declared, metadata not calculated. */
  compositions(): Promise<CompositionRecord[]>
  /** One composition with its calculated metadata; rejects when there is none of that id. */
  select(id: string): Promise<CompositionRecord>
  /** Mounts a composition; draws nothing yet. */
  open(
    composition: Pick<CompositionRecord, "id" | "width" | "height" | "fps" | "durationInFrames" | "props">,
  ): Promise<void>
  /** Resolves when the frame stands complete on the page: effects run, pictures decoded, videos sought, no delay left. */
  draw(frame: number): Promise<DrawnFrame>
}

export type CompositionRecord = {
  id: string
  width: number
  height: number
  fps: number
  durationInFrames: number
  defaultProps: Record<string, unknown>
  props: Record<string, unknown>
}

export type DrawnFrame = { sounds: SoundUse[] }

/** A sound that is heard during one frame. */
export type SoundUse = {
  /** The same element keeps its key from frame to frame; a loop's next round has another. */
  key: string
  /** Absolute address, or a data address. */
  src: string
  kind: "audio" | "video"
  /** The place in the medium that is heard at this frame's beginning. */
  seconds: number
  playbackRate: number
  /** 0 and above; muted sounds are not listed. */
  volume: number
  /** The part of the film that answers for it, where it is not the film as a whole. */
  owner?: string
}

/** Set by the program before any script of the page runs. */
export type FilmPageSetup = {
  inputProps: Record<string, unknown>
  /** How long a frame may be delayed when the delay names no time of its own. */
  timeoutInMilliseconds: number
  /** Answers pictures out of videos that the browser cannot play. */
  frameProxy?: string
}

declare global {
  interface Window {
    sorvane_film?: FilmPage
    sorvane_setup?: FilmPageSetup
  }
}
