import { useContext } from "react"
import { CompositionContext } from "../contexts/composition-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"
import { TimelineContext } from "../contexts/timeline-context.ts"
import { snapFrame } from "./snap.ts"

/** The film frame, whatever sequences lie in between. */
export function useTimelinePosition(): number {
  const composition = useContext(CompositionContext)
  const { frame } = useContext(TimelineContext)
  return composition ? (frame[composition.id] ?? 0) : 0
}

/** The frame that this component is to draw, counted from the start of its sequence. */
export function useCurrentFrame(): number {
  const position = useTimelinePosition()
  const composition = useContext(CompositionContext)
  const sequence = useContext(SequenceContext)
  if (!composition) throw Error("useCurrentFrame() was called outside a composition: there is no timeline to read.")
  return sequence ? snapFrame(position - (sequence.cumulatedFrom + sequence.relativeFrom)) : position
}
