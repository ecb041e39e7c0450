import { createContext } from "react"

export type TimelineState = {
  /** The film frame that stands or plays, by composition id. */
  frame: Record<string, number>
  playing: boolean
  playbackRate: number
  /** Set below a `Freeze`: pictures stand still, sounds are silent. */
  frozen?: boolean
}

export const TimelineContext = createContext<TimelineState>({ frame: {}, playing: false, playbackRate: 1 })
