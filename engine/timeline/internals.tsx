import { type ReactNode, useContext } from "react"
import { CompositionContext } from "./contexts/composition-context.ts"
import { MediaContext } from "./contexts/media-context.ts"
import { SequenceContext } from "./contexts/sequence-context.ts"
import { TimelineContext } from "./contexts/timeline-context.ts"
import { useTimelinePosition } from "./frame/use-current-frame.ts"
import { LoopContext } from "./sequence/loop.tsx"
import { Sequence } from "./sequence/sequence.tsx"

export type RemotionContexts = ReturnType<typeof useRemotionContexts>

/** Every context that reaches from a composition into what it draws. */
function useRemotionContexts() {
  return {
    compositionContext: useContext(CompositionContext),
    timelineContext: useContext(TimelineContext),
    sequenceContext: useContext(SequenceContext),
    loopContext: useContext(LoopContext),
    mediaContext: useContext(MediaContext),
  }
}

/** Carries the contexts over into another React tree, such as that of a 3D scene. */
function RemotionContextProvider({ contexts, children }: { contexts: RemotionContexts; children?: ReactNode }) {
  return (
    <CompositionContext value={contexts.compositionContext}>
      <TimelineContext value={contexts.timelineContext}>
        <SequenceContext value={contexts.sequenceContext}>
          <LoopContext value={contexts.loopContext}>
            <MediaContext value={contexts.mediaContext}>{children}</MediaContext>
          </LoopContext>
        </SequenceContext>
      </TimelineContext>
    </CompositionContext>
  )
}

/** For engines and outside projects that build on the timeline itself. */
export const Internals = {
  CompositionContext,
  LoopContext,
  MediaContext,
  SequenceContext,
  TimelineContext,
  SequenceWithoutSchema: Sequence,
  RemotionContextProvider,
  useRemotionContexts,
  useTimelinePosition,
}
