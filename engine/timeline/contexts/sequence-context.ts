import { createContext } from "react"

/** Where the enclosing sequence lies; all values in frames of the composition. */
export type SequencePlace = {
  /** The film frame at which the parent's own clock reads 0. */
  cumulatedFrom: number
  /** This sequence's start in its parent, less what is trimmed from its beginning. */
  relativeFrom: number
  /** How far the own clock's 0 lies before the first visible frame; never above 0. */
  cumulatedNegativeFrom: number
  /** The visible length. */
  durationInFrames: number
  /** Where the own clock stands at the sequence's end: the visible length plus what was trimmed. */
  clockEnd: number
}

export const SequenceContext = createContext<SequencePlace | null>(null)
