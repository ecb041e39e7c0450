/*
 * Gives a component its composition's config with the length replaced by that of the nearest
 * sequence, and throws where there is no composition.
 */
import { useContext, useMemo } from "react"
import { CompositionContext, type VideoConfig } from "../contexts/composition-context.ts"
import { SequenceContext } from "../contexts/sequence-context.ts"

/** Size, rate and length; inside a sequence the length is the sequence's own. */
export function useVideoConfig(): VideoConfig {
  const composition = useContext(CompositionContext)
  const durationInFrames = useContext(SequenceContext)?.durationInFrames ?? composition?.durationInFrames
  // The object stays the same until composition or length changes, so effects that depend on it
  // don't run again.
  const config = useMemo(
    () => (composition && durationInFrames !== undefined ? { ...composition, durationInFrames } : null),
    [composition, durationInFrames],
  )
  if (!config) throw Error("useVideoConfig() was called outside a composition: there is no video to describe here.")
  return config
}
