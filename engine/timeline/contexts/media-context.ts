import { createContext } from "react"
import type { SoundUse } from "../film-page.ts"

/**
 * How `Audio`, `Video` and their kin live on this page. While frames are drawn one by one they report what is heard;
 * in a player they are real elements that play along. Without either they only draw their element.
 */
export type MediaHost = DrawnMedia | PlayedMedia

export type DrawnMedia = {
  mode: "draw"
  /**
   * Draws a canvas that is painted once for each frame, when everything else is done. It is asked again when it answers
   * false. The answer takes it back.
   */
  finish(paint: () => boolean): () => void
  /** Lists a sound for the frame being drawn; the answer takes it back. */
  hear(sound: SoundUse): () => void
}

/** Given by a player. A new object only when one of its values changes, never for a new frame. */
export type PlayedMedia = {
  mode: "play"
  /** The player's own volume, 0 to 1, and mute state; each element's are multiplied in. */
  volume: number
  muted: boolean
  /** Lends an audio element that stands in the document and that the browser already lets sound. */
  takeAudio?(): HTMLAudioElement
  returnAudio?(element: HTMLAudioElement): void
  /** Called when an element mounts; the answer is called when it goes. */
  join?(media: LiveMedia): () => void
  /** An element waits for data, or goes on. */
  buffering?(element: HTMLMediaElement, waiting: boolean): void
  /** An element's medium can't be loaded or played. */
  failed?(error: Error, element: HTMLMediaElement): void
}

/** A mounted element, as a player sees it. */
export type LiveMedia = {
  kind: "audio" | "video"
  element: HTMLMediaElement
  /** The film frame, with its fraction, whose place in the medium the element is at; null while it does not play along. */
  filmFrame(): number | null
  /** Whether it is heard now, without breaks: only then can it lead the film. */
  audible(): boolean
}

export const MediaContext = createContext<MediaHost | null>(null)
